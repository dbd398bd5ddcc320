/** So many rows have elements at a time. */
const CHUNK_SIZE = 350;

/** A page that is busy may not answer at all. */
const MAX_WAIT_MS = 3000;

export interface ReadableRow {
  /** Draws the row and completes when it shows all that it ever will. */
  whenComplete(): Promise<void>;
  releaseElement(): void;
}

/**
 * Reads what many rows show, wherever the list is scrolled to. A row that has just been drawn doesn't know its original
 * files yet, nor what is in the elements of a page.
 */
export class RowReader {
  #isAnswered = true;

  /** Once the runtime has left a question open, all further rows are read as they are. */
  async read<Row extends ReadableRow>(rows: readonly Row[], textOf: (row: Row) => string): Promise<string> {
    const texts: string[] = [];
    for (let start = 0; start < rows.length; start += CHUNK_SIZE) {
      const chunk = rows.slice(start, start + CHUNK_SIZE);
      const complete = Promise.all(chunk.map(row => row.whenComplete())).then(() => true);
      if (this.#isAnswered) {
        this.#isAnswered = await Promise.race([complete, tooLate()]);
      }
      texts.push(...chunk.map(textOf));
      for (const row of chunk) {
        row.releaseElement();
      }
    }
    return texts.join('\n');
  }
}

function tooLate(): Promise<false> {
  return new Promise(resolve => setTimeout(() => resolve(false), MAX_WAIT_MS));
}
