/*
 * Turns the status of a failed prefetch or prerender into a sentence for the user. The texts sit
 * in one table whose keys are the status names themselves, so a status leads to its text without
 * any mapping in between. A second list names the statuses that mean no failure, and the type of
 * the lookup table is built from both, which lets the type checker find a status that neither
 * covers. At run time control passes from the status of the attempt through the exceptions to the
 * table, and a plain fallback takes what is left.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {PreloadingAttempt} from '#core/sdk/preloading/PreloadingAttempt.ts';

/**
 * The keys are data, not just labels: failureReason looks a text up by the exact status string, so
 * renaming a key cuts the status off from its sentence. Prefetch and prerender statuses share this
 * one table, so a key has to be unique across both kinds. MojoBinderPolicy is the one text with a
 * placeholder, {PH1}, which failureReason fills. The values are the source texts; translation
 * takes place when a reason is asked for, not when the module loads.
 */
const UIStrings = {
  PrefetchFailedIneligibleRedirect: 'The request was redirected to a URL that may not be prefetched.',
  PrefetchFailedInvalidRedirect: 'The request was answered with an invalid redirect.',
  PrefetchFailedMIMENotSupported: 'The response has a content type that is not prefetched.',
  PrefetchFailedNetError: 'The request failed with a network error.',
  PrefetchFailedNon2XX: 'The server answered with a status other than 2xx.',
  PrefetchEvictedAfterBrowsingDataRemoved: 'The response was dropped when browsing data was cleared.',
  PrefetchEvictedAfterCandidateRemoved: 'The response was dropped because no rule asks for it any more.',
  PrefetchEvictedForNewerPrefetch: 'The response was dropped to make room for a newer prefetch.',
  PrefetchIneligibleRetryAfter: 'The server had asked with `Retry-After` not to be asked again yet.',
  PrefetchIsPrivacyDecoy:
    'The request was only a decoy that hides what the browser knows of the site; its response is not used.',
  PrefetchIsStale: 'The response was too old by the time it was needed.',
  PrefetchNotEligibleBrowserContextOffTheRecord: 'Nothing is prefetched in a private window.',
  PrefetchNotEligibleDataSaverEnabled: 'Nothing is prefetched while the data saver is on.',
  PrefetchNotEligibleExistingProxy: 'The prefetch needs a proxy of its own, but the browser already uses one.',
  PrefetchNotEligibleHostIsNonUnique: 'The host is not a public one, so the prefetch proxy cannot reach it.',
  PrefetchNotEligibleNonDefaultStoragePartition: 'The page does not use the default storage partition.',
  PrefetchNotEligibleSameSiteCrossOriginPrefetchRequiredProxy:
    'The rule asks for an anonymous address, which is not possible within one site.',
  PrefetchNotEligibleSchemeIsNotHttps: 'Only secure URLs are prefetched.',
  PrefetchNotEligibleUserHasCookies: 'The URL belongs to another site, for which the user has cookies.',
  PrefetchNotEligibleUserHasServiceWorker: 'The URL is controlled by a service worker.',
  PrefetchNotEligibleUserHasServiceWorkerNoFetchHandler:
    'The URL is controlled by a service worker that has no `fetch` handler.',
  PrefetchNotEligibleRedirectFromServiceWorker: 'A URL that a service worker controls answered with a redirect.',
  PrefetchNotEligibleRedirectToServiceWorker: 'The request was redirected to a URL that a service worker controls.',
  PrefetchNotEligibleBatterySaverEnabled: 'Nothing is prefetched while the battery saver is on.',
  PrefetchNotEligiblePreloadingDisabled: 'Prefetching is turned off in the settings of the browser.',
  PrefetchNotUsedCookiesChanged: 'The cookies of the URL changed after it was prefetched.',
  PrefetchProxyNotAvailable: 'The prefetch proxy could not be reached.',
  PrefetchNotUsedProbeFailed: 'The site could not be reached directly, so the response from the proxy was not used.',
  PrefetchCancelledOnUserNavigation: 'The user left the page before the prefetch was done.',
  PrefetchNotEligibleBlockedByConnectionAllowlist: 'The URL is not on the list of connections that the page allows.',
  PrefetchNotEligibleCrossOrigin: 'The URL belongs to another origin, which may not be prefetched from here.',
  Destroyed: 'The prerendered page was discarded unused.',
  LowEndDevice: 'The device has too little memory for prerendering.',
  InvalidSchemeRedirect: 'The page was redirected to a URL that is not HTTP or HTTPS.',
  InvalidSchemeNavigation: 'Only HTTP and HTTPS URLs are prerendered.',
  NavigationRequestBlockedByCsp: 'A content security policy blocked the navigation.',
  MainFrameNavigation: 'The prerendered page navigated to another URL.',
  MojoBinderPolicy: 'The page used a feature that is not allowed while prerendering ({PH1}).',
  RendererProcessCrashed: 'The process of the prerendered page crashed.',
  RendererProcessKilled: 'The process of the prerendered page was ended.',
  Download: 'The prerendered page tried to start a download.',
  TriggerDestroyed: 'The page that asked for the prerender has gone.',
  NavigationNotCommitted: 'The navigation ended without a page, as after a status of 204.',
  NavigationBadHttpStatus: 'The server answered the prerender with an error status.',
  ClientCertRequested: 'The server asked for a client certificate.',
  NavigationRequestNetworkError: 'The navigation failed with a network error.',
  CancelAllHostsForTesting: 'A test of the browser cancelled all prerenders.',
  DidFailLoad: 'The prerendered page failed to load.',
  Stop: 'The loading of the prerendered page was stopped.',
  SslCertificateError: 'The certificate of the server is not valid.',
  LoginAuthRequested: 'The server asked for HTTP authentication.',
  UaChangeRequiresReload: 'The user agent changed while the page was prerendered.',
  BlockedByClient: 'The browser or an extension blocked a request of the page.',
  AudioOutputDeviceRequested: 'The prerendered page tried to play sound.',
  MixedContent: 'The prerendered page loaded insecure content.',
  TriggerBackgrounded: 'The page that asked for the prerender was in the background.',
  MemoryLimitExceeded: 'The prerender would have used more memory than is allowed.',
  DataSaverEnabled: 'Nothing is prerendered while the data saver is on.',
  TriggerUrlHasEffectiveUrl: 'The page that asked for the prerender belongs to a hosted app or to the browser.',
  ActivatedBeforeStarted: 'The user navigated before the prerender had started.',
  InactivePageRestriction: 'The page did something that only a visible page may do.',
  StartFailed: 'The browser could not start the prerender.',
  TimeoutBackgrounded: 'The page that asked for the prerender stayed in the background too long.',
  CrossSiteRedirectInInitialNavigation: 'The first navigation of the prerender was redirected to another site.',
  CrossSiteNavigationInInitialNavigation: 'Pages of another site are not prerendered.',
  SameSiteCrossOriginRedirectNotOptInInInitialNavigation:
    'The first navigation was redirected to another origin, which does not allow it with `Supports-Loading-Mode`.',
  SameSiteCrossOriginNavigationNotOptInInInitialNavigation:
    'The page belongs to another origin, which does not allow prerendering with `Supports-Loading-Mode`.',
  ActivationNavigationParameterMismatch: 'The real navigation differed from the prerendered one, as in its headers.',
  ActivatedInBackground: 'The navigation took place in a background tab.',
  EmbedderHostDisallowed: 'The browser does not prerender pages of this host.',
  ActivationNavigationDestroyedBeforeSuccess: 'The navigation to the prerendered page was cancelled.',
  TabClosedByUserGesture: 'The user closed the tab.',
  TabClosedWithoutUserGesture: 'The tab was closed by a script or by the browser.',
  PrimaryMainFrameRendererProcessCrashed: 'The process of the page that asked for the prerender crashed.',
  PrimaryMainFrameRendererProcessKilled: 'The process of the page that asked for the prerender was ended.',
  ActivationFramePolicyNotCompatible: 'The sandbox flags or the permissions policy of the two pages do not agree.',
  PreloadingDisabled: 'Prerendering is turned off in the settings of the browser.',
  BatterySaverEnabled: 'Nothing is prerendered while the battery saver is on.',
  ActivatedDuringMainFrameNavigation: 'The prerendered page was navigating when it was needed.',
  PreloadingUnsupportedByWebContents: 'This kind of window does not support prerendering.',
  CrossSiteRedirectInMainFrameNavigation: 'The prerendered page navigated and was redirected to another site.',
  CrossSiteNavigationInMainFrameNavigation: 'The prerendered page navigated to another site.',
  SameSiteCrossOriginRedirectNotOptInInMainFrameNavigation:
    'The prerendered page navigated and was redirected to another origin, which does not allow it with `Supports-Loading-Mode`.',
  SameSiteCrossOriginNavigationNotOptInInMainFrameNavigation:
    'The prerendered page navigated to another origin, which does not allow it with `Supports-Loading-Mode`.',
  MemoryPressureOnTrigger: 'Memory was too low to start the prerender.',
  MemoryPressureAfterTriggered: 'Memory ran low, and the prerendered page was discarded.',
  PrerenderingDisabledByRorEzuvu: 'A debugger has turned prerendering off.',
  SpeculationRuleRemoved: 'The page removed the rule that asked for the prerender.',
  ActivatedWithAuxiliaryBrowsingContexts:
    'Other windows could reach the page, so it could not be swapped for the prerendered one.',
  MaxNumOfRunningEagerPrerendersExceeded: 'Too many eager prerenders were running already.',
  MaxNumOfRunningNonEagerPrerendersExceeded: 'The prerender made room for a newer one that is not eager either.',
  MaxNumOfRunningEmbedderPrerendersExceeded: 'The browser was running too many prerenders of its own.',
  PrerenderingUrlHasEffectiveUrl: 'The URL belongs to a hosted app or to the browser.',
  RedirectedPrerenderingUrlHasEffectiveUrl: 'The page was redirected to a URL of a hosted app or of the browser.',
  ActivationUrlHasEffectiveUrl: 'By the time of the navigation, the URL belonged to a hosted app or to the browser.',
  JavaScriptInterfaceAdded: 'The app gave the scripts of its web view a new interface.',
  JavaScriptInterfaceRemoved: 'The app took an interface from the scripts of its web view.',
  AllPrerenderingCanceled: 'The browser cancelled all prerenders.',
  WindowClosed: 'The prerendered page called `window.close()`.',
  SlowNetwork: 'The network is too slow for prerendering.',
  OtherPrerenderedPageActivated: 'The user went to another prerendered page.',
  V8OptimizerDisabled: 'The optimizer of the script engine is turned off for this site.',
  PrerenderFailedDuringPrefetch: 'The prefetch that precedes the prerender failed.',
  BrowsingDataRemoved: 'The prerendered page was discarded when browsing data was cleared.',
  PrerenderHostReused: 'The browser reused this prerender for another URL.',
  FormSubmitWhenPrerendering: 'The prerendered page submitted a form.',
  CrossDocumentRestart: 'The navigation was restarted for another document.',
} as const;
/**
 * The path registers this table of texts under the location of its module, so it has to change
 * along with the file if the file moves.
 */
const str_ = i18n.registerUIStrings('panels/application/preloading/failureReasons', UIStrings);
/**
 * The table is bound as the first argument, which leaves callers to pass just the text and, where
 * needed, the values for its placeholders.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Statuses that are not failures. */
const NO_FAILURE = [
  'PrefetchNotStarted',
  'PrefetchNotFinishedInTime',
  'PrefetchResponseUsed',
  'PrefetchAllowed',
  'PrefetchHeldback',
  'PrefetchSuccessfulButNotUsed',
  'Activated',
] as const;

/**
 * Both kinds of status are merged because they are looked up in the same table, whichever action
 * the attempt has.
 */
type Status = Protocol.Preload.PrefetchStatus | Protocol.Preload.PrerenderFinalStatus;

/**
 * The annotation does the checking here, while the value is simply UIStrings under another type. A
 * status that joins the protocol types needs either a text in UIStrings or an entry in NO_FAILURE,
 * otherwise this assignment no longer compiles. The check works in one direction: a text whose
 * status has disappeared from the protocol is still accepted, since extra keys of an existing
 * object are no type error.
 */
const TEXTS: Record<Exclude<Status, (typeof NO_FAILURE)[number]>, string> = UIStrings;

/** Why a prefetch or a prerender has failed; null when its status names no failure. */
export function failureReason(attempt: PreloadingAttempt): string | null {
  // The action decides which field holds the status, and whatever is not a prefetch is read as a
  // prerender. A further kind of attempt would therefore need its own branch here.
  const status = attempt.action === 'Prefetch' ? attempt.prefetchStatus : attempt.prerenderStatus;
  // This test has to come before the lookup. "Activated", for example, has no text in the table,
  // so without it a successful prerender would be reported as "Unknown failure reason: Activated".
  // The list is searched with some() because includes() on a readonly tuple of literals accepts
  // only those literals as its argument, while the status has a wider type.
  if (status === null || NO_FAILURE.some(name => name === status)) {
    return null;
  }
  // Only the beginning is compared, so the status matches whatever name follows it. It must be
  // handled before the table is consulted: a status with a different ending has no key of its own
  // there and would fall through to the unknown reason, although the sentence for it exists.
  if (status.startsWith('PrerenderingDisabledBy')) {
    // Each runtime ends this status with the name of its own debugger.
    return i18nString(UIStrings.PrerenderingDisabledByRorEzuvu);
  }
  // A prefetch makes the first operand false, and a prerender may come without an interface name;
  // both end up as "?". The operator is || rather than ??, because false and an empty name have to
  // be replaced as well as null. With the interface "foo.Bar", the text for MojoBinderPolicy ends
  // in "(foo.Bar)", and without one it ends in "(?)". The value is passed along with each text,
  // though the others have no place for it.
  const PH1 = (attempt.action === 'Prerender' && attempt.disallowedMojoInterface) || '?';
  // The types promise that the status is known, but the string arrives at run time from the
  // browser being inspected, which may report one that the types lack. Such a status is shown raw
  // and untranslated: "NewStatus" becomes "Unknown failure reason: NewStatus". Object.hasOwn keeps
  // names inherited from Object.prototype from counting as texts, and Reflect.get reads the entry
  // without the key having to be one of the declared statuses.
  return Object.hasOwn(TEXTS, status)
    ? i18nString(Reflect.get(TEXTS, status), {PH1})
    : `Unknown failure reason: ${status}`;
}
