/*
 * Answers questions about annotations for the rest of the timeline: which entries they touch,
 * which time they cover, and what a screen reader should say when they change. The functions hold
 * no state. The texts depend on the kind of overlay and on the action, and null means that there
 * is nothing to say.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {formatMicroSecondsAsMillisFixed} from '#core/i18n/TimeUtilities.ts';
import {traceWindowFromMicroSeconds} from '#models/trace/helpers/Timing.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {Annotation} from '#models/trace/types/File.ts';
import type {TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import {nameForEntry} from '../utils/EntryName.ts';
import type {AnnotationModifiedEvent, AnnotationOverlay} from './ModificationsManager.ts';

const UIStrings = {
  entryLabel: 'entry label',
  timeRange: 'time range',
  entriesLink: 'link between entries',
  srAnnotationAdded: 'The {PH1} annotation has been added',
  srAnnotationRemoved: 'The {PH1} annotation has been removed',
  srLabelTextUpdated: 'Label updated to {PH1}',
  srTimeRangeBoundsUpdated: 'Time range updated, from {PH1} to {PH2}',
  srEntriesLinked: 'The link now leads from {PH1} to {PH2}',
  srEnterLabelEditMode: 'Editing the label',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/annotations/AnnotationHelpers', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * In microseconds. Stands in for an absent or zero duration, so that the window of an instant
 * event has some width: a start of 5000 gives 5000 to 6000.
 */
const INSTANT_DURATION = 1000;

export function getAnnotationEntries(annotation: Annotation): Event[] {
  if (annotation.type === 'ENTRIES_LINK') {
    return annotation.entryTo ? [annotation.entryFrom, annotation.entryTo] : [annotation.entryFrom];
  }
  return annotation.type === 'ENTRY_LABEL' ? [annotation.entry] : [];
}

/** Null for a link without an end. */
export function getAnnotationWindow(annotation: Annotation): TraceWindowMicro | null {
  if (annotation.type === 'TIME_RANGE') {
    return annotation.bounds;
  }
  if (annotation.type === 'ENTRIES_LINK' && !annotation.entryTo) {
    return null;
  }
  const entries = getAnnotationEntries(annotation);
  // The window starts with the first entry, but either may end last. A link from an entry at 100
  // lasting 500 to one at 200 lasting 100 ends at 600, not at 300.
  return traceWindowFromMicroSeconds(
    entries[0].ts,
    Math.max(...entries.map(({ts, dur}) => ts + (dur || INSTANT_DURATION))),
  );
}

/** A link whose creation has not started is not announced. */
function describe(overlay: AnnotationOverlay): string | null {
  if (overlay.type === 'ENTRIES_LINK') {
    return overlay.state === 'creation_not_started' ? null : i18nString(UIStrings.entriesLink);
  }
  return i18nString(overlay.type === 'ENTRY_LABEL' ? UIStrings.entryLabel : UIStrings.timeRange);
}

export function ariaAnnouncementForModifiedEvent({overlay, action}: AnnotationModifiedEvent): string | null {
  if (action === 'Add' || action === 'Remove') {
    const PH1 = describe(overlay);
    // A null description passes straight through as the result.
    return PH1 && i18nString(action === 'Add' ? UIStrings.srAnnotationAdded : UIStrings.srAnnotationRemoved, {PH1});
  }
  if (action === 'EnterLabelEditState') {
    return i18nString(UIStrings.srEnterLabelEditMode);
  }
  // Says nothing until the link has its end.
  if (overlay.type === 'ENTRIES_LINK') {
    const {entryFrom, entryTo} = overlay;
    return entryTo
      ? i18nString(UIStrings.srEntriesLinked, {PH1: nameForEntry(entryFrom), PH2: nameForEntry(entryTo)})
      : null;
  }
  if (overlay.type === 'TIME_RANGE' && action === 'UpdateTimeRange') {
    // Bounds are absolute trace times, but users read times from the start of the trace. With a
    // start of 1000000, a bound of 1250000 is announced as 250 milliseconds.
    const start = BoundsManager.instance().state()?.micro.entireTraceBounds.min ?? 0;
    const [PH1, PH2] = [overlay.bounds.min, overlay.bounds.max].map(time =>
      formatMicroSecondsAsMillisFixed(time - start),
    );
    return i18nString(UIStrings.srTimeRangeBoundsUpdated, {PH1, PH2});
  }
  // Labels of entries and other changes to time ranges end up here. An empty label is not
  // announced.
  return overlay.label ? i18nString(UIStrings.srLabelTextUpdated, {PH1: overlay.label}) : null;
}
