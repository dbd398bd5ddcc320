/*
 * Keeps what a user adds to one trace in step with what is drawn for it, and converts it to and
 * from its stored form. A map pairs annotation objects with overlay copies, both looked up by
 * identity, so callers must pass back the same objects. Changes made in code flow from annotation
 * to overlay, edits made on screen flow from overlay to annotation, and listeners hear of them
 * through one event type. Stored modifications are replayed during construction, before anyone can
 * listen, so restored overlays have to be read from the manager.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import {traceWindowFromMicroSeconds} from '#models/trace/helpers/Timing.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {Annotation, Breadcrumb, Modifications, SerializedAnnotations} from '#models/trace/types/File.ts';
import type {TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {Breadcrumbs, flattenBreadcrumbs} from '../components/Breadcrumbs.ts';
import {
  type EntriesLink,
  type EntryLabel,
  entriesForOverlay,
  type TimelineOverlay,
  type TimeRangeLabel,
} from '../overlays/OverlayRecords.ts';
import {EntriesFilter} from './EntriesFilter.ts';
import {EventsSerializer} from './EventsSerializer.ts';

export type AnnotationOverlay = EntryLabel | TimeRangeLabel | EntriesLink;

export interface AnnotationModifiedEvent {
  overlay: AnnotationOverlay;
  action: 'Add' | 'Remove' | 'UpdateLabel' | 'UpdateTimeRange' | 'UpdateLinkToEntry' | 'EnterLabelEditState';
}

export interface EventTypes {
  AnnotationModified: AnnotationModifiedEvent;
}

/**
 * Stored data may be damaged, so a value that isn't an array counts as empty instead of making the
 * loop over it throw.
 */
const listOf = <T>(list: readonly T[] | undefined): readonly T[] => (Array.isArray(list) ? list : []);

/**
 * Throws for missing, NaN or infinite bounds and for a window that ends before it begins: min 5
 * with max 3 fails, 5 with 5 passes. The result is rebuilt from the two bounds, so a stored range
 * that disagrees with them isn't carried over.
 */
function checkedWindow({min, max}: TraceWindowMicro): TraceWindowMicro {
  if (!(Number.isFinite(min) && Number.isFinite(max) && min <= max)) {
    throw new Error('Not a window of time');
  }
  return traceWindowFromMicroSeconds(min, max);
}

/** A damaged item is skipped; the others are restored. */
function restoreEach<T>(items: readonly T[] | undefined, warning: string, restore: (item: T) => void): void {
  let firstError: unknown;
  for (const item of listOf(items)) {
    try {
      restore(item);
    } catch (error) {
      // Keeping just the first failure gives one warning for a badly damaged list, not one per
      // item.
      firstError ??= error;
    }
  }
  if (firstError) {
    console.warn(warning, firstError);
  }
}

/**
 * Shared by the whole module, so at most one manager is active. Activating another replaces the
 * reference and leaves the former manager's annotations as they were.
 */
let activeManager: ModificationsManager | null = null;

/**
 * Everything that the user has added to one trace: annotations, hidden entries and breadcrumbs. It lives as long as the
 * trace, and has an overlay for each annotation.
 */
export class ModificationsManager extends ObjectWrapper<EventTypes> {
  readonly #trace: ParsedTrace;
  readonly #syntheticEvents: SyntheticEventsManager;
  readonly #entriesFilter: EntriesFilter;
  readonly #breadcrumbs: Breadcrumbs;
  readonly #overlays = new Map<Annotation, AnnotationOverlay>();
  readonly #annotationsHidden = Settings.instance().moduleSetting<boolean>('annotations-hidden');

  constructor(parsedTrace: ParsedTrace, syntheticEvents: SyntheticEventsManager, stored?: Modifications) {
    super();
    this.#trace = parsedTrace;
    this.#syntheticEvents = syntheticEvents;
    this.#entriesFilter = new EntriesFilter(parsedTrace);
    this.#breadcrumbs = new Breadcrumbs(parsedTrace.Meta.traceBounds);
    // The restoring code reads the annotation lists without checking that their container exists,
    // so it depends on this guard. It also uses the filter and the breadcrumbs, which must be set
    // up first.
    if (stored?.annotations) {
      this.#restore(stored);
    }
  }

  /** The manager of the trace on screen. */
  static activeManager(): ModificationsManager | null {
    return activeManager;
  }

  static reset(): void {
    activeManager = null;
  }

  /** Narrows the minimap and the charts to the active breadcrumb too. */
  activate(): void {
    activeManager = this;
    const options = {removeChildBreadcrumbs: false, updateVisibleWindow: true};
    this.#breadcrumbs.setActiveBreadcrumb(this.#breadcrumbs.activeBreadcrumb, options);
  }

  getEntriesFilter(): EntriesFilter {
    return this.#entriesFilter;
  }

  getTimelineBreadcrumbs(): Breadcrumbs {
    return this.#breadcrumbs;
  }

  // Annotations

  getAnnotations(): Annotation[] {
    // A copy, so that callers can remove annotations while they loop over it.
    return [...this.#overlays.keys()];
  }

  getOverlays(): AnnotationOverlay[] {
    return [...this.#overlays.values()];
  }

  getAnnotationByOverlay(overlay: TimelineOverlay): Annotation | null {
    return this.getAnnotations().find(annotation => this.#overlays.get(annotation) === overlay) ?? null;
  }

  /** The entry's label, and the links that begin or end at the entry. */
  annotationsForEntry(entry: Event): Annotation[] {
    return this.getAnnotations().filter(annotation =>
      entriesForOverlay(this.#overlays.get(annotation)!).includes(entry),
    );
  }

  /** In either direction. */
  linkAnnotationBetweenEntriesExists(a: Event, b: Event): boolean {
    // An entry that isn't the link's start must be its end, so the start is then the one to
    // compare. A link that has no end yet compares undefined with the entry and doesn't match.
    return this.annotationsForEntry(a).some(
      link => link.type === 'ENTRIES_LINK' && (link.entryFrom === a ? link.entryTo : link.entryFrom) === b,
    );
  }

  #announce(overlay: AnnotationOverlay, action: AnnotationModifiedEvent['action']): void {
    this.dispatchEventToListeners('AnnotationModified', {overlay, action});
  }

  /** If the entry already has a label, that label is opened for editing instead. */
  createAnnotation(annotation: Annotation, isFromFile = false): void {
    // Shows hidden annotations again, or the user wouldn't see the new label or link. Restoring
    // from a file leaves the setting alone, and so does a new time range until its overlay is
    // edited.
    if (!isFromFile && annotation.type !== 'TIME_RANGE') {
      this.#annotationsHidden.set(false);
    }
    const existing =
      annotation.type === 'ENTRY_LABEL' &&
      this.getAnnotations()
        .filter(other => other.type === 'ENTRY_LABEL')
        .find(({entry}) => entry === annotation.entry);
    // An entry has at most one label. The annotation passed in is dropped here and never enters
    // the map, so later calls with that object do nothing.
    if (existing) {
      const overlay = this.#overlays.get(existing)!;
      if (isFromFile) {
        // Earlier versions could give two calls the same key, or show one call as several.
        existing.label += `, ${annotation.label}`;
        // The overlay has its own copy of the label, so it needs the joined text too: "a" followed
        // by "b" gives "a, b" on both sides.
        Object.assign(overlay, {label: existing.label});
      } else {
        this.#announce(overlay, 'EnterLabelEditState');
      }
      return;
    }
    // A shallow copy: a field replaced on one side reaches the other when an update method copies
    // it, while the trace events themselves are shared.
    const overlay = annotation.type === 'TIME_RANGE' ? {...annotation, showDuration: true} : {...annotation};
    this.#overlays.set(annotation, overlay);
    this.#announce(overlay, 'Add');
  }

  removeAnnotation(annotation: Annotation): void {
    const overlay = this.#overlays.get(annotation);
    if (overlay) {
      // Removed before the event is sent, so that a listener that asks for the overlays no longer
      // gets this one.
      this.#overlays.delete(annotation);
      this.#announce(overlay, 'Remove');
    }
  }

  removeAnnotationOverlay(overlay: TimelineOverlay): void {
    const annotation = this.getAnnotationByOverlay(overlay);
    if (annotation) {
      this.removeAnnotation(annotation);
    }
  }

  deleteEntryAnnotations(entry: Event): void {
    for (const annotation of this.annotationsForEntry(entry)) {
      this.removeAnnotation(annotation);
    }
  }

  deleteEmptyRangeAnnotations(): void {
    for (const annotation of this.getAnnotations()) {
      if (annotation.type === 'TIME_RANGE' && !annotation.label) {
        this.removeAnnotation(annotation);
      }
    }
  }

  /** Passes a change of a time range or a link on to its overlay. */
  updateAnnotation(annotation: Exclude<Annotation, {type: 'ENTRY_LABEL'}>): void {
    const overlay = this.#overlays.get(annotation);
    if (overlay) {
      // Copies fields that are set to undefined too, which is how a link's overlay loses its end
      // again. The overlay's own showDuration isn't part of the annotation and survives.
      Object.assign(overlay, annotation);
      this.#announce(overlay, annotation.type === 'TIME_RANGE' ? 'UpdateTimeRange' : 'UpdateLinkToEntry');
    }
  }

  /** Takes over what the user has edited in an overlay. */
  updateAnnotationOverlay(overlay: TimelineOverlay): void {
    const annotation = this.getAnnotationByOverlay(overlay);
    if (!annotation) {
      return;
    }
    this.#annotationsHidden.set(false);
    if (annotation.type === 'ENTRIES_LINK' && overlay.type === 'ENTRIES_LINK') {
      // The state is all that a link takes over from its overlay, and no event is sent for it.
      annotation.state = overlay.state;
    } else if ('label' in annotation && 'label' in overlay) {
      annotation.label = overlay.label;
      this.#announce(overlay, 'UpdateLabel');
    }
  }

  // Files

  /** For a file that holds the raw events that `isSaved` accepts. */
  serialize(isSaved?: (event: Event) => boolean): Modifications {
    const serializer = new EventsSerializer(this.#trace, this.#syntheticEvents, isSaved);
    // Gives null for a missing entry as well as for one without a key, so callers need a single
    // check before they save.
    const keyOf = (entry?: Event): string | null => (entry ? serializer.keyForEvent(entry) : null);
    const keysOf = (entries: Iterable<Event>): string[] => Array.from(entries, keyOf).filter(key => key !== null);
    const annotations: SerializedAnnotations = {entryLabels: [], labelledTimeRanges: [], linksBetweenEntries: []};
    for (const annotation of this.#overlays.keys()) {
      if (annotation.type === 'TIME_RANGE') {
        annotations.labelledTimeRanges.push({bounds: annotation.bounds, label: annotation.label});
      } else if (annotation.type === 'ENTRY_LABEL') {
        const entry = keyOf(annotation.entry);
        if (entry) {
          annotations.entryLabels.push({entry, label: annotation.label});
        }
      } else {
        const [entryFrom, entryTo] = [keyOf(annotation.entryFrom), keyOf(annotation.entryTo)];
        // A link that still lacks its end, or has an end without a key, is left out, since half a
        // link couldn't be restored.
        if (entryFrom && entryTo) {
          annotations.linksBetweenEntries.push({entryFrom, entryTo});
        }
      }
    }
    return {
      entriesModifications: {
        hiddenEntries: keysOf(this.#entriesFilter.invisibleEntries()),
        expandableEntries: keysOf(this.#entriesFilter.expandableEntries()),
      },
      initialBreadcrumb: this.#breadcrumbs.initialBreadcrumb,
      annotations,
    };
  }

  #restore({initialBreadcrumb, entriesModifications, annotations}: Modifications): void {
    const breadcrumbs = this.#breadcrumbs;
    // The flattened list starts with the initial breadcrumb, which the constructor has already
    // made from the trace bounds, so it is skipped. The window is checked before anything is
    // attached: if the second of three children is damaged, the third is hung under the first.
    restoreEach(flattenBreadcrumbs(initialBreadcrumb).slice(1), 'Failed to apply stored breadcrumbs', ({window}) => {
      const child: Breadcrumb = {window: checkedWindow(window), child: null};
      // Must come before the active breadcrumb moves on, or the child would become its own child.
      breadcrumbs.activeBreadcrumb.child = child;
      breadcrumbs.activeBreadcrumb = child;
    });

    const serializer = new EventsSerializer(this.#trace, this.#syntheticEvents);
    const entryOf = (key: string): Event => serializer.eventForKey(key);
    // Both lists are resolved key by key, so a key whose lookup throws costs that one entry. A
    // missing list gives an empty one.
    const [hidden, expandable] = [entriesModifications?.hiddenEntries, entriesModifications?.expandableEntries].map(
      keys => {
        const entries: Event[] = [];
        restoreEach(keys, 'Failed to apply entriesFilter modifications', key => entries.push(entryOf(key)));
        return entries;
      },
    );
    this.#entriesFilter.setHiddenAndExpandableEntries(hidden, expandable);

    // The conversion runs inside the callback, so an error from a key lookup or a window check
    // skips that item alone. Passing true joins duplicate labels instead of opening them for
    // editing.
    const restore = <T>(items: readonly T[], annotationOf: (item: T) => Annotation): void =>
      restoreEach(items, 'Failed to apply stored annotations', item => this.createAnnotation(annotationOf(item), true));
    restore(annotations.entryLabels, ({entry, label}) => ({
      type: 'ENTRY_LABEL',
      entry: entryOf(entry),
      label: String(label ?? ''),
    }));
    // The label is forced to be a string: null becomes an empty one, and the number 42 becomes
    // "42".
    restore(annotations.labelledTimeRanges, ({bounds, label}) => ({
      type: 'TIME_RANGE',
      bounds: checkedWindow(bounds),
      label: String(label ?? ''),
    }));
    // The stored form has no state. Links are saved with both ends, so they come back as
    // connected.
    restore(annotations.linksBetweenEntries, ({entryFrom, entryTo}) => ({
      type: 'ENTRIES_LINK',
      state: 'connected',
      entryFrom: entryOf(entryFrom),
      entryTo: entryOf(entryTo),
    }));
  }
}
