/*
 * Keeps one shared zoom factor, converts sizes with it and tells listeners when it changes. The
 * factor is read from the host at creation and again at each resize of the window, so conversions
 * in between use the stored value.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';

export interface ZoomEvents {
  ZoomChanged: {from: number; to: number};
}

interface ZoomHost {
  zoomFactor(): number;
}

let zoomManager: ZoomManager | null = null;

/** Knows how far the page is zoomed. Sizes that should survive a change of the zoom are stored unzoomed (in DIP). */
export class ZoomManager extends ObjectWrapper<ZoomEvents> {
  readonly #frontendHost: ZoomHost;
  #zoomFactor: number;

  private constructor(window: Window, frontendHost: ZoomHost) {
    super();
    this.#frontendHost = frontendHost;
    this.#zoomFactor = frontendHost.zoomFactor();
    window.addEventListener('resize', this.#onWindowResize, true);
  }

  /**
   * The first call must bring the window and the host. Later calls may omit them and get the
   * existing manager, whose host stays the same unless `forceNew` is set.
   */
  static instance({
    forceNew,
    win,
    frontendHost,
  }: {
    forceNew?: boolean;
    win?: Window;
    frontendHost?: ZoomHost;
  } = {}): ZoomManager {
    if (!zoomManager || forceNew) {
      if (!win || !frontendHost) {
        throw new Error(
          `Unable to create zoom manager: window and frontendHost must be provided: ${new Error().stack}`,
        );
      }
      zoomManager = new ZoomManager(win, frontendHost);
    }
    return zoomManager;
  }

  static removeInstance(): void {
    zoomManager = null;
  }

  zoomFactor(): number {
    return this.#zoomFactor;
  }

  /**
   * At a factor of 1.5, 200 CSS pixels are stored as 300, and `dipToCSS` turns 300 back into 200.
   */
  cssToDIP(value: number): number {
    return value * this.#zoomFactor;
  }

  dipToCSS(value: number): number {
    return value / this.#zoomFactor;
  }

  readonly #onWindowResize = (): void => {
    const from = this.#zoomFactor;
    this.#zoomFactor = this.#frontendHost.zoomFactor();
    // Most resizes leave the zoom alone and stay silent. The new factor is already stored, so
    // listeners that convert sizes get current results.
    if (from !== this.#zoomFactor) {
      this.dispatchEventToListeners('ZoomChanged', {from, to: this.#zoomFactor});
    }
  };
}
