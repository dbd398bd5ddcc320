/*
 * Wraps one node as the browser reported it and answers questions about it and its place in the
 * tree. Creating a node enters it into the model, and relatives are looked up there by id on each
 * call, so the answers follow when the model replaces or drops a neighbour. The payload itself
 * stays as it was; a change arrives as a new object.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import type {AccessibilityModel} from './AccessibilityModel.ts';

type AXValue = Protocol.Accessibility.AXValue;

export interface CoreProperty {
  name: 'name' | 'description' | 'value';
  value: AXValue;
}

/** One node of the accessibility tree. It refers to other nodes by id; the model holds those that are loaded. */
export class AccessibilityNode {
  readonly #model: AccessibilityModel;
  readonly #payload: Protocol.Accessibility.AXNode;
  readonly #childIds: string[];
  readonly #deferredDOMNode: DeferredDOMNode | null = null;

  /** Replaces an earlier node with the same id in the model. */
  constructor(model: AccessibilityModel, payload: Protocol.Accessibility.AXNode) {
    this.#model = model;
    this.#payload = payload;
    // Drops repeated ids but keeps their order, so ['2', '2'] counts as one child. A payload
    // without child ids gives an empty list.
    this.#childIds = [...new Set(payload.childIds)];
    model.setAXNodeForAXId(payload.nodeId, this);
    if (payload.backendDOMNodeId) {
      model.setAXNodeForBackendDOMNodeId(payload.backendDOMNodeId, this);
      this.#deferredDOMNode = new DeferredDOMNode(model.target(), payload.backendDOMNodeId);
    }
    // A node with a parent never counts as the root of a frame, even if it carries a frame id.
    if (payload.frameId && !payload.parentId) {
      model.setRootAXNodeForFrameId(payload.frameId, this);
    }
  }

  id(): string {
    return this.#payload.nodeId;
  }

  accessibilityModel(): AccessibilityModel {
    return this.#model;
  }

  ignored(): boolean {
    return this.#payload.ignored;
  }

  ignoredReasons(): Protocol.Accessibility.AXProperty[] | null {
    return (this.ignored() && this.#payload.ignoredReasons) || null;
  }

  role(): AXValue | null {
    return this.#payload.role ?? null;
  }

  name(): AXValue | null {
    return this.#payload.name ?? null;
  }

  description(): AXValue | null {
    return this.#payload.description ?? null;
  }

  value(): AXValue | null {
    return this.#payload.value ?? null;
  }

  properties(): Protocol.Accessibility.AXProperty[] | null {
    return this.#payload.properties ?? null;
  }

  coreProperties(): CoreProperty[] {
    // The result keeps this order and leaves out what the payload lacks.
    return (['name', 'description', 'value'] as const).flatMap(name => {
      const value = this.#payload[name];
      return value ? {name, value} : [];
    });
  }

  /**
   * Null for a root, and also for a parent that isn't loaded.
   */
  parentNode(): AccessibilityNode | null {
    return this.#payload.parentId ? this.#model.axNodeForId(this.#payload.parentId) : null;
  }

  /** The children that are loaded. */
  children(): AccessibilityNode[] {
    return this.#childIds.flatMap(id => this.#model.axNodeForId(id) ?? []);
  }

  /** Counts children that aren't loaded, too. */
  numChildren(): number {
    return this.#childIds.length;
  }

  /**
   * False for a node without children. With two child ids it is true only while neither is held.
   */
  hasOnlyUnloadedChildren(): boolean {
    return this.numChildren() > 0 && !this.children().length;
  }

  hasUnloadedChildren(): boolean {
    return this.children().length < this.numChildren();
  }

  getFrameId(): Protocol.Page.FrameId | null {
    // Climbs to the topmost node and takes the frame id from there. If an ancestor on the way
    // isn't loaded, the result is null.
    return (this.#payload.parentId ? this.parentNode()?.getFrameId() : this.#payload.frameId) ?? null;
  }

  isDOMNode(): boolean {
    return this.#deferredDOMNode !== null;
  }

  backendDOMNodeId(): Protocol.DOM.BackendNodeId | null {
    return this.#deferredDOMNode?.backendNodeId() ?? null;
  }

  deferredDOMNode(): DeferredDOMNode | null {
    return this.#deferredDOMNode;
  }

  /**
   * Does nothing for a node that has no DOM node behind it.
   */
  highlightDOMNode(): void {
    this.#deferredDOMNode?.highlight();
  }
}
