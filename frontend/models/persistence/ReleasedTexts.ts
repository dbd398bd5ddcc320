import {Settings} from '#core/common/settings/Settings.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';

/** In characters, for all texts together. The browser's storage is small, and also keeps the settings. */
const MAX_STORED_LENGTH = 2 ** 20;

/**
 * Texts of overrides that no longer apply, by URL. The breakpoints are set in them until the target receives the
 * server's text. Those with breakpoints outlast a reload of the inspector.
 */
export class ReleasedTexts {
  readonly #stored = Settings.instance().createSetting<Record<string, string>>('released-override-texts', {}, 'Local');
  readonly #texts = new Map(Object.entries(this.#stored.get()));

  get size(): number {
    return this.#texts.size;
  }

  urls(): Iterable<string> {
    return this.#texts.keys();
  }

  get(url: string): string | undefined {
    return this.#texts.get(url);
  }

  set(url: string, text: string): void {
    this.#texts.set(url, text);
    this.#store(url, text);
  }

  delete(url: string): void {
    if (this.#texts.delete(url)) {
      this.#store(url);
    }
  }

  #store(url: string, text?: string): void {
    // Another window may have stored texts of its own.
    const {[url]: previous, ...others} = this.#stored.reread();
    const isNeeded = text !== undefined && BreakpointManager.instance().storage.breakpointItems(url).length > 0;
    const length = Object.values(others).reduce((sum, other) => sum + other.length, text?.length ?? 0);
    if (isNeeded && length <= MAX_STORED_LENGTH) {
      this.#stored.set({...others, [url]: text});
    } else if (previous !== undefined) {
      this.#stored.set(others);
    }
  }
}
