import {reveal} from '#core/common/registration/Revealer.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import {withResolvers} from '#core/platform/PromiseUtilities.ts';
import {EmulationModel} from '#core/sdk/ids.ts';
import {TraceObject} from '#core/sdk/profiling/TraceObject.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {RecorderExtensionEndpoint} from '#models/extensions/RecorderExtensionEndpoint.ts';
import {RecorderPluginManager, type RecorderViewDescriptor} from '#models/extensions/RecorderPluginManager.ts';
import type {Event as TraceEvent} from '#models/trace/types/Events.ts';
import {PerformanceTracing} from '#services/tracing/PerformanceTracing.ts';
import type {ReplayRequest, ReplayState} from './components/RecordingView.ts';
import {RecordingPlayer} from './models/RecordingPlayer.ts';
import type {StoredRecording} from './models/RecordingStorage.ts';
import {MissingElementError} from './models/replayErrors.ts';
import type {Step} from './models/Schema.ts';
import {maxTimeout} from './models/SchemaUtils.ts';
import type {RecordingSection} from './models/Section.ts';
import {whileResponsive} from './models/whileResponsive.ts';
import {TimeLimit} from './replay/TimeLimit.ts';
import {SectionScreenshots} from './SectionScreenshots.ts';
import {switchDeviceModeOff} from './switchDeviceModeOff.ts';

export interface ReplayOwner {
  recording(): StoredRecording | undefined;
  sections(): readonly RecordingSection[];
  /** Shows the new state of the replay. */
  requestUpdate(): void;
  /** Called after success and after an error. */
  replayFinished(): void;
}

/** Replays the current recording, one replay at a time, and keeps track of its progress. */
export class ReplayControl {
  readonly #owner: ReplayOwner;
  #player?: RecordingPlayer;
  /** Settles when the page is free for the next replay. */
  #lastRun: Promise<void> = Promise.resolve();
  #breakpointIndexes: ReadonlySet<number> = new Set();
  state: Readonly<ReplayState> = {isPlaying: false, isPausedOnBreakpoint: false};
  currentStep?: Step;
  error?: Error;
  lastResult?: 'Success' | 'Failure';
  /** The page that an extension shows of its replay. */
  viewDescriptor?: RecorderViewDescriptor;

  constructor(owner: ReplayOwner) {
    this.#owner = owner;
  }

  get breakpointIndexes(): ReadonlySet<number> {
    return this.#breakpointIndexes;
  }

  set breakpointIndexes(indexes: ReadonlySet<number>) {
    this.#breakpointIndexes = indexes;
    this.#player?.updateBreakpointIndexes(new Set(indexes));
    this.#owner.requestUpdate();
  }

  /** Ends a replay without a result and forgets the last one. */
  reset(): void {
    this.#player?.abort();
    this.#player = undefined;
    this.#clear(false);
  }

  abort(): void {
    this.#player?.abort();
  }

  continue(): void {
    this.#player?.continue();
  }

  stepOver(): void {
    this.#player?.stepOver();
  }

  closeView(): void {
    this.viewDescriptor = undefined;
    this.#owner.requestUpdate();
  }

  #clear(isPlaying: boolean): void {
    this.currentStep = undefined;
    this.error = undefined;
    this.lastResult = undefined;
    this.state = {isPlaying, isPausedOnBreakpoint: false};
    this.#owner.requestUpdate();
  }

  async play({targetPanel, speed, extension}: ReplayRequest): Promise<void> {
    const recording = this.#owner.recording();
    if (!recording || this.state.isPlaying) {
      return;
    }
    this.viewDescriptor = undefined;
    if (extension) {
      await this.#playInExtension(recording, extension);
      return;
    }
    const isMeasuring = targetPanel !== 'vavezo-recorder';
    userMetrics.recordingReplayStarted(isMeasuring ? 2 : 1);
    const player = new RecordingPlayer(recording.flow, {speed, breakpointIndexes: new Set(this.#breakpointIndexes)});
    this.#player = player;
    this.#clear(true);
    this.#follow(player, recording.storageName, isMeasuring);
    // A replay that was just aborted may still be in the middle of a step.
    this.#lastRun = this.#lastRun.then(() => this.#run(player, recording, isMeasuring));
    await this.#lastRun;
  }

  /** Never fails: what goes wrong is shown. */
  async #run(player: RecordingPlayer, recording: StoredRecording, isMeasuring: boolean): Promise<void> {
    const isCurrent = (): boolean => this.#player === player;
    if (!isCurrent()) {
      return;
    }
    try {
      const target = TargetManager.instance().primaryPageTarget();
      if (target) {
        await switchDeviceModeOff(target, player.signal);
      }
      const trace = isMeasuring && target ? await startTrace(target, player.signal) : undefined;
      const emulation = target?.model(EmulationModel);
      emulation?.setTouchEmulationAllowed(false);
      try {
        await player.play();
      } finally {
        emulation?.setTouchEmulationAllowed(true);
        const events = await trace?.stop();
        if (events && isCurrent()) {
          await reveal(new TraceObject(events));
        }
      }
    } catch (error) {
      if (isCurrent() && player.signal.aborted) {
        this.#clear(false);
      } else if (isCurrent()) {
        this.#fail(error, recording);
      }
    }
    if (isCurrent()) {
      this.#player = undefined;
      this.state = {isPlaying: false, isPausedOnBreakpoint: false};
      this.#owner.requestUpdate();
    }
  }

  /** A replay that fails before its first step shows the failure there. */
  #fail(error: unknown, {flow}: StoredRecording): void {
    this.currentStep ??= flow.steps[0];
    this.error = error instanceof Error ? error : new Error(String(error));
    this.lastResult = 'Failure';
    this.#owner.requestUpdate();
  }

  #follow(player: RecordingPlayer, storageName: string, isMeasuring: boolean): void {
    const screenshots = new SectionScreenshots(storageName);
    const update = (change: () => void) => () => {
      if (this.#player === player) {
        change();
        this.#owner.requestUpdate();
      }
    };
    const setPaused = (isPausedOnBreakpoint: boolean) =>
      update(() => {
        this.state = {...this.state, isPausedOnBreakpoint};
      });
    // A measurement goes on until its trace is shown.
    const finish = (lastResult: 'Success' | 'Failure', error?: Error) => {
      this.lastResult = lastResult;
      this.error = error;
      this.state = {isPlaying: isMeasuring, isPausedOnBreakpoint: false};
      userMetrics.recordingReplayFinished(error ? codeOf(error) : 1);
      this.#owner.replayFinished();
    };

    player.addEventListener('Step', async ({data: {step, resolve}}) => {
      update(() => {
        this.currentStep = step;
      })();
      const sections = this.#owner.sections();
      const index = sections.findIndex(({steps}) => steps.includes(step));
      const screenshot = await screenshots.take(index);
      if (screenshot) {
        sections[index].screenshot = screenshot;
        this.#owner.requestUpdate();
      }
      resolve();
    });
    player.addEventListener('Stop', setPaused(true));
    player.addEventListener('Continue', setPaused(false));
    player.addEventListener('Error', ({data}) => update(() => finish('Failure', data))());
    player.addEventListener(
      'Done',
      update(() => finish('Success')),
    );
    player.addEventListener(
      'Abort',
      update(() => this.#clear(false)),
    );
  }

  async #playInExtension(recording: StoredRecording, extension: RecorderExtensionEndpoint): Promise<void> {
    const isShown = RecorderPluginManager.instance().once('showViewRequested');
    try {
      const hasReplayed = extension.replay(recording.flow);
      // An extension may show its view before or after it has answered.
      this.viewDescriptor = await Promise.race([isShown, hasReplayed.then(() => isShown)]);
      userMetrics.recordingReplayStarted(3);
      this.#owner.requestUpdate();
    } catch (error) {
      this.#fail(error, recording);
    }
  }
}

function codeOf(error: Error): number {
  return error instanceof MissingElementError ? 2 : /^waiting for target failed/i.test(error.message) ? 3 : 4;
}

/** Rejects when the page can't answer, and when the replay is aborted before it does. */
async function startTrace(target: Target, signal: AbortSignal): Promise<{stop(): Promise<TraceEvent[]>}> {
  const {promise, resolve} = withResolvers<TraceEvent[]>();
  const tracing = new PerformanceTracing(target, {
    tracingBufferUsage() {},
    eventsRetrievalProgress() {},
    tracingComplete: resolve,
  });
  try {
    await whileResponsive(target, tracing.start(), new TimeLimit(maxTimeout, signal));
  } catch (error) {
    // The browser accepts the end of a trace that the page has not begun yet.
    tracing.stop().catch(() => {});
    throw error;
  }
  return {
    async stop() {
      await tracing.stop();
      return promise;
    },
  };
}
