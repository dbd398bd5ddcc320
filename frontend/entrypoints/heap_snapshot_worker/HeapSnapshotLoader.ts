import {type BigUint32Array, createFixedBigUint32Array} from '#core/platform/TypedArrayUtilities.ts';
import type {ProgressText} from '#models/heap_snapshot_model/progressTexts.ts';
import {BalancedJSONTokenizer} from '#models/text_utils/BalancedJSONTokenizer.ts';
import {type EventSender, HeapSnapshotProgress} from './HeapSnapshotProgress.ts';
import {JSHeapSnapshot} from './JSHeapSnapshot.ts';
import type {Profile, SnapshotInfo, TraceTree} from './Profile.ts';
import {release} from './release.ts';

const ZERO = 0x30;
const QUOTE = 0x22;
const BACKSLASH = 0x5c;
const CLOSING_BRACKET = 0x5d;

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

/** Scans the digits of a list into a sink. A number may continue in the next piece of text. */
class NumberScanner {
  count = 0;
  readonly #sink: NumberSink;
  #value = 0;
  #inNumber = false;

  constructor(sink: NumberSink) {
    this.#sink = sink;
  }

  /** The position behind the closing bracket, or -1 when the list goes on. */
  scan(text: string): number {
    const sink = this.#sink;
    let count = this.count;
    let value = this.#value;
    let inNumber = this.#inNumber;
    let end = -1;
    for (let i = 0; i < text.length; i++) {
      const code = text.charCodeAt(i);
      const digit = code - ZERO;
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
      if (code === CLOSING_BRACKET) {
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

/** Parses a list of strings in batches, so that its text may be longer than one string can be. */
class StringListParser {
  readonly strings: string[] = [];
  isComplete = false;
  #unparsed = '';
  #inString = false;
  #isEscaped = false;

  write(text: string): void {
    let inString = this.#inString;
    /** Behind the last string that is complete, or before the closing bracket. */
    let end = -1;
    let i = this.#isEscaped ? 1 : 0;
    for (; i < text.length && !this.isComplete; i++) {
      const code = text.charCodeAt(i);
      if (code === QUOTE) {
        inString = !inString;
        end = inString ? end : i + 1;
      } else if (code === BACKSLASH) {
        i++;
      } else if (code === CLOSING_BRACKET && !inString) {
        this.isComplete = true;
        end = i;
      }
    }
    this.#inString = inString;
    this.#isEscaped = i > text.length;
    if (end < 0) {
      this.#unparsed += text;
      return;
    }
    // Later batches begin with a comma, which needs a value before it.
    const skipped = this.strings.length ? 1 : 0;
    const batch: unknown[] = JSON.parse(`[${skipped ? '""' : ''}${this.#unparsed}${text.slice(0, end)}]`);
    for (let index = skipped; index < batch.length; index++) {
      this.strings.push(String(batch[index]));
    }
    this.#unparsed = text.slice(end);
  }
}

/** Parses a snapshot file while its chunks arrive. The text is never held as a whole. */
export class HeapSnapshotLoader {
  readonly parsingComplete: Promise<void>;
  readonly #progress: HeapSnapshotProgress;
  #chunks: string[] = [];
  #wakeParser: (() => void) | null = null;
  #isClosed = false;
  #hasEnded = false;
  /** Received, but not consumed yet. */
  #text = '';
  #profile: Profile | null = null;

  constructor(dispatcher?: EventSender) {
    this.#progress = new HeapSnapshotProgress(dispatcher);
    this.parsingComplete = this.#parse();
    // A failure is reported by `buildSnapshot`. Until then, further chunks are dropped.
    void this.parsingComplete
      .catch(() => undefined)
      .then(() => {
        this.#hasEnded = true;
        this.#chunks = [];
        this.#text = '';
      });
  }

  write(chunk: string): void {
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
    this.#text = '';
    this.#profile = null;
  }

  /** The other end of `secondWorker` belongs to a `SecondaryInitManager`. */
  async buildSnapshot(secondWorker: MessagePort): Promise<JSHeapSnapshot> {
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

  async #parse(): Promise<void> {
    await this.#skipThrough('"snapshot"', 'Snapshot token not found');
    this.#progress.updateStatus('Loading snapshot info…');
    const snapshot = await this.#readSnapshotInfo();
    const {meta, node_count, edge_count, trace_function_count} = snapshot;

    const nodes = await this.#readFixedList('nodes', 'Loading nodes… {PH1}%', meta.node_fields.length * node_count);
    const edges = await this.#readFixedList('edges', 'Loading edges… {PH1}%', meta.edge_fields.length * edge_count);
    const profile: Profile = {snapshot, nodes, edges, locations: new Uint32Array(), strings: []};
    if (trace_function_count) {
      const length = meta.trace_function_info_fields.length * trace_function_count;
      const infos = await this.#readFixedList('trace_function_infos', 'Loading allocation traces… {PH1}%', length);
      profile.trace_function_infos = infos.asUint32ArrayOrFail();
      profile.trace_tree = await this.#readTraceTree();
    }
    if (meta.sample_fields) {
      profile.samples = await this.#readOpenList('samples', 'Loading samples…');
    }
    if (meta.location_fields) {
      profile.locations = await this.#readOpenList('locations', 'Loading locations…');
    }
    profile.strings = await this.#readStrings();
    this.#profile = profile;
  }

  /** Fails with the message when the input has ended. */
  async #nextChunk(failure: string): Promise<string> {
    while (!this.#chunks.length) {
      if (this.#isClosed) {
        throw new Error(failure);
      }
      await new Promise<void>(resolve => {
        this.#wakeParser = resolve;
      });
      this.#wakeParser = null;
    }
    return this.#chunks.shift() as string;
  }

  async #skipThrough(token: string, failure = `The snapshot ends before ${token}`): Promise<void> {
    for (;;) {
      const position = this.#text.indexOf(token);
      if (position >= 0) {
        this.#text = this.#text.slice(position + token.length);
        return;
      }
      const mayBeginToken = this.#text.slice(Math.max(0, this.#text.length - token.length + 1));
      this.#text = mayBeginToken + (await this.#nextChunk(failure));
    }
  }

  async #readSnapshotInfo(): Promise<SnapshotInfo> {
    await this.#skipThrough(':');
    let json = '';
    const tokenizer = new BalancedJSONTokenizer(balanced => {
      json = balanced;
    });
    for (let text = this.#text; tokenizer.write(text) && !json; ) {
      text = await this.#nextChunk('The snapshot ends inside its description');
    }
    this.#text = tokenizer.remainder();
    const info: Partial<SnapshotInfo> = JSON.parse(json);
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
      const end = scanner.scan(this.#text);
      if (end >= 0) {
        this.#text = this.#text.slice(end);
        return scanner.count;
      }
      this.#text = '';
      reportProgress(scanner.count);
      this.#text = await this.#nextChunk(`The snapshot ends inside "${key}"`);
    }
  }

  /** The tree holds numbers only, so the next quotation mark opens the key behind it. */
  async #readTraceTree(): Promise<TraceTree> {
    await this.#skipThrough(':');
    let tree = '';
    while (!this.#text.includes('"')) {
      tree += this.#text;
      this.#text = await this.#nextChunk('The snapshot ends inside "trace_tree"');
    }
    const nextKey = this.#text.indexOf('"');
    tree += this.#text.slice(0, nextKey);
    this.#text = this.#text.slice(nextKey);
    return JSON.parse(tree.slice(tree.indexOf('['), tree.lastIndexOf(']') + 1));
  }

  async #readStrings(): Promise<string[]> {
    this.#progress.updateStatus('Loading strings…');
    await this.#skipThrough('"strings"');
    await this.#skipThrough('[');
    const parser = new StringListParser();
    parser.write(this.#text);
    this.#text = '';
    while (!parser.isComplete) {
      parser.write(await this.#nextChunk('Incomplete JSON'));
    }
    this.#progress.updateStatus('Parsing strings…');
    return parser.strings;
  }
}
