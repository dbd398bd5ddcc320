import {upperBound} from '#core/platform/ArrayUtilities.ts';
import type {BigUint32Array} from '#core/platform/TypedArrayUtilities.ts';
import {type Profile, requiredField} from './Profile.ts';

export const DOMLinkState = Object.freeze({Unknown: 0, Attached: 1, Detached: 2});

const DETACHEDNESS_BITS = 2;
const DETACHEDNESS_MASK = 3;

/** The two edges that hold the value of a WeakMap entry, from its key and from its table, share this part of a name. */
export interface WeakMapEdgeName {
  duplicatedPart: string;
  tableId: string;
}

const WEAK_MAP_EDGE_NAME = /^\d+ \/ (part of key \(.* @\d+\) -> value \(.* @\d+\) pair in WeakMap \(table @(\d+)\))$/s;

/**
 * The graph of a snapshot, in the flat arrays of its file. The index of a node or edge is its position in its array,
 * the ordinal is its number. Nodes are addressed by ordinal here, edges by index.
 */
export class HeapSnapshot {
  readonly profile: Profile;
  readonly nodes: BigUint32Array;
  readonly containmentEdges: BigUint32Array;
  /** Grows when names are added. */
  readonly strings: string[];
  readonly nodeCount: number;
  readonly edgeCount: number;
  readonly rootNodeIndex = 0;
  readonly rootNodeOrdinal = 0;
  /** The edges of node k lie from entry k up to entry k + 1. */
  readonly firstEdgeIndexes: Uint32Array;
  /** Edges of other nodes that stand for edges which the root lacks. They lead to user roots. */
  impliedRootEdges: readonly number[] = [];

  readonly nodeFieldCount: number;
  readonly nodeTypeOffset: number;
  readonly nodeNameOffset: number;
  readonly nodeIdOffset: number;
  readonly nodeSelfSizeOffset: number;
  readonly nodeEdgeCountOffset: number;
  readonly nodeTraceNodeIdOffset: number;
  readonly nodeDetachednessAndClassIndexOffset: number;

  readonly nodeTypes: string[];
  readonly nodeArrayType: number;
  readonly nodeHiddenType: number;
  readonly nodeObjectType: number;
  readonly nodeNativeType: number;
  readonly nodeStringType: number;
  readonly nodeConsStringType: number;
  readonly nodeSlicedStringType: number;
  readonly nodeCodeType: number;
  readonly nodeSyntheticType: number;
  readonly nodeClosureType: number;
  readonly nodeRegExpType: number;

  readonly edgeFieldsCount: number;
  readonly edgeTypeOffset: number;
  readonly edgeNameOffset: number;
  readonly edgeToNodeOffset: number;

  readonly edgeTypes: string[];
  readonly edgeElementType: number;
  readonly edgeHiddenType: number;
  readonly edgeInternalType: number;
  readonly edgeShortcutType: number;
  readonly edgeWeakType: number;
  readonly edgeInvisibleType: number;
  readonly edgePropertyType: number;

  /** Class index and detachedness share the node's "detachedness" field. This stands in where the file has none. */
  readonly #packedStates: Uint32Array | null;
  readonly #weakMapEdgeNames = new Map<number, WeakMapEdgeName>();
  /** By string index: whether the string was tested for being the name of a WeakMap edge, and is none. */
  readonly #isOrdinaryName: Uint8Array;

  constructor(profile: Profile) {
    const {meta} = profile.snapshot;
    this.profile = profile;
    this.nodes = profile.nodes;
    this.containmentEdges = profile.edges;
    this.strings = profile.strings;

    this.nodeFieldCount = meta.node_fields.length;
    this.nodeTypeOffset = requiredField(meta.node_fields, 'type');
    this.nodeNameOffset = requiredField(meta.node_fields, 'name');
    this.nodeIdOffset = requiredField(meta.node_fields, 'id');
    this.nodeSelfSizeOffset = requiredField(meta.node_fields, 'self_size');
    this.nodeEdgeCountOffset = requiredField(meta.node_fields, 'edge_count');
    this.nodeTraceNodeIdOffset = meta.node_fields.indexOf('trace_node_id');
    this.nodeDetachednessAndClassIndexOffset = meta.node_fields.indexOf('detachedness');

    this.nodeTypes = [...meta.node_types[this.nodeTypeOffset]];
    this.nodeArrayType = this.nodeTypes.indexOf('array');
    this.nodeHiddenType = this.nodeTypes.indexOf('hidden');
    this.nodeObjectType = this.nodeTypes.indexOf('object');
    this.nodeNativeType = this.nodeTypes.indexOf('native');
    this.nodeStringType = this.nodeTypes.indexOf('string');
    this.nodeConsStringType = this.nodeTypes.indexOf('concatenated string');
    this.nodeSlicedStringType = this.nodeTypes.indexOf('sliced string');
    this.nodeCodeType = this.nodeTypes.indexOf('code');
    this.nodeSyntheticType = this.nodeTypes.indexOf('synthetic');
    this.nodeClosureType = this.nodeTypes.indexOf('closure');
    this.nodeRegExpType = this.nodeTypes.indexOf('regexp');

    this.edgeFieldsCount = meta.edge_fields.length;
    this.edgeTypeOffset = requiredField(meta.edge_fields, 'type');
    this.edgeNameOffset = requiredField(meta.edge_fields, 'name_or_index');
    this.edgeToNodeOffset = requiredField(meta.edge_fields, 'to_node');

    this.edgeTypes = [...meta.edge_types[this.edgeTypeOffset], 'invisible'];
    this.edgeElementType = this.edgeTypes.indexOf('element');
    this.edgeHiddenType = this.edgeTypes.indexOf('hidden');
    this.edgeInternalType = this.edgeTypes.indexOf('internal');
    this.edgeShortcutType = this.edgeTypes.indexOf('shortcut');
    this.edgeWeakType = this.edgeTypes.indexOf('weak');
    this.edgeInvisibleType = this.edgeTypes.indexOf('invisible');
    this.edgePropertyType = this.edgeTypes.indexOf('property');

    this.nodeCount = this.nodes.length / this.nodeFieldCount;
    this.edgeCount = this.containmentEdges.length / this.edgeFieldsCount;
    this.firstEdgeIndexes = profile.firstEdgeIndexes;
    this.#packedStates = this.nodeDetachednessAndClassIndexOffset < 0 ? new Uint32Array(this.nodeCount) : null;
    this.#isOrdinaryName = new Uint8Array(this.strings.length);
  }

  /** Refuses nodes that the analyses could not read. */
  checkNodes(): void {
    for (let ordinal = 0; ordinal < this.nodeCount; ordinal++) {
      if (this.nodeNameIndex(ordinal) >= this.strings.length || this.nodeType(ordinal) >= this.nodeTypes.length) {
        throw new Error(`Node ${ordinal} has an unknown name or type`);
      }
    }
  }

  addString(text: string): number {
    return this.strings.push(text) - 1;
  }

  // Nodes

  #nodeField(ordinal: number, offset: number): number {
    return this.nodes.getValue(ordinal * this.nodeFieldCount + offset);
  }

  nodeType(ordinal: number): number {
    return this.#nodeField(ordinal, this.nodeTypeOffset);
  }

  setNodeType(ordinal: number, type: number): void {
    this.nodes.setValue(ordinal * this.nodeFieldCount + this.nodeTypeOffset, type);
  }

  nodeId(ordinal: number): number {
    return this.#nodeField(ordinal, this.nodeIdOffset);
  }

  nodeNameIndex(ordinal: number): number {
    return this.#nodeField(ordinal, this.nodeNameOffset);
  }

  setNodeNameIndex(ordinal: number, index: number): void {
    this.nodes.setValue(ordinal * this.nodeFieldCount + this.nodeNameOffset, index);
  }

  rawName(ordinal: number): string {
    return this.strings[this.nodeNameIndex(ordinal)];
  }

  selfSize(ordinal: number): number {
    return this.#nodeField(ordinal, this.nodeSelfSizeOffset);
  }

  setSelfSize(ordinal: number, size: number): void {
    this.nodes.setValue(ordinal * this.nodeFieldCount + this.nodeSelfSizeOffset, size);
  }

  /** 0 where allocations were not traced. */
  traceNodeId(ordinal: number): number {
    return this.nodeTraceNodeIdOffset < 0 ? 0 : this.#nodeField(ordinal, this.nodeTraceNodeIdOffset);
  }

  #packedState(ordinal: number): number {
    return this.#packedStates?.[ordinal] ?? this.#nodeField(ordinal, this.nodeDetachednessAndClassIndexOffset);
  }

  #setPackedState(ordinal: number, state: number): void {
    if (this.#packedStates) {
      this.#packedStates[ordinal] = state;
    } else {
      this.nodes.setValue(ordinal * this.nodeFieldCount + this.nodeDetachednessAndClassIndexOffset, state);
    }
  }

  detachedness(ordinal: number): number {
    return this.#packedState(ordinal) & DETACHEDNESS_MASK;
  }

  setDetachedness(ordinal: number, detachedness: number): void {
    this.#setPackedState(ordinal, (this.#packedState(ordinal) & ~DETACHEDNESS_MASK) | detachedness);
  }

  /** An index into `strings`. */
  classIndex(ordinal: number): number {
    return this.#packedState(ordinal) >>> DETACHEDNESS_BITS;
  }

  setClassIndex(ordinal: number, index: number): void {
    if (index >= 2 ** (32 - DETACHEDNESS_BITS)) {
      throw new Error('String index overflow');
    }
    this.#setPackedState(ordinal, (index << DETACHEDNESS_BITS) | this.detachedness(ordinal));
  }

  className(ordinal: number): string {
    return this.strings[this.classIndex(ordinal)];
  }

  isPlainJSObject(ordinal: number): boolean {
    return this.nodeType(ordinal) === this.nodeObjectType && this.rawName(ordinal) === 'Object';
  }

  isSynthetic(ordinal: number): boolean {
    return this.nodeType(ordinal) === this.nodeSyntheticType;
  }

  isDocumentDOMTreesRoot(ordinal: number): boolean {
    return this.isSynthetic(ordinal) && this.rawName(ordinal) === '(Document DOM trees)';
  }

  impliedRoots(): number[] {
    return this.impliedRootEdges.map(edge => this.edgeTarget(edge));
  }

  /** The root's children that belong to the app rather than to the engine. */
  userRoots(): number[] {
    const roots = new Set(this.impliedRoots());
    this.iterateFilteredChildren(
      this.rootNodeOrdinal,
      () => true,
      child => {
        if (!this.isSynthetic(child) || this.isDocumentDOMTreesRoot(child)) {
          roots.add(child);
        }
      },
    );
    return [...roots];
  }

  /** The ordinal of the object, or -1. A linear search. */
  findNodeById(id: number): number {
    for (let ordinal = 0; ordinal < this.nodeCount; ordinal++) {
      if (this.nodeId(ordinal) === id) {
        return ordinal;
      }
    }
    return -1;
  }

  // Edges

  edgeType(edgeIndex: number): number {
    return this.containmentEdges.getValue(edgeIndex + this.edgeTypeOffset);
  }

  edgeNameOrIndex(edgeIndex: number): number {
    return this.containmentEdges.getValue(edgeIndex + this.edgeNameOffset);
  }

  /** Element and hidden edges have a number instead of a name. */
  isIndexedEdge(edgeIndex: number): boolean {
    const type = this.edgeType(edgeIndex);
    return type === this.edgeElementType || type === this.edgeHiddenType;
  }

  edgeName(edgeIndex: number): string {
    const nameOrIndex = this.edgeNameOrIndex(edgeIndex);
    return this.isIndexedEdge(edgeIndex) ? String(nameOrIndex) : (this.strings[nameOrIndex] ?? '');
  }

  edgeToNodeIndex(edgeIndex: number): number {
    return this.containmentEdges.getValue(edgeIndex + this.edgeToNodeOffset);
  }

  /** The ordinal of the target. */
  edgeTarget(edgeIndex: number): number {
    return (this.edgeToNodeIndex(edgeIndex) / this.nodeFieldCount) >>> 0;
  }

  /** The ordinal of the node that has the edge. A binary search. */
  edgeSource(edgeIndex: number): number {
    return upperBound(this.firstEdgeIndexes, edgeIndex) - 1;
  }

  /** The target of the node's first internal edge of this name, or -1. */
  internalChild(ordinal: number, name: string): number {
    const end = this.firstEdgeIndexes[ordinal + 1];
    for (let edge = this.firstEdgeIndexes[ordinal]; edge < end; edge += this.edgeFieldsCount) {
      if (this.edgeType(edge) === this.edgeInternalType && this.edgeName(edge) === name) {
        return this.edgeTarget(edge);
      }
    }
    return -1;
  }

  iterateFilteredChildren(
    ordinal: number,
    follows: (edgeType: number) => boolean,
    visit: (child: number) => void,
  ): void {
    const end = this.firstEdgeIndexes[ordinal + 1];
    for (let edge = this.firstEdgeIndexes[ordinal]; edge < end; edge += this.edgeFieldsCount) {
      if (follows(this.edgeType(edge))) {
        visit(this.edgeTarget(edge));
      }
    }
  }

  /** Nothing unless the edge is one of the two that hold the value of a WeakMap entry. */
  weakMapEntryOfEdge(edgeIndex: number): WeakMapEdgeName | undefined {
    return this.edgeType(edgeIndex) === this.edgeInternalType
      ? this.tryParseWeakMapEdgeName(this.edgeNameOrIndex(edgeIndex))
      : undefined;
  }

  tryParseWeakMapEdgeName(nameIndex: number): WeakMapEdgeName | undefined {
    if (this.#isOrdinaryName[nameIndex] !== 0) {
      return undefined;
    }
    let parsed = this.#weakMapEdgeNames.get(nameIndex);
    if (!parsed) {
      const match = WEAK_MAP_EDGE_NAME.exec(this.strings[nameIndex]);
      if (!match) {
        this.#isOrdinaryName[nameIndex] = 1;
        return undefined;
      }
      parsed = {duplicatedPart: match[1], tableId: match[2]};
      this.#weakMapEdgeNames.set(nameIndex, parsed);
    }
    return parsed;
  }
}
