import type {Event} from '#models/trace/types/Events.ts';
import type {Micro, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {eventIsInBounds} from './Timing.ts';
import {endOf} from './Trace.ts';

export interface TraceEntryTree {
  roots: Set<TraceEntryNode>;
  maxDepth: number;
}

export interface TraceEntryNode {
  entry: Event;
  id: number;
  parent: TraceEntryNode | null;
  /** In the order of their start. */
  children: TraceEntryNode[];
  /** 0 for a root. */
  depth: number;
  /** Without the time of any entry inside it, although views hide many. What a user sees is `visibleSelfTime`. */
  selfTime?: Micro;
}

export type EntryToNode = Map<Event, TraceEntryNode>;

export function makeEmptyTraceEntryTree(): TraceEntryTree {
  return {roots: new Set(), maxDepth: 0};
}

export function makeEmptyTraceEntryNode(entry: Event, id: number): TraceEntryNode {
  return {entry, id, parent: null, children: [], depth: 0, selfTime: undefined};
}

export interface TreifyOptions {
  /** Only events of these names enter the tree. */
  filter?: {has(name: string): boolean};
}

/**
 * Nests entries that are in trace order. An entry that outlasts the one it starts in is left out. The nodes are added
 * to `entryToNode`, which several trees can share.
 */
export function treify(
  entries: readonly Event[],
  options?: TreifyOptions,
  entryToNode: EntryToNode = new Map(),
): {tree: TraceEntryTree; entryToNode: EntryToNode} {
  const tree = makeEmptyTraceEntryTree();
  let parent: TraceEntryNode | null = null;
  let nextId = 0;
  for (const entry of entries) {
    if (options?.filter && !options.filter.has(entry.name)) {
      continue;
    }
    const {ts, dur = 0} = entry;
    if (parent && ts < parent.entry.ts) {
      throw new Error('Impossible: current event starts before the parent event');
    }
    while (parent && ts >= endOf(parent.entry)) {
      parent = parent.parent;
    }
    const id = nextId++;
    if (parent && ts + dur > endOf(parent.entry)) {
      continue;
    }
    const node = makeEmptyTraceEntryNode(entry, id);
    node.selfTime = dur;
    if (parent) {
      node.parent = parent;
      node.depth = parent.depth + 1;
      parent.children.push(node);
      parent.selfTime! -= dur;
    } else {
      tree.roots.add(node);
    }
    tree.maxDepth = Math.max(tree.maxDepth, node.depth + 1);
    entryToNode.set(entry, node);
    parent = node;
  }
  return {tree, entryToNode};
}

/**
 * The self time as all views tell it: the time of an entry that isn't shown belongs to the innermost one around it that
 * is.
 */
export function visibleSelfTime({entry, children}: TraceEntryNode, isVisible: (entry: Event) => boolean): Micro {
  let time = entry.dur ?? 0;
  const pending = [...children];
  for (let node = pending.pop(); node; node = pending.pop()) {
    if (isVisible(node.entry)) {
      time -= node.entry.dur ?? 0;
    } else {
      for (const child of node.children) {
        pending.push(child);
      }
    }
  }
  return time;
}

/** Depth first. An entry that is outside the window or too short is skipped with everything inside it. */
export function walkEntireTree(
  _entryToNode: EntryToNode,
  tree: TraceEntryTree,
  onEntryStart: (entry: Event) => void,
  onEntryEnd: (entry: Event) => void,
  window?: TraceWindowMicro,
  minDuration: Micro = 0,
): void {
  // Calls can nest deeper than the stack allows to recurse.
  const path: TraceEntryNode[] = [];
  const nextChild: number[] = [];
  const enter = (node: TraceEntryNode) => {
    if ((node.entry.dur ?? 0) >= minDuration && (!window || eventIsInBounds(node.entry, window))) {
      onEntryStart(node.entry);
      path.push(node);
      nextChild.push(0);
    }
  };
  for (const root of tree.roots) {
    enter(root);
    while (path.length) {
      const child = path[path.length - 1].children[nextChild[path.length - 1]++];
      if (child) {
        enter(child);
      } else {
        nextChild.pop();
        onEntryEnd(path.pop()!.entry);
      }
    }
  }
}

/** Whether `treify` would keep all of these events, which are in trace order. */
export function canBuildTreesFromEvents(events: readonly Event[]): boolean {
  const openEnds: Micro[] = [];
  for (const event of events) {
    while (openEnds.length && event.ts >= openEnds[openEnds.length - 1]) {
      openEnds.pop();
    }
    if (openEnds.length && endOf(event) > openEnds[openEnds.length - 1]) {
      return false;
    }
    openEnds.push(endOf(event));
  }
  return true;
}
