/*
 * Records a real browser page and a real Node process and checks the parsed results against what
 * is known of them. The first test drives a busy page, goes through the handlers' data and then
 * parses the events again with damaged copies added. The second judges insights on a page with
 * imported modules, and the third turns a CPU profile into a trace. Page times are in milliseconds
 * and trace times in microseconds, so comparisons between them divide by 1000.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {CPUProfilerModel, DebuggerModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {RealPage} from '#testing/real/launch.mjs';
import {attachToNode, attachToPage} from '#testing/realTargets.ts';
import {recordTrace} from '#testing/recordTrace.ts';
import {createSettings} from '#testing/settings.ts';
import {parseTrace} from '#testing/traces.ts';
import * as StackTraceForEvent from './extras/StackTraceForEvent.ts';
import {BottomUpRootNode} from './extras/TraceTree.ts';
import {threadsInTrace} from './handlers/Threads.ts';
import {SamplesIntegrator} from './helpers/SamplesIntegrator.ts';
import {endOf, getZeroIndexedStackTraceForEvent} from './helpers/Trace.ts';
import {getInsight} from './insights/Common.ts';
import {Model} from './ModelImpl.ts';
import {type Event, isProfileCall, type SyntheticNetworkRequest} from './types/Events.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

interface PageEntry {
  entryType: string;
  name: string;
  startTime: number;
  duration: number;
  value: number;
  responseEnd: number;
  processingStart: number;
  processingEnd: number;
}

async function click(page: RealPage, id: string): Promise<void> {
  // An element with an id is also a global variable of its page, so the id alone serves as the
  // expression.
  const {x, y} = await page.evaluate(`${id}.getBoundingClientRect().toJSON()`);
  for (const type of ['mousePressed', 'mouseReleased']) {
    // Five pixels in from the corner, so that the point lies inside the element.
    await page.send('Input.dispatchMouseEvent', {type, x: x + 5, y: y + 5, button: 'left', clickCount: 1});
  }
}

const callsOf = (entries: readonly Event[], name: string) =>
  entries.filter(entry => isProfileCall(entry) && entry.callFrame.functionName === name);

/** In milliseconds. The page's own clock is coarsened to a tenth of one. */
function expectNear(actual: number | undefined, expected: number, tolerance = 0.5): void {
  // An undefined `actual` gives NaN, which is not below the tolerance, so a missing value fails
  // the check too.
  expect(Math.abs(actual! - expected), `${actual} against ${expected}`).toBeLessThanOrEqual(tolerance);
}

test('the trace of a real page holds what the page did, at the times that the page itself reports', async () => {
  const {target, page} = await attachToPage('busy', {path: '/data.json'});
  const url = `${page.origin}/`;
  // The navigation happens while the recording runs, because the times below are counted from its
  // event in the trace.
  const events = await recordTrace(target, async () => {
    await page.send('Page.navigate', {url});
    // While the page is being replaced, evaluating in it can fail. That counts as not ready, and
    // the question is asked again.
    await vi.waitUntil(() =>
      page.evaluate(`document.readyState === 'complete' && 'doEverything' in self`).catch(() => false),
    );
    await page.evaluate('doEverything()');
    await click(page, 'button');
    await page.evaluate(`seen(entry => entry.name === 'click')`);
  });
  // Some kinds of entries, such as long tasks and layout shifts, reach a page through observers
  // and not through `getEntries`, so both lists are joined. `toJSON` turns the entries into plain
  // objects that can leave the page.
  const pageEntries: PageEntry[] = await page.evaluate(
    '[...observed, ...performance.getEntries()].map(entry => entry.toJSON())',
  );
  // Takes the last match, which for the largest paint is the final candidate. The empty default
  // name fits any entry of the type.
  const reported = (type: string, name = '') =>
    pageEntries.findLast(entry => entry.entryType === type && entry.name.endsWith(name))!;

  // Kept as text to show below that parsing leaves the events as they were. Comparing to a boolean
  // there spares a failure the printing of two whole traces.
  const saved = JSON.stringify(events);
  const errors = vi.spyOn(console, 'error');
  const trace = await parseTrace(events);
  expect(errors).not.toHaveBeenCalled();
  expect(JSON.stringify(events) === saved).toBe(true);

  const {Meta, Renderer, Warnings, UserTimings} = trace;
  expect(Meta.mainFrameNavigations).toHaveLength(1);
  const [navigation] = Meta.mainFrameNavigations;
  const navigationId = navigation.args.data!.navigationId;
  expect(Meta.finalDisplayUrlByNavigationId.get(navigationId)).toBe(url);
  // Converts to the page's clock, which starts with the navigation: an event 250,000 µs after it
  // is at 250.
  const pageTime = (ts: number) => (ts - navigation.ts) / 1000;

  // Every entry has its place in its thread's tree.
  const threads = threadsInTrace(trace);
  const main = threads.find(({type, pid}) => type === 'MAIN_THREAD' && pid === navigation.pid)!;
  expect(main.processIsOnMainFrame).toBe(true);
  // Comparing with an empty list, rather than counting, makes a failure show the entries that have
  // no node.
  expect(main.entries.filter(entry => isProfileCall(entry) && !Renderer.entryToNode.has(entry))).toEqual([]);

  // The long task, its function, and the code that scheduled it.
  const calls = callsOf(main.entries, 'longNamedFunction');
  // The long task is the one that was running when the first of the calls began.
  const task = Warnings.perWarning
    .get('LONG_TASK')!
    .find(event => event.tid === main.tid && event.ts <= calls[0].ts && endOf(event) > calls[0].ts)!;
  expect(task.dur).toBeGreaterThanOrEqual(119_000);
  // One run of the function can appear as several calls, so their durations are added up.
  expect(calls.reduce((sum, call) => sum + call.dur!, 0)).toBeGreaterThan(60_000);
  const longTask = pageEntries.findLast(
    entry => entry.entryType === 'longtask' && entry.startTime <= pageTime(calls[0].ts),
  )!;
  // The page's clock stands around the task, so the system may take the processor away in between. Only the neighbouring
  // tasks set a limit. What the page takes for this task's start may still be in the trace's previous one, since the
  // browser reads the clock once for the end of a task and the start of the next.
  const tasks = main.entries.filter(({name}) => name === task.name);
  // Both neighbours must exist, since their start times are read below. The page's report may
  // begin up to 1 ms before the previous task does and must end no later than 1 ms after the next
  // one starts.
  const index = tasks.indexOf(task);
  expect(longTask.startTime).toBeGreaterThan(pageTime(tasks[index - 1].ts) - 1);
  expect(longTask.startTime + longTask.duration).toBeLessThan(pageTime(tasks[index + 1].ts) + 1);
  const stack = StackTraceForEvent.get(calls[0], trace)!;
  // This stack ends at the timer's callback. The code that set the timer is found in the parent
  // stack, whose description names the call that linked the two.
  expect(stack.callFrames.map(frame => frame.functionName)).toEqual(['longNamedFunction', 'runWork']);
  expect(stack.parent?.description).toBe('setTimeout');
  expect(stack.parent?.callFrames.map(frame => frame.functionName).slice(0, 3)).toEqual([
    'scheduleWork',
    'inTask',
    'doEverything',
  ]);

  // The forced layouts, with the line that forced them and what had made them necessary.
  const source: string = await page.evaluate(`fetch('main.js').then(response => response.text())`);
  const forced = Warnings.perWarning
    .get('FORCED_REFLOW')!
    .filter(event => getZeroIndexedStackTraceForEvent(event)?.[0].functionName === 'forceLayouts');
  // The warning can stand at events of other names as well, so the layout is picked by name.
  const layout = forced.find(({name}) => name === 'Layout')!;
  // The line number counts from 0 and therefore fits the split source as an index.
  expect(source.split('\n')[getZeroIndexedStackTraceForEvent(layout)![0].lineNumber]).toContain('offsetHeight');
  expect(StackTraceForEvent.get(layout, trace)?.callFrames.map(frame => frame.functionName)).toContain('forceLayouts');
  expect(trace.Initiators.eventToInitiator.get(layout)?.name).toBe('InvalidateLayout');
  // The list holds just 20 of the invalidations, while the separate count below goes on to 300 or
  // more.
  expect(trace.Invalidations.invalidationsForEvent.get(layout)).toHaveLength(20);
  expect(trace.Invalidations.invalidationCountForEvent.get(layout)).toBeGreaterThanOrEqual(300);
  const selectors = [...trace.SelectorStats.dataForUpdateLayoutEvent.values()].flatMap(({timings}) => timings);
  expect(selectors.map(({selector}) => selector)).toContain('.wide > .row');

  // The shift.
  const shifts = trace.LayoutShifts.clusters.flatMap(cluster => cluster.events);
  expect(shifts).toHaveLength(1);
  // Equality to six digits is possible because the page has a single shift, so the highest session
  // score is that shift's value.
  expect(trace.LayoutShifts.sessionMaxScore).toBeCloseTo(reported('layout-shift').value, 6);
  expect(shifts[0].args.data.navigationId).toBe(navigationId);

  // The click.
  const interactions = trace.UserInteractions.interactionEventsWithNoNesting;
  const clicked = trace.UserInteractions.interactionEvents.find(({type}) => type === 'click')!;
  const pageClick = reported('event', 'click');
  // One click causes several events, which must share a single interaction id.
  expect(new Set(interactions.map(({interactionId}) => interactionId)).size).toBe(1);
  expectNear(pageTime(clicked.ts), pageClick.startTime);
  expectNear(pageTime(clicked.processingEnd), pageClick.processingEnd);
  // The page gets durations in steps of 8 ms.
  expectNear(clicked.dur / 1000, pageClick.duration, 8);
  // In microseconds, so the handlers kept the main thread busy for at least 249 ms.
  expect(trace.UserInteractions.longestInteractionEvent?.mainThreadHandling).toBeGreaterThanOrEqual(249_000);
  expect(Warnings.perEvent.get(trace.UserInteractions.longestInteractionEvent!)).toEqual(['LONG_INTERACTION']);

  // The requests.
  const requests = trace.NetworkRequests.byTime.filter(
    ({args}) => args.data.url.startsWith(url) && !args.data.url.endsWith('.ico'),
  );
  // The empty name finds the document itself.
  const requestFor = (name: string) => requests.find(({args}) => args.data.url === url + name)!;
  // The worker's script is left out, so the list holds whether or not the trace has a request for
  // it.
  expect(
    requests
      .map(({args}) => args.data.url.slice(url.length))
      .filter(name => name !== 'worker.js')
      .sort(),
  ).toEqual(['', 'data.json', 'hero.png', 'main.js', 'style.css']);
  const moved = requestFor('data.json');
  // The page asked for `moved` and was sent on. The trace's request carries the final URL and
  // lists the first one among its redirects, whereas the page's own entry, used below, keeps the
  // name that was asked for.
  expect(moved.args.data).toMatchObject({statusCode: 200, decodedBodyLength: 14, redirects: [{url: `${url}moved`}]});
  expectNear(pageTime(moved.args.data.syntheticData.finishTime), reported('resource', '/moved').responseEnd);
  expect(trace.NetworkRequests.eventToInitiator.get(moved)).toBe(requestFor('main.js'));
  // Replacing `http` turns the page's address into that of the socket on the same server.
  expect(trace.NetworkRequests.webSocket.map(socket => socket.syntheticConnection?.args.data.url)).toEqual([
    `${url.replace('http', 'ws')}socket`,
  ]);
  expect(trace.Scripts.scripts.find(script => script.url === `${url}main.js`)).toMatchObject({
    frame: Meta.mainFrameId,
    content: source,
    request: requestFor('main.js'),
  });

  // The page's own timings.
  expect(
    [UserTimings.performanceMarks, UserTimings.performanceMeasures, UserTimings.consoleTimings].map(list =>
      list.map(({name}) => name),
    ),
  ).toEqual([['before work'], ['long work'], ['work']]);
  expect(UserTimings.timestampEvents.map(({args}) => args.data.message)).toEqual(['stamp']);
  expectNear(pageTime(UserTimings.performanceMarks[0].ts), reported('mark').startTime);
  expectNear(UserTimings.performanceMeasures[0].dur / 1000, reported('measure').duration);
  expect(
    StackTraceForEvent.get(UserTimings.performanceMeasures[0], trace)?.callFrames.map(frame => frame.functionName),
  ).toContain('doEverything');

  // The load. The page gets its paint times in steps of 4 ms.
  const scores = trace.PageLoadMetrics.metricScoresByFrameId.get(Meta.mainFrameId)!.get(navigationId)!;
  expect([...scores.keys()].sort()).toEqual(['DCL', 'FCP', 'FP', 'L', 'LCP']);
  // Two steps of the page's paint clock are allowed here.
  expectNear(scores.get('FCP')!.timing / 1000, reported('paint', 'first-contentful-paint').startTime, 8);
  expectNear(scores.get('LCP')!.timing / 1000, reported('largest-contentful-paint').startTime, 8);
  expect(trace.LargestImagePaint.lcpRequestByNavigationId.get(navigationId)).toBe(requestFor('hero.png'));

  // The worker.
  const worker = threads.find(({type}) => type === 'WORKER')!;
  expect(callsOf(worker.entries, 'workInWorker')).not.toEqual([]);
  expect(trace.Workers.workerURLById.get(trace.Workers.workerIdByThread.get(worker.tid)!)).toBe(`${url}worker.js`);

  // What was drawn.
  const {frames} = trace.Frames;
  expect(frames.length).toBeGreaterThan(3);
  // Frames must join without gaps or overlaps: each starts exactly where the one before it ended.
  expect(
    frames.filter((frame, index) => frame.duration < 0 || (index > 0 && frame.startTime !== frames[index - 1].endTime)),
  ).toEqual([]);
  const paint = frames.flatMap(frame => frame.paints)[0];
  expect(paint.layerId()).toBeGreaterThan(0);
  // The picture is fetched asynchronously and may be missing, hence the await and the optional
  // access.
  expect((await paint.picture())?.serializedPicture).toBeTruthy();
  expect(frames.at(-1)?.layerTree?.entry.args.snapshot).toHaveProperty('active_tree');
  expect(trace.Animations.animations.map(({args}) => args.data.beginEvent.args.data?.displayName)).toEqual(['spin']);
  // A set, since the same image can be painted many times.
  expect(new Set([...trace.ImagePainting.paintImageForEvent.values()].map(({args}) => args.data.url))).toEqual(
    new Set([`${url}hero.png`]),
  );
  expect(trace.DOMStats.domStatsByFrameId.get(Meta.mainFrameId)?.at(-1)?.args.data.totalElements).toBeGreaterThan(300);
  expect(trace.PageFrames.frames.get(Meta.mainFrameId)?.url).toBe(url);
  expect(trace.Memory.updateCountersByProcess.get(main.pid)?.[0].args.data.jsHeapSizeUsed).toBeGreaterThan(0);
  expect(trace.Screenshots.screenshots?.length).toBeGreaterThan(0);
  expect(trace.GPU.mainGPUThreadTasks.length).toBeGreaterThan(0);
  expect(trace.AnimationFrames.animationFrames.some(({dur}) => dur > 249_000)).toBe(true);
  expect(trace.LargestTextPaint.textPaintByDOMNodeId.size).toBeGreaterThan(0);

  // Whatever part of an event is missing or of the wrong kind, the rest of the trace is still read.
  const oneOfEach = [...new Map(events.map(event => [`${event.name} ${event.ph} ${event.cat}`, event])).values()];
  // Makes two copies for each key, one with undefined and one with a list holding null as its
  // value. An object with eight keys thus gives sixteen copies.
  const spoiled = <T extends object>(object: T) =>
    Object.keys(object).flatMap(key => [undefined, [null]].map(value => ({...object, [key]: value})));
  // The damage is done on three levels: the event itself, its arguments and the data inside them.
  // In each copy a single field is spoiled and the rest stays intact.
  const damaged = oneOfEach.flatMap(event => [
    ...spoiled(event),
    ...spoiled(event.args ?? {}).map(args => ({...event, args})),
    ...spoiled(event.args?.data ?? {}).map(data => ({...event, args: {...event.args, data}})),
  ]);
  // The spy has let messages through so far. From here on errors are to be expected, so they are
  // silenced.
  errors.mockImplementation(() => {});
  // The intact events come first, followed by the damaged ones and even a null in place of an
  // event.
  const survivor = await parseTrace([...events, ...damaged, null as never]);
  // More entries than before show that parsing got through and took in some of the copies too.
  expect(survivor.Renderer.allTraceEntries.length).toBeGreaterThan(Renderer.allTraceEntries.length);
  errors.mockRestore();
}, 90_000);

test('insights judge imported modules too, and take no request of the page’s own code for a critical one', async () => {
  // The long string gives the definition more than 5000 characters, which matters because legacy
  // code is measured by the length of its definitions.
  const polyfill = `Array.prototype.flat = function () { return "${'x'.repeat(5000)}" };`;
  // `main.js` asks for the second file only after the first has arrived, and sets `isDone` 100 ms
  // after the second has loaded, so the recording covers both requests.
  const {target, page} = await attachToPage(
    {
      'index.html': '<!doctype html><p>Text</p><script type="module" src="main.js"></script>',
      'main.js': `import './old.js';
        onload = async () => {
          await fetch('fetched.json');
          const request = new XMLHttpRequest();
          request.open('GET', 'asked.json');
          request.onload = () => setTimeout(() => { globalThis.isDone = true; }, 100);
          request.send();
        };`,
      'old.js': polyfill,
      'fetched.json': '{}',
      'asked.json': '{}',
    },
    {path: '/fetched.json'},
  );
  const events = await recordTrace(target, async () => {
    await page.send('Page.navigate', {url: `${page.origin}/`});
    // Until the page defines `isDone`, evaluating it fails, which counts as not done.
    await vi.waitUntil(() => page.evaluate('isDone').catch(() => false));
  });
  const model = Model.createWithAllHandlers();
  await model.parse(events);
  const {NetworkRequests, Meta} = model.parsedTrace()!;
  // Cuts off the origin and the slash after it, so the document's own name is empty.
  const nameOf = ({args}: SyntheticNetworkRequest) => args.data.url.slice(page.origin.length + 1);
  const types = new Map(NetworkRequests.byTime.map(request => [nameOf(request), request.args.data.resourceType]));
  // Makes sure that the trace has both requests with their types. Otherwise their absence from the
  // critical ones below would prove nothing.
  expect([types.get('fetched.json'), types.get('asked.json')]).toEqual(['Fetch', 'XHR']);

  const key = Meta.mainFrameNavigations[0].args.data!.navigationId;
  const {relatedEvents} = getInsight('NetworkDependencyTree', model.traceInsights(), key)!;
  const critical = [...(relatedEvents as Map<SyntheticNetworkRequest, string[]>).keys()].map(nameOf);
  // `old.js` is critical although only an import names it, while the two files that the code asked
  // for itself are not in the list.
  expect(critical.sort()).toEqual(['', 'main.js', 'old.js']);
  const {legacyJavaScriptResults} = getInsight('LegacyJavaScript', model.traceInsights(), key)!;
  expect([...legacyJavaScriptResults.keys()].map(({url}) => url)).toEqual([`${page.origin}/old.js`]);
});

test("the self times in the CPU profile of a real Node process add up to the profile's length", async () => {
  // `inner` keeps the processor busy for 150 ms and `outer` does little but call it. The interval
  // keeps the process from ending before it is profiled.
  const {target, node} = await attachToNode(
    `function inner() { for (const end = Date.now() + 150; Date.now() < end; ) { new Array(1000).fill(0); } }
     globalThis.outer = function outer() { inner(); return 1; };
     setInterval(() => {}, 1000);`,
  );
  // The script must run on before `outer` exists, so the next line waits for it.
  target.model(DebuggerModel)!.resume();
  await vi.waitUntil(() => node.evaluate(`'outer' in globalThis`));
  const profiler = target.model(CPUProfilerModel)!;
  await profiler.startRecording();
  await node.evaluate('outer()');
  const profile = (await profiler.stopRecording())!;
  // A deep copy, against which the profile is compared after parsing to show that it was not
  // changed.
  const saved = structuredClone(profile);

  const {traceEvents, metadata} = SamplesIntegrator.createFakeTraceFromCpuProfile(profile, 1);
  const trace = await parseTrace(traceEvents, {metadata});
  expect(profile).toEqual(saved);
  expect(trace.Meta.traceBounds).toMatchObject({min: profile.startTime, max: profile.endTime});
  const [thread, ...others] = threadsInTrace(trace);
  // A CPU profile yields a single thread.
  expect([thread.type, others]).toEqual(['CPU_PROFILE', []]);

  // Nothing is known of the time before the first sample.
  const sampled =
    endOf(thread.entries.findLast(entry => thread.entryToNode.get(entry)!.depth === 0)!) - thread.entries[0].ts;
  // The first time delta is the gap between the profile's start and the first sample, so it is
  // taken off as well.
  expectNear(sampled / 1000, (profile.endTime - profile.startTime - profile.timeDeltas![0]) / 1000, 1);
  const selfTimes = thread.entries.map(entry => thread.entryToNode.get(entry)!.selfTime!);
  expect(Math.min(...selfTimes)).toBeGreaterThanOrEqual(0);
  // The sum has to match exactly: time counted for both a caller and its callee, or for neither,
  // would show here.
  expect(selfTimes.reduce((sum, time) => sum + time)).toBe(sampled);

  // The tree takes its bounds in milliseconds, while the profile has microseconds.
  const bottomUp = new BottomUpRootNode(thread.entries, {
    startTime: profile.startTime / 1000,
    endTime: profile.endTime / 1000,
  });
  const inner = [...bottomUp.children().values()].find(({event}) => callsOf([event], 'inner').length)!;
  // Half of the 150 ms that `inner` runs, which leaves room for a process that was held up.
  expect(inner.totalTime).toBeGreaterThan(75);
  // In a bottom-up tree the children are the callers, so `outer` stands below `inner`, and just
  // once.
  expect([...inner.children().values()].flatMap(({event}) => callsOf([event], 'outer'))).toHaveLength(1);
});
