import {tokenTypes} from 'css-tree/tokenizer';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DOMModelUndoStack} from '#core/sdk/dom/DOMModelUndoStack.ts';
import {type StyleSheetPart, StyleSheetReader} from '#models/text_utils/StyleSheetReader.ts';
import {Text} from '#models/text_utils/Text.ts';
import {SourceRange, TextRange} from '#models/text_utils/TextRange.ts';
import type {CSSStyleDeclaration} from './CSSStyleDeclaration.ts';
import {type DeclarationBlock, readDeclarationBlock} from './DeclarationBlock.ts';
import {StyleSheetEdit} from './StyleSheetEdit.ts';

/** Styles that another inspector has changed since the page described them. Their ranges may fit by chance. */
const outdated = new WeakSet<CSSStyleDeclaration>();

/** The sheet's text around a block, and what was read from it. Reading a large sheet takes longer than a preview. */
const surroundings = new WeakMap<CSSStyleDeclaration, {before: string; after: string; rule: EnclosingRule | null}>();

/**
 * Gives a block of declarations a new text, in place if the page can do that.
 *
 * The page finds a block by its range, but among nested rules it loses sight of some: of one that fills the braces of an
 * at-rule, and of one without a valid declaration if other rules have the same selector. It couldn't undo an edit that
 * ends there, or would change another rule. So in these cases it has to read the whole sheet again. That restarts
 * animations and loads fonts again, so a preview does it only if further ones can then be made in place.
 */
export async function writeDeclarations(
  style: CSSStyleDeclaration,
  text: string,
  majorChange: boolean,
): Promise<boolean> {
  const writer = new BlockWriter(style, text, majorChange);
  return (await style.cssModel().applyEdit(style.styleSheetId!, majorChange, () => writer.write())) !== null;
}

class BlockWriter {
  readonly #style: CSSStyleDeclaration;
  readonly #styleSheetId: string;
  #range: TextRange;
  readonly #oldText: string | undefined;
  readonly #text: string;
  readonly #majorChange: boolean;

  constructor(style: CSSStyleDeclaration, text: string, majorChange: boolean) {
    this.#style = style;
    this.#styleSheetId = style.styleSheetId!;
    this.#range = style.range!;
    this.#oldText = style.cssText;
    this.#text = text;
    this.#majorChange = majorChange;
  }

  async write(): Promise<StyleSheetEdit | null> {
    const style = this.#style;
    const text = this.#text;
    const {cssText: oldText = '', parentRule} = style;
    // The text was made for the block as it was before the edits that this one had to wait for.
    const hasChanged = style.cssText !== this.#oldText || !style.range?.equal(this.#range);
    if (hasChanged || outdated.has(style)) {
      return null;
    }
    const [oldBlock, block] = [readDeclarationBlock(oldText), readDeclarationBlock(text)];
    if (!oldBlock || !block || style.type === 'Inline') {
      return await this.#replace();
    }
    // At-rules with descriptors can't be nested.
    const hasDescriptors = parentRule && !parentRule.isStyleRule() && !parentRule.isKeyframeRule();
    const staysValid = block.isValid && style.leadingProperties().some(each => each.parsedOk && !each.disabled);
    // Unless it is a whole body, the page sees a block from the first to the last declaration.
    const keepsEnds =
      (!block.start || oldBlock.start > 0) && (block.end === text.length || oldBlock.end < oldText.length);
    const isSafe = hasDescriptors || (staysValid && keepsEnds && !block.hasRules);
    const edit = isSafe ? await this.#replace() : null;
    if (edit) {
      return edit;
    }

    const sheet = await this.#readSheet();
    const {offset, length} = new Text(sheet).toSourceRange(this.#range);
    const [before, after] = [sheet.slice(0, offset), sheet.slice(offset + length)];
    const isCurrent = sheet.slice(offset, offset + length) === oldText;
    const rule =
      isCurrent && !oldBlock.hasRules ? this.#recallRule(before, oldText, after) : readRuleAround(sheet, offset);
    const isBody = rule !== null && after.startsWith('}');
    if (isCurrent && !isSafe && !block.hasRules && rule && !rule.isAtRule) {
      const isFound = staysValid || rule.isUnmistakable;
      const hasRange = isBody || (keepsEnds && block.declarations.length > 0);
      const unmistakableEdit = isFound && hasRange ? await this.#replace() : null;
      if (unmistakableEdit) {
        return unmistakableEdit;
      }
    }
    if (!this.#majorChange && (!block.isValid || block.hasRules)) {
      return null;
    }

    const {agent} = style.cssModel();
    await style.cssModel().updateTexts();
    if (!isCurrent || sheet !== (await this.#readSheet())) {
      outdated.add(style);
      return null;
    }
    // A blank sets the block apart from the at-rule whose braces it fills.
    const margin = text && isBody && rule.isAtRule ? ' ' : '';
    const [start, end] = await this.#correctSheet(before, oldText, after);
    const newSheet = start + margin + text + end;
    const reply = await agent.invoke_setStyleSheetText({styleSheetId: this.#styleSheetId, text: newSheet});
    return reply.getError() ? null : this.#edit(margin + text, await this.#describe(block, margin.length), true);
  }

  /**
   * What the browser has misread would appear in the page. The sheet is corrected in a step of its own, so that an undo of
   * the edit doesn't bring that back. Returns the texts around the block.
   */
  async #correctSheet(before: string, text: string, after: string): Promise<[before: string, after: string]> {
    const cssModel = this.#style.cssModel();
    const header = cssModel.styleSheetHeaderForId(this.#styleSheetId);
    const correct = (piece: string) => header?.correctCharacters(piece) ?? piece;
    const [start, end] = [await correct(before), await correct(after)];
    if (start !== before || end !== after) {
      await cssModel.agent.invoke_setStyleSheetText({styleSheetId: this.#styleSheetId, text: start + text + end});
      DOMModelUndoStack.instance().markUndoableState(cssModel.domModel(), false);
      this.#range = new Text(start + text).toTextRange(new SourceRange(start.length, text.length));
    }
    return [start, end];
  }

  async #readSheet(): Promise<string> {
    const {text} = await this.#style.cssModel().agent.invoke_getStyleSheetText({styleSheetId: this.#styleSheetId});
    return text ?? '';
  }

  /** Reads the rule again only if the text around the block has changed. The block itself must not hold rules. */
  #recallRule(before: string, text: string, after: string): EnclosingRule | null {
    let known = surroundings.get(this.#style);
    if (known?.before !== before || known.after !== after) {
      known = {before, after, rule: readRuleAround(before + text + after, before.length)};
      surroundings.set(this.#style, known);
    }
    return known.rule;
  }

  #edit(text: string, payload: Protocol.CSS.CSSStyle, isWhole = false): StyleSheetEdit {
    return new StyleSheetEdit(this.#styleSheetId, this.#range, text, payload, {isMinor: !this.#majorChange, isWhole});
  }

  async #replace(): Promise<StyleSheetEdit | null> {
    const payload = await this.#replaceAt(this.#range, this.#text);
    return payload ? this.#edit(this.#text, payload) : null;
  }

  #replaceAt(range: TextRange, text: string): Promise<Protocol.CSS.CSSStyle | undefined> {
    const place = {styleSheetId: this.#styleSheetId, range: range.serializeToObject()};
    return this.#style.cssModel().sendStyleText(place, text);
  }

  /** Describes the block after the page has read the whole sheet. */
  async #describe({declarations, end}: DeclarationBlock, margin: number): Promise<Protocol.CSS.CSSStyle> {
    const {startLine, startColumn} = this.#range;
    const cssText = this.#text.slice(0, end);
    const range = TextRange.fromEdit(TextRange.createFromLocation(startLine, startColumn + margin), cssText);
    const toSheet = (inText: Protocol.CSS.SourceRange): TextRange =>
      TextRange.fromObject(inText).relativeFrom(range.startLine, range.startColumn);
    // The page describes a block when it is written once more. It refuses that if no declaration is valid.
    const payload = declarations.length ? await this.#replaceAt(range, cssText) : undefined;
    return (
      payload ?? {
        styleSheetId: this.#styleSheetId,
        range,
        cssText,
        shorthandEntries: [],
        cssProperties: declarations.map(each => ({...each, parsedOk: each.disabled, range: toSheet(each.range!)})),
      }
    );
  }
}

interface EnclosingRule {
  isAtRule: boolean;
  /** Whether the page finds the rule even if it has no valid declaration. */
  isUnmistakable: boolean;
}

/** The rule whose body starts at an offset. Null for a place after a nested rule. */
function readRuleAround(sheet: string, bodyStart: number): EnclosingRule | null {
  const reader = new StyleSheetReader(sheet);
  const isAtRule = ({first}: StyleSheetPart): boolean => reader.type(first) === tokenTypes.AtKeyword;
  const rules: StyleSheetPart[] = [];
  const areStyles: boolean[] = [];
  let own: StyleSheetPart | undefined;
  let hasNesting = false;
  for (const part of reader.parts()) {
    if (part.kind === 'open') {
      own = reader.offset(part.mark + 1) === bodyStart ? part : own;
      hasNesting ||= areStyles.includes(true);
      rules.push(part);
      areStyles.push(!isAtRule(part));
    } else if (part.kind === 'close') {
      areStyles.pop();
    }
  }
  if (!own) {
    return null;
  }
  const readPrelude = ({first, end}: StyleSheetPart): string =>
    reader.slice(first, end).replace(/\s+|\/\*.*?\*\//gs, '');
  const prelude = readPrelude(own);
  const isUnmistakable = !hasNesting || rules.every(rule => rule === own || readPrelude(rule) !== prelude);
  return {isAtRule: isAtRule(own), isUnmistakable};
}
