/*
 * Passes if the page has a title with visible text.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Page has a title',
  failed: 'Page has no title',
  description: 'Search results and tabs show the title.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/documentTitle', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Trimming makes a title of mere spaces or line breaks fail like an empty one.
 */
export const documentTitle = defineCheck('document-title', UIStrings, i18nString, ({page}) => page.title.trim() !== '');
