/*
 * Turns reports of responses blocked by cross-origin policies into issues whose text depends on
 * the reason for the block. One table serves twice: fromInspectorIssue() uses it to drop reports
 * with an unlisted reason, and getDescription() uses it to find the Markdown file and links for a
 * listed one. The reason also goes into the issue code, so two blocks with different reasons get
 * different codes.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {IssueCategory, IssueKind} from '#models/issues_manager/Issue.ts';
import {
  type LazyMarkdownIssueDescription,
  type MarkdownIssueDescription,
  resolveLazyDescription,
} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {fromDetails, listOf, MDN, ReportedIssue} from './ReportedIssue.ts';

const UIStrings = {
  coopAndCoep: 'COOP and COEP',
  sameSiteAndSameOrigin: 'Same-Site and Same-Origin',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/kinds/CrossOriginEmbedderPolicyIssue', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * The link titles are lazy because these objects are built while the module loads;
 * getDescription() has them resolved when a text is wanted.
 */
const COOP = {link: `${MDN}/Web/API/Window/crossOriginIsolated`, linkTitle: i18nLazyString(UIStrings.coopAndCoep)};
const SITE = {link: `${MDN}/Glossary/Site`, linkTitle: i18nLazyString(UIStrings.sameSiteAndSameOrigin)};

/**
 * The keys must match the reported reasons letter for letter. Adding an entry does more than
 * supply a text: it also lets reports with that reason through fromInspectorIssue().
 */
const DESCRIPTIONS = new Map<string, LazyMarkdownIssueDescription>([
  [
    'CorpNotSameOriginAfterDefaultedToSameOriginByCoep',
    {file: 'CoepCorpNotSameOriginAfterDefaultedToSameOriginByCoep.md', links: [COOP, SITE]},
  ],
  ['CoepFrameResourceNeedsCoepHeader', {file: 'CoepFrameResourceNeedsCoepHeader.md', links: [COOP]}],
  [
    'CoopSandboxedIFrameCannotNavigateToCoopPage',
    {file: 'CoepCoopSandboxedIframeCannotNavigateToCoopPage.md', links: [COOP]},
  ],
  ['CorpNotSameSite', {file: 'CoepCorpNotSameSite.md', links: [COOP, SITE]}],
  ['CorpNotSameOrigin', {file: 'CoepCorpNotSameOrigin.md', links: [COOP, SITE]}],
]);

/** A response was blocked by the policies that isolate origins from each other. */
export class CrossOriginEmbedderPolicyIssue extends ReportedIssue<Protocol.Audits.BlockedByResponseIssueDetails> {
  constructor(details: Protocol.Audits.BlockedByResponseIssueDetails, model: IssuesModel | null) {
    super(`CrossOriginEmbedderPolicyIssue::${details.reason}`, details, model);
  }

  /** Returns no issue if the response was blocked for another reason. */
  static fromInspectorIssue(
    model: IssuesModel | null,
    issue: Protocol.Audits.InspectorIssue,
  ): CrossOriginEmbedderPolicyIssue[] {
    return fromDetails(
      issue.details.blockedByResponseIssueDetails,
      'BlockedByResponse issue without details received.',
      details => (DESCRIPTIONS.has(details.reason) ? [new CrossOriginEmbedderPolicyIssue(details, model)] : []),
    );
  }

  /**
   * Adds the request to the code, so two requests blocked for the same reason stay apart. The
   * request is read without a check and must therefore be present in the details.
   */
  override primaryKey(): string {
    return `${this.code()}-(${this.details().request.requestId})`;
  }

  override getCategory(): IssueCategory {
    return 'CrossOriginEmbedderPolicy';
  }

  getKind(): IssueKind {
    return 'PageError';
  }

  override requests(): Protocol.Audits.AffectedRequest[] {
    return listOf(this.details().request);
  }

  override getBlockedByResponseDetails(): Protocol.Audits.BlockedByResponseIssueDetails[] {
    return [this.details()];
  }

  /**
   * Null can result only for an issue constructed directly with an unlisted reason, as
   * fromInspectorIssue() checks the same table first.
   */
  getDescription(): MarkdownIssueDescription | null {
    const description = DESCRIPTIONS.get(this.details().reason);
    return description ? resolveLazyDescription(description) : null;
  }
}
