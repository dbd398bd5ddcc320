/*
 * Checks the fallback of objectAsText that reads an object through its property lists.
 */
import {expect, test, vi} from 'vitest';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {objectAsText} from './objectAsText.ts';

test('of an app that only lists properties, a list that is too large is told from one that has gone', async () => {
  const copy = (value: unknown, change: (list: RemoteObject) => void = () => {}) => {
    const list = RemoteObject.fromLocalObject(value);
    // A null result is what sends objectAsText to the property lists.
    vi.spyOn(list, 'callFunctionJSON').mockResolvedValue(null);
    change(list);
    return objectAsText(list, '');
  };
  expect(await copy([{id: 1}, {id: 2}])).toBe('[{"id":1},{"id":2}]');
  const forget = (list: RemoteObject) =>
    vi.spyOn(list, 'getOwnProperties').mockResolvedValue({properties: null, internalProperties: null});
  expect(await copy([{id: 1}], forget)).toBeUndefined();
  // The array counts as an object too, so the walk reaches 20,001 and passes the limit of 20,000.
  await expect(copy(Array.from({length: 20_000}, () => ({})))).rejects.toThrow(RangeError);
});
