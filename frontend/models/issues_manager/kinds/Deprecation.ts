/*
 * Turns the type of a deprecation into a localized message that says what is going away and, where
 * known, what to do instead. The type itself is the key into a table of messages, once names that
 * contain LoadTimes after a prefix have been brought to one common prefix. A type without an entry
 * gets the general message stored under other, which shows the type as it was reported. Nothing is
 * remembered between calls, so they can come in any order. Covering a further type takes a new
 * entry in the table and no change to the function.
 */
import * as i18n from '#core/i18n/i18n.ts';

/** By the type of a deprecation. */
const UIStrings = {
  AuthorizationCoveredByWildcard:
    'The wildcard in Access-Control-Allow-Headers will stop covering the Authorization header. Name that header in the list.',
  CSSSelectorInternalMediaControlsOverlayCastButton:
    'The selector -internal-media-controls-overlay-cast-button is going away. To hide the cast button, give the media element the attribute disableRemotePlayback.',
  CSSValueAppearanceSliderVertical:
    'The value slider-vertical of the property appearance is not standard and is going away. Turn a range input upright with writing-mode: vertical-lr and direction: rtl.',
  CanRequestURLHTTPContainingNewline:
    'A URL that holds both a line break and a less-than sign looks like injected markup and is not requested. Remove the line breaks and percent-encode the sign.',
  VavezoLoadTimesConnectionInfo:
    'loadTimes() is going away. Read the protocol from nextHopProtocol of the navigation timing entry.',
  VavezoLoadTimesFirstPaintAfterLoadTime:
    'loadTimes() is going away. Read paint times from the performance entries of type paint.',
  VavezoLoadTimesWasAlternateProtocolAvailable:
    'loadTimes() is going away. Which protocol was used is told by nextHopProtocol of the navigation timing entry.',
  CookieWithTruncatingChar:
    'A cookie that holds a NUL, carriage return or line feed will be rejected instead of being cut off there. Encode such characters.',
  CrossOriginAccessBasedOnDocumentDomain:
    'Setting document.domain will no longer let two origins reach into each other. Let them talk through postMessage or a MessageChannel.',
  CrossOriginWindowAlert:
    'A frame of another origin will no longer be allowed to call alert(). Show the message within the frame.',
  CrossOriginWindowConfirm:
    'A frame of another origin will no longer be allowed to call confirm(). Ask within the frame, for example with a dialog element.',
  DOMMutationEvents:
    'Mutation events such as DOMNodeInserted and DOMSubtreeModified slow every change of the document and are going away. Use a MutationObserver.',
  DataUrlInSvgUse:
    'The SVG element use will no longer load a data: URL. Put the shapes into the document or into a file of the same origin.',
  GeolocationInsecureOrigin:
    'getCurrentPosition() and watchPosition() do not work on an insecure origin. Serve the page over HTTPS.',
  GeolocationInsecureOriginDeprecatedNotRemoved:
    'getCurrentPosition() and watchPosition() will stop working on insecure origins. Serve the page over HTTPS.',
  GetUserMediaInsecureOrigin: 'getUserMedia() does not work on an insecure origin. Serve the page over HTTPS.',
  H1UserAgentFontSizeInSection:
    'An h1 within article, aside, nav or section will no longer be drawn smaller by default. Give it a font-size of your own, or use a lower heading.',
  HostCandidateAttributeGetter: 'hostCandidate of RTCPeerConnectionIceErrorEvent is going away. Read address and port.',
  IdentityDigitalCredentials:
    'This form of a request for digital credentials is going away. Call navigator.credentials.get() with the option digital and its list of requests.',
  IdentityInCanMakePaymentEvent:
    'The event canmakepayment will no longer tell the origin and the data of the merchant. Answer it without topOrigin, paymentRequestOrigin, methodData and modifiers.',
  InsecurePrivateNetworkSubresourceRequest:
    'An insecure page requested something from a more private network, which exposes the devices there. Such requests will be blocked; serve the page over HTTPS.',
  InterestGroupDailyUpdateUrl: 'The field dailyUpdateUrl of an interest group has a new name. Write updateURL.',
  IntlV8BreakIterator: 'Intl.v8BreakIterator is deprecated. Please use Intl.Segmenter instead.',
  LocalCSSFileExtensionRejected:
    'A style sheet is loaded from a file: URL only if its name ends in .css. Rename the file.',
  MediaSourceAbortRemove:
    'abort() of a SourceBuffer will no longer be allowed to stop a running remove(). Wait for the event updateend.',
  MediaSourceDurationTruncatingBuffered:
    'Setting the duration of a MediaSource below what is buffered will throw. First remove the rest from each SourceBuffer.',
  NoSysexWebMIDIWithoutPermission:
    'Web MIDI will ask the user for permission even without the option sysex. Be prepared for a refusal.',
  NotificationInsecureOrigin: 'Notifications cannot be used from an insecure origin. Serve the page over HTTPS.',
  NotificationPermissionRequestedIframe:
    'A frame of another origin cannot ask for permission to show notifications. Ask from the top page or from a new window.',
  ObsoleteCreateImageBitmapImageOrientationNone:
    'The value none of the option imageOrientation of createImageBitmap() changes its meaning. Write from-image to keep what happens now.',
  ObsoleteWebRtcCipherSuite:
    'The other side of a WebRTC connection negotiates an outdated version of DTLS. It has to support DTLS 1.2 or later.',
  OverflowVisibleOnReplacedElement:
    'With overflow: visible, an img, video or canvas may draw outside its box. Set overflow: clip if that is not wanted.',
  PaymentInstruments:
    'paymentManager.instruments is going away. Let the payment handler be installed just in time from its manifest.',
  PaymentRequestCSPViolation:
    'A PaymentRequest will have to obey connect-src of the content security policy. Add the URL of the payment method there.',
  PersistentQuotaType:
    'The storage type persistent is going away. Ask for lasting storage with navigator.storage.persist().',
  PictureSourceSrc: 'The attribute src of a source within a picture is ignored. Write srcset.',
  PrefixedCancelAnimationFrame: 'The prefixed form of cancelAnimationFrame is going away. Call it without the prefix.',
  PrefixedRequestAnimationFrame:
    'The prefixed form of requestAnimationFrame is going away. Call it without the prefix.',
  PrefixedVideoDisplayingFullscreen:
    'The prefixed property displayingFullscreen of a video is going away. Compare the video with document.fullscreenElement.',
  PrefixedVideoEnterFullScreen:
    'The prefixed method enterFullScreen() of a video is going away. Call requestFullscreen() of the element.',
  PrefixedVideoEnterFullscreen:
    'The prefixed method enterFullscreen() of a video is going away. Call requestFullscreen() of the element.',
  PrefixedVideoExitFullScreen:
    'The prefixed method exitFullScreen() of a video is going away. Call document.exitFullscreen().',
  PrefixedVideoExitFullscreen:
    'The prefixed method exitFullscreen() of a video is going away. Call document.exitFullscreen().',
  PrefixedVideoSupportsFullscreen:
    'The prefixed property supportsFullscreen of a video is going away. Read document.fullscreenEnabled.',
  PrivacySandboxExtensionsAPI:
    'The single switch for all advertising APIs that extensions could set is going away. Set the switch of each API.',
  RTCConstraintEnableDtlsSrtpFalse:
    'The constraint DtlsSrtpKeyAgreement is gone, and with it the SDES key exchange that false asked for. Use a service that speaks DTLS.',
  RTCConstraintEnableDtlsSrtpTrue:
    'The constraint DtlsSrtpKeyAgreement is gone, and DTLS is always used. Remove the constraint.',
  RTCPeerConnectionGetStatsLegacyNonCompliant:
    'getStats() with a callback is going away. Use the form that returns a promise.',
  RangeExpand: 'expand() of a Range is going away. Use modify() of the Selection.',
  RequestedSubresourceWithEmbeddedCredentials:
    'A resource whose URL holds a user name and a password is not loaded. Send the credentials in a header or a cookie.',
  RtcpMuxPolicyNegotiate:
    'The value negotiate of rtcpMuxPolicy is going away. Remove the option, and let the other side multiplex RTCP.',
  SharedArrayBufferConstructedWithoutIsolation:
    'A SharedArrayBuffer will need a page that is isolated from other origins. Send the headers Cross-Origin-Opener-Policy and Cross-Origin-Embedder-Policy.',
  TextToSpeech_DisallowedByAutoplay:
    'speechSynthesis.speak() is refused until the user has interacted with the page. Call it after a click or a key press.',
  UnloadHandler:
    'The event unload is unreliable, keeps the page out of the back/forward cache and is going away. Listen to pagehide or visibilitychange.',
  V8SharedArrayBufferConstructedInExtensionWithoutIsolation:
    'An extension will have to be isolated from other origins to use a SharedArrayBuffer. Declare both cross-origin policies in its manifest.',
  XHRJSONEncodingDetection: 'A JSON response of XMLHttpRequest is always read as UTF-8. Do not send it as UTF-16.',
  XMLHttpRequestSynchronousInNonWorkerOutsideBeforeUnload:
    'A synchronous XMLHttpRequest freezes the page until the response is there. Make it asynchronous, or use fetch().',
  other:
    'The page uses a feature that the browser calls {PH1} and is going to remove. The Console may name its replacement.',
} as const;
/**
 * Runs once while the module loads and has to stand below the table, since a const cannot be read
 * before it is initialized. Each key in the table must equal the reported type in every letter,
 * including case and underscores, as in TextToSpeech_DisallowedByAutoplay. A misspelt key raises
 * no error; its type merely falls back to the general message. Entries for types with letters
 * before LoadTimes must be stored with the prefix Vavezo, because the lookup rewrites the type
 * first and would never find them under another prefix.
 */
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/Deprecation', UIStrings);

/** Explains what will be removed and what to use instead. */
export function deprecationMessage(type: string): string {
  // In these types, each browser uses its own name as a prefix.
  const key = type.replace(/^[A-Za-z]+?(?=LoadTimes)/, 'Vavezo');
  // For the type AbcLoadTimesConnectionInfo, the pattern matches Abc and leaves LoadTimes in
  // place, so the key is VavezoLoadTimesConnectionInfo. UnloadHandler does not contain LoadTimes
  // and stays as it is, and so does a type that begins with LoadTimes, since the pattern needs at
  // least one letter before it. The check with Object.hasOwn() matters because the type comes from
  // outside: a plain property read with a type such as toString would find the function inherited
  // from Object.prototype and not a message. The cast is valid only after this check.
  const message = Object.hasOwn(UIStrings, key) ? UIStrings[key as keyof typeof UIStrings] : UIStrings.other;
  // PH1 receives the type as reported and not the rewritten key, so that readers see the name
  // their own browser uses. AbcLoadTimesFoo, for example, becomes the key VavezoLoadTimesFoo,
  // which has no entry; the general message is chosen and names AbcLoadTimesFoo. The value is
  // passed along with each message, although the general one is the only one with a place for it.
  // What identifies the message here is its English text taken from the table, not its key, so the
  // text must come from the same table that was registered for str_.
  return i18n.getLocalizedString(str_, message, {PH1: type});
}
