/*
 * Passes the protocol's DOM events on to one DOMModel. Each handler takes the fields out of the
 * event object and hands them over as separate arguments, without checking, changing or storing
 * them. The calls are synchronous, so the model sees events in the order in which they are
 * dispatched, and an exception it throws reaches the caller of the handler.
 */
import type {DOMDispatcher as Dispatcher} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMModel} from './DOMModel.ts';

/**
 * `implements` lets the compiler report a handler that is absent or whose parameters don't fit the
 * protocol.
 */
export class DOMDispatcher implements Dispatcher {
  readonly #model: DOMModel;

  constructor(model: DOMModel) {
    this.#model = model;
  }

  /**
   * The event carries no data; the model learns only that something happened.
   */
  documentUpdated(): void {
    this.#model.documentUpdated();
  }

  attributeModified({nodeId, name, value}: Protocol.DOM.AttributeModifiedEvent): void {
    this.#model.attributeModified(nodeId, name, value);
  }

  attributeRemoved({nodeId, name}: Protocol.DOM.AttributeRemovedEvent): void {
    this.#model.attributeRemoved(nodeId, name);
  }

  inlineStyleInvalidated({nodeIds}: Protocol.DOM.InlineStyleInvalidatedEvent): void {
    this.#model.inlineStyleInvalidated(nodeIds);
  }

  characterDataModified({nodeId, characterData}: Protocol.DOM.CharacterDataModifiedEvent): void {
    this.#model.characterDataModified(nodeId, characterData);
  }

  setChildNodes({parentId, nodes}: Protocol.DOM.SetChildNodesEvent): void {
    this.#model.setChildNodes(parentId, nodes);
  }

  childNodeCountUpdated({nodeId, childNodeCount}: Protocol.DOM.ChildNodeCountUpdatedEvent): void {
    this.#model.childNodeCountUpdated(nodeId, childNodeCount);
  }

  /**
   * The first two arguments are both node ids, parent before sibling. Their order matters, because
   * a swap would still name nodes, only the wrong ones.
   */
  childNodeInserted({parentNodeId, previousNodeId, node}: Protocol.DOM.ChildNodeInsertedEvent): void {
    this.#model.childNodeInserted(parentNodeId, previousNodeId, node);
  }

  /**
   * Here, too, the parent comes first, then the child.
   */
  childNodeRemoved({parentNodeId, nodeId}: Protocol.DOM.ChildNodeRemovedEvent): void {
    this.#model.childNodeRemoved(parentNodeId, nodeId);
  }

  shadowRootPushed({hostId, root}: Protocol.DOM.ShadowRootPushedEvent): void {
    this.#model.shadowRootPushed(hostId, root);
  }

  /**
   * Passes the host before the root, as shadowRootPushed() does, but with only the root's id
   * instead of a whole node.
   */
  shadowRootPopped({hostId, rootId}: Protocol.DOM.ShadowRootPoppedEvent): void {
    this.#model.shadowRootPopped(hostId, rootId);
  }

  pseudoElementAdded({parentId, pseudoElement}: Protocol.DOM.PseudoElementAddedEvent): void {
    this.#model.pseudoElementAdded(parentId, pseudoElement);
  }

  pseudoElementRemoved({parentId, pseudoElementId}: Protocol.DOM.PseudoElementRemovedEvent): void {
    this.#model.pseudoElementRemoved(parentId, pseudoElementId);
  }

  distributedNodesUpdated({insertionPointId, distributedNodes}: Protocol.DOM.DistributedNodesUpdatedEvent): void {
    this.#model.distributedNodesUpdated(insertionPointId, distributedNodes);
  }

  topLayerElementsUpdated(): void {
    this.#model.topLayerElementsUpdated();
  }

  scrollableFlagUpdated({nodeId, isScrollable}: Protocol.DOM.ScrollableFlagUpdatedEvent): void {
    this.#model.scrollableFlagUpdated(nodeId, isScrollable);
  }
}
