/*
 * Turns reports about client hints in `meta` elements into issues. The reason in the details
 * selects the description, while the issue's code stays the same for every reason.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, listOf, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Client Hints Infrastructure',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/ClientHintIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Reasons with a description. Each is also part of a file name, so a new entry needs a matching
 * file.
 */
const DESCRIBED = new Set(['MetaTagAllowListInvalidOrigin', 'MetaTagModifiedHTML']);

/** A `meta` element requests client hints in an ineffective way. */
export class ClientHintIssue extends ReportedIssue<Protocol.Audits.ClientHintIssueDetails> {
  constructor(details: Protocol.Audits.ClientHintIssueDetails, model: IssuesModel | null) {
    // The two codes differ on purpose: `code` is shared by all reasons, whereas `umaCode` names
    // the reason, as in `ClientHintIssue::MetaTagModifiedHTML`.
    super({code: 'ClientHintIssue', umaCode: `ClientHintIssue::${details.clientHintIssueReason}`}, details, model);
  }

  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): ClientHintIssue[] {
    return fromDetails(issue.details.clientHintIssueDetails, 'Client Hint issue without details received.', details => [
      new ClientHintIssue(details, model),
    ]);
  }

  getKind(): IssueKind {
    return 'BreakingChange';
  }

  override sources(): Protocol.Audits.SourceCodeLocation[] {
    return listOf(this.details().sourceCodeLocation);
  }

  /**
   * Null for a reason that isn't in `DESCRIBED`. `MetaTagModifiedHTML` gives
   * `clientHintMetaTagModifiedHTML.md`.
   */
  getDescription(): MarkdownIssueDescription | null {
    const reason = this.details().clientHintIssueReason;
    const links = [
      {link: 'https://wicg.github.io/client-hints-infrastructure/', linkTitle: i18nString(UIStrings.linkTitle)},
    ];
    return DESCRIBED.has(reason) ? {file: `clientHint${reason}.md`, links} : null;
  }
}
