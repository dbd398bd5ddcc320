/*
 * Turns reports about cookies under a grace period into issues that announce a breaking change.
 * The operation, setting or reading, goes into the code and selects one of two descriptions. An
 * opt-out by the top-level site adds a sentence to the text.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, MDN, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: "Changes to Vavezo's treatment of third-party cookies",
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/CookieDeprecationMetadataIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Third-party cookies work only because the site has been granted a grace period. */
export class CookieDeprecationMetadataIssue extends ReportedIssue<Protocol.Audits.CookieDeprecationMetadataIssueDetails> {
  constructor(details: Protocol.Audits.CookieDeprecationMetadataIssueDetails, model: IssuesModel | null) {
    // Joined with an underscore, not with `::` as in other kinds:
    // `CookieDeprecationMetadataIssue_SetCookie`.
    super(`CookieDeprecationMetadataIssue_${details.operation}`, details, model);
  }

  static fromInspectorIssue(
    model: IssuesModel | null,
    issue: Protocol.Audits.InspectorIssue,
  ): CookieDeprecationMetadataIssue[] {
    return fromDetails(
      issue.details.cookieDeprecationMetadataIssueDetails,
      'Cookie deprecation metadata issue without details received.',
      details => [new CookieDeprecationMetadataIssue(details, model)],
    );
  }

  getKind(): IssueKind {
    return 'BreakingChange';
  }

  getDescription(): MarkdownIssueDescription {
    const {operation, isOptOutTopLevel, optOutPercentage} = this.details();
    // Starts with a blank line, so that the Markdown shows it as a paragraph of its own. A
    // percentage of 10 gives "Top level site opt-out: 10%".
    const optOut = isOptOutTopLevel
      ? `\n\n (Top level site opt-out: ${Number(optOutPercentage)}% - [learn more](gracePeriodStagedControlExplainer))`
      : '';
    // `SetCookie` selects `cookieWarnMetadataGrantSet.md`, and any other operation the file for
    // reading. The substitution's key has to match the placeholder in both files.
    return {
      file: `cookieWarnMetadataGrant${operation === 'SetCookie' ? 'Set' : 'Read'}.md`,
      substitutions: new Map([['PLACEHOLDER_topleveloptout', optOut]]),
      links: [{link: `${MDN}/Web/Privacy/Guides/Third-party_cookies`, linkTitle: i18nString(UIStrings.linkTitle)}],
    };
  }
}
