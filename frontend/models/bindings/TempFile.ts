import type {OutputStream} from '#core/common/collections/StringOutputStream.ts';
import {Console} from '#core/common/events/Console.ts';
import {ChunkedFileReader} from './FileUtils.ts';

const COPY_CHUNK_SIZE = 10_000_000;

/** A text that may become too long for a single string. */
export class TempFile {
  #content: Blob | null = null;

  write(pieces: readonly string[]): void {
    this.#content = new Blob(this.#content ? [this.#content, ...pieces] : [...pieces], {type: 'text/plain'});
  }

  read(): Promise<string | null> {
    return this.readRange();
  }

  /** Decodes the text in this range of bytes. If that fails, reports the error and returns null. */
  async readRange(startOffset?: number, endOffset?: number): Promise<string | null> {
    if (!this.#content) {
      Console.instance().error('Attempt to read a temp file that was never written');
      return '';
    }
    try {
      return await this.#content.slice(startOffset, endOffset).text();
    } catch (error) {
      Console.instance().error(`Failed to read from temp file: ${error instanceof Error ? error.message : error}`);
      return null;
    }
  }

  /** In bytes. */
  size(): number {
    return this.#content?.size ?? 0;
  }

  /** Closes the output at the end. Returns the error if copying failed. */
  async copyToOutputStream(
    outputStream: OutputStream,
    progress?: (reader: ChunkedFileReader) => void,
  ): Promise<Error | null> {
    if (!this.#content) {
      await outputStream.close();
      return null;
    }
    const reader = new ChunkedFileReader(this.#content, COPY_CHUNK_SIZE, progress);
    return (await reader.read(outputStream)) ? null : reader.error();
  }

  remove(): void {
    this.#content = null;
  }
}
