/*
 * Wraps each outgoing message with a session id and sends it through the parent's target agent.
 * Replies don't arrive here: NodeChildTargetManager passes them to onMessage.
 */
import {Connection} from '#core/protocol_client/Connection.ts';
import type {TargetApi} from '#core/protocol_client/ProtocolProxyApi.ts';

/** The messages of one Node.js process, which travel inside those of the root target. */
export class NodeConnection extends Connection {
  readonly #targetAgent: TargetApi;
  readonly #sessionId: string;

  constructor(targetAgent: TargetApi, sessionId: string) {
    super();
    this.#targetAgent = targetAgent;
    this.#sessionId = sessionId;
  }

  override sendRawMessage(message: string): void {
    void this.#targetAgent.invoke_sendMessageToTarget({message, sessionId: this.#sessionId});
  }

  override async disconnect(): Promise<void> {
    // Released first, without waiting for the browser to confirm the detach.
    this.release('force disconnect');
    await this.#targetAgent.invoke_detachFromTarget({sessionId: this.#sessionId});
  }
}
