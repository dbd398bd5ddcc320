// Views of one node, edge or retainer. A cursor is moved by assigning its index, so one serves for a whole list.
import {Edge, Node} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import type {JSHeapSnapshot} from './JSHeapSnapshot.ts';
import {NodeFlags} from './nodeFlags.ts';
import {displayName} from './objectNames.ts';

/**
 * Reads one node through the snapshot. `nodeIndex` is an offset into the flat node list, while the
 * lookups here take ordinals, so `ordinal()` comes first. The default of -1 points at no node:
 * call `moveTo` before reading.
 */
export class HeapSnapshotNode {
  readonly #snapshot: JSHeapSnapshot;
  nodeIndex: number;

  constructor(snapshot: JSHeapSnapshot, nodeIndex = -1) {
    this.#snapshot = snapshot;
    this.nodeIndex = nodeIndex;
  }

  moveTo(index: number): this {
    this.nodeIndex = index;
    return this;
  }

  ordinal(): number {
    // Exact only for an index at the start of a node. With 7 fields per node, index 21 is ordinal
    // 3, but 22 gives a fraction that matches no array entry.
    return this.nodeIndex / this.#snapshot.nodeFieldCount;
  }

  id(): number {
    return this.#snapshot.nodeId(this.ordinal());
  }

  name(): string {
    return displayName(this.#snapshot, this.ordinal());
  }

  type(): string {
    return this.#snapshot.nodeTypes[this.#snapshot.nodeType(this.ordinal())];
  }

  selfSize(): number {
    return this.#snapshot.selfSize(this.ordinal());
  }

  retainedSize(): number {
    return this.#snapshot.retention.retainedSizes[this.ordinal()];
  }

  distance(): number {
    return this.#snapshot.nodeDistances[this.ordinal()];
  }

  isRoot(): boolean {
    return this.nodeIndex === this.#snapshot.rootNodeIndex;
  }

  /**
   * Copies the current values into a new `Node`, so the result stays valid when the cursor moves
   * on.
   */
  serialize(): Node {
    const {nodeIndex} = this;
    const node = new Node(
      this.id(),
      this.name(),
      this.distance(),
      nodeIndex,
      this.retainedSize(),
      this.selfSize(),
      this.type(),
    );
    const flags = this.#snapshot.flags[this.ordinal()];
    node.canBeQueried = Boolean(flags & NodeFlags.canBeQueried);
    node.detachedDOMTreeNode = Boolean(flags & NodeFlags.detachedDOMTreeNode);
    return node;
  }
}

export class HeapSnapshotEdge {
  protected readonly snapshot: JSHeapSnapshot;
  protected readonly nodeCursor: HeapSnapshotNode;
  edgeIndex = 0;

  constructor(snapshot: JSHeapSnapshot) {
    this.snapshot = snapshot;
    this.nodeCursor = new HeapSnapshotNode(snapshot);
  }

  moveTo(edgeIndex: number): this {
    this.edgeIndex = edgeIndex;
    return this;
  }

  /** The target. The cursor moves with the edge. */
  node(): HeapSnapshotNode {
    // Each call returns the same node cursor, so a later call changes what an earlier result
    // shows. Serialize or read it before moving on.
    return this.nodeCursor.moveTo(this.snapshot.edgeToNodeIndex(this.edgeIndex));
  }

  type(): string {
    return this.snapshot.edgeTypes[this.snapshot.edgeType(this.edgeIndex)];
  }

  isWeak(): boolean {
    return this.snapshot.edgeType(this.edgeIndex) === this.snapshot.edgeWeakType;
  }

  isInvisible(): boolean {
    return this.snapshot.edgeType(this.edgeIndex) === this.snapshot.edgeInvisibleType;
  }

  /** A shortcut whose name begins with a number stands for an element. NaN for all other edges. */
  #shortcutIndex(): number {
    const isShortcut = this.snapshot.edgeType(this.edgeIndex) === this.snapshot.edgeShortcutType;
    // `parseInt` stops at the first character that isn't a digit: '12 / part' gives 12, 'map'
    // gives NaN.
    return isShortcut ? Number.parseInt(this.snapshot.edgeName(this.edgeIndex), 10) : Number.NaN;
  }

  hasStringName(): boolean {
    return !this.snapshot.isIndexedEdge(this.edgeIndex) && Number.isNaN(this.#shortcutIndex());
  }

  name(): string {
    const index = this.#shortcutIndex();
    // Tests for NaN, not for a falsy value, because 0 is a valid element index.
    return Number.isNaN(index) ? this.snapshot.edgeName(this.edgeIndex) : String(index);
  }

  getValueForSorting(_field: string): number {
    throw new Error('Not implemented');
  }

  serialize(): Edge {
    // `node()` is overridden for retainers, so this yields the target for an edge and the
    // retaining node for a retainer.
    return new Edge(this.name(), this.node().serialize(), this.type(), this.edgeIndex);
  }
}

/** An edge seen from its target. It is moved by retainer index, and its node is the retaining one. */
export class HeapSnapshotRetainerEdge extends HeapSnapshotEdge {
  #retainingNodeIndex = 0;

  /**
   * Takes a position in `retainingEdges`, but leaves the real edge index in `edgeIndex`, so the
   * inherited `type()` and `name()` work unchanged. Don't pass `edgeIndex` back in here.
   */
  override moveTo(retainerIndex: number): this {
    const edgeIndex = this.snapshot.retention.retainingEdges[retainerIndex];
    // `edgeSource` gives an ordinal. Multiplying by the field count makes it the node index that
    // the cursor expects.
    this.#retainingNodeIndex = this.snapshot.edgeSource(edgeIndex) * this.snapshot.nodeFieldCount;
    return super.moveTo(edgeIndex);
  }

  override node(): HeapSnapshotNode {
    return this.nodeCursor.moveTo(this.#retainingNodeIndex);
  }

  #distance(): number {
    return this.snapshot.retainersView.retainerDistance(this.edgeIndex, this.node().ordinal());
  }

  override getValueForSorting(field: string): number {
    if (field !== '!edgeDistance') {
      throw new Error('Invalid field name');
    }
    return this.#distance();
  }

  override serialize(): Edge {
    const edge = super.serialize();
    // The inherited method filled in the node's general distance. The retainers view has its own,
    // which depends on the edge as well as the node.
    edge.node.distance = this.#distance();
    edge.node.ignored = this.snapshot.retainersView.isNodeIgnored(this.node().ordinal());
    return edge;
  }
}
