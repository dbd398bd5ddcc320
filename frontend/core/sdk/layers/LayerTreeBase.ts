/*
 * Holds a tree of compositor layers: subclasses supply a layer's geometry and content, while its
 * links to parent, children and node are kept here. The tree reaches layers in two ways, through
 * the links from its root and through a map by id that is left to subclasses to fill; nothing here
 * keeps the two in step. DOM nodes are fetched by `resolveBackendNodeIds`, which must complete
 * before `backendNodeIdToNode` has them.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DOMModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {SnapshotWithRect} from './PaintProfiler.ts';

export interface ScrollRect {
  rect: Protocol.DOM.Rect;
  type: Protocol.LayerTree.ScrollRectType | 'NonFastScrollable' | 'MainThreadScrollingReason';
}

export interface StickyPositionConstraint {
  stickyBoxRect: Protocol.DOM.Rect;
  containingBlockRect: Protocol.DOM.Rect;
  nearestLayerShiftingStickyBox: Layer | null;
  nearestLayerShiftingContainingBlock: Layer | null;
}

/** A layer of the compositor, either from a live page or from a trace. */
export abstract class Layer {
  #parent: Layer | null = null;
  #children: Layer[] = [];
  #node: DOMNode | null = null;

  abstract id(): string;
  abstract offsetX(): number;
  abstract offsetY(): number;
  abstract width(): number;
  abstract height(): number;
  /** The x and y coordinates of the corners in the viewport, clockwise from the top left. */
  abstract quad(): readonly number[];
  abstract drawsContent(): boolean;
  abstract paintCount(): number;
  abstract scrollRects(): readonly ScrollRect[];
  abstract stickyPositionConstraint(): StickyPositionConstraint | null;
  /** In bytes. */
  abstract gpuMemoryUsage(): number;
  abstract requestCompositingReasons(): Promise<string[]>;
  abstract requestCompositingReasonIds(): Promise<string[]>;
  /** The caller must release them. */
  abstract snapshots(): Array<Promise<SnapshotWithRect | null>>;

  parent(): Layer | null {
    return this.#parent;
  }

  children(): readonly Layer[] {
    return this.#children;
  }

  addChild(child: Layer): void {
    // The assertion only logs, and the child isn't taken out of a former parent's list. So unlink
    // a reused layer first.
    console.assert(!child.#parent, 'Child already has a parent');
    this.#children.push(child);
    child.#parent = this;
  }

  setNode(node: DOMNode | null): void {
    this.#node = node;
  }

  node(): DOMNode | null {
    return this.#node;
  }

  nodeForSelfOrAncestor(): DOMNode | null {
    return this.#node ?? this.#parent?.nodeForSelfOrAncestor() ?? null;
  }

  /** Call this before the layer becomes part of a new tree. */
  protected unlink(): void {
    // Clears this layer's side only; the former parent and children keep their links, so each
    // reused layer needs its own call.
    this.#parent = this.#node = null;
    this.#children = [];
  }
}

export class LayerTreeBase<L extends Layer = Layer> {
  protected layersById = new Map<string, L>();
  readonly #target: Target | null;
  /**
   * An id that is mapped to null counts as known too, and isn't requested again.
   */
  readonly #nodes = new Map<number, DOMNode | null>();
  #root: L | null = null;
  #contentRoot: L | null = null;
  #viewportSize: {width: number; height: number} | null = null;

  constructor(target: Target | null) {
    this.#target = target;
  }

  target(): Target | null {
    return this.#target;
  }

  root(): L | null {
    return this.#root;
  }

  setRoot(root: L | null): void {
    this.#root = root;
  }

  /** The first layer that draws content. */
  contentRoot(): L | null {
    return this.#contentRoot;
  }

  setContentRoot(contentRoot: L | null): void {
    this.#contentRoot = contentRoot;
  }

  viewportSize(): {width: number; height: number} | null {
    return this.#viewportSize;
  }

  setViewportSize(size: {width: number; height: number} | null): void {
    this.#viewportSize = size;
  }

  layerById(id: string): L | null {
    return this.layersById.get(id) ?? null;
  }

  /** Visits parents first. Stops when the callback returns true, and returns whether it did. */
  forEachLayer(callback: (layer: Layer) => unknown, root: Layer | null = this.#root): boolean {
    // Only a strict `true` stops the walk, so a callback may return other values, such as the new
    // length from `push`. If it returns true for the first of two children, the second is never
    // visited.
    return (
      root !== null && (callback(root) === true || root.children().some(child => this.forEachLayer(callback, child)))
    );
  }

  /** Requests only unknown nodes. */
  async resolveBackendNodeIds(ids: Iterable<number | undefined>): Promise<void> {
    // Drops undefined, 0 and repeated ids: with 7 known, [5, undefined, 5, 7] leaves just 5.
    const unknown = new Set([...ids].filter((id): id is number => Boolean(id) && !this.#nodes.has(id!)));
    // Without a target or a DOM model nothing is stored, so a later call tries these ids again.
    const found = unknown.size ? await this.#target?.model(DOMModel)?.pushNodesByBackendIdsToFrontend(unknown) : null;
    for (const [id, node] of found ?? []) {
      this.#nodes.set(id, node);
    }
  }

  backendNodeIdToNode(): ReadonlyMap<number, DOMNode | null> {
    // This is the live map, so later resolutions show up in it.
    return this.#nodes;
  }
}
