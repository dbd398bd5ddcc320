/*
 * Checks where TextEdit places code after an edit. Most edits here come from comparing two texts,
 * where the changes have to be inferred. The last test passes on the exact changes instead and
 * joins them step by step, as it depends on where something was typed.
 */
import {ChangeSet} from '@codemirror/state';
import {expect, test} from 'vitest';
import {TextEdit, toText} from './TextEdit.ts';

const SHOP = 'function price() {\n  let total = 1;\n  return total;\n}\n';

test.each([
  ['lines above', SHOP.replace('  return', '  if (!total)\n    return 0;\n  return'), 4],
  ['its own line, and lines above', SHOP.replace('return total', 'log(1);\n  log(2);\n  return total * 2'), 4],
  ['the layout of the whole text', SHOP.replaceAll(/\s+/g, ' '), 0],
  ['lines below', SHOP.replace('}', '}\nprice();'), 2],
  ['the lines above, which are gone', '  return total;\n}', 0],
])('between two versions that differ in %s, code is found again', (_, after, lineNumber) => {
  const edit = TextEdit.between(toText(SHOP), toText(after));
  expect(edit.place({lineNumber: 2})).toEqual({lineNumber, columnNumber: undefined});
  const line = after.split('\n')[lineNumber];
  const column = line.indexOf('return');
  expect(edit.place({lineNumber: 2, columnNumber: 2})).toEqual({lineNumber, columnNumber: column});
  // Column 0 stays 0 as long as the code still begins its line. With the whole text on one line,
  // `return` is at column 34, so column 0 becomes 34.
  const beginning = line.search(/\S/) === column ? 0 : column;
  expect(edit.place({lineNumber: 2, columnNumber: 0})).toEqual({lineNumber, columnNumber: beginning});
});

test('code is found in a function that was moved within the text', () => {
  const other = 'function tax() {\n  const rate = 5;\n  const share = rate / 100;\n  return share;\n}\n';
  const edit = TextEdit.between(toText(SHOP + other), toText(other + SHOP));
  expect([1, 2, 6, 8].map(lineNumber => edit.place({lineNumber}).lineNumber)).toEqual([6, 7, 2, 4]);
});

test('a position in a deleted line moves to the code of the next one', () => {
  const edit = TextEdit.between(toText(SHOP), toText(SHOP.replace('  let total = 1;\n', '')));
  expect(edit.place({lineNumber: 1, columnNumber: 2})).toEqual({lineNumber: 1, columnNumber: 2});
});

test('code stays where it was typed, also when the same line was typed above it or its deletion was undone', () => {
  const edits = [
    {from: 0, insert: 'next();\nwait();\n'},
    {from: 16, to: 24, insert: ''},
    {from: 16, insert: 'next();\n'},
  ];
  // Each line put in front takes 8 characters with its line break, so this `next();` starts at 16
  // after the first edit. The second edit deletes it there, and the third one types it again.
  let text = toText('next();\nend();');
  const linesOfBoth = [];
  let all: TextEdit | undefined;
  for (const change of edits) {
    const changes = ChangeSet.of(change, text.length);
    const edit = new TextEdit(text, changes, changes.apply(text));
    all = all?.followedBy(edit) ?? edit;
    text = edit.after;
    linesOfBoth.push([0, 1].map(lineNumber => all?.place({lineNumber}).lineNumber));
  }
  expect(linesOfBoth).toEqual([
    [2, 3],
    [2, 2],
    [2, 3],
  ]);
});
