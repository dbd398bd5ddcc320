/*
 * Builds a table of the third-party cookies found among the reported issues, or a notice if there
 * are none. The entries are not cached: each update collects them again and draws the rows that
 * pass the status filter, while the data grid applies the text search. The search text lives in a
 * setting and the chosen statuses in the filter element, so both are read back during drawing. A
 * row carries its cookie's name and domain as attributes, from which the context menu makes a
 * filter for network requests.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {createPlainTextSearchRegex} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {
  CookieIssue,
  type CookieReportEntry,
  type CookieReportStatus,
} from '#models/issues_manager/kinds/CookieIssue.ts';
import {loadEntityDataSet} from '#models/third_parties/entityDataSet.ts';
import {UIRequestFilter} from '#panels/network/forward/UIFilter.ts';
import '#ui/components/icon_button/Icon.ts';
import {getMarkdownLink} from '#ui/components/markdown_view/MarkdownLinksMap.ts';
import '#ui/legacy/components/data_grid/DataGridElement.ts';
import type {ContextMenuEventDetail} from '#ui/legacy/components/data_grid/DataGridElement.ts';
import '#ui/legacy/toolbar/NamedBitSetFilterUI.ts';
import type {NamedBitSetFilterUIElement} from '#ui/legacy/toolbar/NamedBitSetFilterUI.ts';
import '#ui/legacy/toolbar/Toolbar.ts';
import '#ui/legacy/toolbar/ToolbarInput.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {html, render} from '#ui/lit/lit.ts';
import styles from './cookieViews.css?inline';

const UIStrings = {
  title: 'Third-party cookies',
  body: 'These cookies of other sites were used or blocked on this page. What depends on them may fail for users who limit them.',
  learnMoreLink: 'Learn more about third-party cookies',
  report: 'Report of third-party cookies',
  filters: 'Third-party cookie status filters',
  name: 'Name',
  domain: 'Domain',
  type: 'Type',
  platform: 'Platform',
  status: 'Status',
  recommendation: 'Recommendation',
  unknown: 'Unknown',
  emptyReport: 'No third-party cookies',
  emptyReportExplanation: 'The browser has reported none for this page.',
  blocked: 'Blocked',
  allowed: 'Allowed',
  allowedByException: 'Allowed by exception',
  showRequestsWithThisCookie: 'Show requests with this cookie',
  other: 'Ask the provider of the service how it works without this cookie.',
  guidance: 'guidance',
  gitHubResource: 'Read the {PH1} of the provider.',
  reportedIssues: 'what may break',
  gracePeriod: 'A grace period allows it for now. See {PH1} when that ends.',
  heuristics: 'Heuristics allow it for now. Plan to do without it.',
  adCookieTypeString: 'Advertising',
  analyticsCookieTypeString: 'Analytics',
  socialCookieTypeString: 'Social',
  videoCookieTypeString: 'Video',
  utilityCookieTypeString: 'Utility',
  hostingCookieTypeString: 'Hosting',
  marketingCookieTypeString: 'Marketing',
  customerSuccessCookieTypeString: 'Customer support',
  contentCookieTypeString: 'Content',
  cdnCookieTypeString: 'CDN',
  tagManagerCookieTypeString: 'Tag manager',
  consentProviderCookieTypeString: 'Consent management',
  otherCookieTypeString: 'Other',
} as const;
const str_ = i18n.registerUIStrings('panels/security/CookieReportView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The key type includes undefined so that a cookie without a type can be looked up directly. It
 * finds nothing, just as an unknown type does, and both end as 'Other'.
 */
const COOKIE_TYPES = new Map<string | undefined, string>([
  ['ad', UIStrings.adCookieTypeString],
  ['analytics', UIStrings.analyticsCookieTypeString],
  ['social', UIStrings.socialCookieTypeString],
  ['video', UIStrings.videoCookieTypeString],
  ['utility', UIStrings.utilityCookieTypeString],
  ['hosting', UIStrings.hostingCookieTypeString],
  ['marketing', UIStrings.marketingCookieTypeString],
  ['customer-success', UIStrings.customerSuccessCookieTypeString],
  ['content', UIStrings.contentCookieTypeString],
  ['cdn', UIStrings.cdnCookieTypeString],
  ['tag-manager', UIStrings.tagManagerCookieTypeString],
  ['consent-provider', UIStrings.consentProviderCookieTypeString],
]);

/**
 * Indexed by the numeric status, so the order must follow CookieReportStatus. Statuses 2 and 3
 * share one name, which makes them a single choice in the filter.
 */
const STATUS_NAMES = [UIStrings.blocked, UIStrings.allowed, UIStrings.allowedByException, UIStrings.allowedByException];
/**
 * The label is a function, so translation happens when it is called and not while the module
 * loads. The untranslated name is what the rows are compared by.
 */
const STATUS_FILTERS = [
  {name: UIStrings.blocked, jslogContext: 'blocked'},
  {name: UIStrings.allowed, jslogContext: 'allowed'},
  {name: UIStrings.allowedByException, jslogContext: 'allowed-by-exception'},
].map(item => ({...item, label: () => i18nString(item.name)}));
/**
 * Each id is also the key of its header in UIStrings, and the order must match the cells that
 * #renderTable writes. The grid's text filter refers to the ids 'name' and 'domain'.
 */
const COLUMNS = ['name', 'domain', 'type', 'platform', 'status', 'recommendation'] as const;

/** A row for each third-party cookie that the browser has reported for the page. */
export class CookieReportView extends VBox {
  readonly #manager = IssuesManager.instance();
  readonly #searchText = Settings.instance().createSetting('cookie-report-search-query', '');
  readonly #learnMore = XLink.create(
    getMarkdownLink('manageCookiesHelpPage'),
    i18nString(UIStrings.learnMoreLink),
    undefined,
    undefined,
    'learn-more',
  );

  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.#manager.addEventListener('IssuesCountUpdated', () => this.requestUpdate());
    // The rows are made again once the data set is there, because entries built earlier could not
    // draw on it.
    void loadEntityDataSet().then(() => this.requestUpdate());
    this.performUpdate();
  }

  static getStatusString(status: CookieReportStatus): string {
    return i18nString(STATUS_NAMES[status]);
  }

  static getCookieTypeString(type?: string): string {
    return i18nString(COOKIE_TYPES.get(type) ?? UIStrings.otherCookieTypeString);
  }

  /**
   * Gives a node when the text contains a link and a string otherwise; the table cell takes both.
   * A cookie without an insight gets the same advice as one whose insight has a type not listed
   * here.
   */
  static getRecommendation(insight?: Protocol.Audits.CookieIssueInsight): Node | string {
    const withLink = (text: string, term: string, url: string, jslogContext: string) =>
      i18n.getFormatLocalizedString(str_, text, {
        PH1: XLink.create(url, i18nString(term), undefined, undefined, jslogContext),
      });
    const help = getMarkdownLink('gracePeriodStagedControlExplainer');
    switch (insight?.type) {
      case 'GitHubResource':
        return withLink(
          UIStrings.gitHubResource,
          UIStrings.guidance,
          insight.tableEntryUrl ?? help,
          'readiness-list-link',
        );
      case 'GracePeriod':
        return withLink(UIStrings.gracePeriod, UIStrings.reportedIssues, help, 'compatibility-lookup-link');
      case 'Heuristics':
        return i18nString(UIStrings.heuristics);
      default:
        return i18nString(UIStrings.other);
    }
  }

  /** The first report of each cookie counts. */
  #entries(): CookieReportEntry[] {
    // A Map keeps the order of insertion, so the rows are handed to the grid in the order of the
    // issues.
    const entries = new Map<string, CookieReportEntry>();
    for (const issue of this.#manager.issues()) {
      // An issue that gives no entry leaves its cookie open, so a later issue of the same cookie
      // can still supply the row. The test for a known cookie comes first to avoid building an
      // entry that would be dropped.
      const entry = issue instanceof CookieIssue && !entries.has(issue.cookieId()) && issue.makeCookieReportEntry();
      if (entry) {
        entries.set(issue.cookieId(), entry);
      }
    }
    return [...entries.values()];
  }

  override performUpdate(): void {
    const entries = this.#entries();
    render(
      html`
        <div class="page report">
          <h1>${i18nString(UIStrings.title)}</h1>
          <div class="body">${i18nString(UIStrings.body)} ${this.#learnMore}</div>
          ${
            entries.length
              ? this.#renderTable(entries)
              : html`
                <div class="empty-report">
                  <rorezuvu-icon class="cookie-off" name="cookie_off"></rorezuvu-icon>
                  <h2>${i18nString(UIStrings.emptyReport)}</h2>
                  <div class="body">${i18nString(UIStrings.emptyReportExplanation)}</div>
                </div>`
          }
        </div>`,
      this.contentElement,
    );
  }

  #renderTable(entries: CookieReportEntry[]): unknown {
    // Statuses that no cookie has are not offered. With statuses 0 and 3 in the report, the
    // choices are 'Blocked' and 'Allowed by exception'.
    const items = STATUS_FILTERS.filter(({name}) => entries.some(({status}) => STATUS_NAMES[status] === name));
    // This is the element of the previous drawing. On the first one, or after an empty report,
    // there is none, and then rows of every status pass.
    const filterElement = this.contentElement.querySelector<NamedBitSetFilterUIElement>('.filter');
    if (filterElement) {
      // New items create a new filter, so the filter is taken after setting them.
      filterElement.options = {items};
    }
    const statusFilter = filterElement?.getOrCreateNamedBitSetFilterUI();
    const text = this.#searchText.get();
    // The text is stored before the update is requested, since drawing takes it from the setting
    // to build the grid's expression. A missing detail clears the search.
    const search = ({detail}: CustomEvent<string>) => {
      this.#searchText.set(detail ?? '');
      this.requestUpdate();
    };
    // Rows rejected by status are left out here, whereas the text filter is handed to the grid and
    // ignores case. The search is plain text, so a dot stands for itself and not for any
    // character.
    return html`
      <div class="filters">
        <rorezuvu-toolbar><rorezuvu-toolbar-input type="filter" value=${text} @change=${search}></rorezuvu-toolbar-input></rorezuvu-toolbar>
        <rorezuvu-named-bit-set-filter class="filter" aria-label=${i18nString(UIStrings.filters)} .options=${{items}} @filterChanged=${() => this.requestUpdate()}></rorezuvu-named-bit-set-filter>
      </div>
      <rorezuvu-data-grid
        name=${i18nString(UIStrings.report)}
        striped
        .filters=${[{key: 'name,domain', regex: createPlainTextSearchRegex(text, 'i'), negative: false}]}
        @contextmenu=${populateContextMenu}
      >
        <table>
          <tr>${COLUMNS.map(id => html`<th id=${id} sortable weight=${id === 'recommendation' ? 3 : 1}>${i18nString(UIStrings[id])}</th>`)}</tr>
          ${entries
            .filter(({status}) => statusFilter?.accept(STATUS_NAMES[status]) ?? true)
            .map(
              ({name, domain, type, platform, status, insight}) => html`
                <tr data-name=${name} data-domain=${domain}>
                  <td>${name}</td>
                  <td>${domain}</td>
                  <td>${CookieReportView.getCookieTypeString(type)}</td>
                  <td>${platform ?? i18nString(UIStrings.unknown)}</td>
                  <td>${CookieReportView.getStatusString(status)}</td>
                  <td>${CookieReportView.getRecommendation(insight)}</td>
                </tr>`,
            )}
        </table>
      </rorezuvu-data-grid>`;
  }
}

function populateContextMenu({detail}: CustomEvent<ContextMenuEventDetail>): void {
  const {name, domain} = (detail.element as HTMLElement | undefined)?.dataset ?? {};
  // Comparing with undefined lets a cookie with an empty name still get the menu item. A row
  // without the attributes, or an event without an element, gets none.
  if (name !== undefined && domain !== undefined) {
    // Domain and name go together, as cookies of different domains can share a name.
    const filter = UIRequestFilter.filters([
      {filterType: 'cookie-domain', filterValue: domain},
      {filterType: 'cookie-name', filterValue: name},
    ]);
    detail.menu
      .revealSection()
      .appendItem(i18nString(UIStrings.showRequestsWithThisCookie), () => void reveal(filter), {
        jslogContext: 'show-requests-with-this-cookie',
      });
  }
}
