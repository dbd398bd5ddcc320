/*
 * Drives a fresh manager through refused, repeated, too narrow and cut windows, and compares the
 * notices it sends with the expected list.
 */
import {expect, test, vi} from 'vitest';
import {traceWindowFromMilliSeconds as windowOf} from '#models/trace/helpers/Timing.ts';
import {BoundsManager, onChange} from './TraceBounds.ts';

test('the visible window stays inside the minimap, and only real changes are announced', () => {
  // Must come before `onChange`, which subscribes to the instance that is current at that moment.
  const manager = BoundsManager.instance({forceNew: true});
  const heard: string[] = [];
  onChange(({updateType, state, options}) => {
    const {min, max} = state.milli.timelineTraceWindow;
    heard.push(`${updateType} ${min}-${max}${options.shouldAnimate ? ' animated' : ''}`);
  });
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  manager.setTimelineVisibleWindow(windowOf(1, 5));
  expect([manager.state(), error.mock.calls.length]).toEqual([null, 1]);

  manager.resetWithNewBounds(windowOf(0, 100));
  // Only the first window could be announced again if the rules broke: the second repeats it, and
  // the third spans half a millisecond.
  for (const [min, max] of [
    [10, 50],
    [10, 50],
    [10, 10.5],
  ]) {
    manager.setMiniMapBounds(windowOf(min, max));
  }
  // The first is too narrow, 40-70 and 40-80 are both cut to 40-50, and 60-70 lies outside.
  for (const [min, max] of [
    [20, 20.999],
    [20, 21],
    [20, 21],
    [40, 70],
    [40, 80],
    [60, 70],
  ]) {
    manager.setTimelineVisibleWindow(windowOf(min, max));
  }
  manager.setTimelineVisibleWindow(windowOf(60, 70), {ignoreMiniMapBounds: true, shouldAnimate: true});
  expect(heard).toEqual([
    'RESET 0-100',
    'MINIMAP_BOUNDS 0-100',
    'VISIBLE_WINDOW 20-21',
    'VISIBLE_WINDOW 40-50',
    'VISIBLE_WINDOW 60-70 animated',
  ]);
});
