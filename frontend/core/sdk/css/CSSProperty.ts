import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {experiments} from '#core/root/Runtime.ts';
import {Text} from '#models/text_utils/Text.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {ComputedStyles, CSSMatchedStyles} from './CSSMatchedStyles.ts';
import {CSSMetadata, cssMetadata} from './CSSMetadata.ts';
import {type BottomUpTreeMatching, matchDeclaration} from './CSSPropertyParser.ts';
import {CSSWideKeywordMatcher, FontMatcher} from './CSSPropertyParserMatchers.ts';
import type {CSSStyleDeclaration} from './CSSStyleDeclaration.ts';
import {formatStyle} from './formatStyle.ts';
import type {StyleSheetEdit} from './StyleSheetEdit.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({LOCAL_VALUE_UPDATED: 'localValueUpdated'});

export interface EventTypes {
  localValueUpdated: undefined;
}

const IMPORTANT = /\s*!\s*important(?:\s|\/\*.*?\*\/)*$/is;
const STRING_OR_COMMENT = /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|url\([^)"']*\)|(\/\*.*?\*\/)/gs;

/** Functions whose text may become any part of a value, so that nobody can split the value before: `--own()` too. */
const SUBSTITUTION = /(?<![\w-])(?:var|env|attr|if|inherit|--[^\s"'(),]+)\(/i;

export const hasSubstitutions = (value: string): boolean =>
  SUBSTITUTION.test(value) && SUBSTITUTION.test(value.replace(STRING_OR_COMMENT, ' '));

const withSemicolon = (text: string) => (text.endsWith(';') ? text : `${text};`);

/**
 * Comments can't be nested, so those inside the declaration are moved behind it. Anything else that would end the
 * comment is escaped.
 */
function commentOut(declaration: string): string {
  const comments: string[] = [];
  const bare = declaration.replace(STRING_OR_COMMENT, (text, comment?: string) => {
    if (comment) {
      comments.push(comment);
    }
    return comment ? ' ' : text;
  });
  return [`/* ${withSemicolon(bare.trim()).replaceAll('*/', '*\\/')} */`, ...comments].join(' ');
}

/**
 * One declaration of a style. Edits are sent to the page, and the style then creates its declarations again from the
 * reply.
 */
export class CSSProperty extends ObjectWrapper<EventTypes> {
  static readonly formatStyle = formatStyle;

  readonly ownerStyle: CSSStyleDeclaration;
  index: number;
  readonly name: string;
  /** As the page reports it. It may include `!important`. */
  value: string;
  readonly important: boolean;
  /** Whether the declaration is commented out. */
  readonly disabled: boolean;
  readonly parsedOk: boolean;
  /** Whether it was derived from a shorthand. */
  readonly implicit: boolean;
  readonly text: string | undefined;
  range: TextRange | null;
  readonly #longhands: CSSProperty[];
  #active = true;
  #invalidString?: string;

  constructor(ownerStyle: CSSStyleDeclaration, index: number, payload: Protocol.CSS.CSSProperty) {
    super();
    const {name, value, disabled = false} = payload;
    // Browsers leave the flag out of written custom properties. If the property has a type, they also take the text of
    // the flag for a part of the value, and call it invalid.
    const isImportantVariable = name.startsWith('--') && IMPORTANT.test(value);
    const important = payload.important || isImportantVariable;
    const parsedOk = (payload.parsedOk ?? true) || isImportantVariable;
    this.ownerStyle = ownerStyle;
    this.index = index;
    this.name = name;
    this.value = value;
    this.important = important;
    this.disabled = disabled;
    this.parsedOk = parsedOk;
    this.implicit = Boolean(payload.implicit);
    this.text = payload.text;
    this.range = payload.range ? TextRange.fromObject(payload.range) : null;

    const ownValue = this.valueWithoutImportant();
    const longhandValue = CSSMetadata.isCSSWideKeyword(ownValue) ? ownValue : '';
    // An empty list means that the engine knows no longhands, whatever the standards say. For parts that it can't read yet,
    // it names the initial values.
    const reported = payload.longhandProperties;
    const longhands =
      (reported?.length && hasSubstitutions(value) ? reported.map(({name}) => ({name, value: ''})) : reported) ??
      cssMetadata()
        .getLonghands(name)
        ?.map(longhand => ({name: longhand, value: longhandValue})) ??
      [];
    const shared = {important, disabled, parsedOk, implicit: true, longhandProperties: []};
    this.#longhands = longhands.map(
      (longhand, i) =>
        new CSSProperty(ownerStyle, index + i + 1, {name: longhand.name, value: longhand.value, ...shared}),
    );
  }

  static parsePayload(ownerStyle: CSSStyleDeclaration, index: number, payload: Protocol.CSS.CSSProperty): CSSProperty {
    return new CSSProperty(ownerStyle, index, payload);
  }

  /** The white space at the beginning of the second line. */
  static detectIndentation(text: string): string {
    return /\n([ \t]*)/.exec(text)?.[1] ?? '';
  }

  get propertyText(): string {
    return this.text ?? (this.name && this.#textWithValue(this.value));
  }

  #textWithValue(value: string): string {
    return `${this.name}: ${value}${this.important && !IMPORTANT.test(value) ? ' !important' : ''};`;
  }

  valueWithoutImportant(): string {
    return this.value.replace(IMPORTANT, '');
  }

  getLonghandProperties(): CSSProperty[] {
    return this.#longhands;
  }

  /** Whether no other declaration in the same style overrides it. */
  activeInStyle(): boolean {
    return this.#active;
  }

  setActive(active: boolean): void {
    this.#active = active;
  }

  parseValue(matchedStyles: CSSMatchedStyles, computedStyles: ComputedStyles): BottomUpTreeMatching | null {
    return this.parseExpression(this.value, matchedStyles, computedStyles);
  }

  /** Matches a text as if it were the value of this declaration. */
  parseExpression(
    expression: string,
    matchedStyles: CSSMatchedStyles,
    computedStyles: ComputedStyles,
  ): BottomUpTreeMatching | null {
    if (!this.parsedOk) {
      return null;
    }
    return matchDeclaration(this.name, expression, [
      ...matchedStyles.propertyMatchers(this.ownerStyle, computedStyles),
      new CSSWideKeywordMatcher(this, matchedStyles),
      ...(experiments.isEnabled('font-editor') ? [new FontMatcher()] : []),
    ]);
  }

  /** The position of the name in the style sheet. */
  nameRange(): TextRange | null {
    return this.#ranges()?.[0] ?? null;
  }

  valueRange(): TextRange | null {
    return this.#ranges()?.[1] ?? null;
  }

  #ranges(): [name: TextRange, value: TextRange] | null {
    const {range, text = '', name, value} = this;
    const nameOffset = text.indexOf(name);
    const valueOffset = text.lastIndexOf(value);
    if (!range || !text || nameOffset === -1 || nameOffset > valueOffset) {
      return null;
    }
    const rangeOf = (offset: number, {length}: string) =>
      new Text(text).toTextRange({offset, length}).relativeFrom(range.startLine, range.startColumn);
    return [rangeOf(nameOffset, name), rangeOf(valueOffset, value)];
  }

  rebase(edit: StyleSheetEdit): void {
    if (this.range && edit.styleSheetId === this.ownerStyle.styleSheetId) {
      this.range = edit.move(this.range);
    }
  }

  /**
   * Replaces the declaration with a text, which may contain any number of declarations. Throws for a style without
   * source.
   */
  async setText(text: string, majorChange: boolean, overwrite = false): Promise<boolean> {
    const style = this.ownerStyle;
    if (!style) {
      throw new Error('No ownerStyle for property');
    }
    if (!style.styleSheetId) {
      throw new Error('No owner style id');
    }
    if (!this.range || !style.range) {
      throw new Error('Style not editable');
    }
    if (majorChange) {
      userMetrics.actionTaken(Action.StyleRuleEdited);
      if (style.parentRule?.isKeyframeRule()) {
        userMetrics.actionTaken(Action.StylePropertyInsideKeyframeEdited);
      }
      if (this.name.startsWith('--')) {
        userMetrics.actionTaken(Action.CustomPropertyEdited);
      }
    }
    if (overwrite && text === this.propertyText) {
      if (majorChange) {
        style.keepMinorChanges();
      }
      return true;
    }
    // Adjacent declarations may lack their semicolons. Formatting removes the superfluous ones.
    return style.setText(style.textAfterEdit(this.range, `;${text};`), majorChange);
  }

  /** Keeps `!important`. */
  setValue(value: string, majorChange: boolean, overwrite: boolean, callback?: (success: boolean) => void): void {
    void this.setText(this.#textWithValue(value), majorChange, overwrite).then(callback);
  }

  /** Changes only the displayed value, for example while it is animated, and not the page. */
  setLocalValue(value: string): void {
    this.value = value;
    this.dispatchEventToListeners('localValueUpdated');
  }

  /** The declaration as a comment. */
  disabledText(): string {
    return commentOut(this.propertyText.trim());
  }

  async setDisabled(disabled: boolean): Promise<boolean> {
    if (!this.ownerStyle) {
      return false;
    }
    const text = this.text?.trim();
    if (disabled === this.disabled || !text) {
      return true;
    }
    const newText = disabled ? this.disabledText() : withSemicolon(text.slice(2, -2).trim().replaceAll('*\\/', '*/'));
    return this.setText(newText, true, true);
  }

  setDisplayedStringForInvalidProperty(text: string): void {
    this.#invalidString = text;
  }

  getInvalidStringForInvalidProperty(): string | undefined {
    return this.#invalidString;
  }
}
