/*
 * Pins exact scores and matched positions of the path scorer, so that a change to a single weight
 * shows up as a different number.
 */
import {expect, test} from 'vitest';
import {FilePathScoreFunction} from './FilePathScoreFunction.ts';

test.each([
  ['ab', 'ab', 13310, [0, 1]],
  ['ab', 'a/b', 10237, [0, 2]],
  ['ab', 'xab', 8445, [1, 2]],
  ['SV', 'src/SourceView', 15346, [4, 10]],
  ['sv', 'src/SourceView', 12274, [4, 10]],
  ['main', 'src/main', 28152, [4, 5, 6, 7]],
  ['main', 'main/index', 22006, [0, 1, 2, 3]],
  ['', 'main', 0, []],
])('%j scores in %j', (query, path, score, indexes) => {
  const matches: number[] = [];
  expect([new FilePathScoreFunction(query).calculateScore(path, matches), matches]).toEqual([score, indexes]);
});

test('a letter whose capital is longer, and a path longer than the tables, leave the matches in place', () => {
  const matches: number[] = [];
  // The path has 2006 characters, so the three query characters need 6018 cells, more than the
  // 2000 that the tables start with.
  new FilePathScoreFunction('app').calculateScore(`${'ß/'.repeat(1000)}app.js`, matches);
  expect(matches).toEqual([2000, 2001, 2002]);
});
