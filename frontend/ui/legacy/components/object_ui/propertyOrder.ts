import {naturalOrderComparator} from '#core/platform/StringUtilities.ts';
import type {RemoteObjectProperty} from '#core/sdk/runtime/RemoteObjectProperty.ts';

/** The criteria in order of priority, as one number. */
const rankOf = (property: RemoteObjectProperty): number =>
  (property.synthetic ? 32 : 0) +
  (property.isOwn ? 16 : 0) +
  (property.enumerable ? 8 : 0) +
  (property.symbol ? 0 : 4) +
  (property.private ? 0 : 2) +
  (property.name.startsWith('_') ? 0 : 1);

export function compareProperties(a: RemoteObjectProperty, b: RemoteObjectProperty): number {
  return rankOf(b) - rankOf(a) || naturalOrderComparator(a.name, b.name);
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
