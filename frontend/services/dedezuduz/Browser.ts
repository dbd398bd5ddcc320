import type * as Protocol from '#core/protocol_client/protocol.ts';
import {Page} from './Page.ts';
import type {ProtocolSession} from './ProtocolSession.ts';
import type {AttachedSession, SessionFilteringConnection} from './SessionFilteringConnection.ts';

type TargetInfo = Protocol.Target.TargetInfo;
export type PageTest = (info: TargetInfo) => boolean;

/** Knows the targets that a connection can see, and the pages among them that it is attached to. */
export class Browser {
  readonly #connection: SessionFilteringConnection;
  readonly #isPage: PageTest;
  readonly #infos = new Map<string, TargetInfo>();
  readonly #pages = new Map<string, Page>();
  readonly #attaching = new Map<string, Promise<unknown>>();
  readonly #navigated = new Set<string>();
  readonly #changeListeners = new Set<() => void>();

  constructor(connection: SessionFilteringConnection, isPage: PageTest) {
    this.#connection = connection;
    this.#isPage = isPage;
    connection.onattached = attached => this.#attached(attached);
    const {rootSession} = connection;
    const update = ({targetInfo}: {targetInfo: TargetInfo}) => {
      const {targetId, attached} = targetInfo;
      // The browser also reports when somebody attaches or detaches.
      if (this.#infos.get(targetId)?.attached === attached) {
        this.#navigated.add(targetId);
      }
      this.#infos.set(targetId, targetInfo);
      this.#changed();
    };
    rootSession.on('Target.targetCreated', update);
    rootSession.on('Target.targetInfoChanged', update);
    rootSession.on('Target.targetDestroyed', ({targetId}: Protocol.Target.TargetDestroyedEvent) => {
      this.#infos.delete(targetId);
      this.#pages.delete(targetId);
      this.#changed();
    });
  }

  /** Completes when the targets that are there are known. */
  async discoverTargets(): Promise<void> {
    await this.#connection.rootSession.send('Target.setDiscoverTargets', {discover: true});
  }

  #attached({session, targetInfo, parent}: AttachedSession): void {
    const {targetId, type, subtype} = targetInfo;
    this.#infos.set(targetId, targetInfo);
    if (this.#isPage(targetInfo) && !subtype) {
      this.#pages.set(targetId, new Page(session, targetId, () => this.#infos.get(targetId) ?? targetInfo));
    } else if (type === 'iframe') {
      this.#pageWith(parent)?.remoteFrames.set(targetId, {session, parent});
    }
    if (this.#isPage(targetInfo) || type === 'iframe' || type === 'tab') {
      this.#attachToChildren(session);
      this.#changed();
    }
    session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
  }

  /**
   * New frames wait until all who attach to them let them go on, as they do for the inspector. With one that doesn't ask
   * them to wait, some frames would never load.
   */
  #attachToChildren(session: ProtocolSession): void {
    session
      .send('Target.setAutoAttach', {autoAttach: true, waitForDebuggerOnStart: true, flatten: true})
      // The target may have gone meanwhile, and not every runtime has frames of their own.
      .catch(() => {});
  }

  #pageWith(session: ProtocolSession): Page | undefined {
    return this.pages().find(page => page.sessions().includes(session));
  }

  #changed(): void {
    for (const listener of [...this.#changeListeners]) {
      listener();
    }
  }

  /** Calls the listener whenever a target or page has come, changed or gone. Returns what removes it. */
  onChange(listener: () => void): () => void {
    this.#changeListeners.add(listener);
    return () => void this.#changeListeners.delete(listener);
  }

  targets(): TargetInfo[] {
    return [...this.#infos.values()];
  }

  /** Whether the target has got a new document or title since this connection began. */
  hasNavigated(targetId: string): boolean {
    return this.#navigated.has(targetId);
  }

  /** In the order in which they were attached to. */
  pages(): Page[] {
    return [...this.#pages.values()];
  }

  /** Attaches to the target unless that has been done. Null when it is no page. */
  async pageOf(targetId: string): Promise<Page | null> {
    const info = this.#infos.get(targetId);
    if (info && this.#isPage(info) && !this.#pages.has(targetId)) {
      const attaching = this.#attaching.get(targetId) ?? this.#connection.createSession(targetId);
      this.#attaching.set(targetId, attaching);
      await attaching.finally(() => this.#attaching.delete(targetId));
    }
    return this.#pages.get(targetId) ?? null;
  }

  isConnected(): boolean {
    return !this.#connection.rootSession.hasEnded();
  }

  /** Ends all sessions and the connection below them. The pages stay as they are. */
  disconnect(): void {
    this.#connection.dispose();
  }
}
