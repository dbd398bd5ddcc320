/*
 * Feeds made-up events to the timeline and reads the bars back from its flame chart. Timestamps go
 * in as seconds; starts and durations come out in milliseconds, with starts counted from the first
 * event.
 */
import {expect, onTestFinished, test, vi} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import type {FlameChart} from '#ui/legacy/components/perf_ui/FlameChart.ts';
import {PlaybackTimelineView} from './PlaybackTimelineView.ts';

test('each status lasts until the next one, and buffering until there is enough', () => {
  setUpPage({'flamechart-selected-navigation': 'classic'});
  const view = new PlaybackTimelineView();
  const report = (timestamp: number, event: string, value = {}) =>
    view.onEvent({timestamp, event, value, displayTimestamp: ''});
  report(10, 'kPlay');
  // Here the state is a plain string, in the next report an object that holds it; both forms must
  // work.
  report(10.5, 'kBufferingStateChanged', {video_buffering_state: 'BUFFERING_HAVE_NOTHING'});
  report(11, 'kBufferingStateChanged', {audio_buffering_state: {state: 'BUFFERING_HAVE_NOTHING'}});
  report(12, 'kBufferingStateChanged', {video_buffering_state: {state: 'BUFFERING_HAVE_ENOUGH'}});
  report(12.5, 'kPause');
  report(13, 'kEnded');
  report(14, 'kWebMediaPlayerDestroyed');
  const {entryStartTimes, entryTotalTimes, entryLevels} = (view.children()[0] as FlameChart).timelineData()!;
  // Entries are in the order in which they began: level, start, duration. Video waits from 500 to
  // 2000, hence 1500; the last entry is the marker at 4000, which has no duration.
  expect([...entryLevels].map((level, i) => [level, entryStartTimes[i], entryTotalTimes[i]])).toEqual([
    [0, 0, 2500],
    [2, 500, 1500],
    // Still waiting for sound.
    [3, 1000, 3000],
    [0, 2500, 500],
    [1, 3000, 1000],
    [1, 4000, NaN],
  ]);
});

test.each([
  ['while it is hidden', 8000],
  ['all at once', 0],
])('a status that still lasts reaches until now, also if the events came %s', (_, timeBetween) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  setUpPage({'flamechart-selected-navigation': 'classic'});
  const view = new PlaybackTimelineView();
  view.onEvent({timestamp: 10, event: 'kPlay', value: {}, displayTimestamp: ''});
  // Moves the fake clock by 8 seconds or not at all, while the timestamps are 8 seconds apart
  // either way.
  vi.advanceTimersByTime(timeBetween);
  view.onEvent({timestamp: 18, event: 'kPause', value: {}, displayTimestamp: ''});
  vi.advanceTimersByTime(4000);
  view.markAsRoot();
  view.show(document.body);
  onTestFinished(() => view.detach());
  vi.advanceTimersByTime(1000);
  const {entryTotalTimes} = (view.children()[0] as FlameChart).timelineData()!;
  expect(entryTotalTimes[0]).toBe(8000);
  // The pause has lasted 4 seconds hidden and 1 second on screen. A precision of -2 accepts a
  // difference below 50.
  expect(entryTotalTimes[1]).toBeCloseTo(5000, -2);
});

test.each([
  ['kPause', 90_000],
  ['kSuspended', 0], // The clock of the axis stands still.
])('a status from before the inspector was opened reaches until now: %s', (event, duration) => {
  setUpPage({'flamechart-selected-navigation': 'classic'});
  const view = new PlaybackTimelineView();
  view.onEvent({timestamp: 8, event: 'kPlay', value: {}, displayTimestamp: ''});
  view.onEvent({timestamp: 10, event, value: {}, displayTimestamp: ''});
  view.onTime(100);
  const {entryTotalTimes} = (view.children()[0] as FlameChart).timelineData()!;
  expect(entryTotalTimes[0]).toBe(2000);
  // The pause began at 10 and the clock says 100, which makes 90 seconds.
  expect(entryTotalTimes[1]).toBeCloseTo(duration, -2);
});
