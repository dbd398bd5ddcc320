import type {NotificationMessage} from '#models/extensions/protocol.ts';

/** Starts listening to something in the inspector and returns a function that stops it. */
type Source = () => () => void;

/** The subscribers of each topic. A topic's source only runs while it has subscribers. */
export class Subscriptions {
  readonly #subscribers = new Map<string, Set<MessagePort>>();
  readonly #sources = new Map<string, Source>();
  readonly #stops = new Map<string, () => void>();

  addSource(topic: string, source: Source): void {
    this.#sources.set(topic, source);
  }

  subscribe(topic: string, port: MessagePort): void {
    const ports = this.#subscribers.get(topic) ?? new Set();
    this.#subscribers.set(topic, ports.add(port));
    const source = this.#sources.get(topic);
    if (source && !this.#stops.has(topic)) {
      this.#stops.set(topic, source());
    }
  }

  unsubscribe(topic: string, port: MessagePort): void {
    const ports = this.#subscribers.get(topic);
    if (ports?.delete(port) && !ports.size) {
      this.#subscribers.delete(topic);
      this.#stops.get(topic)?.();
      this.#stops.delete(topic);
    }
  }

  /** The page at the other end is gone. */
  forget(port: MessagePort): void {
    for (const topic of [...this.#subscribers.keys()]) {
      this.unsubscribe(topic, port);
    }
  }

  notify(topic: string, args: unknown[], isAllowed: (port: MessagePort) => boolean = () => true): void {
    for (const port of this.#subscribers.get(topic) ?? []) {
      if (isAllowed(port)) {
        notifyPort(port, topic, args);
      }
    }
  }
}

export function notifyPort(port: MessagePort, topic: string, args: unknown[]): void {
  port.postMessage({command: 'notify', topic, arguments: args} satisfies NotificationMessage);
}
