import {naturalOrderComparator} from '#core/platform/StringUtilities.ts';
import type {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';

/** The criteria in order of priority. A property that meets one comes before a property that doesn't. */
const precedences: ReadonlyArray<(property: RemoteObjectProperty) => boolean> = [
  ({synthetic}) => synthetic,
  ({isOwn}) => isOwn,
  ({enumerable}) => enumerable,
  ({symbol}) => !symbol,
  property => !property.private,
  ({name}) => !name.startsWith('_'),
];

export function compareProperties(a: RemoteObjectProperty, b: RemoteObjectProperty): number {
  for (const comesFirst of precedences) {
    const order = Number(comesFirst(b)) - Number(comesFirst(a));
    if (order) {
      return order;
    }
  }
  return naturalOrderComparator(a.name, b.name);
}

/** The entries of a collection come as an array, of which only the elements matter. */
export function isDisplayableProperty(
  property: RemoteObjectProperty,
  parentProperty?: RemoteObjectProperty | null,
): boolean {
  return !(
    parentProperty?.synthetic &&
    parentProperty.name === '[[Entries]]' &&
    (property.name === 'length' || property.name === '__proto__')
  );
}
