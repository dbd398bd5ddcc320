/*
 * Shows an aggregated issue as a tree row that opens to an explanation, links and sections of
 * affected resources. The frame of this content is built when the row is first attached, but the
 * sections are filled only while the row is open. An update marks them as stale and schedules a
 * refresh, which redraws the header in any case and the sections only in an open row. A closed row
 * keeps the mark until it is opened.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getSubCategory} from '#models/issues_manager/CookieIssueSubCategory.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {IssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {MarkdownView} from '#ui/components/markdown_view/MarkdownView.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {AggregatedIssue} from './AggregatedIssue.ts';
import {HideIssuesMenu} from './components/HideIssuesMenu.ts';
import {numberItems, RowHeader, setIssueStatus} from './RowHeader.ts';
import type {AffectedResourcesView} from './sections/AffectedResourcesView.ts';
import {AttributionReportingDetailsView} from './sections/AttributionReportingDetailsView.ts';
import {CorsDetailsView} from './sections/CorsDetailsView.ts';
import {
  AffectedCookiesView,
  AffectedRawCookiesView,
  MetadataAllowedSitesDetailsView,
  TrackingSitesDetailsView,
} from './sections/cookieSections.ts';
import {DirectivesDetailsView} from './sections/DirectivesDetailsView.ts';
import {
  AffectedDocumentsView,
  AffectedElementsView,
  DisallowedSelectDescendantsDetailsView,
  GenericDetailsView,
  HeavyAdDetailsView,
  LowContrastDetailsView,
} from './sections/elementSections.ts';
import {
  AffectedRequestsView,
  BlockedByResponseDetailsView,
  MixedContentDetailsView,
  PartitioningBlobURLDetailsView,
} from './sections/requestSections.ts';
import {AffectedSourcesView, SharedArrayBufferDetailsView} from './sections/sourceSections.ts';

const UIStrings = {
  affectedResources: 'Affected resources',
  learnMoreS: 'Learn more: {PH1}',
  hideIssuesLikeThis: 'Hide issues like this',
  unhideIssuesLikeThis: 'Unhide issues like this',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/IssueView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Each row gets one section for every entry, whatever its issue is about, and adds them in this
 * order. Sections with nothing to show report that through isEmpty(). The key is handed to the
 * section as its id.
 */
const SECTIONS = {
  'affected-cookies': AffectedCookiesView,
  'affected-elements': AffectedElementsView,
  'affected-requests': AffectedRequestsView,
  'mixed-content-details': MixedContentDetailsView,
  'affected-sources': AffectedSourcesView,
  'heavy-ad-details': HeavyAdDetailsView,
  'directives-details': DirectivesDetailsView,
  'blocked-by-response-details': BlockedByResponseDetailsView,
  'sab-details': SharedArrayBufferDetailsView,
  'low-contrast-details': LowContrastDetailsView,
  'cors-details': CorsDetailsView,
  'generic-details': GenericDetailsView,
  'affected-documents': AffectedDocumentsView,
  'attribution-reporting-details': AttributionReportingDetailsView,
  'affected-raw-cookies': AffectedRawCookiesView,
  'tracking-sites-details': TrackingSitesDetailsView,
  'metadata-allowed-sites-details': MetadataAllowedSitesDetailsView,
  'disallowed-select-descendants-details': DisallowedSelectDescendantsDetailsView,
  'partitioning-blob-url-details': PartitioningBlobURLDetailsView,
};

const BODY_CLASSES = {
  BreakingChange: 'issue-kind-breaking-change',
  PageError: 'issue-kind-page-error',
  Improvement: 'issue-kind-improvement',
};

/** The row of all issues of one code. It opens to their explanation and to what they affect. */
export class IssueView extends TreeElement {
  readonly affectedResources = new TreeElement(i18nString(UIStrings.affectedResources), true);
  #issue: AggregatedIssue;
  readonly #description: IssueDescription;
  readonly #throttler = new Throttler(250);
  readonly #sections: AffectedResourcesView[];
  readonly #header: RowHeader;
  readonly #menu = new HideIssuesMenu();
  /**
   * Says that the sections are out of date. It starts as true because a new row has not filled
   * them yet.
   */
  #needsRefresh = true;
  /**
   * Never reset, so that a section which the user has closed is not opened again along with the
   * row.
   */
  #wasExpanded = false;
  #hasContent = false;

  constructor(issue: AggregatedIssue, description: IssueDescription) {
    super(undefined, true);
    this.#issue = issue;
    this.#description = description;
    this.#header = new RowHeader(description.title);
    this.toggleOnClick = true;
    this.listItemElement.classList.add('issue');
    this.childrenListElement.classList.add('issue-body', IssueView.getBodyCSSClass(issue.getKind()));
    // The sections exist from the start, though they join the tree only in createContent(). That
    // way setIssue() can pass them a new issue even before the row is attached.
    this.#sections = Object.entries(SECTIONS).map(([id, Section]) => new Section(this, issue, id));
  }

  static getBodyCSSClass(kind: IssueKind): string {
    return BODY_CLASSES[kind];
  }

  setIssue(issue: AggregatedIssue): void {
    // After a full update the aggregator has a new object for the same code, which makes the
    // sections stale. An earlier mark is kept, since setting the same object again must not cancel
    // a refresh that is still due.
    this.#needsRefresh ||= issue !== this.#issue;
    this.#issue = issue;
    for (const section of this.#sections) {
      section.setIssue(issue);
    }
  }

  getIssueTitle(): string {
    return this.#description.title;
  }

  getIssueKind(): IssueKind {
    return this.#issue.getKind();
  }

  isForHiddenIssue(): boolean {
    return this.#issue.isHidden();
  }

  /**
   * Runs again when the row moves to another parent. The content must be built only once, so a
   * later attachment just asks for a refresh.
   */
  override onattach(): void {
    if (this.#hasContent) {
      this.update();
    } else {
      this.createContent();
    }
  }

  /** The sections are filled when the row is opened. */
  createContent(): void {
    this.#hasContent = true;
    this.#header.element.append(this.#menu);
    this.#fillHeader();
    this.listItemElement.append(this.#header.element);

    const markdown = new MarkdownView();
    markdown.data = {tokens: this.#description.markdown};
    const description = new TreeElement(markdown);
    description.selectable = this.affectedResources.selectable = false;
    this.affectedResources.listItemElement.classList.add('affected-resources-label');
    this.affectedResources.childrenListElement.classList.add('affected-resources');
    for (const child of [description, this.affectedResources, ...this.#createLinks()]) {
      child.setCollapsible(false);
      this.appendChild(child);
    }
    numberItems(this.children());
    for (const section of this.#sections) {
      this.appendAffectedResource(section);
    }
    this.affectedResources.expand();
    this.updateAffectedResourceVisibility();
  }

  #createLinks(): TreeElement[] {
    if (!this.#description.links.length) {
      // An empty array lets the caller spread the result without adding a blank row.
      return [];
    }
    const wrapper = new TreeElement();
    wrapper.listItemElement.classList.add('link-wrapper');
    const list = wrapper.listItemElement.createChild('ul', 'link-list');
    for (const {link, linkTitle} of this.#description.links) {
      const text = i18nString(UIStrings.learnMoreS, {PH1: linkTitle});
      list.createChild('li').append(XLink.create(link, text, 'link', undefined, 'learn-more'));
    }
    return [wrapper];
  }

  appendAffectedResource(section: TreeElement): void {
    this.affectedResources.appendChild(section);
  }

  /**
   * Emptiness is read only at the time of the call, so this has to run again after a section has
   * gained its first resource or lost its last.
   */
  updateAffectedResourceVisibility(): void {
    const shown = this.#sections.filter(section => !section.isEmpty());
    // With all sections empty, the label would stand above nothing.
    this.affectedResources.hidden = !shown.length;
    // Only the shown sections are passed, so the empty ones take no part in the numbering.
    numberItems(shown);
  }

  override onexpand(): void {
    const category = this.#issue.getCategory();
    // Reported at every opening, not just the first. Cookie issues are told apart further by their
    // code.
    userMetrics.issuesPanelIssueExpanded(category === 'Cookie' ? getSubCategory(this.#issue.code()) : category);
    // Does not wait for the throttler, so the row does not open with old content. It also has to
    // come before the sections are asked whether they hold just one resource.
    if (this.#needsRefresh) {
      this.#refresh();
    }
    if (!this.#wasExpanded) {
      this.#wasExpanded = true;
      for (const section of this.#sections) {
        section.expandIfOneResource();
      }
    }
  }

  update(): void {
    // Marked at once, though the refresh comes later. If the row is opened in between, onexpand()
    // fills the sections and clears the mark, and the scheduled refresh then redraws only the
    // header.
    this.#needsRefresh = true;
    void this.#throttler.schedule(async () => this.#refresh());
  }

  #refresh(): void {
    if (this.expanded && this.#needsRefresh) {
      this.#needsRefresh = false;
      for (const section of this.#sections) {
        section.update();
      }
    }
    // The header can be seen on a closed row too, so its count and kind are kept current there as
    // well.
    this.#fillHeader();
  }

  #fillHeader(): void {
    const isHidden = this.#issue.isHidden();
    this.#header.setKind(this.#issue.getKind());
    this.#header.setCount(this.#issue.getAggregatedIssuesCount());
    this.listItemElement.classList.toggle('hidden-issue', isHidden);
    this.#menu.data = {
      menuItemLabel: i18nString(isHidden ? UIStrings.unhideIssuesLikeThis : UIStrings.hideIssuesLikeThis),
      // The issue is read when the item is chosen and is thus the current aggregate. The direction
      // was fixed together with the label, so the action does what the label says.
      menuItemAction: () => setIssueStatus([this.#issue], isHidden ? 'Unhidden' : 'Hidden'),
    };
  }

  /**
   * IssuesPane calls this for a row that it removes for good.
   */
  clear(): void {
    for (const section of this.#sections) {
      section.clear();
    }
  }

  toggle(expand = !this.expanded): void {
    if (expand) {
      this.expand();
    } else {
      this.collapse();
    }
  }
}
