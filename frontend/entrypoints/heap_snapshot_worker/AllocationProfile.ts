/*
 * Sums the allocations of a heap snapshot by function and tells through which callers they came.
 * The constructor reads the functions first, because the trace tree refers to them by position,
 * and then walks that tree from the outermost calls inwards. Nodes with allocations of their own
 * register with their function, which turns their parent chains into a tree of callers on demand.
 * Rows handed out are remembered in one list, so a row id means something only to the profile that
 * issued it.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {
  AllocationNodeCallers,
  AllocationStackFrame,
  SerializedAllocationNode,
} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import type {HeapSnapshot} from './HeapSnapshot.ts';
import type {TraceTree} from './Profile.ts';

/**
 * `count` and `size` come from the trace tree, whereas the live figures are counted from the nodes
 * present in the snapshot.
 */
interface Totals {
  count: number;
  size: number;
  liveCount: number;
  liveSize: number;
}

function createTotals(): Totals {
  return {count: 0, size: 0, liveCount: 0, liveSize: 0};
}

/**
 * Changes `sum` in place, so every holder needs totals of its own from `createTotals`.
 */
function add(sum: Totals, {count, size, liveCount, liveSize}: Totals): void {
  sum.count += count;
  sum.size += size;
  sum.liveCount += liveCount;
  sum.liveSize += liveSize;
}

/** One call path, with what was allocated at its end. */
interface TopDownAllocationNode {
  id: number;
  functionInfo: FunctionAllocationInfo;
  totals: Totals;
  /**
   * The path without its last call, or null at the top level of the trace tree.
   */
  parent: TopDownAllocationNode | null;
}

/** An allocating function or one of its callers, with the allocations that came by way of it. */
class BottomUpAllocationNode {
  readonly functionInfo: FunctionAllocationInfo;
  readonly totals = createTotals();
  readonly traceTopIds: number[] = [];
  /**
   * Keyed by the function object, so paths that share the same callers up to this point merge into
   * one node.
   */
  readonly callers = new Map<FunctionAllocationInfo, BottomUpAllocationNode>();

  constructor(functionInfo: FunctionAllocationInfo) {
    this.functionInfo = functionInfo;
  }
}

class FunctionAllocationInfo {
  readonly frame: AllocationStackFrame;
  readonly totals = createTotals();
  readonly #traceTops: TopDownAllocationNode[] = [];
  #bottomUpRoot: BottomUpAllocationNode | null = null;

  constructor(frame: AllocationStackFrame) {
    this.frame = frame;
  }

  addTraceTopNode(node: TopDownAllocationNode): void {
    // A node without allocations is a mere step on the way to others. It is left out here but
    // still turns up as a caller through `parent`.
    if (node.totals.count) {
      this.#traceTops.push(node);
      add(this.totals, node.totals);
    }
  }

  /** Built when the user first asks for the function's callers. */
  bottomUpRoot(): BottomUpAllocationNode {
    // Kept after the first call, so all trace tops must have been added by then. The profile's
    // constructor sees to that.
    if (!this.#bottomUpRoot) {
      this.#bottomUpRoot = new BottomUpAllocationNode(this);
      for (const top of this.#traceTops) {
        let node = this.#bottomUpRoot;
        // Adds the whole totals of the path to each node along it. If `main` calls `f`, which
        // calls `g`, and `g` allocates 3 objects of 40 bytes in total, then `g`, its caller `f`
        // and the caller `main` below that each gain 3 and 40. The test for a missing caller
        // stands after the adding, as the outermost function would otherwise go without its share.
        for (let caller = top.parent; ; caller = caller.parent) {
          add(node.totals, top.totals);
          node.traceTopIds.push(top.id);
          if (!caller) {
            break;
          }
          node = getWithDefault(node.callers, caller.functionInfo, info => new BottomUpAllocationNode(info));
        }
      }
    }
    return this.#bottomUpRoot;
  }
}

/** Which function allocated what, from the traces of an allocation timeline. */
export class AllocationProfile {
  readonly #functionInfos: FunctionAllocationInfo[] = [];
  readonly #topDownNodes = new Map<number, TopDownAllocationNode>();
  /** What the rows that were handed out stand for. A row's id is its position plus 1. */
  readonly #rows: Array<FunctionAllocationInfo | BottomUpAllocationNode> = [];
  #traceTops: SerializedAllocationNode[] | null = null;

  constructor(snapshot: HeapSnapshot) {
    this.#buildFunctionInfos(snapshot);
    this.#buildTopDownTree(snapshot);
  }

  #buildFunctionInfos({profile, strings}: HeapSnapshot): void {
    const fields = profile.snapshot.meta.trace_function_info_fields;
    const list = profile.trace_function_infos ?? [];
    for (let record = 0; record < list.length; record += fields.length) {
      // Looks up the position by field name, so the order of the fields in the file does not
      // matter.
      const read = (field: string) => list[record + fields.indexOf(field)];
      this.#functionInfos.push(
        new FunctionAllocationInfo({
          functionName: strings[read('name')] ?? '',
          scriptName: strings[read('script_name')] ?? '',
          scriptId: read('script_id'),
          line: read('line'),
          column: read('column'),
        }),
      );
    }
  }

  #buildTopDownTree(snapshot: HeapSnapshot): void {
    // Has to be complete before the walk below, which copies these totals into the tree nodes.
    const liveTotals = new Map<number, Totals>();
    for (let ordinal = 0; ordinal < snapshot.nodeCount; ordinal++) {
      const totals = getWithDefault(liveTotals, snapshot.traceNodeId(ordinal), createTotals);
      totals.liveCount++;
      totals.liveSize += snapshot.selfSize(ordinal);
    }

    const fields = snapshot.profile.snapshot.meta.trace_node_fields;
    const addNodes = (list: TraceTree, parent: TopDownAllocationNode | null) => {
      for (let record = 0; record < list.length; record += fields.length) {
        const read = (field: string) => list[record + fields.indexOf(field)];
        const id = Number(read('id'));
        // The live totals are spread first, so that the zeros they hold for `count` and `size` are
        // overwritten by the traced numbers. A trace id that no snapshot node carries gets live
        // totals of 0.
        const node: TopDownAllocationNode = {
          id,
          functionInfo: this.#functionInfos[Number(read('function_info_index'))],
          totals: {...(liveTotals.get(id) ?? createTotals()), count: Number(read('count')), size: Number(read('size'))},
          parent,
        };
        this.#topDownNodes.set(id, node);
        node.functionInfo.addTraceTopNode(node);
        addNodes(read('children') as TraceTree, node);
      }
    };
    addNodes(snapshot.profile.trace_tree ?? [], null);
  }

  /** The functions that allocated anything, those with the most bytes first. */
  serializeTraceTops(): SerializedAllocationNode[] {
    // Kept so that repeated calls return the same rows and ids instead of registering new ones.
    // Ids are given before sorting and thus follow the order of the functions, not of the sizes.
    // The function at position 0 is reported as having no children.
    this.#traceTops ??= this.#functionInfos
      .filter(info => info.totals.count)
      .map(info => this.#createRow(info, info.frame, info !== this.#functionInfos[0]))
      .sort((a, b) => b.size - a.size);
    return this.#traceTops;
  }

  /**
   * Follows the callers for as long as there is exactly one, then returns the ones where the path
   * forks. If `g` is called only by `f`, and `f` by `a` and `b`, the single callers are `f` and
   * the branching ones `a` and `b`. The latter are empty if the chain ends without a fork. Each
   * call registers new rows, and earlier ids stay valid.
   */
  serializeCallers(rowId: number): AllocationNodeCallers {
    const rowOf = (node: BottomUpAllocationNode) =>
      this.#createRow(node, node.functionInfo.frame, node.callers.size > 0);
    const nodesWithSingleCaller: SerializedAllocationNode[] = [];
    let node = this.#nodeOfRow(rowId);
    while (node.callers.size === 1) {
      [node] = node.callers.values();
      nodesWithSingleCaller.push(rowOf(node));
    }
    return {nodesWithSingleCaller, branchingCallers: [...node.callers.values()].map(rowOf)};
  }

  /** From the allocating function outwards. Empty for an unknown id. */
  serializeAllocationStack(traceNodeId: number): AllocationStackFrame[] {
    const frames: AllocationStackFrame[] = [];
    for (let node = this.#topDownNodes.get(traceNodeId) ?? null; node; node = node.parent) {
      frames.push(node.functionInfo.frame);
    }
    return frames;
  }

  /** The trace nodes whose allocations the row sums. */
  traceIds(rowId: number): number[] {
    return this.#nodeOfRow(rowId).traceTopIds;
  }

  #nodeOfRow(rowId: number): BottomUpAllocationNode {
    // Ids start at 1, so 0 finds nothing and throws like any other unknown id.
    const row = this.#rows[rowId - 1];
    if (!row) {
      throw new Error(`Unknown allocation node ${rowId}`);
    }
    return row instanceof FunctionAllocationInfo ? row.bottomUpRoot() : row;
  }

  #createRow(
    source: FunctionAllocationInfo | BottomUpAllocationNode,
    {functionName: name, ...place}: AllocationStackFrame,
    hasChildren: boolean,
  ): SerializedAllocationNode {
    // `push` returns the new length, which is the position plus 1 and serves as the id. The totals
    // are copied, so they must be final by now.
    return {id: this.#rows.push(source), name, ...place, ...source.totals, hasChildren};
  }
}
