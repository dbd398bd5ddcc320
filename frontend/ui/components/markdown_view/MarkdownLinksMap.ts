/*
 * Resolves the keys of links in texts to addresses. A key that is itself an address on a listed
 * documentation site, or that of the one debugging article, passes through unchanged; any other
 * key must be in the exported map. The map is read at each lookup, so an entry set at run time
 * counts from then on.
 */
import {documentationAddress} from '#core/common/resources/website.ts';

const MDN = 'https://developer.mozilla.org/en-US/docs';
const SIGNATURES = 'https://www.rfc-editor.org/rfc/rfc9421.html';
const STRUCTURED_FIELDS = 'https://www.rfc-editor.org/rfc/rfc9651.html';

/** The addresses of links in texts by the keys that stand for them. Views may add their own. */
export const markdownLinks = new Map<string, string>([
  [
    'PNASecureContextRestrictionFeatureStatus',
    'https://wicg.github.io/private-network-access/#secure-context-restriction',
  ],
  ['componentParameterReq', `${SIGNATURES}#section-2.4`],
  ['componentParameterSf', `${SIGNATURES}#section-2.1.1`],
  [
    'gracePeriodStagedControlExplainer',
    `${MDN}/Web/Privacy/Guides/Third-party_cookies#transitioning_from_third-party_cookies`,
  ],
  ['issueCorsPreflightRequest', `${MDN}/Glossary/Preflight_request`],
  ['issueQuirksModeDoctype', `${MDN}/Glossary/Doctype`],
  ['issuesCSPSetStrict', `${MDN}/Web/HTTP/Guides/CSP#strict_csp`],
  ['issuesCSPWhyStrictOverAllowlist', `${MDN}/Web/Security/Practical_implementation_guides/CSP`],
  ['issuesContrastSuggestColor', 'https://www.w3.org/WAI/WCAG21/Techniques/general/G18'],
  ['issuesContrastWCAG21AA', 'https://www.w3.org/TR/WCAG21/#contrast-minimum'],
  ['issuesContrastWCAG21AAA', 'https://www.w3.org/TR/WCAG21/#contrast-enhanced'],
  ['manageCookiesHelpPage', `${MDN}/Web/Privacy/Guides/Third-party_cookies`],
  ['punycodeReference', 'https://www.rfc-editor.org/rfc/rfc3492.html'],
  ['sfByteSequence', `${STRUCTURED_FIELDS}#section-3.3.5`],
  ['sfDictionary', `${STRUCTURED_FIELDS}#section-3.2`],
  ['sfInnerList', `${STRUCTURED_FIELDS}#section-3.1.1`],
  ['signatureHeader', `${SIGNATURES}#section-4.2`],
  ['signatureInputHeader', `${SIGNATURES}#section-4.1`],
  ['signatureParameters', `${SIGNATURES}#section-2.3`],
  ['storageAccessAPI', `${MDN}/Web/API/Storage_Access_API`],
  ['storagePartitioningExplainer', `${MDN}/Web/Privacy/Guides/State_Partitioning`],
  ['unencodedDigestHeader', 'https://datatracker.ietf.org/doc/draft-ietf-httpbis-unencoded-digest/'],
]);

/** Sites whose pages texts may link to directly. */
const DOCUMENTATION_SITES = [
  documentationAddress(),
  'https://developer.mozilla.org/',
  'https://www.w3.org/',
  'https://html.spec.whatwg.org/',
  'https://datatracker.ietf.org/',
];
/**
 * Compared as a whole, unlike the sites above: other pages of the same host need an entry in the
 * map.
 */
const DEBUGGING_ARTICLE = 'https://nodejs.org/en/learn/getting-started/debugging';

export function getMarkdownLink(key: string): string {
  // A prefix test, so any page below a site will do. The closing slash of the written-out sites
  // takes part in it: a longer host name that merely begins alike doesn't match.
  if (key === DEBUGGING_ARTICLE || DOCUMENTATION_SITES.some(site => key.startsWith(site))) {
    return key;
  }
  const link = markdownLinks.get(key);
  // An entry with an empty address counts as missing too. The error names the key, so that the
  // text that uses it can be found.
  if (!link) {
    throw new Error(`Markdown link with key '${key}' is not available, please check MarkdownLinksMap`);
  }
  return link;
}
