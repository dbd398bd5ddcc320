/*
 * Applies the computed changes to a CodeMirror document and checks both the resulting text and
 * where the position of `X` ends up.
 */
import {ChangeSet, Text} from '@codemirror/state';
import {expect, test} from 'vitest';
import {layoutChanges} from './layoutChanges.ts';

test.each([
  ['added space', 'a=1;X=2', 'a = 1;\nX = 2\n'],
  ['removed space', '\n  a ;\n\n\tX \n', 'a;\nX'],
  ['other code further on', 'a;X(1)', 'a;\nX(2, 3)'],
  ['a shorter text', 'a;X();b', 'a; X()'],
])('%s: the changes give the new text, and a place stays with its code', (_, before, after) => {
  const changes = ChangeSet.of(layoutChanges(before, after), before.length);
  expect(changes.apply(Text.of(before.split('\n'))).toString()).toBe(after);
  // With 1, a position moves behind white space inserted right at it.
  expect(changes.mapPos(before.indexOf('X'), 1)).toBe(after.indexOf('X'));
});
