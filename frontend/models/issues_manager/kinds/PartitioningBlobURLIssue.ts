/*
 * Reports blob URLs that were blocked because of storage partitioning. `fromInspectorIssue` wraps
 * the details of a report in one issue, or returns an empty list if there are none. The code is
 * fixed, while the description depends on whether the blob was fetched or navigated to, so issues
 * with the same code can have different texts.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, MDN, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Partitioning BlobURL',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/PartitioningBlobURLIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A blob URL is used outside the storage partition in which it was created. */
export class PartitioningBlobURLIssue extends ReportedIssue<Protocol.Audits.PartitioningBlobURLIssueDetails> {
  constructor(details: Protocol.Audits.PartitioningBlobURLIssueDetails, model: IssuesModel | null) {
    super('PartitioningBlobURLIssue', details, model);
  }

  static fromInspectorIssue(
    model: IssuesModel | null,
    issue: Protocol.Audits.InspectorIssue,
  ): PartitioningBlobURLIssue[] {
    return fromDetails(
      issue.details.partitioningBlobURLIssueDetails,
      'Partitioning BlobURL issue without details received.',
      details => [new PartitioningBlobURLIssue(details, model)],
    );
  }

  getKind(): IssueKind {
    return 'BreakingChange';
  }

  getDescription(): MarkdownIssueDescription {
    // Only the fetching value is tested. With `BlockedCrossPartitionFetching` the file is
    // `fetchingPartitionedBlobURL.md`, and with any other value it is
    // `navigatingPartitionedBlobURL.md`. Both files must exist under exactly these names, and both
    // get the same link.
    const isFetch = this.details().partitioningBlobURLInfo === 'BlockedCrossPartitionFetching';
    return {
      file: `${isFetch ? 'fetching' : 'navigating'}PartitionedBlobURL.md`,
      links: [
        {
          link: `${MDN}/Web/URI/Reference/Schemes/blob#storage_partitioning`,
          linkTitle: i18nString(UIStrings.linkTitle),
        },
      ],
    };
  }
}
