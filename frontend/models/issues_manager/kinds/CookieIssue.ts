/*
 * Turns reports about blocked or endangered cookies into issues, entries for a cookie report and
 * Console messages. One report can give several issues, because each reason gets a code of its
 * own. The code leads to the description and the subcategory, whereas kind and report status come
 * from the reasons in the details, which all issues of a report share. Whether a third party is
 * the cause depends on the page that is open at the time of the call.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {RuntimeModel} from '#core/sdk/ids.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import type {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {getSubCategory} from '#models/issues_manager/CookieIssueSubCategory.ts';
import type {IssueCategory, IssueKind} from '#models/issues_manager/Issue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {entityDataSet} from '#models/third_parties/entityDataSet.ts';
import {describeCookieCode} from './cookieDescriptions.ts';
import {fromDetails, listOf, ReportedIssue} from './ReportedIssue.ts';

/** Not translated, like all messages that the browser writes to the Console. */
const consoleTpcdErrorMessage =
  'Third-party cookie is blocked in Vavezo either because of Vavezo flags or browser configuration.';
const consoleTpcdWarningMessage =
  'Vavezo is moving towards a new experience that allows users to choose to browse without third-party cookies.';

/**
 * `BLOCKED` is 0 and therefore falsy, so a missing status has to be tested with `=== undefined`.
 */
export const CookieReportStatus = Object.freeze({
  BLOCKED: 0,
  ALLOWED: 1,
  ALLOWED_BY_GRACE_PERIOD: 2,
  ALLOWED_BY_HEURISTICS: 3,
});
/**
 * The union of the values, 0 to 3. It shares its name with the object, so one import serves as
 * both type and value.
 */
export type CookieReportStatus = (typeof CookieReportStatus)[keyof typeof CookieReportStatus];

export interface CookieReportEntry {
  name: string;
  domain: string;
  /** The category and the name of the company that owns the cookie's site, if known. */
  type?: string;
  platform?: string;
  status: CookieReportStatus;
  insight?: Protocol.Audits.CookieIssueInsight;
}

type Details = Protocol.Audits.CookieIssueDetails;

const SAME_SITE_EXCLUSIONS = ['ExcludeSameSiteStrict', 'ExcludeSameSiteLax', 'ExcludeSameSiteUnspecifiedTreatedAsLax'];
const NAVIGATION_DOWNGRADE = 'WarnSameSiteStrictLaxDowngradeStrict';
/**
 * Matches four names, such as `WarnSameSiteStrictCrossDowngradeLax`. `NAVIGATION_DOWNGRADE` isn't
 * among them, because it lacks the word `Cross`.
 */
const isCrossDowngrade = (reason: string) => /^WarnSameSite(Strict|Lax)CrossDowngrade(Strict|Lax)$/.test(reason);

/** A cookie was or will be blocked. */
export class CookieIssue extends ReportedIssue<Details> {
  static fromInspectorIssue(model: IssuesModel | null, issue: Protocol.Audits.InspectorIssue): CookieIssue[] {
    return fromDetails(issue.details.cookieIssueDetails, 'Cookie issue without details received.', details =>
      CookieIssue.createIssuesFromCookieIssueDetails(details, model, issue.issueId),
    );
  }

  /** Creates one issue for each reason. If the cookie was blocked, the warnings only refine the reason. */
  static createIssuesFromCookieIssueDetails(
    details: Details,
    model: IssuesModel | null,
    issueId?: Protocol.Audits.IssueId,
  ): CookieIssue[] {
    const {cookieExclusionReasons: exclusions, cookieWarningReasons: warnings, operation, cookieUrl} = details;
    // Warnings become reasons only if nothing was excluded, and then have no context. With neither
    // exclusions nor warnings there is no issue.
    const [reasons, context] = exclusions.length ? [exclusions, warnings] : [warnings, []];
    // For example, `ExcludeSameSiteLax` with the warning `WarnSameSiteStrictCrossDowngradeLax`, on
    // setting a cookie for an `https` URL, gives
    // `CookieIssue::ExcludeContextDowngrade::SetCookie::Secure`. A reason whose code is null adds
    // nothing to the result.
    return reasons.flatMap(reason => {
      const code = CookieIssue.codeForCookieIssueDetails(reason, context, operation, cookieUrl);
      return code ? [new CookieIssue(code, details, model, issueId)] : [];
    });
  }

  /** Null if the cookie was left out because of its own `SameSite` attribute, as intended. */
  static codeForCookieIssueDetails(
    reason: string,
    warnings: readonly string[],
    operation: Protocol.Audits.CookieOperation,
    cookieUrl = '',
  ): string | null {
    const secure = /^(https|wss):/i.test(cookieUrl) ? 'Secure' : 'Insecure';
    const code = (...parts: string[]) => ['CookieIssue', ...parts].join('::');
    // The first matching warning decides, so the order of these checks matters. A warning that
    // explains the exclusion replaces the original reason in the code.
    if (SAME_SITE_EXCLUSIONS.includes(reason)) {
      if (warnings.includes(NAVIGATION_DOWNGRADE)) {
        return code('ExcludeNavigationContextDowngrade', secure);
      }
      if (warnings.some(isCrossDowngrade)) {
        return code('ExcludeContextDowngrade', operation, secure);
      }
      if (warnings.includes('WarnCrossSiteRedirectDowngradeChangesInclusion')) {
        return code('CrossSiteRedirectDowngradeChangesInclusion');
      }
      // Without such a warning, only a cookie that has no `SameSite` attribute is reported.
      // `Strict` and `Lax` were the site's own choice.
      return reason === 'ExcludeSameSiteUnspecifiedTreatedAsLax' ? code(reason, operation) : null;
    }
    if (reason === NAVIGATION_DOWNGRADE) {
      return code(reason, secure);
    }
    if (isCrossDowngrade(reason)) {
      return code('WarnCrossDowngrade', operation, secure);
    }
    // These two mismatches have one code for both operations. Other reasons get the operation
    // appended.
    return reason === 'ExcludePortMismatch' || reason === 'ExcludeSchemeMismatch'
      ? code(reason)
      : code(reason, operation);
  }

  static getSubCategory = getSubCategory;

  /**
   * The order is a ranking: an exclusion by the phaseout outweighs the warnings, and a grace
   * period outweighs a heuristic. Undefined means that the phaseout doesn't concern this cookie.
   */
  static getCookieStatus({cookieExclusionReasons, cookieWarningReasons}: Details): CookieReportStatus | undefined {
    if (cookieExclusionReasons.includes('ExcludeThirdPartyPhaseout')) {
      return CookieReportStatus.BLOCKED;
    }
    if (cookieWarningReasons.includes('WarnDeprecationTrialMetadata')) {
      return CookieReportStatus.ALLOWED_BY_GRACE_PERIOD;
    }
    if (cookieWarningReasons.includes('WarnThirdPartyCookieHeuristic')) {
      return CookieReportStatus.ALLOWED_BY_HEURISTICS;
    }
    return cookieWarningReasons.includes('WarnThirdPartyPhaseout') ? CookieReportStatus.ALLOWED : undefined;
  }

  /**
   * Gives for example `example.com;/;sid`. If the report has no cookie object, the raw header line
   * identifies it instead.
   */
  cookieId(): string {
    const {cookie, rawCookieLine} = this.details();
    return cookie ? `${cookie.domain};${cookie.path};${cookie.name}` : (rawCookieLine ?? 'no-cookie-info');
  }

  /**
   * Contains the request, so the same cookie in two requests has two keys. The code keeps apart
   * the issues that come from different reasons of one report.
   */
  override primaryKey(): string {
    return `${this.code()}-(${this.cookieId()})-(${this.details().request?.requestId ?? 'no-request'})`;
  }

  override getCategory(): IssueCategory {
    return 'Cookie';
  }

  getKind(): IssueKind {
    // Any exclusion means that the cookie is already blocked. Warnings alone announce a future
    // change.
    return this.details().cookieExclusionReasons.length ? 'PageError' : 'BreakingChange';
  }

  override cookies(): Protocol.Audits.AffectedCookie[] {
    return listOf(this.details().cookie);
  }

  override rawCookieLines(): string[] {
    return listOf(this.details().rawCookieLine);
  }

  override requests(): Protocol.Audits.AffectedRequest[] {
    return listOf(this.details().request);
  }

  getDescription(): MarkdownIssueDescription | null {
    return describeCookieCode(this.code());
  }

  override isCausedByThirdParty(): boolean {
    const {cookieUrl, siteForCookies} = this.details();
    return isCausedByThirdParty(FrameManager.instance().getOutermostFrame(), cookieUrl, siteForCookies);
  }

  /** The company's name is available only after `loadEntityDataSet` has finished. */
  makeCookieReportEntry(): CookieReportEntry | undefined {
    const {cookie, cookieUrl, insight} = this.details();
    const status = CookieIssue.getCookieStatus(this.details());
    // A cookie that exists only as a raw line gets no entry, and neither does one without a URL.
    if (!cookie || !cookieUrl || status === undefined) {
      return undefined;
    }
    const entity = entityDataSet()?.getEntity(cookieUrl);
    return {name: cookie.name, domain: cookie.domain, type: entity?.category, platform: entity?.name, status, insight};
  }

  override maybeCreateConsoleMessage(): ConsoleMessage | undefined {
    const model = this.model();
    // The message needs the target's `RuntimeModel`, so an issue without a model can't have one.
    if (!model || getSubCategory(this.code()) !== 'ThirdPartyPhaseoutCookie') {
      return undefined;
    }
    // The kind tells whether the cookie was blocked or only warned about.
    const text = this.getKind() === 'PageError' ? consoleTpcdErrorMessage : consoleTpcdWarningMessage;
    const {request} = this.details();
    return new ConsoleMessage(model.target().model(RuntimeModel), 'issue-panel', 'warning', text, {
      url: request?.url,
      affectedResources: {requestId: request?.requestId, issueId: this.issueId},
      isCookieReportIssue: true,
    });
  }
}

/** Whether the cookie belongs to a different site than the page, or is used in a frame of a different site. */
export function isCausedByThirdParty(
  outermostFrame: Pick<ResourceTreeFrame, 'domainAndRegistry'> | null,
  cookieUrl?: string,
  siteForCookies?: string,
): boolean {
  // Frames of other sites have no `siteForCookies`. If there is no page yet, this function is called again when there
  // is one.
  if (!outermostFrame || !siteForCookies) {
    return true;
  }
  const site = outermostFrame.domainAndRegistry();
  const host = cookieUrl && URL.parse(cookieUrl)?.hostname;
  // The added dots make the comparison respect label boundaries. With the site `example.com`, the
  // hosts `example.com` and `shop.example.com` belong to it, but `myexample.com` doesn't. If the
  // site is unknown or the URL can't be parsed, the result is false.
  return Boolean(site && host) && !`.${host}`.endsWith(`.${site}`);
}
