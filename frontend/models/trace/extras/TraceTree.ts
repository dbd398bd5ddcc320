import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {SamplesIntegrator} from '#models/trace/helpers/SamplesIntegrator.ts';
import {microToMilli, milliToMicro} from '#models/trace/helpers/Timing.ts';
import {endOf, forEachEvent, stackTraceInEvent} from '#models/trace/helpers/Trace.ts';
import {
  type CallFrame,
  type Event,
  isConsoleTimeStamp,
  isDispatch,
  isFunctionCall,
  isProfileCall,
  isReceivedDataEvent,
  type RecordedCallFrame,
} from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {TraceFilter} from './TraceFilter.ts';

// Summaries of the events in a range of time: by what ran inside what (top-down), and by self time (bottom-up).

export type NodeId = string | symbol;
export type ChildrenCache = Map<NodeId, TraceTreeNode>;

export class TraceTreeNode {
  readonly id: NodeId;
  /** The first of `events`. */
  readonly event: Event;
  parent: TraceTreeNode | null;
  /** 0 for a root. */
  readonly depth: number;
  /** With the time of events inside it that the tree's filters reject, as `visibleSelfTime` of a single event. */
  selfTime: Milli = 0;
  totalTime: Milli = 0;
  /** In bytes. */
  transferSize = 0;
  readonly #events: Event[] = [];
  readonly #children: ChildrenCache = new Map();
  #hasChildren?: boolean;

  constructor(id: NodeId, event: Event, parent: TraceTreeNode | null) {
    this.id = id;
    this.event = event;
    this.parent = parent;
    this.depth = parent ? parent.depth + 1 : 0;
  }

  /** All that were merged into the node. */
  get events(): Event[] {
    return this.#events;
  }

  children(): ChildrenCache {
    return this.#children;
  }

  /** Answers without building the children. */
  hasChildren(): boolean {
    return this.#hasChildren ?? this.#children.size > 0;
  }

  setHasChildren(value: boolean): void {
    this.#hasChildren = value;
  }

  isGroupNode(): boolean {
    return false;
  }

  /** The nodes from here down whose event matches, in the order of an expanded tree. */
  searchTree(match: (event: Event) => boolean): TraceTreeNode[] {
    const found: TraceTreeNode[] = [];
    const pending: TraceTreeNode[] = [this];
    for (let node = pending.pop(); node; node = pending.pop()) {
      // The event of a root has no meaning.
      if (node.parent && match(node.event)) {
        found.push(node);
      }
      for (const child of [...node.children().values()].reverse()) {
        pending.push(child);
      }
    }
    return found;
  }
}

/** Gathers the top nodes that share a group id. */
export class GroupedNode extends TraceTreeNode {
  constructor(id: string, parent: TraceTreeNode, events: readonly Event[]) {
    super(id, events[0], parent);
    this.addEvents(events);
  }

  addEvents(events: readonly Event[]): void {
    for (const event of events) {
      this.events.push(event);
    }
  }

  addChild(child: TraceTreeNode, selfTime: Milli, totalTime: Milli, transferSize: number): void {
    this.children().set(child.id, child);
    this.selfTime += selfTime;
    this.totalTime += totalTime;
    this.transferSize += transferSize;
    child.parent = this;
  }

  override isGroupNode(): boolean {
    return true;
  }
}

const keysByCallFrame = new WeakMap<CallFrame, string>();

function keyForCallFrame(frame: RecordedCallFrame): string {
  const {functionName, scriptId, url, lineNumber, columnNumber} = frame;
  return SamplesIntegrator.isNativeRuntimeFrame(frame)
    ? `f:${SamplesIntegrator.nativeGroup(functionName) ?? functionName}`
    : `f:${functionName}@${scriptId}:${url}:${lineNumber}:${columnNumber}`;
}

/** Events with the same key share a node. */
export function aggregationKeyForEvent(event: Event): string {
  if (isProfileCall(event)) {
    return getWithDefault(keysByCallFrame, event.callFrame, keyForCallFrame);
  }
  const calledFunction = isFunctionCall(event) && stackTraceInEvent(event)?.[0];
  if (calledFunction) {
    return `${event.name}:${keyForCallFrame(calledFunction)}`;
  }
  if (isConsoleTimeStamp(event)) {
    return `${event.name}:${event.args.data.message}`;
  }
  return isDispatch(event) ? `${event.name}:${event.args.data.type}` : event.name;
}

interface TreeOptions {
  /** An event must pass all of them. What ran inside one that doesn't counts for the event around it. */
  filters?: readonly TraceFilter[];
  /** Chooses among the events that pass, and leaves their times alone. */
  rowFilters?: readonly TraceFilter[];
  startTime: Milli;
  endTime: Milli;
  /** Groups the top nodes. */
  eventGroupIdCallback?: ((event: Event) => string) | null;
}

export class TopDownChildNode extends TraceTreeNode {}

function acceptedBy(filters: readonly TraceFilter[], event: Event): boolean {
  for (const filter of filters) {
    if (!filter.accept(event)) {
      return false;
    }
  }
  return true;
}

/** Builds the call tree below the root in one pass. Only the part of an event that lies in the range counts. */
function nestEvents(
  root: TraceTreeNode,
  events: readonly Event[],
  {filters = [], rowFilters = [], startTime, endTime}: TreeOptions,
  idOf: (event: Event, isTopLevel: boolean) => NodeId,
  onInstantEvent?: (event: Event, nodeFor: (event: Event) => TraceTreeNode) => void,
): void {
  const start = milliToMicro(startTime);
  const end = milliToMicro(endTime);
  const nodes = [root];
  let open = root;
  /** The node of each event that is open; null for one without a row. */
  const stack: Array<TraceTreeNode | null> = [root];
  const nodeFor = (event: Event) => {
    const id = idOf(event, open === root);
    let node = open.children().get(id);
    if (!node) {
      node = new TopDownChildNode(id, event, open);
      open.children().set(id, node);
      nodes.push(node);
    }
    node.events.push(event);
    return node;
  };
  root.totalTime = root.selfTime = end - start;
  forEachEvent(events, {
    startTime: start,
    endTime: end,
    eventFilter(event) {
      return acceptedBy(filters, event);
    },
    onInstantEvent: event => event.ts >= start && acceptedBy(rowFilters, event) && onInstantEvent?.(event, nodeFor),
    onStartEvent(event) {
      const share = Math.min(endOf(event), end) - Math.max(event.ts, start);
      const around = stack.at(-1);
      if (around) {
        around.selfTime -= share;
      }
      if (!acceptedBy(rowFilters, event)) {
        stack.push(null);
        return;
      }
      open = nodeFor(event);
      open.selfTime += share;
      open.totalTime += share;
      stack.push(open);
    },
    onEndEvent() {
      if (stack.pop()) {
        open = open.parent!;
      }
    },
  });
  // Summed up in whole microseconds, a self time of nothing is exactly 0.
  for (const node of nodes) {
    node.selfTime = microToMilli(node.selfTime);
    node.totalTime = microToMilli(node.totalTime);
  }
}

function groupNodes(
  root: TraceTreeNode,
  nodes: Iterable<TraceTreeNode>,
  groupIdOf: (event: Event) => string,
  totalTimeOf: (node: TraceTreeNode) => Milli,
): ChildrenCache {
  const groups = new Map<NodeId, GroupedNode>();
  for (const node of nodes) {
    const id = groupIdOf(node.event);
    groups.get(id)?.addEvents(node.events);
    const group = getWithDefault(groups, id, () => new GroupedNode(id, root, node.events));
    group.addChild(node, node.selfTime, totalTimeOf(node), node.transferSize);
  }
  return groups;
}

export interface TopDownOptions extends TreeOptions {
  /** Every event gets a node of its own. */
  doNotAggregate?: boolean;
  includeInstantEvents?: boolean;
}

/** Its total time is the length of the range, and its self time what no event covers. */
export class TopDownRootNode extends TraceTreeNode {
  readonly #groups: ChildrenCache | null = null;

  /** The events are in trace order. */
  constructor(events: readonly Event[], options: TopDownOptions) {
    super('', events[0], null);
    const {doNotAggregate, includeInstantEvents, eventGroupIdCallback: groupIdOf} = options;
    const idOf = (event: Event, isTopLevel: boolean) => {
      if (doNotAggregate) {
        return Symbol();
      }
      return groupIdOf && isTopLevel
        ? `${aggregationKeyForEvent(event)}-${groupIdOf(event)}`
        : aggregationKeyForEvent(event);
    };
    nestEvents(this, events, options, idOf, includeInstantEvents ? (event, nodeFor) => nodeFor(event) : undefined);
    if (groupIdOf) {
      this.#groups = groupNodes(this, super.children().values(), groupIdOf, node => node.totalTime);
    }
  }

  override children(): ChildrenCache {
    return this.#groups ?? super.children();
  }
}

export interface BottomUpOptions extends TreeOptions {
  /** Chooses among the top nodes, and leaves their times alone. */
  textFilter?: TraceFilter;
  /** Sums up the bytes that were received. */
  calculateTransferSize?: boolean;
  /** Events of different groups never share a node. */
  forceGroupIdCallback?: boolean;
}

/** One place in the call tree where an activity ran, and how far up its callers have been followed. */
interface Occurrence {
  activity: TraceTreeNode;
  reached: TraceTreeNode;
}

function isInside(node: TraceTreeNode, outer: TraceTreeNode): boolean {
  let ancestor = node;
  while (ancestor.depth > outer.depth) {
    ancestor = ancestor.parent!;
  }
  return ancestor === outer;
}

/** One node for each activity or caller that the occurrences have reached. */
function mergeOccurrences(occurrences: Occurrence[], parent: TraceTreeNode): ChildrenCache {
  const byId = new Map<NodeId, Occurrence[]>();
  for (const occurrence of occurrences) {
    getWithDefault<NodeId, Occurrence[]>(byId, occurrence.reached.id, () => []).push(occurrence);
  }
  return new Map([...byId].map(([id, merged]) => [id, new BottomUpChildNode(merged, parent)]));
}

/** An activity, or one of its callers. The times are always the activity's: those that it spent under these callers. */
export class BottomUpChildNode extends TraceTreeNode {
  readonly #occurrences: Occurrence[];
  #events: Event[] | null = null;
  #callers: ChildrenCache | null = null;

  /** The occurrences are in the order of the expanded call tree. */
  constructor(occurrences: Occurrence[], parent: TraceTreeNode) {
    super(occurrences[0].reached.id, occurrences[0].reached.event, parent);
    this.#occurrences = occurrences;
    let outermost: TraceTreeNode | null = null;
    for (const {activity} of occurrences) {
      this.selfTime += activity.selfTime;
      this.transferSize += activity.transferSize;
      // When an activity runs inside itself, its total time counts once.
      if (!outermost || !isInside(activity, outermost)) {
        outermost = activity;
        this.totalTime += activity.totalTime;
      }
    }
    this.setHasChildren(occurrences.some(({reached}) => reached.depth > 1));
  }

  override get events(): Event[] {
    this.#events ??= [...new Set(this.#occurrences.map(({reached}) => reached))].flatMap(node => node.events);
    return this.#events;
  }

  /** The callers. */
  override children(): ChildrenCache {
    this.#callers ??= mergeOccurrences(
      this.#occurrences.flatMap(({activity, reached}) =>
        reached.depth > 1 ? {activity, reached: reached.parent!} : [],
      ),
      this,
    );
    return this.#callers;
  }
}

/** Its total time is the length of the range, and its self time what no event covers. */
export class BottomUpRootNode extends TraceTreeNode {
  readonly #options: BottomUpOptions;
  readonly #topNodes: TraceTreeNode[];
  #shown: ChildrenCache | null = null;

  /** The events are in trace order. */
  constructor(events: readonly Event[], options: BottomUpOptions) {
    super('', events[0], null);
    this.#options = options;
    const groupIdOf = options.forceGroupIdCallback && options.eventGroupIdCallback;
    // Looking up an id that was just put together would take far longer than looking up its parts.
    const idsByGroup = new Map<string, Map<string, string>>();
    const idOf = (event: Event) => {
      const key = aggregationKeyForEvent(event);
      if (!groupIdOf) {
        return key;
      }
      const group = groupIdOf(event);
      const ids = getWithDefault(idsByGroup, group, () => new Map<string, string>());
      return getWithDefault(ids, key, () => `${key}-${group}`);
    };
    const callTree = new TraceTreeNode('', events[0], null);
    nestEvents(callTree, events, options, idOf, options.calculateTransferSize ? byteCounter() : undefined);
    this.totalTime = callTree.totalTime;
    this.selfTime = callTree.selfTime;
    const occurrences = callTree.searchTree(() => true).map(activity => ({activity, reached: activity}));
    this.#topNodes = [...mergeOccurrences(occurrences, this).values()].filter(
      node => node.selfTime > 0 || node.transferSize > 0,
    );
  }

  override hasChildren(): boolean {
    return true;
  }

  override children(): ChildrenCache {
    if (!this.#shown) {
      const {eventGroupIdCallback, textFilter} = this.#options;
      const nodes = eventGroupIdCallback
        ? [...groupNodes(this, this.#topNodes, eventGroupIdCallback, node => node.selfTime).values()]
        : this.#topNodes;
      const passes = (node: TraceTreeNode): boolean =>
        node.isGroupNode() ? [...node.children().values()].some(passes) : (textFilter?.accept(node.event) ?? true);
      this.#shown = new Map(nodes.filter(passes).map(node => [node.id, node]));
    }
    return this.#shown;
  }
}

/**
 * Chunks of data add to a request's size, while its response and its finish state the size so far. Each request
 * counts once, for the node of its first event.
 */
function byteCounter(): (event: Event, nodeFor: (event: Event) => TraceTreeNode) => void {
  const requests = new Map<string, {node: TraceTreeNode; size: number}>();
  return (event, nodeFor) => {
    if (!isReceivedDataEvent(event)) {
      return;
    }
    const {requestId, encodedDataLength = 0} = event.args.data;
    const node = nodeFor(event);
    const request = getWithDefault(requests, requestId, () => ({node, size: 0}));
    const size = event.name === 'ResourceReceivedData' ? request.size + encodedDataLength : encodedDataLength;
    if (size > 0) {
      request.node.transferSize += size - request.size;
      request.size = size;
    }
  };
}
