/*
 * Cuts an expression such as `a.b[c]` out of a text by its tokens alone, so the text needn't parse
 * as a program.
 */
import {type Token, tokenizer, tokTypes} from 'acorn';
import {LANGUAGE} from './parseJavaScript.ts';

const {num, regexp, string, name, privateId, eof, bracketL, bracketR, dot, _this} = tokTypes;

/**
 * The end of the text must not count as a punctuator, or skipping them would never finish for a
 * text such as `(`.
 */
const isPunctuator = ({type}: Token) => !type.keyword && ![num, regexp, string, name, eof].includes(type);
const isPartOfChain = ({type}: Token) => [name, privateId, string, _this].includes(type);

/** The beginning of a text, as far as it consists of names, property accesses and indexes. */
export function evaluatableJavaScriptSubstring(text: string): string {
  try {
    const tokens = tokenizer(text, LANGUAGE);
    let token = tokens.getToken();
    while (isPunctuator(token)) {
      token = tokens.getToken();
    }
    const {start} = token;
    // A token that begins no chain, such as a number, is returned by itself.
    let {end} = token;
    while (isPartOfChain(token)) {
      end = token.end;
      token = tokens.getToken();
      while (token.type === bracketL) {
        let depth = 0;
        do {
          depth += token.type === bracketL ? 1 : token.type === bracketR ? -1 : 0;
          // Only a closed bracket extends the result: `a[b]` is returned whole, but `a[b` gives
          // `a`.
          if (!depth) {
            end = token.end;
          }
          token = tokens.getToken();
        } while (depth && token.type !== eof);
      }
      if (token.type !== dot) {
        break;
      }
      token = tokens.getToken();
    }
    return text.slice(start, end);
  } catch (error) {
    console.error(error);
    return '';
  }
}
