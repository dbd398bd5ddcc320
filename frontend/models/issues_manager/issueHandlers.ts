import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {Issue} from './Issue.ts';

type IssueHandler = (issuesModel: IssuesModel | null, inspectorIssue: Protocol.Audits.InspectorIssue) => Issue[];

/** Makes the issues of one kind from what the backend reports, by the protocol's code. Filled when the first issue comes. */
export const issueHandlers = new Map<string, IssueHandler>();
