/*
 * Defines a DOM event that carries a trace event; it bubbles and is composed, so it crosses shadow
 * roots to listeners further up.
 */
import type {Event as TraceEvent} from '#models/trace/types/Events.ts';

/** Asks the panel to select a trace event. */
export class EventReferenceClick extends Event {
  static readonly eventName = 'eventrefclick';
  readonly event: TraceEvent;

  constructor(event: TraceEvent) {
    super(EventReferenceClick.eventName, {bubbles: true, composed: true});
    this.event = event;
  }
}

declare global {
  interface GlobalEventHandlersEventMap {
    [EventReferenceClick.eventName]: EventReferenceClick;
  }
}
