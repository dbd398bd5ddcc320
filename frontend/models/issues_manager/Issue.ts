import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import type {MarkdownIssueDescription} from './MarkdownIssueDescription.ts';

const UIStrings = {
  pageErrors: 'Page Errors',
  breakingChanges: 'Breaking Changes',
  improvements: 'Improvements',
  pageErrorIssue: 'A page error issue: the page is not working correctly',
  breakingChangeIssue: 'A breaking change issue: the page may stop working in an upcoming version of Vavezo',
  improvementIssue: 'An improvement issue: there is an opportunity to improve the page',
} as const;
const str_ = i18n.registerUIStrings('models/issues_manager/Issue', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Most severe first. */
export const IssueKind = Object.freeze({
  PAGE_ERROR: 'PageError',
  BREAKING_CHANGE: 'BreakingChange',
  IMPROVEMENT: 'Improvement',
});
export type IssueKind = (typeof IssueKind)[keyof typeof IssueKind];

export const IssueCategory = Object.freeze({
  CROSS_ORIGIN_EMBEDDER_POLICY: 'CrossOriginEmbedderPolicy',
  GENERIC: 'Generic',
  MIXED_CONTENT: 'MixedContent',
  COOKIE: 'Cookie',
  HEAVY_AD: 'HeavyAd',
  CONTENT_SECURITY_POLICY: 'ContentSecurityPolicy',
  LOW_TEXT_CONTRAST: 'LowTextContrast',
  CORS: 'Cors',
  ATTRIBUTION_REPORTING: 'AttributionReporting',
  QUIRKS_MODE: 'QuirksMode',
  OTHER: 'Other',
});
export type IssueCategory = (typeof IssueCategory)[keyof typeof IssueCategory];

const kindTexts = {
  PageError: {name: UIStrings.pageErrors, description: UIStrings.pageErrorIssue},
  BreakingChange: {name: UIStrings.breakingChanges, description: UIStrings.breakingChangeIssue},
  Improvement: {name: UIStrings.improvements, description: UIStrings.improvementIssue},
} as const;

export function getIssueKindName(kind: IssueKind): string {
  return i18nString(kindTexts[kind].name);
}

export function getIssueKindDescription(kind: IssueKind): string {
  return i18nString(kindTexts[kind].description);
}

/** The more severe of the two. */
export function unionIssueKind(a: IssueKind, b: IssueKind): IssueKind {
  return Object.values(IssueKind).find(kind => kind === a || kind === b) as IssueKind;
}

/** Whether to show issues that are caused by other sites. */
export function getShowThirdPartyIssuesSetting(): Setting<boolean> {
  return Settings.instance().createSetting('show-third-party-issues', true);
}

export interface ZeroBasedLocation {
  url: string;
  scriptId?: Protocol.Runtime.ScriptId;
  lineNumber?: number;
  columnNumber?: number;
}

/**
 * In the protocol, an issue's lines start at 0, but its columns start at 1. A line below 0 or a column below 1 means
 * unknown.
 */
export function toZeroBasedLocation(
  location: Protocol.Audits.SourceCodeLocation | undefined,
): ZeroBasedLocation | undefined {
  return (
    location && {
      url: location.url,
      scriptId: location.scriptId,
      lineNumber: location.lineNumber < 0 ? undefined : location.lineNumber,
      columnNumber: location.columnNumber > 0 ? location.columnNumber - 1 : undefined,
    }
  );
}

/** An issue of the inspected page. The lists contain the affected resources; most kinds have only some of them. */
export abstract class Issue<Code extends string = string> {
  readonly #code: Code;
  readonly #model: IssuesModel | null;
  issueId?: Protocol.Audits.IssueId;
  #isHidden = false;

  /** `umaCode` is the code for usage statistics, if it is a different one. */
  constructor(
    code: Code | {code: Code; umaCode: string},
    model: IssuesModel | null = null,
    issueId?: Protocol.Audits.IssueId,
  ) {
    this.#code = typeof code === 'string' ? code : code.code;
    this.#model = model;
    this.issueId = issueId;
    userMetrics.issueCreated(typeof code === 'string' ? code : code.umaCode);
  }

  /** If two issues have the same key, only the first is kept. */
  abstract primaryKey(): string;
  /** An issue without a description isn't shown. */
  abstract getDescription(): MarkdownIssueDescription | null;
  abstract getCategory(): IssueCategory;
  abstract getKind(): IssueKind;

  code(): Code {
    return this.#code;
  }

  getBlockedByResponseDetails(): Iterable<Protocol.Audits.BlockedByResponseIssueDetails> {
    return [];
  }

  cookies(): Iterable<Protocol.Audits.AffectedCookie> {
    return [];
  }

  rawCookieLines(): Iterable<string> {
    return [];
  }

  elements(): Iterable<unknown> {
    return [];
  }

  requests(): Iterable<Protocol.Audits.AffectedRequest> {
    return [];
  }

  sources(): Iterable<Protocol.Audits.SourceCodeLocation> {
    return [];
  }

  trackingSites(): Iterable<string> {
    return [];
  }

  /** The line that is marked in the editor. Only a few kinds have one. */
  locationInEditor(): Protocol.Audits.SourceCodeLocation | undefined {
    return undefined;
  }

  isAssociatedWithRequestId(requestId: string): boolean {
    return [...this.requests()].some(request => request.requestId === requestId);
  }

  /** The model that reported it. */
  model(): IssuesModel | null {
    return this.#model;
  }

  isCausedByThirdParty(): boolean {
    return false;
  }

  getIssueId(): Protocol.Audits.IssueId | undefined {
    return this.issueId;
  }

  isHidden(): boolean {
    return this.#isHidden;
  }

  setHidden(isHidden: boolean): void {
    this.#isHidden = isHidden;
  }

  /** A message about the issue for the Console. */
  maybeCreateConsoleMessage(): ConsoleMessage | undefined {
    return undefined;
  }
}
