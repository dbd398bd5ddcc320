/**
 * Gathers the written chunks in memory, joined in the order of the writes; closing changes
 * nothing, and the text can be read at any time.
 */
export interface OutputStream {
  write(data: string, isLastChunk?: boolean): Promise<void>;
  close(): Promise<void>;
}

/** Collects what is written to it. */
export class StringOutputStream implements OutputStream {
  #data = '';

  async write(chunk: string): Promise<void> {
    this.#data += chunk;
  }

  async close(): Promise<void> {}

  data(): string {
    return this.#data;
  }
}
