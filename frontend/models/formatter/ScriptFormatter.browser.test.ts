/*
 * Sends texts through the shared pool to a real formatter worker and checks the formatted text and
 * the positions mapped in both directions. Only the first tests do without a worker and convert
 * offsets directly.
 */
import {expect, it, vi} from 'vitest';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {formatterWorkerPool} from './FormatterWorkerPool.ts';
import {FormattedPositionMapping, format, formatScriptContent} from './ScriptFormatter.ts';

// Offset 12 lies 2 behind the pair 10 → 14, which gives 16. Offset 8 would stay 8 but is held at
// the next pair's 4, and in the last case 12 is held at 10 in the same way.
it.each([
  ['further on by as much', [0, 10], [0, 14], 12, 16],
  ['no further than the next place', [0, 10], [0, 4], 8, 4],
  ['back', [0, 14], [0, 10], 12, 10],
])('leads %s', (_name, from, to, offset, expected) => {
  expect(new FormattedPositionMapping([], [], {original: from, formatted: to}).convertPosition(from, to, offset)).toBe(
    expected,
  );
});

it('maps lines and columns with all kinds of line breaks', async () => {
  const {formattedContent, formattedMapping} = await formatScriptContent(
    'text/javascript',
    '\uFEFFif(a)b();\r\nif(c){d=1}\rx\u2028y',
    '  ',
  );
  expect(formattedContent).toBe('if (a)\n  b();\nif (c) {\n  d = 1\n}\nx\ny\n');
  for (const [original, formatted] of [
    [
      [0, 0],
      [0, 0],
    ],
    [
      [0, 5],
      [1, 2],
    ],
    [
      [1, 6],
      [3, 2],
    ],
    [
      [1, 8],
      [3, 6],
    ],
    [
      [2, 0],
      [5, 0],
    ],
    [
      [3, 0],
      [6, 0],
    ],
  ]) {
    expect(formattedMapping.originalToFormatted(original[0], original[1])).toEqual(formatted);
    expect(formattedMapping.formattedToOriginal(formatted[0], formatted[1])).toEqual(original);
  }
});

it('keeps the strings of JSON as they are', async () => {
  // U+2028 may stand unescaped in a JSON string and must not be treated as a line break there.
  const text = '["a\u2028b",\r\n1]';
  const {formattedContent} = await formatScriptContent('application/json', text, '');
  expect(JSON.parse(formattedContent)).toEqual(['a\u2028b', 1]);
});

it('leaves text that is not code unchanged', async () => {
  const {formattedContent, formattedMapping} = await format(resourceTypes.Image, 'image/svg+xml', '<svg>\r\n', '  ');
  expect(formattedContent).toBe('<svg>\r\n');
  expect(formattedMapping.originalToFormatted(3, 4)).toEqual([3, 4]);
  expect(formattedMapping.formattedToOriginal(3)).toEqual([3, 0]);
});

it('answers for text that is still being typed, with the same worker', async () => {
  const log = vi.spyOn(console, 'error');
  const pool = formatterWorkerPool();
  const createWorker = vi.spyOn(pool, 'createWorker');
  // The first two can't be parsed, and the third names a variable that can't be accessed.
  for (const typed of ['a +', "f('", 'hidden']) {
    expect(await pool.javaScriptSubstitute(typed, new Map([['hidden', null]]))).toBe(typed);
  }
  // Earlier tests may have left an idle worker, so none or one is started here. More would mean
  // that a text made its worker fail. The parallel requests come later because they may rightly
  // start another.
  expect(createWorker.mock.calls.length).toBeLessThan(2);
  const [scopes, chain] = await Promise.all([
    pool.javaScriptScopeTree('let b'),
    pool.evaluatableJavaScriptSubstring('c.d + e'),
  ]);
  // Kind 1 is `DefinitionKind.Let`, and the name stands at offset 4 of "let b".
  expect(scopes?.variables).toEqual([{name: 'b', kind: 1, offsets: [4]}]);
  expect(chain).toBe('c.d');
  expect(log).not.toHaveBeenCalled();
  const rules = await new Promise(resolve => pool.parseCSS('a{}', (_isLastChunk, chunk) => resolve(chunk)));
  expect(rules).toMatchObject([{selectorText: 'a'}]);
  log.mockRestore();
});
