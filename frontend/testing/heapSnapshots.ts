/** An edge of a described heap: `[type, name or index, key of the target]`. */
export type EdgeDescription = readonly [type: string, nameOrIndex: string | number, target: string];

/**
 * The node's own key in the heap is what edges refer to; `name` only changes the text in the file.
 */
export interface NodeDescription {
  /** "object" unless given. */
  type?: string;
  /** The node's key unless given. */
  name?: string;
  /** Counts 1, 3, 5 … unless given. */
  id?: number;
  /**
   * This and the numbers below are written as 0 when left out, except the location, which then
   * gets no entry.
   */
  size?: number;
  detachedness?: number;
  traceNodeId?: number;
  location?: readonly [scriptId: number, line: number, column: number];
  /** A plain key stands for a property edge of that name. */
  edges?: ReadonlyArray<string | EdgeDescription>;
}

/**
 * Parts of the file that are not derived from the nodes. Lists left out are written as empty ones.
 */
export interface HeapExtras {
  /** Names of functions. */
  functions?: string[];
  traceTree?: unknown[];
  samples?: number[];
  extraNativeBytes?: number;
}

/**
 * The file stores a type as its position in this list, so "object" is 3. The list is written
 * along, and a type must be in it.
 */
const NODE_TYPES =
  'hidden,array,string,object,code,closure,regexp,number,native,synthetic,concatenated string,sliced string'.split(',');
const EDGE_TYPES = ['context', 'element', 'property', 'internal', 'hidden', 'shortcut', 'weak'];
/**
 * The order must match the two pushes in `snapshotText`, and the length is the step from one node
 * to the next.
 */
const NODE_FIELDS = ['type', 'name', 'id', 'self_size', 'edge_count', 'trace_node_id', 'detachedness'];

/** The file of a heap with these nodes, of which the first is the root. */
export function snapshotText(heap: Record<string, NodeDescription>, extras: HeapExtras = {}): string {
  // Keys keep the order in which they were written, except that keys such as "7" come first, by
  // number. A root among those needs the lowest number.
  const keys = Object.keys(heap);
  // Edges point to a position in the flat array, not to a node's number: with seven fields the
  // third node is at 14. All are computed first, since edges may lead forward.
  const nodeIndexes = new Map(keys.map((key, ordinal) => [key, ordinal * NODE_FIELDS.length]));
  const strings = new Map<string, number>();
  // A new text gets the size before it was added: the first is stored as 0, and the size of 1 less
  // 1 returns the same.
  const intern = (text: string) => strings.get(text) ?? strings.set(text, strings.size).size - 1;
  const nodes: number[] = [];
  const edges: number[] = [];
  const locations: number[] = [];
  for (const [ordinal, key] of keys.entries()) {
    // The first node becomes "synthetic" with id 1, the third an "object" with id 5.
    const {type = ordinal ? 'object' : 'synthetic', name = key, id = 2 * ordinal + 1, size = 0, ...rest} = heap[key];
    if (rest.location) {
      // Must come before the pushes, while the length is still this node's own index.
      locations.push(nodes.length, ...rest.location);
    }
    nodes.push(NODE_TYPES.indexOf(type), intern(name), id, size, rest.edges?.length ?? 0);
    nodes.push(rest.traceNodeId ?? 0, rest.detachedness ?? 0);
    for (const edge of rest.edges ?? []) {
      // "b" is short for `['property', 'b', 'b']`.
      const [edgeType, edgeName, target] = typeof edge === 'string' ? ['property', edge, edge] : edge;
      const nameOrIndex = typeof edgeName === 'number' ? edgeName : intern(edgeName);
      edges.push(EDGE_TYPES.indexOf(edgeType), nameOrIndex, nodeIndexes.get(target) as number);
    }
  }
  const functions = extras.functions ?? [];
  // Must run before the strings are written, as it may add some.
  const functionInfos = functions.flatMap((name, index) => [intern(name), intern('app.js'), 7, index + 1, 1]);
  return JSON.stringify({
    snapshot: {
      meta: {
        node_fields: NODE_FIELDS,
        node_types: [NODE_TYPES],
        edge_fields: ['type', 'name_or_index', 'to_node'],
        edge_types: [EDGE_TYPES],
        trace_function_info_fields: ['name', 'script_name', 'script_id', 'line', 'column'],
        trace_node_fields: ['id', 'function_info_index', 'count', 'size', 'children'],
        sample_fields: ['timestamp_us', 'last_assigned_id'],
        location_fields: ['object_index', 'script_id', 'line', 'column'],
      },
      node_count: keys.length,
      edge_count: edges.length / 3,
      trace_function_count: functions.length,
      extra_native_bytes: extras.extraNativeBytes,
    },
    nodes,
    edges,
    trace_function_infos: functionInfos,
    trace_tree: extras.traceTree ?? [],
    samples: extras.samples ?? [],
    locations,
    strings: [...strings.keys()],
  });
}
