/*
 * Finds declarations that have no effect on one element because of its position or display, and
 * files them by reason in a map that the caller owns. Each public check first tests one computed
 * style of the element, then hands the candidate properties to a shared helper, which drops empty
 * and initial values. The checks don't depend on each other, so a caller can leave one out.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {entryOf, type UnusedDeclaration} from './OverviewData.ts';

const UIStrings = {
  topAppliedToAStatically: '`Top` applied to a statically positioned element',
  leftAppliedToAStatically: '`Left` applied to a statically positioned element',
  rightAppliedToAStatically: '`Right` applied to a statically positioned element',
  bottomAppliedToAStatically: '`Bottom` applied to a statically positioned element',
  widthAppliedToAnInlineElement: '`Width` applied to an inline element',
  heightAppliedToAnInlineElement: '`Height` applied to an inline element',
  verticalAlignmentAppliedTo: 'Vertical alignment applied to element which is neither `inline` nor `table-cell`',
} as const;
const str_ = i18n.registerUIStrings('models/css_overview/CSSOverviewUnusedDeclarations', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Returns the computed value of an element's property, or an empty text. */
export type StyleOf = (name: string) => string;

/** Collects an element's declarations that have no effect. */
export class CSSOverviewUnusedDeclarations {
  readonly #target: Map<string, UnusedDeclaration[]>;
  readonly #nodeId: Protocol.DOM.BackendNodeId;
  readonly #style: StyleOf;

  constructor(target: Map<string, UnusedDeclaration[]>, nodeId: Protocol.DOM.BackendNodeId, style: StyleOf) {
    this.#target = target;
    this.#nodeId = nodeId;
    this.#style = style;
  }

  checkForUnusedPositionValues(): void {
    if (this.#style('position') === 'static') {
      this.#addUnless('top', 'auto', UIStrings.topAppliedToAStatically);
      this.#addUnless('left', 'auto', UIStrings.leftAppliedToAStatically);
      this.#addUnless('right', 'auto', UIStrings.rightAppliedToAStatically);
      this.#addUnless('bottom', 'auto', UIStrings.bottomAppliedToAStatically);
    }
  }

  checkForUnusedWidthAndHeightValues(): void {
    if (this.#style('display') === 'inline') {
      this.#addUnless('width', 'auto', UIStrings.widthAppliedToAnInlineElement);
      this.#addUnless('height', 'auto', UIStrings.heightAppliedToAnInlineElement);
    }
  }

  checkForInvalidVerticalAlignment(): void {
    // Matches by prefix, so inline-block and table-row pass as well as inline and table-cell. The
    // $ branch lets an unknown, empty display pass. A block with vertical-align: top is recorded.
    if (!/^(inline|table|$)/.test(this.#style('display'))) {
      this.#addUnless('vertical-align', 'baseline', UIStrings.verticalAlignmentAppliedTo);
    }
  }

  #addUnless(name: string, initialValue: string, reason: string): void {
    const value = this.#style(name);
    // With auto as the initial value, a top of 10px is recorded, but auto or a missing value is
    // not.
    if (value && value !== initialValue) {
      // The key is the localized reason, so elements with the same problem share one list.
      entryOf(this.#target, i18nString(reason), () => []).push({
        declaration: `${name}: ${value}`,
        nodeId: this.#nodeId,
      });
    }
  }
}
