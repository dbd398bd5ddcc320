/*
 * Tests which texts count as file paths on each platform, and how `patch` rewrites the `url`
 * members of a message.
 */
import {expect, test} from 'vitest';
import {isPlatformPath, patch} from './NodeURL.ts';

test.each([
  ['/home/a.js', false, true],
  ['/home/a.js', true, false],
  ['c:\\a.js', true, true],
  ['C:/a.js', true, true],
  ['\\\\host\\a.js', true, true],
  ['node:fs', true, false],
  ['', false, false],
  ['', true, false],
])('%s, on Windows: %s, is a path: %s', (path, isWindows, expected) => {
  expect(isPlatformPath(path, isWindows)).toBe(expected);
});

// The member at `.result.result.value` is skipped with all that it contains, so `/kept` stays,
// whereas `node:fs` stays because it is no path.
test('paths become URLs at any depth, but not inside a value of the developer', () => {
  const message = {
    params: {url: '/a/b.js', frames: [{url: '/c.js'}, {url: 'node:fs'}]},
    result: {result: {value: {url: '/kept'}}},
  };
  patch(message);
  expect(message).toEqual({
    params: {url: 'file:///a/b.js', frames: [{url: 'file:///c.js'}, {url: 'node:fs'}]},
    result: {result: {value: {url: '/kept'}}},
  });
});
