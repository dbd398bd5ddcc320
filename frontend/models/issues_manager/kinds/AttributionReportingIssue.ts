/*
 * Turns reports about failed attribution registrations into issues. The type of violation, after
 * one name is replaced, determines both the issue's code and the file that describes it.
 * Violations outside `DESCRIBED` still become issues, but have no description.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueCategory, IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  linkTitle: 'Attribution Reporting',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/AttributionReportingIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The violations that have a description. */
const DESCRIBED = new Set([
  'InvalidRegisterSourceHeader',
  'InvalidRegisterTriggerHeader',
  'InvalidRegisterOsSourceHeader',
  'InvalidRegisterOsTriggerHeader',
  'OsSourceIgnored',
  'OsTriggerIgnored',
  'SourceIgnored',
  'TriggerIgnored',
  'InvalidInfoHeader',
  'NavigationRegistrationUniqueScopeAlreadySet',
  'InsecureContext',
  'UntrustworthyReportingOrigin',
  'PermissionPolicyDisabled',
  'SourceAndTriggerHeaders',
  'WebAndOsHeaders',
  'NoWebOrOsSupport',
  'NoRegisterSourceHeader',
  'NoRegisterTriggerHeader',
  'NoRegisterOsSourceHeader',
  'NoRegisterOsTriggerHeader',
  'NavigationRegistrationWithoutTransientUserActivation',
]);

/** The protocol's name for an invalid source header dates from a time when there were no other headers. */
function violationTypeOf({violationType}: Protocol.Audits.AttributionReportingIssueDetails): string {
  // `InvalidHeader` becomes `InvalidRegisterSourceHeader`, in line with the names for the other
  // headers. Other types pass through unchanged.
  return violationType === 'InvalidHeader' ? 'InvalidRegisterSourceHeader' : violationType;
}

/** Registering a source or a trigger for attribution reporting failed. */
export class AttributionReportingIssue extends ReportedIssue<Protocol.Audits.AttributionReportingIssueDetails> {
  constructor(
    details: Protocol.Audits.AttributionReportingIssueDetails,
    model: IssuesModel | null,
    issueId?: Protocol.Audits.IssueId,
  ) {
    // The code contains the replaced name, so `InvalidHeader` gives
    // `AttributionReportingIssue::InvalidRegisterSourceHeader`. A static helper outside the class
    // does the replacement, because `this` can't be used before `super` returns.
    super(`AttributionReportingIssue::${violationTypeOf(details)}`, details, model, issueId);
  }

  static fromInspectorIssue(
    model: IssuesModel | null,
    issue: Protocol.Audits.InspectorIssue,
  ): AttributionReportingIssue[] {
    return fromDetails(
      issue.details.attributionReportingIssueDetails,
      'Attribution Reporting issue without details received.',
      details => [new AttributionReportingIssue(details, model, issue.issueId)],
    );
  }

  /**
   * Must agree with the name in the code, so both use `violationTypeOf`.
   */
  violationType(): string {
    return violationTypeOf(this.details());
  }

  override getCategory(): IssueCategory {
    return 'AttributionReporting';
  }

  getKind(): IssueKind {
    return 'PageError';
  }

  /**
   * Null for a violation that isn't in `DESCRIBED`. A new entry there needs a file named `ar`, the
   * violation and `.md`.
   */
  getDescription(): MarkdownIssueDescription | null {
    const reason = this.violationType();
    const links = [
      {link: 'https://wicg.github.io/attribution-reporting-api/', linkTitle: i18nString(UIStrings.linkTitle)},
    ];
    // `InvalidHeader` leads to `arInvalidRegisterSourceHeader.md`. The set holds only the replaced
    // name, so a lookup with the protocol's own name would find nothing.
    return DESCRIBED.has(reason) ? {file: `ar${reason}.md`, links} : null;
  }
}
