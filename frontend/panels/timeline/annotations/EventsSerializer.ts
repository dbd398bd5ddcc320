import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {sampleTimeToMicro} from '#models/trace/helpers/SamplesIntegrator.ts';
import type {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import {endOf} from '#models/trace/helpers/Trace.ts';
import * as Events from '#models/trace/types/Events.ts';
import {type ProfileCallKeyValues, type SerializableKey, traceEventKeyToValues} from '#models/trace/types/File.ts';

function keyOfCall({pid, tid, sampleIndex, nodeId}: Events.SyntheticProfileCall): SerializableKey {
  return `p-${pid}-${tid}-${sampleIndex}-${nodeId}`;
}

/**
 * Names the entries of a trace by keys that hold after saving and loading it. It builds indexes of the whole trace when
 * it first needs them, so make one for each saving or loading and then let go of it.
 */
export class EventsSerializer {
  readonly #trace: ParsedTrace;
  readonly #syntheticEvents: SyntheticEventsManager;
  readonly #isSaved: (event: Events.Event) => boolean;
  #rawIndexes?: Map<Events.Event, number>;
  #callsByKey?: Map<SerializableKey, Events.SyntheticProfileCall>;

  /** Keys are positions in the file, so events that are not saved must not be counted. */
  constructor(
    parsedTrace: ParsedTrace,
    syntheticEvents: SyntheticEventsManager,
    isSaved: (event: Events.Event) => boolean = () => true,
  ) {
    this.#trace = parsedTrace;
    this.#syntheticEvents = syntheticEvents;
    this.#isSaved = isSaved;
  }

  /** Null for an entry that stems from no raw event. */
  keyForEvent(event: Events.Event): SerializableKey | null {
    if (Events.isProfileCall(event)) {
      return keyOfCall(event);
    }
    if (Events.isLegacyTimelineFrame(event)) {
      return `l-${event.index}`;
    }
    this.#rawIndexes ??= new Map(
      this.#syntheticEvents
        .getRawTraceEvents()
        .values()
        .filter(raw => this.#isSaved(raw))
        .map((raw, index) => [raw, index]),
    );
    let source = event;
    while (Events.isSyntheticBased(source) && !this.#rawIndexes.has(source)) {
      source = source.rawSourceEvent;
    }
    const index = this.#rawIndexes.get(source);
    return index === undefined ? null : `${source === event ? 'r' : 's'}-${index}`;
  }

  /** Throws for a key that names no entry. */
  eventForKey(key: SerializableKey): Events.Event {
    const values = traceEventKeyToValues(key);
    if (values.type === 's') {
      return this.#syntheticEvents.syntheticEventForRawEventIndex(values.rawIndex);
    }
    const event =
      values.type === 'p'
        ? (this.#calls().get(key) ?? this.#callOfPart(values))
        : (values.type === 'l' ? this.#trace.Frames.frames : this.#syntheticEvents.getRawTraceEvents())[
            values.rawIndex
          ];
    if (!event) {
      throw new Error(`Unknown trace event key: ${key}`);
    }
    return event;
  }

  /**
   * Earlier versions split some calls into parts with keys of their own. Finds the whole call by the time of the part's
   * sample. A part without a sample is only found if the function was called once.
   */
  #callOfPart({processID, threadID, sampleIndex, protocol}: ProfileCallKeyValues): Events.Event | undefined {
    const profile = this.#trace.Samples.profilesInProcess.get(processID)?.get(threadID)?.parsedProfile;
    const time = sampleTimeToMicro(profile?.timestamps[sampleIndex] ?? NaN);
    const calls = [...this.#calls().values()].filter(
      ({pid, tid, nodeId}) => pid === processID && tid === threadID && nodeId === protocol,
    );
    return calls.length === 1 ? calls[0] : calls.find(call => call.ts <= time && time < endOf(call));
  }

  #calls(): Map<SerializableKey, Events.SyntheticProfileCall> {
    if (!this.#callsByKey) {
      const {Renderer, Samples} = this.#trace;
      const threads = [
        ...Renderer.processes.values().flatMap(process => process.threads.values()),
        ...Samples.profilesInProcess.values().flatMap(profiles => profiles.values()),
      ];
      this.#callsByKey = new Map(
        threads
          .values()
          .flatMap(({profileCalls}) => profileCalls)
          .map(call => [keyOfCall(call), call]),
      );
    }
    return this.#callsByKey;
  }
}
