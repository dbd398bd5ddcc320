import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';
import {compareNames} from './propertyOrder.ts';

/** From here on, reading the whole object would keep the app busy for a noticeable time. */
const LARGE_OBJECT = 1000;

interface FirstProperties {
  properties: RemoteObjectProperty[];
  /** Of the whole object. */
  propertyCount: number;
}

/**
 * The properties that stand first in the list of a plain object with very many. The app itself picks them, so that they
 * cost a small answer. Null for all other objects, and where no code can be run in the app.
 */
export async function readFirstProperties(object: RemoteObject, limit: number): Promise<FirstProperties | null> {
  const {type, subtype, objectId, preview} = object;
  if (type !== 'object' || subtype || !objectId || preview?.overflow === false) {
    return null;
  }
  const threshold = Math.max(LARGE_OBJECT, 2 * limit);
  const listed = await object.callFunctionJSON(listNames, [RemoteObject.toCallArgument(threshold)]);
  if (!listed) {
    return null;
  }
  const names = firstInOrder(JSON.parse(listed.names), limit);
  const {object: part, wasThrown} = await object.callFunction(pickProperties, [{value: names}]);
  if (!part || wasThrown) {
    return null;
  }
  const {properties} = await part.getOwnProperties(true);
  part.release();
  return properties && {properties, propertyCount: listed.propertyCount};
}

/** Sorting all names would take far longer. */
function firstInOrder(names: readonly string[], limit: number): string[] {
  let first: string[] = [];
  let last: string | undefined;
  for (const name of names) {
    if (last === undefined || compareNames(name, last) < 0) {
      first.push(name);
      if (first.length === 2 * limit) {
        first = first.sort(compareNames).slice(0, limit);
        last = first.at(-1);
      }
    }
  }
  return first.sort(compareNames).slice(0, limit);
}

// These two functions run in the app, possibly in an old engine. They must be self-contained and use plain syntax.

/** The names are JSON, because engines are much slower at answering with an array. */
function listNames(this: object, threshold: number): {names: string; propertyCount: number} | null {
  const names: string[] & {toJSON?: undefined} = Object.keys(this);
  if (names.length <= threshold) {
    return null;
  }
  // Some old libraries give all arrays such a method, with another result.
  names.toJSON = undefined;
  const propertyCount = Object.getOwnPropertyNames(this).length + Object.getOwnPropertySymbols(this).length;
  return {names: JSON.stringify(names), propertyCount};
}

function pickProperties(this: object, names: string[]): object {
  const result = Object.create(null);
  for (let i = 0; i < names.length; ++i) {
    const name = names[i] as string;
    const descriptor = Object.getOwnPropertyDescriptor(this, name);
    if (descriptor) {
      Object.defineProperty(result, name, descriptor);
    }
  }
  return result;
}
