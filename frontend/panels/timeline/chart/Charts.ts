import type {Event} from '#models/trace/types/Events.ts';
import type {FlameChart} from '#ui/legacy/components/perf_ui/FlameChart.ts';
import {chartForEntry} from '../overlays/OverlayRecords.ts';
import type {TimelineFlameChartDataProvider} from './TimelineFlameChartDataProvider.ts';
import type {TimelineFlameChartNetworkDataProvider} from './TimelineFlameChartNetworkDataProvider.ts';

/** The two charts of the view, each with its provider. */
export interface Charts {
  main: {chart: FlameChart; provider: TimelineFlameChartDataProvider};
  network: {chart: FlameChart; provider: TimelineFlameChartNetworkDataProvider};
}

export type ChartWithProvider = Charts[keyof Charts];

/** The chart and the index of an event. Null if no chart shows it. */
export function locateEntry(charts: Charts, event: Event): (ChartWithProvider & {index: number}) | null {
  const owner = charts[chartForEntry(event)];
  const index = owner.provider.indexForEvent(event);
  return index === null ? null : {...owner, index};
}
