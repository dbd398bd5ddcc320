const FIELDS = 6;
const NO_SOURCE = -1;

/**
 * The mappings of a source map, in the order of the compiled code. The map of a large app has millions, which as
 * numbers side by side take a fraction of the time and the memory that as many objects would.
 */
export class MappingTable {
  #fields = new Int32Array(FIELDS * 1024);
  #length = 0;

  get length(): number {
    return this.#length;
  }

  line(index: number): number {
    return this.#fields[index * FIELDS];
  }

  column(index: number): number {
    return this.#fields[index * FIELDS + 1];
  }

  hasSource(index: number): boolean {
    return this.sourceIndex(index) >= 0;
  }

  sourceIndex(index: number): number {
    return this.#fields[index * FIELDS + 2];
  }

  sourceLine(index: number): number {
    return this.#fields[index * FIELDS + 3];
  }

  sourceColumn(index: number): number {
    return this.#fields[index * FIELDS + 4];
  }

  nameIndex(index: number): number {
    return this.#fields[index * FIELDS + 5];
  }

  /** In any order; `sort` follows. */
  add(line: number, column: number, sourceIndex = NO_SOURCE, sourceLine = 0, sourceColumn = 0, nameIndex = 0): void {
    let at = this.#length++ * FIELDS;
    if (at === this.#fields.length) {
      const grown = new Int32Array(this.#fields.length * 2);
      grown.set(this.#fields);
      this.#fields = grown;
    }
    this.#fields[at++] = line;
    this.#fields[at++] = column;
    this.#fields[at++] = sourceIndex;
    this.#fields[at++] = sourceLine;
    this.#fields[at++] = sourceColumn;
    this.#fields[at] = nameIndex;
  }

  /** What stands at one place keeps its order. */
  sort(): void {
    let isSorted = true;
    for (let i = 1; i < this.#length && isSorted; i++) {
      isSorted = this.#comparePlaces(i - 1, i) <= 0;
    }
    if (isSorted) {
      this.#fields = this.#fields.slice(0, this.#length * FIELDS);
      return;
    }
    const order = Uint32Array.from({length: this.#length}, (_, index) => index);
    order.sort((a, b) => this.#comparePlaces(a, b) || a - b);
    const sorted = new Int32Array(this.#length * FIELDS);
    for (const [to, from] of order.entries()) {
      sorted.set(this.#fields.subarray(from * FIELDS, (from + 1) * FIELDS), to * FIELDS);
    }
    this.#fields = sorted;
  }

  #comparePlaces(a: number, b: number): number {
    return this.line(a) - this.line(b) || this.column(a) - this.column(b);
  }

  /** The last mapping at or before the place, or -1. */
  lastIndexAt(line: number, column: number): number {
    let low = 0;
    let high = this.#length;
    while (low < high) {
      const middle = (low + high) >>> 1;
      if (this.line(middle) < line || (this.line(middle) === line && this.column(middle) <= column)) {
        low = middle + 1;
      } else {
        high = middle;
      }
    }
    return low - 1;
  }
}
