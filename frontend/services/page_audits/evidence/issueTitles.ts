import type * as Protocol from '#core/protocol_client/protocol.ts';
import {issueHandlers} from '#models/issues_manager/issueHandlers.ts';
import {registerIssueKinds} from '#models/issues_manager/kinds/registerIssueKinds.ts';
import {getIssueTitleFromMarkdownDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';

/** The titles under which the Issues panel lists a report. Its code if the panel doesn't know it. */
export async function issueTitles(report: Protocol.Audits.InspectorIssue): Promise<string[]> {
  registerIssueKinds();
  const issues = issueHandlers.get(report.code)?.(null, report);
  const titles = (issues ?? []).map(async issue => {
    const description = issue.getDescription();
    return (description && (await getIssueTitleFromMarkdownDescription(description))) ?? issue.code();
  });
  return issues ? await Promise.all(titles) : [report.code];
}
