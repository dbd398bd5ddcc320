/*
 * Loads small documents through TimelineLoader and checks both the number of events handed to the
 * client and the console message. Lists without a showable event and incomplete profiles must
 * count as empty.
 */
import {expect, test, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {TimelineLoader} from './TimelineLoader.ts';

const EVENT = {name: 'RunTask', ph: 'X', ts: 1, dur: 1, pid: 1, tid: 1, args: {}};
const THREAD_NAME = {...EVENT, name: 'thread_name', ph: 'M'};
const NODES = [{id: 1, callFrame: {functionName: '(root)', scriptId: '0', url: '', lineNumber: 0, columnNumber: 0}}];

test.each([
  [{}, 0],
  [[null], 0],
  [[THREAD_NAME], 0],
  [[{...EVENT, ts: '1'}], 0],
  [{traceEvents: []}, 0],
  [{nodes: []}, 0],
  [{nodes: NODES, startTime: 1, endTime: 2}, 0],
  [{nodes: NODES, startTime: 1, endTime: 2, samples: [1], timeDeltas: [0]}, 4],
  [[null, EVENT], 2],
])('of %j it loads %i events, and says so if there are none', async (document, count) => {
  const errors = vi.spyOn(Console.instance(), 'error').mockReturnValue(undefined as never);
  // Spying again on the same method returns the existing spy, so calls from earlier cases have to
  // be cleared.
  errors.mockClear();
  const counts: number[] = [];
  const loadingComplete = async (events: readonly unknown[]) => void counts.push(events.length);
  const client = {loadingStarted() {}, loadingProgress() {}, processingStarted() {}, loadingComplete};
  await TimelineLoader.loadFromFile(new Blob([JSON.stringify(document)]), client).finalized;
  // Comparing the whole list also proves that loadingComplete was called exactly once.
  expect(counts).toEqual([count]);
  expect(errors.mock.calls.flat()).toEqual(
    count ? [] : ['Malformed timeline data: this is neither a trace nor a CPU profile'],
  );
});
