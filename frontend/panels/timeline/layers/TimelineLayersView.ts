/*
 * Shows the layers of one frame in an outline, a 3D scene and a details pane, which share a single
 * host and so follow the same tree and selection. A frame comes in through showLayerTree and is
 * only turned into a tree when the view is visible. A request to profile a layer from any of the
 * three panes is resolved by the scene and passed to the callback.
 */
import type {PaintProfilerSnapshot} from '#core/sdk/layers/PaintProfiler.ts';
import {LayerDetailsView} from '#panels/layer_viewer/LayerDetailsView.ts';
import {Layers3DView} from '#panels/layer_viewer/Layers3DView.ts';
import {LayerTreeOutline} from '#panels/layer_viewer/LayerTreeOutline.ts';
import {LayerViewHost, type Selection} from '#panels/layer_viewer/LayerViewHost.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {FrameSnapshotLayerTree} from './SnapshotLayerTree.ts';

/** The layers of a frame: as a list, in three dimensions, and the details of one. */
export class TimelineLayersView extends SplitWidget {
  readonly #host = new LayerViewHost();
  #frame: FrameSnapshotLayerTree | null = null;
  #isStale = false;

  /** The snapshot is released after the call. Add a reference to keep it. */
  constructor(showSnapshot: (snapshot: PaintProfilerSnapshot) => void) {
    super(true, false, 'timeline-layers-view');
    this.element.classList.add('timeline-layers-view');
    const outline = new LayerTreeOutline(this.#host);
    const scene = new Layers3DView(this.#host);
    const details = new LayerDetailsView(this.#host);
    const properties = new SplitWidget(true, true, 'timeline-layers-view-details', 300);
    properties.element.classList.add('timeline-layers-view-properties');
    properties.setMainWidget(scene);
    properties.setSidebarWidget(details);
    this.setMainWidget(properties);
    this.setSidebarWidget(outline.widget);

    const onRequested = async ({data}: {data: Selection}): Promise<void> => {
      // The scene resolves the selection whichever pane asked. Without a record the callback is
      // not called.
      const record = await scene.snapshotForSelection(data);
      if (record) {
        showSnapshot(record.snapshot);
        record.snapshot.release();
      }
    };
    outline.addEventListener('PaintProfilerRequested', onRequested);
    scene.addEventListener('PaintProfilerRequested', onRequested);
    details.addEventListener('PaintProfilerRequested', onRequested);
  }

  /** Null lets go of the last frame. */
  showLayerTree(frame: FrameSnapshotLayerTree | null): void {
    this.#frame = frame;
    this.#isStale = true;
    // A frame given while the view is hidden waits for wasShown, which saves building a tree that
    // may never be seen. Null is applied at once even when hidden, so that the host does not keep
    // the old tree.
    if (!frame || this.isShowing()) {
      void this.#update();
    }
  }

  override wasShown(): void {
    super.wasShown();
    if (this.#isStale) {
      void this.#update();
    }
  }

  async #update(): Promise<void> {
    // Cleared before the wait, so that a frame set during it can mark the view stale again.
    this.#isStale = false;
    const frame = this.#frame;
    const tree = await frame?.layerTreePromise();
    // Building takes time, and another frame may have been set meanwhile. If A is still loading
    // when B arrives, A's tree is thrown away, even if it is ready after B's.
    if (frame === this.#frame) {
      this.#host.setLayerTree(tree ?? null);
    }
  }
}
