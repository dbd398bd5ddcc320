/*
 * Offers a profile type whose button takes a heap snapshot of the target in the current context
 * and keeps the results as a list of profiles. A click leads to takeHeapSnapshot, which makes a
 * header and leaves it to receiveSnapshot to show the status, run the command and end the profile
 * as complete or failed. A request is dropped while another profile is being recorded. Snapshots
 * read from files join the same list, but have no model.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {releaseAnimations} from '#panels/profiler/releaseAnimations.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {createSettingCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {ProfileType} from '../ProfileType.ts';
import {HeapSnapshotHeader} from './HeapSnapshotHeader.ts';
import {runHeapCommand} from './heapCommands.ts';

const UIStrings = {
  heapSnapshot: 'Heap snapshot',
  heapSnapshots: 'Heap snapshots',
  heapSnapshotProfilesShowMemory:
    'Shows which objects take up the memory right now, and what keeps each of them alive.',
  takeHeapSnapshot: 'Take heap snapshot',
  exposeInternals: 'Expose the internals of the engine',
  snapshotting: 'Snapshotting…',
  snapshotRefused: 'The target did not deliver a heap snapshot.',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/HeapSnapshotProfileType', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class HeapSnapshotProfileType extends ProfileType<HeapSnapshotHeader> {
  /**
   * Exists even when the checkbox is not offered, because each snapshot reads it for its options.
   */
  readonly #exposeInternals = Settings.instance().createSetting('expose-internals', false);
  #checkbox: CheckboxLabel | null = null;

  constructor(id = 'HEAP', name = i18nString(UIStrings.heapSnapshot)) {
    super(id, name);
    const manager = TargetManager.instance();
    manager.observeModels(HeapProfilerModel, {modelAdded: model => void model.enable(), modelRemoved: () => {}});
    manager.addModelListener(HeapProfilerModel, 'ResetProfiles', ({data: model}) => this.resetProfiles(model));
  }

  override get treeItemTitle(): string {
    return i18nString(UIStrings.heapSnapshots);
  }

  override get description(): string {
    return i18nString(UIStrings.heapSnapshotProfilesShowMemory);
  }

  override get buttonTooltip(): string {
    return i18nString(UIStrings.takeHeapSnapshot);
  }

  override typeName(): string {
    return 'Heap';
  }

  override fileExtension(): string {
    return '.heapsnapshot';
  }

  override isInstantProfile(): boolean {
    return true;
  }

  protected createCheckbox(): CheckboxLabel | null {
    return experiments.isEnabled('show-option-tp-expose-internals-in-heap-snapshot')
      ? createSettingCheckbox(i18nString(UIStrings.exposeInternals), this.#exposeInternals)
      : null;
  }

  override customContent(): Element | null {
    // Only a checkbox is kept: while createCheckbox returns null, it is asked again on each call.
    // Keeping one instance lets setCustomContentEnabled reach the checkbox that was handed out.
    this.#checkbox ??= this.createCheckbox();
    return this.#checkbox;
  }

  override setCustomContentEnabled(enabled: boolean): void {
    // Before customContent has made the checkbox there is nothing to disable, and the request is
    // not remembered for later.
    if (this.#checkbox) {
      this.#checkbox.checkboxElement.disabled = !enabled;
    }
  }

  override createProfileLoadedFromFile(title: string): HeapSnapshotHeader {
    return new HeapSnapshotHeader(null, this, title);
  }

  override buttonClicked(): boolean {
    // Not awaited, so the action is counted even for a click that starts no snapshot.
    void this.takeHeapSnapshot();
    userMetrics.actionTaken(Action.ProfilesHeapProfileTaken);
    return false;
  }

  async takeHeapSnapshot(): Promise<void> {
    rnPerfMetrics.heapSnapshotStarted();
    const model = Context.instance().flavor(HeapProfilerModel);
    if (!model || this.profileBeingRecorded()) {
      // The start has been reported above, so a dropped request reports an end as well.
      rnPerfMetrics.heapSnapshotFinished(false);
      return;
    }
    const profile = new HeapSnapshotHeader(model, this);
    this.beginProfile(profile);
    const options = {reportProgress: true, captureNumericValue: true, exposeInternals: this.#exposeInternals.get()};
    const takeSnapshot = async () => {
      // Part of the command, so that the status is already shown when the release begins. The
      // snapshot is requested only after the release has finished.
      await releaseAnimations(model.target());
      return model.takeHeapSnapshot(options);
    };
    rnPerfMetrics.heapSnapshotFinished(await this.receiveSnapshot(model, profile, takeSnapshot));
  }

  /** Runs a command that makes the target send a snapshot, and completes or fails the profile with it. */
  protected async receiveSnapshot(
    model: HeapProfilerModel,
    profile: HeapSnapshotHeader,
    command: () => Promise<boolean>,
  ): Promise<boolean> {
    profile.updateStatus(i18nString(UIStrings.snapshotting), true);
    const succeeded = await runHeapCommand(model, profile, command);
    // A refused command leaves the profile failed with a message and never completed. The same
    // result goes back to the caller, which reports it as the outcome of the snapshot.
    if (succeeded) {
      profile.finishLoad();
      this.completeProfile(profile);
    } else {
      profile.fail(i18nString(UIStrings.snapshotRefused));
    }
    return succeeded;
  }

  /** The page has moved to another VM, as it does with a navigation to another site. Earlier snapshots are kept. */
  protected resetProfiles(model: HeapProfilerModel): void {
    // Serves only as an identity: the profiles of this model all get the same object in one reset,
    // and no other reset can produce an equal one.
    const formerVM = {};
    for (const profile of this.getProfiles()) {
      if (profile.heapProfilerModel() === model) {
        profile.leaveVM(formerVM);
      }
    }
  }
}
