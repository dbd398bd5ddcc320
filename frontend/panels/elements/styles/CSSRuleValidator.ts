/*
 * Explains why a declaration has no effect, or why a font axis value is out of range, and words a
 * reason and, where there is one, a fix. A caller looks up the property in the map at the end and
 * passes the element's styles, and the parent's where known, to getHint. That tests the strings
 * and returns null if it has no objection; otherwise it builds a Hint, mostly through
 * becauseOfOwn, needsDisplay or needsParent. Nothing is kept between calls.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {CSSFontFace} from '#core/sdk/css/CSSFontFace.ts';
import {parseFontFamily, parseFontVariationSettings} from '#core/sdk/css/CSSPropertyParser.ts';
import {isFlexContainer, isGridContainer} from '#panels/elements/components/CSSPropertyIconResolver.ts';

const UIStrings = {
  /** @example {display: block} REASON_PROPERTY_DECLARATION_CODE @example {gap} AFFECTED_PROPERTY_DECLARATION_CODE */
  ruleViolatedBySameElementRuleReason:
    '{AFFECTED_PROPERTY_DECLARATION_CODE} has no effect because this element has {REASON_PROPERTY_DECLARATION_CODE}.',
  ruleViolatedBySameElementRuleFix: 'Give {PROPERTY_NAME} a value other than {PROPERTY_VALUE}.',
  ruleViolatedBySameElementRuleChangeSuggestion:
    'Change {EXISTING_PROPERTY_DECLARATION} to {TARGET_PROPERTY_DECLARATION}.',
  ruleViolatedBySameElementRuleChangeFlexOrGrid:
    'Add {DISPLAY_GRID_RULE} or {DISPLAY_FLEX_RULE} to make this element a container.',
  ruleViolatedByParentElementRuleReason:
    '{AFFECTED_PROPERTY_DECLARATION_CODE} has no effect because the parent element has {REASON_PROPERTY_DECLARATION_CODE}.',
  ruleViolatedByParentElementRuleFix:
    'On the parent, change {EXISTING_PARENT_ELEMENT_RULE} to {TARGET_PARENT_ELEMENT_RULE}.',
  flexGridContainerPropertyRuleReason:
    'This element is a {CONTAINER_DISPLAY_NAME} item, and {PROPERTY_NAME} only applies to containers.',
  flexGridContainerPropertyRuleFix: 'Use {ALTERNATIVE_PROPERTY_NAME} instead of {PROPERTY_NAME}.',
  /** @example {wght} PH1 @example {1000} PH2 @example {100} PH3 @example {900} PH4 @example {Inter} PH5 */
  fontVariationSettingsWarning:
    'The value {PH2} of the axis {PH1} lies outside the range {PH3} to {PH4} of the font {PH5}.',
  /** @example {display: flex} PH1 @example {display: grid} PH2 */
  sOrS: '{PH1} or {PH2}',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/CSSRuleValidator', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Why a declaration has no effect. The messages are markup in which all text from the page is escaped. */
export class Hint {
  readonly #message: string;
  readonly #possibleFix: string;

  constructor(message: string, possibleFix: string) {
    this.#message = message;
    this.#possibleFix = possibleFix;
  }

  getMessage(): string {
    return this.#message;
  }

  getPossibleFixMessage(): string {
    return this.#possibleFix;
  }

  getLearnMoreLink(): undefined {
    return undefined;
  }
}

/**
 * Property names with their values. The validators compare values case-sensitively, so 'Static'
 * would not count as 'static'.
 */
type Styles = ReadonlyMap<string, string>;

/**
 * Missing optional parts silence the checks that need them: without parentStyles, needsParent
 * returns null; without nodeName there is no sizing hint; without fontFaces there is no axis to
 * compare with.
 */
export interface HintSubject {
  property: string;
  styles: Styles;
  parentStyles?: Styles | null;
  /** The local name in lower case. */
  nodeName?: string;
  fontFaces?: readonly CSSFontFace[];
}

export interface CSSRuleValidator {
  properties: readonly string[];
  /** The code under which usage metrics count the hint. */
  metric: number;
  getHint(subject: HintSubject): Hint | null;
}

/**
 * Display values that take align-content without being flex or grid. 'block list-item' matches and
 * 'inline list-item' doesn't, but 'inline flow-root list-item' does, through the last alternative.
 */
const BLOCK_CONTAINER =
  /^((block|inline-block|flow-root|list-item|table-cell|table-caption)|(?!inline )\S+ list-item|\S+ \S+ list-item)$/;
/**
 * table-cell and table-caption are absent because padding does apply to them.
 */
const TABLE_STRUCTURE = /^table-(row|column|row-group|header-group|footer-group|column-group)$/;
/** Inline elements that have a size of their own. */
const REPLACED_ELEMENTS = new Set(
  'audio button canvas embed iframe img input meter object progress select svg textarea video'.split(' '),
);

/**
 * Turns the five characters that matter in markup into numeric references; the less-than sign gets
 * number 60. Call it once per text, since a second call would escape the references and tags of
 * the first.
 */
const code = (text: string): string =>
  `<code>${text.replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`)}</code>`;
/**
 * The name has to be in `styles`, as the template would print a missing value as 'undefined'.
 */
const declaration = (styles: Styles, name: string): string => code(`${name}: ${styles.get(name)}`);
const isContainer = (styles?: Styles | null): boolean => isFlexContainer(styles) || isGridContainer(styles);
/**
 * Finished markup. The helpers insert such a target as it is, so plain text in its place would
 * reach the message unescaped.
 */
const FLEX = code('display: flex');
const GRID = code('display: grid');

/**
 * The hint that `property` has no effect because of the element's own `cause`. Without a `fix`, suggests any other
 * value.
 */
function becauseOfOwn(cause: string, {property, styles}: HintSubject, fix?: string): Hint {
  // For `top` with the cause `position`, the reason blames `position: static` and the default fix
  // asks for a position other than static. The default is built only if no fix was passed.
  return new Hint(
    i18nString(UIStrings.ruleViolatedBySameElementRuleReason, {
      REASON_PROPERTY_DECLARATION_CODE: declaration(styles, cause),
      AFFECTED_PROPERTY_DECLARATION_CODE: code(property),
    }),
    fix ??
      i18nString(UIStrings.ruleViolatedBySameElementRuleFix, {
        PROPERTY_NAME: code(cause),
        PROPERTY_VALUE: code(styles.get(cause) ?? ''),
      }),
  );
}

function needsDisplay(target: string, subject: HintSubject): Hint {
  const fix = i18nString(UIStrings.ruleViolatedBySameElementRuleChangeSuggestion, {
    EXISTING_PROPERTY_DECLARATION: declaration(subject.styles, 'display'),
    TARGET_PROPERTY_DECLARATION: target,
  });
  return becauseOfOwn('display', subject, fix);
}

/**
 * Blames the parent's display if `fits` rejects the parent. Unknown parent styles give no hint,
 * because nothing can be said about the container.
 */
function needsParent(
  fits: (styles: Styles) => boolean,
  target: string,
  {property, parentStyles}: HintSubject,
): Hint | null {
  if (!parentStyles || fits(parentStyles)) {
    return null;
  }
  const display = declaration(parentStyles, 'display');
  return new Hint(
    i18nString(UIStrings.ruleViolatedByParentElementRuleReason, {
      REASON_PROPERTY_DECLARATION_CODE: display,
      AFFECTED_PROPERTY_DECLARATION_CODE: code(property),
    }),
    i18nString(UIStrings.ruleViolatedByParentElementRuleFix, {
      EXISTING_PARENT_ELEMENT_RULE: display,
      TARGET_PARENT_ELEMENT_RULE: target,
    }),
  );
}

/**
 * Names are split at single blanks, so two in a row would put an empty name into the map. A name
 * belongs in one validator only, as a later pair in the map replaces an earlier one with the same
 * key.
 */
function validator(properties: string, metric: number, getHint: CSSRuleValidator['getHint']): CSSRuleValidator {
  return {properties: properties.split(' '), metric, getHint};
}

const AlignContentValidator = validator('align-content place-content', 1, ({styles}) => {
  // place-content also sets justify-content, which isn't checked here, so the message speaks of
  // align-content for both properties.
  const subject = {property: 'align-content', styles};
  if (!isContainer(styles) && !BLOCK_CONTAINER.test(styles.get('display') ?? '')) {
    return becauseOfOwn('display', subject);
  }
  // A flex container with nowrap has a single line, which leaves align-content nothing to
  // distribute. Grid and block containers get null here.
  return isFlexContainer(styles) && styles.get('flex-wrap') === 'nowrap' ? becauseOfOwn('flex-wrap', subject) : null;
});

const FlexContainerValidator = validator('flex-direction flex-flow flex-wrap', 3, subject =>
  isFlexContainer(subject.styles) ? null : needsDisplay(FLEX, subject),
);

const FlexGridValidator = validator('justify-content', 6, subject => {
  if (isContainer(subject.styles)) {
    return null;
  }
  // Neither a container nor an item of one: the advice is to become a container. Below this, the
  // parent is known to be one, so the message names the parent's display instead.
  if (!isContainer(subject.parentStyles)) {
    return becauseOfOwn(
      'display',
      subject,
      i18nString(UIStrings.ruleViolatedBySameElementRuleChangeFlexOrGrid, {
        DISPLAY_GRID_RULE: GRID,
        DISPLAY_FLEX_RULE: FLEX,
      }),
    );
  }
  const PROPERTY_NAME = code(subject.property);
  return new Hint(
    i18nString(UIStrings.flexGridContainerPropertyRuleReason, {
      CONTAINER_DISPLAY_NAME: code(subject.parentStyles?.get('display') ?? ''),
      PROPERTY_NAME,
    }),
    i18nString(UIStrings.flexGridContainerPropertyRuleFix, {
      PROPERTY_NAME,
      ALTERNATIVE_PROPERTY_NAME: code('justify-self'),
    }),
  );
});

const FlexItemValidator = validator('flex flex-basis flex-grow flex-shrink', 2, subject =>
  needsParent(isFlexContainer, FLEX, subject),
);

const FlexOrGridItemValidator = validator('order', 12, subject =>
  needsParent(isContainer, i18nString(UIStrings.sOrS, {PH1: FLEX, PH2: GRID}), subject),
);

const FontVariationSettingsValidator = validator('font-variation-settings', 13, ({styles, fontFaces = []}) => {
  const families = parseFontFamily(styles.get('font-family') ?? '');
  // Takes the faces of any family in the list, not just the first, so one setting can be reported
  // for several fonts.
  const faces = fontFaces.filter(face => families.includes(face.getFontFamily()));
  const warnings = parseFontVariationSettings(styles.get('font-variation-settings') ?? '').flatMap(({tag, value}) =>
    faces.flatMap(face => {
      const axis = face.getVariationAxisByTag(tag);
      // Both limits belong to the range: with 100 to 900, a value of 900 passes and 1000 is
      // reported. A face without the axis is passed over.
      return axis && (value < axis.minValue || value > axis.maxValue)
        ? i18nString(UIStrings.fontVariationSettingsWarning, {
            PH1: code(tag),
            PH2: value,
            PH3: axis.minValue,
            PH4: axis.maxValue,
            PH5: code(face.getFontFamily()),
          })
        : [];
    }),
  );
  return warnings.length ? new Hint(warnings.join(' '), '') : null;
});

const GridContainerValidator = validator(
  'grid grid-auto-columns grid-auto-flow grid-auto-rows grid-template grid-template-areas grid-template-columns grid-template-rows',
  4,
  subject => (isGridContainer(subject.styles) ? null : needsDisplay(GRID, subject)),
);

const GridItemValidator = validator(
  'grid-area grid-column grid-column-start grid-column-end grid-row grid-row-start grid-row-end',
  5,
  subject => needsParent(isGridContainer, GRID, subject),
);

const MulticolFlexGridValidator = validator(
  'gap column-gap row-gap grid-gap grid-column-gap grid-row-gap',
  7,
  subject => {
    // A column-width or column-count other than auto makes a multi-column container, where gaps
    // count even with `display: block`. A missing entry is taken as auto.
    const hasColumns = ['column-width', 'column-count'].some(name => (subject.styles.get(name) ?? 'auto') !== 'auto');
    return hasColumns || isContainer(subject.styles) ? null : becauseOfOwn('display', subject);
  },
);

const PaddingValidator = validator('padding padding-top padding-right padding-bottom padding-left', 8, subject =>
  TABLE_STRUCTURE.test(subject.styles.get('display') ?? '') ? becauseOfOwn('display', subject) : null,
);

/**
 * Offsets don't move a static box. Other positions pass, and so does a subject without a position
 * entry.
 */
const PositionValidator = validator('top right bottom left', 9, subject =>
  subject.styles.get('position') === 'static' ? becauseOfOwn('position', subject) : null,
);

/**
 * Width and height don't apply to an inline span but do to an inline img. Without a nodeName the
 * two can't be told apart, so there is no hint.
 */
const SizingValidator = validator('width height', 11, subject =>
  subject.styles.get('display') === 'inline' && subject.nodeName && !REPLACED_ELEMENTS.has(subject.nodeName)
    ? becauseOfOwn('display', subject)
    : null,
);

/**
 * z-index works on flex and grid items even if they are static, hence the look at the parent.
 */
const ZIndexValidator = validator('z-index', 10, subject =>
  subject.styles.get('position') === 'static' && !isContainer(subject.parentStyles)
    ? becauseOfOwn('position', subject)
    : null,
);

/** The validator of each property that has one. */
export const cssRuleValidatorsMap: ReadonlyMap<string, CSSRuleValidator> = new Map(
  [
    AlignContentValidator,
    FlexContainerValidator,
    FlexGridValidator,
    FlexItemValidator,
    FlexOrGridItemValidator,
    FontVariationSettingsValidator,
    GridContainerValidator,
    GridItemValidator,
    MulticolFlexGridValidator,
    PaddingValidator,
    PositionValidator,
    SizingValidator,
    ZIndexValidator,
  ].flatMap(each => each.properties.map(name => [name, each] as const)),
);
