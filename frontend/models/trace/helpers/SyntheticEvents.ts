import type {Event, SyntheticBased} from '#models/trace/types/Events.ts';

let activeManager: SyntheticEventsManager | null = null;

/** Finds a trace's synthetic events by the index of their raw source, which is how saved annotations name them. */
export class SyntheticEventsManager {
  readonly #rawEvents: readonly Event[];
  readonly #byRawIndex: SyntheticBased[] = [];
  /** Parsing registers without a search; one pass over the raw events places them all when they are first needed. */
  readonly #unplaced = new Map<Event, SyntheticBased>();

  constructor(rawEvents: readonly Event[]) {
    this.#rawEvents = rawEvents;
  }

  static createAndActivate(rawEvents: readonly Event[]): SyntheticEventsManager {
    activeManager = new SyntheticEventsManager(rawEvents);
    return activeManager;
  }

  static activate(manager: SyntheticEventsManager): void {
    activeManager = manager;
  }

  static getActiveManager(): SyntheticEventsManager {
    if (!activeManager) {
      throw new Error('Attempted to get a SyntheticEventsManager without initializing');
    }
    return activeManager;
  }

  static reset(): void {
    activeManager = null;
  }

  /** Never fails: without an active manager, or with an unknown source, the event just stays unregistered. */
  static registerSyntheticEvent<T extends SyntheticBased>(event: T): T {
    if (activeManager) {
      activeManager.#unplaced.set(event.rawSourceEvent, event);
    }
    return event;
  }

  /** Replaces what was registered for the same source before. */
  registerSyntheticEvent<T extends SyntheticBased>(event: T): T {
    const index = this.#rawEvents.indexOf(event.rawSourceEvent);
    if (index === -1) {
      throw new Error('Attempted to register a synthetic event paired to an unknown raw event.');
    }
    this.getSyntheticTraces()[index] = event;
    return event;
  }

  syntheticEventForRawEventIndex(index: number): SyntheticBased {
    const event = this.getSyntheticTraces()[index];
    if (!event) {
      throw new Error(`Attempted to get a synthetic event from an unknown raw event index: ${index}`);
    }
    return event;
  }

  /** A sparse list, parallel to the raw events. */
  getSyntheticTraces(): SyntheticBased[] {
    if (this.#unplaced.size) {
      this.#rawEvents.forEach((rawEvent, index) => {
        const event = this.#unplaced.get(rawEvent);
        if (event) {
          this.#byRawIndex[index] = event;
        }
      });
      this.#unplaced.clear();
    }
    return this.#byRawIndex;
  }

  getRawTraceEvents(): readonly Event[] {
    return this.#rawEvents;
  }
}
