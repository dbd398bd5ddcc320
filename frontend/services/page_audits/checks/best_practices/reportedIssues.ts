/*
 * Lists the titles of the issues that the browser reported, except for kinds that other checks
 * cover.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'The browser reports no issues',
  failed: 'The browser reports issues',
  description: 'The Issues panel explains each of them and names what it affects.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/best_practices/reportedIssues', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * deprecations, doctype and thirdPartyCookies deal with these. Without the exclusion, one problem
 * could count against the page twice.
 */
const JUDGED_ELSEWHERE = new Set(['DeprecationIssue', 'QuirksModeIssue', 'CookieIssue']);

export const reportedIssues = defineCheck('inspector-issues', UIStrings, i18nString, ({issues}) => {
  const titles = issues.filter(({code}) => !JUDGED_ELSEWHERE.has(code)).flatMap(issue => issue.titles);
  // Several issues can share a title. The set keeps the first of each and preserves their order.
  return [...new Set(titles)].map(text => ({text}));
});
