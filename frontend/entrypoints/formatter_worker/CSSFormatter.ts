import {tokenTypes} from 'css-tree/tokenizer';
import {type StyleSheetPart, StyleSheetReader} from '#models/text_utils/StyleSheetReader.ts';
import type {FormattedContentBuilder} from './FormattedContentBuilder.ts';

/** The conditions of these rules contain features with values, such as "(width: 1px)". */
const RULES_WITH_FEATURES = /^@(?:media|container)$/i;

/**
 * Pretty-prints style sheets, with one declaration per line and a blank line after each rule. Browsers read the result
 * as they read the original: white space changes only where it has no meaning.
 */
export class CSSFormatter {
  readonly #builder: FormattedContentBuilder;
  #reader = new StyleSheetReader('');
  #textOffset = 0;

  constructor(builder: FormattedContentBuilder) {
    this.#builder = builder;
  }

  format(text: string, from: number, to: number): void {
    const builder = this.#builder;
    const reader = new StyleSheetReader(text.slice(from, to));
    this.#reader = reader;
    this.#textOffset = from;
    const enforces = builder.setEnforceSpaceBetweenWords(false);
    let isAfterRule = false;
    for (const part of reader.parts()) {
      if (part.kind === 'close') {
        builder.addNewLine();
        builder.decreaseNestingLevel();
      } else if (isAfterRule) {
        builder.addNewLine(true);
      }
      isAfterRule = part.kind === 'close';
      this.#write(part);
      if (part.kind === 'open') {
        builder.increaseNestingLevel();
      }
    }
    builder.setEnforceSpaceBetweenWords(enforces);
  }

  #write({kind, first, end, mark, colon}: StyleSheetPart): void {
    const builder = this.#builder;
    const reader = this.#reader;
    if (kind === 'declaration') {
      this.#writeTokens(first, reader.type(colon - 1) === tokenTypes.WhiteSpace ? colon - 1 : colon);
      this.#writeText(colon, colon + 1);
      const value = reader.skipWhiteSpace(colon + 1);
      if (value < end) {
        builder.addSoftSpace();
      }
      if (reader.slice(first, colon).startsWith('--')) {
        // Scripts can read these values as they were written.
        this.#writeText(value, end);
      } else {
        this.#writeTokens(value, end);
      }
    } else {
      this.#writeTokens(first, end);
    }

    if (kind === 'comment') {
      builder.addNewLine();
      return;
    }
    const type = reader.type(mark);
    if (kind === 'open' && first < end) {
      builder.addSoftSpace();
    }
    if (kind === 'open' || kind === 'close' || type === tokenTypes.Semicolon) {
      this.#writeText(mark, mark + 1);
    }
    // A line break could end a string that is still open at the end of the text.
    if (type !== undefined) {
      builder.addNewLine();
    }
  }

  /** Each run of white space becomes a single space. */
  #writeTokens(first: number, end: number): void {
    const reader = this.#reader;
    const hasFeatures = RULES_WITH_FEATURES.test(reader.slice(first, Math.min(first + 1, end)));
    let written = first;
    for (let index = first; index < end; index++) {
      const type = reader.type(index);
      if (type === tokenTypes.WhiteSpace) {
        this.#writeText(written, index);
        written = index + 1;
        if (reader.type(index - 1) === tokenTypes.BadString) {
          // Only the line break ends it.
          this.#builder.addNewLine();
        } else {
          this.#builder.addSoftSpace();
        }
      } else if (hasFeatures && type === tokenTypes.Colon && this.#isAfterFeature(index)) {
        this.#writeText(written, index + 1);
        written = index + 1;
        this.#builder.addSoftSpace();
      }
    }
    this.#writeText(written, end);
  }

  #isAfterFeature(colon: number): boolean {
    const reader = this.#reader;
    return reader.type(colon - 1) === tokenTypes.Ident && reader.type(colon - 2) === tokenTypes.LeftParenthesis;
  }

  #writeText(first: number, end: number): void {
    if (first < end) {
      this.#builder.addToken(this.#reader.slice(first, end), this.#textOffset + this.#reader.offset(first));
    }
  }
}
