/*
 * Models a rule that is matched by selectors, along with the conditions and layers around it. The
 * constructor turns a protocol payload into selector values and one list for each kind of
 * enclosing rule. The selectors' joint text and range are worked out from the current selectors on
 * each call, so they follow every edit. When the sheet is edited, the selectors are either
 * replaced from the edit's payload or moved, and the conditions are moved with them.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {CSSContainerQuery} from './CSSContainerQuery.ts';
import {CSSLayer} from './CSSLayer.ts';
import {CSSMedia} from './CSSMedia.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSRule} from './CSSRule.ts';
import {CSSScope} from './CSSScope.ts';
import {CSSSupports} from './CSSSupports.ts';
import {CSSValue} from './CSSValue.ts';
import type {StyleSheetEdit} from './StyleSheetEdit.ts';

/** A rule with selectors. The lists of enclosing rules start with the innermost. */
export class CSSStyleRule extends CSSRule {
  selectors: CSSValue[] = [];
  readonly nestingSelectors: string[] | undefined;
  readonly media: CSSMedia[];
  readonly containerQueries: CSSContainerQuery[];
  readonly supports: CSSSupports[];
  readonly scopes: CSSScope[];
  readonly layers: CSSLayer[];
  /** The types of the enclosing rules, which tell how the lists above are interleaved. */
  readonly ruleTypes: Protocol.CSS.CSSRuleType[];
  /** The document or shadow root that the rule's sheet belongs to. */
  readonly treeScope: Protocol.DOM.BackendNodeId | undefined;
  readonly wasUsed: boolean;

  constructor(cssModel: CSSModel, payload: Protocol.CSS.CSSRule, wasUsed = false) {
    super(cssModel, payload);
    // Has to come after super(), because the field initializer that empties the selectors runs
    // once super() returns and would wipe out anything set earlier.
    this.reinitializeSelectors(payload.selectorList);
    this.nestingSelectors = payload.nestingSelectors;
    this.media = CSSMedia.parseMediaArrayPayload(cssModel, payload.media ?? []);
    this.containerQueries = CSSContainerQuery.parseContainerQueriesPayload(cssModel, payload.containerQueries ?? []);
    this.supports = CSSSupports.parseSupportsPayload(cssModel, payload.supports ?? []);
    this.scopes = CSSScope.parseScopesPayload(cssModel, payload.scopes ?? []);
    this.layers = CSSLayer.parseLayerPayload(cssModel, payload.layers ?? []);
    this.ruleTypes = payload.ruleTypes ?? [];
    this.treeScope = payload.originTreeScopeNodeId;
    this.wasUsed = wasUsed;
  }

  /** Represents a new rule that doesn't exist in a sheet yet. */
  static createDummyRule(cssModel: CSSModel, selectorText: string): CSSStyleRule {
    // The selector gets no range, so selectorRange() is null for such a rule and
    // lineNumberInSource() falls back to 0.
    return new CSSStyleRule(cssModel, {
      selectorList: {text: '', selectors: [{text: selectorText}]},
      style: {styleSheetId: '0', range: new TextRange(0, 0, 0, 0), shorthandEntries: [], cssProperties: []},
      origin: 'inspector',
    });
  }

  override isStyleRule(): boolean {
    return true;
  }

  reinitializeSelectors({selectors}: Protocol.CSS.SelectorList): void {
    this.selectors = selectors.map(selector => new CSSValue(selector));
  }

  selectorText(): string {
    return this.selectors.map(({text}) => text).join(', ');
  }

  selectorRange(): TextRange | null {
    const first = this.selectors[0]?.range;
    const last = this.selectors.at(-1)?.range;
    // Spans the whole list, commas included: selectors at 3:0-3:2 and 3:4-3:6 give 3:0-3:6. If
    // there are no selectors, or the first or last has no range, the result is null.
    return first && last ? new TextRange(first.startLine, first.startColumn, last.endLine, last.endColumn) : null;
  }

  setSelectorText(text: string): Promise<boolean> {
    return this.cssModel().setSelectorText(
      ...this.editablePlace(this.selectorRange(), 'Rule selector is not editable'),
      text,
    );
  }

  lineNumberInSource(selectorIndex: number): number {
    const range = this.selectors[selectorIndex]?.range;
    // Selector ranges count from the start of the sheet, so the header adds the sheet's own
    // offset. A bad index, a missing range or a missing header gives 0.
    return (range && this.header()?.lineNumberInSource(range.startLine)) ?? 0;
  }

  columnNumberInSource(selectorIndex: number): number | undefined {
    const range = this.selectors[selectorIndex]?.range;
    return range && this.header()?.columnNumberInSource(range.startLine, range.startColumn);
  }

  protected override rebaseOwnParts(edit: StyleSheetEdit): void {
    // Compared before anything is moved, since edit.oldRange refers to positions from before the
    // edit.
    const selectorsEdited = this.selectorRange()?.equal(edit.oldRange);
    if (selectorsEdited) {
      this.reinitializeSelectors(edit.payload as Protocol.CSS.SelectorList);
    }
    const conditions = [...this.media, ...this.containerQueries, ...this.scopes, ...this.supports];
    // Selectors that were just replaced already carry the payload's ranges, and moving them too
    // would shift them twice.
    for (const part of [...(selectorsEdited ? [] : this.selectors), ...conditions]) {
      part.rebase(edit);
    }
  }
}
