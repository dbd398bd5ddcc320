import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {DataGridImpl} from './DataGrid.ts';
import type {DataGridNode} from './DataGridNode.ts';

interface KeyAnswer {
  /** The row to select. */
  target?: DataGridNode | null;
  handled?: boolean;
}

/** Handles the keys that select, expand, collapse, edit and delete rows. */
export function handleKey(grid: DataGridImpl, event: KeyboardEvent): void {
  const selected = grid.selectedNode;
  const row = selected?.existingElement();
  if (row && row.tabIndex < 0) {
    // The row itself has no focus and gets no key events.
    VisualLogging.logKeyDown(row, event);
  }
  if (event.shiftKey || event.ctrlKey || event.metaKey || grid.editing || isEditing()) {
    return;
  }
  const {target, handled} = selected ? answerWithSelection(grid, selected, event) : answerWithoutSelection(grid, event);
  if (target) {
    // The selection is only announced if its row has an element, and one that was out of view may have none yet.
    target.element();
    target.revealAndSelect();
  }
  if (target || handled) {
    if (!grid.element.hasFocus()) {
      grid.element.focus();
    }
    event.consume(true);
  }
}

function answerWithSelection(grid: DataGridImpl, selected: DataGridNode, event: KeyboardEvent): KeyAnswer {
  switch (event.key) {
    case 'ArrowUp':
      return {target: event.altKey ? null : selectableFrom(grid, previousRow(selected), previousRow)};
    case 'ArrowDown':
      return {target: event.altKey ? null : selectableFrom(grid, nextRow(selected), nextRow)};
    case 'ArrowLeft':
      return close(selected, event.altKey);
    case 'ArrowRight':
      return grid.expandNodesWhenArrowing ? open(selected, event.altKey) : {};
    case 'Backspace':
    case 'Delete':
      if (!grid.deleteCallback) {
        return {};
      }
      // A cell that was clicked goes with its row, and would take the focus with it.
      grid.element.focus();
      grid.deleteCallback(selected);
      return {handled: true};
    case 'Enter':
      if (grid.editCallback) {
        grid.startEditingColumnOfDataGridNode(selected, grid.nextEditableColumn(-1));
        return {handled: true};
      }
      grid.dispatchEventToListeners('OpenedNode', selected);
      return {};
    default:
      return {};
  }
}

function close(node: DataGridNode, recursively: boolean): KeyAnswer {
  if (node.expanded) {
    if (recursively) {
      node.collapseRecursively();
    } else {
      node.collapse();
    }
    return {handled: true};
  }
  const {parent} = node;
  if (!parent || parent.isRoot) {
    return {};
  }
  if (parent.selectable) {
    return {target: parent};
  }
  parent.collapse();
  return {handled: true};
}

function open(node: DataGridNode, recursively: boolean): KeyAnswer {
  if (!node.revealed) {
    node.reveal();
    return {handled: true};
  }
  if (!node.hasChildren()) {
    return {};
  }
  if (node.expanded) {
    return {target: node.children[0], handled: true};
  }
  if (recursively) {
    node.expandRecursively();
  } else {
    node.expand();
  }
  return {handled: true};
}

function answerWithoutSelection(grid: DataGridImpl, event: KeyboardEvent): KeyAnswer {
  if (event.altKey) {
    return {};
  }
  if (event.key === 'ArrowDown') {
    return {target: selectableFrom(grid, nextRow(grid.rootNode()), nextRow)};
  }
  if (event.key === 'ArrowUp') {
    let last: DataGridNode | undefined = grid.rootNode();
    while (last?.expanded && last.children.length) {
      last = last.children.at(-1);
    }
    return {target: last?.isRoot ? null : selectableFrom(grid, last ?? null, previousRow)};
  }
  return {};
}

const nextRow = (node: DataGridNode): DataGridNode | null => node.traverseNextNode(true);
const previousRow = (node: DataGridNode): DataGridNode | null => node.traversePreviousNode(true);

/** The first selectable row from here on, in this direction. */
function selectableFrom(
  grid: DataGridImpl,
  start: DataGridNode | null,
  step: (node: DataGridNode) => DataGridNode | null,
): DataGridNode | null {
  let node = start;
  while (node && !(node.selectable && grid.passesFilters(node))) {
    node = step(node);
  }
  return node;
}

/** The row to select when this row and its descendants are removed. */
export function successorOfRemoved(grid: DataGridImpl, removed: DataGridNode): DataGridNode | null {
  let ancestor: DataGridNode | null = removed;
  while (ancestor && !ancestor.nextSibling) {
    ancestor = ancestor.parent;
  }
  const successor = ancestor && selectableFrom(grid, ancestor.nextSibling, nextRow);
  return successor && !successor.isCreationNode ? successor : selectableFrom(grid, previousRow(removed), previousRow);
}
