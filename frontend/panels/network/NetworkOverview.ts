import type {NetworkRequest} from '#core/sdk/NetworkRequest.ts';
import {TimelineOverviewBase} from '#ui/legacy/components/perf_ui/TimelineOverviewPane.ts';

/** All requests of the log on one time axis. */
export class NetworkOverview extends TimelineOverviewBase {
  declare updateRequest: (request: NetworkRequest) => void;
  declare setHighlightedRequest: (request: NetworkRequest | null) => void;
  /** Milliseconds. */
  declare selectFilmStripFrame: (time: number) => void;
  declare clearFilmStripFrame: () => void;
}
