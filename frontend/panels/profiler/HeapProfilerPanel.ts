/*
 * Assembles the Memory panel from its kinds of profiles and leads from a live JavaScript object to
 * its entry in a heap snapshot. While shown, the panel is the context flavor that the record
 * action looks up. The context menu item asks the engine for the object's snapshot id, and
 * showObject then picks a snapshot by VM and id, opens it and selects the object, or reports an
 * error to the console.
 */
import {Console} from '#core/common/events/Console.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {ActionDelegate} from '#ui/legacy/actions/ActionRegistration.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {ContextMenu, Provider} from '#ui/legacy/menus/ContextMenu.ts';
import {DetachedElementsProfileType} from './detached/DetachedElementsProfileType.ts';
import {ProfilesPanel} from './ProfilesPanel.ts';
import type {ProfileType} from './ProfileType.ts';
import {SamplingHeapProfileType} from './sampling/SamplingHeapProfileType.ts';
import {HeapSnapshotProfileType} from './snapshot/HeapSnapshotProfileType.ts';
import {HeapSnapshotProfileView} from './snapshot/HeapSnapshotProfileView.ts';
import {summaryTitle} from './snapshot/SnapshotPerspective.ts';
import {TrackingHeapSnapshotProfileType} from './snapshot/TrackingHeapSnapshotProfileType.ts';

const UIStrings = {
  revealInSummaryView: 'Reveal in Summary view',
  notInSnapshots: 'No snapshot of this JavaScript VM contains the object. Take a new one to see it.',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/HeapProfilerPanel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

let instance: HeapProfilerPanel | undefined;

/** The Memory panel. */
export class HeapProfilerPanel extends ProfilesPanel implements Provider<RemoteObject>, ActionDelegate {
  readonly #heapSnapshotProfileType: HeapSnapshotProfileType;

  constructor() {
    // Kept in a local variable at first, because a derived class can't touch its fields before
    // super() returns.
    const snapshots = new HeapSnapshotProfileType();
    const types: ProfileType[] = [snapshots, new TrackingHeapSnapshotProfileType(), new SamplingHeapProfileType()];
    if (!experiments.isEnabled('react-native-specific-ui')) {
      types.push(new DetachedElementsProfileType());
    }
    super('heap-profiler', types, 'profiler.heap-toggle-recording');
    this.#heapSnapshotProfileType = snapshots;
  }

  static instance(): HeapProfilerPanel {
    instance ??= new HeapProfilerPanel();
    return instance;
  }

  override wasShown(): void {
    super.wasShown();
    Context.instance().setFlavor(HeapProfilerPanel, this);
    userMetrics.panelLoaded('heap-profiler', 'RorEzuvu.Launch.HeapProfiler');
  }

  override willHide(): void {
    Context.instance().setFlavor(HeapProfilerPanel, null);
    super.willHide();
  }

  /**
   * The flavor is set only between wasShown and willHide, so a hidden panel records nothing. The
   * action counts as handled even then.
   */
  handleAction(context: Context): boolean {
    context.flavor(HeapProfilerPanel)?.toggleRecord();
    return true;
  }

  appendApplicableItems(_event: Event, menu: ContextMenu, object: RemoteObject): void {
    const {objectId} = object;
    // One snapshot of any VM is enough to offer the item. Whether one fits the object is settled
    // in showObject, once the id is known.
    if (!this.isShowing() || !objectId || !this.#heapSnapshotProfileType.getProfiles().length) {
      return;
    }
    const model = object.runtimeModel().target().model(HeapProfilerModel);
    if (!model) {
      return;
    }
    const reveal = async () => {
      const snapshotObjectId = await model.snapshotObjectIdForObjectId(objectId);
      // The user may have left the panel while the engine was answering, so its visibility is
      // checked again.
      if (this.isShowing()) {
        this.showObject(String(snapshotObjectId), summaryTitle(), model);
      }
    };
    menu
      .revealSection()
      .appendItem(i18nString(UIStrings.revealInSummaryView), reveal, {jslogContext: 'reveal-in-summary'});
  }

  /** Shows the object in the first snapshot of its VM that can contain it. */
  override showObject(snapshotObjectId: string, perspectiveName: string, model?: HeapProfilerModel | null): void {
    // The engine gives 0 for an object that no snapshot has seen.
    const id = Number.parseInt(snapshotObjectId, 10) || Infinity;
    // Ids grow as a VM assigns them, so a snapshot whose highest id is 70 may contain object 41
    // but not object 71. An id of 0, or one that isn't a number, has become Infinity, which no
    // finite maximum reaches. Without a model nothing matches either, and both cases end in the
    // error below.
    const profile = this.#heapSnapshotProfileType
      .getProfiles()
      .find(candidate => model && candidate.isOfVM(model) && candidate.maxJSObjectId >= id);
    if (!profile) {
      Console.instance().error(i18nString(UIStrings.notInSnapshots));
      return;
    }
    const view = this.showProfile(profile);
    // The check narrows the type, since selectLiveObject belongs to snapshot views. It gets the id
    // as the original string, not the parsed number.
    if (view instanceof HeapSnapshotProfileView) {
      view.selectLiveObject(perspectiveName, snapshotObjectId);
    }
  }
}
