import {expect, it} from 'vitest';
import {parseLongJSON} from './parseLongJSON.ts';

it('keeps every digit of long integers', async () => {
  const text = '{"id": 9223372036854775807, "ids": [-12345678901234567890], "time": 1700000000000000, "text": "1e999"}';
  const value = {id: 9223372036854775807n, ids: [-12345678901234567890n], time: 17e14, text: '1e999'};
  const long = 'x'.repeat(200_000);
  expect(await parseLongJSON(text)).toStrictEqual(value);
  expect(await parseLongJSON(`["${long}", "${long}", ${text}]`)).toStrictEqual([long, long, value]);
});
