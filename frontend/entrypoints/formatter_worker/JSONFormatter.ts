import {createTokenizer} from './createTokenizer.ts';
import type {FormattedContentBuilder} from './FormattedContentBuilder.ts';

/** Pretty-prints JSON, with one member or element per line. */
export class JSONFormatter {
  readonly #builder: FormattedContentBuilder;

  constructor(builder: FormattedContentBuilder) {
    this.#builder = builder;
  }

  format(text: string, from: number, to: number): void {
    const builder = this.#builder;
    createTokenizer('application/json')(text.slice(from, to), (token, _style, start) => {
      const offset = from + start;
      switch (token[0]) {
        case '{':
        case '[':
          builder.addToken(token, offset);
          if (text[offset + 1] !== '}' && text[offset + 1] !== ']') {
            builder.addNewLine();
            builder.increaseNestingLevel();
          }
          break;
        case '}':
        case ']':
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
        case '\n':
        case undefined:
          break;
        default:
          builder.addToken(token, offset);
      }
    });
  }
}
