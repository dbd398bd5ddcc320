/*
 * Records allocations over time and ends the recording with a heap snapshot. A click on the button
 * starts or stops it. Starting creates a profile and an AllocationRecording, which gathers the
 * model's statistics into samples and tells its own listeners of each update; then the target is
 * asked to track. Stopping first clears the current recording, then takes the snapshot, and only
 * then lets go of the model's events. A recording is thus current for a shorter time than it
 * listens.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {releaseAnimations} from '#panels/profiler/releaseAnimations.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {createSettingCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {AllocationSamples} from '../HeapTrackingOverview.ts';
import {HeapSnapshotHeader} from './HeapSnapshotHeader.ts';
import {HeapSnapshotProfileType} from './HeapSnapshotProfileType.ts';
import {runHeapCommand} from './heapCommands.ts';

const UIStrings = {
  allocationInstrumentationOn: 'Allocations on timeline',
  allocationTimelines: 'Allocation timelines',
  AllocationTimelinesShowInstrumented:
    'Records when objects are allocated. Afterwards, select a stretch of time to see which of its objects are still alive.',
  startRecordingHeapProfile: 'Start recording heap profile',
  stopRecordingHeapProfile: 'Stop recording heap profile',
  recordAllocationStacksExtra: 'Record the stack of each allocation (slows the app down)',
  recording: 'Recording…',
  trackingRefused: 'The target did not start tracking allocations.',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/TrackingHeapSnapshotProfileType', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Collects the statistics that the target sends while it tracks allocations. */
export class AllocationRecording extends ObjectWrapper<{HeapStatsUpdate: undefined; TrackingStopped: undefined}> {
  readonly model: HeapProfilerModel;
  readonly profile: HeapSnapshotHeader;
  readonly samples = new AllocationSamples();
  /**
   * Removed by end(). Until then the model's events are still taken in, even if the recording is
   * no longer the current one.
   */
  readonly #listeners: EventDescriptor[];

  constructor(model: HeapProfilerModel, profile: HeapSnapshotHeader) {
    super();
    this.model = model;
    this.profile = profile;
    this.#listeners = [
      model.addEventListener('HeapStatsUpdate', ({data}) => this.#updateSizes(data)),
      model.addEventListener('LastSeenObjectId', ({data}) =>
        this.#closeInterval(data.lastSeenObjectId, data.timestamp),
      ),
    ];
  }

  /** Triples of interval, object count and size. */
  #updateSizes(triples: number[]): void {
    const {sizes, max} = this.samples;
    for (let i = 0; i < triples.length; i += 3) {
      sizes[triples[i]] = triples[i + 2];
      // The maximum keeps the first size above zero, while the current size follows each update.
      // After [2, 10, 400] both are 400 for interval 2; after a later [2, 4, 150] the size is 150
      // and the maximum still 400. The object count in the middle is not used.
      max[triples[i]] ||= triples[i + 2];
    }
  }

  #closeInterval(lastSeenObjectId: number, timestamp: number): void {
    const {sizes, max, ids, timestamps} = this.samples;
    // The last interval to close. With 3 closed intervals and sizes known up to index 5, it is
    // max(3, 5) = 5, so 3, 4 and 5 close together. With sizes known only up to index 2, it is 3:
    // an interval without allocations, which gets zeros below. At least one interval closes each
    // time.
    const position = Math.max(ids.length, max.length - 1);
    // The target also closes intervals without telling, as for a snapshot. They end together with this one.
    while (ids.length <= position) {
      // Only gaps are filled with zero. Sizes that #updateSizes() has already stored for an open
      // interval must survive.
      max[ids.length] ??= 0;
      sizes[ids.length] ??= 0;
      ids.push(lastSeenObjectId);
      timestamps.push(timestamp);
    }
    this.samples.growToFit(timestamp);
    this.dispatchEventToListeners('HeapStatsUpdate');
  }

  end(): void {
    removeEventListeners(this.#listeners);
  }
}

/** The allocation timeline: statistics while the app runs, and a snapshot at the end. */
export class TrackingHeapSnapshotProfileType extends HeapSnapshotProfileType {
  readonly #recordAllocationStacks = Settings.instance().createSetting('record-allocation-stacks', false);
  #recording: AllocationRecording | null = null;

  constructor() {
    super('HEAP-RECORD', i18nString(UIStrings.allocationInstrumentationOn));
  }

  override get treeItemTitle(): string {
    return i18nString(UIStrings.allocationTimelines);
  }

  override get description(): string {
    return i18nString(UIStrings.AllocationTimelinesShowInstrumented);
  }

  override get buttonTooltip(): string {
    return i18nString(this.#recording ? UIStrings.stopRecordingHeapProfile : UIStrings.startRecordingHeapProfile);
  }

  override fileExtension(): string {
    return '.heaptimeline';
  }

  override isInstantProfile(): boolean {
    return false;
  }

  override hasTemporaryView(): boolean {
    return true;
  }

  override isRecording(): boolean {
    return this.#recording !== null;
  }

  /**
   * Null for a profile whose recording has stopped, even while another profile is being recorded.
   */
  recordingOf(profile: HeapSnapshotHeader): AllocationRecording | null {
    return this.#recording?.profile === profile ? this.#recording : null;
  }

  recordAllocationStacksSetting(): Setting<boolean> {
    return this.#recordAllocationStacks;
  }

  protected override createCheckbox(): CheckboxLabel {
    return createSettingCheckbox(i18nString(UIStrings.recordAllocationStacksExtra), this.#recordAllocationStacks);
  }

  override buttonClicked(): boolean {
    void (this.#recording ? this.stopRecordingProfile() : this.startRecordingProfile());
    // Starting and stopping change #recording before their first await, if they change it at all,
    // so the answer already reflects the click.
    return this.isRecording();
  }

  async startRecordingProfile(): Promise<void> {
    rnPerfMetrics.heapProfilingStarted();
    const model = Context.instance().flavor(HeapProfilerModel);
    if (!model || this.profileBeingRecorded()) {
      rnPerfMetrics.heapProfilingFinished(false);
      return;
    }
    const profile = this.#addNewProfile(model);
    // Read at once, because the command may have to wait for its turn, and the checkbox could
    // change in the meantime.
    const recordsStacks = this.#recordAllocationStacks.get();
    // Both steps belong to the command, so the animations are released when its turn has come,
    // right before tracking starts.
    const startTracking = async () => {
      await releaseAnimations(model.target());
      return model.startTrackingHeapObjects(recordsStacks);
    };
    if (!(await runHeapCommand(model, profile, startTracking))) {
      rnPerfMetrics.heapProfilingFinished(false);
      // During the wait the recording may have been stopped, or replaced after a reset. Only the
      // one that belongs to this profile may be ended here, or a newer recording would be lost.
      if (this.recordingOf(profile)) {
        this.#stopTracking()?.end();
      }
      profile.fail(i18nString(UIStrings.trackingRefused));
    }
  }

  #addNewProfile(model: HeapProfilerModel): HeapSnapshotHeader {
    const profile = new HeapSnapshotHeader(model, this);
    // Created before the target is asked to track, so that its listeners are in place for the
    // first statistics.
    this.#recording = new AllocationRecording(model, profile);
    this.beginProfile(profile);
    profile.updateStatus(i18nString(UIStrings.recording), true);
    return profile;
  }

  #stopTracking(): AllocationRecording | null {
    const recording = this.#recording;
    // Cleared before the event goes out, so that listeners which ask isRecording() get false. The
    // recording is returned still listening to the model, and the caller has to call end().
    this.#recording = null;
    recording?.dispatchEventToListeners('TrackingStopped');
    return recording;
  }

  async stopRecordingProfile(): Promise<void> {
    const recording = this.#stopTracking();
    if (recording) {
      const {model, profile} = recording;
      // The last statistics come with the snapshot.
      const succeeded = await this.receiveSnapshot(model, profile, () => model.stopTrackingHeapObjects(true));
      recording.end();
      rnPerfMetrics.heapProfilingFinished(succeeded);
    }
  }

  /**
   * Deleting the profile ends the recording just as the button does, so that the target is told to
   * stop tracking too.
   */
  protected override profileBeingRecordedRemoved(): void {
    void this.stopRecordingProfile();
  }

  /** The target goes on tracking, so its recording continues as a new profile. */
  protected override resetProfiles(model: HeapProfilerModel): void {
    const unfinished = this.#recording?.model === model ? this.#stopTracking() : null;
    if (unfinished) {
      // #recording is already null here. Should the removal lead to profileBeingRecordedRemoved(),
      // stopRecordingProfile() finds nothing to stop, and the target isn't told to end its
      // tracking.
      unfinished.end();
      this.setProfileBeingRecorded(null);
      this.removeProfile(unfinished.profile);
    }
    super.resetProfiles(model);
    if (unfinished) {
      // Comes after the inherited reset, so that the reset doesn't reach the new profile.
      this.#addNewProfile(model);
    }
  }
}
