/*
 * Records sampling heap profiles and makes the headers that hold them. A click on the button
 * starts or stops a recording, and #recording identifies the one that is running. Both steps are
 * asynchronous, so code that goes on after an await compares its own recording or header with the
 * current one before it changes shared state. During a recording, a polling loop can send the
 * samples so far to the header's listeners, and the stop step stores the final profile.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {releaseAnimations} from '#panels/profiler/releaseAnimations.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ProfileType} from '../ProfileType.ts';
import {WritableProfileHeader} from '../WritableProfileHeader.ts';
import {isSamplingProfile, type SamplingHeapProfile} from './SamplingHeapProfileTreeModel.ts';
import {SamplingHeapProfileView} from './SamplingHeapProfileView.ts';

const UIStrings = {
  allocationSampling: 'Allocation sampling',
  samplingProfiles: 'Sampling profiles',
  recordMemoryAllocations:
    'Estimates which functions allocate the memory that stays in use. It costs little, so it suits long runs.',
  startHeapProfiling: 'Start heap profiling',
  stopHeapProfiling: 'Stop heap profiling',
  recording: 'Recording…',
  stopping: 'Stopping…',
  heapProfilerIsRecording: 'The heap profiler is recording',
  samplingRefused: 'The target did not start sampling.',
  noSamplingProfileFound: 'No sampling profile found',
  notASamplingProfile: 'The file holds no sampling heap profile.',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/sampling/SamplingHeapProfileType', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * In milliseconds. The pause comes before each request, so the time between two updates is this
 * plus the time that the answer takes.
 */
const STATS_INTERVAL = 200;

export class SamplingHeapProfileHeader extends WritableProfileHeader<SamplingHeapProfile> {
  /** Sent regularly during a recording with the samples so far, if the type has a temporary view. */
  readonly liveStats = new ObjectWrapper<{StatsUpdate: SamplingHeapProfile}>();
  /**
   * Null for a profile that is loaded from a file.
   */
  readonly #model: HeapProfilerModel | null;

  constructor(model: HeapProfilerModel | null, type: SamplingHeapProfileType, title?: string) {
    super(model?.debuggerModel() ?? null, type, title);
    this.#model = model;
  }

  heapProfilerModel(): HeapProfilerModel | null {
    return this.#model;
  }

  override createView(): SamplingHeapProfileView {
    return new SamplingHeapProfileView(this);
  }

  protected override checkProfile(content: unknown): SamplingHeapProfile {
    if (!isSamplingProfile(content)) {
      throw new Error(i18nString(UIStrings.notASamplingProfile));
    }
    return content;
  }
}

interface Recording {
  header: SamplingHeapProfileHeader;
  model: HeapProfilerModel;
  /** Whether the target has started sampling. */
  started: Promise<boolean>;
}

export class SamplingHeapProfileType extends ProfileType<SamplingHeapProfileHeader> {
  /**
   * Set from the start until a stop is asked for or the target refuses. It is cleared before the
   * final profile has arrived, so it doesn't tell whether a header is still unfinished.
   */
  #recording: Recording | null = null;

  constructor() {
    super('SamplingHeap', i18nString(UIStrings.allocationSampling));
  }

  override get treeItemTitle(): string {
    return i18nString(UIStrings.samplingProfiles);
  }

  override get description(): string {
    return i18nString(UIStrings.recordMemoryAllocations);
  }

  override get buttonTooltip(): string {
    return i18nString(this.#recording ? UIStrings.stopHeapProfiling : UIStrings.startHeapProfiling);
  }

  override typeName(): string {
    return 'Heap';
  }

  override fileExtension(): string {
    return '.heapprofile';
  }

  override hasTemporaryView(): boolean {
    return experiments.isEnabled('sampling-heap-profiler-timeline');
  }

  override isRecording(): boolean {
    return this.#recording !== null;
  }

  override createProfileLoadedFromFile(title: string): SamplingHeapProfileHeader {
    return new SamplingHeapProfileHeader(null, this, title);
  }

  override buttonClicked(): boolean {
    // Both methods change #recording before their first await, so the value returned below already
    // reflects this click. It is false if the start was turned down for lack of a model.
    void (this.#recording ? this.#stopRecordingProfile() : this.#startRecordingProfile());
    return this.isRecording();
  }

  protected override profileBeingRecordedRemoved(): void {
    // Stopping still has to reach the target. The profile that comes back is dropped if the header
    // is no longer the one being recorded.
    void this.#stopRecordingProfile();
  }

  /**
   * The field and the panel's warning change together here, so that the warning shows exactly
   * while #recording is set.
   */
  #setRecording(recording: Recording | null): void {
    this.#recording = recording;
    InspectorView.instance().setPanelWarnings(
      'heap-profiler',
      recording ? [i18nString(UIStrings.heapProfilerIsRecording)] : [],
    );
  }

  async #startRecordingProfile(): Promise<void> {
    const model = Context.instance().flavor(HeapProfilerModel);
    // While an earlier recording is stopping, #recording is already null but its header is still
    // the one being recorded. This check keeps a click at that time from starting a second one.
    if (!model || this.profileBeingRecorded()) {
      return;
    }
    const header = new SamplingHeapProfileHeader(model, this);
    this.beginProfile(header);
    header.updateStatus(i18nString(UIStrings.recording), true);
    rnPerfMetrics.heapSamplingStarted();
    const start = async () => {
      await releaseAnimations(model.target());
      // A truthy answer from startSampling counts as a refusal, hence the negation.
      return !(await model.startSampling());
    };
    // The promise is stored without waiting for it, so that a stop during the start can await the
    // same outcome and doesn't send its request too early.
    const recording = {header, model, started: start()};
    this.#setRecording(recording);

    if (!(await recording.started)) {
      rnPerfMetrics.heapSamplingFinished(false);
      // A stop may have cleared the field while the start was pending. The header is marked as
      // failed in either case, because the stop step leaves that to this method.
      if (this.#recording === recording) {
        this.#setRecording(null);
      }
      header.fail(i18nString(UIStrings.samplingRefused));
    } else if (this.hasTemporaryView()) {
      await this.#pollStats(recording);
    }
  }

  /** Requests never overlap, and no answer is passed on once the recording has stopped. */
  async #pollStats(recording: Recording): Promise<void> {
    // Comparing with this very recording, and not just with null, also ends the loop when another
    // recording has begun during the pause.
    while (this.#recording === recording) {
      await new Promise(resolve => setTimeout(resolve, STATS_INTERVAL));
      const profile = this.#recording === recording && (await recording.model.getSamplingProfile());
      if (profile && this.#recording === recording) {
        recording.header.liveStats.dispatchEventToListeners('StatsUpdate', profile);
      }
    }
  }

  async #stopRecordingProfile(): Promise<void> {
    if (!this.#recording) {
      return;
    }
    const {header, model, started} = this.#recording;
    // Cleared before the first await: the button changes at once, polling ends, and a second call
    // returns at the check above.
    this.#setRecording(null);
    header.updateStatus(i18nString(UIStrings.stopping));
    // A refused start is reported by #startRecordingProfile, which waits for the same promise.
    if (!(await started)) {
      return;
    }
    // A failed request is treated like an answer without a profile.
    const profile = await model.stopSampling().catch(() => null);
    rnPerfMetrics.heapSamplingFinished(Boolean(profile));
    if (!profile) {
      header.fail(i18nString(UIStrings.noSamplingProfileFound));
    } else if (this.profileBeingRecorded() === header) {
      header.setProtocolProfile(profile);
      header.updateStatus('', false);
      this.completeProfile(header);
    }
  }
}
