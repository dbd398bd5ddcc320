const SLICE = 10;

/** Long work on the page's own thread asks between its steps: `if (slices.isOver()) await slices.next()`. */
export class WorkSlices {
  #end: number;

  /** The first slice may be longer, so that short work is finished at once. */
  constructor(first = SLICE) {
    this.#end = performance.now() + first;
  }

  isOver(): boolean {
    return performance.now() > this.#end;
  }

  /** Lets the page draw and respond to the user. */
  async next(): Promise<void> {
    await new Promise(resolve => setTimeout(resolve));
    this.#end = performance.now() + SLICE;
  }
}
