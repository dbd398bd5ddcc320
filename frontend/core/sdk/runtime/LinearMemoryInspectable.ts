import type {RemoteObject} from './RemoteObject.ts';

/** Reveals an object's bytes in the memory inspector, under the text that the object was shown with. */
export class LinearMemoryInspectable {
  /** One for which `isLinearMemoryInspectable()` holds. */
  readonly object: RemoteObject;
  readonly expression?: string;

  constructor(object: RemoteObject, expression?: string) {
    this.object = object;
    this.expression = expression;
  }
}
