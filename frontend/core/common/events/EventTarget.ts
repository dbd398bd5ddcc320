/** What a listener receives: the dispatched value and who dispatched it. */
export interface EventTargetEvent<Data = unknown, Events = unknown> {
  readonly data: Data;
  readonly source?: EventTarget<Events>;
}

export type EventListener<Events, T extends keyof Events> = (event: EventTargetEvent<Events[T], Events>) => void;

/** A registration as `addEventListener` returns it; keep it to undo the registration later. */
export interface EventDescriptor {
  // `never`, so that one list can hold descriptors of all emitters. Only their own emitter reads them again.
  readonly eventTarget: {removeEventListener(eventType: never, listener: never, thisObject?: unknown): void};
  readonly eventType: string;
  readonly thisObject?: unknown;
  readonly listener: (event: never) => void;
}

/** The data argument of a dispatch: left out for events that carry nothing. */
export type EventPayload<Data> = undefined extends Data ? [data?: Data] : [data: Data];

/** `Events` maps each event name to the type of its data (`void` for none). */
export interface EventTarget<Events> {
  addEventListener<T extends keyof Events>(
    eventType: T,
    listener: EventListener<Events, T>,
    thisObject?: unknown,
  ): EventDescriptor;
  once<T extends keyof Events>(eventType: T): Promise<Events[T]>;
  removeEventListener<T extends keyof Events>(
    eventType: T,
    listener: EventListener<Events, T>,
    thisObject?: unknown,
  ): void;
  hasEventListeners(eventType: keyof Events): boolean;
  dispatchEventToListeners<T extends keyof Events>(eventType: T, ...payload: EventPayload<Events[T]>): void;
}

/** Undoes the registrations and leaves the given list empty, ready for new ones. */
export function removeEventListeners(descriptors: EventDescriptor[]): void {
  for (const {eventTarget, eventType, listener, thisObject} of descriptors) {
    eventTarget.removeEventListener(eventType as never, listener as never, thisObject);
  }
  descriptors.length = 0;
}

/** Raises a bubbling, cancelable DOM event. */
export function fireEvent(name: string, detail: unknown = {}, target: globalThis.EventTarget = window): void {
  target.dispatchEvent(new CustomEvent(name, {bubbles: true, cancelable: true, detail}));
}
