import {mkdtempSync, readFileSync, rmSync, writeFileSync} from 'node:fs';
import {tmpdir} from 'node:os';
import {join} from 'node:path';

const SEGMENT_BYTES = 1 << 20;
/** Longer entries get a segment of their own. */
const LONG = SEGMENT_BYTES / 4;
const MAX_FREE = 16;

interface Segment {
  id: number;
  /** None while the segment lies in its file. */
  bytes?: Buffer;
  used: number;
  /** How many entries of the segment are still kept. */
  entries: number;
}

/** Bytes kept in an `Archive`. They start with one holder; the last one to `release` them gives the room back. */
export interface Archived {
  readonly segment: Segment;
  readonly start: number;
  readonly length: number;
  holders: number;
}

/**
 * Keeps what apps sent, however much it is: the newest in memory up to a budget, the rest in files of a private temporary
 * folder, which goes when the archive is closed or the process ends. Entries lie in segments of 1 MB, so that many small
 * ones cost few objects and few files.
 */
export class Archive {
  readonly #budget: number;
  #limit: number;
  readonly #inMemory = new Set<Segment>();
  #memory = 0;
  /** The segment that takes the next small entry. */
  #open?: Segment;
  /** Memory of former segments. It is used again first: fresh memory costs more than what is written into it. */
  readonly #free: Buffer[] = [];
  #lastId = 0;
  #folder?: string;
  #loaded?: {segment: Segment; bytes: Buffer};

  constructor(budget: number) {
    this.#budget = this.#limit = budget;
  }

  add(bytes: Buffer): Archived {
    const segment = bytes.length > LONG ? this.#newSegment(bytes.length) : this.#segmentFor(bytes.length);
    const start = segment.used;
    bytes.copy(segment.bytes!, start);
    segment.used += bytes.length;
    segment.entries++;
    if (this.#memory > this.#limit) {
      this.#makeRoom();
    }
    return {segment, start, length: bytes.length, holders: 1};
  }

  /** The bytes as they lie here. They are good until the entry is released, also while the segment moves to its file. */
  read({segment, start, length}: Archived): Buffer {
    return (segment.bytes ?? this.#load(segment)).subarray(start, start + length);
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
    process.off('exit', this.#removeFolder);
    this.#removeFolder();
  }

  #segmentFor(length: number): Segment {
    const open = this.#open;
    if (open && open.used + length <= SEGMENT_BYTES) {
      return open;
    }
    this.#open = this.#newSegment(SEGMENT_BYTES);
    if (open?.entries === 0) {
      this.#drop(open);
    }
    return this.#open;
  }

  #newSegment(size: number): Segment {
    const bytes = (size === SEGMENT_BYTES && this.#free.pop()) || Buffer.allocUnsafeSlow(size);
    const segment = {id: ++this.#lastId, bytes, used: 0, entries: 0};
    this.#inMemory.add(segment);
    this.#memory += size;
    return segment;
  }

  #drop(segment: Segment): void {
    const {bytes} = segment;
    if (bytes) {
      this.#leaveMemory(segment);
      if (bytes.length === SEGMENT_BYTES && this.#free.length < MAX_FREE) {
        this.#free.push(bytes);
      }
    } else {
      rmSync(this.#file(segment), {force: true});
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
      try {
        writeFileSync(this.#file(segment), segment.bytes!.subarray(0, segment.used), {mode: 0o600});
      } catch (error) {
        console.warn('[server] unable to move received data to a temporary file', error);
        this.#limit = this.#memory + 64 * SEGMENT_BYTES; // Better too much memory than lost data; tried again later.
        return;
      }
      this.#leaveMemory(segment);
    }
  }

  #load(segment: Segment): Buffer {
    if (this.#loaded?.segment !== segment) {
      this.#loaded = {segment, bytes: readFileSync(this.#file(segment))};
    }
    return this.#loaded.bytes;
  }

  #file(segment: Segment): string {
    if (!this.#folder) {
      this.#folder = mkdtempSync(join(tmpdir(), 'nvra-rorezuvu-'));
      process.on('exit', this.#removeFolder);
    }
    return join(this.#folder, String(segment.id));
  }

  readonly #removeFolder = () => {
    if (this.#folder) {
      rmSync(this.#folder, {recursive: true, force: true});
      this.#folder = undefined;
    }
  };
}
