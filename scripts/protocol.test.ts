/*
 * Compares what `generate` gives with the files on disk, and a difference fails with the command
 * that renews them.
 */
import fs from 'node:fs';
import {expect, test} from 'vitest';
import {generate} from './protocol.mjs';

test('the generated protocol files are those of the definitions', () => {
  for (const [file, text] of generate()) {
    expect(fs.readFileSync(file, 'utf8') === text, `${file} is stale: run node scripts/protocol.mjs`).toBe(true);
  }
}, 30_000);
