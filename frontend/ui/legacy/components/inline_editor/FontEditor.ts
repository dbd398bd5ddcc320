/*
 * Builds the form that edits the font properties of a rule and reports each edit as a property
 * name with its new CSS text. The rows for size, line height, weight and spacing are built at once
 * and call back with their text, while the family selects are added later, when the computed fonts
 * are known. Those selects are themselves the state of the family list: edits and deletions end in
 * #onFamiliesChanged, which trims or extends them and joins their values. Once created, the first
 * select is reused instead of removed, and #isGlobal and #offerFallback rely on that.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {createLabel, createSelect} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import fieldStyles from './editorFields.css?inline';
import {FontPropertyRow, keepEnter} from './FontPropertyRow.ts';
import styles from './fontEditor.css?inline';
import {getComputedFonts} from './fontLookups.ts';
import {
  FontSizeParams,
  FontWeightParams,
  familyAsCSS,
  GenericFonts,
  GlobalValues,
  LetterSpacingParams,
  LineHeightParams,
  SystemFonts,
  splitFamilies,
  unquoteFamily,
} from './fontTables.ts';

const UIStrings = {
  fontFamily: 'Font family',
  cssProperties: 'CSS properties',
  fontSize: 'Font size',
  lineHeight: 'Line height',
  fontWeight: 'Font weight',
  spacing: 'Spacing',
  /** @example {2} PH1 */
  fallbackS: 'Fallback {PH1}',
  /** @example {Fallback 2} PH1 */
  deleteS: 'Delete {PH1}',
  /** @example {2} PH1 */
  thereIsNoValueToDeleteAtIndexS: 'There is no font to delete at position {PH1}',
  /** @example {2} PH1 */
  fontSelectorDeletedAtIndexS: 'Deleted the font at position {PH1}',
  computedFonts: 'Computed Fonts',
  systemFonts: 'System Fonts',
  genericFamilies: 'Generic Families',
  globalValues: 'Global Values',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/inline_editor/FontEditor', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Counts the primary family too, so #offerFallback stops at nine fallbacks. A rule that already
 * lists more keeps them, since #createSelectors does not check the limit.
 */
const MAX_SELECTORS = 10;

export interface FontEditorEvents {
  /** An empty value removes the declaration. */
  FontChanged: {propertyName: string; value: string};
  /**
   * Sent when the family selects have loaded, after each family edit, and when an error text
   * appears or goes.
   */
  FontEditorResized: undefined;
}

interface FontSelector {
  row: HTMLElement;
  label: HTMLLabelElement;
  input: HTMLSelectElement;
  deleteButton: ToolbarButton;
}

/** Edits the font families, size, line height, weight and letter spacing of one rule. */
export class FontEditor extends eventMixin<FontEditorEvents, typeof VBox>(VBox) {
  readonly #familySection: HTMLElement;
  /**
   * In the order of the CSS list, with the primary family at index 0. An empty select at the end
   * is the offer of one more fallback.
   */
  readonly #selectors: FontSelector[] = [];
  /** The spelling of each family in the rule, by name. They are written back the same way. */
  readonly #spellings = new Map<string, string>();
  /**
   * Empty until the computed fonts have arrived, so no selector may be added before that.
   */
  #fontGroups = new Map<string, readonly string[]>();

  constructor(propertyMap: ReadonlyMap<string, string>) {
    super(true);
    this.registerRequiredCSS(fieldStyles, styles);
    const content = this.contentElement;
    content.tabIndex = 0;
    this.setDefaultFocusedElement(content);
    content.setAttribute(
      'jslog',
      `${VisualLogging.dialog('font-editor').parent('mapped').track({keydown: 'Enter|Escape'})}`,
    );

    this.#familySection = content.createChild('div', 'font-selector-section');
    this.#familySection.createChild('h2', 'font-section-header').textContent = i18nString(UIStrings.fontFamily);
    // Not awaited, as a constructor cannot wait. The section already exists, so the selects still
    // land above the rows built below.
    void this.#createSelectors(propertyMap.get('font-family') ?? '');

    const section = content.createChild('div', 'font-section');
    section.createChild('h2', 'font-section-header').textContent = i18nString(UIStrings.cssProperties);
    for (const [propertyName, label, params] of [
      ['font-size', UIStrings.fontSize, FontSizeParams],
      ['line-height', UIStrings.lineHeight, LineHeightParams],
      ['font-weight', UIStrings.fontWeight, FontWeightParams],
      ['letter-spacing', UIStrings.spacing, LetterSpacingParams],
    ] as const) {
      // Building a row reports nothing, so a listener added after the constructor misses no edit.
      new FontPropertyRow(section, {
        propertyName,
        label: i18nString(label),
        value: propertyMap.get(propertyName),
        params,
        hasUnits: params !== FontWeightParams,
        onUpdate: value => this.dispatchEventToListeners('FontChanged', {propertyName, value}),
        onResize: () => this.dispatchEventToListeners('FontEditorResized'),
      });
    }
  }

  /**
   * Makes one select per family. For `'Odd, 2', Arial` the names are Odd, 2 and Arial, and
   * #spellings keeps the quoted form of the first.
   */
  async #createSelectors(value: string): Promise<void> {
    const names = splitFamilies(value).map(family => {
      this.#spellings.set(unquoteFamily(family), family);
      return unquoteFamily(family);
    });
    // The rule's own families are always offered, even if the page doesn't use them, or a change would lose them.
    const inUse = new Set([...names, ...(await getComputedFonts()).flatMap(splitFamilies).map(unquoteFamily)]);
    // Global keywords are left out here because #addSelector offers them in a group of their own.
    this.#fontGroups = new Map([
      [i18nString(UIStrings.computedFonts), [...inUse].filter(name => !GlobalValues.includes(name))],
      [i18nString(UIStrings.systemFonts), SystemFonts],
      [i18nString(UIStrings.genericFamilies), GenericFonts],
    ]);
    // A rule without families still gets one empty select, because #isGlobal reads the first one
    // unconditionally.
    for (const name of names.length ? names : ['']) {
      this.#addSelector(name);
    }
    this.#offerFallback();
    this.dispatchEventToListeners('FontEditorResized');
  }

  #addSelector(name: string): void {
    // Has to be read before the push below. A keyword such as inherit stands for the whole value,
    // so fallbacks do not offer it.
    const isPrimary = this.#selectors.length === 0;
    // A copy, or the global values would also show up in the groups of the fallbacks.
    const groups = new Map(this.#fontGroups);
    if (isPrimary) {
      groups.set(i18nString(UIStrings.globalValues), GlobalValues);
    }
    const input = createSelect('', [groups]);
    input.value = name;
    input.setAttribute(
      'jslog',
      `${VisualLogging.dropDown(isPrimary ? 'primary-font-family' : 'fallback-font-family').track({click: true, change: true})}`,
    );
    input.addEventListener('input', () => this.#onFamiliesChanged());
    keepEnter(input);
    const row = this.#familySection.createChild('div', 'shadow-editor-field shadow-editor-flex-field');
    const label = createLabel('', 'shadow-editor-label', input);
    const deleteButton = new ToolbarButton('', 'bin', undefined, 'delete');
    const selector = {row, label, input, deleteButton};
    // The index is looked up on the click, because deletions shift the selectors that follow.
    deleteButton.addEventListener('Click', () => this.#delete(this.#selectors.indexOf(selector)));
    keepEnter(deleteButton.element);
    row.append(label, input, deleteButton.element);
    this.#selectors.push(selector);
    this.#renumber();
  }

  /**
   * Names follow positions: index 0 is "Font family", and index 2 is "Fallback 2" with the title
   * "Delete Fallback 2".
   */
  #renumber(): void {
    for (const [index, {label, input, deleteButton}] of this.#selectors.entries()) {
      const text = index ? i18nString(UIStrings.fallbackS, {PH1: index}) : i18nString(UIStrings.fontFamily);
      label.textContent = text;
      ARIAUtils.setLabel(input, text);
      deleteButton.setTitle(i18nString(UIStrings.deleteS, {PH1: text}));
    }
  }

  #isGlobal(): boolean {
    return GlobalValues.includes(this.#selectors[0].input.value);
  }

  /**
   * With Arial and serif chosen, this adds an empty third select; choosing a font there leads to a
   * fourth.
   */
  #offerFallback(): void {
    if (this.#selectors.at(-1)!.input.value && !this.#isGlobal() && this.#selectors.length < MAX_SELECTORS) {
      this.#addSelector('');
    }
  }

  #onFamiliesChanged(): void {
    if (this.#isGlobal()) {
      // A keyword excludes fallbacks, so their rows go together with their values.
      for (const {row} of this.#selectors.splice(1)) {
        row.remove();
      }
    }
    this.#offerFallback();
    // Empty selects are skipped and leave no stray comma. If nothing is left, the value is empty
    // and the declaration goes.
    const names = this.#selectors.map(({input}) => input.value).filter(Boolean);
    const value = names.map(name => this.#spellings.get(name) ?? familyAsCSS(name)).join(', ');
    this.dispatchEventToListeners('FontEditorResized');
    this.dispatchEventToListeners('FontChanged', {propertyName: 'font-family', value});
  }

  #delete(index: number): void {
    const selectors = this.#selectors;
    if (!selectors[index].input.value) {
      ARIAUtils.alert(i18nString(UIStrings.thereIsNoValueToDeleteAtIndexS, {PH1: index}));
      return;
    }
    // The primary select stays and takes over the first fallback, whose row is removed instead:
    // deleting Arial from "Arial, serif" leaves serif in the first select. Without a fallback it
    // is just emptied.
    if (index === 0) {
      selectors[0].input.value = selectors[1]?.input.value ?? '';
    }
    // Done before the row goes, since removing the focused button would drop the focus.
    selectors[Math.max(index - 1, 0)].input.focus();
    selectors.splice(Math.max(index, 1), 1)[0]?.row.remove();
    this.#renumber();
    ARIAUtils.alert(i18nString(UIStrings.fontSelectorDeletedAtIndexS, {PH1: index}));
    // Setting a value in code fires no input event, so the change has to be reported here.
    this.#onFamiliesChanged();
  }
}
