/*
 * Checks decoding with and without padding, and a round trip through both directions.
 */
import {describe, expect, it} from 'vitest';
import * as Base64 from './Base64.ts';

describe('Base64', () => {
  it.each([
    ['', []],
    ['TWE=', [77, 97]],
    ['TQ==', [77]],
    ['TWFu', [77, 97, 110]],
    ['TWE', [77, 97]],
    ['+/8A', [251, 255, 0]],
  ])('decodes %j', (text, bytes) => expect([...new Uint8Array(Base64.decode(text))]).toEqual(bytes));

  it('encodes more bytes than a call takes arguments', async () => {
    // The array stores `i` modulo 256, so byte values repeat from 0 after 255.
    const bytes = Uint8Array.from({length: 200_000}, (_, i) => i);
    expect(new Uint8Array(Base64.decode(await Base64.encode(new Blob([bytes]))))).toEqual(bytes);
  });
});
