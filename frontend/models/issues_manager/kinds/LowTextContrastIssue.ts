/*
 * Turns the report of a text with poor contrast into an issue about the element that holds it.
 * Apart from the node, which identifies the issue, the measured values are not used here; they are
 * kept in the details for whoever displays them. The same Markdown file describes all such issues.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueCategory, IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, MDN, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Color and contrast accessibility',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/LowTextContrastIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Defined here because some versions of the protocol lack it. */
export interface LowTextContrastIssueDetails {
  violatingNodeId: Protocol.DOM.BackendNodeId;
  violatingNodeSelector: string;
  contrastRatio: number;
  /**
   * The two thresholds belong to the WCAG levels AA and AAA, and contrastRatio is meant to be
   * compared with them. No such comparison is made in this class.
   */
  thresholdAA: number;
  thresholdAAA: number;
  fontSize: string;
  fontWeight: string;
}

/** The contrast between a text and its background is too low. */
export class LowTextContrastIssue extends ReportedIssue<LowTextContrastIssueDetails> {
  constructor(details: LowTextContrastIssueDetails, model: IssuesModel | null) {
    super('LowTextContrastIssue', details, model);
  }

  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): LowTextContrastIssue[] {
    // The cast adds an optional field to the type, so the code compiles with a protocol that does
    // not declare it. It checks nothing at run time, and the field may be undefined.
    return fromDetails(
      (issue.details as {lowTextContrastIssueDetails?: LowTextContrastIssueDetails}).lowTextContrastIssueDetails,
      'LowTextContrast issue without details received.',
      details => [new LowTextContrastIssue(details, model)],
    );
  }

  /**
   * One key for each node: a second report for node 7 ends in -(7) again, even if its contrast
   * ratio has changed.
   */
  override primaryKey(): string {
    return `${this.code()}-(${this.details().violatingNodeId})`;
  }

  override getCategory(): IssueCategory {
    return 'LowTextContrast';
  }

  getKind(): IssueKind {
    return 'Improvement';
  }

  getDescription(): MarkdownIssueDescription {
    return {
      file: 'LowTextContrast.md',
      links: [
        {
          link: `${MDN}/Web/Accessibility/Guides/Understanding_WCAG/Perceivable/Color_contrast`,
          linkTitle: i18nString(UIStrings.linkTitle),
        },
      ],
    };
  }
}
