/*
 * Records one performance trace and returns it as a trace file. A caller constructs the
 * controller, awaits `startRecording`, may wait on `untilOver`, then calls `stopRecording` and in
 * the end `dispose`. Meanwhile the tracing manager calls back with batches of events, which pile
 * up in one array. Completion, a refused stop, the loss of the root target and `dispose` all
 * settle the same promise: null stands for a whole trace, a string for the reason there is none.
 * The first of them wins, as later calls to resolve a settled promise do nothing.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {conditions, experiments} from '#core/root/Runtime.ts';
import {CPUThrottlingManager, NoThrottlingOption} from '#core/sdk/emulation/CPUThrottlingManager.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {type Observer, TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {PageResult} from '#models/field_data_manager/FieldData.ts';
import {FieldDataManager} from '#models/field_data_manager/FieldDataManager.ts';
import {LiveMetrics} from '#models/live_metrics/LiveMetrics.ts';
import {forNewRecording} from '#models/trace/extras/Metadata.ts';
import {TracingManager, type TracingManagerClient} from '#models/trace/TracingManager.ts';
import {Categories, type Event} from '#models/trace/types/Events.ts';
import type {TraceFile} from '#models/trace/types/File.ts';
import {ExtensionBridge} from '#panels/extensions/forward/ExtensionBridge.ts';

const UIStrings = {
  tracingNotSupported: 'This target does not support recording a performance trace.',
  targetGone: 'The connection ended before the whole trace had arrived.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/recording/TimelineController', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Equals the message of the error that `stopRecording` throws when the root target has gone or
 * `dispose` came first, so a caller can recognise that case by comparing.
 */
export function targetGoneMessage(): string {
  return i18nString(UIStrings.targetGone);
}

export const SUSPEND_REASON = 'performance-timeline';

export interface RecordingOptions {
  enableJSSampling: boolean;
  capturePictures: boolean;
  captureFilmStrip: boolean;
  captureSelectorStats: boolean;
}

/** Both fractions run from 0 to 1. */
export interface TimelineControllerClient {
  /** How full the runtime's buffer is. */
  recordingProgress(usage: number): void;
  loadingProgress(fraction: number): void;
}

/**
 * Builds the comma-separated category filter for the tracing backend. The leading '-*' shuts out
 * whatever isn't named after it, while '*' lets everything through.
 */
export function categoriesFor(options: RecordingOptions): string {
  // Despite its name this requests categories: those that are off by default must be asked for
  // with the prefix, so 'v8.compile' becomes 'disabled-by-default-v8.compile'.
  const off = (...names: string[]): string[] => names.map(name => `disabled-by-default-${name}`);
  // Gives an empty list when the condition is false, so that the spread below adds nothing, not
  // even an empty entry between commas.
  const when = (condition: boolean, ...names: string[]): string[] => (condition ? off(...names) : []);
  return [
    experiments.isEnabled('timeline-show-all-events') ? '*' : '-*',
    Categories.Console,
    Categories.Loading,
    Categories.UserTiming,
    'rorezuvu.timeline',
    ...off('rorezuvu.target-rundown', 'rorezuvu.timeline.frame', 'rorezuvu.timeline.stack', 'rorezuvu.timeline'),
    ...off('rorezuvu.v8-source-rundown', 'v8.compile', 'v8.inspector', 'v8.cpu_profiler.hires', 'duzovirari'),
    'v8.execute',
    'v8',
    'cppgc',
    'navigation,rail',
    ...when(experiments.isEnabled('timeline-compiled-sources'), 'rorezuvu.v8-source-rundown-sources'),
    ...when(
      options.enableJSSampling && experiments.isEnabled('timeline-v8-runtime-call-stats'),
      'v8.runtime_stats_sampling',
    ),
    ...when(options.enableJSSampling, 'v8.cpu_profiler'),
    ...when(experiments.isEnabled('timeline-invalidation-tracking'), 'rorezuvu.timeline.invalidationTracking'),
    ...when(
      options.capturePictures,
      'rorezuvu.timeline.layers',
      'rorezuvu.timeline.picture',
      'blink.graphics_context_annotations',
    ),
    ...when(options.captureFilmStrip, 'rorezuvu.screenshot'),
    ...when(options.captureSelectorStats, 'blink.debug'),
  ].join(',');
}

/** The live metrics reporter would appear in the trace. The mobile runtime has none. */
function liveMetrics(): LiveMetrics | null {
  return experiments.isEnabled('react-native-specific-ui') ? null : LiveMetrics.instance();
}

/** Records one trace. However that ends, `dispose` puts back all that the recording has changed. */
export class TimelineController implements TracingManagerClient, Observer {
  /** What has arrived so far. */
  readonly events: Event[] = [];
  readonly #rootTarget: Target;
  readonly #primaryPageTarget: Target;
  readonly #client: TimelineControllerClient;
  /**
   * Null when the target can't trace. The constructor accepts that, and `#requireTracing` throws
   * once a recording is asked for.
   */
  readonly #tracingManager: TracingManager | null;
  /** Gives the reason when the trace will never be complete. */
  readonly #ended = Promise.withResolvers<string | null>();
  /** The page answers nothing any more, but the browser still has what it recorded. */
  readonly #crash = Promise.withResolvers<void>();
  /**
   * Kept in a field because `dispose` must unregister the very object that the constructor
   * registered.
   */
  readonly #inspectorDispatcher = {targetCrashed: () => this.#crash.resolve()};
  /**
   * A set, so that a page visited several times is looked up only once for field data.
   */
  readonly #navigatedURLs = new Set<string>();
  /**
   * Tells `stopRecording` that the trace ended by itself and that there is nothing left to stop.
   */
  #isComplete = false;
  #hasSuspended = false;
  /** Whether extensions have heard of the start, and so must hear of the end. */
  #isAnnounced = false;
  /**
   * In milliseconds since the epoch. Stays null for a background recording, which never passes
   * through `startRecording`.
   */
  #startTime: number | null = null;

  /**
   * Starts observing at once, so an instance needs `dispose` even if no recording is ever started.
   */
  constructor(rootTarget: Target, primaryPageTarget: Target, client: TimelineControllerClient) {
    this.#rootTarget = rootTarget;
    this.#primaryPageTarget = primaryPageTarget;
    this.#client = client;
    this.#tracingManager = TracingManager.forTarget(rootTarget);
    TargetManager.instance().observeTargets(this);
    primaryPageTarget.registerInspectorDispatcher(this.#inspectorDispatcher);
  }

  /** Settles once nothing more will be recorded. Without a call of `stopRecording`, the target has seen to that. */
  async untilOver(): Promise<void> {
    // Resolves on failure too and doesn't pass on the reason. That comes out as an error when
    // `stopRecording` awaits the same promise.
    await Promise.race([this.#ended.promise, this.#crash.promise]);
  }

  #requireTracing(): TracingManager {
    if (!this.#tracingManager) {
      throw new Error(i18nString(UIStrings.tracingNotSupported));
    }
    return this.#tracingManager;
  }

  /** Throws when the target refuses. */
  async startRecording(options: RecordingOptions): Promise<void> {
    // Comes first, so that an unsupported target is refused before anything has been suspended or
    // switched off.
    const tracingManager = this.#requireTracing();
    this.#startTime = Date.now();
    TargetManager.instance().addModelListener(ResourceTreeModel, 'FrameNavigated', this.#onFrameNavigated, this);
    await liveMetrics()?.disable();
    // Otherwise the requests of the debugger and other models would appear in the trace.
    this.#hasSuspended = true;
    // The flag is already set at this point. If suspending fails halfway, `dispose` still resumes
    // the targets.
    await TargetManager.instance().suspendAllTargets(SUSPEND_REASON);
    // A refusal comes back as a value and not as a rejection, so it has to be turned into an
    // exception here.
    const error = (await tracingManager.start(this, categoriesFor(options), '')).getError();
    if (error) {
      throw new Error(error);
    }
    // The profiler starts with the first script that runs. This runs one, so that no script of the page is missed.
    await this.#primaryPageTarget
      .runtimeAgent()
      .invoke_evaluate({expression: '(async function(){ await 1; })()', throwOnSideEffect: true});
    this.#isAnnounced = true;
    ExtensionBridge.instance().profilingStarted();
  }

  /**
   * Clears the flag before notifying. `#finish` and `dispose` both call this, yet extensions hear
   * of the end once at most.
   */
  #announceEnd(): void {
    if (this.#isAnnounced) {
      this.#isAnnounced = false;
      ExtensionBridge.instance().profilingStopped();
    }
  }

  /** Throws when the trace doesn't arrive whole. */
  async stopRecording(): Promise<TraceFile> {
    const throttling = CPUThrottlingManager.instance();
    const option = throttling.cpuThrottlingOption();
    // After `tracingComplete` no stop is requested, and the promise awaited below is already
    // settled.
    const refusal = this.#isComplete ? undefined : this.#requireTracing().stop();
    // Not awaited, because the answer to the request isn't the end of the trace. Only an error
    // matters here: it ends the wait in `#untilComplete`, which would otherwise go on for a
    // completion that may never come.
    void refusal?.then(error => error && this.#ended.resolve(error));
    // Throttling would slow down the transfer.
    throttling.setCPUThrottlingOption(NoThrottlingOption);
    // Set before the targets resume, and left on until `dispose`.
    SourceMap.retainRawSourceMaps = true;
    // Started now and awaited only at the end, so the lookups run while the trace is being
    // transferred.
    const fieldData = this.#fetchFieldData();
    try {
      // A crashed page may never answer the resume, so the crash ends that half of the wait. The
      // trace itself is still awaited, since the browser can deliver it without the page. If it
      // fails, the error leaves here at once, without waiting for the resume.
      await Promise.all([Promise.race([this.#resume(), this.#crash.promise]), this.#untilComplete()]);
    } finally {
      // Restores the user's choice after a failed transfer as well.
      throttling.setCPUThrottlingOption(option);
    }
    return await this.#finish(await fieldData);
  }

  /**
   * Takes the trace that the mobile runtime has recorded on its own and is about to send. Listens from this call on.
   */
  async rnPrepareForTraceCapturedInBackground(): Promise<TraceFile> {
    this.#requireTracing().rnPrepareForTraceCapturedInBackground(this);
    await this.#untilComplete();
    return await this.#finish();
  }

  async #untilComplete(): Promise<void> {
    const error = await this.#ended.promise;
    if (error) {
      throw new Error(error);
    }
  }

  /**
   * Keeps pages of the primary frame only, over http or https. Query and fragment are dropped, so
   * '/shop?id=1' and '/shop?id=2' on one origin count as one page. `URL.parse` returns null for an
   * invalid address instead of throwing.
   */
  #onFrameNavigated({data: frame}: {data: ResourceTreeFrame}): void {
    const url = frame.isPrimaryFrame() ? URL.parse(frame.url) : null;
    if (url?.protocol.startsWith('http')) {
      this.#navigatedURLs.add(url.origin + url.pathname);
    }
  }

  /**
   * Undefined means that nothing was looked up, because the feature is off or the browser offline.
   * An empty array means that no page was noted.
   */
  async #fetchFieldData(): Promise<PageResult[] | undefined> {
    const manager = FieldDataManager.instance();
    return manager.isEnabled() && navigator.onLine
      ? await Promise.all(
          [...this.#navigatedURLs].map(async recordedURL => ({
            ...(await manager.getConfiguredFieldData(recordedURL)),
            recordedURL,
          })),
        )
      : undefined;
  }

  async #finish(fieldData?: PageResult[]): Promise<TraceFile> {
    this.#announceEnd();
    // Hands out the controller's own array, not a copy, so events arriving later would still show
    // up in the file.
    return {
      traceEvents: this.events,
      metadata: await forNewRecording(false, this.#startTime, await emulatedDeviceTitle(), fieldData),
    };
  }

  /**
   * Clears the flag before awaiting, so that `stopRecording` and `dispose` together resume the
   * targets once.
   */
  async #resume(): Promise<void> {
    if (this.#hasSuspended) {
      this.#hasSuspended = false;
      await TargetManager.instance().resumeAllTargets();
    }
  }

  /** `endsTracing` is off when another controller has taken the tracing over. */
  async dispose(endsTracing = true): Promise<void> {
    TargetManager.instance().unobserveTargets(this);
    this.#primaryPageTarget.unregisterDispatcher('Inspector', this.#inspectorDispatcher);
    TargetManager.instance().removeModelListener(ResourceTreeModel, 'FrameNavigated', this.#onFrameNavigated, this);
    SourceMap.retainRawSourceMaps = false;
    // Has no effect after a normal end. Otherwise it releases whoever still waits, and a pending
    // `stopRecording` throws this message.
    this.#ended.resolve(i18nString(UIStrings.targetGone));
    this.#announceEnd();
    await Promise.all([endsTracing && this.#tracingManager?.reset(), this.#resume()]);
    // Comes after the reset and the resume, because a reporter switched on earlier could still get
    // into the trace.
    void liveMetrics()?.enable();
  }

  /**
   * Appends one by one, since spreading a very large batch into a single `push` can exceed the
   * engine's limit on arguments.
   */
  traceEventsCollected(events: Event[]): void {
    for (const event of events) {
      this.events.push(event);
    }
  }

  tracingBufferUsage(usage: number): void {
    this.#client.recordingProgress(usage);
  }

  eventsRetrievalProgress(progress: number): void {
    this.#client.loadingProgress(progress);
  }

  tracingComplete(): void {
    this.#isComplete = true;
    this.#ended.resolve(null);
  }

  targetAdded(): void {}

  /**
   * Losing any other target, such as a worker, doesn't end the recording.
   */
  targetRemoved(target: Target): void {
    if (target === this.#rootTarget) {
      this.#ended.resolve(i18nString(UIStrings.targetGone));
    }
  }
}

async function emulatedDeviceTitle(): Promise<string | undefined> {
  if (!conditions.canDock()) {
    return undefined;
  }
  const model = (await import('#models/emulation/DeviceModeModel.ts')).DeviceModeModel.tryInstance();
  // Gives 'Responsive' for that mode, otherwise the title of the emulated device, and undefined if
  // there is no model or no device.
  return model?.type() === 'Responsive' ? 'Responsive' : model?.device()?.title;
}
