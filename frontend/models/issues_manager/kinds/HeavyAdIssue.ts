/*
 * Turns the report of an advertisement that used too many resources into an issue. The text is the
 * same for all such reports; the resolution decides how serious the issue is, and the reason is
 * used just for the metrics code.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueCategory, IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Handling Heavy Ad Interventions',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/HeavyAdIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** An advertisement uses more of the processor or the network than it may. */
export class HeavyAdIssue extends ReportedIssue<Protocol.Audits.HeavyAdIssueDetails> {
  constructor(details: Protocol.Audits.HeavyAdIssueDetails, model: IssuesModel | null) {
    super({code: 'HeavyAdIssue', umaCode: `HeavyAdIssue::${details.reason}`}, details, model);
  }

  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): HeavyAdIssue[] {
    return fromDetails(issue.details.heavyAdIssueDetails, 'Heavy Ad issue without details received.', details => [
      new HeavyAdIssue(details, model),
    ]);
  }

  /**
   * The prefix is put before the key that the base class builds, so that part of the key follows
   * any change made there.
   */
  override primaryKey(): string {
    return `HeavyAdIssue-${super.primaryKey()}`;
  }

  override getCategory(): IssueCategory {
    return 'HeavyAd';
  }

  /**
   * An advertisement that was blocked is an error now. Any other resolution, including one added
   * to the protocol later, counts as a warning of a coming change.
   */
  getKind(): IssueKind {
    return this.details().resolution === 'HeavyAdBlocked' ? 'PageError' : 'BreakingChange';
  }

  getDescription(): MarkdownIssueDescription {
    return {
      file: 'heavyAd.md',
      links: [{link: 'https://wicg.github.io/intervention-reporting/', linkTitle: i18nString(UIStrings.linkTitle)}],
    };
  }
}
