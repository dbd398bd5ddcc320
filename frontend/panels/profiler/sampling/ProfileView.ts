/*
 * Lets the user look at one profile as a flame chart or as either of two sortable trees, and
 * switch between them from the toolbar. A subclass supplies the formatter and the flame chart's
 * data, then hands over a profile. A new profile and a new mode take the same path, which builds
 * the view if needed, directs the search to it and shows it. The two trees take turns in a single
 * data grid, and sorting, focusing, excluding and restoring all empty and refill that grid. The
 * state of the buttons follows from the current tree and the selected row.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import type {ProfileNode} from '#models/cpu_profile/ProfileNode.ts';
import {ProfileTreeModel} from '#models/cpu_profile/ProfileTreeModel.ts';
import {Order} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {ViewportDataGrid} from '#ui/legacy/components/data_grid/ViewportDataGrid.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {SearchableView, type SearchConfig, type SearchProvider} from '#ui/legacy/views/SearchableView.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import type {WritableProfileHeader} from '../WritableProfileHeader.ts';
import {BottomUpProfileDataGridTree} from './BottomUpProfileDataGrid.ts';
import {
  type ProfileDataGridNode,
  type ProfileDataGridTree,
  type ProfileNodeFormatter,
  propertyComparator,
} from './ProfileDataGrid.ts';
import {ProfileFlameChart, type ProfileFlameChartDataProvider} from './ProfileFlameChart.ts';
import {TopDownProfileDataGridTree} from './TopDownProfileDataGrid.ts';

const UIStrings = {
  profile: 'Profile',
  findByCostMsNameOrFile: 'Find by share (>5%), name or file',
  function: 'Function',
  profiler: 'Profiler',
  profileViewMode: 'Profile view mode',
  focusSelectedFunction: 'Focus selected function',
  excludeSelectedFunction: 'Exclude selected function',
  restoreAllFunctions: 'Restore all functions',
  chart: 'Chart',
  heavyBottomUp: 'Heavy (bottom up)',
  treeTopDown: 'Tree (top down)',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/sampling/ProfileView', UIStrings);
/**
 * Binds the string table, so that callers pass only an entry of UIStrings.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_LINK_LENGTH = 30;
/**
 * The keys are also the option values of the selector, the values of the saved setting and the
 * keys of `#built`. Renaming one would make a saved choice unknown. The titles are localised only
 * when the options are made.
 */
const MODES = {Flame: UIStrings.chart, Heavy: UIStrings.heavyBottomUp, Tree: UIStrings.treeTopDown};

export function buildPopoverTable(rows: ReadonlyArray<{title: string; value: string}>): HTMLElement {
  const table = document.createElement('table');
  for (const {title, value} of rows) {
    const row = table.createChild('tr');
    // Set as text, so a name such as '<anonymous>' is displayed and not parsed as markup.
    row.createChild('td').textContent = title;
    row.createChild('td').textContent = value;
  }
  return table;
}

/** A call tree as a flame chart, by function (Heavy) or by call (Tree). The mode is remembered. */
export abstract class ProfileView extends SimpleView implements SearchProvider {
  protected readonly linkifier = new Linkifier(MAX_LINK_LENGTH);
  /**
   * A field of the subclass is not initialised until this constructor has finished. The trees need
   * the formatter, so they cannot be built before `setProfile`.
   */
  protected abstract readonly formatter: ProfileNodeFormatter;
  readonly #header: WritableProfileHeader<unknown>;
  readonly #searchableView = new SearchableView(this, null);
  readonly #dataGrid: ViewportDataGrid<ProfileDataGridNode>;
  /**
   * 'Heavy' applies until a mode has been saved. `#changeView` saves the mode each time it runs.
   */
  readonly #modeSetting = Settings.instance().createSetting('profile-view', 'Heavy');
  readonly #modeSelect = new ToolbarComboBox(
    () => this.#changeView(),
    i18nString(UIStrings.profileViewMode),
    undefined,
    'profile-view.selected-view',
  );
  readonly #focusButton = new ToolbarButton(
    i18nString(UIStrings.focusSelectedFunction),
    'eye',
    undefined,
    'profile-view.focus-selected-function',
  );
  readonly #excludeButton = new ToolbarButton(
    i18nString(UIStrings.excludeSelectedFunction),
    'cross',
    undefined,
    'profile-view.exclude-selected-function',
  );
  readonly #restoreButton = new ToolbarButton(
    i18nString(UIStrings.restoreAllFunctions),
    'refresh',
    undefined,
    'profile-view.restore-all-functions',
  );
  #profile = new ProfileTreeModel();
  /** Each is made for the current profile when its mode is first chosen. */
  #built: {Flame?: ProfileFlameChart; Heavy?: ProfileDataGridTree; Tree?: ProfileDataGridTree} = {};
  /**
   * Either the flame chart or the widget of the grid. In the tree modes it differs from the search
   * provider below: the grid is shown, but the tree does the searching.
   */
  #visibleWidget: Widget | null = null;
  #searchProvider: SearchProvider | null = null;
  /** Null in Flame mode. */
  #tree: ProfileDataGridTree | null = null;

  /** The subclass calls `setProfile` before the view is shown. */
  constructor(columnTitles: {self: string; total: string}, header: WritableProfileHeader<unknown>) {
    super(i18nString(UIStrings.profile));
    this.#header = header;
    this.#searchableView.setPlaceholder(i18nString(UIStrings.findByCostMsNameOrFile));
    this.#searchableView.show(this.element);

    const numeric = {width: '120px', fixedWidth: true, sortable: true};
    const grid = new ViewportDataGrid<ProfileDataGridNode>({
      displayName: i18nString(UIStrings.profiler),
      columns: [
        {...numeric, id: 'self', title: columnTitles.self, sort: Order.Descending},
        {...numeric, id: 'total', title: columnTitles.total},
        {id: 'function', title: i18nString(UIStrings.function), disclosure: true, sortable: true},
      ],
    });
    this.#dataGrid = grid;
    // The grid holds the chosen order, but the tree sorts the rows. `#changeTree` then puts them
    // back in their new order.
    grid.addEventListener('SortingChanged', () => this.#changeTree(tree => this.#sort(tree)));
    grid.addEventListener('SelectedNode', () => this.#updateButtons());
    grid.addEventListener('DeselectedNode', () => this.#updateButtons());
    grid.setRowContextMenuCallback((menu, row) => {
      if (row.linkElement) {
        menu.appendApplicableItems(row.linkElement);
      }
    });

    for (const [mode, title] of Object.entries(MODES)) {
      this.#modeSelect.createOption(i18nString(title), mode);
    }
    // The options were added in key order, so the position of a key is the index of its option. A
    // saved value that is not a key gives -1, which becomes 0 and so selects Flame.
    this.#modeSelect.setSelectedIndex(Math.max(0, Object.keys(MODES).indexOf(this.#modeSetting.get())));
    this.#focusButton.addEventListener('Click', () => this.#applyToSelected('focus', Action.CpuProfileNodeFocused));
    this.#excludeButton.addEventListener('Click', () =>
      this.#applyToSelected('exclude', Action.CpuProfileNodeExcluded),
    );
    this.#restoreButton.addEventListener('Click', () => {
      // The focus moves away first, because this button becomes disabled when nothing is left to
      // restore, and a disabled button cannot hold the keyboard focus.
      this.#modeSelect.element.focus();
      this.#changeTree(tree => tree.restore());
    });
  }

  protected abstract createFlameChartDataProvider(profile: ProfileTreeModel): ProfileFlameChartDataProvider;

  /** Every mode starts afresh from the new profile. */
  protected setProfile(profile: ProfileTreeModel): void {
    this.#profile = profile;
    // Must be emptied before `#changeView` runs, since its `??=` would otherwise reuse a view of
    // the old profile.
    this.#built = {};
    this.linkifier.reset();
    this.#changeView();
  }

  override async toolbarItems(): Promise<ToolbarItem[]> {
    return [this.#modeSelect, this.#focusButton, this.#excludeButton, this.#restoreButton];
  }

  searchableView(): SearchableView {
    return this.#searchableView;
  }

  override focus(): void {
    this.#visibleWidget?.focus();
  }

  override disposeView(): void {
    this.linkifier.dispose();
  }

  /**
   * Shows the mode that the selector now holds. Going from Heavy to Tree, for example, builds the
   * second tree if this profile has none yet, keeps the same grid widget and swaps its rows. Going
   * back finds the first tree already built, so it is only sorted again and not recreated.
   */
  #changeView(): void {
    const mode = this.#modeSelect.element.value as keyof typeof MODES;
    const {root, total} = this.#profile;
    this.#modeSetting.set(mode);
    // Done while `#searchProvider` is still the old one, so that a cancellation reaches the view
    // in which the search ran.
    this.#searchableView.closeSearch();
    this.#visibleWidget?.detach();
    if (mode === 'Flame') {
      this.#built.Flame ??= this.#createFlameChart();
      // Must be null before `#updateButtons` runs, which then hides the three tree buttons. The
      // grid keeps its rows while it is out of sight, until a tree mode next replaces them.
      this.#tree = null;
      this.#visibleWidget = this.#searchProvider = this.#built.Flame;
      this.#updateButtons();
    } else {
      const Tree = mode === 'Heavy' ? BottomUpProfileDataGridTree : TopDownProfileDataGridTree;
      this.#built[mode] ??= new Tree(this.formatter, this.#searchableView, root, total);
      this.#tree = this.#searchProvider = this.#built[mode];
      this.#visibleWidget = this.#dataGrid.asWidget();
      // Sorts on every switch, because the order of the grid may have changed while the other tree
      // was in it. The same call takes out the rows of that other tree.
      this.#changeTree(tree => this.#sort(tree));
    }
    this.#visibleWidget.show(this.#searchableView.element);
  }

  #createFlameChart(): ProfileFlameChart {
    const chart = new ProfileFlameChart(this.#searchableView, this.createFlameChartDataProvider(this.#profile));
    // The event carries only an entry index, so the node has to be looked up in the provider of
    // this same chart.
    chart.addEventListener(
      'EntryInvoked',
      ({data: entry}) => void this.#revealSource(chart.dataProvider.entryNodes[entry]),
    );
    return chart;
  }

  /**
   * Goes from node to script, to raw location, to UI location. Each step passes a missing value
   * on, so a node without a known script simply reveals nothing.
   */
  async #revealSource(node: ProfileNode | undefined): Promise<void> {
    // The debugger model is used only while the scope of the profile is the current one. Otherwise
    // null ends the chain below.
    const debuggerModel = this.#header.idScope()?.isCurrent() ? this.#header.debuggerModel : null;
    const script = node && debuggerModel?.scriptForId(node.scriptId);
    const rawLocation = script && debuggerModel?.createRawLocation(script, node.lineNumber, node.columnNumber);
    const uiLocation = rawLocation && (await DebuggerWorkspaceBinding.instance().rawLocationToUILocation(rawLocation));
    if (uiLocation) {
      await reveal(uiLocation);
    }
  }

  #sort(tree: ProfileDataGridTree): void {
    const column = this.#dataGrid.sortColumnId();
    // The 'function' column sorts by the `functionName` property, which also serves when no sort
    // column is set.
    const property = column === 'self' || column === 'total' ? column : 'functionName';
    tree.sort(propertyComparator(property, this.#dataGrid.isSortOrderAscending()));
  }

  #applyToSelected(operation: 'focus' | 'exclude', metric: number): void {
    // Taken before `#changeTree`, which clears the selection before it runs the operation.
    const row = this.#dataGrid.selectedNode;
    if (row) {
      this.#changeTree(tree => tree[operation](row));
      // The change leaves no row selected, so the button just clicked is disabled and cannot keep
      // the focus. This comes after the change because `#updateButtons` may only then have enabled
      // the restore button.
      this.#restoreButton.focus();
      userMetrics.actionTaken(metric);
    }
  }

  /** The rows leave the grid for the change, and are drawn anew when they return. */
  #changeTree(change: (tree: ProfileDataGridTree) => void): void {
    const root = this.#dataGrid.rootNode();
    // Deselected while the row is still in the grid, so that no selection outlives the rows it
    // belongs to.
    this.#dataGrid.selectedNode?.deselect();
    root.removeChildren();
    if (this.#tree) {
      change(this.#tree);
      // The children are read after the change, since the operation may have reordered or replaced
      // them. Without a tree the grid stays empty.
      for (const row of this.#tree.children) {
        root.appendChild(row);
      }
    }
    this.#updateButtons();
  }

  #updateButtons(): void {
    for (const button of [this.#focusButton, this.#excludeButton, this.#restoreButton]) {
      // All three buttons act on a tree, so the flame chart hides them. Focus and exclude also
      // need a selected row, and restore needs a tree that has something to restore.
      button.setVisible(this.#tree !== null);
      button.setEnabled(
        Boolean(button === this.#restoreButton ? this.#tree?.canRestore() : this.#dataGrid.selectedNode),
      );
    }
  }

  // The search belongs to whatever is shown

  supportsCaseSensitiveSearch(): boolean {
    return true;
  }

  supportsRegexSearch(): boolean {
    return false;
  }

  performSearch(config: SearchConfig, shouldJump: boolean, jumpBackwards?: boolean): void {
    // The provider is null until a profile has been set, and the search calls do nothing until
    // then. Match counts do not pass through here: the flame chart reports them directly to the
    // searchable view it was given.
    this.#searchProvider?.performSearch(config, shouldJump, jumpBackwards);
  }

  onSearchCanceled(): void {
    this.#searchProvider?.onSearchCanceled();
  }

  jumpToNextSearchResult(): void {
    this.#searchProvider?.jumpToNextSearchResult();
  }

  jumpToPreviousSearchResult(): void {
    this.#searchProvider?.jumpToPreviousSearchResult();
  }
}
