/*
 * Reports the images of the page that lack a size, each with its node and address.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Images have a size of their own',
  failed: 'Images lack a width and a height',
  description: 'Without them, the content below jumps when the image has loaded.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/performance/unsizedImages', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The evidence decides through hasSize what counts as a size. Vector and small images are not
 * exempt here.
 */
export const unsizedImages = defineCheck(
  'unsized-images',
  UIStrings,
  i18nString,
  ({page}) => page.images.filter(({hasSize}) => !hasSize).map(({node, url}) => ({node, url})),
  {modes: ['snapshot']},
);
