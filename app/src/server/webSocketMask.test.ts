/*
 * Compares masking with a plain byte-by-byte XOR at start offsets 0 to 4 and lengths 32 to 39, so
 * leading bytes before a word boundary, whole words and trailing bytes all occur.
 */
import {expect, test} from 'vitest';
import {mask, unmask} from './webSocketMask.ts';

test('each byte is combined with its byte of the mask, wherever the data lie in memory', () => {
  const key = Buffer.from([1, 20, 130, 255]);
  const memory = Buffer.from(Uint8Array.from({length: 80}, (_, i) => i * 7));
  for (let start = 0; start < 5; start++) {
    for (let length = 32; length < 40; length++) {
      const data = Buffer.from(memory.subarray(start, start + length));
      const expected = data.map((byte, i) => byte ^ key[i & 3]);
      const output = Buffer.alloc(80);
      mask(data, key, output, start, length);
      // The zeros on both sides prove nothing outside the range was written.
      expect([...output]).toEqual([...new Uint8Array(start), ...expected, ...new Uint8Array(80 - start - length)]);
      unmask(output.subarray(start, start + length), key);
      expect(output.subarray(start, start + length)).toEqual(data);
    }
  }
});
