import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {compare} from '#core/platform/StringUtilities.ts';
import type {EventSourceMessage} from '#core/sdk/network/EventSourceMessageCollector.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {restorableFilter} from '#models/text_utils/restorableFilter.ts';
import {SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {createTimeElement} from './createTimeElement.ts';
import styles from './eventSourceMessagesView.css?inline';

const UIStrings = {
  id: 'Id',
  type: 'Type',
  data: 'Data',
  time: 'Time',
  eventSource: 'Event Source',
  copyMessage: 'Copy message',
  clearAll: 'Clear all',
  filterByRegex: 'Filter using regex (example: https?)',
} as const;
const str_ = i18n.registerUIStrings('panels/network/EventSourceMessagesView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The time of the last event when a request's list was cleared. Earlier ones may still be added. */
const clearMarks = new WeakMap<NetworkRequest, number>();

/** The server-sent events of a request, updated live. */
export class EventSourceMessagesView extends VBox {
  readonly #request: NetworkRequest;
  readonly #dataGrid: SortableDataGrid<EventSourceMessageNode>;
  readonly #filterInput: ToolbarFilter;
  readonly #filterSetting: Setting<string>;
  #filterRegex: RegExp | null = null;

  constructor(request: NetworkRequest) {
    super();
    this.registerRequiredCSS(styles);
    this.element.classList.add('event-source-messages-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('event-stream').track({resize: true})}`);
    this.#request = request;

    const toolbar = new Toolbar();
    const clearButton = new ToolbarButton(i18nString(UIStrings.clearAll), 'clear');
    clearButton.addEventListener('Click', () => this.clearMessages());
    toolbar.appendToolbarItem(clearButton);
    this.#filterInput = new ToolbarFilter(i18nString(UIStrings.filterByRegex), 0.4);
    this.#filterInput.addEventListener('TextChanged', () => this.updateFilterSetting());
    toolbar.appendToolbarItem(this.#filterInput);
    this.element.append(toolbar);

    this.#filterSetting = Settings.instance().createSetting('network-event-source-message-filter', '');
    const filter = restorableFilter(this.#filterSetting.get());
    this.setFilter(filter);
    if (filter) {
      this.#filterInput.setValue(filter);
    }

    this.#dataGrid = new SortableDataGrid<EventSourceMessageNode>({
      displayName: i18nString(UIStrings.eventSource),
      columns: [
        {id: 'id', title: i18nString(UIStrings.id), sortable: true, weight: 8},
        {id: 'type', title: i18nString(UIStrings.type), sortable: true, weight: 8},
        {id: 'data', title: i18nString(UIStrings.data), sortable: false, weight: 88},
        {id: 'time', title: i18nString(UIStrings.time), sortable: true, weight: 8},
      ],
    });
    this.#dataGrid.setStriped(true);
    this.#dataGrid.setEnableAutoScrollToBottom(true);
    this.#dataGrid.setRowContextMenuCallback((menu, node) => this.onRowContextMenu(menu, node));
    this.#dataGrid.markColumnAsSortedBy('time', 'sort-ascending');
    this.sortItems();
    this.#dataGrid.addEventListener('SortingChanged', this.sortItems, this);
    this.#dataGrid.setName('event-source-messages-view');
    this.#dataGrid.asWidget().show(this.element);
  }

  override wasShown(): void {
    super.wasShown();
    this.refresh();
    this.#request.addEventListener('EventSourceMessageAdded', this.#onMessageAdded, this);
  }

  override willHide(): void {
    this.#request.removeEventListener('EventSourceMessageAdded', this.#onMessageAdded, this);
    super.willHide();
  }

  #onMessageAdded({data: message}: {data: EventSourceMessage}): void {
    this.messageAdded(message);
  }

  messageAdded(message: EventSourceMessage): void {
    if (message.time > (clearMarks.get(this.#request) ?? -Infinity) && this.messageFilter(message)) {
      this.#dataGrid.insertChild(new EventSourceMessageNode(message));
    }
  }

  messageFilter({eventName, eventId, data}: EventSourceMessage): boolean {
    const regex = this.#filterRegex;
    return !regex || regex.test(eventName) || regex.test(eventId) || regex.test(data);
  }

  clearMessages(): void {
    clearMarks.set(this.#request, this.#request.eventSourceMessages().at(-1)?.time ?? -Infinity);
    this.refresh();
  }

  updateFilterSetting(): void {
    const text = this.#filterInput.value();
    this.#filterSetting.set(text);
    this.setFilter(text);
    this.refresh();
  }

  setFilter(text: string): void {
    this.#filterRegex = null;
    if (text) {
      try {
        this.#filterRegex = new RegExp(text, 'i');
      } catch {
        this.#filterRegex = /(?!)/; // Matches nothing until the expression is valid.
      }
    }
  }

  sortItems(): void {
    const columnId = this.#dataGrid.sortColumnId();
    if (columnId !== null && columnId in Comparators) {
      const comparator = Comparators[columnId as keyof typeof Comparators];
      this.#dataGrid.sortNodes(
        (a, b) => comparator(a as EventSourceMessageNode, b as EventSourceMessageNode),
        !this.#dataGrid.isSortOrderAscending(),
      );
    }
  }

  onRowContextMenu(menu: ContextMenu, node: EventSourceMessageNode): void {
    const copy = () => void InspectorFrontendHostInstance.copyText(node.message.data);
    menu.clipboardSection().appendItem(i18nString(UIStrings.copyMessage), copy, {jslogContext: 'copy'});
  }

  refresh(): void {
    this.#dataGrid.rootNode().removeChildren();
    for (const message of this.#request.eventSourceMessages()) {
      this.messageAdded(message);
    }
  }
}

export class EventSourceMessageNode extends SortableDataGridNode {
  readonly message: EventSourceMessage;

  constructor(message: EventSourceMessage) {
    const {eventId: id, eventName: type, data, time} = message;
    super({
      id,
      type,
      data,
      get time() {
        return createTimeElement(time); // Created on demand, since few rows are ever visible.
      },
    });
    this.message = message;
  }
}

type NodeComparator = (a: EventSourceMessageNode, b: EventSourceMessageNode) => number;

/** By column. */
export const Comparators: Readonly<Record<'id' | 'type' | 'time', NodeComparator>> = {
  id: ({message: a}, {message: b}) => compare(a.eventId, b.eventId),
  type: ({message: a}, {message: b}) => compare(a.eventName, b.eventName),
  time: ({message: a}, {message: b}) => Math.sign(a.time - b.time),
};
