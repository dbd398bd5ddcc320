import {readFileSync} from 'node:fs';
import {TemporaryFiles} from './TemporaryFiles.ts';

const MAX_FREE = 16;
/** After writing a file has failed, the next attempt waits until this much more data has arrived. */
const RETRY_BYTES = 64 << 20;

interface Segment {
  /** Undefined while the segment is in its file. */
  bytes?: Buffer;
  file?: string;
  used: number;
  /** How many entries of the segment are still kept. */
  entries: number;
}

/** Bytes that are kept in an `Archive`. They are reference-counted: the last `release` frees their space. */
export interface Archived {
  readonly segment: Segment;
  readonly start: number;
  readonly length: number;
  holders: number;
}

/**
 * Stores what apps have sent, without a limit: the newest data in memory up to a budget, the rest in files of a private
 * temporary folder. The folder is removed when the archive is closed or the process ends. Small entries share a
 * segment, which keeps the number of objects and files low. A segment's space is free again once none of its entries is
 * needed.
 */
export class Archive {
  readonly #budget: number;
  readonly #segmentSize: number;
  #limit: number;
  readonly #inMemory = new Set<Segment>();
  #memory = 0;
  /** The segment that takes the next small entry. */
  #open?: Segment;
  /** Memory of freed segments, which is reused first because allocating costs more than writing. */
  readonly #free: Buffer[] = [];
  readonly #files = new TemporaryFiles();
  #loaded?: {segment: Segment; bytes: Buffer};

  constructor(budget: number, segmentSize: number) {
    this.#budget = this.#limit = budget;
    this.#segmentSize = segmentSize;
  }

  add(bytes: Buffer): Archived {
    // A large entry goes straight to a file: in memory it would push most other entries out.
    const file = bytes.length > this.#budget / 8 ? this.#write(bytes) : undefined;
    if (file) {
      return {segment: {file, used: bytes.length, entries: 1}, start: 0, length: bytes.length, holders: 1};
    }
    const isLong = bytes.length > this.#segmentSize / 4;
    const segment = isLong ? this.#newSegment(bytes.length) : this.#segmentFor(bytes.length);
    const start = segment.used;
    bytes.copy(segment.bytes!, start);
    segment.used += bytes.length;
    segment.entries++;
    if (this.#memory > this.#limit) {
      this.#makeRoom();
    }
    return {segment, start, length: bytes.length, holders: 1};
  }

  /**
   * The stored bytes, or undefined if somebody has removed their file. They stay valid until the entry is released,
   * even while the segment moves to its file.
   */
  read({segment, start, length}: Archived): Buffer | undefined {
    return (segment.bytes ?? this.#load(segment))?.subarray(start, start + length);
  }

  retain(archived: Archived): void {
    archived.holders++;
  }

  release(archived: Archived): void {
    const {segment} = archived;
    if (--archived.holders === 0 && --segment.entries === 0 && segment !== this.#open) {
      this.#drop(segment);
    }
  }

  close(): void {
    this.#files.close();
  }

  #segmentFor(length: number): Segment {
    const open = this.#open;
    if (open && open.used + length <= this.#segmentSize) {
      return open;
    }
    this.#open = this.#newSegment(this.#segmentSize);
    if (open?.entries === 0) {
      this.#drop(open);
    }
    return this.#open;
  }

  #newSegment(size: number): Segment {
    const bytes = (size === this.#segmentSize && this.#free.pop()) || Buffer.allocUnsafeSlow(size);
    const segment = {bytes, used: 0, entries: 0};
    this.#inMemory.add(segment);
    this.#memory += size;
    return segment;
  }

  #drop(segment: Segment): void {
    const {bytes} = segment;
    if (bytes) {
      this.#leaveMemory(segment);
      if (bytes.length === this.#segmentSize && this.#free.length < MAX_FREE) {
        this.#free.push(bytes);
      }
    } else if (segment.file) {
      this.#files.remove(segment.file);
    }
  }

  #leaveMemory(segment: Segment): void {
    this.#inMemory.delete(segment);
    this.#memory -= segment.bytes!.length;
    segment.bytes = undefined;
  }

  #makeRoom(): void {
    this.#limit = this.#budget;
    for (const segment of this.#inMemory) {
      if (this.#memory <= this.#budget) {
        return;
      }
      if (segment === this.#open) {
        continue;
      }
      segment.file = this.#write(segment.bytes!.subarray(0, segment.used));
      if (!segment.file) {
        this.#limit = this.#memory + RETRY_BYTES; // Better too much memory than lost data.
        return;
      }
      this.#leaveMemory(segment);
    }
  }

  #load(segment: Segment): Buffer | undefined {
    if (this.#loaded?.segment === segment) {
      return this.#loaded.bytes;
    }
    try {
      const bytes = readFileSync(segment.file!);
      if (bytes.length !== segment.used) {
        throw new Error(`${segment.file} has been changed`);
      }
      if (bytes.length <= this.#segmentSize) {
        this.#loaded = {segment, bytes}; // Neighbouring entries are often read next.
      }
      return bytes;
    } catch (error) {
      console.warn('[server] unable to read received data from its temporary file', error);
      return undefined;
    }
  }

  /** Returns the path of the new file, or undefined if it could not be written. */
  #write(bytes: Buffer): string | undefined {
    try {
      return this.#files.write(bytes);
    } catch (error) {
      console.warn('[server] unable to move received data to a temporary file', error);
      return undefined;
    }
  }
}
