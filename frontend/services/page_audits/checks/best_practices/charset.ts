/*
 * Passes if the page has a charset meta tag or, failing that, if the "Content-Type" header names a
 * charset.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Declares its character encoding',
  failed: 'Does not declare its character encoding',
  description:
    'The encoding must stand in the first kilobyte of the document or in its "Content-Type" header, or texts may be garbled.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/best_practices/charset', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * A missing document or header counts as an empty text and doesn't match. The letter case is
 * ignored, so "text/html; Charset=UTF-8" passes.
 */
export const charset = defineCheck(
  'charset',
  UIStrings,
  i18nString,
  ({page, document}) => page.hasCharsetMeta || /charset=/i.test(document?.headers['content-type'] ?? ''),
  {modes: ['navigation']},
);
