/*
 * Turns reports of content security policy violations into issues. The constructor builds the code
 * from the violation's type, and that code then selects the description and decides whether the
 * issue has a location in the editor. The exported codes are the shared vocabulary for this, so
 * they must match what the constructor builds.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueCategory, IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, MDN, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  inlineCode: 'Content Security Policy - Inline Code',
  allowlists: 'Content Security Policy - Source Allowlists',
  eval: 'Content Security Policy - Eval',
  fixViolations: 'Trusted Types - Fix violations',
  policyViolation: 'Trusted Types - Policy violation',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/ContentSecurityPolicyIssue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Each code is the prefix followed by the protocol's type, here `kInlineViolation`. A different
 * spelling would make the lookups by code fail without an error.
 */
export const inlineViolationCode = 'ContentSecurityPolicyIssue::kInlineViolation';
export const urlViolationCode = 'ContentSecurityPolicyIssue::kURLViolation';
export const evalViolationCode = 'ContentSecurityPolicyIssue::kEvalViolation';
export const trustedTypesSinkViolationCode = 'ContentSecurityPolicyIssue::kTrustedTypesSinkViolation';
export const trustedTypesPolicyViolationCode = 'ContentSecurityPolicyIssue::kTrustedTypesPolicyViolation';

/**
 * Per code: the file without `.md`, the page below `Web/` on MDN, and the untranslated title. The
 * title is translated only when a description is requested.
 */
const DESCRIPTIONS = new Map<string, [file: string, page: string, title: string]>([
  [inlineViolationCode, ['cspInlineViolation', 'HTTP/Guides/CSP#inline_javascript', UIStrings.inlineCode]],
  [urlViolationCode, ['cspURLViolation', 'HTTP/Guides/CSP#fetch_directives', UIStrings.allowlists]],
  [evalViolationCode, ['cspEvalViolation', 'HTTP/Guides/CSP#eval_and_similar_apis', UIStrings.eval]],
  [trustedTypesSinkViolationCode, ['cspTrustedTypesSinkViolation', 'API/Trusted_Types_API', UIStrings.fixViolations]],
  [
    trustedTypesPolicyViolationCode,
    [
      'cspTrustedTypesPolicyViolation',
      'HTTP/Reference/Headers/Content-Security-Policy/trusted-types',
      UIStrings.policyViolation,
    ],
  ],
]);

/** Leaves out the script id, which changes each time the same code is compiled. */
const IDENTIFYING_FIELDS = [
  'blockedURL',
  'contentSecurityPolicyViolationType',
  'violatedDirective',
  'isReportOnly',
  'sourceCodeLocation',
  'url',
  'lineNumber',
  'columnNumber',
  'violatingNodeId',
];

/** The page violates its content security policy. */
export class ContentSecurityPolicyIssue extends ReportedIssue<Protocol.Audits.ContentSecurityPolicyIssueDetails> {
  constructor(
    details: Protocol.Audits.ContentSecurityPolicyIssueDetails,
    model: IssuesModel | null,
    issueId?: Protocol.Audits.IssueId,
  ) {
    super(`ContentSecurityPolicyIssue::${details.contentSecurityPolicyViolationType}`, details, model, issueId);
  }

  static fromInspectorIssue(
    model: IssuesModel | null,
    issue: Protocol.Audits.InspectorIssue,
  ): ContentSecurityPolicyIssue[] {
    return fromDetails(
      issue.details.contentSecurityPolicyIssueDetails,
      'Content security policy issue without details received.',
      details => [new ContentSecurityPolicyIssue(details, model, issue.issueId)],
    );
  }

  /**
   * With an array as its second argument, `JSON.stringify` keeps only these names, at every level
   * of nesting. The list therefore also has to contain the fields inside `sourceCodeLocation`, or
   * the location would become `{}` and violations on different lines would share a key. The output
   * follows the list's order, not that of the report.
   */
  override primaryKey(): string {
    return JSON.stringify(this.details(), IDENTIFYING_FIELDS);
  }

  override getCategory(): IssueCategory {
    return 'ContentSecurityPolicy';
  }

  getKind(): IssueKind {
    // A policy in report-only mode blocks nothing, so its violations are only suggestions.
    return this.details().isReportOnly ? 'Improvement' : 'PageError';
  }

  /**
   * Only the two Trusted Types violations give a location here. For the others it is undefined
   * even if the details contain one, so they aren't marked in the editor.
   */
  override locationInEditor(): Protocol.Audits.SourceCodeLocation | undefined {
    return [trustedTypesSinkViolationCode, trustedTypesPolicyViolationCode].includes(this.code())
      ? this.details().sourceCodeLocation
      : undefined;
  }

  getDescription(): MarkdownIssueDescription | null {
    // The empty array stands in for an unknown code. All three variables are then undefined and
    // the result is null.
    const [file, page, title] = DESCRIPTIONS.get(this.code()) ?? [];
    return file && title
      ? {file: `${file}.md`, links: [{link: `${MDN}/Web/${page}`, linkTitle: i18nString(title)}]}
      : null;
  }
}
