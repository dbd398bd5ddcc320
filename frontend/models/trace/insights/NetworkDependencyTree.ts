/*
 * Builds a tree of critical request chains from the simulation's dependency graph. generateInsight
 * walks the graph, turns the path to each network node into a chain of requests, and hands the
 * chains that are critical throughout to mergeChain, which folds them into rootNodes so that equal
 * beginnings share nodes. The same walk collects the warnings, the failure flag and the longest
 * chain. Without a simulation there is no walk, and the empty tree passes.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {
  isSyntheticNetworkRequestEventRenderBlocking,
  isSyntheticNetworkRequestHighPriority,
} from '#models/trace/helpers/Network.ts';
import {endOf, getZeroIndexedStackTraceForEvent} from '#models/trace/helpers/Trace.ts';
import type {GraphNode} from '#models/trace/simulation/Graph.ts';
import type {SyntheticNetworkRequest, Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {insightFinisher} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'Network dependency tree',
  description:
    '[Avoid chaining critical requests]({PH1}) by reducing the length of chains, reducing the download size of resources, or deferring the download of unnecessary resources to improve page load.',
  warningDescription:
    'Avoid chaining critical requests by reducing the length of chains, reducing the download size of resources, or deferring the download of unnecessary resources to improve page load.',
  noNetworkDependencyTree: 'No rendering tasks impacted by network dependencies',
  maxCriticalPathLatency: 'Max critical path latency:',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/NetworkDependencyTree', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface CriticalRequestNode {
  request: SyntheticNetworkRequest;
  /** From the start of the chain's first request to the end of this one. */
  timeFromInitialRequest: Micro;
  children: CriticalRequestNode[];
  /** Of all chains through this node. */
  relatedRequests: Set<SyntheticNetworkRequest>;
  isLongest?: boolean;
}

interface Own {
  rootNodes: CriticalRequestNode[];
  maxTime: Micro;
  fail: boolean;
}

const UNCRITICAL_TYPES = new Set(['Image', 'XHR', 'Fetch', 'EventSource']);

const finish = insightFinisher<Own>('NetworkDependencyTree', InsightCategory.LCP, UIStrings, i18nString);

function isCritical(request: SyntheticNetworkRequest, {navigationId, frameId}: InsightSetContext): boolean {
  const {requestId, isLinkPreload, resourceType, frame, mimeType, initiator} = request.args.data;
  // Must come first: the navigation's own request may have no initiator, and the last test would
  // then drop it along with the chains that start from it.
  if (requestId === navigationId) {
    return true;
  }
  if (
    isLinkPreload ||
    (resourceType === 'Document' && frame !== frameId) ||
    UNCRITICAL_TYPES.has(resourceType) ||
    mimeType?.startsWith('image/')
  ) {
    return false;
  }
  // Priority or render blocking is not enough; the request must also show what asked for it, by an
  // initiator URL or the top frame of its stack.
  const hasInitiator = Boolean(initiator?.url || getZeroIndexedStackTraceForEvent(request)?.[0]?.url);
  return (
    hasInitiator &&
    (isSyntheticNetworkRequestHighPriority(request) || isSyntheticNetworkRequestEventRenderBlocking(request))
  );
}

/** Returns the nodes of the chain's requests. */
function mergeChain(roots: CriticalRequestNode[], chain: SyntheticNetworkRequest[]): CriticalRequestNode[] {
  let level = roots;
  return chain.map(request => {
    // Only the current level is searched, so a request reached through two different parents gets
    // a node under each.
    let node = level.find(known => known.request === request);
    if (!node) {
      node = {request, timeFromInitialRequest: endOf(request) - chain[0].ts, children: [], relatedRequests: new Set()};
      level.push(node);
    }
    // Reused nodes grow too: after the chain A, B and then A, B, C, the nodes A and B also hold C.
    for (const related of chain) {
      node.relatedRequests.add(related);
    }
    level = node.children;
    return node;
  });
}

export function generateInsight(_parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  const found: Own = {rootNodes: [], maxTime: 0, fail: false};
  const relatedEvents = new Map<TraceEvent, string[]>();
  const visited = new Set<GraphNode>();
  let longest: CriticalRequestNode[] = [];
  context.simulation?.graph.traverse(
    (node, path) => {
      // Marked before the early return, since a dependent is entered only once all its
      // dependencies are in this set. An uncritical node left out would hide everything behind it.
      visited.add(node);
      // The path leads from this node back to the root. Once reversed, chain[0] is the first
      // request, from whose start mergeChain measures. Steps that are not network nodes drop out.
      const chain = path.flatMap(step => (step.type === 'network' ? step.rawRequest : [])).reverse();
      if (
        node.type !== 'network' ||
        node.isNonNetworkProtocol ||
        !chain.every(request => isCritical(request, context))
      ) {
        return;
      }
      // Two requests in a row fail the insight, while the warning on an event takes a chain of at
      // least three.
      found.fail ||= chain.length > 1;
      relatedEvents.set(node.rawRequest, chain.length > 2 ? [i18nString(UIStrings.warningDescription)] : []);
      const nodes = mergeChain(found.rootNodes, chain);
      const time = nodes.at(-1)!.timeFromInitialRequest;
      if (time > found.maxTime) {
        found.maxTime = time;
        longest = nodes;
      }
    },
    node => node.getDependents().filter(next => next.getDependencies().every(dependency => visited.has(dependency))),
  );
  // Marked only now, as a longer chain could turn up until the walk ended. Of equally long ones,
  // the first found wins.
  for (const node of longest) {
    node.isLongest = true;
  }
  return finish(found.fail ? 'fail' : 'pass', {...found, relatedEvents});
}
