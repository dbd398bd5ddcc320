/*
 * Feeds the events of a trace to a set of handlers, lets each finish, copies their data into one
 * object and computes insights from that. A processor goes from idle through parsing to finished
 * or failed, and only `reset` leads back to idle. The parses of all processors form one chain of
 * promises, and a count of the unfinished ones keeps constructors and resets away from handlers in
 * use. Progress runs up to 0.2 while events are fed, stays below 0.8 while handlers finish, and is
 * 1 after the copying.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {Handler, HandlerSet, ParseOptions} from './handlers/Handler.ts';
import {type HandlerData, ModelHandlers, type ParsedTrace} from './handlers/ModelHandlers.ts';
import {SyntheticEventsManager} from './helpers/SyntheticEvents.ts';
import {computeInsightSets, type InsightRunner, type TraceInsightSets} from './insights/InsightSets.ts';
import {Models} from './insights/Models.ts';
import {type Configuration, defaults} from './types/Configuration.ts';
import type {Event as TraceEvent} from './types/Events.ts';

export class TraceParseProgressEvent extends Event {
  static readonly eventName = 'traceparseprogress';
  /** From 0 to 1. */
  readonly data: {percent: number};

  constructor(percent: number) {
    super(TraceParseProgressEvent.eventName);
    this.data = {percent};
  }
}

export interface ProcessorParseOptions extends ParseOptions {
  /** Made the active one when this parse has its turn. */
  syntheticEventsManager?: SyntheticEventsManager;
}

type State = 'IDLE' | 'PARSING' | 'FINISHED_PARSING' | 'ERRORED_WHILE_PARSING';

/**
 * A larger slice means fewer pauses, but holds the thread for longer at a time.
 */
const EVENTS_PER_SLICE = 50_000;

/** Handlers keep their state in their modules, so the parses of all processors take turns. */
let lastParse: Promise<unknown> = Promise.resolve();
/**
 * Of all processors, and including the parses that still wait for their turn.
 */
let unfinishedParses = 0;

/**
 * Waits for a timeout because the callbacks of a promise that is already resolved would run before
 * the thread gets to other work.
 */
const yieldThread = () => new Promise(resolve => setTimeout(resolve));

/** Every handler after those that it depends on, and otherwise in the order of the set. */
export function sortHandlers(handlers: HandlerSet): Map<string, Handler> {
  const sorted = new Map<string, Handler>();
  const visited: string[] = [];
  // Goes depth first: a handler is added once all its dependencies have been. Names that aren't in
  // the set are skipped.
  const visit = (name: string) => {
    if (sorted.has(name) || !handlers[name]) {
      return;
    }
    // Finished handlers stay in `visited`, but the test of `sorted` above has already caught them.
    // One that gets here is still waiting for its own dependencies. If A needs B and B needs A,
    // the path is A->B->A.
    if (visited.includes(name)) {
      const path = [...visited.slice(visited.indexOf(name)), name].join('->');
      throw new Error(`Found dependency cycle in trace event handlers: ${path}`);
    }
    visited.push(name);
    handlers[name].deps?.().forEach(visit);
    sorted.set(name, handlers[name]);
  };
  Object.keys(handlers).forEach(visit);
  return sorted;
}

/**
 * Copies one level only. The events inside remain the same objects, so an event from one handler's
 * data still works as a key in a map from another's.
 */
function copyContainer(value: unknown): unknown {
  if (value instanceof Map) {
    return new Map(value);
  }
  if (value instanceof Set) {
    return new Set(value);
  }
  return Array.isArray(value) ? value.slice() : value;
}

/**
 * Handlers are reset before the next parse, and one that empties its containers then would empty a
 * stored result that shared them. A plain object has each of its members copied; an instance of
 * another class is passed on as it is.
 */
function copyData(data: unknown): unknown {
  const isRecord = typeof data === 'object' && data !== null && Object.getPrototypeOf(data) === Object.prototype;
  return isRecord
    ? Object.fromEntries(Object.entries(data).map(([key, value]) => [key, copyContainer(value)]))
    : copyContainer(data);
}

/** Whether a member of the file has what every handler relies on. Metadata need no time, and an end no name. */
export function isIntact(event: TraceEvent | null): boolean {
  return (
    typeof event === 'object' &&
    event !== null &&
    (typeof event.name === 'string' || event.ph === 'E') &&
    (typeof event.ts === 'number' || event.ph === 'M') &&
    (event.dur === undefined || typeof event.dur === 'number')
  );
}

/** Runs handlers over the events of a trace. It holds one result, and must be reset before the next parse. */
export class TraceProcessor<Handlers extends HandlerSet = typeof ModelHandlers> extends EventTarget {
  readonly #handlers: HandlerSet;
  readonly #config: Configuration;
  #state: State = 'IDLE';
  #parsedTrace: HandlerData<Handlers> | null = null;
  #insights: TraceInsightSets | null = null;

  static createWithAllHandlers(): TraceProcessor {
    return new TraceProcessor(ModelHandlers);
  }

  static getInsightRunners(): Record<string, InsightRunner> {
    return {...Models};
  }

  /** Meta is added to the handlers; all others that they depend on must be among them. */
  constructor(handlers: Handlers, config = defaults()) {
    super();
    // A `Meta` among the given handlers takes the place of the default one.
    this.#handlers = {Meta: ModelHandlers.Meta, ...handlers};
    this.#config = config;
    const missing = Object.values(handlers)
      .flatMap(handler => handler.deps?.() ?? [])
      .find(name => !this.#handlers[name]);
    if (missing) {
      throw new Error(`Required handler ${missing} not provided.`);
    }
    // While a parse is running or waiting, its handlers must keep their settings. Nothing is lost
    // by skipping this, as each parse configures its handlers again.
    if (!unfinishedParses) {
      this.#configureHandlers();
    }
  }

  #configureHandlers(): void {
    for (const handler of Object.values(this.#handlers)) {
      handler.handleUserConfig?.(this.#config);
    }
  }

  /** Null unless the last parse succeeded. */
  get parsedTrace(): HandlerData<Handlers> | null {
    return this.#state === 'FINISHED_PARSING' ? this.#parsedTrace : null;
  }

  /** Null for a CPU profile too. */
  get insights(): TraceInsightSets | null {
    return this.#state === 'FINISHED_PARSING' ? this.#insights : null;
  }

  reset(): void {
    if (this.#state === 'PARSING') {
      throw new Error("Trace processor can't reset while parsing.");
    }
    // Another processor may be using the handlers right now.
    if (!unfinishedParses) {
      // Can be skipped without harm to the next parse, which resets the handlers itself before it
      // feeds them.
      for (const handler of Object.values(this.#handlers)) {
        handler.reset();
      }
    }
    this.#parsedTrace = null;
    this.#insights = null;
    this.#state = 'IDLE';
  }

  /** Gives the thread back now and then. Leaves the events unchanged, and passes over those that are damaged. */
  async parse(events: readonly TraceEvent[], options: ProcessorParseOptions = {}): Promise<void> {
    // A failed parse needs a reset too, not only a finished one.
    if (this.#state !== 'IDLE') {
      throw new Error(`Trace processor can't start parsing when not idle. Current state: ${this.#state}`);
    }
    // The state and the count change before the first `await`, so code that runs right after the
    // call already sees them.
    this.#state = 'PARSING';
    unfinishedParses++;
    const parse = lastParse.then(() => timed('total', options, () => this.#run(events, options)));
    // The promise kept here never rejects, so a failure doesn't stop the parses queued behind it.
    // The caller still gets the error through `parse`.
    lastParse = parse.catch(() => {});
    try {
      await parse;
      this.#state = 'FINISHED_PARSING';
    } catch (error) {
      this.#state = 'ERRORED_WHILE_PARSING';
      throw error;
    } finally {
      unfinishedParses--;
    }
  }

  async #run(events: readonly TraceEvent[], options: ProcessorParseOptions): Promise<void> {
    if (options.syntheticEventsManager) {
      SyntheticEventsManager.activate(options.syntheticEventsManager);
    }
    await timed('parse', options, () => this.#runHandlers(events, options));
    if (!options.isCPUProfile) {
      await timed('insights', options, () => {
        // Despite the cast, this holds only the data of the handlers that were given.
        const parsedTrace = this.#parsedTrace as unknown as ParsedTrace;
        this.#insights = computeInsightSets(parsedTrace, TraceProcessor.getInsightRunners(), options);
      });
    }
  }

  async #runHandlers(events: readonly TraceEvent[], options: ParseOptions): Promise<void> {
    const sorted = [...sortHandlers(this.#handlers)];
    const handlers = sorted.map(([, handler]) => handler);
    // Another processor may have given the same handlers different settings since this one was
    // created, and their state may be left over from its parse.
    this.#configureHandlers();
    for (const handler of handlers) {
      handler.reset();
    }
    await timed('parse:handleEvent', options, () => this.#feed(events, handlers));

    // In sorted order, so a handler finishes after those whose data it depends on.
    for (const [index, [name, handler]] of sorted.entries()) {
      if (handler.finalize) {
        await yieldThread();
        await timed(`parse:${name}:finalize`, options, () => handler.finalize?.(options));
      }
      // Handlers without `finalize` count as well. The index starts at 0, so two handlers report
      // 0.2 and 0.5.
      this.dispatchEvent(new TraceParseProgressEvent(0.2 + (index / sorted.length) * 0.6));
    }

    // Waits until all handlers have finished, since `finalize` may still change their data.
    await timed('parse:clone', options, () => {
      const data = Object.entries(this.#handlers).map(([name, handler]) => [name, copyData(handler.data())]);
      this.#parsedTrace = Object.fromEntries(data);
    });
    this.dispatchEvent(new TraceParseProgressEvent(1));
  }

  async #feed(events: readonly TraceEvent[], handlers: Handler[]): Promise<void> {
    // Kept by event name, so the handlers needn't be filtered anew for each event.
    const receiversByName = new Map<string, Array<Handler['handleEvent']>>();
    // A handler without `eventNames` gets every event. An end event without a name reaches only
    // such handlers.
    const findReceivers = (name: string) =>
      handlers
        .filter(({eventNames}) => eventNames?.includes(name) ?? true)
        .map(handler => handler.handleEvent.bind(handler));
    const feedSlice = (start: number, end: number) => {
      for (let index = start; index < end; index++) {
        const event = events[index];
        if (isIntact(event)) {
          for (const receive of getWithDefault(receiversByName, event.name, findReceivers)) {
            receive(event);
          }
        }
      }
    };
    for (let start = 0; start < events.length; start += EVENTS_PER_SLICE) {
      // No pause before the first slice, so a trace of up to 50,000 events is fed in one go and
      // reports nothing here.
      if (start) {
        this.dispatchEvent(new TraceParseProgressEvent((start / events.length) * 0.2));
        await yieldThread();
      }
      feedSlice(start, Math.min(start + EVENTS_PER_SLICE, events.length));
    }
  }
}

/**
 * The end is logged even when the work throws, so each phase that was started is also closed. The
 * work may be synchronous or return a promise.
 */
async function timed(phase: string, {logger}: ParseOptions, work: () => unknown): Promise<void> {
  logger?.start(phase);
  try {
    await work();
  } finally {
    logger?.end(phase);
  }
}
