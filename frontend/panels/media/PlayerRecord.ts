/*
 * Collects a player's reports so that they can be exported together. Properties keep their latest
 * value, while messages, errors and events are kept in the order of their arrival. Events are also
 * parsed, and onEvent hands the parsed form back to its caller.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';

/** An event whose value has been read. A value that is no JSON object stays the text it was. */
export interface RecordedEvent {
  timestamp: number;
  value: Record<string, unknown> | string;
  /** Seconds since the player's first event. */
  displayTimestamp: string;
  /**
   * Missing when the value is plain text or an object without an event name.
   */
  event?: string;
}

export interface ExportedPlayer {
  properties: Record<string, string>;
  messages: Protocol.Media.PlayerMessage[];
  events: RecordedEvent[];
  errors: Protocol.Media.PlayerError[];
}

/** All that one player has reported. */
export class PlayerRecord {
  readonly #properties = new Map<string, string>();
  readonly #messages: Protocol.Media.PlayerMessage[] = [];
  readonly #events: RecordedEvent[] = [];
  readonly #errors: Protocol.Media.PlayerError[] = [];
  #firstEventTime = 0;

  onProperty({name, value}: Protocol.Media.PlayerProperty): void {
    this.#properties.set(name, value);
  }

  onMessage(message: Protocol.Media.PlayerMessage): void {
    this.#messages.push(message);
  }

  onError(error: Protocol.Media.PlayerError): void {
    this.#errors.push(error);
  }

  onEvent({timestamp, value}: Protocol.Media.PlayerEvent): RecordedEvent {
    this.#firstEventTime ||= timestamp;
    const recorded = {timestamp, value, displayTimestamp: (timestamp - this.#firstEventTime).toFixed(3)};
    const parsed = parseObject(value);
    // The name moves out of the value into a field of its own: '{"event":"kLoad","url":"a.mp4"}'
    // is stored with event 'kLoad' and value {url: 'a.mp4'}.
    const {event, ...rest} = parsed ?? {};
    this.#events.push(
      parsed ? {...recorded, value: rest, ...(event !== undefined && {event: String(event)})} : recorded,
    );
    // This is the stored object itself, so a caller that changed it would change the saved data
    // too.
    return this.#events[this.#events.length - 1];
  }

  export(): ExportedPlayer {
    return {
      properties: Object.fromEntries(this.#properties),
      messages: this.#messages,
      events: this.#events,
      errors: this.#errors,
    };
  }
}

function parseObject(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    // Valid JSON such as '5', 'null' or '[1]' is rejected as well, and the caller then keeps the
    // text.
    return value instanceof Object && !Array.isArray(value) ? (value as Record<string, unknown>) : null;
  } catch {
    return null;
  }
}
