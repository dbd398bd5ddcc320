/*
 * Shows the facts of one selected network request: its URL, an image preview where there is one,
 * sizes, caching, timings, server timings and initiator. The functions at the top turn a request
 * into text or markup and keep no state; an empty result makes its row disappear. The element
 * remembers the current request and the previews built so far. Because setData may wait for a
 * preview, it records the request before the wait and compares it afterwards, so that a slow
 * earlier selection can't overwrite a later one. Markup for priority and timings comes from the
 * tooltip class.
 */
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ServerTiming} from '#core/sdk/network/ServerTiming.ts';
import {RevealableNetworkRequest} from '#core/sdk/profiling/TraceObject.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {getZeroIndexedStackTraceForEvent} from '#models/trace/helpers/Trace.ts';
import type {SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import '#ui/components/request_link_icon/RequestLinkIcon.ts';
import {ImagePreview} from '#ui/legacy/components/utils/ImagePreview.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import type {EntityMapper} from '../utils/EntityMapper.ts';
import {NetworkRequestTooltip} from './NetworkRequestTooltip.ts';
import styles from './networkRequest.css?inline';
import {colorForNetworkRequest} from './Utils.ts';

const UIStrings = {
  networkRequest: 'Network request',
  requestMethod: 'Request method',
  protocol: 'Protocol',
  priority: 'Priority',
  mimeType: 'MIME type',
  encodedData: 'Encoded data',
  decodedBody: 'Decoded body',
  blocking: 'Blocking',
  renderBlocking: 'Render blocking',
  inBodyParserBlocking: 'In-body parser blocking',
  fromCache: 'From cache',
  yes: 'Yes',
  no: 'No',
  firstParty: '1st party',
  entity: '3rd party',
  serverTiming: 'Server timing',
  time: 'Time',
  description: 'Description',
  FromMemoryCache: ' (from memory cache)',
  FromCache: ' (from cache)',
  FromPush: ' (from push)',
  FromServiceWorker: ' (from service worker)',
  initiatedBy: 'Initiated by',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/NetworkRequestDetails', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_URL_LENGTH = 100;

/**
 * Gives the transferred size plus a note on where the response came from. With no transferred
 * bytes the note stands alone, as in " (from memory cache)"; with neither bytes nor note the size
 * of 0 is shown.
 */
function encodedDataText({args: {data}}: SyntheticNetworkRequest): string {
  const {isMemoryCached, isDiskCached} = data.syntheticData;
  // At most one of these three sources is named, and the memory cache wins over the disk cache. A
  // pushStart of 0 is falsy and counts as no push.
  const source = isMemoryCached
    ? UIStrings.FromMemoryCache
    : isDiskCached
      ? UIStrings.FromCache
      : data.timing?.pushStart && UIStrings.FromPush;
  // The service worker note can follow any source. The strings bring their own leading space, so
  // they are joined without a separator.
  const note = [source, data.fromServiceWorker && UIStrings.FromServiceWorker]
    .map(message => (message ? i18nString(message) : ''))
    .join('');
  return !data.encodedDataLength && note ? note : bytesToString(data.encodedDataLength ?? 0) + note;
}

/**
 * Null stands for a request that blocks nothing, and makes renderRow leave the row out.
 */
function blockingText({args: {data}}: SyntheticNetworkRequest): string | null {
  if (data.renderBlocking === 'blocking') {
    return i18nString(UIStrings.renderBlocking);
  }
  return data.renderBlocking === 'in_body_parser_blocking' ? i18nString(UIStrings.inBodyParserBlocking) : null;
}

/**
 * Any falsy value removes the whole row, including 0 and the empty string. Callers rely on this
 * and pass optional values straight in: a decoded length of 0 shows no row instead of a zero size.
 */
function renderRow(title: string, value: unknown): TemplateResult | typeof nothing {
  return value
    ? html`<div class="network-request-details-row"><div class="title">${i18nString(title)}</div><div class="value">${value}</div></div>`
    : nothing;
}

function renderServerTimings({args: {data}}: SyntheticNetworkRequest): TemplateResult | typeof nothing {
  // Matches the whole header name in any letter case, with or without the "-test" ending. The
  // first match is passed on under the plain name, so both spellings are parsed alike.
  const header = data.responseHeaders?.find(({name}) => /^server-timing(-test)?$/i.test(name));
  const timings = header && ServerTiming.parseHeaders([{name: 'server-timing', value: header.value}]);
  if (!timings?.length) {
    return nothing;
  }
  // Cells are a flat list of three per timing, in the order of the three titles. A value of 0 is
  // kept, since ?? replaces only null and undefined, whereas an empty metric or description
  // becomes "-".
  return html`<div class="column server-timings">
    ${[UIStrings.serverTiming, UIStrings.time, UIStrings.description].map(title => html`<div class="title">${i18nString(title)}</div>`)}
    ${timings.flatMap(({metric, value, description}) =>
      [metric || '-', value ?? '-', description || '-'].map(cell => html`<div class="value">${cell}</div>`),
    )}
  </div>`;
}

function renderURL(request: SyntheticNetworkRequest): TemplateResult {
  const link = Linkifier.linkifyURL(request.args.data.url, {
    tabStop: true,
    showColumnNumber: false,
    inlineFrameIndex: 0,
    maxLength: MAX_URL_LENGTH,
  });
  // Null when there is no request to reveal for this trace event. The URL is then still linked,
  // but without the context menu and the icon, which both need that request.
  const live = RevealableNetworkRequest.create(request);
  if (!live) {
    return html`${link}`;
  }
  link.addEventListener('contextmenu', event => {
    const menu = new ContextMenu(event);
    menu.appendApplicableItems(live);
    void menu.show();
  });
  return html`${link}<rorezuvu-request-link-icon .data=${{request: live.networkRequest}}></rorezuvu-request-link-icon>`;
}

/** The summary of a selected request. */
export class NetworkRequestDetails extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #linkifier: Linkifier;
  /**
   * Holds only previews that could be built, so a request without one is tried again when it is
   * next selected. The weak keys let a preview go together with its request.
   */
  readonly #previews = new WeakMap<SyntheticNetworkRequest, HTMLElement>();
  /**
   * The latest selection. It serves both to skip repeated calls and to detect, after a wait, that
   * another request has taken over.
   */
  #request: SyntheticNetworkRequest | null = null;

  /**
   * Needs an argument, so the element has to be created with new and not from markup.
   */
  constructor(linkifier: Linkifier) {
    super();
    this.#linkifier = linkifier;
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  async setData(
    parsedTrace: ParsedTrace,
    request: SyntheticNetworkRequest,
    target: Target | null,
    entityMapper: EntityMapper | null,
  ): Promise<void> {
    // Only the request is compared. A repeated call during the wait for a preview also ends here,
    // and the first call does the rendering.
    if (request === this.#request) {
      return;
    }
    // Must come before the await below, or an overtaken call could not notice the newer one.
    this.#request = request;
    const {data} = request.args;
    if (data.url && target && !this.#previews.has(request)) {
      const preview = await ImagePreview.build(target, data.url, false, {
        imageAltText: ImagePreview.defaultAltTextForImageURL(data.url),
        align: 'start',
        hideFileData: true,
      });
      if (preview) {
        this.#previews.set(request, preview);
      }
      // Say A is selected and then B while A's preview is loading: A's call finds B here and
      // stops. Its preview has been stored by then and is used at once when A is selected again.
      if (request !== this.#request) {
        return;
      }
    }

    const entity = entityMapper?.entityForEvent(request);
    // Without an entity mapper both sides are undefined and the label is "1st party", but the name
    // is undefined as well, so the row is dropped.
    const party = entity === entityMapper?.firstPartyEntity() ? UIStrings.firstParty : UIStrings.entity;
    const isCached = data.syntheticData.isMemoryCached || data.syntheticData.isDiskCached;
    render(
      html`<div class="network-request-details-content">
        <div class="network-request-details-title">
          <span class="chip" style="background-color: ${colorForNetworkRequest(request)}"></span>
          ${i18nString(UIStrings.networkRequest)}
        </div>
        <div class="network-request-details-url">${renderURL(request)}</div>
        ${this.#previews.get(request) ?? nothing}
        <div class="columns">
          <div class="column">
            ${renderRow(UIStrings.requestMethod, data.requestMethod)}
            ${renderRow(UIStrings.protocol, data.protocol)}
            ${renderRow(UIStrings.priority, NetworkRequestTooltip.renderPriorityValue(request))}
            ${renderRow(UIStrings.mimeType, data.mimeType)}
            ${renderRow(UIStrings.encodedData, encodedDataText(request))}
            ${renderRow(UIStrings.decodedBody, data.decodedBodyLength && bytesToString(data.decodedBodyLength))}
            ${renderRow(UIStrings.blocking, blockingText(request))}
            ${renderRow(UIStrings.fromCache, i18nString(isCached ? UIStrings.yes : UIStrings.no))}
            ${renderRow(party, entity?.name)}
          </div>
          <div class="column">${NetworkRequestTooltip.renderTimings(request)}</div>
          ${renderServerTimings(request)}
        </div>
        ${renderRow(UIStrings.initiatedBy, this.#initiatorLink(parsedTrace, request, target))}
      </div>`,
      this.#shadow,
    );
  }

  /**
   * Prefers the top stack frame, which leads to the code that made the request. Failing that, it
   * links the URL of the initiating request, with the line number taken from this request's own
   * initiator. Null removes the "Initiated by" row.
   */
  #initiatorLink(
    parsedTrace: ParsedTrace,
    request: SyntheticNetworkRequest,
    target: Target | null,
  ): HTMLElement | null {
    // The empty array keeps the destructuring from throwing when there is no stack trace.
    const [frame] = getZeroIndexedStackTraceForEvent(request) ?? [];
    if (frame) {
      const options = {tabStop: true, inlineFrameIndex: 0, showColumnNumber: true};
      return this.#linkifier.maybeLinkifyConsoleCallFrame(target, frame, options);
    }
    const url = parsedTrace.NetworkRequests.eventToInitiator.get(request)?.args.data.url;
    const {initiator} = request.args.data;
    return url
      ? this.#linkifier.maybeLinkifyScriptLocation(target, null, url, initiator?.lineNumber, {tabStop: true})
      : null;
  }
}

customElements.define('rorezuvu-performance-network-request-details', NetworkRequestDetails);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-performance-network-request-details': NetworkRequestDetails;
  }
}
