/**
 * Tables and helpers that tell the font editor what it can offer and how to read and write a
 * value. For each property there is a pattern that parts the number from the unit, the units, a
 * slider range for each unit and the keywords. Family lists are cut up with their quotes kept; the
 * quotes are then taken off a single name and put back only where CSS needs them.
 */
export interface SliderRange {
  min: number;
  max: number;
  step: number;
}

/** What the font editor offers for one property. */
export interface FontPropertyParams {
  /** The first group is the number, the second the unit. */
  regex: RegExp;
  units: readonly string[] | null;
  defaultUnit: string | null;
  rangeMap: Readonly<Record<string, SliderRange>>;
  keyValues: readonly string[];
}

export const GlobalValues: readonly string[] = ['inherit', 'initial', 'unset', 'revert', 'revert-layer'];

export const GenericFonts: readonly string[] =
  'serif sans-serif monospace cursive fantasy system-ui ui-serif ui-sans-serif ui-monospace ui-rounded emoji math fangsong'.split(
    ' ',
  );

export const SystemFonts: readonly string[] =
  'Arial,Comic Sans MS,Courier New,Georgia,Helvetica,Impact,Noto Sans,Noto Serif,Palatino,PingFang SC,SimSun,Tahoma,Times New Roman,Trebuchet MS,Verdana'.split(
    ',',
  );

const range = (min: number, max: number, step: number): SliderRange => ({min, max, step});
/**
 * ".5em" gives ".5" and "em", and "16" gives an empty unit. A minus sign or a trailing dot, as in
 * "5.", doesn't match.
 */
const UNSIGNED = /^(\+?(?:\d*\.)?\d+)([a-z]*|%)$/i;

export const FontSizeParams: FontPropertyParams = {
  regex: UNSIGNED,
  units: ['px', 'em', 'rem', '%', 'vh', 'vw'],
  defaultUnit: 'px',
  rangeMap: {
    px: range(0, 72, 1),
    em: range(0, 4.5, 0.1),
    rem: range(0, 4.5, 0.1),
    '%': range(0, 450, 1),
    vh: range(0, 10, 0.1),
    vw: range(0, 10, 0.1),
  },
  keyValues: [
    ...'xx-small x-small small medium large x-large xx-large xxx-large smaller larger'.split(' '),
    ...GlobalValues,
  ],
};

export const LineHeightParams: FontPropertyParams = {
  regex: UNSIGNED,
  units: ['', 'px', 'em', '%'],
  defaultUnit: '',
  rangeMap: {'': range(0, 3, 0.1), px: range(0, 72, 1), em: range(0, 3, 0.1), '%': range(0, 300, 1)},
  keyValues: ['normal', ...GlobalValues],
};

/**
 * The empty second group keeps the shape of the other patterns: the unit is then "", which is also
 * the key of the range.
 */
export const FontWeightParams: FontPropertyParams = {
  regex: /^(\+?(?:\d*\.)?\d+)()$/,
  units: null,
  defaultUnit: null,
  rangeMap: {'': range(100, 900, 100)},
  keyValues: ['lighter', 'normal', 'bold', 'bolder', ...GlobalValues],
};

export const LetterSpacingParams: FontPropertyParams = {
  regex: /^([+-]?(?:\d*\.)?\d+)([a-z]*)$/i,
  units: ['em', 'rem', 'px'],
  defaultUnit: 'em',
  rangeMap: {em: range(-0.5, 1, 0.01), rem: range(-0.5, 1, 0.01), px: range(-8, 16, 0.1)},
  keyValues: ['normal', ...GlobalValues],
};

/** The families of a font-family value, each as it is written, quotes included. */
export function splitFamilies(value: string): string[] {
  // Commas in quotes or parentheses don't split, so '"A, B", var(--x, serif)' has two families. An
  // empty value has no match and gives an empty list.
  const families = value.match(/(?:"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|\([^)]*\)|[^,])+/g) ?? [];
  return families.map(family => family.trim()).filter(Boolean);
}

export function unquoteFamily(family: string): string {
  return /^["']/.test(family) ? family.slice(1, -1).replace(/\\(["'\\])/g, '$1') : family;
}

/** Quotes every name that is not a single identifier. */
export function familyAsCSS(name: string): string {
  // "Arial" stays bare and "Open Sans" gets quotes. Generic names such as serif must stay bare,
  // because in quotes they would name an ordinary family.
  return /^-?[\p{L}_][\p{L}\d_-]*$/u.test(name) ? name : `"${name.replace(/["\\]/g, '\\$&')}"`;
}
