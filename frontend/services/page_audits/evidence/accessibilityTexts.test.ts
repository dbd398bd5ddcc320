/*
 * Compares the rule engine's English template with the merged Chinese texts, and shows the path
 * and text of each entry that has no equal.
 */
import english from 'axe-core/locales/_template.json';
import {expect, test} from 'vitest';
import {chinese} from './accessibilityTexts.ts';

const textsIn = (value: unknown, path = ''): Array<[path: string, text: unknown]> =>
  typeof value === 'object' && value !== null
    ? Object.entries(value).flatMap(([key, each]) => textsIn(each, `${path}/${key}`))
    : [[path, value]];

test('every text of the accessibility rules has a Chinese one with the same values', () => {
  const translated = new Map(textsIn(chinese));
  // Values are sorted and counted once, because a translation may order or repeat them
  // differently: "${b} ${a} ${a}" agrees with "${a} ${b}".
  const valuesIn = (text: unknown) => [...new Set(String(text).match(/\$\{[^}]+\}/g))].sort().join();
  const missing = textsIn({rules: english.rules, checks: english.checks}).filter(
    ([path, text]) => text && (!translated.get(path) || valuesIn(translated.get(path)) !== valuesIn(text)),
  );
  expect(missing).toEqual([]);
});
