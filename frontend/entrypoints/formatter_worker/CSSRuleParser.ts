import type {CSSAtRule, CSSProperty, CSSRule, CSSStyleRule, RuleRange} from '#models/formatter/FormatterActions.ts';
import {createTokenizer} from './createTokenizer.ts';

const CHUNK_SIZE = 100_000;

const CSSParserStates = Object.freeze({
  Initial: 'Initial',
  Selector: 'Selector',
  Style: 'Style',
  PropertyName: 'PropertyName',
  PropertyValue: 'PropertyValue',
  AtRule: 'AtRule',
} as const);
type CSSParserState = keyof typeof CSSParserStates;

type PostChunk = (message: {chunk: CSSRule[]; isLastChunk: boolean}) => void;

const trim = (text: string) => text.replace(/^[\n\t\f\r ]+|[\n\t\f\r ]+$/g, '');

const emptyRange = (line: number, column: number): RuleRange => ({
  startLine: line,
  startColumn: column,
  endLine: line,
  endColumn: column,
});

function endRange(range: RuleRange, line: number, column: number): void {
  range.endLine = line;
  range.endColumn = column;
}

/**
 * Lists the rules of a style sheet that begin with an element, a class, an id or an "@", in pieces if it is long. The
 * rules within an at-rule follow it as rules of their own.
 */
export function parseCSS(text: string, postChunk: PostChunk): void {
  const parser = new CSSRuleParser(postChunk);
  parser.parse(text);
}

class CSSRuleParser {
  readonly #postChunk: PostChunk;
  #state: CSSParserState = CSSParserStates.Initial;
  #rules: CSSRule[] = [];
  #charactersInChunk = 0;
  #rule!: CSSStyleRule;
  #atRule!: CSSAtRule;
  #property!: CSSProperty;

  constructor(postChunk: PostChunk) {
    this.#postChunk = postChunk;
  }

  parse(text: string): void {
    const tokenize = createTokenizer('text/css');
    for (const [lineNumber, line] of text.split('\n').entries()) {
      tokenize(line, (token, style, start, end) => this.#takeToken(token, style, lineNumber, start, end));
      this.#takeToken('\n', null, lineNumber, line.length, line.length + 1);
    }
    this.#postChunk({chunk: this.#rules, isLastChunk: true});
  }

  #takeToken(token: string, style: string | null, line: number, start: number, end: number): void {
    const styles = style?.split(' ') ?? [];
    const hasStyle = (...names: string[]) => names.some(name => styles.includes(name));
    /** Punctuation counts only outside of strings, comments and the like. */
    const isMark = (...marks: string[]) => !style && marks.includes(token);

    switch (this.#state) {
      case CSSParserStates.Initial:
        if (hasStyle('qualifier', 'builtin', 'tag')) {
          this.#rule = {
            selectorText: token,
            lineNumber: line,
            columnNumber: start,
            styleRange: emptyRange(line, start),
            properties: [],
          };
          this.#state = CSSParserStates.Selector;
        } else if (hasStyle('def')) {
          this.#atRule = {atRule: token, lineNumber: line, columnNumber: start};
          this.#state = CSSParserStates.AtRule;
        }
        break;
      case CSSParserStates.Selector:
        if (isMark('{')) {
          this.#rule.selectorText = trim(this.#rule.selectorText);
          this.#rule.styleRange = emptyRange(line, end);
          this.#state = CSSParserStates.Style;
        } else {
          this.#rule.selectorText += token;
        }
        break;
      case CSSParserStates.AtRule:
        if (isMark(';', '{')) {
          this.#atRule.atRule = trim(this.#atRule.atRule);
          this.#finish(this.#atRule);
        } else {
          this.#atRule.atRule += token;
        }
        break;
      case CSSParserStates.Style:
        if (hasStyle('meta', 'property', 'variable-2')) {
          this.#property = {
            name: token,
            value: '',
            range: emptyRange(line, start),
            nameRange: emptyRange(line, start),
            valueRange: emptyRange(line, start),
          };
          this.#state = CSSParserStates.PropertyName;
        } else if (isMark('}')) {
          this.#finishStyle(line, start);
        } else if (hasStyle('comment')) {
          this.#takeDisabledDeclaration(token, line, start, end);
        }
        break;
      case CSSParserStates.PropertyName:
        if (isMark(':')) {
          endRange(this.#property.nameRange, line, start);
          this.#property.valueRange = emptyRange(line, end);
          this.#state = CSSParserStates.PropertyValue;
        } else if (hasStyle('property')) {
          this.#property.name += token;
        }
        break;
      case CSSParserStates.PropertyValue:
        if (isMark(';', '}')) {
          endRange(this.#property.valueRange, line, start);
          endRange(this.#property.range, line, token === ';' ? end : start);
          this.#rule.properties.push(this.#property);
          if (token === '}') {
            this.#finishStyle(line, start);
          } else {
            this.#state = CSSParserStates.Style;
          }
        } else if (!hasStyle('comment')) {
          this.#property.value += token;
        }
        break;
      default:
        throw new Error('Unknown CSS parser state.');
    }

    this.#charactersInChunk += end - start;
    if (this.#charactersInChunk > CHUNK_SIZE) {
      this.#postChunk({chunk: this.#rules, isLastChunk: false});
      this.#rules = [];
      this.#charactersInChunk = 0;
    }
  }

  #finishStyle(line: number, column: number): void {
    endRange(this.#rule.styleRange, line, column);
    this.#finish(this.#rule);
  }

  #finish(rule: CSSRule): void {
    this.#rules.push(rule);
    this.#state = CSSParserStates.Initial;
  }

  /** A comment that holds nothing but one declaration is one that was switched off. */
  #takeDisabledDeclaration(comment: string, line: number, start: number, end: number): void {
    if (!/^\/\*.*\*\/$/s.test(comment) || comment.length < 4) {
      return;
    }
    const rules: CSSRule[] = [];
    parseCSS(`a{\n${comment.slice(2, -2)}}`, ({chunk}) => void rules.push(...chunk));
    const [rule] = rules;
    if (rules.length !== 1 || !('properties' in rule) || rule.properties.length !== 1) {
      return;
    }
    const [property] = rule.properties;
    for (const range of [property.nameRange, property.valueRange]) {
      range.startLine += line - 1;
      range.endLine += line - 1;
      range.startColumn += start + 2;
      range.endColumn += start + 2;
    }
    const range = {startLine: line, startColumn: start, endLine: line, endColumn: end};
    this.#rule.properties.push({...property, disabled: true, range});
  }
}
