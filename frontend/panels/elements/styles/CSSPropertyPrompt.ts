/*
 * Offers completions while the name or the value of a declaration is typed, and changes numbers by
 * keys or mouse wheel. The constructor collects the keywords for either mode, and
 * buildPropertyCompletions() matches them against the typed word, adding aliases, presets and
 * variables where they fit. Each suggestion then passes through #finish(), which sets its icon and
 * the text to insert. A key first serves to accept a suggestion, then to step a value if no
 * suggestions are open, and otherwise goes to the base class.
 */
import * as Color from '#core/common/color/Color.ts';
import {isMac} from '#core/host/Platform.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {findUnclosedCssQuote, naturalOrderComparator} from '#core/platform/StringUtilities.ts';
import {cssMetadata} from '#core/sdk/css/CSSMetadata.ts';
import {findIcon} from '#panels/elements/components/CSSPropertyIconResolver.ts';
import {span} from '#panels/elements/values/Renderer.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ColorSwatch} from '#ui/legacy/components/inline_editor/ColorSwatch.ts';
import type {Suggestion} from '#ui/legacy/editing/SuggestBox.ts';
import {TextPrompt} from '#ui/legacy/editing/TextPrompt.ts';
import {handleElementValueModifications, StyleValueDelimiters} from '#ui/legacy/editing/ValueStepping.ts';
import {quoteFamilyName} from './cssText.ts';
import {gridNames} from './gridNames.ts';
import type {StylePropertyTreeElement} from './StylePropertyTreeElement.ts';

const UIStrings = {
  /** @example {Ctrl} PH1 @example {Alt} PH2 */
  incrementdecrementWithMousewheelOne:
    'Increment/decrement with mousewheel or up/down keys. {PH1}: R ±1, Shift: G ±1, {PH2}: B ±1',
  /** @example {Ctrl} PH1 @example {Alt} PH2 */
  incrementdecrementWithMousewheelHundred:
    'Increment/decrement with mousewheel or up/down keys. {PH1}: ±100, Shift: ±10, {PH2}: ±0.1',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/CSSPropertyPrompt', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const NATURAL_SORT_LIMIT = 1000;

/** Offered for nearly every property, so they tell nothing about the word that is being typed. */
const GENERAL_KEYWORD = /^(?:auto|none|normal|inherit|initial|unset|revert|revert-layer)$/;

/**
 * Properties whose values are mostly names that the user chooses. Others allow names, too, but "no" in a "list-style" is
 * the beginning of "none".
 */
const NAMING_PROPERTY =
  /^(?:grid-(?:area|row|column)(?:-start|-end)?|(?:-webkit-)?animation-name|container(?:-name)?|counter-(?:increment|reset|set)|page|view-transition-(?:class|name))$/i;

interface PropertySuggestion extends Suggestion {
  isCSSVariableColor?: boolean;
}

/** Completes the name or the value of a declaration, and steps the number or colour under the caret. */
export class CSSPropertyPrompt extends TextPrompt {
  readonly #row: StylePropertyTreeElement;
  readonly #isName: boolean;
  /** The property whose value is edited. For a new declaration, only the row knows it. */
  readonly #propertyName: string;
  /**
   * Holds property names when a name is edited; for a value, the font families of the page
   * followed by the property's keywords.
   */
  readonly #keywords: readonly string[];
  readonly #gridNames: Promise<string[]> | undefined;
  /**
   * Filled on first use by #availableVariables() and then kept as long as the prompt exists.
   */
  #variables: string[] | undefined;

  constructor(row: StylePropertyTreeElement, isName: boolean) {
    super();
    this.#row = row;
    this.#isName = isName;
    this.#propertyName = row.nameElement.textContent;
    this.initialize(
      (expression, query, force) => this.buildPropertyCompletions(expression, query, force),
      StyleValueDelimiters,
    );
    const metadata = cssMetadata();
    const node = row.node();
    if (isName) {
      // Properties meant for SVG are left out only if the node is known not to be SVG; without a
      // node, every name is offered.
      this.#keywords = metadata
        .allProperties()
        .filter(name => !node || node.isSVGNode() || !metadata.isSVGProperty(name));
      return;
    }
    const fontFaces = this.#propertyName === 'font-family' ? (node?.domModel().cssModel().fontFaces() ?? []) : [];
    this.#keywords = [
      ...fontFaces.map(face => quoteFamilyName(face.getFontFamily())),
      ...metadata.getPropertyValues(this.#propertyName),
    ];
    this.#gridNames = gridNames(node, this.#propertyName);
    this.isMultiline = true;
    this.disableDefaultSuggestionForEmptyInput();
    const keys = isMac() ? {PH1: 'Cmd', PH2: 'Option'} : {PH1: 'Ctrl', PH2: 'Alt'};
    // A hex colour at the end, such as #ff8800, steps by channel and needs its own hint. It is
    // tested first, since it may contain digits and would match the second test, too.
    if (/#[\da-f]{3,6}$/i.test(row.property.value)) {
      this.setTitle(i18nString(UIStrings.incrementdecrementWithMousewheelOne, keys));
    } else if (/\d/.test(row.property.value)) {
      this.setTitle(i18nString(UIStrings.incrementdecrementWithMousewheelHundred, keys));
    }
  }

  override onKeyDown(event: KeyboardEvent): void {
    // During composition, the keys belong to the input method. Shift+Enter in a value is left to
    // the browser, which breaks the line.
    if (event.isComposing || (event.key === 'Enter' && event.shiftKey && !this.#isName)) {
      return;
    }
    // A property name contains no space, so the space bar finishes it like Enter does. Preventing
    // the default keeps the character out of the text, but the event still reaches the editor.
    if (event.key === 'Enter' || (event.key === ' ' && this.#isName && !event.ctrlKey)) {
      this.tabKeyPressed();
      event.preventDefault();
    } else if (!this.isSuggestBoxVisible() && this.#step(event)) {
      // Stepping is tried only while no suggestions are open, because the arrow keys are needed to
      // move through them.
      event.consume(true);
    } else {
      super.onKeyDown(event);
    }
  }

  override onMouseWheel(event: Event): void {
    if (this.#step(event)) {
      event.consume(true);
    }
  }

  /** Leaves the key to the editor, which moves to the next field. */
  override tabKeyPressed(): boolean {
    this.acceptAutoComplete();
    return false;
  }

  /**
   * Keeps stepping away from words that merely contain a number, such as --gap-2. A word that
   * begins with a digit or a dot may be stepped even if it is one of the keywords, as 100 may be
   * for a font weight.
   */
  isValueSuggestion(word: string): boolean {
    return word.startsWith('--') || (this.#keywords.includes(word.toLowerCase()) && !/^[\d.]/.test(word));
  }

  #step(event: Event): boolean {
    const withUnit = (prefix: string, number: number, suffix: string): string => {
      // For a length property, stepping 0 up gives "1px", as a bare 1 would be invalid. Zero needs
      // no unit, and within calc() a bare number may be a factor, so neither gets one.
      const needsUnit =
        number !== 0 && !suffix && cssMetadata().isLengthProperty(this.#propertyName) && !/^calc\(/i.test(this.text());
      return `${prefix}${number}${needsUnit ? 'px' : suffix}`;
    };
    const preview = (): void => this.dispatchEventToListeners('TextChanged');
    return (
      !this.#isName &&
      handleElementValueModifications(event, this.element(), preview, word => this.isValueSuggestion(word), withUnit)
    );
  }

  protected override isOwnWord(longer: readonly Suggestion[]): boolean {
    return this.#isOwnName(this.text(), longer);
  }

  /** Whether the value ends with a name that the user chooses, as of a grid area. Enter must not replace it. */
  #isOwnName(value: string, suggestions: readonly Suggestion[]): boolean {
    // For a grid-area, "no" is taken as a name if only general keywords such as "none" match and
    // the browser accepts the value. A more telling suggestion, for instance an existing area's
    // name, makes the result false. So does an empty list, where Enter has nothing to replace the
    // word with.
    return (
      !this.#isName &&
      NAMING_PROPERTY.test(this.#propertyName) &&
      suggestions.length > 0 &&
      suggestions.every(({text}) => GENERAL_KEYWORD.test(text)) &&
      CSS.supports(this.#propertyName, value)
    );
  }

  async buildPropertyCompletions(expression: string, query: string, force = false): Promise<Suggestion[]> {
    const isName = this.#isName;
    const inVariable = !isName && expression.trim().endsWith('var(');
    const isFreeText = findUnclosedCssQuote(expression) || /url\([^)]*$/i.test(expression);
    // Nothing is offered inside an open string or url(). An empty word gets suggestions only on
    // request, right after "var(", or in a value that is still empty.
    if (isFreeText || (!query && !force && !inVariable && (isName || expression))) {
      return [];
    }
    const metadata = cssMetadata();
    const lowerQuery = query.toLowerCase();
    const starting: PropertySuggestion[] = [];
    const containing: PropertySuggestion[] = [];
    // Names are ranked by how commonly they are used; values that start with the typed word weigh
    // the same.
    const weight = (name: string): number => (isName ? metadata.propertyUsageWeight(name) : 1);
    const offer = (text: string, details?: (text: string) => Partial<PropertySuggestion>): void => {
      // A match at the start goes into the first list and one further inside into the second,
      // which follows it. Text without a match, at position -1, is dropped.
      const position = text.toLowerCase().indexOf(lowerQuery);
      if (position === 0) {
        // Enter must not complete a fully typed word to a longer one.
        starting.push({text, priority: text.length === query.length ? Infinity : weight(text), ...details?.(text)});
      } else if (position > 0 && !/^[\d.#-]*\d/.test(query)) {
        // A typed number is compared with the start of words only, or "2" would bring up every
        // name that has a 2 somewhere.
        containing.push({text, ...details?.(text)});
      }
    };

    if (!inVariable) {
      for (const keyword of [...((await this.#gridNames) ?? []), ...this.#keywords]) {
        offer(keyword);
      }
    }
    const node = this.#row.node();
    if (isName) {
      // Where word-wrap is an alias of overflow-wrap, typing "word-w" offers both. The real name
      // doesn't contain the typed text, so offer() would drop it; it is added directly, with the
      // alias as its subtitle.
      for (const [alias, name] of metadata.aliasesFor()) {
        if (alias.startsWith(lowerQuery)) {
          offer(alias);
          starting.push({text: name, priority: weight(name), subtitle: `= ${alias}`});
        }
      }
      for (const preset of node ? metadata.nameValuePresets(node.isSVGNode()) : []) {
        offer(preset, () => ({hideGhostText: true}));
      }
    }
    if (isName || inVariable) {
      for (const variable of this.#availableVariables()) {
        offer(variable, name => this.#describeVariable(name));
      }
    }

    const suggestions = [...starting, ...containing];
    // Puts the typed name first with the highest priority, so that Enter keeps it. Matches within
    // words are considered only if nothing starts with the typed text.
    if (query && !inVariable && this.#isOwnName(expression + query, starting.length ? starting : containing)) {
      suggestions.unshift({text: query, priority: Infinity});
    }
    // A last resort, when nothing else matches and at least two characters such as "!i" are typed.
    if (!isName && !suggestions.length && query.length > 1 && '!important'.startsWith(lowerQuery)) {
      suggestions.push({text: '!important'});
    }
    // Text without letters, such as "12", equals its own lower case and so doesn't count as upper
    // case.
    const isUpperCase = query !== lowerQuery && query === query.toUpperCase();
    for (const suggestion of suggestions) {
      this.#finish(suggestion, inVariable, isUpperCase);
    }
    // The sort is stable, so variables that hold a colour move to the front while the order within
    // both groups remains.
    if (!isName && metadata.isColorAwareProperty(this.#propertyName)) {
      suggestions.sort((a, b) => Number(Boolean(b.isCSSVariableColor)) - Number(Boolean(a.isCSSVariableColor)));
    }
    return suggestions;
  }

  #availableVariables(): string[] {
    if (!this.#variables) {
      const names = [...this.#row.matchedStyles().availableCSSVariables(this.#row.property.ownerStyle)];
      // Natural order puts --gap-2 before --gap-10. From 1000 names on, the plain sort is used,
      // which puts --gap-10 first.
      this.#variables = names.sort(names.length < NATURAL_SORT_LIMIT ? naturalOrderComparator : undefined);
    }
    return this.#variables;
  }

  #describeVariable(name: string): Partial<PropertySuggestion> {
    const value = this.#row.matchedStyles().computeCSSVariable(this.#row.property.ownerStyle, name)?.value;
    // A variable without a computed value is still offered, but has no subtitle and doesn't count
    // as a colour.
    if (!value) {
      return {};
    }
    const color = Color.parse(value);
    const subtitleRenderer = (): Element => {
      if (color) {
        const swatch = new ColorSwatch();
        swatch.renderColor(color);
        // Lets clicks pass through the swatch to the suggestion behind it.
        swatch.style.pointerEvents = 'none';
        return swatch;
      }
      const subtitle = span(value);
      subtitle.className = 'suggestion-subtitle';
      subtitle.style.maxWidth = '100px';
      subtitle.title = value;
      return subtitle;
    };
    return {subtitleRenderer, isCSSVariableColor: Boolean(color)};
  }

  /** Adds the icon, and what accepting the suggestion inserts beyond its name. */
  #finish(suggestion: Suggestion, inVariable: boolean, isUpperCase: boolean): void {
    const {text} = suggestion;
    const {computedStyles, parentsComputedStyles} = this.#row.section();
    // A value is looked up as a whole declaration, such as "flex-direction: row", since the word
    // alone doesn't tell which property it belongs to. The computed styles are passed along
    // because the direction of an icon can depend on them.
    const info = findIcon(
      this.#isName ? text : `${this.#propertyName}: ${text}`,
      computedStyles,
      parentsComputedStyles,
    );
    if (info) {
      const icon = (suggestion.iconElement = Icon.create(info.iconName));
      icon.style.width = icon.style.height = '12.5px';
      icon.style.transform = `rotate(${info.rotate}deg) scale(${info.scaleX * 1.1}, ${info.scaleY * 1.1})`;
    }
    const preset = !this.#isName && !inVariable && cssMetadata().getValuePreset(this.#propertyName, text);
    // The list shows "--gap", but accepting it inserts "--gap)" and so closes the "var(" before
    // it.
    if (inVariable) {
      Object.assign(suggestion, {title: text, text: `${text})`});
    } else if (preset) {
      // The list shows the short name, while accepting it inserts the longer preset and selects
      // the given range of it, ready to be typed over.
      Object.assign(suggestion, {
        title: text,
        text: preset.text,
        selectionRange: {startColumn: preset.startColumn, endColumn: preset.endColumn},
      });
    }
    // Follows the user's capitals, also within a preset. Names of variables are case-sensitive and
    // would refer to another variable, so they stay as they are.
    if (isUpperCase && !text.startsWith('--')) {
      suggestion.text = suggestion.text.toUpperCase();
    }
  }
}
