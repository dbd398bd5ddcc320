// Facts about properties and their values that the standards' machine-readable definitions lack.

export interface PropertyDefinition {
  /**
   * The full name, including any vendor prefix. The list generated at build time is typed with
   * this interface too, so a change of fields here also concerns the script that makes it.
   */
  name: string;
  /**
   * The table below sets this only where it is true, so a missing value has to be read as not
   * inherited.
   */
  inherited?: boolean;
  /** Applies to SVG elements only. */
  svg?: boolean;
  aliasOf?: string;
  values?: string[];
}

/**
 * Lists below may span several lines. Without the trim, a text that starts with a line break would
 * yield an empty string as its first entry. Values that contain spaces themselves can't be listed
 * this way.
 */
const words = (text: string): string[] => text.trim().split(/\s+/);

/** Properties that no standard defines, or that engines treat differently. */
export const nonStandardProperties: PropertyDefinition[] = [
  {name: '-webkit-font-smoothing', inherited: true, values: words('antialiased subpixel-antialiased')},
  {name: '-webkit-text-security', inherited: true, values: words('disc circle square')},
  {name: '-webkit-user-modify', inherited: true, values: words('read-only read-write read-write-plaintext-only')},
  {name: '-webkit-rtl-ordering', inherited: true, values: words('logical visual')},
  {name: '-webkit-box-direction', values: ['reverse']},
  {name: '-webkit-tap-highlight-color', inherited: true},
  {name: '-webkit-locale', inherited: true},
  {name: '-webkit-border-horizontal-spacing', inherited: true},
  {name: '-webkit-border-vertical-spacing', inherited: true},
  {name: '-webkit-user-drag', values: ['element']},
  {name: '-webkit-box-reflect', values: words('above below left right')},
  {name: 'user-select', inherited: true, values: words('text all')},
  {name: 'color-rendering', inherited: true, svg: true, values: words('optimizeSpeed optimizeQuality')},
  {name: 'buffered-rendering', svg: true, values: words('dynamic static')},
  {name: 'app-region', inherited: true, values: words('drag no-drag')},
];

/** Suggested for every property that accepts them. */
export const genericValues = words('auto none normal');

/**
 * Used twice in the styles below: as they are, which leaves the fill to its default, and with
 * `open` after them.
 */
const emphasisShapes = words('dot circle double-circle triangle sesame');
/**
 * Written as an array because entries such as `over right` are one value, which `words` would
 * split in two.
 */
const emphasisPositions = ['over', 'under', 'over right', 'over left', 'under right', 'under left'];
/**
 * Combines the shapes with the fill keywords, so a shape added above appears here both alone and
 * as, for example, `sesame open`. The last entry is a quoted string, since the property also takes
 * text as a mark; its quotes are part of the value.
 */
const emphasisStyles = [
  'none',
  ...emphasisShapes,
  'filled',
  'open',
  ...emphasisShapes.map(shape => `${shape} open`),
  '"\u2764\uFE0F"',
];

/**
 * Keys each preset by what precedes its first parenthesis: `blur(|1px|)` is found under `blur`.
 * Two presets for the same function would collide, and the later one would win. That is why the
 * `corner-shape` presets, which share a function, are put into a map by hand.
 */
const presetsOf = (...presets: string[]) => new Map(presets.map(preset => [preset.split('(')[0], preset]));
/**
 * One map serves both `filter` and `backdrop-filter`, so a change affects both. In `url(||)`
 * nothing stands between the bars, which leaves an empty selection between the parentheses.
 */
const filterPresets = presetsOf(
  'blur(|1px|)',
  'brightness(|0.5|)',
  'contrast(|0.5|)',
  'drop-shadow(|2px 4px 6px black|)',
  'grayscale(|1|)',
  'hue-rotate(|45deg|)',
  'invert(|1|)',
  'opacity(|0.5|)',
  'saturate(|0.5|)',
  'sepia(|1|)',
  'url(||)',
);
/**
 * The bars enclose all arguments of a gradient, not just the first, so the whole list is selected
 * at once. The repeating gradients end at 100px because one that ends at 100% would fill the box
 * once and show no repetition.
 */
const imagePresets = presetsOf(
  'linear-gradient(|45deg, black, transparent|)',
  'radial-gradient(|black, transparent|)',
  'repeating-linear-gradient(|45deg, black, transparent 100px|)',
  'repeating-radial-gradient(|black, transparent 100px|)',
  'url(||)',
);
/**
 * The values are small but visible changes, except for `matrix` and `matrix3d`, which hold the
 * identity and so change nothing until edited. The order of entries is kept by the map and carries
 * over to the keywords that `extraValues` takes from it.
 */
const transformPresets = presetsOf(
  'scale(|1.5|)',
  'scaleX(|1.5|)',
  'scaleY(|1.5|)',
  'scale3d(|1.5, 1.5, 1.5|)',
  'rotate(|45deg|)',
  'rotateX(|45deg|)',
  'rotateY(|45deg|)',
  'rotateZ(|45deg|)',
  'rotate3d(|1, 1, 1, 45deg|)',
  'skew(|10deg, 10deg|)',
  'skewX(|10deg|)',
  'skewY(|10deg|)',
  'translate(|10px, 10px|)',
  'translateX(|10px|)',
  'translateY(|10px|)',
  'translateZ(|10px|)',
  'translate3d(|10px, 10px, 10px|)',
  'matrix(|1, 0, 0, 1, 0, 0|)',
  'matrix3d(|1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1|)',
  'perspective(|10px|)',
);

/** By property and completion keyword: the text to insert, with bars around the part to select. */
export const valuePresets: ReadonlyMap<string, ReadonlyMap<string, string>> = new Map([
  ['filter', filterPresets],
  ['backdrop-filter', filterPresets],
  ['background', imagePresets],
  ['background-image', imagePresets],
  ['-webkit-mask-image', imagePresets],
  ['transform', transformPresets],
  [
    'corner-shape',
    new Map([
      ['superellipse(0.5)', 'superellipse(|0.5|)'],
      ['superellipse(infinity)', 'superellipse(|infinity|)'],
    ]),
  ],
]);

/** Suggested values in addition to the single keywords of a property's grammar. */
export const extraValues: ReadonlyMap<string, string[]> = new Map([
  ['text-emphasis-position', emphasisPositions],
  ['-webkit-text-emphasis-position', emphasisPositions],
  ['text-emphasis-style', emphasisStyles],
  ['-webkit-text-emphasis-style', emphasisStyles],
  ['font-weight', words('100 200 300 400 500 600 700 800 900')],
  ['display', words('-webkit-box -webkit-inline-box')],
  ['grid-auto-flow', ['row dense', 'column dense']],
  ['color-scheme', ['light dark', 'only light']],
  ...Array.from(valuePresets, ([name, presets]): [string, string[]] => [name, [...presets.keys()]]),
]);

/**
 * Holds exact names only. Both the older `grid-row-gap` and the newer `row-gap` are listed,
 * because a lookup by one doesn't find the other. Shorthands such as `margin` aren't covered by
 * their presence elsewhere in this module.
 */
export const lengthProperties = new Set(
  words(`
  background-position border-spacing bottom font-size height left letter-spacing max-height max-width min-height
  min-width right text-indent top width word-spacing grid-row-gap grid-column-gap row-gap`),
);

/**
 * Each name is entered with and without its prefix: `transition` also adds `-webkit-transition`. A
 * name that is already prefixed must not be put in the list, or it would get a second prefix.
 */
export const easingAwareProperties = new Set(
  words('animation animation-timing-function transition transition-timing-function').flatMap(name => [
    name,
    `-webkit-${name}`,
  ]),
);

/**
 * Members are matched by their full name, so the `font` shorthand isn't included through its
 * longhands.
 */
export const fontAwareProperties = new Set(words('font-size line-height font-weight font-family letter-spacing'));

/**
 * Prefixed names are written out here, unlike in the easing list, because not every entry has a
 * prefixed twin: `rotate` and `offset` stand alone.
 */
export const angleAwareProperties = new Set(
  words(`
  -webkit-border-image transform -webkit-transform rotate filter -webkit-filter backdrop-filter offset offset-rotate
  font-style`),
);

/**
 * Built from two lists, because only some names have a longhand made by adding `-color`. In the
 * second, `outline` yields `outline` and `outline-color`. A name such as `box-shadow` belongs in
 * the first, as the second would also add `box-shadow-color`.
 */
export const colorAwareProperties = new Set([
  ...words(`
    accent-color background-image border-image border-image-source box-shadow caret-color color content fill
    list-style-image mask mask-image mask-border mask-border-source scrollbar-color stop-color stroke
    text-decoration-color text-shadow flood-color lighting-color -webkit-box-reflect -webkit-box-shadow
    -webkit-column-rule-color -webkit-mask -webkit-mask-box-image -webkit-mask-box-image-source -webkit-mask-image
    -webkit-tap-highlight-color -webkit-text-fill-color`),
  // Shorthands, each followed by its colour longhand.
  ...words(`
    background border border-bottom border-left border-right border-top border-block border-block-end
    border-block-start border-inline border-inline-end border-inline-start column-rule outline text-emphasis
    -webkit-border-after -webkit-border-before -webkit-border-end -webkit-border-start -webkit-text-emphasis
    -webkit-text-stroke`).flatMap(name => [name, `${name}-color`]),
]);

/** The properties that are typed most, starting with the most common. Completion prefers them. */
const byUsage = words(`
  display color width height margin padding position background-color background font-size border top left flex
  font-weight align-items justify-content gap border-radius opacity overflow transform z-index text-align
  margin-top margin-bottom margin-left margin-right padding-top padding-bottom padding-left padding-right right
  bottom line-height max-width min-width min-height max-height flex-direction font-family cursor transition content
  box-shadow box-sizing visibility white-space text-decoration border-color border-bottom border-top border-left
  border-right grid-template-columns flex-wrap flex-grow flex-shrink outline pointer-events overflow-y overflow-x
  vertical-align background-image background-size background-position background-repeat animation inset align-self
  text-overflow text-transform letter-spacing font font-style border-width border-style grid-template-rows
  grid-column grid-row grid-area object-fit aspect-ratio user-select filter fill stroke float list-style word-break
  flex-basis align-content order column-gap row-gap transform-origin text-shadow clip-path backdrop-filter clear`);

/**
 * The first name gets the length of the list as its weight, and the last gets 1, so no listed name
 * has a weight of 0. Names that aren't listed have no entry, and a lookup gives undefined. If a
 * name were listed twice, the lower weight of its later place would stay.
 */
export const usageWeights: ReadonlyMap<string, number> = new Map(
  byUsage.map((name, index) => [name, byUsage.length - index]),
);
