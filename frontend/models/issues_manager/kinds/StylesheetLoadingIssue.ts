import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, listOf, ReportedIssue} from './ReportedIssue.ts';

/**
 * Must equal the code that the constructor builds for the reason `LateImportRule`, as
 * `locationInEditor` compares the two.
 */
export const lateImportStylesheetLoadingCode = 'StylesheetLoadingIssue::LateImportRule';

const FILES = new Map([
  ['LateImportRule', 'stylesheetLateImport.md'],
  ['RequestFailed', 'stylesheetRequestFailed.md'],
]);

/** A style sheet was not loaded. */
export class StylesheetLoadingIssue extends ReportedIssue<Protocol.Audits.StylesheetLoadingIssueDetails> {
  constructor(details: Protocol.Audits.StylesheetLoadingIssueDetails, model: IssuesModel | null) {
    super(`StylesheetLoadingIssue::${details.styleSheetLoadingIssueReason}`, details, model);
  }

  static fromInspectorIssue(
    model: IssuesModel | null,
    issue: Protocol.Audits.InspectorIssue,
  ): StylesheetLoadingIssue[] {
    return fromDetails(
      issue.details.stylesheetLoadingIssueDetails,
      'Stylesheet loading issue without details received',
      details => [new StylesheetLoadingIssue(details, model)],
    );
  }

  getKind(): IssueKind {
    return 'PageError';
  }

  override sources(): Protocol.Audits.SourceCodeLocation[] {
    return listOf(this.details().sourceCodeLocation);
  }

  override requests(): Protocol.Audits.AffectedRequest[] {
    // The empty object covers reports without a failed request, such as a late import, so that the
    // destructuring doesn't throw.
    const {url = '', requestId} = this.details().failedRequestInfo ?? {};
    // A request counts only if it has an id; a URL alone gives an empty list.
    return requestId ? [{url, requestId}] : [];
  }

  override locationInEditor(): Protocol.Audits.SourceCodeLocation | undefined {
    // A late import can be corrected at the reported place. For other reasons the location still
    // appears in `sources()`.
    return this.code() === lateImportStylesheetLoadingCode ? this.details().sourceCodeLocation : undefined;
  }

  getDescription(): MarkdownIssueDescription | null {
    // A reason without a file yields `null`, so new reasons need an entry in `FILES`.
    const file = FILES.get(this.details().styleSheetLoadingIssueReason);
    return file ? {file, links: []} : null;
  }
}
