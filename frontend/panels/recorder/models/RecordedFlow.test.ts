/*
 * Feeds steps to a `RecordedFlow` and compares the recording that results. The table covers how
 * `add` merges, moves or drops steps; the last test covers the navigation methods, where the order
 * of calls decides which step keeps an event. Results are read through `clone`, a snapshot that
 * later calls don't change.
 */
import {expect, test} from 'vitest';
import {RecordedFlow} from './RecordedFlow.ts';
import type {Selector, Step} from './Schema.ts';

const main = {target: 'main', frame: []};
const key = (type: 'keyDown' | 'keyUp', key: string): Step => ({type, key, target: 'main'});
const change = (value: string, ...selectors: Selector[]): Step => ({type: 'change', value, selectors});
const click = (type: 'click' | 'doubleClick', ...selectors: Selector[]): Step => ({
  type,
  selectors,
  offsetX: 1,
  offsetY: 1,
});

function record(...steps: Step[]): RecordedFlow {
  const flow = new RecordedFlow({title: '', steps: []}, () => {});
  for (const step of steps) {
    flow.add(step);
  }
  return flow;
}

// In the first row, `change('h')` removes the `keyDown` before it and remembers the key, so that
// its late `keyUp` is dropped. `change('hi')` removes the `i` likewise and then replaces the
// change to `h`, which has the same selectors.
test.each<[string, Step[], Step[]]>([
  [
    'typing becomes one change',
    [
      click('click', '#a'),
      ...[key('keyDown', 'h'), change('h', '#a'), key('keyDown', 'i'), key('keyUp', 'h'), change('hi', '#a')],
      ...[key('keyUp', 'i'), key('keyDown', 'Enter'), key('keyUp', 'Enter')],
    ],
    [click('click', '#a'), change('hi', '#a'), key('keyDown', 'Enter'), key('keyUp', 'Enter')],
  ],
  [
    'the Enter that has sent a text stays, also if it is still held while the next text begins',
    [
      ...[
        change('tea', '#a'),
        key('keyDown', 'Enter'),
        key('keyDown', 'Shift'),
        key('keyDown', 'M'),
        change('M', '#a'),
      ],
      ...[key('keyUp', 'Enter'), key('keyUp', 'M'), key('keyUp', 'Shift')],
    ],
    [change('tea', '#a'), key('keyDown', 'Enter'), key('keyUp', 'Enter'), change('M', '#a')],
  ],
  ['fields stay apart', [change('a', '#a'), change('b', '#b')], [change('a', '#a'), change('b', '#b')]],
  [
    'a double click replaces the click before it',
    [click('click', '#a'), click('click', '#b'), click('doubleClick', '#c')],
    [click('click', '#a'), click('doubleClick', '#b')],
  ],
  [
    'the first step is never taken away',
    [click('click', '#a'), click('doubleClick', '#a')],
    [click('click', '#a'), click('doubleClick', '#a')],
  ],
])('%s', (_, steps, expected) => {
  expect(record(...steps).clone().steps).toEqual(expected);
});

test('a step has the navigation that it led to, and not one that never came', () => {
  const flow = record(click('click', '#link'));
  // The click was in the main frame, whose path is empty, so an unloading frame `[0]` isn't its
  // doing.
  flow.expectNavigation('page', {target: 'main', frame: [0]});
  expect(flow.clone().steps[0].assertedEvents).toBeUndefined();
  flow.expectNavigation('page', main);
  // The user edits the recording meanwhile.
  const edited = flow.clone();
  // The new first step shifts the others. The flow finds the waiting step again by its content,
  // not its index.
  flow.overwrite({...edited, steps: [click('click', '#new'), ...edited.steps]});
  flow.completeNavigation('page', 'http://next/', '');
  flow.completeTitle('page', 'http://next/', 'Next');
  // Changes nothing, as the event has its URL by now.
  flow.cancelNavigation('page');

  flow.add(click('click', '#download'));
  flow.expectNavigation('page', main);
  flow.add(click('click', '#mail'));
  // The same page now waits for `#mail`, which takes the pending event from `#download`. `finish`
  // then removes that of `#mail`.
  flow.expectNavigation('page', main);
  flow.finish();
  const next = [{type: 'navigation', url: 'http://next/', title: 'Next'}];
  expect(flow.clone().steps.map(({assertedEvents}) => assertedEvents)).toEqual([undefined, next, undefined, undefined]);
});
