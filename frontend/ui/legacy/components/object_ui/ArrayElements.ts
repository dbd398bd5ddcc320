import type {GetPropertiesResult} from '#core/sdk/runtime/RemoteObject.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';

/** The most rows that one level shows. */
export const bucketThreshold = 100;
/** In arrays longer than this, elements are found through the list of property names instead of trying every index. */
export const sparseIterationThreshold = 250_000;

/** The first and the last index, and how many elements lie there. */
export type IndexRange = [fromIndex: number, toIndex: number, count: number];

/**
 * Reads a long array piece by piece. The app itself counts and picks the elements, so that a million of them cost a few
 * small answers. Where no code can be run in the app, the whole array is read once and taken apart here.
 */
export class ArrayElements {
  readonly #object: RemoteObject;
  /** Each element's property at its index. */
  #listed?: RemoteObjectProperty[];
  #others: GetPropertiesResult = {properties: null, internalProperties: null};

  constructor(object: RemoteObject) {
    this.#object = object;
  }

  /** At most 100 ranges that hold the elements between two indexes; none when they can't be read. */
  async ranges(fromIndex: number, toIndex: number): Promise<IndexRange[]> {
    const limits = [fromIndex, toIndex, bucketThreshold, sparseIterationThreshold] as const;
    if (!this.#listed) {
      const answer = await this.#object.callFunctionJSON(packRanges, limits.map(RemoteObject.toCallArgument));
      if (answer) {
        return answer.ranges;
      }
      await this.#list();
    }
    return this.#listed ? packRanges.apply(this.#listed, [...limits]).ranges : [];
  }

  async #list(): Promise<void> {
    const {properties, internalProperties} = await this.#object.getOwnProperties(true);
    if (!properties) {
      return;
    }
    this.#listed = [];
    this.#others = {properties: [], internalProperties};
    for (const property of properties) {
      if (isArrayIndex(property.name)) {
        this.#listed[Number(property.name)] = property;
      } else {
        this.#others.properties?.push(property);
      }
    }
  }

  async elements(fromIndex: number, toIndex: number): Promise<RemoteObjectProperty[]> {
    if (this.#listed) {
      return Object.values(pickElements.call(this.#listed, fromIndex, toIndex, sparseIterationThreshold));
    }
    const {object, wasThrown} = await this.#object.callFunction(
      pickElements,
      [fromIndex, toIndex, sparseIterationThreshold].map(RemoteObject.toCallArgument),
    );
    if (!object || wasThrown) {
      return [];
    }
    const {properties} = await object.getAllProperties(false, true);
    object.release();
    return properties ?? [];
  }

  /** The properties of the array that aren't elements. */
  async others(): Promise<GetPropertiesResult> {
    return this.#listed ? this.#others : RemoteObject.loadFromObjectPerProto(this.#object, true, true);
  }
}

function isArrayIndex(name: string): boolean {
  const index = Number(name) >>> 0;
  return String(index) === name && index !== 0xffffffff;
}

// These two functions run in the app, possibly in an old engine. They must be self-contained and use plain syntax.

function packRanges(
  this: ArrayLike<unknown>,
  fromIndex: number,
  toIndex: number,
  bucketThreshold: number,
  sparseIterationThreshold: number,
): {ranges: IndexRange[]} {
  const ranges: IndexRange[] = [];
  const isLong = toIndex - fromIndex >= sparseIterationThreshold;
  const isDense = isLong && ArrayBuffer.isView(this);

  const indexes: number[] = [];
  if (isLong && !isDense) {
    const names = Object.getOwnPropertyNames(this);
    for (let i = 0; i < names.length; ++i) {
      const index = Number(names[i]) >>> 0;
      if (String(index) === names[i] && fromIndex <= index && index <= toIndex) {
        indexes.push(index);
      }
    }
  } else if (!isDense) {
    for (let i = fromIndex; i <= toIndex; ++i) {
      if (i in this) {
        indexes.push(i);
      }
    }
  }

  const count = isDense ? toIndex - fromIndex + 1 : indexes.length;
  let bucketSize = count;
  if (count > bucketThreshold) {
    bucketSize = bucketThreshold;
    while (bucketSize * bucketThreshold < count) {
      bucketSize *= bucketThreshold;
    }
  }
  for (let i = 0; i < count; i += bucketSize) {
    const last = Math.min(i + bucketSize, count) - 1;
    ranges.push(
      isDense
        ? [fromIndex + i, fromIndex + last, last - i + 1]
        : [indexes[i] as number, indexes[last] as number, last - i + 1],
    );
  }
  return {ranges};
}

function pickElements(
  this: ArrayLike<unknown>,
  fromIndex: number,
  toIndex: number,
  sparseIterationThreshold: number,
): Record<string, never> {
  const result = Object.create(null);
  if (toIndex - fromIndex < sparseIterationThreshold) {
    for (let i = fromIndex; i <= toIndex; ++i) {
      if (i in this) {
        result[i] = this[i];
      }
    }
  } else {
    const names = Object.getOwnPropertyNames(this);
    for (let i = 0; i < names.length; ++i) {
      const index = Number(names[i]) >>> 0;
      if (String(index) === names[i] && fromIndex <= index && index <= toIndex) {
        result[index] = this[index];
      }
    }
  }
  return result;
}
