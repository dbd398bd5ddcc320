/*
 * Turns a press that lasts 200 ms into a callback. A press of the primary button or of an edit key
 * starts a timer, and letting go, leaving the element or a click cancels it. The callback gets the
 * event that began the press, not a later one.
 */
import * as KeyboardUtilities from '#core/platform/KeyboardUtilities.ts';

/** Calls back when the element, or a key on it, is held down. Listens from its making until `dispose`. */
export class LongClickController {
  static readonly TIME_MS = 200;

  readonly element: Element;
  readonly callback: (event: Event) => void;
  readonly editKey: (event: KeyboardEvent) => boolean;
  /** Aborts the current listeners. */
  longClickData?: AbortController;
  longClickInterval?: number;

  constructor(
    element: Element,
    callback: (event: Event) => void,
    editKey: (event: KeyboardEvent) => boolean = KeyboardUtilities.isEnterOrSpaceKey,
  ) {
    this.element = element;
    this.callback = callback;
    this.editKey = editKey;
    this.enable();
  }

  /**
   * Also runs before each new wait, so two presses cannot leave two timers pending.
   */
  reset(): void {
    window.clearTimeout(this.longClickInterval);
    this.longClickInterval = undefined;
  }

  enable(): void {
    // A second call must not add the listeners twice.
    if (this.longClickData) {
      return;
    }
    this.longClickData = new AbortController();
    // One signal is shared by all the listeners, so a single abort removes them together.
    const {signal} = this.longClickData;
    const listen = (type: string, listener: (event: Event) => void, capture = false): void =>
      this.element.addEventListener(type, listener, {signal, capture});
    const start = (event: Event): void => {
      this.reset();
      this.longClickInterval = window.setTimeout(() => this.callback(event), LongClickController.TIME_MS);
    };
    const isEditKey = (event: Event): boolean => this.editKey(event as KeyboardEvent);
    const isPrimary = (event: Event): boolean => (event as PointerEvent).button === 0;
    // A held key repeats its keydown; only the first one starts the wait.
    listen('keydown', event => isEditKey(event) && !(event as KeyboardEvent).repeat && start(event));
    listen('keyup', event => isEditKey(event) && this.reset());
    listen('pointerdown', event => isPrimary(event) && start(event));
    listen('pointerup', event => isPrimary(event) && this.reset());
    listen('pointerout', () => this.reset());
    // Capturing sees the click even if a descendant stops it from bubbling.
    listen('click', () => this.reset(), true);
  }

  dispose(): void {
    this.longClickData?.abort();
    this.longClickData = undefined;
  }
}
