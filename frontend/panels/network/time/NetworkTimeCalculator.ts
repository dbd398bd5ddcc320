import {Throttler} from '#core/common/async/Throttler.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {secondsToString} from '#core/i18n/TimeUtilities.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';

const UIStrings = {
  sLatencySDownloadSTotal: '{PH1} latency, {PH2} download ({PH3} total)',
  sLatency: '{PH1} latency',
  sDownload: '{PH1} download',
  sFromServiceworker: '{PH1} (from ServiceWorker)',
  sFromCache: '{PH1} (from cache)',
} as const;
const str_ = i18n.registerUIStrings('panels/network/NetworkTimeCalculator', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** On a shorter axis every bar would look long. */
const MINIMUM_SPAN = 0.1;

export class NetworkTimeBoundary {
  readonly minimum: number;
  readonly maximum: number;

  constructor(minimum: number, maximum: number) {
    this.minimum = minimum;
    this.maximum = maximum;
  }

  equals(other: NetworkTimeBoundary): boolean {
    return this.minimum === other.minimum && this.maximum === other.maximum;
  }
}

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({BoundariesChanged: 'BoundariesChanged'});

export interface EventTypes {
  /** Fired once for a burst of changes, in a later task. */
  BoundariesChanged: undefined;
}

/**
 * A time axis that grows with its requests. Times are in seconds on the requests' clock; -1 means unknown. If a window
 * is set, only that part of the axis is shown.
 */
export class NetworkTimeCalculator extends ObjectWrapper<EventTypes> {
  readonly startAtZero: boolean;
  #minimum = -1;
  #maximum = -1;
  #window: NetworkTimeBoundary | null = null;
  #displayWidth = 0;
  readonly #changeThrottler = new Throttler(0);
  #willTell = false;

  constructor(startAtZero: boolean) {
    super();
    this.startAtZero = startAtZero;
  }

  setWindow(window: NetworkTimeBoundary | null): void {
    this.#window = window;
    this.#boundaryChanged();
  }

  minimumBoundary(): number {
    return this.#window ? this.#window.minimum : this.#minimum;
  }

  maximumBoundary(): number {
    return this.#window ? this.#window.maximum : this.#maximum;
  }

  /** The zero of the labels, independent of the window. */
  zeroTime(): number {
    return this.#minimum;
  }

  boundary(): NetworkTimeBoundary {
    return new NetworkTimeBoundary(this.minimumBoundary(), this.maximumBoundary());
  }

  boundarySpan(): number {
    return this.maximumBoundary() - this.minimumBoundary();
  }

  /** Converts a time into pixels. */
  computePosition(time: number): number {
    return ((time - this.minimumBoundary()) / this.boundarySpan()) * this.#displayWidth;
  }

  setDisplayWidth(width: number): void {
    this.#displayWidth = width;
  }

  formatValue(value: number, precision?: number): string {
    return secondsToString(value, Boolean(precision));
  }

  /** Resets the axis, but keeps the window. */
  reset(): void {
    this.#minimum = -1;
    this.#maximum = -1;
    this.#boundaryChanged();
  }

  value(): number {
    return 0;
  }

  protected lowerBound(_request: NetworkRequest): number {
    return 0;
  }

  protected upperBound(_request: NetworkRequest): number {
    return 0;
  }

  /** Extends the axis to include the request. */
  updateBoundaries(request: NetworkRequest): void {
    const lower = this.lowerBound(request);
    const upper = this.upperBound(request);
    let changed = false;
    if (lower !== -1 || this.startAtZero) {
      changed = this.#include(this.startAtZero ? 0 : lower);
    }
    if (upper !== -1) {
      changed = this.#include(upper) || changed;
    }
    if (changed) {
      this.#boundaryChanged();
    }
  }

  /** Extends the axis to include an event of the page. */
  updateBoundariesForEventTime(time: number): void {
    if (time !== -1 && !this.startAtZero && time > this.#maximum) {
      this.#maximum = time;
      this.#boundaryChanged();
    }
  }

  #include(time: number): boolean {
    const [minimum, maximum] = [this.#minimum, this.#maximum];
    if (minimum === -1 || maximum === -1) {
      this.#minimum = time;
      this.#maximum = time + MINIMUM_SPAN;
    } else {
      this.#minimum = Math.min(time, minimum);
      this.#maximum = Math.max(time, this.#minimum + MINIMUM_SPAN, maximum);
    }
    return this.#minimum !== minimum || this.#maximum !== maximum;
  }

  #boundaryChanged(): void {
    if (this.#willTell) {
      return;
    }
    this.#willTell = true;
    void this.#changeThrottler.schedule(() => {
      this.#willTell = false;
      this.dispatchEventToListeners('BoundariesChanged');
    });
  }

  /** In percent of the shown axis. Values outside of the window are below 0 or above 100. */
  computeBarGraphPercentages(request: NetworkRequest): {start: number; middle: number; end: number} {
    const percentage = (time: number, unknown: number): number =>
      time === -1 ? unknown : ((time - this.minimumBoundary()) / this.boundarySpan()) * 100;
    if (!this.startAtZero) {
      return {
        start: percentage(request.startTime, 0),
        middle: percentage(request.responseReceivedTime, 100),
        end: percentage(request.endTime, 100),
      };
    }
    const start = percentage(request.startTime, 0);
    const middle = percentage(request.responseReceivedTime, start);
    const end = percentage(request.endTime, middle);
    return {start: 0, middle: middle - start, end: end - start};
  }

  computeBarGraphLabels(request: NetworkRequest): {left: string; right: string; tooltip?: string} {
    const {responseReceivedTime, endTime, latency} = request;
    const isDownloaded = responseReceivedTime !== -1 && endTime !== -1;
    const download = isDownloaded ? secondsToString(endTime - responseReceivedTime) : '';
    const hasLatency = latency > 0;
    const left = hasLatency ? secondsToString(latency) : download;
    if (request.timing) {
      return {left, right: download};
    }

    let tooltip = '';
    if (hasLatency && download) {
      const total = secondsToString(request.duration);
      tooltip = i18nString(UIStrings.sLatencySDownloadSTotal, {PH1: left, PH2: download, PH3: total});
    } else if (hasLatency) {
      tooltip = i18nString(UIStrings.sLatency, {PH1: left});
    } else if (download) {
      tooltip = i18nString(UIStrings.sDownload, {PH1: download});
    }
    if (request.fetchedViaServiceWorker) {
      tooltip = i18nString(UIStrings.sFromServiceworker, {PH1: tooltip});
    } else if (request.cached()) {
      tooltip = i18nString(UIStrings.sFromCache, {PH1: tooltip});
    }
    return {left, right: download, tooltip};
  }
}

/** An axis from the start of the first request to the end of the last one. */
export class NetworkTransferTimeCalculator extends NetworkTimeCalculator {
  constructor() {
    super(false);
  }

  override formatValue(value: number, precision?: number): string {
    return super.formatValue(value - this.zeroTime(), precision);
  }

  protected override lowerBound(request: NetworkRequest): number {
    return request.issueTime();
  }

  protected override upperBound(request: NetworkRequest): number {
    // An open WebSocket has no end, but its frames have times.
    return Math.max(request.endTime, request.responseReceivedTime, request.lastFrameTime);
  }
}

/** An axis on which all requests start at zero. */
export class NetworkTransferDurationCalculator extends NetworkTimeCalculator {
  constructor() {
    super(true);
  }

  protected override upperBound(request: NetworkRequest): number {
    return Math.max(request.duration, request.latency);
  }
}
