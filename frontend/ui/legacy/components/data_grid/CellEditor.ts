/*
 * Runs the in-place editing of one cell at a time for a grid. An edit begins from a DOM node or a
 * column index, swaps the cell's content for a text editor or a checkbox, and finishes through the
 * grid in a commit or a cancellation. The grid's `editing` and `editingNode` are the shared state:
 * set when an edit starts, cleared when it ends, and read to decide whether a row's refresh has to
 * wait. An edit must end before the move to the next cell, since that move sets the same fields
 * again.
 */
import {isEscKey} from '#core/platform/KeyboardUtilities.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ElementFocusRestorer} from '#ui/legacy/dom/ElementHelpers.ts';
import {Config, InplaceEditor} from '#ui/legacy/editing/InplaceEditor.ts';
import {longTextByCell} from './cellTables.ts';
import type {DataGridImpl} from './DataGrid.ts';
import type {DataGridNode} from './DataGridNode.ts';

/** With "next", the field has lost the focus: the value is stored, and no other cell is edited. */
export type MoveDirection = 'forward' | 'backward' | 'next' | '' | undefined;

/** Edits cells of a grid in place. */
export class CellEditor {
  readonly #grid: DataGridImpl;
  /** The cell's content before the editing. */
  #shownBefore: Node[] = [];
  /** A row whose refresh was postponed because one of its cells is being edited. */
  #staleNode: DataGridNode | null = null;

  constructor(grid: DataGridImpl) {
    this.#grid = grid;
  }

  /** Returns whether the refresh of the row is postponed until its editing ends. */
  postponeRefresh(node: DataGridNode): boolean {
    if (!this.#grid.editing || this.#grid.editingNode !== node) {
      return false;
    }
    this.#staleNode = node;
    return true;
  }

  start(target: Node): void {
    const grid = this.#grid;
    const columnId = grid.columnIdFromNode(target);
    const node = grid.dataGridNodeFromNode(target) ?? grid.creationNode;
    if (!node) {
      return;
    }
    // In the row for new entries, editing begins at the first editable column, whichever cell was
    // hit.
    if (this.#isOwnCreationNode(node)) {
      this.startColumn(node, grid.nextEditableColumn(-1));
    } else if (columnId) {
      this.startColumn(node, grid.indexOfVisibleColumn(columnId));
    }
  }

  startColumn(node: DataGridNode, columnIndex: number): void {
    const grid = this.#grid;
    // An index of -1, which the grid's lookups return for a hidden or missing column, finds no
    // column here, so nothing is edited.
    const column = grid.visibleColumnsArray[columnIndex];
    if (!column) {
      return;
    }
    grid.ensureRowAttached(node);
    node.select();
    const cell = node.existingElement()?.children[columnIndex] as HTMLElement | undefined;
    if (!cell) {
      return;
    }
    grid.editing = true;
    grid.editingNode = node;
    const text = longTextByCell.get(cell) ?? cell.textContent;
    // The list is copied because `childNodes` is live: setting the text on the next line would
    // empty it, and cancelling could not put the old nodes back.
    this.#shownBefore = [...cell.childNodes];
    cell.textContent = text;
    if (column.dataType === 'Boolean') {
      this.#editFlag(cell, Boolean(node.data[column.id]), column.title ?? '');
      return;
    }
    InplaceEditor.startEditing(cell, grid.startEditingConfig(cell));
    // With all of the text selected, the first typed character replaces it.
    cell.getComponentSelection()?.selectAllChildren(cell);
  }

  #editFlag(cell: HTMLElement, checked: boolean, title: string): void {
    const label = CheckboxLabel.create(undefined, checked);
    const {checkboxElement} = label;
    ARIAUtils.setLabel(checkboxElement, title);
    label.style.height = '100%';
    checkboxElement.classList.add('inside-datagrid');
    cell.replaceChildren(label);
    const focus = new ElementFocusRestorer(checkboxElement);

    let hasEnded = false;
    const end = (finish: () => void): void => {
      if (!hasEnded) {
        // Set before the focus is restored, because that can blur the checkbox, and the blur
        // handler would commit a second time with "next".
        hasEnded = true;
        focus.restore();
        finish();
      }
    };
    const commit = (direction: MoveDirection): void =>
      end(() => this.#grid.editingCommitted(cell, checkboxElement.checked, undefined, undefined, direction));
    checkboxElement.addEventListener('change', () => commit('forward'));
    checkboxElement.addEventListener('keydown', event => {
      if (event.key === 'Tab') {
        event.consume(true);
        commit(event.shiftKey ? 'backward' : 'forward');
      } else if (event.key === ' ') {
        event.consume(true);
        // Setting `checked` from a script fires no `change` event, so the space bar toggles
        // without ending the edit, while a click commits at once.
        checkboxElement.checked = !checkboxElement.checked;
      } else if (event.key === 'Enter') {
        event.consume(true);
        commit('forward');
      } else if (isEscKey(event)) {
        event.consume(true);
        end(() => this.#grid.editingCancelled(cell));
      }
    });
    checkboxElement.addEventListener('blur', () => commit('next'));
  }

  configFor(cell: HTMLElement): Config {
    const grid = this.#grid;
    return new Config(
      (_element, newText, oldText, context, direction) =>
        grid.editingCommitted(cell, newText, oldText, context, direction as MoveDirection),
      () => grid.editingCancelled(cell),
    );
  }

  commit(
    cell: Element,
    newValue: string | boolean,
    oldText: string | null | undefined,
    direction: MoveDirection,
  ): void {
    const grid = this.#grid;
    const columnId = grid.columnIdFromNode(cell);
    const node = grid.editingNode;
    if (!columnId) {
      grid.editingCancelled(cell);
      return;
    }
    if (!node) {
      return;
    }
    // For flags, undefined and false count as equal: leaving an unset box unchecked is no change.
    const valueBefore = node.data[columnId];
    // A cell may show something other than its value, so texts are compared with what was shown.
    const isChanged =
      typeof newValue === 'boolean'
        ? newValue !== Boolean(valueBefore)
        : newValue !== (oldText ?? `${valueBefore ?? ''}`);
    // Asked before the commit goes on, because `addCreationNode` clears the mark on this row.
    const isCreation = this.#isOwnCreationNode(node);
    if (isChanged) {
      // Cell and data take the new value before the accessible text, the announcement and the
      // callback, which would otherwise work with the old one.
      grid.setElementContent(cell as HTMLElement, newValue);
      node.data[columnId] = newValue;
      node.updateAccessibleText(cell, columnId);
      grid.announceSelectedGridNode();
      grid.editCallback?.(node, columnId, valueBefore, newValue, direction);
      if (isCreation) {
        grid.addCreationNode(false);
      }
      this.end();
    } else {
      grid.editingCancelled(cell);
    }
    this.#moveOn(node, grid.indexOfVisibleColumn(columnId), direction, isChanged, isCreation);
  }

  cancel(cell: Element): void {
    cell.replaceChildren(...this.#shownBefore);
    this.end();
  }

  end(): void {
    const {element} = this.#grid;
    this.#grid.editing = false;
    this.#grid.editingNode = null;
    if (element.hasFocus()) {
      // A new entry gets another row when it arrives. The cell would take the focus with it.
      element.focus();
    }
    // By then it is known whether another cell of the same row is being edited.
    queueMicrotask(() => this.#refreshStaleNode());
  }

  #refreshStaleNode(): void {
    const node = this.#staleNode;
    // If the next edited cell is in the same row, the row stays stale and waits for the end of
    // that edit.
    if (node && this.#grid.editingNode !== node) {
      this.#staleNode = null;
      node.refresh();
    }
  }

  #moveOn(
    node: DataGridNode,
    columnIndex: number,
    direction: MoveDirection,
    isChanged: boolean,
    isCreation: boolean,
  ): void {
    const grid = this.#grid;
    if (direction !== 'forward' && direction !== 'backward') {
      return;
    }
    const isBackward = direction === 'backward';
    const firstColumn = grid.nextEditableColumn(-1);
    // Tab in the untouched first cell of the new-entry row ends the editing there instead of
    // walking through an empty row.
    if (isCreation && !isBackward && !isChanged && columnIndex === firstColumn) {
      return;
    }
    const nextColumn = grid.nextEditableColumn(columnIndex, isBackward);
    if (nextColumn >= 0) {
      this.startColumn(node, nextColumn);
      return;
    }
    const neighbour = isBackward ? node.traversePreviousNode(true, true) : node.traverseNextNode(true, null, true);
    if (neighbour) {
      // Searching backwards from one past the end finds the last editable column: with columns 0
      // and 2 of three editable, 3 leads to 2.
      const lastColumn = grid.nextEditableColumn(grid.visibleColumnsArray.length, true);
      this.startColumn(neighbour, isBackward ? lastColumn : firstColumn);
    }
  }

  #isOwnCreationNode(node: DataGridNode): boolean {
    // Creation rows that the grid's owner provides itself are edited like ordinary rows.
    return node.isCreationNode && this.#grid.ownsCreationNodes;
  }
}
