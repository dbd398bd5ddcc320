import {naturalOrderComparator} from '#core/platform/StringUtilities.ts';
import type {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';

/** The criteria that come before the name, in order of priority, as one number. */
const rankOf = (property: RemoteObjectProperty): number =>
  (property.synthetic ? 16 : 0) +
  (property.isOwn ? 8 : 0) +
  (property.enumerable ? 4 : 0) +
  (property.symbol ? 0 : 2) +
  (property.private ? 0 : 1);

export function compareProperties(a: RemoteObjectProperty, b: RemoteObjectProperty): number {
  return rankOf(b) - rankOf(a) || compareNames(a.name, b.name);
}

export function compareNames(a: string, b: string): number {
  return Number(a.startsWith('_')) - Number(b.startsWith('_')) || naturalOrderComparator(a, b);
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
