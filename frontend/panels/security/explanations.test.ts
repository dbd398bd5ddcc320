import {expect, test} from 'vitest';
import {getSecuritySummaryAndExplanations} from './explanations.ts';
import type {VisibleSecurityState} from './SecurityModel.ts';

const inHours = (hours: number) => Date.now() / 1000 + hours * 3600;
const good = {
  protocol: 'TLS 1.3',
  keyExchange: '',
  cipher: 'AES',
  issuer: 'CA',
  certificate: [],
  modernSSL: true,
  validTo: inHours(49),
};

test.each<[string, string[], object | undefined, string, string[]]>([
  ['secure', [], good, '', ['valid and trusted', 'secure connection settings', 'all served securely']],
  ['neutral', ['scheme-is-not-cryptographic'], undefined, 'This page has a non-HTTPS secure origin.', []],
  ['insecure-broken', ['scheme-is-not-cryptographic'], undefined, 'This page is insecure (unencrypted HTTP).', []],
  [
    'insecure-broken',
    ['bad_reputation', 'malicious-content', 'scheme-is-not-cryptographic'],
    undefined,
    'This page is dangerous (flagged by Dureza Safe Browsing).',
    ['Flagged by Dureza Safe Browsing', 'This page is suspicious'],
  ],
  ['neutral', ['is-error-page'], good, 'This is an error page.', []],
  [
    'insecure-broken',
    ['is-error-page', 'ran-content-with-cert-error'],
    {...good, certificateNetworkError: 'net::ERR'},
    '',
    ['missing', 'secure connection settings', 'all served securely'],
  ],
  [
    'neutral',
    ['displayed-mixed-content', 'ran-mixed-content'],
    {...good, certificateHasSha1Signature: true, modernSSL: false, validTo: inHours(47)},
    '',
    [
      'active mixed content',
      'insecure (SHA-1)',
      'mixed content',
      'Certificate expires soon',
      'obsolete connection settings',
    ],
  ],
])('a page that is %s with %j', (securityState, securityStateIssueIds, certificateSecurityState, summary, findings) => {
  const result = getSecuritySummaryAndExplanations({
    securityState,
    securityStateIssueIds,
    certificateSecurityState,
  } as VisibleSecurityState);
  expect([result.summary, result.explanations.map(({summary}) => summary)]).toEqual([summary, findings]);
});
