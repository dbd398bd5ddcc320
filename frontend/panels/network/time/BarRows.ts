/** Collects named bars in rows of pixels. Of all bars that begin at the same pixel, only the longest is kept. */
export class BarRows<Name> {
  readonly #width: number;
  readonly #rowCount: number;
  /** The end of the bar that begins at each pixel, by row; 0 if none does. */
  readonly #ends = new Map<Name, Int32Array>();

  constructor(width: number, rowCount: number) {
    this.#width = width;
    this.#rowCount = rowCount;
  }

  add(name: Name, row: number, start: number, end: number): void {
    if (!(start < this.#width)) {
      return;
    }
    let ends = this.#ends.get(name);
    if (!ends) {
      ends = new Int32Array(this.#width * this.#rowCount);
      this.#ends.set(name, ends);
    }
    const index = row * this.#width + Math.max(0, start);
    ends[index] = Math.max(ends[index], end);
  }

  /** Visits the bars of each name. Bars that begin within `gap` pixels of each other are merged. */
  forEach(
    name: Name,
    others: BarRows<Name>,
    gap: number,
    callback: (row: number, start: number, end: number) => void,
  ): void {
    const lists = [this.#ends.get(name), others.#ends.get(name)].filter(list => list !== undefined);
    for (let row = 0; lists.length && row < this.#rowCount; ++row) {
      let start = -1;
      let last = 0;
      let end = 0;
      for (let x = 0; x < this.#width; ++x) {
        let endHere = 0;
        for (const list of lists) {
          endHere = Math.max(endHere, list[row * this.#width + x]);
        }
        if (!endHere) {
          continue;
        }
        if (start >= 0 && x - last > gap) {
          callback(row, start, end);
          start = -1;
        }
        end = start < 0 ? endHere : Math.max(end, endHere);
        start = start < 0 ? x : start;
        last = x;
      }
      if (start >= 0) {
        callback(row, start, end);
      }
    }
  }
}
