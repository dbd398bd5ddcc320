/*
 * Supplies the two grouped activity tables, one from the callee up to its callers and one from the
 * caller down. The shared base class ties three things together: a grouping setting whose changes
 * rebuild the tree, the table itself, and a sidebar with the heaviest stack. Selecting a row fills
 * the sidebar, and selecting or hovering a row in the sidebar acts on the table in turn.
 * Subclasses decide the tree's direction and the column it is first sorted by.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {BottomUpRootNode, type TraceTreeNode} from '#models/trace/extras/TraceTree.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {Order} from '#ui/legacy/components/data_grid/DataGrid.ts';
import type {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarSettingComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {displayInfoForGroup, groupByOptions, groupBySetting, groupingFunction} from './eventGroups.ts';
import {HeaviestStackView} from './HeaviestStackView.ts';
import type {GroupDisplayInfo} from './ProfileGridNode.ts';
import {type RowEvent, TimelineTreeView} from './TimelineTreeView.ts';

const UIStrings = {
  groupBy: 'Group by',
  showHeaviestStack: 'Show heaviest stack',
  hideHeaviestStack: 'Hide heaviest stack',
  heaviestStackShown: 'Heaviest stack sidebar shown',
  heaviestStackHidden: 'Heaviest stack sidebar hidden',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/GroupedTimelineTreeView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Merges equal activities, groups them as the user chooses, and shows the heaviest stack through the selected row. */
abstract class GroupedTimelineTreeView extends TimelineTreeView {
  readonly groupBySetting = groupBySetting();
  readonly #stackView = new HeaviestStackView(this);

  constructor(name: string, sortColumnId: string) {
    super();
    this.element.setAttribute('jslog', `${VisualLogging.pane(name).track({resize: true})}`);
    this.dataGrid.markColumnAsSortedBy(sortColumnId, Order.Descending);
    this.groupBySetting.addChangeListener(() => this.refreshTree());
    // Closes the circle between table and sidebar: a row chosen in the stack becomes the table's
    // selection. The stack view selects its own row silently while it is being filled, so this
    // doesn't run in a loop.
    this.#stackView.addEventListener('SelectionChanged', ({data}) => this.selectProfileNode(data, true));
    this.#stackView.addEventListener('TreeRowHovered', ({data}) => this.onHover(data));
  }

  protected override populateToolbar(toolbar: Toolbar): void {
    super.populateToolbar(toolbar);
    toolbar.appendToolbarItem(
      new ToolbarSettingComboBox(groupByOptions(), this.groupBySetting, i18nString(UIStrings.groupBy)),
    );
    toolbar.appendSpacer();
    toolbar.appendToolbarItem(
      this.splitWidget.createShowHideSidebarButton(
        i18nString(UIStrings.showHeaviestStack),
        i18nString(UIStrings.hideHeaviestStack),
        i18nString(UIStrings.heaviestStackShown),
        i18nString(UIStrings.heaviestStackHidden),
      ),
    );
  }

  override exposePercentages(): boolean {
    return true;
  }

  protected groupingFunction(): ((event: Event) => string) | null {
    return groupingFunction(this.groupBySetting.get(), this.parsedTrace()!, this.entityMapper());
  }

  override displayInfoForGroupNode(node: TraceTreeNode): GroupDisplayInfo {
    return displayInfoForGroup(node, this.groupBySetting.get(), this.parsedTrace()!, this.entityMapper());
  }

  protected override rowEvent(node: TraceTreeNode | null): RowEvent {
    const mapper = this.entityMapper();
    // Falsy in three cases: there is no node, the grouping is another one, or no entity is known
    // for the event. The row then stands for its node alone; otherwise it stands for all events of
    // the entity.
    const entity = node && this.groupBySetting.get() === 'ThirdParties' && mapper?.entityForEvent(node.event);
    return entity ? {node, events: mapper?.eventsForEntity(entity)} : {node};
  }

  protected override clearDetails(): void {
    // Drops the rows of the old tree, so that the stack can't select or highlight a node that the
    // table no longer shows.
    this.#stackView.setNode(null);
    super.clearDetails();
  }

  protected override showDetailsForNode(node: TraceTreeNode): boolean {
    // Attached before it is filled, since setNode() draws the grid immediately and scrolls to the
    // selected row.
    this.#stackView.show(this.detailsView.element);
    this.#stackView.setNode(node);
    return true;
  }
}

/** Activities by their self time, each with its callers below it. */
export class BottomUpTreeView extends GroupedTimelineTreeView {
  constructor() {
    super('bottom-up', 'self');
  }

  protected buildTree(): TraceTreeNode {
    // Range, filters and grouping are read anew on each build, which is why a refresh is enough
    // after any of them changes.
    return new BottomUpRootNode(this.selectedEvents(), {
      textFilter: this.textFilter(),
      filters: this.filtersWithoutTextFilter(),
      startTime: this.startTime,
      endTime: this.endTime,
      eventGroupIdCallback: this.groupingFunction(),
      calculateTransferSize: true,
      forceGroupIdCallback: true,
    });
  }

  /** Groups by third party, then selects and opens the group of a row of the summary's table. */
  revealThirdParty({id, event}: TraceTreeNode): void {
    // Comes before the lookup: the change listener added in the constructor refreshes the tree,
    // and the group has to be searched among the third-party groups.
    this.groupBySetting.set('ThirdParties');
    // Group ids are the keys of the root's children. When the id from the other table has no match
    // here, the node that holds the event is used instead.
    const node = this.root?.children().get(id) ?? this.treeNodeForEvent(event);
    if (node) {
      this.selectProfileNode(node, true);
      this.dataGridNodeForTreeNode(node)?.expand();
      this.updateDetailsForSelection();
    }
  }
}

/**
 * Activities by their total time, each with what it called below it.
 */
export class TopDownTreeView extends GroupedTimelineTreeView {
  constructor() {
    super('call-tree', 'total');
  }

  protected buildTree(): TraceTreeNode {
    return this.buildTopDownTree(false, this.groupingFunction());
  }
}
