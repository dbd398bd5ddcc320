/*
 * Pretty-prints an HTML text into a builder that it shares with the formatters for scripts, JSON
 * and style sheets. format() has the whole text turned into a list of tokens and a tree of
 * elements, then #walk() goes down the tree while one cursor in the model moves through the
 * tokens. The tags serve as offsets up to which tokens are written. The cursor only moves forward,
 * so the walk has to follow the order of the document.
 */
import {CSSFormatter} from './CSSFormatter.ts';
import type {FormattedContentBuilder} from './FormattedContentBuilder.ts';
import {HTMLModel, type HTMLModelElement, type HTMLToken, hasStyle} from './HTMLModel.ts';
import {JavaScriptFormatter} from './JavaScriptFormatter.ts';
import {JSONFormatter} from './JSONFormatter.ts';

const JAVASCRIPT_TYPES = new Set([
  '',
  'application/ecmascript',
  'application/javascript',
  'application/x-ecmascript',
  'application/x-javascript',
  'module',
  'text/ecmascript',
  'text/javascript',
  'text/javascript1.0',
  'text/javascript1.1',
  'text/javascript1.2',
  'text/javascript1.3',
  'text/javascript1.4',
  'text/javascript1.5',
  'text/jscript',
  'text/livescript',
  'text/x-ecmascript',
  'text/x-javascript',
]);
const JSON_TYPE = /^(?:application\/(?:json|\w+\+json)|importmap|speculationrules)$/;

/** Pretty-prints documents with their scripts and style sheets. Elements with child elements get lines of their own. */
export class HTMLFormatter {
  readonly #builder: FormattedContentBuilder;
  readonly #javaScriptFormatter: JavaScriptFormatter;
  readonly #jsonFormatter: JSONFormatter;
  readonly #cssFormatter: CSSFormatter;
  #text = '';
  #model!: HTMLModel;

  constructor(builder: FormattedContentBuilder) {
    this.#builder = builder;
    this.#javaScriptFormatter = new JavaScriptFormatter(builder);
    this.#jsonFormatter = new JSONFormatter(builder);
    this.#cssFormatter = new CSSFormatter(builder);
  }

  /** Throws when an inline script has a syntax error. */
  format(text: string): void {
    this.#text = text;
    this.#model = new HTMLModel(text);
    this.#walk(this.#model.document());
  }

  /**
   * Writes the element in stretches that each end at an offset: what precedes it, its open tag,
   * its children, the remaining content and its close tag. The root and close tags that the model
   * made up have no width, so their stretches write nothing.
   */
  #walk(element: HTMLModelElement): void {
    const {openTag, closeTag, parent, children} = element;
    if (!openTag || !closeTag) {
      throw new Error('Element is missing open or close tag');
    }
    const builder = this.#builder;
    // A ul that holds an li gets its tags on separate lines and its content one level deeper. The
    // li, holding just text, stays on one line.
    const isIndented = children.length > 0 && parent !== null;
    if (parent) {
      // What precedes the open tag is content of the parent, and #writeToken() compares offsets
      // with the tags of the element it is given.
      this.#writeTokens(parent, openTag.startOffset);
    }
    if (isIndented) {
      builder.addNewLine();
    }
    this.#writeTokens(element, openTag.endOffset);
    if (isIndented) {
      builder.increaseNestingLevel();
      builder.addNewLine();
    }
    for (const child of children) {
      this.#walk(child);
    }
    this.#writeTokens(element, closeTag.startOffset);
    if (isIndented) {
      builder.decreaseNestingLevel();
      builder.addNewLine();
    }
    this.#writeTokens(element, closeTag.endOffset);
    builder.addNewLine();
  }

  #writeTokens(element: HTMLModelElement, end: number): void {
    for (let token = this.#model.peekToken(); token && token.startOffset < end; token = this.#model.peekToken()) {
      this.#writeToken(element, token);
      this.#model.nextToken();
    }
  }

  #writeToken(element: HTMLModelElement, token: HTMLToken): void {
    const builder = this.#builder;
    const {value, startOffset} = token;
    if (!value.trim()) {
      return;
    }
    if (hasStyle(token, 'comment') || hasStyle(token, 'meta')) {
      builder.addNewLine();
      builder.addToken(value.trim(), startOffset);
      builder.addNewLine();
      return;
    }
    // The tokens of the element's own tags come through here too, and must not be taken for a
    // script or style sheet.
    const isInBody = startOffset >= element.openTag!.endOffset && startOffset < element.closeTag!.startOffset;
    if (isInBody && (element.name === 'style' || element.name === 'script')) {
      builder.addNewLine();
      builder.increaseNestingLevel();
      this.#writeRawText(element, token);
      builder.decreaseNestingLevel();
      return;
    }
    // White space between attributes was dropped above, so it has to be asked for again.
    if (!isInBody && hasStyle(token, 'attribute')) {
      builder.addSoftSpace();
    }
    builder.addToken(value, startOffset);
  }

  #writeRawText(element: HTMLModelElement, {value, startOffset, endOffset}: HTMLToken): void {
    if (element.name === 'style') {
      this.#cssFormatter.format(this.#text, startOffset, endOffset);
      return;
    }
    // The model leaves the quotes around attribute values: "Module" in quotes becomes module. The
    // second trim removes spaces that stood inside the quotes.
    const type = (element.openTag!.attributes.get('type') ?? '')
      .toLowerCase()
      .trim()
      .replace(/^(["'])(.*)\1$/s, '$2')
      .trim();
    if (JAVASCRIPT_TYPES.has(type)) {
      this.#javaScriptFormatter.format(this.#text, startOffset, endOffset);
    } else if (JSON_TYPE.test(type)) {
      this.#jsonFormatter.format(this.#text, startOffset, endOffset);
    } else {
      // Content of another type is written unchanged, as one token. The break puts the close tag
      // on its own line.
      this.#builder.addToken(value, startOffset);
      this.#builder.addNewLine();
    }
  }
}
