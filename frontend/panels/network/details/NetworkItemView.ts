/*
 * Builds the tabbed details of one network request and adds to them while they are visible. The
 * constructor adds the tabs that can be decided at once. Payload, cookies and event stream tabs
 * may follow when header events arrive, through methods that can be called again without adding a
 * tab twice. Listeners on the request are attached on show and removed on hide, and showing the
 * view catches up on response data missed in between. Selection by code goes through
 * selectTabInternal(), which gives a late tab a second chance, while a tab picked by the user is
 * stored in a setting that all requests share.
 */
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {conditions} from '#core/root/Runtime.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {legacyWrapper} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import {TabbedPane, type TabEventData} from '#ui/legacy/layout/TabbedPane.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {RequestHeadersView} from '../components/RequestHeadersView.ts';
import {RequestTrustTokensView, statusConsideredSuccess} from '../components/RequestTrustTokensView.ts';
import type {UIHeaderSection, UIRequestTabs} from '../forward/UIRequestLocation.ts';
import type {NetworkTimeCalculator} from '../time/NetworkTimeCalculator.ts';
import {EventSourceMessagesView} from './EventSourceMessagesView.ts';
import styles from './networkItemView.css?inline';
import {RequestCookiesView} from './RequestCookiesView.ts';
import {RequestInitiatorView} from './RequestInitiatorView.ts';
import {RequestPayloadView} from './RequestPayloadView.ts';
import {RequestPreviewView} from './RequestPreviewView.ts';
import {RequestResponseView} from './RequestResponseView.ts';
import {RequestTimingView} from './RequestTimingView.ts';
import {ResourceWebSocketFrameView} from './ResourceWebSocketFrameView.ts';

const UIStrings = {
  headers: 'Headers',
  payload: 'Payload',
  messages: 'Messages',
  websocketMessages: 'WebSocket messages',
  eventstream: 'EventStream',
  preview: 'Preview',
  responsePreview: 'Response preview',
  signedexchangeError: 'SignedExchange error',
  response: 'Response',
  rawResponseData: 'Raw response data',
  initiator: 'Initiator',
  requestInitiatorCallStack: 'Request initiator call stack',
  timing: 'Timing',
  requestAndResponseTimeline: 'Request and response timeline',
  cookies: 'Cookies',
  requestAndResponseCookies: 'Request and response cookies',
  containsOverriddenHeaders: 'This response contains headers which are overridden by RorEzuvu',
  responseIsOverridden: 'This response is overridden by RorEzuvu',
  thirdPartyPhaseout: 'Cookies blocked due to third-party cookie phaseout.',
  trustTokens: 'Private state tokens',
  trustTokenOperationDetails: 'Private State Token operation details',
  trustTokenFailure: 'The operation failed',
} as const;
const str_ = i18n.registerUIStrings('panels/network/NetworkItemView', UIStrings);
/**
 * The string table is bound as the first argument, so callers pass just a text from UIStrings. The
 * helpers below take such a text untranslated and look it up themselves.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The details of one request in tabs. It may be opened while the request is running: tabs are added as soon as there is
 * data for them, and never removed.
 */
export class NetworkItemView extends TabbedPane {
  readonly #request: NetworkRequest;
  /** The tab that the user chose last, for any request. */
  readonly #rememberedTab: Setting<string>;
  /**
   * Kept so that revealHeader() can reach the view inside its legacy wrapper.
   */
  readonly #headersView: RequestHeadersView;
  /**
   * Set just before its tab is added, so that overlapping calls of maybeAppendPayloadPanel() can
   * tell that one of them was faster.
   */
  #payloadView: RequestPayloadView | null = null;
  /** Null for a WebSocket. */
  readonly #responseView: RequestResponseView | null = null;
  #cookiesView: RequestCookiesView | null = null;
  /** Null once the view has been shown. */
  #initialTab: string | null;
  /** The timer of the last tab that was asked for and not there. */
  #secondTry?: number;

  constructor(request: NetworkRequest, calculator: NetworkTimeCalculator, initialTab?: UIRequestTabs) {
    super();
    this.registerRequiredCSS(styles);
    this.#request = request;
    this.element.classList.add('network-item-view');
    // wasShown() selects the tab from #initialTab, so the pane must not pick its first tab by
    // itself.
    this.setAutoSelectFirstItemOnShow(false);
    this.headerElement().setAttribute(
      'jslog',
      `${VisualLogging.toolbar('request-details').track({keydown: 'ArrowUp|ArrowLeft|ArrowDown|ArrowRight|Enter|Space'})}`,
    );

    this.#rememberedTab = Settings.instance().createSetting<string>('resource-view-tab', 'headers-component');
    this.#headersView = new RequestHeadersView(request);
    // Headers goes in first and gets index 0. The payload tab's fixed index 1 counts on this, and
    // selectTabInternal() falls back to Headers because it is there for any request.
    this.#append('headers-component', UIStrings.headers, legacyWrapper(VBox, this.#headersView), UIStrings.headers);
    if (request.hasOverriddenHeaders()) {
      this.#markOverridden('headers-component', UIStrings.containsOverriddenHeaders);
    }
    // Not awaited, since a constructor can't wait. With query parameters the method runs to its
    // end without a pause, so the tab exists before the next line; a payload found through the
    // form data is added later.
    void this.maybeAppendPayloadPanel();
    this.addEventListener('TabSelected', ({data}) => this.tabSelected(data));

    if (request.resourceType() === resourceTypes.WebSocket) {
      // A WebSocket gets this tab in place of preview and response, so #responseView stays null.
      const frameView = new ResourceWebSocketFrameView(request);
      this.#append('web-socket-frames', UIStrings.messages, frameView, UIStrings.websocketMessages);
    } else {
      // This runs before the preview tab exists, so a stream whose type is already known gets its
      // tab instead of a preview. If the type arrives later, the preview is already there and
      // stays beside the new tab.
      const isEventStream = this.#maybeAppendEventStream();
      if (!isEventStream) {
        this.#append('preview', UIStrings.preview, new RequestPreviewView(request), UIStrings.responsePreview);
        if (request.signedExchangeInfo()?.errors?.length) {
          const icon = createIcon('cross-circle-filled', 'var(--icon-error)', UIStrings.signedexchangeError);
          this.setTabIcon('preview', icon);
        }
      }
      this.#responseView = new RequestResponseView(request);
      this.#append('response', UIStrings.response, this.#responseView, UIStrings.rawResponseData);
      if (!isEventStream && request.hasOverriddenContent) {
        this.#markOverridden('response', UIStrings.responseIsOverridden);
      }
    }
    // Where this tab is left out, a remembered 'initiator' ends at Headers through the fallback in
    // selectTabInternal().
    if (!conditions.reactNativeVoveNetworkPanel()) {
      const initiatorView = new RequestInitiatorView(request);
      this.#append('initiator', UIStrings.initiator, initiatorView, UIStrings.requestInitiatorCallStack);
    }
    const timingView = new RequestTimingView(request, calculator);
    this.#append('timing', UIStrings.timing, timingView, UIStrings.requestAndResponseTimeline);
    if (request.trustTokenParams()) {
      const tokensView = legacyWrapper(VBox, new RequestTrustTokensView(request));
      this.#append('trust-tokens', UIStrings.trustTokens, tokensView, UIStrings.trustTokenOperationDetails);
    }

    // Only stored here and selected at the first showing, because more tabs may arrive until then.
    // A tab given by the caller wins over the remembered one.
    this.#initialTab = initialTab ?? this.#rememberedTab.get();
  }

  /**
   * Leaving out the index puts the tab at the end. Without a tooltip, as for the event stream, no
   * text is looked up and undefined is passed on.
   */
  #append(id: UIRequestTabs, title: string, view: Widget, tooltip?: string, index?: number): void {
    const tooltipText = tooltip && i18nString(tooltip);
    this.appendTab(id, i18nString(title), view, tooltipText, undefined, undefined, undefined, index);
  }

  #markOverridden(tabId: UIRequestTabs, tooltip: string): void {
    const dot = document.createElement('span');
    dot.className = 'status-dot';
    dot.title = i18nString(tooltip);
    this.setSuffixElement(tabId, dot);
  }

  override wasShown(): void {
    super.wasShown();
    this.#request.addEventListener('RequestHeadersChanged', this.requestHeadersChanged, this);
    this.#request.addEventListener('ResponseHeadersChanged', this.#responseHeadersChanged, this);
    this.#request.addEventListener('TrustTokenResultAdded', this.#markTrustTokenFailure, this);
    // Events that fired while the view was hidden were missed, so both handlers run once by hand.
    // They must run before the selection below: a remembered 'cookies' tab is then found at the
    // first try.
    this.#responseHeadersChanged();
    this.#markTrustTokenFailure();
    // Null after the first showing, so a view that is shown again isn't forced back to its initial
    // tab.
    if (this.#initialTab) {
      this.selectTabInternal(this.#initialTab);
      this.#initialTab = null;
    }
  }

  override willHide(): void {
    // Each removal names the same function and receiver as in wasShown(), since it has to match
    // the registration.
    this.#request.removeEventListener('RequestHeadersChanged', this.requestHeadersChanged, this);
    this.#request.removeEventListener('ResponseHeadersChanged', this.#responseHeadersChanged, this);
    this.#request.removeEventListener('TrustTokenResultAdded', this.#markTrustTokenFailure, this);
    super.willHide();
  }

  #markTrustTokenFailure(): void {
    const result = this.#request.trustTokenOperationDoneEvent();
    // No result yet, or a successful one, leaves the tab unmarked. The tab exists only if the
    // request had token parameters when the view was built, hence the last test.
    if (result && !statusConsideredSuccess(result.status) && this.hasTab('trust-tokens')) {
      this.setTabIcon(
        'trust-tokens',
        createIcon('cross-circle-filled', 'var(--icon-error)', UIStrings.trustTokenFailure),
      );
    }
  }

  // ---- Tabs that come later

  requestHeadersChanged(): void {
    this.maybeAppendCookiesPanel();
    void this.maybeAppendPayloadPanel();
  }

  #responseHeadersChanged(): void {
    this.maybeAppendCookiesPanel();
    this.#maybeAppendEventStream();
  }

  async maybeAppendPayloadPanel(): Promise<void> {
    if (this.hasTab('payload')) {
      return;
    }
    // Query parameters are reason enough for the tab, so the form data is requested only when
    // there are none.
    const hasPayload = this.#request.queryParameters || (await this.#request.requestFormData());
    // The field is tested again because another call may have finished during the await. If the
    // constructor's call and one from a header event both wait, the first to resume creates the
    // view and the second finds it set.
    if (hasPayload && !this.#payloadView) {
      this.#payloadView = new RequestPayloadView(this.#request);
      this.#append('payload', UIStrings.payload, this.#payloadView, UIStrings.payload, 1);
    }
  }

  maybeAppendCookiesPanel(): void {
    const hasCookies = this.#request.hasRequestCookies() || this.#request.responseCookies.length > 0;
    // console.assert() logs and goes on, so the tab stays even then.
    console.assert(hasCookies || !this.#cookiesView, 'Cookies were introduced in headers and then removed!');
    if (hasCookies && !this.#cookiesView) {
      this.#cookiesView = new RequestCookiesView(this.#request);
      this.#append('cookies', UIStrings.cookies, this.#cookiesView, UIStrings.requestAndResponseCookies);
    }
    // Kept outside the block above, so that an issue that becomes known after the tab was added is
    // still marked at the next header event.
    if (this.#cookiesView && this.#request.hasThirdPartyCookiePhaseoutIssue()) {
      const icon = createIcon('warning-filled', 'var(--icon-warning)', UIStrings.thirdPartyPhaseout);
      this.setTrailingTabIcon('cookies', icon);
    }
  }

  /** The response's type tells whether it is an event stream. */
  #maybeAppendEventStream(): boolean {
    // A request with the frames tab never counts as an event stream. The result tells the kind of
    // response, not whether a tab was added by this call.
    const isEventStream = this.#request.mimeType === 'text/event-stream' && !this.hasTab('web-socket-frames');
    if (isEventStream && !this.hasTab('eventSource')) {
      // The new tab takes the place of the preview and pushes it back: with Headers, Payload and
      // Preview the index is 2. Without a preview, -1 becomes undefined and the tab goes to the
      // end.
      const previewIndex = this.getTabIndex('preview');
      const index = previewIndex === -1 ? undefined : previewIndex;
      const view = new EventSourceMessagesView(this.#request);
      this.#append('eventSource', UIStrings.eventstream, view, undefined, index);
    }
    return isEventStream;
  }

  // ---- Selection

  /** Selects the tab. If it doesn't appear within a moment, the Headers tab is selected. */
  selectTabInternal(tabId: string): void {
    // Drops the pending second try of an earlier call, whose fallback could otherwise replace the
    // tab chosen now.
    window.clearTimeout(this.#secondTry);
    if (!this.selectTab(tabId)) {
      // If the post data is known, its tab is added before the next task.
      this.#secondTry = window.setTimeout(() => {
        // If 'payload' is remembered and the request has none, both tries fail and Headers opens.
        if (!this.selectTab(tabId)) {
          this.selectTab('headers-component');
        }
      }, 0);
    }
  }

  tabSelected({tabId, isUserGesture}: TabEventData): void {
    // Selections made by code don't count. When a remembered 'cookies' tab is missing and Headers
    // opens instead, the setting still says 'cookies', and the next request that has cookies opens
    // there.
    if (isUserGesture) {
      this.#rememberedTab.set(tabId);
    }
  }

  request(): NetworkRequest {
    return this.#request;
  }

  async revealResponseBody(range: TextRange): Promise<void> {
    this.selectTabInternal('response');
    // For a WebSocket there is no response view, so nothing is revealed and the selection above
    // ends at Headers.
    await this.#responseView?.revealPosition({
      from: {lineNumber: range.startLine, columnNumber: range.startColumn},
      to: {lineNumber: range.endLine, columnNumber: range.endColumn},
    });
  }

  revealHeader(section: UIHeaderSection, header?: string): void {
    this.selectTabInternal('headers-component');
    this.#headersView.revealHeader(section, header);
  }

  getHeadersViewComponent(): RequestHeadersView {
    return this.#headersView;
  }
}

function createIcon(iconName: string, color: string, title: string): Icon {
  const icon = new Icon();
  icon.data = {iconName, color, width: '14px', height: '14px'};
  icon.title = i18nString(title);
  return icon;
}
