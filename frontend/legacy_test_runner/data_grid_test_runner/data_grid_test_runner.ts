import type {DataGridImpl} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {textOfValue} from '#ui/legacy/components/data_grid/DataGridNode.ts';

export const DataGridTestRunner = {
  /** Each row's visible cells, parted by " | "; child rows are indented. Closed rows are left out. */
  rows(grid: DataGridImpl): string[] {
    const lines: string[] = [];
    const root = grid.rootNode();
    for (let node = root.children[0] ?? null; node; node = node.traverseNextNode(true, root, true)!) {
      const cells = grid.visibleColumnsArray.map(({id}) => textOfValue(node.data[id]));
      lines.push('  '.repeat(node.depth) + cells.join(' | '));
    }
    return lines;
  },
};
