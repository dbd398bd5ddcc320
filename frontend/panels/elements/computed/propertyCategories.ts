/*
 * Sorts CSS property names into the groups that the computed style tree can show. One table of
 * words holds the groups; their order and the patterns that test a name are both derived from it
 * when the module loads.
 */
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  layout: 'Layout',
  text: 'Text',
  appearance: 'Appearance',
  animation: 'Animation',
  grid: 'Grid',
  flex: 'Flex',
  table: 'Table',
  generatedContent: 'Generated Content',
  svg: 'SVG',
  cssVariables: 'CSS Variables',
  other: 'Other',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/computed/propertyCategories', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The keys of the titles are the categories, so the compiler asks for a title and a word list for
 * any category that is added.
 */
export type Category = keyof typeof UIStrings;

const BOX_ALIGNMENT = 'align justify-content place gap row-gap column-gap order';

/** Each word stands for the property of that name and for those that start with it and a hyphen. */
const PROPERTIES: Record<Category, string> = {
  layout:
    'display position top right bottom left inset float clear z-index margin padding width height min max inline-size block-size box-sizing aspect-ratio overflow overscroll scroll resize contain container anchor object column columns break shape-outside shape-margin shape-image-threshold zoom field-sizing interpolate-size content-visibility',
  text: 'font text color line letter-spacing word white-space tab-size hyphens hyphenate direction unicode-bidi writing-mode vertical-align overflow-wrap ruby initial-letter orphans widows math',
  appearance:
    'color background border outline corner box-shadow box-decoration-break text-shadow opacity visibility cursor caret accent-color appearance filter backdrop-filter mix-blend-mode isolation clip mask transform translate rotate scale perspective backface-visibility image scrollbar forced-color-adjust print-color-adjust',
  animation: 'animation transition offset view-transition view-timeline scroll-timeline timeline will-change',
  grid: `grid justify ${BOX_ALIGNMENT}`,
  flex: `flex ${BOX_ALIGNMENT}`,
  table: 'table-layout border-collapse border-spacing caption-side empty-cells',
  generatedContent: 'content quotes counter list-style',
  svg: 'fill stroke marker stop flood lighting-color paint-order vector-effect shape-rendering dominant-baseline alignment-baseline baseline-shift cx cy r rx ry x y d',
  cssVariables: '',
  other: '',
};

/**
 * The order of the keys above is the order of the groups in the tree.
 */
export const DefaultCategoryOrder = Object.keys(PROPERTIES) as readonly Category[];

/**
 * `font` matches `font` and `font-size` but not `fonts`. An empty list gives a pattern that
 * matches only an empty name or one with a leading hyphen, so the last two categories never match
 * an unprefixed property.
 */
const STEMS = DefaultCategoryOrder.map(category => ({
  category,
  pattern: new RegExp(`^(${PROPERTIES[category].replaceAll(' ', '|')})(-|$)`),
}));

export function categoryTitle(category: Category): string {
  return i18nString(UIStrings[category]);
}

/** At least one category, often two. */
export function categorizePropertyName(name: string): Category[] {
  // Has to come first: the leading hyphen would otherwise match the empty lists of both
  // `cssVariables` and `other`.
  if (name.startsWith('--')) {
    return ['cssVariables'];
  }
  // Removes a vendor prefix, so `-webkit-mask-image` is tested as `mask-image` and lands in
  // `appearance`.
  const unprefixed = name.replace(/^-\w+-/, '');
  // The result follows the category order: `color` gives `text` and `appearance`, and
  // `align-items` gives `grid` and `flex`.
  const categories = STEMS.filter(({pattern}) => pattern.test(unprefixed)).map(({category}) => category);
  return categories.length ? categories : ['other'];
}
