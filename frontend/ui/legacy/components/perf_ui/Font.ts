import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';

/** The font of charts is this, a blank and the family. */
export const DEFAULT_FONT_SIZE = '11px';

export function getFontFamilyForCanvas(): string {
  return ThemeSupport.instance().getComputedValue('--sys-font') || 'sans-serif';
}
