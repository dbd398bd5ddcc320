/*
 * Turns a backend report of mixed content into an issue with a category, a severity and an
 * explanatory text. `fromInspectorIssue` takes the matching details out of the report and builds
 * one issue, or none if they are absent. The other methods read from those details on each call.
 * The code is the same for each report, so separate issues are told apart by the inherited key,
 * the JSON of the details.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueCategory, IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, listOf, MDN, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Preventing mixed content',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/MixedContentIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A secure page loads something over an insecure connection. */
export class MixedContentIssue extends ReportedIssue<Protocol.Audits.MixedContentIssueDetails> {
  constructor(details: Protocol.Audits.MixedContentIssueDetails, model: IssuesModel | null) {
    super('MixedContentIssue', details, model);
  }

  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): MixedContentIssue[] {
    return fromDetails(
      issue.details.mixedContentIssueDetails,
      'Mixed content issue without details received.',
      details => [new MixedContentIssue(details, model)],
    );
  }

  getDetails(): Protocol.Audits.MixedContentIssueDetails {
    return this.details();
  }

  override getCategory(): IssueCategory {
    return 'MixedContent';
  }

  getKind(): IssueKind {
    // Any resolution status other than `MixedContentBlocked` falls through to `Improvement`,
    // including values that the protocol may add.
    return this.details().resolutionStatus === 'MixedContentBlocked' ? 'PageError' : 'Improvement';
  }

  override requests(): Protocol.Audits.AffectedRequest[] {
    // Details without a request give an empty list rather than a list that holds `undefined`.
    return listOf(this.details().request);
  }

  getDescription(): MarkdownIssueDescription {
    return {
      file: 'mixedContent.md',
      links: [{link: `${MDN}/Web/Security/Mixed_content`, linkTitle: i18nString(UIStrings.linkTitle)}],
    };
  }
}
