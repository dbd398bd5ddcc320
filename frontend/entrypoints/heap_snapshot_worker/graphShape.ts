/*
 * Builds the arrays that the graph analyses share from the flat node and edge lists. Nodes store
 * only how many edges they have, so a running sum gives where each node's edges start. Targets are
 * stored as node indexes and become ordinals.
 */
import type {GraphShape} from './dominators.ts';
import {requiredField, type SnapshotData} from './Profile.ts';

/** Refuses lists that don't fit together, so that the analyses need not check what they read. */
export function readGraphShape({snapshot: {meta}, nodes, edges}: SnapshotData): GraphShape {
  const nodeFieldCount = meta.node_fields.length;
  const edgeFieldsCount = meta.edge_fields.length;
  const nodeCount = nodes.length / nodeFieldCount;
  const edgeCount = edges.length / edgeFieldsCount;
  if (!nodeCount) {
    throw new Error('The snapshot has no nodes');
  }

  const edgeCountOffset = requiredField(meta.node_fields, 'edge_count');
  const firstEdgeIndexes = new Uint32Array(nodeCount + 1);
  let edgeIndex = 0;
  for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
    // With 3 fields per edge, edge counts of 2, 0 and 1 give 0, 6, 6 and the final 9. The extra
    // last entry lets every node's range end at its successor's start.
    firstEdgeIndexes[ordinal] = edgeIndex;
    edgeIndex += nodes.getValue(ordinal * nodeFieldCount + edgeCountOffset) * edgeFieldsCount;
  }
  if (edgeIndex !== edges.length) {
    throw new Error(`The nodes have ${edgeIndex / edgeFieldsCount} edges, the snapshot has ${edgeCount}`);
  }
  firstEdgeIndexes[nodeCount] = edgeIndex;

  const toNodeOffset = requiredField(meta.edge_fields, 'to_node');
  const edgeToNodeOrdinals = new Uint32Array(edgeCount);
  for (let edgeOrdinal = 0; edgeOrdinal < edgeCount; edgeOrdinal++) {
    const nodeIndex = edges.getValue(edgeOrdinal * edgeFieldsCount + toNodeOffset);
    const target = (nodeIndex / nodeFieldCount) >>> 0;
    // Multiplying back exposes an index inside a node: with 7 fields, 15 becomes 2, and 14 is not
    // 15.
    if (target * nodeFieldCount !== nodeIndex || target >= nodeCount) {
      throw new Error(`Invalid toNodeIndex ${nodeIndex}`);
    }
    edgeToNodeOrdinals[edgeOrdinal] = target;
  }
  return {edgeToNodeOrdinals, firstEdgeIndexes, nodeCount, edgeFieldsCount, nodeFieldCount};
}
