import {CSSProperty} from './CSSProperty.ts';
import type {CSSRegisteredProperty} from './CSSRegisteredProperty.ts';
import type {CSSStyleDeclaration} from './CSSStyleDeclaration.ts';

export interface CSSVariableValue {
  value: string;
  declaration: DeclarationSource;
}

/** The source of a value: a declaration, or the initial value of a registered property. */
export class DeclarationSource {
  readonly declaration: CSSProperty | CSSRegisteredProperty;

  constructor(declaration: CSSProperty | CSSRegisteredProperty) {
    this.declaration = declaration;
  }

  get name(): string {
    return this.declaration instanceof CSSProperty ? this.declaration.name : this.declaration.propertyName();
  }

  /** Without `!important`, which belongs to the declaration. */
  get value(): string | null {
    return this.declaration instanceof CSSProperty
      ? this.declaration.valueWithoutImportant()
      : this.declaration.initialValue();
  }

  get style(): CSSStyleDeclaration {
    return this.declaration instanceof CSSProperty ? this.declaration.ownerStyle : this.declaration.style();
  }
}
