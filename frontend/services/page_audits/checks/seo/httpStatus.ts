/*
 * Fails a navigation whose main document was answered with status 400 or higher, and shows the
 * address with the status. Status 399 gives true, 404 a score of 0 with the finding "404", and a
 * missing document null.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'The document arrives successfully',
  failed: 'The document arrives with an error status',
  description: 'Search engines leave out pages that answer with an error.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/httpStatus', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const httpStatus = defineCheck(
  'http-status-code',
  UIStrings,
  i18nString,
  ({document}) =>
    document && (document.status < 400 || {score: 0, findings: [{url: document.url, text: String(document.status)}]}),
  {modes: ['navigation'], weight: 3},
);
