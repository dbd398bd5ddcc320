import type {Event} from '#models/trace/types/Events.ts';

/** The events of a trace as the browser sent them. */
export class RawTraceEvents {
  readonly #events: Event[];

  constructor(events: Event[]) {
    this.#events = events;
  }

  getEvents(): Event[] {
    return this.#events;
  }
}
