/*
 * Turns the paint snapshots of layers into WebGL textures and replaces them as layers are painted
 * or the scale grows. Setting a tree decides which layers are tracked; setScale supplies the
 * renderer, without which no texture is made. Later paints pass through a queue that is worked off
 * while the manager is active. Since snapshots and images arrive asynchronously, each step checks
 * after waiting that its layer or tile is still wanted, and the callback reports each change.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import type {Layer, LayerTreeBase} from '#core/sdk/layers/LayerTreeBase.ts';
import type {SnapshotWithRect} from '#core/sdk/layers/PaintProfiler.ts';
import {loadImage} from '#ui/legacy/controls/UIUtils.ts';
import type {LayerRenderer} from './LayerRenderer.ts';

/**
 * A tile owns its snapshot and texture; both are given up together in #dispose.
 */
export interface Tile {
  readonly record: SnapshotWithRect;
  texture: WebGLTexture | null;
  /** The scale of the texture; 0 before it is rendered, and infinite after disposal. */
  scale: number;
}

/** Keeps textures of the layers' paints. They are rendered again only for a larger scale. */
export class LayerTextureManager {
  readonly #onChanged: () => void;
  readonly #throttler = new Throttler(0);
  /**
   * Its keys are the tracked layers. An empty array means that a layer is tracked but has no tiles
   * yet.
   */
  readonly #tiles = new Map<Layer, Tile[]>();
  /**
   * Being a set, it holds a layer once however often it is painted before its turn.
   */
  readonly #queue = new Set<Layer>();
  #renderer: LayerRenderer | null = null;
  #scale = 0;
  #isActive = false;

  constructor(onChanged: () => void) {
    this.#onChanged = onChanged;
  }

  /**
   * Paints that arrive while inactive stay queued, and activation starts on them.
   */
  setActive(isActive: boolean): void {
    this.#isActive = isActive;
    this.#scheduleUpdate();
  }

  /** Null disposes of all tiles. */
  setLayerTree(tree: LayerTreeBase | null): void {
    const layers = new Set<Layer>();
    tree?.forEachLayer(layer => layer.drawsContent() && layers.add(layer));
    for (const layer of [...this.#tiles.keys()].filter(layer => !layers.has(layer))) {
      this.#dispose(this.tilesForLayer(layer));
      this.#tiles.delete(layer);
      this.#queue.delete(layer);
    }
    // Taken after the removals and before the additions. If no tracked layer is left, the new ones
    // load at once and in parallel, even while inactive; otherwise they join the queue.
    const isFirst = !this.#tiles.size;
    for (const layer of [...layers].filter(layer => !this.#tiles.has(layer))) {
      // The entry must exist first, as both update paths ignore or discard layers that have none.
      this.#tiles.set(layer, []);
      if (isFirst) {
        void this.#updateLayer(layer);
      } else {
        this.layerNeedsUpdate(layer);
      }
    }
  }

  setScale(scale: number, renderer: LayerRenderer): void {
    this.#renderer = renderer;
    // The scale never shrinks: after 1, 2 and 1.5 it is still 2, so zooming out reuses the sharper
    // textures.
    this.#scale = Math.max(this.#scale, scale);
    for (const tile of [...this.#tiles.values()].flat()) {
      void this.#render(tile);
    }
  }

  tilesForLayer(layer: Layer): readonly Tile[] {
    return this.#tiles.get(layer) ?? [];
  }

  layerNeedsUpdate(layer: Layer): void {
    if (this.#tiles.has(layer)) {
      this.#queue.add(layer);
      this.#scheduleUpdate();
    }
  }

  /** Updates one layer at a time. */
  #scheduleUpdate(): void {
    if (this.#isActive && this.#queue.size) {
      void this.#throttler.schedule(async () => {
        const [layer] = this.#queue;
        // Removed before the update, so a paint during it queues the layer again. If the queue was
        // emptied meanwhile, layer is undefined and delete returns false.
        if (this.#queue.delete(layer)) {
          await this.#updateLayer(layer);
          this.#scheduleUpdate();
        }
      });
    }
  }

  async #updateLayer(layer: Layer): Promise<void> {
    const records = (await Promise.all(layer.snapshots())).filter(record => record !== null);
    const tiles = records.map(record => ({record, texture: null, scale: 0}));
    // The old picture stays until the new one is ready, so a layer that is often painted doesn't flicker.
    await Promise.all(tiles.map(tile => this.#render(tile)));
    // The layer may have left the tree during the waits; the new tiles then belong to nobody and
    // must be released here.
    if (!this.#tiles.has(layer)) {
      this.#dispose(tiles);
      return;
    }
    this.#dispose(this.tilesForLayer(layer));
    this.#tiles.set(layer, tiles);
    this.#onChanged();
    // The scale may have grown meanwhile.
    await Promise.all(tiles.map(tile => this.#render(tile)));
  }

  async #render(tile: Tile): Promise<void> {
    const [renderer, scale] = [this.#renderer, this.#scale];
    if (!renderer || tile.scale >= scale) {
      return;
    }
    // Set before waiting, so a second call for the same scale returns early. If the scale goes
    // from 1 to 2 meanwhile, the result for 1 finds 2 here and is dropped.
    tile.scale = scale;
    const url = await tile.record.snapshot.replay(scale);
    const image = url && (await loadImage(url));
    if (image && tile.scale === scale) {
      renderer.deleteTexture(tile.texture);
      tile.texture = renderer.createTexture(image);
      this.#onChanged();
    }
  }

  #dispose(tiles: readonly Tile[]): void {
    for (const tile of tiles) {
      // Infinity makes a later #render return early and a pending one fail its comparison, so no
      // texture is created for a disposed tile.
      tile.scale = Infinity;
      tile.record.snapshot.release();
      this.#renderer?.deleteTexture(tile.texture);
    }
  }
}
