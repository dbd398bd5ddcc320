/*
 * Turns bounce tracking reports into issues that announce a breaking change. The reports differ
 * only in their details: code, kind and description are the same for each, and the sites concerned
 * are available through `trackingSites`.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Bounce tracking mitigations',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/BounceTrackingIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The browser may delete the data of sites that the user has only passed through. */
export class BounceTrackingIssue extends ReportedIssue<Protocol.Audits.BounceTrackingIssueDetails> {
  constructor(details: Protocol.Audits.BounceTrackingIssueDetails, model: IssuesModel | null) {
    // A constant code, unlike kinds that append a reason or an operation. The sites aren't part of
    // it.
    super('BounceTrackingIssue', details, model);
  }

  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): BounceTrackingIssue[] {
    return fromDetails(
      issue.details.bounceTrackingIssueDetails,
      'Bounce tracking issue without details received.',
      details => [new BounceTrackingIssue(details, model)],
    );
  }

  getKind(): IssueKind {
    return 'BreakingChange';
  }

  override trackingSites(): string[] {
    // The protocol may leave the list out. Callers then get an empty array and needn't check for
    // `undefined`.
    return this.details().trackingSites ?? [];
  }

  /**
   * Doesn't depend on the details, so it is never null. The link's title is looked up at each
   * call.
   */
  getDescription(): MarkdownIssueDescription {
    return {
      file: 'bounceTrackingMitigations.md',
      links: [
        {
          link: 'https://privacycg.github.io/nav-tracking-mitigations/#bounce-tracking-mitigations',
          linkTitle: i18nString(UIStrings.linkTitle),
        },
      ],
    };
  }
}
