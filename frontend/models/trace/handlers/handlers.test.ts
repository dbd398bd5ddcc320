/*
 * Runs small made-up traces through parseTrace and compares what the handlers report, along with a
 * few helpers that read those results. Event times and durations are in microseconds, while the
 * offsets in a resource's timing are in milliseconds and its requestTime in seconds. parsePage
 * puts a page's start in front of the given events; tests that need another start, or none, call
 * parseTrace directly. Many fixtures sit exactly on a limit or just beside it, so moving an event
 * by one microsecond can change which group it belongs to.
 */
import {describe, expect, test} from 'vitest';
import {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import {loadEntityDataSet} from '#models/third_parties/entityDataSet.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {createSettings} from '#testing/settings.ts';
import {
  asyncPair,
  complete,
  instant,
  interaction,
  layoutShift,
  MAIN_FRAME,
  mark,
  measure,
  navigationStart,
  PAGE_URL,
  PID,
  pageStart,
  parseTrace,
  request,
  threadName,
} from '#testing/traces.ts';
import {framesWithinWindow} from './FramesHandler.ts';
import {getEntityForUrl} from './helpers.ts';
import {screenshotImageDataUri} from './ScreenshotsHandler.ts';
import {getScriptGeneratedSizes} from './ScriptsHandler.ts';
import {threadsInTrace} from './Threads.ts';

/**
 * The page starts at 1, which is why windows and connections below that reach back to the
 * beginning of the trace start there.
 */
const parsePage = (...events: Array<Event | Event[]>) => parseTrace([pageStart(), ...events]);
/**
 * An event without a duration counts as having none, so an instant at 30 reads "30-30".
 */
const spans = (events: readonly Event[] = []) => events.map(({name, ts, dur = 0}) => `${name} ${ts}-${ts + dur}`);
const SECOND = 1_000_000;

describe('the trace as a whole', () => {
  // In the first row the event A starts before tracing does, so the lower bound is 20, yet its end
  // at 5 + 50 still sets the upper one. In the second, neither the instant at 0 nor the UMA one at
  // 99 may stretch the bounds. An empty trace has to give zeros, not infinities.
  test.each([
    ['from the start of tracing', [complete('A', 5, 50), ...pageStart(20)], [20, 55]],
    ['without events of unknown time', [complete('A', 5, 50), instant('B', 0), instant('C::UMA', 99)], [5, 55]],
    ['of timings alone', measure('m', 10, 5), [10, 15]],
    ['of nothing', [], [0, 0]],
  ])('has its bounds %s', async (_, events, [min, max]) => {
    expect((await parseTrace(events)).Meta.traceBounds).toEqual({min, max, range: max - min});
  });

  test('follows the main frame from process to process, and drops the navigations of other pages', async () => {
    const next = 'https://next.example/';
    // The main frame moves from the first process to process 20 with the commit at 50. Process 30
    // has a task too but never holds the frame, so it must be missing from the renderer's
    // processes.
    const {Meta, Renderer} = await parsePage(
      complete('RunTask', 5, 1),
      navigationStart('a', 40, next),
      navigationStart('a', 45, 'https://again.example/'),
      navigationStart('foreign', 41, next, 'OTHER'),
      complete('CommitLoad', 50, 10, {data: {frame: MAIN_FRAME, url: next}}, {pid: 20}),
      complete('RunTask', 5, 1, {}, {pid: 30}),
      instant(
        'RenderFrameHostImpl::DidCommitSameDocumentNavigation',
        55,
        {url: `${next}#x`, render_frame_host: {frame_type: 'PRIMARY_MAIN_FRAME'}},
        {pid: 1},
      ),
    );
    // A process's window ends one microsecond before the next commit, here 50 - 1 = 49. The last
    // one runs to the end of the trace, which the commit's own duration sets: 50 + 10 = 60.
    expect(
      [...Meta.rendererProcessesByFrame.get(MAIN_FRAME)!.values()].flat().map(({window}) => [window.min, window.max]),
    ).toEqual([
      [1, 49],
      [50, 60],
    ]);
    // The second start of "a" and the one in another frame add no navigation. The navigation
    // within the document changes only the URL on display, not that of the main frame.
    expect([...Meta.navigationsByNavigationId.keys()]).toEqual(['a']);
    expect([Meta.mainFrameURL, Meta.finalDisplayUrlByNavigationId.get('a')]).toEqual([next, `${next}#x`]);
    expect([...Renderer.processes].map(([pid, {url, isOnMainFrame}]) => [pid, url, isOnMainFrame])).toEqual([
      [PID, PAGE_URL, true],
      [20, next, true],
    ]);
  });

  test('is that of the page, not of those that the browser keeps for "Back", until the user goes there', async () => {
    const earlier = 'https://earlier.example/';
    const frameOf = (url: string, processId: number) => {
      return {frame: MAIN_FRAME, name: '', isOutermostMainFrame: true, isInPrimaryMainFrame: true, url, processId};
    };
    // Both entries carry the same frame id, so only their order tells the page from the earlier
    // one that is kept for "Back".
    const frames = [frameOf(PAGE_URL, PID), frameOf(earlier, 20)];
    const start = instant('TracingStartedInBrowser', 1, {data: {frames}}, {pid: 1});
    const {Meta, PageFrames} = await parseTrace([start, complete('RunTask', 5, 10)]);
    expect([Meta.mainFrameURL, PageFrames.frames.get(MAIN_FRAME)?.url]).toEqual([PAGE_URL, PAGE_URL]);
    expect([...Meta.topLevelRendererIds]).toEqual([PID]);

    // Once the browser commits the earlier page, its URL replaces the first, and process 20 joins
    // the frame's processes instead of taking the place of the old one.
    const returned = await parseTrace([start, instant('FrameCommittedInBrowser', 10, {data: frames[1]})]);
    expect(returned.PageFrames.frames.get(MAIN_FRAME)?.url).toBe(earlier);
    expect([...returned.Meta.rendererProcessesByFrame.get(MAIN_FRAME)!.keys()]).toEqual([PID, 20]);
  });

  test('of any other program keeps all its threads, with begins and ends joined for each', async () => {
    // Builds raw begin and end events, which the other builders don't make. The cast lets a test
    // leave out the name of an end.
    const edge = (ph: string, name: string, ts: number, tid: number, args = {}) =>
      ({name, ph, ts, pid: 1, tid, args}) as Event;
    // On thread 1, the end without a name closes the innermost open event, "inner", at 14. The end
    // called "stray" matches nothing open and must not close "outer", which lasts until its own
    // end at 20. On thread 2, "other" never ends, so it runs to the end of the trace at 30.
    const trace = await parseTrace([
      edge('B', 'outer', 10, 1, {a: 1}),
      edge('B', 'other', 11, 2),
      edge('B', 'inner', 12, 1),
      edge('E', undefined as never, 14, 1),
      edge('E', 'stray', 15, 1),
      edge('E', 'outer', 20, 1, {b: 2}),
      edge('i', 'last', 30, 1),
    ]);
    const [first, second] = threadsInTrace(trace);
    expect(trace.Meta.traceIsGeneric).toBe(true);
    expect([spans(first.entries), spans(second.entries)]).toEqual([
      ['outer 10-20', 'inner 12-14', 'last 30-30'],
      ['other 11-30'],
    ]);
    // The joined event has the arguments of both its halves.
    expect(first.entries[0].args).toEqual({a: 1, b: 2});
    expect(trace.Renderer.allTraceEntries.map(({ts}) => ts)).toEqual([10, 11, 12, 30]);
  });

  test('has the process of an auction worklet', async () => {
    // The event that names the worklet's process comes from process 1, so the worklet must be
    // found by the pid in its data, and its two threads by their names.
    const trace = await parsePage(
      threadName('auction_worklet.CrUtilityMain', 51, 50),
      threadName('AuctionV8HelperThread', 52, 50),
      instant(
        'AuctionWorkletDoneWithProcess',
        9,
        {data: {pid: 50, host: 'ads.example', type: 'bidder', target: 'T'}},
        {pid: 1},
      ),
      complete('RunTask', 5, 1, {}, {pid: 50, tid: 52}),
    );
    expect(trace.AuctionWorklets.worklets.get(50)).toMatchObject({
      type: 'bidder',
      host: 'ads.example',
      args: {data: {utilityThread: {tid: 51}, v8HelperThread: {tid: 52}}},
    });
    expect(threadsInTrace(trace).map(({type}) => type)).toEqual(['AUCTION_WORKLET']);
  });
});

describe('requests', () => {
  test('have their phases', async () => {
    // The offsets are milliseconds after requestTime, which is 0.003 seconds or 3000 microseconds.
    // So sending starts at 3000 + 5000 = 8000 and the download at 3000 + 10,000 = 13,000.
    const timing = {
      requestTime: 0.003,
      dnsStart: 1,
      dnsEnd: 2,
      connectStart: 2,
      connectEnd: 5,
      sslStart: 3,
      sslEnd: 5,
      sendStart: 5,
      sendEnd: 6,
      receiveHeadersEnd: 10,
    };
    const ids = {requestId: 'r'};
    // The browser's events put the two hops at 500 and 1500, the page's own at 1900 and 2000. The
    // browser's times must win: the redirect takes 1500 - 500 = 1000, and queueing is 3000 - 1500
    // = 1500. The network is done at 18,000 and the page at 20,000, which leaves 2000 for
    // processing.
    const {NetworkRequests} = await parsePage(
      [500, 1500].map(ts => instant('ResourceWillSendRequest', ts, {data: ids})),
      instant('ResourceSendRequest', 1900, {data: {...ids, url: 'http://shop.example/', priority: 'Low'}}),
      request(PAGE_URL, 2000, 18_000, {send: ids, response: {...ids, timing}, finish: {...ids, finishTime: 0.018}}),
      instant('ResourceChangePriority', 3000, {data: {...ids, priority: 'VeryHigh'}}),
    );
    expect(spans(NetworkRequests.byTime)).toEqual(['SyntheticNetworkRequest 500-20000']);
    expect(NetworkRequests.byId.get('r')?.args.data).toMatchObject({
      initialPriority: 'High',
      priority: 'VeryHigh',
      requestingFrameUrl: PAGE_URL,
      redirects: [{url: 'http://shop.example/', priority: 'Low', ts: 500, dur: 1000}],
      syntheticData: {
        redirectionDuration: 1000,
        queueing: 1500,
        stalled: 1000,
        dnsLookup: 1000,
        initialConnection: 3000,
        ssl: 2000,
        sendStartTime: 8000,
        requestSent: 1000,
        waiting: 4000,
        downloadStart: 13_000,
        download: 5000,
        networkDuration: 16_500,
        processingDuration: 2000,
        totalTime: 18_500,
        isHttps: true,
      },
    });
  });

  // The response falls halfway, at 150. A request from memory has no timing, so its stalled time
  // is 150 - 100 and its download 200 - 150. An unfinished one has no end to measure from, and its
  // download must come out as 0 rather than negative.
  const [send, response, finish] = request(PAGE_URL, 100, 100);
  const cachedMark = instant('ResourceMarkAsCached', 110, {data: send.args!.data});
  test.each([
    ['that are unfinished', [send, response], {finished: false, failed: false, syntheticData: {download: 0}}],
    [
      'from memory',
      [send, cachedMark, response, finish],
      {timing: undefined, syntheticData: {isMemoryCached: true, stalled: 50, download: 50}},
    ],
    [
      'from the disk',
      request(PAGE_URL, 100, 100, {response: {fromCache: true}, finish: {encodedDataLength: 0}}),
      {syntheticData: {isDiskCached: true}},
    ],
    ['whose URL is none', request('no URL', 100, 100), {url: 'no URL', syntheticData: {isHttps: false}}],
  ])('%s are kept', async (_, events, data) => {
    expect((await parsePage(events)).NetworkRequests.byTime).toMatchObject([{args: {data}}]);
  });

  // The send at 50 is the only sign of the socket, so its connection is assumed for the whole
  // trace, from 1 to 100.
  test('of a socket that was open before and after span the trace', async () => {
    const sent = instant('WebSocketSend', 50, {data: {identifier: 3, frame: MAIN_FRAME}});
    const {webSocket} = (await parsePage(sent, complete('RunTask', 90, 10))).NetworkRequests;
    expect(webSocket).toMatchObject([{events: [sent], syntheticConnection: {ts: 1, dur: 99}}]);
  });

  test('belong to known parties, or to one that is made up for each domain or extension', async () => {
    // Has to be awaited first, as getEntityForUrl passes over a data set that isn't there.
    await loadEntityDataSet();
    const cache = new Map();
    const entityOf = (url: string) => getEntityForUrl(url, cache);
    expect(entityOf('https://cdn.jsdelivr.net/x.js')).not.toHaveProperty('isUnrecognized');
    // Both hosts have the same root domain, and toBe demands one shared object. That works only
    // because each lookup gets the same cache.
    expect(entityOf('https://a.shop.example/')).toBe(entityOf('http://b.shop.example/x'));
    // The path holds the name of a known host, which must not win over the extension. The scheme
    // check in getEntityForUrl keeps such URLs away from the data set.
    expect(entityOf('some-extension://abc/cdn.jsdelivr.net')).toMatchObject({
      name: 'abc',
      domains: ['some-extension://abc'],
    });
    expect(['data:text/plain,a.example', 'blob:https://a.example/1', 'http://'].map(entityOf)).toEqual([
      undefined,
      undefined,
      undefined,
    ]);
  });
});

// A frame starts at its BeginFrame, even though only the later draw confirms it, and lasts until
// the next frame starts. The BeginFrame at 30 is never drawn and leaves no trace, and the repeated
// one at 41 doesn't move the start from 40. Since both begins of number 5 belong elsewhere, the
// draw at 55 opens no frame and the one from 40 goes on to 110.
test('frames are closed by draws, and know when they were dropped, idle or fed by the main thread', async () => {
  const tree = (name: string, ts: number, args = {}, tid = 12) => instant(name, ts, {layerTreeId: 7, ...args}, {tid});
  const {frames, framesById} = (
    await parsePage(
      instant('SetLayerTreeId', 2, {data: {frame: MAIN_FRAME, layerTreeId: 7}}),
      tree('ActivateLayerTree', 5),
      tree('DrawFrame', 10, {frameSeqId: 1}),
      tree('DroppedFrame', 20, {frameSeqId: 2, hasPartialUpdate: true}),
      tree('BeginFrame', 30, {frameSeqId: 3}),
      tree('BeginFrame', 40, {frameSeqId: 4}),
      tree('BeginFrame', 41, {frameSeqId: 4}),
      tree('DrawFrame', 45, {frameSeqId: 4}),
      // Those of another layer tree, and of another process with the same number.
      tree('BeginFrame', 50, {frameSeqId: 5, layerTreeId: 8}),
      {...tree('BeginFrame', 51, {frameSeqId: 5}), pid: 99},
      tree('DrawFrame', 55, {frameSeqId: 5}),
      tree('NeedsBeginFrameChanged', 100, {data: {needsBeginFrame: 1}}),
      tree('BeginFrame', 110, {frameSeqId: 6}),
      tree('RequestMainThreadFrame', 111),
      tree('BeginMainThreadFrame', 112, {data: {frameId: 42}}, 11),
      tree('DrawFrame', 113, {frameSeqId: 6}),
      tree('Commit', 115, {}, 11),
      tree('DrawFrame', 118, {frameSeqId: 6}),
      tree('BeginFrame', 130, {frameSeqId: 7}),
      tree('DrawFrame', 135, {frameSeqId: 7}),
    )
  ).Frames;
  // The frame that begins at 130 closes the fourth but isn't listed itself, since nothing closes
  // it in turn.
  expect(frames).toMatchObject([
    {startTime: 10, endTime: 20, dropped: false},
    {startTime: 20, endTime: 40, dropped: true, isPartial: true},
    {startTime: 40, endTime: 110, idle: true},
    {startTime: 110, endTime: 130, idle: false, index: 3},
  ]);
  // 42 is the id that the main thread gave when it began the frame, not the sequence number used
  // by the draws.
  expect(framesById[42]).toBe(frames[3]);
  // The window takes in the frame that ends exactly at 40 but not the one that starts exactly at
  // 110.
  expect(framesWithinWindow(frames, 40, 110)).toEqual(frames.slice(1, 3));
});

test('load metrics are rated for their navigation, and damaged ones are passed over', async () => {
  const paint = (name: string, ts: number, data = {}, pid = PID) =>
    instant(name, ts, {frame: MAIN_FRAME, data: {navigationId: 'a', ...data}}, {pid});
  const candidate = (ts: number, candidateIndex?: number) =>
    paint('largestContentfulPaint::Candidate', ts, {candidateIndex});
  // Times count from the navigation at 10. FCP at 1,800,000 is still good, while LCP at 2,500,001
  // is just past its limit. Paints from another process or without a navigation are passed over,
  // as are candidates whose index is missing or no higher than the last one's. The blocking time
  // comes from the same event as TTI: 600 milliseconds become 600,000.
  const {metricScoresByFrameId, allMarkerEvents} = (
    await parsePage(
      navigationStart('a', 10),
      paint('firstPaint', 20, {}, 99),
      paint('firstContentfulPaint', 1_800_010),
      paint('firstContentfulPaint', 1_900_000, {navigationId: undefined}),
      instant('MarkLoad', 30, {data: {}}),
      candidate(2_500_011, 2),
      candidate(3 * SECOND, 1),
      candidate(4 * SECOND, 2),
      candidate(5 * SECOND),
      instant('InteractiveTime', 8 * SECOND, {frame: MAIN_FRAME, args: {total_blocking_time_ms: 600}}),
    )
  ).PageLoadMetrics;
  const scores = [...metricScoresByFrameId.get(MAIN_FRAME)!.get('a')!.values()];
  expect(scores.map(({metricName, timing, classification}) => `${metricName} ${timing} ${classification}`)).toEqual([
    'FCP 1800000 good',
    'LCP 2500001 ok',
    'TTI 7999990 bad',
    'TBT 600000 ok',
  ]);
  // Of the four candidates only the one that counted stays a marker, and InteractiveTime is none
  // at all.
  expect(allMarkerEvents.filter(({name}) => /largest|Interactive/.test(name)).map(({ts}) => ts)).toEqual([2_500_011]);
});

describe('layout shifts', () => {
  const end = instant('End', 20 * SECOND);
  const at = (...seconds: number[]) => seconds.map(time => layoutShift(time * SECOND, 0.01));
  // A cluster lasts one second past its last shift unless something cuts it off. Shifts one second
  // apart stay together, 1.5 seconds apart they don't. The shift at 6 still belongs to the cluster
  // from 1, whose window stops at its five seconds instead of 7. A navigation at 1.25 and the end
  // of the trace at 20 cut a window short in the same way.
  test.each([
    [
      'a gap',
      at(1, 2, 3.5),
      [
        [1, 3],
        [3.5, 4.5],
      ],
    ],
    [
      'five seconds',
      at(1, 2, 3, 4, 5, 6, 6.5),
      [
        [1, 6],
        [6.5, 7.5],
      ],
    ],
    [
      'a navigation',
      [...at(1, 1.5), navigationStart('a', 1.25 * SECOND)],
      [
        [1, 1.25],
        [1.5, 2.5],
      ],
    ],
    [
      'the end of the trace, without expected or damaged shifts',
      [layoutShift(SECOND, 1, {had_recent_input: true}), instant('LayoutShift', 5), ...at(19.5)],
      [[19.5, 20]],
    ],
  ])('form clusters that end with %s', async (_, events, windows) => {
    const {clusters} = (await parsePage(events, end)).LayoutShifts;
    expect(clusters.map(({clusterWindow: {min, max}}) => [min / SECOND, max / SECOND])).toEqual(windows);
  });

  test('add up to scores, of which the first worst counts', async () => {
    const screenshots = [150, 250].map(ts => instant('Screenshot', ts, {snapshot: 'iVBOR'}));
    // The scores are sums of powers of two, so they add up without rounding and can be compared
    // exactly. Both clusters reach 0.25: the first from 0.0625 + 0.0625 + 0.125, the second in one
    // shift. On a tie the earlier one keeps its place as the worst.
    const shifts = [
      layoutShift(100, 0.0625),
      layoutShift(200, 0.0625),
      layoutShift(300, 0.125),
      layoutShift(5 * SECOND, 0.25),
    ];
    const {clusters, sessionMaxScore, clsWindowID, scoreRecords} = (await parsePage(shifts, screenshots, end))
      .LayoutShifts;
    expect([sessionMaxScore, clsWindowID]).toEqual([0.25, 1]);
    // The running score is 0.0625 from 100, 0.125 from 200 and 0.25 from 300, and each window ends
    // one microsecond before the next begins. The bad one lasts to the end of the cluster, a
    // second after its last shift.
    expect(clusters[0]).toMatchObject({
      worstShiftEvent: {ts: 300},
      scoreWindows: {
        good: {min: 100, max: 199},
        needsImprovement: {min: 200, max: 299},
        bad: {min: 300, max: SECOND + 300},
      },
    });
    // This cluster jumps straight from nothing to 0.25, so it has no middle window.
    expect(clusters[1].scoreWindows).not.toHaveProperty('needsImprovement');
    expect(clusters[0].events[1].parsedData.screenshots).toEqual({before: screenshots[0], after: screenshots[1]});
    expect(scoreRecords.map(({score}) => score)).toEqual([0, 0.0625, 0.0625, 0.125, 0.25, 0, 0.25, 0.25, 0]);
  });
});

test('the events of one click become one interaction, even when their ids are used again', async () => {
  const withId = (events: Event[]) => events.map(event => ({...event, id: '0x1'}));
  // Pointerdown and click both end at 301,000 and belong to one interaction. Its input delay is
  // 2000 - 1000, its handling runs from the first start to the last end, 250,000 - 2000 = 248,000,
  // and 51,000 remain for presentation. The keydown reuses the id 0x1 much later and must stay
  // separate. The mousemove has interaction id 0 and the keyup has no end, so neither counts.
  const {UserInteractions} = await parsePage(
    withId(interaction('pointerdown', 1000, 300_000, [2000, 3000])),
    interaction('click', 5000, 296_000, [6000, 250_000]),
    interaction('mousemove', 1000, 300_000, [2000, 3000], 0),
    withId(interaction('keydown', SECOND, 8000)),
    interaction('keyup', 2 * SECOND, 8000)[0],
  );
  expect(UserInteractions.interactionEvents).toHaveLength(3);
  expect(UserInteractions.interactionEventsWithNoNesting).toMatchObject([
    {type: 'pointerdown', dur: 300_000, inputDelay: 1000, mainThreadHandling: 248_000, presentationDelay: 51_000},
    {type: 'keydown', dur: 8000},
  ]);
  expect([...UserInteractions.interactionsOverThreshold]).toEqual([UserInteractions.longestInteractionEvent]);
});

describe('warnings', () => {
  // At 45,000 microseconds the task stays below the limit for long tasks, so only the warnings
  // under test can appear.
  const task = (ts: number, ...inside: Event[]) => [complete('RunTask', ts, 45_000), ...inside];
  const script = (ts: number, rest = {}) => complete('FunctionCall', ts, 40_000, {}, rest);
  const reflow = (ts: number, dur: number) => complete('Layout', ts, dur, {beginData: {}});
  const idle = (ts: number, dur: number) => complete('FireIdleCallback', ts, dur, {data: {allottedMilliseconds: 1}});
  // An idle callback may use its full millisecond, so 1000 microseconds pass and 1001 don't. Two
  // reflows of 15,000 reach the 30,000 limit exactly, but only within one task. In the last row
  // the reflow alone is over the limit, yet no script runs on its own thread.
  test.each([
    ['long tasks', [complete('RunTask', 10, 50_000), complete('RunTask', 60_000, 50_001)], ['LONG_TASK 60000']],
    ['idle callbacks over their time', [idle(10, 1000), idle(5000, 1001)], ['IDLE_CALLBACK_OVER_TIME 5000']],
    [
      'reflows of the last task together',
      task(10, script(10), reflow(20, 15_000), reflow(20_000, 15_000)),
      ['FORCED_REFLOW 20', 'FORCED_REFLOW 20000'],
    ],
    ['not those of two tasks', [10, 50_000].flatMap(ts => task(ts, script(ts), reflow(ts + 1, 15_000))), []],
    ['not those during a script of another thread', task(10, script(10, {tid: 99}), reflow(20, 35_000)), []],
  ])('mark %s', async (_, events, expected) => {
    const {perEvent} = (await parsePage(events)).Warnings;
    expect([...perEvent].map(([{ts}, warnings]) => `${warnings} ${ts}`)).toEqual(expected);
  });
});

test('timers, frames and layouts know what asked for them', async () => {
  const inFrame = (name: string, ts: number, data = {}) => instant(name, ts, {data: {frame: MAIN_FRAME, ...data}});
  const layout = (ts: number) => complete('Layout', ts, 1, {beginData: {frame: MAIN_FRAME}});
  // Ids count per frame and per kind: the install in the other frame doesn't replace the one at
  // 10, and the idle callback finds no initiator in the animation frame request with the same id.
  // A timer may fire repeatedly from one install. Of two invalidations the first is blamed, and
  // the layout at 40 uses it up, so the one at 50 has none.
  const {eventToInitiator} = (
    await parsePage(
      inFrame('TimerInstall', 10, {timerId: 1}),
      inFrame('TimerInstall', 11, {timerId: 1, frame: 'OTHER'}),
      inFrame('RequestAnimationFrame', 12, {id: 1}),
      inFrame('TimerFire', 20, {timerId: 1}),
      inFrame('TimerFire', 21, {timerId: 1}),
      inFrame('FireAnimationFrame', 22, {id: 1}),
      inFrame('FireIdleCallback', 23, {id: 1}),
      inFrame('InvalidateLayout', 30),
      inFrame('InvalidateLayout', 31),
      layout(40),
      layout(50),
    )
  ).Initiators;
  expect([...eventToInitiator].map(([event, initiator]) => `${initiator.ts}>${event.ts}`)).toEqual([
    '10>20',
    '10>21',
    '12>22',
    '30>40',
  ]);
});

test("payloads under our word or the runtime's make markers and tracks", async () => {
  // A track called "constructor" must not be mistaken for the member that plain objects inherit.
  // An object whose toString is 0 can't be turned into a string, so it serves neither as a group
  // nor as a track, while the number 7 becomes "7".
  const {ExtensionTraceData, UserTimings} = await parsePage(
    mark('flag', 10, {rorezuvu: {dataType: 'marker', track: 'ignored'}}),
    measure('outer', 20, 30, {some: {track: 'constructor', trackGroup: 'G'}}),
    measure('inner', 25, 5, {some: {track: 'constructor', trackGroup: 'G'}}),
    measure('alone', 60, 5, {rorezuvu: {track: 'T', dataType: 'track-entry'}}),
    measure('song', 70, 5, {playing: {track: 'Not a payload'}}),
    measure('empty', 80, 5, {rorezuvu: {track: ''}}),
    measure('numbered', 90, 5, {rorezuvu: {track: 7, trackGroup: {toString: 0}}}),
    measure('nameless', 100, 5, {rorezuvu: {track: {toString: 0}}}),
  );
  const {extensionMarkers, extensionTrackData, entryToNode} = ExtensionTraceData;
  // A payload that can't be used costs a measure its track, not its place among the timings.
  expect(UserTimings.performanceMeasures).toHaveLength(7);
  expect(spans(extensionMarkers)).toEqual(['flag 10-10']);
  expect(
    extensionTrackData.map(({name, isTrackGroup, entriesByTrack}) => [
      name,
      isTrackGroup,
      ...Object.values(entriesByTrack).map(spans),
    ]),
  ).toEqual([
    ['G', true, ['outer 20-50', 'inner 25-30']],
    ['T', false, ['alone 60-65']],
    ['7', false, ['numbered 90-95']],
  ]);
  // The outer entry lasts 30 and the one nested in it 5, which leaves 25.
  expect(entryToNode.get(Object.values(extensionTrackData[0].entriesByTrack)[0][0])?.selfTime).toBe(25);
});

test('an animation that never ends lasts to the end of the trace, and old screenshots are converted', async () => {
  // Only the beginning of the animation is passed in, so its end comes from the last event, at 90.
  const trace = await parsePage(
    asyncPair('Animation', 10, 5, {data: {}})[0],
    instant('Screenshot', 20, {snapshot: '/9j/'}, {ph: 'O', id: '0x1'}),
    instant('End', 90),
  );
  expect(spans(trace.Animations.animations)).toEqual(['Animation 10-90']);
  expect(trace.Screenshots.screenshots).toBeUndefined();
  expect(trace.Screenshots.legacySyntheticScreenshots?.map(screenshotImageDataUri)).toEqual([
    'data:image/jpeg;base64,/9j/',
  ]);
});

test('scripts are put together, and a source map that fails costs only itself', async () => {
  createSettings();
  const about = (name: string, family: string, scriptId: number, data: object) =>
    instant(name, 10, {data: {isolate: 1, scriptId, ...data}}, {cat: `disabled-by-default-some.${family}`});
  const script = (id: number, data: object) => [
    about('ScriptCompiled', 'target-rundown', id, {frame: MAIN_FRAME, url: PAGE_URL}),
    about('ScriptCatchup', 'v8-source-rundown', id, {url: `${PAGE_URL}${id}.js`, ...data}),
  ];
  // The source arrives in numbered pieces. They are passed in twice below, and the content must
  // still be "abcd;\n" once.
  const pieces = ['ab', 'cd;\n'].map((sourceText, splitIndex) =>
    about('LargeScriptCatchup', 'v8-source-rundown-sources', 1, {sourceText, splitIndex}),
  );
  // Where the relative "one.map" leads when it is resolved against the script's sourceUrl, not
  // against the page.
  const sourceMapUrl = `${PAGE_URL}lib/one.map`;
  // The last mapping is beyond the end of its line.
  const sourceMap = {version: 3, sources: ['a.ts', 'b.ts'], mappings: 'CAAA,CCAA,kBDAA'};
  const {scripts} = (
    await parseTrace(
      [
        pageStart(),
        script(1, {sourceUrl: 'lib/one.js', sourceMapUrl: 'one.map'}),
        pieces,
        pieces,
        script(2, {sourceMapUrl: 'gone.map', startLine: 3}),
        script(3, {url: PAGE_URL}),
      ],
      {
        metadata: {sourceMaps: [{url: '', sourceMapUrl, sourceMap}]},
        // Fails for the second script, which has no map in the metadata. The error must not keep
        // the other scripts from being parsed.
        resolveSourceMap: async params =>
          params.cachedRawSourceMap
            ? new SourceMap(params.scriptUrl, params.sourceMapUrl, params.cachedRawSourceMap)
            : Promise.reject(new Error('404')),
      },
    )
  ).Scripts;
  expect(scripts).toMatchObject([{content: 'abcd;\n', inline: false, sourceMapUrl}, {inline: true}, {inline: true}]);
  // The counts for the first script add up to the six characters of its content: 1 + 3 mapped and
  // 2 unmapped. Scripts without a usable map give null.
  expect(scripts.map(getScriptGeneratedSizes)).toEqual([
    {
      files: new Map([
        [`${PAGE_URL}lib/a.ts`, 1],
        [`${PAGE_URL}lib/b.ts`, 3],
      ]),
      unmappedBytes: 2,
    },
    null,
    null,
  ]);
});
