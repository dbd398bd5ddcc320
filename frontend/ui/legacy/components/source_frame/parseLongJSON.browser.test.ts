/*
 * Checks that numbers a double would round come back exact and the others plain, both in a short
 * text and in one that is parsed in pieces.
 */
import {expect, it} from 'vitest';
import {readNumber} from '#core/platform/ExactNumber.ts';
import {parseLongJSON} from './parseLongJSON.ts';

it('keeps every digit of numbers', async () => {
  const text = `{"id": 9223372036854775807, "ids": [-12345678901234567890], "price": 0.12345678901234567890,
    "share": 0.30000000000000004, "time": 1700000000000000, "text": "1e999"}`;
  const value = {
    id: readNumber('9223372036854775807'),
    ids: [readNumber('-12345678901234567890')],
    price: readNumber('0.12345678901234567890'),
    share: 0.1 + 0.2,
    time: 17e14,
    text: '1e999',
  };
  // Two of these exceed the 300,000 characters that are parsed in one go.
  const long = 'x'.repeat(200_000);
  expect(await parseLongJSON(text)).toStrictEqual(value);
  expect(await parseLongJSON(`["${long}", "${long}", ${text}]`)).toStrictEqual([long, long, value]);
});
