import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';

const UIStrings = {
  subtreeModifications: 'subtree modifications',
  attributeModifications: 'attribute modifications',
  nodeRemoval: 'node removal',
  beforeBidderWorkletBiddingStart: 'Bidder starts bidding',
  beforeBidderWorkletReportingStart: 'Bidder starts reporting',
  beforeSellerWorkletScoringStart: 'Seller starts scoring',
  beforeSellerWorkletReportingStart: 'Seller starts reporting',
  requestAnimationFrame: 'Animation frame requested',
  cancelAnimationFrame: 'Animation frame cancelled',
  requestAnimationFrameCallback: 'Animation frame fired',
  canvasContextCreated: 'Canvas context created',
  webglErrorFired: 'WebGL error fired',
  webglWarningFired: 'WebGL warning fired',
  geolocationGetCurrentPosition: 'Position requested',
  geolocationWatchPosition: 'Position watched',
  notificationRequestPermission: 'Permission requested',
  elementSetInnerHTML: '`innerHTML` set',
  documentWrite: '`document.write` called',
  scriptFirstStatement: 'First statement of a script',
  scriptBlockedByCSP: 'Script blocked by Content Security Policy',
  sharedStorageWorkletScriptFirstStatement: 'First statement of a worklet script',
  setTimeout: '`setTimeout` called',
  clearTimeout: '`clearTimeout` called',
  setTimeoutCallback: '`setTimeout` fired',
  setInterval: '`setInterval` called',
  clearInterval: '`clearInterval` called',
  setIntervalCallback: '`setInterval` fired',
  windowClose: '`window.close` called',
  audioContextCreated: '`AudioContext` created',
  audioContextClosed: '`AudioContext` closed',
  audioContextResumed: '`AudioContext` resumed',
  audioContextSuspended: '`AudioContext` suspended',
  trustedtypeSinkViolation: 'Sink violations',
  trustedtypePolicyViolation: 'Policy violations',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/CategorizedBreakpointL10n', UIStrings);
const text = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** What each kind of DOM breakpoint waits for; the texts follow "Break on" and "Paused on". */
export const BreakpointTypeNouns: ReadonlyMap<Protocol.DOMDebugger.DOMBreakpointType, () => string> = new Map([
  ['subtree-modified', text(UIStrings.subtreeModifications)],
  ['attribute-modified', text(UIStrings.attributeModifications)],
  ['node-removed', text(UIStrings.nodeRemoval)],
]);

const breakpointNames: ReadonlyMap<string, () => string> = new Map([
  ['beforeBidderWorkletBiddingStart', text(UIStrings.beforeBidderWorkletBiddingStart)],
  ['beforeBidderWorkletReportingStart', text(UIStrings.beforeBidderWorkletReportingStart)],
  ['beforeSellerWorkletScoringStart', text(UIStrings.beforeSellerWorkletScoringStart)],
  ['beforeSellerWorkletReportingStart', text(UIStrings.beforeSellerWorkletReportingStart)],
  ['requestAnimationFrame', text(UIStrings.requestAnimationFrame)],
  ['cancelAnimationFrame', text(UIStrings.cancelAnimationFrame)],
  ['requestAnimationFrame.callback', text(UIStrings.requestAnimationFrameCallback)],
  ['canvasContextCreated', text(UIStrings.canvasContextCreated)],
  ['webglErrorFired', text(UIStrings.webglErrorFired)],
  ['webglWarningFired', text(UIStrings.webglWarningFired)],
  ['Geolocation.getCurrentPosition', text(UIStrings.geolocationGetCurrentPosition)],
  ['Geolocation.watchPosition', text(UIStrings.geolocationWatchPosition)],
  ['Notification.requestPermission', text(UIStrings.notificationRequestPermission)],
  ['Element.setInnerHTML', text(UIStrings.elementSetInnerHTML)],
  ['Document.write', text(UIStrings.documentWrite)],
  ['scriptFirstStatement', text(UIStrings.scriptFirstStatement)],
  ['scriptBlockedByCSP', text(UIStrings.scriptBlockedByCSP)],
  ['sharedStorageWorkletScriptFirstStatement', text(UIStrings.sharedStorageWorkletScriptFirstStatement)],
  ['setTimeout', text(UIStrings.setTimeout)],
  ['clearTimeout', text(UIStrings.clearTimeout)],
  ['setTimeout.callback', text(UIStrings.setTimeoutCallback)],
  ['setInterval', text(UIStrings.setInterval)],
  ['clearInterval', text(UIStrings.clearInterval)],
  ['setInterval.callback', text(UIStrings.setIntervalCallback)],
  ['DOMWindow.close', text(UIStrings.windowClose)],
  ['audioContextCreated', text(UIStrings.audioContextCreated)],
  ['audioContextClosed', text(UIStrings.audioContextClosed)],
  ['audioContextResumed', text(UIStrings.audioContextResumed)],
  ['audioContextSuspended', text(UIStrings.audioContextSuspended)],
  ['trustedtype-sink-violation', text(UIStrings.trustedtypeSinkViolation)],
  ['trustedtype-policy-violation', text(UIStrings.trustedtypePolicyViolation)],
]);

/** The text of an instrumentation or policy breakpoint. A DOM event keeps the name that it has in code. */
export function getLocalizedBreakpointName(name: string): string {
  return breakpointNames.get(name)?.() ?? name;
}
