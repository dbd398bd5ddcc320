/*
 * Keeps the rows of the network panel in step with the request log and decides when they are
 * filtered, grouped, sorted and drawn. Log events, targets and settings mark one request or the
 * whole list as stale and schedule a refresh. The refresh feeds the time axes and totals, runs the
 * filters and places each stale row, and leaves flags behind for the drawing step, which waits
 * until the view can be seen. While the totals are empty, a hint takes the place of the rows and
 * the summary bar. Request nodes outlive their place in the grid, so whether a request is shown
 * depends on its node's ancestors and filter flag, not on whether a node exists.
 */
import {type EventDescriptor, type EventTargetEvent, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {moduleSetting, type Setting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {isEnterOrSpaceKey} from '#core/platform/KeyboardUtilities.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {runCSSAnimationOnce} from '#ui/legacy/dom/Animation.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {DropTarget, Type} from '#ui/legacy/overlays/DropTarget.ts';
import type {FilterBar} from '#ui/legacy/toolbar/FilterBar.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {exportAll, type HarExportOptions, loadFromFile} from '../export/harFiles.ts';
import {appendRequestItems} from '../export/requestMenu.ts';
import {NetworkFilters} from '../filters/NetworkFilters.ts';
import type {NetworkRequestId} from '../forward/NetworkRequestId.ts';
import type {FilterOptions, UIRequestTabs} from '../forward/UIRequestLocation.ts';
import {
  NetworkTimeBoundary,
  type NetworkTimeCalculator,
  NetworkTransferDurationCalculator,
  NetworkTransferTimeCalculator,
} from '../time/NetworkTimeCalculator.ts';
import {createRecordingHint} from './createRecordingHint.ts';
import type {NetworkDataGrid} from './NetworkDataGrid.ts';
import {type NetworkGroupNode, type NetworkNode, NetworkRequestNode} from './NetworkDataGridNode.ts';
import {type GroupLookupInterface, NetworkFrameGrouper} from './NetworkFrameGrouper.ts';
import {LARGE_ROW_HEIGHT, NetworkLogViewColumns, SMALL_ROW_HEIGHT} from './NetworkLogViewColumns.ts';
import {NetworkSummaryBar} from './NetworkSummaryBar.ts';
import {NextRefresh} from './NextRefresh.ts';
import styles from './networkLogView.css?inline';
import {RequestTotals} from './RequestTotals.ts';

const UIStrings = {
  dropHarFilesHere: 'Drop HAR files here',
} as const;
const str_ = i18n.registerUIStrings('panels/network/NetworkLogView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({RequestSelected: 'RequestSelected', RequestActivated: 'RequestActivated'});

export interface RequestActivatedEvent {
  /** Whether to show or hide the details of the selected request. */
  showPanel: boolean;
  tab?: UIRequestTabs;
  takeFocus?: boolean;
}

/**
 * Maps each event name to its payload, which lets the compiler check both dispatchers and
 * listeners.
 */
export interface EventTypes {
  RequestSelected: NetworkRequest;
  RequestActivated: RequestActivatedEvent;
}

/**
 * The list of requests: grid, waterfall and summary. Events only mark requests as stale; `refresh`, which runs once per
 * frame, does all the work on the rows.
 */
export class NetworkLogView
  extends eventMixin<EventTypes, typeof VBox>(VBox)
  implements SDKModelObserver<NetworkManager>
{
  readonly filterBar: FilterBar;
  /** Contains the progress bar of an export. */
  readonly progressBarContainer: HTMLElement;

  readonly #largeRowsSetting: Setting<boolean>;
  /**
   * Stays 0 until the constructor has the grid and calls `#updateRowHeight`.
   */
  #rowHeight = 0;
  readonly #timeCalculator = new NetworkTransferTimeCalculator();
  readonly #durationCalculator = new NetworkTransferDurationCalculator();
  /**
   * Points at the calculator that drives the waterfall. `refresh` feeds the time and the duration
   * calculator alike, whichever is current.
   */
  #calculator: NetworkTimeCalculator = this.#timeCalculator;
  readonly #columns: NetworkLogViewColumns;
  readonly #dataGrid: NetworkDataGrid;
  readonly #filters: NetworkFilters;

  /** Kept so that a request which returns after a reset gets its row back. */
  readonly #nodes = new WeakMap<NetworkRequest, NetworkRequestNode>();
  /**
   * A set, so a request that is updated many times before the next refresh is handled once.
   */
  #staleRequests = new Set<NetworkRequest>();
  #allRowsAreStale = false;
  readonly #nextRefresh = new NextRefresh(() => this.refresh());
  /** Rows have changed since they were last drawn. Hidden rows are not drawn. */
  #needsDrawing = false;
  /**
   * This flag and `#orderIsStale` gather over several refreshes, because drawing may be put off
   * while the view is hidden.
   */
  #hasNewRows = false;
  #orderIsStale = false;

  /**
   * The grouper receives the view while its fields are still being set up. The grid and the
   * columns are assigned later in the constructor, so the grouper's own constructor can't use
   * them.
   */
  readonly #groupLookups: ReadonlyMap<string, GroupLookupInterface> = new Map([
    ['Frame', new NetworkFrameGrouper(this)],
  ]);
  /**
   * Null means a flat list, with request rows placed directly under the root.
   */
  #activeGroupLookup: GroupLookupInterface | null = null;

  #hoveredNode: NetworkNode | null = null;
  #highlightedNode: NetworkNode | null = null;
  #recording = false;
  /**
   * Non-null exactly while the hint is shown, so other methods also test it to learn whether the
   * grid is hidden.
   */
  #recordingHint: Widget | null = null;

  readonly #totals = new RequestTotals();
  readonly #summaryBar = new NetworkSummaryBar();
  /**
   * Keyed by manager, so that `modelRemoved` can detach the listeners that `modelAdded` attached.
   */
  readonly #pageListeners = new Map<NetworkManager, EventDescriptor[]>();
  /**
   * -1 means that the time is not known. 0 counts as a known time, so tests have to use `>= 0`
   * rather than truthiness.
   */
  #mainRequestLoadTime = -1;
  #mainRequestDOMContentLoadedTime = -1;

  constructor(filterBar: FilterBar, progressBarContainer: HTMLElement, largeRowsSetting: Setting<boolean>) {
    super();
    this.registerRequiredCSS(styles);
    this.setMinimumSize(50, 64);
    this.element.id = 'network-container';
    this.element.classList.add('no-node-selected');
    this.filterBar = filterBar;
    this.progressBarContainer = progressBarContainer;
    this.#largeRowsSetting = largeRowsSetting;
    largeRowsSetting.addChangeListener(() => this.#updateRowHeight());

    // The columns own the grid, so they must exist before `dataGrid()` is read below. The grid in
    // turn is needed by `#setupDataGrid` and `#updateRowHeight`.
    this.#columns = new NetworkLogViewColumns(this, this.#timeCalculator, this.#durationCalculator, largeRowsSetting);
    this.#columns.show(this.element);
    void addCoverageNotice(this.element);
    this.#dataGrid = this.#columns.dataGrid();
    this.#filters = new NetworkFilters(filterBar, () => this.invalidateAllItems());
    this.#setupDataGrid();
    this.#updateRowHeight();
    this.#columns.sortByCurrentColumn();
    filterBar.filterButton().addEventListener('Click', () => this.#dataGrid.scheduleUpdate());
    this.element.append(this.#summaryBar.toolbar);
    new DropTarget(this.element, [Type.File], i18nString(UIStrings.dropHarFilesHere), dataTransfer =>
      this.#handleDrop(dataTransfer),
    );
    // A refresh that ran while the browser tab was hidden has left its drawing undone. This
    // catches up when the tab comes back.
    document.addEventListener('visibilitychange', () => this.#drawIfSeen());

    moduleSetting<boolean>('network-color-code-resource-types').addChangeListener(() => this.invalidateAllItems());
    TargetManager.instance().observeModels(NetworkManager, this, {scoped: true});
    const log = NetworkLog.instance();
    for (const request of log.requests()) {
      this.#onRequestUpdated(request); // Their processes may all have ended.
    }
    log.addEventListener('RequestAdded', ({data}) => this.#onRequestUpdated(data.request));
    log.addEventListener('RequestUpdated', ({data}) => this.#onRequestUpdated(data.request));
    log.addEventListener('RequestRemoved', ({data}) => this.#onRequestRemoved(data.request));
    log.addEventListener('Reset', () => this.reset());

    const groupByFrame = moduleSetting<boolean>('network.group-by-frame');
    // The listener reports changes only, so the function is also called once by hand to apply the
    // stored value.
    const updateGroupByFrame = () => this.#setGrouping(groupByFrame.get() ? 'Frame' : null);
    groupByFrame.addChangeListener(updateGroupByFrame);
    updateGroupByFrame();
    this.#filters.restoreText();
    // The totals are filled by `refresh`, so until the first one has run this shows the hint, even
    // if the log already holds requests.
    this.#updateSummary();
  }

  /** A style variable, as `getLoadEventColor`. */
  static getDCLEventColor(): string {
    return '--sys-color-blue';
  }

  static getLoadEventColor(): string {
    return '--sys-color-error';
  }

  #setupDataGrid(): void {
    const grid = this.#dataGrid;
    // A row without a request, for which `request()` gives null, gets no request items in its
    // menu.
    grid.setRowContextMenuCallback((menu, node) => {
      const request = node.request();
      if (request) {
        this.handleContextMenuForRequest(menu, request);
      }
    });
    grid.setEnableAutoScrollToBottom(true);
    this.addEventListener('RequestSelected', () => grid.holdPosition());
    grid.setName('network-log');
    grid.setResizeMethod('last');
    const {element} = grid;
    element.classList.add('network-log-grid');
    element.addEventListener('mousemove', event => this.#onMouseMove(event), true);
    element.addEventListener('mouseleave', () => this.setHoveredNode(null));
    element.addEventListener('keydown', event => this.#onKeyDown(event));
    element.addEventListener('keyup', event => this.#onKeyUp(event));
    for (const type of ['focus', 'blur']) {
      // Focus and blur events don't bubble. Listening in the capture phase is what reports them
      // for elements inside the grid too.
      element.addEventListener(type, () => this.#onFocusChanged(), true);
    }
  }

  // ---- What rows, columns and the panel ask

  /** In CSS pixels, but a whole number of device pixels, so that the waterfall's rows stay aligned with the grid's. */
  rowHeight(): number {
    return this.#rowHeight;
  }

  #updateRowHeight(): void {
    const height = this.#largeRowsSetting.get() ? LARGE_ROW_HEIGHT : SMALL_ROW_HEIGHT;
    // Rounds in device pixels and converts back. A height of 21 at a pixel ratio of 1.5 is 31.5
    // device pixels, which rounds to 32 and gives about 21.33 CSS pixels. Without this, fractions
    // would add up over many rows.
    this.#rowHeight = Math.round(height * devicePixelRatio) / devicePixelRatio;
    this.#dataGrid.element.style.setProperty('--network-row-height', `${this.#rowHeight}px`);
    this.#dataGrid.scheduleUpdate();
  }

  /**
   * Null means that no refresh has handled the request yet. A node that is returned need not be in
   * the grid, since nodes are kept after a reset.
   */
  nodeForRequest(request: NetworkRequest): NetworkRequestNode | null {
    return this.#nodes.get(request) ?? null;
  }

  /** Whether the request passes the log's filters. */
  isRequestListed(request: NetworkRequest): boolean {
    // The strict comparison matters: an unknown request yields undefined, which must not pass for
    // "not filtered out".
    return this.#nodes.get(request)?.isFilteredOut === false;
  }

  /** The visible rows in order. */
  flatNodesList(): readonly NetworkNode[] {
    return this.#dataGrid.filteredNodes() as NetworkNode[];
  }

  /** Call this when a group was opened or closed or its rows have changed. */
  listingChanged(): void {
    this.#dataGrid.listingChanged();
  }

  calculator(): NetworkTimeCalculator {
    return this.#calculator;
  }

  /**
   * Returns the calculator of points in time, even while the waterfall uses another one.
   */
  timeCalculator(): NetworkTransferTimeCalculator {
    return this.#timeCalculator;
  }

  /** The time axis of the waterfall. */
  setCalculator(calculator: NetworkTimeCalculator): void {
    // Choosing the current calculator again must do nothing, or the reset below would discard its
    // boundaries for no reason.
    if (!calculator || this.#calculator === calculator) {
      return;
    }
    this.#calculator = calculator;
    this.#columns.setCalculator(calculator);
    // The reset drops the boundaries gathered so far. Invalidating all items at the end makes the
    // next refresh pass the requests through the calculator again and rebuild them.
    calculator.reset();
    if (calculator.startAtZero) {
      // Load and DOMContentLoaded are points in time, which have no place on an axis where the
      // requests start at zero.
      this.#columns.hideEventDividers();
    } else {
      this.#columns.showEventDividers();
    }
    this.invalidateAllItems();
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this.#dataGrid.scrollContainer];
  }

  resetFocus(): void {
    this.#dataGrid.element.focus();
  }

  /** Shows either all columns and the waterfall, or one column beside the details. */
  switchViewMode(gridMode: boolean): void {
    this.#columns.switchViewMode(gridMode);
  }

  stylesChanged(): void {
    this.#columns.scheduleRefresh();
  }

  updateNodeSelectedClass(isSelected: boolean): void {
    this.element.classList.toggle('no-node-selected', !isSelected);
  }

  selectFilmStripFrame(timeInSeconds: number): void {
    this.#columns.selectFilmStripFrame(timeInSeconds);
  }

  clearFilmStripFrame(): void {
    this.#columns.clearFilmStripFrame();
  }

  handleContextMenuForRequest(menu: ContextMenu, request: NetworkRequest): void {
    appendRequestItems(this, menu, request);
  }

  exportAll(options: HarExportOptions): Promise<void> {
    return exportAll(this, options);
  }

  onLoadFromFile(file: File): Promise<void> {
    return loadFromFile(file);
  }

  #handleDrop({files}: DataTransfer): void {
    // Takes the first file and ignores the rest. A drop that carries no file does nothing.
    if (files[0]) {
      void this.onLoadFromFile(files[0]);
    }
  }

  override wasShown(): void {
    super.wasShown();
    this.#columns.wasShown();
    // Draws what has changed while the view was hidden, once the columns know that they are shown.
    this.#drawIfSeen();
  }

  override willHide(): void {
    this.#columns.willHide();
    super.willHide();
  }

  override onResize(): void {
    // The device pixel ratio can change along with the size, for instance when the page is zoomed,
    // so the height has to be rounded anew.
    this.#updateRowHeight();
  }

  // ---- Filters

  /** Replaces all filters by this text. */
  setTextFilterValue(text: string): void {
    this.#filters.setTextFilterValue(text);
  }

  resetFilter(): void {
    this.#filters.setTextFilterValue('');
  }

  /** Restricts the log to a time window in seconds; (0, 0) removes the restriction. */
  setWindow(start: number, end: number): void {
    this.#filters.setWindow(start, end);
    // Tests both ends, because a window may well start at 0: (0, 5) is a window, while (0, 0)
    // becomes null and frees the axis.
    this.#timeCalculator.setWindow(start || end ? new NetworkTimeBoundary(start, end) : null);
    this.invalidateAllItems();
  }

  // ---- Targets and the log

  modelAdded(networkManager: NetworkManager): void {
    const target = networkManager.target();
    // Page events are followed for outermost targets. Requests of nested targets still arrive
    // through the log's own events.
    if (target.outermostTarget() !== target) {
      return;
    }
    if (this.#recordingHint) {
      this.#showRecordingHint(); // It depends on what is inspected.
    }
    const resourceTreeModel = target.model(ResourceTreeModel);
    if (resourceTreeModel) {
      const log = NetworkLog.instance();
      this.#pageListeners.set(networkManager, [
        resourceTreeModel.addEventListener('Load', ({data}) => {
          // Asked when the event fires, not when the listener is added, because recording can be
          // switched on and off in between.
          if (log.isRecording()) {
            this.#setLoadTime(log.timeOfPage(target, data.loadTime));
          }
        }),
        resourceTreeModel.addEventListener('DOMContentLoaded', ({data}: EventTargetEvent<number>) => {
          if (log.isRecording()) {
            this.#setDOMContentLoadedTime(log.timeOfPage(target, data));
          }
        }),
      ]);
      // The panel may be opened after the page has loaded.
      const {loadTime = -1, contentLoadTime = -1} = log.pageLoadOf(target) ?? {};
      if (loadTime >= 0) {
        this.#setLoadTime(loadTime);
      }
      if (contentLoadTime >= 0) {
        this.#setDOMContentLoadedTime(contentLoadTime);
      }
    }
    // Offers the whole log again, as the new target may bring earlier requests into scope.
    // `#onRequestUpdated` skips those outside it, and the set of stale requests absorbs repeats.
    for (const request of NetworkLog.instance().requests()) {
      this.#onRequestUpdated(request);
    }
  }

  /**
   * Draws the divider now. The time axes take up the stored time in the next refresh, and the
   * summary bar when it is next updated.
   */
  #setLoadTime(time: number): void {
    this.#mainRequestLoadTime = time;
    this.#columns.addEventDividers([time], 'network-load-divider');
  }

  #setDOMContentLoadedTime(time: number): void {
    this.#mainRequestDOMContentLoadedTime = time;
    this.#columns.addEventDividers([time], 'network-dcl-divider');
  }

  modelRemoved(networkManager: NetworkManager): void {
    const target = networkManager.target();
    if (target.outermostTarget() !== target) {
      return;
    }
    // A manager whose target had no resource tree model has no entry here, hence the empty list.
    removeEventListeners(this.#pageListeners.get(networkManager) ?? []);
    this.#pageListeners.delete(networkManager);
    // Another process may still be inspected. If nothing is, the list is all that the user has left.
    const targetManager = TargetManager.instance();
    const isScope = target === targetManager.scopeTarget();
    // Compares outermost targets, so nested targets of the page that is going away don't count as
    // something still being inspected.
    const hasOthers = targetManager.models(NetworkManager).some(other => other.target().outermostTarget() !== target);
    // All three conditions must hold: the scope itself went away, something else remains, and the
    // user doesn't want to keep the log. Otherwise the old rows stay.
    if (isScope && hasOthers && !moduleSetting<boolean>('network-log.preserve-log').get()) {
      this.reset();
    }
  }

  #onRequestUpdated(request: NetworkRequest): void {
    // Imported requests have no manager.
    if (!request.networkManager || TargetManager.instance().isInScope(request.networkManager)) {
      this.refreshRequest(request);
    }
  }

  #onRequestRemoved(request: NetworkRequest): void {
    // Without this, a pending refresh would put the removed request back into the list.
    this.#staleRequests.delete(request);
    const node = this.#nodes.get(request);
    // A node without a parent was never placed or has already been taken out, so there is no row
    // to remove.
    if (node?.parent) {
      this.#removeNodeAndMaybeAncestors(node);
      this.#totals.remove(node);
      this.scheduleRefresh();
    }
  }

  reset(): void {
    this.dispatchEventToListeners('RequestActivated', {showPanel: false});
    this.setHoveredNode(null);
    this.#columns.reset();
    // Clears the window on the filters and the axis directly rather than through `setWindow`,
    // since the rows it would filter again are removed below.
    this.#filters.setWindow(0, 0);
    this.#calculator.reset();
    this.#timeCalculator.setWindow(null);
    this.#activeGroupLookup?.reset();
    // Requests marked before the reset must not come back with the refresh scheduled at the end.
    this.#staleRequests.clear();
    this.#filters.resetSuggestions();
    this.#mainRequestLoadTime = -1;
    this.#mainRequestDOMContentLoadedTime = -1;
    this.#dataGrid.rootNode().removeChildren();
    this.#dataGrid.listingChanged();
    this.#totals.clear();
    this.#updateSummary();
    this.scheduleRefresh();
  }

  // ---- Refreshing the rows

  refreshRequest(request: NetworkRequest): void {
    this.#staleRequests.add(request);
    this.scheduleRefresh();
  }

  /** Filters and redraws all rows. */
  invalidateAllItems(): void {
    this.#allRowsAreStale = true;
    this.scheduleRefresh();
  }

  /** Schedules one refresh for all changes until then. */
  scheduleRefresh(): void {
    this.#nextRefresh.schedule();
  }

  /** The only place where rows are added, moved, hidden and rebuilt. */
  refresh(): void {
    // `#listedNodeFor` calls this method directly, so a refresh that is still scheduled is dropped
    // to avoid doing the work twice.
    this.#nextRefresh.cancel();

    const calculators = [this.#timeCalculator, this.#durationCalculator];
    for (const calculator of calculators) {
      calculator.updateBoundariesForEventTime(this.#mainRequestLoadTime);
      calculator.updateBoundariesForEventTime(this.#mainRequestDOMContentLoadedTime);
    }

    const changedNodes = Array.from(this.#staleRequests, request => {
      this.#filters.addSuggestions(request);
      const node = this.#nodeFor(request);
      // The request may have changed in the very value the list is sorted by, so a remembered key
      // can't be trusted.
      node.forgetSortKey();
      return node;
    });
    // Counted rows come from the totals, and changed ones are added only if not yet counted, so no
    // row is handled twice. With 100 counted rows and 3 changed ones, of which 1 is new, 101 rows
    // are handled.
    const nodes = this.#allRowsAreStale
      ? [...this.#totals.nodes(), ...changedNodes.filter(({counted}) => !counted)]
      : changedNodes;
    // Replaced before the loop, so that a request marked stale from here on belongs to the next
    // refresh instead of getting lost.
    this.#staleRequests = new Set();
    this.#allRowsAreStale = false;

    // Fetched once, so that all rows of this pass are judged by the same filters.
    const isAccepted = this.#filters.current();
    /** Known rows that were moved into a group or out of it. */
    const movedNodes: NetworkRequestNode[] = [];
    let hasNewRows = false;
    let filteringChanged = false;
    for (const node of nodes) {
      const request = node.request();
      // The time axis includes hidden requests.
      for (const calculator of calculators) {
        calculator.updateBoundaries(request);
      }
      const wasFilteredOut = node.isFilteredOut;
      node.isFilteredOut = !isAccepted(request);
      const hasChanged = node.isFilteredOut !== wasFilteredOut;
      // Hidden rows are placed as well. Filtering sets a flag and leaves the tree as it is, so a
      // row can reappear without being placed again.
      const isNew = this.#placeNode(node);
      // Already counted but new to its parent means that the row has moved. This has to be asked
      // before the totals are updated with the node below.
      if (isNew && node.counted) {
        movedNodes.push(node);
      }
      filteringChanged ||= hasChanged && !isNew;
      this.#totals.update(node);
      if (!node.isFilteredOut) {
        // A row that the filters let through again counts as new, so it too can trigger sorting.
        hasNewRows ||= isNew || hasChanged;
        // Rows without an element have nothing on screen to rebuild.
        if (node.existingElement()) {
          node.refresh();
        }
      } else if (hasChanged) {
        if (node === this.#hoveredNode) {
          this.setHoveredNode(null);
        }
        if (node.selected) {
          node.deselect();
        }
      }
    }
    if (filteringChanged) {
      this.#dataGrid.listingChanged();
    }
    const isMisplaced = (node: NetworkRequestNode) => !this.#dataGrid.isInOrder(node);
    // Checked after the loop, when all rows have their places. Rows that neither changed nor moved
    // kept their sort key and need no check. Once the order is known to be stale, `||=` skips the
    // search.
    this.#orderIsStale ||= changedNodes.some(isMisplaced) || movedNodes.some(isMisplaced);
    this.#hasNewRows ||= hasNewRows;
    // Set even if no row was handled, because a removal or a reset also changes the summary and
    // the listing.
    this.#needsDrawing = true;
    this.#drawIfSeen();
  }

  /**
   * If the view can't be seen, the flag stays set and the next call tries again. Calls come from
   * `refresh`, from `wasShown` and when the tab's visibility changes.
   */
  #drawIfSeen(): void {
    if (!this.#needsDrawing || !this.isShowing() || document.hidden) {
      return;
    }
    this.#needsDrawing = false;
    this.#updateSummary();
    // Changed rows keep their place until new rows arrive.
    if (this.#hasNewRows && this.#orderIsStale) {
      this.#dataGrid.sortInNewRows(() => this.#columns.sortByCurrentColumn());
      this.#orderIsStale = false;
    } else {
      this.#dataGrid.updateInstantly();
    }
    // Cleared on either path, whereas a stale order is remembered until a sort has really taken
    // place.
    this.#hasNewRows = false;
  }

  #nodeFor(request: NetworkRequest): NetworkRequestNode {
    let node = this.#nodes.get(request);
    if (!node) {
      node = new NetworkRequestNode(this, request);
      this.#nodes.set(request, node);
    }
    return node;
  }

  /** Adds the row to its group or to the top level. Returns whether it is new there. */
  #placeNode(node: NetworkRequestNode): boolean {
    const root = this.#dataGrid.rootNode() as NetworkNode;
    // Null without grouping, but also for a request that the lookup assigns to no group. Such a
    // row goes to the top level.
    const group: NetworkGroupNode | null = this.#activeGroupLookup?.groupNodeForRequest(node.request()) ?? null;
    const parent = group ?? root;
    if (node.parent === parent) {
      return false;
    }
    if (node.parent) {
      this.#removeNodeAndMaybeAncestors(node);
    }
    if (group) {
      // A group enters the grid with its first row, and again if it had been removed for being
      // empty.
      if (!group.parent) {
        root.appendChild(group);
      }
      group.appendChild(node);
    } else {
      this.#dataGrid.appendRow(node);
    }
    return true;
  }

  #removeNodeAndMaybeAncestors(node: NetworkNode): void {
    // Read before the row is detached, because the loop below climbs from here. If a group held
    // just this row, it is now empty and goes too, and so on up to the root, which stays.
    let parent = node.parent;
    node.remove();
    this.#dataGrid.listingChanged();
    while (parent && !parent.isRoot && !parent.children.length) {
      const group = parent;
      parent = group.parent;
      group.remove();
    }
  }

  #setGrouping(name: string | null): void {
    this.#activeGroupLookup?.reset();
    // An unknown name gives undefined and ends up as null, the flat list. The rows aren't moved
    // here: in the next refresh `#placeNode` finds that their parent differs and moves them.
    this.#activeGroupLookup = (name && this.#groupLookups.get(name)) || null;
    this.invalidateAllItems();
  }

  // ---- What stands below the rows, or in their place

  #updateSummary(): void {
    this.#hideRecordingHint();
    if (!this.#totals.all.count) {
      this.#showRecordingHint();
      // The bar keeps its old figures, which nobody sees because the hint hides it.
      return;
    }
    this.#summaryBar.update(this.#totals, {
      domContentLoaded: {time: this.#mainRequestDOMContentLoadedTime, color: NetworkLogView.getDCLEventColor()},
      load: {time: this.#mainRequestLoadTime, color: NetworkLogView.getLoadEventColor()},
    });
  }

  setRecording(recording: boolean): void {
    this.#recording = recording;
    // If no hint is shown, storing the state is enough, as a later hint is created from it.
    if (this.#recordingHint) {
      this.#showRecordingHint();
    }
  }

  #showRecordingHint(): void {
    // Hints are replaced, not updated. Removing the old one also unhides the grid, so hiding it
    // again has to come last.
    this.#hideRecordingHint();
    this.#recordingHint = createRecordingHint(this.#recording);
    this.#recordingHint.show(this.element);
    void addCoverageNotice(this.#recordingHint.contentElement);
    this.#setHidden(true);
  }

  #hideRecordingHint(): void {
    if (this.#recordingHint) {
      this.#recordingHint.detach();
      this.#recordingHint = null;
      this.#setHidden(false);
    }
  }

  #setHidden(hidden: boolean): void {
    this.#columns.setHidden(hidden);
    this.#summaryBar.toolbar.hidden = hidden;
  }

  // ---- One row among the others

  /** Selects the request's row, after opening its group and scrolling to it. */
  selectRequest(request: NetworkRequest, {clearFilter}: FilterOptions = {clearFilter: true}): void {
    if (clearFilter) {
      // Must come before the lookup, so that the row isn't turned away by a filter that is about
      // to go.
      this.resetFilter();
    }
    this.#listedNodeFor(request)?.revealAndSelect();
  }

  revealAndHighlightRequest(request: NetworkRequest): void {
    const node = this.#listedNodeFor(request);
    if (!node) {
      return;
    }
    node.reveal();
    // Rows out of sight may have no element. Updating right after the scroll creates it in time
    // for the animation below.
    this.#dataGrid.updateInstantly();
    // Comes before the new highlight, which also lets the animation start afresh if the same row
    // is highlighted twice.
    this.removeAllNodeHighlights();
    this.#highlightedNode = node;
    const element = node.existingElement();
    if (element) {
      runCSSAnimationOnce(element, 'highlighted-row');
    }
  }

  revealAndHighlightRequestWithId({requestId, manager}: NetworkRequestId): void {
    const request = NetworkLog.instance().requestByManagerAndId(manager, requestId);
    if (request) {
      this.revealAndHighlightRequest(request);
    }
  }

  /** Returns the request's row after applying pending changes, or null if the log doesn't show it. */
  #listedNodeFor(request: NetworkRequest): NetworkRequestNode | null {
    if (this.#nextRefresh.isScheduled) {
      this.refresh();
    }
    const node = this.#nodes.get(request);
    let top: NetworkNode | null | undefined = node;
    // Climbs to the topmost ancestor, because having a parent is not enough: a row can sit in a
    // group that has itself left the grid.
    while (top?.parent) {
      top = top.parent;
    }
    return node && top?.isRoot && !node.isFilteredOut ? node : null;
  }

  removeAllNodeHighlights(): void {
    this.#highlightedNode?.existingElement()?.classList.remove('highlighted-row');
    this.#highlightedNode = null;
  }

  hoveredNode(): NetworkNode | null {
    return this.#hoveredNode;
  }

  setHoveredNode(node: NetworkNode | null, showInitiatorChain = false): void {
    if (this.#hoveredNode !== node) {
      this.#hoveredNode?.setHovered(false, false);
      this.#hoveredNode = node;
    }
    // Runs even if the node is the same, so that pressing or releasing Shift changes the initiator
    // chain with the next mouse move.
    node?.setHovered(true, showInitiatorChain);
  }

  #onMouseMove(event: MouseEvent): void {
    this.setHoveredNode(this.#dataGrid.dataGridNodeFromNode(event.target as Node), event.shiftKey);
  }

  // ---- Keys and focus

  #onKeyDown(event: KeyboardEvent): void {
    const target = event.target as Element;
    const selected = this.#dataGrid.selectedNode;
    const hasModifier = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey;
    // Combinations with modifiers are left to other shortcuts. A key that did scroll is consumed
    // and goes no further.
    if (!hasModifier && this.#dataGrid.scrollByKey(event.key)) {
      event.consume(true);
      return;
    }
    // Buttons and header cells have their own use for Enter and Space, so those keys must not open
    // the details from there.
    if (!selected || target.closest('button') || this.#dataGrid.isInHeader(target)) {
      return;
    }
    if (event.key === 'ArrowRight') {
      // Lets keyboard users step from the row to the link inside it. A row that isn't drawn has no
      // element, and then nothing happens.
      selected.existingElement()?.querySelector<HTMLElement>('button.rorezuvu-link')?.focus();
    } else if (isEnterOrSpaceKey(event)) {
      this.dispatchEventToListeners('RequestActivated', {showPanel: true, takeFocus: true});
      event.consume(true);
    }
  }

  #onKeyUp(event: KeyboardEvent): void {
    const hasModifier = event.ctrlKey || event.metaKey || event.altKey;
    // Shift is left out of the modifiers and the key is lowercased, so a capital R works as well.
    // Acting on release sends one replay even if the key is held down.
    const request = event.key.toLowerCase() === 'r' && !hasModifier ? this.#dataGrid.selectedNode?.request() : null;
    if (request && NetworkManager.canReplayRequest(request)) {
      VisualLogging.logKeyDown(null, event, 'replay-xhr');
      NetworkManager.replayRequest(request);
    }
  }

  #onFocusChanged(): void {
    this.element.classList.toggle('grid-focused', this.#dataGrid.element.hasFocus());
    // The colour of the selected row depends on the focus.
    this.#dataGrid.selectedNode?.updateBackgroundColor();
  }
}

/** Whether the filters of the log hide the row. @public */
export function isRequestFilteredOut(node: NetworkNode): boolean {
  return node.isFilteredOut;
}

/** Only if the page that hosts the frontend asks for it. */
async function addCoverageNotice(parent: HTMLElement): Promise<void> {
  if ((globalThis as {QZ_ONLY__enableNetworkCoverageNotice?: unknown}).QZ_ONLY__enableNetworkCoverageNotice) {
    // Loaded on demand, so the component costs nothing when it isn't asked for. Callers don't
    // wait, so it appears at the top of the parent some time later.
    const {NetworkEventCoverageInfobar} = await import('../components/NetworkEventCoverageInfobar.ts');
    parent.prepend(new NetworkEventCoverageInfobar());
  }
}
