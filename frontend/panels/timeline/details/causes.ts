/*
 * Adds the causes of one trace event to a details helper that the caller supplies, so the results
 * appear as sections and rows and not as a return value. The work goes from the event's own stack
 * to its initiator, then to the events that it initiated, and ends with its invalidations; a part
 * without data adds nothing. The invalidations come last because they may have to wait for DOM
 * nodes from the backend, while the rest is appended synchronously. Links are handed out at once
 * as elements that can go straight into a row.
 */
import {getApplicableRegisteredlinkifiers, Linkifier as ObjectLinkifier} from '#core/common/registration/Linkifier.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {simpleSelector} from '#core/sdk/dom/nodeTexts.ts';
import {domNodesForMultipleBackendNodeIds} from '#models/trace/extras/FetchNodes.ts';
import * as StackTraceForEvent from '#models/trace/extras/StackTraceForEvent.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {eventIsInBounds} from '#models/trace/helpers/Timing.ts';
import {getZeroIndexedStackTraceForEvent} from '#models/trace/helpers/Trace.ts';
import type {Event, InvalidationTrackingEvent} from '#models/trace/types/Events.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ModificationsManager} from '../annotations/ModificationsManager.ts';
import {generateInvalidationsList} from '../components/DetailsView.ts';
import {EventReferenceClick} from '../components/EventRef.ts';
import {recordingIsFresh} from '../FreshRecording.ts';
import {eventTitle} from '../TimelineUIUtils.ts';
import type {TimelineDetailsContentHelper} from './TimelineDetailsContentHelper.ts';

// Why an event took place: the stack that it ran under, what initiated it, and what had been invalidated.

const UIStrings = {
  stackTrace: 'Stack trace',
  initiatorStackTrace: 'Initiator stack trace',
  timerInstalled: 'Timer installed',
  animationFrameRequested: 'Animation frame requested',
  idleCallbackRequested: 'Idle callback requested',
  firstInvalidated: 'First invalidated',
  recalculationForced: 'Recalculation forced',
  firstLayoutInvalidation: 'First layout invalidation',
  layoutForced: 'Layout forced',
  initiatedBy: 'Initiated by',
  pendingFor: 'Pending for',
  initiatorFor: 'Initiator for',
  invalidations: 'Invalidations ({PH1} total)',
  entryIsHidden: '(entry is hidden)',
  outsideBreadcrumbRange: '(outside of the breadcrumb range)',
  unknownNode: '[ unknown node ]',
  sAtS: '{PH1} at {PH2}',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/causes', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Keyed by event name, with raw strings that are localized where they are used. The `stack` title
 * applies just to the recorded fallback stack: a Layout that falls back to its own frames shows
 * them under "Layout forced", and the frames of its initiator under "First layout invalidation".
 */
const SECTION_TITLES = new Map<string, {initiator: string; stack?: string}>([
  ['TimerFire', {initiator: UIStrings.timerInstalled}],
  ['FireAnimationFrame', {initiator: UIStrings.animationFrameRequested}],
  ['FireIdleCallback', {initiator: UIStrings.idleCallbackRequested}],
  ['UpdateLayoutTree', {initiator: UIStrings.firstInvalidated, stack: UIStrings.recalculationForced}],
  ['Layout', {initiator: UIStrings.firstLayoutInvalidation, stack: UIStrings.layoutForced}],
]);

/** Runs the action on a click and on Enter. */
export function makeLink(element: HTMLElement, action: () => void): void {
  ARIAUtils.markAsLink(element);
  // A span takes no keyboard focus by itself, so without this the Enter handler would never get a
  // key press.
  element.tabIndex = 0;
  element.addEventListener('click', action);
  element.addEventListener('keydown', event => {
    if (event.key === 'Enter') {
      event.consume(true);
      action();
    }
  });
}

/** Selects the entry. One outside the breadcrumb can't be shown, and gets a plain text. */
export function createEntryLink(entry: Event): HTMLElement {
  const link = document.createElement('span');
  const bounds = BoundsManager.instance().state()?.micro.minimapTraceBounds;
  if (!bounds) {
    console.error('Tried to link to an entry without any traceBoundsState. This should never happen.');
    return link;
  }
  const isInRange = eventIsInBounds(entry, bounds);
  // With no active manager this is undefined, and the entry counts as visible.
  const isHidden = ModificationsManager.activeManager()?.getEntriesFilter().entryIsInvisible(entry);
  // Hidden wins when both apply. Being hidden changes the text alone, as the link below depends on
  // the range: an entry that is hidden and out of range reads "(entry is hidden)" and can't be
  // clicked.
  const note = isHidden ? UIStrings.entryIsHidden : !isInRange && UIStrings.outsideBreadcrumbRange;
  link.textContent = note ? `${eventTitle(entry)} ${i18nString(note)}` : eventTitle(entry);
  if (isInRange) {
    link.className = 'timeline-link';
    makeLink(link, () => link.dispatchEvent(new EventReferenceClick(entry)));
  }
  return link;
}

/** Names the node at once, and becomes a link on pages that have a panel for it. */
export function createNodeLink(node: DOMNode): HTMLElement {
  const element = document.createElement('span');
  element.textContent = simpleSelector(node);
  if (getApplicableRegisteredlinkifiers(node).length) {
    // The selector is a placeholder until the promise resolves, so the text of the element may
    // change after the caller has it.
    void ObjectLinkifier.linkify(node).then(link => element.replaceChildren(link));
  }
  return element;
}

async function appendInvalidations(
  invalidations: readonly InvalidationTrackingEvent[],
  rows: TimelineDetailsContentHelper,
  trace: ParsedTrace,
): Promise<void> {
  const {groupedByReason, backendNodeIds} = generateInvalidationsList(invalidations);
  // The ids in a file stand for other nodes in the page that is open now.
  const nodes = recordingIsFresh(trace) ? await domNodesForMultipleBackendNodeIds(trace, [...backendNodeIds]) : null;
  for (const [reason, events] of groupedByReason) {
    const seen = new Set<string>();
    for (const event of events) {
      const {nodeId, nodeName} = event.args.data;
      const node = nodes?.get(nodeId);
      // Without a live node the recorded name has to do. An empty name also ends up as the unknown
      // text, because of `||`.
      const name = node ? createNodeLink(node) : new Text(nodeName || i18nString(UIStrings.unknownNode));
      const [frame] = getZeroIndexedStackTraceForEvent(event) ?? [];
      // Rows are equal when they read the same, whatever their node ids: two invalidations of "A"
      // without a stack both give ["A",null,null,null] and share a row. The text is read before a
      // node link can swap its content, so it is still the plain selector. Since `seen` starts
      // anew for each reason, a node can come back under another one.
      const key = JSON.stringify([name.textContent, frame?.url, frame?.lineNumber, frame?.columnNumber]);
      if (!seen.has(key)) {
        seen.add(key);
        const location = frame && rows.linkifier?.maybeLinkifyConsoleCallFrame(rows.target, frame, {tabStop: true});
        rows.appendElementRow(
          reason,
          location ? i18n.getFormatLocalizedString(str_, UIStrings.sAtS, {PH1: name, PH2: location}) : name,
        );
      }
    }
  }
}

export async function generateCauses(
  event: Event,
  rows: TimelineDetailsContentHelper,
  trace: ParsedTrace,
): Promise<void> {
  const titles = SECTION_TITLES.get(event.name);
  const appendRecordedStack = (of: Event, title: string): void => {
    const callFrames = getZeroIndexedStackTraceForEvent(of);
    if (callFrames?.length) {
      rows.addSection(i18nString(title));
      rows.createChildStackTraceElement({callFrames});
    }
  };

  const isMobileRuntime = experiments.isEnabled('react-native-specific-ui');
  const stack = (isMobileRuntime ? StackTraceForEvent.getForReactNative : StackTraceForEvent.get)(event, trace);
  // A stack without frames of its own is still worth a section if it has a parent.
  if (stack?.callFrames?.length || stack?.parent) {
    rows.addSection(i18nString(UIStrings.stackTrace));
    rows.createChildStackTraceElement(stack);
  } else if (!isMobileRuntime && !stack) {
    // Needs the lookup to have found no stack at all; one that exists but is empty adds no
    // section.
    appendRecordedStack(event, titles?.stack ?? UIStrings.stackTrace);
  }

  const initiator = trace.Initiators.eventToInitiator.get(event);
  if (initiator) {
    appendRecordedStack(initiator, titles?.initiator ?? UIStrings.initiatorStackTrace);
    rows.appendElementRow(i18nString(UIStrings.initiatedBy), createEntryLink(initiator));
    // Measured from start to start. Timestamps are in microseconds, so an initiator at 1000 and an
    // event at 4500 give 3.5 ms.
    rows.appendTextRow(i18nString(UIStrings.pendingFor), preciseMillisToString((event.ts - initiator.ts) / 1000, 1));
  }
  const initiated = trace.Initiators.initiatorToEvents.get(event);
  if (initiated?.length) {
    const links = document.createElement('span');
    for (const entry of initiated) {
      // The arguments are evaluated before anything is appended, so the first link gets no space
      // in front.
      links.append(links.hasChildNodes() ? ' ' : '', createEntryLink(entry));
    }
    rows.appendElementRow(i18nString(UIStrings.initiatorFor), links);
  }

  const invalidations = trace.Invalidations.invalidationsForEvent.get(event);
  if (invalidations?.length) {
    // The total has a count of its own and can exceed the number of rows, which merge duplicates.
    rows.addSection(
      i18nString(UIStrings.invalidations, {PH1: trace.Invalidations.invalidationCountForEvent.get(event) ?? 0}),
    );
    await appendInvalidations(invalidations, rows, trace);
  }
}
