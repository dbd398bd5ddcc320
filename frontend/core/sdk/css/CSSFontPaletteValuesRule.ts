/*
 * Adds the palette's name to what a `CSSRule` already holds, and keeps the name's place in the
 * sheet up to date across edits.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSRule, type RulePayload} from './CSSRule.ts';
import {CSSValue} from './CSSValue.ts';
import type {StyleSheetEdit} from './StyleSheetEdit.ts';

export type FontPaletteValuesPayload = RulePayload & {fontPaletteName: Protocol.CSS.Value};

/** An `@font-palette-values` rule. */
export class CSSFontPaletteValuesRule extends CSSRule {
  #name: CSSValue;

  constructor(cssModel: CSSModel, payload: FontPaletteValuesPayload) {
    super(cssModel, payload);
    this.#name = new CSSValue(payload.fontPaletteName);
  }

  name(): CSSValue {
    return this.#name;
  }

  /**
   * Replaces the value object instead of changing it, so ask `name()` again after an edit.
   */
  protected override rebaseOwnParts(edit: StyleSheetEdit): void {
    this.#name = this.#name.after(edit);
  }
}
