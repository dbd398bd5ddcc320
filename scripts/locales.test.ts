/*
 * Runs the text reader on source strings first, then the whole collection on a small folder tree
 * written to the system's temporary folder. The second test compares the complete result, so an
 * extra text or problem fails it as well.
 */
import {mkdirSync, mkdtempSync, rmSync, writeFileSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {dirname, join} from 'node:path';
import {expect, onTestFinished, test} from 'vitest';
import {collectTexts, readTables} from './locales.mjs';

test('a text may be written in every plain way', () => {
  // The doubled backslash and the escaped `${` reach the reader as an escaped quote and a real
  // placeholder, which it fills from PRODUCT.
  const source = `
    const PRODUCT = 'the workbench';
    const Strings = {
      plain: 'It\\'s {PH1}',
      'quoted-key': "double",
      long: 'one ' +
        'two',
      template: \`Use \${PRODUCT}\`,
    } as const satisfies Record<string, string>;
    const str_ = i18n.registerUIStrings('panels/a/A', Strings);`;
  expect(readTables('A.ts', source).get('panels/a/A')).toEqual({
    plain: "It's {PH1}",
    'quoted-key': 'double',
    long: 'one two',
    template: 'Use the workbench',
  });
  // A call has no value without running the code, so the reader must throw.
  expect(() => readTables('B.ts', "registerUIStrings('b/B', {a: makeText()});")).toThrow('B.ts: a text table');
});

test('texts of all files come together, and what has no partner is named', () => {
  const root = mkdtempSync(join(tmpdir(), 'texts-'));
  onTestFinished(() => rmSync(root, {recursive: true}));
  // The test file must be skipped, B registers under A's path, and C may leave out its subfolder
  // `dom`.
  const files = {
    'panels/a/A.ts': "registerUIStrings('panels/a/A', {known: 'Edit `Content-Type`', fresh: 'New'});",
    'panels/a/A.test.ts': "registerUIStrings('panels/a/Test', {x: 'x'});",
    'panels/a/B.ts': "registerUIStrings('panels/a/A', {});",
    'ui/legacy/dom/C.ts': "registerUIStrings('ui/legacy/C', {});",
    'panels/a/strings.zh.json': JSON.stringify({A: {known: '修改 `Content-Type`', gone: '旧'}}),
  };
  for (const [file, content] of Object.entries(files)) {
    mkdirSync(join(root, dirname(file)), {recursive: true});
    writeFileSync(join(root, file), content);
  }
  // Problems follow the sorted source files; unused Chinese comes last.
  expect(collectTexts(root)).toEqual({
    locales: {
      'en-US': {'panels/a/A | known': {message: 'Edit Content-Type'}, 'panels/a/A | fresh': {message: 'New'}},
      zh: {'panels/a/A | known': {message: '修改 Content-Type'}},
    },
    problems: [
      'panels/a/strings.zh.json: no Chinese for A.fresh, "New"',
      "panels/a/B.ts: registers its texts under another file's path",
      'panels/a/strings.zh.json: Chinese without a text for A.gone',
    ],
  });
});
