/*
 * Puts a command log beside a profiler view and keeps both on one snapshot: profile fills them,
 * reset empties them, and a WindowChanged event from the profiler passes its selected window on to
 * the log.
 */
import type {PaintProfilerSnapshot} from '#core/sdk/layers/PaintProfiler.ts';
import {PaintProfilerCommandLogView} from '#panels/layer_viewer/PaintProfilerCommandLogView.ts';
import {PaintProfilerView} from '#panels/layer_viewer/PaintProfilerView.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

/** The paint commands of a snapshot, with the time that each takes. */
export class LayerPaintProfilerView extends SplitWidget {
  readonly #log = new PaintProfilerCommandLogView();
  readonly #profiler: PaintProfilerView;
  #snapshot: PaintProfilerSnapshot | null = null;

  constructor(showImage: (url: string) => void) {
    super(true, false);
    this.element.setAttribute('jslog', `${VisualLogging.pane('layers.paint-profiler').track({resize: true})}`);
    this.#profiler = new PaintProfilerView(showImage);
    this.setSidebarWidget(this.#log);
    this.setMainWidget(this.#profiler);
    this.#profiler.addEventListener('WindowChanged', () => this.#log.updateWindow(this.#profiler.selectionWindow()));
    this.setDefaultFocusedChild(this.#log);
  }

  reset(): void {
    // Also makes a profile call that is still waiting for its log leave the views empty.
    this.#snapshot = null;
    this.#profiler.reset();
    this.#log.setCommandLog([]);
  }

  /** Takes ownership of the caller's reference to the snapshot. */
  async profile(snapshot: PaintProfilerSnapshot): Promise<void> {
    this.#snapshot = snapshot;
    const log = (await snapshot.commandLog()) ?? [];
    // Another call or a reset may have come during the wait; the older log must not replace the
    // newer state.
    if (snapshot === this.#snapshot) {
      this.#log.setCommandLog(log);
      void this.#profiler.setSnapshotAndLog(snapshot, log, null);
    }
    // A snapshot that was overtaken is released too, since its reference was handed over as well.
    snapshot.release();
  }

  setScale(scale: number): void {
    this.#profiler.setScale(scale);
  }
}
