/*
 * Pins down how event keys are parsed, how categories match across runtimes and how predicates
 * treat events whose names the page chose.
 */
import {expect, test} from 'vitest';
import {complete, instant, mark, navigationStart} from '#testing/traces.ts';
import * as Events from './Events.ts';
import {traceEventKeyToValues} from './File.ts';
import {includesCategory} from './RuntimeCategories.ts';

// In `p-1-2--1-4` the doubled hyphen is a separator followed by a minus sign, so simply splitting
// at hyphens would misread the key.
test.each([
  ['p-1-2-3-4', {type: 'p', processID: 1, threadID: 2, sampleIndex: 3, protocol: 4}],
  ['p-1-2--1-4', {type: 'p', processID: 1, threadID: 2, sampleIndex: -1, protocol: 4}],
  ['r-12', {type: 'r', rawIndex: 12}],
  ['l-0', {type: 'l', rawIndex: 0}],
])('the key %s is read', (key, values) => {
  expect(traceEventKeyToValues(key)).toEqual(values);
});

test.each([
  ['p-1-2-3', 'Invalid ProfileCallKey'],
  ['r-x', 'Invalid RawEvent Key'],
  ['s-1-2', 'Invalid SyntheticEvent Key'],
  ['q-1', 'Unknown trace event key'],
])('the key %s is refused', (key, message) => {
  expect(() => traceEventKeyToValues(key)).toThrow(`${message}: ${key}`);
});

// The first part of the category may differ, but the rest must match a whole entry: the prefix
// `disabled-by-default-` counts, and `.timeline` doesn't cover `.timeline.frame`.
test.each([
  ['blink,some.timeline', 'rorezuvu.timeline', true],
  ['disabled-by-default-some.timeline', 'rorezuvu.timeline', false],
  ['disabled-by-default-some.timeline,cc', 'disabled-by-default-rorezuvu.timeline', true],
  ['disabled-by-default-some.timeline.frame', 'disabled-by-default-rorezuvu.timeline', false],
  ['other.console', 'blink.console', false],
  [undefined, 'loading', false],
])('whether %s includes %s', (cat, category, expected) => {
  expect(includesCategory(cat, category)).toBe(expected);
});

test("an event is the runtime's only with its arguments, and not when the page chose its name", () => {
  expect([complete('Paint', 1, 1, {data: {}}), complete('Paint', 1, 1), mark('Paint', 1)].map(Events.isPaint)).toEqual([
    true,
    false,
    false,
  ]);
  // A page can give its mark the name of a derived event, so the name alone mustn't be enough.
  expect(Events.isSyntheticNetworkRequest(mark('SyntheticNetworkRequest', 1))).toBe(false);
  expect(
    [navigationStart('a', 1), navigationStart('a', 1, ''), instant('navigationStart', 1)].map(Events.isNavigationStart),
  ).toEqual([true, false, true]);
});
