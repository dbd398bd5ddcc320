/*
 * Turns a failed federated sign-in into an issue and picks a Markdown file by the reason of the
 * failure. All reasons share one issue code; only the code for metrics tells them apart. An issue
 * is created for an unlisted reason too, but its description is then null.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Federated Credential Management API',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/FederatedAuthRequestIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The reasons that have a description. */
const DESCRIBED = new Set([
  'TooManyRequests',
  'ConfigHttpNotFound',
  'ConfigNoResponse',
  'ConfigInvalidResponse',
  'ClientMetadataHttpNotFound',
  'ClientMetadataNoResponse',
  'ClientMetadataInvalidResponse',
  'ErrorFetchingSignin',
  'InvalidSigninResponse',
  'AccountsHttpNotFound',
  'AccountsNoResponse',
  'AccountsInvalidResponse',
  'IdTokenHttpNotFound',
  'IdTokenNoResponse',
  'IdTokenInvalidResponse',
  'IdTokenInvalidRequest',
  'ErrorIdToken',
  'Canceled',
]);

/** Signing in through an identity provider failed. */
export class FederatedAuthRequestIssue extends ReportedIssue<Protocol.Audits.FederatedAuthRequestIssueDetails> {
  /**
   * The reason is put into umaCode alone, so code() cannot be used to distinguish one failure from
   * another; read the reason from the details.
   */
  constructor(details: Protocol.Audits.FederatedAuthRequestIssueDetails, model: IssuesModel | null) {
    super(
      {
        code: 'FederatedAuthRequestIssue',
        umaCode: `FederatedAuthRequestIssue::${details.federatedAuthRequestIssueReason}`,
      },
      details,
      model,
    );
  }

  static fromInspectorIssue(
    model: IssuesModel | null,
    issue: Protocol.Audits.InspectorIssue,
  ): FederatedAuthRequestIssue[] {
    return fromDetails(
      issue.details.federatedAuthRequestIssueDetails,
      'Federated auth request issue without details received.',
      details => [new FederatedAuthRequestIssue(details, model)],
    );
  }

  getKind(): IssueKind {
    return 'PageError';
  }

  getDescription(): MarkdownIssueDescription | null {
    const reason = this.details().federatedAuthRequestIssueReason;
    const links = [{link: 'https://w3c-fedid.github.io/FedCM/', linkTitle: i18nString(UIStrings.linkTitle)}];
    // Files for reasons that start with Config are named with Manifest in its place:
    // ConfigHttpNotFound leads to federatedAuthRequestManifestHttpNotFound.md. The anchor limits
    // this to the start of the reason, and ClientMetadataNoResponse is used unchanged. Membership
    // is tested with the reason as reported, before the replacement.
    return DESCRIBED.has(reason)
      ? {file: `federatedAuthRequest${reason.replace(/^Config/, 'Manifest')}.md`, links}
      : null;
  }
}
