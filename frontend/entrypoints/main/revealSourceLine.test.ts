/*
 * Checks that a known file is revealed at once, and an unknown one when it is added, and then just
 * once.
 */
import {expect, test} from 'vitest';
import {registerRevealer} from '#core/common/registration/Revealer.ts';
import {UILocation} from '#models/workspace/UILocation.ts';
import {MemoryProject} from '#testing/workspace.ts';
import {revealSourceLine} from './revealSourceLine.ts';

test('a place is shown once its file is known', async () => {
  const shown: string[] = [];
  const revealer = {reveal: async (location: UILocation) => void shown.push(location.linkText(false, true))};
  registerRevealer({contextTypes: () => [UILocation], loadRevealer: async () => revealer});
  // A zero timeout lets the pending promises of the async revealer finish first.
  const settled = () => new Promise(resolve => setTimeout(resolve, 0));
  const project = new MemoryProject();
  project.add('https://a.test/known.js');
  revealSourceLine({url: 'https://a.test/known.js', lineNumber: 1, columnNumber: 2});
  revealSourceLine({url: 'https://a.test/later.js', lineNumber: 3, columnNumber: 4});
  await settled();
  expect(shown).toEqual(['known.js:2:3']);
  for (const name of ['other.js', 'later.js', 'last.js']) {
    project.add(`https://a.test/${name}`);
  }
  // A second file with the same URL must not be revealed again.
  new MemoryProject('2').add('https://a.test/later.js');
  await settled();
  expect(shown).toEqual(['known.js:2:3', 'later.js:4:5']);
});
