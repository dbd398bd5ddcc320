/*
 * Builds the texts that screen readers get for a grid and passes them to `ARIAUtils.alert`. One
 * function announces the selected row, another describes the grid as a whole, and a third turns
 * the rendered cells of a row into text. Rows without an element are not read out.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {DataGridImpl} from './DataGrid.ts';
import type {DataGridNode} from './DataGridNode.ts';

const UIStrings = {
  expanded: 'expanded',
  collapsed: 'collapsed',
  sRowS: '{PH1} Row {PH2}',
  rowsS: 'Rows: {PH1}',
  sSUseTheUpAndDownArrowKeysTo:
    '{PH1} {PH2}, use the up and down arrow keys to navigate and interact with the rows of the table; Use browse mode to read cell by cell.',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/data_grid/DataGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

function stateOf(node: DataGridNode): string {
  // A row without children can't be expanded, so callers must cope with an empty state.
  if (!node.hasChildren()) {
    return '';
  }
  return i18nString(node.expanded ? UIStrings.expanded : UIStrings.collapsed);
}

/**
 * Announces rows to screen readers when they are selected, expanded or collapsed, while the grid itself has the focus.
 */
export function announceSelectedRow(grid: DataGridImpl): void {
  const node = grid.selectedNode;
  // While a cell or an editor inside the grid has the focus, nothing is announced.
  if (node?.existingElement() && deepActiveElement(document) === grid.element) {
    const state = stateOf(node);
    ARIAUtils.alert(state ? `${node.nodeAccessibleText}, ${state}` : node.nodeAccessibleText);
  }
}

export function announceGrid(grid: DataGridImpl): void {
  const node = grid.selectedNode;
  if (node?.existingElement()) {
    const row = i18nString(UIStrings.sRowS, {PH1: grid.displayName, PH2: stateOf(node)});
    ARIAUtils.alert(`${row} ${node.nodeAccessibleText}`);
  } else {
    // A `ViewportDataGrid` counts only the rows that pass its filters here.
    const rows = i18nString(UIStrings.rowsS, {PH1: grid.getNumberOfRows()});
    ARIAUtils.alert(i18nString(UIStrings.sSUseTheUpAndDownArrowKeysTo, {PH1: grid.displayName, PH2: rows}));
  }
}

export function textOfCells(node: DataGridNode): string {
  const texts: string[] = [];
  for (const cell of node.existingElement()?.children ?? []) {
    // The corner cell ends the row's data, so nothing from it onwards is read.
    if (cell.classList.contains('corner')) {
      break;
    }
    // The column id is taken from the class name: `name-column` gives `name`. Cutting at the last
    // `-column` keeps ids that contain this text themselves.
    const className = [...cell.classList].find(name => name.includes('-column'));
    const column = className && node.dataGrid?.columns[className.slice(0, className.lastIndexOf('-column'))];
    // Cells of unknown columns are skipped. The others give a text like `Name: a, Size: 3`.
    if (column) {
      texts.push(`${column.title ?? ''}: ${node.cellAccessibleTextMap.get(column.id) ?? cell.textContent}`);
    }
  }
  return texts.join(', ');
}
