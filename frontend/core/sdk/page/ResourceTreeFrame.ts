/*
 * Models a frame as a node in a tree, with its document's details, its resources and its child
 * frames. The protocol payload supplies the details and is replaced as a whole on navigation,
 * which also empties the resource maps and removes the child frames. Resources are held twice: by
 * key, where all are listed, and by URL, where one is chosen for lookups. Additions and removals
 * are announced through the model, which also finds frames by ID. Parents in the same target are
 * linked directly, while a parent in another target is looked up through that target's model.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DOMModel, ResourceTreeModel} from '#core/sdk/ids.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Resource} from './Resource.ts';

export interface BackForwardCacheDetails {
  /** Undefined until there is a navigation. */
  restoredFromCache?: boolean;
  explanations: Protocol.Page.BackForwardCacheNotRestoredExplanation[];
  explanationsTree?: Protocol.Page.BackForwardCacheNotRestoredExplanationTree;
}

/**
 * A null target stands for the frame's own target, which `getCreationStackTraceData()` fills in.
 */
export interface CreationStackTraceData {
  creationStackTrace: Protocol.Runtime.StackTrace | null;
  creationStackTraceTarget: Target | null;
}

/**
 * Such resources give way to others with the same URL in `resourcesMap`.
 */
function isFetchedByScript(resource: Resource): boolean {
  return resource.resourceType() === resourceTypes.Fetch || resource.resourceType() === resourceTypes.XHR;
}

/** One frame of a page. If a page is spread over several targets, each of them has the frames that it runs. */
export class ResourceTreeFrame {
  readonly #model: ResourceTreeModel;
  /**
   * Fixed for the life of the frame. The parent holds the other direction in `#childFrames`, and
   * both have to agree.
   */
  readonly #sameTargetParentFrame: ResourceTreeFrame | null;
  readonly id: string;
  /**
   * Writable from outside; the class itself only reads it. It is an ID and not a frame, as the
   * parent lives in another target's model.
   */
  crossTargetParentFrameId: string | null = null;
  /**
   * Partial because a frame can be created before its payload is known. The getters below then
   * give an empty string, null or another default.
   */
  #payload: Partial<Protocol.Page.Frame>;
  #creationStackTrace: Protocol.Runtime.StackTrace | null;
  #creationStackTraceTarget: Target | null = null;
  /**
   * Holds the promise and not its value, so callers that come before the answer share one request.
   */
  #storageKey: Promise<string | null> | null = null;
  #childFrames = new Set<ResourceTreeFrame>();
  /**
   * By URL. If a script also fetches the URL of the document or of an image, say, the part of the page is the one that
   * is found here.
   */
  readonly resourcesMap = new Map<string, Resource>();
  /** By key. */
  readonly #resources = new Map<string, Resource>();
  backForwardCacheDetails: BackForwardCacheDetails = {explanations: []};

  constructor(
    model: ResourceTreeModel,
    parentFrame: ResourceTreeFrame | null,
    frameId: string,
    payload: Protocol.Page.Frame | null,
    creationStackTrace: Protocol.Runtime.StackTrace | null,
  ) {
    this.#model = model;
    this.#sameTargetParentFrame = parentFrame;
    this.id = frameId;
    this.#payload = payload ?? {};
    this.#creationStackTrace = creationStackTrace;
    if (parentFrame) {
      // The new frame enters itself into its parent, so creating one is enough to extend the tree.
      // Entering it in the model's list isn't done here.
      parentFrame.#childFrames.add(this);
    }
  }

  get loaderId(): string {
    return this.#payload.loaderId ?? '';
  }

  get name(): string {
    return this.#payload.name ?? '';
  }

  get url(): string {
    return this.#payload.url ?? '';
  }

  domainAndRegistry(): string {
    return this.#payload.domainAndRegistry ?? '';
  }

  get securityOrigin(): string | null {
    return this.#payload.securityOrigin ?? null;
  }

  get securityOriginDetails(): Protocol.Page.SecurityOriginDetails | null {
    return this.#payload.securityOriginDetails ?? null;
  }

  /** The URL that failed to load; empty if the document was loaded. */
  unreachableUrl(): string {
    return this.#payload.unreachableUrl ?? '';
  }

  adFrameStatus(): Protocol.Page.AdFrameStatus | undefined {
    return this.#payload.adFrameStatus;
  }

  /**
   * A frame without an ad status counts as 'none'.
   */
  adFrameType(): Protocol.Page.AdFrameType {
    return this.#payload.adFrameStatus?.adFrameType ?? 'none';
  }

  getSecureContextType(): Protocol.Page.SecureContextType | null {
    return this.#payload.secureContextType ?? null;
  }

  isSecureContext(): boolean {
    // A prefix test accepts both 'Secure' and 'SecureLocalhost', but not 'InsecureScheme'. Without
    // a payload the result is false.
    return Boolean(this.#payload.secureContextType?.startsWith('Secure'));
  }

  getCrossOriginIsolatedContextType(): Protocol.Page.CrossOriginIsolatedContextType | null {
    return this.#payload.crossOriginIsolatedContextType ?? null;
  }

  isCrossOriginIsolated(): boolean {
    // 'NotIsolated' doesn't begin with 'Isolated', so it gives false.
    return Boolean(this.#payload.crossOriginIsolatedContextType?.startsWith('Isolated'));
  }

  getGatedAPIFeatures(): Protocol.Page.GatedAPIFeatures[] | null {
    return this.#payload.gatedAPIFeatures ?? null;
  }

  /** Whether it has no parent frame in its own target. */
  isMainFrame(): boolean {
    return !this.#sameTargetParentFrame;
  }

  /** Whether it has no parent frame in any target. */
  isOutermostFrame(): boolean {
    // The topmost frame of a subframe's target has no parent there, yet it isn't outermost. The
    // parent target's type shows this even while `crossTargetParentFrameId` is still null.
    return (
      this.#model.target().parentTarget()?.type() !== Type.FRAME &&
      !this.#sameTargetParentFrame &&
      !this.crossTargetParentFrameId
    );
  }

  /** Whether it is the main frame of the visible page. */
  isPrimaryFrame(): boolean {
    // Being the top of its target isn't enough, since several targets can each have such a frame.
    return !this.#sameTargetParentFrame && this.#model.target() === TargetManager.instance().primaryPageTarget();
  }

  displayName(): string {
    if (this.isOutermostFrame()) {
      return 'top';
    }
    // A frame that failed to load is labelled after the URL that failed, not after the one it
    // shows instead.
    const {displayName} = new ParsedURL(this.unreachableUrl() || this.url);
    if (!displayName) {
      return 'iframe';
    }
    const readable = ParsedURL.encodedPathToRawPathString(displayName);
    // With the name 'ad' and the readable part 'x.html' the label is 'ad (x.html)'.
    return this.name ? `${this.name} (${readable})` : readable;
  }

  resourceTreeModel(): ResourceTreeModel {
    return this.#model;
  }

  get childFrames(): ResourceTreeFrame[] {
    return [...this.#childFrames];
  }

  sameTargetParentFrame(): ResourceTreeFrame | null {
    return this.#sameTargetParentFrame;
  }

  /**
   * Needs both the parent's ID and a parent target of type FRAME. The result is also null if that
   * target has no resource tree model or doesn't know the ID.
   */
  crossTargetParentFrame(): ResourceTreeFrame | null {
    const parentTarget = this.#model.target().parentTarget();
    if (!this.crossTargetParentFrameId || parentTarget?.type() !== Type.FRAME) {
      return null;
    }
    return parentTarget.model(ResourceTreeModel)?.frameForId(this.crossTargetParentFrameId) ?? null;
  }

  parentFrame(): ResourceTreeFrame | null {
    return this.#sameTargetParentFrame ?? this.crossTargetParentFrame();
  }

  /** The element in the parent document that contains this frame. */
  async getOwnerDeferredDOMNode(): Promise<DeferredDOMNode | null> {
    // The element belongs to the parent's document, so the parent's DOM model has to be asked,
    // which may be in another target.
    return this.parentFrame()?.resourceTreeModel().domModel().getOwnerNodeForFrame(this.id) ?? null;
  }

  async getOwnerDOMNodeOrDocument(): Promise<DOMNode | null> {
    const owner = await this.getOwnerDeferredDOMNode();
    if (owner) {
      return owner.resolvePromise();
    }
    // Only the outermost frame falls back to its document. For any other frame null says that its
    // owner wasn't found.
    return this.isOutermostFrame() ? this.#model.domModel().requestDocument() : null;
  }

  /** Highlights the frame's element in the page, or the document if there is no such element. */
  async highlight(): Promise<void> {
    const parentTarget = this.#model.target().parentTarget();
    // If the parent frame isn't known but the parent target is a frame, that target's DOM model
    // can still find the owner by ID.
    const ownerModel =
      this.parentFrame()?.resourceTreeModel().domModel() ??
      (parentTarget?.type() === Type.FRAME ? parentTarget.model(DOMModel) : null);
    if (ownerModel) {
      const deferredNode = await ownerModel.getOwnerNodeForFrame(this.id);
      if (deferredNode) {
        ownerModel.overlayModel().highlightInOverlay({deferredNode, selectorList: ''}, 'all', true);
      }
      // Stops here even if no owner was found. The document is highlighted only when there is no
      // parent model to ask.
      return;
    }
    const node = await this.#model.domModel().requestDocument();
    node?.domModel().overlayModel().highlightInOverlay({node, selectorList: ''}, 'all', true);
  }

  /** Requested once, and again with `force` after each navigation. */
  getStorageKey(force: boolean): Promise<string | null> {
    if (!this.#storageKey || force) {
      this.#storageKey = this.#model.storageKeyForFrame(this.id);
    }
    return this.#storageKey;
  }

  async getAdScriptId(frameId: string): Promise<Protocol.Page.AdScriptId | null> {
    const reply = await this.#model.agent.invoke_getAdScriptId({frameId});
    // A successful answer without an ID means null and doesn't lead to the second command; only an
    // error does.
    if (!reply.getError()) {
      return reply.adScriptId ?? null;
    }
    // Newer browsers have this command instead.
    return (await this.#model.agent.invoke_getAdScriptAncestry({frameId})).adScriptAncestry?.ancestryChain[0] ?? null;
  }

  async getPermissionsPolicyState(): Promise<Protocol.Page.PermissionsPolicyFeatureState[] | null> {
    const response = await this.#model.agent.invoke_getPermissionsPolicyState({frameId: this.id});
    // Null marks a failed request and so differs from an empty list of states. `getOriginTrials()`
    // below doesn't make that difference and returns an empty list on failure.
    return response.getError() ? null : response.states;
  }

  async getOriginTrials(): Promise<Protocol.Page.OriginTrial[]> {
    const response = await this.#model.agent.invoke_getOriginTrials({frameId: this.id});
    return response.getError() ? [] : response.originTrials;
  }

  /** The stack that created the frame, and the target that its scripts belong to. */
  getCreationStackTraceData(): CreationStackTraceData {
    return {
      creationStackTrace: this.#creationStackTrace,
      creationStackTraceTarget: this.#creationStackTraceTarget ?? this.#model.target(),
    };
  }

  /**
   * Replaces both values together, so a stack is never paired with the target of an earlier one.
   */
  setCreationStackTrace({creationStackTrace, creationStackTraceTarget}: CreationStackTraceData): void {
    this.#creationStackTrace = creationStackTrace;
    this.#creationStackTraceTarget = creationStackTraceTarget;
  }

  setBackForwardCacheDetails(event: Protocol.Page.BackForwardCacheNotUsedEvent): void {
    this.backForwardCacheDetails = {
      restoredFromCache: false,
      explanations: event.notRestoredExplanations,
      explanationsTree: event.notRestoredExplanationsTree,
    };
  }

  /** Switches to another document. Of the old resources, only the document is kept, and only if it is the new one. */
  navigate(payload: Protocol.Page.Frame): void {
    // Must come first: `url` and `loaderId` read the payload, and the steps below need those of
    // the new document.
    this.#payload = payload;
    // Starts the request for the new key without waiting for it, so the rest of the switch happens
    // synchronously.
    void this.getStorageKey(true);
    this.backForwardCacheDetails = {explanations: []};
    // Looked up before the maps are cleared. It can already belong to the new document if its
    // resource was added before this call.
    const document = this.resourcesMap.get(this.url);
    this.resourcesMap.clear();
    this.#resources.clear();
    this.removeChildFrames();
    // The loader tells two loads of the same URL apart: a document from loader '1' is dropped when
    // the payload says '2'. If none was found, undefined equals no loader ID.
    if (document?.loaderId === this.loaderId) {
      // The maps are empty by now, so this announces the document again with 'ResourceAdded'.
      this.addResource(document);
    }
  }

  /** Removes the frames below first. */
  remove(isSwap: boolean): void {
    this.removeChildFrames();
    this.#model.framesInternal.delete(this.id);
    this.#model.dispatchEventToListeners('FrameDetached', {frame: this, isSwap});
  }

  /**
   * `isSwap` applies to this frame only; the frames below it are reported with false.
   */
  removeChildFrame(frame: ResourceTreeFrame, isSwap: boolean): void {
    this.#childFrames.delete(frame);
    frame.remove(isSwap);
  }

  removeChildFrames(): void {
    const frames = this.#childFrames;
    // Replaced before the loop, so `childFrames` is already empty for listeners that run during
    // the removals.
    this.#childFrames = new Set();
    for (const frame of frames) {
      frame.remove(false);
    }
  }

  addResource(resource: Resource): void {
    // Adding the same object again does nothing and sends no event. Another object with an equal
    // key replaces the old one and is announced.
    if (this.#resources.get(resource.key()) === resource) {
      return;
    }
    this.#resources.set(resource.key(), resource);
    const known = this.resourcesMap.get(resource.url);
    // An image replaces a fetch of the same URL, but a fetch doesn't replace an image. Between two
    // of the same sort the later one wins. The one that isn't chosen stays in `#resources` if its
    // key differs.
    if (!known || isFetchedByScript(known) || !isFetchedByScript(resource)) {
      this.resourcesMap.set(resource.url, resource);
    }
    this.#model.dispatchEventToListeners('ResourceAdded', resource);
  }

  addRequest(request: NetworkRequest): void {
    // Built before the check for duplicates because the key comes from the resource. Date and size
    // are null, so the resource takes them from the request.
    const resource = new Resource(
      this.#model,
      request,
      request.url(),
      request.documentURL,
      request.frameId,
      request.loaderId,
      request.resourceType(),
      request.mimeType,
      null,
      null,
    );
    // Compares requests, as the resource made here is a new object each time and would pass the
    // identity check in `addResource()`.
    if (this.#resources.get(resource.key())?.request !== request) {
      this.addResource(resource);
    }
  }

  /**
   * A copy, so callers may add or remove resources while they go through it.
   */
  resources(): Resource[] {
    return [...this.#resources.values()];
  }

  /**
   * The live map and not a copy: it changes with the frame and is emptied by `navigate()`.
   */
  getResourcesMap(): Map<string, Resource> {
    return this.resourcesMap;
  }

  /** Also searches the frames below. */
  resourceForURL(url: string): Resource | null {
    // The frame's own resource wins over one below it. The children are then searched depth first,
    // in the order in which they were added.
    const own = this.resourcesMap.get(url);
    if (own) {
      return own;
    }
    for (const frame of this.#childFrames) {
      const resource = frame.resourceForURL(url);
      if (resource) {
        return resource;
      }
    }
    return null;
  }

  /** Visits the resources of this frame and all below it until the callback returns true. */
  callForFrameResources(callback: (resource: Resource) => boolean): boolean {
    // Goes through `#resources`, so a URL that was loaded as an image and also fetched is visited
    // twice. The result is true if the callback ended the walk, which also keeps the calling frame
    // from visiting its other children.
    return this.resources().some(callback) || this.childFrames.some(frame => frame.callForFrameResources(callback));
  }
}
