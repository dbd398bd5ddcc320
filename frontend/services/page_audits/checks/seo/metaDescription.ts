/*
 * Passes if at least one of the page's description tags holds more than white space. A missing tag
 * counts as an empty list and fails just like a blank one.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Page has a description',
  failed: 'Page has no description',
  description: 'Search results may show the text of the description tag.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/metaDescription', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const metaDescription = defineCheck('meta-description', UIStrings, i18nString, ({page}) =>
  (page.metas['description'] ?? []).some(text => text.trim()),
);
