/*
 * Holds the data of a flame chart that is still growing and answers the chart's questions about
 * it. Levels, start times and durations are parallel arrays that change in place, so one index is
 * valid in all of them and in `#entries`. A live entry is stretched to the end of the axis by each
 * `updateLiveEntries` until `completeEvent` fixes its duration. The time bounds belong to the
 * caller and are only read here, so they must be moved before the live entries are updated.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {preciseSecondsToString} from '#core/i18n/TimeUtilities.ts';
import {FlameChartTimelineData} from '#ui/legacy/components/perf_ui/FlameChartTimelineData.ts';
import type {FlameChartDataProvider} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';
import {DEFAULT_FONT_SIZE, getFontFamilyForCanvas} from '#ui/legacy/components/perf_ui/Font.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import type {TimeWindowBounds} from './TimeWindowBounds.ts';

const UIStrings = {
  nameS: 'Name: {PH1}',
  timeS: 'Time: {PH1}',
  /** @example {1.50s} PH1 @example {2.75s} PH2 */
  durationSS: 'Duration: {PH1} - {PH2}',
  durationSLive: 'Duration: {PH1} - LIVE!',
} as const;
const str_ = i18n.registerUIStrings('panels/media/LiveFlameChartProvider', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const ROW_HEIGHT = 20;

export interface PlaybackChartEntry {
  title: string;
  level: number;
  startTime: number;
  /** The name of a colour token. */
  color: string;
}

const themeColor = (token: string): string => ThemeSupport.instance().getComputedValue(token);

/**
 * Takes milliseconds, so 1500 is formatted as 1.5 seconds.
 */
const formatTime = (time: number, decimals = 2): string => preciseSecondsToString(time / 1000, decimals);

/**
 * Entries that stay open until `completeEvent`. Open entries reach to the end of the axis. An entry is identified by
 * its index.
 */
export class LiveFlameChartProvider implements FlameChartDataProvider {
  readonly #bounds: TimeWindowBounds;
  readonly #entries: PlaybackChartEntry[] = [];
  readonly #liveEntries = new Set<number>();
  readonly #levels: number[] = [];
  readonly #startTimes: number[] = [];
  readonly #durations: number[] = [];
  /**
   * Receives the arrays themselves, so entries must be added to these same arrays and to all three
   * of them together.
   */
  readonly #data = new FlameChartTimelineData(this.#levels, this.#durations, this.#startTimes, []);
  /** How many levels the groups occupy. */
  #maxLevel = 0;

  constructor(bounds: TimeWindowBounds) {
    this.#bounds = bounds;
  }

  /**
   * Groups are stacked in the order of the calls: one with 2 levels and then one with 3 begin at
   * levels 0 and 2, and `#maxLevel` ends at 5. The level of an entry counts from the top of the
   * chart, not from its group.
   */
  addGroup(name: string, levels: number): void {
    this.#data.groups.push({
      name,
      startLevel: this.#maxLevel,
      expanded: true,
      selectable: false,
      style: {
        height: ROW_HEIGHT,
        padding: 2,
        collapsible: false,
        font: this.entryFont(),
        // The colours are getters, so they are looked up at each access and follow a change of
        // theme without new groups.
        get color() {
          return themeColor('--sys-color-on-surface');
        },
        get backgroundColor() {
          return themeColor('--sys-color-neutral-container');
        },
        nestingLevel: 0,
        itemsHeight: ROW_HEIGHT,
        shareHeaderLine: false,
        useFirstLineForOverview: false,
        useDecoratorsForOverview: false,
      },
    });
    this.#maxLevel += levels;
  }

  /** The entry stays open until `completeEvent`. */
  startEvent(entry: PlaybackChartEntry): number {
    // Negative if the entry starts after the present end of the axis: with an end of 5000 and a
    // start of 6000 it is -1000, until the caller moves the end and updates the live entries.
    const id = this.#add(entry, this.#bounds.max - entry.startTime);
    this.#liveEntries.add(id);
    return id;
  }

  addMarker(entry: PlaybackChartEntry): void {
    // NaN stands for "no duration"; the popover uses it to tell a marker from an event of length
    // 0.
    this.#add(entry, NaN);
  }

  #add(entry: PlaybackChartEntry, duration: number): number {
    this.#levels.push(entry.level);
    this.#startTimes.push(entry.startTime);
    this.#durations.push(duration);
    // `push` returns the new length, so one less is the index of the entry.
    return this.#entries.push(entry) - 1;
  }

  completeEvent(id: number, endTime: number): void {
    // Were it still live, the next update would stretch it to the end of the axis again.
    this.#liveEntries.delete(id);
    this.#durations[id] = endTime - this.#startTimes[id];
  }

  updateLiveEntries(): void {
    for (const id of this.#liveEntries) {
      this.#durations[id] = this.#bounds.max - this.#startTimes[id];
    }
  }

  // What the chart asks

  hasTrackConfigurationMode(): boolean {
    return false;
  }

  maxStackDepth(): number {
    return this.#maxLevel + 1;
  }

  timelineData(): FlameChartTimelineData {
    return this.#data;
  }

  minimumBoundary(): number {
    return this.#bounds.min;
  }

  totalTime(): number {
    return this.#bounds.max;
  }

  entryColor(id: number): string {
    return themeColor(this.#entries[id].color);
  }

  textColor(): string {
    return themeColor('--sys-color-surface');
  }

  entryTitle(id: number): string {
    return this.#entries[id].title;
  }

  entryFont(): string {
    return `${DEFAULT_FONT_SIZE} ${getFontFamilyForCanvas()}`;
  }

  decorateEntry(): boolean {
    return false;
  }

  forceDecoration(): boolean {
    return false;
  }

  canJumpToEntry(): boolean {
    return false;
  }

  preparePopoverElement(id: number): Element {
    const {title, startTime} = this.#entries[id];
    const duration = this.#durations[id];
    const start = formatTime(startTime);
    const element = document.createElement('div');
    element.createChild('div').textContent = i18nString(UIStrings.nameS, {PH1: title});
    // The live test comes first, because an open entry also has a number as its duration, which
    // would otherwise be shown as final.
    element.createChild('div').textContent = this.#liveEntries.has(id)
      ? i18nString(UIStrings.durationSLive, {PH1: start})
      : Number.isNaN(duration)
        ? i18nString(UIStrings.timeS, {PH1: start})
        : i18nString(UIStrings.durationSS, {PH1: start, PH2: formatTime(startTime + duration)});
    return element;
  }

  /** With as many decimals as the visible window needs. */
  formatValue(time: number): string {
    const {range} = this.#bounds;
    // A window of 2000 ms gets two decimals, one of 10,000 ms gets one, and one of 60,000 ms shows
    // whole seconds.
    return formatTime(time, range < 2800 ? 2 : range < 30_000 ? 1 : 0);
  }
}
