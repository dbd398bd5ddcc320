import {mkdirSync, mkdtempSync, readdirSync, rmSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {Archive} from './Archive.ts';

const MB = 1 << 20;

let temporary: string;

beforeEach(() => {
  temporary = mkdtempSync(join(tmpdir(), 'archive-test-'));
  vi.stubEnv('TMPDIR', temporary).stubEnv('TEMP', temporary);
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  rmSync(temporary, {recursive: true});
});

test('gives back every entry, in memory or not, and its room once it is released', () => {
  const archive = new Archive(4 * MB, MB);
  const texts = Array.from({length: 300}, (_, i) => `${i} `.repeat(i % 50 === 0 ? 400_000 : i * 50));
  const entries = texts.map(text => archive.add(Buffer.from(text)));
  const [folder] = readdirSync(temporary);
  expect(readdirSync(join(temporary, folder)).length).toBeGreaterThan(1);
  expect(entries.filter(({segment}) => segment.bytes).length).toBeLessThan(200);
  for (const i of [0, 299, 50, 1, 100, 2, 298]) {
    expect(archive.read(entries[i])?.toString() === texts[i]).toBe(true);
  }

  entries.slice(0, 299).forEach(entry => {
    archive.release(entry);
  });
  expect(readdirSync(join(temporary, folder)).length).toBeLessThan(2);
  expect(archive.read(entries[299])?.toString() === texts[299]).toBe(true);
  archive.close();
  expect(readdirSync(temporary)).toEqual([]);
});

test('memory that is used again never shows in entries that are still held', () => {
  const archive = new Archive(64 * MB, MB);
  const held = archive.add(Buffer.from('held'));
  for (let i = 0; i < 5000; i++) {
    archive.release(archive.add(Buffer.alloc(9000, i)));
  }
  expect(archive.read(held)?.toString()).toBe('held');
});

test('a folder that was cleaned away is made again, so memory stays within the budget', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const archive = new Archive(4 * MB, MB);
  const fill = () => Array.from({length: 40}, (_, i) => archive.add(Buffer.alloc(MB / 2, i)));
  const [lost] = fill();
  rmSync(join(temporary, readdirSync(temporary)[0]), {recursive: true});
  const later = fill();
  expect(later.filter(({segment}) => segment.bytes).length).toBeLessThanOrEqual(8);
  expect([archive.read(lost), archive.read(later[1])?.[0]]).toEqual([undefined, 1]);
  archive.close();
  expect(readdirSync(temporary)).toEqual([]);
});

test('a file that cannot be removed is left for the end', () => {
  const archive = new Archive(4 * MB, MB);
  const entry = archive.add(Buffer.alloc(5 * MB));
  // Unlike a read-only folder, this also stops root.
  rmSync(entry.segment.file!);
  mkdirSync(entry.segment.file!);
  archive.release(entry);
  archive.close();
  expect(readdirSync(temporary)).toEqual([]);
});
