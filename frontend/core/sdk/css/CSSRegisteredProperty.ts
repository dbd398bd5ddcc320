import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ComputedStyles, CSSMatchedStyles} from './CSSMatchedStyles.ts';
import type {CSSModel} from './CSSModel.ts';
import {type BottomUpTreeMatching, matchDeclaration} from './CSSPropertyParser.ts';
import {CSSPropertyRule} from './CSSPropertyRule.ts';
import {CSSStyleDeclaration} from './CSSStyleDeclaration.ts';

/** A custom property with a type, registered by an `@property` rule or by a script. */
export class CSSRegisteredProperty {
  readonly #registration: CSSPropertyRule | Protocol.CSS.CSSPropertyRegistration;
  readonly #style: CSSStyleDeclaration;

  constructor(cssModel: CSSModel, registration: CSSPropertyRule | Protocol.CSS.CSSPropertyRegistration) {
    this.#registration = registration;
    if (registration instanceof CSSPropertyRule) {
      this.#style = registration.style;
      return;
    }
    const {inherits, syntax, initialValue} = registration;
    const cssProperties = [
      {name: 'inherits', value: `${inherits}`},
      {name: 'syntax', value: `"${syntax}"`},
      ...(initialValue ? [{name: 'initial-value', value: initialValue.text}] : []),
    ];
    this.#style = new CSSStyleDeclaration(cssModel, null, {cssProperties, shorthandEntries: []}, 'Pseudo');
  }

  propertyName(): string {
    const registration = this.#registration;
    return registration instanceof CSSPropertyRule ? registration.propertyName().text : registration.propertyName;
  }

  initialValue(): string | null {
    return this.#style.getActiveProperty('initial-value')?.value ?? null;
  }

  inherits(): boolean {
    return this.#style.getPropertyValue('inherits') === 'true';
  }

  /** The syntax in quotes, as in a rule. */
  syntax(): string {
    return this.#style.getPropertyValue('syntax');
  }

  /** The descriptors of the rule. For a property registered by a script, an equivalent style is made up. */
  style(): CSSStyleDeclaration {
    return this.#style;
  }

  parseValue(matchedStyles: CSSMatchedStyles, computedStyles: ComputedStyles): BottomUpTreeMatching | null {
    const value = this.initialValue();
    return value
      ? matchDeclaration(this.propertyName(), value, matchedStyles.propertyMatchers(this.#style, computedStyles))
      : null;
  }
}
