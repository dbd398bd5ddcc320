/*
 * Displays the timing table of one request and rebuilds it when the request or the time scale
 * changes. While the view is shown, events schedule an update, which ends in `refresh`; that
 * method replaces the whole table and then fills the foldable rows for service worker fetches and
 * router decisions. The table itself comes from a shared function, so this code adds only the
 * details and their folding. The details start collapsed after every rebuild.
 */
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {calculateRequestTimeRanges} from '#core/sdk/network/requestTimeRanges.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {RootElement} from '#ui/legacy/components/object_ui/RootElement.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import type {NetworkTimeCalculator} from '../time/NetworkTimeCalculator.ts';
import timingTableStyles from '../time/requestTimingTable.css?inline';
import {createTimingTable, timeRangeTitle} from '../time/requestTimingTable.ts';

const UIStrings = {
  originalRequest: 'Original Request',
  responseReceived: 'Response Received',
  sourceOfResponseS: 'Source of response: {PH1}',
  cacheStorageCacheNameS: 'Cache storage cache name: {PH1}',
  cacheStorageCacheNameUnknown: 'Cache storage cache name: Unknown',
  retrievalTimeS: 'Retrieval Time: {PH1}',
  matchedSourceS: 'Matched source: {PH1}',
  actualSourceS: 'Actual source: {PH1}',
  unknown: 'Unknown',
  serviceworkerCacheStorage: 'ServiceWorker cache storage',
  fromHttpCache: 'From HTTP cache',
  networkFetch: 'Network fetch',
  fallbackCode: 'Fallback code',
} as const;
const str_ = i18n.registerUIStrings('panels/network/RequestTimingView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const FETCH_DETAILS = 'network-fetch-timing-bar-details';
const ROUTER_DETAILS = 'router-evaluation-timing-bar-details';
/**
 * Both foldable rows use this pair of classes, the router row included, although the names derive
 * from the fetch row.
 */
const COLLAPSED = `${FETCH_DETAILS}-collapsed`;
const EXPANDED = `${FETCH_DETAILS}-expanded`;

/**
 * A missing source has its own entry under the key undefined. A value that is not listed here is
 * described as fallback code by `#createFetchDetails`.
 */
const responseSources = new Map<string | undefined, string>([
  [undefined, UIStrings.unknown],
  ['cache-storage', UIStrings.serviceworkerCacheStorage],
  ['http-cache', UIStrings.fromHttpCache],
  ['network', UIStrings.networkFetch],
]);

/** The Timing tab: the phases of a request, updated while visible. */
export class RequestTimingView extends VBox {
  static readonly timeRangeTitle = timeRangeTitle;
  static readonly calculateRequestTimeRanges = calculateRequestTimeRanges;
  static readonly createTimingTable = createTimingTable;

  readonly #request: NetworkRequest;
  readonly #calculator: NetworkTimeCalculator;
  /** The zero of all times in the table. */
  #lastMinimumBoundary = -1;
  /**
   * Null until the first refresh. `#fillDetails` relies on it being set.
   */
  #table: HTMLTableElement | null = null;

  constructor(request: NetworkRequest, calculator: NetworkTimeCalculator) {
    super();
    this.registerRequiredCSS(timingTableStyles);
    this.element.classList.add('resource-timing-view');
    this.#request = request;
    this.#calculator = calculator;
  }

  override wasShown(): void {
    // Listeners exist only while the view is visible. Changes made in the meantime are picked up
    // by the `refresh` call below, which reads everything anew.
    this.#request.addEventListener('TimingChanged', this.requestUpdate, this);
    this.#request.addEventListener('FinishedLoading', this.requestUpdate, this);
    this.#calculator.addEventListener('BoundariesChanged', this.#onBoundariesChanged, this);
    this.refresh();
  }

  override willHide(): void {
    this.#request.removeEventListener('TimingChanged', this.requestUpdate, this);
    this.#request.removeEventListener('FinishedLoading', this.requestUpdate, this);
    this.#calculator.removeEventListener('BoundariesChanged', this.#onBoundariesChanged, this);
  }

  #onBoundariesChanged(): void {
    // The boundaries can also change at the upper end alone. Only a new minimum moves the zero of
    // the table, so other changes cause no rebuild here.
    if (this.#calculator.minimumBoundary() !== this.#lastMinimumBoundary) {
      this.requestUpdate();
    }
  }

  override performUpdate(): void {
    // The update runs some time after it was requested, and the view may have been hidden by then.
    // The next `wasShown` refreshes anyway.
    if (this.isShowing()) {
      this.refresh();
    }
  }

  refresh(): void {
    // Stored along with each rebuild, so that `#onBoundariesChanged` compares with the minimum the
    // visible table was built from.
    this.#lastMinimumBoundary = this.#calculator.minimumBoundary();
    this.#table?.remove();
    this.#table = createTimingTable(this.#request, this.#calculator);
    this.#table.classList.add('resource-timing-table');
    this.element.append(this.#table);
    // One handler on the table serves all clickable titles. It is discarded with the old table, so
    // repeated refreshes do not pile up handlers.
    onInvokeElement(this.#table, event => this.#toggleDetails(event));
    if (this.#request.fetchedViaServiceWorker) {
      this.#fillDetails(FETCH_DETAILS, this.#createFetchDetails());
    }
    if (this.#request.serviceWorkerRouterInfo) {
      this.#fillDetails(ROUTER_DETAILS, this.#createRouterDetails());
    }
  }

  // What is folded below a phase

  #fillDetails(rowClass: string, elements: readonly TreeElement[]): void {
    const row = this.#table!.querySelector(`.${rowClass}`);
    // The table has this row only if it contains the matching phase. Without it there is nowhere
    // to put the details, and they are dropped.
    if (!row) {
      return;
    }
    row.classList.add(COLLAPSED);
    const tree = new TreeOutlineInShadow();
    for (const element of elements) {
      tree.appendChild(element);
    }
    const cell = row.createChild('td') as HTMLTableCellElement;
    // Spans the label, waterfall and duration columns.
    cell.colSpan = 3;
    cell.append(tree.element);
  }

  #toggleDetails(event: Event): void {
    const title = event.target as Element;
    // The handler receives events from the entire table, so anything but a foldable title is
    // ignored and left unconsumed.
    if (!title.classList.contains('network-fetch-timing-bar-clickable')) {
      return;
    }
    event.consume(true);
    // Relies on the layout of the table: the details row must directly follow the row that holds
    // the title.
    const details = title.parentElement!.nextElementSibling!;
    // The new state is the opposite of the current one. A title whose attribute is not "true", or
    // is missing, counts as collapsed and gets expanded.
    const isExpanded = title.ariaChecked !== 'true';
    ARIAUtils.setChecked(title, isExpanded);
    details.classList.toggle(COLLAPSED, !isExpanded);
    details.classList.toggle(EXPANDED, isExpanded);
    // Counts openings of the fetch details only, not their closing and not the router row.
    if (isExpanded && details.classList.contains(FETCH_DETAILS)) {
      userMetrics.actionTaken(Action.NetworkPanelServiceWorkerRespondWith);
    }
  }

  #createFetchDetails(): TreeElement[] {
    const request = this.#request;
    const elements: TreeElement[] = [];
    const log = NetworkLog.instance();
    for (const [title, record] of [
      [UIStrings.originalRequest, log.originalRequestForURL(request.url())],
      [UIStrings.responseReceived, log.originalResponseForURL(request.url())],
    ] as const) {
      // The log may have no record for the URL, in which case that entry is left out instead of
      // being shown empty.
      if (record) {
        const element = new RootElement(RemoteObject.fromLocalObject(record));
        element.title = i18nString(title);
        elements.push(element);
      }
    }
    // A missing source gives "Unknown" through the map, while a value absent from the map gives
    // "Fallback code".
    const source = responseSources.get(request.serviceWorkerResponseSource()) ?? UIStrings.fallbackCode;
    elements.push(new TreeElement(i18nString(UIStrings.sourceOfResponseS, {PH1: i18nString(source)})));
    const cacheName = request.getResponseCacheStorageCacheName();
    elements.push(
      new TreeElement(
        cacheName
          ? i18nString(UIStrings.cacheStorageCacheNameS, {PH1: cacheName})
          : i18nString(UIStrings.cacheStorageCacheNameUnknown),
      ),
    );
    const retrievalTime = request.getResponseRetrievalTime();
    // The line is omitted without a retrieval time, whereas a missing cache name above is spelled
    // out as unknown.
    if (retrievalTime) {
      elements.push(new TreeElement(i18nString(UIStrings.retrievalTimeS, {PH1: String(retrievalTime)})));
    }
    return elements;
  }

  #createRouterDetails(): TreeElement[] {
    // The assertion holds because `refresh` calls this only after checking that the router info
    // exists.
    const {matchedSourceType, actualSourceType} = this.#request.serviceWorkerRouterInfo!;
    const describe = (text: string, source: string | undefined): TreeElement =>
      new TreeElement(i18nString(text, {PH1: source || i18nString(UIStrings.unknown)}));
    return [describe(UIStrings.matchedSourceS, matchedSourceType), describe(UIStrings.actualSourceS, actualSourceType)];
  }
}
