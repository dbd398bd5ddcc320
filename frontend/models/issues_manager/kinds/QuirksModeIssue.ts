/*
 * Reports documents that are laid out in quirks mode or limited quirks mode. `fromInspectorIssue`
 * makes one issue from the details of a report, or none if they are missing. Both modes share a
 * code, a severity and a description; they differ only in the code used for metrics and in the
 * stored details.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueCategory, IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, MDN, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Document compatibility mode',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/QuirksModeIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A document uses the layout rules of browsers from before the standards. */
export class QuirksModeIssue extends ReportedIssue<Protocol.Audits.QuirksModeIssueDetails> {
  constructor(details: Protocol.Audits.QuirksModeIssueDetails, model: IssuesModel | null) {
    // The mode goes into `umaCode` alone. With `isLimitedQuirksMode` set it is
    // `QuirksModeIssue::LimitedQuirksMode`, while `code` stays `QuirksModeIssue`.
    super(
      {
        code: 'QuirksModeIssue',
        umaCode: `QuirksModeIssue::${details.isLimitedQuirksMode ? 'LimitedQuirksMode' : 'QuirksMode'}`,
      },
      details,
      model,
    );
  }

  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): QuirksModeIssue[] {
    return fromDetails(issue.details.quirksModeIssueDetails, 'Quirks Mode issue without details received.', details => [
      new QuirksModeIssue(details, model),
    ]);
  }

  override primaryKey(): string {
    // Replaces the inherited key, which covers all details. Here the node and the URL suffice, so
    // a second report about the same document gets the same key even if its other details differ.
    // Node 7 at `about:blank` gives `QuirksModeIssue-(7)-(about:blank)`.
    return `${this.code()}-(${this.details().documentNodeId})-(${this.details().url})`;
  }

  override getCategory(): IssueCategory {
    return 'QuirksMode';
  }

  getKind(): IssueKind {
    return 'Improvement';
  }

  getDescription(): MarkdownIssueDescription {
    return {
      file: 'CompatibilityModeQuirks.md',
      links: [
        {link: `${MDN}/Web/HTML/Guides/Quirks_mode_and_standards_mode`, linkTitle: i18nString(UIStrings.linkTitle)},
      ],
    };
  }
}
