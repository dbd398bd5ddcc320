/*
 * Adds a name and an in-use flag to what CSSRule keeps. Both are taken from the payload, but only
 * the name is renewed after edits; the flag keeps its reported value.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSRule} from './CSSRule.ts';
import {CSSValue} from './CSSValue.ts';
import type {StyleSheetEdit} from './StyleSheetEdit.ts';

/** An `@position-try` rule. */
export class CSSPositionTryRule extends CSSRule {
  #name: CSSValue;
  readonly #active: boolean;

  constructor(cssModel: CSSModel, payload: Protocol.CSS.CSSPositionTryRule) {
    super(cssModel, payload);
    this.#name = new CSSValue(payload.name);
    this.#active = payload.active;
  }

  name(): CSSValue {
    return this.#name;
  }

  /** Whether this fallback is in use. */
  active(): boolean {
    return this.#active;
  }

  /**
   * Replaces the name with its counterpart after the edit, so its position fits the new text.
   */
  protected override rebaseOwnParts(edit: StyleSheetEdit): void {
    this.#name = this.#name.after(edit);
  }
}
