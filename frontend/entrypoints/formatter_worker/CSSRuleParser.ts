/*
 * Turns the text of a style sheet into a flat list of records with their positions.
 * StyleSheetReader splits the text into parts, given as token indexes, and #take() handles them in
 * order. Rules being read lie on a stack: "{" pushes one, declarations go to the topmost, and "}"
 * pops it and files its record. The positions come from #range(), which turns token indexes into
 * lines and columns counted from 0.
 */
import {tokenTypes} from 'css-tree/tokenizer';
import {findLineEndingIndexes} from '#core/platform/StringUtilities.ts';
import type {CSSProperty, CSSRule, CSSStyleRule, RuleRange} from '#models/formatter/FormatterActions.ts';
import {type StyleSheetPart, StyleSheetReader} from '#models/text_utils/StyleSheetReader.ts';
import {TextCursor} from '#models/text_utils/TextCursor.ts';

/**
 * In characters of source text, not in rules. A piece is posted after the part that exceeds it,
 * and may be empty if one long rule is still open.
 */
const CHUNK_SIZE = 100_000;

/**
 * Called at least once, and before parseCSS() returns. The last call, and no other, has
 * isLastChunk set.
 */
type PostChunk = (message: {chunk: CSSRule[]; isLastChunk: boolean}) => void;

/** A rule whose "}" wasn't read yet. */
interface OpenRule {
  rule: CSSStyleRule;
  /** Whether its declarations apply to elements, so that a comment in it may be a declaration that was switched off. */
  isStyle: boolean;
  /** The selectors and conditions that apply to what it contains. */
  path: string[];
}

/** Lists the rules of a style sheet, in pieces if it is long. A rule within another one has a record of its own. */
export function parseCSS(text: string, postChunk: PostChunk): void {
  new CSSRuleParser(text, postChunk).parse();
}

class CSSRuleParser {
  readonly #postChunk: PostChunk;
  readonly #reader: StyleSheetReader;
  readonly #cursor: TextCursor;
  /**
   * The innermost rule is last.
   */
  readonly #openRules: OpenRule[] = [];
  /**
   * Replaced, not emptied, after each post, since the receiver may keep the array it got.
   */
  #rules: CSSRule[] = [];
  #chunkStart = 0;

  constructor(text: string, postChunk: PostChunk) {
    this.#postChunk = postChunk;
    this.#reader = new StyleSheetReader(text);
    this.#cursor = new TextCursor(findLineEndingIndexes(text));
  }

  parse(): void {
    let end = 0;
    for (const part of this.#reader.parts()) {
      this.#take(part);
      end = part.mark;
      const offset = this.#reader.offset(part.mark);
      if (offset - this.#chunkStart > CHUNK_SIZE) {
        this.#postChunk({chunk: this.#rules, isLastChunk: false});
        this.#rules = [];
        this.#chunkStart = offset;
      }
    }
    // The end of the text also ends the rules.
    while (this.#openRules.length) {
      this.#close(end);
    }
    this.#postChunk({chunk: this.#rules, isLastChunk: true});
  }

  #take(part: StyleSheetPart): void {
    const openRule = this.#openRules.at(-1);
    switch (part.kind) {
      case 'open':
        this.#open(part);
        break;
      case 'close':
        this.#close(part.mark);
        break;
      case 'declaration':
        // A declaration outside of any rule is dropped.
        openRule?.rule.properties.push(this.#property(part));
        break;
      case 'statement':
        this.#addAtRule(part);
        break;
      case 'comment':
        if (openRule?.isStyle) {
          this.#takeDisabledDeclaration(part, openRule.rule);
        }
    }
  }

  #open(part: StyleSheetPart): void {
    const {first, end, mark} = part;
    const parent = this.#openRules.at(-1);
    const ancestors = parent?.path ?? [];
    const isAtRule = this.#addAtRule(part);
    const text = this.#reader.slice(first, end);
    const {startLine, startColumn} = this.#range(first, first);
    const rule: CSSStyleRule = {
      selectorText: isAtRule ? '' : text,
      lineNumber: startLine,
      columnNumber: startColumn,
      styleRange: this.#range(mark + 1, mark + 1),
      properties: [],
      ancestors: isAtRule ? [...ancestors, text] : ancestors,
    };
    this.#openRules.push({rule, isStyle: !isAtRule || Boolean(parent?.isStyle), path: [...ancestors, text]});
  }

  #close(mark: number): void {
    const {rule} = this.#openRules.pop()!;
    const {startLine, startColumn} = this.#range(mark, mark);
    // Until now the range ended where it began, just after the "{".
    rule.styleRange.endLine = startLine;
    rule.styleRange.endColumn = startColumn;
    if (rule.selectorText || rule.properties.length) {
      this.#rules.push(rule);
    }
  }

  #addAtRule({kind, first, end}: StyleSheetPart): boolean {
    // The result tells #open() which kind of rule it has. Statements that don't start with an
    // at-keyword are passed over.
    if (this.#reader.type(first) !== tokenTypes.AtKeyword) {
      return false;
    }
    const {startLine, startColumn} = this.#range(first, first);
    this.#rules.push({
      atRule: this.#reader.slice(first, end),
      hasBlock: kind === 'open',
      lineNumber: startLine,
      columnNumber: startColumn,
      ancestors: this.#openRules.at(-1)?.path ?? [],
    });
    return true;
  }

  #property({first, mark, colon}: StyleSheetPart): CSSProperty {
    const reader = this.#reader;
    // A name can take two tokens, as in "*zoom", where the asterisk is one of its own.
    const nameEnd = reader.type(first) === tokenTypes.Ident ? first + 1 : first + 2;
    let value = '';
    for (let index = colon + 1; index < mark; index++) {
      value += reader.type(index) === tokenTypes.Comment ? '' : reader.slice(index, index + 1);
    }
    return {
      name: reader.slice(first, nameEnd),
      value,
      range: this.#range(first, reader.type(mark) === tokenTypes.Semicolon ? mark + 1 : mark),
      nameRange: this.#range(first, colon),
      valueRange: this.#range(colon + 1, mark),
    };
  }

  /** A comment that holds nothing but one declaration is one that was switched off. */
  #takeDisabledDeclaration({first, mark}: StyleSheetPart, owner: CSSStyleRule): void {
    const comment = this.#reader.slice(first, first + 1);
    // The dot matches no line break, so this takes only comments on a single line, on which the
    // shift of positions below relies. It also rejects a comment left open at the end of the text.
    if (!/^\/\*.*\*\/$/.test(comment) || comment.length < 4) {
      return;
    }
    const rules: CSSRule[] = [];
    parseCSS(`a{\n${comment.slice(2, -2)}}`, ({chunk}) => void rules.push(...chunk));
    const [rule] = rules;
    if (rules.length !== 1 || !('properties' in rule) || rule.properties.length !== 1) {
      return;
    }
    const [property] = rule.properties;
    const range = this.#range(first, mark + 1);
    for (const inner of [property.nameRange, property.valueRange]) {
      inner.startLine += range.startLine - 1;
      inner.endLine += range.startLine - 1;
      inner.startColumn += range.startColumn + 2;
      inner.endColumn += range.startColumn + 2;
    }
    owner.properties.push({...property, disabled: true, range});
  }

  /** From the start of one token to the start of another. */
  #range(first: number, end: number): RuleRange {
    const positions = [first, end].map(index => {
      this.#cursor.resetTo(this.#reader.offset(index));
      return [this.#cursor.lineNumber(), this.#cursor.columnNumber()];
    });
    const [[startLine, startColumn], [endLine, endColumn]] = positions;
    return {startLine, startColumn, endLine, endColumn};
  }
}
