/*
 * Wraps a remote object that has been checked to be an array and reads its elements through
 * function calls in the app. Both ways to get an instance end in `objectAsArray()`, as the
 * constructor is private. Each element costs one call, which `map()` starts for all indexes at
 * once.
 */
import {RemoteObject} from './RemoteObject.ts';

/** Gives access to the elements of an array or typed array in the app. */
export class RemoteArray {
  readonly #object: RemoteObject;

  private constructor(object: RemoteObject) {
    this.#object = object;
  }

  static objectAsArray(object?: RemoteObject | null): RemoteArray {
    if (object?.type !== 'object' || (object.subtype !== 'array' && object.subtype !== 'typedarray')) {
      throw new Error('Object is empty or not an array');
    }
    return new RemoteArray(object);
  }

  /** Creates an array in the app from existing objects. */
  static async createFromRemoteObjects(objects: RemoteObject[]): Promise<RemoteArray> {
    // The first object is the one on which the function is called, so at least one is needed.
    if (!objects.length) {
      throw new Error('Input array is empty');
    }
    // The rest parameter gathers the arguments into a new array in the app, in the order of
    // `objects`.
    const {object, wasThrown} = await objects[0].callFunction(
      (...items) => items,
      objects.map(RemoteObject.toCallArgument),
    );
    if (wasThrown || !object) {
      throw new Error('Call function throws exceptions or returns empty value');
    }
    return RemoteArray.objectAsArray(object);
  }

  async at(index: number): Promise<RemoteObject> {
    if (index < 0 || index > this.length()) {
      throw new Error('Out of range');
    }
    const {object, wasThrown} = await this.#object.callFunction(
      function (this: unknown[], at: number) {
        return this[at];
      },
      [RemoteObject.toCallArgument(index)],
    );
    if (wasThrown || !object) {
      throw new Error('Exception in callFunction or result value is empty');
    }
    return object;
  }

  length(): number {
    return this.#object.arrayLength();
  }

  /** Requests all elements in parallel. */
  map<T>(convert: (element: RemoteObject) => T | Promise<T>): Promise<T[]> {
    // Results are in index order, whichever reply comes first. If one element fails, the whole
    // promise is rejected.
    return Promise.all(Array.from({length: this.length()}, (_, index) => this.at(index).then(convert)));
  }

  object(): RemoteObject {
    return this.#object;
  }
}
