import {traceWindowFromMicroSeconds} from '#models/trace/helpers/Timing.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {Annotation, EntriesLinkAnnotation, TimeRangeAnnotation} from '#models/trace/types/File.ts';
import type {TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {ModificationsManager} from '../annotations/ModificationsManager.ts';
import {TimeRangeOverlay} from '../overlays/components/TimeRangeOverlay.ts';
import {isRangeSelection, selectionBounds, type TimelineSelection} from '../TimelineSelection.ts';
import type {TimelineViewDelegate} from '../TimelineViewDelegate.ts';

/** How far one press of an arrow key moves, as a share of the visible window. */
const KEY_STEP = 0.02;
const MODIFIER_KEYS = ['Shift', 'Alt', 'Control', 'Meta'];

const manager = (): ModificationsManager | null => ModificationsManager.activeManager();

/** While a range is adjusted, its own label has the focus. It is empty until the user goes on to name the range. */
function isTypingElsewhere(event: KeyboardEvent): boolean {
  const range = event.composedPath().find(node => node instanceof TimeRangeOverlay);
  return isEditing() && !range?.isUnnamed();
}

/** The annotations that the user is creating: a time range being adjusted, a link without an end. */
export class AnnotationFlows {
  readonly #delegate: Pick<TimelineViewDelegate, 'select'>;
  #range: TimeRangeAnnotation | null = null;
  #link: EntriesLinkAnnotation | null = null;
  #selection: TimelineSelection | null = null;

  constructor(delegate: Pick<TimelineViewDelegate, 'select'>) {
    this.#delegate = delegate;
  }

  /** Called before another trace is shown. */
  reset(): void {
    this.#cancelLink();
    manager()?.deleteEmptyRangeAnnotations();
    this.#range = null;
    this.#selection = null;
  }

  selectionChanged(selection: TimelineSelection | null): void {
    this.#selection = selection;
    if (!isRangeSelection(selection)) {
      manager()?.deleteEmptyRangeAnnotations();
      this.#range = null;
    }
    if (this.#link?.state === 'creation_not_started') {
      this.#cancelLink();
    }
  }

  #exists(annotation: Annotation | null): boolean {
    return annotation !== null && Boolean(manager()?.getAnnotations().includes(annotation));
  }

  // Time ranges

  /** Moves the range that is being adjusted, or begins a new one if that range has a label already. */
  selectRange(bounds: TraceWindowMicro): void {
    if (this.#range?.label || !this.#exists(this.#range)) {
      this.#range = null;
    }
    this.#setRange(bounds);
  }

  #setRange(bounds: TraceWindowMicro): void {
    this.#delegate.select({bounds});
    if (this.#range) {
      this.#range.bounds = bounds;
      manager()?.updateAnnotation(this.#range);
    } else {
      manager()?.deleteEmptyRangeAnnotations();
      this.#range = {type: 'TIME_RANGE', label: '', bounds};
      manager()?.createAnnotation(this.#range);
    }
  }

  /** Returns whether the key has been used. */
  #adjustRange({key, altKey}: KeyboardEvent): boolean {
    const window = BoundsManager.instance().state()?.micro.timelineTraceWindow;
    if (!window) {
      return false;
    }
    const step = window.range * KEY_STEP;
    if (!this.#range || !this.#exists(this.#range)) {
      this.#range = null;
      if (altKey && key === 'ArrowRight') {
        const start = this.#selection ? selectionBounds(this.#selection).min : window.min;
        this.#setRange(traceWindowFromMicroSeconds(start, start + step));
      }
      return this.#range !== null;
    }
    const {min, max} = this.#range.bounds;
    const adjusted = new Map<string, [number, number]>([
      ['ArrowRight', [min, Math.max(Math.min(max + step, window.max), max)]],
      ['ArrowLeft', [min, Math.max(max - step, min + 1)]],
      ['ArrowUp', [Math.min(min + step, max - 1), max]],
      ['ArrowDown', [Math.min(Math.max(min - step, window.min), min), max]],
    ]).get(key);
    if (adjusted) {
      this.#setRange(traceWindowFromMicroSeconds(...adjusted));
    } else if (!MODIFIER_KEYS.includes(key)) {
      this.#range = null;
    }
    return adjusted !== undefined;
  }

  // Labels and links

  addLabel(entry: Event, offersLink: boolean): void {
    manager()?.createAnnotation({type: 'ENTRY_LABEL', entry, label: ''});
    if (offersLink) {
      this.startLink(entry, 'creation_not_started');
    }
  }

  startLink(entryFrom: Event, state: EntriesLinkAnnotation['state'] = 'pending_to_event'): void {
    this.#cancelLink();
    this.#link = {type: 'ENTRIES_LINK', state, entryFrom};
    manager()?.createAnnotation(this.#link);
  }

  #cancelLink(): void {
    const link = this.#link;
    this.#link = null;
    if (link) {
      manager()?.removeAnnotation(link);
    }
  }

  #linkUnderWay(): EntriesLinkAnnotation | null {
    return this.#link?.state !== 'creation_not_started' && this.#exists(this.#link) ? this.#link : null;
  }

  entryHovered(entry: Event | null): void {
    const link = this.#linkUnderWay();
    if (
      !link ||
      (entry && (entry === link.entryFrom || manager()?.linkAnnotationBetweenEntriesExists(link.entryFrom, entry)))
    ) {
      return;
    }
    link.state = entry ? 'connected' : 'pending_to_event';
    link.entryTo = entry ?? undefined;
    manager()?.updateAnnotation(link);
  }

  /** Ends the link that is being created at the entry, or drops it without one. Links always lead forwards in time. */
  entryChosen(entry: Event | null): void {
    const link = this.#linkUnderWay();
    if (!link) {
      return;
    }
    this.entryHovered(entry);
    if (!entry || link.entryTo !== entry) {
      this.#cancelLink();
      return;
    }
    if (entry.ts < link.entryFrom.ts) {
      link.entryTo = link.entryFrom;
      link.entryFrom = entry;
      manager()?.updateAnnotation(link);
    }
    this.#link = null;
  }

  /** Must be called before the charts handle the key, since they use the arrow keys too. */
  onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'Escape' && this.#linkUnderWay()) {
      this.#cancelLink();
      event.consume(true);
    } else if (this.#link?.state === 'creation_not_started') {
      this.#cancelLink();
    }
    if (isTypingElsewhere(event)) {
      this.#range = null;
    } else if (this.#adjustRange(event)) {
      event.consume(true);
    }
  }
}
