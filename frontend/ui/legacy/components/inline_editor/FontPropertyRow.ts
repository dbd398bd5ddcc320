/*
 * Keeps the controls for one CSS property in step and reports its text through onUpdate. The
 * number box holds the number and #unit the unit it is measured in; #text joins the two, and the
 * slider follows them. A number clears the keyword and a keyword clears the number, so that one of
 * them supplies the value. Typed numbers and keywords are reported at once, a slider drag on
 * release, and a new unit after its conversion factor has arrived.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {createInput, createLabel, createSelect, createSlider} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {getUnitConversionMultiplier} from './fontLookups.ts';
import type {FontPropertyParams, SliderRange} from './fontTables.ts';

const UIStrings = {
  /** @example {font-size} PH1 */
  PleaseEnterAValidValueForSText: 'Enter a valid value for {PH1}',
  /** @example {font-size} PH1 */
  thisPropertyIsSetToContainUnits: '{PH1} takes units, but none are listed for it',
  /** @example {font-size} PH1 */
  sSliderInput: '{PH1} slider',
  /** @example {font-size} PH1 */
  sTextInput: '{PH1} value',
  /** @example {font-size} PH1 */
  sUnitInput: '{PH1} unit',
  /** @example {font-size} PH1 */
  sKeyValueSelector: '{PH1} keyword',
  /** @example {font-size} PH1 */
  sToggleInputType: 'Switch {PH1} between number and keyword',
  selectorInputMode: 'Keyword input',
  sliderInputMode: 'Number input',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/inline_editor/FontPropertyRow', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Used when the table has a range neither for the unit nor for px.
 */
const DEFAULT_RANGE: SliderRange = {min: 0, max: 100, step: 1};

export interface FontPropertyRowOptions {
  propertyName: string;
  label: string;
  /** The value that the rule has, if any. */
  value: string | undefined;
  params: FontPropertyParams;
  /**
   * If true, params must have units and a default unit, or the constructor throws.
   */
  hasUnits: boolean;
  /** An empty value removes the declaration. */
  onUpdate(value: string): void;
  /**
   * Called when the error text appears or goes, as that changes the height.
   */
  onResize(): void;
}

/** Enter opens or confirms a select, so it must not close the surrounding popover. */
export function keepEnter(element: HTMLElement): void {
  // Other keys pass, so Escape still reaches the popover. The number box does not use this
  // function, so Enter confirms the edit there.
  element.addEventListener('keydown', event => event.key === 'Enter' && event.consume());
}

/** One property in the font editor: a slider, a number and a unit, or a keyword. */
export class FontPropertyRow {
  readonly #options: FontPropertyRowOptions;
  readonly #slider = createSlider(0, 100, 0);
  readonly #numberBox = createInput('shadow-editor-text-input font-editor-text-input', 'number');
  readonly #unitSelect: HTMLSelectElement;
  readonly #keywordSelect: HTMLSelectElement;
  readonly #errorText: HTMLElement;
  /**
   * The unit of the number now in the box. It lags behind the unit select while a conversion is
   * under way.
   */
  #unit = '';
  #showsSlider = true;

  constructor(parent: HTMLElement, options: FontPropertyRowOptions) {
    this.#options = options;
    const {propertyName, params, hasUnits, value = ''} = options;
    const named = {PH1: propertyName};
    const match = params.regex.exec(value);
    // Group 1 is the number and group 2 the unit. A number input does not accept a leading plus,
    // so +24px has to be shown as 24.
    const number = match ? match[1].replace(/^\+/, '') : '';
    // For 24px the unit is px. A bare number keeps the empty unit if the table lists it; otherwise
    // it gets the default unit, as does a value that does not match.
    if (hasUnits) {
      if (!params.units || params.defaultUnit === null) {
        throw new Error(i18nString(UIStrings.thisPropertyIsSetToContainUnits, named));
      }
      // A zero may have no unit, but the next number may need one.
      this.#unit = match && (match[2] || params.units.includes('')) ? match[2] : params.defaultUnit;
    }

    // A unit that the rule has but the table lacks is added, or the select could not show it. The
    // Set drops the duplicate if it is listed.
    const units = hasUnits ? [...new Set([...(params.units ?? []), this.#unit])] : [];
    this.#unitSelect = createSelect(i18nString(UIStrings.sUnitInput, named), units);
    this.#unitSelect.className = 'font-editor-select';
    this.#unitSelect.value = this.#unit;
    this.#unitSelect.disabled = !hasUnits;
    this.#unitSelect.setAttribute('jslog', `${VisualLogging.dropDown(`${propertyName}-unit`).track({change: true})}`);
    this.#unitSelect.addEventListener('change', () => void this.#onUnitChanged());
    keepEnter(this.#unitSelect);

    this.#keywordSelect = createSelect(i18nString(UIStrings.sKeyValueSelector, named), params.keyValues);
    this.#keywordSelect.className = 'font-selector-input';
    this.#keywordSelect.value = value;
    this.#keywordSelect.setAttribute('jslog', `${VisualLogging.dropDown(propertyName).track({change: true})}`);
    this.#keywordSelect.addEventListener('input', () => this.#onKeywordChosen());
    keepEnter(this.#keywordSelect);

    // Accepts any fraction, whatever the step of the slider is.
    this.#numberBox.step = 'any';
    this.#numberBox.value = number;
    this.#numberBox.setAttribute(
      'jslog',
      `${VisualLogging.textField(propertyName).track({change: true, keydown: 'Enter'})}`,
    );
    ARIAUtils.setLabel(this.#numberBox, i18nString(UIStrings.sTextInput, named));
    this.#numberBox.addEventListener('input', () => this.#onNumberTyped());

    this.#slider.setAttribute('jslog', `${VisualLogging.slider(propertyName).track({change: true})}`);
    ARIAUtils.setLabel(this.#slider, i18nString(UIStrings.sSliderInput, named));
    // Reads the number and #unit, so both have to be set by now.
    this.#resetSlider();
    // Setting the number box in code fires no input event, so #onNumberTyped does not run during a
    // drag.
    this.#slider.addEventListener('input', () => {
      this.#numberBox.value = this.#slider.value;
      this.#keywordSelect.value = '';
      this.#showError(false);
    });
    // "change" comes on release and after each key step, so a drag writes once.
    this.#slider.addEventListener('change', () => options.onUpdate(this.#text()));

    const row = parent.createChild('div', 'shadow-editor-field shadow-editor-flex-field');
    row.append(
      createLabel(options.label, 'shadow-editor-label', this.#numberBox),
      this.#slider,
      this.#numberBox,
      this.#unitSelect,
      this.#keywordSelect,
    );
    const toggle = row.createChild('div', 'spectrum-switcher');
    toggle.append(Icon.create('fold-more'));
    toggle.title = i18nString(UIStrings.sToggleInputType, named);
    toggle.tabIndex = 0;
    ARIAUtils.markAsButton(toggle);
    toggle.setAttribute('jslog', `${VisualLogging.toggle(`${propertyName}-value-type`).track({click: true})}`);
    onInvokeElement(toggle, event => {
      event.consume(true);
      // Changes which controls are visible but not the value, so nothing is reported.
      this.#setMode(!this.#showsSlider);
      ARIAUtils.alert(i18nString(this.#showsSlider ? UIStrings.sliderInputMode : UIStrings.selectorInputMode));
    });
    this.#setMode(!params.keyValues.includes(value));

    // Added to the parent and not to the row, so the message stands below the controls.
    this.#errorText = parent.createChild('div', 'error-text');
    this.#errorText.textContent = i18nString(UIStrings.PleaseEnterAValidValueForSText, named);
    this.#errorText.hidden = true;
    ARIAUtils.markAsAlert(this.#errorText);
  }

  /**
   * 24 and px give 24px. An empty box gives an empty text and not a bare unit, and onUpdate takes
   * that as a removal.
   */
  #text(): string {
    return this.#numberBox.value && this.#numberBox.value + this.#unit;
  }

  #range(): SliderRange {
    const {rangeMap} = this.#options.params;
    return rangeMap[this.#unit] ?? rangeMap.px ?? DEFAULT_RANGE;
  }

  /**
   * Sets the slider to the range of the unit, widened if the number is outside. Without a number, it is in the middle.
   */
  #resetSlider(): void {
    const {min, max, step} = this.#range();
    const number = this.#numberBox.value ? this.#numberBox.valueAsNumber : (min + max) / 2;
    // The limits come before the value, because a range input clamps its value to them. For 150 in
    // a range from 0 to 100, the maximum first moves to 150.
    this.#slider.min = String(Math.min(min, number));
    this.#slider.max = String(Math.max(max, number));
    this.#slider.step = String(step);
    this.#slider.value = String(number);
  }

  #setMode(showsSlider: boolean): void {
    this.#showsSlider = showsSlider;
    this.#slider.hidden = this.#numberBox.hidden = this.#unitSelect.hidden = !showsSlider;
    this.#keywordSelect.hidden = showsSlider;
  }

  #showError(show: boolean): void {
    // Acts only when the state changes, so several wrong keystrokes in a row ask for one resize.
    if (this.#errorText.hidden === show) {
      this.#errorText.hidden = !show;
      this.#numberBox.classList.toggle('error-input', show);
      this.#options.onResize();
    }
  }

  #onKeywordChosen(): void {
    // Emptied so that the old number does not compete with the keyword. The unit stays for the
    // next number.
    this.#numberBox.value = '';
    this.#resetSlider();
    this.#showError(false);
    this.#options.onUpdate(this.#keywordSelect.value);
  }

  #onNumberTyped(): void {
    const text = this.#text();
    // A number box has an empty value both when it is cleared and when its text is no number, and
    // badInput tells the two apart. Clearing it removes the declaration, while a lone minus sign
    // shows the error and leaves the rule as it was.
    const isValid = text ? this.#options.params.regex.test(text) : !this.#numberBox.validity.badInput;
    this.#showError(!isValid);
    if (isValid) {
      this.#resetSlider();
      this.#keywordSelect.value = '';
      this.#options.onUpdate(text);
    }
  }

  async #onUnitChanged(): Promise<void> {
    const select = this.#unitSelect;
    const hadFocus = select.hasFocus();
    // Prevents a second choice during the wait, which would be converted from an outdated #unit.
    select.disabled = true;
    try {
      const factor = await getUnitConversionMultiplier(
        this.#unit,
        select.value,
        this.#options.propertyName === 'font-size',
      );
      // Set only now, since the number belonged to the old unit until the factor came, and before
      // #range and #text, which read it.
      this.#unit = select.value;
      // The number is read after the wait, so one typed in the meantime is converted too. An empty
      // box has nothing to report.
      if (this.#numberBox.value) {
        // One digit finer than the step of the slider, so that a change of unit does not visibly change the size.
        const decimals = Math.ceil(-Math.log10(this.#range().step)) + 1;
        // With a step of 0.1, decimals is 1 + 1 = 2: 1.4963 becomes "1.50", and Number drops the
        // trailing zero.
        this.#numberBox.value = String(Number((this.#numberBox.valueAsNumber * factor).toFixed(decimals)));
        this.#options.onUpdate(this.#text());
      }
      this.#resetSlider();
    } finally {
      select.disabled = false;
      // While it was disabled it could not have the focus, and the user may have moved on.
      const focused = deepActiveElement(select.ownerDocument);
      if (hadFocus && (focused === select || focused === select.ownerDocument.body)) {
        select.focus();
      }
    }
  }
}
