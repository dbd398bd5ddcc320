/*
 * Loads the picture of a paint event, a raster task or a layer and shows it as an image, a command
 * log and a profile with a selectable range. The methods setEvent and setSnapshot put a function
 * into #source, and #load calls it, shares the result among the three parts and releases the
 * snapshot. The overview feeds the other two: it produces the image's URL, and its selected window
 * limits the log. The function in #source also identifies the current request, which lets #load
 * discard a result that came too late.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {PaintProfilerModel, PaintProfilerSnapshot} from '#core/sdk/layers/PaintProfiler.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {isPaint, type Paint, type RasterTask} from '#models/trace/types/Events.ts';
import {PaintProfilerCommandLogView} from '#panels/layer_viewer/PaintProfilerCommandLogView.ts';
import {PaintProfilerView} from '#panels/layer_viewer/PaintProfilerView.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {FrameSnapshotLayerTree} from './SnapshotLayerTree.ts';
import {TimelinePaintImageView} from './TimelinePaintImageView.ts';

/**
 * Delays the loading until it is needed. The caller receives the snapshot together with a
 * reference that it has to release.
 */
type Source = () => Promise<{snapshot: PaintProfilerSnapshot | null; rect?: Protocol.DOM.Rect} | null>;

/** Profiles a paint, a raster task or a layer's snapshot, once the view is on screen. It holds one snapshot at most. */
export class TimelinePaintProfilerView extends SplitWidget {
  readonly #trace: ParsedTrace;
  readonly #image = new TimelinePaintImageView();
  readonly #log = new PaintProfilerCommandLogView();
  readonly #overview = new PaintProfilerView(url => this.#image.showImage(url));
  #source: Source | null = null;
  /**
   * Whether #load has already begun for the current source. It keeps a second wasShown from
   * loading the same source again.
   */
  #isLoaded = false;

  constructor(trace: ParsedTrace) {
    super(false, false);
    this.#trace = trace;
    this.element.classList.add('timeline-paint-profiler-view');
    const split = new SplitWidget(true, false, undefined, 360);
    split.element.classList.add('timeline-paint-profiler-log-split');
    split.setMainWidget(this.#image);
    split.setSidebarWidget(this.#log);
    this.setMainWidget(split);
    this.setSidebarWidget(this.#overview);
    this.setSidebarSize(60);
    this.setResizable(false);
    this.#overview.addEventListener('WindowChanged', () => this.#log.updateWindow(this.#overview.selectionWindow()));
  }

  clear(): void {
    this.#source = null;
    this.#isLoaded = false;
    this.#overview.reset();
    this.#log.setCommandLog([]);
    this.#image.showImage();
  }

  setSnapshot(snapshot: PaintProfilerSnapshot): void {
    // The caller may release its own reference as soon as this returns, as the layers view does,
    // while #load is still waiting for the log. The release at the end of #load matches this one.
    snapshot.addReference();
    this.clear();
    this.#source = async () => ({snapshot});
    // Loads even when hidden, so the reference taken above does not wait for the view to be shown.
    void this.#load();
  }

  /** Returns whether the trace has a picture for the event. */
  setEvent(model: PaintProfilerModel, event: Paint | RasterTask): boolean {
    this.clear();
    this.#source = this.#sourceFor(model, event);
    // When hidden, the source waits for wasShown.
    if (this.isShowing()) {
      void this.#load();
    }
    return this.#source !== null;
  }

  #sourceFor(model: PaintProfilerModel, event: Paint | RasterTask): Source | null {
    if (isPaint(event)) {
      const picture = this.#trace.LayerTree.paintsToSnapshots.get(event)?.args.snapshot.skp64;
      return picture ? async () => ({snapshot: await model.loadSnapshot(picture)}) : null;
    }
    // Without tile data the frame number is -1, which finds no frame, and the result is null.
    const {sourceFrameNumber = -1, tileId}: {sourceFrameNumber?: number; tileId?: {id_ref?: string}} =
      event.args.tileData ?? {};
    const layerTree = this.#trace.Frames.framesById[sourceFrameNumber]?.layerTree;
    const id = tileId?.id_ref;
    if (!layerTree || !id) {
      return null;
    }
    // Only the tile's picture is wanted here, so the layers' nodes are not resolved.
    const frame = new FrameSnapshotLayerTree(model.target(), layerTree, false);
    return async () => (await frame.layerTreePromise()).pictureForRasterTile(id);
  }

  override wasShown(): void {
    super.wasShown();
    void this.#load();
  }

  async #load(): Promise<void> {
    const source = this.#source;
    if (!source || this.#isLoaded) {
      return;
    }
    // Set before the first wait, so that being shown again during the load does not start another
    // one.
    this.#isLoaded = true;
    const {snapshot, rect = null} = (await source()) ?? {};
    const log = (await snapshot?.commandLog()) ?? [];
    // The source may have been replaced or cleared during the waits. The functions are compared by
    // identity, so even the same event set twice counts as a new request.
    if (snapshot && source === this.#source) {
      this.#image.setMask(rect);
      void this.#overview.setSnapshotAndLog(snapshot, log, rect);
      this.#log.setCommandLog(log);
    }
    // Also reached when the result is outdated, so a snapshot that is not shown is released too.
    snapshot?.release();
  }
}
