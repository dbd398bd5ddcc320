// The data that the heap snapshot worker and the Memory panel exchange. All of it consists of plain objects.

/**
 * The distance of the root if there are user roots. Objects that can be reached only from system roots have this value
 * plus their depth.
 */
export const baseSystemDistance = 100_000_000;
/** Objects with this distance or more can't be reached. */
export const baseUnreachableDistance = 200_000_000;

export const HeapSnapshotProgressEvent = Object.freeze({Update: 'ProgressUpdate', BrokenSnapshot: 'BrokenSnapshot'});

/** One class in a summary. */
export interface Aggregate {
  count: number;
  /** The smallest distance of its objects. */
  distance: number;
  /** The sum of the self sizes. */
  self: number;
  /** The memory retained by its objects, without counting anything twice. */
  maxRet: number;
  name: string;
  /** Node indexes. They aren't sent to the page. */
  idxs: Uint32Array;
}

export type AggregateSummary = Omit<Aggregate, 'idxs'>;

/** One class in the base snapshot of a comparison. The lists are parallel and sorted by object id. */
export interface AggregateForDiff {
  name: string;
  indexes: Uint32Array;
  ids: Uint32Array;
  selfSizes: Uint32Array;
}

export interface Diff {
  name: string;
  addedCount: number;
  removedCount: number;
  addedSize: number;
  removedSize: number;
  /** Node indexes in the base snapshot. */
  deletedIndexes: Uint32Array;
  addedIndexes: Uint32Array;
  countDelta: number;
  sizeDelta: number;
}

export type DiffForClass = Diff;

export interface SerializedAllocationNode {
  id: number;
  name: string;
  scriptName: string;
  scriptId: number;
  line: number;
  column: number;
  count: number;
  size: number;
  liveCount: number;
  liveSize: number;
  hasChildren: boolean;
}

export interface AllocationNodeCallers {
  nodesWithSingleCaller: SerializedAllocationNode[];
  branchingCallers: SerializedAllocationNode[];
}

/** Lines and columns start at 1. */
export interface AllocationStackFrame {
  functionName: string;
  scriptName: string;
  scriptId: number;
  line: number;
  column: number;
}

export type SortField = 'name' | 'id' | 'distance' | 'selfSize' | 'retainedSize' | '!edgeName' | '!edgeDistance';

/** A sort order with two keys. */
export interface ComparatorConfig<Field extends string = SortField> {
  fieldName1: Field;
  ascending1: boolean;
  fieldName2: Field;
  ascending2: boolean;
}

export function comparatorConfig<Field extends string = SortField>(
  fieldName1: Field,
  ascending1: boolean,
  fieldName2: Field,
  ascending2: boolean,
): ComparatorConfig<Field> {
  return {fieldName1, ascending1, fieldName2, ascending2};
}

export class Node {
  id: number;
  name: string;
  distance: number;
  nodeIndex: number;
  retainedSize: number;
  selfSize: number;
  type: string;
  canBeQueried = false;
  detachedDOMTreeNode = false;
  isAddedNotRemoved: boolean | null = null;
  ignored = false;

  constructor(
    id: number,
    name: string,
    distance: number,
    nodeIndex: number,
    retainedSize: number,
    selfSize: number,
    type: string,
  ) {
    this.id = id;
    this.name = name;
    this.distance = distance;
    this.nodeIndex = nodeIndex;
    this.retainedSize = retainedSize;
    this.selfSize = selfSize;
    this.type = type;
  }
}

export class Edge {
  name: string;
  /** The node at the end of the edge. For retainers, the retaining node. */
  node: Node;
  type: string;
  edgeIndex: number;
  isAddedNotRemoved: boolean | null = null;

  constructor(name: string, node: Node, type: string, edgeIndex: number) {
    this.name = name;
    this.node = node;
    this.type = type;
    this.edgeIndex = edgeIndex;
  }
}

/** A range of the sorted items of a provider. The end is exclusive. */
export interface ItemsRange<Item extends Node | Edge = Node | Edge> {
  startPosition: number;
  endPosition: number;
  totalLength: number;
  items: Item[];
}

/** The position of a function, or of an object's constructor. Lines and columns start at 0. */
export interface Location {
  scriptId: number;
  lineNumber: number;
  columnNumber: number;
}

/** Selects the objects in a summary. The lower end of an id range is exclusive, the upper end inclusive. */
export interface NodeFilter {
  minNodeId?: number;
  maxNodeId?: number;
  allocationNodeId?: number;
  filterName?: string;
}

export function nodeFiltersEqual(a: NodeFilter, b: NodeFilter): boolean {
  return (
    a.minNodeId === b.minNodeId &&
    a.maxNodeId === b.maxNodeId &&
    a.allocationNodeId === b.allocationNodeId &&
    a.filterName === b.filterName
  );
}

/** Parallel lists with an entry for each heap sample. Times are in milliseconds. */
export interface Samples {
  timestamps: number[];
  lastAssignedIds: number[];
  sizes: number[];
}

export interface SearchConfig {
  query: string;
  caseSensitive: boolean;
  isRegex: boolean;
  shouldJump: boolean;
  jumpBackward: boolean;
}

export interface StaticData {
  nodeCount: number;
  rootNodeIndex: number;
  totalSize: number;
  maxJSObjectId: number;
}

/** In bytes. */
export interface Statistics {
  total: number;
  native: {total: number; typedArrays: number};
  v8heap: {total: number; code: number; jsArrays: number; strings: number; system: number};
}

export interface WorkerCommand {
  callId: number;
  disposition: 'createLoader' | 'dispose' | 'getter' | 'factory' | 'method' | 'setupForSecondaryInit';
  objectId: number | string;
  newObjectId?: number;
  methodName?: string;
  methodArguments?: unknown[];
}

export interface WorkerReply {
  callId: number;
  result: unknown;
  error?: string;
  errorCallStack?: string;
  errorMethodName?: string;
}

export interface WorkerEvent {
  eventName: string;
  data: string;
}
