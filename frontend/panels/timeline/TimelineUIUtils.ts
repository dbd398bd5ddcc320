/*
 * Derives how trace events look and read in the timeline: their style, colour, title, searchable
 * text and marker appearance. Most of this rests on eventStyle, whose category feeds eventColor
 * and whose title feeds eventTitle, which in turn labels the markers and dividers. Profile calls
 * mostly branch off earlier, because they are described by their call frame. The state kept
 * between calls is a colour generator built on first use. Event timestamps are in microseconds and
 * are divided by 1000 wherever a Milli is needed.
 */
import {Generator} from '#core/common/color/ColorGenerator.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import {ExclusiveNameFilter, type TraceFilter, VisibleEventsFilter} from '#models/trace/extras/TraceFilter.ts';
import {getNonResolvedURL} from '#models/trace/handlers/helpers.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {getProfileCallFunctionName} from '#models/trace/handlers/SamplesHandler.ts';
import {SamplesIntegrator} from '#models/trace/helpers/SamplesIntegrator.ts';
import {timeStampForEventAdjustedByClosestNavigation} from '#models/trace/helpers/Timing.ts';
import * as Events from '#models/trace/types/Events.ts';
import {isSyntheticExtensionEntry} from '#models/trace/types/Extensions.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {beautifyFunctionName} from '#ui/legacy/dom/Labels.ts';
import {extensionEntryColor} from './extensions/ExtensionUI.ts';
import {nameForEntry} from './utils/EntryName.ts';
import {
  type CategoryPalette,
  getCategoryStyles,
  getEventStyle,
  TimelineRecordStyle,
  visibleTypes,
} from './utils/EntryStyles.ts';
import {SourceMapsResolver} from './utils/SourceMapsResolver.ts';

// How an event is titled and coloured wherever it is listed. Its one-line details are in shortDetails.ts.

const UIStrings = {
  sS: '{PH1}: {PH2}',
  sAtS: '{PH1} at {PH2}',
  compile: 'Compile',
  parse: 'Parse',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/TimelineUIUtils', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export function categories(): CategoryPalette {
  return getCategoryStyles();
}

/** What the views show of a trace. */
export function filterOfTrace({Meta}: ParsedTrace): TraceFilter {
  // An exclusion list without names hides nothing, so a generic trace or the experiment shows
  // every event.
  const showsAll = Meta.traceIsGeneric || experiments.isEnabled('timeline-show-all-events');
  return showsAll ? new ExclusiveNameFilter([]) : new VisibleEventsFilter(visibleTypes());
}

export function getGetDebugModeEnabled(): boolean {
  return experiments.isEnabled('timeline-debug-mode');
}

function isOwnTiming({cat}: Events.Event): boolean {
  return cat === Events.Categories.Console || cat === Events.Categories.UserTiming;
}

/**
 * The order of the checks matters. Console and user timings are matched by category before the
 * lookup by name, because page code picks their names and could pick one that has a style of its
 * own. An event that no check recognises keeps its raw name as title and falls into the category
 * `other`.
 */
export function eventStyle(event: Events.Event): TimelineRecordStyle {
  if (Events.isProfileCall(event) && event.callFrame.functionName === '(idle)') {
    return new TimelineRecordStyle(event.name, categories().idle);
  }
  if (isOwnTiming(event)) {
    return new TimelineRecordStyle(event.name, categories().scripting);
  }
  return getEventStyle(event.name) ?? new TimelineRecordStyle(event.name, categories().other);
}

// Colours

let colorsById: Generator | undefined;

/** The same id has the same colour everywhere in the panel. */
export function colorForId(id: string): string {
  if (!colorsById) {
    colorsById = new Generator({min: 30, max: 330}, {min: 50, max: 80, count: 3}, 85);
    // Set right after creation, so that this id has its fixed colour before the first lookup.
    colorsById.setColorForID('', '#f2ecdc');
  }
  return colorsById.colorForID(id);
}

export function isUserFrame({scriptId, url}: Events.CallFrame): boolean {
  // A frame without a url still counts as a user frame as long as its script id is not '0',
  // because the optional call then gives undefined.
  return scriptId !== '0' && !url?.startsWith('native ');
}

export function eventColor(event: Events.Event): string {
  // Coloured by url and not by function, so all calls into one script share a colour. Profile
  // calls outside user code go on to the category colour below.
  if (Events.isProfileCall(event) && isUserFrame(event.callFrame)) {
    return colorForId(event.callFrame.url);
  }
  if (isSyntheticExtensionEntry(event)) {
    return extensionEntryColor(event);
  }
  // This one event name takes the scripting colour whatever its own style says.
  const category = event.name === 'v8.parseOnBackgroundWaiting' ? categories().scripting : eventStyle(event).category;
  return category.getComputedColorValue();
}

// Titles

export function frameDisplayName(frame: Events.CallFrame): string {
  // `||` rather than `??`, so an empty resolved name also falls back to the name recorded in the
  // frame.
  const name = SourceMapsResolver.resolvedCodeLocationForCallFrame(frame)?.name || frame.functionName;
  if (!SamplesIntegrator.isNativeRuntimeFrame(frame)) {
    return beautifyFunctionName(name);
  }
  // Native runtime frames are shown by group where they have one, so different native functions
  // can share the title Compile or Parse. Those without a group keep their name as it is, without
  // the beautifying that other frames get.
  const group = SamplesIntegrator.nativeGroup(name);
  return group ? i18nString(group === 'Compile' ? UIStrings.compile : UIStrings.parse) : name;
}

export function displayNameForFrame({url, name}: Events.TraceFrame, trimAt = 80): string {
  // An about: address says little, so the frame's name is shown in quotes, shortened in the
  // middle. Other addresses lose their end: with the default of 80, a url of 100 characters drops
  // its last 20. The quotes come on top of the limit.
  return url.startsWith('about:') ? `"${trimMiddle(name, trimAt)}"` : url.slice(0, trimAt);
}

function subjectOf(event: Events.Event): unknown {
  const data = event.args?.data;
  if (Events.isConsoleTimeStamp(event)) {
    return data?.name ?? data?.message;
  }
  if (Events.isSyntheticAnimation(event)) {
    // A synthetic animation wraps the original events, so the name is read from the one that began
    // it.
    return event.args.data.beginEvent.args.data?.name;
  }
  return Events.isAnimation(event) ? data?.name : Events.isDispatch(event) ? data?.type : undefined;
}

/** Named by what they are, not by the style of their event. */
const hasOwnName = (event: Events.Event): boolean =>
  Events.isSyntheticInteraction(event) || Events.isSyntheticWebSocketConnection(event);

export function eventTitle(event: Events.Event): string {
  if (Events.isProfileCall(event)) {
    return frameDisplayName(event.callFrame);
  }
  if (hasOwnName(event)) {
    return nameForEntry(event);
  }
  const {title} = eventStyle(event);
  // Console events keep the bare title even if they carry a name or message. For the others, a
  // title Event with the subject click reads "Event: click", while an empty or missing subject
  // leaves the title alone.
  const subject = event.cat === Events.Categories.Console ? undefined : subjectOf(event);
  return subject ? i18nString(UIStrings.sS, {PH1: title, PH2: String(subject)}) : title;
}

// Searching

function collectValues(object: object | undefined, levels: number, texts: string[]): void {
  // `levels` bounds the recursion, which also ends it on cyclic data. With 2 levels, {data: {type:
  // 'click', more: {x: 1}}} yields 'click' but not 1. A null value counts as an object and is
  // taken as empty; booleans are skipped.
  for (const value of Object.values(object ?? {})) {
    if (typeof value === 'string' || typeof value === 'number') {
      texts.push(String(value));
    } else if (typeof value === 'object' && levels > 1) {
      collectValues(value, levels - 1, texts);
    }
  }
}

/** Whether the event's title, address or arguments match. */
export function testContentMatching(event: Events.Event, regExp: RegExp, parsedTrace?: ParsedTrace): boolean {
  // All texts are joined into one string before matching, so ^ and $ refer to the ends of the
  // whole, not of each text. The style title always comes first.
  const texts = [eventStyle(event).title];
  if (hasOwnName(event)) {
    texts.push(nameForEntry(event));
  } else if (Events.isProfileCall(event)) {
    texts.push(parsedTrace ? getProfileCallFunctionName(parsedTrace.Samples, event) : event.callFrame.functionName);
  }
  const url = parsedTrace && getNonResolvedURL(event, parsedTrace);
  if (url) {
    texts.push(url);
  }
  if (getGetDebugModeEnabled()) {
    // Debug mode searches the event itself instead of just its arguments, so fields such as its
    // category and timestamp can match too.
    collectValues(event, 4, texts);
  } else {
    collectValues(event.args, 2, texts);
  }
  // Unlike `test`, `search` keeps no state in a global expression.
  return texts.join('|').search(regExp) !== -1;
}

// A quad is a list of eight numbers: x and y of its four corners.

export function quadWidth(quad: readonly number[]): number {
  // Length of the edge from the first corner to the second, which also holds for rotated quads:
  // corners (0, 0) and (30, 40) give 50.
  return Math.round(Math.hypot(quad[0] - quad[2], quad[1] - quad[3]));
}

export function quadHeight(quad: readonly number[]): number {
  // Length of the edge from the first corner to the fourth, whose x and y sit at indices 6 and 7.
  return Math.round(Math.hypot(quad[0] - quad[6], quad[1] - quad[7]));
}

// Markers

export interface TimelineMarkerStyle {
  title: string;
  color: string;
  dashStyle: number[];
  lineWidth: number;
  /** Runs over the whole height of the chart. */
  tall: boolean;
  lowPriority: boolean;
}

export function markerStyle(title: string, color: string, tall: boolean): TimelineMarkerStyle {
  return {title, color, tall, dashStyle: [6, 4], lineWidth: 0.5, lowPriority: false};
}

/**
 * Being listed here is also what makes a marker tall, so adding a name changes its height as well
 * as its colour.
 */
const TALL_MARKER_COLORS = new Map([
  ['navigationStart', 'var(--color-text-primary)'],
  ['FrameStartedLoading', 'green'],
  ['MarkDOMContent', 'var(--color-text-disabled)'],
  ['MarkLoad', 'var(--color-text-disabled)'],
  ['firstPaint', '#228847'],
  ['firstContentfulPaint', 'var(--sys-color-green-bright)'],
  ['largestContentfulPaint::Candidate', 'var(--sys-color-green)'],
]);

export function markerStyleForEvent(event: Events.Event): TimelineMarkerStyle {
  const title = eventTitle(event);
  // navigationStart is let through to the table even when it has a timing category. Any other mark
  // stays short, including one that page code happens to name firstPaint.
  if (isOwnTiming(event) && event.name !== 'navigationStart') {
    return markerStyle(title, event.cat === Events.Categories.Console ? 'purple' : 'orange', false);
  }
  const tallColor = TALL_MARKER_COLORS.get(event.name);
  return markerStyle(title, tallColor ?? (event.name === 'TimeStamp' ? 'orange' : 'grey'), tallColor !== undefined);
}

export function createEventDivider(event: Events.Event, zeroTime: Milli): HTMLElement {
  const divider = document.createElement('div');
  const {title, color, tall} = markerStyleForEvent(event);
  divider.className = 'resources-event-divider';
  // The time is relative to zeroTime: a ts of 5,250,000 with a zeroTime of 5000 is shown as 250
  // ms.
  divider.title = i18nString(UIStrings.sAtS, {PH1: title, PH2: millisToString(event.ts / 1000 - zeroTime)});
  if (tall) {
    divider.style.backgroundColor = color;
  }
  return divider;
}

/** @public */
export function isMarkerEvent(parsedTrace: ParsedTrace, event: Events.Event): boolean {
  if (event.name === 'TimeStamp' || event.name === 'navigationStart') {
    return true;
  }
  if (Events.isFirstPaint(event) || Events.isFirstContentfulPaint(event)) {
    // Subframes report paints too; only those of the main frame become markers.
    return event.args.frame === parsedTrace.Meta.mainFrameId;
  }
  if (Events.isMarkDOMContent(event) || Events.isMarkLoad(event) || Events.isLargestContentfulPaintCandidate(event)) {
    const data = event.args?.data;
    // isMainFrame is consulted only if isOutermostMainFrame is absent. An explicit false there
    // settles it, and an event without data is no marker.
    return Boolean(data?.isOutermostMainFrame ?? data?.isMainFrame);
  }
  return false;
}

export function timeStampForEventAdjustedForClosestNavigationIfPossible(
  event: Events.Event,
  parsedTrace?: ParsedTrace | null,
): Milli {
  // Without a trace there are no navigations to measure from, so the result is the raw timestamp
  // in milliseconds.
  if (!parsedTrace) {
    return event.ts / 1000;
  }
  const {traceBounds, navigationsByNavigationId, navigationsByFrameId} = parsedTrace.Meta;
  return (
    timeStampForEventAdjustedByClosestNavigation(event, traceBounds, navigationsByNavigationId, navigationsByFrameId) /
    1000
  );
}

// Input events

export interface EventDispatchTypeDescriptor {
  priority: number;
  color: string;
  eventTypes: string[];
}

/**
 * Built once when the module loads. `as const` keeps each row a tuple, so that the destructured
 * priority, colour and type list have their own types and split can be called on the last.
 */
const DISPATCH_DESCRIPTORS: readonly EventDispatchTypeDescriptor[] = (
  [
    [1, 'hsl(40,100%,80%)', 'mousemove mouseenter mouseleave mouseout mouseover'],
    [1, 'hsl(40,100%,80%)', 'pointerover pointerout pointerenter pointerleave pointermove'],
    [2, 'hsl(90,100%,40%)', 'wheel'],
    [3, 'hsl(40,100%,50%)', 'click mousedown mouseup'],
    [3, 'hsl(40,100%,50%)', 'touchstart touchend touchmove touchcancel'],
    [3, 'hsl(40,100%,50%)', 'pointerdown pointerup pointercancel gotpointercapture lostpointercapture'],
    [3, 'hsl(256,100%,75%)', 'keydown keyup keypress'],
  ] as const
).map(([priority, color, types]) => ({priority, color, eventTypes: types.split(' ')}));

/** @public */
export function eventDispatchDesciptors(): readonly EventDispatchTypeDescriptor[] {
  // Every caller gets the same array, so its descriptors must be treated as read-only.
  return DISPATCH_DESCRIPTORS;
}
