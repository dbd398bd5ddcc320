/*
 * Compares whole results of buildSections for short lists of steps, so that the place of each step
 * counts as well as the titles and addresses.
 */
import {expect, it} from 'vitest';
import '#testing/locale.ts';
import type {Step} from './Schema.ts';
import {buildSections} from './Section.ts';

const viewport = {type: 'setViewport'} as Step;
/**
 * The asserted title becomes the title of the section, while the address comes from the step
 * itself.
 */
const toA: Step = {type: 'navigate', url: 'a', assertedEvents: [{type: 'navigation', url: 'a', title: 'A'}]};
const key: Step = {type: 'keyUp', key: 'x'};
/**
 * Not a navigation step, but it leads to page b: it ends the section of A and gives the next one
 * no causingStep.
 */
const toB: Step = {type: 'close', assertedEvents: [{type: 'navigation', url: 'b'}]};

const CASES: Array<[name: string, steps: Step[], sections: unknown[]]> = [
  ['no steps', [], []],
  ['a page without steps of its own', [viewport, toA], [{title: 'Current page', url: '', steps: [viewport, toA]}]],
  [
    'pages opened by navigation and by a step',
    [viewport, toA, key, toB, key],
    [
      {title: 'Current page', url: '', steps: [viewport, toA]},
      {title: 'A', url: 'a', steps: [key, toB], causingStep: toA},
      {title: '', url: 'b', steps: [key]},
    ],
  ],
  ['a navigation first', [toA, key], [{title: 'A', url: 'a', steps: [key], causingStep: toA}]],
  ['a navigation alone', [toA], [{title: 'A', url: 'a', steps: [], causingStep: toA}]],
];

it.each(CASES)('groups %s', (_, steps, sections) => {
  expect(buildSections(steps)).toEqual(sections);
});
