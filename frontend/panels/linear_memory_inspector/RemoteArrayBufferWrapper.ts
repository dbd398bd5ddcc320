import type {RemoteArrayBuffer} from '#core/sdk/runtime/RemoteArrayBuffer.ts';

/** Bytes are read in windows of at least this size. */
const WINDOW_SIZE = 1000;

export class RemoteArrayBufferWrapper {
  readonly #buffer: RemoteArrayBuffer;

  constructor(buffer: RemoteArrayBuffer) {
    this.#buffer = buffer;
  }

  length(): number {
    return this.#buffer.byteLength();
  }

  /** The end is cut to the buffer's length. */
  async getRange(start: number, end: number): Promise<Uint8Array> {
    const cutEnd = Math.min(end, this.length());
    if (start < 0 || start > cutEnd) {
      console.error(`Requesting invalid range of memory: (${start}, ${end})`);
      return new Uint8Array();
    }
    return new Uint8Array((await this.#buffer.bytes(start, cutEnd)) ?? []);
  }

  /** A window around the address. */
  async getMemoryForAddress(address: number): Promise<{memory: Uint8Array; offset: number}> {
    const offset = Math.max(0, address - WINDOW_SIZE / 2);
    return {memory: await this.getRange(offset, offset + WINDOW_SIZE), offset};
  }

  /** A window that begins at the start and reaches at least to the end. */
  getMemoryRange(start: number, end: number): Promise<Uint8Array> {
    if (start < 0 || start > end || start >= this.length()) {
      throw new Error('Requested range is out of bounds.');
    }
    return this.getRange(start, Math.max(end, start + WINDOW_SIZE));
  }
}
