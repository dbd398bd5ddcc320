/** This many rows keep their elements after they left the view, so that nothing is drawn anew when it returns soon. */
const KEPT_ROWS = 100;

export interface ReleasableRow {
  /** Drops the row's elements, unless they are in the page or have a state that only they know. */
  releaseElement(): void;
}

/**
 * Lets a virtual list of any length live with the elements of few rows: each row releases its elements once enough other
 * rows have left the view after it.
 */
export class RowsOutOfView<Row extends ReleasableRow> {
  /** The one that left first comes first. */
  readonly #rows = new Set<Row>();

  left(row: Row): void {
    this.#rows.delete(row);
    this.#rows.add(row);
    if (this.#rows.size > KEPT_ROWS) {
      const [first] = this.#rows;
      this.#rows.delete(first);
      first.releaseElement();
    }
  }

  returned(row: Row): void {
    this.#rows.delete(row);
  }
}
