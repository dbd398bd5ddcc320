/*
 * Passes the errors of the evidence on as findings without filtering them, so an empty list means
 * that the check is passed.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'No errors were logged',
  failed: 'Errors were logged',
  description:
    'An error in the log is a problem that nobody has solved, such as a request that failed or an exception that nobody caught.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/best_practices/loggedErrors', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Without options, the modes and the weight are the defaults of defineCheck.
 */
export const loggedErrors = defineCheck('errors-in-console', UIStrings, i18nString, ({errors}) => errors);
