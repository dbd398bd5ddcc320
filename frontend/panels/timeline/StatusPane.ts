/*
 * Builds a dialog with a status line, optional lines for time, progress and description, and one
 * button whose text and effect the creator chooses. The options fix at construction which lines
 * exist; updates of a line that was left out do nothing. The owner shows the pane with showPane(),
 * feeds it while the work goes on and ends it with remove(), which also stops the timer and takes
 * the tint off the parent.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {preciseSecondsToString} from '#core/i18n/TimeUtilities.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {Button} from '#ui/components/buttons/Button.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {fileForFailedLoad, saveFile} from './files/saveTrace.ts';
import styles from './statusPane.css?inline';

const UIStrings = {
  status: 'Status',
  time: 'Time',
  description: 'Description',
  stop: 'Stop',
  downloadAfterError: 'Download trace',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/StatusPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * In milliseconds. Ten updates a second fit the one decimal that the time is shown with.
 */
const TIMER_INTERVAL = 100;

export interface StatusPaneOptions {
  showTimer?: boolean;
  showProgress?: boolean;
  description?: string;
  buttonText?: string;
  hideStopButton?: boolean;
}

/** Covers the charts while something is recorded or loaded, or has failed. */
export class StatusPane extends VBox {
  readonly #status: HTMLElement;
  readonly #time?: HTMLElement;
  readonly #progress?: {label: HTMLElement; bar: HTMLElement};
  readonly #buttons: HTMLElement;
  readonly #button: Button;
  /**
   * Undefined until startTimer() runs. clearInterval() accepts that, so stopTimer() can be called
   * without a timer.
   */
  #timer?: number;

  constructor(options: StatusPaneOptions, buttonCallback: () => void) {
    super(true);
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('timeline-status-dialog');
    this.contentElement.setAttribute('jslog', `${VisualLogging.dialog('timeline-status').track({resize: true})}`);
    const addLine = (name: string, text: string): {label: HTMLElement; content: HTMLElement} => {
      const line = this.contentElement.createChild('div', `status-dialog-line ${name}`);
      const label = line.createChild('div', 'label');
      label.textContent = text;
      return {label, content: line.createChild('div', 'content')};
    };
    this.#status = addLine('status', i18nString(UIStrings.status)).content;
    // As a status region, the line can be read out when its text changes, without having the
    // focus.
    ARIAUtils.markAsStatus(this.#status);
    if (options.showTimer) {
      this.#time = addLine('time', i18nString(UIStrings.time)).content;
    }
    if (options.showProgress) {
      const {label, content} = addLine('progress', '');
      this.#progress = {label, bar: content.createChild('div', 'indicator-container').createChild('div', 'indicator')};
      ARIAUtils.markAsProgressBar(this.#progress.bar);
    }
    // An empty description still gets its line; only a missing one leaves it out.
    if (options.description !== undefined) {
      addLine('description', i18nString(UIStrings.description)).content.textContent = options.description;
    }
    this.#buttons = this.contentElement.createChild('div', 'stop-button');
    this.#button = createTextButton(options.buttonText ?? i18nString(UIStrings.stop), buttonCallback, {
      variant: 'primary',
      jslogContext: 'timeline.stop-recording',
    });
    // The button is hidden rather than left out, so that enableAndFocusButton() can bring it in
    // later.
    this.#button.classList.toggle('hidden', Boolean(options.hideStopButton));
    this.#buttons.append(this.#button);
  }

  showPane(parent: Element): void {
    this.show(parent);
    parent.classList.add('tinted');
  }

  /**
   * The tint is taken off first, because the element has no parent any more once it is detached.
   */
  remove(): void {
    this.element.parentElement?.classList.remove('tinted');
    this.stopTimer();
    this.detach();
  }

  finish(): void {
    this.stopTimer();
    this.#button.classList.add('hidden');
  }

  /** The button comes late, so a user who is typing by then, as in the Console's drawer, keeps the focus. */
  enableAndFocusButton(): void {
    this.#button.classList.remove('hidden');
    if (!isEditing()) {
      this.#button.focus();
    }
  }

  updateStatus(text: string): void {
    this.#status.textContent = text;
  }

  /**
   * The percentage runs from 0 to 100. With 41.26 the bar is 41.3% wide, while assistive
   * technology gets the exact value.
   */
  updateProgressBar(label: string, percent: number): void {
    if (this.#progress) {
      this.#progress.label.textContent = label;
      this.#progress.bar.style.width = `${percent.toFixed(1)}%`;
      ARIAUtils.setLabel(this.#progress.bar, label);
      ARIAUtils.setValueNow(this.#progress.bar, percent);
    }
  }

  /**
   * The time is the distance to the start and not a count of ticks, so ticks that come late don't
   * make it fall behind. The call of update() fills the line at once instead of after the first
   * interval.
   */
  startTimer(): void {
    const start = Date.now();
    const update = (): void => this.#time?.replaceChildren(preciseSecondsToString((Date.now() - start) / 1000, 1));
    this.#timer = window.setInterval(update, TIMER_INTERVAL);
    update();
  }

  stopTimer(): void {
    clearInterval(this.#timer);
  }

  /**
   * Puts the button before the one that closes the pane. The events stay in memory as long as the
   * button does.
   */
  enableDownloadOfEvents(events: readonly Event[]): void {
    this.#buttons.prepend(
      createTextButton(i18nString(UIStrings.downloadAfterError), () => void saveFile(fileForFailedLoad(events)), {
        jslogContext: 'timeline.download-after-error',
      }),
    );
  }
}
