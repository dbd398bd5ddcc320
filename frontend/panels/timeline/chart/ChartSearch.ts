/*
 * Runs a text search over the entries of both charts and steps through the matches. The expensive
 * pass over the whole trace is cached, and panning or zooming merely filters that cache by the
 * visible window. A new pattern or changed entries must therefore drop the cache before the
 * results are updated. The chosen match is remembered as an event, not as a position, because
 * positions shift with the window.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {eventIsInBounds} from '#models/trace/helpers/Timing.ts';
import {type CallFrame, type Event, isProfileCall} from '#models/trace/types/Events.ts';
import {BoundsManager} from '#services/trace_bounds/TraceBounds.ts';
import type {SearchableView, SearchConfig, SearchProvider} from '#ui/legacy/views/SearchableView.ts';
import {eventSelection} from '../TimelineSelection.ts';
import {testContentMatching} from '../TimelineUIUtils.ts';
import type {TimelineViewDelegate} from '../TimelineViewDelegate.ts';
import type {ChartDimmers} from './ChartDimmers.ts';
import {type Charts, locateEntry} from './Charts.ts';

/**
 * In milliseconds, counted from the latest window change.
 */
const REFRESH_DELAY = 100;

/** Finds entries of both charts in the visible window. */
export class ChartSearch implements SearchProvider {
  searchableView: SearchableView | null = null;
  readonly #charts: Charts;
  readonly #dimmers: ChartDimmers;
  readonly #delegate: Pick<TimelineViewDelegate, 'select'>;
  #trace: ParsedTrace | null = null;
  #regex: RegExp | null = null;
  /** All matches of the trace by start time, so that panning only has to filter them. */
  #allMatches: Event[] | null = null;
  #results: Event[] = [];
  #selected: Event | null = null;
  #refreshTimer?: number;

  constructor(charts: Charts, dimmers: ChartDimmers, delegate: Pick<TimelineViewDelegate, 'select'>) {
    this.#charts = charts;
    this.#dimmers = dimmers;
    this.#delegate = delegate;
  }

  /** Call it also when the entries of the same trace have changed. */
  setTrace(trace: ParsedTrace | null): void {
    this.#trace = trace;
    this.#allMatches = null;
    this.updateSearchResults(false);
  }

  windowChanged(): void {
    // Restarts the wait with each change, so a continuous pan leads to one update after it has
    // paused.
    clearTimeout(this.#refreshTimer);
    if (this.#regex) {
      this.#refreshTimer = window.setTimeout(() => this.updateSearchResults(false), REFRESH_DELAY);
    }
  }

  supportsCaseSensitiveSearch(): boolean {
    return true;
  }

  supportsRegexSearch(): boolean {
    return true;
  }

  performSearch(config: SearchConfig, shouldJump: boolean, jumpBackwards = false): void {
    this.#regex = config.toSearchRegex().regex;
    this.#allMatches = null;
    this.updateSearchResults(shouldJump, jumpBackwards);
  }

  onSearchCanceled(): void {
    // Without a pattern, the update below takes its clearing branch, which drops the results, the
    // selection and the dimming. It doesn't touch the popover, hence the separate call.
    this.#regex = null;
    this.#allMatches = null;
    this.updateSearchResults(false);
    this.#showPopover(null);
  }

  jumpToNextSearchResult(): void {
    this.#selectResult(this.#selectedIndex() + 1);
  }

  jumpToPreviousSearchResult(): void {
    // With nothing selected the index is -1, which is raised to 0 so that the step back gives -1,
    // the last match. Without that it would give -2, the last but one.
    this.#selectResult(Math.max(this.#selectedIndex(), 0) - 1);
  }

  #selectedIndex(): number {
    // Also -1 when the selected match has left the window. The selection is kept, so it gets a
    // position again once the window returns to it.
    return this.#selected ? this.#results.indexOf(this.#selected) : -1;
  }

  #findAll(trace: ParsedTrace, regex: RegExp): Event[] {
    // Profile calls that share a call frame object are tested once, and the answer is reused for
    // the others.
    const byFrame = new Map<CallFrame, boolean>();
    const test = (event: Event): boolean => testContentMatching(event, regex, trace);
    const accept = (event: Event): boolean =>
      isProfileCall(event) ? getWithDefault(byFrame, event.callFrame, () => test(event)) : test(event);
    // The sort is needed because the charts are searched one after the other. Filtering keeps this
    // order, so next and previous follow start times across both charts.
    return [this.#charts.main, this.#charts.network]
      .flatMap(({provider}) =>
        provider.search(trace.Meta.traceBounds, accept).map(index => provider.eventByIndex(index)!),
      )
      .sort((a, b) => a.ts - b.ts);
  }

  updateSearchResults(shouldJump: boolean, jumpBackwards = false): void {
    const window = BoundsManager.instance().state()?.micro.timelineTraceWindow;
    if (!window || !this.#trace || !this.#regex) {
      this.#results = [];
      this.#selected = null;
      this.#dimmers.set('search', null);
      return;
    }
    this.#allMatches ??= this.#findAll(this.#trace, this.#regex);
    this.#results = this.#allMatches.filter(event => eventIsInBounds(event, window));
    this.searchableView?.updateSearchMatchesCount(this.#results.length);
    if (experiments.isEnabled('timeline-dim-unrelated-events')) {
      this.#dimmers.set('search', {events: this.#results});
    }
    const index = this.#selectedIndex();
    if (shouldJump) {
      // A selected match that is still in the window is selected again, not stepped past.
      // Otherwise a forward search starts at 0, and a backward one passes -1 on, which wraps to
      // the last match.
      this.#selectResult(index === -1 && !jumpBackwards ? 0 : index);
    } else if (index !== -1) {
      this.searchableView?.updateCurrentMatchIndex(index);
    }
  }

  /** Wraps around at both ends. */
  #selectResult(position: number): void {
    const count = this.#results.length;
    // Adding the count once is enough, since positions start at -1: with 5 matches, -1 gives 4 and
    // 5 gives 0. With no matches the remainder is NaN, so the lookup finds nothing and the
    // selection becomes null.
    const index = (position + count) % count;
    this.#selected = this.#results[index] ?? null;
    if (this.#selected) {
      this.searchableView?.updateCurrentMatchIndex(index);
      this.#delegate.select(eventSelection(this.#selected));
    }
    this.#showPopover(this.#selected);
  }

  #showPopover(event: Event | null): void {
    // Both charts share the popover element, so both hide it before one of them shows it.
    this.#charts.main.chart.showPopoverForSearchResult(-1);
    this.#charts.network.chart.showPopoverForSearchResult(-1);
    // Null if there is no event or its chart doesn't show it; the popover then stays hidden.
    const place = event && locateEntry(this.#charts, event);
    place?.chart.showPopoverForSearchResult(place.index);
  }
}
