/*
 * Keeps a list of parsed traces and runs a single processor over new ones. `parse` forwards the
 * processor's progress as events of the model, then stores the result together with the raw
 * events, metadata, insights and synthetic events under a generated name. The processor holds one
 * result and refuses another parse until it is reset, whereas stored traces outlast the reset.
 * Indexes refer to the current list, so they shift when an earlier trace is deleted.
 */
import type {HandlerSet, ParseOptions} from './handlers/Handler.ts';
import {type HandlerData, ModelHandlers} from './handlers/ModelHandlers.ts';
import {SyntheticEventsManager} from './helpers/SyntheticEvents.ts';
import {extractOriginFromTrace} from './helpers/Trace.ts';
import type {TraceInsightSets} from './insights/InsightSets.ts';
import {TraceParseProgressEvent, TraceProcessor} from './Processor.ts';
import type {Configuration} from './types/Configuration.ts';
import type {Event as TraceEvent} from './types/Events.ts';
import type {MetaData, Modifications} from './types/File.ts';

export type ModelUpdateEventData =
  {type: 'PROGRESS_UPDATE'; data: {percent: number}} | {type: 'COMPLETE'; data: 'done'};

export class ModelUpdateEvent extends Event {
  static readonly eventName = 'modelupdate';
  readonly data: ModelUpdateEventData;

  constructor(data: ModelUpdateEventData) {
    super(ModelUpdateEvent.eventName);
    this.data = data;
  }
}

/** @public */
export function isModelUpdateDataComplete(data: ModelUpdateEventData): data is {type: 'COMPLETE'; data: 'done'} {
  return data.type === 'COMPLETE';
}

export type ParseConfig = Pick<ParseOptions, 'metadata' | 'isFreshRecording' | 'resolveSourceMap'>;

interface StoredTrace<Data> {
  name: string;
  traceEvents: readonly TraceEvent[];
  metadata: MetaData;
  parsedTrace: Data;
  traceInsights: TraceInsightSets | null;
  syntheticEventsManager: SyntheticEventsManager;
}

/**
 * The traces that have been parsed so far. The accessors take an index, which counts from the end when it is negative
 * and is the last by default, and give null where there is no trace.
 */
export class Model<Handlers extends HandlerSet = typeof ModelHandlers> extends EventTarget {
  readonly #processor: TraceProcessor<Handlers>;
  readonly #traces: Array<StoredTrace<HandlerData<Handlers>>> = [];
  /**
   * How many traces have been named for each origin. Deleting a trace doesn't lower the number, so
   * no name is given twice.
   */
  readonly #countByOrigin = new Map<string, number>();
  #count = 0;

  static createWithAllHandlers(config?: Configuration): Model {
    return new Model(ModelHandlers, config);
  }

  static createWithSubsetOfHandlers<Subset extends HandlerSet>(
    handlers: Subset,
    config?: Configuration,
  ): Model<Subset> {
    return new Model(handlers, config);
  }

  constructor(handlers: Handlers, config?: Configuration) {
    super();
    this.#processor = new TraceProcessor(handlers, config);
  }

  /** Adds a trace. Call `resetProcessor` before the next one. The "COMPLETE" update comes even when this fails. */
  async parse(
    traceEvents: readonly TraceEvent[],
    {metadata = {}, isFreshRecording = false, resolveSourceMap}: ParseConfig = {},
  ): Promise<void> {
    const processor = this.#processor;
    const onProgress = (event: Event) =>
      this.dispatchEvent(
        new ModelUpdateEvent({type: 'PROGRESS_UPDATE', data: (event as TraceParseProgressEvent).data}),
      );
    processor.addEventListener(TraceParseProgressEvent.eventName, onProgress);
    try {
      // Each trace gets its own manager, which is stored with it, so that its synthetic events can
      // still be looked up after other traces have been parsed.
      const syntheticEventsManager = new SyntheticEventsManager(traceEvents);
      const isCPUProfile = metadata.dataOrigin === 'CPUProfile';
      await processor.parse(traceEvents, {
        isFreshRecording,
        isCPUProfile,
        metadata,
        resolveSourceMap,
        syntheticEventsManager,
      });
      // Not null here: a failed parse would have thrown above.
      const parsedTrace = processor.parsedTrace!;
      // Named only after success, so a failed parse uses up no number.
      const name = this.#nextName(parsedTrace.Meta.mainFrameURL);
      this.#traces.push({
        name,
        traceEvents,
        metadata,
        parsedTrace,
        traceInsights: processor.insights,
        syntheticEventsManager,
      });
    } finally {
      processor.removeEventListener(TraceParseProgressEvent.eventName, onProgress);
      // Sent after the trace has been stored, so a listener finds it as the last one. After a
      // failure, the last one is still that of an earlier parse, or null.
      this.dispatchEvent(new ModelUpdateEvent({type: 'COMPLETE', data: 'done'}));
    }
  }

  /**
   * Traces with an origin are numbered by origin, the others by their place among all named
   * traces. Pages on `a.example`, `about:blank` and `a.example` again give `a.example (1)`, `Trace
   * 2` and `a.example (2)`.
   */
  #nextName(url: string): string {
    this.#count++;
    const origin = extractOriginFromTrace(url);
    if (!origin) {
      return `Trace ${this.#count}`;
    }
    const number = (this.#countByOrigin.get(origin) ?? 0) + 1;
    this.#countByOrigin.set(origin, number);
    return `${origin} (${number})`;
  }

  parsedTrace(index = -1): HandlerData<Handlers> | null {
    return this.#traces.at(index)?.parsedTrace ?? null;
  }

  traceInsights(index = -1): TraceInsightSets | null {
    return this.#traces.at(index)?.traceInsights ?? null;
  }

  /** The record itself, not a copy. */
  metadata(index = -1): MetaData | null {
    return this.#traces.at(index)?.metadata ?? null;
  }

  /**
   * The array that was passed to `parse`, not a copy.
   */
  rawTraceEvents(index = -1): readonly TraceEvent[] | null {
    return this.#traces.at(index)?.traceEvents ?? null;
  }

  syntheticTraceEventsManager(index = -1): SyntheticEventsManager | null {
    return this.#traces.at(index)?.syntheticEventsManager ?? null;
  }

  size(): number {
    return this.#traces.length;
  }

  /**
   * This is -1 when there are no traces, for which the accessors give null.
   */
  lastTraceIndex(): number {
    return this.size() - 1;
  }

  /** The traces' names for display. */
  getRecordingsAvailable(): string[] {
    return this.#traces.map(({name}) => name);
  }

  /**
   * Changes the metadata object that was passed to `parse`. Unlike in the accessors, a negative
   * index doesn't count from the end here, and nothing happens without a trace at the index.
   */
  overrideModifications(index: number, modifications: Modifications): void {
    if (this.#traces[index]) {
      this.#traces[index].metadata.modifications = modifications;
    }
  }

  /**
   * Later traces move down by one index but keep their names.
   */
  deleteTraceByIndex(index: number): void {
    this.#traces.splice(index, 1);
  }

  /**
   * Lets `parse` be called again, also after a failure. Throws while a parse is under way.
   */
  resetProcessor(): void {
    this.#processor.reset();
  }
}
