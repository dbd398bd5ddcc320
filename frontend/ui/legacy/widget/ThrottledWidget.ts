import {Throttler} from '#core/common/async/Throttler.ts';
import {VBox} from './Widget.ts';

/** For content that is rebuilt from data that changes often: at most one `doUpdate` at a time, and only while shown. */
export class ThrottledWidget extends VBox {
  readonly #updateThrottler: Throttler;
  #updateWhenVisible = false;
  /** Settles once the latest asked-for update has run. */
  protected lastUpdatePromise: Promise<void> = Promise.resolve();

  constructor(useShadowDom?: boolean, timeout = 100) {
    super(useShadowDom);
    this.#updateThrottler = new Throttler(timeout);
  }

  /** Rebuilds the content. */
  protected async doUpdate(): Promise<void> {}

  update(): void {
    this.#updateWhenVisible = !this.isShowing();
    if (this.#updateWhenVisible) {
      return;
    }
    this.lastUpdatePromise = this.#updateThrottler.schedule(async () => {
      if (this.isShowing()) {
        await this.doUpdate();
      } else {
        this.#updateWhenVisible = true;
      }
    });
  }

  override get updateComplete(): Promise<boolean> {
    return Promise.resolve(this.#updateThrottler.processCompleted).then(Boolean);
  }

  override wasShown(): void {
    super.wasShown();
    if (this.#updateWhenVisible) {
      this.update();
    }
  }
}
