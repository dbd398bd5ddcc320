/*
 * Turns the data of an issue into tables about the network requests, frames and blob URLs it
 * concerns. Each view gives its base class a localized count label and a table whose rows are
 * arrays of cells. The views keep no state of their own: createTable reads this.issue afresh on
 * each call. A cell may be undefined where the issue lacks a detail, and its place in the row is
 * kept so that the columns still match the titles.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {extractShortPath} from '#ui/components/request_link_icon/RequestLinkIcon.ts';
import {AffectedResourcesView, detailCell, type SectionTable} from './AffectedResourcesView.ts';

const UIStrings = {
  nRequests: '{n, plural, =1 {# request} other {# requests}}',
  nResources: '{n, plural, =1 {# resource} other {# resources}}',
  blobURLCount: '{count, plural, =1 {# blob URL} other {# blob URLs}}',
  name: 'Name',
  restrictionStatus: 'Status',
  blocked: 'blocked',
  automaticallyUpgraded: 'loaded over HTTPS instead',
  warned: 'allowed with a warning',
  requestC: 'Request',
  parentFrame: 'Parent frame',
  blockedResource: 'Blocked resource',
  blockedCrossPartitionFetching: '{url} was not fetched, because another partition made it',
  enforceNoopenerForNavigation: '{url} was opened without an opener',
  noBlobURLAvailable: 'The blob URL is not known',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/sections/requestSections', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class AffectedRequestsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nRequests, {n});
  }

  /**
   * Gives an empty table for the two listed categories, and also for an issue of another category
   * as soon as it has one blocked response detail.
   */
  protected createTable(): SectionTable {
    const category = this.issue.getCategory();
    // These have sections of their own that tell more.
    if (['Cors', 'MixedContent'].includes(category) || this.issue.getBlockedByResponseDetails().length) {
      return {rows: []};
    }
    // Chooses the tab that the request cell is given: a Cookie issue gets 'cookies', and another
    // category, for example one about headers, gets 'headers-component'.
    const networkTab = category === 'Cookie' ? 'cookies' : 'headers-component';
    return {
      rowClass: 'affected-resource-request',
      rows: this.issue.requests().map(request => [this.createRequestCell(request, {networkTab})]),
    };
  }
}

/**
 * The keys must equal the protocol's status values, because translateStatus looks them up by name.
 * The values are templates, which are localized at lookup.
 */
const MIXED_CONTENT_STATUSES = {
  MixedContentBlocked: UIStrings.blocked,
  MixedContentAutomaticallyUpgraded: UIStrings.automaticallyUpgraded,
  MixedContentWarning: UIStrings.warned,
};

export class MixedContentDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nResources, {n});
  }

  protected createTable(): SectionTable {
    const className = 'affected-resource-mixed-content-info';
    // Without a request, the insecure URL takes its place in the first cell: shortened as the
    // text, and whole as the tooltip. Both forms leave two cells in the row, as the titles expect.
    const rows = Array.from(this.issue.getMixedContentIssues(), issue => {
      const {request, insecureURL, resolutionStatus} = issue.getDetails();
      return [
        request
          ? this.createRequestCell(request, {networkTab: 'headers-component'})
          : detailCell(extractShortPath(insecureURL), className, insecureURL),
        detailCell(MixedContentDetailsView.translateStatus(resolutionStatus), className),
      ];
    });
    return {
      titles: [UIStrings.name, UIStrings.restrictionStatus].map(title => i18nString(title)),
      rowClass: 'affected-resource-mixed-content',
      rows,
    };
  }

  /**
   * A status without an entry is shown as the raw protocol value instead of failing.
   * MixedContentWarning, for instance, becomes 'allowed with a warning'.
   */
  static translateStatus(status: Protocol.Audits.MixedContentResolutionStatus): string {
    return status in MIXED_CONTENT_STATUSES ? i18nString(MIXED_CONTENT_STATUSES[status]) : status;
  }
}

export class BlockedByResponseDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(n: number): string {
    return i18nString(UIStrings.nRequests, {n});
  }

  protected createTable(): SectionTable {
    // A missing parent or blocked frame leaves undefined in its position, so a blocked frame
    // without a parent frame still lands in the third column.
    const rows = this.issue
      .getBlockedByResponseDetails()
      .map(({request, parentFrame, blockedFrame}) => [
        this.createRequestCell(request),
        parentFrame && this.createFrameCell(parentFrame.frameId),
        blockedFrame && this.createFrameCell(blockedFrame.frameId),
      ]);
    return {
      titles: [UIStrings.requestC, UIStrings.parentFrame, UIStrings.blockedResource].map(title => i18nString(title)),
      rowClass: 'affected-resource-row',
      rows,
    };
  }
}

/**
 * Keyed by plain strings, so a lookup with an unlisted value compiles and gives undefined, which
 * createTable has to handle.
 */
const BLOB_TEXTS = new Map<string, string>([
  ['BlockedCrossPartitionFetching', UIStrings.blockedCrossPartitionFetching],
  ['EnforceNoopenerForNavigation', UIStrings.enforceNoopenerForNavigation],
]);

export class PartitioningBlobURLDetailsView extends AffectedResourcesView {
  protected getResourceNameWithCount(count: number): string {
    return i18nString(UIStrings.blobURLCount, {count});
  }

  protected createTable(): SectionTable {
    const entries = Array.from(this.issue.getPartitioningBlobURLIssues(), issue => issue.details());
    // A missing URL decides the text first, whatever the partitioning info says. With a URL but an
    // unlisted info value there is no text, and the row holds one undefined cell.
    const rows = entries.map(({url, partitioningBlobURLInfo}) => {
      const text = url ? BLOB_TEXTS.get(partitioningBlobURLInfo) : UIStrings.noBlobURLAvailable;
      return [text && i18nString(text, {url})];
    });
    // The count is passed separately because entries without a URL have rows too. Three issues of
    // which one lacks its URL give three rows and a count of 2.
    return {rows, count: entries.filter(({url}) => url).length};
  }
}
