/*
 * Exercises the details views in a real browser, from single rows up to whole panes with tabs,
 * search and keyboard use. Most tests build synthetic events, pass them through `load`, which
 * parses them and sets the shared trace bounds, and then compare the text that a view renders.
 * Event times are in microseconds, while ranges and the expected durations are in milliseconds.
 * Page, bindings and zoom manager are set up anew before each test, but the bounds come from
 * `load`, so it has to run before anything that reads them.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {registerExperiments} from '#entrypoints/main/experiments.ts';
import type {TraceTreeNode} from '#models/trace/extras/TraceTree.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import {createBindings} from '#testing/bindings.ts';
import {setUpPage} from '#testing/page.ts';
import {complete, instant, layoutShift, MAIN_FRAME, PAGE_URL, pageStart, request} from '#testing/traces.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {SearchableView, SearchConfig} from '#ui/legacy/views/SearchableView.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {LayoutShiftDetails} from '../components/LayoutShiftDetails.ts';
import {CountersGraph} from '../counters/CountersGraph.ts';
import {type LoadedTrace, parseTrace} from '../LoadedTrace.ts';
import {compositingFailureTexts} from './compositingFailures.ts';
import {EventsTimelineTreeView} from './EventsTimelineTreeView.ts';
import {buildTraceEventDetails} from './eventDetails.ts';
import {groupingFunction} from './eventGroups.ts';
import {BottomUpTreeView} from './GroupedTimelineTreeView.ts';
import type {ProfileGridNode} from './ProfileGridNode.ts';
import {TimelineDetailsPane} from './TimelineDetailsPane.ts';
import {statsForTimeRange} from './timeStats.ts';

// Runs once for the whole module, since the code under test asks whether experiments are enabled.
registerExperiments();
beforeEach(() => {
  setUpPage({'annotations-hidden': false, 'text-editor-indent': '  ', 'frame-viewer-hide-vavezo-window': false});
  createBindings();
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
});

/**
 * Takes events and arrays of events alike, flattened by one level. The page start and a task of
 * 100 ms are put in front, so a call without arguments gives a usable trace too.
 */
async function load(...events: Array<Event | Event[]>): Promise<LoadedTrace> {
  const traceEvents = [...pageStart(), complete('RunTask', 10, 100_000), ...events.flat()];
  // Loaded as not fresh, so node names come from the recorded events and not from the DOM of an
  // open page.
  const trace = await parseTrace({traceEvents, metadata: {}}, {isFresh: false});
  // Entry links compare their event with these bounds and stay empty without them.
  BoundsManager.instance({forceNew: true}).resetWithNewBounds(trace.parsedTrace.Meta.traceBounds);
  return trace;
}

function show<T extends Widget>(widget: T): T {
  widget.markAsRoot();
  widget.element.style.height = '300px';
  widget.show(document.body);
  return widget;
}

/**
 * Also turns non-breaking and thin spaces into ordinary ones, so that expected values such as "3.0
 * kB" can be typed plainly.
 */
const plain = (text?: string | null) => text?.replace(/\s+/g, ' ').trim();
const url = `${PAGE_URL}a.js`;

// Each case has an event name, its arguments and the rows that must be among the results. Some
// values are derived: the heap shrinks from 5000 to 2000 bytes, hence "3.0 kB"; the clip is a list
// of four corners, and x from 1 to 11 with y from 2 to 7 makes 10 × 5. A timer ID or cache size of
// 0 must still get its row, so zero may not be taken for a missing value.
test.each<[string, object, Record<string, string>]>([
  ['MajorGC', {usedHeapSizeBefore: 5000, usedHeapSizeAfter: 2000}, {Collected: '3.0 kB'}],
  [
    'TimerInstall',
    {data: {timerId: 0, timeout: 20, singleShot: false}},
    {'Timer ID': '0', Timeout: '20 ms', Repeats: 'true'},
  ],
  [
    'v8.compile',
    {data: {url, consumedCacheSize: 0}},
    {'Compilation cache status': 'script loaded from cache', 'Compilation cache size': '0 B'},
  ],
  [
    'v8.compile',
    {data: {url, cacheRejected: true}},
    {'Compilation cache status': 'failed to load script from cache', Streamed: 'false'},
  ],
  ['Layout', {beginData: {dirtyObjects: 3, totalObjects: 9}}, {'Nodes that need layout': '3 of 9'}],
  ['Paint', {data: {clip: [1, 2, 11, 2, 11, 7, 1, 7]}}, {Location: '(1, 2)', Dimensions: '10 × 5'}],
  ['RunPostTaskCallback', {data: {delay: 5, priority: 'background'}}, {Delay: '5 ms', Priority: 'background'}],
  [
    'WebSocketCreate',
    {data: {identifier: 1, url: 'wss://a.test/', websocketProtocol: 'chat'}},
    {URL: 'wss://a.test/', 'WebSocket protocol': 'chat'},
  ],
  [
    'FireIdleCallback',
    {data: {id: 4, allottedMilliseconds: 10}},
    {Warning: 'Idle callback execution extended beyond deadline by 3.00 ms'},
  ],
  [
    'ResourceSendRequest',
    {data: {url: `${PAGE_URL}data.json`, stackTrace: [{url, functionName: 'f', lineNumber: 1, columnNumber: 1}]}},
    {Details: 'shop.example/data.json'},
  ],
  ['Layout', {}, {Duration: '13.00 ms'}],
])('%s with %j has rows of its own', async (name, args, expected) => {
  // Every case lasts 13 ms, which is what puts the idle callback 3 ms beyond the 10 that it was
  // allotted.
  const event = complete(name, 100, 13_000, {...args});
  const details = await buildTraceEventDetails((await load(event)).parsedTrace, event, new Linkifier(), true, null);
  const rows = [...details.querySelectorAll<HTMLElement>('[data-row-title]')];
  // Matches a subset, so rows that a case doesn't name are allowed. The last child of a row holds
  // its value.
  expect(Object.fromEntries(rows.map(row => [row.dataset.rowTitle, plain(row.lastChild!.textContent)]))).toMatchObject(
    expected,
  );
});

test('invalidations are listed by reason, and equal ones once', async () => {
  // All share node, frame and time, and precede the style update at 100 in the same frame, so they
  // differ just in what each case passes.
  const invalidation = (data: object) =>
    instant('StyleRecalcInvalidationTracking', 50, {data: {frame: MAIN_FRAME, nodeId: 1, ...data}});
  const hover = {reason: 'PseudoClass', extraData: ':hover', nodeName: 'A'};
  const update = complete('UpdateLayoutTree', 100, 10, {beginData: {frame: MAIN_FRAME}});
  const {parsedTrace} = await load(
    [hover, hover, {reason: 'StyleInvalidator'}, {reason: 'Inline'}].map(invalidation),
    update,
  );
  const details = await buildTraceEventDetails(parsedTrace, update, new Linkifier(), true, null);
  // Four are counted but two rows remain: the equal hovers merge into one, and the
  // StyleInvalidator gets none. The Inline one has no node name and shows the unknown text.
  expect(details.lastChild!.textContent).toBe('Invalidations (4 total)PseudoClass:hoverAInline[ unknown node ]');
});

test('an animation that was not composited says why', () => {
  // Bit 13 brings in the property names, while bits 25 and 26 have no text of their own and must
  // collapse into one entry.
  expect(compositingFailureTexts((1 << 13) | (1 << 25) | (1 << 26), ['top', 'left'])).toEqual([
    'Unsupported CSS properties: top, left',
    'Unknown Reason',
  ]);
});

test('a range counts the innermost event of each moment, also of those that it cuts', () => {
  // The call runs from 0 to 10 ms with the layout inside it from 2 to 5, and the paint from 20 to
  // 24.
  const events = [complete('FunctionCall', 0, 10_000), complete('Layout', 2000, 3000), complete('Paint', 20_000, 4000)];
  // Within 3 to 22 ms the layout has 2 ms left, the call gets the 5 after it, nothing runs from 10
  // to 20, and the paint is cut to 2. Together that is the 19 ms of the range.
  expect(statsForTimeRange(events, 3, 22)).toEqual({scripting: 5, rendering: 2, painting: 2, idle: 10});
  expect(statsForTimeRange([], 3, 22)).toEqual({idle: 19});
});

// The domain drops subdomains from a host name but must leave an IP address whole. An extension
// keeps its scheme, and text that is no URL falls into the group with the empty name.
test.each([
  ['Domain', 'https://a.b.shop.test/x.js', 'shop.test'],
  ['Domain', 'http://10.0.0.1/x.js', '10.0.0.1'],
  ['Subdomain', 'https://a.b.shop.test/x.js', 'a.b.shop.test'],
  ['Domain', 'vavezo-extension://abc/x.js', 'vavezo-extension://abc'],
  ['Domain', 'no address', ''],
] as const)('by %s, %s belongs to "%s"', async (groupBy, url, group) => {
  const groupOf = groupingFunction(groupBy, (await load()).parsedTrace, null)!;
  expect(groupOf(complete('FunctionCall', 0, 1, {data: {url}}))).toBe(group);
});

// Without groups the calls stay apart by URL, as 30 and 2 ms, whereas the script evaluations merge
// into 2 + 1 = 3. By domain the ad gets 30 + 1 = 31 and the shop 2 + 2 = 4.
test.each([
  ['None', ['FunctionCall 30', 'EvaluateScript 3', 'FunctionCall 2']],
  ['Domain', ['ad.example 31', 'shop.example 4']],
] as const)('grouped by %s, what an ad computes does not count for the shop', async (groupBy, expected) => {
  const adURL = 'https://ad.example/ad.js';
  // Function name, script ID and position are the same for all, which leaves the URL as the one
  // thing that can tell two calls apart.
  const run = (name: string, ts: number, dur: number, url: string) =>
    complete(name, ts, dur, {data: {functionName: 'f', scriptId: '3', url, lineNumber: 1, columnNumber: 9}});
  const events = [
    run('EvaluateScript', 1000, 2000, url),
    run('EvaluateScript', 4000, 1000, adURL),
    run('FunctionCall', 10_000, 2000, url),
    run('FunctionCall', 20_000, 30_000, adURL),
  ];
  const view = show(new BottomUpTreeView());
  view.groupBySetting.set(groupBy);
  const {parsedTrace, entityMapper} = await load(events);
  view.setModelWithEvents(events, parsedTrace, entityMapper);
  // In milliseconds, and wide enough for the last event, which ends at 50.
  view.setRange(0, 100);
  const rows = (view.dataGrid.rootNode().children as ProfileGridNode[]).map(({profileNode}) => profileNode);
  // A group row has no event name to show, so its id stands in.
  const nameOf = (row: TraceTreeNode) => (row.isGroupNode() ? String(row.id) : row.event.name);
  expect(rows.map(row => `${nameOf(row)} ${row.selfTime}`)).toEqual(expected);
});

test('a table finds rows inside closed ones, and its search goes around in both directions', async () => {
  // Each layout lies inside one of the calls below, so its row starts out within a closed parent.
  const layouts = [complete('Layout', 200, 10), complete('Layout', 2000, 10)];
  const events = [complete('FunctionCall', 100, 500), layouts[0], complete('FunctionCall', 1900, 500), layouts[1]];
  const view = new EventsTimelineTreeView({highlightEvent() {}});
  view.setSearchableView(new SearchableView(view, null));
  show(view);
  view.setModelWithEvents(events, (await load(events)).parsedTrace);
  view.setRange(0, 100);
  // Compares by identity, so it gives -1 when the selected row belongs to something other than a
  // layout.
  const found = () => layouts.indexOf(view.lastSelectedNode()!.event as (typeof layouts)[0]);
  // The lower-case query has to match "Layout", as the search isn't case-sensitive. The last
  // argument makes it jump to the first match.
  view.performSearch(new SearchConfig('layout', false, false), true);
  expect(found()).toBe(0);
  // Going back from the first match leads to the last, and going on from there leads to the first
  // again.
  view.jumpToPreviousSearchResult();
  expect(found()).toBe(1);
  view.jumpToNextSearchResult();
  expect(found()).toBe(0);
  view.detach();
});

test('the latest selection is the one shown, even when an earlier one takes longer', async () => {
  const slow = complete('Layout', 100, 10, {beginData: {}});
  const trace = await load(slow, request(url, 200, 300));
  const pane = show(new TimelineDetailsPane({highlightEvent() {}}));
  pane.setModel(trace);
  // Both selections start before either is awaited, so they overlap. The check waits for both,
  // because an earlier one that finishes late could otherwise replace the content unnoticed.
  await Promise.all([
    pane.setSelection({event: slow}),
    pane.setSelection({event: trace.parsedTrace.NetworkRequests.byTime[0]}),
  ]);
  expect(pane.element.querySelector('.timeline-details-view-body')!.firstElementChild!.localName).toContain(
    'network-request',
  );
  pane.detach();
});

test('names that arrive late leave the rows open and selected that the user has chosen meanwhile', async () => {
  const layout = complete('Layout', 200, 100);
  const events = [complete('FunctionCall', 100, 500), layout];
  const pane = show(new TimelineDetailsPane({highlightEvent() {}}));
  pane.setModel(await load(events));
  pane.setSelectedEvents(events);
  pane.selectTab('bottom-up');
  const rows = () => [...pane.element.querySelectorAll('.timeline-tree-view tr.data-grid-data-grid-node')];
  // The table fills some time after the tab is chosen, so the row has to be waited for.
  const row = await vi.waitUntil(() => rows().find(({textContent}) => textContent.includes('Layout')));
  await userEvent.click(row.querySelector('.activity-name')!);
  // Opens the Layout row and moves the selection to the caller beneath it. That makes three rows:
  // the two events and the FunctionCall under Layout.
  await userEvent.keyboard('{ArrowRight}{ArrowDown}');
  // Records text and selection instead of elements, since the elements are replaced by the
  // refresh.
  const shown = () => rows().map(({textContent, className}) => [textContent, className.includes('selected')]);
  const before = shown();
  expect(before).toHaveLength(3);

  // A new array with the same events makes the pane build its rows again.
  pane.setSelectedEvents([...events]);
  // Waits until the old row has left the document and new ones are there; otherwise the comparison
  // could pass on the old table.
  await vi.waitUntil(() => !row.isConnected && rows().length);
  expect(shown()).toEqual(before);
  pane.detach();
});

test('the counters show GPU memory in bytes, and go on after an event without data', async () => {
  // GPU memory is recorded in KB of 1024 bytes: 1000 of them are 1,024,000 bytes, shown as 1.0 MB,
  // and 5000 come to 5.1 MB.
  const counters = (ts: number, nodes: number) =>
    instant('UpdateCounters', ts, {data: {nodes, gpuMemoryUsedKB: nodes * 1000}});
  // The middle event carries no data. The range must still reach the 5 that comes after it.
  const events = [counters(100, 1), instant('UpdateCounters', 200), counters(300, 5)];
  const {parsedTrace} = await load(events);
  const graph = show(new CountersGraph({selectEntryAtTime() {}}));
  graph.setModel(parsedTrace, events);
  await graph.updateComplete;
  // One text for each counter, empty for those that had no values.
  expect([...graph.element.querySelectorAll('.range')].map(range => plain(range.textContent))).toEqual([
    '',
    '',
    '[1 – 5]',
    '',
    '[1.0 MB – 5.1 MB]',
  ]);
  graph.detach();
});

test('a cluster lists its shifts with their total, and the culprits only of a fresh recording', async () => {
  const {parsedTrace} = await load(layoutShift(1000, 0.1), layoutShift(2000, 0.25));
  const {clusters} = parsedTrace.LayoutShifts;
  // Holds one font request and the id of an iframe that the trace doesn't know, which must not
  // lead to an entry.
  const culprits = {
    fontRequests: [{args: {data: {url}}}],
    iframeIds: ['gone'],
    nonCompositedAnimations: [],
    unsizedImages: [],
  };
  // The culprits are filed under the second shift of the cluster, so the first has none.
  const model = {CLSCulprits: {clusters, shifts: new Map([[clusters[0].events[1], culprits]])}};
  const cells = (isFresh: boolean, selector: string) => {
    const details = new LayoutShiftDetails();
    // The insights are looked up by navigation, so the key has to be the navigation ID of the
    // cluster.
    details.setData(clusters[0], new Map([[clusters[0].navigationId, {model} as never]]), parsedTrace, isFresh);
    return [...details.shadowRoot!.querySelectorAll(selector)].map(cell => plain(cell.textContent));
  };
  // The selector asks for culprits as well, yet just the two scores and their sum, 0.1 + 0.25, may
  // turn up.
  expect(cells(false, 'td:nth-child(2), .culprit')).toEqual(['0.1000', '0.2500', '0.3500']);
  // The array has one element, so this also fails if the unknown iframe is listed.
  expect(cells(true, '.culprit')).toEqual([expect.stringContaining('Font request')]);
});
