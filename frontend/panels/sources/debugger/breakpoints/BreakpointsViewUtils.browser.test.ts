/*
 * Checks the folder texts that getDifferentiatingPathMap gives to files sharing a name.
 */
import {expect, test} from 'vitest';
import {getDifferentiatingPathMap} from './BreakpointsViewUtils.ts';

test.each([
  {folders: ['src', 'lib'], texts: ['src/', 'lib/']},
  {folders: ['src/app', 'lib/app'], texts: ['src/…/', 'lib/…/']},
  {folders: ['a/x', 'b/x', 'y'], texts: ['a/x/', 'b/x/', 'y/']},
  {folders: ['src'], texts: []},
])('files of one name in $folders are told apart by $texts', ({folders, texts}) => {
  const files = folders.map(folder => ({name: 'index.js', url: `https://a.test/${folder}/index.js`}));
  // Its name is unique, so it must add nothing to the map, whose values keep the order of the
  // folders.
  const other = {name: 'other.js', url: 'https://a.test/other.js'};
  expect([...getDifferentiatingPathMap([...files, other]).values()]).toEqual(texts);
});
