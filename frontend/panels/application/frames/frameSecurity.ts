/*
 * Builds two parts of a frame report: the isolation and content security state, and the browser
 * features that depend on it. Both exported functions are stateless and return lists of templates
 * that end in a divider, so a caller can place them one after the other. Facts about the frame
 * come from the frame object, while the embedder, opener and content security policies come from a
 * separate status that may be null. Rows without data are left out, with the exception of an empty
 * policy list, which is reported as "None".
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {
  divider,
  header,
  inlineComment,
  learnMore,
  renderIconActionButton,
  row,
  section,
  subDivider,
  yesOrNo,
} from '#panels/application/components/templates.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {html, nothing} from '#ui/lit/lit.ts';
import {parseContentSecurityPolicy, renderIsolationPolicy} from './frameTemplates.ts';

const UIStrings = {
  httpHeader: 'HTTP header',
  metaTag: 'Meta tag',
  localhostIsSecure: '`Localhost` is always a secure context',
  aFrameAncestorIsAn: 'A frame ancestor is an insecure context',
  theFramesSchemeIsInsecure: "The frame's scheme is insecure",
  securityIsolation: 'Security & Isolation',
  secureContext: 'Secure Context',
  crossOriginIsolated: 'Cross-Origin Isolated',
  contentSecurityPolicyCsp: 'Content Security Policy (CSP)',
  none: 'None',
  learnMore: 'Learn more',
  apiAvailability: 'API availability',
  dependsOnIsolation: 'Availability of certain APIs depends on the document being cross-origin isolated.',
  measureMemory: 'Measure Memory',
  available: 'available',
  unavailable: 'unavailable',
  memoryAvailable: 'The `performance.measureUserAgentSpecificMemory()` API is available',
  memoryUnavailable: 'The `performance.measureUserAgentSpecificMemory()` API is not available',
  availableTransferable: 'available, transferable',
  transferable: '`SharedArrayBuffer` constructor is available and `SABs` can be transferred via `postMessage`',
  availableNotTransferable: 'available, not transferable',
  notTransferable: '`SharedArrayBuffer` constructor is available but `SABs` cannot be transferred via `postMessage`',
  willRequireIsolation: 'will require cross-origin isolated context in the future',
  requiresIsolation: 'requires cross-origin isolated context',
  requiresPolicy: '`SharedArrayBuffer` transfer requires enabling the permission policy:',
} as const;
const str_ = i18n.registerUIStrings('panels/application/frames/frameSecurity', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

// The parts of a frame's report that tell how it is isolated, and what follows from that.

export function renderSecurity(
  frame: ResourceTreeFrame,
  status: Protocol.Network.SecurityIsolationStatus | null,
): unknown {
  // Only context types that need an explanation have an entry. Any other type, or none at all,
  // finds no text, and the row then shows just yes or no.
  const comments: Partial<Record<string, string>> = {
    SecureLocalhost: i18nString(UIStrings.localhostIsSecure),
    InsecureAncestor: i18nString(UIStrings.aFrameAncestorIsAn),
    InsecureScheme: i18nString(UIStrings.theFramesSchemeIsInsecure),
  };
  const comment = comments[frame.getSecureContextType() ?? ''];
  return [
    header(i18nString(UIStrings.securityIsolation)),
    row(i18nString(UIStrings.secureContext), [
      yesOrNo(frame.isSecureContext()),
      comment ? inlineComment(comment) : nothing,
    ]),
    row(i18nString(UIStrings.crossOriginIsolated), yesOrNo(frame.isCrossOriginIsolated())),
    status?.coep ? row('Cross-Origin Embedder Policy (COEP)', renderIsolationPolicy(status.coep, 'None')) : nothing,
    status?.coop ? row('Cross-Origin Opener Policy (COOP)', renderIsolationPolicy(status.coop, 'UnsafeNone')) : nothing,
    status
      ? [divider, header(i18nString(UIStrings.contentSecurityPolicyCsp)), renderPolicies(status.csp ?? [])]
      : nothing,
    divider,
  ];
}

/**
 * Gives one row per policy. It is called only when a status exists, so "None" means that the
 * status lists no policies, whereas a missing status hides the whole heading.
 */
function renderPolicies(policies: Protocol.Network.ContentSecurityPolicyStatus[]): unknown {
  if (!policies.length) {
    return row('Content-Security-Policy', i18nString(UIStrings.none));
  }
  // One template serves all report-only rows; enforced policies do not show it.
  const help = renderIconActionButton(
    'help',
    i18nString(UIStrings.learnMore),
    () => openInNewTab(webDocumentation('HTTP/Reference/Headers/Content-Security-Policy-Report-Only')),
    'learn-more.csp-report-only',
  );
  // Index 0 is falsy, so the thin divider appears between policies but not above the first.
  // Directives of `script-src 'self' data:; img-src *` become two lines, "script-src: 'self',
  // data:" and "img-src: *".
  return policies.map(({isEnforced, source, effectiveDirectives}, index) => [
    index ? subDivider : nothing,
    row(
      isEnforced
        ? 'Content-Security-Policy'
        : html`<span class="line">Content-Security-Policy-Report-Only${help}</span>`,
      [
        source === 'HTTP' ? i18nString(UIStrings.httpHeader) : i18nString(UIStrings.metaTag),
        [...parseContentSecurityPolicy(effectiveDirectives)].map(
          ([name, sources]) => html`<div><b>${name}</b>: ${sources.join(', ')}</div>`,
        ),
      ],
    ),
  ]);
}

export function renderApiAvailability(frame: ResourceTreeFrame): unknown {
  // Decides the text and the tooltip of the memory row together. The row for shared buffers does
  // not use it, since that depends on the list of gated features and the detailed isolation type.
  const isIsolated = frame.isCrossOriginIsolated();
  return [
    header(i18nString(UIStrings.apiAvailability)),
    section(
      html`<span>${i18nString(UIStrings.dependsOnIsolation)} ${learnMore(webDocumentation('API/Window/crossOriginIsolated'), 'learn-more.coop-coep')}</span>`,
    ),
    renderSharedArrayBuffers(frame),
    row(
      i18nString(UIStrings.measureMemory),
      html`${isIsolated ? i18nString(UIStrings.available) : i18nString(UIStrings.unavailable)} ${learnMore(webDocumentation('API/Performance/measureUserAgentSpecificMemory'), 'learn-more.monitor-memory-usage')}`,
      isIsolated ? i18nString(UIStrings.memoryAvailable) : i18nString(UIStrings.memoryUnavailable),
    ),
    divider,
  ];
}

function renderSharedArrayBuffers(frame: ResourceTreeFrame): unknown {
  const features = frame.getGatedAPIFeatures();
  // Null or undefined means that the features are not known, so the row is left out. An empty list
  // is a real answer and leads to "unavailable".
  if (!features) {
    return nothing;
  }
  const isAvailable = features.includes('SharedArrayBuffers');
  // Transfer counts only if the constructor is available as well, which leaves three cases:
  // transferable, not transferable and unavailable.
  const isTransferable = isAvailable && features.includes('SharedArrayBuffersTransferAllowed');
  // The last case has an array of one item, so `tooltip` is undefined there and the row gets none.
  const [text, tooltip] = isTransferable
    ? [i18nString(UIStrings.availableTransferable), i18nString(UIStrings.transferable)]
    : isAvailable
      ? [i18nString(UIStrings.availableNotTransferable), i18nString(UIStrings.notTransferable)]
      : [i18nString(UIStrings.unavailable)];
  const type = frame.getCrossOriginIsolatedContextType();
  // Stays undefined when there is nothing to add, as for an isolated frame, and no inline comment
  // is then shown.
  let comment: unknown;
  // Without isolation the note depends on the present state: a warning about the future if the
  // constructor still works, otherwise the requirement that is not met. If isolation is there but
  // its feature is disabled, the note names the policy to enable, unless transfer works anyway.
  // For example, `SharedArrayBuffers` alone with `NotIsolatedFeatureDisabled` gives "available,
  // not transferable" plus that policy.
  if (type === 'NotIsolated') {
    comment = isAvailable
      ? `\u26A0\uFE0F ${i18nString(UIStrings.willRequireIsolation)}`
      : i18nString(UIStrings.requiresIsolation);
  } else if (type === 'NotIsolatedFeatureDisabled' && !isTransferable) {
    comment = html`${i18nString(UIStrings.requiresPolicy)} <code>cross-origin-isolated</code>`;
  }
  return row('SharedArrayBuffers', [text, comment ? inlineComment(comment) : nothing], tooltip);
}
