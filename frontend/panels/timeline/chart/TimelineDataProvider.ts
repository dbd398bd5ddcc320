import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {preciseMillisToString} from '#core/i18n/TimeUtilities.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Event, NavigationStart} from '#models/trace/types/Events.ts';
import type {Milli, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import type {FlameChartTimelineData} from '#ui/legacy/components/perf_ui/FlameChartTimelineData.ts';
import {DEFAULT_FONT_SIZE, getFontFamilyForCanvas} from '#ui/legacy/components/perf_ui/Font.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {ModificationsManager} from '../annotations/ModificationsManager.ts';
import {timingsForOverlayEntry} from '../overlays/OverlayRecords.ts';
import {arrowsForPairs, initiatorPairsToDraw} from '../tracks/Initiators.ts';
import type {EntityMapper} from '../utils/EntityMapper.ts';
import popoverStyles from './timelineFlamechartPopover.css?inline';

/** The chart's length for a trace of length 0. */
const DEFAULT_SPAN: Milli = 1000;
/** Up to this many lookups use a plain search. More than that make an index of all entries worthwhile. */
const MAX_PLAIN_SEARCHES = 32;

export interface EventTypes {
  /** There are other entries, or they have other indexes. */
  DataChanged: undefined;
  /** The same entries look different. */
  RedrawNeeded: undefined;
  FlameChartItemHovered: Event | null;
}

export function createPopover(): {element: HTMLElement; content: HTMLElement} {
  const element = document.createElement('div');
  const root = createShadowRootWithCoreStyles(element, {cssFile: popoverStyles});
  return {element, content: root.createChild('div', 'timeline-flamechart-popover')};
}

/** What the providers of the main and of the network chart share: a trace, and an event of it for each entry. */
export abstract class TimelineDataProvider extends ObjectWrapper<EventTypes> {
  protected trace: ParsedTrace | null = null;
  protected entityMapper: EntityMapper | null = null;
  protected data: FlameChartTimelineData | null = null;
  protected entryData: Event[] = [];
  #indexes = new Map<Event, number | null>();
  #hasAllIndexes = false;

  /** Fills `entryData` too. */
  protected abstract buildData(trace: ParsedTrace): FlameChartTimelineData;

  setModel(trace: ParsedTrace | null, entityMapper: EntityMapper | null): void {
    this.trace = trace;
    this.entityMapper = entityMapper;
    this.dropData();
  }

  protected dropData(): void {
    this.data = null;
    this.entryData = [];
    this.#indexes = new Map();
    this.#hasAllIndexes = false;
  }

  timelineData(): FlameChartTimelineData | null {
    this.data ??= this.trace && this.buildData(this.trace);
    return this.data;
  }

  minimumBoundary(): Milli {
    return (this.trace?.Meta.traceBounds.min ?? 0) / 1000;
  }

  totalTime(): Milli {
    return this.trace ? this.trace.Meta.traceBounds.range / 1000 || DEFAULT_SPAN : 0;
  }

  formatValue(value: number, precision?: number): string {
    return preciseMillisToString(value, precision);
  }

  mainFrameNavigationStartEvents(): readonly NavigationStart[] {
    return this.trace?.Meta.mainFrameNavigations ?? [];
  }

  entryFont(): string {
    return `${DEFAULT_FONT_SIZE} ${getFontFamilyForCanvas()}`;
  }

  canJumpToEntry(): boolean {
    return false;
  }

  // Events and indexes

  eventByIndex(index: number): Event | null {
    return this.entryData[index] ?? null;
  }

  /** Null for an event that the chart doesn't show. */
  indexForEvent(event: Event): number | null {
    this.timelineData();
    if (!this.#hasAllIndexes && !this.#indexes.has(event)) {
      if (this.#indexes.size < MAX_PLAIN_SEARCHES) {
        const index = this.entryData.indexOf(event);
        this.#indexes.set(event, index === -1 ? null : index);
      } else {
        this.entryData.forEach((entry, index) => void this.#indexes.set(entry, index));
        this.#hasAllIndexes = true;
      }
    }
    return this.#indexes.get(event) ?? null;
  }

  /** The indexes of the entries in the window that the filter accepts. */
  search(window: TraceWindowMicro, accept?: (event: Event) => boolean): number[] {
    this.timelineData();
    const indexes = [];
    for (const [index, event] of this.entryData.entries()) {
      const {startTime, endTime} = timingsForOverlayEntry(event);
      if (startTime <= window.max && endTime >= window.min && this.isSearchable(index) && (accept?.(event) ?? true)) {
        indexes.push(index);
      }
    }
    return indexes;
  }

  protected isSearchable(_index: number): boolean {
    return true;
  }

  /** Draws the arrows of this entry; -1 removes all arrows. */
  buildFlowForInitiator(index: number): void {
    const data = this.timelineData();
    const event = this.eventByIndex(index);
    data?.resetFlowData();
    if (data && event && this.trace) {
      const filter = ModificationsManager.activeManager()?.getEntriesFilter();
      const pairs = initiatorPairsToDraw(this.trace, event, filter?.invisibleEntries(), filter?.expandableEntries());
      data.initiatorsData = arrowsForPairs(pairs, other => this.indexForEvent(other));
    }
  }

  // Annotations

  entryHasAnnotations(index: number): boolean {
    return Boolean(ModificationsManager.activeManager()?.annotationsForEntry(this.entryData[index]).length);
  }

  deleteAnnotationsForEntry(index: number): void {
    ModificationsManager.activeManager()?.deleteEntryAnnotations(this.entryData[index]);
  }
}
