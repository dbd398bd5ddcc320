import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ProfileNode} from './ProfileNode.ts';
import {ProfileTreeModel} from './ProfileTreeModel.ts';

/** A sampled profile as it comes from backends and traces. Times are in microseconds. */
export interface RawProfile {
  startTime: number;
  endTime: number;
  /** Each node refers either to its children or to its parent. */
  nodes: RawProfileNode[];
  /** The node that ran at each sample. */
  samples?: number[];
  /** The time since the previous sample. For the first sample, the time since the start. */
  timeDeltas?: number[];
  lines?: number[];
  traceIds?: Record<string, number>;
}

export interface RawProfileNode {
  id: number;
  callFrame: Protocol.Runtime.CallFrame;
  children?: number[];
  parent?: number;
  deoptReason?: string;
  hitCount?: number;
  positionTicks?: Protocol.Profiler.PositionTickInfo[];
}

type OpenFrameCallback = (depth: number, node: ProfileNode, sampleIndex: number, timestamp: number) => void;
type CloseFrameCallback = (
  depth: number,
  node: ProfileNode,
  sampleIndex: number,
  timestamp: number,
  total: number,
  self: number,
) => void;

/**
 * Stacks that the engine can't read are rare. Samples of "(program)" that are closer together show time that it spends
 * itself, as between many short calls.
 */
const SAMPLES_BETWEEN_UNREADABLE = 10;

/** The sampled CPU profile of one thread. Its times are in milliseconds. */
export class CPUProfileDataModel extends ProfileTreeModel {
  readonly profileStartTime: number;
  readonly profileEndTime: number;
  /** The id of the node that ran at each sample. */
  readonly samples: number[];
  readonly timestamps: number[];
  readonly lines?: number[];
  /** The node that was running when a trace event with this id requested a sample. */
  readonly traceIds?: Record<string, number>;
  readonly totalHitCount: number;
  readonly nodes: ProfileNode[];
  readonly programNode?: ProfileNode;
  readonly idleNode?: ProfileNode;
  readonly gcNode?: ProfileNode;
  readonly #nodesById = new Map<number, ProfileNode>();

  constructor({startTime, endTime, nodes, samples = [], timeDeltas = [], lines, traceIds}: RawProfile) {
    super();
    this.traceIds = traceIds;
    this.totalHitCount = nodes.reduce((sum, {hitCount = 0}) => sum + hitCount, 0) || samples.length;
    let time = startTime;
    const timestamps = samples.map((_, index) => {
      time += timeDeltas[index] ?? 0;
      return time / 1000;
    });
    // The engine takes samples on two threads, and sometimes writes them in the wrong order.
    const order =
      timeDeltas.some(delta => delta < 0) && [...samples.keys()].sort((a, b) => timestamps[a] - timestamps[b]);
    const inOrder = (list: number[]) => (order && list.length ? order.map(index => list[index]) : list);
    this.samples = inOrder(samples);
    this.timestamps = inOrder(timestamps);
    this.lines = lines && inOrder(lines);
    this.profileStartTime = startTime / 1000;
    // In traces, the end time covers only the first part of the profile.
    this.profileEndTime = Math.max((endTime || 0) / 1000, this.timestamps.at(-1) ?? this.profileStartTime);

    this.nodes = this.#createNodes(nodes);
    for (const [index, id] of this.samples.entries()) {
      const node = this.#nodesById.get(id);
      if (node) {
        node.self += this.#endOfSample(index) - this.timestamps[index];
      }
    }
    this.initialize(this.#findRoot());
    const findSpecial = (name: string) => this.root.children.find(({callFrame}) => callFrame.functionName === name);
    this.programNode = findSpecial('(program)');
    this.idleNode = findSpecial('(idle)');
    this.gcNode = findSpecial('(garbage collector)');
  }

  #createNodes(rawNodes: RawProfileNode[]): ProfileNode[] {
    const nodes = rawNodes.map(({id, callFrame, deoptReason, positionTicks}) => {
      const node = new ProfileNode(callFrame);
      node.id = id;
      node.deoptReason = deoptReason;
      node.positionTicks = positionTicks;
      this.#nodesById.set(id, node);
      return node;
    });
    for (const [index, {children = [], parent}] of rawNodes.entries()) {
      for (const id of children) {
        const child = this.#nodesById.get(id);
        if (child) {
          child.parent = nodes[index];
          nodes[index].children.push(child);
        }
      }
      const parentNode = parent === undefined ? undefined : this.#nodesById.get(parent);
      if (parentNode && !nodes[index].parent) {
        nodes[index].parent = parentNode;
        parentNode.children.push(nodes[index]);
      }
    }
    return nodes;
  }

  #findRoot(): ProfileNode {
    const root = this.nodes.find(({parent}) => !parent);
    if (!root) {
      throw new Error('A profile needs a root node');
    }
    return root;
  }

  #endOfSample(index: number): number {
    return this.timestamps[index + 1] ?? this.profileEndTime;
  }

  nodeById(id: number): ProfileNode | null {
    return this.#nodesById.get(id) ?? null;
  }

  /** The node that ran at the sample. */
  nodeByIndex(sampleIndex: number): ProfileNode | null {
    return this.nodeById(this.samples[sampleIndex]);
  }

  /**
   * Whether the engine couldn't read the stack at this sample. In the middle of a call it then reports "(program)", or only
   * the innermost function of a recursion. The call goes on with the next sample.
   */
  isUnreadable(sampleIndex: number): boolean {
    const {samples, programNode} = this;
    const [before, node, after] = [-1, 0, 1].map(distance => this.nodeByIndex(sampleIndex + distance));
    if (!node || node.depth || (node !== programNode && !isRecursionOf(node, before))) {
      return false;
    }
    for (let distance = 1; node === programNode && distance <= SAMPLES_BETWEEN_UNREADABLE; distance++) {
      if ([samples[sampleIndex - distance], samples[sampleIndex + distance]].includes(node.id)) {
        return false;
      }
    }
    const outermost = outermostOf(before);
    return outermost !== null && outermost !== node && outermost === outermostOf(after);
  }

  /**
   * Replays the profile. Calls `openFrame` when a function call begins, and `closeFrame` when it ends, with the sample
   * and time of its beginning, its total duration and its own duration. Garbage collection appears as a call from the
   * function that ran before it.
   */
  forEachFrame(openFrame: OpenFrameCallback, closeFrame: CloseFrameCallback): void {
    const open: Array<{node: ProfileNode; sampleIndex: number; timestamp: number; inCalls: number}> = [];
    const closeDownTo = (depth: number, now: number) => {
      while (open.length > depth) {
        const {node, sampleIndex, timestamp, inCalls} = open.pop()!;
        const total = now - timestamp;
        const caller = open.at(-1);
        if (caller) {
          caller.inCalls += total;
        }
        closeFrame(open.length, node, sampleIndex, timestamp, total, total - inCalls);
      }
    };

    let previous: ProfileNode | null = null;
    for (const [sampleIndex, timestamp] of this.timestamps.entries()) {
      const node = this.nodeByIndex(sampleIndex);
      if (!node || node === previous || this.isUnreadable(sampleIndex)) {
        continue;
      }
      previous = node;
      const stack = node === this.gcNode ? [...open.map(frame => frame.node), node] : stackOf(node);
      let common = 0;
      while (common < open.length && open[common].node === stack[common]) {
        common++;
      }
      closeDownTo(common, timestamp);
      for (const called of stack.slice(common)) {
        open.push({node: called, sampleIndex, timestamp, inCalls: 0});
        openFrame(open.length - 1, called, sampleIndex, timestamp);
      }
    }
    closeDownTo(0, this.profileEndTime);
  }
}

function outermostOf(node: ProfileNode | null): ProfileNode | null {
  let outermost = node;
  while (outermost?.depth) {
    outermost = outermost.parent;
  }
  return outermost;
}

/** The call stack from the outermost function to the node. */
function stackOf(node: ProfileNode): ProfileNode[] {
  const stack = [];
  for (let current: ProfileNode | null = node; current?.parent; current = current.parent) {
    stack.push(current);
  }
  return stack.reverse();
}

/** Whether the function is on the stack of this node several times. */
function isRecursionOf({callUID}: ProfileNode, innermost: ProfileNode | null): boolean {
  let count = 0;
  for (let node = innermost; node; node = node.parent) {
    count += Number(node.callUID === callUID);
  }
  return count > 1;
}
