/*
 * Turns each image that the page record marks as lacking an alternative into a finding with its
 * node. What counts as lacking is decided where the record is built; here the images are only
 * filtered.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Images have alternative texts',
  failed: 'Images lack alternative texts',
  description: "The text stands in for an image where it can't be seen. A mere decoration has an empty one.",
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/seo/imageTexts', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const imageTexts = defineCheck('image-alt', UIStrings, i18nString, ({page}) =>
  page.images.filter(({lacksAlternative}) => lacksAlternative).map(({node}) => ({node})),
);
