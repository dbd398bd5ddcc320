import {afterEach, expect, test, vi} from 'vitest';
import {AppClock} from './AppClock.ts';

afterEach(() => vi.restoreAllMocks());

/** In seconds: when a message arrives, what the app's clock shows, and the time that the workbench takes for it. */
type Message = [arrival: number, shown: number, time: number];

test.each<[string, ...Message[]]>([
  ['a clock that runs', [0, 50, 50], [1, 51, 51], [2, 52, 52]],
  ['a clock that is set back by some seconds', [0, 50, 50], [1, 51, 51], [2, 49, 52], [3, 50, 53], [90, 137, 140]],
  ['a clock that is set back twice', [0, 50, 50], [1, 41, 51], [2, 32, 52], [3, 33, 53]],
  ['a clock that is set back and, later, right again', [0, 50, 50], [1, 41, 51], [99, 139, 149], [100, 150, 150]],
  ['a clock that is set to another day', [0, 50, 50], [1, -86_349, 51], [2, -86_348, 52], [3, 53, 53]],
  ['reports of two threads', [0, 50, 50], [0, 49.9, 49.9], [0, 50, 50]],
  ['reports that arrive after a pause', [0, 50, 50], [300, 51, 51], [300, 52, 52], [301, 351, 351]],
  // Once the app has shown that it does so, nothing is taken for a change of its clock.
  [
    'reports of the past',
    [0, 50, 50],
    [10, 55, 55],
    [10, 52, 55],
    [10, 60, 60],
    [20, 62, 62],
    [20, 70, 70],
    [30, 75, 75],
  ],
])('%s', (_name, ...messages) => {
  const clock = new AppClock();
  const times = messages.map(([arrival, shown]) => {
    vi.spyOn(performance, 'now').mockReturnValue(arrival * 1000);
    return (shown * 1000 + clock.correctionFor(shown * 1000)) / 1000;
  });
  expect(times).toEqual(messages.map(([, , time]) => time));
});

test('nonsense for a time changes nothing', () => {
  const clock = new AppClock();
  clock.compareWithNext(0, JSON.parse('{"toString": 1, "valueOf": 1}'), 0);
  expect(clock.correctionFor({})).toBe(0);
});
