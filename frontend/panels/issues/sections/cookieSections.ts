/*
 * Sections for cookies and for sites that issues about tracking and cookies name. Cookies and raw
 * headers become links that open the Network panel with a matching filter, but only if a request
 * is known for them; otherwise the same text is shown plain. The two sections for sites only list
 * text, with an added note where an opt-out applies. Counting, hiding and clearing are left to the
 * base class.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type Filter, UIRequestFilter} from '#panels/network/forward/UIFilter.ts';
import {getMarkdownLink} from '#ui/components/markdown_view/MarkdownLinksMap.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AffectedResourcesView, detailCell, type SectionTable} from './AffectedResourcesView.ts';

const UIStrings = {
  nCookies: '{n, plural, =1 {# cookie} other {# cookies}}',
  nRawCookieLines: '{n, plural, =1 {# raw Set-Cookie header} other {# raw Set-Cookie headers}}',
  nTrackingSites: '{n, plural, =1 {# site that may be tracking} other {# sites that may be tracking}}',
  nAllowedSites: '{n, plural, =1 {# site with a grace period} other {# sites with a grace period}}',
  name: 'Name',
  domain: 'Domain',
  path: 'Path',
  filterSetCookieTitle: 'Show the requests that got this header in the Network panel',
  learnMore: 'learn more',
  optOut: '(opt-out: {PH1}% - {PH2})',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/sections/cookieSections', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * A button and not an anchor, as it runs an action and has no address to go to. The filters are
 * fixed when the link is made.
 */
function filterLink(text: string, filters: Filter[], jslogContext: string): HTMLButtonElement {
  const button = document.createElement('button');
  button.className = 'link rorezuvu-link';
  button.textContent = text;
  // The template literal turns the logging configuration into the string that the attribute needs.
  button.setAttribute('jslog', `${VisualLogging.link(jslogContext).track({click: true})}`);
  button.addEventListener('click', () => void reveal(UIRequestFilter.filters(filters)));
  return button;
}

export class AffectedCookiesView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nCookies, {n});
  }

  protected createTable(): SectionTable {
    // The link is built for each cookie but is put into the table only when there is a request
    // that the filter could find.
    const rows = this.issue.cookiesWithRequestIndicator().map(({cookie: {name, domain, path}, hasRequest}) => {
      const link = filterLink(
        name,
        [
          {filterType: 'cookie-domain', filterValue: domain},
          {filterType: 'cookie-name', filterValue: name},
          {filterType: 'cookie-path', filterValue: path},
        ],
        'issues.filter-network-requests-by-cookie',
      );
      // Added here and not in filterLink(), because raw headers use that function too and are not
      // cookies that could be counted as opened.
      link.addEventListener('click', () => this.recordOpened('Cookie'));
      // The path directly follows the domain with no separator of its own, which works as cookie
      // paths start with a slash.
      return [detailCell(hasRequest ? link : name), detailCell(domain + path, 'affected-resource-cookie-info')];
    });
    // Two titles for two cells: domain and path share the second column, so their translated names
    // are joined.
    const titles = [i18nString(UIStrings.name), `${i18nString(UIStrings.domain)} & ${i18nString(UIStrings.path)}`];
    return {titles, rowClass: 'affected-resource-cookie', rows};
  }
}

/** Headers that could not be read as a cookie. */
export class AffectedRawCookiesView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nRawCookieLines, {n});
  }

  protected createTable(): SectionTable {
    // The whole line is both the text and the filter value, since no name, domain or path could be
    // taken from it.
    const rows = this.issue.getRawCookieLines().map(({rawCookieLine: line, hasRequest}) => {
      const link = filterLink(
        line,
        [{filterType: 'response-header-set-cookie', filterValue: line}],
        'issues.filter-network-requests-by-raw-cookie',
      );
      link.title = i18nString(UIStrings.filterSetCookieTitle);
      return [detailCell(hasRequest ? link : line)];
    });
    // With a single column, the label that holds the count already says what the rows are, so
    // there are no titles.
    return {rows};
  }
}

export class TrackingSitesDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nTrackingSites, {n});
  }

  protected createTable(): SectionTable {
    // A plain string is enough here; update() wraps it in a cell.
    return {rows: Array.from(this.issue.getBounceTrackingSites(), site => [site])};
  }
}

export class MetadataAllowedSitesDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nAllowedSites, {n});
  }

  protected createTable(): SectionTable {
    const rows = Array.from(this.issue.getCookieDeprecationMetadataIssues(), issue => {
      const {allowedSites, isOptOutTopLevel, optOutPercentage} = issue.details();
      const cell = detailCell(allowedSites.join(', '));
      // Left out when the top-level site has opted out or when the percentage is zero. With 25 the
      // note reads '(opt-out: 25% - learn more)'.
      if (!isOptOutTopLevel && optOutPercentage > 0) {
        const link = XLink.create(
          getMarkdownLink('gracePeriodStagedControlExplainer'),
          i18nString(UIStrings.learnMore),
        );
        // Uses the formatter that builds an element, because the second placeholder is a link and
        // would be lost in a plain string.
        cell.append(
          ' ',
          i18n.getFormatLocalizedString(str_, UIStrings.optOut, {PH1: String(optOutPercentage), PH2: link}),
        );
      }
      return [cell];
    });
    return {rows};
  }
}
