/*
 * Turns reports about failed cross-origin requests into issues. Errors with a common explanation
 * are first combined into a group, and the group then determines the code, the kind and the
 * description. A new error needs an entry in `GROUPS` or `DESCRIPTIONS` to be explained; otherwise
 * it still becomes an issue, but one without a description.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueCategory, IssueKind} from '#models/issues_manager/Issue.ts';
import {
  type MarkdownIssueDescription,
  resolveLazyDescription,
} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, listOf, MDN, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  cors: 'Cross-Origin Resource Sharing (`CORS`)',
  privateNetworkAccess: 'Private Network Access',
  localNetworkAccess: 'Local Network Access',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/CorsIssue', UIStrings);
/**
 * Lazy, because the links below are built when the module loads. Their titles are resolved only
 * when a description is requested.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** Errors with the same explanation. Each error that isn't listed has an explanation of its own. */
const GROUPS: Record<string, string[]> = {
  InvalidHeaders: [
    'MissingAllowOriginHeader',
    'MultipleAllowOriginValues',
    'InvalidAllowOriginValue',
    'PreflightMissingAllowOriginHeader',
    'PreflightMultipleAllowOriginValues',
    'PreflightInvalidAllowOriginValue',
    'InvalidAllowMethodsPreflightResponse',
    'InvalidAllowHeadersPreflightResponse',
  ],
  WildcardOriginWithCredentials: ['WildcardOriginNotAllowed', 'PreflightWildcardOriginNotAllowed'],
  PreflightResponseInvalid: ['PreflightInvalidStatus', 'PreflightDisallowedRedirect', 'InvalidResponse'],
  OriginMismatch: ['AllowOriginMismatch', 'PreflightAllowOriginMismatch'],
  AllowCredentialsRequired: ['InvalidAllowCredentials', 'PreflightInvalidAllowCredentials'],
  PreflightAllowPrivateNetworkError: ['PreflightMissingAllowPrivateNetwork', 'PreflightInvalidAllowPrivateNetwork'],
  InsecurePrivateNetwork: ['InsecureLocalNetwork'],
};

/**
 * `PreflightInvalidStatus` gives `PreflightResponseInvalid`. An error that isn't listed is
 * returned unchanged and forms a group of its own, so `DisallowedByMode` stays as it is. Each
 * error should appear in one group only, since the first match wins.
 */
function groupOf(error: string): string {
  return Object.keys(GROUPS).find(group => GROUPS[group].includes(error)) ?? error;
}

const CORS = {link: `${MDN}/Web/HTTP/Guides/CORS`, linkTitle: i18nLazyString(UIStrings.cors)};
const PNA = {
  link: 'https://wicg.github.io/private-network-access/',
  linkTitle: i18nLazyString(UIStrings.privateNetworkAccess),
};
const LNA = {
  link: 'https://wicg.github.io/local-network-access/',
  linkTitle: i18nLazyString(UIStrings.localNetworkAccess),
};

/**
 * The keys are groups, not the protocol's errors: an entry for `InvalidStatus` or another grouped
 * error would never be found. The names can differ from the keys, as `InvalidHeaders` leads to
 * `corsInvalidHeaderValues.md`, and two groups can share a file.
 */
const DESCRIPTIONS: Record<string, [name: string, link: typeof CORS] | undefined> = {
  InsecurePrivateNetwork: ['InsecurePrivateNetwork', PNA],
  PreflightAllowPrivateNetworkError: ['PreflightAllowPrivateNetworkError', PNA],
  InvalidHeaders: ['InvalidHeaderValues', CORS],
  WildcardOriginWithCredentials: ['WildcardOriginNotAllowed', CORS],
  PreflightResponseInvalid: ['PreflightResponseInvalid', CORS],
  OriginMismatch: ['OriginMismatch', CORS],
  AllowCredentialsRequired: ['AllowCredentialsRequired', CORS],
  MethodDisallowedByPreflightResponse: ['MethodDisallowedByPreflightResponse', CORS],
  HeaderDisallowedByPreflightResponse: ['HeaderDisallowedByPreflightResponse', CORS],
  RedirectContainsCredentials: ['RedirectContainsCredentials', CORS],
  DisallowedByMode: ['DisallowedByMode', CORS],
  CorsDisabledScheme: ['DisabledScheme', CORS],
  NoCorsRedirectModeNotFollow: ['NoCorsRedirectModeNotFollow', CORS],
  PreflightMissingPrivateNetworkAccessId: ['PrivateNetworkPermissionDenied', PNA],
  PreflightMissingPrivateNetworkAccessName: ['PrivateNetworkPermissionDenied', PNA],
  LocalNetworkAccessPermissionDenied: ['LocalNetworkAccessPermissionDenied', LNA],
};

/** A request to another origin was or will be blocked because of its CORS headers. */
export class CorsIssue extends ReportedIssue<Protocol.Audits.CorsIssueDetails> {
  constructor(details: Protocol.Audits.CorsIssueDetails, model: IssuesModel | null, issueId?: Protocol.Audits.IssueId) {
    // Built from the group, so `AllowOriginMismatch` and `PreflightAllowOriginMismatch` both give
    // `CorsIssue::OriginMismatch`.
    super(`CorsIssue::${groupOf(details.corsErrorStatus.corsError)}`, details, model, issueId);
  }

  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): CorsIssue[] {
    return fromDetails(issue.details.corsIssueDetails, 'Cors issue without details received.', details => [
      new CorsIssue(details, model, issue.issueId),
    ]);
  }

  override getCategory(): IssueCategory {
    return 'Cors';
  }

  getKind(): IssueKind {
    // Only these two groups can announce a change, and only while the report is a warning. A
    // warning from another group still counts as a page error.
    const isAnnounced = ['InsecurePrivateNetwork', 'PreflightAllowPrivateNetworkError'].includes(this.group());
    return this.details().isWarning && isAnnounced ? 'BreakingChange' : 'PageError';
  }

  /** The code without its prefix. */
  group(): string {
    // Derived from the details in the same way as in the constructor, so group and code can't
    // disagree.
    return groupOf(this.details().corsErrorStatus.corsError);
  }

  override requests(): Protocol.Audits.AffectedRequest[] {
    return listOf(this.details().request);
  }

  getDescription(): MarkdownIssueDescription | null {
    // The empty array covers groups without an entry. `link` is then undefined and the result is
    // null.
    const [name, link] = DESCRIPTIONS[this.group()] ?? [];
    // Replaces the lazy title with its text, as callers expect a finished description.
    return link ? resolveLazyDescription({file: `cors${name}.md`, links: [link]}) : null;
  }
}
