/*
 * Turns a bit mask of compositing failures into localized reasons, in the order of the bits from
 * the lowest up. Bits without an entry in the table share one text for unknown reasons, and a text
 * that several bits lead to is listed once.
 */
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  disabled: 'Accelerated animations disabled',
  suppressed: 'Effect suppressed by RorEzuvu ',
  invalid: 'Invalid animation or effect',
  timing: 'Effect has unsupported timing parameters',
  compositeMode: 'Effect has composite mode other than "replace"',
  targetState: 'Target has invalid compositing state',
  incompatible: 'Target has another animation which is incompatible',
  offset: 'Target has CSS offset',
  nonCSS: 'Animation affects non-CSS properties',
  transform: 'Transform-related property cannot be accelerated on target',
  boxSize: 'Transform-related property depends on box size',
  filter: 'Filter-related property may move pixels',
  unsupported:
    '{propertyCount, plural, =1 {Unsupported CSS property: {properties}} other {Unsupported CSS properties: {properties}}}',
  mixedKeyframes: 'Mixed keyframe value types',
  timelineState: 'Timeline source has invalid compositing state',
  noChange: 'Animation has no visible change',
  important: 'Effect affects a property with !important',
  svg: 'SVG target has independent transform property',
  unknown: 'Unknown Reason',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/compositingFailures', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** By the bit that the runtime sets in `compositeFailed`. */
const REASONS: Partial<Record<number, string>> = {
  0: UIStrings.disabled,
  1: UIStrings.suppressed,
  2: UIStrings.invalid,
  3: UIStrings.timing,
  4: UIStrings.compositeMode,
  5: UIStrings.targetState,
  6: UIStrings.incompatible,
  7: UIStrings.offset,
  9: UIStrings.nonCSS,
  10: UIStrings.transform,
  11: UIStrings.boxSize,
  12: UIStrings.filter,
  13: UIStrings.unsupported,
  15: UIStrings.mixedKeyframes,
  16: UIStrings.timelineState,
  17: UIStrings.noChange,
  18: UIStrings.important,
  19: UIStrings.svg,
};

/** Why an animation ran on the main thread. */
export function compositingFailureTexts(mask: number, unsupportedProperties: readonly string[]): string[] {
  // Passed to every message, though just the one for unsupported properties has placeholders. Its
  // plural form follows the count, so ['top', 'left'] reads "Unsupported CSS properties: top,
  // left".
  const values = {propertyCount: unsupportedProperties.length, properties: unsupportedProperties.join(', ')};
  // Tests bits 0 to 30, which leaves out the sign bit of a 32-bit integer. A mask of 0 gives an
  // empty list.
  const bits = [...Array(31).keys()].filter(bit => mask & (1 << bit));
  // The set works on the finished texts, so bits 25 and 26, which both lack an entry, yield a
  // single "Unknown Reason".
  return [...new Set(bits.map(bit => i18nString(REASONS[bit] ?? UIStrings.unknown, values)))];
}
