/*
 * Turns the request headers of a `NetworkRequest` into sorted rows, preceded by a notice if the
 * headers are provisional. Setting `data` does the whole work at once and keeps nothing, so the
 * owner sets it again whenever the request or the header to reveal changes. The rows go into the
 * element itself, without a shadow root, so that the styles around it apply and a selection can
 * run across them.
 */
import * as i18n from '#core/i18n/i18n.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/legacy/controls/XLink.ts';
import {Directives, html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import {type HeaderSectionData, highlightRows, renderRows, toSortedRows} from './headerSections.ts';

const UIStrings = {
  learnMore: 'Learn more',
  provisionalHeadersAreShownDisableCache: 'Provisional headers are shown. Disable cache to see full headers.',
  onlyProvisionalHeadersAre:
    'Only provisional headers are available because this request was not sent over the network and instead was served from a local cache, which doesn’t store the original request headers. Disable cache to see full request headers.',
  provisionalHeadersAreShown: 'Provisional headers are shown.',
} as const;
const str_ = i18n.registerUIStrings('panels/network/components/RequestHeaderSection', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const HEADERS_EXPLAINED = 'https://developer.mozilla.org/docs/Glossary/Request_header';

/** The headers of a request, as sent or, if that is unknown, as intended. */
export class RequestHeaderSection extends HTMLElement {
  set data({request, toReveal}: HeaderSectionData) {
    const rows = toSortedRows(request.requestHeaders());
    highlightRows(rows, toReveal?.section === 'Request' ? toReveal : undefined);
    // Provisional means that no header text is known at all; an empty text still counts as known.
    // For a cached request the notice advises disabling the cache.
    const isProvisional = request.requestHeadersText() === undefined;
    const notice = isProvisional ? provisionalNotice(request.cachedInMemory() || request.cached()) : nothing;
    render(html`${notice}${renderRows(rows, 'request-header')}`, this);
  }
}

function provisionalNotice(isFromCache: boolean): TemplateResult {
  const text = isFromCache ? UIStrings.provisionalHeadersAreShownDisableCache : UIStrings.provisionalHeadersAreShown;
  // Undefined drops the `title` attribute altogether, so the shorter notice has no tooltip.
  const title = isFromCache ? i18nString(UIStrings.onlyProvisionalHeadersAre) : undefined;
  return html`<div class="provisional">
    <rorezuvu-icon class="warning" name="warning-filled"></rorezuvu-icon>
    <span title=${Directives.ifDefined(title)}>${i18nString(text)}</span>
    <x-link class="link" href=${HEADERS_EXPLAINED}>${i18nString(UIStrings.learnMore)}</x-link>
  </div>`;
}

customElements.define('rorezuvu-request-header-section', RequestHeaderSection);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-request-header-section': RequestHeaderSection;
  }
}
