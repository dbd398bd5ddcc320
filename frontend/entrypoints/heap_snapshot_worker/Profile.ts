import type {BigUint32Array} from '#core/platform/TypedArrayUtilities.ts';

/** Describes the flat lists of a snapshot file. The position of a field is found by its name. */
export interface SnapshotMeta {
  node_fields: string[];
  node_types: Array<string | string[]>;
  edge_fields: string[];
  edge_types: Array<string | string[]>;
  trace_function_info_fields: string[];
  trace_node_fields: string[];
  sample_fields?: string[];
  location_fields?: string[];
}

export interface SnapshotInfo {
  meta: SnapshotMeta;
  node_count: number;
  edge_count: number;
  trace_function_count?: number;
  extra_native_bytes?: number;
}

/** The fields of trace nodes, one node after the other. The "children" field is such a list again. */
export type TraceTree = Array<number | TraceTree>;

/** The first part of a snapshot file. */
export interface SnapshotData {
  snapshot: SnapshotInfo;
  nodes: BigUint32Array;
  edges: BigUint32Array;
}

/** A parsed snapshot file. */
export interface Profile extends SnapshotData {
  /** The edges of node k lie from entry k up to entry k + 1. */
  firstEdgeIndexes: Uint32Array;
  trace_function_infos?: Uint32Array;
  trace_tree?: TraceTree;
  samples?: Uint32Array;
  locations: Uint32Array;
  strings: string[];
}

export function requiredField(fields: string[], name: string): number {
  const offset = fields.indexOf(name);
  if (offset < 0) {
    throw new Error(`The snapshot has no field "${name}"`);
  }
  return offset;
}
