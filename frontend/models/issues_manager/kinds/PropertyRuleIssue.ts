import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, listOf, ReportedIssue} from './ReportedIssue.ts';

/**
 * Reasons that map to a descriptor. `InvalidName` is left out because it concerns the rule's name,
 * and `getDescription` handles it before this map is used.
 */
const DESCRIPTORS = new Map([
  ['InvalidInherits', 'inherits'],
  ['InvalidInitialValue', 'initial-value'],
  ['InvalidSyntax', 'syntax'],
]);

/**
 * An `@property` rule is invalid and ignored. The code contains all details, so that each rule gets its own
 * explanation.
 */
export class PropertyRuleIssue extends ReportedIssue<Protocol.Audits.PropertyRuleIssueDetails> {
  constructor(details: Protocol.Audits.PropertyRuleIssueDetails, model: IssuesModel | null) {
    // The inherited `primaryKey()` is built from the same JSON, so here the code and the key are
    // equal strings.
    super(JSON.stringify(details), details, model);
  }

  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): PropertyRuleIssue[] {
    return fromDetails(
      issue.details.propertyRuleIssueDetails,
      'Property rule issue without details received',
      details => [new PropertyRuleIssue(details, model)],
    );
  }

  getKind(): IssueKind {
    return 'PageError';
  }

  override sources(): Protocol.Audits.SourceCodeLocation[] {
    return listOf(this.details().sourceCodeLocation);
  }

  override locationInEditor(): Protocol.Audits.SourceCodeLocation | undefined {
    return this.details().sourceCodeLocation;
  }

  /** The name of the invalid descriptor. */
  getPropertyName(): string {
    return DESCRIPTORS.get(this.details().propertyRuleIssueReason) ?? '';
  }

  getDescription(): MarkdownIssueDescription {
    const {propertyRuleIssueReason, propertyValue} = this.details();
    if (propertyRuleIssueReason === 'InvalidName') {
      return {file: 'propertyRuleInvalidNameIssue.md', links: []};
    }
    // `InvalidSyntax` with the value `foo` gives `syntax: foo`. If the value is missing or empty,
    // the colon goes too and `syntax` remains.
    const property = this.getPropertyName() + (propertyValue ? `: ${propertyValue}` : '');
    return {file: 'propertyRuleIssue.md', substitutions: new Map([['PLACEHOLDER_property', property]]), links: []};
  }
}
