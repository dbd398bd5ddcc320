import {readdirSync, readFileSync} from 'node:fs';
import {join} from 'node:path';
import {expect, test} from 'vitest';

// Browsers draw a box in the page's colour behind each text. On it, the text of a selected item can't be seen.
test('style sheets with text on a selection keep its background in forced colours', () => {
  const sheets = readdirSync(import.meta.dirname, {recursive: true, encoding: 'utf8'}).filter(file =>
    file.endsWith('.css'),
  );
  expect(sheets.length).toBeGreaterThan(100);
  const isHidden = (text: string) =>
    /[\s{;]color: var\(--sys-color-on-tonal-container\)/.test(text) && !text.includes('forced-color-adjust: none');
  expect(sheets.filter(file => isHidden(readFileSync(join(import.meta.dirname, file), 'utf8')))).toEqual([]);
});
