/*
 * Breaks JSON into lines by the first character of each token, and writes it to a builder that the
 * caller may already have indented. For this reason the depth of brackets is counted here, apart
 * from the nesting level of the builder.
 */
import {createTokenizer} from './createTokenizer.ts';
import type {FormattedContentBuilder} from './FormattedContentBuilder.ts';

/** Pretty-prints JSON, with one member or element per line. Each text of an NDJSON file begins a line. */
export class JSONFormatter {
  readonly #builder: FormattedContentBuilder;

  constructor(builder: FormattedContentBuilder) {
    this.#builder = builder;
  }

  format(text: string, from: number, to: number): void {
    const builder = this.#builder;
    let depth = 0;
    let isNextText = false;
    createTokenizer('application/json')(text.slice(from, to), (token, _style, start) => {
      const offset = from + start;
      if (isNextText) {
        builder.addNewLine();
        isNextText = false;
      }
      switch (token[0]) {
        case '{':
        case '[':
          depth++;
          builder.addToken(token, offset);
          // Empty brackets stay together, as in {}. The closing bracket makes the same test
          // backwards, so the level is lowered only if it was raised here.
          if (text[offset + 1] !== '}' && text[offset + 1] !== ']') {
            builder.addNewLine();
            builder.increaseNestingLevel();
          }
          break;
        case '}':
        case ']':
          depth = Math.max(0, depth - 1);
          if (text[offset - 1] !== '{' && text[offset - 1] !== '[') {
            builder.decreaseNestingLevel();
            builder.addNewLine();
          }
          builder.addToken(token, offset);
          break;
        case ':':
          builder.addToken(token, offset);
          builder.addSoftSpace();
          break;
        case ',':
          builder.addToken(token, offset);
          builder.addNewLine();
          break;
        case ' ':
        case '\t':
        case '\r':
        case '\n':
        case undefined:
          // White space is dropped, but a line break outside of all brackets separates two texts,
          // and the next token then begins a new line.
          isNextText = depth === 0 && token.includes('\n');
          break;
        default:
          builder.addToken(token, offset);
      }
    });
  }
}
