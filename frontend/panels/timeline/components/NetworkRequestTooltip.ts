/*
 * Draws the card shown for a network request: shortened URL, host, category, priority, render
 * blocking and timings. Assigning the data property renders the card at once, and nothing of the
 * request is kept afterwards. The two static methods depend on their argument alone, which lets
 * the details panel use the same markup for priority and timings. Changes to them therefore show
 * in both places.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {formatMicroSecondsTime} from '#core/i18n/TimeUtilities.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import {isSyntheticNetworkRequestEventRenderBlocking} from '#models/trace/helpers/Network.ts';
import type {SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import '#ui/components/icon_button/Icon.ts';
import {uiLabelForNetworkPriority} from '#ui/legacy/components/utils/NetworkPriorities.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import type {EntityMapper} from '../utils/EntityMapper.ts';
import {formatOriginWithEntity} from '../utils/Helpers.ts';
import styles from './networkRequest.css?inline';
import {colorForNetworkRequest, networkResourceCategory} from './Utils.ts';

const UIStrings = {
  priority: 'Priority:',
  duration: 'Duration',
  queuingAndConnecting: 'Queuing and connecting',
  requestSentAndWaiting: 'Request sent and waiting',
  contentDownloading: 'Content downloading',
  waitingOnMainThread: 'Waiting on main thread',
  renderBlocking: 'Render blocking',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/NetworkRequestTooltip', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Counted in characters. Longer text is cut in the middle, so the file name at the end stays
 * readable.
 */
const MAX_PATH_LENGTH = 60;

/** The card over a request of the network track. */
export class NetworkRequestTooltip extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  /**
   * Shows one label if the priority never changed, and otherwise the initial one, an arrow and the
   * final one.
   */
  static renderPriorityValue({args: {data}}: SyntheticNetworkRequest): TemplateResult {
    const priority = uiLabelForNetworkPriority(data.priority);
    return data.priority === data.initialPriority
      ? html`${priority}`
      : html`${uiLabelForNetworkPriority(data.initialPriority)}<rorezuvu-icon class="priority-arrow" name="arrow-forward"></rorezuvu-icon>${priority}`;
  }

  /** The phases, each with the symbol that the network track uses for it. */
  static renderTimings(request: SyntheticNetworkRequest): TemplateResult {
    const {sendStartTime, downloadStart, finishTime} = request.args.data.syntheticData;
    // All times are in microseconds. The four phases follow one another without gaps and add up to
    // the duration. With ts 1000, dur 1000, sendStartTime 1200, downloadStart 1700 and finishTime
    // 1900 they are 200, 500, 200 and 100, together 1000.
    const rows: Array<[string, number, string]> = [
      [UIStrings.duration, request.dur, 'total'],
      [UIStrings.queuingAndConnecting, sendStartTime - request.ts, 'whisker-left'],
      [UIStrings.requestSentAndWaiting, downloadStart - sendStartTime, 'waiting'],
      [UIStrings.contentDownloading, finishTime - downloadStart, 'downloading'],
      [UIStrings.waitingOnMainThread, request.ts + request.dur - finishTime, 'whisker-right'],
    ];
    // The request's color is handed to the style sheet as a custom property, and the third value
    // of each row becomes the class that selects its symbol.
    return html`<div class="timings" style="--override-request-color: ${colorForNetworkRequest(request)}">
      ${rows.map(
        ([label, time, kind]) => html`<div class="timings-row ${kind}">
          <span class="indicator"></span>${i18nString(label)}<span class="time">${formatMicroSecondsTime(time)}</span>
        </div>`,
      )}
    </div>`;
  }

  set data({
    networkRequest: request,
    entityMapper,
  }: {networkRequest: SyntheticNetworkRequest; entityMapper: EntityMapper | null}) {
    const address = request.args.data.url;
    // URL.parse returns null for an address it can't read, where the URL constructor would throw.
    const url = URL.parse(address);
    // Opaque origins, such as that of a data: URL, are serialized as the string "null". The
    // address is then shown as it stands and the host line is left out.
    const hasOrigin = url && url.origin !== 'null';
    const entity = entityMapper?.entityForEvent(request) ?? null;
    // With an origin, the first line holds only what follows it, such as "/app/main.js", and the
    // host gets a line of its own, together with the entity if one is known.
    render(
      html`<div class="performance-card">
        <div class="url">${trimMiddle(hasOrigin ? url.href.replace(url.origin, '') : address, MAX_PATH_LENGTH)}</div>
        ${hasOrigin ? html`<div class="url url--host">${formatOriginWithEntity(url, entity, true)}</div>` : nothing}
        <div class="divider"></div>
        <div class="network-category">
          <span class="chip" style="background-color: ${colorForNetworkRequest(request)}"></span>${networkResourceCategory(request)}
        </div>
        <div>${i18nString(UIStrings.priority)} ${NetworkRequestTooltip.renderPriorityValue(request)}</div>
        ${
          isSyntheticNetworkRequestEventRenderBlocking(request)
            ? html`<div class="render-blocking">${i18nString(UIStrings.renderBlocking)}</div>`
            : nothing
        }
        <div class="divider"></div>
        ${NetworkRequestTooltip.renderTimings(request)}
      </div>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-performance-network-request-tooltip', NetworkRequestTooltip);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-performance-network-request-tooltip': NetworkRequestTooltip;
  }
}
