import type {ScreenCaptureModel} from '#core/sdk/ids.ts';

const LONGEST_MS = 3000;

interface Cast {
  id: Promise<number>;
  isOver: boolean;
}

/** Records the page for a short while. Overlapping requests share one screencast. */
export class ScreenshotCapture {
  readonly #screen: ScreenCaptureModel;
  #requests: Array<{endTime: number; screenshots: string[]}> = [];
  #cast: Cast | null = null;
  #endTime = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(screen: ScreenCaptureModel) {
    this.#screen = screen;
  }

  /**
   * Adds the frames, in Base64, to the list. Does nothing while another tool records the page, because that one would
   * lose frames.
   */
  captureScreenshots(durationMs: number, screenshots: string[]): void {
    if (!this.#cast && this.#screen.isCasting()) {
      return;
    }
    const length = Math.min(durationMs, LONGEST_MS) || 0;
    const endTime = performance.now() + length;
    this.#requests.push({endTime, screenshots});
    if (endTime > this.#endTime) {
      this.#endTime = endTime;
      clearTimeout(this.#timer);
      this.#timer = setTimeout(() => this.stop(), length);
    }
    this.#cast ??= this.#start();
  }

  #start(): Cast {
    const cast: Cast = {id: Promise.resolve(0), isOver: false};
    const onFrame = (data: string) => (cast.isOver ? void this.#end(cast) : this.#addFrame(data));
    cast.id = this.#screen.startScreencast('jpeg', 80, undefined, 300, 2, onFrame, () => {});
    return cast;
  }

  #addFrame(data: string): void {
    const now = performance.now();
    this.#requests = this.#requests.filter(({endTime}) => endTime >= now);
    for (const {screenshots} of this.#requests) {
      screenshots.push(data);
    }
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#endTime = 0;
    this.#requests = [];
    if (this.#cast) {
      void this.#end(this.#cast);
      this.#cast = null;
    }
  }

  async #end(cast: Cast): Promise<void> {
    cast.isOver = true;
    const id = await cast.id;
    try {
      this.#screen.stopScreencast(id);
    } catch {
      // A later screencast has replaced this one. When the later one ends, this one gets a frame and ends as well.
    }
  }
}
