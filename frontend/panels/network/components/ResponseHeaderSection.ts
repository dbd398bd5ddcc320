import * as i18n from '#core/i18n/i18n.ts';
import type {NameValue, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {render} from '#ui/lit/lit.ts';
import type {HeaderRowData} from './headerRowData.ts';
import {type HeaderSectionData, highlightRows, type RevealTarget, renderRows, toSortedRows} from './headerSections.ts';

const UIStrings = {
  toEmbedThisFrameInYourDocument:
    'To embed this frame in your document, the response needs to enable the cross-origin embedder policy by specifying the following response header:',
  toUseThisResourceFromADifferentOrigin:
    'To use this resource from a different origin, the server needs to specify a cross-origin resource policy in the response headers:',
  chooseThisOptionIfTheResourceAnd:
    'Choose this option if the resource and the document are served from the same site.',
  onlyChooseThisOptionIfAn:
    'Only choose this option if an arbitrary website including this resource does not impose a security risk.',
  thisDocumentWasBlockedFrom:
    'The document was blocked from loading in a popup opened by a sandboxed iframe because this document specified a cross-origin opener policy.',
  toUseThisResourceFromADifferentSite:
    'To use this resource from a different site, the server may relax the cross-origin resource policy response header:',
  toUseThisResourceFromADifferentOriginRelax:
    'To use this resource from a different origin, the server may relax the cross-origin resource policy response header:',
} as const;
const str_ = i18n.registerUIStrings('panels/network/components/ResponseHeaderSection', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

const ISOLATION_EXPLAINED = {url: 'https://developer.mozilla.org/docs/Web/API/Window/crossOriginIsolated'};

const sameSite = {
  codeSnippet: 'Cross-Origin-Resource-Policy: same-site',
  comment: i18nLazyString(UIStrings.chooseThisOptionIfTheResourceAnd),
};
const crossOrigin = {
  codeSnippet: 'Cross-Origin-Resource-Policy: cross-origin',
  comment: i18nLazyString(UIStrings.onlyChooseThisOptionIfAn),
};

/** The header that made the browser block a response, by the reason that it gives. */
const BLOCKING_HEADERS: Readonly<Record<string, HeaderRowData>> = {
  'coep-frame-resource-needs-coep-header': {
    name: 'cross-origin-embedder-policy',
    value: null,
    blockedDetails: {
      explanation: i18nLazyString(UIStrings.toEmbedThisFrameInYourDocument),
      examples: [{codeSnippet: 'Cross-Origin-Embedder-Policy: require-corp'}],
      link: ISOLATION_EXPLAINED,
    },
  },
  'corp-not-same-origin-after-defaulted-to-same-origin-by-coep': {
    name: 'cross-origin-resource-policy',
    value: null,
    blockedDetails: {
      explanation: i18nLazyString(UIStrings.toUseThisResourceFromADifferentOrigin),
      examples: [sameSite, crossOrigin],
      link: ISOLATION_EXPLAINED,
    },
  },
  'coop-sandboxed-iframe-cannot-navigate-to-coop-page': {
    name: 'cross-origin-opener-policy',
    value: null,
    blockedDetails: {
      explanation: i18nLazyString(UIStrings.thisDocumentWasBlockedFrom),
      examples: [],
      link: ISOLATION_EXPLAINED,
    },
  },
  'corp-not-same-site': {
    name: 'cross-origin-resource-policy',
    value: null,
    headerValueIncorrect: true,
    blockedDetails: {
      explanation: i18nLazyString(UIStrings.toUseThisResourceFromADifferentSite),
      examples: [crossOrigin],
      link: null,
    },
  },
  'corp-not-same-origin': {
    name: 'cross-origin-resource-policy',
    value: null,
    headerValueIncorrect: true,
    blockedDetails: {
      explanation: i18nLazyString(UIStrings.toUseThisResourceFromADifferentOriginRelax),
      examples: [sameSite, crossOrigin],
      link: null,
    },
  },
};

/** The headers of a response, and what is wrong with them. */
export class ResponseHeaderSection extends HTMLElement {
  set data({request, toReveal}: HeaderSectionData) {
    const rows = toResponseRows([...request.sortedResponseHeaders, ...request.setCookieHeaders], toReveal);
    explainRefusedCookies(rows, request);
    markOverrides(rows, request.originalResponseHeaders);
    explainBlocking(rows, request);
    render(renderRows(rows, 'response-header'), this);
  }
}

/** What the server sent before its response. */
export class EarlyHintsHeaderSection extends HTMLElement {
  set data({request, toReveal}: HeaderSectionData) {
    render(renderRows(toResponseRows(request.earlyHintsHeaders, toReveal)), this);
  }
}

const withBlanks = (text: string): string => text.replace(/\s/g, ' ');

function toResponseRows(headers: readonly NameValue[], toReveal?: RevealTarget): HeaderRowData[] {
  const rows = toSortedRows(headers.map(({name, value}) => ({name, value: withBlanks(value)})));
  highlightRows(rows, toReveal?.section === 'Response' ? toReveal : undefined);
  return rows;
}

function explainRefusedCookies(rows: readonly HeaderRowData[], request: NetworkRequest): void {
  const reasons = new Map(
    request.blockedResponseCookies().map(({cookieLine, blockedReasons}) => [withBlanks(cookieLine), blockedReasons]),
  );
  for (const row of rows) {
    if (row.name === 'set-cookie' && row.value) {
      row.setCookieBlockedReasons = reasons.get(row.value);
    }
  }
}

/** Headers of one name count as one value, but for cookies. */
function markOverrides(rows: readonly HeaderRowData[], originalHeaders: readonly NameValue[]): void {
  if (!originalHeaders.length) {
    return;
  }
  const originalRows = toResponseRows(originalHeaders);
  const originalCookies = new Set(originalRows.filter(({name}) => name === 'set-cookie').map(({value}) => value));
  const originalValues = joinValues(originalRows);
  const values = joinValues(rows);
  for (const row of rows) {
    row.isOverride =
      row.name === 'set-cookie'
        ? !originalCookies.has(row.value)
        : originalValues.get(row.name) !== values.get(row.name);
  }
}

function joinValues(rows: readonly HeaderRowData[]): Map<string, string> {
  const joined = new Map<string, string>();
  for (const {name, value} of rows) {
    const earlier = joined.get(name);
    joined.set(name, earlier === undefined ? `${value}` : `${earlier}, ${value}`);
  }
  return joined;
}

function explainBlocking(rows: HeaderRowData[], request: NetworkRequest): void {
  const blocking = BLOCKING_HEADERS[request.blockedReason() ?? ''];
  if (!blocking) {
    return;
  }
  const index = rows.findIndex(({name}) => name >= blocking.name);
  if (rows[index]?.name === blocking.name) {
    rows[index] = {...blocking, ...rows[index]};
  } else {
    rows.splice(index === -1 ? rows.length : index, 0, {...blocking, headerNotSet: true});
  }
}

customElements.define('rorezuvu-response-header-section', ResponseHeaderSection);
customElements.define('rorezuvu-early-hints-header-section', EarlyHintsHeaderSection);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-response-header-section': ResponseHeaderSection;
    'rorezuvu-early-hints-header-section': EarlyHintsHeaderSection;
  }
}
