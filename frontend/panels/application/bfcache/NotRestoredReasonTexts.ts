/*
 * Turns the code that the browser gives for not restoring a page from its back/forward cache into
 * a sentence for the user. A code is first sought in two tables of feature names; a hit is put
 * into one of two shared sentences, chosen by the table that held it. A code outside these tables
 * is its own key to a complete sentence in UIStrings. The types tie the tables to the codes of the
 * protocol, so that the compiler reports a code that none of them covers. At run time the code is
 * still a plain string, and one that is found nowhere gives null.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';

/**
 * The first two entries are patterns, in which {PH1} stands for the name of a feature. The keys
 * after them are looked up with the code exactly as it arrives, so their spelling and case must
 * stay those of the protocol, however uneven they look. Dropping or misspelling a required key
 * fails to compile at TEXTS, but a surplus key goes unnoticed. Advice in the texts points to
 * `pagehide` because that event also fires when a page goes into the cache, whereas a listener for
 * `unload` is itself among the reasons here.
 */
const UIStrings = {
  featureInUse:
    'The page uses {PH1}, which the browser cannot suspend while a page is cached. Stop using it in the `pagehide` event.',
  featureWithNoStore:
    'The page was served with `Cache-Control: no-store` and has used {PH1}, which may have brought it private data.',
  NotPrimaryMainFrame: 'The navigation took place in another frame than the main one.',
  BackForwardCacheDisabled: 'The back/forward cache is turned off in this browser.',
  RelatedActiveContentsExist:
    'Another window can still reach the page, as after `window.open()`. Open windows with `noopener`.',
  HTTPStatusNotOK: 'Only pages that were served with a status of 2xx are cached.',
  SchemeNotHTTPOrHTTPS: 'Only pages that were loaded over HTTP or HTTPS are cached.',
  Loading: 'The page had not finished loading when it was left.',
  WasGrantedMediaAccess: 'The page had been allowed to record sound or video.',
  DisableForRenderFrameHostCalled: 'A part of the browser excluded this page from the cache.',
  DomainNotAllowed: 'The browser is set up not to cache pages of this domain.',
  HTTPMethodNotGET: 'Only pages that were loaded by a GET request are cached.',
  SubframeIsNavigating: 'A frame of the page was still navigating when the page was left.',
  Timeout: 'The page stayed in the cache longer than the browser keeps pages.',
  CacheLimit: 'The cache was full, and the page made room for a newer one.',
  JavaScriptExecution: 'A script tried to run while the page was cached.',
  RendererProcessKilled: 'The process of the cached page was ended.',
  RendererProcessCrashed: 'The process of the cached page crashed.',
  SchedulerTrackedFeatureUsed: 'The page used a feature that keeps it from being frozen.',
  ConflictingBrowsingInstance: 'Another page of the same browsing context group became active.',
  CacheFlushed: 'The cache was emptied, as when browsing data is cleared.',
  ServiceWorkerVersionActivation: 'A new version of the service worker was activated while the page was cached.',
  SessionRestored: 'The browser was restarted, which empties the cache.',
  ServiceWorkerPostMessage: 'A service worker sent a message to the cached page.',
  EnteredBackForwardCacheBeforeServiceWorkerHostAdded:
    'A service worker took control of the page after it had been cached.',
  RenderFrameHostReused_SameSite: 'The next page, of the same site, took over the frame of this one.',
  RenderFrameHostReused_CrossSite: 'The next page, of another site, took over the frame of this one.',
  ServiceWorkerClaim: 'A service worker claimed the page while it was cached.',
  IgnoreEventAndEvict: 'The cached page got an event that it could not handle while frozen.',
  HaveInnerContents: 'The page embeds content that the browser shows by itself, such as a PDF.',
  TimeoutPuttingInCache: 'The page took too long to enter the cache, often because of a slow `pagehide` handler.',
  BackForwardCacheDisabledByLowMemory: 'The device has too little memory for the back/forward cache.',
  BackForwardCacheDisabledByCommandLine: 'The browser was started with the back/forward cache turned off.',
  NetworkRequestDatapipeDrainedAsBytesConsumer: 'A response was still being read as a stream.',
  NetworkRequestRedirected: 'A request was redirected while the page was cached.',
  NetworkRequestTimeout: 'A request stayed open too long while the page was cached.',
  NetworkExceedsBufferLimit: 'More data arrived for the cached page than the browser holds back for it.',
  NavigationCancelledWhileRestoring: 'The navigation was cancelled while the page was being restored.',
  NotMostRecentNavigationEntry: 'The page belongs to another history entry than the one that was left last.',
  BackForwardCacheDisabledForPrerender: 'Pages that are being prerendered are not cached.',
  UserAgentOverrideDiffers: 'The user agent has changed since the page was cached.',
  ForegroundCacheLimit: 'Too many cached pages were held in foreground processes.',
  ForwardCacheDisabled: 'This browser does not keep pages for going forward.',
  BrowsingInstanceNotSwapped:
    'The next page stayed in the same browsing context group, so this one could not be set aside.',
  BackForwardCacheDisabledForDelegate: 'The program that shows the page does not support the back/forward cache.',
  UnloadHandlerExistsInMainFrame: 'The main frame listens to `unload`. Use `pagehide` instead.',
  UnloadHandlerExistsInSubFrame: 'A frame of the page listens to `unload`. Use `pagehide` instead.',
  ServiceWorkerUnregistration: 'The service worker was unregistered while the page was cached.',
  CacheControlNoStore: 'The page was served with `Cache-Control: no-store`.',
  CacheControlNoStoreCookieModified:
    'The page was served with `Cache-Control: no-store`, and a cookie has changed since.',
  CacheControlNoStoreHTTPOnlyCookieModified:
    'The page was served with `Cache-Control: no-store`, and an `HttpOnly` cookie has changed since.',
  NoResponseHead: 'The page has no valid response headers.',
  Unknown: 'The browser did not record a reason.',
  ActivationNavigationsDisallowedForBug1234857:
    'The browser declined to restore the page, to avoid a known fault of its own.',
  ErrorDocument: 'Error pages are not cached.',
  FencedFramesEmbedder: 'The page contains a fenced frame.',
  CookieDisabled: 'The page was served with `Cache-Control: no-store` while cookies were turned off.',
  HTTPAuthRequired: 'The page required HTTP authentication.',
  CookieFlushed: 'Cookies were cleared while the page was cached.',
  BroadcastChannelOnMessage: 'A `BroadcastChannel` of the cached page received a message.',
  WebViewSettingsChanged: 'The app changed the settings of its web view.',
  WebViewJavaScriptObjectChanged: 'The app changed the objects that its web view gives to scripts.',
  WebViewMessageListenerInjected: 'The app added a message listener to its web view.',
  WebViewSafeBrowsingAllowlistChanged: 'The app changed the list of sites that its web view trusts.',
  WebViewDocumentStartJavascriptChanged:
    'The app changed the scripts that its web view runs at the start of a document.',
  WebSocket: 'The page had an open `WebSocket`. Close it in the `pagehide` event.',
  MainResourceHasCacheControlNoStore:
    'The document has the header `Cache-Control: no-store`. Use `no-cache` unless it holds private data.',
  MainResourceHasCacheControlNoCache: 'The document has the header `Cache-Control: no-cache`.',
  SubresourceHasCacheControlNoStore: 'A resource of the page has the header `Cache-Control: no-store`.',
  SubresourceHasCacheControlNoCache: 'A resource of the page has the header `Cache-Control: no-cache`.',
  ContainsPlugins: 'The page contains a plug-in.',
  DocumentLoaded: 'The document was not completely loaded when it was left.',
  OutstandingNetworkRequestOthers: 'A request was still under way when the page was left.',
  RequestedMIDIPermission: 'The page asked for access to MIDI devices.',
  RequestedAudioCapturePermission: 'The page asked for access to the microphone.',
  RequestedVideoCapturePermission: 'The page asked for access to the camera.',
  RequestedBackForwardCacheBlockedSensors: 'The page asked for access to sensors.',
  RequestedBackgroundWorkPermission: 'The page asked to sync or fetch in the background.',
  SharedWorkerMessage: 'A shared worker sent a message to the cached page.',
  SharedWorkerWithNoActiveClient: 'The page uses a shared worker that no active page uses any more.',
  WebLocks: 'The page held a Web Lock. Release it in the `pagehide` event.',
  WebLocksContention: 'Another page asked for a Web Lock that the cached page held.',
  RequestedStorageAccessGrant: 'The page asked for access to its unpartitioned storage.',
  OutstandingNetworkRequestFetch: 'A `fetch()` was still under way when the page was left.',
  OutstandingNetworkRequestXHR: 'An `XMLHttpRequest` was still under way when the page was left.',
  AppBanner: 'The page had asked for the prompt to install it.',
  Printing: 'The page was showing the print dialog.',
  OutstandingNetworkRequestDirectSocket: 'A direct socket was still open when the page was left.',
  InjectedJavascript: 'An extension had put a script into the page.',
  InjectedStyleSheet: 'An extension had put a style sheet into the page.',
  KeepaliveRequest: 'A request with `keepalive` was still under way.',
  IndexedDBEvent:
    'An IndexedDB connection of the cached page stood in the way of another page. Close it in the `pagehide` event.',
  Dummy: 'The page was excluded by a switch that exists for testing the browser.',
  JsNetworkRequestReceivedCacheControlNoStoreResource: 'A script received a response with `Cache-Control: no-store`.',
  LiveMediaStreamTrack: 'A media stream track was still live. Stop it in the `pagehide` event.',
  UnloadHandler: 'The page listens to `unload`. Use `pagehide` instead.',
  ParserAborted: 'The parsing of the document was aborted before its end.',
  ContentSecurityHandler: 'A debugger was watching the security state of the page.',
  ContentFileChooser: 'The page had opened a file chooser.',
  ContentScreenReader: 'A screen reader was in use.',
  ContentDiscarded: 'The browser discarded the tab to save memory.',
  EmbedderPopupBlockerTabHelper: 'The browser had blocked a pop-up of the page.',
  EmbedderSafeBrowsingTriggeredPopupBlocker: 'The browser regards the page as abusive and blocks its pop-ups.',
  EmbedderSafeBrowsingThreatDetails: 'The browser was collecting details of a threat on the page.',
  EmbedderAppBannerManager: 'The browser was preparing the prompt to install the page.',
  EmbedderDomDistillerViewerSource: 'The page was shown in reading mode.',
  EmbedderDomDistillerSelfDeletingRequestDelegate: 'The page was being converted for reading mode.',
  EmbedderOomInterventionTabHelper: 'The browser had paused the page because it used too much memory.',
  EmbedderOfflinePage: 'The page was a copy saved for offline use.',
  EmbedderPermissionRequestManager: 'A request for a permission was still open when the page was left.',
  EmbedderModalDialog: 'A dialog of the browser was open over the page when it was left.',
  EmbedderExtensions: 'An extension keeps the page from being cached.',
  EmbedderExtensionMessaging: 'An extension exchanged messages with the page.',
  EmbedderExtensionMessagingForOpenPort: 'An extension had an open message port to the page.',
  EmbedderExtensionSentMessageToCachedFrame: 'An extension sent a message to the cached page.',
  EmbedderExtensionFrame: 'The page contains a frame of an extension.',
  RequestedByWebViewClient: 'The app asked its web view to drop the cached page.',
  PostMessageByWebViewClient: 'The app sent a message to the cached page.',
  CacheControlNoStoreDeviceBoundSessionTerminated:
    'The page was served with `Cache-Control: no-store`, and its device-bound session has ended since.',
  CacheLimitPrunedOnModerateMemoryPressure: 'Memory ran low, and the browser dropped some cached pages.',
  CacheLimitPrunedOnCriticalMemoryPressure: 'Memory ran out, and the browser dropped its cached pages.',
  EmbedderPrivilegedWebContents: 'The page has special privileges in the browser, and such pages are not cached.',
} as const;
/**
 * The path is that of this file below `frontend`, without its extension, so keep the two in step
 * when the file is moved or renamed.
 */
const str_ = i18n.registerUIStrings('panels/application/bfcache/NotRestoredReasonTexts', UIStrings);
/**
 * With the first argument bound, callers pass just the English text from UIStrings and, for a
 * pattern, the values of its placeholders. It is the text that is passed and not its key, which is
 * why a sentence that was looked up can be handed over directly.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The codes known at compile time. The two feature tables are checked against them with
 * `satisfies` and not with a type annotation, because that keeps the exact keys of each table in
 * its type. If FEATURES were annotated as a partial record of all codes, its `keyof` would be
 * every code, the `Exclude` below would leave nothing, and a missing sentence would no longer be
 * reported.
 */
type Reason = Protocol.Page.BackForwardCacheNotRestoredReason;

/** Features that connect a page to something outside it, with the names that developers know. */
const FEATURES = {
  WebTransport: 'WebTransport',
  WebRTC: 'WebRTC',
  BroadcastChannel: 'BroadcastChannel',
  WebXR: 'WebXR',
  SharedWorker: 'SharedWorker',
  WebHID: 'WebHID',
  WebBluetooth: 'Web Bluetooth',
  WebShare: 'Web Share',
  WebNfc: 'Web NFC',
  WebDatabase: 'Web SQL',
  PictureInPicture: 'Picture-in-Picture',
  SpeechRecognizer: 'SpeechRecognition',
  IdleManager: 'IdleDetector',
  PaymentManager: 'PaymentManager',
  SpeechSynthesis: 'SpeechSynthesis',
  KeyboardLock: 'Keyboard Lock',
  WebOTPService: 'WebOTP',
  SmartCard: 'Smart Card API',
  ContentWebAuthenticationAPI: 'Web Authentication',
  ContentSerial: 'Web Serial',
  ContentFileSystemAccess: 'File System Access',
  ContentMediaDevicesDispatcherHost: 'MediaDevices',
  ContentWebBluetooth: 'Web Bluetooth',
  ContentWebUSB: 'WebUSB',
  ContentMediaSessionService: 'Media Session',
} satisfies Partial<Record<Reason, string>>;

/** Features that block only a page that was served with "Cache-Control: no-store". */
const FEATURES_WITH_NO_STORE = {
  WebRTCUsedWithCCNS: 'WebRTC',
  WebTransportUsedWithCCNS: 'WebTransport',
  WebSocketUsedWithCCNS: 'WebSocket',
} satisfies Partial<Record<Reason, string>>;

/**
 * Serves the compiler: at run time it is the same object as UIStrings. Its type demands a sentence
 * for each code that neither feature table has, so a code added to the protocol stops the type
 * check here until it gets a sentence or a feature name. WebHID, for example, is a key of FEATURES
 * and needs no sentence, while WebSocket is in neither table and must have one. The two patterns
 * are accepted as extra properties because UIStrings is a variable and not a literal written in
 * this place.
 */
const TEXTS: Record<Exclude<Reason, keyof typeof FEATURES | keyof typeof FEATURES_WITH_NO_STORE>, string> = UIStrings;

/** Why a page was not restored; null for a code that is newer than this table. */
export function describeNotRestoredReason(reason: string): string | null {
  // The test for an own property matters because the reason can be any string: a plain index with
  // "constructor" or "toString" would find what the table inherits from Object.prototype and
  // return a function. The loose parameter type lets one helper serve all three tables, whose
  // exact key types would not accept an unchecked string as an index.
  const lookUp = (table: Partial<Record<string, string>>) => (Object.hasOwn(table, reason) ? table[reason] : undefined);
  // No code is in both tables, so the order of the two lookups does not affect the result.
  // WebTransport and WebTransportUsedWithCCNS give the same name, one from each table, which is
  // why the name alone cannot tell later which sentence fits.
  const feature = lookUp(FEATURES) ?? lookUp(FEATURES_WITH_NO_STORE);
  // Testing for truth is enough, as no feature name is empty. A code that is handled here never
  // reaches the sentences below.
  if (feature) {
    // FEATURES is asked once more to choose the sentence. WebHID is found there and gives "The
    // page uses WebHID, which the browser cannot suspend"; WebSocketUsedWithCCNS is not, and gives
    // the sentence about `no-store` with "WebSocket" in it. The names are inserted as they stand,
    // whatever the language.
    return i18nString(lookUp(FEATURES) ? UIStrings.featureInUse : UIStrings.featureWithNoStore, {PH1: feature});
  }
  // Codes with a sentence of their own, such as Timeout or CacheLimit. These sentences have no
  // placeholder, so no values go along with them.
  const text = lookUp(TEXTS);
  // Callers must be ready for null and decide what to show for a code without a text. The code
  // "Unknown" is not such a case: it has a sentence, which says that no reason was recorded.
  return text ? i18nString(text) : null;
}
