import {createTokenizer} from './createTokenizer.ts';
import type {FormattedContentBuilder} from './FormattedContentBuilder.ts';

const WHITE_SPACE = /^[\n\t\f\r ]+$/;

/** Pretty-prints style sheets, with one declaration per line and a blank line after each rule. */
export class CSSFormatter {
  readonly #builder: FormattedContentBuilder;
  #eatWhitespace = false;
  #seenProperty = false;
  #inPropertyValue = false;
  #afterClosingBrace = false;

  constructor(builder: FormattedContentBuilder) {
    this.#builder = builder;
  }

  format(text: string, from: number, to: number): void {
    this.#eatWhitespace = true;
    this.#seenProperty = false;
    this.#inPropertyValue = false;
    this.#afterClosingBrace = false;
    const enforces = this.#builder.setEnforceSpaceBetweenWords(false);
    createTokenizer('text/css')(text.slice(from, to), (token, style, start) => {
      this.#writeToken(token, style, from + start);
      // White space at the beginning of a line is of no interest.
      this.#eatWhitespace ||= token.includes('\n');
    });
    this.#builder.setEnforceSpaceBetweenWords(enforces);
  }

  #writeToken(token: string, style: string | null, offset: number): void {
    const builder = this.#builder;
    if (!this.#inPropertyValue && /^(?:property|variable-2)/.test(style ?? '')) {
      this.#seenProperty = true;
    }
    if (WHITE_SPACE.test(token)) {
      if (!this.#eatWhitespace) {
        builder.addSoftSpace();
      }
      return;
    }
    this.#eatWhitespace = false;

    const isClosingBrace = token === '}';
    if (isClosingBrace) {
      if (this.#inPropertyValue) {
        builder.addNewLine();
      }
      builder.decreaseNestingLevel();
      this.#inPropertyValue = false;
    } else if (this.#afterClosingBrace) {
      builder.addNewLine(true);
    }
    this.#afterClosingBrace = isClosingBrace;

    if (token === ':' && !this.#inPropertyValue && this.#seenProperty) {
      builder.addToken(token, offset);
      builder.addSoftSpace();
      this.#eatWhitespace = true;
      this.#inPropertyValue = true;
      this.#seenProperty = false;
      return;
    }
    if (token === '{') {
      // The condition of a media query reads like a declaration, and ends here.
      this.#seenProperty = false;
      this.#inPropertyValue = false;
      builder.addSoftSpace();
      builder.addToken(token, offset);
      builder.addNewLine();
      builder.increaseNestingLevel();
      return;
    }

    builder.addToken(token.replace(/[\n\t\f\r ]+$/, ''), offset);
    if (style === 'comment' && !this.#inPropertyValue && !this.#seenProperty) {
      builder.addNewLine();
    }
    if (token === ';' && this.#inPropertyValue) {
      this.#inPropertyValue = false;
      builder.addNewLine();
    } else if (isClosingBrace) {
      builder.addNewLine();
    }
  }
}
