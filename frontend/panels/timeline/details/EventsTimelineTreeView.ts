/*
 * Lists trace events as a tree sorted by start time and narrows it with a duration menu and one
 * checkbox for each visible category. Either control changes state held by a filter or by the
 * category palette, then rebuilds the tree and selects the earlier event again. An event selection
 * passed to updateContents() ends in the same selectEvent(). Details of the selected row are built
 * asynchronously, and a version counter decides whether they still belong in the sidebar when they
 * arrive.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import type {TraceFilter} from '#models/trace/extras/TraceFilter.ts';
import type {TraceTreeNode} from '#models/trace/extras/TraceTree.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {type ColumnDescriptor, Order} from '#ui/legacy/components/data_grid/DataGrid.ts';
import type {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {isEventSelection, type TimelineSelection} from '../TimelineSelection.ts';
import {categories} from '../TimelineUIUtils.ts';
import type {TimelineViewDelegate} from '../TimelineViewDelegate.ts';
import type {CategoryPalette} from '../utils/EntryStyles.ts';
import {buildTraceEventDetails} from './eventDetails.ts';
import {Category, IsLong} from './TimelineFilters.ts';
import {TimelineTreeView} from './TimelineTreeView.ts';

const UIStrings = {
  startTime: 'Start time',
  durationFilter: 'Duration filter',
  all: 'All',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/EventsTimelineTreeView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * In milliseconds, and in the order of the menu: the selected index looks up the threshold here,
 * so the third option, index 2, gives 15. Zero is the entry labelled "All".
 */
const DURATION_PRESETS_MS = [0, 1, 15];

/** The event log: every event of the range in the order of time, with the details of the selected one beside it. */
export class EventsTimelineTreeView extends TimelineTreeView {
  readonly #delegate: Pick<TimelineViewDelegate, 'highlightEvent'>;
  readonly #categoryFilter = new Category();
  readonly #durationFilter = new IsLong();
  #toolbar: Toolbar | null = null;
  #offeredCategories: CategoryPalette | null = null;
  #checkboxes: ToolbarCheckbox[] = [];
  /** Changes whenever the sidebar is emptied, so that details which come late are dropped. */
  #detailsVersion = 0;

  constructor(delegate: Pick<TimelineViewDelegate, 'highlightEvent'>) {
    super();
    this.#delegate = delegate;
    this.element.setAttribute('jslog', `${VisualLogging.pane('event-log').track({resize: true})}`);
    this.dataGrid.markColumnAsSortedBy('start-time', Order.Ascending);
    this.splitWidget.showBoth();
  }

  protected override columns(): ColumnDescriptor[] {
    const start = {id: 'start-time', title: i18nString(UIStrings.startTime), fixedWidth: true, sortable: true};
    // Covers the inherited columns too: each one of fixed width gets 80px, on a copy, so the base
    // class's descriptors stay unchanged.
    return [start, ...super.columns()].map(column => (column.fixedWidth ? {...column, width: '80px'} : column));
  }

  protected override populateToolbar(toolbar: Toolbar): void {
    super.populateToolbar(toolbar);
    const onDurationChosen = (): void => {
      this.#durationFilter.setMinimumRecordDuration(DURATION_PRESETS_MS[durations.selectedIndex()]);
      this.#onFilterChanged();
    };
    const durations = new ToolbarComboBox(
      onDurationChosen,
      i18nString(UIStrings.durationFilter),
      undefined,
      'duration',
    );
    for (const preset of DURATION_PRESETS_MS) {
      durations.addOption(
        durations.createOption(preset ? `≥ ${millisToString(preset)}` : i18nString(UIStrings.all), String(preset)),
      );
    }
    toolbar.appendToolbarItem(durations);

    // Has to be set before the categories are offered. Otherwise the optional calls would add no
    // checkbox, yet the palette would already count as offered and later calls would return early.
    this.#toolbar = toolbar;
    this.#offerCategories();
  }

  /** The categories are others once a UI toolkit has been recorded. */
  #offerCategories(): void {
    const palette = categories();
    // Compared by identity, so rebuilding the tree with the same palette keeps the existing
    // checkboxes.
    if (palette === this.#offeredCategories) {
      return;
    }
    this.#offeredCategories = palette;
    for (const checkbox of this.#checkboxes) {
      this.#toolbar?.removeToolbarItem(checkbox);
    }
    this.#checkboxes = Object.values(palette)
      .filter(({visible}) => visible)
      .map(category => {
        const onToggled = (): void => {
          // The state lives inverted on the palette's own category object, not in this view, so a
          // checkbox made later for the same object starts from it.
          category.hidden = !checkbox.checked();
          this.#onFilterChanged();
        };
        const checkbox = new ToolbarCheckbox(category.title, undefined, onToggled, category.name);
        checkbox.setChecked(!category.hidden);
        checkbox.inputElement.style.accentColor = category.getCSSValue();
        this.#toolbar?.appendToolbarItem(checkbox);
        return checkbox;
      });
  }

  protected override rowFilters(): TraceFilter[] {
    // The same two filter objects are returned each time, so a new threshold counts from the next
    // rebuild without registering anything again.
    return [...super.rowFilters(), this.#categoryFilter, this.#durationFilter];
  }

  protected buildTree(): TraceTreeNode {
    this.#offerCategories();
    return this.buildTopDownTree(true, null);
  }

  #onFilterChanged(): void {
    // Read before the refresh and kept as an event, not as a node, because the rebuild makes a new
    // tree. If the filters now exclude the event, selectEvent() finds nothing and leaves the
    // selection alone.
    const selected = this.lastSelectedNode()?.event;
    this.refreshTree();
    if (selected) {
      this.selectEvent(selected, false);
    }
  }

  override updateContents(selection: TimelineSelection): void {
    // The base class updates first, because selectEvent() searches whichever tree is current at
    // that moment.
    super.updateContents(selection);
    if (isEventSelection(selection)) {
      this.dispatchEventToListeners('TreeRowClicked', {node: null});
      this.selectEvent(selection.event, true);
    }
  }

  selectEvent(event: Event, expand: boolean): void {
    const node = this.root?.searchTree(candidate => candidate === event)[0];
    if (node) {
      this.selectProfileNode(node, false);
      if (expand) {
        this.dataGridNodeForTreeNode(node)?.expand();
      }
    }
  }

  protected override clearDetails(): void {
    this.#detailsVersion++;
    super.clearDetails();
  }

  protected override showDetailsForNode({event}: TraceTreeNode): boolean {
    // Captured before the wait. If it is 3 here and the sidebar is emptied meanwhile, the counter
    // is 4 when the details arrive, and they are not appended.
    const version = this.#detailsVersion;
    void buildTraceEventDetails(this.parsedTrace()!, event, this.linkifier, false, null).then(details => {
      if (version === this.#detailsVersion) {
        this.detailsView.element.append(details);
      }
    });
    // Returned at once, while the details may still be on their way.
    return true;
  }

  protected override onHover(node: TraceTreeNode | null): void {
    this.#delegate.highlightEvent(node?.event ?? null);
  }
}
