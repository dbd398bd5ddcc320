/*
 * Checks how often the object is created and disposed of, with two users at once and with a
 * release that fails.
 */
import {expect, test, vi} from 'vitest';
import {SharedObject} from './SharedObject.ts';

test('users share the object, and the last one lets it go', async () => {
  const create = vi.fn(async () => ({}));
  const dispose = vi.fn(async () => {});
  const shared = new SharedObject(create, dispose);
  const users = await Promise.all([shared.run(async object => object), shared.run(async object => object)]);
  expect(users[0]).toBe(users[1]);
  expect([create.mock.calls.length, dispose.mock.calls.length]).toEqual([1, 1]);

  const [, release] = await shared.acquire();
  dispose.mockRejectedValueOnce(new Error('Busy'));
  await expect(release()).rejects.toThrow('Busy');
  await release();
  await expect(release()).rejects.toThrow('Attempted to release object multiple times.');
  // The second round adds one creation and two calls of dispose, the rejected one and the repeated
  // one.
  expect([create.mock.calls.length, dispose.mock.calls.length]).toEqual([2, 3]);
});
