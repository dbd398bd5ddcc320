/*
 * Reads a blob of 5,000,000 bytes in pieces of at most 1,000,000 while a garbage collection is
 * forced, then compares the summed lengths with its size.
 */
import {expect, it} from 'vitest';
import {cdp} from 'vitest/browser';
import {readPieces} from './readPieces.ts';

it('reads a file to its end although the browser tidies its memory meanwhile', async () => {
  const file = new Blob([new Uint8Array(5_000_000)]);
  let size = 0;
  const reading = (async () => {
    for await (const piece of readPieces(file, 1_000_000)) {
      size += piece.length;
    }
  })();
  await cdp().send('HeapProfiler.collectGarbage');
  await reading;
  expect(size).toBe(file.size);
});
