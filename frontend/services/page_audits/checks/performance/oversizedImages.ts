/*
 * Reports raster images whose files have far more pixels in both directions than their place can
 * use.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {defineCheck} from '#services/page_audits/Check.ts';

const UIStrings = {
  passed: 'Images are no larger than their place',
  failed: 'Images are larger than their place',
  description: 'The pixels that the screen leaves out are downloaded and decoded in vain.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/checks/performance/oversizedImages', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Sites provide images in a few sizes only, so some excess is normal. */
const TOLERANCE = 1.5;
/**
 * Compared with the area of the file, so that small images are ignored: 100 × 100 is exactly
 * 10,000 and still passes.
 */
const MIN_PIXELS = 10_000;

/**
 * On a screen with a ratio of 1, the factor is 2 × 1.5 = 3. An image shown at 200 × 100 is then
 * reported only if its file is wider than 600 and higher than 300, so one of 800 × 300 passes.
 */
export const oversizedImages = defineCheck(
  'image-delivery',
  UIStrings,
  i18nString,
  ({page}) => {
    // One file has to serve high-resolution screens too.
    const ratio = Math.max(page.devicePixelRatio, 2) * TOLERANCE;
    return page.images
      .filter(
        ({natural, shown, isVector}) =>
          !isVector &&
          shown.width > 0 &&
          natural.width * natural.height > MIN_PIXELS &&
          natural.width > shown.width * ratio &&
          natural.height > shown.height * ratio,
      )
      .map(({node, natural, shown}) => ({
        node,
        text: `${natural.width} × ${natural.height} → ${Math.round(shown.width)} × ${Math.round(shown.height)}`,
      }));
  },
  {modes: ['snapshot']},
);
