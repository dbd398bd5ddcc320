/*
 * Records or builds small traces and checks the times that the Performance panel's views show for
 * them. The first test takes the longest layout of a real page and expects the event log, the
 * bottom-up table, the details, the popover and the time range statistics to agree on it. The
 * second feeds in a CPU profile with an idle stretch and expects the third-party table to leave
 * that stretch out. Both parse first, then replace the shared bounds and filters with ones made
 * from the parsed trace, and only then create views.
 */
import {beforeEach, expect, test} from 'vitest';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {registerExperiments} from '#entrypoints/main/experiments.ts';
import {endOf} from '#models/trace/helpers/Trace.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import {createBindings} from '#testing/bindings.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {recordTrace} from '#testing/recordTrace.ts';
import {samples} from '#testing/traces.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {TimelineFlameChartDataProvider} from '../chart/TimelineFlameChartDataProvider.ts';
import {parseTrace} from '../LoadedTrace.ts';
import {TimelineEventOverviewCPUActivity} from '../minimap/TimelineEventOverviewCPUActivity.ts';
import {PanelTraceFilters} from '../PanelTraceFilters.ts';
import {categoriesFor} from '../recording/TimelineController.ts';
import {eventSelection, rangeSelectionFromMilli} from '../TimelineSelection.ts';
import {filterOfTrace} from '../TimelineUIUtils.ts';
import {formatEntryTime} from '../tracks/AppenderUtils.ts';
import {getCategoryStyles} from '../utils/EntryStyles.ts';
import {EventsTimelineTreeView} from './EventsTimelineTreeView.ts';
import {buildTraceEventDetails} from './eventDetails.ts';
import {BottomUpTreeView} from './GroupedTimelineTreeView.ts';
import {ThirdPartyTreeView} from './ThirdPartyTreeView.ts';
import {aggregatedStatsForTraceEvent, statsForTimeRange} from './timeStats.ts';

const OPTIONS = {enableJSSampling: true, capturePictures: false, captureFilmStrip: false, captureSelectorStats: false};
/**
 * Reading offsetHeight forces the layout of the 3,000 cells (150 rows of 20) to happen
 * synchronously, so it falls inside the evaluated script and thus inside the recording.
 */
const TABLE = `
  const cells = '<td>a longer text that wraps</td>'.repeat(20);
  document.body.innerHTML = '<table>' + ('<tr>' + cells + '</tr>').repeat(150) + '</table>';
  document.body.offsetHeight;`;

registerExperiments();
beforeEach(() => {
  setUpPage({'annotations-hidden': false});
  createBindings();
  registerModels();
  ZoomManager.instance({forceNew: true, win: window, frontendHost: InspectorFrontendHostInstance});
});

/** How much of the canvas each category covers, in pixels. */
function pixelsByCategory(canvas: HTMLCanvasElement): Record<string, number> {
  // An RGBA pixel becomes one 32-bit number here, so colours are compared exactly, with no
  // tolerance for blended edges.
  const pixels = new Uint32Array(canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height).data.buffer);
  const counts = Object.values(getCategoryStyles()).map(({name, color}) => {
    // Painting the colour on a single pixel lets the browser turn its CSS notation into the same
    // packed number as the pixels above.
    const sample = new OffscreenCanvas(1, 1).getContext('2d')!;
    sample.fillStyle = color;
    sample.fillRect(0, 0, 1, 1);
    const [wanted] = new Uint32Array(sample.getImageData(0, 0, 1, 1).data.buffer);
    return [name, pixels.filter(pixel => pixel === wanted).length];
  });
  return Object.fromEntries(counts);
}

test('summary, hover, event log and table agree on the self time of a real layout, and all charts call it rendering', async () => {
  const {target, page} = await attachToPage({'index.html': '<!doctype html>'});
  const traceEvents = await recordTrace(target, () => page.evaluate(TABLE), [categoriesFor(OPTIONS)]);
  const {parsedTrace, entityMapper} = await parseTrace({traceEvents, metadata: {}}, {isFresh: false});
  BoundsManager.instance({forceNew: true}).resetWithNewBounds(parsedTrace.Meta.traceBounds);
  PanelTraceFilters.instance({forceNew: true}).setFilters([filterOfTrace(parsedTrace)]);
  const {entries, layoutEvents} = [...parsedTrace.Renderer.processes.values()]
    .flatMap(({threads}) => [...threads.values()])
    .reduce((a, b) => (a.layoutEvents.length > b.layoutEvents.length ? a : b));
  const layout = layoutEvents.reduce((a, b) => (a.dur! > b.dur! ? a : b));
  const [start, end] = [layout.ts / 1000, endOf(layout) / 1000];
  // Nearly all of it is spent in an event that no view shows.
  const hidden = parsedTrace.Renderer.entryToNode
    .get(layout)!
    .children.filter(({entry}) => !PanelTraceFilters.instance().isVisible(entry));
  // This makes the later checks meaningful. With over half of the layout inside a hidden child, a
  // self time that left hidden children out would stay below half and fail.
  expect(Math.max(...hidden.map(({entry}) => entry.dur!))).toBeGreaterThan(layout.dur! / 2);

  const selfTimes = [new EventsTimelineTreeView({highlightEvent() {}}), new BottomUpTreeView()].map(view => {
    view.markAsRoot();
    view.show(document.body);
    view.setModelWithEvents(entries, parsedTrace, entityMapper);
    // Selects the event itself in the log, and what took the most time in the other table.
    view.updateContents(eventSelection(layout));
    // Without this the views could agree on the self time of some other event.
    expect(view.lastSelectedNode()!.event).toBe(layout);
    return view.lastSelectedNode()!.selfTime;
  });
  expect(selfTimes[0]).toBeGreaterThan((end - start) / 2);
  expect(selfTimes[1]).toBeCloseTo(selfTimes[0], 3);

  const details = await buildTraceEventDetails(parsedTrace, layout, new Linkifier(), true, null);
  const provider = new TimelineFlameChartDataProvider();
  provider.setModel(parsedTrace, entityMapper);
  // The return value is dropped: the call is there for its effect on the provider, before the
  // index of the event is asked for.
  provider.timelineData();
  const popover = provider.preparePopoverElement(provider.indexForEvent(layout)!)!.shadowRoot!;
  // The tree views give milliseconds while dur is in microseconds, so the self time is scaled
  // back.
  const time = formatEntryTime(layout.dur, selfTimes[0] * 1000);
  expect([
    details.querySelector('[data-row-title="Duration"]')!.lastChild!.textContent,
    popover.querySelector('.popoverinfo-time')!.textContent,
  ]).toEqual([time, time]);

  const {rendering, idle, ...others} = statsForTimeRange(entries, start, end);
  // Visible rendering events nested in the layout add to this sum, so it may exceed the self time;
  // 0.001 ms absorbs rounding.
  expect(rendering).toBeGreaterThanOrEqual(selfTimes[0] - 0.001);
  expect(idle).toBeCloseTo(0, 3);
  // The result is null when no visible event with time of its own ran inside the layout. Its self
  // time is then the whole sum.
  expect(aggregatedStatsForTraceEvent(parsedTrace, layout)?.rendering ?? selfTimes[0]).toBeCloseTo(rendering!, 3);
  expect(others.other ?? 0).toBe(0);
  const {rendering: purple, other: grey} = pixelsByCategory(
    new TimelineEventOverviewCPUActivity(parsedTrace).renderWhole(400, 20),
  );
  expect(purple).toBeGreaterThan(grey);
});

test("the time in which a Node process was idle is nobody's main thread time", async () => {
  // The main function runs from 1,000 to 5,000 and from 20,000 to 21,000 microseconds, 4 ms and 1
  // ms, which gives the 5.0 expected below. The 15 ms between are idle.
  const traceEvents = samples([
    [1000, 'main'],
    [5000, '(idle)'],
    [20_000, 'main'],
    [21_000, 'main'],
  ]);
  const file = {traceEvents, metadata: {dataOrigin: 'CPUProfile'}} as const;
  const {parsedTrace, entityMapper} = await parseTrace(file, {isFresh: false});
  BoundsManager.instance({forceNew: true}).resetWithNewBounds(parsedTrace.Meta.traceBounds);
  PanelTraceFilters.instance({forceNew: true}).setFilters([filterOfTrace(parsedTrace)]);
  const [[, profile]] = [...parsedTrace.Samples.profilesInProcess.values()][0];
  const view = new ThirdPartyTreeView();
  view.markAsRoot();
  view.element.style.height = '300px';
  view.show(document.body);
  view.setModelWithEvents(profile.profileCalls, parsedTrace, entityMapper);
  view.updateContents(rangeSelectionFromMilli(0, 30));
  const times = () => [...view.element.querySelectorAll('td.self-column')].map(({textContent}) => textContent);
  // Polling waits for the table to be rendered. The list of one also proves that idle time has no
  // row of its own.
  await expect.poll(() => times()).toEqual([expect.stringMatching(/^5\.0\s/)]);
});
