/*
 * Builds the buttons that clear, pause and slow down the animations, and reports clicks through
 * the three callbacks given to the constructor. The click handlers here don't update what is
 * displayed: showRate(), showAllPaused() and setEnabled() do that when they are called with the
 * state that applies. The rate buttons form a list box with a single tab stop, which the arrow
 * keys move without choosing a rate.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import * as i18n from '#core/i18n/i18n.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {moveFocusByArrows, setTabStop} from './tabStops.ts';

const UIStrings = {
  clearAll: 'Clear all',
  pauseAll: 'Pause all',
  resumeAll: 'Resume all',
  playbackRates: 'Playback rates',
  /** @example {25} PH1 */
  playbackRatePlaceholder: '{PH1}%',
  /** @example {25%} PH1 */
  setSpeedToS: 'Set speed to {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/animation/PlaybackControls', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Factors of normal speed, in the order of the buttons: 0.25 becomes 25 in a button's label and
 * animations.playback-rate-25 in its log context.
 */
export const GlobalPlaybackRates: readonly number[] = [1, 0.25, 0.1];

/** The toolbar of the view. It controls all animations of the page. */
export class PlaybackControls {
  readonly element = document.createElement('div');
  readonly #clearButton: ToolbarButton;
  readonly #pauseButton: ToolbarToggle;
  readonly #rateButtons: HTMLButtonElement[];

  constructor(onClear: () => void, onTogglePause: () => void, onRate: (rate: number) => void) {
    this.element.className = 'animation-toolbar';
    this.element.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    // A custom element has methods such as appendToolbarItem() only once its class is defined, so
    // the definition must be loaded before this runs.
    const toolbar = this.element.createChild('rorezuvu-toolbar');
    this.#clearButton = new ToolbarButton(i18nString(UIStrings.clearAll), 'clear', undefined, 'animations.clear');
    this.#clearButton.addEventListener('Click', onClear);
    toolbar.appendToolbarItem(this.#clearButton);
    toolbar.appendSeparator();
    this.#pauseButton = new ToolbarToggle(
      i18nString(UIStrings.pauseAll),
      'pause',
      'resume',
      'animations.pause-resume-all',
      false,
    );
    this.#pauseButton.addEventListener('Click', onTogglePause);
    toolbar.appendToolbarItem(this.#pauseButton);

    const rates = this.element.createChild('div', 'animation-playback-rates');
    ARIAUtils.markAsListBox(rates);
    ARIAUtils.setLabel(rates, i18nString(UIStrings.playbackRates));
    this.#rateButtons = GlobalPlaybackRates.map(rate => {
      const button = rates.createChild('button');
      const percent = 100 * rate;
      button.textContent = i18nString(UIStrings.playbackRatePlaceholder, {PH1: percent});
      button.title = i18nString(UIStrings.setSpeedToS, {PH1: button.textContent});
      const context = `animations.playback-rate-${percent}`;
      const track = {click: true, keydown: 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight'};
      button.setAttribute('jslog', `${VisualLogging.action(context).track(track)}`);
      ARIAUtils.markAsOption(button);
      button.addEventListener('click', () => onRate(rate));
      // Reads #rateButtons when a key is pressed; by then map() has returned and the field is set.
      button.addEventListener('keydown', event => moveFocusByArrows(event, this.#rateButtons));
      return button;
    });
    // Needs #rateButtons, so it comes last. Normal speed is selected until another rate is shown.
    this.showRate(1);
  }

  showRate(rate: number): void {
    // Buttons and rates share their indexes: 0.1 is at index 2 and selects the third button. A
    // rate that isn't in the list gives undefined, which leaves no button selected and no tab
    // stop.
    const current = this.#rateButtons[GlobalPlaybackRates.indexOf(rate)];
    setTabStop(this.#rateButtons, current);
    for (const button of this.#rateButtons) {
      ARIAUtils.setSelected(button, button === current);
    }
  }

  showAllPaused(isPaused: boolean): void {
    this.#pauseButton.setToggled(isPaused);
    this.#pauseButton.setTitle(i18nString(isPaused ? UIStrings.resumeAll : UIStrings.pauseAll));
  }

  /** Disabled for scroll-driven animations, which have no speed. */
  setEnabled(enabled: boolean): void {
    // The clear button is not affected by this.
    this.#pauseButton.setEnabled(enabled);
    for (const button of this.#rateButtons) {
      button.disabled = !enabled;
    }
  }

  focusClear(): void {
    this.#clearButton.focus();
  }
}
