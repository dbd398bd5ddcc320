/*
 * Checks the tools that work on a parsed trace: call trees, the film strip, the opening window,
 * stack traces and recording metadata. Small synthetic events are built by the trace helpers and
 * either go straight to the code under test or first through a full parse, where results depend on
 * several handlers. The tree tests share one list of nested calls and one time range, and compare
 * whole trees as text. The last test replaces the clock, which is put back after each test.
 */
import {afterEach, describe, expect, test, vi} from 'vitest';
import {CPUThrottlingManager, MidTierThrottlingOption} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {traceWindowFromMicroSeconds as windowOf} from '#models/trace/helpers/Timing.ts';
import {type Event, isProfileCall} from '#models/trace/types/Events.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {asyncPair, complete, instant, mark, pageStart, parseTrace, request, samples} from '#testing/traces.ts';
import {frameClosestToTimestamp, fromParsedTrace} from './FilmStrip.ts';
import {calculateWindow} from './MainThreadActivity.ts';
import {forNewRecording} from './Metadata.ts';
import * as StackTraceForEvent from './StackTraceForEvent.ts';
import {ExclusiveNameFilter, VisibleEventsFilter} from './TraceFilter.ts';
import {BottomUpRootNode, TopDownRootNode, type TraceTreeNode} from './TraceTree.ts';

// Runs after a failing test too, so a fake clock can't leak into the next one.
afterEach(() => void vi.useRealTimers());

describe('trees', () => {
  // Events are in microseconds, while the range and the expected times of the trees are in
  // milliseconds.
  const inMilli = (name: string, start: number, length: number) => complete(name, start * 1000, length * 1000);
  // A(B(B), C(B)), and C again.
  const events = [
    inMilli('A', 0, 50),
    inMilli('B', 10, 10),
    inMilli('B', 12, 4),
    inMilli('C', 30, 10),
    inMilli('B', 30, 10),
    inMilli('C', 60, 5),
  ];
  // The start cuts into the first A, which runs from 0 to 50, so A counts for 45 and not 50.
  const range = {startTime: 5, endTime: 100};
  const eventGroupIdCallback = ({name}: Event) => (name === 'B' ? 'theirs' : 'ours');

  /** Each node with its self and total time. */
  const draw = (node: TraceTreeNode): string =>
    [...node.children().values()]
      .map(
        child =>
          `${child.isGroupNode() ? String(child.id) : child.event.name} ${child.selfTime}/${child.totalTime}${child.hasChildren() ? ` (${draw(child)})` : ''}`,
      )
      .join(', ');

  // In the plain case A keeps 45 - 10 - 10 = 25 for itself, after its outer B and its C. When C is
  // filtered out, its callee B moves up and merges with the other B under A: self time 6 + 10 =
  // 16, total 10 + 10 = 20. When C alone is visible, the time of the B inside it falls to C, which
  // then shows 10/10 instead of 0/10.
  test.each([
    [{}, 'A 25/45 (B 6/10 (B 4/4), C 0/10 (B 10/10)), C 5/5'],
    [{filters: [new ExclusiveNameFilter(['C'])]}, 'A 25/45 (B 16/20 (B 4/4))'],
    [{filters: [new VisibleEventsFilter(['C'])], doNotAggregate: true}, 'C 10/10, C 5/5'],
    [
      {filters: [new ExclusiveNameFilter(['A'])], eventGroupIdCallback},
      'theirs 6/10 (B 6/10 (B 4/4)), ours 5/15 (C 5/15 (B 10/10))',
    ],
    // A filter for rows leaves the times of the others alone.
    [{rowFilters: [new ExclusiveNameFilter(['B'])]}, 'A 25/45 (C 0/10), C 5/5'],
  ])('top-down %#', (options, expected) => {
    expect(draw(new TopDownRootNode(events, {...range, ...options}))).toBe(expected);
  });

  // At the top level B has 6 + 4 + 10 = 20 as self time, and its total is also 20, because the B
  // nested in another B is not counted twice. An end at 45 cuts A to 40, drops the C at 60 and
  // leaves the other C without self time, so A stands alone. A group adds up self times, 25 + 5 =
  // 30, and keeps A among its children although just C passes the text filter.
  test.each([
    [{}, 'A 25/45, B 20/20 (A 6/10, B 4/4 (A 4/4), C 10/10 (A 10/10)), C 5/15 (A 0/10)'],
    [{endTime: 45, textFilter: new ExclusiveNameFilter(['B'])}, 'A 20/40'],
    [{eventGroupIdCallback, textFilter: new ExclusiveNameFilter(['A', 'B'])}, 'ours 30/30 (A 25/45, C 5/15 (A 0/10))'],
  ])('bottom-up %#', (options, expected) => {
    expect(draw(new BottomUpRootNode(events, {...range, ...options}))).toBe(expected);
  });

  // The range is 95 long and the outermost calls cover 45 + 5 of it, which leaves 45 for the root.
  // C is found twice in both trees: at depth 2 under A or B, and at depth 1 directly below the
  // root.
  test('a root has the time that no event covers, and finds nodes at any depth', () => {
    for (const root of [new TopDownRootNode(events, range), new BottomUpRootNode(events, range)]) {
      expect([root.selfTime, root.totalTime]).toEqual([45, 95]);
      expect(root.searchTree(({name}) => name === 'C').map(({depth}) => depth)).toEqual([2, 1]);
    }
  });

  // Response, data and finish events all carry a length. Adding up everything would give 1950 +
  // 2950 = 4900, but the finishing length already stands for the whole request, so 1000 + 2000 is
  // expected.
  test("each request's bytes count once", () => {
    const received = [1000, 2000].flatMap((size, index) => {
      const [send, response, finish] = request('https://a.example/', 10_000 * (index + 1), 100, {
        response: {encodedDataLength: 50},
        finish: {encodedDataLength: size},
      });
      return [
        response,
        instant('ResourceReceivedData', response.ts, {data: {...send.args!.data, encodedDataLength: 900}}),
        finish,
      ];
    });
    const root = new BottomUpRootNode(received, {
      ...range,
      eventGroupIdCallback,
      calculateTransferSize: true,
      forceGroupIdCallback: true,
    });
    expect(root.children().get('ours')?.transferSize).toBe(3000);
  });

  // Both entries called x pass, one as console timing and one as extension entry. The mark called
  // Paint fails, although that word is in the list, because a mark is not a paint event.
  test('timings are filtered by their kind, not by their name', () => {
    const filter = new VisibleEventsFilter(['ConsoleTime', 'Paint']);
    const timings = [
      instant('x', 1, {}, {cat: 'blink.console'}),
      mark('Paint', 1),
      instant('x', 1, {}, {cat: 'rorezuvu.extension'}),
    ];
    expect(timings.map(event => filter.accept(event))).toEqual([true, false, true]);
  });
});

// The screenshots are out of order on purpose. With zero time 15 the one at 10 is dropped, and 20
// and 30 get the indexes 0 and 1. The lookup is strict: time 30 still gives the frame from 20, and
// time 20 has none before it. Asking again with the same zero time must return the same object.
test('a film strip starts at its zero time, and gives the frame from before a time', async () => {
  const trace = await parseTrace([pageStart(), [30, 10, 20].map(ts => instant('Screenshot', ts, {snapshot: 'AAAA'}))]);
  const strip = fromParsedTrace(trace, 15);
  expect(fromParsedTrace(trace, 15)).toBe(strip);
  expect([20, 30, 31].map(time => frameClosestToTimestamp(strip, time)?.index)).toEqual([undefined, 0, 1]);
});

// The busy stretch from 200 to 500 is widened by 5% of its length on both sides: 300 * 0.05 = 15,
// hence 185 to 515. The call at 990 lasts just 1 and must not stretch the window.
test.each([
  [
    'without a short straggler',
    [complete('A', 200, 100), complete('A', 300, 100), complete('A', 400, 100), complete('A', 990, 1)],
    [185, 515],
  ],
  [
    'with the whole of a call that outlasts its callees',
    [complete('A', 200, 300), complete('B', 210, 170), complete('C', 390, 10)],
    [185, 515],
  ],
  ['whole when the work is a small part', [complete('A', 200, 99)], [0, 1000]],
  ['whole without work', [], [0, 1000]],
])('a trace opens %s', (_, entries, [min, max]) => {
  expect(calculateWindow(windowOf(0, 1000), entries)).toEqual(windowOf(min, max));
});

test('a stack leads back to the code that scheduled its task, whichever call is asked about first', async () => {
  // A flow point is bound to the event that starts at the same time on the same thread, so the
  // points at 120 and 200 have to match the starts of the two async task events.
  const point = (ph: string, ts: number) => instant('flow', ts, {}, {ph, id: 1});
  const trace = await parseTrace([
    pageStart(),
    complete('FunctionCall', 100, 50),
    complete('v8::Debugger::AsyncTaskScheduled', 120, 1, {taskName: 'setTimeout'}),
    point('s', 120),
    complete('v8::Debugger::AsyncTaskRun', 200, 60),
    point('f', 200),
    complete('FunctionCall', 201, 50),
    mark('inside', 230),
    samples([
      [110, 'main schedule'],
      [210, 'run'],
      [220, 'run work'],
    ]),
  ]);
  // The destructuring relies on the calls coming in trace order: the two sampled at 110, then run,
  // then work.
  const [main, schedule, run, work] = trace.Renderer.allTraceEntries.filter(isProfileCall);
  const parent = {description: 'setTimeout', callFrames: [schedule.callFrame, main.callFrame]};
  // Each round empties the cache and fills it from a different call, so a stack stored for one
  // call can't change what the mark gets later. Frames run from the innermost call outwards.
  for (const first of [work, run, schedule]) {
    StackTraceForEvent.clearCacheForTrace(trace);
    StackTraceForEvent.get(first, trace);
    expect(StackTraceForEvent.get(trace.UserTimings.performanceMarks[0], trace)).toEqual({
      callFrames: [work.callFrame, run.callFrame],
      parent,
    });
  }
});

// The extension entry has the payload as its arguments, which holds no more than the track, so its
// stack has to come from the raw event behind it. An event of another kind gives null even with
// the same arguments.
test("the mobile runtime's own stacks are read from measures and their extension entries", async () => {
  const rnStackTrace = {callFrames: []};
  const args = {data: {rnStackTrace}, detail: '{"rorezuvu":{"track":"T"}}'};
  const trace = await parseTrace(asyncPair('render', 10, 5, args, {cat: 'blink.user_timing'}));
  const events = [
    trace.UserTimings.performanceMeasures[0],
    trace.ExtensionTraceData.extensionTrackData[0].entriesByTrack.T[0],
    instant('Other', 1, args),
  ];
  expect(events.map(event => StackTraceForEvent.getForReactNative(event, trace))).toEqual([
    rnStackTrace,
    rnStackTrace,
    null,
  ]);
});

test('metadata tell the throttling, and wait one second at most for a page that is busy', async () => {
  createSettings();
  registerModels();
  const {peer} = createTarget();
  // The promise stays pending, like a page whose main thread doesn't answer, so the metadata can
  // finish through the time limit alone.
  peer.on('Runtime.evaluate', () => new Promise(() => {}));
  CPUThrottlingManager.instance({forceNew: true}).setCPUThrottlingOption(MidTierThrottlingOption);
  MultitargetNetworkManager.instance({forceNew: true}).setNetworkConditions({
    title: () => 'Slow',
    download: 1,
    upload: 2,
    latency: 3,
  });
  // The fake clock must be in place before the metadata are asked for, or the wait would run on a
  // real timer that advancing doesn't reach.
  vi.useFakeTimers();
  const metadata = forNewRecording(false, 1000);
  await vi.advanceTimersByTimeAsync(1000);
  // The round trip through JSON drops functions such as the title callback and leaves what a saved
  // file would hold. The start time of 1000 milliseconds becomes one second after the epoch.
  expect(JSON.parse(JSON.stringify(await metadata))).toEqual({
    source: 'RorEzuvu',
    startTime: '1970-01-01T00:00:01.000Z',
    dataOrigin: 'TraceEvents',
    cpuThrottling: 4,
    networkThrottling: 'Slow',
    networkThrottlingConditions: {download: 1, upload: 2, latency: 3},
  });
});
