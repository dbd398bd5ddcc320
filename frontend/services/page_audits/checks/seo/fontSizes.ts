/*
 * Passes a mobile page if at most 40% of its text is small, and otherwise lists the smallest texts
 * with their sizes. Other form factors get null instead of a score.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Texts are large enough to read',
  failed: 'Much of the text is too small to read',
  description: 'On a phone, texts below 12 pixels have to be enlarged first.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/fontSizes', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_SMALL_SHARE = 0.4;

export const fontSizes = defineCheck('font-size', UIStrings, i18nString, ({formFactor, page: {text}}) => {
  if (formFactor !== 'mobile') {
    return null;
  }
  // Without any text, 0 / 0 would be NaN and fail the comparison below, so the share is set to 0
  // and passes. 400 small of 1000 give 0.4, which still passes.
  const share = text.length ? text.smallLength / text.length : 0;
  return {
    score: share <= MAX_SMALL_SHARE ? 1 : 0,
    findings: share <= MAX_SMALL_SHARE ? [] : text.smallest.map(({node, size}) => ({node, value: `${size} px`})),
  };
});
