/*
 * Turns a sampling heap profile into a tree of ProfileNodes whose self value is a number of bytes.
 * Content of unknown shape goes through isSamplingProfile first, since the tree model reads its
 * fields unchecked. The model copies the nodes, replaces their sizes by sums over the samples if a
 * range of ordinals is given, prunes empty branches and only then hands the root to the base
 * class.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ProfileNode} from '#models/cpu_profile/ProfileNode.ts';
import {ProfileTreeModel} from '#models/cpu_profile/ProfileTreeModel.ts';

export type SamplingHeapProfile = Protocol.HeapProfiler.SamplingHeapProfile & {modules?: unknown[]};
type ProtocolNode = Protocol.HeapProfiler.SamplingHeapProfileNode;

export function emptySamplingProfile(): SamplingHeapProfile {
  const callFrame = {functionName: '', scriptId: '', url: '', lineNumber: 0, columnNumber: 0};
  return {head: {callFrame, children: [], selfSize: 0, id: 0}, samples: []};
}

/** Whether the content of a file has all that the views read. Samples may be missing. */
export function isSamplingProfile(content: unknown): content is SamplingHeapProfile {
  const {head, samples = []} = (content ?? {}) as Partial<SamplingHeapProfile>;
  const nodes: Array<Partial<ProtocolNode> | undefined> = [head];
  // The array grows while it is walked, and for...of also visits what is appended. So the whole
  // tree is checked without recursion, however deep it is. Null content fails here at once, as its
  // head is undefined.
  for (const node of nodes) {
    const hasFrame = typeof node?.callFrame?.functionName === 'string' && typeof node.callFrame.url === 'string';
    if (!hasFrame || !Number.isFinite(node.selfSize) || !Array.isArray(node.children)) {
      return false;
    }
    for (const child of node.children) {
      nodes.push(child);
    }
  }
  return Array.isArray(samples) && samples.every(sample => Number.isFinite(sample?.size));
}

class SamplingHeapProfileNode extends ProfileNode {
  constructor({callFrame, id, selfSize}: ProtocolNode) {
    // The engine gives -1 for a place that it doesn't know, and files may leave it out.
    const [lineNumber, columnNumber] = [callFrame.lineNumber, callFrame.columnNumber].map(n => Math.max(0, n || 0));
    super({...callFrame, lineNumber, columnNumber});
    this.id = id;
    this.self = selfSize;
  }
}

/** The call tree of allocated bytes, without the branches that allocated nothing. */
export class SamplingHeapProfileTreeModel extends ProfileTreeModel {
  readonly modules: unknown[];

  /** With either ordinal, only the samples from the one to the other count. */
  constructor(profile: SamplingHeapProfile, minOrdinal?: number, maxOrdinal?: number) {
    super();
    this.modules = profile.modules ?? [];
    // Undefined means that no range was given and each node keeps its selfSize. An empty map means
    // that the range holds no samples, which makes every node below the root 0.
    let sizeById: Map<number, number> | undefined;
    if (minOrdinal !== undefined || maxOrdinal !== undefined) {
      sizeById = new Map();
      for (const {ordinal, nodeId, size} of profile.samples ?? []) {
        if (ordinal >= (minOrdinal ?? 0) && ordinal <= (maxOrdinal ?? Number.POSITIVE_INFINITY)) {
          sizeById.set(nodeId, (sizeById.get(nodeId) ?? 0) + size);
        }
      }
    }

    const root = new SamplingHeapProfileNode(profile.head);
    const pairs: Array<[ProtocolNode, ProfileNode]> = [[profile.head, root]];
    for (const [source, node] of pairs) {
      for (const sourceChild of source.children) {
        const child = new SamplingHeapProfileNode(sourceChild);
        if (sizeById) {
          child.self = sizeById.get(child.id) ?? 0;
        }
        node.children.push(child);
        pairs.push([sourceChild, child]);
      }
    }
    // The pairs are in breadth-first order, so the reverse reaches children before their parents.
    // In a chain A, B, C without any bytes, B loses C first, and A can then drop B as a leaf.
    for (const [, node] of pairs.reverse()) {
      node.children = node.children.filter(child => child.self || child.children.length);
    }
    this.initialize(root);
  }
}
