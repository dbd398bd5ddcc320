/*
 * Turns the palette name of an extension's entry into a colour of the current theme, by way of a
 * table of tones.
 */
import type {ExtensionColorFromPalette, SyntheticExtensionEntry} from '#models/trace/types/Extensions.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';

/**
 * The key type admits undefined so that an entry without a colour can be looked up too. Missing
 * and unknown names both end at primary, blue70.
 */
const TONES = new Map<ExtensionColorFromPalette | undefined, string>([
  ['primary', 'blue70'],
  ['primary-light', 'blue80'],
  ['primary-dark', 'blue60'],
  ['secondary', 'purple80'],
  ['secondary-light', 'purple90'],
  ['secondary-dark', 'purple70'],
  ['tertiary', 'green70'],
  ['tertiary-light', 'green80'],
  ['tertiary-dark', 'green60'],
  ['warning', 'yellow70'],
  ['error', 'error60'],
]);

/** The theme's colour for the role that the app gave its entry. */
export function extensionEntryColor({args}: SyntheticExtensionEntry): string {
  return ThemeSupport.instance().getComputedValue(`--ref-palette-${TONES.get(args.color) ?? TONES.get('primary')}`);
}
