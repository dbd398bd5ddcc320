/*
 * Shows how well a text colour contrasts with its background, and lets the user pick another
 * background or accept a suggested text colour. The ContrastInfo passed in holds both colours and
 * is shared with the caller; update() reads it afresh and rebuilds the threshold rows, and has to
 * be called from outside after a change, since nothing here does so. Opening and closing go
 * through toggleExpanded(), which also decides whether the screen picker for the background runs.
 * A suggested text colour goes to the owner, while a picked background is written straight into
 * the info.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import * as Color from '#core/common/color/Color.ts';
import type {ColorValue} from '#core/common/color/ColorFormat.ts';
import type {ContrastInfo} from '#core/common/color/ContrastInfo.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {floor} from '#core/platform/NumberUtilities.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {type ContrastLevel, contrastLevels, contrastThreshold} from './ContrastOverlay.ts';
import {pickerFormat, writeColor} from './colorFormatSpec.ts';
import {ScreenColorPicker} from './ScreenColorPicker.ts';

const UIStrings = {
  noContrastInformationAvailable: 'No contrast information available',
  contrastRatio: 'Contrast ratio',
  showMore: 'Show more',
  showLess: 'Show less',
  pickBackgroundColor: 'Pick background color',
  toggleBackgroundColorPicker: 'Toggle background color picker',
  /** @example {#767676 } PH1 */
  useSuggestedColorStoFixLow: 'Use suggested color {PH1}to fix low contrast',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/color_picker/ContrastDetails', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const CONTRAST_EXPLAINED = 'https://www.w3.org/WAI/WCAG22/Understanding/contrast-minimum.html';

export interface ContrastDetailsEvents {
  /**
   * Sent before the background picker is switched. The value is the state it is about to take, so
   * a listener can react first.
   */
  BackgroundColorPickerWillBeToggled: boolean;
}

/** The part of the colour picker that the contrast section uses. */
export interface ContrastDetailsOwner {
  toggleColorPicker(on: boolean): unknown;
  contrastExpandedChanged(): void;
  colorSelected(color: ColorValue): void;
}

/** The contrast section of the colour picker: the ratio, what it passes, and colours that would pass. */
export class ContrastDetails extends ObjectWrapper<ContrastDetailsEvents> {
  readonly #info: ContrastInfo;
  readonly #owner: ContrastDetailsOwner;
  readonly #noInformation: HTMLElement;
  readonly #element: HTMLElement;
  readonly #bubble: HTMLElement;
  readonly #value: HTMLElement;
  readonly #expandButton = new ToolbarButton(i18nString(UIStrings.showMore), 'chevron-down');
  readonly #thresholds: HTMLElement;
  readonly #pickHint: HTMLElement;
  readonly #preview: HTMLElement;
  readonly #backgroundToggle = new ToolbarToggle(
    i18nString(UIStrings.toggleBackgroundColorPicker),
    'color-picker',
    'color-picker-filled',
  );
  /**
   * The first callback ends picking after a single colour and announces that; the second keeps the
   * button in step with the picker's real state.
   */
  readonly #backgroundPicker = new ScreenColorPicker(
    color => {
      this.#info.setBgColor(color.asLegacyColor());
      this.#announceAndToggle(false);
    },
    on => this.#backgroundToggle.setToggled(on),
  );
  #expanded = false;

  constructor(info: ContrastInfo, parent: HTMLElement, owner: ContrastDetailsOwner) {
    super();
    this.#info = info;
    this.#owner = owner;
    this.#noInformation = parent.createChild('div', 'no-contrast-info-available hidden');
    this.#noInformation.textContent = i18nString(UIStrings.noContrastInformationAvailable);
    this.#element = parent.createChild('div', 'spectrum-contrast-details collapsed');

    const topRow = this.#element.createChild('div', 'contrast-top-row');
    topRow.append(i18nString(UIStrings.contrastRatio));
    this.#bubble = topRow.createChild('span', 'contrast-details-value');
    this.#value = this.#bubble.createChild('span');
    // All three icons are put in the bubble once. The classes that update() sets tell the states
    // apart for styling.
    for (const name of ['checkmark', 'check-double', 'clear']) {
      this.#bubble.appendChild(Icon.create(name)).addEventListener('click', event => {
        // Consumed here, because the row around the icons would take the same click as a request
        // to expand or collapse.
        event.consume();
        ContrastDetails.showHelp();
      });
    }
    topRow.createChild('rorezuvu-toolbar', 'expand').appendToolbarItem(this.#expandButton);
    this.#expandButton.addEventListener('Click', () => this.toggleExpanded());
    topRow.addEventListener('click', event => {
      event.consume(true);
      // The button toggles through its own Click listener. Without this test a click on it would
      // toggle the section twice and leave it as it was.
      if (!event.composedPath().includes(this.#expandButton.element)) {
        this.toggleExpanded();
      }
    });

    const details = this.#element.createChild('div', 'expanded-details');
    // Matches the collapsed class and the initial #expanded; toggleExpanded() changes all three
    // together.
    ARIAUtils.setExpanded(this.#expandButton.element, false);
    ARIAUtils.setControls(this.#expandButton.element, details);
    this.#thresholds = details.createChild('div', 'contrast-thresholds');
    this.#pickHint = details.createChild('div', 'contrast-choose-bg-color');
    this.#pickHint.textContent = i18nString(UIStrings.pickBackgroundColor);
    const background = details.createChild('div', 'background-color');
    background.createChild('rorezuvu-toolbar', 'spectrum-eye-dropper').appendToolbarItem(this.#backgroundToggle);
    this.#backgroundToggle.addEventListener('Click', () => this.#announceAndToggle(this.#backgroundToggle.isToggled()));
    this.#preview = background.createChild('span', 'swatch contrast').createChild('span');
    this.#preview.textContent = 'Aa';
  }

  static showHelp(): void {
    openInNewTab(CONTRAST_EXPLAINED);
  }

  element(): HTMLElement {
    return this.#element;
  }

  visible(): boolean {
    return !this.#info.isNull();
  }

  expanded(): boolean {
    return this.#expanded;
  }

  backgroundColorPickerEnabled(): boolean {
    return this.#backgroundToggle.isToggled();
  }

  /**
   * Switches the picker without sending the event, which only #announceAndToggle() does. The
   * result isn't awaited.
   */
  toggleBackgroundColorPicker(on: boolean): void {
    void this.#backgroundPicker.toggle(on);
  }

  #announceAndToggle(on: boolean): void {
    this.dispatchEventToListeners('BackgroundColorPickerWillBeToggled', on);
    this.toggleBackgroundColorPicker(on);
  }

  toggleExpanded(): void {
    const expanded = (this.#expanded = !this.#expanded);
    // Clicks on the row can select its text, so the selection is dropped.
    this.#bubble.getComponentSelection()?.empty();
    this.#element.classList.toggle('collapsed', !expanded);
    ARIAUtils.setExpanded(this.#expandButton.element, expanded);
    this.#expandButton.setGlyph(expanded ? 'chevron-up' : 'chevron-down');
    this.#expandButton.setTitle(i18nString(expanded ? UIStrings.showLess : UIStrings.showMore));
    if (expanded) {
      // The owner's colour picker is turned off before the one for the background may be turned on
      // below.
      this.#owner.toggleColorPicker(false);
    }
    // Picking a background starts by itself only when the section opens and no ratio is known. In
    // the other cases the argument is false, which stops a picker that is still running.
    this.#announceAndToggle(expanded && this.#info.contrastRatio() === null);
    this.#owner.contrastExpandedChanged();
  }

  /** A colour with the text's hue that clearly passes the level. */
  computeSuggestedColor(level: ContrastLevel): ColorValue | null {
    const color = this.#info.color();
    const background = this.#info.bgColor();
    const threshold = contrastThreshold(this.#info, level);
    // A threshold of 0 is treated like a missing one, so callers get null for both.
    if (!color || !background || !threshold) {
      return null;
    }
    // The margin keeps the suggestion clear of the limit: a ratio threshold of 4.5 is searched as
    // 4.6, an APCA threshold of 60 as 61.
    return level === 'APCA'
      ? Color.findFgColorForContrastAPCA(color, background, threshold + 1)
      : Color.findFgColorForContrast(color, background, threshold + 0.1);
  }

  update(): void {
    const info = this.#info;
    const levels = contrastLevels();
    const isAPCA = levels[0] === 'APCA';
    // Null means that no contrast is known. The pick hint then takes the place of the thresholds,
    // and the rest of the update is skipped.
    const contrast = isAPCA ? info.contrastRatioAPCA() : info.contrastRatio();
    this.#element.classList.toggle('hidden', info.isNull());
    this.#noInformation.classList.toggle('hidden', !info.isNull());
    this.#bubble.classList.toggle('contrast-unknown', contrast === null);
    this.#pickHint.classList.toggle('hidden', contrast !== null);
    this.#thresholds.classList.toggle('hidden', contrast === null);
    if (contrast === null) {
      this.#value.textContent = '';
      return;
    }
    // Rounded down, so that 4.499 can't read as 4.5 next to a failed threshold of 4.5.
    this.#value.textContent = `${floor(contrast, 2)}${isAPCA ? '%' : ''}`;
    this.#thresholds.replaceChildren();
    // The old rows must be gone by now, as #addLevel() appends a row for the level it tests. The
    // comparison uses the size of the contrast without its sign, while the text above keeps the
    // sign. APCA has a single level, so passesSecond falls back to false.
    const [passesFirst, passesSecond = false] = levels.map(level => this.#addLevel(level, Math.abs(contrast)));
    this.#element.classList.toggle('contrast-fail', !passesFirst);
    this.#bubble.classList.toggle('contrast-aa', passesFirst && !passesSecond);
    this.#bubble.classList.toggle('contrast-aaa', passesSecond);
    // The assertions rely on both colours being set whenever the contrast isn't null.
    this.#preview.style.color = info.color()!.asString('rgba');
    this.#preview.style.background = info.bgColor()!.asString('rgba');
    // Lightness runs from 0 to 1 here, so this marks backgrounds lighter than 90%.
    this.#preview.classList.toggle('swatch-inner-white', info.bgColor()!.as('hsl').l > 0.9);
  }

  /** Returns whether the level is passed. */
  #addLevel(level: ContrastLevel, contrast: number): boolean {
    const threshold = contrastThreshold(this.#info, level);
    // Reaching the threshold exactly is a pass, and a missing threshold counts as failed.
    const passes = threshold !== null && contrast >= threshold;
    const row = this.#thresholds.createChild('div', 'contrast-threshold').createChild('span', 'contrast-pass-fail');
    const label = row.createChild('span', 'contrast-link-label');
    label.textContent = level.toUpperCase();
    label.addEventListener('click', ContrastDetails.showHelp);
    if (threshold) {
      row.append(level === 'APCA' ? `: ${threshold.toFixed(2)}%` : `: ${threshold.toFixed(1)}`);
    }
    row.append(Icon.create(passes ? 'checkmark' : 'clear'));
    const suggestion = passes ? null : this.computeSuggestedColor(level);
    if (suggestion) {
      // Written in the format the info reports, or as rgb when it reports none.
      const text = writeColor(suggestion, pickerFormat(this.#info.colorFormat() ?? 'rgb'));
      const button = row.createChild('button', 'contrast-fix-button');
      button.style.background = text;
      // The message has no space after its placeholder, so the value brings its own.
      button.title = button.ariaLabel = i18nString(UIStrings.useSuggestedColorStoFixLow, {PH1: `${text} `});
      // Keeps Enter from listeners further out, which could take it as meant for the picker.
      button.addEventListener('keydown', event => event.key === 'Enter' && event.consume());
      button.addEventListener('click', () => {
        // The pressed button disappears with the failure, but the focus must stay in the picker.
        this.#expandButton.focus();
        this.#owner.colorSelected(suggestion);
      });
    }
    return passes;
  }
}
