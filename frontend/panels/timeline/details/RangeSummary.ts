/*
 * Puts a category breakdown next to the third-party table and feeds both from one setRange() call.
 * The table is the source of events and trace, so the two parts describe the same recording.
 */
import type {Milli} from '#models/trace/types/Timing.ts';
import {HBox} from '#ui/legacy/widget/Widget.ts';
import {CategorySummary} from '../components/TimelineSummary.ts';
import {categories} from '../TimelineUIUtils.ts';
import {ThirdPartyTreeView} from './ThirdPartyTreeView.ts';
import {statsForTimeRange} from './timeStats.ts';

/** Where the time of a range went: by category, and by first and third party. */
export class RangeSummary extends HBox {
  /** Also supplies the events for the category summary. */
  readonly thirdParties = new ThirdPartyTreeView();
  readonly #categories = new CategorySummary();

  constructor() {
    super();
    this.element.classList.add('timeline-range-summary');
    this.element.append(this.#categories);
    this.thirdParties.show(this.element);
  }

  setRange(start: Milli, end: Milli): void {
    const stats = statsForTimeRange(this.thirdParties.selectedEvents(), start, end);
    // Trace bounds are in microseconds, the range in milliseconds. A trace that starts at
    // 5,000,000 gives 5000, so a range start of 5250 is displayed as 250.
    const zero = (this.thirdParties.parsedTrace()?.Meta.traceBounds.min ?? 0) / 1000;
    // The total covers every category in the stats, including idle time, which is not listed. The
    // listed values can therefore add up to less.
    this.#categories.data = {
      rangeStart: start - zero,
      rangeEnd: end - zero,
      total: Object.values(stats).reduce((sum, time) => sum + time, 0),
      categories: Object.values(categories())
        .filter(({name}) => name !== 'idle' && stats[name])
        .map(category => ({value: stats[category.name]!, color: category.getCSSValue(), title: category.title}))
        .sort((a, b) => b.value - a.value),
    };
    this.thirdParties.setRange(start, end);
  }
}
