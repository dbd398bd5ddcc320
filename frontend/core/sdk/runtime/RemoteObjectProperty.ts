import type {RemoteObject} from './RemoteObject.ts';

export function isNullOrUndefined(object: RemoteObject | null | undefined): boolean {
  return !object || object.type === 'undefined' || (object.type === 'object' && object.subtype === 'null');
}

type SyntheticSetter = (expression: string) => Promise<RemoteObject | null>;

/** One property of a remote object. It has either a value, or a getter and a setter that run in the app. */
export class RemoteObjectProperty {
  name: string;
  value?: RemoteObject;
  enumerable: boolean;
  writable: boolean;
  isOwn: boolean;
  wasThrown: boolean;
  symbol?: RemoteObject;
  /** Whether this is additional information from the runtime, such as `[[Prototype]]`, rather than a real property. */
  synthetic: boolean;
  syntheticSetter?: SyntheticSetter;
  private: boolean;
  getter?: RemoteObject;
  setter?: RemoteObject;

  constructor(
    name: string,
    value: RemoteObject | null | undefined,
    enumerable = true,
    writable?: boolean,
    isOwn = false,
    wasThrown = false,
    symbol?: RemoteObject | null,
    synthetic = false,
    syntheticSetter?: SyntheticSetter | null,
    isPrivate = false,
  ) {
    this.name = name;
    this.value = value ?? undefined;
    this.enumerable = enumerable;
    this.writable = writable ?? (!synthetic || Boolean(syntheticSetter));
    this.isOwn = isOwn;
    this.wasThrown = wasThrown;
    this.symbol = symbol ?? undefined;
    this.synthetic = synthetic;
    this.syntheticSetter = syntheticSetter ?? undefined;
    this.private = isPrivate;
  }

  /** Sets the property to the value of the expression. Returns whether this was successful. */
  async setSyntheticValue(expression: string): Promise<boolean> {
    const value = await this.syntheticSetter?.(expression);
    if (value) {
      this.value = value;
    }
    return Boolean(value);
  }

  isAccessorProperty(): boolean {
    return Boolean(this.getter || this.setter);
  }

  /** The pattern may match the name or the description of the value. */
  match({includeNullOrUndefinedValues, regex}: {includeNullOrUndefinedValues: boolean; regex: RegExp | null}): boolean {
    if (regex && !regex.test(this.name) && !regex.test(this.value?.description ?? '')) {
      return false;
    }
    return includeNullOrUndefinedValues || this.isAccessorProperty() || !isNullOrUndefined(this.value);
  }

  cloneWithNewName(name: string): RemoteObjectProperty {
    return Object.assign(new RemoteObjectProperty(name, null), this, {name});
  }
}
