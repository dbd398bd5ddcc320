/*
 * Builds the HTML table that shows where a network request spent its time. createTimingTable runs
 * the TimingTable constructor, which turns the request into time ranges, derives one percent scale
 * from their earliest start and latest end, and appends the rows from top to bottom. Phase bars
 * and server metrics share that scale, so their lengths can be compared. The right edge of the
 * last phase bar is handed to the server metrics, so phases must be added first. The table is
 * built once and does not follow later changes of the request.
 */
import {Generator} from '#core/common/color/ColorGenerator.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {millisToString, secondsToString} from '#core/i18n/TimeUtilities.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {
  ConnectionSetupRangeNames,
  calculateRequestTimeRanges,
  type RequestTimeRange,
  type RequestTimeRangeNames,
  ServiceWorkerRangeNames,
} from '#core/sdk/network/requestTimeRanges.ts';
import type {ServerTiming} from '#core/sdk/network/ServerTiming.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {NetworkTimeCalculator} from './NetworkTimeCalculator.ts';

const UIStrings = {
  receivingPush: 'Receiving Push',
  queueing: 'Queueing',
  stalled: 'Stalled',
  initialConnection: 'Initial connection',
  dnsLookup: 'DNS Lookup',
  proxyNegotiation: 'Proxy negotiation',
  readingPush: 'Reading Push',
  contentDownload: 'Content Download',
  requestSent: 'Request sent',
  requestToServiceworker: 'Request to ServiceWorker',
  startup: 'Startup',
  respondwith: 'respondWith',
  ssl: 'SSL',
  total: 'Total',
  waitingTtfb: 'Waiting for server response',
  routerEvaluation: 'Router Evaluation',
  cacheLookup: 'Cache Lookup',
  label: 'Label',
  waterfall: 'Waterfall',
  duration: 'Duration',
  queuedAtS: 'Queued at {PH1}',
  startedAtS: 'Started at {PH1}',
  serverPush: 'Server Push',
  resourceScheduling: 'Resource Scheduling',
  connectionStart: 'Connection Start',
  serviceWorker: 'Service Worker',
  requestresponse: 'Request/Response',
  cautionRequestIsNotFinishedYet: 'CAUTION: request is not finished yet!',
  explanation: 'Explanation',
  serverTiming: 'Server Timing',
  /** The header above the times measured by the server. */
  time: 'TIME',
  /** The header above the durations of the phases. */
  durationC: 'DURATION',
  theServerTimingApi: 'the Server Timing API',
  duringDevelopmentSToAdd:
    'During development, you can use {PH1} to add insights into the server-side timing of this request.',
} as const;
const str_ = i18n.registerUIStrings('panels/network/requestTimingTable', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

const PHASES_EXPLAINED = 'https://developer.mozilla.org/docs/Web/API/Performance_API/Resource_timing';
const SERVER_TIMING_EXPLAINED = 'https://developer.mozilla.org/docs/Web/API/Performance_API/Server_timing';

/**
 * Each entry is a function, so a text is looked up when a title is asked for and not when the
 * module loads. The Record type makes the compiler demand an entry for each phase name.
 */
const titles: Readonly<Record<RequestTimeRangeNames, () => string>> = {
  total: i18nLazyString(UIStrings.total),
  push: i18nLazyString(UIStrings.receivingPush),
  queueing: i18nLazyString(UIStrings.queueing),
  blocking: i18nLazyString(UIStrings.stalled),
  proxy: i18nLazyString(UIStrings.proxyNegotiation),
  dns: i18nLazyString(UIStrings.dnsLookup),
  connecting: i18nLazyString(UIStrings.initialConnection),
  ssl: i18nLazyString(UIStrings.ssl),
  serviceworker: i18nLazyString(UIStrings.requestToServiceworker),
  'serviceworker-preparation': i18nLazyString(UIStrings.startup),
  'serviceworker-respondwith': i18nLazyString(UIStrings.respondwith),
  'serviceworker-routerevaluation': i18nLazyString(UIStrings.routerEvaluation),
  'serviceworker-cachelookup': i18nLazyString(UIStrings.cacheLookup),
  sending: i18nLazyString(UIStrings.requestSent),
  waiting: i18nLazyString(UIStrings.waitingTtfb),
  receiving: i18nLazyString(UIStrings.contentDownload),
  'receiving-push': i18nLazyString(UIStrings.readingPush),
};

/** Phases with an additional row for details, and that row's class. */
const detailsClasses: Partial<Record<RequestTimeRangeNames, string>> = {
  'serviceworker-respondwith': 'network-fetch-timing-bar-details',
  'serviceworker-routerevaluation': 'router-evaluation-timing-bar-details',
};

const metricColors = new Generator({min: 0, max: 360, count: 36}, {min: 50, max: 80}, 80);

export function timeRangeTitle(name: string): string {
  // The cast only satisfies the compiler; a name without an entry is caught at run time and shown
  // as it is.
  return titles[name as RequestTimeRangeNames]?.() ?? name;
}

/**
 * The returned text is both the heading and the key by which #addPhases tells sections apart. A
 * name that none of the tests matches ends up under Request/Response.
 */
function sectionOf(name: RequestTimeRangeNames): string {
  if (name === 'push') {
    return i18nString(UIStrings.serverPush);
  }
  if (name === 'queueing') {
    return i18nString(UIStrings.resourceScheduling);
  }
  if (ConnectionSetupRangeNames.has(name)) {
    return i18nString(UIStrings.connectionStart);
  }
  return i18nString(ServiceWorkerRangeNames.has(name) ? UIStrings.serviceWorker : UIStrings.requestresponse);
}

/** Creates a table with the phases of the request as bars, and the times measured by its server. */
export function createTimingTable(request: NetworkRequest, calculator: NetworkTimeCalculator): HTMLTableElement {
  return new TimingTable(request, calculator).element;
}

class TimingTable {
  readonly element = document.createElement('table');
  readonly #calculator: NetworkTimeCalculator;
  /** The zero of times that the calculator can't convert. */
  readonly #origin: number;
  readonly #start: number;
  readonly #end: number;
  /** Percent per second. */
  readonly #scale: number;

  constructor(request: NetworkRequest, calculator: NetworkTimeCalculator) {
    this.#calculator = calculator;
    // With startAtZero, times are shown relative to the issue time, so the queued time is
    // formatted from 0. Otherwise nothing is subtracted.
    this.#origin = calculator.startAtZero ? request.issueTime() : 0;
    const ranges = calculateRequestTimeRanges(request, calculator.minimumBoundary());
    // The total range counts here too, although it gets no phase bar.
    this.#start = Math.min(...ranges.map(({start}) => start));
    this.#end = Math.max(...ranges.map(({end}) => end));
    // Ranges from 10 s to 12 s give 100 / 2 = 50, so a phase of 0.5 s takes 25 percent of the
    // width. The methods that draw bars read this field, so it has to be set before they run.
    this.#scale = 100 / (this.#end - this.#start);

    this.element.className = 'network-timing-table';
    this.element.setAttribute('jslog', `${VisualLogging.pane('timing').track({resize: true})}`);
    const columns = this.element.createChild('colgroup');
    for (const name of ['labels', 'bars', 'duration']) {
      columns.createChild('col', name);
    }
    // Each call appends its rows at once, so the order of these steps is the layout: head, phases,
    // caution, total, server timings.
    this.#addHead(request);
    const lastBarEnd = this.#addPhases(ranges);
    if (request.isRunning) {
      const caution = this.#addWideRow();
      caution.className = 'caution';
      caution.textContent = i18nString(UIStrings.cautionRequestIsNotFinishedYet);
    }
    const total = ranges.find(({name}) => name === 'total');
    const [explanation, , totalLength] = this.#addRow('network-timing-footer');
    explanation.append(
      XLink.create(PHASES_EXPLAINED, i18nString(UIStrings.explanation), undefined, undefined, 'explanation'),
    );
    // Without a total range the footer shows a duration of 0.
    totalLength.textContent = secondsToString(total ? total.end - total.start : 0, true);
    this.#addServerTimings(request.serverTimings, lastBarEnd);
  }

  /**
   * The cells come back in the order of the three col elements. Callers that draw no bar skip the
   * second one.
   */
  #addRow(className?: string): [label: HTMLElement, bars: HTMLElement, duration: HTMLElement] {
    const row = this.element.createChild('tr', className);
    return [row.createChild('td'), row.createChild('td'), row.createChild('td', 'network-timing-length')];
  }

  #addWideRow(className?: string): HTMLTableCellElement {
    const cell = this.element.createChild('tr', className).createChild('td') as HTMLTableCellElement;
    cell.colSpan = 3;
    return cell;
  }

  #formatTime(time: number): string {
    return this.#calculator.formatValue(time - this.#origin, 2);
  }

  #addHead(request: NetworkRequest): void {
    const head = this.element.createChild('thead', 'network-timing-start');
    const headers = head.createChild('tr');
    for (const label of [UIStrings.label, UIStrings.waterfall, UIStrings.duration]) {
      const header = headers.createChild('th') as HTMLTableCellElement;
      header.scope = 'col';
      header.createChild('span', 'for-assistive-technology').textContent = i18nString(label);
    }
    for (const [text, time] of [
      [UIStrings.queuedAtS, request.issueTime()],
      [UIStrings.startedAtS, request.startTime],
    ] as const) {
      const cell = head.createChild('tr').createChild('td') as HTMLTableCellElement;
      cell.colSpan = 3;
      cell.textContent = i18nString(text, {PH1: this.#formatTime(time)});
    }
  }

  #addSectionHeader(title: string, lengthTitle: string): void {
    const [heading, , length] = this.#addRow('network-timing-table-header');
    heading.textContent = title;
    ARIAUtils.markAsHeading(heading, 2);
    length.textContent = lengthTitle;
  }

  /** Returns the distance of the last bar from the right edge, in percent. */
  #addPhases(ranges: readonly RequestTimeRange[]): number {
    const sections = new Set<string>();
    let right = 100;
    for (const {name, start, end} of ranges) {
      // The constructor writes the total into the footer, so it must not become a phase row or
      // change the returned distance.
      if (name === 'total') {
        continue;
      }
      const section = sectionOf(name);
      // A section gets its header at its first phase, and later phases add only rows. Push is the
      // exception: each push range starts with a header of its own.
      if (name === 'push' || !sections.has(section)) {
        sections.add(section);
        this.#addSectionHeader(section, i18nString(UIStrings.durationC));
      }
      const [title, bars, duration] = this.#addRow('network-timing-phase');
      title.textContent = timeRangeTitle(name);
      // This outlives the loop because the value of the last phase in list order is the result. It
      // stays 100 if there is no phase.
      right = this.#scale * (this.#end - end);
      // In a span from 10 s to 12 s, a phase from 10.5 s to 11 s gets left 50 * 0.5 = 25 and right
      // 50 * 1 = 50, so its bar fills the remaining 25 percent.
      const bar = this.#addBar(bars, name, this.#scale * (start - this.#start), right);
      ARIAUtils.setLabel(bar, i18nString(UIStrings.startedAtS, {PH1: this.#formatTime(start)}));
      duration.textContent = secondsToString(end - start, true);

      const detailsClass = detailsClasses[name];
      // The empty details row is appended directly after the phase's own row, so it is that row's
      // next sibling. The title cell becomes a focusable switch that starts as off.
      if (detailsClass) {
        title.classList.add('network-fetch-timing-bar-clickable');
        title.tabIndex = 0;
        title.role = 'switch';
        ARIAUtils.setChecked(title, false);
        this.element.createChild('tr', detailsClass);
      }
    }
    return right;
  }

  /** `left` and `right` are distances from the edges in percent. */
  #addBar(cell: HTMLElement, className: string, left: number, right: number): HTMLElement {
    const bar = cell.createChild('div', 'network-timing-row').createChild('span', `network-timing-bar ${className}`);
    bar.style.left = `${left}%`;
    bar.style.right = `${right}%`;
    return bar;
  }

  #addServerTimings(timings: readonly ServerTiming[] | null, lastBarEnd: number): void {
    this.#addWideRow('network-timing-table-header').createChild('hr', 'break');
    this.#addSectionHeader(i18nString(UIStrings.serverTiming), i18nString(UIStrings.time));
    // Null brings the hint about the API, whereas an empty list leaves just the header.
    if (!timings) {
      const link = XLink.create(
        SERVER_TIMING_EXPLAINED,
        i18nString(UIStrings.theServerTimingApi),
        undefined,
        undefined,
        'server-timing-api',
      );
      this.#addWideRow().append(i18n.getFormatLocalizedString(str_, UIStrings.duringDevelopmentSToAdd, {PH1: link}));
      return;
    }
    const isTotal = ({metric}: ServerTiming): boolean => metric.toLowerCase() === 'total';
    // Totals go last, in whatever case they are written, and the others keep their order: db,
    // Total, cache becomes db, cache, Total. The filters make new arrays, so the request's own
    // list is not reordered.
    for (const timing of [...timings.filter(timing => !isTotal(timing)), ...timings.filter(isTotal)]) {
      this.#addServerTiming(timing, isTotal(timing), lastBarEnd);
    }
  }

  #addServerTiming({metric, value, description}: ServerTiming, isTotal: boolean, lastBarEnd: number): void {
    const [title, bars, duration] = this.#addRow(isTotal ? 'network-timing-footer' : 'server-timing-row');
    const text = title.createChild('div', 'network-timing-metric');
    // An empty description also falls back to the metric's name, which a check for null alone
    // would not do.
    text.textContent = text.title = description || metric;
    // A metric without a value keeps its row and name but gets neither bar nor duration. The test
    // is for null, so a value of 0 still shows its duration.
    if (value === null) {
      return;
    }
    // Values are milliseconds while the scale is per second. Only a duration is at hand, not a
    // start, so the bar is laid against the end: in a span of 2 s, 500 ms give left 50 * 1.5 = 75,
    // and with lastBarEnd at 0 the bar fills the last 25 percent.
    const left = this.#scale * (this.#end - this.#start - value / 1000);
    // A value longer than the whole span, such as 3000 ms in 2 s, gives -50 and therefore no bar,
    // but its duration is still written.
    if (left >= 0) {
      const bar = this.#addBar(bars, 'server-timing', left, lastBarEnd);
      if (!isTotal) {
        bar.style.backgroundColor = metricColors.colorForID(metric);
      }
    }
    duration.textContent = millisToString(value, true);
  }
}
