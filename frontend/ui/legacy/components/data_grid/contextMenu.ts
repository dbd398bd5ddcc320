/*
 * Builds the context menu of a grid from the place of the click and the callbacks the grid has.
 * Sort items come first in every case. In the header, its own items follow directly and the menu
 * is complete. Elsewhere they move into a submenu, followed by the refresh item and those for the
 * row. The chosen row and column are settled before the menu is shown, and the items call back
 * into the grid.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {ContextMenu, type ContextMenuOptions, type ContextSubMenu} from '#ui/legacy/menus/ContextMenu.ts';
import type {DataGridImpl} from './DataGrid.ts';
import type {DataGridNode} from './DataGridNode.ts';

const UIStrings = {
  sortByString: 'Sort By',
  resetColumns: 'Reset Columns',
  headerOptions: 'Header Options',
  refresh: 'Refresh',
  addNew: 'Add new',
  editS: 'Edit "{PH1}"',
  delete: 'Delete',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/data_grid/DataGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Shows the menu of the header or of the selected or clicked row. */
export function showContextMenu(grid: DataGridImpl, event: MouseEvent): void {
  const target = event.target as Node;
  const isInHeader = grid.isInHeader(target);
  const pointedNode = grid.dataGridNodeFromNode(target);
  // For the menu key, browsers send the button -1 or 0. Its target is the grid, or a cell that was clicked earlier.
  const node = (!isInHeader && event.button <= 0 && grid.selectedNode) || pointedNode;
  // False if the menu is for the selected row while the event points elsewhere. The event's
  // position is then of no use for placing the menu or finding the column.
  const isPointed = node === pointedNode;
  const menu = new ContextMenu(event, node && !isPointed ? optionsForRow(node.element()) : {});
  appendSortItems(grid, menu);
  if (isInHeader) {
    appendHeaderItems(grid, menu);
    void menu.show();
    return;
  }
  const headerOptions = menu
    .defaultSection()
    .appendSubMenuItem(i18nString(UIStrings.headerOptions), false, 'header-options');
  appendHeaderItems(grid, headerOptions);

  const {refreshCallback} = grid;
  // Also offered where there is no row, such as in the empty space below the rows.
  if (refreshCallback && !node?.isCreationNode) {
    menu.defaultSection().appendItem(i18nString(UIStrings.refresh), () => refreshCallback(), {jslogContext: 'refresh'});
  }
  if (node?.selectable && !node.isEventWithinDisclosureTriangle(event)) {
    // Without a pointed cell, the first editable column is used.
    const columnIndex = isPointed
      ? grid.indexOfVisibleColumn(grid.columnIdFromNode(target) ?? '')
      : grid.nextEditableColumn(-1);
    appendRowItems(grid, menu, node, columnIndex);
  }
  void menu.show();
}

function optionsForRow(element: HTMLElement): ContextMenuOptions {
  if (!element.isConnected) {
    // A detached element has an empty rectangle, so no coordinates are given.
    return {element}; // It is out of view.
  }
  const {x, y, width, height} = element.getBoundingClientRect();
  // The centre of the row: one that starts at x 10 and is 200 wide gives 110.
  return {element, x: x + width / 2, y: y + height / 2};
}

function appendSortItems(grid: DataGridImpl, menu: ContextMenu): void {
  // Visible columns need a title to appear here. Hidden ones are added after them if they allow
  // it.
  const visible = grid.visibleColumnsArray.filter(({sortable, title}) => sortable && title);
  const others = grid.columnsArray.filter(column => column.allowInSortByEvenWhenHidden && !visible.includes(column));
  const columns = [...visible, ...others];
  // Avoids a submenu without items.
  if (!columns.length) {
    return;
  }
  const sortMenu = menu.defaultSection().appendSubMenuItem(i18nString(UIStrings.sortByString), false, 'sort-by');
  for (const {id, title} of columns) {
    // Sorting goes through the header cell, as the grid's method expects one rather than a column
    // id.
    sortMenu.defaultSection().appendItem(title ?? '', () => grid.sortByColumnHeaderCell(grid.headerTableHeader(id)), {
      jslogContext: toKebabCase(id),
    });
  }
}

function appendHeaderItems(grid: DataGridImpl, menu: ContextSubMenu): void {
  // The grid's owner adds its items first, so they are in place before the reset item is appended.
  grid.headerContextMenuCallback?.(menu);
  menu.defaultSection().appendItem(i18nString(UIStrings.resetColumns), () => grid.resetColumnWeights(), {
    jslogContext: 'reset-columns',
  });
}

function appendRowItems(grid: DataGridImpl, menu: ContextMenu, node: DataGridNode, columnIndex: number): void {
  const section = menu.defaultSection();
  if (grid.editCallback) {
    // Undefined if the click hit no visible column. There is then no edit item, but the other
    // items still appear.
    const column = grid.visibleColumnsArray[columnIndex];
    if (node.isCreationNode) {
      section.appendItem(
        i18nString(UIStrings.addNew),
        () => grid.startEditingColumnOfDataGridNode(node, grid.nextEditableColumn(-1)),
        {jslogContext: 'add-new'},
      );
    } else if (column && grid.isColumnEditable(column.id)) {
      section.appendItem(
        i18nString(UIStrings.editS, {PH1: column.title ?? ''}),
        () => grid.startEditingColumnOfDataGridNode(node, columnIndex),
        {jslogContext: 'edit'},
      );
    }
  }
  const {deleteCallback} = grid;
  // The creation row holds no entry yet, so it can't be deleted.
  if (deleteCallback && !node.isCreationNode) {
    section.appendItem(i18nString(UIStrings.delete), () => deleteCallback(node), {jslogContext: 'delete'});
  }
  // Runs last and for every row that gets here, even if the grid allows neither editing nor
  // deleting.
  grid.rowContextMenuCallback?.(menu, node);
}
