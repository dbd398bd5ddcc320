import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ProtocolSession} from './ProtocolSession.ts';

/** A page or popup with a session of its own. */
export class Page {
  readonly session: ProtocolSession;
  readonly targetId: string;
  /** Frames that run in another process than their parent, by the ids of their targets. */
  readonly remoteFrames = new Map<string, ProtocolSession>();
  readonly #info: () => Protocol.Target.TargetInfo;

  constructor(session: ProtocolSession, targetId: string, info: () => Protocol.Target.TargetInfo) {
    this.session = session;
    this.targetId = targetId;
    this.#info = info;
  }

  url(): string {
    return this.#info().url;
  }

  /** That of the page and those of its remote frames. */
  sessions(): ProtocolSession[] {
    return [this.session, ...this.remoteFrames.values()].filter(session => !session.hasEnded());
  }
}
