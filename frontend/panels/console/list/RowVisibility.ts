import type {ConsoleViewMessage} from '../rows/ConsoleViewMessage.ts';

/** How long one slice of a pass may take, in milliseconds. */
const SLICE = 10;

/** Caches the filters' result for each row, and updates it in slices so that the page stays responsive. */
export class RowVisibility {
  readonly #passesFilters: (row: ConsoleViewMessage) => boolean;
  #hidden = new Set<ConsoleViewMessage>();
  /** The result of the running update. The old result stays valid until its end, so that the list changes only once. */
  #next: Set<ConsoleViewMessage> | null = null;
  #timer = 0;

  constructor(passesFilters: (row: ConsoleViewMessage) => boolean) {
    this.#passesFilters = passesFilters;
  }

  /** Rows that have not been filtered yet are visible. */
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

  /** Filters all rows, then calls `done`. The next call or `cancel` aborts it. */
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
