/*
 * Lets the user point at an element in the page and sends its selectors to the panel. Between
 * start and stop, listeners on the window catch the mouse events in the capture phase, before they
 * reach the elements of the page. A click yields one message with the selectors and the position
 * within the element. Picking goes on after it until stop is called.
 */
import {clickTarget, offsetWithin} from './clicks.ts';
import {ClientLogger} from './Logger.ts';
import type {CaptureMessage} from './messages.ts';
import type {AccessibilityFunctions} from './selectors/ARIASelector.ts';
import {noteTraits} from './selectors/lastingTraits.ts';
import {SelectorComputer} from './selectors/SelectorComputer.ts';

/** A binding that the panel adds to this world. */
declare const captureSelectors: (message: string) => void;

/** Reports the selectors of the element that the user clicks. The page doesn't get the click. */
export class SelectorPicker {
  readonly #logger: ClientLogger;
  readonly #computer: SelectorComputer;

  constructor(accessibility: AccessibilityFunctions | null, customAttribute = '', debug = true) {
    this.#logger = new ClientLogger(debug ? 'debug' : 'silent');
    this.#logger.log('Creating a SelectorPicker');
    this.#computer = new SelectorComputer(accessibility, this.#logger, customAttribute);
  }

  start(): void {
    this.#logger.log('Setting up selector listeners');
    window.addEventListener('pointerover', noteTraits, true);
    window.addEventListener('click', this.#onClick, true);
    // Without this, a press would still move the focus or start a text selection, although the
    // click is held back.
    window.addEventListener('mousedown', this.#swallow, true);
    window.addEventListener('mouseup', this.#swallow, true);
  }

  stop(): void {
    this.#logger.log('Tearing down selector listeners');
    // A listener is found again only by the same type, function and capture flag, so these calls
    // must match those in start.
    window.removeEventListener('pointerover', noteTraits, true);
    window.removeEventListener('click', this.#onClick, true);
    window.removeEventListener('mousedown', this.#swallow, true);
    window.removeEventListener('mouseup', this.#swallow, true);
  }

  /**
   * Being an arrow function in a field, it is one and the same object for adding and removing. In
   * #onClick, this form also keeps `this`.
   */
  readonly #swallow = (event: Event): void => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };

  readonly #onClick = (event: MouseEvent): void => {
    event.preventDefault();
    event.stopPropagation();
    const element = clickTarget(event);
    // The offsets are relative to the same element that the selectors describe.
    const message: CaptureMessage = {
      selectors: this.#computer.getSelectors(element),
      ...offsetWithin(element, event),
    };
    captureSelectors(JSON.stringify(message));
  };
}
