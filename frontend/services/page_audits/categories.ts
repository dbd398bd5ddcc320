/*
 * Groups the audits of a page into the categories of the report and turns the collected evidence
 * into scored results. A single table holds, for each category, the modes it supports, its checks
 * and sometimes a rule set that adds audits of its own. judgeCategories picks rows from it by id
 * and mode, runs the matching checks and the rule set on the same evidence, and hands the joined
 * list to scoreOf. runsIn reads the same table, so its answer for an id and a mode agrees with
 * what judgeCategories will keep.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {sumOf} from '#models/trace/insights/Common.ts';
import type {AuditCategory, AuditMode, AuditResult} from './AuditReport.ts';
import {accessibilityAudits} from './accessibilityAudits.ts';
import type {Check} from './Check.ts';
import {charset} from './checks/best_practices/charset.ts';
import {contentSecurityPolicy} from './checks/best_practices/contentSecurityPolicy.ts';
import {deprecations} from './checks/best_practices/deprecations.ts';
import {doctype} from './checks/best_practices/doctype.ts';
import {imageProportions} from './checks/best_practices/imageProportions.ts';
import {imageResolution} from './checks/best_practices/imageResolution.ts';
import {loggedErrors} from './checks/best_practices/loggedErrors.ts';
import {reportedIssues} from './checks/best_practices/reportedIssues.ts';
import {secureRequests} from './checks/best_practices/secureRequests.ts';
import {thirdPartyCookies} from './checks/best_practices/thirdPartyCookies.ts';
import {unloadListeners} from './checks/best_practices/unloadListeners.ts';
import {cumulativeLayoutShift} from './checks/performance/cumulativeLayoutShift.ts';
import {elementCount} from './checks/performance/elementCount.ts';
import {firstContentfulPaint} from './checks/performance/firstContentfulPaint.ts';
import {interactionToNextPaint} from './checks/performance/interactionToNextPaint.ts';
import {largestContentfulPaint} from './checks/performance/largestContentfulPaint.ts';
import {oversizedImages} from './checks/performance/oversizedImages.ts';
import {totalBlockingTime} from './checks/performance/totalBlockingTime.ts';
import {unsizedImages} from './checks/performance/unsizedImages.ts';
import {canonical} from './checks/seo/canonical.ts';
import {crawlableLinks} from './checks/seo/crawlableLinks.ts';
import {documentTitle} from './checks/seo/documentTitle.ts';
import {fontSizes} from './checks/seo/fontSizes.ts';
import {httpStatus} from './checks/seo/httpStatus.ts';
import {imageTexts} from './checks/seo/imageTexts.ts';
import {indexing} from './checks/seo/indexing.ts';
import {languageLinks} from './checks/seo/languageLinks.ts';
import {linkTexts} from './checks/seo/linkTexts.ts';
import {metaDescription} from './checks/seo/metaDescription.ts';
import {robotsFile} from './checks/seo/robotsFile.ts';
import {structuredData} from './checks/seo/structuredData.ts';
import type {Evidence} from './evidence/Evidence.ts';
import {insightAudits} from './insightAudits.ts';

const UIStrings = {
  performance: 'Performance',
  accessibility: 'Accessibility',
  bestPractices: 'Best practices',
  seo: 'SEO',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/categories', UIStrings);
/**
 * Yields functions instead of strings, because the table below is built as soon as the module
 * loads. Each title is looked up when judgeCategories calls it.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * One row of the table. Its modes are a first gate and those of each check a second one, so a
 * check runs only where both lists contain the mode. For example, performance supports all three
 * modes listed here, yet interactionToNextPaint within it runs in "timespan" alone.
 */
interface Category {
  id: string;
  title: () => string;
  modes: readonly AuditMode[];
  checks: readonly Check[];
  /** Audits that come from a whole set of rules. */
  judgeAll?(evidence: Evidence): AuditResult[];
}

/** In the order of the report. */
const CATEGORIES: readonly Category[] = [
  {
    id: 'performance',
    title: i18nLazyString(UIStrings.performance),
    modes: ['navigation', 'timespan', 'snapshot'],
    checks: [
      firstContentfulPaint,
      largestContentfulPaint,
      totalBlockingTime,
      cumulativeLayoutShift,
      interactionToNextPaint,
      elementCount,
      oversizedImages,
      unsizedImages,
    ],
    judgeAll: insightAudits,
  },
  {
    id: 'accessibility',
    title: i18nLazyString(UIStrings.accessibility),
    modes: ['navigation', 'snapshot'],
    checks: [],
    judgeAll: accessibilityAudits,
  },
  {
    id: 'best-practices',
    title: i18nLazyString(UIStrings.bestPractices),
    modes: ['navigation', 'timespan', 'snapshot'],
    checks: [
      secureRequests,
      loggedErrors,
      reportedIssues,
      deprecations,
      thirdPartyCookies,
      doctype,
      charset,
      imageProportions,
      imageResolution,
      unloadListeners,
      contentSecurityPolicy,
    ],
  },
  {
    id: 'seo',
    title: i18nLazyString(UIStrings.seo),
    modes: ['navigation', 'snapshot'],
    checks: [
      indexing,
      httpStatus,
      documentTitle,
      metaDescription,
      linkTexts,
      crawlableLinks,
      imageTexts,
      fontSizes,
      canonical,
      languageLinks,
      structuredData,
      robotsFile,
    ],
  },
];

/**
 * An unknown id gives false, just like a known category that lacks the mode: "seo" with "timespan"
 * is false, "performance" with "timespan" is true.
 */
export function runsIn(categoryID: string, mode: AuditMode): boolean {
  return CATEGORIES.some(({id, modes}) => id === categoryID && modes.includes(mode));
}

/** The weighted mean. Null when nothing counts. */
export function scoreOf(audits: readonly AuditResult[]): number | null {
  // An audit without a score or with weight 0 is left out of both sums. It stays in the report but
  // neither raises nor lowers the mean.
  const scored = audits.filter(({score, weight}) => score !== null && weight > 0);
  const total = sumOf(scored, ({weight}) => weight);
  // The filter above has removed null scores, which is what the assertion relies on. Scores of 1
  // and 0.5 with weights 30 and 10 give (30 + 5) / 40 = 0.875. A total of 0 must not reach the
  // division, since 0 / 0 is NaN.
  return total ? sumOf(scored, ({score, weight}) => score! * weight) / total : null;
}

/** The chosen categories that the mode can judge. */
export function judgeCategories(ids: readonly string[], evidence: Evidence): AuditCategory[] {
  const {mode} = evidence;
  // Filtering the table instead of mapping the ids keeps the order of the report, whatever order
  // the ids come in. Unknown or repeated ids have no effect.
  return CATEGORIES.filter(({id, modes}) => ids.includes(id) && modes.includes(mode)).map(category => {
    const {id, title, checks, judgeAll} = category;
    // A check that returns null or undefined adds no audit, so it can't affect the score. The rule
    // set gets no filter by mode here, only the evidence that carries the mode.
    const audits = [
      ...checks.filter(({modes}) => modes.includes(mode)).flatMap(check => check.run(evidence) ?? []),
      ...(judgeAll?.(evidence) ?? []),
    ];
    return {id, title: title(), score: scoreOf(audits), audits};
  });
}
