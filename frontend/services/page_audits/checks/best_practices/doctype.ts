/*
 * Passes only if the page has a doctype and is not in quirks mode.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Page has the HTML doctype',
  failed: 'Page lacks the HTML doctype, which puts it into quirks mode',
  description: 'Without "<!doctype html>" browsers imitate the faults of their predecessors when they lay out a page.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/best_practices/doctype', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Both conditions are needed, since some old doctypes are present and still put the browser into
 * quirks mode.
 */
export const doctype = defineCheck('doctype', UIStrings, i18nString, ({page}) => page.hasDoctype && !page.isQuirky, {
  modes: ['navigation', 'snapshot'],
});
