/** Unsigned 32-bit numbers. There may be more of them than fit into one allocation. */
export interface BigUint32Array {
  readonly length: number;
  getValue(index: number): number;
  setValue(index: number, value: number): void;
  /** The underlying array. Throws if there is more than one. */
  asUint32ArrayOrFail(): Uint32Array;
  /** The values as a plain array. Throws if they are not stored as one. */
  asArrayOrFail(): number[];
}

/** Writing to the position after the last value appends a value. */
export type ExpandableBigUint32Array = BigUint32Array;

/** An array of this many zeros. `maxChunkLength` limits the size of a single allocation. */
export function createFixedBigUint32Array(length: number, maxChunkLength?: number): BigUint32Array {
  try {
    if (maxChunkLength !== undefined && length > maxChunkLength) {
      throw new RangeError('Too many values for one chunk');
    }
    return new ContiguousUint32Array(length);
  } catch {
    return new ChunkedUint32Array(length, maxChunkLength);
  }
}

export function createExpandableBigUint32Array(): ExpandableBigUint32Array {
  return new GrowingUint32Array();
}

class ContiguousUint32Array implements BigUint32Array {
  readonly #values: Uint32Array;

  constructor(length: number) {
    this.#values = new Uint32Array(length);
  }

  get length(): number {
    return this.#values.length;
  }

  getValue(index: number): number {
    return this.#values[index];
  }

  setValue(index: number, value: number): void {
    this.#values[index] = value;
  }

  asUint32ArrayOrFail(): Uint32Array {
    return this.#values;
  }

  asArrayOrFail(): number[] {
    throw new Error('Not an array');
  }
}

class GrowingUint32Array implements BigUint32Array {
  readonly #values: number[] = [];

  get length(): number {
    return this.#values.length;
  }

  getValue(index: number): number {
    return this.#values[index];
  }

  setValue(index: number, value: number): void {
    this.#values[index] = value;
  }

  asUint32ArrayOrFail(): Uint32Array {
    throw new Error('Not a Uint32Array');
  }

  asArrayOrFail(): number[] {
    return this.#values;
  }
}

const SMALLEST_FAILING_CHUNK = 1_000_000;

export class ChunkedUint32Array implements BigUint32Array {
  readonly length: number;
  readonly #chunkLength: number;
  readonly #chunks: Uint32Array[];

  constructor(length: number, maxChunkLength?: number) {
    for (let chunkCount = 2; ; chunkCount *= 2) {
      const chunkLength = Math.ceil(length / chunkCount);
      try {
        if (maxChunkLength !== undefined && chunkLength > maxChunkLength) {
          throw new RangeError(`Chunks of ${chunkLength} values exceed the maximum of ${maxChunkLength}`);
        }
        this.#chunks = Array.from({length: chunkCount}, () => new Uint32Array(chunkLength));
        this.#chunkLength = chunkLength;
        this.length = length;
        return;
      } catch (error) {
        if (chunkLength < SMALLEST_FAILING_CHUNK) {
          throw error;
        }
      }
    }
  }

  /** Positions outside the array are undefined, as with any array. */
  getValue(index: number): number {
    if (!(index >= 0 && index < this.length)) {
      return undefined as unknown as number;
    }
    return this.#chunks[Math.floor(index / this.#chunkLength)][index % this.#chunkLength];
  }

  setValue(index: number, value: number): void {
    if (index >= 0 && index < this.length) {
      this.#chunks[Math.floor(index / this.#chunkLength)][index % this.#chunkLength] = value;
    }
  }

  asUint32ArrayOrFail(): Uint32Array {
    throw new Error('Not a Uint32Array');
  }

  asArrayOrFail(): number[] {
    throw new Error('Not an array');
  }
}

/** One bit for each index. Its `buffer` can be sent to another thread and be wrapped again there. */
export interface BitVector {
  readonly buffer: ArrayBuffer;
  getBit(index: number): boolean;
  setBit(index: number): void;
  clearBit(index: number): void;
  /** The nearest set bit before the index, or -1. */
  previous(index: number): number;
}

export function createBitVector(lengthOrBuffer: number | ArrayBuffer): BitVector {
  const buffer = typeof lengthOrBuffer === 'number' ? new ArrayBuffer(Math.ceil(lengthOrBuffer / 8)) : lengthOrBuffer;
  return new ByteBitVector(buffer);
}

class ByteBitVector implements BitVector {
  readonly buffer: ArrayBuffer;
  readonly #bytes: Uint8Array;

  constructor(buffer: ArrayBuffer) {
    this.buffer = buffer;
    this.#bytes = new Uint8Array(buffer);
  }

  getBit(index: number): boolean {
    return (this.#bytes[index >> 3] & (1 << (index & 7))) !== 0;
  }

  setBit(index: number): void {
    this.#bytes[index >> 3] |= 1 << (index & 7);
  }

  clearBit(index: number): void {
    this.#bytes[index >> 3] &= ~(1 << (index & 7));
  }

  previous(index: number): number {
    for (let byte = index >> 3, bits = this.#bytes[byte] & ((1 << (index & 7)) - 1); ; bits = this.#bytes[byte]) {
      if (bits) {
        return byte * 8 + 31 - Math.clz32(bits);
      }
      if (--byte < 0) {
        return -1;
      }
    }
  }
}
