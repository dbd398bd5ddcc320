import {type EventDescriptor, removeEventListeners} from '#core/common/EventTarget.ts';
import type {OutputStream} from '#core/common/StringOutputStream.ts';
import {FileManager} from '#models/workspace/FileManager.ts';

interface Piece {
  bytes: BufferSource;
  isLast: boolean;
}

/**
 * Reads a file as text into an output stream, a chunk at a time; what is compressed by gzip is read through. The next
 * chunk is read only when the output has taken the one before, so a large file never lies in memory as a whole.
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

  /** Without a chunk size the file is read in one piece. */
  constructor(file: Blob, chunkSize?: number, progressCallback?: (reader: ChunkedFileReader) => void) {
    this.#file = file;
    this.#fileSize = file.size;
    this.#chunkSize = chunkSize || Number.MAX_VALUE;
    this.#progressCallback = progressCallback;
  }

  /** Answers whether the whole file was written; if so, the output is closed. For one call only. */
  async read(output: OutputStream): Promise<boolean> {
    this.#progressCallback?.(this);
    const nextPiece = this.#file?.type.endsWith('gzip') ? this.#decompress(this.#file) : () => this.#readChunk();
    for (let isLast = false; !isLast; ) {
      let piece: Piece;
      try {
        piece = await nextPiece();
      } catch (error) {
        this.#error = error instanceof Error ? error : new Error(String(error));
        return false;
      }
      if (this.#isCanceled) {
        return false;
      }
      isLast = piece.isLast;
      await output.write(this.#decoder.decode(piece.bytes, {stream: !isLast}), isLast);
      if (this.#isCanceled) {
        return false;
      }
      this.#progressCallback?.(this);
    }
    this.#file = null;
    await output.close();
    return true;
  }

  async #readChunk(): Promise<Piece> {
    const end = Math.min(this.#fileSize, this.#loadedSize + this.#chunkSize);
    const bytes = await (this.#file as Blob).slice(this.#loadedSize, end).arrayBuffer();
    this.#loadedSize += bytes.byteLength;
    return {bytes, isLast: this.#loadedSize === this.#fileSize};
  }

  #decompress(file: Blob): () => Promise<Piece> {
    const reader = file.stream().pipeThrough(new DecompressionStream('gzip')).getReader();
    return async () => {
      const {value, done} = await reader.read();
      return {bytes: value ?? new Uint8Array(), isLast: done};
    };
  }

  /** Nothing is written after the chunk that is under way. */
  cancel(): void {
    this.#isCanceled = true;
  }

  /** In bytes; 0 throughout for a compressed file, whose full length is not known. */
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

/** Writes into a file that the user chooses, without ever holding all of its text. */
export class FileOutputStream implements OutputStream {
  #fileName = '';
  /** The oldest first, as the host confirms them. */
  #pendingWrites: Array<() => void> = [];
  #isClosed = false;
  readonly #listeners: EventDescriptor[] = [];

  /** False when the user chose no file. */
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

  /** Completes when the host has taken the text. */
  write(data: string, _isLastChunk?: boolean): Promise<void> {
    return new Promise(resolve => {
      this.#pendingWrites.push(resolve);
      FileManager.instance().append(this.#fileName, data);
    });
  }

  /** The file is closed once all has been written. */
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
