/*
 * Keeps a sortable grid in the shadow root in step with a table written as markup in the element's
 * children. Each data row of the markup gets one node, and a mutation observer passes every batch
 * of markup changes to one handler. That handler updates columns, the creation row, removed rows,
 * added rows and changed rows, in this order, because later steps rely on the columns and on the
 * links between rows and nodes. User actions go the other way: they are only reported as events,
 * and their results come back as new changes of the markup.
 */
import type {ParsedFilter} from '#models/text_utils/FilterParser.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import type {ContextMenu, ContextSubMenu} from '#ui/legacy/menus/ContextMenu.ts';
import type {ColumnDescriptor, EditCallback} from './DataGrid.ts';
import {DataGridElementNode, hasBooleanAttribute} from './DataGridElementNode.ts';
import dataGridStyles from './dataGrid.css?inline';
import {SortableDataGrid} from './SortableDataGrid.ts';

/**
 * Sent with "edit", which covers existing rows only. A finished creation row is reported with
 * "create" and its whole data instead.
 */
export interface EditEventDetail {
  /** The row in the markup. */
  node: Element;
  columnId: string;
  valueBeforeEditing: unknown;
  newText: string | boolean;
}

/**
 * Listeners run synchronously, so they can add items to the menu before the grid's callback
 * returns.
 */
export interface ContextMenuEventDetail {
  menu: ContextMenu;
  element: Element;
}

/**
 * Attributes of a row that only switch a state of its node. A change of one doesn't rebuild the
 * cells, so each name here needs a case in #applyState().
 */
const ROW_STATES = ['selected', 'dirty', 'inactive', 'highlighted'];
/** Tells the inner grid that the markup provides the creation rows. */
const CREATION_ROWS_FROM_MARKUP = {};

/**
 * `rorezuvu-data-grid` shows the table in its markup as a sortable grid and follows changes of the markup. User actions
 * are fired as events: "select", "sort", "edit", "create", "delete", "refresh" and "contextmenu".
 */
export class DataGridElement extends HTMLElement {
  /**
   * The platform also calls attributeChangedCallback() for attributes that are present when the
   * element is created, so the constructor needn't read them.
   */
  static readonly observedAttributes = ['striped', 'name', 'inline'];

  /**
   * The column given here is only a start; #readColumns() takes out what the grid has before it
   * adds the columns of the markup.
   */
  readonly #grid = SortableDataGrid.create(['-'], [], '')! as SortableDataGrid<DataGridElementNode>;
  /**
   * In the order of the markup and including hidden columns, because a cell finds its column by
   * index: the third "td" of a row belongs to #columns[2] even while #columns[1] is hidden.
   */
  #columns: ColumnDescriptor[] = [];
  readonly #hideableColumns = new Set<string>();
  /**
   * Not cleared when the headers are read again, so the user's choice outlasts changes of the
   * markup.
   */
  readonly #hiddenColumns = new Set<string>();
  /** Rows that show edited values, which the markup may not contain yet. */
  readonly #editedNodes = new Set<DataGridElementNode>();
  /** By the user. After these, the selection goes on to the next row. */
  readonly #deletedRows = new WeakSet<Element>();
  /** A new entry that was already reported. The next change of the markup replaces it. */
  #committedCreationNode: DataGridElementNode | null = null;

  constructor() {
    super();
    const root = createShadowRootWithCoreStyles(this, {
      cssFile: [dataGridStyles, ':host { display: flex; flex-direction: column; }'],
      delegatesFocus: true,
    });
    const grid = this.#grid;
    root.appendChild(grid.element);
    // Selecting another row first deselects the old one, so listeners get "select" with null and
    // then "select" with the new row.
    grid.addEventListener('SelectedNode', ({data}) => this.#emit('select', data.configElement));
    grid.addEventListener('DeselectedNode', () => this.#emit('select', null));
    grid.addEventListener('SortingChanged', () =>
      this.#emit('sort', {columnId: grid.sortColumnId(), ascending: grid.isSortOrderAscending()}),
    );
    grid.setRowContextMenuCallback((menu, {configElement}) =>
      this.#emit('contextmenu', {menu, element: configElement} satisfies ContextMenuEventDetail),
    );
    grid.setHeaderContextMenuCallback(menu => this.#appendColumnItems(menu));

    // Changes made in the same task arrive together in one call. The observer doesn't look into
    // the shadow root, so the grid's own rows don't trigger it.
    new MutationObserver(records => this.#onChange(records)).observe(this, {
      attributes: true,
      characterData: true,
      childList: true,
      subtree: true,
    });
    new ResizeObserver(() => {
      if (this.inline) {
        // Its height follows the rows, so only the columns need an update.
        grid.updateWidths();
      } else {
        grid.onResize();
      }
    }).observe(this);
    // Columns come first, since a new node stores its values under the ids of the columns.
    this.#readColumns();
    this.#addRows([...this.querySelectorAll('tr')]);
  }

  attributeChangedCallback(name: string): void {
    if (name === 'striped') {
      this.#grid.setStriped(this.striped);
    } else if (name === 'name') {
      this.#grid.displayName = this.displayName;
    } else if (this.inline) {
      this.#grid.renderInline();
    }
  }

  get striped(): boolean {
    return hasBooleanAttribute(this, 'striped');
  }

  /**
   * Only changes the attribute; the grid hears of it through attributeChangedCallback().
   */
  set striped(striped: boolean) {
    this.toggleAttribute('striped', striped);
  }

  /** This can't be switched off again. */
  get inline(): boolean {
    return hasBooleanAttribute(this, 'inline');
  }

  set inline(inline: boolean) {
    this.toggleAttribute('inline', inline);
  }

  get displayName(): string {
    return this.getAttribute('name') ?? '';
  }

  set displayName(name: string) {
    this.setAttribute('name', name);
  }

  /**
   * The count is read after the filters are set, and both the inner grid and this element expose
   * it to screen readers.
   */
  set filters(filters: readonly ParsedFilter[]) {
    this.#grid.setFilters(filters);
    const count = `${this.#grid.getNumberOfRows()}`;
    this.#grid.element.ariaRowCount = count;
    this.ariaRowCount = count;
  }

  /** Hides rows of the markup, which takes less time than removing them. Set another test when its results change. */
  set rowTest(test: ((row: Element) => boolean) | null) {
    // The grid tests its nodes, while callers know only the markup, so the test gets the markup's
    // row. Null is passed on unchanged.
    this.#grid.setRowTest(test && (node => test((node as DataGridElementNode).configElement)));
  }

  /** All columns of the markup, including hidden ones. */
  get columns(): readonly ColumnDescriptor[] {
    return this.#columns;
  }

  /**
   * The grid gets its refresh callback only when a listener for "refresh" is added. A second
   * listener replaces the callback with an equal one, so the event is still fired once.
   */
  override addEventListener(...args: Parameters<HTMLElement['addEventListener']>): void {
    super.addEventListener(...args);
    if (args[0] === 'refresh') {
      this.#grid.refreshCallback = () => this.#emit('refresh');
    }
  }

  /**
   * The events don't bubble, so listeners must be attached to this element itself.
   */
  #emit(type: string, detail?: unknown): void {
    this.dispatchEvent(new CustomEvent(type, {detail}));
  }

  // Columns

  #readColumns(): void {
    const grid = this.#grid;
    // Read before the old columns go, so that the sorting can be marked again on a new column with
    // the same id.
    const sortColumnId = grid.sortColumnId();
    const sortOrder = grid.sortOrder();
    grid.setColumnsVisibility(new Set());
    // Walks over a copy, because removing columns from the list being walked could skip some.
    for (const {id} of [...grid.columnsArray]) {
      grid.removeColumn(id);
    }
    this.#columns = [];
    this.#hideableColumns.clear();
    for (const header of this.querySelectorAll<HTMLElement>('th[id]')) {
      const column = readColumn(header);
      this.#columns.push(column);
      grid.addColumn(column);
      if (hasBooleanAttribute(header, 'hideable')) {
        this.#hideableColumns.add(column.id);
      }
    }
    // The sorted column may have left the markup; then no header is marked.
    if (sortColumnId && sortOrder && sortColumnId in grid.columns) {
      grid.markColumnAsSortedBy(sortColumnId, sortOrder);
    }
    // One editable column is enough to allow editing and deleting. Without one both callbacks are
    // undefined, and #onChange() also takes the missing delete callback as a sign that rows can't
    // be deleted by the user.
    const isEditable = this.#columns.some(({editable}) => editable);
    grid.setEditCallback(isEditable ? this.#onEdit : undefined, CREATION_ROWS_FROM_MARKUP);
    grid.deleteCallback = isEditable ? ({configElement}) => this.#delete(configElement) : undefined;
    // With no columns, or with all of them hidden, the empty set from above stays in force.
    if (this.#columns.some(({id}) => !this.#hiddenColumns.has(id))) {
      this.#showColumns();
    }
  }

  #showColumns(): void {
    const shown = this.#columns.filter(({id}) => !this.#hiddenColumns.has(id));
    this.#grid.setColumnsVisibility(new Set(shown.map(({id}) => id)));
  }

  #appendColumnItems(menu: ContextSubMenu): void {
    for (const {id, title} of this.#columns) {
      if (!this.#hideableColumns.has(id)) {
        continue;
      }
      // Read when the menu is built. The check mark and the toggle use the same value, so a click
      // always reverses what the menu shows.
      const isHidden = this.#hiddenColumns.has(id);
      const toggle = (): void => {
        if (isHidden) {
          this.#hiddenColumns.delete(id);
        } else {
          this.#hiddenColumns.add(id);
        }
        this.#showColumns();
      };
      menu.defaultSection().appendCheckboxItem(title ?? '', toggle, {checked: !isHidden});
    }
  }

  // Rows

  #addRows(rows: readonly Element[]): void {
    // Expects rows in document order. Suppose X and Y are new and stand before Z, whose node has
    // index 4. Y comes first and is inserted at 4. The row after X is then Y, the last one
    // inserted, so X also goes to 4 and moves Y to 5. Remembering the index saves a search for
    // each row of a block.
    let last: DataGridElementNode | undefined;
    let lastIndex = 0;
    const root = this.#grid.rootNode();
    // Backwards, so that the following row is always known.
    for (const row of rows.toReversed()) {
      // Skips header rows, rows without cells, the creation row and rows that have a node, so
      // passing a row twice does no harm.
      if (!isDataRow(row) || DataGridElementNode.get(row)) {
        continue;
      }
      // Siblings without a node, such as incomplete rows, can't give a position and are passed
      // over.
      let next = row.nextElementSibling;
      while (next && !DataGridElementNode.get(next)) {
        next = next.nextElementSibling;
      }
      const nextNode = DataGridElementNode.get(next);
      const node = new DataGridElementNode(row, this);
      if (!nextNode) {
        lastIndex = root.children.length;
      } else if (nextNode !== last) {
        lastIndex = root.children.indexOf(nextNode);
      }
      root.insertChild(node, lastIndex);
      last = node;
      // Must follow the insertion: a node without a grid ignores a request to select it.
      for (const state of ROW_STATES) {
        if (hasBooleanAttribute(row, state)) {
          this.#applyState(node, state);
        }
      }
    }
  }

  #applyState(node: DataGridElementNode, name: string): void {
    // Uses the present attribute instead of the mutation record, so several changes in one batch
    // end in the final state. Setting "selected" fires "select" just as a click would.
    const holds = hasBooleanAttribute(node.configElement, name);
    switch (name) {
      case 'selected':
        node.selected = holds;
        break;
      case 'dirty':
        node.setDirty(holds);
        break;
      case 'inactive':
        node.setInactive(holds);
        break;
      case 'highlighted':
        node.setHighlighted(holds);
        break;
    }
  }

  /** Like the key Delete. */
  deleteSelectedRow(): void {
    // Does nothing without a selected row or when no column is editable.
    const {selectedNode} = this.#grid;
    if (selectedNode) {
      this.#grid.deleteCallback?.(selectedNode);
    }
  }

  #delete(row: Element): void {
    // The node stays in the grid until the markup drops the row. #onChange() then finds this mark
    // and lets the selection move on.
    this.#deletedRows.add(row);
    this.#emit('delete', row);
  }

  #removeNode(node: DataGridElementNode): void {
    // Without this, a row that is put back into the markup would still be linked to the removed
    // node and get no new one.
    node.forgetRow();
    node.remove();
  }

  #onChange(records: readonly MutationRecord[]): void {
    // Before anything else, since new and refreshed nodes read their values by column.
    if (records.some(touchesHeader)) {
      this.#readColumns();
    }
    this.#updateCreationNode();

    // A row that was moved is in both lists of the records: its old node is removed here, and it
    // gets a new one below at its new place.
    for (const row of records.flatMap(({removedNodes}) => rowsIn(removedNodes))) {
      const node = DataGridElementNode.get(row);
      // The creation row is left to #updateCreationNode(), even if its markup was moved.
      if (node && node !== this.#grid.creationNode) {
        if (this.#grid.deleteCallback && !this.#deletedRows.has(row)) {
          // Otherwise the next "Delete" would hit a row that the user hasn't chosen.
          node.deselect();
        }
        this.#removeNode(node);
      }
    }
    // A row is complete once it has its first cell.
    const changed = records.flatMap(({target, addedNodes}) => [rowAround(target) ?? [], rowsIn(addedNodes)].flat());
    // Leaves out rows that were added and taken away again within the batch, as well as rows with
    // a node, which only need a refresh.
    const added = new Set(changed.filter(row => this.contains(row) && !DataGridElementNode.get(row)));
    if (added.size) {
      // In the order of the document. Comparing the positions of rows takes time with each row between them.
      this.#addRows([...this.querySelectorAll('tr')].filter(row => added.has(row)));
    }

    // Edited rows are read again even if their markup didn't change, so a value that the page
    // didn't accept disappears. The set also limits each node to one refresh per batch.
    const changedNodes = new Set(this.#editedNodes);
    this.#editedNodes.clear();
    for (const {target, attributeName} of records) {
      const row = rowAround(target);
      const node = DataGridElementNode.get(row);
      // Rows just added were built from the current markup and need no refresh.
      if (!node || added.has(row!)) {
        continue;
      }
      // Only for the row itself. The same attribute on a cell, or another attribute of the row
      // such as its class, leads to a refresh.
      if (target === row && attributeName && ROW_STATES.includes(attributeName)) {
        this.#applyState(node, attributeName);
      } else {
        changedNodes.add(node);
      }
    }
    for (const node of changedNodes) {
      node.refresh();
    }
  }

  // Creation row and editing

  #updateCreationNode(): void {
    const grid = this.#grid;
    const committed = this.#committedCreationNode;
    // While the row is selected, the user continues to type there.
    if (committed && !committed.selected) {
      // Unlinks the entry from its markup row. If that row is still there, it has no node at the
      // check below and gets a fresh, empty one.
      this.#committedCreationNode = null;
      this.#removeNode(committed);
      if (grid.creationNode === committed) {
        grid.creationNode = null;
      }
    }
    const row = [...this.querySelectorAll('tr[placeholder]')].find(candidate =>
      hasBooleanAttribute(candidate, 'placeholder'),
    );
    // The current creation row still matches the markup, and replacing it would lose text typed
    // there.
    if (row && DataGridElementNode.get(row)) {
      return;
    }
    if (grid.creationNode) {
      this.#removeNode(grid.creationNode as DataGridElementNode);
      grid.creationNode = null;
    }
    if (row) {
      const node = new DataGridElementNode(row, this);
      grid.creationNode = node;
      grid.rootNode().appendChild(node);
    }
  }

  readonly #onEdit: EditCallback<DataGridElementNode> = (
    node,
    columnId,
    valueBeforeEditing,
    newText,
    moveDirection,
  ) => {
    if (!node.isCreationNode) {
      // Remembered until the next change of the markup, when #onChange() shows the markup's value
      // again.
      this.#editedNodes.add(node);
      this.#emit('edit', {
        node: node.configElement,
        columnId,
        valueBeforeEditing,
        newText,
      } satisfies EditEventDetail);
      return;
    }
    this.#committedCreationNode = node;
    // The entry is finished when no editable column is left in the direction of the move. With two
    // editable columns, going forward from the first leaves the second, so the row stays selected.
    // Going forward from the second leaves none, and deselecting the node fires "create". Without
    // a direction it ends at once.
    const index = this.#columns.findIndex(({id}) => id === columnId);
    const others = moveDirection === 'forward' ? this.#columns.slice(index + 1) : this.#columns.slice(0, index);
    if (!moveDirection || !others.some(({editable}) => editable)) {
      node.deselect();
    }
  };
}

function readColumn(header: HTMLElement): ColumnDescriptor {
  const children = [...header.children];
  const titleDOMFragment = document.createDocumentFragment();
  // Clones, because appending the children themselves would move them out of the markup.
  titleDOMFragment.append(...children.map(child => child.cloneNode(true)));
  const align = header.getAttribute('align');
  // A missing or unreadable weight gives NaN and becomes undefined below, while 0 is kept.
  const weight = Number.parseFloat(header.getAttribute('weight') ?? '');
  return {
    id: header.id,
    title: (children.length
      ? children.map(child => child.deepTextContent()).join('')
      : (header.textContent ?? '')
    ).trim(),
    titleDOMFragment: children.length ? titleDOMFragment : undefined,
    sortable: hasBooleanAttribute(header, 'sortable'),
    fixedWidth: header.hasAttribute('fixed'),
    width: header.getAttribute('width') ?? undefined,
    align: align === 'center' || align === 'right' ? align : undefined,
    weight: Number.isNaN(weight) ? undefined : weight,
    editable: header.hasAttribute('editable'),
    disclosure: hasBooleanAttribute(header, 'disclosure'),
    longText: hasBooleanAttribute(header, 'long'),
    dataType: header.getAttribute('type') === 'boolean' ? 'Boolean' : 'String',
  };
}

/**
 * Header rows contain no "td", and the creation row is handled apart from the others.
 */
function isDataRow(row: Element): boolean {
  return Boolean(row.querySelector('td')) && !hasBooleanAttribute(row, 'placeholder');
}

function rowAround(node: Node): Element | null | undefined {
  // Text nodes have no closest(), so the search starts at their parent. The result is null or
  // undefined outside a row, for example for a detached text.
  return (node instanceof Element ? node : node.parentElement)?.closest('tr');
}

/**
 * Finds rows that were added or removed directly as well as those inside a larger piece such as a
 * "tbody".
 */
function rowsIn(nodes: NodeList): Element[] {
  return [...nodes]
    .filter(node => node instanceof Element)
    .flatMap(element => (element.localName === 'tr' ? [element] : [...element.querySelectorAll('tr')]));
}

function touchesHeader({target, addedNodes, removedNodes}: MutationRecord): boolean {
  // Covers changes inside a header, such as its text or attributes. Added or removed headers need
  // the second test, because there the target is their parent.
  const element = target instanceof Element ? target : target.parentElement;
  return (
    Boolean(element?.closest('th')) ||
    [...addedNodes, ...removedNodes].some(
      node => node instanceof Element && (node.localName === 'th' || node.querySelector('th')),
    )
  );
}

// Elements already in the document are upgraded now and find their rows in the constructor. Rows
// that are added later arrive through the observer.
customElements.define('rorezuvu-data-grid', DataGridElement);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-data-grid': DataGridElement;
  }
}
