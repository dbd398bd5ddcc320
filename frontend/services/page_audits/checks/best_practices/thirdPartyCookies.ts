/*
 * Turns each cookie issue of the browser into a finding with the cookie and the address it belongs
 * to.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Avoids cookies that browsers block',
  failed: 'Relies on cookies that browsers block or warn about',
  description: 'Browsers restrict cookies across sites. What depends on such cookies fails for a part of the users.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/best_practices/thirdPartyCookies', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * A cookie that couldn't be parsed has no name, so its raw line stands in, or an empty text if
 * that is missing too. Issues without cookie details are dropped.
 */
export const thirdPartyCookies = defineCheck('third-party-cookies', UIStrings, i18nString, ({issues}) =>
  issues.flatMap(({details: {cookieIssueDetails: details}}) =>
    details ? {text: details.cookie?.name ?? details.rawCookieLine ?? '', url: details.cookieUrl} : [],
  ),
);
