// Retainers, dominators and retained sizes. These run in the second worker and read nothing but their arguments.
import type {BitVector} from '#core/platform/TypedArrayUtilities.ts';
import {release} from './release.ts';

export interface GraphShape {
  /** By edge ordinal. */
  edgeToNodeOrdinals: Uint32Array;
  firstEdgeIndexes: Uint32Array;
  nodeCount: number;
  edgeFieldsCount: number;
  nodeFieldCount: number;
}

/** The retainers of node k lie from `firstRetainerIndex[k]` up to the next entry, in reverse edge order. */
export interface Retainers {
  firstRetainerIndex: Uint32Array;
  /** Edge indexes. Which node an edge leaves follows from `firstEdgeIndexes`. */
  retainingEdges: Uint32Array;
}

export interface Dominators {
  /** The ordinal of each node's immediate dominator. The root is its own. */
  dominatorsTree: Uint32Array;
  retainedSizes: Float64Array;
}

export interface DominatedNodes {
  firstDominatedNodeIndex: Uint32Array;
  /** Node indexes. */
  dominatedNodes: Uint32Array;
}

export type Retention = Retainers & Dominators & DominatedNodes;

/** Lines of text, and node indexes that the first worker turns into names. */
export type ProblemReport = Array<string | number>;

export interface DominatorInput extends GraphShape, Retainers {
  rootNodeOrdinal: number;
  /** Nodes that the root holds without an edge to them. */
  impliedRoots: readonly number[];
  essentialEdges: BitVector;
  weakEdges: BitVector;
  reportProblem(report: ProblemReport): void;
}

const MAX_REPORT_ENTRIES = 101;

/** Turns counts into the ends of their ranges. Filling each range from its end then leaves the starts. */
function accumulate(counts: Uint32Array): void {
  for (let i = 1; i < counts.length; i++) {
    counts[i] += counts[i - 1];
  }
}

export function buildRetainers(graph: GraphShape): Retainers {
  const {edgeToNodeOrdinals, firstEdgeIndexes, nodeCount, edgeFieldsCount} = graph;
  const edgeCount = edgeToNodeOrdinals.length;
  const firstRetainerIndex = new Uint32Array(nodeCount + 1);
  const retainingEdges = new Uint32Array(edgeCount);
  for (let edgeOrdinal = 0; edgeOrdinal < edgeCount; edgeOrdinal++) {
    firstRetainerIndex[edgeToNodeOrdinals[edgeOrdinal]]++;
  }
  accumulate(firstRetainerIndex);
  const end = firstEdgeIndexes[nodeCount];
  for (let edge = 0, edgeOrdinal = 0; edge < end; edge += edgeFieldsCount) {
    retainingEdges[--firstRetainerIndex[edgeToNodeOrdinals[edgeOrdinal++]]] = edge;
  }
  return {firstRetainerIndex, retainingEdges};
}

/** Gives each edge the ordinal of its source in place of its target. A second list would take much memory. */
function turnIntoSources({edgeToNodeOrdinals, firstEdgeIndexes, nodeCount, edgeFieldsCount}: GraphShape): Uint32Array {
  for (let ordinal = 0, edgeOrdinal = 0; ordinal < nodeCount; ordinal++) {
    for (const end = firstEdgeIndexes[ordinal + 1] / edgeFieldsCount; edgeOrdinal < end; edgeOrdinal++) {
      edgeToNodeOrdinals[edgeOrdinal] = ordinal;
    }
  }
  return edgeToNodeOrdinals;
}

/** Also true for a node without any retainer. */
function hasOnlyWeakRetainers(input: DominatorInput, ordinal: number): boolean {
  const {firstRetainerIndex, retainingEdges, weakEdges, edgeFieldsCount} = input;
  return retainingEdges
    .subarray(firstRetainerIndex[ordinal], firstRetainerIndex[ordinal + 1])
    .every(edge => weakEdges.getBit(edge / edgeFieldsCount));
}

/** A depth-first spanning tree. Vertices are ordinals plus 1, so that 0 means none; numbers count from 1 too. */
interface SpanningTree {
  parent: Uint32Array;
  numberOfVertex: Uint32Array;
  vertexOfNumber: Uint32Array;
  /** Vertices with greater numbers were hung under the root without following their edges. */
  lastWalkedNumber: number;
}

function numberVertices(input: DominatorInput): SpanningTree {
  const {nodeCount, firstEdgeIndexes, edgeToNodeOrdinals, edgeFieldsCount, nodeFieldCount, essentialEdges} = input;
  const root = input.rootNodeOrdinal + 1;
  const parent = new Uint32Array(nodeCount + 1);
  const numberOfVertex = new Uint32Array(nodeCount + 1);
  const vertexOfNumber = new Uint32Array(nodeCount + 1);
  const nextEdge = new Uint32Array(nodeCount + 1);
  let count = 0;

  const enter = (vertex: number, from: number) => {
    parent[vertex] = from;
    numberOfVertex[vertex] = ++count;
    vertexOfNumber[count] = vertex;
    nextEdge[vertex] = firstEdgeIndexes[vertex - 1] / edgeFieldsCount;
  };
  // The parent links serve as the stack: chains can be as long as the graph is large.
  const walk = (start: number, from: number) => {
    enter(start, from);
    for (let current = start; current !== from; ) {
      const end = firstEdgeIndexes[current] / edgeFieldsCount;
      let edge = nextEdge[current];
      while (edge < end && (!essentialEdges.getBit(edge) || numberOfVertex[edgeToNodeOrdinals[edge] + 1])) {
        edge++;
      }
      nextEdge[current] = edge;
      if (edge < end) {
        const child = edgeToNodeOrdinals[edge] + 1;
        enter(child, current);
        current = child;
      } else {
        current = parent[current];
      }
    }
  };
  const adoptUnreached = (report: ProblemReport, adopt: (vertex: number) => boolean) => {
    for (let vertex = 1; vertex <= nodeCount; vertex++) {
      if (!numberOfVertex[vertex] && adopt(vertex) && report.length < MAX_REPORT_ENTRIES) {
        report.push((vertex - 1) * nodeFieldCount);
      }
    }
    input.reportProblem(report);
  };

  walk(root, 0);
  for (const ordinal of input.impliedRoots) {
    if (!numberOfVertex[ordinal + 1]) {
      walk(ordinal + 1, root);
    }
  }
  if (count < nodeCount) {
    const heading = `Heap snapshot: ${nodeCount - count} nodes are unreachable from the root.`;
    adoptUnreached([heading, 'The following nodes have only weak retainers:'], vertex => {
      const isOrphan = hasOnlyWeakRetainers(input, vertex - 1);
      if (isOrphan) {
        walk(vertex, root);
      }
      return isOrphan;
    });
  }
  const lastWalkedNumber = count;
  if (count < nodeCount) {
    adoptUnreached([`Heap snapshot: Still found ${nodeCount - count} unreachable nodes:`], vertex => {
      enter(vertex, root);
      return true;
    });
  }
  release(nextEdge);
  return {parent, numberOfVertex, vertexOfNumber, lastWalkedNumber};
}

/** The immediate dominator of each vertex, by the method of Lengauer and Tarjan with path compression. */
function findDominators(input: DominatorInput, tree: SpanningTree, edgeSources: Uint32Array): Uint32Array {
  const {nodeCount, firstRetainerIndex, retainingEdges, essentialEdges, edgeFieldsCount} = input;
  // The parent of a vertex is its first ancestor in the forest, so both share an array.
  const {parent: ancestor, vertexOfNumber, numberOfVertex: semi, lastWalkedNumber} = tree;
  const root = input.rootNodeOrdinal + 1;
  /** 0 until the vertex is linked to its ancestor. */
  const label = new Uint32Array(nodeCount + 1);
  const bucketHead = new Uint32Array(nodeCount + 1);
  // While a vertex waits in a bucket, its entry links to the next one there.
  const dom = new Uint32Array(nodeCount + 1);
  const chain: number[] = [];
  const heldByRoot = new Set(input.impliedRoots);

  const evaluate = (vertex: number): number => {
    if (!label[vertex]) {
      return vertex;
    }
    for (let link = vertex; label[ancestor[link]]; link = ancestor[link]) {
      chain.push(link);
    }
    while (chain.length) {
      const link = chain.pop() as number;
      const above = ancestor[link];
      if (semi[label[above]] < semi[label[link]]) {
        label[link] = label[above];
      }
      ancestor[link] = ancestor[above];
    }
    return label[vertex];
  };

  for (let number = nodeCount; number > 1; number--) {
    const vertex = vertexOfNumber[number];
    let isRetained = false;
    for (let retainer = firstRetainerIndex[vertex - 1], end = firstRetainerIndex[vertex]; retainer < end; retainer++) {
      const edge = (retainingEdges[retainer] / edgeFieldsCount) >>> 0;
      if (essentialEdges.getBit(edge)) {
        isRetained = true;
        const candidate = semi[evaluate(edgeSources[edge] + 1)];
        if (candidate < semi[vertex]) {
          semi[vertex] = candidate;
        }
      }
    }
    if (!isRetained || heldByRoot.has(vertex - 1)) {
      semi[vertex] = semi[root];
    }
    const above = ancestor[vertex];
    label[vertex] = vertex;
    if (number > lastWalkedNumber) {
      dom[vertex] = root;
      continue;
    }
    const semidominator = vertexOfNumber[semi[vertex]];
    dom[vertex] = bucketHead[semidominator];
    bucketHead[semidominator] = vertex;
    for (let waiting = bucketHead[above]; waiting; ) {
      const next = dom[waiting];
      const lowest = evaluate(waiting);
      dom[waiting] = semi[lowest] < semi[waiting] ? lowest : above;
      waiting = next;
    }
    bucketHead[above] = 0;
  }

  dom[root] = root;
  for (let number = 2; number <= lastWalkedNumber; number++) {
    const vertex = vertexOfNumber[number];
    if (dom[vertex] !== vertexOfNumber[semi[vertex]]) {
      dom[vertex] = dom[dom[vertex]];
    }
  }
  release(label, bucketHead);
  return dom;
}

/** Overwrites the arrays that it is given. The self sizes are needed last, so they may arrive later. */
export async function calculateDominatorsAndRetainedSizes(
  input: DominatorInput,
  selfSizes: Promise<Uint32Array>,
): Promise<Dominators> {
  const {nodeCount} = input;
  const tree = numberVertices(input);
  const edgeSources = turnIntoSources(input);
  release(input.firstEdgeIndexes);
  const dom = findDominators(input, tree, edgeSources);
  release(tree.parent, tree.numberOfVertex, edgeSources);
  const dominatorsTree = dom.subarray(1).map(vertex => vertex - 1);
  release(dom);

  const retainedSizes = new Float64Array(await selfSizes);
  // A dominator has a smaller number than what it dominates, so each size is complete when it is passed on.
  for (let number = nodeCount; number > 1; number--) {
    const ordinal = tree.vertexOfNumber[number] - 1;
    retainedSizes[dominatorsTree[ordinal]] += retainedSizes[ordinal];
  }
  release(tree.vertexOfNumber, await selfSizes);
  return {dominatorsTree, retainedSizes};
}

export function buildDominatedNodes(
  nodeCount: number,
  dominatorsTree: Uint32Array,
  rootNodeOrdinal: number,
  nodeFieldCount: number,
): DominatedNodes {
  if (rootNodeOrdinal !== 0 && rootNodeOrdinal !== nodeCount - 1) {
    throw new Error('Root node is expected to be either first or last');
  }
  const first = rootNodeOrdinal === 0 ? 1 : 0;
  const end = first + nodeCount - 1;
  const firstDominatedNodeIndex = new Uint32Array(nodeCount + 1);
  const dominatedNodes = new Uint32Array(nodeCount - 1);
  for (let ordinal = first; ordinal < end; ordinal++) {
    firstDominatedNodeIndex[dominatorsTree[ordinal]]++;
  }
  accumulate(firstDominatedNodeIndex);
  for (let ordinal = first; ordinal < end; ordinal++) {
    dominatedNodes[--firstDominatedNodeIndex[dominatorsTree[ordinal]]] = ordinal * nodeFieldCount;
  }
  return {firstDominatedNodeIndex, dominatedNodes};
}
