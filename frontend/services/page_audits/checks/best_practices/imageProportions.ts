/*
 * Compares the shown height of each raster image with the height that its file would have at the
 * shown width, and reports those that differ visibly.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Shows images in their own proportions',
  failed: 'Distorts images',
  description: 'The place of an image should have the proportions of its file.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/best_practices/imageProportions', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In pixels, since sizes are rounded. */
const MAX_DIFFERENCE = 2;

export const imageProportions = defineCheck(
  'image-aspect-ratio',
  UIStrings,
  i18nString,
  ({page}) =>
    page.images
      .filter(({natural, shown, keepsProportions, isVector}) => {
        // Vector images keep their proportions.
        const isMeasurable =
          !isVector && natural.width > 0 && natural.height > 0 && shown.width > 5 && shown.height > 5;
        // A file of 400 × 300 shown 200 wide should be 150 high. Shown 152 high it passes, as the
        // difference must exceed 2, but 160 is reported. For a natural width of 0 the quotient is
        // meaningless, and isMeasurable then rules the image out.
        const expectedHeight = (shown.width * natural.height) / natural.width;
        return isMeasurable && !keepsProportions && Math.abs(expectedHeight - shown.height) > MAX_DIFFERENCE;
      })
      .map(({node, natural, shown}) => ({
        node,
        text: `${natural.width} × ${natural.height} → ${Math.round(shown.width)} × ${Math.round(shown.height)}`,
      })),
  {modes: ['navigation', 'snapshot']},
);
