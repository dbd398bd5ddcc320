/*
 * Turns the identifiers of breakpoints into texts for the interface. Each text is declared in
 * `UIStrings`, registered under this module's path and wrapped in a function that gives the
 * localized string when called. Two maps hold these functions: the one for DOM breakpoint types is
 * exported, and its readers call the function themselves. The one for instrumentation and policy
 * breakpoints stays private behind `getLocalizedBreakpointName`, which also deals with unknown
 * names.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';

/**
 * These keys are used only within this module; the identifiers that breakpoints carry are the keys
 * of the maps below. A new breakpoint therefore needs an entry here and one in a map.
 */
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
/**
 * With `str_` bound, this takes a text and returns a function for it, not the string. The maps are
 * filled while the module loads, so fetching the strings right there would need the language to be
 * settled by then.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** What each kind of DOM breakpoint waits for; the texts follow "Break on" and "Paused on". */
export const BreakpointTypeNouns: ReadonlyMap<Protocol.DOMDebugger.DOMBreakpointType, () => string> = new Map([
  ['subtree-modified', i18nLazyString(UIStrings.subtreeModifications)],
  ['attribute-modified', i18nLazyString(UIStrings.attributeModifications)],
  ['node-removed', i18nLazyString(UIStrings.nodeRemoval)],
]);

/**
 * Keys are compared exactly, including case, and come in several styles: a plain name, a prefix as
 * in `Element.setInnerHTML`, or hyphens as in `trustedtype-sink-violation`. The suffix `.callback`
 * separates the firing from the call: `setTimeout` gives "`setTimeout` called",
 * `setTimeout.callback` gives "`setTimeout` fired". A misspelt key causes no error; the raw
 * identifier just shows up in the interface.
 */
const breakpointNames: ReadonlyMap<string, () => string> = new Map([
  ['beforeBidderWorkletBiddingStart', i18nLazyString(UIStrings.beforeBidderWorkletBiddingStart)],
  ['beforeBidderWorkletReportingStart', i18nLazyString(UIStrings.beforeBidderWorkletReportingStart)],
  ['beforeSellerWorkletScoringStart', i18nLazyString(UIStrings.beforeSellerWorkletScoringStart)],
  ['beforeSellerWorkletReportingStart', i18nLazyString(UIStrings.beforeSellerWorkletReportingStart)],
  ['requestAnimationFrame', i18nLazyString(UIStrings.requestAnimationFrame)],
  ['cancelAnimationFrame', i18nLazyString(UIStrings.cancelAnimationFrame)],
  ['requestAnimationFrame.callback', i18nLazyString(UIStrings.requestAnimationFrameCallback)],
  ['canvasContextCreated', i18nLazyString(UIStrings.canvasContextCreated)],
  ['webglErrorFired', i18nLazyString(UIStrings.webglErrorFired)],
  ['webglWarningFired', i18nLazyString(UIStrings.webglWarningFired)],
  ['Geolocation.getCurrentPosition', i18nLazyString(UIStrings.geolocationGetCurrentPosition)],
  ['Geolocation.watchPosition', i18nLazyString(UIStrings.geolocationWatchPosition)],
  ['Notification.requestPermission', i18nLazyString(UIStrings.notificationRequestPermission)],
  ['Element.setInnerHTML', i18nLazyString(UIStrings.elementSetInnerHTML)],
  ['Document.write', i18nLazyString(UIStrings.documentWrite)],
  ['scriptFirstStatement', i18nLazyString(UIStrings.scriptFirstStatement)],
  ['scriptBlockedByCSP', i18nLazyString(UIStrings.scriptBlockedByCSP)],
  ['sharedStorageWorkletScriptFirstStatement', i18nLazyString(UIStrings.sharedStorageWorkletScriptFirstStatement)],
  ['setTimeout', i18nLazyString(UIStrings.setTimeout)],
  ['clearTimeout', i18nLazyString(UIStrings.clearTimeout)],
  ['setTimeout.callback', i18nLazyString(UIStrings.setTimeoutCallback)],
  ['setInterval', i18nLazyString(UIStrings.setInterval)],
  ['clearInterval', i18nLazyString(UIStrings.clearInterval)],
  ['setInterval.callback', i18nLazyString(UIStrings.setIntervalCallback)],
  ['DOMWindow.close', i18nLazyString(UIStrings.windowClose)],
  ['audioContextCreated', i18nLazyString(UIStrings.audioContextCreated)],
  ['audioContextClosed', i18nLazyString(UIStrings.audioContextClosed)],
  ['audioContextResumed', i18nLazyString(UIStrings.audioContextResumed)],
  ['audioContextSuspended', i18nLazyString(UIStrings.audioContextSuspended)],
  ['trustedtype-sink-violation', i18nLazyString(UIStrings.trustedtypeSinkViolation)],
  ['trustedtype-policy-violation', i18nLazyString(UIStrings.trustedtypePolicyViolation)],
]);

/** The text of an instrumentation or policy breakpoint. A DOM event keeps the name that it has in code. */
export function getLocalizedBreakpointName(name: string): string {
  // `DOMWindow.close` finds a function, which is called for its text. `click` isn't in the map, so
  // the optional call gives undefined and the name itself is returned.
  return breakpointNames.get(name)?.() ?? name;
}
