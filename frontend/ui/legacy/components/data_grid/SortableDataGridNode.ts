/*
 * Keeps the children of a row in the order of the grid's sortingFunction. The search for a place
 * works only if the children are already in that order, so after a change of the function
 * sortChildren has to run first.
 */
import {upperBound} from '#core/platform/ArrayUtilities.ts';
import type {SortableDataGrid} from './SortableDataGrid.ts';
import {ViewportDataGridNode} from './ViewportDataGridNode.ts';

/** A row of a sorted grid. */
export class SortableDataGridNode extends ViewportDataGridNode {
  declare dataGrid: SortableDataGrid | null;
  declare parent: SortableDataGridNode | null;
  declare children: SortableDataGridNode[];

  /** Equal rows keep their order of insertion. */
  insertChildOrdered(node: SortableDataGridNode): void {
    // Outside a grid there is no order, and the row is not inserted.
    if (this.dataGrid) {
      this.insertChild(node, upperBound(this.children, node, this.dataGrid.sortingFunction));
    }
  }

  sortChildren(): void {
    if (!this.dataGrid) {
      return;
    }
    this.dataGrid.sortRows(this.children);
    for (const [index, child] of this.children.entries()) {
      // Sorting moves only the array entries, so the links between siblings are set anew.
      child.previousSibling = this.children[index - 1] ?? null;
      child.nextSibling = this.children[index + 1] ?? null;
      if (child.children.length) {
        child.sortChildren();
      }
    }
    this.clearFlatNodes();
  }
}
