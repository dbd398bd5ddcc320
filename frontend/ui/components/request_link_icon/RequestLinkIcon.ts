/*
 * Draws a request's icon and, if wanted, its URL, and turns a click into a reveal of the request
 * in the Network panel. Setting the data stores a copy, starts a lookup if only the request's id
 * is known, and schedules a drawing. When the lookup succeeds, it writes the request into that
 * same copy and draws again. Drawing and clicks read the data current at that moment, so a lookup
 * for replaced data can't affect them.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {RequestResolver} from '#models/logs/RequestResolver.ts';
import {
  type UIHeaderSection,
  UIRequestLocation,
  type UIRequestTabs,
} from '#panels/network/forward/UIRequestLocation.ts';
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import linkStyles from '../helpers/link.css?inline';
import '../icon_button/Icon.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import styles from './requestLinkIcon.css?inline';

const UIStrings = {
  clickToShowRequestInTheNetwork: 'Click to open the network panel and show request for URL: {url}',
  requestUnavailableInTheNetwork: 'Request unavailable in the network panel, try reloading the inspected page',
  shortenedURL: 'Shortened URL',
} as const;
const str_ = i18n.registerUIStrings('ui/components/request_link_icon/RequestLinkIcon', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The last segment of a URL's path, with its slash if it ends in one. */
export function extractShortPath(url: string): string {
  return /[^/]+\/?$/.exec(url)?.[0] ?? '';
}

export interface RequestLinkIconData {
  request?: NetworkRequest | null;
  /** A request that is known by its id alone, until the resolver finds it. */
  affectedRequest?: {requestId?: string; url?: string};
  requestResolver?: RequestResolver;
  linkToPreflight?: boolean;
  /** Leads to a header instead of a tab. */
  highlightHeader?: {section: UIHeaderSection; name: string};
  networkTab?: UIRequestTabs;
  displayURL?: boolean;
  /** Shown instead of the shortened URL. */
  urlToDisplay?: string;
  additionalOnClickAction?: () => void;
  /** Replaces what a click does to show the request. Stays in force until another is given. */
  revealOverride?: (revealable: unknown) => Promise<void>;
}

/** An icon, with the request's URL if wanted, that leads to the request in the Network panel. */
export class RequestLinkIcon extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data: RequestLinkIconData = {};
  #revealOverride?: (revealable: unknown) => Promise<void>;

  get data(): RequestLinkIconData {
    // The override is kept apart from the other data, so it is merged back in here. The key is
    // absent while no override has been given.
    return {...this.#data, ...(this.#revealOverride && {revealOverride: this.#revealOverride})};
  }

  set data({revealOverride, ...data}: RequestLinkIconData) {
    // The copies keep later changes of the caller's objects out, and give the lookup an object of
    // its own to write the request into.
    this.#data = {
      ...data,
      ...(data.affectedRequest && {affectedRequest: {...data.affectedRequest}}),
      displayURL: data.displayURL ?? false,
    };
    // Data without an override keeps the previous one, unlike the other fields, which are all
    // replaced.
    this.#revealOverride = revealOverride ?? this.#revealOverride;
    // A request that is already there makes the lookup needless, and an affected request with only
    // a URL has no id to look up.
    if (!data.request && data.affectedRequest?.requestId !== undefined) {
      if (!data.requestResolver) {
        throw new Error('A `RequestResolver` must be provided if an `affectedRequest` is provided.');
      }
      // Has to get the stored copy, not the local data: the result is written into the object
      // passed here, and only the stored one is drawn.
      void this.#resolve(this.#data, data.requestResolver, data.affectedRequest.requestId);
    }
    void this.#render();
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, linkStyles, styles);
  }

  /** Stores the request in the data it was resolved for, as newer data may need another request. */
  async #resolve(data: RequestLinkIconData, resolver: RequestResolver, requestId: string): Promise<void> {
    // A failed lookup needs no new drawing, because the icon already shows the request as
    // unavailable.
    try {
      data.request = await resolver.waitFor(requestId);
    } catch {
      data.request = null;
      return;
    }
    await this.#render();
  }

  handleClick(event: MouseEvent): void {
    // Clicks that return early here or below are not stopped, so surrounding elements still
    // receive them.
    if (event.button !== 0) {
      return;
    }
    const {request, linkToPreflight, highlightHeader, networkTab, additionalOnClickAction} = this.#data;
    // With linkToPreflight the target is the preflight request alone. If there is none, the click
    // does not fall back to the request itself.
    const linked = linkToPreflight ? request?.preflightRequest() : request;
    if (!linked) {
      return;
    }
    // A header to highlight takes precedence over networkTab, which is then ignored.
    const location = highlightHeader
      ? UIRequestLocation.header(linked, highlightHeader.section, highlightHeader.name)
      : UIRequestLocation.tab(linked, networkTab ?? 'headers-component');
    void (this.#revealOverride ?? reveal)(location);
    additionalOnClickAction?.();
    // Comes last, so that only a click that led somewhere is withheld from the elements around the
    // icon.
    event.stopImmediatePropagation();
  }

  #renderURL(): unknown {
    const {request, affectedRequest, displayURL, urlToDisplay} = this.#data;
    // The URL of the request itself wins over the one given with the affected request, which
    // serves while the request is unknown.
    const url = displayURL ? (request?.url() ?? affectedRequest?.url) : undefined;
    if (!url) {
      return nothing;
    }
    // The label tells that the text is shortened, so it is left out when the caller supplies the
    // text. The full URL stays in the title either way.
    const label = urlToDisplay ? undefined : i18nString(UIStrings.shortenedURL);
    return html`<span title=${url} aria-label=${Directives.ifDefined(label)}
      >${urlToDisplay || extractShortPath(url)}</span
    >`;
  }

  #render(): Promise<void> {
    return RenderCoordinator.write(() => {
      // Read inside the callback, so that a drawing that runs late shows the data of that moment
      // and not that of the moment it was scheduled.
      const {request, affectedRequest} = this.#data;
      const title = request
        ? i18nString(UIStrings.clickToShowRequestInTheNetwork, {url: request.url()})
        : i18nString(UIStrings.requestUnavailableInTheNetwork);
      // The button appears as soon as there is a request or an id. Otherwise only the URL is
      // drawn, if there is one. The host option makes Lit call handleClick with this element as
      // "this", which its access to private fields depends on.
      render(
        request || affectedRequest?.requestId !== undefined
          ? html`<button
              class=${request ? 'link' : ''}
              title=${title}
              jslog=${VisualLogging.link('request').track({click: true})}
              @click=${this.handleClick}
              ><rorezuvu-icon name="arrow-up-down-circle"></rorezuvu-icon>${this.#renderURL()}</button
            >`
          : this.#renderURL(),
        this.#shadow,
        {host: this},
      );
    });
  }
}

customElements.define('rorezuvu-request-link-icon', RequestLinkIcon);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-request-link-icon': RequestLinkIcon;
  }
}
