/*
 * Runs insight cards, links and request details in a browser on small synthetic traces. Several
 * tests turn on whether the trace was recorded from the page that is open: `parseTrace` gets
 * `isFresh: false`, and `registerFreshRecording` later marks the same trace as live, so one test
 * sees both states. `load` builds the trace that most tests share, while those on reflows and
 * initiators build their own.
 */
import {afterEach, expect, test, vi} from 'vitest';
import {experiments} from '#core/root/Runtime.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {registerExperiments} from '#entrypoints/main/experiments.ts';
import {createBindings} from '#testing/bindings.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {complete, MAIN_FRAME, navigationStart, PAGE_URL, pageStart, request} from '#testing/traces.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {ImageReference} from './components/insights/cardParts.ts';
import {ForcedReflowCard} from './components/insights/ForcedReflowCard.ts';
import {InsightSetView} from './components/insights/InsightSetView.ts';
import {NetworkRequestDetails} from './components/NetworkRequestDetails.ts';
import {NodeLink} from './components/NodeLink.ts';
import type {EventToRelatedInsightsMap} from './components/RelatedInsightChips.ts';
import {PerformanceSidebar} from './components/Sidebar.ts';
import {registerFreshRecording} from './FreshRecording.ts';
import {parseTrace} from './LoadedTrace.ts';
import {TraceInsights} from './TraceInsights.ts';

registerExperiments();
// The spies sit on shared objects such as `experiments` and the target manager, so without this a
// mock would last into the next test.
afterEach(() => void vi.restoreAllMocks());

const load = () => {
  setUpPage({'annotations-hidden': false});
  createBindings();
  const id = `${PAGE_URL}@1000`;
  // The document starts at 1000 and takes 3,000,000 microseconds, three seconds, which makes it
  // slow enough for an insight. The navigation's ID joins the URL and that same start.
  const document = request(PAGE_URL, 1000, 3_000_000, {response: {mimeType: 'text/html'}});
  const traceEvents = [pageStart(), navigationStart(id, 900), document, request('https://cdn.test/a.js', 5000, 10)];
  return parseTrace({traceEvents: traceEvents.flat(), metadata: {}}, {isFresh: false});
};

test.each([false, true])(
  'with the mobile runtime: %s, a slow document has a chip that opens its insight',
  async isMobile => {
    // Every other experiment reads as off in both runs, so the two differ in this one flag alone.
    vi.spyOn(experiments, 'isEnabled').mockImplementation(name => isMobile && name === 'react-native-specific-ui');
    const trace = await load();
    let related: EventToRelatedInsightsMap = new Map();
    // These stubs hold just what `setTrace` touches. `setInsights` hands the map out to `related`,
    // which is read right after the call with no wait in between.
    const views = {
      sidebar: new PerformanceSidebar(),
      flameChart: {setInsights: (insights: EventToRelatedInsightsMap) => (related = insights)},
      minimap: {highlightBounds() {}},
      showSidebar() {},
    };
    new TraceInsights(views as never).setTrace(trace);
    // `byTime[0]` is the document, which starts at 1000, before the script at 5000.
    expect(related.has(trace.parsedTrace.NetworkRequests.byTime[0])).toBe(!isMobile);
  },
);

test('a card looks for its elements in the page only while that is the recorded one', async () => {
  const {parsedTrace: trace} = await load();
  // The empty map means that no node is ever found, so the link falls back to its text in both
  // states and only the number of calls tells them apart.
  const pushNodesByBackendIdsToFrontend = vi.fn(async () => new Map());
  vi.spyOn(TargetManager.instance(), 'primaryPageTarget').mockReturnValue({
    model: () => ({pushNodesByBackendIdsToFrontend}),
  } as never);
  const link = new NodeLink();
  const show = async (fallbackText: string) => {
    link.data = {trace, backendNodeId: 7, frame: '', fallbackText};
    // Each call passes a new text, so the poll can't succeed on what the previous call rendered.
    // The count is read only after that.
    await expect.poll(() => link.shadowRoot!.textContent).toBe(fallbackText);
    return pushNodesByBackendIdsToFrontend.mock.calls.length;
  };
  expect(await show('from a file')).toBe(0);
  // The mock's calls add up over the test: none for the saved trace, then one in total once it
  // counts as fresh.
  registerFreshRecording(trace);
  expect(await show('recorded here')).toBe(1);
});

test('a saved trace names the file of a forced reflow, not what the page that is open now has under the same id', async () => {
  setUpPage({'annotations-hidden': false});
  registerModels();
  createBindings();
  const {target} = await attachToPage({'index.html': '<script src="now.js"></script>', 'now.js': '\n\n\nlet a;'});
  const debuggerModel = target.model(DebuggerModel)!;
  // The debugger reports scripts some time after the page is attached, so this retries until
  // `now.js` is listed. Its real ID then goes into the trace under another file name, which
  // creates the clash.
  const {scriptId} = await vi.waitUntil(() => debuggerModel.scripts().find(({sourceURL}) => /now/.test(sourceURL)));
  const place = {functionName: 'f', scriptId, url: `${PAGE_URL}then.js`, lineNumber: 2, columnNumber: 1};
  // The events nest: the task spans 1000 to 91,000, the call 1000 to 81,000 and the layout 2000 to
  // 72,000. The layout's stack names the same place as the call around it.
  const traceEvents = [
    pageStart(),
    complete('RunTask', 1000, 90_000),
    complete('FunctionCall', 1000, 80_000, {data: {...place, frame: MAIN_FRAME}}),
    complete('Layout', 2000, 70_000, {beginData: {frame: MAIN_FRAME, stackTrace: [place]}}),
  ].flat();
  const {parsedTrace, insights} = await parseTrace({traceEvents, metadata: {}}, {isFresh: false});
  const [[insightSetKey, {bounds, model}]] = insights!;
  const card = new ForcedReflowCard({model: model.ForcedReflow as never, bounds, insightSetKey, parsedTrace});
  card.selected = true;
  document.body.append(card);
  const text = () => card.shadowRoot!.querySelector('.insight-content')?.deepTextContent();
  // The content may not be rendered at first, hence the optional chaining and the poll. The place
  // must appear twice, and the `s` flag lets the pattern run across line breaks.
  await expect.poll(text).toMatch(/f @ .*then\.js:2:1.*f @ .*then\.js:2:1/s);
  card.remove();
});

test('a picture is that of the live page, and a saved trace asks no site for one', async () => {
  const {parsedTrace: trace} = await load();
  const [recorded] = trace.NetworkRequests.byTime;
  // A copy of the recorded document request with an image type, so the trace itself stays as
  // parsed.
  const request = {...recorded, args: {data: {...recorded.args.data, mimeType: 'image/png'}}};
  // A data URL carries its own content, so the test needs no network.
  const src = 'data:image/gif;base64,R0lGODlhAQABAAAAACw=';
  const populateImageSource = vi.fn(async (image: HTMLImageElement) => void (image.src = src));
  vi.spyOn(ResourceTreeModel, 'resourceForURL').mockReturnValue({populateImageSource} as never);
  const sources = async () => {
    const reference = new ImageReference();
    reference.data = {trace, request};
    // One frame gives the component time to render before its images are read.
    await new Promise(requestAnimationFrame);
    return [...reference.shadowRoot!.querySelectorAll('img')].map(image => image.src);
  };
  expect(await sources()).toEqual([]);
  registerFreshRecording(trace);
  expect(await sources()).toEqual([src]);
});

test('a request is labelled with the party that the table beside it names', async () => {
  const {parsedTrace, entityMapper} = await load();
  const details = new NetworkRequestDetails(new Linkifier());
  const titles = [];
  for (const sent of parsedTrace.NetworkRequests.byTime) {
    await details.setData(parsedTrace, sent, null, entityMapper);
    // `slice(1, 3)` keeps the two captured groups, party and name, and drops the full match.
    titles.push(/(1st|3rd) party\s*(.*)/.exec(details.shadowRoot!.querySelector('.column')!.textContent!)?.slice(1, 3));
  }
  expect(titles).toEqual([
    ['1st', 'shop.example'],
    ['3rd', expect.stringContaining('cdn.test')],
  ]);
});

test('a request names the line that started it', async () => {
  setUpPage({'annotations-hidden': false});
  createBindings();
  const script = `${PAGE_URL}app.js`;
  const call = {functionName: 'load', scriptId: 1, url: script, lineNumber: 5, columnNumber: 9};
  // The page has no initiator, the script has one with a line, and the data request has a call
  // stack.
  const traceEvents = [
    pageStart(),
    request(PAGE_URL, 1000, 10),
    request(script, 2000, 10, {send: {initiator: {type: 'parser', url: PAGE_URL, lineNumber: 3}}}),
    request(`${PAGE_URL}data`, 3000, 10, {send: {initiator: {type: 'script'}, stackTrace: [call]}}),
  ].flat();
  const {parsedTrace} = await parseTrace({traceEvents, metadata: {}}, {isFresh: false});
  const details = new NetworkRequestDetails(new Linkifier());
  const places = [];
  for (const sent of parsedTrace.NetworkRequests.byTime) {
    await details.setData(parsedTrace, sent, null, null);
    places.push(/Initiated by\s*(\S+)/.exec(details.shadowRoot!.textContent!)?.[1]);
  }
  expect(places).toEqual([undefined, expect.stringMatching(/:4$/), expect.stringMatching(/app\.js:5:9$/)]);
});

test('field data on the bound of a rating are rated as on the live metrics page', async () => {
  const {parsedTrace, insights} = await load();
  // 0.25 is the upper bound of the middle rating for layout shift, and the bound itself still
  // belongs to that rating. The percentile is a string here, not a number.
  const record = {metrics: {cumulative_layout_shift: {percentiles: {p75: '0.25'}}}};
  const traceMetadata = {cruxFieldData: [{recordedURL: PAGE_URL, 'url-ALL': {record}}]};
  const insightSetKey = [...insights!.keys()].at(-1)!;
  const {shadowRoot} = new InsightSetView({insights: insights!, insightSetKey, parsedTrace, traceMetadata});
  expect(shadowRoot!.querySelector('.metric-value-ok')?.textContent).toBe('0.25');
});
