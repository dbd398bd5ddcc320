/*
 * Shows the cookies sent with a request and those set by its response in two tables, with a
 * separate list for malformed response lines. The constructor creates all parts once, and
 * refreshRequestCookiesView() then fills, shows or hides them according to the request's current
 * state. It runs at each showing, on header events while the view is visible, and when the
 * checkbox changes. getRequestCookies() and getResponseCookies() collect the cookies along with
 * maps of reasons, which the functions at the end of the file hand to the tables or turn into
 * lines.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Cookie} from '#core/sdk/network/Cookie.ts';
import type {BlockedReason} from '#core/sdk/network/CookieModel.ts';
import {CookieParser} from '#core/sdk/network/CookieParser.ts';
import {
  cookieBlockedReasonToAttribute,
  cookieBlockedReasonToUiString,
  cookieExemptionReasonToUiString,
  setCookieBlockedReasonToAttribute,
  setCookieBlockedReasonToUiString,
} from '#core/sdk/network/cookieReasons.ts';
import type {BlockedSetCookieWithReason, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {CookiesTable, type ExemptionReason} from '#ui/legacy/components/cookie_table/CookiesTable.ts';
import {createSettingCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './requestCookiesView.css?inline';

const UIStrings = {
  thisRequestHasNoCookies: 'This request has no cookies.',
  requestCookies: 'Request Cookies',
  cookiesThatWereSentToTheServerIn: "Cookies that were sent to the server in the 'cookie' header of the request",
  showFilteredOutRequestCookies: 'show filtered out request cookies',
  noRequestCookiesWereSent: 'No request cookies were sent.',
  responseCookies: 'Response Cookies',
  cookiesThatWereReceivedFromTheServer:
    "Cookies that were received from the server in the 'set-cookie' header of the response",
  malformedResponseCookies: 'Malformed Response Cookies',
  cookiesThatWereReceivedFromTheServerMalformed:
    "Cookies that were received from the server in the 'set-cookie' header of the response but were malformed",
  /** @example {Learn more} PH1 */
  siteHasCookieInOtherPartition:
    'This site has cookies in another partition, that were not sent with this request. {PH1}',
  learnMore: 'Learn more',
} as const;
const str_ = i18n.registerUIStrings('panels/network/RequestCookiesView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const PARTITIONED_COOKIES_URL =
  'https://developer.mozilla.org/docs/Web/Privacy/Guides/Privacy_sandbox/Partitioned_cookies';

/**
 * Both maps use the Cookie object itself as the key. The object in the list must therefore be the
 * one used in the map, as an equal copy would find no entry. A cookie without an entry has no
 * reason to show.
 */
interface ListedCookies {
  blockedReasons: ReadonlyMap<Cookie, readonly BlockedReason[]>;
  exemptionReasons: ReadonlyMap<Cookie, ExemptionReason>;
}

interface RequestCookies extends ListedCookies {
  requestCookies: Cookie[];
}

/**
 * Malformed entries are kept apart with their raw line, because they go to a plain list and not to
 * the table.
 */
interface ResponseCookies extends ListedCookies {
  responseCookies: Cookie[];
  malformedResponseCookies: BlockedSetCookieWithReason[];
}

/** The cookies of a request and its response, with the reasons why some were blocked. */
export class RequestCookiesView extends Widget {
  readonly #request: NetworkRequest;
  readonly #showFilteredOutSetting: Setting<boolean>;
  readonly #emptyWidget: EmptyWidget;
  readonly #requestTitle: HTMLElement;
  readonly #requestMessage: HTMLElement;
  /**
   * Created as a field, before the constructor's body runs; the body decides where the table
   * stands among the other parts.
   */
  readonly #requestTable = createTable();
  readonly #partitionNotice: HTMLElement;
  readonly #responseTitle: HTMLElement;
  readonly #responseTable = createTable();
  readonly #malformedTitle: HTMLElement;
  readonly #malformedList: HTMLElement;

  constructor(request: NetworkRequest) {
    super();
    this.registerRequiredCSS(styles);
    this.element.classList.add('request-cookies-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('cookies').track({resize: true})}`);
    this.#request = request;
    // Off by default, so blocked request cookies stay out of the table until the user asks for
    // them.
    this.#showFilteredOutSetting = Settings.instance().createSetting('show-filtered-out-request-cookies', false);

    // From here on, parts are attached to the element as they are made, so the order of these
    // statements is the order on the page.
    this.#emptyWidget = new EmptyWidget(i18nString(UIStrings.thisRequestHasNoCookies), '');
    this.#emptyWidget.show(this.element);

    this.#requestTitle = this.#createTitle(UIStrings.requestCookies, UIStrings.cookiesThatWereSentToTheServerIn);
    const checkbox = createSettingCheckbox(
      i18nString(UIStrings.showFilteredOutRequestCookies),
      this.#showFilteredOutSetting,
    );
    checkbox.checkboxElement.addEventListener('change', () => this.refreshRequestCookiesView());
    // The checkbox is inside the title row and is hidden with it. The refresh therefore keeps the
    // row visible when filtering has emptied the list; otherwise the filter could not be turned
    // off here.
    this.#requestTitle.append(checkbox);
    this.#requestMessage = this.element.createChild('div', 'cookies-panel-item');
    this.#requestMessage.textContent = i18nString(UIStrings.noRequestCookiesWereSent);
    this.#requestTable.show(this.element);

    this.#partitionNotice = this.element.createChild('div', 'cookies-panel-item');
    const learnMore = XLink.create(
      PARTITIONED_COOKIES_URL,
      i18nString(UIStrings.learnMore),
      undefined,
      undefined,
      'learn-more',
    );
    this.#partitionNotice.append(
      i18n.getFormatLocalizedString(str_, UIStrings.siteHasCookieInOtherPartition, {PH1: learnMore}),
    );

    this.#responseTitle = this.#createTitle(UIStrings.responseCookies, UIStrings.cookiesThatWereReceivedFromTheServer);
    this.#responseTable.show(this.element);
    this.#malformedTitle = this.#createTitle(
      UIStrings.malformedResponseCookies,
      UIStrings.cookiesThatWereReceivedFromTheServerMalformed,
    );
    this.#malformedList = this.element.createChild('div');
  }

  /**
   * Returns the whole row and not the text span, so that hiding the result also hides what was
   * added to the row.
   */
  #createTitle(text: string, tooltip: string): HTMLElement {
    const row = this.element.createChild('div', 'request-cookies-title');
    const title = row.createChild('span', 'request-cookies-title-text');
    title.textContent = i18nString(text);
    title.title = i18nString(tooltip);
    return row;
  }

  override wasShown(): void {
    super.wasShown();
    this.#request.addEventListener('RequestHeadersChanged', this.refreshRequestCookiesView, this);
    this.#request.addEventListener('ResponseHeadersChanged', this.refreshRequestCookiesView, this);
    // Header events aren't heard while the view is hidden, so the content is brought up to date at
    // each showing.
    this.refreshRequestCookiesView();
  }

  override willHide(): void {
    this.#request.removeEventListener('RequestHeadersChanged', this.refreshRequestCookiesView, this);
    this.#request.removeEventListener('ResponseHeadersChanged', this.refreshRequestCookiesView, this);
    super.willHide();
  }

  /**
   * Lists the cookies that were sent, followed by the blocked ones if the setting is on. With two
   * sent and one blocked, the list has two or three cookies and blockedReasons has no entry or
   * one.
   */
  getRequestCookies(): RequestCookies {
    const included = this.#request.includedRequestCookies();
    const requestCookies = included.map(({cookie}) => cookie);
    const blockedReasons = new Map<Cookie, BlockedReason[]>();
    const exemptionReasons = new Map<Cookie, ExemptionReason>();
    if (this.#showFilteredOutSetting.get()) {
      for (const {cookie, blockedReasons: reasons} of this.#request.blockedRequestCookies()) {
        requestCookies.push(cookie);
        blockedReasons.set(
          cookie,
          reasons.map(reason => ({
            attribute: cookieBlockedReasonToAttribute(reason),
            uiString: cookieBlockedReasonToUiString(reason),
          })),
        );
      }
    }
    for (const {cookie, exemptionReason} of included) {
      if (exemptionReason) {
        exemptionReasons.set(cookie, {uiString: cookieExemptionReasonToUiString(exemptionReason)});
      }
    }
    return {requestCookies, blockedReasons, exemptionReasons};
  }

  /**
   * The checkbox has no influence here: blocked response cookies are listed whatever the setting
   * says.
   */
  getResponseCookies(): ResponseCookies {
    const hasCookies = this.#request.responseCookies.length > 0;
    const responseCookies = hasCookies ? this.#request.nonBlockedResponseCookies() : [];
    const blockedReasons = new Map<Cookie, BlockedReason[]>();
    const exemptionReasons = new Map<Cookie, ExemptionReason>();
    const malformedResponseCookies: BlockedSetCookieWithReason[] = [];
    // With no response cookies, the blocked and exempted lists aren't read and all four results
    // are empty.
    if (!hasCookies) {
      return {responseCookies, blockedReasons, exemptionReasons, malformedResponseCookies};
    }
    for (const blocked of this.#request.blockedResponseCookies()) {
      const parsed = CookieParser.parseSetCookie(blocked.cookieLine);
      const reasons = blocked.blockedReasons;
      // A null result from the parser is not an empty list, so it doesn't make the line malformed
      // by itself. The continue below keeps a malformed line out of the table, so no line is shown
      // in both places.
      if (parsed?.length === 0 || reasons.includes('SyntaxError') || reasons.includes('NameValuePairExceedsMaxSize')) {
        malformedResponseCookies.push(blocked);
        continue;
      }
      // The cookie that the request already holds is preferred, and the first parsed one is used
      // if there is none. Whichever is chosen must go into both the list and the map.
      const cookie = blocked.cookie ?? parsed?.[0];
      if (cookie) {
        responseCookies.push(cookie);
        blockedReasons.set(
          cookie,
          reasons.map(reason => ({
            attribute: setCookieBlockedReasonToAttribute(reason),
            uiString: setCookieBlockedReasonToUiString(reason),
          })),
        );
      }
    }
    for (const {cookieLine, exemptionReason} of this.#request.exemptedResponseCookies()) {
      // An exemption is matched by its raw line, to find the object that serves as key. This has
      // to come after the loop above, so that cookies added there can be found too. Of several
      // cookies with the same line, the first gets the entry.
      const cookie = responseCookies.find(other => other.getCookieLine() === cookieLine);
      if (cookie) {
        exemptionReasons.set(cookie, {uiString: cookieExemptionReasonToUiString(exemptionReason)});
      }
    }
    return {responseCookies, blockedReasons, exemptionReasons, malformedResponseCookies};
  }

  refreshRequestCookiesView(): void {
    // Nothing is lost by returning here, since wasShown() calls this method again.
    if (!this.isShowing()) {
      return;
    }
    const request = this.#request;
    setShown(this.#emptyWidget, !request.hasRequestCookies() && !request.responseCookies.length);

    // The rest pattern leaves the two maps, which is what showCookies() takes.
    const {requestCookies, ...ofRequest} = this.getRequestCookies();
    // True if the table is empty just because of the filter. With no cookie sent and two blocked,
    // the title and the message are shown while the setting is off. Once it is on, the list has
    // two cookies, so the message goes and the table appears.
    const areFilteredOut = !requestCookies.length && request.blockedRequestCookies().length > 0;
    this.#requestTitle.hidden = !requestCookies.length && !areFilteredOut;
    this.#requestMessage.hidden = !areFilteredOut;
    showCookies(this.#requestTable, requestCookies, ofRequest);

    const {responseCookies, malformedResponseCookies, ...ofResponse} = this.getResponseCookies();
    this.#responseTitle.hidden = !responseCookies.length;
    showCookies(this.#responseTable, responseCookies, ofResponse);

    this.#malformedTitle.hidden = !malformedResponseCookies.length;
    // Replaces the lines of the last refresh, so that they don't pile up; without malformed
    // cookies the list is emptied.
    this.#malformedList.replaceChildren(...malformedResponseCookies.map(createMalformedLine));
    this.#partitionNotice.hidden = !request.siteHasCookieInOtherPartition();
  }
}

function createTable(): CookiesTable {
  const table = new CookiesTable(true);
  table.element.classList.add('cookie-table', 'cookies-panel-item');
  return table;
}

function setShown(widget: Widget, isShown: boolean): void {
  if (isShown) {
    widget.showWidget();
  } else {
    widget.hideWidget();
  }
}

/**
 * An empty list hides the table without clearing it. The old rows stay unseen until setCookies()
 * is called with the next cookies.
 */
function showCookies(table: CookiesTable, cookies: Cookie[], reasons: ListedCookies): void {
  setShown(table, cookies.length > 0);
  if (cookies.length) {
    table.setCookies(cookies, reasons.blockedReasons, reasons.exemptionReasons);
  }
}

function createMalformedLine({cookieLine, blockedReasons}: BlockedSetCookieWithReason): HTMLElement {
  const line = document.createElement('div');
  line.className = 'cookie-line source-code';
  const icon = Icon.create('cross-circle-filled', 'cookie-warning-icon');
  // append() turns the string into a text node, so markup inside a cookie line is shown literally.
  line.append(icon, cookieLine);
  // One reason is given even if there are several: the size limit comes first, and anything else,
  // including a line that parsed to no cookie, is described as a syntax error.
  const isTooLong = blockedReasons.includes('NameValuePairExceedsMaxSize');
  line.title = setCookieBlockedReasonToUiString(isTooLong ? 'NameValuePairExceedsMaxSize' : 'SyntaxError');
  return line;
}
