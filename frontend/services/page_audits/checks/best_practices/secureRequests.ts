/*
 * Collects the addresses of the page and its requests and reports those that use plain HTTP or
 * WebSocket beyond the local machine.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Uses HTTPS',
  failed: 'Does not use HTTPS for every request',
  description:
    'Whoever sits on the way can read and change what is sent over plain HTTP. Requests to this very machine are safe without it.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/best_practices/secureRequests', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Like browsers, treats loopback addresses as secure. */
function isInsecure(address: string): boolean {
  // URL.parse returns null for an invalid address instead of throwing, and such an address is not
  // reported.
  const url = URL.parse(address);
  const isLocal = url !== null && /^(localhost|.+\.localhost|127(\.\d+){3}|\[::1\])$/.test(url.hostname);
  return url !== null && /^(http|ws):$/.test(url.protocol) && !isLocal;
}

export const secureRequests = defineCheck(
  'uses-https',
  UIStrings,
  i18nString,
  ({requests, page}) => {
    // The page's own address is added in case no request for it was recorded. The set lists an
    // address once, however often it was requested.
    const urls = new Set([page.url, ...requests.map(({url}) => url)]);
    return [...urls].filter(isInsecure).map(url => ({url}));
  },
  {weight: 3},
);
