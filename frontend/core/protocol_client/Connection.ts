import type {ProtocolMessage} from './ProtocolMessage.ts';

export type MessageCallback = (message: string | ProtocolMessage) => void;
export type DisconnectCallback = (reason: string) => void;
export type ConnectionFactory = () => Connection;

/** Carries protocol messages between the page and one backend. */
export abstract class Connection {
  static #factory?: ConnectionFactory;

  onMessage: MessageCallback | null = null;
  protected onDisconnect: DisconnectCallback | null = null;

  /** The factory makes the connection for every target that neither brings its own nor shares its parent's. */
  static setFactory(factory: ConnectionFactory): void {
    Connection.#factory = factory;
  }

  static getFactory(): ConnectionFactory | undefined {
    return Connection.#factory;
  }

  setOnMessage(onMessage: MessageCallback): void {
    this.onMessage = onMessage;
  }

  setOnDisconnect(onDisconnect: DisconnectCallback): void {
    this.onDisconnect = onDisconnect;
  }

  /** `message` is the JSON text of one request. */
  abstract sendRawMessage(message: string): void;

  disconnect(): Promise<void> {
    return Promise.reject(new Error('not implemented'));
  }

  /** Removes both callbacks, then calls `onDisconnect` with the reason. */
  protected release(reason: string): void {
    const onDisconnect = this.onDisconnect;
    this.onDisconnect = null;
    this.onMessage = null;
    onDisconnect?.(reason);
  }
}
