/*
 * Adds the key, such as `to`, to a `CSSRule` and lets it be edited through the model.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSRule} from './CSSRule.ts';
import {CSSValue} from './CSSValue.ts';
import type {StyleSheetEdit} from './StyleSheetEdit.ts';

/** One step of an `@keyframes` rule. */
export class CSSKeyframeRule extends CSSRule {
  #key: CSSValue;

  constructor(cssModel: CSSModel, payload: Protocol.CSS.CSSKeyframeRule) {
    super(cssModel, payload);
    this.#key = new CSSValue(payload.keyText);
  }

  key(): CSSValue {
    return this.#key;
  }

  reinitializeKey(payload: Protocol.CSS.Value): void {
    this.#key = new CSSValue(payload);
  }

  override isKeyframeRule(): boolean {
    return true;
  }

  /**
   * Leaves `#key` as it is and just returns the model's answer. The new key arrives through
   * `reinitializeKey` or a rebase.
   */
  setKeyText(text: string): Promise<boolean> {
    return this.cssModel().setKeyframeKey(...this.editablePlace(this.#key.range, 'Keyframe key is not editable'), text);
  }

  /**
   * The key lies outside the declarations, so it has to be moved separately.
   */
  protected override rebaseOwnParts(edit: StyleSheetEdit): void {
    this.#key = this.#key.after(edit);
  }
}
