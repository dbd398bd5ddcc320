/*
 * Keeps a local tree of a target's nodes, fetched on demand and then changed by the backend's
 * events. requestDocument obtains the root, and nodes are entered in a map by id, through which
 * both events and answers to queries find them. The dispatcher registered in the constructor is
 * given this model to pass events to; the event methods look up the node, change it, and then tell
 * listeners. A dropped document takes the id map and the undo history with it, so ids and nodes
 * must not be kept across documents. In a child target, the document is also hung below the
 * frame's element, which belongs to the parent target's model.
 */
import type {DOMApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {experiments} from '#core/root/Runtime.ts';
import {CSSModel, OverlayModel, ResourceTreeModel, RuntimeModel} from '#core/sdk/ids.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DeferredDOMNode} from './DeferredDOMNode.ts';
import {DOMDispatcher} from './DOMDispatcher.ts';
import {DOMDocument} from './DOMDocument.ts';
import {DOMModelUndoStack} from './DOMModelUndoStack.ts';
import {DOMNode} from './DOMNode.ts';

type NodeId = Protocol.DOM.NodeId;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  AttrModified: 'AttrModified',
  AttrRemoved: 'AttrRemoved',
  CharacterDataModified: 'CharacterDataModified',
  DOMMutated: 'DOMMutated',
  NodeInserted: 'NodeInserted',
  NodeRemoved: 'NodeRemoved',
  DocumentUpdated: 'DocumentUpdated',
  ChildNodeCountUpdated: 'ChildNodeCountUpdated',
  DistributedNodesChanged: 'DistributedNodesChanged',
  MarkersChanged: 'MarkersChanged',
  TopLayerElementsChanged: 'TopLayerElementsChanged',
  ScrollableFlagUpdated: 'ScrollableFlagUpdated',
});

export interface EventTypes {
  AttrModified: {node: DOMNode; name: string};
  AttrRemoved: {node: DOMNode; name: string};
  CharacterDataModified: DOMNode;
  /** When several nodes change in one task, only the last one is announced. */
  DOMMutated: DOMNode;
  /**
   * Also sent for shadow roots, pseudo-elements and the document of a frame in a child target.
   */
  NodeInserted: DOMNode;
  /**
   * The parent is passed along because the node has already been taken out of it when listeners
   * are called.
   */
  NodeRemoved: {node: DOMNode; parent: DOMNode};
  /**
   * Only for top-level models. Dispatched when the old document is dropped, and again when the new one has been
   * fetched.
   */
  DocumentUpdated: DOMModel;
  ChildNodeCountUpdated: DOMNode;
  DistributedNodesChanged: DOMNode;
  MarkersChanged: DOMNode;
  TopLayerElementsChanged: undefined;
  ScrollableFlagUpdated: {node: DOMNode};
}

/**
 * A script may change an inline style in every frame. The interval between requests for its text is at least this long.
 */
const ATTRIBUTE_RELOAD_DELAY = 20;

/** Mirrors the requested part of a target's DOM and keeps it up to date through the page's events. */
export class DOMModel extends SDKModel<EventTypes> {
  static readonly modelName = 'DOMModel';

  readonly agent: DOMApi;
  readonly runtimeModelInternal: RuntimeModel;
  /**
   * Replaced by a new map, not emptied, whenever the document is set; a reference to the old map
   * goes stale. Detached nodes are found here as well, so an entry doesn't prove that the node is
   * in the document.
   */
  idToDOMNode = new Map<NodeId, DOMNode>();
  #document: DOMDocument | null = null;
  /**
   * Set only while the backend's answer is awaited.
   */
  #documentRequest: Promise<DOMDocument | null> | null = null;
  /** If the backend has refused the document, it is asked again only after it announces a new one or resumes. */
  #documentRefused = false;
  /** In a child target: the element in the parent's tree that contains its main frame. */
  #frameOwner: DOMNode | null = null;
  /**
   * A set, so a node whose style changes repeatedly within one interval is asked for once.
   */
  readonly #attributeReloads = new Set<NodeId>();
  #attributeReloadTimer?: ReturnType<typeof setTimeout>;
  /**
   * Not null exactly while a microtask is queued that will announce it.
   */
  #lastMutated: DOMNode | null = null;
  #searchId: string | null = null;

  constructor(target: Target) {
    super(target);
    this.agent = target.domAgent();
    target.registerDOMDispatcher(new DOMDispatcher(this));
    this.runtimeModelInternal = target.model(RuntimeModel) as RuntimeModel;
    // A suspended target is left alone here; resumeModel enables the agent later.
    if (!target.suspended()) {
      void this.agent.invoke_enable({});
    }
    if (experiments.isEnabled('capture-node-creation-stacks')) {
      void this.agent.invoke_setNodeStackTracesEnabled({enable: true});
    }
  }

  static cancelSearch(): void {
    for (const model of TargetManager.instance().models(DOMModel)) {
      model.cancelSearch();
    }
  }

  runtimeModel(): RuntimeModel {
    return this.runtimeModelInternal;
  }

  cssModel(): CSSModel {
    return this.target().model(CSSModel) as CSSModel;
  }

  overlayModel(): OverlayModel {
    return this.target().model(OverlayModel) as OverlayModel;
  }

  /**
   * Null for a top-level target. Other methods use this to tell whether the document has to be
   * attached to a frame's element and whether DocumentUpdated is sent.
   */
  parentModel(): DOMModel | null {
    return this.target().parentTarget()?.model(DOMModel) ?? null;
  }

  getAgent(): DOMApi {
    return this.agent;
  }

  override async suspendModel(): Promise<void> {
    await this.agent.invoke_disable();
    // Done after the agent has answered, so events that arrive before then still find their nodes.
    this.setDocument(null);
  }

  /**
   * Doesn't fetch the document itself; that is left to the next requestDocument.
   */
  override async resumeModel(): Promise<void> {
    this.#documentRefused = false;
    await this.agent.invoke_enable({});
  }

  override dispose(): void {
    // A waiting timer would otherwise send requests for a model that is no longer in use.
    clearTimeout(this.#attributeReloadTimer);
    DOMModelUndoStack.instance().dispose(this);
  }

  /** Ends the state that the minor changes so far have begun, unless this is a minor change, too. */
  markUndoableState(minorChange = false): void {
    if (!minorChange) {
      void DOMModelUndoStack.instance().closeMinorChanges();
    }
  }

  // The document.

  existingDocument(): DOMDocument | null {
    return this.#document;
  }

  /** Callers share one request, because a second one would make the backend assign new ids to all nodes. */
  requestDocument(): Promise<DOMDocument | null> {
    if (this.#document || this.#documentRefused) {
      return Promise.resolve(this.#document);
    }
    // The request clears this field only after its first await, so that can't happen before the
    // assignment here.
    this.#documentRequest ??= this.#fetchDocument();
    return this.#documentRequest;
  }

  /**
   * Stores the new document before it looks for the frame's element. A caller of requestDocument
   * in between gets the document at once, though it may not be attached yet.
   */
  async #fetchDocument(): Promise<DOMDocument | null> {
    const response = await this.agent.invoke_getDocument({});
    this.#documentRequest = null;
    if (response.getError()) {
      // Without this flag, each later call would send another request that is likely to be refused
      // as well.
      this.#documentRefused = true;
      return null;
    }
    if (response.root) {
      this.setDocument(response.root);
    }
    if (!this.#document) {
      console.error('No document');
      return null;
    }
    const parentModel = this.parentModel();
    if (parentModel) {
      // The element known from last time is used while it is still registered. If the parent has
      // dropped its document since, the frame's id leads to the new element.
      const owner = this.#frameOwner?.isRegistered() ? this.#frameOwner : await this.#findFrameOwner(parentModel);
      if (owner) {
        this.attachToFrameOwner(owner);
      }
    }
    // Read again instead of kept in a variable, because the document may have been dropped while
    // the owner was looked up.
    return this.#document;
  }

  async #findFrameOwner(parentModel: DOMModel): Promise<DOMNode | null> {
    // The parent must have its document first, as nodeForId finds only nodes that are registered
    // there.
    await parentModel.requestDocument();
    const frameId = this.target().model(ResourceTreeModel)?.mainFrame?.id;
    return frameId ? parentModel.nodeForId((await parentModel.agent.invoke_getFrameOwner({frameId})).nodeId) : null;
  }

  /** Attaches this child target's document to the element in the parent's tree that contains its frame. */
  attachToFrameOwner(owner: DOMNode): void {
    // Remembered even if nothing else changes, so the next document of this target can be attached
    // without a search.
    this.#frameOwner = owner;
    const previous = owner.contentDocument();
    if (previous === this.#document) {
      return;
    }
    owner.setContentDocument(this.#document);
    owner.setChildren([]);
    if (this.#document) {
      // The parent link crosses from this model into the parent's; code that walks the tree has to
      // expect nodes of different models.
      this.#document.parentNode = owner;
      // Sent by this model, not by the one that owns the element.
      this.dispatchEventToListeners('NodeInserted', this.#document);
    } else if (previous) {
      this.dispatchEventToListeners('NodeRemoved', {node: previous, parent: owner});
    }
  }

  setDocument(payload: Protocol.DOM.Node | null): void {
    // The new map has to be in place before the document is created, because the document's nodes
    // are entered in it.
    this.idToDOMNode = new Map();
    this.#document = payload && 'nodeId' in payload ? this.createDocument(payload) : null;
    // Recorded steps refer to the previous document and can't be undone in another one.
    DOMModelUndoStack.instance().dispose(this);
    if (!this.parentModel()) {
      this.dispatchEventToListeners('DocumentUpdated', this);
    }
  }

  createDocument(payload: Protocol.DOM.Node): DOMDocument {
    return new DOMDocument(this, payload);
  }

  // Finding nodes.

  nodeForId(nodeId: NodeId | null | undefined): DOMNode | null {
    return nodeId ? (this.idToDOMNode.get(nodeId) ?? null) : null;
  }

  registerNode(node: DOMNode): void {
    this.idToDOMNode.set(node.id, node);
  }

  async getOwnerNodeForFrame(frameId: Protocol.Page.FrameId): Promise<DeferredDOMNode | null> {
    const response = await this.agent.invoke_getFrameOwner({frameId});
    return response.getError() ? null : new DeferredDOMNode(this.target(), response.backendNodeId);
  }

  /**
   * Asks the page to tell of nodes. If it replaces its document meanwhile, as when it has finished loading, the answer
   * names no node of the new one, so it is asked again.
   */
  async #askDocument<T>(ask: () => Promise<T>): Promise<T> {
    let document: DOMDocument | null;
    let answer: T;
    do {
      document = await this.requestDocument();
      answer = await ask();
    } while (document !== this.#document && !this.target().suspended());
    return answer;
  }

  /**
   * The answer holds only an id. The node itself must have come through events such as
   * setChildNodes by then, or the result is null.
   */
  async pushNodeToFrontend(objectId: Protocol.Runtime.RemoteObjectId): Promise<DOMNode | null> {
    return this.nodeForId((await this.#askDocument(() => this.agent.invoke_requestNode({objectId}))).nodeId);
  }

  async pushObjectAsNodeToFrontend(object: RemoteObject): Promise<DOMNode | null> {
    return object.isNode() && object.objectId ? this.pushNodeToFrontend(object.objectId) : null;
  }

  async pushNodeByPathToFrontend(path: string): Promise<NodeId | null> {
    return (await this.#askDocument(() => this.agent.invoke_pushNodeByPathToFrontend({path}))).nodeId ?? null;
  }

  /** Ids that don't belong to a node of the page are missing from the map. */
  async pushNodesByBackendIdsToFrontend(
    ids: Iterable<Protocol.DOM.BackendNodeId>,
  ): Promise<Map<Protocol.DOM.BackendNodeId, DOMNode | null> | null> {
    // Copied because an iterable may be readable only once, while the ids are needed for a
    // repeated request and again for matching the answer.
    const backendNodeIds = [...ids];
    const {nodeIds} = await this.#askDocument(() =>
      this.agent.invoke_pushNodesByBackendIdsToFrontend({backendNodeIds}),
    );
    if (!nodeIds) {
      return null;
    }
    // Answers match requests by position, and an id of 0 is left out. For the backend ids 5, 6, 7
    // and the answer 31, 0, 33, the map has 5 with node 31 and 7 with node 33. An id that the
    // mirror doesn't know maps to null.
    return new Map(nodeIds.flatMap((id, index) => (id ? [[backendNodeIds[index], this.nodeForId(id)] as const] : [])));
  }

  /**
   * Throws if there is no document or the request fails, unlike the neighbouring queries, which
   * return null or something empty.
   */
  async getNodesByStyle(computedStyles: Protocol.DOM.CSSComputedStyleProperty[], pierce = false): Promise<NodeId[]> {
    const document = await this.requestDocument();
    if (!document) {
      throw new Error('DOMModel.getNodesByStyle expects to have a document.');
    }
    const response = await this.agent.invoke_getNodesForSubtreeByStyle({nodeId: document.id, computedStyles, pierce});
    if (response.getError()) {
      throw new Error(response.getError());
    }
    return response.nodeIds;
  }

  /** Resolves to the number of results. Use `searchResult` to get each of them. */
  async performSearch(query: string, includeUserAgentShadowDOM: boolean): Promise<number> {
    const response = await this.agent.invoke_performSearch({query, includeUserAgentShadowDOM});
    if (response.getError()) {
      return 0;
    }
    this.#searchId = response.searchId;
    return response.resultCount;
  }

  async searchResult(index: number): Promise<DOMNode | null> {
    const searchId = this.#searchId;
    if (!searchId) {
      return null;
    }
    // The end index is exclusive: for result 4 the range is 4 to 5.
    const {nodeIds} = await this.agent.invoke_getSearchResults({searchId, fromIndex: index, toIndex: index + 1});
    return nodeIds?.length === 1 ? this.nodeForId(nodeIds[0]) : null;
  }

  cancelSearch(): void {
    if (this.#searchId) {
      void this.agent.invoke_discardSearchResults({searchId: this.#searchId});
      // Forgotten at once, so a second call sends nothing and searchResult gives null.
      this.#searchId = null;
    }
  }

  /**
   * Gives an empty list if the answer has no names, so a failure looks like a subtree without
   * classes.
   */
  async classNamesPromise(nodeId: NodeId): Promise<string[]> {
    return (await this.agent.invoke_collectClassNamesFromSubtree({nodeId})).classNames ?? [];
  }

  async querySelector(nodeId: NodeId, selector: string): Promise<NodeId | null> {
    // Only a missing id becomes null; an id of 0 is passed on, so callers should test for both.
    return (await this.agent.invoke_querySelector({nodeId, selector})).nodeId ?? null;
  }

  async querySelectorAll(nodeId: NodeId, selector: string): Promise<NodeId[] | null> {
    return (await this.agent.invoke_querySelectorAll({nodeId, selector})).nodeIds ?? null;
  }

  async getTopLayerElements(): Promise<NodeId[] | null> {
    return (await this.agent.invoke_getTopLayerElements()).nodeIds ?? null;
  }

  async getDetachedDOMNodes(): Promise<Protocol.DOM.DetachedElementInfo[] | null> {
    return (await this.agent.invoke_getDetachedDomNodes()).detachedNodes ?? null;
  }

  async getElementByRelation(
    nodeId: NodeId,
    relation: Protocol.DOM.GetElementByRelationRequestRelation,
  ): Promise<NodeId | null> {
    return (await this.agent.invoke_getElementByRelation({nodeId, relation})).nodeId ?? null;
  }

  async nodeForLocation(x: number, y: number, includeUserAgentShadowDOM: boolean): Promise<DOMNode | null> {
    return this.nodeForId((await this.agent.invoke_getNodeForLocation({x, y, includeUserAgentShadowDOM})).nodeId);
  }

  async getContainerForNode(
    nodeId: NodeId,
    containerName?: string,
    physicalAxes?: Protocol.DOM.PhysicalAxes,
    logicalAxes?: Protocol.DOM.LogicalAxes,
    queriesScrollState?: boolean,
  ): Promise<DOMNode | null> {
    const request = {nodeId, containerName, physicalAxes, logicalAxes, queriesScrollState};
    return this.nodeForId((await this.agent.invoke_getContainerForNode(request)).nodeId);
  }

  // The page's events.

  documentUpdated(): void {
    // Has to be read before the next two lines reset what it depends on. A refused document counts
    // as wanted, because somebody did ask for it.
    const wasWanted = this.#document !== null || this.#documentRefused;
    this.#documentRefused = false;
    this.setDocument(null);
    // Views aren't told about a child target's new document, so nobody else would request it.
    if (wasWanted && this.parentModel()) {
      void this.requestDocument();
    }
  }

  /**
   * An unknown node is skipped silently here, whereas characterDataModified and the child events
   * log an error.
   */
  attributeModified(nodeId: NodeId, name: string, value: string): void {
    const node = this.nodeForId(nodeId);
    if (node) {
      node.setAttributeInternal(name, value);
      this.dispatchEventToListeners('AttrModified', {node, name});
      this.scheduleMutationEvent(node);
    }
  }

  attributeRemoved(nodeId: NodeId, name: string): void {
    const node = this.nodeForId(nodeId);
    if (node) {
      node.removeAttributeInternal(name);
      this.dispatchEventToListeners('AttrRemoved', {node, name});
      this.scheduleMutationEvent(node);
    }
  }

  /**
   * The event brings ids without the new text, so the attributes have to be fetched. The first id
   * starts the timer and later ones join it: with node 5 at 0 ms, and nodes 6 and 5 at 10 ms, two
   * requests go out at about 20 ms.
   */
  inlineStyleInvalidated(nodeIds: NodeId[]): void {
    for (const nodeId of nodeIds) {
      this.#attributeReloads.add(nodeId);
    }
    this.#attributeReloadTimer ??= setTimeout(() => {
      // Cleared so that the next event can start a new timer; the assignment above does nothing
      // while one is set.
      this.#attributeReloadTimer = undefined;
      for (const nodeId of this.#attributeReloads) {
        void this.#reloadAttributes(nodeId);
      }
      this.#attributeReloads.clear();
    }, ATTRIBUTE_RELOAD_DELAY);
  }

  async #reloadAttributes(nodeId: NodeId): Promise<void> {
    const {attributes} = await this.agent.invoke_getAttributes({nodeId});
    // Looked up after the answer, since the node may have been removed or the document replaced in
    // the meantime.
    const node = this.nodeForId(nodeId);
    // The result of setAttributesPayload decides whether listeners are told, so an answer that
    // brings nothing new stays quiet.
    if (attributes && node?.setAttributesPayload(attributes)) {
      this.dispatchEventToListeners('AttrModified', {node, name: 'style'});
      this.scheduleMutationEvent(node);
    }
  }

  characterDataModified(nodeId: NodeId, text: string): void {
    const node = this.#expectedNode(nodeId, 'nodeId');
    if (node) {
      node.setNodeValueInternal(text);
      this.#announce('CharacterDataModified', node);
    }
  }

  setChildNodes(parentId: NodeId, payloads: Protocol.DOM.Node[]): void {
    // A parent id of 0 marks a tree outside the document, of which the first payload is the root.
    // Without a parent and without payloads, nothing happens.
    if (!parentId && payloads.length) {
      this.setDetachedRoot(payloads[0]);
    } else {
      this.nodeForId(parentId)?.setChildrenPayload(payloads);
    }
  }

  /** A node that isn't part of the document. It can be found by id but has no parent here. */
  setDetachedRoot(payload: Protocol.DOM.Node): DOMNode {
    // A detached document is created but doesn't become the model's own document, so
    // requestDocument is unaffected.
    return payload.nodeName === '#document' ? this.createDocument(payload) : DOMNode.create(this, null, false, payload);
  }

  childNodeCountUpdated(nodeId: NodeId, count: number): void {
    const node = this.#expectedNode(nodeId, 'nodeId');
    if (node) {
      node.setChildNodeCount(count);
      this.#announce('ChildNodeCountUpdated', node);
    }
  }

  childNodeInserted(parentId: NodeId, previousId: NodeId, payload: Protocol.DOM.Node): void {
    const parent = this.#expectedNode(parentId, 'parentId');
    if (parent) {
      // The previous sibling is passed as null if its id is 0 or unknown.
      this.#announce('NodeInserted', parent.insertChild(this.nodeForId(previousId), payload));
    }
  }

  childNodeRemoved(parentId: NodeId, nodeId: NodeId): void {
    if (!this.#remove(parentId, nodeId)) {
      console.error('parentId or nodeId could not be resolved to a node');
    }
  }

  shadowRootPushed(hostId: NodeId, payload: Protocol.DOM.Node): void {
    const host = this.nodeForId(hostId);
    if (host) {
      const root = DOMNode.create(this, host.ownerDocument, true, payload);
      // Linked by hand before the event is sent, so listeners can already walk from the root to
      // its host. The newest root is put first in the host's list.
      root.parentNode = host;
      host.shadowRootsInternal.unshift(root);
      this.#announce('NodeInserted', root);
    }
  }

  shadowRootPopped(hostId: NodeId, rootId: NodeId): void {
    // The result is ignored, so unknown ids cause no error message here, unlike in
    // childNodeRemoved.
    this.#remove(hostId, rootId);
  }

  pseudoElementAdded(parentId: NodeId, payload: Protocol.DOM.Node): void {
    const parent = this.nodeForId(parentId);
    if (!parent) {
      return;
    }
    const type = payload.pseudoType;
    if (!type) {
      console.error('DOMModel._pseudoElementAdded expects pseudoType to be defined.');
      return;
    }
    const count = parent.pseudoElements().get(type)?.length;
    // A second 'before' under the same parent is logged and dropped, while a second
    // 'scroll-marker' is added. 'column' must match as a whole; the other two alternatives match
    // as prefixes.
    if (count && !/^(view-transition|scroll-|column$)/.test(type)) {
      console.error(
        'DOMModel.pseudoElementAdded expects parent to not already have this pseudo type added; only ' +
          'view-transition* and scrolling pseudo elements can coexist under the same parent. ' +
          `${count} elements of type ${type} already exist on parent.`,
      );
      return;
    }
    this.#announce('NodeInserted', parent.addPseudoElement(type, payload));
  }

  pseudoElementRemoved(parentId: NodeId, pseudoElementId: NodeId): void {
    this.#remove(parentId, pseudoElementId);
  }

  distributedNodesUpdated(insertionPointId: NodeId, distributedNodes: Protocol.DOM.BackendNode[]): void {
    const node = this.nodeForId(insertionPointId);
    if (node) {
      node.setDistributedNodePayloads(distributedNodes);
      this.#announce('DistributedNodesChanged', node);
    }
  }

  topLayerElementsUpdated(): void {
    this.dispatchEventToListeners('TopLayerElementsChanged');
  }

  scrollableFlagUpdated(nodeId: NodeId, isScrollable: boolean): void {
    const node = this.nodeForId(nodeId);
    // Listeners hear only of real changes; a repeated report of the same value ends here.
    if (node && node.isScrollable() !== isScrollable) {
      node.setIsScrollable(isScrollable);
      this.dispatchEventToListeners('ScrollableFlagUpdated', {node});
    }
  }

  #expectedNode(nodeId: NodeId, role: string): DOMNode | null {
    const node = this.nodeForId(nodeId);
    if (!node) {
      console.error(`${role} could not be resolved to a node`);
    }
    return node;
  }

  /** Returns false if either node is unknown. */
  #remove(parentId: NodeId, nodeId: NodeId): boolean {
    const parent = this.nodeForId(parentId);
    const node = this.nodeForId(nodeId);
    if (!parent || !node) {
      return false;
    }
    // The node leaves the tree first and the id map next, so listeners of NodeRemoved no longer
    // find it in either. They still get the node object itself.
    parent.removeChild(node);
    this.unbind(node);
    this.dispatchEventToListeners('NodeRemoved', {node, parent});
    this.scheduleMutationEvent(node);
    return true;
  }

  /** Forgets a subtree. The document of a frame in another target is left to that target's model. */
  unbind(node: DOMNode): void {
    // Without this, removed nodes would stay in the map and late events would go on changing them.
    this.idToDOMNode.delete(node.id);
    for (const below of node.nodesBelow()) {
      if (below.domModel() === this) {
        this.unbind(below);
      }
    }
  }

  /**
   * Takes only events whose payload is the node itself; the others are dispatched where they
   * occur, but also schedule a mutation event where the tree has changed.
   */
  #announce(
    event: 'NodeInserted' | 'CharacterDataModified' | 'ChildNodeCountUpdated' | 'DistributedNodesChanged',
    node: DOMNode,
  ): void {
    this.dispatchEventToListeners(event, node);
    this.scheduleMutationEvent(node);
  }

  scheduleMutationEvent(node: DOMNode): void {
    if (!this.hasEventListeners('DOMMutated')) {
      return;
    }
    // Only the first change of a burst queues a microtask. If A and then B change in one task, A
    // queues it, B replaces A in the field, and B alone is announced.
    if (!this.#lastMutated) {
      queueMicrotask(() => {
        const last = this.#lastMutated as DOMNode;
        // Reset before listeners run, so a change that one of them makes queues an announcement of
        // its own.
        this.#lastMutated = null;
        this.dispatchEventToListeners('DOMMutated', last);
      });
    }
    this.#lastMutated = node;
  }
}
