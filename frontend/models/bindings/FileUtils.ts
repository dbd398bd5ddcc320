import type {OutputStream} from '#core/common/collections/StringOutputStream.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {isGzip, readPieces} from '#core/platform/readPieces.ts';
import {FileManager} from '#models/workspace/FileManager.ts';

/**
 * Reads a file as text into an output stream in chunks, and decompresses gzip files. It reads the next chunk only when
 * the output has processed the previous one, so a large file is never completely in memory.
 */
export class ChunkedFileReader {
  #file: Blob | null;
  readonly #fileSize: number;
  #loadedSize = 0;
  readonly #chunkSize: number;
  readonly #progressCallback?: (reader: ChunkedFileReader) => void;
  readonly #decoder = new TextDecoder();
  #isCanceled = false;
  #error: Error | null = null;

  /** Without a chunk size, the file is read in one piece. */
  constructor(file: Blob, chunkSize?: number, progressCallback?: (reader: ChunkedFileReader) => void) {
    this.#file = file;
    this.#fileSize = file.size;
    this.#chunkSize = chunkSize || Number.MAX_VALUE;
    this.#progressCallback = progressCallback;
  }

  /** Returns whether the whole file was written. In that case, closes the output. Can be called only once. */
  async read(output: OutputStream): Promise<boolean> {
    this.#progressCallback?.(this);
    const file = this.#file as Blob;
    const pieces = readPieces(file, this.#chunkSize);
    for (let isLast = false; !isLast; ) {
      let piece: Uint8Array | undefined;
      try {
        piece = (await pieces.next()).value;
      } catch (error) {
        this.#error = error instanceof Error ? error : new Error(String(error));
        return false;
      }
      if (this.#isCanceled) {
        return false;
      }
      if (!isGzip(file)) {
        this.#loadedSize += piece?.byteLength ?? 0;
      }
      isLast = !piece || this.#loadedSize === this.#fileSize;
      await output.write(this.#decoder.decode(piece, {stream: !isLast}), isLast);
      if (this.#isCanceled) {
        return false;
      }
      this.#progressCallback?.(this);
    }
    this.#file = null;
    await output.close();
    return true;
  }

  /** Nothing is written after the current chunk. */
  cancel(): void {
    this.#isCanceled = true;
  }

  /** In bytes. Always 0 for a compressed file, because its full length is unknown. */
  loadedSize(): number {
    return this.#loadedSize;
  }

  fileSize(): number {
    return this.#fileSize;
  }

  fileName(): string {
    return this.#file instanceof File ? this.#file.name : '';
  }

  error(): Error | null {
    return this.#error;
  }
}

/** Writes to a file that the user chooses. Its text is never completely in memory. */
export class FileOutputStream implements OutputStream {
  #fileName = '';
  /** Oldest first, which is the order in which the host confirms them. */
  #pendingWrites: Array<() => void> = [];
  #isClosed = false;
  readonly #listeners: EventDescriptor[] = [];

  /** False if the user didn't choose a file. */
  async open(fileName: string): Promise<boolean> {
    this.#isClosed = false;
    this.#pendingWrites = [];
    this.#fileName = fileName;
    const fileManager = FileManager.instance();
    const saved = await fileManager.save(fileName, '', true, false);
    if (saved) {
      this.#listeners.push(fileManager.addEventListener('AppendedToURL', ({data: url}) => this.#appended(url)));
    }
    return Boolean(saved);
  }

  /** Completes when the host has received the text. */
  write(data: string, _isLastChunk?: boolean): Promise<void> {
    return new Promise(resolve => {
      this.#pendingWrites.push(resolve);
      FileManager.instance().append(this.#fileName, data);
    });
  }

  /** Closes the file once everything has been written. */
  async close(): Promise<void> {
    this.#isClosed = true;
    this.#closeIfWritten();
  }

  #appended(url: string): void {
    if (url === this.#fileName) {
      this.#pendingWrites.shift()?.();
      this.#closeIfWritten();
    }
  }

  #closeIfWritten(): void {
    if (this.#isClosed && !this.#pendingWrites.length) {
      removeEventListeners(this.#listeners);
      FileManager.instance().close(this.#fileName);
    }
  }
}
