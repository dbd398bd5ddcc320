/*
 * Turns the browser's reports about attached sessions into child targets, and keeps a list of the
 * targets that the browser has announced. On construction it asks for related targets to be
 * attached; each attachment creates a child, and each detachment disposes of one. Children are
 * found by session when they detach, and by target id when their information changes. Parallel
 * sessions to the target itself are kept apart, so that they neither create nor end a child. The
 * installed callback and the counter for nameless targets are shared by all instances.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {isUnderTest} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Connection, MessageCallback} from '#core/protocol_client/Connection.ts';
import type {TargetDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {ParallelConnection} from './Connections.ts';
import {Capability, type Target, Type} from './Target.ts';
import type {TargetManager} from './TargetManager.ts';

const UIStrings = {
  /** Name of the page that is shown, as opposed to prerendered pages. */
  main: 'Main',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/target/ChildTargetManager', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type TargetInfo = Protocol.Target.TargetInfo;

export type AttachCallback = (attached: {target: Target; waitingForDebugger: boolean}) => Promise<void>;

export interface ParallelSession {
  connection: ParallelConnection;
  sessionId: string;
}

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  TargetCreated: 'TargetCreated',
  TargetDestroyed: 'TargetDestroyed',
  TargetInfoChanged: 'TargetInfoChanged',
});

export interface EventTypes {
  TargetCreated: TargetInfo;
  TargetDestroyed: Protocol.Target.TargetID;
  TargetInfoChanged: TargetInfo;
}

/**
 * A protocol type that isn't listed here, such as "other", gets the type that describe() works out
 * from the URL.
 */
const typesByProtocolType: Partial<Record<string, Type>> = {
  iframe: Type.FRAME,
  webview: Type.FRAME,
  background_page: Type.FRAME,
  app: Type.FRAME,
  popup_page: Type.FRAME,
  page: Type.FRAME,
  worker: Type.Worker,
  worklet: Type.WORKLET,
  shared_worker: Type.SHARED_WORKER,
  shared_storage_worklet: Type.SHARED_STORAGE_WORKLET,
  service_worker: Type.ServiceWorker,
  auction_worklet: Type.AUCTION_WORKLET,
};

/** The browser's own pages, whose targets have types other than "page". */
const browserPages =
  /^vavezo:\/\/print\/$|^vavezo:\/\/file-manager\/|^vavezo:\/\/feedback\/|^vavezo:\/\/.*\.top-vavezo\/$|^vavezo:\/\/view-cert\/$|^rorezuvu:\/\//;

/**
 * The latest call of install() decides for all managers; a call without a callback clears it.
 */
let attachCallback: AttachCallback | undefined;
/**
 * Counts across all managers, so that two of them don't both hand out a name such as "#1".
 */
let lastAnonymousTargetId = 0;

/** Attaches to the frames and workers of a target and creates a child target for each. */
export class ChildTargetManager extends SDKModel<EventTypes> implements TargetDispatcher {
  static readonly modelName = 'ChildTargetManager';

  readonly #targetManager: TargetManager;
  /**
   * Filled by reports about created and changed targets, whether or not a child is attached for
   * them.
   */
  readonly #targetInfos = new Map<string, TargetInfo>();
  readonly #childrenBySession = new Map<string, Target>();
  /**
   * The same children by target id, for reports that carry no session id. An attachment adds to
   * both maps and a detachment deletes from both.
   */
  readonly #childrenById = new Map<string, Target>();
  /**
   * Sessions opened by createParallelConnection(), by session id. An entry stays until the browser
   * reports the session as detached.
   */
  readonly #parallelConnections = new Map<string, Connection>();
  /**
   * Empty until getParentTargetId() has received an answer.
   */
  #parentTargetId = '';

  constructor(target: Target) {
    super(target);
    this.#targetManager = target.targetManager();
    // Comes before the commands below, so that the reports they cause find their receiver.
    target.registerTargetDispatcher(this);

    const browserTarget = this.#targetManager.browserTarget();
    if (!browserTarget) {
      // With true, new targets are held at their start until they are told to run, which
      // attachedToTarget() does.
      void this.#setAutoAttach(true);
      target.model(ResourceTreeModel)?.addEventListener('FrameNavigated', ({data: {backForwardCacheDetails}}) => {
        if (backForwardCacheDetails.restoredFromCache) {
          // The browser detached the page's workers when it put the page into the cache.
          void this.#setAutoAttach(!target.suspended());
        }
      });
    } else if (browserTarget !== target && target.type() !== Type.ServiceWorker) {
      // For a service worker, the browser would end the session, open another, and no longer tell of later ones.
      void browserTarget.targetAgent().invoke_autoAttachRelated({targetId: target.id(), waitForDebuggerOnStart: true});
    }
    // Also true for a target without a parent, as undefined differs from FRAME. The child of a
    // frame sends neither command.
    if (target.parentTarget()?.type() !== Type.FRAME && !isUnderTest()) {
      void target.targetAgent().invoke_setDiscoverTargets({discover: true});
      void target.targetAgent().invoke_setRemoteLocations({locations: [{host: 'localhost', port: 9229}]});
    }
  }

  /** `callback` receives each child before the child is allowed to run. */
  static install(callback?: AttachCallback): void {
    attachCallback = callback;
    SDKModel.register(ChildTargetManager, {capabilities: Capability.TARGET, autostart: true});
  }

  #setAutoAttach(waitForDebuggerOnStart: boolean): Promise<unknown> {
    return this.target().targetAgent().invoke_setAutoAttach({autoAttach: true, waitForDebuggerOnStart, flatten: true});
  }

  childTargets(): Target[] {
    return [...this.#childrenBySession.values()];
  }

  targetInfos(): TargetInfo[] {
    return [...this.#targetInfos.values()];
  }

  override async suspendModel(): Promise<void> {
    // Only the waiting is switched off. New targets are still attached while the model is
    // suspended, but they run at once.
    await this.#setAutoAttach(false);
  }

  override async resumeModel(): Promise<void> {
    await this.#setAutoAttach(true);
  }

  override dispose(): void {
    // The keys are copied, because each call deletes its entry from the map.
    for (const sessionId of [...this.#childrenBySession.keys()]) {
      this.detachedFromTarget({sessionId});
    }
  }

  #announceTargets(): void {
    // Goes out through the target manager, and carries the full list of this manager rather than
    // just the change.
    this.#targetManager.dispatchEventToListeners('AvailableTargetsChanged', this.targetInfos());
  }

  targetCreated({targetInfo}: Protocol.Target.TargetCreatedEvent): void {
    this.#targetInfos.set(targetInfo.targetId, targetInfo);
    this.#announceTargets();
    this.dispatchEventToListeners('TargetCreated', targetInfo);
  }

  targetInfoChanged({targetInfo}: Protocol.Target.TargetInfoChangedEvent): void {
    this.#targetInfos.set(targetInfo.targetId, targetInfo);
    const child = this.#childrenById.get(targetInfo.targetId);
    if (child) {
      // New information is taken as a sign that the target is alive again.
      child.setHasCrashed(false);
      // Has to be worked out before updateTargetInfo() replaces the old information. A prerendered
      // page is activated when its subtype goes from "prerender" to none. If the same report comes
      // again, the old subtype is already gone and nothing more happens.
      const activated = child.targetInfo()?.subtype === 'prerender' && !targetInfo.subtype;
      const resourceTreeModel = activated ? child.model(ResourceTreeModel) : null;
      child.updateTargetInfo(targetInfo);
      // Runs after the update, so the child already has its new information when the page change
      // is announced. Without a main frame this step is left out, but the child is still renamed
      // below.
      if (resourceTreeModel?.mainFrame) {
        resourceTreeModel.primaryPageChanged(resourceTreeModel.mainFrame, 'Activation');
      }
      if (activated) {
        child.setName(i18nString(UIStrings.main));
      }
    }
    this.#announceTargets();
    this.dispatchEventToListeners('TargetInfoChanged', targetInfo);
  }

  targetDestroyed({targetId}: Protocol.Target.TargetDestroyedEvent): void {
    // Only the entry in the list goes. An attached child stays until its session is reported as
    // detached.
    this.#targetInfos.delete(targetId);
    this.#announceTargets();
    this.dispatchEventToListeners('TargetDestroyed', targetId);
  }

  targetCrashed({targetId}: Protocol.Target.TargetCrashedEvent): void {
    this.#childrenById.get(targetId)?.setHasCrashed(true);
  }

  async attachedToTarget(event: Protocol.Target.AttachedToTargetEvent): Promise<void> {
    const {sessionId, targetInfo, waitingForDebugger} = event;
    // A parallel session for the target itself.
    if (this.#parentTargetId === targetInfo.targetId) {
      return;
    }
    const {name, type} = describe(targetInfo);
    // The child takes the browser's target id as its own, and detachedFromTarget() relies on that
    // to find the entry in the map by id.
    const child = this.#targetManager.createTarget(
      targetInfo.targetId,
      name,
      type,
      this.target(),
      sessionId,
      false,
      null,
      targetInfo,
    );
    this.#childrenBySession.set(sessionId, child);
    this.#childrenById.set(targetInfo.targetId, child);
    // Both maps are filled before this wait, so a detachment in the meantime finds the child. The
    // child stays held until the callback's promise is fulfilled.
    await attachCallback?.({target: child, waitingForDebugger});
    if (waitingForDebugger) {
      void child.runtimeAgent().invoke_runIfWaitingForDebugger();
    }
  }

  detachedFromTarget({sessionId}: {sessionId: string}): void {
    // Deleting tells at once whether this was a parallel session. If so, there is no child to
    // dispose of.
    if (this.#parallelConnections.delete(sessionId)) {
      return;
    }
    const child = this.#childrenBySession.get(sessionId);
    // A session that is unknown or has already ended is ignored, so a repeated report does no
    // harm.
    if (child) {
      child.dispose('target terminated');
      this.#childrenBySession.delete(sessionId);
      this.#childrenById.delete(child.id());
    }
  }

  /** Empty if the backend doesn't know its target. */
  async getParentTargetId(): Promise<string> {
    // An id that was found is kept and not requested again. An empty result is not kept in that
    // sense: the next call asks once more.
    this.#parentTargetId ||= (await this.getTargetInfo())?.targetId ?? '';
    return this.#parentTargetId;
  }

  async getTargetInfo(): Promise<TargetInfo | undefined> {
    return (await this.target().targetAgent().invoke_getTargetInfo({})).targetInfo;
  }

  /** Opens another session for the target itself, for a tool that controls it independently. */
  async createParallelConnection(onMessage: MessageCallback): Promise<ParallelSession> {
    // The id must be known before the session is opened, because attachedToTarget() compares with
    // it. Otherwise the report of the new session would create a child for the target itself.
    const targetId = await this.getParentTargetId();
    const session = await this.createParallelConnectionAndSessionForTarget(this.target(), targetId);
    session.connection.setOnMessage(onMessage);
    // Lets detachedFromTarget() recognise the end of this session.
    this.#parallelConnections.set(session.sessionId, session.connection);
    return session;
  }

  /**
   * Opens a session but doesn't list it as a parallel one, and sets no receiver for its messages;
   * createParallelConnection() does both afterwards.
   */
  async createParallelConnectionAndSessionForTarget(target: Target, targetId: string): Promise<ParallelSession> {
    const targetAgent = target.targetAgent();
    const router = target.router();
    const {sessionId, getError} = await targetAgent.invoke_attachToTarget({targetId, flatten: true});
    // A missing router and a refusal by the backend both end in an exception, so a caller that
    // gets a result has a registered session.
    if (!router || getError()) {
      throw new Error(`No session to target ${targetId}: ${getError() ?? 'the connection is closed'}`);
    }
    const connection = new ParallelConnection(router.connection(), sessionId);
    // From here on the router knows the session, until the connection is closed and the backend
    // has answered the detachment.
    router.registerSession(target, sessionId, connection);
    connection.setOnDisconnect(() => {
      // Until the target has detached, messages may still arrive. They can be ignored.
      connection.setOnMessage(() => {});
      void targetAgent.invoke_detachFromTarget({sessionId}).then(() => router.unregisterSession(sessionId));
    });
    return {connection, sessionId};
  }
}

/** The name and the type of a child target. */
function describe({type: protocolType, title, url}: TargetInfo): {name: string; type: Type} {
  let type: Type = Type.BROWSER;
  let name = '';
  // A worker titled "Reader" is called that. If its title merely repeats the URL, the name is
  // taken from the URL below.
  if (protocolType === 'worker' && title && title !== url) {
    name = title;
  } else if (!['page', 'iframe', 'webview'].includes(protocolType)) {
    // Such a page is treated like a frame and keeps an empty name, just as ordinary pages do.
    if (browserPages.test(url)) {
      type = Type.FRAME;
    } else {
      name = ParsedURL.fromString(url)?.lastPathComponentWithFragment() ?? `#${++lastAnonymousTargetId}`;
    }
  }
  // The table takes precedence; the type chosen above counts only for protocol types that it
  // doesn't list.
  return {name, type: typesByProtocolType[protocolType] ?? type};
}
