import type {ConsoleViewMessage} from './ConsoleViewMessage.ts';

/** How long one slice of a pass may take, in milliseconds. */
const SLICE = 10;

/** Remembers what the filters said about each row, and asks them anew without stopping the page. */
export class RowVisibility {
  readonly #passesFilters: (row: ConsoleViewMessage) => boolean;
  #hidden = new Set<ConsoleViewMessage>();
  /** What the running pass has found. Until its end, the former answers hold, so that the list changes only once. */
  #next: Set<ConsoleViewMessage> | null = null;
  #timer = 0;

  constructor(passesFilters: (row: ConsoleViewMessage) => boolean) {
    this.#passesFilters = passesFilters;
  }

  /** A row that the filters were never asked about is visible. */
  isVisible(row: ConsoleViewMessage): boolean {
    return !this.#hidden.has(row);
  }

  update(row: ConsoleViewMessage): void {
    if (this.#passesFilters(row)) {
      this.#hidden.delete(row);
      this.#next?.delete(row);
    } else {
      this.#hidden.add(row);
      this.#next?.add(row);
    }
  }

  /** Asks about all the rows, then calls back. The next call, or `cancel`, ends it early. */
  updateAll(rows: readonly ConsoleViewMessage[], done: () => void): void {
    this.cancel();
    const next = new Set<ConsoleViewMessage>();
    this.#next = next;
    let index = 0;
    const runSlice = (): void => {
      for (const start = performance.now(); index < rows.length && performance.now() - start < SLICE; index++) {
        if (!this.#passesFilters(rows[index])) {
          next.add(rows[index]);
        }
      }
      if (index < rows.length) {
        this.#timer = window.setTimeout(runSlice);
        return;
      }
      this.#hidden = next;
      this.#next = null;
      done();
    };
    runSlice();
  }

  cancel(): void {
    window.clearTimeout(this.#timer);
    this.#next = null;
  }

  clear(): void {
    this.cancel();
    this.#hidden.clear();
  }
}
