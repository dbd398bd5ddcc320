/** This many rows keep their elements after they left the view, so that nothing is drawn anew when it returns soon. */
const KEPT_ROWS = 100;

export interface ReleasableRow {
  /** Drops the row's elements, unless they are in the page or have a state that only they know. */
  releaseElement(): void;
}

/**
 * Lets a virtual list of any length live with the elements of few rows: each row releases its elements once enough other
 * rows have left the view after it. Rows that the list has dropped are not kept alive.
 */
export class RowsOutOfView<Row extends ReleasableRow> {
  /** The one that left first comes first. */
  readonly #rows = new Set<WeakRef<Row>>();
  readonly #references = new WeakMap<Row, WeakRef<Row>>();

  left(row: Row): void {
    this.returned(row);
    const reference = new WeakRef(row);
    this.#references.set(row, reference);
    this.#rows.add(reference);
    if (this.#rows.size > KEPT_ROWS) {
      const [first] = this.#rows;
      this.#rows.delete(first);
      first.deref()?.releaseElement();
    }
  }

  returned(row: Row): void {
    const reference = this.#references.get(row);
    if (reference) {
      this.#rows.delete(reference);
      this.#references.delete(row);
    }
  }
}
