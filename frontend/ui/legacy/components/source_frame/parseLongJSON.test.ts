/*
 * Holds the piecewise parser against `JSON.parse`, for the values it reads and for the malformed
 * texts it refuses.
 */
import {expect, it} from 'vitest';
import {parseLongJSON} from './parseLongJSON.ts';

const long = 'x'.repeat(200_000);
/**
 * The quote, brackets, comma and backslash would mislead a scan for member boundaries that lost
 * track of strings.
 */
const row = {id: 1, text: `"},{[\\${long}`, list: [1, [2, {a: null}]]};
const rows = [row, row, row, row];

it.each([
  ['members of a list', rows],
  ['members of an object', {a: row, b: row, c: row, d: row, 7: row}],
  ['a long value among short ones', {before: 1, 'da:"ta': rows, after: [], empty: {}}],
  ['a long text', [`${long}${long}`]],
  ['a name that means something else', JSON.parse(`{"a": "${long}", "__proto__": ["${long}"]}`)],
])('reads %s as the platform does', async (_name, value) => {
  for (const text of [JSON.stringify(value), JSON.stringify(value, null, 2)]) {
    expect(await parseLongJSON(text)).toStrictEqual(JSON.parse(text));
  }
});

it.each(['["L","L",]', '["L",,"L"]', '{"a":"L","b":"L",}', '["L","L"}', '["L",["L",{]}]]', '["L" "L"]', '{"a" "LL"}'])(
  'refuses %s',
  async pattern => {
    // Each pattern has two L, so its text passes the 300,000 characters that would be parsed
    // whole.
    const text = pattern.replaceAll('L', long);
    expect(() => JSON.parse(text)).toThrow();
    await expect(parseLongJSON(text)).rejects.toThrow();
  },
);
