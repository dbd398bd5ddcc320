import {DataGridNode} from './DataGridNode.ts';
import type {ViewportDataGrid} from './ViewportDataGrid.ts';

/** A row that is in the page only while it is visible. The grid inserts and removes it. */
export class ViewportDataGridNode extends DataGridNode {
  declare dataGrid: ViewportDataGrid | null;
  declare parent: ViewportDataGridNode | null;
  declare children: ViewportDataGridNode[];

  /** Whether the cells must be rebuilt before the row is shown again. */
  stale = false;
  #flatNodes: ViewportDataGridNode[] | null = null;
  #isStriped = false;

  override element(): HTMLElement {
    const existingElement = this.existingElement();
    const element = existingElement ?? this.createElement();
    if (!existingElement || (this.stale && !this.dataGrid?.postponeRefresh(this))) {
      this.createCells(element);
      this.stale = false;
    }
    return element;
  }

  override nodeSelfHeight(): number {
    return this.dataGrid?.measuredRowHeight() ?? super.nodeSelfHeight();
  }

  setStriped(isStriped: boolean): void {
    this.#isStriped = isStriped;
    this.element().classList.toggle('odd', isStriped);
  }

  isStriped(): boolean {
    return this.#isStriped;
  }

  override refresh(): void {
    if (this.attached()) {
      this.stale = true;
    } else {
      this.resetElement();
    }
    this.dataGrid?.rowChanged(this);
  }

  // The rows below it as the user sees them

  /** The visible descendants in order. Returns the same list until something changes. */
  flatChildren(): ViewportDataGridNode[] {
    if (!this.#flatNodes) {
      this.#flatNodes = [];
      collectShown(this.children, this.#flatNodes);
    }
    return this.#flatNodes;
  }

  clearFlatNodes(): void {
    this.#flatNodes = null;
    this.parent?.clearFlatNodes();
  }

  override traverseNextNode(
    skipHidden: boolean,
    stayWithin?: DataGridNode | null,
    dontPopulate?: boolean,
    info?: {depthChange: number},
  ): ViewportDataGridNode | null {
    const step = {depthChange: 0};
    let depthChange = 0;
    let node: ViewportDataGridNode | null = this;
    do {
      node = super.traverseNextNode.call(node, skipHidden, stayWithin, dontPopulate, step) as typeof node;
      depthChange += step.depthChange;
    } while (node && skipHidden && this.dataGrid?.passesFilters(node) === false);
    if (info) {
      info.depthChange = depthChange;
    }
    return node;
  }

  override traversePreviousNode(skipHidden: boolean, dontPopulate?: boolean): ViewportDataGridNode | null {
    let node: ViewportDataGridNode | null = this;
    do {
      node = super.traversePreviousNode.call(node, skipHidden, dontPopulate) as typeof node;
    } while (node && skipHidden && this.dataGrid?.passesFilters(node) === false);
    return node;
  }

  override recalculateSiblings(index: number): void {
    this.clearFlatNodes();
    super.recalculateSiblings(index);
  }

  // Changes of the tree: each leads to an update of the grid

  override insertChild(child: DataGridNode, index: number): void {
    super.insertChild(child, index);
    this.#structureChanged();
  }

  override removeChild(child: DataGridNode): void {
    super.removeChild(child);
    this.#structureChanged();
  }

  /** The row may stay expanded and get new children. */
  override removeChildren(): void {
    const hasChildren = this.hasChildren();
    super.removeChildren();
    this.setHasChildren(hasChildren);
    this.#structureChanged();
  }

  override expand(): void {
    const wasExpanded = this.expanded;
    super.expand();
    if (this.expanded !== wasExpanded) {
      this.dataGrid?.stopScrollingToBottom();
      this.#structureChanged();
    }
  }

  override collapse(): void {
    if (this.expanded && !this.isRoot) {
      super.collapse();
      this.clearFlatNodes();
      this.dataGrid?.scheduleUpdateStructure();
    }
  }

  #structureChanged(): void {
    this.clearFlatNodes();
    if (this.expanded) {
      this.dataGrid?.scheduleUpdateStructure();
    }
  }

  override reveal(): void {
    if (!this.isRoot) {
      this.expandAncestors();
      this.dataGrid?.revealViewportNode(this);
    }
  }

  // The row in the page

  attached(): boolean {
    return Boolean(this.dataGrid && this.existingElement()?.parentElement);
  }

  /** The selected row keeps its element, since it is announced also while it is out of view. */
  releaseElement(): void {
    if (!this.attached() && !this.selected && this.dataGrid?.editingNode !== this) {
      this.resetElement();
    }
  }

  override resetNode(onlyCaches = false): void {
    super.resetNode(onlyCaches);
    if (!onlyCaches) {
      this.resetElement();
    }
  }

  /** Only an update of the grid adds rows to the table. */
  override attach(): void {}

  override detach(): void {
    if (this.attached()) {
      this.existingElement()!.remove();
    }
  }

  unlink(): void {
    this.detach();
    this.resetNode();
  }
}

function collectShown(nodes: readonly ViewportDataGridNode[], result: ViewportDataGridNode[]): void {
  for (const node of nodes) {
    result.push(node);
    if (node.expanded && node.children.length) {
      collectShown(node.children, result);
    }
  }
}
