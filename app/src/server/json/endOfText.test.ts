/*
 * Compares `endOfText` with `JSON.parse` on random strings made of plain, escaped, invalid and
 * multi-byte pieces.
 */
import {expect, test} from 'vitest';
import {endOfText} from './endOfText.ts';

const pieces = [
  '"',
  '\\',
  '\\"',
  '\\\\',
  '\\u12aF',
  '\\u12g4',
  '\\x',
  '\n',
  'a',
  'plain text ',
  '你好',
  '\u007f',
  '🙂',
  '\\n',
  '\\',
  'u',
];

test('agrees with the JSON parser on what a text is and where it ends, at every alignment', () => {
  let seed = 7;
  const below = (limit: number) => {
    // The fixed seed repeats the same texts in each run, and the products stay below 2 ** 53, so
    // they are exact.
    seed = (seed * 48271) % 0x7fffffff;
    return seed % limit;
  };
  let valid = 0;
  for (let round = 0; round < 20_000; round++) {
    const text = `"${Array.from({length: below(9)}, () => pieces[below(pieces.length)]).join('')}"`;
    const before = 'x'.repeat(below(5));
    // Up to seven bytes in front shift the text against the four-byte words.
    const json = Buffer.concat([Buffer.from('pad'.slice(below(4))), Buffer.from(`${before}${text}`)]);
    const start = json.length - Buffer.byteLength(text);
    let expected = true;
    try {
      JSON.parse(text);
      valid++;
    } catch {
      expected = false;
    }
    // An unescaped quote may end the string earlier.
    expect(endOfText(json, start) === json.length, text).toBe(expected);
  }
  // Guards against a test that passes on invalid texts alone.
  expect(valid).toBeGreaterThan(1000);
});
