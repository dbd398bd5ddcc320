import type {RemoteObject} from './RemoteObject.ts';

/** Reveals an object's bytes in the memory inspector. The expression is the text under which the object was shown. */
export class LinearMemoryInspectable {
  /** Must be an object for which `isLinearMemoryInspectable()` is true. */
  readonly object: RemoteObject;
  readonly expression?: string;

  constructor(object: RemoteObject, expression?: string) {
    this.object = object;
    this.expression = expression;
  }
}
