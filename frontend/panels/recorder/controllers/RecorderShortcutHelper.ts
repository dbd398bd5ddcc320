import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';

/** Time for the user to release the keys, which would be recorded otherwise. */
const DELAY = 200;

/** Runs what a shortcut asks for once its key is released, or after a short while. */
export class RecorderShortcutHelper {
  readonly #delay: number;
  #cancel = (): void => {};

  constructor(delay = DELAY) {
    this.#delay = delay;
  }

  /** Replaces an action that is still waiting. */
  handleShortcut(action: () => void): void {
    this.#cancel();
    const run = (): void => {
      this.#cancel();
      action();
    };
    const onKeyUp = (event: KeyboardEvent): void => {
      if (KeyboardShortcut.eventHasCtrlEquivalentKey(event)) {
        run();
      }
    };
    const timer = setTimeout(run, this.#delay);
    document.addEventListener('keyup', onKeyUp);
    this.#cancel = () => {
      clearTimeout(timer);
      document.removeEventListener('keyup', onKeyUp);
    };
  }
}
