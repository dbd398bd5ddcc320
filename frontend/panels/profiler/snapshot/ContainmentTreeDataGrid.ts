/*
 * Shows references between heap objects as trees, either downwards from the heap's root or from
 * one object to what retains it. Each tree hangs from an unseen root row that is built on a
 * made-up edge, and setRoot swaps that row and disposes of the one before. The rows fetch and sort
 * their own children. In the retainers grid, a new object and a change of the ignored retainers
 * both lead to dataSourceChanged, which rebuilds the tree from the stored node index.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Edge, Node} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {ViewportDataGridNode} from '#ui/legacy/components/data_grid/ViewportDataGridNode.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {EdgeDataGridNode, RetainerDataGridNode} from './HeapObjectDataGridNode.ts';
import {inBackground} from './HeapSnapshotWorkerProxy.ts';
import type {SnapshotProxy} from './proxies.ts';
import {type GridOwner, objectColumns, SnapshotDataGrid} from './SnapshotDataGrid.ts';

const UIStrings = {
  object: 'Object',
  containment: 'Containment',
  heapSnapshotRetainment: 'Retainers of the selected object',
  restoreIgnoredRetainers: 'Restore ignored retainers',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/snapshot/ContainmentTreeDataGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Stands for the node whose edges are the top rows. It is never shown. */
function rootEdge(nodeIndex: number): Edge {
  // Just the node index is real. The root row fetches its edges by it, and rows below compare
  // themselves with it to detect a cycle.
  return new Edge('', new Node(-1, 'root', 0, nodeIndex, 0, 0, ''), '', -1);
}

/** The heap as a tree of references, from its root. Every level is sorted by the worker. */
export class ContainmentTreeDataGrid extends SnapshotDataGrid {
  #root: EdgeDataGridNode | null = null;

  constructor(
    owner: GridOwner,
    displayName = i18nString(UIStrings.containment),
    sortedBy: 'distance' | 'retainedSize' = 'retainedSize',
  ) {
    super(owner, displayName, objectColumns(i18nString(UIStrings.object), sortedBy));
  }

  override async setDataSource(snapshot: SnapshotProxy): Promise<void> {
    this.snapshot = snapshot;
    const root = new EdgeDataGridNode(this, snapshot, rootEdge(snapshot.rootNodeIndex), null);
    this.setRoot(root);
    await root.ensurePopulated();
  }

  protected setRoot(root: EdgeDataGridNode | null): void {
    // Done before the old tree is disposed of, so that the selection doesn't point into it.
    this.selectedNode?.deselect();
    this.#root?.dispose();
    this.#root = root;
    // Without a tree, the grid still gets a root, a plain node that has no rows.
    this.setRootNode(root ?? new ViewportDataGridNode());
    this.scheduleUpdate();
  }

  protected override async sortingChanged(): Promise<void> {
    await this.#root?.sort();
  }
}

/** What holds the selected object, with the closest path to a root opened. */
export class RetainersDataGrid extends ContainmentTreeDataGrid {
  /** For the view's toolbar. It is shown while retainers are ignored. */
  readonly resetRetainersButton = new ToolbarButton(i18nString(UIStrings.restoreIgnoredRetainers), 'clear-list');
  /**
   * Kept so that the tree can be rebuilt for the same object. Null gives an empty grid.
   */
  #nodeIndex: number | null = null;

  constructor(owner: GridOwner) {
    super(owner, i18nString(UIStrings.heapSnapshotRetainment), 'distance');
    this.asWidget().setMinimumSize(50, 21);
    this.resetRetainersButton.setVisible(false);
    this.resetRetainersButton.addEventListener('Click', () => inBackground(this.#restoreIgnored()));
  }

  reset(): void {
    this.#nodeIndex = null;
    this.setRoot(null);
  }

  showRetainersOf(snapshot: SnapshotProxy, nodeIndex: number): Promise<void> {
    this.snapshot = snapshot;
    this.#nodeIndex = nodeIndex;
    return this.dataSourceChanged();
  }

  /** Builds the tree anew, as after the distances have changed. */
  async dataSourceChanged(): Promise<void> {
    const {snapshot} = this;
    if (!snapshot) {
      return;
    }
    const root =
      this.#nodeIndex === null ? null : new RetainerDataGridNode(this, snapshot, rootEdge(this.#nodeIndex), null);
    // Set before the awaits, so that the old tree doesn't stay up while the worker answers.
    this.setRoot(root);
    this.resetRetainersButton.setVisible(await snapshot.areNodesIgnoredInRetainersView());
    // This also populates the root, which is why ensurePopulated isn't called here as it is for
    // containment.
    await root?.expandRetainersChain();
  }

  async #restoreIgnored(): Promise<void> {
    // Must finish first, because the new tree reads its edges and distances from the worker.
    await this.snapshot?.unignoreAllNodesInRetainersView();
    await this.dataSourceChanged();
  }
}
