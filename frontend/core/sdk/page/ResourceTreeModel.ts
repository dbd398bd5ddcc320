/*
 * Mirrors the frame tree of one target's page and turns the backend's Page events into events for
 * the rest of the program. The constructor enables the Page agent, registers `PageDispatcher` and
 * requests the frame tree; until that reply is handled, reports about frames below a known one are
 * ignored because the tree contains them. Afterwards frames are attached, navigated and detached
 * in `framesInternal`, and each such change recomputes the security origins and storage keys for
 * their managers. Finished network requests become resources of their frames. Reloads pass through
 * `reloadPage`, which waits for the tree and can be suspended.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {type ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import type {PageDispatcher as Dispatcher, PageApi, StorageApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DOMModel, NetworkManager, RuntimeModel, SecurityOriginManager, StorageKeyManager} from '#core/sdk/ids.ts';
import type {RequestUpdateDroppedEventData} from '#core/sdk/network/NetworkManager.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {forRequest} from '#core/sdk/network/requestBackend.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {FrameManager} from './FrameManager.ts';
import {Resource} from './Resource.ts';
import {ResourceTreeFrame} from './ResourceTreeFrame.ts';

export const Events = Object.freeze({
  FrameAdded: 'FrameAdded',
  FrameNavigated: 'FrameNavigated',
  FrameDetached: 'FrameDetached',
  FrameResized: 'FrameResized',
  FrameWillNavigate: 'FrameWillNavigate',
  PrimaryPageChanged: 'PrimaryPageChanged',
  ResourceAdded: 'ResourceAdded',
  WillLoadCachedResources: 'WillLoadCachedResources',
  CachedResourcesLoaded: 'CachedResourcesLoaded',
  DOMContentLoaded: 'DOMContentLoaded',
  LifecycleEvent: 'LifecycleEvent',
  Load: 'Load',
  PageReloadRequested: 'PageReloadRequested',
  WillReloadPage: 'WillReloadPage',
  InterstitialShown: 'InterstitialShown',
  InterstitialHidden: 'InterstitialHidden',
  BackForwardCacheDetailsUpdated: 'BackForwardCacheDetailsUpdated',
  JavaScriptDialogOpening: 'JavaScriptDialogOpening',
});

export const PrimaryPageChangeType = Object.freeze({NAVIGATION: 'Navigation', ACTIVATION: 'Activation'});
export type PrimaryPageChangeType = (typeof PrimaryPageChangeType)[keyof typeof PrimaryPageChangeType];

export interface EventTypes {
  FrameAdded: ResourceTreeFrame;
  FrameNavigated: ResourceTreeFrame;
  /**
   * `isSwap` is true when the backend gives `swap` as the reason: the frame goes on in another
   * process and isn't removed from the page.
   */
  FrameDetached: {frame: ResourceTreeFrame; isSwap: boolean};
  FrameResized: undefined;
  FrameWillNavigate: ResourceTreeFrame;
  PrimaryPageChanged: {frame: ResourceTreeFrame; type: PrimaryPageChangeType};
  ResourceAdded: Resource;
  WillLoadCachedResources: undefined;
  CachedResourcesLoaded: ResourceTreeModel;
  DOMContentLoaded: number;
  LifecycleEvent: {frameId: string; name: string};
  Load: {resourceTreeModel: ResourceTreeModel; loadTime: number};
  PageReloadRequested: ResourceTreeModel;
  WillReloadPage: undefined;
  InterstitialShown: undefined;
  InterstitialHidden: undefined;
  BackForwardCacheDetailsUpdated: ResourceTreeFrame;
  JavaScriptDialogOpening: Protocol.Page.JavascriptDialogOpeningEvent;
}

/**
 * A `null` main origin means that no main frame with an origin exists. The unreachable one is set
 * only while the main frame has a URL that could not be loaded.
 */
export interface SecurityOriginData {
  securityOrigins: Set<string>;
  mainSecurityOrigin: string | null;
  unreachableMainSecurityOrigin: string | null;
}

export interface StorageKeyData {
  storageKeys: Set<string>;
  mainStorageKey: string | null;
}

interface ReloadParameters {
  ignoreCache?: boolean;
  scriptToEvaluateOnLoad?: string;
}

/**
 * The frames of a target's page with their resources. The Console waits for `CachedResourcesLoaded`, so this event is
 * dispatched even if the first request fails.
 */
export class ResourceTreeModel extends SDKModel<EventTypes> {
  static readonly modelName = 'ResourceTreeModel';

  readonly agent: PageApi;
  readonly storageAgent: StorageApi;
  /**
   * Null for a target without this manager, so each use is guarded. The two managers below are
   * cast to non-null and used without a check, so a target with this model must have them.
   */
  readonly #networkManager: NetworkManager | null;
  readonly #securityOriginManager: SecurityOriginManager;
  readonly #storageKeyManager: StorageKeyManager;
  /**
   * By frame id, in order of arrival, a parent in the same target before its children. `#addFrame`
   * fills it; entries go when a frame is removed.
   */
  readonly framesInternal = new Map<string, ResourceTreeFrame>();
  /**
   * Turns true once, after the first frame tree was handled, and is never reset, even when the
   * tree is requested again. While it is false, detach events and finished requests are ignored.
   */
  #cachedResourcesLoaded = false;
  #lastStorageKeyUpdate = 0;
  /**
   * Non-null after a reload was asked for during a suspension. It also tells that
   * `PageReloadRequested` has been dispatched for it.
   */
  #pendingReload: ReloadParameters | null = null;
  #reloadSuspensionCount = 0;
  isInterstitialShowing = false;
  /** The dialog that the browser shows for the page, which can't answer until it is closed. */
  openDialog: Protocol.Page.JavascriptDialogOpeningEvent | null = null;
  /** The latest main frame, even after it was detached. */
  mainFrame: ResourceTreeFrame | null = null;
  readonly #pendingBackForwardCacheReports = new Set<Protocol.Page.BackForwardCacheNotUsedEvent>();

  constructor(target: Target) {
    super(target);
    this.#networkManager = target.model(NetworkManager);
    this.#networkManager?.addEventListener('RequestFinished', this.#onRequestFinished, this);
    this.#networkManager?.addEventListener('RequestUpdateDropped', this.#onRequestUpdateDropped, this);
    this.agent = target.pageAgent();
    this.storageAgent = target.storageAgent();
    // Not awaited: the command only has to go out before the request for the frame tree, so that
    // changes after the tree are reported as events.
    void this.agent.invoke_enable({});
    this.#securityOriginManager = target.model(SecurityOriginManager) as SecurityOriginManager;
    this.#storageKeyManager = target.model(StorageKeyManager) as StorageKeyManager;
    target.registerPageDispatcher(new PageDispatcher(this));
    void this.#requestFrameTree();
  }

  domModel(): DOMModel {
    return this.target().model(DOMModel) as DOMModel;
  }

  /**
   * Runs at the start and again after a restore from the cache, when it dispatches
   * `CachedResourcesLoaded` another time. An exception from `#addFrameTree` still leaves this
   * method after the `finally` block.
   */
  async #requestFrameTree(): Promise<void> {
    const response = await this.agent.invoke_getResourceTree();
    try {
      this.#addFrameTree(response.getError() ? null : response.frameTree);
    } finally {
      // Even if the frames can't be read, the app's messages must not wait.
      this.#finishLoading();
    }
    // A cache report may have come before the main frame was known from the tree.
    if (this.mainFrame) {
      this.processPendingEvents(this.mainFrame);
    }
  }

  /**
   * A failed reply, a missing tree or the URL `:` adds nothing: `mainFrame` stays as it was and
   * only `CachedResourcesLoaded` follows.
   */
  #addFrameTree(tree: Protocol.Page.FrameResourceTree | null | undefined): void {
    if (tree && tree.frame.url !== ':') {
      this.dispatchEventToListeners('WillLoadCachedResources');
      this.#addFramesRecursively(null, tree);
      this.target().setInspectedURL(tree.frame.url);
    }
  }

  #finishLoading(): void {
    // Set before the events, so that their listeners already find `cachedResourcesLoaded()` true.
    this.#cachedResourcesLoaded = true;
    const runtimeModel = this.target().model(RuntimeModel);
    if (runtimeModel) {
      // The order depends on the frames, so the comparator is set only now, and contexts that
      // exist already may have to change places.
      runtimeModel.setExecutionContextComparator(this.executionContextComparator.bind(this));
      runtimeModel.fireExecutionContextOrderChanged();
    }
    this.dispatchEventToListeners('CachedResourcesLoaded', this);
  }

  #addFramesRecursively(parent: ResourceTreeFrame | null, tree: Protocol.Page.FrameResourceTree): void {
    const payload = tree.frame;
    // After a restore from the cache the root is known already and is reused, which keeps
    // references to it valid.
    const frame = this.framesInternal.get(payload.id) ?? new ResourceTreeFrame(this, parent, payload.id, payload, null);
    if (!parent && payload.parentId) {
      frame.crossTargetParentFrameId = payload.parentId;
    }
    // Added before its children, so listeners hear of a parent first and the children's parents
    // can be looked up.
    this.#addFrame(frame);
    for (const child of tree.childFrames ?? []) {
      this.#addFramesRecursively(frame, child);
    }
    for (const {url, type, mimeType, lastModified, contentSize} of tree.resources ?? []) {
      frame.addResource(
        this.createResourceFromFramePayload(
          payload,
          url,
          resourceTypes[type],
          mimeType,
          lastModified ?? null,
          contentSize ?? null,
        ),
      );
    }
    // Comes after the listed resources, so that an entry for the document in the list wins over
    // the bare one made here.
    this.#ensureDocumentResource(frame, payload, false);
  }

  #ensureDocumentResource(frame: ResourceTreeFrame, payload: Protocol.Page.Frame, isGenerated: boolean): void {
    const {url, mimeType} = payload;
    if (!frame.resourcesMap.has(url)) {
      const resource = this.createResourceFromFramePayload(payload, url, resourceTypes.Document, mimeType, null, null);
      resource.isGenerated = isGenerated;
      frame.addResource(resource);
    }
  }

  createResourceFromFramePayload(
    frame: Protocol.Page.Frame,
    url: string,
    resourceType: ResourceType,
    mimeType: string,
    lastModifiedSeconds: number | null,
    contentSize: number | null,
  ): Resource {
    // The protocol gives seconds and `Date` wants milliseconds: 1.5 becomes 1500. Testing the type
    // instead of the truth value keeps 0 as a date.
    const lastModified = typeof lastModifiedSeconds === 'number' ? new Date(lastModifiedSeconds * 1000) : null;
    return new Resource(
      this,
      null,
      url,
      frame.url,
      frame.id,
      frame.loaderId,
      resourceType,
      mimeType,
      lastModified,
      contentSize,
    );
  }

  /**
   * The map and `mainFrame` are set before the event, because listeners and the updates below read
   * them. A tree of three frames starts three storage key updates, of which the last one counts.
   */
  #addFrame(frame: ResourceTreeFrame): void {
    this.framesInternal.set(frame.id, frame);
    if (frame.isMainFrame()) {
      this.mainFrame = frame;
    }
    this.dispatchEventToListeners('FrameAdded', frame);
    this.updateSecurityOrigins();
    void this.updateStorageKeys();
  }

  /** The frame of the target that sent the request. */
  static frameForRequest(request: NetworkRequest): ResourceTreeFrame | null {
    const model = forRequest(request)?.target().model(ResourceTreeModel);
    return (request.frameId && model?.frameForId(request.frameId)) || null;
  }

  /** The frames of all targets. */
  static frames(): ResourceTreeFrame[] {
    return TargetManager.instance()
      .models(ResourceTreeModel)
      .flatMap(model => model.frames());
  }

  static resourceForURL(url: string): Resource | null {
    for (const {mainFrame} of TargetManager.instance().models(ResourceTreeModel)) {
      const resource = mainFrame?.resourceForURL(url);
      if (resource) {
        return resource;
      }
    }
    return null;
  }

  static reloadAllPages(ignoreCache?: boolean, scriptToEvaluateOnLoad?: string): void {
    for (const model of TargetManager.instance().models(ResourceTreeModel)) {
      // A page inside another page's target is loaded again with its parent, so it isn't asked for
      // a reload of its own. Without a parent target the comparison is with `undefined`, and the
      // page is reloaded.
      if (model.target().parentTarget()?.type() !== Type.FRAME) {
        void model.reloadPage(ignoreCache, scriptToEvaluateOnLoad);
      }
    }
  }

  cachedResourcesLoaded(): boolean {
    return this.#cachedResourcesLoaded;
  }

  frameForId(frameId: string): ResourceTreeFrame | null {
    return this.framesInternal.get(frameId) ?? null;
  }

  frames(): ResourceTreeFrame[] {
    return [...this.framesInternal.values()];
  }

  forAllResources(callback: (resource: Resource) => boolean): boolean {
    return Boolean(this.mainFrame?.callForFrameResources(callback));
  }

  async storageKeyForFrame(frameId: string): Promise<string | null> {
    if (!this.framesInternal.has(frameId)) {
      return null;
    }
    const response = await this.storageAgent.invoke_getStorageKeyForFrame({frameId});
    return response.getError() ? null : response.storageKey;
  }

  async getMainStorageKey(): Promise<string | null> {
    return this.mainFrame ? this.mainFrame.getStorageKey(false) : null;
  }

  getMainSecurityOrigin(): string | null {
    const {mainSecurityOrigin, unreachableMainSecurityOrigin} = this.getSecurityOriginData();
    return mainSecurityOrigin || unreachableMainSecurityOrigin;
  }

  /** Forgets the page's network requests once the backend has accepted the reload. If it refuses, they are kept. */
  async reloadPage(ignoreCache?: boolean, scriptToEvaluateOnLoad?: string): Promise<void> {
    if (!this.#cachedResourcesLoaded) {
      // The developer may ask for it as soon as the window is open.
      await this.once('CachedResourcesLoaded');
    }
    // Read after the wait, when the frames are known. It names the document to reload, so that the
    // backend can refuse if another one has taken its place.
    const loaderId = this.mainFrame?.loaderId;
    if (!loaderId) {
      return;
    }
    if (!this.#pendingReload) {
      this.dispatchEventToListeners('PageReloadRequested', this);
    }
    // The latest parameters replace earlier ones, so several calls end in one reload.
    if (this.#reloadSuspensionCount) {
      this.#pendingReload = {ignoreCache, scriptToEvaluateOnLoad};
      return;
    }
    // Cleared before the wait for the reply, so a reload that is asked for meanwhile is announced
    // as a new one.
    this.#pendingReload = null;
    const response = await this.agent.invoke_reload({ignoreCache, scriptToEvaluateOnLoad, loaderId});
    if (!response.getError()) {
      this.#networkManager?.clearRequests();
      this.dispatchEventToListeners('WillReloadPage');
    }
  }

  /**
   * Suspensions nest: after two calls, one `resumeReload` leaves the count at 1 and the reload
   * waiting.
   */
  suspendReload(): void {
    this.#reloadSuspensionCount++;
  }

  resumeReload(): void {
    this.#reloadSuspensionCount--;
    // The assertion only logs. A count of -1 is truthy, so `reloadPage` would go on storing
    // reloads instead of sending them.
    console.assert(this.#reloadSuspensionCount >= 0, 'Unbalanced call to ResourceTreeModel.resumeReload()');
    if (!this.#reloadSuspensionCount && this.#pendingReload) {
      // `#pendingReload` stays set until `reloadPage` clears it, which keeps `PageReloadRequested`
      // from being dispatched twice.
      const {ignoreCache, scriptToEvaluateOnLoad} = this.#pendingReload;
      void this.reloadPage(ignoreCache, scriptToEvaluateOnLoad);
    }
  }

  navigate(url: string): Promise<Protocol.Page.NavigateResponse> {
    return this.agent.invoke_navigate({url});
  }

  /**
   * For work that shows another page meanwhile. If the inspector is closed or reloaded before the returned function is
   * called, the page goes to the address.
   */
  returnIfLeft(url: string): () => void {
    // One function object for both calls, since `removeEventListener` needs the same reference.
    // Where the global object has no event methods, `?.` turns both calls into no-ops.
    const goBack = () => void this.navigate(url);
    globalThis.addEventListener?.('pagehide', goBack);
    return () => globalThis.removeEventListener?.('pagehide', goBack);
  }

  async navigationHistory(): Promise<{currentIndex: number; entries: Protocol.Page.NavigationEntry[]} | null> {
    const response = await this.agent.invoke_getNavigationHistory();
    return response.getError() ? null : {currentIndex: response.currentIndex, entries: response.entries};
  }

  navigateToHistoryEntry(entry: Protocol.Page.NavigationEntry): void {
    void this.agent.invoke_navigateToHistoryEntry({entryId: entry.id});
  }

  setLifecycleEventsEnabled(enabled: boolean): Promise<Protocol.Page.SetLifecycleEventsEnabledResponse> {
    return this.agent.invoke_setLifecycleEventsEnabled({enabled});
  }

  async fetchAppManifest(): Promise<{
    url: string;
    data: string | null;
    errors: Protocol.Page.AppManifestError[];
  }> {
    const response = await this.agent.invoke_getAppManifest({});
    return response.getError()
      ? {url: response.url, data: null, errors: []}
      : {url: response.url, data: response.data || null, errors: response.errors};
  }

  async getInstallabilityErrors(): Promise<Protocol.Page.InstallabilityError[]> {
    return (await this.agent.invoke_getInstallabilityErrors()).installabilityErrors ?? [];
  }

  getAppId(): Promise<Protocol.Page.GetAppIdResponse> {
    return this.agent.invoke_getAppId();
  }

  /** Sorts a frame's contexts before those of the frames below it. */
  executionContextComparator(a: ExecutionContext, b: ExecutionContext): number {
    // Contexts of different targets get two empty paths and so go straight to
    // `ExecutionContext.comparator`.
    const framesA = a.target() === b.target() ? this.#framesDownTo(a.frameId) : [];
    const framesB = a.target() === b.target() ? this.#framesDownTo(b.frameId) : [];
    let depth = 0;
    // Skips the frames that both paths share. The first test also ends the loop when the paths are
    // equal, where `undefined === undefined` would go on forever.
    while (framesA[depth] && framesA[depth] === framesB[depth]) {
      depth++;
    }
    const frameA = framesA.at(depth);
    const frameB = framesB.at(depth);
    // The branches split here: for `root, b` and `root, a` the depth is 1, and the ids put `a`
    // first.
    if (frameA && frameB) {
      return frameA.id.localeCompare(frameB.id);
    }
    // One path ends inside the other. The shorter goes first, so `root` comes before `root, a`,
    // and a context without a frame before both.
    if (frameA || frameB) {
      return frameA ? 1 : -1;
    }
    return ExecutionContext.comparator(a, b);
  }

  #framesDownTo(frameId: string | undefined): ResourceTreeFrame[] {
    const frames = [];
    // `unshift` puts the outermost frame first. The walk ends at the border of the target, and an
    // unknown or missing id gives an empty path.
    for (let frame = frameId ? this.frameForId(frameId) : null; frame; frame = frame.sameTargetParentFrame()) {
      frames.unshift(frame);
    }
    return frames;
  }

  getSecurityOriginData(): SecurityOriginData {
    const securityOrigins = new Set<string>();
    let mainSecurityOrigin: string | null = null;
    let unreachableMainSecurityOrigin: string | null = null;
    for (const frame of this.framesInternal.values()) {
      const origin = frame.securityOrigin;
      if (!origin) {
        continue;
      }
      securityOrigins.add(origin);
      if (frame.isMainFrame()) {
        mainSecurityOrigin = origin;
        if (frame.unreachableUrl()) {
          unreachableMainSecurityOrigin = new ParsedURL(frame.unreachableUrl()).securityOrigin();
        }
      }
    }
    return {securityOrigins, mainSecurityOrigin, unreachableMainSecurityOrigin};
  }

  async getStorageKeyData(): Promise<StorageKeyData> {
    const storageKeys = new Set<string>();
    let mainStorageKey: string | null = null;
    await Promise.all(
      this.frames().map(async frame => {
        const storageKey = await frame.getStorageKey(false);
        if (frame.isMainFrame()) {
          mainStorageKey = storageKey;
        }
        if (storageKey) {
          storageKeys.add(storageKey);
        }
      }),
    );
    return {storageKeys, mainStorageKey};
  }

  updateSecurityOrigins(): void {
    const data = this.getSecurityOriginData();
    this.#securityOriginManager.setMainSecurityOrigin(
      data.mainSecurityOrigin ?? '',
      data.unreachableMainSecurityOrigin ?? '',
    );
    this.#securityOriginManager.updateSecurityOrigins(data.securityOrigins);
  }

  async updateStorageKeys(): Promise<void> {
    // Taken before the wait. If update 5 starts while 4 is waiting, 4 finds the counter at 5 and
    // drops its result, however late it ends.
    const update = ++this.#lastStorageKeyUpdate;
    const {storageKeys, mainStorageKey} = await this.getStorageKeyData();
    if (update !== this.#lastStorageKeyUpdate) {
      // The frames have changed meanwhile, and a later update may already have set their keys.
      return;
    }
    this.#storageKeyManager.setMainStorageKey(mainStorageKey ?? '');
    this.#storageKeyManager.updateStorageKeys(storageKeys);
  }

  frameAttached(
    frameId: string,
    parentFrameId: string | null | undefined,
    stackTrace?: Protocol.Runtime.StackTrace,
  ): ResourceTreeFrame | null {
    // The check below lets a frame without a known parent pass even before the tree is loaded. An
    // id that is in the map gives null, so nothing is added twice.
    const parent = parentFrameId ? this.frameForId(parentFrameId) : null;
    if ((parent && !this.#cachedResourcesLoaded) || this.framesInternal.has(frameId)) {
      // Frames that are reported before the frame tree are also contained in it.
      return null;
    }
    const frame = new ResourceTreeFrame(this, parent, frameId, null, stackTrace ?? null);
    // The parent is named but not in this target, so only its id is kept.
    if (parentFrameId && !parent) {
      frame.crossTargetParentFrameId = parentFrameId;
    }
    // There is one main frame at a time. If `mainFrame` was detached before, its id is no longer
    // in the map and the call does nothing.
    if (frame.isMainFrame() && this.mainFrame) {
      this.frameDetached(this.mainFrame.id, false);
    }
    this.#addFrame(frame);
    return frame;
  }

  frameNavigated(payload: Protocol.Page.Frame, type?: Protocol.Page.NavigationType): void {
    if (!this.#cachedResourcesLoaded && payload.parentId && this.framesInternal.has(payload.parentId)) {
      return;
    }
    // A navigation may be the first news of a frame, which is then attached under its parent.
    const frame = this.frameForId(payload.id) ?? this.frameAttached(payload.id, payload.parentId);
    if (!frame) {
      console.assert(false, `Frame ${payload.id} navigated, but it could not be attached.`);
      return;
    }
    this.dispatchEventToListeners('FrameWillNavigate', frame);
    frame.navigate(payload);
    if (type) {
      frame.backForwardCacheDetails.restoredFromCache = type === 'BackForwardCacheRestore';
    }
    if (frame.isMainFrame()) {
      this.target().setInspectedURL(frame.url);
    }
    this.dispatchEventToListeners('FrameNavigated', frame);
    if (frame.isPrimaryFrame()) {
      this.primaryPageChanged(frame, PrimaryPageChangeType.NAVIGATION);
    }
    // Resources kept over the navigation are announced again after `FrameNavigated`, even if
    // `navigate` has just announced them.
    for (const resource of frame.resources()) {
      this.dispatchEventToListeners('ResourceAdded', resource);
    }
    this.updateSecurityOrigins();
    void this.updateStorageKeys();

    if (frame.backForwardCacheDetails.restoredFromCache) {
      // The frames below are restored without events of their own.
      FrameManager.instance().modelRemoved(this);
      FrameManager.instance().modelAdded(this);
      // The answer dispatches `FrameAdded` for the known root too, so the manager, to which the
      // model was just added anew, hears of the whole tree.
      void this.#requestFrameTree();
    }
  }

  documentOpened(payload: Protocol.Page.Frame): void {
    // The navigation comes first because it drops resources of the old document; a generated one
    // that was added earlier could go with them.
    this.frameNavigated(payload);
    const frame = this.frameForId(payload.id);
    if (frame) {
      this.#ensureDocumentResource(frame, payload, true);
    }
  }

  frameDetached(frameId: string, isSwap: boolean): void {
    const frame = this.#cachedResourcesLoaded ? this.frameForId(frameId) : null;
    if (!frame) {
      return;
    }
    // The parent has to take the frame out of its children too, so it gets the call if it is in
    // this target.
    const parent = frame.sameTargetParentFrame();
    if (parent) {
      parent.removeChildFrame(frame, isSwap);
    } else {
      frame.remove(isSwap);
    }
    this.updateSecurityOrigins();
    void this.updateStorageKeys();
  }

  /** Right after a navigation the browser may still answer with the storage key of the old document. */
  frameStoppedLoading(frameId: string): void {
    const frame = this.frameForId(frameId);
    if (frame) {
      // `true` makes the frame ask the backend again. This has to come first, since the update
      // then reads the key with `false`.
      void frame.getStorageKey(true);
      void this.updateStorageKeys();
    }
  }

  /** Also called when a prerendered page becomes visible. */
  primaryPageChanged(frame: ResourceTreeFrame, type: PrimaryPageChangeType): void {
    // Done before the event, so that listeners find the cache details of the new page.
    this.processPendingEvents(frame);
    this.dispatchEventToListeners('PrimaryPageChanged', {frame, type});
    // Only the outermost page clears the list; a page inside another one leaves the requests of
    // its surroundings alone.
    if (frame.isOutermostFrame()) {
      this.#networkManager?.clearRequests();
    }
    if (type === 'Navigation') {
      this.#networkManager?.dispatcher.pageHasGone(frame.id, frame.loaderId);
    }
  }

  onBackForwardCacheNotUsed(event: Protocol.Page.BackForwardCacheNotUsedEvent): void {
    const frame = this.mainFrame;
    // Both ids must fit: a report for `root-2` that comes while `root` still has `root-1` waits
    // for the navigation.
    if (frame?.id === event.frameId && frame.loaderId === event.loaderId) {
      frame.setBackForwardCacheDetails(event);
      this.dispatchEventToListeners('BackForwardCacheDetailsUpdated', frame);
    } else {
      this.#pendingBackForwardCacheReports.add(event);
    }
  }

  /** A report may arrive before the navigation to which it belongs. */
  processPendingEvents(frame: ResourceTreeFrame): void {
    if (!frame.isMainFrame()) {
      return;
    }
    for (const report of this.#pendingBackForwardCacheReports) {
      if (report.frameId === frame.id && report.loaderId === frame.loaderId) {
        frame.setBackForwardCacheDetails(report);
        this.#pendingBackForwardCacheReports.delete(report);
        return;
      }
    }
  }

  #onRequestFinished({data: request}: EventTargetEvent<NetworkRequest>): void {
    // Failed requests and requests without a frame add no resource. Before the tree is loaded,
    // finished ones are left to its resource list.
    if (this.#cachedResourcesLoaded && !request.failed && request.frameId) {
      this.frameForId(request.frameId)?.addRequest(request);
    }
  }

  #onRequestUpdateDropped({data}: EventTargetEvent<RequestUpdateDroppedEventData>): void {
    const {url, frameId, loaderId, resourceType, mimeType, lastModified} = data;
    const frame = this.#cachedResourcesLoaded && frameId ? this.frameForId(frameId) : null;
    // A URL that is already listed keeps its resource, which may have a request; the one made here
    // has none.
    if (frame && !frame.resourcesMap.has(url)) {
      const type = resourceTypes[resourceType];
      frame.addResource(
        new Resource(this, null, url, frame.url, frameId, loaderId, type, mimeType, lastModified, null),
      );
    }
  }
}

/** Passes the Page events of one target to its model. */
export class PageDispatcher implements Dispatcher {
  readonly #model: ResourceTreeModel;

  constructor(model: ResourceTreeModel) {
    this.#model = model;
  }

  backForwardCacheNotUsed(event: Protocol.Page.BackForwardCacheNotUsedEvent): void {
    this.#model.onBackForwardCacheNotUsed(event);
  }

  domContentEventFired({timestamp}: Protocol.Page.DomContentEventFiredEvent): void {
    this.#model.dispatchEventToListeners('DOMContentLoaded', timestamp);
  }

  loadEventFired({timestamp}: Protocol.Page.LoadEventFiredEvent): void {
    this.#model.dispatchEventToListeners('Load', {resourceTreeModel: this.#model, loadTime: timestamp});
  }

  lifecycleEvent({frameId, name}: Protocol.Page.LifecycleEventEvent): void {
    this.#model.dispatchEventToListeners('LifecycleEvent', {frameId, name});
  }

  frameAttached({frameId, parentFrameId, stack}: Protocol.Page.FrameAttachedEvent): void {
    this.#model.frameAttached(frameId, parentFrameId, stack);
  }

  frameNavigated({frame, type}: Protocol.Page.FrameNavigatedEvent): void {
    this.#model.frameNavigated(frame, type);
  }

  documentOpened({frame}: Protocol.Page.DocumentOpenedEvent): void {
    this.#model.documentOpened(frame);
  }

  frameDetached({frameId, reason}: Protocol.Page.FrameDetachedEvent): void {
    this.#model.frameDetached(frameId, reason === 'swap');
  }

  frameStoppedLoading({frameId}: Protocol.Page.FrameStoppedLoadingEvent): void {
    this.#model.frameStoppedLoading(frameId);
  }

  frameResized(): void {
    this.#model.dispatchEventToListeners('FrameResized');
  }

  javascriptDialogOpening(event: Protocol.Page.JavascriptDialogOpeningEvent): void {
    // Set before the event, for its listeners. A dialog that no browser handles is dismissed
    // below, so it isn't kept as open.
    this.#model.openDialog = event.hasBrowserHandler ? event : null;
    this.#model.dispatchEventToListeners('JavaScriptDialogOpening', event);
    if (!event.hasBrowserHandler) {
      void this.#model.agent.invoke_handleJavaScriptDialog({accept: false});
    }
  }

  javascriptDialogClosed(): void {
    this.#model.openDialog = null;
  }

  interstitialShown(): void {
    // The flag changes before the event, so listeners read the new state; `interstitialHidden`
    // does the same.
    this.#model.isInterstitialShowing = true;
    this.#model.dispatchEventToListeners('InterstitialShown');
  }

  interstitialHidden(): void {
    this.#model.isInterstitialShowing = false;
    this.#model.dispatchEventToListeners('InterstitialHidden');
  }
}
