import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSModel} from './CSSModel.ts';
import {CSSRule} from './CSSRule.ts';
import {CSSValue} from './CSSValue.ts';
import type {StyleSheetEdit} from './StyleSheetEdit.ts';

/** An `@property` rule; its descriptors are the declarations of its style. */
export class CSSPropertyRule extends CSSRule {
  #name: CSSValue;

  constructor(cssModel: CSSModel, payload: Protocol.CSS.CSSPropertyRule) {
    super(cssModel, payload);
    this.#name = new CSSValue(payload.propertyName);
  }

  propertyName(): CSSValue {
    return this.#name;
  }

  initialValue(): string | null {
    return this.style.getActiveProperty('initial-value')?.value ?? null;
  }

  syntax(): string {
    return this.style.getPropertyValue('syntax');
  }

  inherits(): boolean {
    return this.style.getPropertyValue('inherits') === 'true';
  }

  setPropertyName(name: string): Promise<boolean> {
    // A missing sheet id or name range throws synchronously here instead of rejecting the promise.
    return this.cssModel().setPropertyRulePropertyName(
      ...this.editablePlace(this.#name.range, 'Property name is not editable'),
      name,
    );
  }

  protected override rebaseOwnParts(edit: StyleSheetEdit): void {
    // The base class rebases only the style, so without this step the next rename would be sent
    // with an outdated range.
    this.#name = this.#name.after(edit);
  }
}
