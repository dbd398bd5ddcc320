import type {ColumnDescriptor, Parameters} from './DataGrid.ts';
import {type DataGridData, type DataGridNode, textOfValue} from './DataGridNode.ts';
import {SortableDataGridNode} from './SortableDataGridNode.ts';
import {ViewportDataGrid} from './ViewportDataGrid.ts';

export type NodeComparator = (a: SortableDataGridNode, b: SortableDataGridNode) => number;

/** A grid that keeps its rows sorted. On "SortingChanged" its owner calls `sortNodes` with a comparator. */
export class SortableDataGrid<Row extends SortableDataGridNode = SortableDataGridNode> extends ViewportDataGrid<Row> {
  sortingFunction: NodeComparator = SortableDataGrid.TrivialComparator;

  constructor(parameters: Parameters<Row>) {
    super(parameters);
    this.setRootNode(new SortableDataGridNode());
  }

  static TrivialComparator(_a: SortableDataGridNode, _b: SortableDataGridNode): number {
    return 0;
  }

  /** Values that are no numbers come last. */
  static NumericComparator(columnId: string, a: SortableDataGridNode, b: SortableDataGridNode): number {
    const values = [a.data[columnId], b.data[columnId]];
    const [first, second] = values.map(numberOf);
    // Long ids may only differ in digits that numbers don't have.
    return first === second && Math.abs(first) > Number.MAX_SAFE_INTEGER
      ? compare(...(values.map(integerOf) as [bigint, bigint]))
      : Number(Number.isNaN(first)) - Number(Number.isNaN(second)) || compare(first, second);
  }

  /** By code units; empty texts come first. */
  static StringComparator(columnId: string, a: SortableDataGridNode, b: SortableDataGridNode): number {
    return compare(textOfValue(a.data[columnId]), textOfValue(b.data[columnId]));
  }

  static Comparator(
    comparator: NodeComparator,
    reverseMode: boolean,
    a: SortableDataGridNode,
    b: SortableDataGridNode,
  ): number {
    if (a.isCreationNode !== b.isCreationNode) {
      return a.isCreationNode ? 1 : -1;
    }
    return reverseMode ? comparator(b, a) : comparator(a, b);
  }

  /** Creates a table of plain values, given row by row, which sorts itself. */
  static create(
    columnNames: readonly string[],
    values: readonly unknown[],
    displayName: string,
  ): SortableDataGrid | null {
    const count = columnNames.length;
    if (!count) {
      return null;
    }
    const columns: ColumnDescriptor[] = columnNames.map((title, index) => ({id: `${index}`, title, sortable: true}));
    const grid = new SortableDataGrid({displayName, columns});
    for (let start = 0; start < values.length; start += count) {
      const data: DataGridData = Object.fromEntries(values.slice(start, start + count).entries());
      const node = new SortableDataGridNode(data);
      node.selectable = false;
      grid.rootNode().appendChild(node);
    }
    grid.addEventListener('SortingChanged', () => grid.#sortByValues());
    return grid;
  }

  /** Sorts by the selected column, as numbers if all its values are numbers. */
  #sortByValues(): void {
    const columnId = this.sortColumnId();
    if (columnId === null) {
      return;
    }
    const isNumeric = this.rootNode().children.every(
      ({isCreationNode, data}) => isCreationNode || !Number.isNaN(numberOf(data[columnId])),
    );
    const comparator = isNumeric ? SortableDataGrid.NumericComparator : SortableDataGrid.StringComparator;
    this.sortNodes((a, b) => comparator(columnId, a, b), !this.isSortOrderAscending());
  }

  override rootNode(): SortableDataGridNode {
    return super.rootNode() as SortableDataGridNode;
  }

  protected override createCreationNode(data: DataGridData, hasChildren: boolean): DataGridNode {
    const node = new SortableDataGridNode(data, hasChildren);
    node.isCreationNode = true;
    return node;
  }

  /** Inserts a top-level row in the sort order. */
  insertChild(node: SortableDataGridNode): void {
    this.rootNode().insertChildOrdered(node);
  }

  sortNodes(comparator: NodeComparator, reverseMode: boolean): void {
    this.sortingFunction = (a, b) => SortableDataGrid.Comparator(comparator, reverseMode, a, b);
    this.rootNode().sortChildren();
    this.scheduleUpdateStructure();
  }

  /** Sorts rows of one parent in place, as `sortingFunction` orders them. */
  sortRows(rows: SortableDataGridNode[]): void {
    rows.sort(this.sortingFunction);
  }
}

/** A missing value is no number, an empty text is 0. */
function numberOf(value: unknown): number {
  return typeof value === 'number' ? value : Number(value instanceof Node ? value.textContent : (value ?? undefined));
}

/** The integer with all its digits; 0 if it is written in another way. */
function integerOf(value: unknown): bigint {
  const text = textOfValue(value);
  return /^-?\d+$/.test(text) ? BigInt(text) : 0n;
}

function compare<T>(a: T, b: T): number {
  return a < b ? -1 : Number(a > b);
}
