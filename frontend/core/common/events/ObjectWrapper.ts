import type {EventDescriptor, EventListener, EventPayload, EventTarget, EventTargetEvent} from './EventTarget.ts';

interface ListenerRecord {
  readonly listener: (event: never) => void;
  readonly thisObject?: unknown;
  disposed?: boolean;
}

/**
 * Announces changes to listeners, in the order in which they registered. Listeners that are removed during a
 * dispatch are not called by it any more, listeners added during it are called from the next one on.
 */
export class ObjectWrapper<Events> implements EventTarget<Events> {
  /** Absent or empty while nobody listens. */
  listeners?: Map<keyof Events, Set<ListenerRecord>>;

  addEventListener<T extends keyof Events>(
    eventType: T,
    listener: EventListener<Events, T>,
    thisObject?: unknown,
  ): EventDescriptor {
    this.listeners ??= new Map();
    let records = this.listeners.get(eventType);
    if (!records) {
      records = new Set();
      this.listeners.set(eventType, records);
    }
    records.add({listener, thisObject});
    return {eventTarget: this, eventType: eventType as string, thisObject, listener};
  }

  once<T extends keyof Events>(eventType: T): Promise<Events[T]> {
    return new Promise(resolve => {
      const listener: EventListener<Events, T> = event => {
        this.removeEventListener(eventType, listener);
        resolve(event.data);
      };
      this.addEventListener(eventType, listener);
    });
  }

  removeEventListener<T extends keyof Events>(
    eventType: T,
    listener: EventListener<Events, T>,
    thisObject?: unknown,
  ): void {
    const records = this.listeners?.get(eventType);
    if (!records) {
      return;
    }
    for (const record of records) {
      if (record.listener === listener && record.thisObject === thisObject) {
        record.disposed = true;
        records.delete(record);
      }
    }
    if (!records.size) {
      this.listeners?.delete(eventType);
    }
  }

  hasEventListeners(eventType: keyof Events): boolean {
    return Boolean(this.listeners?.has(eventType));
  }

  dispatchEventToListeners<T extends keyof Events>(eventType: T, ...[data]: EventPayload<Events[T]>): void {
    const records = this.listeners?.get(eventType);
    if (!records) {
      return;
    }
    const event: EventTargetEvent<unknown, Events> = {data, source: this};
    for (const record of [...records]) {
      if (!record.disposed) {
        record.listener.call(record.thisObject, event as never);
      }
    }
  }
}

// biome-ignore lint/suspicious/noExplicitAny: TypeScript accepts a mixin's base only with this very signature
type Constructor = abstract new (...args: any[]) => object;

/**
 * Gives a class that already has a base of its own the operations of an emitter:
 * `class Pane extends eventMixin<EventTypes, typeof Widget>(Widget) {}`.
 */
export function eventMixin<Events, Base extends Constructor>(base: Base) {
  console.assert(
    (base as unknown) !== globalThis.HTMLElement,
    'HTMLElement has listeners of its own; mix events into a subclass',
  );
  abstract class EventHandling extends base implements EventTarget<Events> {
    readonly #events = new ObjectWrapper<Events>();

    addEventListener<T extends keyof Events>(
      eventType: T,
      listener: EventListener<Events, T>,
      thisObject?: unknown,
    ): EventDescriptor {
      return this.#events.addEventListener(eventType, listener, thisObject);
    }

    once<T extends keyof Events>(eventType: T): Promise<Events[T]> {
      return this.#events.once(eventType);
    }

    removeEventListener<T extends keyof Events>(
      eventType: T,
      listener: EventListener<Events, T>,
      thisObject?: unknown,
    ): void {
      this.#events.removeEventListener(eventType, listener, thisObject);
    }

    hasEventListeners(eventType: keyof Events): boolean {
      return this.#events.hasEventListeners(eventType);
    }

    dispatchEventToListeners<T extends keyof Events>(eventType: T, ...payload: EventPayload<Events[T]>): void {
      this.#events.dispatchEventToListeners(eventType, ...payload);
    }
  }
  return EventHandling;
}
