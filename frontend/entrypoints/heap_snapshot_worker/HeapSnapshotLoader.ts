import {readPieces} from '#core/platform/readPieces.ts';
import {type BigUint32Array, createFixedBigUint32Array} from '#core/platform/TypedArrayUtilities.ts';
import type {ProgressText} from '#models/heap_snapshot_model/progressTexts.ts';
import type {GraphShape} from './dominators.ts';
import {readGraphShape} from './graphShape.ts';
import {type EventSender, HeapSnapshotProgress} from './HeapSnapshotProgress.ts';
import {JSHeapSnapshot} from './JSHeapSnapshot.ts';
import type {Profile, SnapshotInfo, TraceTree} from './Profile.ts';
import {release} from './release.ts';
import type {StepMessage} from './SecondaryInitManager.ts';

const ZERO = 0x30;
const QUOTE = 0x22;
const BACKSLASH = 0x5c;
const OPENING_BRACKET = 0x5b;
const CLOSING_BRACKET = 0x5d;
const OPENING_BRACE = 0x7b;
const CLOSING_BRACE = 0x7d;

const PIECE_LENGTH = 1_000_000;

type NumberSink = Pick<BigUint32Array, 'setValue'>;

/** For lists whose length the file doesn't announce. Locations can be as many as nodes, too many for a plain array. */
class GrowingList implements NumberSink {
  values = new Uint32Array(1024);

  setValue(index: number, value: number): void {
    if (index === this.values.length) {
      const full = this.values;
      this.values = new Uint32Array(index * 2);
      this.values.set(full);
      release(full);
    }
    this.values[index] = value;
  }
}

/** Reads a list of numbers into a sink. A number may continue in the next piece. */
class NumberScanner {
  count = 0;
  readonly #sink: NumberSink;
  #value = 0;
  #inNumber = false;

  constructor(sink: NumberSink) {
    this.#sink = sink;
  }

  /** The position behind the closing bracket, or -1 when the list goes on. */
  scan(bytes: Uint8Array): number {
    const sink = this.#sink;
    let count = this.count;
    let value = this.#value;
    let inNumber = this.#inNumber;
    let end = -1;
    for (let i = 0; i < bytes.length; i++) {
      const digit = bytes[i] - ZERO;
      if (digit >= 0 && digit <= 9) {
        value = (Math.imul(value, 10) + digit) | 0;
        inNumber = true;
        continue;
      }
      if (inNumber) {
        sink.setValue(count++, value);
        value = 0;
        inNumber = false;
      }
      if (bytes[i] === CLOSING_BRACKET) {
        end = i + 1;
        break;
      }
    }
    this.count = count;
    this.#value = value;
    this.#inNumber = inNumber;
    return end;
  }
}

/** Follows the strings and brackets of a value through its pieces. */
class ValueScanner {
  /** Behind the last string that is complete in the current piece, or 0. */
  lastStringEnd = 0;
  #openBrackets: number;
  #inString = false;
  #isEscaped = false;

  constructor(openBrackets = 0) {
    this.#openBrackets = openBrackets;
  }

  /** The position behind the last closing bracket, or -1 when the value goes on. */
  scan(bytes: Uint8Array): number {
    this.lastStringEnd = 0;
    let inString = this.#inString;
    let i = this.#isEscaped ? 1 : 0;
    for (; i < bytes.length; i++) {
      const code = bytes[i];
      if (code === BACKSLASH) {
        i++;
      } else if (code === QUOTE) {
        inString = !inString;
        this.lastStringEnd = inString ? this.lastStringEnd : i + 1;
      } else if (!inString && (code === OPENING_BRACKET || code === OPENING_BRACE)) {
        this.#openBrackets++;
      } else if (!inString && (code === CLOSING_BRACKET || code === CLOSING_BRACE) && --this.#openBrackets <= 0) {
        return i + 1;
      }
    }
    this.#inString = inString;
    this.#isEscaped = i > bytes.length;
    return -1;
  }
}

/** Parses a snapshot file while it arrives. It is never held as a whole. */
export class HeapSnapshotLoader {
  readonly parsingComplete: Promise<void>;
  readonly #graphShape: Promise<GraphShape>;
  readonly #progress: HeapSnapshotProgress;
  readonly #pieces = this.#receivePieces();
  /** Received, but not consumed yet. Valid until the next piece is requested. */
  #bytes: Uint8Array = new Uint8Array();
  #chunks: Array<string | Blob> = [];
  #wakeParser: (() => void) | null = null;
  #isClosed = false;
  #hasEnded = false;
  #profile: Profile | null = null;

  constructor(dispatcher?: EventSender) {
    this.#progress = new HeapSnapshotProgress(dispatcher);
    this.#graphShape = this.#readGraph();
    this.parsingComplete = this.#graphShape.then(() => this.#readDetails());
    // A failure is reported by `buildSnapshot`. Until then, further chunks are dropped.
    void this.parsingComplete
      .catch(() => undefined)
      .then(() => {
        this.#hasEnded = true;
        this.#chunks = [];
        this.#bytes = new Uint8Array();
      });
  }

  /** Takes the next part of the text, or a whole file. */
  write(chunk: string | Blob): void {
    if (!this.#hasEnded) {
      this.#chunks.push(chunk);
      this.#wakeParser?.();
    }
  }

  close(): void {
    this.#isClosed = true;
    this.#wakeParser?.();
  }

  dispose(): void {
    this.#profile = null;
  }

  /** The other end of `secondWorker` belongs to a `SecondaryInitManager`. */
  async buildSnapshot(secondWorker: MessagePort): Promise<JSHeapSnapshot> {
    // The second worker begins while the rest of the file is read.
    const shape = await this.#graphShape;
    const message: StepMessage = {step: 1, args: shape};
    secondWorker.postMessage(message, [shape.edgeToNodeOrdinals.buffer, shape.firstEdgeIndexes.buffer]);
    await this.parsingComplete;
    if (!this.#profile) {
      throw new Error('The loader was disposed');
    }
    this.#progress.updateStatus('Processing snapshot…');
    const snapshot = new JSHeapSnapshot(this.#profile, this.#progress);
    this.dispose();
    await snapshot.initialize(secondWorker);
    return snapshot;
  }

  async #readGraph(): Promise<GraphShape> {
    await this.#skipThrough('"snapshot"', 'Snapshot token not found');
    this.#progress.updateStatus('Loading snapshot info…');
    const snapshot = await this.#readSnapshotInfo();
    const {meta, node_count, edge_count} = snapshot;
    const nodes = await this.#readFixedList('nodes', 'Loading nodes… {PH1}%', meta.node_fields.length * node_count);
    const edges = await this.#readFixedList('edges', 'Loading edges… {PH1}%', meta.edge_fields.length * edge_count);
    this.#progress.updateStatus('Building edge indexes…');
    const shape = readGraphShape({snapshot, nodes, edges});
    const firstEdgeIndexes = shape.firstEdgeIndexes.slice();
    this.#profile = {snapshot, nodes, edges, firstEdgeIndexes, locations: new Uint32Array(), strings: []};
    return shape;
  }

  async #readDetails(): Promise<void> {
    const profile = this.#profile as Profile;
    const {meta, trace_function_count} = profile.snapshot;
    if (trace_function_count) {
      const length = meta.trace_function_info_fields.length * trace_function_count;
      const infos = await this.#readFixedList('trace_function_infos', 'Loading allocation traces… {PH1}%', length);
      profile.trace_function_infos = infos.asUint32ArrayOrFail();
      await this.#skipThrough('"trace_tree"');
      profile.trace_tree = (await this.#readValue('trace_tree')) as TraceTree;
    }
    if (meta.sample_fields) {
      profile.samples = await this.#readOpenList('samples', 'Loading samples…');
    }
    if (meta.location_fields) {
      profile.locations = await this.#readOpenList('locations', 'Loading locations…');
    }
    profile.strings = await this.#readStrings();
  }

  async *#receivePieces(): AsyncGenerator<Uint8Array, undefined> {
    const encoder = new TextEncoder();
    let text = '';
    while (this.#chunks.length || !this.#isClosed) {
      const chunk = this.#chunks.shift();
      if (chunk instanceof Blob) {
        yield* readPieces(chunk, PIECE_LENGTH);
      } else if (chunk !== undefined) {
        text += chunk;
        // The second half of a character may be in the next chunk.
        const isSplit = (text.charCodeAt(text.length - 1) & 0xfc00) === 0xd800;
        const end = text.length - (isSplit ? 1 : 0);
        yield encoder.encode(text.slice(0, end));
        text = text.slice(end);
      } else {
        await new Promise<void>(resolve => {
          this.#wakeParser = resolve;
        });
        this.#wakeParser = null;
      }
    }
  }

  /** Replaces the current piece. Fails with the message when the input has ended. */
  async #nextPiece(failure: string): Promise<void> {
    const {value} = await this.#pieces.next();
    if (!value) {
      throw new Error(failure);
    }
    this.#bytes = value;
  }

  async #skipThrough(token: string, failure = `The snapshot ends before ${token}`): Promise<void> {
    for (let matched = 0; ; await this.#nextPiece(failure)) {
      for (let i = 0; i < this.#bytes.length; i++) {
        const code = this.#bytes[i];
        // Within a token its first character only repeats at the end, so no shorter match can be under way.
        matched = code === token.charCodeAt(matched) ? matched + 1 : Number(code === token.charCodeAt(0));
        if (matched === token.length) {
          this.#bytes = this.#bytes.subarray(i + 1);
          return;
        }
      }
    }
  }

  /** The value of a key that was just skipped, which must be an object or a list. */
  async #readValue(key: string): Promise<unknown> {
    await this.#skipThrough(':');
    const scanner = new ValueScanner();
    const decoder = new TextDecoder();
    let json = '';
    for (;;) {
      const end = scanner.scan(this.#bytes);
      if (end >= 0) {
        json += decoder.decode(this.#bytes.subarray(0, end));
        this.#bytes = this.#bytes.subarray(end);
        return JSON.parse(json);
      }
      json += decoder.decode(this.#bytes, {stream: true});
      await this.#nextPiece(`The snapshot ends inside "${key}"`);
    }
  }

  async #readSnapshotInfo(): Promise<SnapshotInfo> {
    const info = (await this.#readValue('snapshot')) as Partial<SnapshotInfo>;
    const hasCounts = [info.node_count, info.edge_count].every(count => Number.isInteger(count) && Number(count) >= 0);
    if (!hasCounts || !Array.isArray(info.meta?.node_fields) || !Array.isArray(info.meta.edge_fields)) {
      throw new Error('The snapshot does not describe its nodes and edges');
    }
    return info as SnapshotInfo;
  }

  async #readFixedList(key: string, status: ProgressText, length: number): Promise<BigUint32Array> {
    const list = createFixedBigUint32Array(length);
    await this.#readNumbers(key, list, count => this.#progress.updateProgress(status, count, length));
    return list;
  }

  async #readOpenList(key: string, status: ProgressText): Promise<Uint32Array> {
    const list = new GrowingList();
    const count = await this.#readNumbers(key, list, () => this.#progress.updateStatus(status));
    return list.values.subarray(0, count);
  }

  async #readNumbers(key: string, sink: NumberSink, reportProgress: (count: number) => void): Promise<number> {
    await this.#skipThrough(`"${key}"`);
    await this.#skipThrough('[');
    const scanner = new NumberScanner(sink);
    for (;;) {
      const end = scanner.scan(this.#bytes);
      if (end >= 0) {
        this.#bytes = this.#bytes.subarray(end);
        return scanner.count;
      }
      reportProgress(scanner.count);
      await this.#nextPiece(`The snapshot ends inside "${key}"`);
    }
  }

  /** Parses the strings in batches, so that their text may be longer than one string can be. */
  async #readStrings(): Promise<string[]> {
    this.#progress.updateStatus('Loading strings…');
    await this.#skipThrough('"strings"');
    await this.#skipThrough('[');
    const strings: string[] = [];
    const scanner = new ValueScanner(1);
    const decoder = new TextDecoder();
    let unparsed = '';
    for (;;) {
      const end = scanner.scan(this.#bytes);
      const batchEnd = end < 0 ? scanner.lastStringEnd : end - 1;
      unparsed += decoder.decode(this.#bytes.subarray(0, batchEnd), {stream: true});
      if (batchEnd) {
        // Later batches begin with a comma, which needs a value before it.
        const skipped = strings.length ? 1 : 0;
        const batch: unknown[] = JSON.parse(`[${skipped ? '""' : ''}${unparsed}]`);
        for (let index = skipped; index < batch.length; index++) {
          strings.push(String(batch[index]));
        }
        unparsed = '';
      }
      if (end >= 0) {
        this.#progress.updateStatus('Parsing strings…');
        return strings;
      }
      unparsed += decoder.decode(this.#bytes.subarray(batchEnd), {stream: true});
      await this.#nextPiece('Incomplete JSON');
    }
  }
}
