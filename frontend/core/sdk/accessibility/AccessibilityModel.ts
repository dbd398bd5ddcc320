/*
 * Holds the accessibility nodes of one target that have been loaded, and asks the browser for
 * others when callers need them. Nodes file themselves here from their constructor, and find their
 * parents and children again through these maps. Browser events replace single nodes or the whole
 * tree and then notify listeners. An update also marks ids whose children may be outdated, and the
 * mark stays until a request for those children succeeds.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {AccessibilityApi, AccessibilityDispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {AccessibilityNode} from './AccessibilityNode.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({TreeUpdated: 'TreeUpdated'});

export interface EventTypes {
  /** Has a root when the whole tree is new. */
  TreeUpdated: {root?: AccessibilityNode};
}

/** The parts of a page's accessibility tree that have been asked for. */
export class AccessibilityModel extends SDKModel<EventTypes> implements AccessibilityDispatcher {
  static readonly modelName = 'AccessibilityModel';

  readonly agent: AccessibilityApi;
  readonly #byId = new Map<string, AccessibilityNode>();
  readonly #byBackendDOMNodeId = new Map<number, AccessibilityNode>();
  readonly #rootsByFrameId = new Map<string, AccessibilityNode>();
  /** Refused requests stay here, so that they aren't repeated before the next document or resumption. */
  readonly #childRequests = new Map<string, Promise<void>>();
  /** Nodes whose loaded children may have changed. The browser only reports the parent of an element that was hidden. */
  readonly #withOldChildren = new Set<string>();
  #root: AccessibilityNode | null = null;

  constructor(target: Target) {
    super(target);
    // Both dispatchers are registered before the agent is enabled, so that no early event is lost.
    target.registerAccessibilityDispatcher(this);
    target.registerDOMDispatcher({documentUpdated: () => this.#childRequests.clear()});
    this.agent = target.accessibilityAgent();
    void this.resumeModel();
  }

  override async resumeModel(): Promise<void> {
    this.#childRequests.clear();
    await this.agent.invoke_enable();
  }

  override async suspendModel(): Promise<void> {
    await this.agent.invoke_disable();
  }

  getAgent(): AccessibilityApi {
    return this.agent;
  }

  /**
   * Leaves the requests for children alone, as these are dropped by a document update or a
   * resumption.
   */
  clear(): void {
    this.#root = null;
    this.#byId.clear();
    this.#byBackendDOMNodeId.clear();
    this.#rootsByFrameId.clear();
    this.#withOldChildren.clear();
  }

  loadComplete({root}: Protocol.Accessibility.LoadCompleteEvent): void {
    // Has to come before the new root is created, because its constructor enters it into the maps
    // that are emptied here.
    this.clear();
    this.#root = new AccessibilityNode(this, root);
    this.dispatchEventToListeners('TreeUpdated', {root: this.#root});
  }

  nodesUpdated({nodes}: Protocol.Accessibility.NodesUpdatedEvent): void {
    this.createNodesFromPayload(nodes);
    for (const {nodeId} of nodes) {
      // The reported nodes are new, but their child ids may still lead to old ones. The mark makes
      // the next request for children go out even if every child is held.
      this.#withOldChildren.add(nodeId);
    }
    this.dispatchEventToListeners('TreeUpdated', {});
  }

  createNodesFromPayload(payloads: Protocol.Accessibility.AXNode[]): AccessibilityNode[] {
    for (const {nodeId, ignored} of payloads) {
      const held = this.#byId.get(nodeId);
      // Compared before the new nodes are created, since these overwrite the held ones. This
      // carries a change down level by level: if the answer for a parent shows that a child has
      // become ignored, that child is marked too, and its own children are asked for again on the
      // next request.
      if (held && held.ignored() !== ignored) {
        this.#withOldChildren.add(nodeId);
      }
    }
    // Keeps the order of the payloads, which requestAndLoadSubTreeToNode relies on for its result.
    return payloads.map(payload => new AccessibilityNode(this, payload));
  }

  /** Loads the accessibility node for the DOM node, with its ancestors, siblings and children. */
  async requestPartialAXTree(node: DOMNode): Promise<void> {
    const {nodes = []} = await this.agent.invoke_getPartialAXTree({nodeId: node.id, fetchRelatives: true});
    this.createNodesFromPayload(nodes);
  }

  async requestRootNode(frameId?: Protocol.Page.FrameId): Promise<AccessibilityNode | undefined> {
    // Without a frame id, only the root that came with loadComplete counts as held.
    const held = frameId ? this.#rootsByFrameId.get(frameId) : this.#root;
    if (held) {
      return held;
    }
    const {node} = await this.agent.invoke_getRootAXNode({frameId});
    return node && new AccessibilityNode(this, node);
  }

  /**
   * Sends a request only if the children are marked as old, have moved or are partly missing. With
   * child ids 2 and 3 of which only 2 is held, one is less than two, so it asks. The parent itself
   * must be loaded already.
   */
  async requestAXChildren(id: string, frameId?: Protocol.Page.FrameId): Promise<AccessibilityNode[]> {
    const parent = this.axNodeForId(id);
    if (!parent) {
      throw new Error('Cannot request children before parent');
    }
    // While an element is hidden, those inside it may be children of one outside.
    const hasMovedChildren = parent.children().some(child => child.parentNode() !== parent);
    if (this.#withOldChildren.has(id) || hasMovedChildren || parent.hasUnloadedChildren()) {
      // The promise is stored before the answer arrives, so callers that come meanwhile wait for
      // the same one. After an error it stays in the map already settled, and later callers pass
      // straight through without a new request.
      await getWithDefault(this.#childRequests, id, async () => {
        const response = await this.agent.invoke_getChildAXNodes({id, frameId});
        if (!response.getError()) {
          this.createNodesFromPayload(response.nodes);
          this.#childRequests.delete(id);
          this.#withOldChildren.delete(id);
        }
      });
    }
    // Looks the ids up again after the wait and so finds the nodes just created. After a refusal
    // these are the children that were held anyway, possibly none.
    return parent.children();
  }

  /** Returns the accessibility node for the DOM node, followed by its ancestors. */
  async requestAndLoadSubTreeToNode(node: DOMNode): Promise<AccessibilityNode[] | null> {
    const chain: AccessibilityNode[] = [];
    for (let held = this.axNodeForDOMNode(node); held; held = held.parentNode()) {
      chain.push(held);
    }
    if (chain.length) {
      return chain;
    }
    // Reached only if no node is held for this DOM node. An answer without nodes gives null, not
    // an empty list.
    const {nodes} = await this.agent.invoke_getAXNodeAndAncestors({backendNodeId: node.backendNodeId()});
    return nodes ? this.createNodesFromPayload(nodes) : null;
  }

  axNodeForId(id: string): AccessibilityNode | null {
    return this.#byId.get(id) ?? null;
  }

  axNodeForDOMNode(node: DOMNode | null): AccessibilityNode | null {
    return (node && this.#byBackendDOMNodeId.get(node.backendNodeId())) ?? null;
  }

  /**
   * Called by the constructor of AccessibilityNode, like the two setters below. The latest node
   * for a key wins.
   */
  setAXNodeForAXId(id: string, node: AccessibilityNode): void {
    this.#byId.set(id, node);
  }

  setAXNodeForBackendDOMNodeId(backendNodeId: Protocol.DOM.BackendNodeId, node: AccessibilityNode): void {
    this.#byBackendDOMNodeId.set(backendNodeId, node);
  }

  setRootAXNodeForFrameId(frameId: Protocol.Page.FrameId, node: AccessibilityNode): void {
    this.#rootsByFrameId.set(frameId, node);
  }
}
