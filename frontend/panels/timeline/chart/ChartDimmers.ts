import type {Event} from '#models/trace/types/Events.ts';
import type {TimelineViewDelegate} from '../TimelineViewDelegate.ts';
import type {Charts} from './Charts.ts';

/** Only the first dimmer that is set applies. */
const PRECEDENCE = ['search', 'hoveredRow', 'clickedRow', 'overlays', 'performanceIssue', 'thirdParties'] as const;
export type DimmerName = (typeof PRECEDENCE)[number];

export interface Dimmer {
  events: readonly Event[];
  /** Dims the events themselves instead of all others. */
  inclusive?: boolean;
  /** Which of the undimmed entries get an outline. */
  outline?: boolean | readonly Event[];
}

/** The reasons for which entries of the charts are dimmed. */
export class ChartDimmers {
  readonly #charts: Charts;
  readonly #delegate: Pick<TimelineViewDelegate, 'set3PCheckboxDisabled'>;
  readonly #dimmers = new Map<DimmerName, Dimmer>();

  constructor(charts: Charts, delegate: Pick<TimelineViewDelegate, 'set3PCheckboxDisabled'>) {
    this.#charts = charts;
    this.#delegate = delegate;
  }

  /** Null clears it. */
  set(name: DimmerName, dimmer: Dimmer | null): void {
    if (dimmer) {
      this.#dimmers.set(name, dimmer);
    } else if (!this.#dimmers.delete(name)) {
      return;
    }
    this.apply();
  }

  reset(): void {
    this.#dimmers.clear();
    this.apply();
  }

  /** Call it again when the indexes of entries have changed. */
  apply(): void {
    const name = PRECEDENCE.find(candidate => this.#dimmers.has(candidate));
    const dimmer = name && this.#dimmers.get(name);
    this.#delegate.set3PCheckboxDisabled(name !== undefined && name !== 'thirdParties');
    for (const {chart, provider} of [this.#charts.main, this.#charts.network]) {
      if (!dimmer) {
        chart.disableDimming();
        continue;
      }
      const indexesOf = (events: readonly Event[]): number[] =>
        events.map(event => provider.indexForEvent(event)).filter(index => index !== null);
      const {events, inclusive = false, outline = false} = dimmer;
      chart.enableDimming(indexesOf(events), inclusive, typeof outline === 'boolean' ? outline : indexesOf(outline));
    }
  }
}
