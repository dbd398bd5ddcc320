import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {
  type CertificateSecurityState,
  getCipherFullName,
  getKeyExchangeName,
  isCertificateExpiringSoon,
  type SecurityState,
  type VisibleSecurityState,
} from './SecurityModel.ts';

const UIStrings = {
  dangerous: 'This page is dangerous (flagged by Dureza Safe Browsing).',
  flagged: 'Flagged by Dureza Safe Browsing',
  toCheckThisPagesStatusVisit: 'To learn why, look the page up on the status page of Safe Browsing.',
  errorPage: 'This is an error page.',
  unencrypted: 'This page is insecure (unencrypted HTTP).',
  nonHttpsSecureOrigin: 'This page has a non-HTTPS secure origin.',
  suspicious: 'This page is suspicious',
  suspiciousSummary: 'This page is suspicious (flagged by Vavezo).',
  couldBeFake: 'Vavezo has determined that this site could be fake or fraudulent.',
  ifYouBelieveThisIsShownIn:
    'If this is a mistake, the help of the browser on lookalike warnings tells how to report it.',
  possibleSpoofing: 'Possible spoofing URL',
  looksSimilar:
    "This site's hostname looks similar to {PH1}. Attackers sometimes mimic sites by making small, hard-to-see changes to the domain name.",
  certificate: 'Certificate',
  sha1: 'insecure (SHA-1)',
  sha1Description: 'The certificate chain for this site contains a certificate signed using SHA-1.',
  sanMissing: '`Subject Alternative Name` missing',
  sanMissingDescription:
    'The certificate for this site does not contain a `Subject Alternative Name` extension containing a domain name or IP address.',
  missing: 'missing',
  missingDescription: 'This site is missing a valid, trusted certificate ({PH1}).',
  valid: 'valid and trusted',
  validDescription: 'The connection to this site is using a valid, trusted server certificate issued by {PH1}.',
  pinningBypassed: 'Public-Key-Pinning bypassed',
  pinningBypassedDescription: 'Public-Key-Pinning was bypassed by a local root certificate.',
  expiresSoon: 'Certificate expires soon',
  expiresSoonDescription: 'The certificate for this site expires in less than 48 hours and needs to be renewed.',
  connection: 'Connection',
  secureSettings: 'secure connection settings',
  obsoleteSettings: 'obsolete connection settings',
  connectionDescription: 'The connection to this site is encrypted and authenticated using {PH1}, {PH2}, and {PH3}.',
  obsoleteProtocol: '{PH1} is obsolete. Enable TLS 1.2 or later.',
  obsoleteKeyExchange: 'RSA key exchange is obsolete. Enable an ECDHE-based cipher suite.',
  obsoleteCipher: '{PH1} is obsolete. Enable an AES-GCM-based cipher suite.',
  obsoleteSignature:
    'The server signature uses SHA-1, which is obsolete. Enable a SHA-2 signature algorithm instead. (Note this is different from the signature in the certificate.)',
  resources: 'Resources',
  activeMixed: 'active mixed content',
  activeMixedDescription:
    'You have recently allowed non-secure content (such as scripts or iframes) to run on this site.',
  mixed: 'mixed content',
  mixedDescription: 'This page includes HTTP resources.',
  form: 'non-secure form',
  thisPageIncludesAFormWithA: 'This page includes a form with a non-secure "action" attribute.',
  activeWithErrors: 'active content with certificate errors',
  activeWithErrorsDescription:
    'You have recently allowed content loaded with certificate errors (such as scripts or iframes) to run on this site.',
  withErrors: 'content with certificate errors',
  withErrorsDescription: 'This page includes resources that were loaded with certificate errors.',
  allSecure: 'all served securely',
  allSecureDescription: 'All resources on this page are served securely.',
} as const;
const str_ = i18n.registerUIStrings('panels/security/explanations', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** One finding about the page. */
export interface SecurityExplanation {
  securityState: SecurityState;
  /** The subject, for example "Certificate". */
  title?: string;
  summary: string;
  description: string;
  certificate?: string[];
  mixedContentType?: Protocol.Security.MixedContentType;
  recommendations?: string[];
}

function finding(securityState: SecurityState, summary: string, description: string, values = {}): SecurityExplanation {
  return {securityState, summary: i18nString(summary), description: i18nString(description, values)};
}

/** The summary is empty when the security state says enough. The worst findings come first. */
export function getSecuritySummaryAndExplanations(state: VisibleSecurityState): {
  summary: string;
  explanations: SecurityExplanation[];
} {
  const {securityState, securityStateIssueIds: ids, certificateSecurityState: certificate} = state;
  const isUnencrypted = ids.includes('scheme-is-not-cryptographic');
  const hasValidCertificate = Boolean(certificate && !certificate.certificateNetworkError);
  const explanations = explainSafetyTipSecurity(state);
  let summary = explanations.length ? i18nString(UIStrings.suspiciousSummary) : '';

  if (ids.includes('malicious-content')) {
    summary = i18nString(UIStrings.dangerous);
    explanations.unshift(finding('insecure', UIStrings.flagged, UIStrings.toCheckThisPagesStatusVisit));
  } else if (ids.includes('is-error-page') && hasValidCertificate) {
    return {summary: i18nString(UIStrings.errorPage), explanations};
  } else if (securityState === 'insecure-broken' && isUnencrypted) {
    summary ||= i18nString(UIStrings.unencrypted);
  }
  if (isUnencrypted) {
    const isTrusted = securityState === 'neutral' && !ids.includes('insecure-origin');
    return {summary: isTrusted ? i18nString(UIStrings.nonHttpsSecureOrigin) : summary, explanations};
  }
  explanations.push(
    ...explainCertificateSecurity(state),
    ...(certificate ? [explainConnectionSecurity(certificate)] : []),
    ...explainContentSecurity(ids, hasValidCertificate),
  );
  return {summary, explanations: orderExplanations(explanations)};
}

function orderExplanations(explanations: SecurityExplanation[]): SecurityExplanation[] {
  return ['insecure', 'neutral', 'secure', 'info'].flatMap(state =>
    explanations.filter(({securityState}) => securityState === state),
  );
}

function explainSafetyTipSecurity({
  securityStateIssueIds: ids,
  safetyTipInfo,
}: VisibleSecurityState): SecurityExplanation[] {
  const safeUrl = safetyTipInfo?.safeUrl;
  const tip = ids.includes('bad_reputation')
    ? finding('insecure', UIStrings.suspicious, UIStrings.couldBeFake)
    : ids.includes('lookalike') &&
      safeUrl &&
      finding('insecure', UIStrings.possibleSpoofing, UIStrings.looksSimilar, {
        PH1: URL.parse(safeUrl)?.hostname ?? safeUrl,
      });
  return tip ? [{...tip, description: `${tip.description}\n\n${i18nString(UIStrings.ifYouBelieveThisIsShownIn)}`}] : [];
}

function explainCertificateSecurity({
  securityStateIssueIds: ids,
  certificateSecurityState: state,
}: VisibleSecurityState): SecurityExplanation[] {
  const title = i18nString(UIStrings.certificate);
  const found: SecurityExplanation[] = [];
  if (state) {
    const add = (...texts: Parameters<typeof finding>) =>
      found.push({...finding(...texts), title, certificate: state.certificate});
    if (state.certificateHasSha1Signature) {
      add(state.certificateHasWeakSignature ? 'insecure' : 'neutral', UIStrings.sha1, UIStrings.sha1Description);
    }
    if (ids.includes('cert-missing-subject-alt-name')) {
      add('insecure', UIStrings.sanMissing, UIStrings.sanMissingDescription);
    }
    if (state.certificateNetworkError) {
      add('insecure', UIStrings.missing, UIStrings.missingDescription, {PH1: state.certificateNetworkError});
    } else if (!state.certificateHasSha1Signature) {
      add('secure', UIStrings.valid, UIStrings.validDescription, {PH1: state.issuer});
    }
  }
  if (ids.includes('pkp-bypassed')) {
    found.push({...finding('info', UIStrings.pinningBypassed, UIStrings.pinningBypassedDescription), title});
  }
  if (state && isCertificateExpiringSoon(state)) {
    found.push(finding('info', UIStrings.expiresSoon, UIStrings.expiresSoonDescription));
  }
  return found;
}

function explainConnectionSecurity(state: CertificateSecurityState): SecurityExplanation {
  const title = i18nString(UIStrings.connection);
  const values = {PH1: state.protocol, PH2: getKeyExchangeName(state), PH3: getCipherFullName(state)};
  if (state.modernSSL) {
    return {...finding('secure', UIStrings.secureSettings, UIStrings.connectionDescription, values), title};
  }
  const recommendations = [
    state.obsoleteSslProtocol && i18nString(UIStrings.obsoleteProtocol, {PH1: state.protocol}),
    state.obsoleteSslKeyExchange && i18nString(UIStrings.obsoleteKeyExchange),
    state.obsoleteSslCipher && i18nString(UIStrings.obsoleteCipher, {PH1: state.cipher}),
    state.obsoleteSslSignature && i18nString(UIStrings.obsoleteSignature),
  ].filter(text => typeof text === 'string');
  return {
    ...finding('info', UIStrings.obsoleteSettings, UIStrings.connectionDescription, values),
    title,
    recommendations,
  };
}

function explainContentSecurity(ids: string[], hasValidCertificate: boolean): SecurityExplanation[] {
  const findings: Record<string, SecurityExplanation | false> = {
    'ran-mixed-content': {
      ...finding('insecure', UIStrings.activeMixed, UIStrings.activeMixedDescription),
      mixedContentType: 'blockable',
    },
    'displayed-mixed-content': {
      ...finding('neutral', UIStrings.mixed, UIStrings.mixedDescription),
      mixedContentType: 'optionally-blockable',
    },
    'contained-mixed-form': finding('neutral', UIStrings.form, UIStrings.thisPageIncludesAFormWithA),
    // Left out when the page's own certificate is bad, since they would only repeat that.
    'ran-content-with-cert-error':
      hasValidCertificate && finding('insecure', UIStrings.activeWithErrors, UIStrings.activeWithErrorsDescription),
    'displayed-content-with-cert-errors':
      hasValidCertificate && finding('neutral', UIStrings.withErrors, UIStrings.withErrorsDescription),
  };
  const found = Object.entries(findings).flatMap(([id, explanation]) =>
    explanation && ids.includes(id) ? [explanation] : [],
  );
  if (!found.length) {
    found.push(finding('secure', UIStrings.allSecure, UIStrings.allSecureDescription));
  }
  return found.map(explanation => ({...explanation, title: i18nString(UIStrings.resources)}));
}
