/*
 * Lists the lines that findInvalidLines() rejects, each with its number in the file, such as "4:
 * Disallow: late". A site without robots.txt gets null, while a file without such lines gives an
 * empty list.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';
import {findInvalidLines} from './robotsTxt.ts';

const UIStrings = {
  passed: 'robots.txt can be read',
  failed: "robots.txt has lines that crawlers don't understand",
  description: 'A crawler passes over a wrong line and may then visit what it should not, or miss what it should see.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/robotsFile', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const robotsFile = defineCheck('robots-txt', UIStrings, i18nString, ({robotsTxt}) =>
  robotsTxt === null ? null : findInvalidLines(robotsTxt).map(({number, text}) => ({text: `${number}: ${text}`})),
);
