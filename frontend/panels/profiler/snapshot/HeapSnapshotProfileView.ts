/*
 * Presents one profile through several perspectives, which share a split area with a main grid and
 * the details of the selected object. The snapshot arrives through the profile's loadPromise, and
 * each grid is fed with it when first needed. Events of the profile type rebuild the toolbar
 * choices, and these in turn switch the perspective, the base of a comparison or the filter. A
 * selected row leads to the details and to the console. The view also acts as the display delegate
 * of its own rows, passing on to the panel what it cannot show itself.
 */
import {Console} from '#core/common/events/Console.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {ObjectPopoverHelper} from '#ui/legacy/components/object_ui/ObjectPopoverHelper.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {PopoverHelper, type PopoverRequest} from '#ui/legacy/overlays/PopoverHelper.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {type ToolbarItem, ToolbarText} from '#ui/legacy/toolbar/ToolbarItem.ts';
import type {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AllocationSamples, HeapTrackingOverview, selectedSizeLabel} from '../HeapTrackingOverview.ts';
import type {DataDisplayDelegate, ProfileHeader, ProfileWidget} from '../ProfileHeader.ts';
import {AllocationTraceDataGrid} from './AllocationTraceDataGrid.ts';
import {ClassSummaryDataGrid, ComparisonDataGrid} from './ClassSummaryDataGrid.ts';
import {ContainmentTreeDataGrid} from './ContainmentTreeDataGrid.ts';
import {HeapObjectDataGridNode} from './HeapObjectDataGridNode.ts';
import type {HeapSnapshotHeader} from './HeapSnapshotHeader.ts';
import {inBackground} from './HeapSnapshotWorkerProxy.ts';
import {HeapStatisticsView} from './HeapStatisticsView.ts';
import styles from './heapSnapshotView.css?inline';
import {ObjectDetails} from './ObjectDetails.ts';
import {ObjectFilterSelect} from './ObjectFilterSelect.ts';
import type {SnapshotDataGrid} from './SnapshotDataGrid.ts';
import type {SnapshotRow} from './SnapshotDataGridNode.ts';
import {
  AllocationPerspective,
  ComparisonPerspective,
  ContainmentPerspective,
  type SnapshotPerspective,
  StatisticsPerspective,
  SummaryPerspective,
} from './SnapshotPerspective.ts';
import {SnapshotSearch} from './SnapshotSearch.ts';
import type {TrackingHeapSnapshotProfileType} from './TrackingHeapSnapshotProfileType.ts';

const UIStrings = {
  heapSnapshot: 'Heap snapshot',
  perspective: 'Perspective',
  baseSnapshot: 'Base snapshot',
  filterByClass: 'Filter by class',
  cannotFindNode: 'Cannot find corresponding heap snapshot node',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/HeapSnapshotProfileView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The remote objects fetched for a popover share this group, so that they can be released together
 * when it closes.
 */
const POPOVER_GROUP = 'popover';
const MIN_TIMELINE_LENGTH = 10_000;

/** Shows a heap snapshot or an allocation timeline. It may be made before the snapshot is built, and stays empty until then. */
export class HeapSnapshotProfileView extends SimpleView implements DataDisplayDelegate {
  readonly #profile: HeapSnapshotHeader;
  readonly #panel: DataDisplayDelegate;
  readonly #linkifier = new Linkifier();
  readonly #popoverHelper = new PopoverHelper(
    this.element,
    event => this.#getPopoverRequest(event),
    'profiler.heap-snapshot-object',
  );
  readonly #typeListeners: EventDescriptor[];
  /**
   * Replaced on each update of the controls, while the listeners on the type stay for the life of
   * the view.
   */
  readonly #titleListeners: EventDescriptor[] = [];

  readonly #perspectiveSelect = new ToolbarComboBox(
    () => this.#changePerspective(this.#perspectives[Number(this.#perspectiveSelect.element.value)]),
    i18nString(UIStrings.perspective),
    undefined,
    'profiler.heap-snapshot-perspective',
  );
  readonly #baseSelect = new ToolbarComboBox(
    () => this.#changeBase(),
    i18nString(UIStrings.baseSnapshot),
    undefined,
    'profiler.heap-snapshot-base',
  );
  readonly #filterSelect = new ObjectFilterSelect(() => {
    this.#applyFilter();
    // Another filter changes which objects can match, so the earlier results no longer hold.
    this.#search.repeat();
  });
  readonly #classNameFilter = new ToolbarFilter(i18nString(UIStrings.filterByClass));
  readonly #selectedSizeText = new ToolbarText();

  /**
   * The callback looks up the grid to search from the current perspective, and null means that
   * there is nothing to search. Only the summary grid has a node filter, which the search must
   * respect to avoid matches that are not listed.
   */
  readonly #search: SnapshotSearch = new SnapshotSearch(() => {
    const {masterGrid: grid, supportsSearch} = this.#perspective;
    return grid && supportsSearch
      ? {grid, filter: grid === this.#summaryGrid ? this.#summaryGrid.nodeFilter() : {}}
      : null;
  });
  readonly #splitWidget = new SplitWidget(false, true, 'heap-snapshot-split-view-state', 200, 200);
  readonly #summaryGrid: ClassSummaryDataGrid;
  readonly #comparisonGrid: ComparisonDataGrid;
  readonly #containmentGrid: ContainmentTreeDataGrid;
  readonly #details: ObjectDetails;
  readonly #statisticsView = new HeapStatisticsView();
  /** Only an allocation timeline has it. */
  readonly #overview: HeapTrackingOverview | null;
  /** Only an allocation timeline with recorded stacks has it. */
  readonly #allocationGrid: AllocationTraceDataGrid | null;

  readonly #perspectives: SnapshotPerspective[];
  #perspective: SnapshotPerspective;
  /**
   * The snapshot that the comparison is made against, or null while none has been chosen.
   */
  #baseProfile: HeapSnapshotHeader | null = null;

  constructor(panel: DataDisplayDelegate, profile: HeapSnapshotHeader) {
    super(i18nString(UIStrings.heapSnapshot));
    this.#panel = panel;
    this.#profile = profile;
    this.element.classList.add('heap-snapshot-view');
    this.registerRequiredCSS(styles);

    const type = profile.profileType();
    // Told by the id, because the class is imported only as a type and is not there at run time
    // for an instanceof check. For a plain snapshot this is null, which rules out both the
    // overview and the allocation grid.
    const timelineType = type.id === 'HEAP-RECORD' ? (type as TrackingHeapSnapshotProfileType) : null;
    const hasAllocationStacks = Boolean(timelineType?.recordAllocationStacksSetting().get());
    // The model is read through a getter on each use, because a profile can leave its VM while the
    // view is open. A copied value would go stale.
    const owner = {
      get heapProfilerModel() {
        return profile.heapProfilerModel();
      },
      dataDisplayDelegate: this,
    };
    this.#summaryGrid = new ClassSummaryDataGrid(owner, this.#classNameFilter);
    this.#comparisonGrid = new ComparisonDataGrid(owner, this.#classNameFilter);
    this.#containmentGrid = new ContainmentTreeDataGrid(owner);
    this.#allocationGrid = hasAllocationStacks ? new AllocationTraceDataGrid(owner) : null;
    this.#details = new ObjectDetails(owner, hasAllocationStacks);
    this.#overview = timelineType && this.#createOverview(timelineType);
    // Has to follow the grids and the overview, since they decide which perspectives there are.
    // The summary comes first, and the view starts with it and falls back to it.
    this.#perspectives = this.#createPerspectives();
    [this.#perspective] = this.#perspectives;

    // From here on everything exists.
    this.#typeListeners = (
      ['SnapshotReceived', 'profile-complete', 'remove-profile-header', 'view-updated'] as const
    ).map(event => type.addEventListener(event, () => this.#updateControls()));
    this.#listenToGrids();
    this.#search.view.show(this.element);
    this.#splitWidget.setSidebarWidget(this.#details.createPane(this.#splitWidget));
    // The summary does not use this control, so it starts out hidden.
    this.#baseSelect.setVisible(false);
    this.#perspective.activate();
    this.#updateControls();
    // Not awaited: the constructor returns while the snapshot may still be loading.
    inBackground(this.#populate());
  }

  #createPerspectives(): SnapshotPerspective[] {
    const stage = {container: this.#search.view.element, splitWidget: this.#splitWidget};
    // A timeline gets no comparison, and the allocation perspective needs recorded stacks. The
    // nulls left in their places are dropped at the end, so the indexes have no holes.
    return [
      new SummaryPerspective(stage, this.#summaryGrid, [this.#filterSelect, this.#classNameFilter], this.#overview),
      this.#overview
        ? null
        : new ComparisonPerspective(stage, this.#comparisonGrid, [this.#baseSelect, this.#classNameFilter]),
      new ContainmentPerspective(stage, this.#containmentGrid),
      this.#allocationGrid && new AllocationPerspective(stage, this.#allocationGrid, this.#summaryGrid),
      new StatisticsPerspective(stage, this.#statisticsView),
    ].filter(perspective => perspective !== null);
  }

  #listenToGrids(): void {
    const {retainersGrid} = this.#details;
    logAsPane(this.#summaryGrid, 'heap-snapshot.constructors-view');
    logAsPane(retainersGrid, 'heap-snapshot.retaining-paths-view');
    for (const grid of [this.#summaryGrid, this.#comparisonGrid, this.#containmentGrid]) {
      grid.addEventListener('SelectedNode', ({data: row}) => {
        this.#showDetails();
        this.#inspect(row);
      });
      grid.addEventListener('DeselectedNode', () => this.#showDetails());
    }
    // Selecting a retainer only makes it available in the console. Showing details for it as well
    // would replace the very list in which it was selected.
    retainersGrid.addEventListener('SelectedNode', ({data: row}) => this.#inspect(row));
    this.#popoverHelper.setDisableOnClick(true);
    // Scroll events do not bubble, so only a capturing listener hears of the grids scrolling
    // inside this element.
    this.element.addEventListener('scroll', () => this.#popoverHelper.hidePopover(), true);
  }

  #createOverview(type: TrackingHeapSnapshotProfileType): HeapTrackingOverview {
    const overview = new HeapTrackingOverview();
    overview.addEventListener('IdsRangeChanged', ({data: range}) => {
      this.#selectedSizeText.setText(selectedSizeLabel(range));
      // Another perspective may be using the grid.
      if (this.#perspective.masterGrid === this.#summaryGrid) {
        this.#summaryGrid.setNodeFilter({minNodeId: range.minId, maxNodeId: range.maxId});
      }
    });
    const recording = type.recordingOf(this.#profile);
    // A profile without a recording gets its samples in #populate, if it comes from a file. With
    // one, the samples gathered so far are drawn at once and further ones follow with each update.
    if (recording) {
      overview.setSamples(recording.samples);
      recording.addEventListener('HeapStatsUpdate', () => overview.setSamples(recording.samples));
      recording.addEventListener('TrackingStopped', () => overview.stop());
      overview.start();
    }
    return overview;
  }

  async #populate(): Promise<void> {
    const snapshot = await this.#profile.loadPromise;
    // Without a snapshot the view stays as empty as it was made.
    if (!snapshot) {
      return;
    }
    const samples = this.#overview && this.#profile.fromFile() ? await snapshot.getSamples() : null;
    if (samples) {
      const {sizes, timestamps, lastAssignedIds: ids} = samples;
      // Keeps a short recording from being stretched over the whole width: one whose last
      // timestamp is 3,000 is drawn on a scale of 10,000, one of 25,000 on its own length. Without
      // any timestamps the minimum applies.
      const totalTime = Math.max(timestamps.at(-1) ?? 0, MIN_TIMELINE_LENGTH);
      this.#overview?.setSamples(
        Object.assign(new AllocationSamples(), {sizes, max: sizes, ids, timestamps, totalTime}),
      );
    }
    this.#overview?.updateGrid();
    // The summary is what the user sees first, so it is filled before the statistics are asked
    // for.
    await this.#feed(this.#summaryGrid);
    this.#statisticsView.setStatistics(await snapshot.getStatistics());
  }

  /** A grid gets the snapshot when it is first needed. */
  async #feed(grid: SnapshotDataGrid | null): Promise<void> {
    const snapshot = await this.#profile.loadPromise;
    // A grid that already has its snapshot keeps it, so this method can be called on each change
    // of perspective.
    if (snapshot && grid && !grid.snapshot) {
      await grid.setDataSource(snapshot);
    }
    if (grid === this.#comparisonGrid) {
      const baseProfile = this.#baseProfile;
      const base = await baseProfile?.loadPromise;
      // The base may change while its snapshot loads. If the user picks one and then another, the
      // late result for the first is dropped here, and the call for the second sets its own.
      if (baseProfile === this.#baseProfile) {
        await this.#comparisonGrid.setBaseDataSource(base ?? null);
      }
    }
  }

  override async toolbarItems(): Promise<ToolbarItem[]> {
    // A timeline is filtered by the range selected in its overview, so the controls for the base
    // and the filter are left out.
    return [
      this.#perspectiveSelect,
      this.#classNameFilter,
      ...(this.#overview ? [] : [this.#baseSelect, this.#filterSelect]),
      this.#selectedSizeText,
      this.#details.retainersGrid.resetRetainersButton,
    ];
  }

  searchableView(): SearchableView {
    return this.#search.view;
  }

  override willHide(): void {
    this.#popoverHelper.hidePopover();
    super.willHide();
  }

  override disposeView(): void {
    // The profile type outlives the view, and its events would otherwise go on updating the
    // controls of a view that is gone.
    removeEventListeners(this.#typeListeners);
    removeEventListeners(this.#titleListeners);
    this.#linkifier.dispose();
    this.#popoverHelper.dispose();
    this.#details.dispose();
    this.#allocationGrid?.dispose();
    this.#overview?.stop();
  }

  // The toolbar

  /** Those that the snapshot can be compared with, and itself. */
  #profiles(): HeapSnapshotHeader[] {
    // The order is that of the type's own list. The base control depends on it, because it finds a
    // profile by its position.
    return this.#profile
      .profileType()
      .getProfiles()
      .filter(profile => profile.failure === null && profile.isComparableTo(this.#profile));
  }

  /** After profiles of the type were added, removed or renamed. */
  #updateControls(): void {
    const profiles = this.#profiles();
    // The set of profiles may have changed, so all title listeners are made anew. Without the
    // removal, profiles that stay would gain one more listener with each update.
    removeEventListeners(this.#titleListeners);
    for (const profile of profiles) {
      this.#titleListeners.push(profile.addEventListener('ProfileTitleChanged', () => this.#updateControls()));
    }

    const isOffered = (perspective: SnapshotPerspective) =>
      profiles.length > 1 || !(perspective instanceof ComparisonPerspective);
    this.#perspectiveSelect.removeOptions();
    for (const [index, perspective] of this.#perspectives.entries()) {
      if (isOffered(perspective)) {
        this.#perspectiveSelect.createOption(perspective.title, String(index));
      }
    }
    // Needed even if the perspective stays, because removing the options has also lost the
    // selection. If the current one is no longer offered, the summary takes its place.
    this.#changePerspective(isOffered(this.#perspective) ? this.#perspective : this.#perspectives[0]);
    if (this.#overview) {
      return;
    }

    // Gives -1 if no base was chosen yet or if the chosen one has been removed.
    const keptBase = profiles.indexOf(this.#baseProfile as HeapSnapshotHeader);
    this.#baseSelect.removeOptions();
    for (const {title} of profiles) {
      this.#baseSelect.createOption(title);
    }
    // A base that is still there is kept, wherever it now stands. Otherwise the snapshot before
    // this one is taken: the third of three is compared with the second, and the first, having
    // none before it, with itself.
    this.#baseSelect.setSelectedIndex(keptBase < 0 ? Math.max(0, profiles.indexOf(this.#profile) - 1) : keptBase);
    this.#changeBase();
    this.#filterSelect.setProfiles(profiles);
    this.#applyFilter();
  }

  #changePerspective(perspective: SnapshotPerspective): void {
    // Comes before the check, so that the control is right also when the perspective was set by
    // code or its options were rebuilt.
    this.#perspectiveSelect.element.value = String(this.#perspectives.indexOf(perspective));
    if (perspective !== this.#perspective) {
      this.#popoverHelper.hidePopover();
      this.#perspective.deactivate();
      this.#perspective = perspective;
      perspective.activate();
      // Reads the current perspective, so it must follow the assignment.
      this.#showDetails();
      // The search is repeated only once the new grid has its data, as it would find nothing
      // before.
      inBackground(this.#feed(perspective.masterGrid).then(() => this.#search.repeat()));
    }
  }

  #changeBase(): void {
    // Relies on the options having been made from the same list in the same order. If nothing is
    // selected, the base becomes null.
    const base = this.#profiles()[this.#baseSelect.selectedIndex()] ?? null;
    if (base === this.#baseProfile) {
      return;
    }
    this.#baseProfile = base;
    // Clears the old comparison at once, so that its differences are not taken for those of the
    // new base. If the grid is not on show, the new base is loaded when the perspective is next
    // opened.
    inBackground(this.#comparisonGrid.setBaseDataSource(null));
    if (this.#perspective.masterGrid === this.#comparisonGrid) {
      inBackground(this.#feed(this.#comparisonGrid).then(() => this.#search.repeat()));
    }
  }

  #applyFilter(): void {
    const filter = this.#filterSelect.selectedFilter();
    // Without a filter from the control, the grid keeps the one it has.
    if (filter) {
      this.#summaryGrid.setNodeFilter(filter);
    }
  }

  // The selected object

  /** For the selected row of the grid that stands above the details. */
  #showDetails(): void {
    const {masterGrid} = this.#perspective;
    // In the allocation perspective the objects are listed in the summary grid, while the main
    // grid lists the traces, so the selection is taken from the former. The statistics have no
    // grid and so no details.
    this.#details.show((masterGrid === this.#allocationGrid ? this.#summaryGrid : masterGrid)?.selectedNode);
  }

  /** Makes the object `$0` in the console. */
  #inspect(row: SnapshotRow): void {
    // Rows of other kinds, such as those of a class, stand for no single object that the console
    // could refer to.
    if (row instanceof HeapObjectDataGridNode) {
      void this.#profile.heapProfilerModel()?.addInspectedHeapObject(String(row.node.id));
    }
  }

  #getPopoverRequest(event: Event): PopoverRequest | null {
    const model = this.#profile.heapProfilerModel();
    const span = (event.target as Element).closest?.('td span');
    const grids = [this.#summaryGrid, this.#comparisonGrid, this.#containmentGrid, this.#details.retainersGrid];
    // The element may belong to any of these grids, and only the one that contains it finds a row
    // for it.
    const row = span && grids.map(grid => grid.dataGridNodeFromNode(span)).find(Boolean);
    // The value has to be fetched from the running target, so a snapshot without a model gets no
    // popover.
    if (!model || !span || !(row instanceof HeapObjectDataGridNode)) {
      return null;
    }
    // Set by show and used by hide, which may run before the content has arrived. Then there is no
    // helper to dispose of.
    let helper: ObjectPopoverHelper | undefined;
    return {
      box: span.boxInWindow(),
      show: async popover => {
        const content = await row.queryObjectContent(model, POPOVER_GROUP);
        helper =
          content instanceof RemoteObject
            ? await ObjectPopoverHelper.buildObjectPopover(content, popover)
            : ObjectPopoverHelper.buildDescriptionPopover(content.description, content.link, popover);
        return true;
      },
      hide: () => {
        // Until the group is released, the target keeps the object alive for the popover's sake.
        model.runtimeModel().releaseObjectGroup(POPOVER_GROUP);
        helper?.dispose();
      },
    };
  }

  selectLiveObject(perspectiveName: string, snapshotObjectId: string): void {
    // An unknown name leaves the current perspective in place.
    this.#changePerspective(this.#perspectives.find(({title}) => title === perspectiveName) ?? this.#perspective);
    const grid = this.#perspective.masterGrid;
    const select = async () => {
      // The grid may never have been opened, and it can only find an object once it has the
      // snapshot.
      await this.#feed(grid);
      // Gives nothing if the object is not in the snapshot, and also if the perspective has no
      // grid. Both end in the message below.
      const row = await grid?.revealObjectByHeapSnapshotId(Number.parseInt(snapshotObjectId, 10));
      if (row) {
        row.select();
      } else {
        Console.instance().error(i18nString(UIStrings.cannotFindNode));
      }
    };
    inBackground(select());
  }

  // For the rows

  showProfile(profile: ProfileHeader | null): ProfileWidget | null {
    return this.#panel.showProfile(profile);
  }

  showObject(snapshotObjectId: string, perspectiveName: string): void {
    // Native objects have even ids from a counter of their own, which the greatest JS object id says nothing about.
    const id = Number(snapshotObjectId);
    const base = this.#baseProfile;
    // If the greatest JS object id is 7001 here and 9001 in the base, then 6001 is looked up here
    // and 8001 in the base. The object 9003 is newer than both, so the panel is asked to find it.
    if (id <= this.#profile.maxJSObjectId || id % 2 === 0) {
      this.selectLiveObject(perspectiveName, snapshotObjectId);
    } else if (base && id <= base.maxJSObjectId) {
      // The row is that of an object which only the other snapshot of a comparison has.
      (this.#panel.showProfile(base) as HeapSnapshotProfileView | null)?.selectLiveObject(
        perspectiveName,
        snapshotObjectId,
      );
    } else {
      this.#panel.showObject(snapshotObjectId, perspectiveName, this.#profile.heapProfilerModel());
    }
  }

  async linkifyObject(nodeIndex: number): Promise<HTMLElement | null> {
    const model = this.#profile.heapProfilerModel();
    // A source position can only be resolved through the debugger of a live target, so the
    // snapshot is not even asked without a model.
    const location = model && (await (await this.#profile.loadPromise)?.getLocation(nodeIndex));
    if (!location) {
      return null;
    }
    const rawLocation = model
      .debuggerModel()
      .createRawLocationByScriptId(String(location.scriptId), location.lineNumber, location.columnNumber);
    const url = rawLocation.script()?.sourceURL;
    // A script without a URL gives no link, and the caller gets null as it does for an unknown
    // position.
    return url ? this.#linkifier.linkifyRawLocation(rawLocation, url) : null;
  }
}

function logAsPane(grid: SnapshotDataGrid, context: string): void {
  // Names the pane for the logging of user actions and has its resizing recorded. The attribute
  // also tells the panes apart in the page.
  grid.asWidget().element.setAttribute('jslog', `${VisualLogging.pane(context).track({resize: true})}`);
}
