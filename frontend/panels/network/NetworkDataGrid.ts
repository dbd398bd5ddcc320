import type {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import {SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import type {ViewportDataGridNode} from '#ui/legacy/components/data_grid/ViewportDataGridNode.ts';
import type {NetworkNode} from './NetworkDataGridNode.ts';

/** Rows that the log's filters hide stay where they are, so that hiding 100,000 of them costs no more than a walk. */
export class NetworkDataGrid extends SortableDataGrid<NetworkNode> {
  #listed: {readonly flatNodes: ViewportDataGridNode[]; readonly nodes: ViewportDataGridNode[]} | null = null;

  override passesFilters(node: DataGridNode): boolean {
    return !(node as NetworkNode).isFilteredOut;
  }

  override filteredNodes(): ViewportDataGridNode[] {
    const flatNodes = this.rootNode().flatChildren();
    if (this.#listed?.flatNodes !== flatNodes) {
      this.#listed = {flatNodes, nodes: flatNodes.filter(node => this.passesFilters(node))};
    }
    return this.#listed.nodes;
  }

  /** Some rows are hidden or shown that weren't before. */
  filteringChanged(): void {
    this.#listed = null;
    this.scheduleUpdateStructure();
  }
}
