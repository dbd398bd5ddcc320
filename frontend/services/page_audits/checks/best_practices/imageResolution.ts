/*
 * Reports raster images whose files have too few pixels for the size and the screen they are shown
 * at.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Serves images sharp enough for the screen',
  failed: 'Serves images too coarse for the screen',
  description: 'An image needs about as many pixels as the screen shows it with, or it looks blurred.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/best_practices/imageResolution', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The share of the ideal pixels that will do. On a screen with a ratio of 3, the cap makes it 2 ×
 * 0.75 = 1.5, so an image shown at 200 × 100 is reported only below both 300 and 150.
 */
const ENOUGH = 0.75;

export const imageResolution = defineCheck(
  'image-size-responsive',
  UIStrings,
  i18nString,
  ({page}) => {
    // Beyond twice the resolution nobody sees a difference.
    const ratio = Math.min(page.devicePixelRatio, 2) * ENOUGH;
    return page.images
      .filter(({natural, shown, isVector}) => {
        // Images of at most 64 pixels in either direction are left out, as are those without a
        // natural width.
        const isMeasurable = natural.width > 0 && shown.width > 64 && shown.height > 64;
        // Both sides must fall short: one that has enough pixels clears the image.
        return (
          isMeasurable && !isVector && natural.width < shown.width * ratio && natural.height < shown.height * ratio
        );
      })
      .map(({node, natural, shown}) => ({
        node,
        text: `${natural.width} × ${natural.height} → ${Math.round(shown.width)} × ${Math.round(shown.height)}`,
      }));
  },
  {modes: ['navigation', 'snapshot']},
);
