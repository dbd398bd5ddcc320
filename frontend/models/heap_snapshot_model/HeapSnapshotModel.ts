// The records that pass between the heap snapshot worker and the Memory panel. All are plain data.

/** The distance of the root when there are user roots. What only system roots reach has this plus its depth. */
export const baseSystemDistance = 100_000_000;
/** Distances from here on mean "not reachable". */
export const baseUnreachableDistance = 200_000_000;

export const HeapSnapshotProgressEvent = Object.freeze({Update: 'ProgressUpdate', BrokenSnapshot: 'BrokenSnapshot'});

/** One class in a summary. */
export interface Aggregate {
  count: number;
  /** The smallest distance of its objects. */
  distance: number;
  /** The sum of the self sizes. */
  self: number;
  /** What its objects retain, none of it counted twice. */
  maxRet: number;
  name: string;
  /** Node indexes. They stay in the worker. */
  idxs: Uint32Array;
}

export type AggregateSummary = Omit<Aggregate, 'idxs'>;

/** One class of the base snapshot of a comparison. The lists are parallel and ordered by object id. */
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

/** Line and column count from 1. */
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
  /** The target; of a retainer, the retaining node. */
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

/** A window onto the sorted items of a provider; the end is exclusive. */
export interface ItemsRange<Item extends Node | Edge = Node | Edge> {
  startPosition: number;
  endPosition: number;
  totalLength: number;
  items: Item[];
}

/** Where an object's constructor or function stands. Line and column count from 0. */
export interface Location {
  scriptId: number;
  lineNumber: number;
  columnNumber: number;
}

/** Which objects a summary counts. An id range excludes its lower end and includes its upper. */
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

/** Parallel lists with one entry for each heap sample. Times are in milliseconds. */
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
