import type {ProtocolMessage} from '#core/protocol_client/ProtocolMessage.ts';

/** A connection that speaks for one session, as the inspector's parallel one or that of an audit worker. */
export interface SessionConnection {
  /** Takes the JSON text of a request; one without a session id goes to the connection's own session. */
  sendRawMessage(message: string): void;
  setOnMessage(onMessage: (message: string | ProtocolMessage) => void): void;
  setOnDisconnect(onDisconnect: (reason: string) => void): void;
  getOnDisconnect(): ((reason: string) => void) | null;
  getSessionId(): string;
  disconnect(): Promise<void> | void;
}

/** Presents one session of a shared connection as a connection of its own, whose root that session is. */
export class AutomationTransport {
  readonly #connection: SessionConnection;

  constructor(connection: SessionConnection) {
    this.#connection = connection;
  }

  send(message: string): void {
    this.#connection.sendRawMessage(message);
  }

  close(): void {
    void this.#connection.disconnect();
  }

  /** Messages without a session id belong to the inspector and are not passed on. */
  set onmessage(handler: (message: string) => void) {
    this.#connection.setOnMessage(received => {
      const message: ProtocolMessage = typeof received === 'string' ? JSON.parse(received) : received;
      if (message.sessionId) {
        const isOwn = message.sessionId === this.#connection.getSessionId();
        handler(JSON.stringify(isOwn ? {...message, sessionId: undefined} : message));
      }
    });
  }

  set onclose(handler: (reason: string) => void) {
    const previous = this.#connection.getOnDisconnect();
    this.#connection.setOnDisconnect(reason => {
      previous?.(reason);
      handler(reason);
    });
  }
}
