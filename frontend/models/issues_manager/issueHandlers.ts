import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {Issue} from './Issue.ts';

type IssueHandler = (issuesModel: IssuesModel | null, inspectorIssue: Protocol.Audits.InspectorIssue) => Issue[];

/** Functions that create issues from the backend's reports, by protocol code. Filled when the first issue arrives. */
export const issueHandlers = new Map<string, IssueHandler>();
