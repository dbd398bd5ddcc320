/*
 * Checks that parsing keeps digits a double would round, refuses broken JSON and replaces only
 * values that are too deep or costly. Some inputs exceed 64 KiB because longer texts skip the
 * short path and are scanned first.
 */
import {expect, test} from 'vitest';
import {parseJSON} from './parseJSON.ts';
import {jsonText, TOO_LARGE} from './values.ts';

const parse = (text: string) => parseJSON(Buffer.from(text));
const LONG = `"${'long text '.repeat(10_000)}"`;

test.each([
  ['1234567890123456789', '1234567890123456789'],
  ['-18446744073709551616', '-18446744073709551616'],
  ['0.12345678901234567890', '0.12345678901234567890'],
  ['123456789012345678.5e-3', '123456789012345678.5e-3'],
  ['1e400', '1e400'],
  ['-2.5E-0325', '-2.5E-0325'],
  ['9999999999999e+296', '9999999999999e+296'],
  // A number of JavaScript has these digits.
  ['0e999', 0],
  ['5e-324', 5e-324],
  ['0.30000000000000004', 0.1 + 0.2],
  ['1.7976931348623157E+308', Number.MAX_VALUE],
  ['1234567890123456800', 1234567890123456800],
  ['1700000000000.25', 1700000000000.25],
])('%s keeps its digits', (number, expected) => {
  // The long text forces the scan. The last two put digits, or brackets beside an escaped quote
  // and backslash, inside a string, where they must not count.
  for (const around of ['', LONG, '"1234567890123456789"', '"\\"[{\\\\"']) {
    const text = `{"a":[${number},${number}],"b":{"${number}":${around || 0}}}`;
    const value = parse(text) as {a: unknown[]};
    expect(typeof value.a[0] === 'number' ? value.a[0] : String(value.a[0])).toBe(expected);
    expect(Number(value.a[1])).toBe(Number(number));
    // Plain numbers may be written differently: `0e999` comes back as `0`.
    if (typeof expected === 'string') {
      expect(jsonText(value)).toBe(text);
    }
  }
});

test.each([
  ['an open object', '{"a":1234567890123456789'],
  ['a bracket too many', '[1234567890123456789]]'],
  ['a number with a leading zero', '[01234567890123456789]'],
  ['a number with two points', '[1234567890123456789.5.5]'],
  ['a number with a plus sign', '[+1234567890123456789]'],
  ['two numbers without a comma', '[1234567890123456789 1]'],
  ['an open list', `[${LONG}`],
  ['an open text', `[${LONG.slice(0, -1)}`],
  ['a list that ends as an object', `[${LONG}}`],
  ['endless brackets', '['.repeat(5_000_000)],
])('%s is refused', (_name, text) => {
  expect(() => parse(text)).toThrow(SyntaxError);
});

// Four million objects are estimated at 64 + 24 bytes each, 352,000,000 in all and above the limit
// of 268,435,456. Two million brackets stay below it but exceed the depth.
test.each([
  ['many objects', `[${'{},'.repeat(4_000_000)}{}]`],
  ['many levels', '['.repeat(2_000_000) + ']'.repeat(2_000_000)],
])('%s leave the rest of the message', (_name, part) => {
  const value = parse(`{"before":[1,{"id":1}],"part":{"same":2,"large":${part}},"after":[1234567890123456789]}`);
  const {before, after, part: rest} = value as Record<string, {large: unknown; same: unknown}>;
  expect(jsonText([before, after])).toBe('[[1,{"id":1}],[1234567890123456789]]');
  expect(rest.same).toBe(2);
  // In the second case 998 lists still surround the text, since only the list at the depth limit
  // is replaced.
  expect([rest.large].flat(Number.POSITIVE_INFINITY)).toEqual([TOO_LARGE]);
});

test('large values that need little memory stay whole', () => {
  // About 304 estimated bytes a row, 30 MB in all; brackets inside names add nothing.
  const rows = Array.from({length: 100_000}, (_, id) => ({id, name: `"[{${id}`, tags: ['a', 'b']}));
  expect(parse(JSON.stringify(rows, null, 1))).toEqual(rows);
});
