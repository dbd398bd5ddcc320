/*
 * Turns a refused request for user details into an issue, with a Markdown file named after the
 * reason for the refusal. As with failed sign-ins, the reasons share one issue code and differ
 * only in the code for metrics. The set of described reasons does not filter the reports: it only
 * decides whether getDescription() returns a file or null.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Federated Credential Management User Info API',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/FederatedAuthUserInfoRequestIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The reasons that have a description. */
const DESCRIBED = new Set([
  'NotSameOrigin',
  'NotIframe',
  'NotPotentiallyTrustworthy',
  'NoApiPermission',
  'NotSignedInWithIdp',
  'NoAccountSharingPermission',
  'InvalidConfigOrWellKnown',
  'InvalidAccountsResponse',
  'NoReturningUserFromFetchedAccounts',
]);

/** The frame of an identity provider requested the user's details and was refused. */
export class FederatedAuthUserInfoRequestIssue extends ReportedIssue<Protocol.Audits.FederatedAuthUserInfoRequestIssueDetails> {
  constructor(details: Protocol.Audits.FederatedAuthUserInfoRequestIssueDetails, model: IssuesModel | null) {
    super(
      {
        code: 'FederatedAuthUserInfoRequestIssue',
        umaCode: `FederatedAuthUserInfoRequestIssue::${details.federatedAuthUserInfoRequestIssueReason}`,
      },
      details,
      model,
    );
  }

  static fromInspectorIssue(
    model: IssuesModel | null,
    issue: Protocol.Audits.InspectorIssue,
  ): FederatedAuthUserInfoRequestIssue[] {
    return fromDetails(
      issue.details.federatedAuthUserInfoRequestIssueDetails,
      'Federated auth user info request issue without details received.',
      details => [new FederatedAuthUserInfoRequestIssue(details, model)],
    );
  }

  getKind(): IssueKind {
    return 'PageError';
  }

  /**
   * Callers must be prepared for null, which is the result for a reason outside the set.
   */
  getDescription(): MarkdownIssueDescription | null {
    const reason = this.details().federatedAuthUserInfoRequestIssueReason;
    const links = [{link: 'https://w3c-fedid.github.io/FedCM/', linkTitle: i18nString(UIStrings.linkTitle)}];
    // The reason goes into the file name without any change, so NotIframe leads to
    // federatedAuthUserInfoRequestNotIframe.md. A reason added to the set therefore needs a file
    // of exactly that name, including upper and lower case.
    return DESCRIBED.has(reason) ? {file: `federatedAuthUserInfoRequest${reason}.md`, links} : null;
  }
}
