import {expect, test} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import type {FlameChart} from '#ui/legacy/components/perf_ui/FlameChart.ts';
import {PlaybackTimelineView} from './PlaybackTimelineView.ts';

test('each status lasts until the next one, and buffering until there is enough', () => {
  setUpPage({'flamechart-selected-navigation': 'classic'});
  const view = new PlaybackTimelineView();
  const report = (timestamp: number, event: string, value = {}) =>
    view.onEvent({timestamp, event, value, displayTimestamp: ''});
  report(10, 'kPlay');
  report(10.5, 'kBufferingStateChanged', {video_buffering_state: 'BUFFERING_HAVE_NOTHING'});
  report(11, 'kBufferingStateChanged', {audio_buffering_state: {state: 'BUFFERING_HAVE_NOTHING'}});
  report(12, 'kBufferingStateChanged', {video_buffering_state: {state: 'BUFFERING_HAVE_ENOUGH'}});
  report(12.5, 'kPause');
  report(13, 'kEnded');
  report(14, 'kWebMediaPlayerDestroyed');
  const {entryStartTimes, entryTotalTimes, entryLevels} = (view.children()[0] as FlameChart).timelineData()!;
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
