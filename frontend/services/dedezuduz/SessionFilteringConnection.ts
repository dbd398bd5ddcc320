import type {ProtocolMessage} from '#core/protocol_client/ProtocolMessage.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {AutomationTransport} from './AutomationTransport.ts';
import {ProtocolSession, type Wire} from './ProtocolSession.ts';

export interface AttachedSession {
  session: ProtocolSession;
  targetInfo: Protocol.Target.TargetInfo;
  /** The session through which the target was attached. */
  parent: ProtocolSession;
}

/** All sessions that were opened over one transport. Messages of other sessions on the same wire are dropped. */
export class SessionFilteringConnection implements Wire {
  /** The session of the transport itself. */
  readonly rootSession: ProtocolSession;
  /** Called for each further session before its first message. */
  onattached: (attached: AttachedSession) => void = () => {};
  readonly #transport: AutomationTransport;
  readonly #sessions = new Map<string, ProtocolSession>();
  /** By the id of the session through which they were attached. */
  readonly #children = new Map<string, Set<string>>();
  #lastMessageId = 0;

  constructor(transport: AutomationTransport) {
    this.#transport = transport;
    this.rootSession = this.#sessionFor('');
    transport.onmessage = message => this.onMessage(message);
    transport.onclose = reason => this.#close(reason);
  }

  nextMessageId(): number {
    return ++this.#lastMessageId;
  }

  post(request: ProtocolMessage): void {
    this.#transport.send(JSON.stringify(request));
  }

  #sessionFor(id: string): ProtocolSession {
    const session = this.#sessions.get(id) ?? new ProtocolSession(id, this);
    this.#sessions.set(id, session);
    return session;
  }

  /** A new session to the target, whoever else is attached to it. */
  async createSession(targetId: string): Promise<ProtocolSession> {
    const {sessionId} = await this.rootSession.send('Target.attachToTarget', {targetId, flatten: true});
    return this.#sessionFor(sessionId);
  }

  onMessage(text: string): void {
    const message: ProtocolMessage = JSON.parse(text);
    const parent = this.#sessions.get(message.sessionId ?? '');
    if (!parent) {
      return;
    }
    if (message.method === 'Target.attachedToTarget') {
      const {sessionId, targetInfo} = message.params as Protocol.Target.AttachedToTargetEvent;
      const children = this.#children.get(parent.id) ?? new Set();
      this.#children.set(parent.id, children.add(sessionId));
      this.onattached({session: this.#sessionFor(sessionId), targetInfo, parent});
    } else if (message.method === 'Target.detachedFromTarget') {
      this.#detached((message.params as Protocol.Target.DetachedFromTargetEvent).sessionId);
    }
    parent.receive(message);
  }

  /** The browser doesn't report the end of the sessions that were attached through this one. */
  #detached(sessionId: string): void {
    this.#sessions.get(sessionId)?.end('The target has gone');
    this.#sessions.delete(sessionId);
    for (const child of this.#children.get(sessionId) ?? []) {
      this.#detached(child);
    }
    this.#children.delete(sessionId);
  }

  /** Closes the transport, which ends every session. */
  dispose(): void {
    this.#transport.close();
  }

  #close(reason: string): void {
    for (const session of this.#sessions.values()) {
      session.end(`The connection is closed: ${reason}`);
    }
    this.#sessions.clear();
  }
}
