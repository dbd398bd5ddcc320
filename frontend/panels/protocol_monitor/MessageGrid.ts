import * as i18n from '#core/i18n/i18n.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import type {ColumnDescriptor} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import type {MessageRecord} from './MessageLog.ts';

const UIStrings = {
  protocolMonitor: 'Protocol monitor',
  type: 'Type',
  method: 'Method',
  request: 'Request',
  response: 'Response',
  elapsedTime: 'Elapsed time',
  timestamp: 'Timestamp',
  target: 'Target',
  session: 'Session',
  sMs: '{PH1} ms',
  pending: '(pending)',
  sent: 'sent',
  received: 'received',
} as const;
const str_ = i18n.registerUIStrings('panels/protocol_monitor/MessageGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** No cell is wide enough for more; the details show all. */
const MAX_CELL_LENGTH = 500;

function labelOf(target?: Target): string {
  const isRoot = target === TargetManager.instance().rootTarget();
  return target ? target.decorateLabel(`${target.name()} ${isRoot ? '' : target.id()}`) : '';
}

const isPending = ({id, elapsedTime}: MessageRecord): boolean => id !== undefined && elapsedTime === undefined;

/** What sorting and filters see. The JSON is written only for rows that are drawn or filtered. */
function cellValuesOf(record: MessageRecord): Record<string, string | number> {
  let response: string | undefined;
  return {
    type: record.id === undefined ? 'received' : 'sent',
    method: record.method,
    get request() {
      return JSON.stringify(record.params) ?? '';
    },
    get response() {
      if (isPending(record)) {
        return i18nString(UIStrings.pending);
      }
      response ??= JSON.stringify(record.result ?? record.error) ?? '';
      return response;
    },
    get 'elapsed-time'() {
      return record.elapsedTime ?? 0;
    },
    timestamp: record.requestTime,
    target: labelOf(record.target),
    session: record.sessionId ?? '',
  };
}

export class MessageNode extends SortableDataGridNode {
  readonly record: MessageRecord;

  constructor(record: MessageRecord) {
    super(cellValuesOf(record));
    this.record = record;
  }

  override createCell(columnId: string): HTMLElement {
    const cell = this.createTD(columnId);
    const isCommand = this.record.id !== undefined;
    const value = this.data[columnId];
    if (columnId === 'type') {
      const icon = new Icon();
      icon.data = {iconName: isCommand ? 'arrow-up-down' : 'arrow-down', width: '16px', height: '16px'};
      cell.title = i18nString(isCommand ? UIStrings.sent : UIStrings.received);
      cell.append(icon);
    } else if (columnId === 'elapsed-time' && (!isCommand || isPending(this.record))) {
      cell.textContent = isCommand ? i18nString(UIStrings.pending) : '';
    } else if (typeof value === 'number') {
      cell.textContent = i18nString(UIStrings.sMs, {PH1: value});
    } else {
      cell.textContent = trimEndWithMaxLength(String(value), MAX_CELL_LENGTH);
      cell.classList.toggle('monospace', columnId === 'request' || columnId === 'response');
    }
    return cell;
  }
}

/** A row for each record of the log. */
export class MessageGrid extends SortableDataGrid<MessageNode> {
  /** In the log's order. */
  #nodes: MessageNode[] = [];
  readonly #pendingNodes = new Set<MessageNode>();

  constructor() {
    const columns: ColumnDescriptor[] = [
      {id: 'type', title: i18nString(UIStrings.type), width: '52px', fixedWidth: true, align: 'center', sortable: true},
      {id: 'method', title: i18nString(UIStrings.method), weight: 5},
      {id: 'request', title: i18nString(UIStrings.request), weight: 5},
      {id: 'response', title: i18nString(UIStrings.response), weight: 5},
      {id: 'elapsed-time', title: i18nString(UIStrings.elapsedTime), weight: 3, align: 'right', sortable: true},
      {id: 'timestamp', title: i18nString(UIStrings.timestamp), weight: 3, align: 'right', sortable: true},
      {id: 'target', title: i18nString(UIStrings.target), weight: 3, sortable: true},
      {id: 'session', title: i18nString(UIStrings.session), weight: 3, sortable: true},
    ];
    super({displayName: i18nString(UIStrings.protocolMonitor), columns});
    this.setStriped(true);
    this.setEnableAutoScrollToBottom(true);
    this.addEventListener('SortingChanged', () => this.#sort());
    const shown = new Set(columns.map(({id}) => id));
    this.setHeaderContextMenuCallback(menu => {
      for (const {id, title = ''} of columns.filter(({id}) => id !== 'method')) {
        const toggle = (): void => this.setColumnsVisibility(shown.delete(id) ? shown : shown.add(id));
        menu.defaultSection().appendCheckboxItem(title, toggle, {checked: shown.has(id)});
      }
    });
  }

  /** Catches up with a log that loses records at its start and gains them at its end. */
  showRecords(records: readonly MessageRecord[]): void {
    const firstKept = this.#nodes.findIndex(({record}) => record === records[0]);
    if (firstKept === -1) {
      this.rootNode().removeChildren();
      this.#nodes = [];
      this.#pendingNodes.clear();
    }
    for (const node of this.#nodes.splice(0, firstKept)) {
      node.remove();
      this.#pendingNodes.delete(node);
    }
    let isAnswered = false;
    for (const node of this.#pendingNodes) {
      if (!isPending(node.record)) {
        this.#pendingNodes.delete(node);
        node.refresh();
        isAnswered = true;
      }
    }
    for (const record of records.slice(this.#nodes.length)) {
      const node = new MessageNode(record);
      this.#nodes.push(node);
      this.insertChild(node);
      if (isPending(record)) {
        this.#pendingNodes.add(node);
      }
    }
    if (isAnswered && this.sortColumnId() === 'elapsed-time') {
      this.#sort();
    }
  }

  #sort(): void {
    const columnId = this.sortColumnId() ?? 'timestamp';
    const isTime = columnId === 'timestamp' || columnId === 'elapsed-time';
    const compare = isTime ? SortableDataGrid.NumericComparator : SortableDataGrid.StringComparator;
    this.sortNodes((a, b) => compare(columnId, a, b), !this.isSortOrderAscending());
  }
}
