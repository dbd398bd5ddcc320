/*
 * Shows trace events as a tree of rows in a sortable grid, with filtering, search and a sidebar
 * for the selected row. setModelWithEvents stores the events and empties the table; a range then
 * leads to refreshTree, which has the subclass build the tree, makes the top rows, sorts them and
 * repeats the search. Rows report themselves through rowCreated, and the maps filled there serve
 * highlighting, search and selection. A hidden view just notes that it is stale and builds its
 * tree once it is shown.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {createSearchRegex} from '#core/platform/StringUtilities.ts';
import {ExclusiveNameFilter, type TraceFilter} from '#models/trace/extras/TraceFilter.ts';
import {TopDownRootNode, type TraceTreeNode} from '#models/trace/extras/TraceTree.ts';
import {getNonResolvedURL} from '#models/trace/handlers/helpers.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {ColumnDescriptor} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import type {SearchableView, SearchConfig, SearchProvider} from '#ui/legacy/views/SearchableView.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {PanelTraceFilters} from '../PanelTraceFilters.ts';
import {selectionBounds, type TimelineSelection} from '../TimelineSelection.ts';
import {eventTitle, testContentMatching} from '../TimelineUIUtils.ts';
import type {EntityMapper} from '../utils/EntityMapper.ts';
import {type GroupDisplayInfo, type ProfileGridNode, ProfileTreeGridNode, type RowOwner} from './ProfileGridNode.ts';
import {TimelineRegExp} from './TimelineFilters.ts';
import styles from './timelineTreeView.css?inline';

const UIStrings = {
  performance: 'Performance',
  matchCase: 'Match case',
  useRegularExpression: 'Use regular expression',
  matchWholeWord: 'Match whole word',
  selectItemForDetails: 'Select a row to see its details.',
  selfTime: 'Self time',
  totalTime: 'Total time',
  activity: 'Activity',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/TimelineTreeView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * A null node means that no row is hovered or chosen any longer, so that listeners can undo what
 * they did for the last one.
 */
export interface RowEvent {
  node: TraceTreeNode | null;
  /** All events that the row stands for, if there are more than the node's own. */
  events?: readonly Event[];
}

export interface EventTypes {
  TreeRowHovered: RowEvent;
  TreeRowClicked: RowEvent;
  BottomUpButtonClicked: TraceTreeNode;
}

/** In a narrow window the sidebar gives way to the table. */
const MIN_TABLE_WIDTH = 380;

/**
 * Compares in ascending order. The grid turns the order round when the user sorts downwards.
 */
type NodeComparator = (a: TraceTreeNode, b: TraceTreeNode) => number;

/** A table of the events in a range of time, with a filter toolbar and a sidebar. It is built only while on screen. */
export abstract class TimelineTreeView
  extends eventMixin<EventTypes, typeof VBox>(VBox)
  implements RowOwner, SearchProvider
{
  readonly linkifier = new Linkifier();
  protected readonly splitWidget = new SplitWidget(true, true, 'timeline-tree-view-details-split-widget', 340);
  protected readonly detailsView = new VBox();
  /**
   * A subclass can turn this off to start without a selected row, and so with the sidebar's hint.
   */
  protected autoSelectFirstChildOnRefresh = true;
  /**
   * Null until a tree is built, and again whenever the table is emptied. It belongs to the current
   * range and filters.
   */
  protected root: TraceTreeNode | null = null;
  /**
   * Start and end of the range are in milliseconds, unlike the microseconds of the events.
   */
  protected startTime: Milli = 0;
  protected endTime: Milli = 0;

  #dataGrid: SortableDataGrid<ProfileGridNode> | null = null;
  readonly #taskFilter = new ExclusiveNameFilter(['RunTask']);
  readonly #textFilter = new TimelineRegExp();
  /**
   * Has an entry for a node once its row has been made, so a lookup can fail for nodes deeper in
   * the tree.
   */
  readonly #rows = new Map<TraceTreeNode, ProfileGridNode>();
  readonly #nodesByEvent = new Map<Event, TraceTreeNode>();
  /** Their events are added to `#nodesByEvent` only at the next lookup, because there can be a million of them. */
  #unindexedNodes: TraceTreeNode[] = [];
  #selectedEvents: readonly Event[] = [];
  #parsedTrace: ParsedTrace | null = null;
  #entityMapper: EntityMapper | null = null;
  /**
   * A refresh was asked for while the view was hidden, and is still to be done.
   */
  #isStale = false;
  #hoveredNode: TraceTreeNode | null = null;
  /** Undefined while the sidebar has to be filled anew. */
  #nodeInDetails: TraceTreeNode | null | undefined;
  #highlightedRow: HTMLElement | null = null;
  #searchableView: SearchableView | null = null;
  /**
   * Nodes of the current tree. They are dropped with it, and refreshTree then has the search
   * repeated.
   */
  #searchResults: TraceTreeNode[] = [];
  /**
   * Position of the current match, -1 if there is none.
   */
  #searchIndex = -1;

  /** The first use builds the view. By then the fields exist from which a subclass makes its columns and its toolbar. */
  get dataGrid(): SortableDataGrid<ProfileGridNode> {
    return this.#dataGrid ?? this.#init();
  }

  #init(): SortableDataGrid<ProfileGridNode> {
    this.registerRequiredCSS(styles);
    this.element.classList.add('timeline-tree-view');
    Settings.instance()
      .createSetting('timeline-tree-current-thread', 0)
      .addChangeListener(() => this.refreshTree());

    const grid = new SortableDataGrid<ProfileGridNode>({
      displayName: i18nString(UIStrings.performance),
      columns: this.columns(),
    });
    // Stored before the rest is built, because code that runs from here on may read `dataGrid`,
    // and the getter would start the build again.
    this.#dataGrid = grid;
    grid.setResizeMethod('last');
    grid.addEventListener('SortingChanged', () => this.#sort());
    grid.addEventListener('OpenedNode', ({data}) => this.#onRowChosen(data.profileNode));
    // Selecting a row reports a click before the hover and the sidebar follow. Opening a row does
    // the latter two without the click.
    grid.addEventListener('SelectedNode', ({data}) => {
      this.dispatchEventToListeners('TreeRowClicked', this.rowEvent(data.profileNode));
      this.#onRowChosen(data.profileNode);
    });
    // The pointer moves many times within a row, and listeners are told only when it reaches
    // another one. Outside the rows the node is null.
    grid.element.addEventListener('mousemove', ({target}) => {
      const node = grid.dataGridNodeFromNode(target as Node)?.profileNode ?? null;
      if (node !== this.#hoveredNode) {
        this.#hoveredNode = node;
        this.onHover(node);
      }
    });
    grid.element.addEventListener('mouseleave', () => {
      this.#hoveredNode = null;
      this.dispatchEventToListeners('TreeRowHovered', {node: null});
    });
    grid.setRowContextMenuCallback((menu, {linkElement}) => linkElement && menu.appendApplicableItems(linkElement));

    const main = new VBox();
    const toolbar = new Toolbar();
    toolbar.wrappable = true;
    toolbar.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    this.populateToolbar(toolbar);
    // A subclass that adds nothing to the toolbar gets neither the bar nor the minimum width.
    if (!toolbar.empty()) {
      main.setMinimumSize(MIN_TABLE_WIDTH, 0);
      main.element.append(toolbar);
    }
    grid.asWidget().show(main.element);
    this.setDefaultFocusedElement(grid.element);
    this.detailsView.element.classList.add('timeline-details-view', 'timeline-details-view-body');
    this.splitWidget.setMainWidget(main);
    this.splitWidget.setSidebarWidget(this.detailsView);
    // Starts hidden; a subclass that has details to show opens it.
    this.splitWidget.hideSidebar();
    this.splitWidget.show(this.element);
    this.splitWidget.addEventListener('ShowModeChanged', () => {
      // The selected node is still the same when the sidebar opens. Undefined differs from both a
      // node and null, so updateDetailsForSelection doesn't return early.
      this.#nodeInDetails = undefined;
      this.updateDetailsForSelection();
    });
    return grid;
  }

  // What subclasses choose

  protected abstract buildTree(): TraceTreeNode;

  protected columns(): ColumnDescriptor[] {
    const time = {width: '120px', fixedWidth: true, sortable: true};
    return [
      {id: 'self', title: i18nString(UIStrings.selfTime), ...time},
      {id: 'total', title: i18nString(UIStrings.totalTime), ...time},
      {id: 'activity', title: i18nString(UIStrings.activity), disclosure: true, sortable: true},
    ];
  }

  protected populateToolbar(toolbar: Toolbar): void {
    const input = new ToolbarFilter();
    const update = (): void => {
      // The names follow the order of the list below. `toggles` is read when the user acts, by
      // which time it has been assigned.
      const [matchesCase, isRegex, isWholeWord] = toggles.map(toggle => toggle.isToggled());
      const text = input.value();
      // Empty input removes the pattern, and the filter then accepts everything.
      this.#textFilter.setRegExp(text ? createSearchRegex(text, matchesCase, isRegex, isWholeWord) : null);
      this.refreshTree();
    };
    const toggles = [
      [UIStrings.matchCase, 'match-case'],
      [UIStrings.useRegularExpression, 'regular-expression'],
      [UIStrings.matchWholeWord, 'match-whole-word'],
    ].map(([title, name]) => {
      const toggle = new ToolbarToggle(i18nString(title), name, undefined, name, false);
      toggle.addEventListener('Click', () => {
        // The toggle doesn't change its state by itself here, so it is flipped before `update`
        // reads it.
        toggle.setToggled(!toggle.isToggled());
        update();
      });
      toolbar.appendToolbarItem(toggle);
      return toggle;
    });
    input.addEventListener('TextChanged', update);
    toolbar.appendToolbarItem(input);
  }

  /** What the user looks for. It chooses rows and doesn't change their times. */
  protected rowFilters(): TraceFilter[] {
    return [this.textFilter()];
  }

  exposePercentages(): boolean {
    return false;
  }

  displayInfoForGroupNode(node: TraceTreeNode): GroupDisplayInfo {
    return {name: String(node.id)};
  }

  decorateCell(_content: HTMLElement, _columnId: string, _node: TraceTreeNode): void {}

  /** Fills the sidebar; false when there is nothing to say. */
  protected showDetailsForNode(_node: TraceTreeNode): boolean {
    return false;
  }

  protected rowEvent(node: TraceTreeNode | null): RowEvent {
    return {node};
  }

  protected onHover(node: TraceTreeNode | null): void {
    this.dispatchEventToListeners('TreeRowHovered', this.rowEvent(node));
  }

  // The data

  parsedTrace(): ParsedTrace | null {
    return this.#parsedTrace;
  }

  entityMapper(): EntityMapper | null {
    return this.#entityMapper;
  }

  selectedEvents(): readonly Event[] {
    return this.#selectedEvents;
  }

  /** The table is empty until `updateContents` sets the range. */
  setModelWithEvents(
    events: readonly Event[] | null,
    parsedTrace: ParsedTrace | null = null,
    entityMapper: EntityMapper | null = null,
  ): void {
    this.#selectedEvents = events ?? [];
    this.#parsedTrace = parsedTrace;
    this.#entityMapper = entityMapper;
    // The old rows belong to nodes of the former events and go at once, also in a hidden view.
    this.#clear();
    // A hidden grid would hold on to its last rows, and with them to the trace.
    this.dataGrid.updateInstantly();
    // With the rows the selection is gone as well, so the sidebar returns to its hint and lets go
    // of the old node.
    this.updateDetailsForSelection();
  }

  updateContents(selection: TimelineSelection): void {
    const {min, max} = selectionBounds(selection);
    // Microseconds become milliseconds: 1500000 is passed on as 1500.
    this.setRange(min / 1000, max / 1000);
  }

  setRange(start: Milli, end: Milli): void {
    this.startTime = start;
    this.endTime = end;
    this.refreshTree();
  }

  protected textFilter(): TraceFilter {
    // Reads the trace when an event is tested, not when the filter is made. Changing the pattern
    // needs no new filter either, just a refresh.
    return {accept: event => this.#textFilter.accept(event, this.#parsedTrace ?? undefined)};
  }

  protected filtersWithoutTextFilter(): TraceFilter[] {
    // These filters decide which events take part in the tree at all. The text filter is kept
    // apart, since it must not change the times.
    return [this.#taskFilter, ...PanelTraceFilters.instance().activeFilters()];
  }

  protected buildTopDownTree(doNotAggregate: boolean, groupIdOf: ((event: Event) => string) | null): TraceTreeNode {
    // `filters` shape the tree and its times, while `rowFilters` choose among the rows. Instant
    // events are included only when events aren't merged, as they would add no time to a sum. Null
    // for the callback means no groups.
    return new TopDownRootNode(this.#selectedEvents, {
      filters: this.filtersWithoutTextFilter(),
      rowFilters: this.rowFilters(),
      startTime: this.startTime,
      endTime: this.endTime,
      doNotAggregate,
      includeInstantEvents: doNotAggregate,
      eventGroupIdCallback: groupIdOf,
    });
  }

  // The rows

  override wasShown(): void {
    super.wasShown();
    // Whoever shows the view often gives it a new range next, which would build it twice.
    queueMicrotask(() => this.#isStale && this.refreshTree());
  }

  override willHide(): void {
    // The charts don't stay dimmed for a row that is out of sight.
    this.dispatchEventToListeners('TreeRowClicked', {node: null});
    this.dispatchEventToListeners('TreeRowHovered', {node: null});
    super.willHide();
  }

  #clear(): void {
    this.linkifier.reset();
    // Deselected silently, so listeners don't take the rebuilding of the table for an act of the
    // user.
    this.dataGrid.selectedNode?.deselect(true);
    this.dataGrid.rootNode().removeChildren();
    this.#rows.clear();
    this.#nodesByEvent.clear();
    this.#unindexedNodes = [];
    this.#searchResults = [];
    // The sidebar's node is left as it is. A node of the next tree is another object, so
    // updateDetailsForSelection notices the change.
    this.root = this.#hoveredNode = this.#highlightedRow = null;
  }

  refreshTree(): void {
    // A view on screen clears the mark here and goes on; a hidden one sets it and keeps its old
    // rows until it is shown.
    this.#isStale = !this.isShowing();
    if (this.#isStale) {
      return;
    }
    this.#clear();
    // Without a trace the table stays empty.
    if (this.#parsedTrace) {
      this.root = this.buildTree();
      const nodes = [...this.root.children().values()];
      // What rows measure their times against. The root's own time is taken off, so a root with
      // 100 ms in total and 40 of its own gives 60. The largest values come from the top rows and
      // are 0 if there are none.
      const scale = {
        grandTotalTime: this.root.totalTime - this.root.selfTime,
        maxSelfTime: nodes.reduce((largest, {selfTime}) => Math.max(largest, selfTime), 0),
        maxTotalTime: nodes.reduce((largest, {totalTime}) => Math.max(largest, totalTime), 0),
      };
      for (const node of nodes) {
        // Makes the rows of the top level here; the row gets this view as its owner.
        this.dataGrid.rootNode().appendChild(new ProfileTreeGridNode(node, scale, this));
      }
      // Comes before the selection below, so that the row selected is the first in the user's
      // order.
      this.#sort();
      // The earlier matches were nodes of the tree that has just been replaced.
      this.#searchableView?.refreshSearch();
      if (this.autoSelectFirstChildOnRefresh) {
        // Silent, because the user hasn't clicked. The sidebar is therefore filled by the call at
        // the end.
        this.dataGrid.rootNode().children[0]?.select(true);
      }
    }
    this.updateDetailsForSelection();
  }

  /**
   * For when the same events have got other names, or belong to other groups. The user's rows stay open, and the
   * selected one selected.
   */
  rebuildRows(): void {
    // The selected row and the old rows are fetched first, because the refresh takes them out of
    // the grid.
    const {selectedNode} = this.dataGrid;
    const rows = this.dataGrid.rootNode().children as ProfileGridNode[];
    this.refreshTree();
    this.#restoreRows(rows, this.dataGrid.rootNode().children as ProfileGridNode[], selectedNode);
    // Rows are selected silently while they are restored, so the sidebar has to be told here.
    this.updateDetailsForSelection();
  }

  #restoreRows(
    former: readonly ProfileGridNode[],
    rows: readonly ProfileGridNode[],
    selected: ProfileGridNode | null,
  ): void {
    // Rows that are neither open nor selected have no state to carry over, and their children
    // aren't visited.
    for (const old of former.filter(row => row.expanded || row === selected)) {
      const isGroup = old.profileNode.isGroupNode();
      // The nodes are new, but the events are the same objects and identify them. A group has the
      // event of its first row, so the kind has to agree too, or a group could be taken for that
      // row.
      const row = rows.find(
        ({profileNode}) => profileNode.event === old.profileNode.event && profileNode.isGroupNode() === isGroup,
      );
      if (old === selected) {
        row?.select(true);
      }
      if (row && old.expanded) {
        // Opened before its children are read, as they may be made only then.
        row.expand();
        this.#restoreRows(old.children as ProfileGridNode[], row.children as ProfileGridNode[], selected);
      }
    }
  }

  rowCreated(row: ProfileTreeGridNode): void {
    // Makes the node findable by row at once, and by event at the next lookup.
    this.#rows.set(row.profileNode, row);
    this.#unindexedNodes.push(row.profileNode);
  }

  #comparator(columnId: string | null): NodeComparator {
    switch (columnId) {
      case 'start-time':
        // Numeric columns compare directly. Other column ids, and null, lead to the comparison by
        // name below.
        return (a, b) => a.event.ts - b.event.ts;
      case 'self':
        return (a, b) => a.selfTime - b.selfTime;
      case 'total':
        return (a, b) => a.totalTime - b.totalTime;
      case 'transfer-size':
        return (a, b) => a.transferSize - b.transferSize;
    }
    // A sort compares a row many times, and its name is costly to make, so it is kept for as long
    // as this comparator lives.
    const names = new WeakMap<TraceTreeNode, string>();
    const nameOf = (node: TraceTreeNode): string =>
      getWithDefault(names, node, () =>
        node.isGroupNode()
          ? this.displayInfoForGroupNode(node).name
          : `${eventTitle(node.event)}:@${getNonResolvedURL(node.event, this.#parsedTrace ?? undefined)}`,
      );
    return (a, b) => nameOf(a).localeCompare(nameOf(b));
  }

  #sort(): void {
    const compare = this.#comparator(this.dataGrid.sortColumnId());
    this.dataGrid.sortNodes(
      (a, b) => compare((a as ProfileGridNode).profileNode, (b as ProfileGridNode).profileNode),
      !this.dataGrid.isSortOrderAscending(),
    );
  }

  dataGridNodeForTreeNode(node: TraceTreeNode): ProfileGridNode | null {
    // Null also for a node of the current tree whose row hasn't been made yet.
    return this.#rows.get(node) ?? null;
  }

  /** If several rows stand for the event, this returns the node of the newest row. */
  treeNodeForEvent(event: Event): TraceTreeNode | null {
    // splice empties the queue, so a node is indexed once however often this is called. Later rows
    // overwrite earlier ones for the same event.
    for (const node of this.#unindexedNodes.splice(0)) {
      for (const member of node.events) {
        this.#nodesByEvent.set(member, node);
      }
    }
    return this.#nodesByEvent.get(event) ?? null;
  }

  highlightEventInTree(event: Event | null): void {
    const node = event && this.treeNodeForEvent(event);
    // The former mark goes first, also when the new event has no row.
    this.#highlightedRow?.classList.remove('hovered-in-chart');
    // A row that has no element yet gets no mark, and none is made for it.
    this.#highlightedRow = (node && this.#rows.get(node)?.existingElement()) ?? null;
    this.#highlightedRow?.classList.add('hovered-in-chart');
  }

  // The selection

  lastSelectedNode(): TraceTreeNode | null {
    return this.dataGrid.selectedNode?.profileNode ?? null;
  }

  selectProfileNode(node: TraceTreeNode, suppressSelectedEvent: boolean): void {
    // Collected from the node upwards and then opened from the top down, because the row of a
    // deeper ancestor may be made only when the one above it opens. The root has no row and is
    // passed over.
    const ancestors: TraceTreeNode[] = [];
    for (let ancestor = node.parent; ancestor; ancestor = ancestor.parent) {
      ancestors.push(ancestor);
    }
    for (const ancestor of ancestors.reverse()) {
      this.#rows.get(ancestor)?.expand();
    }
    // Unless suppressed, this has the same effect as the user's choice: a click is reported and
    // the sidebar follows.
    this.#rows.get(node)?.select(suppressSelectedEvent);
    this.#rows.get(node)?.reveal();
  }

  #onRowChosen(node: TraceTreeNode): void {
    this.onHover(node);
    this.updateDetailsForSelection();
  }

  protected updateDetailsForSelection(): void {
    // A hidden sidebar counts as having no node, which saves filling it. When it is opened, the
    // ShowModeChanged listener has it filled.
    const node = this.splitWidget.showMode() === 'OnlyMain' ? null : this.lastSelectedNode();
    // Several paths lead here for one selection, and the sidebar is filled once.
    if (node === this.#nodeInDetails) {
      return;
    }
    this.#nodeInDetails = node;
    this.clearDetails();
    // The hint appears without a selection and also when the subclass has nothing to say about the
    // node.
    if (!node || !this.showDetailsForNode(node)) {
      const banner = this.detailsView.element.createChild('div', 'full-widget-dimmed-banner');
      banner.textContent = i18nString(UIStrings.selectItemForDetails);
    }
  }

  protected clearDetails(): void {
    this.detailsView.detachChildWidgets();
    this.detailsView.element.removeChildren();
  }

  // Searching

  /** Puts the view into its search bar's element. */
  setSearchableView(view: SearchableView): void {
    this.#searchableView = view;
    this.splitWidget.show(view.element);
    view.show(this.element);
  }

  /** The selection stays on its match while that still matches. */
  performSearch(config: SearchConfig, shouldJump: boolean, jumpBackwards = false): void {
    const {regex} = config.toSearchRegex();
    // Fetched before the results are replaced. After a rebuild the list is empty, so this is
    // undefined, and the index below becomes -1.
    const current = this.#searchResults[this.#searchIndex];
    const matches = this.root?.searchTree(event => testContentMatching(event, regex, this.#parsedTrace ?? undefined));
    // A group shares the event of its first row, which is a match of its own.
    this.#searchResults = matches?.filter(node => !node.isGroupNode()) ?? [];
    this.#searchIndex = this.#searchResults.indexOf(current);
    this.#searchableView?.updateSearchMatchesCount(this.#searchResults.length);
    if (shouldJump) {
      // Without a current match, a forward jump goes to 0, the first match. A backward one passes
      // -1, which wraps to the last. If the current match still matches, its position is passed
      // and it is selected again.
      this.#selectResult(this.#searchIndex === -1 && !jumpBackwards ? 0 : this.#searchIndex);
    }
  }

  /** Wraps around at both ends. */
  #selectResult(position: number): void {
    const count = this.#searchResults.length;
    if (count) {
      // Positions run from -1 to the count. With 5 matches, 5 gives 0 and -1 gives 4; adding the
      // count first keeps the remainder from being negative.
      this.#searchIndex = (position + count) % count;
      this.selectProfileNode(this.#searchResults[this.#searchIndex], false);
      this.#searchableView?.updateCurrentMatchIndex(this.#searchIndex);
    }
  }

  jumpToNextSearchResult(): void {
    // Without a current match the index is -1, so this goes to the first one.
    this.#selectResult(this.#searchIndex + 1);
  }

  jumpToPreviousSearchResult(): void {
    // Without a current match this acts as if the first were current and goes to the last. Taking
    // 1 from -1 directly would pass over the last match.
    this.#selectResult(Math.max(this.#searchIndex, 0) - 1);
  }

  onSearchCanceled(): void {
    // The row that was selected as a match stays selected.
    this.#searchResults = [];
    this.#searchIndex = -1;
  }

  supportsCaseSensitiveSearch(): boolean {
    return true;
  }

  supportsRegexSearch(): boolean {
    return true;
  }
}
