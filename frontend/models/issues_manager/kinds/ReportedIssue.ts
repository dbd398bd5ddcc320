import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import {Issue, type IssueCategory} from '#models/issues_manager/Issue.ts';

export const MDN = 'https://developer.mozilla.org/en-US/docs';

/**
 * An issue that is based on the details in the backend's report. By default, reports with equal details count as the
 * same issue.
 */
export abstract class ReportedIssue<Details> extends Issue {
  readonly issueDetails: Details;

  constructor(
    code: string | {code: string; umaCode: string},
    details: Details,
    model: IssuesModel | null,
    issueId?: Protocol.Audits.IssueId,
  ) {
    super(code, model, issueId);
    this.issueDetails = details;
  }

  details(): Details {
    return this.issueDetails;
  }

  primaryKey(): string {
    return JSON.stringify(this.issueDetails);
  }

  getCategory(): IssueCategory {
    return 'Other';
  }
}

/** If the report lacks the details, logs the warning and returns no issues. */
export function fromDetails<Details, T>(
  details: Details | undefined,
  warning: string,
  create: (details: Details) => T[],
): T[] {
  if (!details) {
    console.warn(warning);
    return [];
  }
  return create(details);
}

export function listOf<T>(item: T | undefined): T[] {
  return item ? [item] : [];
}
