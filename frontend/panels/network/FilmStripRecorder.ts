/*
 * Records a screenshot trace around each page reload and turns it into frames for the film strip
 * view. A reload starts `#record`, which then waits on two promises in turn: the first is resolved
 * by `stopRecording`, the second by the tracing client once all events have been handed over. The
 * load event only arms a timer that ends the first wait. All failures on the way end up as status
 * text in the view.
 */
import {Action as UsageAction, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {fromParsedTrace} from '#models/trace/extras/FilmStrip.ts';
import * as Screenshots from '#models/trace/handlers/ScreenshotsHandler.ts';
import {Model} from '#models/trace/ModelImpl.ts';
import {TracingManager} from '#models/trace/TracingManager.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {FilmStripView} from '#ui/legacy/components/perf_ui/FilmStripView.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {isPageEvent} from './isPageEvent.ts';

const UIStrings = {
  hitToReload: 'Hit {PH1} to reload and capture filmstrip.',
  recordingFrames: 'Recording frames...',
  fetchingFrames: 'Fetching frames...',
} as const;
const str_ = i18n.registerUIStrings('panels/network/FilmStripRecorder', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** How long recording continues after the load event, in milliseconds. */
const STOP_DELAY = 1000;

export interface FilmStripOwner {
  isShowing(): boolean;
  /** The start of the log's time axis in seconds; -1 without requests. */
  zeroTime(): number;
}

/** Records screenshots from each reload until shortly after the page has loaded, and shows them in its view. */
export class FilmStripRecorder {
  readonly view = new FilmStripView();
  readonly #owner: FilmStripOwner;
  /** Stops the running recording. Also null while its frames are being fetched. */
  #stop: (() => void) | null = null;
  /**
   * Set from the start of a recording until its frames are shown or it has failed. It therefore
   * covers the fetching too, when a reload must neither start a second trace nor replace the
   * status.
   */
  #isBusy = false;
  #stopTimer = 0;

  constructor(owner: FilmStripOwner) {
    this.#owner = owner;
    this.view.element.classList.add('network-film-strip');
    this.view.element.setAttribute('jslog', `${VisualLogging.section('film-strip')}`);
    this.resetView();
    const targets = TargetManager.instance();
    targets.addModelListener(ResourceTreeModel, 'WillReloadPage', this.#onReload, this, {scoped: true});
    targets.addModelListener(ResourceTreeModel, 'Load', this.#onLoad, this, {scoped: true});
  }

  dispose(): void {
    TargetManager.instance().removeModelListener(ResourceTreeModel, 'WillReloadPage', this.#onReload, this);
    TargetManager.instance().removeModelListener(ResourceTreeModel, 'Load', this.#onLoad, this);
    this.stopRecording();
    this.view.detach();
  }

  /** A recorded reload also clears the log. In that case the status stays. */
  resetView(): void {
    if (!this.#isBusy) {
      const shortcut = ShortcutRegistry.instance().shortcutTitleForAction('inspector-main.reload');
      this.#showStatus(shortcut ? i18nString(UIStrings.hitToReload, {PH1: shortcut}) : '');
    }
  }

  #showStatus(text: string): void {
    this.view.reset();
    this.view.setStatusText(text);
  }

  #onReload(): void {
    // A stop left over from the last load would cut the new recording short: with a load at 0 ms
    // and a reload at 400 ms it would come 600 ms into the reload. If a recording is still
    // running, it simply goes on until the next load.
    clearTimeout(this.#stopTimer);
    if (this.#owner.isShowing() && !this.#isBusy) {
      void this.#record();
    }
  }

  #onLoad(event: object): void {
    if (isPageEvent(event)) {
      clearTimeout(this.#stopTimer);
      this.#stopTimer = window.setTimeout(() => this.stopRecording(), STOP_DELAY);
    }
  }

  /**
   * Only ends the wait in `#record`, which then stops the trace itself. Without a running
   * recording this does nothing, so it may be called at any time.
   */
  stopRecording(): void {
    this.#stop?.();
    this.#stop = null;
  }

  async #record(): Promise<void> {
    const target = TargetManager.instance().scopeTarget();
    const manager = target && TracingManager.forTarget(target);
    // Returning before `#isBusy` is set lets the next reload try again.
    if (!manager) {
      return;
    }
    const batches: Event[][] = [];
    const stopped = Promise.withResolvers<void>();
    const complete = Promise.withResolvers<void>();
    const client = {
      traceEventsCollected: (events: Event[]) => void batches.push(events),
      tracingBufferUsage() {},
      eventsRetrievalProgress() {},
      tracingComplete: complete.resolve,
    };
    // Both fields are set before the first await. A stop that comes while tracing is still
    // starting then resolves the promise early, and the wait below ends at once.
    this.#isBusy = true;
    this.#stop = stopped.resolve;
    this.#showStatus(i18nString(UIStrings.recordingFrames));
    userMetrics.actionTaken(UsageAction.FilmStripStartedRecording);
    const resourceTree = target.model(ResourceTreeModel);
    try {
      // A refused start comes back as a value, not as an exception, so it is thrown here to reach
      // the status text.
      const refusal = (await manager.start(client, '-*,disabled-by-default-rorezuvu.screenshot', '')).getError();
      if (refusal) {
        throw new Error(refusal);
      }
      await stopped.promise;
      this.#showStatus(i18nString(UIStrings.fetchingFrames));
      resourceTree?.suspendReload();
      // Reloading is resumed even if fetching fails; otherwise it would stay suspended.
      await this.#fetchFrames(manager, complete.promise, batches).finally(() => resourceTree?.resumeReload());
    } catch (error) {
      // For example because the Performance panel is recording.
      this.#showStatus(error instanceof Error ? error.message : String(error));
    } finally {
      this.#isBusy = false;
      this.#stop = null;
    }
  }

  async #fetchFrames(manager: TracingManager, complete: Promise<void>, batches: Event[][]): Promise<void> {
    const refusal = await manager.stop();
    if (refusal) {
      throw new Error(refusal);
    }
    // The answer to the stop isn't the end of the data. Parsing before `tracingComplete` would
    // miss batches still on their way.
    await complete;
    const model = Model.createWithSubsetOfHandlers({Screenshots});
    await model.parse(batches.flat()).finally(() => model.resetProcessor());
    // Asked for only after parsing, when the requests of the reload have had time to arrive. The
    // trace counts in microseconds, so 12.5 s becomes 12,500,000.
    const zeroTime = this.#owner.zeroTime();
    this.view.setModel(fromParsedTrace(model.parsedTrace()!, zeroTime < 0 ? undefined : zeroTime * 1_000_000));
  }
}
