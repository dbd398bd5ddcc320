/** More new rows than this at once are a flood. Then only some intermediate states are drawn. */
const FLOOD = 50;
/** In milliseconds. */
const FLOOD_INTERVAL = 250;
/** After each drawing, handling messages gets this many times as long as drawing took, up to `LONGEST_PAUSE`. */
const TIME_FOR_MESSAGES = 2;
const LONGEST_PAUSE = 500;
/**
 * Entries often come in small groups, such as a call and the answer to its request. This long after a drawing, in
 * milliseconds, they are collected for the next one. Most of what a drawing costs doesn't depend on how many rows it adds.
 */
const SHORTEST_PAUSE = 50;

/**
 * Combines many changes of the list into one drawing. This is the next frame, or later if drawing would delay the messages
 * that keep coming.
 */
export class NextDrawing {
  readonly #draw: (rowsRushBy: boolean) => void;
  #frame = 0;
  #timer = 0;
  /** The rows that were added since the last drawing, and how many these were one frame ago. */
  #newRows = 0;
  #formerNewRows = 0;
  #drawnAt = 0;
  /** The duration of the last drawing, including its frame. */
  #duration = 0;
  #isHeld = false;
  #isWantedLater = false;

  constructor(draw: (rowsRushBy: boolean) => void) {
    this.#draw = draw;
  }

  get isHeld(): boolean {
    return this.#isHeld;
  }

  /** Nothing is drawn until the release. */
  hold(): void {
    this.#isHeld = true;
  }

  release(): void {
    this.#isHeld = false;
    if (this.#isWantedLater) {
      this.#isWantedLater = false;
      this.schedule();
    }
  }

  rowAdded(): void {
    this.#newRows++;
    const pause = this.#drawnAt + SHORTEST_PAUSE - performance.now();
    if (pause <= 0 || this.#isHeld) {
      this.schedule();
    } else if (!this.#frame) {
      this.#timer ||= window.setTimeout(() => {
        this.#timer = 0;
        if (this.#newRows) {
          this.schedule();
        }
      }, pause);
    }
  }

  /** The user waits for the next row. */
  hurry(): void {
    this.#drawnAt = Number.NEGATIVE_INFINITY;
  }

  schedule(): void {
    if (this.#isHeld) {
      this.#isWantedLater = true;
    } else {
      this.#frame ||= requestAnimationFrame(() => this.#onFrame());
    }
  }

  #onFrame(): void {
    this.#frame = 0;
    const isFlood = this.#newRows > FLOOD;
    // When no more rows come, the last ones are drawn at once.
    const hasEnded = this.#newRows > 0 && this.#newRows === this.#formerNewRows;
    this.#formerNewRows = this.#newRows;
    const pause = Math.max(Math.min(this.#duration * TIME_FOR_MESSAGES, LONGEST_PAUSE), isFlood ? FLOOD_INTERVAL : 0);
    if (this.#isHeld || (!hasEnded && performance.now() - this.#drawnAt < pause)) {
      this.schedule();
      return;
    }
    this.drawNow(isFlood);
    if (isFlood) {
      // The next drawing has all rows.
      this.schedule();
    }
  }

  drawNow(rowsRushBy = false): void {
    const start = performance.now();
    this.#newRows = this.#formerNewRows = 0;
    this.#draw(rowsRushBy);
    this.#drawnAt = performance.now();
    // Includes layout and painting, which often take longer than the code here.
    window.setTimeout(() => {
      this.#drawnAt = performance.now();
      this.#duration = this.#drawnAt - start;
    });
  }
}
