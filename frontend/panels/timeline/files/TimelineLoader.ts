/*
 * Loads a trace from a file, a URL, ready events or a CPU profile and passes it to a client. The
 * sources differ only in the function that produces the trace; one shared run calls it, reports
 * progress and turns errors into console messages. Files and URLs both end in the same JSON
 * reading, which then tells traces from CPU profiles. The client reference doubles as the state of
 * the load: once it is cleared, the load is finished or cancelled and no further calls are made.
 */
import type {OutputStream} from '#core/common/collections/StringOutputStream.ts';
import {Console} from '#core/common/events/Console.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {loadAsStream} from '#core/host/ResourceLoader.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {readPieces} from '#core/platform/readPieces.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {NoThrottlingConditions} from '#core/sdk/network/NetworkConditions.ts';
import {TraceJSONReader} from '#core/sdk/profiling/TraceJSONReader.ts';
import type {TraceFilter} from '#models/trace/extras/TraceFilter.ts';
import {SamplesIntegrator} from '#models/trace/helpers/SamplesIntegrator.ts';
import {isIntact} from '#models/trace/Processor.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {MetaData, TraceFile} from '#models/trace/types/File.ts';

const UIStrings = {
  malformedTimelineDataS: 'Malformed timeline data: {PH1}',
  notATrace: 'this is neither a trace nor a CPU profile',
  tooLarge: 'The file is too large to be loaded.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/files/TimelineLoader', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const CHUNK_SIZE = 250_000;
const PROFILE_THREAD_ID = 1;

export interface TimelineLoaderClient {
  loadingStarted(): void;
  /** From 0 to 1. */
  loadingProgress(fraction: number): void;
  /**
   * Skipped when the load fails or is cancelled; loadingComplete then follows directly.
   */
  processingStarted(): void;
  /** The last call of every load. Without events nothing was loaded. */
  loadingComplete(
    events: readonly Event[],
    exclusiveFilter: TraceFilter | null,
    metadata: MetaData | null,
  ): Promise<void>;
}

/** Its message is shown as it is. */
class LoadError extends Error {}

export function traceOfProfile(profile: Protocol.Profiler.Profile): TraceFile {
  const {traceEvents} = SamplesIntegrator.createFakeTraceFromCpuProfile(profile, PROFILE_THREAD_ID);
  return {traceEvents, metadata: {dataOrigin: 'CPUProfile'}};
}

/**
 * Returns a copy in which throttling settings that mean "none" are absent. Null and values that
 * aren't objects give an empty result.
 */
function normalized(metadata: unknown): MetaData {
  const result: MetaData = typeof metadata === 'object' ? {...metadata} : {};
  const {title} = NoThrottlingConditions;
  if (result.cpuThrottling === 1) {
    delete result.cpuThrottling;
  }
  // The name may have been saved in English or in the current language, so both are compared.
  if (['No throttling', typeof title === 'function' ? title() : title].includes(result.networkThrottling ?? '')) {
    delete result.networkThrottling;
  }
  return result;
}

/** Something that took place. Metadata alone, such as the names of threads, can't be shown. */
function canBeShown(event: Event | null): boolean {
  return isIntact(event) && Boolean(event?.ph) && event?.ph !== 'M';
}

/** A document is a list of events, an object with one, or a CPU profile. */
function traceOfDocument(value: unknown): TraceFile {
  const document = (Array.isArray(value) ? {traceEvents: value} : (value ?? {})) as Record<string, unknown>;
  const {traceEvents, nodes, samples} = document;
  // One showable event is enough, and the list is then kept whole: [null, event] loads as two
  // entries. If there is none, the document may still pass as a profile.
  if (Array.isArray(traceEvents) && traceEvents.some(canBeShown)) {
    return {traceEvents, metadata: normalized(document.metadata)};
  }
  if (!Array.isArray(nodes) || !nodes.length || !Array.isArray(samples) || !samples.length) {
    throw new LoadError(i18nString(UIStrings.malformedTimelineDataS, {PH1: i18nString(UIStrings.notATrace)}));
  }
  const profile = traceOfProfile(document as unknown as Protocol.Profiler.Profile);
  // The profile's metadata comes last so that dataOrigin is CPUProfile whatever the file says,
  // while other members, such as saved modifications, are kept.
  return {...profile, metadata: {...normalized(document.metadata), ...profile.metadata}};
}

/** File names and types can be wrong, so the first two bytes decide. */
async function withTrueType(file: Blob): Promise<Blob> {
  // These two bytes open every gzip file. An empty file yields undefined for both and gets the
  // empty type.
  const [first, second] = new Uint8Array(await file.slice(0, 2).arrayBuffer());
  return file.slice(0, file.size, first === 0x1f && second === 0x8b ? 'application/gzip' : '');
}

/** Gets the events and the metadata of one trace from somewhere and hands them to its client. It never throws. */
export class TimelineLoader {
  /** Settles when the client has dealt with the outcome. */
  readonly finalized: Promise<void>;
  /**
   * Whoever ends the load takes the client and sets this to null before calling loadingComplete,
   * so that the client hears of the end just once.
   */
  #client: TimelineLoaderClient | null;

  private constructor(client: TimelineLoaderClient, load: (loader: TimelineLoader) => Promise<TraceFile>) {
    this.#client = client;
    this.finalized = this.#run(load);
  }

  static loadFromFile(file: Blob, client: TimelineLoaderClient): TimelineLoader {
    return new TimelineLoader(client, loader => loader.#readFile(file));
  }

  static loadFromURL(url: string, client: TimelineLoaderClient): TimelineLoader {
    return new TimelineLoader(client, loader => loader.#readURL(url));
  }

  static loadFromEvents(
    events: readonly Event[],
    client: TimelineLoaderClient,
    metadata: MetaData = {},
  ): TimelineLoader {
    return new TimelineLoader(client, async () => ({traceEvents: events, metadata: normalized(metadata)}));
  }

  static loadFromCpuProfile(profile: Protocol.Profiler.Profile, client: TimelineLoaderClient): TimelineLoader {
    return new TimelineLoader(client, async () => traceOfProfile(profile));
  }

  async #run(load: (loader: TimelineLoader) => Promise<TraceFile>): Promise<void> {
    // Lets the caller receive the loader first, so that it can cancel the load.
    await Promise.resolve();
    // May be null already if the caller cancelled right after receiving the loader.
    this.#client?.loadingStarted();
    let trace: TraceFile;
    try {
      trace = await load(this);
    } catch (error) {
      // A LoadError already has a readable message. A RangeError is what the engine throws when a
      // string or buffer would exceed its maximum length. Anything else, such as a syntax error in
      // the JSON, is reported as malformed data.
      await this.reportErrorAndCancelLoading(
        error instanceof LoadError
          ? error.message
          : error instanceof RangeError
            ? i18nString(UIStrings.tooLarge)
            : i18nString(UIStrings.malformedTimelineDataS, {PH1: String(error)}),
      );
      return;
    }
    const client = this.#client;
    // Cleared before the client starts its work, so a cancel during loadingComplete finds no
    // client and can't report a second, empty outcome.
    this.#client = null;
    client?.loadingProgress(1);
    client?.processingStarted();
    await client?.loadingComplete(trace.traceEvents, null, trace.metadata);
  }

  async #readFile(file: Blob): Promise<TraceFile> {
    const json = new TraceJSONReader();
    const pieces = readPieces(await withTrueType(file), CHUNK_SIZE);
    const readNext = () =>
      pieces.next().catch(error => {
        // Keeps a failed read from being reported as malformed data.
        throw new LoadError(error.message);
      });
    // Counts the bytes as they arrive, after any unpacking. For a file of 1,000 bytes, 2,500
    // unpacked bytes show as 2.5 % 1 = 0.5.
    let length = 0;
    for (let {value: bytes} = await readNext(); bytes && this.#client; {value: bytes} = await readNext()) {
      json.write(bytes);
      length += bytes.length;
      // How long a compressed file is can't be known, so there the bar starts over.
      this.#client.loadingProgress(length > file.size ? (length / file.size) % 1 : length / file.size);
    }
    // The loop also ends on a cancel, and half a document must not be parsed. The error has no
    // message and the client is gone, so nothing is logged or called for it.
    if (!this.#client) {
      throw new LoadError();
    }
    return traceOfDocument(json.finish());
  }

  async #readURL(url: string): Promise<TraceFile> {
    const chunks: string[] = [];
    const output: OutputStream = {write: async text => void chunks.push(text), close: async () => {}};
    const allowsRemoteFiles = Settings.instance().moduleSetting<boolean>('network.enable-remote-file-loading').get();
    // Wraps the callback in a promise, so that a failed download rejects with the loader's own
    // message.
    await new Promise<void>((resolve, reject) =>
      loadAsStream(
        url,
        null,
        output,
        (success, _headers, {message}) => (success ? resolve() : reject(new LoadError(message))),
        allowsRemoteFiles,
      ),
    );
    // The text is complete before it is parsed, so progress is first reported after the download.
    return this.#readFile(new Blob(chunks));
  }

  async reportErrorAndCancelLoading(message: string): Promise<void> {
    // After a cancel the client is gone, and late errors stay silent.
    if (message && this.#client) {
      Console.instance().error(message);
    }
    await this.cancel();
  }

  async cancel(): Promise<void> {
    // Taken and cleared before the await, so a second cancel does nothing.
    const client = this.#client;
    this.#client = null;
    await client?.loadingComplete([], null, null);
  }
}
