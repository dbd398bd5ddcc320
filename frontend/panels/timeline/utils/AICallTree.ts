/*
 * Cuts a piece out of one thread's activity and writes it as numbered text for a language model. A
 * piece is either a span of time on a thread or the surroundings of one selected event; both ways
 * filter the thread's entries and build a top-down tree from them. The filters compare durations
 * in microseconds, whereas the tree is given its bounds in milliseconds. serialize() then walks
 * the finished tree, and each node it prints adds to one shared numbering of nodes and one shared
 * list of URLs.
 */
import {experiments} from '#core/root/Runtime.ts';
import {ExclusiveNameFilter, TraceFilter, VisibleEventsFilter} from '#models/trace/extras/TraceFilter.ts';
import {TopDownRootNode, type TraceTreeNode} from '#models/trace/extras/TraceTree.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {threadsInTrace} from '#models/trace/handlers/Threads.ts';
import {
  eventIsInBounds,
  eventTimingsMilliSeconds,
  microToMilli,
  traceWindowFromMilliSeconds,
} from '#models/trace/helpers/Timing.ts';
import {endOf} from '#models/trace/helpers/Trace.ts';
import type {Event, ProcessID, ThreadID} from '#models/trace/types/Events.ts';
import type {Micro, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {nameForEntry} from './EntryName.ts';
import {visibleTypes} from './EntryStyles.ts';
import {SourceMapsResolver} from './SourceMapsResolver.ts';

/** Events shorter than this share of the whole are left out. */
const LEAST_SHARE = 0.005;
/** In characters. This is about what the AI service accepts. */
const MAX_LENGTH = 45_000;

/**
 * Without the exemption for the selected event, a tree around a V8.CompileCode event would lose
 * the very node it is about, and fromEvent would return null.
 */
export class ExcludeCompileCodeFilter extends TraceFilter {
  readonly #selectedEvent?: Event;
  readonly #others = new ExclusiveNameFilter(['V8.CompileCode']);

  constructor(selectedEvent?: Event) {
    super();
    this.#selectedEvent = selectedEvent;
  }

  accept(event: Event): boolean {
    return event === this.#selectedEvent || this.#others.accept(event);
  }
}

export class MinDurationFilter extends TraceFilter {
  readonly #minDuration: Micro;

  constructor(minDuration: Micro) {
    super();
    this.#minDuration = minDuration;
  }

  /**
   * An event with no duration, or with zero, fails whatever the minimum is.
   */
  accept({dur}: Event): boolean {
    return Boolean(dur && dur >= this.#minDuration);
  }
}

export class SelectedEventDurationFilter extends MinDurationFilter {
  readonly #selectedEvent: Event;

  constructor(selectedEvent: Event) {
    // For a selected event of 57,000 µs the minimum is 285 µs. One without a duration counts as 1
    // µs, which gives a minimum of 0.005.
    super((selectedEvent.dur || 1) * LEAST_SHARE);
    this.#selectedEvent = selectedEvent;
  }

  /**
   * The selected event has to pass by identity, since the base class rejects events without a
   * duration.
   */
  override accept(event: Event): boolean {
    return event === this.#selectedEvent || super.accept(event);
  }
}

/** A part of a thread's activity, for the AI assistant. */
export class AICallTree {
  /** Only in a tree around one event. */
  readonly selectedNode: TraceTreeNode | null;
  readonly rootNode: TraceTreeNode;
  readonly parsedTrace: ParsedTrace;

  constructor(selectedNode: TraceTreeNode | null, rootNode: TraceTreeNode, parsedTrace: ParsedTrace) {
    this.selectedNode = selectedNode;
    this.rootNode = rootNode;
    this.parsedTrace = parsedTrace;
  }

  /** Null for threads without entries. */
  static fromTimeOnThread({
    thread: {pid, tid},
    parsedTrace,
    bounds,
  }: {
    thread: {pid: ProcessID; tid: ThreadID};
    parsedTrace: ParsedTrace;
    bounds: TraceWindowMicro;
  }): AICallTree | null {
    const entries = parsedTrace.Renderer.processes.get(pid)?.threads.get(tid)?.entries;
    if (!entries) {
      return null;
    }
    // With bounds of 9000 µs, entries under 45 µs are dropped. No event is exempt from the filters
    // here, because none is selected.
    const rootNode = new TopDownRootNode(
      entries.filter(event => eventIsInBounds(event, bounds)),
      {
        filters: [
          new MinDurationFilter(bounds.range * LEAST_SHARE),
          new ExcludeCompileCodeFilter(),
          new VisibleEventsFilter(visibleTypes()),
        ],
        startTime: microToMilli(bounds.min),
        endTime: microToMilli(bounds.max),
        doNotAggregate: true,
        includeInstantEvents: true,
      },
    );
    return new AICallTree(null, rootNode, parsedTrace);
  }

  /** Null for events that are on no main thread or that the panel doesn't show. */
  static fromEvent(event: Event, parsedTrace: ParsedTrace): AICallTree | null {
    const {pid, tid} = event;
    // Both ids have to match.
    const thread = threadsInTrace(parsedTrace).find(thread => thread.pid === pid && thread.tid === tid);
    if (thread?.type !== 'MAIN_THREAD' && thread?.type !== 'CPU_PROFILE') {
      return null;
    }
    const {Renderer, Samples} = parsedTrace;
    if (!Renderer.entryToNode.has(event) && !Samples.entryToNode.has(event)) {
      return null;
    }
    // The renderer's entries come first; the calls rebuilt from samples serve when it has none for
    // this thread.
    const entries =
      Renderer.processes.get(pid)?.threads.get(tid)?.entries ??
      Samples.profilesInProcess.get(pid)?.get(tid)?.profileCalls;
    if (!entries) {
      console.warn(`AICallTree: could not find thread for selected entry: ${textOfEvent(event)}`);
      return null;
    }

    const {startTime, endTime} = eventTimingsMilliSeconds(event);
    const bounds = traceWindowFromMilliSeconds(startTime, endTime);
    // Otherwise an event of the same kind that ends where this one starts would share its node.
    const isInside = (entry: Event) => eventIsInBounds(entry, bounds) && !(entry.dur && endOf(entry) <= event.ts);
    // Both filters are given the event so that they let it through. The filter for visible types
    // below has no such exemption.
    const filters: TraceFilter[] = [new SelectedEventDurationFilter(event), new ExcludeCompileCodeFilter(event)];
    if (!experiments.isEnabled('timeline-show-all-events')) {
      filters.push(new VisibleEventsFilter(visibleTypes()));
    }
    const rootNode = new TopDownRootNode(entries.filter(isInside), {
      filters,
      startTime,
      endTime,
      includeInstantEvents: true,
    });
    // Compares by identity, as other events may have the same name and times. With no match,
    // at(-1) gives undefined, which happens when a filter has rejected the event.
    const selectedNode = rootNode.searchTree(candidate => candidate === event).at(-1);
    if (!selectedNode) {
      console.warn(`Selected event ${textOfEvent(event)} not found within its own tree.`);
      return null;
    }
    return new AICallTree(selectedNode, rootNode, parsedTrace);
  }

  /** What the tree is about. */
  get event(): Event | undefined {
    return this.selectedNode?.event ?? this.rootNode.event;
  }

  title(): string {
    return this.event ? nameForEntry(this.event, this.parsedTrace) : 'unknown';
  }

  /** Lists the URLs first, which the nodes then name by their numbers. */
  serialize(): string {
    const nodeIds = new Map<TraceTreeNode, number>();
    const urls: string[] = [];
    let tree = '';
    // The root itself is not printed, only what is below it. The list works as a stack, so
    // children go on in reverse to come off in order, and a node's whole subtree is printed before
    // its next sibling.
    const pending = [...this.rootNode.children().values()].reverse();
    for (let node = pending.pop(); node; node = pending.pop()) {
      tree += AICallTree.stringifyNode(node, this.parsedTrace, this.selectedNode, nodeIds, urls);
      pending.push(...[...node.children().values()].reverse());
    }
    const urlList = urls.map((url, index) => `  * ${index}: ${url}`).join('\n');
    return `${urls.length ? `\n# All URL #s:\n\n${urlList}` : ''}\n\n# Call tree:${tree}`;
  }

  /**
   * Adds to nodeIds and urls, so the calls for one text must share the same two collections, or
   * the numbers would stop matching.
   */
  static stringifyNode(
    node: TraceTreeNode,
    parsedTrace: ParsedTrace,
    selectedNode: TraceTreeNode | null,
    nodeIds: Map<TraceTreeNode, number>,
    urls: string[],
  ): string {
    if (!node.event) {
      throw new Error('Event required');
    }
    const url = SourceMapsResolver.resolvedURLForEntry(parsedTrace, node.event);
    if (url && !urls.includes(url)) {
      urls.push(url);
    }
    // A number is given at the first mention, which for a child is in its parent's list. If A and
    // B are at the top and A calls C, then A is 1, C is 2 and B is 3.
    const label = (labelled: TraceTreeNode): string => {
      const id = nodeIds.get(labelled) ?? nodeIds.size + 1;
      nodeIds.set(labelled, id);
      return `${id} – ${nameForEntry(labelled.event, parsedTrace)}`;
    };
    const lines = [`\n\nNode: ${label(node)}`];
    if (node === selectedNode) {
      lines.push('Selected: true');
    }
    // Zero is left out, but the check comes before the rounding: 0.04 ms still prints as "dur: 0".
    if (node.totalTime) {
      lines.push(`dur: ${roundToTenth(node.totalTime)}`);
    }
    if (node.selfTime) {
      lines.push(`self: ${roundToTenth(node.selfTime)}`);
    }
    if (url) {
      lines.push(`URL #: ${urls.indexOf(url)}`);
    }
    const children = [...node.children().values()];
    if (children.length) {
      lines.push('Children:', ...children.map(child => `  * ${label(child)}`));
    }
    return lines.join('\n');
  }

  logDebug(): void {
    const text = this.serialize();
    console.log('🎆', text);
    // This only warns; the text is neither shortened nor refused.
    if (text.length > MAX_LENGTH) {
      console.warn('Output will likely not fit in the context window. Expect an VURE error.');
    }
  }
}

/**
 * For example, 1.26 becomes 12.6, then 13, then 1.3.
 */
function roundToTenth(milliseconds: number): number {
  return Math.round(milliseconds * 10) / 10;
}

function textOfEvent({name, ts, pid, tid}: Event): string {
  return JSON.stringify({name, ts, pid, tid});
}
