/*
 * Reports content inside a `select` that hinders keyboard or screen reader users. A report can
 * carry its details in either of two shapes, and `detailsOf` brings both into one before an issue
 * is built, so the rest of the class knows a single set of names. The reason becomes part of the
 * code and, together with the flag for disallowed attributes, selects the description.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, ReportedIssue} from './ReportedIssue.ts';

/**
 * The common shape to which both kinds of reports are reduced. The reason is a plain string, so it
 * can hold values that have no description here.
 */
export interface SelectElementAccessibilityIssueDetails {
  nodeId: Protocol.DOM.BackendNodeId;
  selectElementAccessibilityIssueReason: string;
  hasDisallowedAttributes: boolean;
}

/** The reasons that concern a `select`. */
const DESCRIBED = new Set([
  'DisallowedSelectChild',
  'DisallowedOptGroupChild',
  'NonPhrasingContentOptionChild',
  'InteractiveContentOptionChild',
  'InteractiveContentLegendChild',
]);

/** Later versions of the protocol use a name that isn't specific to `select`. */
function detailsOf({details}: Protocol.Audits.InspectorIssue): SelectElementAccessibilityIssueDetails | undefined {
  // The general details win if a report has both. Only the reason is renamed; the remaining
  // members are copied as they are.
  if (details.elementAccessibilityIssueDetails) {
    const {elementAccessibilityIssueReason, ...rest} = details.elementAccessibilityIssueDetails;
    return {...rest, selectElementAccessibilityIssueReason: elementAccessibilityIssueReason};
  }
  // The cast adds a member that the protocol's types don't declare. It may be `undefined`, in
  // which case `fromDetails` logs the warning and no issue is created.
  return (details as {selectElementAccessibilityIssueDetails?: SelectElementAccessibilityIssueDetails})
    .selectElementAccessibilityIssueDetails;
}

/** A `select` element contains content that isn't accessible with a keyboard or screen reader. */
export class SelectElementAccessibilityIssue extends ReportedIssue<SelectElementAccessibilityIssueDetails> {
  constructor(
    details: SelectElementAccessibilityIssueDetails,
    model: IssuesModel | null,
    issueId?: Protocol.Audits.IssueId,
  ) {
    super(`SelectElementAccessibilityIssue::${details.selectElementAccessibilityIssueReason}`, details, model, issueId);
  }

  static fromInspectorIssue(
    model: IssuesModel | null,
    issue: Protocol.Audits.InspectorIssue,
  ): SelectElementAccessibilityIssue[] {
    // The report's id is handed on as well, so that the issue keeps it next to the details.
    return fromDetails(detailsOf(issue), 'Select Element Accessibility issue without details received.', details => [
      new SelectElementAccessibilityIssue(details, model, issue.issueId),
    ]);
  }

  getKind(): IssueKind {
    return 'PageError';
  }

  isInteractiveContentAttributesSelectDescendantIssue(): boolean {
    const {hasDisallowedAttributes, selectElementAccessibilityIssueReason: reason} = this.details();
    // Interactive content in an option is excepted because it has a description of its own, which
    // applies with or without disallowed attributes.
    return hasDisallowedAttributes && reason !== 'InteractiveContentOptionChild';
  }

  getDescription(): MarkdownIssueDescription | null {
    const reason = this.details().selectElementAccessibilityIssueReason;
    // Tested before the attributes, so a reason outside the set has no description even if
    // `hasDisallowedAttributes` is true.
    if (!DESCRIBED.has(reason)) {
      return null;
    }
    // With disallowed attributes, `InteractiveContentLegendChild` leads to
    // `selectElementAccessibilityInteractiveContentAttributesSelectDescendant.md`. Without them it
    // leads to `selectElementAccessibilityInteractiveContentLegendChild.md`.
    const name = this.isInteractiveContentAttributesSelectDescendantIssue()
      ? 'InteractiveContentAttributesSelectDescendant'
      : reason;
    return {file: `selectElementAccessibility${name}.md`, links: []};
  }
}
