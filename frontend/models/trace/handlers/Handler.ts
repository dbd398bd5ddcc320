import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import type {SourceMapPayload} from '#core/sdk/source_maps/SourceMapPayload.ts';
import type {SimulationSettings} from '#models/trace/simulation/Simulator.ts';
import type {Configuration} from '#models/trace/types/Configuration.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {MetaData} from '#models/trace/types/File.ts';
import {isGenuine, type KnownEvents} from '#models/trace/types/KnownEvents.ts';

export interface ResolveSourceMapParams {
  scriptId: string;
  scriptUrl: UrlString;
  sourceMapUrl: UrlString;
  frame: string;
  /** The map that was saved with the trace. */
  cachedRawSourceMap?: SourceMapPayload;
}

export interface ParseOptions {
  /** Instead of the recorded network and processor. */
  simulationSettings?: Partial<SimulationSettings>;
  /** Just recorded from a live target, not loaded from a file. */
  isFreshRecording?: boolean;
  isCPUProfile?: boolean;
  metadata?: MetaData;
  resolveSourceMap?(params: ResolveSourceMapParams): Promise<SourceMap | null | undefined>;
  /** Is told when each phase of the parse starts and ends. */
  logger?: {start(phase: string): void; end(phase: string): void};
}

/**
 * Reduces the events of a trace to one kind of fact. A handler is a module and keeps its state there. It never changes
 * an event, and `reset` makes new containers instead of emptying those that an earlier trace still holds.
 */
export interface Handler<Data = unknown> {
  reset(): void;
  /** Events come in the order of the file, which is not always that of time. */
  handleEvent(event: Event): void;
  /** Spares the handler the events of all other names. */
  eventNames?: readonly string[];
  /** The data of the handlers that `deps` names are complete by now. */
  finalize?(options: ParseOptions): void | Promise<void>;
  data(): Data;
  deps?(): string[];
  handleUserConfig?(config: Configuration): void;
}

export type HandlerSet = Record<string, Handler>;

/** The rating of a metric. */
export type ScoreClassification = 'good' | 'ok' | 'bad' | 'unclassified';

/** A value that equals a bound gets the better rating. */
export function classify(value: number, good: number, ok: number): ScoreClassification {
  return value <= good ? 'good' : value <= ok ? 'ok' : 'bad';
}

type Receivers = {[Name in keyof KnownEvents]?: (event: KnownEvents[Name]) => unknown};
type Intake = Required<Pick<Handler, 'eventNames' | 'handleEvent'>>;

/** A handler's intake from one function for each name. Damaged events and namesakes don't reach them. */
export function byName(receivers: Receivers): Intake {
  const table = new Map(Object.entries(receivers) as Array<[string, (event: Event) => unknown]>);
  return {
    eventNames: [...table.keys()],
    handleEvent(event) {
      const receive = table.get(event.name);
      if (receive && isGenuine(event)) {
        receive(event);
      }
    },
  };
}

/** Receivers that are one function for several names. */
export function forNames<Name extends keyof KnownEvents>(
  names: readonly Name[],
  receive: (event: KnownEvents[Name]) => unknown,
): Receivers {
  return Object.fromEntries(names.map(name => [name, receive]));
}

export function appendTo<K, V>(map: Map<K, V[]>, key: K, value: V): void {
  const list = map.get(key);
  if (list) {
    list.push(value);
  } else {
    map.set(key, [value]);
  }
}

/** Thread ids are unique within a process only. */
export function threadKey({pid, tid}: {pid: number; tid: number}): string {
  return `${pid}:${tid}`;
}
