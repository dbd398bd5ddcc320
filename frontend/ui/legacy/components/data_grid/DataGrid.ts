/*
 * Builds a table of columns and tree rows, and holds the state that its helpers for keys, menus,
 * widths, cell editing and announcements work on. The constructor creates the elements, registers
 * the columns, fills the header and installs the root row last. A change of columns runs from the
 * list of all columns through the visible ones into the header, then the widths, then the rows.
 * Cells lead back to their row and column through lookup tables keyed by element, which clicks,
 * menus and editing rely on. Owners take part through callbacks and events: the grid marks the
 * sorted column, for example, but leaves the sorting of the rows to them.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase, trimMiddle} from '#core/platform/StringUtilities.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import type {Config} from '#ui/legacy/editing/InplaceEditor.ts';
import type {ContextMenu, ContextSubMenu} from '#ui/legacy/menus/ContextMenu.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {announceGrid, announceSelectedRow, textOfCells} from './announcements.ts';
import {CellEditor, type MoveDirection} from './CellEditor.ts';
import {columnIdByCell, longTextByCell} from './cellTables.ts';
import {ColumnResizers, distributeWidth, toPercentages} from './columnWidths.ts';
import {showContextMenu} from './contextMenu.ts';
import {CreationDataGridNode, type DataGridData, DataGridNode, textOfValue} from './DataGridNode.ts';
import {DataGridWidget} from './DataGridWidget.ts';
import {handleKey, successorOfRemoved} from './selection.ts';

const UIStrings = {
  emptyRowCreated: 'An empty table row has been created. You may double click or use context menu to edit.',
  enterToSort: 'Column sort state: {PH1}. Press enter to apply sorting filter',
  sortableColumn: 'Sortable column. Press enter to apply sorting filter',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/data_grid/DataGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The values are also the classes of the sorted column's header. */
export const Order = Object.freeze({Ascending: 'sort-ascending', Descending: 'sort-descending'});
export type Order = (typeof Order)[keyof typeof Order];

/**
 * Boolean columns show a checkmark and are edited with a checkbox. Other columns are treated as
 * text.
 */
export type DataType = 'String' | 'Boolean';
/**
 * Says which column makes up for the one being dragged: with "nearest" it is the neighbour, with
 * "last" the last column.
 */
export type ResizeMethod = 'nearest' | 'first' | 'last';

/**
 * The grid keeps these objects and writes the weights into them, so one descriptor must not be
 * shared between two grids.
 */
export interface ColumnDescriptor {
  /** Unique key of the column's values in the rows' data. */
  id: string;
  /**
   * Also counts as a text of the column when widths are computed from text lengths.
   */
  title?: string;
  /** Replaces the title in the header. */
  titleDOMFragment?: DocumentFragment | null;
  sortable?: boolean;
  /** Initially sorts by this column. */
  sort?: Order | null;
  /**
   * Added to the header cell as a class.
   */
  align?: 'center' | 'right' | null;
  /** A CSS length such as "72px". */
  width?: string;
  /** A column of fixed width. The others share the rest by their weights. */
  fixedWidth?: boolean;
  /**
   * The column's share of the width in proportion to the other weights: 1 and 3 split 400 pixels
   * into 100 and 300. If missing, it is derived from the column's width.
   */
  weight?: number;
  /** The weight that "Reset Columns" restores. Set by the grid. */
  defaultWeight?: number;
  /**
   * Takes effect just while the grid has an edit callback.
   */
  editable?: boolean;
  /**
   * Texts of more than 1000 characters are shown shortened in this column.
   */
  longText?: boolean;
  /** Shows the tree's arrow and indentation. */
  disclosure?: boolean;
  allowInSortByEvenWhenHidden?: boolean;
  dataType?: DataType | null;
  /** Clicks into this column don't change the selection. */
  nonSelectable?: boolean;
}

export interface Parameters<Row extends DataGridNode = DataGridNode> {
  /** The table's name for screen readers. */
  displayName: string;
  columns: ColumnDescriptor[];
  deleteCallback?(node: Row): void;
  refreshCallback?(): void;
}

/**
 * Declared as methods, because TypeScript compares the parameters of methods less strictly. A
 * callback for a subclass of rows can thus be used where one for `DataGridNode` is expected.
 */
interface Callbacks<Row extends DataGridNode> {
  edit(
    node: Row,
    columnId: string,
    valueBeforeEditing: unknown,
    newText: string | boolean,
    moveDirection?: MoveDirection,
  ): void;
  rowMenu(menu: ContextMenu, node: Row): void;
}
export type EditCallback<Row extends DataGridNode = DataGridNode> = Callbacks<Row>['edit'];
export type RowContextMenuCallback<Row extends DataGridNode = DataGridNode> = Callbacks<Row>['rowMenu'];
export type HeaderContextMenuCallback = (menu: ContextSubMenu) => void;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  SelectedNode: 'SelectedNode',
  DeselectedNode: 'DeselectedNode',
  OpenedNode: 'OpenedNode',
  SortingChanged: 'SortingChanged',
  PaddingChanged: 'PaddingChanged',
  ViewportCalculated: 'ViewportCalculated',
});

/**
 * The type of each event's data. Where it is undefined, listeners ask the grid for its new state.
 */
export interface EventTypes<Row extends DataGridNode = DataGridNode> {
  SelectedNode: Row;
  DeselectedNode: undefined;
  /** Enter was pressed on a selected row that can't be edited. */
  OpenedNode: Row;
  /** The user has changed the order. The owner now sorts its rows. */
  SortingChanged: undefined;
  /**
   * The height of the omitted rows above or below has changed.
   */
  PaddingChanged: undefined;
  ViewportCalculated: undefined;
}

/** The width at the right edge that the scroll bar covers. */
export const CornerWidth = 14;
/**
 * Used when a column's width gives no weight, because it is 0 or can't be divided by the grid's
 * width.
 */
const FALLBACK_WEIGHT = 10;
const MAX_SHOWN_TEXT = 1000;

/**
 * A table whose rows may form a tree. Columns can be resized, sorted and hidden, rows selected by mouse and keyboard,
 * and cells edited in place. `Row` is the class of the owner's rows.
 */
export class DataGridImpl<Row extends DataGridNode = DataGridNode> extends ObjectWrapper<EventTypes<Row>> {
  readonly element: HTMLDivElement;
  displayName: string;
  deleteCallback: Parameters<Row>['deleteCallback'];
  refreshCallback: Parameters<Row>['refreshCallback'];
  editCallback: EditCallback<Row> | undefined;
  headerContextMenuCallback: HeaderContextMenuCallback | null = null;
  rowContextMenuCallback: RowContextMenuCallback<Row> | null = null;

  /** All columns in order, and the visible ones. */
  readonly columnsArray: ColumnDescriptor[] = [];
  /**
   * The position in this array is the column index used throughout: the `col` elements, the header
   * cells and the cells of a row follow the same order.
   */
  visibleColumnsArray: ColumnDescriptor[];
  /**
   * Has no prototype, so that `in` doesn't find inherited names such as "constructor" when a
   * column's id is looked up.
   */
  readonly columns: Record<string, ColumnDescriptor> = Object.create(null);
  readonly dataTableHeaders: Record<string, HTMLElement> = Object.create(null);
  disclosureColumnId: string | undefined;
  /**
   * The one record of the sorting: the column is found through this cell, and the direction is
   * read from its class.
   */
  sortColumnCell: HTMLElement | null = null;
  /** An additional class for all cells. */
  cellClass: string | null = null;
  /**
   * While false, the next update of a visible grid fills in the missing weights.
   */
  columnWidthsInitialized = false;
  cornerWidth = CornerWidth;
  resizeMethod: ResizeMethod = 'nearest';

  selectedNode: Row | null = null;
  readonly elementToDataGridNode = new WeakMap<Node, DataGridNode>();
  expandNodesWhenArrowing = true;
  /** The indentation per level of the tree, in pixels. */
  indentWidth = 15;
  /** The grid is as high as its rows and has no scroll bar. */
  inline = false;

  /**
   * Written by the cell editor together with `editingNode`. A double click starts no edit while it
   * is true.
   */
  editing = false;
  editingNode: DataGridNode | null = null;
  /**
   * The empty row for a new entry, if there is one. It is an ordinary child of the root.
   */
  creationNode: DataGridNode | null = null;

  readonly dataTableBody: HTMLElement;
  readonly topFillerRow: HTMLElement;
  readonly bottomFillerRow: HTMLElement;
  /**
   * The element that scrolls. It is the data container unless a subclass sets another one.
   */
  protected scroller: HTMLElement;
  readonly #dataContainer: HTMLElement;
  readonly #columnGroup: HTMLElement;
  readonly #head: HTMLElement;
  readonly #headerRow: HTMLElement;
  /**
   * Field initializers run before the constructor's body. Both helpers therefore receive a grid
   * without elements and can do no more than keep the reference at first.
   */
  readonly #columnResizers = new ColumnResizers(this);
  readonly #cellEditor = new CellEditor(this);
  /**
   * Unset until the end of the constructor, so nothing that walks the rows may run before that.
   */
  #rootNode!: DataGridNode;
  #widget: DataGridWidget<Row> | null = null;
  #padding: readonly [top: number, bottom: number] = [0, 0];
  #internalToken: object | undefined;
  #name = '';

  constructor({displayName, columns, deleteCallback, refreshCallback}: Parameters<Row>) {
    super();
    this.displayName = displayName;
    this.deleteCallback = deleteCallback;
    this.refreshCallback = refreshCallback;

    this.element = document.createElement('div');
    this.element.className = 'data-grid';
    this.element.tabIndex = 0;
    ARIAUtils.markAsApplication(this.element);
    this.element.addEventListener('keydown', event => this.keyDown(event));
    // Listens in the capture phase, so the grid handles the event before any listener inside it.
    this.element.addEventListener('contextmenu', event => this.contextMenu(event), true);
    // The event is stopped here, so elements around the grid don't hear of focus moving into or
    // within it.
    this.element.addEventListener('focusin', event => {
      this.updateGridAccessibleNameOnFocus();
      event.consume(true);
    });
    this.element.addEventListener('focusout', event => event.consume(true));

    this.#dataContainer = this.element.createChild('div', 'data-container');
    this.scroller = this.#dataContainer;
    const table = this.#dataContainer.createChild('table', 'data');
    table.addEventListener('dblclick', event => this.#doubleClick(event));
    table.addEventListener('mousedown', event => this.mouseDownInDataTable(event));
    table.addEventListener('click', event => this.clickInDataTable(event), true);
    this.#columnGroup = table.createChild('colgroup');
    this.#head = table.createChild('thead');
    this.#headerRow = this.#head.createChild('tr');
    this.dataTableBody = table.createChild('tbody');
    this.topFillerRow = this.#createFillerRow();
    this.bottomFillerRow = this.#createFillerRow();
    // The heights equal the initial padding, so without the flag the call would return before
    // setting any style.
    this.setVerticalPadding(0, 0, true);
    this.setHasSelection(false);

    // The caller's array itself becomes the visible list, while `columnsArray` is filled
    // separately. That is why a column added later stays hidden at first.
    this.visibleColumnsArray = columns;
    for (const column of columns) {
      this.addColumn(column);
    }
    this.refreshHeader();
    // Comes last, when the table, the columns and the header are in place for the rows.
    this.setRootNode(new DataGridNode());
  }

  #createFillerRow(): HTMLElement {
    // Hidden from screen readers, as the row holds space and no data.
    const row = this.dataTableBody.createChild('tr', 'data-grid-filler-row revealed');
    ARIAUtils.setHidden(row, true);
    return row;
  }

  // Columns

  /** Adds a column, or replaces the one with the same id. It is shown after the next `setColumnsVisibility`. */
  addColumn(column: ColumnDescriptor, position = this.columnsArray.length): void {
    // Must happen before the stored weight is applied, or a reset would restore the user's width
    // instead of the owner's.
    column.defaultWeight = column.weight;
    column.weight = this.#storedWeights()?.[toKebabCase(column.id)] ?? column.weight;
    if (column.id in this.columns) {
      this.removeColumn(column.id);
    }
    // When a column was replaced, the default position was taken before the removal and lies one
    // past the end. `splice` limits it to the end.
    this.columnsArray.splice(position, 0, column);
    this.columns[column.id] = column;
    if (column.disclosure) {
      this.disclosureColumnId = column.id;
    }
    this.dataTableHeaders[column.id] = this.#createHeaderCell(column);
  }

  #createHeaderCell({id, title, titleDOMFragment, sortable, sort, align}: ColumnDescriptor): HTMLElement {
    const cell = document.createElement('th');
    cell.className = align ? `${id}-column ${align}` : `${id}-column`;
    cell.tabIndex = 0;
    cell.setAttribute('role', 'columnheader');
    const tracked = sortable ? {click: true, resize: true} : {resize: true};
    cell.setAttribute('jslog', `${VisualLogging.tableHeader().track(tracked).context(toKebabCase(id))}`);
    // Lets a header cell be traced back to its column when it is clicked or sorted by.
    columnIdByCell.set(cell, id);
    // Appending a fragment moves its nodes into the cell and leaves it empty, so the same fragment
    // can't fill a second header.
    cell.createChild('div').append(titleDOMFragment ?? title ?? '');
    if (sort) {
      // Marking a column clears the mark of the previous one, so of several columns with an
      // initial order the last one added wins.
      this.#markSorted(cell, sort);
    }
    if (sortable) {
      cell.classList.add('sortable');
      cell.addEventListener('click', event => this.clickInHeaderCell(event));
      cell.addEventListener('keydown', event => this.keydownHeaderCell(event));
      cell.createChild('div', 'sort-order-icon-container').createChild('span', 'sort-order-icon');
      if (title) {
        ARIAUtils.setLabel(cell, i18nString(UIStrings.sortableColumn));
      }
    }
    return cell;
  }

  /**
   * Does nothing for an unknown id. References to the column as the sorted or the tree column are
   * cleared along with it.
   */
  removeColumn(columnId: string): void {
    const column = this.columns[columnId];
    if (!column) {
      return;
    }
    this.columnsArray.splice(this.columnsArray.indexOf(column), 1);
    // Compared before the header's entry is deleted below, since the cell could not be found
    // afterwards.
    if (this.sortColumnCell === this.dataTableHeaders[columnId]) {
      this.sortColumnCell = null;
    }
    if (this.disclosureColumnId === columnId) {
      this.disclosureColumnId = undefined;
    }
    delete this.columns[columnId];
    delete this.dataTableHeaders[columnId];
    if (this.visibleColumnsArray.includes(column)) {
      this.#setVisibleColumns(this.visibleColumnsArray.filter(visible => visible !== column));
    }
  }

  /**
   * The order comes from `columnsArray` and not from the set. Ids without a column have no effect.
   */
  setColumnsVisibility(columnIds: ReadonlySet<string>): void {
    this.#setVisibleColumns(this.columnsArray.filter(({id}) => columnIds.has(id)));
  }

  #setVisibleColumns(columns: ColumnDescriptor[]): void {
    this.visibleColumnsArray = columns;
    // A column that shares the width but has no weight yet makes the next update derive one.
    if (columns.some(({weight, fixedWidth}) => !fixedWidth && weight === undefined)) {
      this.columnWidthsInitialized = false;
    }
    // The widths are set on the `col` elements that this call creates, so it has to come first.
    // The rows follow, so that their cells match the new columns.
    this.refreshHeader();
    this.updateWidths();
    const root = this.rootNode();
    for (let node = root.traverseNextNode(false, root, true); node; node = node.traverseNextNode(false, root, true)) {
      node.refresh();
    }
  }

  /** -1 for a hidden column. */
  indexOfVisibleColumn(columnId: string): number {
    return this.visibleColumnsArray.findIndex(({id}) => id === columnId);
  }

  headerTableHeader(columnId: string): HTMLElement {
    return this.dataTableHeaders[columnId];
  }

  refreshHeader(): void {
    // Header cells taken out here stay in `dataTableHeaders`, and return below with their
    // listeners and sorting marks intact.
    for (const part of [this.#columnGroup, this.#headerRow, this.topFillerRow, this.bottomFillerRow]) {
      part.removeChildren();
    }
    for (const {id, title, width} of this.visibleColumnsArray) {
      this.#columnGroup.createChild('col').style.width = width ?? '';
      this.#headerRow.appendChild(this.dataTableHeaders[id]);
      const topCell = this.topFillerRow.createChild('th', 'top-filler-td');
      topCell.textContent = title ?? '';
      topCell.scope = 'col';
      // With the id on the filler's cells, a click into the empty area below the rows still finds
      // its column.
      columnIdByCell.set(this.bottomFillerRow.createChild('td', 'bottom-filler-td'), id);
    }
    ARIAUtils.setHidden(this.#headerRow.createChild('th', 'corner'), true);
    this.topFillerRow.createChild('th', 'corner top-filler-td').scope = 'col';
    this.bottomFillerRow.createChild('td', 'corner bottom-filler-td');
    // The corner comes last in each of the four parts, so it doesn't shift the indexes of the
    // columns.
    this.#columnGroup.createChild('col', 'corner');
  }

  isInHeader(node: Node): boolean {
    return node.isSelfOrDescendant(this.#head);
  }

  // Sorting

  sortColumnId(): string | null {
    return (this.sortColumnCell && columnIdByCell.get(this.sortColumnCell)) ?? null;
  }

  sortOrder(): Order | null {
    if (!this.sortColumnCell) {
      return null;
    }
    // A sorted cell has one of the two classes, so a missing "ascending" means descending.
    return this.sortColumnCell.classList.contains(Order.Ascending) ? Order.Ascending : Order.Descending;
  }

  /** Also true while nothing is sorted. */
  isSortOrderAscending(): boolean {
    return this.sortOrder() !== Order.Descending;
  }

  /** Only changes the header. */
  markColumnAsSortedBy(columnId: string, order: Order): void {
    this.#markSorted(this.headerTableHeader(columnId), order);
  }

  #markSorted(cell: HTMLElement, order: Order): void {
    // The old marks go first. This also works when the same cell changes its direction, as it
    // would otherwise carry both classes.
    this.sortColumnCell?.classList.remove(Order.Ascending, Order.Descending);
    this.sortColumnCell?.removeAttribute('aria-sort');
    this.sortColumnCell = cell;
    cell.classList.add(order);
    cell.setAttribute('aria-sort', order === Order.Ascending ? 'ascending' : 'descending');
  }

  /** Sorts by the column that the user has clicked. A second click reverses the order. */
  sortByColumnHeaderCell(cell: Element): void {
    if (!columnIdByCell.has(cell) || !cell.classList.contains('sortable')) {
      return;
    }
    // The first click sorts ascending, the second descending, the third ascending again. A
    // different column starts with ascending.
    const isReversed = cell === this.sortColumnCell && this.sortOrder() === Order.Ascending;
    this.#markSorted(cell as HTMLElement, isReversed ? Order.Descending : Order.Ascending);
    // Read after the cell was marked, so the message names the new direction.
    ARIAUtils.alert(i18nString(UIStrings.enterToSort, {PH1: cell.getAttribute('aria-sort') ?? ''}));
    this.dispatchEventToListeners('SortingChanged');
  }

  clickInHeaderCell(event: Event): void {
    this.sortByColumnHeaderCell(event.currentTarget as Element);
  }

  keydownHeaderCell(event: KeyboardEvent): void {
    if (event.key === 'Enter') {
      this.sortByColumnHeaderCell(event.currentTarget as Element);
      event.consume(true);
    }
  }

  // Widths

  get resizers(): readonly HTMLElement[] {
    return this.#columnResizers.elements;
  }

  setResizeMethod(method: ResizeMethod): void {
    this.resizeMethod = method;
  }

  positionResizers(): void {
    this.#columnResizers.position();
  }

  /** Updates the column widths. A hidden grid waits for its first resize. */
  updateWidths(): void {
    // A grid 414 pixels wide with a corner of 14 leaves 400 for the columns.
    const width = this.element.offsetWidth - this.cornerWidth;
    if (!this.columnWidthsInitialized && this.element.offsetWidth) {
      for (const [index, column] of this.visibleColumnsArray.entries()) {
        // The weight is a percentage of the available width: "72px" out of 400 gives 18. A column
        // without a width counts as 0 and gets the fallback of 10. Weights that are set stay,
        // including 0.
        column.weight ??= (100 * this.getPreferredWidth(index)) / width || FALLBACK_WEIGHT;
        column.defaultWeight ??= column.weight;
      }
      this.columnWidthsInitialized = true;
    }
    this.applyColumnWeights();
  }

  applyColumnWeights(): void {
    const width = this.element.offsetWidth - this.cornerWidth;
    // A hidden grid, or one no wider than its corner, keeps the widths it has.
    if (width <= 0) {
      return;
    }
    const widths = distributeWidth(this.visibleColumnsArray, width, index => this.getPreferredWidth(index));
    for (const [index, columnWidth] of widths.entries()) {
      this.setPreferredWidth(index, columnWidth);
    }
    // The resizers have to follow the new column edges.
    this.positionResizers();
  }

  /** Sets the columns' weights by the lengths of their texts, down to a level of the tree. */
  autoSizeColumns(minPercent?: number, maxPercent?: number, maxDescentLevel = 0): void {
    // The titles' lengths are the starting values, so a column counts as at least as long as its
    // title.
    const widths = this.columnsArray.map(({title}) => (title ?? '').length);
    // Level 0 means the top rows alone, while `enumerateChildren` counts the levels of children to
    // visit, hence the added 1.
    const rows = this.enumerateChildren(this.rootNode(), [], maxDescentLevel + 1);
    for (const [index, {id}] of this.columnsArray.entries()) {
      for (const {data} of rows) {
        widths[index] = Math.max(widths[index], textOfValue(data[id]).length);
      }
    }
    for (const [index, weight] of this.autoSizeWidths(widths, minPercent, maxPercent).entries()) {
      this.columnsArray[index].weight = weight;
    }
    // The weights are set by now, so the update derives none of them. It just fills in missing
    // default weights, which then equal the computed ones.
    this.columnWidthsInitialized = false;
    this.updateWidths();
  }

  autoSizeWidths(widths: number[], minPercent?: number, maxPercent?: number): number[] {
    return toPercentages(widths, minPercent, maxPercent);
  }

  resetColumnWeights(): void {
    for (const column of this.columnsArray) {
      // A column without a default loses its weight here and gets a derived one from the update
      // below.
      column.weight = column.defaultWeight;
    }
    this.columnWidthsInitialized = false;
    this.updateWidths();
    // Saved after the update, so that weights derived there are stored as well.
    this.saveColumnWeights();
  }

  #column(index: number): HTMLElement {
    return this.#columnGroup.children[index] as HTMLElement;
  }

  /**
   * Returns pixels. A width in pixels is read from the style, a missing one gives 0, and for other
   * units such as percentages the header cell is measured.
   */
  getPreferredWidth(index: number): number {
    const {width} = this.#column(index).style;
    if (!width || width.endsWith('px')) {
      return Number.parseFloat(width) || 0;
    }
    return (this.#headerRow.children[index] as HTMLElement).offsetWidth;
  }

  /**
   * Changes the display but not the weight, so the next distribution of the widths overrides it.
   */
  setPreferredWidth(index: number, width: number): void {
    this.#column(index).style.width = `${width}px`;
  }

  /** With a name, the grid stores the widths that the user has chosen. */
  setName(name: string): void {
    this.#name = name;
    const weights = this.#storedWeights();
    for (const column of this.columnsArray) {
      // Columns without a stored weight, such as ones added since, keep their own.
      column.weight = weights?.[toKebabCase(column.id)] ?? column.weight;
    }
    this.applyColumnWeights();
  }

  /**
   * Without a name there is no setting, so nothing is read or stored. The name "things" leads to
   * "data-grid-things-column-weights".
   */
  #weightsSetting() {
    return this.#name
      ? Settings.instance().createSetting<Record<string, number>>(`data-grid-${this.#name}-column-weights`, {})
      : null;
  }

  #storedWeights(): Record<string, number> | undefined {
    return this.#weightsSetting()?.get();
  }

  saveColumnWeights(): void {
    const weights = this.columnsArray.map(({id, weight}) => [toKebabCase(id), weight]);
    // Missing weights are left out, so that reading them back falls through to the column's own.
    this.#weightsSetting()?.set(Object.fromEntries(weights.filter(([, weight]) => weight !== undefined)));
  }

  // Rows

  setRootNode(rootNode: DataGridNode): void {
    const oldRoot = this.#rootNode;
    if (oldRoot) {
      // The old root gives up its rows while it still belongs to the grid, and loses its role
      // afterwards. In the constructor there is no old root yet.
      oldRoot.removeChildren();
      oldRoot.isRoot = false;
      oldRoot.resetNode();
    }
    this.#rootNode = rootNode;
    rootNode.becomeRoot(this);
  }

  rootNode(): DataGridNode {
    return this.#rootNode;
  }

  /** Returns the row that contains this DOM node. */
  dataGridNodeFromNode(target: Node): Row | null {
    // Climbs from the node to the nearest registered row, also out of shadow roots, and stops at
    // the grid's own element.
    for (let node: Node | null = target; node && node !== this.element; node = node.parentNodeOrShadowHost()) {
      const row = this.elementToDataGridNode.get(node);
      if (row) {
        return row as Row;
      }
    }
    return null;
  }

  /**
   * Works for header and filler cells too. Returns null where no cell with a column is found, as
   * in the corner.
   */
  columnIdFromNode(target: Node): string | null {
    for (let node: Node | null = target; node && node !== this.element; node = node.parentNodeOrShadowHost()) {
      const columnId = columnIdByCell.get(node);
      if (columnId !== undefined) {
        return columnId;
      }
    }
    return null;
  }

  revealNode(row: HTMLElement): void {
    // Scrolls no further than needed, and not at all if the row is fully visible.
    row.scrollIntoView({block: 'nearest'});
  }

  /** Makes sure that the row's element is in the table, if it belongs there. */
  ensureRowAttached(node: DataGridNode): void {
    node.reveal();
  }

  /** Whether the row passes the filters. */
  passesFilters(_node: DataGridNode): boolean {
    return true;
  }

  /** Appends the node's descendants to `result`, down to this level. */
  enumerateChildren(node: DataGridNode, result: DataGridNode[], maxLevel: number): DataGridNode[] {
    if (maxLevel > 0) {
      for (const child of node.children) {
        result.push(child);
        this.enumerateChildren(child, result, maxLevel - 1);
      }
    }
    return result;
  }

  getNumberOfRows(): number {
    // Counts the top rows, not their descendants.
    return this.rootNode().children.length;
  }

  // Cells

  setElementContent(cell: HTMLElement, value: unknown): void {
    const columnId = this.columnIdFromNode(cell);
    const column = columnId === null ? undefined : this.columns[columnId];
    if (column?.dataType === 'Boolean') {
      // A false or missing value leaves the cell empty.
      cell.replaceChildren(...(value ? [Icon.create('checkmark', 'checked-mark')] : []));
    } else {
      DataGridImpl.setElementText(cell, textOfValue(value), Boolean(column?.longText));
    }
  }

  /** Shows the text, shortened if it is very long. Editing then starts with the full text. */
  static setElementText(cell: Element, text: string, longText: boolean, node?: DataGridNode): void {
    // Exactly 1000 characters are still shown in full.
    if (longText && text.length > MAX_SHOWN_TEXT) {
      cell.textContent = trimMiddle(text, MAX_SHOWN_TEXT);
      longTextByCell.set(cell, text);
    } else {
      cell.textContent = text;
      // Without this, a cell that held a long text before would open its editor with that old
      // text.
      longTextByCell.delete(cell);
    }
    if (node) {
      DataGridImpl.updateNodeAccessibleText(node);
    }
  }

  setCellClass(className: string): void {
    // Stores the class without refreshing any row.
    this.cellClass = className;
  }

  // Scrolling

  get scrollContainer(): HTMLElement {
    return this.scroller;
  }

  /** The heights in pixels of the omitted rows above and below. */
  setVerticalPadding(top: number, bottom: number, isInitial = false): void {
    // Unchanged heights cause no event, so listeners that set the padding again don't run in
    // circles.
    if (!isInitial && this.#padding[0] === top && this.#padding[1] === bottom) {
      return;
    }
    this.#padding = [top, bottom];
    this.topFillerRow.style.height = `${top}px`;
    // If all rows are present, the filler takes the remaining height.
    this.bottomFillerRow.style.height = top || bottom ? `${bottom}px` : '100%';
    if (!isInitial) {
      this.dispatchEventToListeners('PaddingChanged');
    }
  }

  topFillerRowElement(): HTMLElement {
    return this.topFillerRow;
  }

  headerHeight(): number {
    return this.#headerRow.offsetHeight;
  }

  /** The height of the part of the scroll area that the header covers. */
  headerHeightInScroller(): number {
    return this.scroller === this.#dataContainer ? this.headerHeight() : 0;
  }

  // Presentation

  setHasSelection(hasSelection: boolean): void {
    this.element.classList.toggle('no-selection', !hasSelection);
  }

  setStriped(isStriped: boolean): void {
    this.element.classList.toggle('striped-data-grid', isStriped);
  }

  renderInline(): void {
    this.inline = true;
    this.element.classList.add('inline');
    // Has to precede the update, which subtracts the corner's width from the grid's.
    this.setCornerShown(false);
    this.updateWidths();
  }

  protected setCornerShown(isShown: boolean): void {
    // Without a scroll bar, the columns extend to the border.
    this.cornerWidth = isShown ? CornerWidth : this.element.offsetWidth - this.element.clientWidth;
  }

  setFocusable(isFocusable: boolean): void {
    // With -1 the Tab key skips the grid, but scripts and clicks can still focus it.
    this.element.tabIndex = isFocusable ? 0 : -1;
  }

  asWidget(): DataGridWidget<Row> {
    // Created on first use and then kept, so each call returns the same widget.
    this.#widget ??= new DataGridWidget(this);
    return this.#widget;
  }

  wasShown(): void {}

  willHide(): void {}

  onResize(): void {
    this.updateWidths();
  }

  // Keys, mouse and menus

  setHeaderContextMenuCallback(callback: HeaderContextMenuCallback): void {
    this.headerContextMenuCallback = callback;
  }

  setRowContextMenuCallback(callback: RowContextMenuCallback<Row>): void {
    this.rowContextMenuCallback = callback;
  }

  keyDown(event: Event): void {
    // Browsers can send plain events named "keydown", for example when filling in a form, and
    // these have no key to handle.
    if (event instanceof KeyboardEvent) {
      handleKey(this, event);
    }
  }

  contextMenu(event: Event): void {
    if (event instanceof MouseEvent) {
      showContextMenu(this, event);
    }
  }

  mouseDownInDataTable(event: MouseEvent): void {
    const target = event.target as Node;
    const node = this.dataGridNodeFromNode(target);
    // A press on the triangle leaves the selection alone, since the click that follows opens or
    // closes the row.
    if (!node?.selectable || node.isEventWithinDisclosureTriangle(event)) {
      return;
    }
    if (this.columns[this.columnIdFromNode(target) ?? '']?.nonSelectable) {
      return;
    }
    // With Ctrl, or its equivalent on the platform, a click on the selected row deselects it.
    // Other buttons select, so a right click also selects the row whose menu opens.
    if (event.button === 0 && node.selected && KeyboardShortcut.eventHasCtrlEquivalentKey(event)) {
      node.deselect();
    } else {
      node.select();
    }
  }

  clickInDataTable(event: MouseEvent): void {
    const node = this.dataGridNodeFromNode(event.target as Node);
    if (!node?.hasChildren() || !node.isEventWithinDisclosureTriangle(event)) {
      return;
    }
    // With Alt the whole subtree follows, otherwise just the row itself.
    if (event.altKey) {
      if (node.expanded) {
        node.collapseRecursively();
      } else {
        node.expandRecursively();
      }
    } else {
      node.expanded = !node.expanded;
    }
  }

  #doubleClick(event: MouseEvent): void {
    const target = event.target as Node;
    const columnId = this.columnIdFromNode(target);
    // While a cell is being edited, a double click belongs to the editor, for instance to select a
    // word. Header cells have a column as well, so they are excluded explicitly.
    if (!this.editing && columnId && this.isColumnEditable(columnId) && !this.isInHeader(target)) {
      this.startEditing(target);
    }
  }

  /** Moves the selection before a row, or only its descendants, are removed. */
  updateSelectionBeforeRemoval(node: DataGridNode, onlyBelow: boolean): void {
    // Climbs from the selected row. If the removed row isn't reached, the selection lies outside
    // it and stays. This needs the parents, so it has to run before the removal.
    let ancestor: DataGridNode | null = this.selectedNode;
    while (ancestor && ancestor !== node) {
      ancestor = ancestor.parent;
    }
    if (!ancestor || (onlyBelow && this.selectedNode === node)) {
      return;
    }
    // Removing the selected last child `d` of a row selects the row after that parent. If no
    // successor is left, nothing stays selected.
    const successor = successorOfRemoved(this, node);
    if (successor) {
      successor.revealAndSelect();
    } else {
      this.selectedNode?.deselect();
    }
  }

  // Editing

  /** With the internal token, the owner provides the creation rows itself. */
  setEditCallback(callback: EditCallback<Row> | undefined, internalToken?: object): void {
    this.editCallback = callback;
    // Just the presence of the token counts. Its content isn't looked at.
    this.#internalToken = internalToken;
  }

  get ownsCreationNodes(): boolean {
    return !this.#internalToken;
  }

  isColumnEditable(columnId: string): boolean {
    return Boolean(this.editCallback && this.columns[columnId]?.editable);
  }

  /** Returns the index of the next visible editable column, or -1. */
  nextEditableColumn(index: number, moveBackward = false): number {
    const step = moveBackward ? -1 : 1;
    // The loop ends when the index leaves the array on either side, so -1 and the array's length
    // are valid starting points. With columns 0 and 2 of three editable, 0 leads to 2, and 2 leads
    // to -1.
    for (let next = index + step; next in this.visibleColumnsArray; next += step) {
      if (this.isColumnEditable(this.visibleColumnsArray[next].id)) {
        return next;
      }
    }
    return -1;
  }

  startEditing(target: Node): void {
    this.#cellEditor.start(target);
  }

  startEditingColumnOfDataGridNode(node: DataGridNode, columnIndex: number): void {
    this.#cellEditor.startColumn(node, columnIndex);
  }

  startEditingConfig(cell: HTMLElement): Config {
    return this.#cellEditor.configFor(cell);
  }

  /**
   * Both the text editor and the checkbox report here, with a string or a boolean as the new
   * value.
   */
  editingCommitted(
    cell: Element,
    newValue: string | boolean,
    oldText?: string | null,
    _context?: unknown,
    moveDirection?: MoveDirection,
  ): void {
    this.#cellEditor.commit(cell, newValue, oldText, moveDirection);
  }

  /**
   * Also reached from a commit that changed nothing, where it puts the cell's former content back.
   */
  editingCancelled(cell: Element): void {
    this.#cellEditor.cancel(cell);
  }

  postponeRefresh(node: DataGridNode): boolean {
    return this.#cellEditor.postponeRefresh(node);
  }

  /** Appends an empty row for a new entry. The previous one becomes a normal row. */
  addCreationNode(hasChildren: boolean): void {
    if (this.creationNode) {
      this.creationNode.isCreationNode = false;
    }
    // Each column gets null, hidden ones included, so the row has an entry for every id.
    const emptyData = Object.fromEntries(this.columnsArray.map(({id}) => [id, null]));
    this.creationNode = this.createCreationNode(emptyData, hasChildren);
    this.rootNode().appendChild(this.creationNode);
    ARIAUtils.alert(i18nString(UIStrings.emptyRowCreated));
  }

  /**
   * A subclass can override this to use its own class of rows for new entries.
   */
  protected createCreationNode(data: DataGridData, hasChildren: boolean): DataGridNode {
    return new CreationDataGridNode(data, hasChildren);
  }

  // Announcements

  announceSelectedGridNode(): void {
    announceSelectedRow(this);
  }

  updateGridAccessibleNameOnFocus(): void {
    announceGrid(this);
  }

  /** For rows whose cells are filled late. */
  static updateNodeAccessibleText(node: DataGridNode): void {
    // Stores the text on the row as it is now, so this has to be called again after its cells
    // change.
    node.nodeAccessibleText = textOfCells(node);
  }
}
