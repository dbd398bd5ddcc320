/*
 * Builds the DOM fragment that describes one trace event or one frame. Both builders collect their
 * output in a TimelineDetailsContentHelper and return its fragment, so the order of the append
 * calls matters. For an event, the general facts come first, then the rows of its kind, then what
 * has to be awaited: related nodes, a preview and the causes. The raw event and the pie chart
 * follow in sections of their own when they apply. Trace times are in microseconds and are divided
 * by 1000 before they are formatted.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {millisToString, preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import {PaintProfilerModel} from '#core/sdk/layers/PaintProfiler.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {extractRelatedDOMNodesFromEvent} from '#models/trace/extras/FetchNodes.ts';
import {frameClosestToTimestamp, fromParsedTrace} from '#models/trace/extras/FilmStrip.ts';
import {getNonResolvedURL} from '#models/trace/handlers/helpers.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {screenshotImageDataUri} from '#models/trace/handlers/ScreenshotsHandler.ts';
import * as Events from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {Dialog as FilmStripDialog} from '#ui/legacy/components/perf_ui/FilmStripView.ts';
import {PieChart} from '#ui/legacy/components/perf_ui/PieChart.ts';
import {ImagePreview} from '#ui/legacy/components/utils/ImagePreview.ts';
import type {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {buildWarningElementsForEvent} from '../components/DetailsView.ts';
import {EventReferenceClick} from '../components/EventRef.ts';
import {recordingIsFresh} from '../FreshRecording.ts';
import {scriptTargetForEvent, targetForEvent} from '../TargetForEvent.ts';
import {categories, eventColor, eventStyle, eventTitle, getGetDebugModeEnabled} from '../TimelineUIUtils.ts';
import type {EntityMapper} from '../utils/EntityMapper.ts';
import type {TimelineCategory} from '../utils/EntryStyles.ts';
import {formatOriginWithEntity} from '../utils/Helpers.ts';
import {SourceMapsResolver} from '../utils/SourceMapsResolver.ts';
import {createNodeLink, generateCauses, makeLink} from './causes.ts';
import {appendRowsOfKind, relatedNodeTitle, renderObjectJson} from './eventRows.ts';
import {TimelineDetailsContentHelper} from './TimelineDetailsContentHelper.ts';
import {aggregatedStatsForTraceEvent, type CategoryStats, selfTimeOfEvent} from './timeStats.ts';

// The description of one event or frame.

const UIStrings = {
  warning: 'Warning',
  duration: 'Duration',
  startTime: 'Start time',
  sSelfS: '{PH1} (self {PH2})',
  origin: 'Origin',
  preview: 'Preview',
  paintProfiler: 'Paint profiler',
  aggregatedTime: 'Aggregated time',
  traceEvent: 'Trace event',
  sSelf: '{PH1} (self)',
  sChildren: '{PH1} (children)',
  timeSpentInRendering: 'Time spent in rendering',
  frame: 'Frame',
  screenshot: 'Screenshot',
  sAtS: '{PH1} (at {PH2})',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/eventDetails', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The event's own category is split into its self time and that of its children. */
function generatePieChart(stats: CategoryStats, selfCategory: TimelineCategory, selfTime: Milli): PieChart {
  // Values are milliseconds. The message is needed only for the event's own category, which
  // appears as two slices of one colour that the legend could not otherwise tell apart.
  const slice = (category: TimelineCategory, value: Milli, message?: string) => ({
    value,
    color: category.getCSSValue(),
    title: message ? i18nString(message, {PH1: category.title}) : category.title,
  });
  const chart = new PieChart();
  // With stats of 10 for the own category and 4 for another, and a self time of 3, the slices are
  // 3, 7 and 4 and the total is 14. Slices of zero or less are dropped, which also covers a self
  // time larger than the time recorded for its category.
  chart.data = {
    chartName: i18nString(UIStrings.timeSpentInRendering),
    size: 110,
    formatter: value => preciseMillisToString(value, 1),
    showLegend: true,
    total: Object.values(stats).reduce((sum, time) => sum + time, 0),
    slices: [
      slice(selfCategory, selfTime, UIStrings.sSelf),
      slice(selfCategory, (stats[selfCategory.name] ?? 0) - selfTime, UIStrings.sChildren),
      ...Object.values(categories())
        .filter(category => category !== selfCategory)
        .map(category => slice(category, stats[category.name] ?? 0)),
    ].filter(({value}) => value > 0),
  };
  return chart;
}

function getOriginWithEntity(mapper: EntityMapper | null, trace: ParsedTrace, event: Events.Event): string | null {
  // URL.parse returns null instead of throwing, so a missing or malformed address ends in a null
  // origin, as does an event without a known entity.
  const url = URL.parse(SourceMapsResolver.resolvedURLForEntry(trace, event) ?? '');
  const entity = mapper?.entityForEvent(event);
  return url && entity ? formatOriginWithEntity(url, entity, true) : null;
}

/**
 * Paint events are previewed by replaying their recorded picture, others by loading the image
 * behind their address. Null means that there is nothing to show.
 */
async function buildPreview(trace: ParsedTrace, event: Events.Event, target: Target): Promise<Node | null> {
  if (!Events.isPaint(event)) {
    const url = getNonResolvedURL(event, trace);
    return url ? await ImagePreview.build(target, url, false, {align: 'start', hideFileData: true}) : null;
  }
  // The lookup is by the event object itself, so a copy of the paint event would find no snapshot.
  const picture = trace.LayerTree.paintsToSnapshots.get(event)?.args.snapshot.skp64;
  const snapshot = picture ? await PaintProfilerModel.forTarget(target)?.loadSnapshot(picture) : null;
  // The replay is requested first, the snapshot released next, and only then is the result
  // awaited. That way the release is also requested when the replay fails, but it must not move
  // above the replay call.
  const replay = snapshot?.replay();
  snapshot?.release();
  const src = await replay;
  // One check covers a paint without a picture, a target without a paint profiler model, a
  // snapshot that did not load and a replay without a result, since each leaves src empty.
  if (!src) {
    return null;
  }
  const preview = document.createElement('div');
  preview.className = 'timeline-paint-preview timeline-link';
  Object.assign(preview.createChild('img'), {src, alt: ImagePreview.defaultAltTextForImageURL(src)});
  preview.append(i18nString(UIStrings.paintProfiler));
  // The click opens nothing by itself. It dispatches an event that carries the paint event, and a
  // listener has to act on it.
  makeLink(preview, () => preview.dispatchEvent(new EventReferenceClick(event)));
  return preview;
}

/** `isInDetailsPane` adds the chart of where the time went, for which the event log has its own columns. */
export async function buildTraceEventDetails(
  trace: ParsedTrace,
  event: Events.Event,
  linkifier: Linkifier,
  isInDetailsPane: boolean,
  entityMapper: EntityMapper | null,
): Promise<DocumentFragment> {
  // Two targets are looked up: this one serves the preview, which is skipped without it, while the
  // rows get the one for the event's script.
  const target = targetForEvent(trace, event);
  const rows = new TimelineDetailsContentHelper(scriptTargetForEvent(trace, event), linkifier);
  rows.addSection(eventTitle(event), eventColor(event));
  for (const warning of buildWarningElementsForEvent(event, trace)) {
    rows.appendElementRow(i18nString(UIStrings.warning), warning, true);
  }
  // Kept in milliseconds because both the duration row and the pie chart use it.
  const selfTime = selfTimeOfEvent(trace, event) / 1000;
  // Instant events have no duration and get no row, and neither does a duration of zero.
  if (event.dur) {
    // The formatted texts are compared, not the numbers, so a difference that rounding hides does
    // not produce a self time equal to the duration. A dur of 5000 with a self time of 2000
    // microseconds gives 5 ms and 2 ms, and both are shown.
    const [PH1, PH2] = [event.dur / 1000, selfTime].map(time => millisToString(time, true));
    rows.appendTextRow(i18nString(UIStrings.duration), PH1 === PH2 ? PH1 : i18nString(UIStrings.sSelfS, {PH1, PH2}));
  }
  rows.appendTextRow(
    i18nString(UIStrings.startTime),
    preciseMillisToString((event.ts - trace.Meta.traceBounds.min) / 1000, 1),
  );
  appendRowsOfKind(event, rows, trace, linkifier);
  rows.appendTextRow(i18nString(UIStrings.origin), getOriginWithEntity(entityMapper, trace, event));

  // The two lookups run side by side, but their rows are appended only after both are done, so the
  // order of rows does not depend on which finishes first. Nodes are looked up only for a fresh
  // recording.
  const [nodes, preview] = await Promise.all([
    recordingIsFresh(trace) ? extractRelatedDOMNodesFromEvent(trace, event) : null,
    target && buildPreview(trace, event, target),
  ]);
  // The map can hold null for a node that was not found. Several nodes give several rows with the
  // same title.
  for (const node of nodes?.values() ?? []) {
    if (node) {
      rows.appendElementRow(relatedNodeTitle(event), createNodeLink(node));
    }
  }
  if (preview) {
    rows.appendElementRow(i18nString(UIStrings.preview), preview);
  }
  // Awaited before the next section is opened, so that the rows of the causes cannot land under a
  // later heading.
  await generateCauses(event, rows, trace);

  if (getGetDebugModeEnabled() || trace.Meta.traceIsGeneric) {
    rows.addSection(i18nString(UIStrings.traceEvent));
    // Naming args before the spread puts it first in the printed JSON, ahead of the event's other
    // fields. This matters because renderObjectJson cuts long text at the end.
    rows.appendElementRow('', renderObjectJson({args: event.args, ...event}));
  }
  // False outside the details pane, which also saves the work of adding up the times.
  const stats = isInDetailsPane && aggregatedStatsForTraceEvent(trace, event);
  if (stats) {
    rows.addSection(i18nString(UIStrings.aggregatedTime));
    rows.appendElementRow('', generatePieChart(stats, eventStyle(event).category, selfTime));
  }
  return rows.fragment;
}

/** With what was on screen when the frame ended. An idle frame drew nothing, so it shows what it began with. */
export function generateDetailsContentForFrame(
  trace: ParsedTrace,
  frame: Events.LegacyTimelineFrame,
): DocumentFragment {
  const rows = new TimelineDetailsContentHelper(null, null);
  // Both values are microseconds: a frame from 1,000,000 to 1,016,000 lasts 16 ms. The second is
  // the frame's offset, shown as the time at which it started.
  const [PH1, PH2] = [frame.endTime - frame.startTime, frame.startTimeOffset].map(time =>
    millisToString(time / 1000, true),
  );
  rows.addSection(i18nString(UIStrings.frame));
  rows.appendTextRow(i18nString(UIStrings.duration), i18nString(UIStrings.sAtS, {PH1, PH2}));
  const filmStrip = fromParsedTrace(trace);
  const shown = frameClosestToTimestamp(filmStrip, frame.idle ? frame.startTime : frame.endTime);
  // A trace without screenshots has no closest frame, and then the duration is the only row.
  if (shown) {
    const preview = document.createElement('div');
    preview.className = 'timeline-filmstrip-preview';
    Object.assign(preview.createChild('img'), {
      src: screenshotImageDataUri(shown.screenshotEvent),
      alt: i18nString(UIStrings.screenshot),
    });
    // The index counts within this film strip, so the dialog must get the same object that was
    // searched above.
    makeLink(preview, () => FilmStripDialog.fromFilmStrip(filmStrip, shown.index));
    rows.appendElementRow('', preview);
  }
  return rows.fragment;
}
