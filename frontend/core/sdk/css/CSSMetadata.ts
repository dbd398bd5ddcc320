import standardProperties from 'virtual:css-properties';
import {Nicknames} from '#core/common/color/ColorNames.ts';
import {DEFAULT_COMPARATOR} from '#core/platform/ArrayUtilities.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {
  angleAwareProperties,
  colorAwareProperties,
  easingAwareProperties,
  extraValues,
  fontAwareProperties,
  genericValues,
  lengthProperties,
  nonStandardProperties,
  type PropertyDefinition,
  usageWeights,
  valuePresets,
} from './propertyTables.ts';

export const CSSWideKeywords: readonly string[] = ['inherit', 'initial', 'revert', 'revert-layer', 'unset'];
const POSITION_TRY_ORDERS = ['normal', 'most-height', 'most-width', 'most-block-size', 'most-inline-size'];
const HIGHLIGHT_PSEUDO_TYPES = ['highlight', 'selection', 'target-text', 'grammar-error', 'spelling-error'];

/** One row of a grid template: line names, the string with the areas, and everything up to the next row. */
export const GridAreaRowRegex = /((?:\[[\w\- ]+\]\s*)*(?:"[^"]+"|'[^']+'))[^'"[]*\[?[^'"[]*/;

export interface ValuePreset {
  text: string;
  /** The range of the text to select. The end is exclusive. */
  startColumn: number;
  endColumn: number;
}

let instance: CSSMetadata | undefined;

export function cssMetadata(): CSSMetadata {
  instance ??= new CSSMetadata([...standardProperties, ...nonStandardProperties]);
  return instance;
}

const isOneOf = (name: string, ...names: string[]) => names.includes(name.toLowerCase());

/** Knows the names and values of CSS properties. Contains only properties that the engine of this page supports. */
export class CSSMetadata {
  readonly #properties = new Map<string, PropertyDefinition>();
  readonly #names: string[];
  readonly #aliases = new Map<string, string>();
  readonly #unprefixedNames = new Map<string, string>();
  readonly #longhands = new Map<string, string[]>();
  readonly #shorthands = new Map<string, string[]>();
  // Filling these asks the engine thousands of questions, so each entry is computed when it is first read.
  readonly #values = new Map<string, string[]>();
  readonly #nameValuePresets = new Map<boolean, string[]>();

  constructor(properties: PropertyDefinition[]) {
    for (const property of properties.filter(({name}) => CSS.supports(name, 'initial'))) {
      this.#properties.set(property.name, property);
    }
    const {style} = document.createElement('div');
    for (const {name, aliasOf} of this.#properties.values()) {
      if (aliasOf && this.#properties.has(aliasOf)) {
        this.#aliases.set(name, aliasOf);
      }
      // Engines expand some shorthands differently from the standards, and pages report what the engine does.
      style.cssText = `${name}: initial`;
      if (style.length > 1 && name !== 'all') {
        this.#longhands.set(name, [...style]);
        for (const longhand of style) {
          getWithDefault(this.#shorthands, longhand, () => []).push(name);
        }
      }
    }
    this.#names = [...this.#properties.keys()].sort(CSSMetadata.sortPrefixesAndCSSWideKeywordsToEnd);
  }

  static isCSSWideKeyword(text: string): boolean {
    // Few engines know `revert-rule` yet, so it isn't suggested.
    return CSSWideKeywords.includes(text) || text === 'revert-rule';
  }

  static isPositionTryOrderKeyword(text: string): boolean {
    return POSITION_TRY_ORDERS.includes(text);
  }

  static sortPrefixesAndCSSWideKeywordsToEnd(a: string, b: string): number {
    const rank = (text: string) => (CSSMetadata.isCSSWideKeyword(text) ? 2 : Number(text.startsWith('-webkit-')));
    return Math.sign(rank(a) - rank(b)) || DEFAULT_COMPARATOR(a, b);
  }

  allProperties(): string[] {
    return this.#names;
  }

  /** Maps aliases to canonical names. */
  aliasesFor(): Map<string, string> {
    return this.#aliases;
  }

  /** Whole declarations, such as `display: flex`, that are suggested while a name is typed. */
  nameValuePresets(includeSVG = false): string[] {
    return getWithDefault(this.#nameValuePresets, includeSVG, () =>
      this.#names
        .filter(name => includeSVG || !this.isSVGProperty(name))
        .flatMap(name =>
          this.specificPropertyValues(name)
            .filter(value => CSS.supports(name, value))
            .sort(CSSMetadata.sortPrefixesAndCSSWideKeywordsToEnd)
            .map(value => `${name}: ${value}`),
        ),
    );
  }

  isSVGProperty(name: string): boolean {
    return Boolean(this.#properties.get(name.toLowerCase())?.svg);
  }

  getLonghands(shorthand: string): string[] | null {
    return this.#longhands.get(shorthand) ?? null;
  }

  getShorthands(longhand: string): string[] | null {
    return this.#shorthands.get(longhand) ?? null;
  }

  isCustomProperty(name: string): boolean {
    return name.startsWith('--');
  }

  isColorAwareProperty(name: string): boolean {
    return colorAwareProperties.has(name.toLowerCase()) || this.isCustomProperty(name);
  }

  /** Colours can contain angles, such as hues and the directions of gradients. */
  isAngleAwareProperty(name: string): boolean {
    return colorAwareProperties.has(name.toLowerCase()) || angleAwareProperties.has(name.toLowerCase());
  }

  isBezierAwareProperty(name: string): boolean {
    return easingAwareProperties.has(name.toLowerCase()) || this.isCustomProperty(name);
  }

  isFontAwareProperty(name: string): boolean {
    return fontAwareProperties.has(name.toLowerCase()) || this.isCustomProperty(name);
  }

  isFontFamilyProperty(name: string): boolean {
    return isOneOf(name, 'font-family');
  }

  isGridAreaDefiningProperty(name: string): boolean {
    return isOneOf(name, 'grid', 'grid-template', 'grid-template-areas');
  }

  isGridColumnNameAwareProperty(name: string): boolean {
    return isOneOf(name, 'grid-column', 'grid-column-start', 'grid-column-end');
  }

  isGridRowNameAwareProperty(name: string): boolean {
    return isOneOf(name, 'grid-row', 'grid-row-start', 'grid-row-end');
  }

  isGridAreaNameAwareProperty(name: string): boolean {
    return isOneOf(name, 'grid-area');
  }

  isShadowProperty(name: string): boolean {
    return isOneOf(name, 'box-shadow', 'text-shadow', '-webkit-box-shadow');
  }

  isStringProperty(name: string): boolean {
    return isOneOf(name, 'content');
  }

  isGridNameAwareProperty(name: string): boolean {
    return (
      this.isGridAreaNameAwareProperty(name) ||
      this.isGridColumnNameAwareProperty(name) ||
      this.isGridRowNameAwareProperty(name)
    );
  }

  isLengthProperty(name: string): boolean {
    const lower = name.toLowerCase();
    return lower !== 'line-height' && (lengthProperties.has(lower) || /^margin|^padding|width|height/.test(lower));
  }

  isHighlightPseudoType(pseudoType: string): boolean {
    return HIGHLIGHT_PSEUDO_TYPES.includes(pseudoType);
  }

  /** The name that decides which declarations compete: lower case, with aliases and their prefixes resolved. */
  canonicalPropertyName(name: string): string {
    if (this.isCustomProperty(name)) {
      return name;
    }
    const lower = name.toLowerCase();
    return this.#aliases.get(lower) ?? (lower.startsWith('-') ? this.#resolvePrefix(lower) : lower);
  }

  #resolvePrefix(name: string): string {
    return getWithDefault(this.#unprefixedNames, name, () => {
      // The engine knows names with another word in them, such as `-webkit-margin-start` for `margin-inline-start`.
      const {style} = document.createElement('div');
      style.cssText = `${name}: initial`;
      const unprefixed = style.length === 1 ? style[0] : name.replace(/^-webkit-/, '');
      return this.#properties.has(unprefixed) ? unprefixed : name;
    });
  }

  /** Also true for prefixed names that other engines may support. */
  isCSSPropertyName(name: string): boolean {
    return /^(--.|-(moz|ms|o|webkit)-)/is.test(name) || this.#properties.has(name.toLowerCase());
  }

  isPropertyInherited(name: string): boolean {
    const isInherited = (candidate: string) => Boolean(this.#properties.get(candidate)?.inherited);
    return (
      this.isCustomProperty(name) || isInherited(this.canonicalPropertyName(name)) || isInherited(name.toLowerCase())
    );
  }

  specificPropertyValues(name: string): string[] {
    return getWithDefault(this.#values, name, () => {
      const known = this.#properties.has(name) ? name : name.replace(/^-webkit-/, '');
      // The standards contain values that engines don't support yet. Some keywords are valid only together with others,
      // such as `inset` in a shadow.
      const keywords = (this.#properties.get(known)?.values ?? []).filter(value =>
        ['', ' 1px 1px', ' center', ' row', ' 1px serif'].some(company => CSS.supports(known, value + company)),
      );
      const generic = genericValues.filter(value => CSS.supports(name, value));
      return [...new Set([...keywords, ...(extraValues.get(known) ?? []), ...generic])];
    });
  }

  /** All values that completion suggests for the property, sorted. */
  getPropertyValues(name: string): string[] {
    const lower = name.toLowerCase();
    const colors = this.isColorAwareProperty(lower) ? ['currentColor', ...Nicknames.keys()] : [];
    const values = new Set([...this.specificPropertyValues(lower), ...CSSWideKeywords, ...colors]);
    return [...values].sort(CSSMetadata.sortPrefixesAndCSSWideKeywordsToEnd);
  }

  /** The larger the weight, the more often the property is used. */
  propertyUsageWeight(name: string): number {
    return usageWeights.get(name) ?? usageWeights.get(this.canonicalPropertyName(name)) ?? 0;
  }

  getValuePreset(name: string, keyword: string): ValuePreset | null {
    const preset = valuePresets.get(name)?.get(keyword);
    if (!preset) {
      return null;
    }
    const startColumn = preset.indexOf('|');
    return {
      text: preset.replaceAll('|', ''),
      startColumn,
      endColumn: Math.max(startColumn, preset.lastIndexOf('|') - 1),
    };
  }
}
