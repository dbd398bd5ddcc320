/*
 * Sums up main thread time and transferred bytes by the entity behind each event, in a flat table
 * without toolbar. The entity mapper drives it all: it names the groups, picks the badges and
 * finds the events that belong to a row. Each row also has a button that passes its node to
 * listeners, so that the same group can be opened in the bottom-up table.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {BottomUpRootNode, type TraceTreeNode} from '#models/trace/extras/TraceTree.ts';
import {type Event, isSyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {type ColumnDescriptor, Order} from '#ui/legacy/components/data_grid/DataGrid.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {PanelTraceFilters} from '../PanelTraceFilters.ts';
import {categories, eventStyle} from '../TimelineUIUtils.ts';
import {unattributed} from './eventGroups.ts';
import type {GroupDisplayInfo, ProfileTreeGridNode} from './ProfileGridNode.ts';
import {type RowEvent, TimelineTreeView} from './TimelineTreeView.ts';

const UIStrings = {
  table: '1st / 3rd party table',
  firstOrThirdPartyName: '1st / 3rd party',
  transferSize: 'Transfer size',
  mainThreadTime: 'Main thread time',
  firstParty: '1st party',
  extension: 'Extension',
  bottomUp: 'Bottom-up',
  viewBottomUp: 'View in Bottom-up',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/ThirdPartyTreeView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Time and bytes for the page's own site and for each third party. Its rows don't open. */
export class ThirdPartyTreeView extends TimelineTreeView {
  constructor() {
    super();
    // A refresh leaves the table without a selected row.
    this.autoSelectFirstChildOnRefresh = false;
    this.element.classList.add('third-party-table');
    this.element.setAttribute('jslog', `${VisualLogging.pane('third-party-tree').track({hover: true})}`);
    ARIAUtils.markAsGroup(this.element);
    ARIAUtils.setLabel(this.element, i18nString(UIStrings.table));
    this.dataGrid.markColumnAsSortedBy('self', Order.Descending);
    this.dataGrid.setResizeMethod('nearest');
  }

  protected override columns(): ColumnDescriptor[] {
    const fixed = {fixedWidth: true, sortable: true};
    return [
      {id: 'site', title: i18nString(UIStrings.firstOrThirdPartyName), width: '345px', sortable: true},
      {id: 'transfer-size', title: i18nString(UIStrings.transferSize), width: '100px', ...fixed},
      {id: 'self', title: i18nString(UIStrings.mainThreadTime), width: '120px', ...fixed},
    ];
  }

  /**
   * Empty on purpose: the inherited controls are left out too.
   */
  protected override populateToolbar(): void {}

  protected buildTree(): TraceTreeNode {
    const mapper = this.entityMapper();
    // Network requests are listed whatever the panel's filters say, so their bytes are counted.
    // Other events must be visible in the panel and not idle.
    const isListed = (event: Event) =>
      isSyntheticNetworkRequest(event) ||
      (PanelTraceFilters.instance().isVisible(event) && eventStyle(event).category !== categories().idle);
    // Without a mapper no event could be assigned, so the table stays empty instead of showing
    // everything as one unattributed group.
    return new BottomUpRootNode(mapper ? this.selectedEvents() : [], {
      filters: [{accept: isListed}],
      startTime: this.startTime,
      endTime: this.endTime,
      calculateTransferSize: true,
      // The entity's name becomes the group id, and thereby the row's label and the key that
      // revealThirdParty() looks up. Events without an entity share one id and end up in one row.
      eventGroupIdCallback: event => mapper?.entityForEvent(event)?.name ?? '',
      forceGroupIdCallback: true,
    });
  }

  override rowCreated(row: ProfileTreeGridNode): void {
    // Overrules what the row's constructor has just set from the node, so no arrow appears
    // although the groups do have children.
    row.setHasChildren(false);
    super.rowCreated(row);
  }

  /**
   * Turns selection by code into a no-op for this table.
   */
  override selectProfileNode(): void {}

  override displayInfoForGroupNode({id}: TraceTreeNode): GroupDisplayInfo {
    return {name: String(id) || unattributed(), color: 'gray'};
  }

  override decorateCell(content: HTMLElement, columnId: string, node: TraceTreeNode): void {
    if (columnId === 'self') {
      content.append(this.#createBottomUpButton(node));
      return;
    }
    // False in every column but the first, so badges appear only beside the name.
    const entity = columnId === 'site' && this.entityMapper()?.entityForEvent(node.event);
    // Both sides can be undefined when there is no mapper, and would then be equal. That is why
    // the entity itself is tested as well before a badge is made.
    const isFirstParty = entity === this.entityMapper()?.firstPartyEntity();
    if (entity && (isFirstParty || entity.category === 'Vavezo Extension')) {
      const badge = content.createChild('div', 'entity-badge');
      badge.textContent = i18nString(isFirstParty ? UIStrings.firstParty : UIStrings.extension);
      ARIAUtils.setLabel(badge, badge.textContent);
    }
  }

  #createBottomUpButton(node: TraceTreeNode): Button {
    const button = new Button();
    button.data = {variant: 'icon', iconName: 'account-tree', size: 'SMALL', title: i18nString(UIStrings.bottomUp)};
    ARIAUtils.setLabel(button, i18nString(UIStrings.viewBottomUp));
    button.addEventListener('click', () => {
      // Ends the hover first, so that listeners can drop the row's highlight before they act on
      // the click.
      this.dispatchEventToListeners('TreeRowHovered', {node: null});
      this.dispatchEventToListeners('BottomUpButtonClicked', node);
    });
    return button;
  }

  protected override rowEvent(node: TraceTreeNode | null): RowEvent {
    const entity = node && this.entityMapper()?.entityForEvent(node.event);
    const events = entity ? this.entityMapper()?.eventsForEntity(entity) : undefined;
    // An empty list is passed on as undefined, so receivers have a single form of "no events" to
    // handle.
    return {node, events: events?.length ? events : undefined};
  }
}
