/*
 * Builds a tree of layers from the browser's reports and tells listeners when it changes or a
 * layer is painted. Reports are throttled, then setLayers reuses or creates the layer objects,
 * links them and computes their quads from the root down. A paint event goes straight to its
 * layer, or waits in #pendingPaints for the next rebuild if the layer is unknown. enable has to
 * run first: reports and paints that arrive while the model is disabled leave the tree as it is.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {OverlayModel, ResourceTreeModel} from '#core/sdk/ids.ts';
import {Layer, LayerTreeBase, type ScrollRect, type StickyPositionConstraint} from '#core/sdk/layers/LayerTreeBase.ts';
import {PaintProfilerModel, type SnapshotWithRect} from '#core/sdk/layers/PaintProfiler.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';

type Payload = Protocol.LayerTree.Layer;

const BYTES_PER_PIXEL = 4;
const INVISIBLE = {r: 0, g: 0, b: 0, a: 0};

export class AgentLayer extends Layer {
  readonly #tree: AgentLayerTree;
  #payload: Payload;
  #quad: number[] = [];
  /**
   * Paints seen as events, added to the payload's count until the next payload arrives, which sets
   * this back to 0 so that they aren't counted twice.
   */
  #paintsSincePayload = 0;
  lastPaintRect: Protocol.DOM.Rect | null = null;

  constructor(tree: AgentLayerTree, payload: Payload) {
    super();
    this.#tree = tree;
    this.#payload = payload;
  }

  /** Returns whether the layer has been painted since its last payload, without a paint event. */
  reset(payload: Payload): boolean {
    // Has to run before the payload is replaced, since paintCount refers to the old one. With 3
    // paints in the old payload and one event, a new count of 4 gives false and 5 gives true.
    const wasPainted = payload.paintCount > this.paintCount();
    this.unlink();
    this.#payload = payload;
    this.#paintsSincePayload = 0;
    return wasPainted;
  }

  didPaint(rect: Protocol.DOM.Rect): void {
    this.lastPaintRect = rect;
    this.#paintsSincePayload++;
  }

  id(): string {
    return this.#payload.layerId;
  }

  offsetX(): number {
    return this.#payload.offsetX;
  }

  offsetY(): number {
    return this.#payload.offsetY;
  }

  width(): number {
    return this.#payload.width;
  }

  height(): number {
    return this.#payload.height;
  }

  quad(): readonly number[] {
    return this.#quad;
  }

  drawsContent(): boolean {
    return this.#payload.drawsContent;
  }

  invisible(): boolean {
    return this.#payload.invisible ?? false;
  }

  paintCount(): number {
    return this.#payload.paintCount + this.#paintsSincePayload;
  }

  scrollRects(): readonly ScrollRect[] {
    return this.#payload.scrollRects ?? [];
  }

  /**
   * The payload names the neighbouring layers by id; they are looked up at each call, so the
   * result follows the current tree.
   */
  stickyPositionConstraint(): StickyPositionConstraint | null {
    const constraint = this.#payload.stickyPositionConstraint;
    return constraint
      ? {
          ...constraint,
          nearestLayerShiftingStickyBox: this.#tree.layerById(constraint.nearestLayerShiftingStickyBox ?? ''),
          nearestLayerShiftingContainingBlock: this.#tree.layerById(
            constraint.nearestLayerShiftingContainingBlock ?? '',
          ),
        }
      : null;
  }

  gpuMemoryUsage(): number {
    // An estimate from the size alone: a layer of 80 by 40 that draws content counts as 12800
    // bytes.
    return this.drawsContent() ? this.width() * this.height() * BYTES_PER_PIXEL : 0;
  }

  #reasons(): Promise<Protocol.LayerTree.CompositingReasonsResponse> {
    return this.#tree.target()!.layerTreeAgent().invoke_compositingReasons({layerId: this.id()});
  }

  async requestCompositingReasons(): Promise<string[]> {
    return (await this.#reasons()).compositingReasons ?? [];
  }

  async requestCompositingReasonIds(): Promise<string[]> {
    return (await this.#reasons()).compositingReasonIds ?? [];
  }

  snapshots(): Array<Promise<SnapshotWithRect | null>> {
    const rect = {x: 0, y: 0, width: this.width(), height: this.height()};
    const made = PaintProfilerModel.forTarget(this.#tree.target()!)!.makeSnapshot(this.id());
    return [made.then(snapshot => snapshot && {rect, snapshot})];
  }

  /** Computes the quads of this layer and all layers below it. */
  calculateQuad(parentMatrix: DOMMatrix): void {
    const {offsetX, offsetY, width, height, transform, anchorX = 0, anchorY = 0, anchorZ = 0} = this.#payload;
    // translate returns a new matrix, so the siblings that share parentMatrix aren't affected by
    // the in-place steps below.
    const matrix = parentMatrix.translate(offsetX, offsetY);
    if (transform) {
      // The anchor is a share of the size, and moving there and back makes the transform turn
      // about it. For an 80 by 40 layer at (100, 100), anchored at 0.5 and 0.5 and turned
      // clockwise by 90 degrees, the corner (0, 0) lands at (160, 80).
      const [x, y] = [width * anchorX, height * anchorY];
      // Rounding removes floating-point residue, such as the 6e-17 that a cosine of 90 degrees
      // leaves.
      const rounded = new DOMMatrix(transform.map(value => Number(value.toFixed(9))));
      matrix.translateSelf(x, y, anchorZ).multiplySelf(rounded).translateSelf(-x, -y, -anchorZ);
    }
    this.#quad = [
      [0, 0],
      [width, 0],
      [width, height],
      [0, height],
    ].flatMap(([x, y]) => {
      const point = matrix.transformPoint({x, y});
      // With perspective w can differ from 1, and the division gives the point as it is seen.
      return [point.x / point.w, point.y / point.w];
    });
    for (const child of this.children()) {
      (child as AgentLayer).calculateQuad(matrix);
    }
  }
}

/** A layer stays the same object for as long as its id is announced. */
export class AgentLayerTree extends LayerTreeBase<AgentLayer> {
  /** Parents come before their children. Returns the known layers that are painted anew. */
  async setLayers(payloads: readonly Payload[] | null): Promise<AgentLayer[]> {
    // The one wait comes before the tree is touched; the rest runs without a break, so nobody sees
    // a half-built tree.
    await this.resolveBackendNodeIds(payloads?.map(({backendNodeId}) => backendNodeId) ?? []);
    this.setRoot(null);
    this.setContentRoot(null);
    const painted: AgentLayer[] = [];
    if (!payloads) {
      return painted;
    }
    const known = this.layersById;
    // Layers whose ids aren't announced again stay behind in the old map and so leave the tree.
    this.layersById = new Map();
    let root: AgentLayer | null = null;
    for (const payload of payloads) {
      const {layerId, parentLayerId, backendNodeId = 0} = payload;
      const layer = known.get(layerId) ?? new AgentLayer(this, payload);
      // A layer just created gets the payload it already has, so it doesn't count as painted here.
      if (layer.reset(payload)) {
        painted.push(layer);
      }
      layer.setNode(this.backendNodeIdToNode().get(backendNodeId) ?? null);
      this.layersById.set(layerId, layer);
      if (!this.contentRoot() && layer.drawsContent()) {
        this.setContentRoot(layer);
      }
      if (!parentLayerId) {
        console.assert(!root, 'Multiple root layers');
        root = layer;
        continue;
      }
      const parent = this.layerById(parentLayerId);
      if (!parent) {
        throw new Error(`Missing parent ${parentLayerId} for layer ${layerId}`);
      }
      parent.addChild(layer);
    }
    this.setRoot(root);
    // Needs the finished links, because the quads are computed from parent to child.
    root?.calculateQuad(new DOMMatrix());
    return painted;
  }
}

export interface EventTypes {
  LayerTreeChanged: undefined;
  LayerPainted: AgentLayer;
}

/** Mirrors a page's compositor layers while it is enabled. */
export class LayerTreeModel extends SDKModel<EventTypes> {
  static readonly modelName = 'LayerTreeModel';
  readonly #agent = this.target().layerTreeAgent();
  readonly #throttler = new Throttler(20);
  /** Paints of layers that aren't in the tree yet. */
  readonly #pendingPaints = new Map<string, Protocol.DOM.Rect>();
  #tree: AgentLayerTree | null = null;
  #isEnabled = false;
  #isHighlighted = false;

  constructor(target: Target) {
    super(target);
    target.registerLayerTreeDispatcher(this);
    // The old layers belong to the page that is gone, so the tree is dropped even while disabled;
    // enable then creates a new one.
    target.model(ResourceTreeModel)?.addEventListener('PrimaryPageChanged', () => {
      this.#tree = null;
      if (this.#isEnabled) {
        this.#start();
      }
    });
  }

  /** Null for a target that is not a page. Registers the model on first use, so that other pages don't load it. */
  static forTarget(target: Target): LayerTreeModel | null {
    SDKModel.register(LayerTreeModel, {capabilities: Capability.DOM, autostart: false});
    return target.model(LayerTreeModel);
  }

  enable(): void {
    if (!this.#isEnabled) {
      this.#isEnabled = true;
      this.#start();
    }
  }

  #start(): void {
    this.#pendingPaints.clear();
    // A tree kept from before a pause is used again, which lets its layers stay the same objects.
    this.#tree ??= new AgentLayerTree(this.target());
    void this.#agent.invoke_enable();
    // A page reports its layers with its next change, which a still page never has. An invisible highlight is one. It
    // stays until they are reported: if it were gone before the page draws, nothing would have changed.
    const overlay = this.target().model(OverlayModel);
    void overlay?.highlightRect({x: 0, y: 0, width: 1, height: 1, color: INVISIBLE, outlineColor: INVISIBLE});
    this.#isHighlighted = Boolean(overlay);
  }

  async disable(): Promise<void> {
    if (this.#isEnabled) {
      // Set before the wait so that events arriving meanwhile are ignored.
      this.#isEnabled = false;
      this.#clearHighlight();
      await this.#agent.invoke_disable();
    }
  }

  #clearHighlight(): void {
    // The flag limits this to the model's own highlight: once that is cleared, later reports leave
    // a highlight that others show alone.
    if (this.#isHighlighted) {
      this.#isHighlighted = false;
      void this.target().model(OverlayModel)?.clearHighlight();
    }
  }

  layerTree(): AgentLayerTree | null {
    return this.#tree;
  }

  layerTreeDidChange({layers}: Protocol.LayerTree.LayerTreeDidChangeEvent): void {
    this.#clearHighlight();
    if (this.#isEnabled) {
      void this.#throttler.schedule(() => this.#rebuild(layers ?? null));
    }
  }

  async #rebuild(layers: Payload[] | null): Promise<void> {
    const tree = this.#tree;
    if (!tree) {
      return;
    }
    const painted = await tree.setLayers(layers);
    // Filled in before the event, so that listeners of LayerTreeChanged already find the
    // rectangles.
    for (const [id, clip] of this.#pendingPaints) {
      const layer = tree.layerById(id);
      if (layer) {
        layer.lastPaintRect = clip;
      }
    }
    this.#pendingPaints.clear();
    this.dispatchEventToListeners('LayerTreeChanged');
    // Browsers that send no paint events only count the paints.
    for (const layer of painted) {
      this.dispatchEventToListeners('LayerPainted', layer);
    }
  }

  layerPainted({layerId, clip}: Protocol.LayerTree.LayerPaintedEvent): void {
    const layer = this.#isEnabled && this.#tree?.layerById(layerId);
    if (layer) {
      layer.didPaint(clip);
      this.dispatchEventToListeners('LayerPainted', layer);
    } else if (this.#isEnabled) {
      // A second paint of the same unknown layer replaces the first, so the latest rectangle
      // remains.
      this.#pendingPaints.set(layerId, clip);
    }
  }
}
