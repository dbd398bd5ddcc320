import {expect, it} from 'vitest';
import '#testing/locale.ts';
import type {Step, UserFlow} from './models/Schema.ts';
import {buildSections} from './models/Section.ts';
import {
  breakpointsAfterInsertion,
  breakpointsAfterRemoval,
  insertionIndex,
  setNetworkConditions,
} from './recordingEdits.ts';

const navigate = (url: string): Step => ({
  type: 'navigate',
  url,
  assertedEvents: [{type: 'navigation', url, title: url}],
});
const network = (latency: number): Step => ({type: 'emulateNetworkConditions', download: 1, upload: 1, latency});

it('finds the place of a new step from a step or from a section', () => {
  const steps = [navigate('a'), {type: 'keyUp', key: 'x'} as const, navigate('b')];
  const sections = buildSections(steps);
  expect(sections.map(({steps}) => steps.length)).toEqual([2]);
  expect(insertionIndex(steps, sections, steps[1], 'before')).toBe(1);
  expect(insertionIndex(steps, sections, steps[1], 'after')).toBe(2);
  expect(insertionIndex(steps, sections, sections[0], 'after')).toBe(1);
  expect(() => insertionIndex(steps, sections, sections[0], 'before')).toThrow('There is no section to add a step to');
  const [alone] = buildSections([steps[0]]);
  expect(insertionIndex([steps[0]], [alone], alone, 'after')).toBe(1);
});

it('moves breakpoints with their steps', () => {
  const breakpoints = new Set([1, 3, 5]);
  expect([...breakpointsAfterRemoval(breakpoints, 3)]).toEqual([1, 4]);
  expect([...breakpointsAfterInsertion(breakpoints, 3)]).toEqual([1, 4, 6]);
});

it('sets the network of the whole recording and leaves later changes of it', () => {
  const flow: UserFlow = {title: '', steps: [navigate('a'), network(7)]};
  const conditions = {title: '', download: 2, upload: 3, latency: 4};
  const slow = setNetworkConditions(flow, conditions);
  expect(slow.steps).toEqual([
    {type: 'emulateNetworkConditions', download: 2, upload: 3, latency: 4},
    navigate('a'),
    network(7),
  ]);
  expect(setNetworkConditions(slow, {...conditions, latency: 5}).steps[0]).toMatchObject({latency: 5});
  expect(setNetworkConditions(slow)).toEqual(flow);
  expect(() => setNetworkConditions({title: '', steps: [network(1)]})).toThrow('does not have a navigate step');
});
