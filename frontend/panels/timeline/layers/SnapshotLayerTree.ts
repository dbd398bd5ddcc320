/*
 * Turns the layer data recorded for a frame into a layer tree and loads pictures for its layers
 * and raster tiles. FrameSnapshotLayerTree holds the raw data and makes a SnapshotLayerTree on
 * request. Its load method builds the layers, links them under a root and hands them the recorded
 * paints. Those paints are what snapshots and pictureForRect later replay through the paint
 * profiler model, so both yield nothing useful before load has finished. Layers are found by their
 * id as a string.
 */
import {Console} from '#core/common/events/Console.ts';
import {Layer, LayerTreeBase, type ScrollRect} from '#core/sdk/layers/LayerTreeBase.ts';
import {PaintProfilerModel, type SnapshotWithRect} from '#core/sdk/layers/PaintProfiler.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {LegacyFrameLayerTreeData, LegacyLayerPaintEvent, TraceRect} from '#models/trace/types/Events.ts';

/**
 * Pairs a field of the payload with the scroll rectangle type it is reported as. The payload type
 * takes its region fields from this list, so a new pair extends both.
 */
const REGIONS = [
  ['non_fast_scrollable_region', 'NonFastScrollable'],
  ['touch_event_handler_region', 'TouchEventHandler'],
  ['wheel_event_handler_region', 'WheelEventHandler'],
  ['scroll_event_handler_region', 'RepaintsOnScroll'],
] as const;

type Size = {width: number; height: number};

interface LayerPayload extends Partial<Record<(typeof REGIONS)[number][0], TraceRect>> {
  layer_id: number;
  position?: [number, number];
  bounds?: Size;
  layer_quad?: number[];
  compositing_reasons?: string[];
  compositing_reason_ids?: string[];
  draws_content?: number | boolean;
  gpu_memory_usage?: number;
  owner_node?: number;
  children?: LayerPayload[];
}

interface TilePayload {
  id: string;
  layer_id: number;
  content_rect: TraceRect;
}

interface SnapshotPayload {
  device_viewport_size?: Size;
  active_tiles?: TilePayload[];
  /**
   * A snapshot has either one nested root_layer or a flat list of layers; load accepts both and
   * prefers the root.
   */
  active_tree?: {root_layer?: LayerPayload; layers?: LayerPayload[]};
}

const toRect = ([x, y, width, height]: TraceRect) => ({x, y, width, height});

export class SnapshotLayer extends Layer {
  /**
   * Starts out empty and is filled by the tree's load.
   */
  readonly paints: LegacyLayerPaintEvent[] = [];
  readonly #payload: LayerPayload;
  readonly #model: PaintProfilerModel | null;

  constructor(payload: LayerPayload, model: PaintProfilerModel | null) {
    super();
    this.#payload = payload;
    this.#model = model;
  }

  id(): string {
    return String(this.#payload.layer_id);
  }

  offsetX(): number {
    return this.#payload.position?.[0] ?? 0;
  }

  offsetY(): number {
    return this.#payload.position?.[1] ?? 0;
  }

  width(): number {
    return this.#payload.bounds?.width ?? 0;
  }

  height(): number {
    return this.#payload.bounds?.height ?? 0;
  }

  quad(): readonly number[] {
    return this.#payload.layer_quad ?? [];
  }

  drawsContent(): boolean {
    return Boolean(this.#payload.draws_content);
  }

  paintCount(): number {
    return 0;
  }

  scrollRects(): ScrollRect[] {
    // A region that is missing or an empty array adds nothing to the result.
    return REGIONS.flatMap(([member, type]) =>
      this.#payload[member]?.length ? {type, rect: toRect(this.#payload[member])} : [],
    );
  }

  stickyPositionConstraint(): null {
    return null;
  }

  gpuMemoryUsage(): number {
    return this.#payload.gpu_memory_usage ?? 0;
  }

  async requestCompositingReasons(): Promise<string[]> {
    return this.#payload.compositing_reasons ?? [];
  }

  async requestCompositingReasonIds(): Promise<string[]> {
    return this.#payload.compositing_reason_ids ?? [];
  }

  snapshots(): Array<Promise<SnapshotWithRect | null>> {
    return this.paints.map(async paint => {
      const picture = await paint.picture();
      // Null comes out when the paint has no picture, when there is no model, or when the model
      // gives no snapshot. The array still has one entry per paint, in the order of the paints.
      const snapshot = picture && (await this.#model?.loadSnapshot(picture.serializedPicture));
      return snapshot ? {rect: toRect(picture.rect), snapshot} : null;
    });
  }

  /** One snapshot of all paints that reach into the rectangle, and where the rectangle lies in it. */
  async pictureForRect([x, y, width, height]: TraceRect): Promise<SnapshotWithRect | null> {
    // Takes the rectangle in the same coordinates as the paints. For the rectangle [256, 0, 256,
    // 256], a paint at [200, 0, 100, 50] is used because it spans 200 to 300, but one that ends
    // exactly at 256 is not.
    const pictures = await Promise.all(this.paints.map(paint => paint.picture()));
    const fragments = pictures
      .flatMap(picture => (picture ? {...toRect(picture.rect), picture: picture.serializedPicture} : []))
      .filter(
        other => other.x < x + width && other.x + other.width > x && other.y < y + height && other.y + other.height > y,
      )
      .map(({x, y, picture}) => ({x, y, picture}));
    const snapshot = fragments.length ? await this.#model?.loadSnapshotFromFragments(fragments) : null;
    // The fragments' top left corner becomes the origin of the result. If the paint at x 200 is
    // the leftmost, a rectangle at x 256 lies at 256 - 200 = 56. Without fragments these are
    // Infinity, but then the snapshot is null and they go unused.
    const [left, top] = [Math.min(...fragments.map(({x}) => x)), Math.min(...fragments.map(({y}) => y))];
    return snapshot ? {rect: {x: x - left, y: y - top, width, height}, snapshot} : null;
  }
}

export class SnapshotLayerTree extends LayerTreeBase<SnapshotLayer> {
  #tiles: readonly TilePayload[] = [];

  async load({entry, paints = []}: LegacyFrameLayerTreeData, resolvesNodes: boolean): Promise<void> {
    const {device_viewport_size, active_tiles = [], active_tree = {}} = entry.args.snapshot as SnapshotPayload;
    const tops = active_tree.root_layer ? [active_tree.root_layer] : (active_tree.layers ?? []);
    const ownersOf = ({owner_node, children = []}: LayerPayload): Array<number | undefined> => [
      owner_node,
      ...children.flatMap(ownersOf),
    ];
    this.setViewportSize(device_viewport_size ?? null);
    this.#tiles = active_tiles;
    // Has to finish before the layers are built, because #build looks up their nodes in the map
    // that this fills. With resolvesNodes false, no ids are asked for.
    await this.resolveBackendNodeIds(resolvesNodes ? tops.flatMap(ownersOf) : []);

    // Building also registers the layers by id and finds the content root, which the steps below
    // rely on.
    const layers = tops.map(payload => this.#build(payload));
    // Without a root, the first layer with content becomes the parent of the others.
    const root = active_tree.root_layer ? layers[0] : this.contentRoot();
    this.setRoot(root);
    // With a root_layer the list holds just the root, so nothing is added here. In a flat list
    // where no layer draws content there is no root, and the layers can only be reached by id.
    for (const layer of layers.filter(layer => layer !== root)) {
      root?.addChild(layer);
    }
    for (const paint of paints) {
      // Paints of a layer that is not in this frame are skipped.
      this.layerById(String(paint.layerId()))?.paints.push(paint);
    }
  }

  #build(payload: LayerPayload): SnapshotLayer {
    const target = this.target();
    const layer = new SnapshotLayer(payload, target && PaintProfilerModel.forTarget(target));
    this.layersById.set(layer.id(), layer);
    layer.setNode(this.backendNodeIdToNode().get(payload.owner_node ?? 0) ?? null);
    // A parent is checked before its children, so the content root is the first drawing layer in
    // depth-first order.
    if (!this.contentRoot() && layer.drawsContent()) {
      this.setContentRoot(layer);
    }
    for (const child of payload.children ?? []) {
      layer.addChild(this.#build(child));
    }
    return layer;
  }

  async pictureForRasterTile(id: string): Promise<SnapshotWithRect | null> {
    // Raster events carry the bare id, while the snapshot puts a prefix before it: 0x12 is looked
    // up as cc::Tile/0x12.
    const tile = this.#tiles.find(candidate => candidate.id === `cc::Tile/${id}`);
    const layer = tile && this.layerById(String(tile.layer_id));
    if (!layer) {
      Console.instance().error(tile ? `Layer ${tile.layer_id} for tile ${id} is not found` : `Tile ${id} is missing`);
      return null;
    }
    return await layer.pictureForRect(tile.content_rect);
  }
}

/** The layers of one frame, built when they are asked for. */
export class FrameSnapshotLayerTree {
  readonly #target: Target | null;
  readonly #data: LegacyFrameLayerTreeData;
  readonly #isFresh: boolean;

  /** Any page can replay the pictures, but only the recorded one has the nodes. */
  constructor(target: Target | null, data: LegacyFrameLayerTreeData, isFresh: boolean) {
    this.#target = target;
    this.#data = data;
    this.#isFresh = isFresh;
  }

  async layerTreePromise(): Promise<SnapshotLayerTree> {
    // Each call builds a new tree, so callers don't share layers or their paints.
    const tree = new SnapshotLayerTree(this.#target);
    await tree.load(this.#data, this.#isFresh);
    return tree;
  }
}
