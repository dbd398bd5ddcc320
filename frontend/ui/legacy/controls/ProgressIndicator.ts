/*
 * Draws a labelled progress bar with an optional stop button and implements the `Progress`
 * interface for the task behind it. The task reports its total and its steps, which go straight to
 * the bar. Stopping is cooperative: the button merely sets a flag that the task has to read
 * through `isCanceled`, and the element stays until `done`.
 */
import type {Progress} from '#core/common/async/Progress.ts';
import * as i18n from '#core/i18n/i18n.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import styles from './progressIndicator.css?inline';
import {setTitle} from './UIUtils.ts';

const UIStrings = {
  /** The title of the icon button that stops a long task. */
  stop: 'Stop',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/ProgressIndicator', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Shows the progress of a long task, which asks from time to time whether the user has stopped it. */
export class ProgressIndicator implements Progress {
  readonly element = document.createElement('div');
  readonly #label: HTMLLabelElement;
  readonly #bar: HTMLProgressElement;
  #isCanceled = false;
  /**
   * Kept apart from the bar, whose value reads back no larger than its maximum. Before
   * `setTotalWork` that is 1, so 5 steps would read back as 1.
   */
  #worked = 0;
  #isDone = false;

  /**
   * The default holds for the object as a whole: `{}` gives no stop button.
   */
  constructor(options: {showStopButton?: boolean} = {showStopButton: true}) {
    this.element.className = 'progress-indicator';
    const root = createShadowRootWithCoreStyles(this.element, {cssFile: styles});
    const row = root.createChild('div', 'progress-indicator-shadow-container');
    this.#label = row.createChild('label', 'title');
    this.#bar = row.createChild('progress');
    // Without a value the browser would show the bar as indeterminate.
    this.#bar.value = 0;
    ARIAUtils.bindLabelToControl(this.#label, this.#bar);
    if (options.showStopButton) {
      const stopButton = row.createChild('button', 'progress-indicator-shadow-stop-button');
      setTitle(stopButton, i18nString(UIStrings.stop));
      stopButton.addEventListener('click', () => this.cancel());
    }
  }

  show(parent: Element): void {
    parent.append(this.element);
  }

  done(): void {
    // Removes the element once; later calls leave it alone, even if it was attached again.
    if (!this.#isDone) {
      this.#isDone = true;
      this.element.remove();
    }
  }

  cancel(): void {
    this.#isCanceled = true;
  }

  isCanceled(): boolean {
    return this.#isCanceled;
  }

  setTitle(title: string): void {
    this.#label.textContent = title;
  }

  setTotalWork(totalWork: number): void {
    this.#bar.max = totalWork;
  }

  setWorked(worked: number, title?: string): void {
    this.#worked = worked;
    this.#bar.value = worked;
    // An empty title keeps the present one.
    if (title) {
      this.setTitle(title);
    }
  }

  /** By one if no number is given. */
  incrementWorked(worked?: number): void {
    // Zero counts as one step, like a missing number.
    this.setWorked(this.#worked + (worked || 1));
  }
}
