import {Connection} from '#core/protocol_client/Connection.ts';
import type {WorkerNotice} from '#services/page_audits/workerMessages.ts';

/** The worker has no connection to the page, so the inspector carries its messages over a session opened for it. */
export class WorkerRelayConnection extends Connection {
  readonly #sessionId: string;
  readonly #post: (notice: WorkerNotice) => void;

  constructor(sessionId: string, post: (notice: WorkerNotice) => void) {
    super();
    this.#sessionId = sessionId;
    this.#post = post;
  }

  getOnDisconnect(): ((reason: string) => void) | null {
    return this.onDisconnect;
  }

  getSessionId(): string {
    return this.#sessionId;
  }

  override sendRawMessage(message: string): void {
    this.#post({action: 'sendProtocolMessage', args: {message}});
  }

  override async disconnect(): Promise<void> {
    this.release('force disconnect');
  }
}
