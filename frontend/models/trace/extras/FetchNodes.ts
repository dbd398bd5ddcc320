/*
 * Resolves the backend node ids that trace events carry to DOM nodes of the page that is open now.
 * The path leads from an event to its ids, and from the ids to nodes, where the page is asked only
 * about ids without a stored answer. Answers, scaled rectangles and layout shift sources are
 * cached for each trace and can be collected along with it. A stored miss is as final as a hit: a
 * node that turns up later isn't looked for again.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DOMModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import * as Events from '#models/trace/types/Events.ts';

// From the node ids in a trace to the nodes of the live page.

type NodesById = Map<Events.BackendNodeId, DOMNode | null>;
type Shift = Events.LayoutShift | Events.SyntheticLayoutShift;

export interface LayoutShiftSource {
  previousRect: DOMRect;
  currentRect: DOMRect;
  node: DOMNode;
}

function emptyCache() {
  return {
    nodes: new Map() as NodesById,
    impactedNodes: new Map<Shift, Events.TraceImpactedNode[]>(),
    sources: new Map<Shift, LayoutShiftSource[]>(),
  };
}

let caches = new WeakMap<object, ReturnType<typeof emptyCache>>();
/**
 * Keyed by event, apart from the caches above, because the ids come from the trace alone and don't
 * depend on the page.
 */
const nodeIdsByEvent = new WeakMap<Events.Event, Set<Events.BackendNodeId>>();

const cacheOf = (trace: object) => getWithDefault(caches, trace, emptyCache);

/** @public */
export function clearCacheForTesting(): void {
  // A `WeakMap` can't be emptied, so it is replaced.
  caches = new WeakMap();
}

/**
 * Null stands for a node that the page no longer has; the map is empty without a page. Each id is asked for once for
 * the trace, or for whatever other object the caller keeps the answers with.
 */
export async function domNodesForMultipleBackendNodeIds(
  trace: object,
  ids: readonly Events.BackendNodeId[],
): Promise<NodesById> {
  const domModel = TargetManager.instance().primaryPageTarget()?.model(DOMModel);
  // Leaves before the cache is touched, so ids asked for without a page aren't stored as gone and
  // can still be resolved later.
  if (!domModel) {
    return new Map();
  }
  const {nodes} = cacheOf(trace);
  // Tests with `has`, since a stored null is an answer too, and the set removes repeats. If 5 is
  // stored as null, the ids 5, 7 and 7 lead to a request for 7 only.
  const unknown = new Set(ids.filter(id => !nodes.has(id)));
  if (unknown.size) {
    const found = await domModel.pushNodesByBackendIdsToFrontend(unknown);
    for (const id of unknown) {
      // An id that the reply lacks becomes null, and so does each requested id if there is no
      // reply.
      nodes.set(id, found?.get(id) ?? null);
    }
  }
  return new Map(ids.map(id => [id, nodes.get(id) ?? null]));
}

export async function domNodeForBackendNodeID(trace: object, id: Events.BackendNodeId): Promise<DOMNode | null> {
  return (await domNodesForMultipleBackendNodeIds(trace, [id])).get(id) ?? null;
}

/**
 * May hold undefined where an event has no id; `nodeIdsForEvent` filters that out. Events of other
 * kinds give an empty list.
 */
function namedNodeIds({ImagePainting}: ParsedTrace, event: Events.Event): Array<Events.BackendNodeId | undefined> {
  if (Events.isLayout(event)) {
    return event.args.endData?.layoutRoots?.map(root => root.nodeId) ?? [];
  }
  if (Events.isSyntheticLayoutShift(event)) {
    return event.args.data.impacted_nodes?.map(node => node.node_id) ?? [];
  }
  if (
    Events.isLargestContentfulPaintCandidate(event) ||
    Events.isPaint(event) ||
    Events.isPaintImage(event) ||
    Events.isScrollLayer(event)
  ) {
    return [event.args.data?.nodeId];
  }
  if (Events.isSyntheticAnimation(event)) {
    return [event.args.data.beginEvent.args.data?.nodeId];
  }
  // For this event and the next kind, the id is taken from the image paint that the trace's
  // handler has matched to them.
  if (Events.isDecodeImage(event)) {
    return [ImagePainting.paintImageForEvent.get(event)?.args.data.nodeId];
  }
  if (Events.isDrawLazyPixelRef(event) && event.args?.LazyPixelRef !== undefined) {
    return [ImagePainting.paintImageByDrawLazyPixelRef.get(event.args.LazyPixelRef)?.args.data.nodeId];
  }
  return Events.isParseMetaViewport(event) ? [event.args.data.node_id] : [];
}

export function nodeIdsForEvent(trace: ParsedTrace, event: Events.Event): Set<Events.BackendNodeId> {
  // Callers get the same set for the same event, so they must not change it.
  return getWithDefault(
    nodeIdsByEvent,
    event,
    () => new Set(namedNodeIds(trace, event).filter(id => id !== undefined)),
  );
}

/** Null for an event that names no node. */
export async function extractRelatedDOMNodesFromEvent(
  trace: ParsedTrace,
  event: Events.Event,
): Promise<NodesById | null> {
  const ids = nodeIdsForEvent(trace, event);
  return ids.size ? await domNodesForMultipleBackendNodeIds(trace, [...ids]) : null;
}

/** The rectangles are recorded in device pixels. These are in CSS pixels, if the page tells its ratio. */
export async function normalizedImpactedNodesForLayoutShift(
  trace: ParsedTrace,
  event: Shift,
): Promise<readonly Events.TraceImpactedNode[]> {
  const {impactedNodes} = cacheOf(trace);
  const recorded = event.args.data?.impacted_nodes;
  if (recorded && !impactedNodes.has(event)) {
    const agent = TargetManager.instance().primaryPageTarget()?.runtimeAgent();
    const ratio = (await agent?.invoke_evaluate({expression: 'window.devicePixelRatio'}))?.result?.value;
    // Without a usable ratio nothing is stored: the recorded rectangles are returned, and the next
    // call asks again. Zero is refused because it is the divisor.
    if (typeof ratio === 'number' && ratio) {
      // At a ratio of 2, a recorded 0, 100, 500, 40 becomes 0, 50, 250, 20. The nodes are copied,
      // so the trace keeps its own values.
      const scale = (rect: Events.TraceRect) => rect.map(value => value / ratio) as Events.TraceRect;
      impactedNodes.set(
        event,
        recorded.map(node => ({...node, old_rect: scale(node.old_rect), new_rect: scale(node.new_rect)})),
      );
    }
  }
  return impactedNodes.get(event) ?? recorded ?? [];
}

/** The nodes that moved and are still in the page. */
export async function sourcesForLayoutShift(trace: ParsedTrace, event: Shift): Promise<readonly LayoutShiftSource[]> {
  const {sources} = cacheOf(trace);
  const impacted = event.args.data?.impacted_nodes;
  if (impacted && !sources.has(event)) {
    const nodes = await domNodesForMultipleBackendNodeIds(
      trace,
      impacted.map(({node_id}) => node_id),
    );
    sources.set(
      event,
      impacted.flatMap(({node_id, old_rect, new_rect}) => {
        const node = nodes.get(node_id);
        // The recorded order is the one that `DOMRect` takes: x, y, width, height. The values are
        // not scaled here, so they remain device pixels.
        return node ? {node, previousRect: new DOMRect(...old_rect), currentRect: new DOMRect(...new_rect)} : [];
      }),
    );
  }
  return sources.get(event) ?? [];
}
