/*
 * Loads texts by URL on behalf of a target or frame and keeps a record of each load. loadResource
 * stores the record, waits for a slot and then picks a way: the override, the inspected target, or
 * the workbench's own network if the target is ruled out or throws. The outcome is written into
 * the same record object, with an Update event at the start and at the end. Extensions add records
 * of what they loaded themselves. When the primary page changes, waiting loads are cancelled and
 * records dropped.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {netErrorToMessage} from '#core/host/ResourceLoader.ts';
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import {type Deferred, withResolvers} from '#core/platform/PromiseUtilities.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {IOModel, NetworkManager, ResourceTreeModel} from '#core/sdk/ids.ts';
import {type LoadedResource, MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {FrameManager} from './FrameManager.ts';
import type {ResourceTreeFrame} from './ResourceTreeFrame.ts';
import type {PrimaryPageChangeType} from './ResourceTreeModel.ts';
import {readFileThroughNode} from './readFileThroughNode.ts';

/** The target or frame for which a resource is loaded. */
export interface PageResourceLoadInitiator {
  /**
   * At least one of target and frameId has to be set, or no key can be made and the load is
   * refused. With a target alone, its page's main frame is used; with a frame alone, the frame's
   * target is looked up.
   */
  target: Target | null;
  frameId: string | null;
  initiatorUrl: UrlString | null;
}

/** Extensions load resources themselves and only report them. */
export interface ExtensionInitiator {
  target: null;
  frameId: null;
  initiatorUrl: UrlString;
  extensionId: string;
}

export type ResourceLoadInitiator = PageResourceLoadInitiator | ExtensionInitiator;

export interface PageResource {
  /** Null while loading. */
  success: boolean | null;
  /** The length of the text in UTF-16 units. */
  size: number | null;
  /** In milliseconds, including the time spent waiting. */
  duration: number | null;
  /**
   * Not a sign of failure by itself: it is empty after a plain success, but after a successful
   * fallback it tells why the target could not load the resource. The success field decides.
   */
  errorMessage?: string;
  url: UrlString;
  initiator: ResourceLoadInitiator;
}

/** A record of the loader, in the form that can be revealed. */
export class ResourceKey {
  readonly key: string;

  constructor(key: string) {
    this.key = key;
  }
}

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({Update: 'Update'});

export interface EventTypes {
  Update: undefined;
}

interface Options {
  forceNew?: boolean;
  /** Replaces all other ways of loading. */
  loadOverride?: ((url: string) => Promise<LoadedResource>) | null;
  /**
   * Loads beyond this number wait for a slot.
   */
  maxConcurrentLoads?: number;
}

/** The ways to load a resource, as numbered in the usage statistics. */
const LoadedCode = Object.freeze({
  THROUGH_TARGET: 0,
  THROUGH_FRAME: 1,
  THROUGH_PAGE_FAILED: 2,
  FALLBACK: 3,
  BY_SETTING: 5,
  BY_SCHEME: 6,
  ALL_FAILED: 7,
});
/** The code under which loads from here are reported as finished. */
const FINISHED_HERE = 4;

/** The start-up is considered over when no load has finished for this long. */
const STARTUP_QUIET_MS = 3000;

let instance: PageResourceLoader | null = null;

/** Loads resources that the workbench needs but the app hasn't loaded, such as source maps and original sources. */
export class PageResourceLoader extends ObjectWrapper<EventTypes> {
  readonly #loadOverride: Options['loadOverride'];
  readonly #maxConcurrentLoads: number;
  readonly #resources = new Map<string, PageResource>();
  /** The number of running and waiting loads. */
  #loading = 0;
  /**
   * By target id. Loads without a target are missing here, and a finished target stays in the map
   * with 0.
   */
  readonly #loadingByTarget = new Map<string, number>();
  /**
   * In order of arrival; the first one is woken first.
   */
  #waiting: Array<Deferred<void>> = [];
  #startupTimer?: ReturnType<typeof setTimeout>;
  #isStartupReported = false;

  private constructor({loadOverride = null, maxConcurrentLoads = 500}: Options) {
    super();
    this.#loadOverride = loadOverride;
    this.#maxConcurrentLoads = maxConcurrentLoads;
    TargetManager.instance().addModelListener(
      ResourceTreeModel,
      'PrimaryPageChanged',
      this.#onPrimaryPageChanged,
      this,
    );
  }

  static instance(options: Options = {}): PageResourceLoader {
    // The options count only when a loader is created. A later call without forceNew gets the
    // existing loader, whatever options it passes.
    if (!instance || options.forceNew) {
      instance = new PageResourceLoader(options);
    }
    return instance;
  }

  static removeInstance(): void {
    instance = null;
  }

  // ---- Records

  static makeKey(url: string, initiator: ResourceLoadInitiator): string {
    // The frame id wins over the target id: URL a in target main and frame f gives a-f, without
    // the frame a-main. An extension initiator gets no owner here, so keyOf throws.
    const owner = isExtensionInitiator(initiator) ? undefined : (initiator.frameId ?? initiator.target?.id());
    return keyOf(url, owner);
  }

  static makeExtensionKey(url: string, initiator: ResourceLoadInitiator): string {
    return keyOf(url, isExtensionInitiator(initiator) ? initiator.extensionId : undefined);
  }

  /** In the order in which they were first loaded. */
  getResourcesLoaded(): Map<string, PageResource> {
    return this.#resources;
  }

  getScopedResourcesLoaded(): Map<string, PageResource> {
    const targetManager = TargetManager.instance();
    // A new map, unlike the live one that getResourcesLoaded returns. Records of extensions have
    // no target and are always included.
    return new Map(
      [...this.#resources].filter(
        ([, {initiator}]) => isExtensionInitiator(initiator) || targetManager.isInScope(initiator.target),
      ),
    );
  }

  getNumberOfResources(): {loading: number; queued: number; resources: number} {
    // The loading number includes the queued loads: with a limit of 2, three loads give loading 3
    // and queued 1.
    return {loading: this.#loading, queued: this.#waiting.length, resources: this.#resources.size};
  }

  getScopedNumberOfResources(): {loading: number; resources: number} {
    const targetManager = TargetManager.instance();
    let loading = 0;
    for (const [targetId, count] of this.#loadingByTarget) {
      if (targetManager.isInScope(targetManager.targetById(targetId))) {
        loading += count;
      }
    }
    return {loading, resources: this.getScopedResourcesLoaded().size};
  }

  resourceLoadedThroughExtension(resource: PageResource): void {
    // Making the key throws for an initiator without an extension id, before anything is stored.
    this.#resources.set(PageResourceLoader.makeExtensionKey(resource.url, resource.initiator), resource);
    this.dispatchEventToListeners('Update');
  }

  #onPrimaryPageChanged({
    data: {frame, type},
  }: EventTargetEvent<{frame: ResourceTreeFrame; type: PrimaryPageChangeType}>): void {
    if (!frame.isOutermostFrame()) {
      return;
    }
    // Each rejection surfaces in loadResource, which then gives its slot back. Loads that are
    // already running go on.
    for (const {reject} of this.#waiting) {
      reject(new Error('Load canceled due to reload of inspected page'));
    }
    // Emptied before the cancelled loads release their slots, which happens in later microtasks.
    // Otherwise those releases would count them as waiting and try to wake them again.
    this.#waiting = [];
    // Resources that were loaded for the page while it was prerendered are kept.
    const keptTarget = type === 'Activation' ? frame.resourceTreeModel().target() : undefined;
    // Without a kept target the comparison is with undefined, which no initiator's target equals,
    // not even null, so all records go. A load still running keeps writing to its own record,
    // which is then no longer listed.
    for (const [key, {initiator}] of this.#resources) {
      if (initiator.target !== keptTarget) {
        this.#resources.delete(key);
      }
    }
    this.dispatchEventToListeners('Update');
  }

  // ---- Slots

  /** Waits while too many loads are running. Every call needs a matching release, even if it rejects. */
  async #acquireLoadSlot(target: Target | null): Promise<void> {
    // Counted before the wait, so that the number covers waiting loads and the release in
    // loadResource fits in either case.
    this.#loading++;
    if (target) {
      this.#loadingByTarget.set(target.id(), (this.#loadingByTarget.get(target.id()) ?? 0) + 1);
    }
    // With a limit of 2, the third load raises the number to 3 and has to wait.
    if (this.#loading > this.#maxConcurrentLoads) {
      const slot = withResolvers<void>();
      this.#waiting.push(slot);
      await slot.promise;
    }
  }

  #releaseLoadSlot(target: Target | null): void {
    this.#loading--;
    const count = target && this.#loadingByTarget.get(target.id());
    if (target && count) {
      this.#loadingByTarget.set(target.id(), count - 1);
    }
    // Waiting loads are counted in #loading, so they are taken off. With a limit of 2 and three
    // loads, the first to finish leaves 2, one of them waiting; that makes one running, and the
    // waiting one may start.
    const running = this.#loading - this.#waiting.length;
    if (running < this.#maxConcurrentLoads) {
      // One release wakes at most one load, and none if nobody waits.
      this.#waiting.shift()?.resolve();
    }
  }

  // ---- Loading

  /** Rejects with the reason if the resource can't be loaded. */
  async loadResource(url: string, initiator: PageResourceLoadInitiator): Promise<{content: string}> {
    // Throws for an initiator without an owner, before a record or a slot is taken.
    const key = PageResourceLoader.makeKey(url, initiator);
    const resource: PageResource = {success: null, size: null, duration: null, url: url as UrlString, initiator};
    // A repeated load replaces the record under its key, and the map keeps the key's original
    // position.
    this.#resources.set(key, resource);
    this.dispatchEventToListeners('Update');
    const start = performance.now();
    try {
      // Inside the try, so that a load cancelled while waiting is released as well.
      await this.#acquireLoadSlot(initiator.target);
      const {success, content, errorDescription} = await this.#dispatchLoad(url, initiator);
      this.#awaitEndOfStartup();
      resource.errorMessage = errorDescription.message;
      resource.success = success;
      // Turns a reported failure into a rejection. Message and success are set by then, so the
      // catch below leaves them alone; it fills them in only for cancelled loads and for
      // exceptions.
      if (!success) {
        throw new Error(errorDescription.message);
      }
      resource.size = content.length;
      return {content};
    } catch (error) {
      resource.errorMessage ??= error instanceof Error ? error.message : String(error);
      resource.success ??= false;
      throw error;
    } finally {
      resource.duration = performance.now() - start;
      this.#releaseLoadSlot(initiator.target);
      this.dispatchEventToListeners('Update');
    }
  }

  #awaitEndOfStartup(): void {
    if (this.#isStartupReported) {
      return;
    }
    // Each load that comes back with a result restarts the quiet time. If loads are still running
    // when it ends, nothing is reported and the next result starts it again.
    clearTimeout(this.#startupTimer);
    this.#startupTimer = setTimeout(() => {
      if (!this.#isStartupReported && !this.#loading) {
        // The quiet time is taken off again, which gives about the moment of the last result: a
        // timer that fires at 8000 ms reports 5000.
        rnPerfMetrics.developerResourcesStartupLoadingFinishedEvent(
          this.#resources.size,
          performance.now() - STARTUP_QUIET_MS,
        );
        this.#isStartupReported = true;
      }
    }, STARTUP_QUIET_MS);
  }

  async #dispatchLoad(url: string, initiator: PageResourceLoadInitiator): Promise<LoadedResource> {
    // Bypasses the statistics and the choice of a way; the override learns only the URL.
    if (this.#loadOverride) {
      return this.#loadOverride(url);
    }
    const parsedURL = new ParsedURL(url);
    const wantsTarget = getLoadThroughTargetSetting().get();
    // With the setting on, an https URL may go through the target, but a file or data URL may not.
    const mayUseTarget = wantsTarget && !['file', 'data', 'rorezuvu'].includes(parsedURL.scheme);
    userMetrics.developerResourceScheme(this.getDeveloperResourceScheme(parsedURL));

    const content =
      wantsTarget && parsedURL.scheme === 'file' ? await readFileThroughNode(initiator.target, url) : null;
    // Compared with null because an empty file is a valid content. Null means the file wasn't read
    // this way, and loading goes on below.
    if (content !== null) {
      userMetrics.developerResourceLoaded(LoadedCode.THROUGH_TARGET);
      return {success: true, content, errorDescription: {statusCode: 200, message: ''}};
    }

    let failure: string | undefined;
    // A result ends the search even if it says that the load failed, for example with a 404. Only
    // an exception or the lack of a page leads on to the workbench's own network.
    if (mayUseTarget) {
      try {
        const result = await this.#loadThroughPage(url, initiator);
        if (result) {
          return result;
        }
      } catch (error) {
        if (error instanceof Error) {
          userMetrics.developerResourceLoaded(LoadedCode.THROUGH_PAGE_FAILED);
          failure = error.message;
        }
        rnPerfMetrics.developerResourceLoadingFinished(url, LoadedCode.THROUGH_PAGE_FAILED, {
          success: false,
          errorDescription: {message: failure},
        });
      }
    }
    // An https URL that the target couldn't load counts as a fallback, a data URL as ruled out by
    // its scheme, and with the setting off every URL counts as ruled out by the setting.
    const code = mayUseTarget ? LoadedCode.FALLBACK : wantsTarget ? LoadedCode.BY_SCHEME : LoadedCode.BY_SETTING;
    userMetrics.developerResourceLoaded(code);
    rnPerfMetrics.developerResourceLoadingStarted(url, code);

    const result = await MultitargetNetworkManager.instance().loadResource(url);
    if (mayUseTarget && !result.success) {
      userMetrics.developerResourceLoaded(LoadedCode.ALL_FAILED);
    }
    // Added even if the second attempt succeeded, so that the record still tells why the target
    // failed.
    if (failure !== undefined) {
      const {message} = result.errorDescription;
      result.errorDescription.message = `Fetch through target failed: ${failure}; Fallback: ${message}`;
    }
    rnPerfMetrics.developerResourceLoadingFinished(url, FINISHED_HERE, result);
    return result;
  }

  /** Null if there is no page to load through. */
  async #loadThroughPage(url: string, {target, frameId}: PageResourceLoadInitiator): Promise<LoadedResource | null> {
    const knownFrame = !target && frameId ? FrameManager.instance().getFrame(frameId) : null;
    // The main frame is looked up only for a target without a frame id. If both are given, no
    // frame object is needed: the target and the frame id are used as they are.
    const frame = target && !frameId ? await closestFrame(target) : knownFrame;
    // A frame's own target comes first, so a worker's request goes to its page. If no frame is
    // found, the target itself is asked.
    const loadingTarget = frame?.resourceTreeModel().target() ?? target;
    if (!loadingTarget) {
      return null;
    }
    const code = target ? LoadedCode.THROUGH_TARGET : LoadedCode.THROUGH_FRAME;
    userMetrics.developerResourceLoaded(code);
    rnPerfMetrics.developerResourceLoadingStarted(url, code);
    const result = await this.#loadFromTarget(loadingTarget, frame?.id ?? frameId, url);
    rnPerfMetrics.developerResourceLoadingFinished(url, LoadedCode.THROUGH_TARGET, result);
    return result;
  }

  async #loadFromTarget(target: Target, frameId: string | null, url: string): Promise<LoadedResource> {
    // The exception makes the caller fall back to the workbench's own network.
    const networkManager = target.model(NetworkManager);
    if (!networkManager) {
      throw new Error('The target has no network');
    }
    const disableCache = Settings.instance().moduleSetting<boolean>('cache-disabled').get();
    const resource = await networkManager.loadNetworkResource(frameId, url, {disableCache, includeCredentials: true});
    const {success, stream, httpStatusCode, netError, netErrorName} = resource;
    const ioModel = target.model(IOModel);
    try {
      // Without a stream, as when the server refuses, the content is empty and the message below
      // carries the reason.
      const content = stream && ioModel ? await ioModel.readToString(stream) : '';
      const message = netErrorToMessage(netError, httpStatusCode, netErrorName) ?? '';
      return {success, content, errorDescription: {statusCode: httpStatusCode ?? 0, netError, netErrorName, message}};
    } finally {
      // Closed even when reading failed. Nobody waits for it, and an error that the backend
      // answers with is only logged.
      if (stream) {
        void ioModel?.close(stream);
      }
    }
  }

  /** The kind of URL, as numbered in the usage statistics. */
  getDeveloperResourceScheme(parsedURL: ParsedURL | null): number {
    // No URL or no scheme is 1, while a scheme that isn't listed below is 0.
    if (!parsedURL?.scheme) {
      return 1;
    }
    const {scheme, host} = parsedURL;
    // The dot matters: a.localhost is local, mylocalhost is not.
    const isLocal = host === 'localhost' || host.endsWith('.localhost');
    switch (scheme) {
      case 'http':
        return isLocal ? 4 : 2;
      case 'https':
        return isLocal ? 5 : 3;
      case 'data':
        return 6;
      case 'file':
        return 7;
      case 'blob':
        return 8;
      default:
        return 0;
    }
  }
}

/** Whether resources are loaded through the inspected page, with its cookies and from its network. */
export function getLoadThroughTargetSetting(): Setting<boolean> {
  return Settings.instance().createSetting('load-through-target', true);
}

/**
 * The main frame of a page, or of the page around a worker. Workers themselves can only load what the server shares with
 * every origin.
 */
async function closestFrame(target: Target): Promise<ResourceTreeFrame | null> {
  let page: Target | null = target;
  // For a worker started by a worker of a page, this takes two steps up. It ends with null if
  // there is no page above.
  while (page && page.type() !== Type.FRAME) {
    page = page.parentTarget();
  }
  const model = page?.model(ResourceTreeModel);
  // Right after a target is attached its frames may not be known yet, so the main frame is read
  // only after this event.
  if (model && !model.cachedResourcesLoaded()) {
    await model.once('CachedResourcesLoaded');
  }
  return model?.mainFrame ?? null;
}

function isExtensionInitiator(initiator: ResourceLoadInitiator): initiator is ExtensionInitiator {
  // Tested by the property and not by a null target, because an initiator that names only a frame
  // has a null target too.
  return 'extensionId' in initiator;
}

function keyOf(url: string, owner: string | undefined): string {
  // An empty id is refused like a missing one, as its records couldn't be told apart by owner.
  if (!owner) {
    throw new Error('Invalid initiator');
  }
  return `${url}-${owner}`;
}
