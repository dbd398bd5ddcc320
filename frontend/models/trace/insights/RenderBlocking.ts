/*
 * Lists the requests that held up a navigation's first paint and estimates how much sooner the
 * page would paint without them. generateInsight needs a recorded first paint; it then filters the
 * frame's requests with blocksFirstPaint and by time, and sorts them. If the set has a simulation,
 * savingsOf simulates the first contentful paint again with those requests taken out and adds the
 * savings to the model.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {isSyntheticNetworkRequestEventRenderBlocking} from '#models/trace/helpers/Network.ts';
import {getNavigationForTraceEvent} from '#models/trace/helpers/Trace.ts';
import type {SimulationContext} from '#models/trace/SimulationData.ts';
import type {GraphNode} from '#models/trace/simulation/Graph.ts';
import type {SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {insightFinisher} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel, InsightWarning} from './Types.ts';

export const UIStrings = {
  title: 'Render blocking requests',
  description:
    "Requests are blocking the page's initial render, which may delay LCP. [Deferring or inlining]({PH1}) can move these network requests out of the critical path.",
  renderBlockingRequest: 'Request',
  duration: 'Duration',
  noRenderBlocking: 'No render blocking requests for this navigation',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/RenderBlocking', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  /** Longest first. */
  renderBlockingRequests: SyntheticNetworkRequest[];
  requestIdToWastedMs?: Map<string, Milli>;
}

const MIN_WASTED: Milli = 50;

const finish = insightFinisher<Own>('RenderBlocking', InsightCategory.LCP, UIStrings, i18nString);

export function isRenderBlocking(model: InsightModel): model is InsightModel & Own {
  return model.insightKey === 'RenderBlocking';
}

/** What blocks the parser in the body holds up the first paint only when it comes early, which its priority tells. */
function blocksFirstPaint(request: SyntheticNetworkRequest): boolean {
  const {renderBlocking, priority, resourceType} = request.args.data;
  // 'High' is enough only for a script: a stylesheet of that priority that blocks the parser in
  // the body is left out, while one with 'VeryHigh' is kept.
  const isEarly = priority === 'VeryHigh' || (priority === 'High' && resourceType === 'Script');
  return (
    isSyntheticNetworkRequestEventRenderBlocking(request) && (renderBlocking !== 'in_body_parser_blocking' || isEarly)
  );
}

function savingsOf(requests: SyntheticNetworkRequest[], {simulator, metrics}: SimulationContext, lcpIsImage: boolean) {
  const {optimisticGraph, optimisticEstimate} = metrics.firstContentfulPaint;
  const requestIdToWastedMs = new Map<string, Milli>();
  const removed = new Set<GraphNode>();
  for (const [node, {duration}] of optimisticEstimate.nodeTimings) {
    // The root is skipped, as removing it would take along everything that depends on it.
    if (node.type === 'network' && node !== optimisticGraph && requests.includes(node.rawRequest)) {
      // What depends on a blocking request goes with it, even if that request proves too short to
      // be listed below.
      node.traverse(dependent => removed.add(dependent));
      // Rounded before the comparison, so 49.6 ms counts as 50.
      if (Math.round(duration) >= MIN_WASTED) {
        requestIdToWastedMs.set(node.id, Math.round(duration));
      }
    }
  }
  // All of them are removed in one simulation, because requests can overlap and adding their
  // durations would overstate the gain. It is skipped when no request reaches MIN_WASTED, and the
  // saving is then 0.
  const without =
    requestIdToWastedMs.size && simulator.simulate(optimisticGraph.cloneWithRelationships(node => !removed.has(node)));
  // An estimate of 1800 ms against 1500 without the requests saves 300 for FCP, and for LCP as
  // well unless the LCP is an image, which gets 0. A slower second simulation is clamped to 0.
  const saving = without ? Math.round(Math.max(0, optimisticEstimate.timeInMs - without.timeInMs)) : 0;
  return {requestIdToWastedMs, metricSavings: {FCP: saving, LCP: lcpIsImage ? 0 : saving}};
}

export function generateInsight(
  parsedTrace: ParsedTrace,
  {navigation, navigationId = '', frameId, simulation}: InsightSetContext,
): InsightModel & Own {
  const {PageLoadMetrics, NetworkRequests, Meta, LargestImagePaint} = parsedTrace;
  const firstPaint = PageLoadMetrics.metricScoresByFrameId.get(frameId)?.get(navigationId)?.get('FP')?.event.ts;
  if (firstPaint === undefined) {
    return finish('pass', {renderBlockingRequests: [], ...(navigation && {warnings: [InsightWarning.NO_FP]})});
  }
  // A request that finished after the first paint cannot have held it up. The filter returns a new
  // array, so the sort leaves byTime in its order.
  const requests = NetworkRequests.byTime
    .filter(
      request =>
        request.args.data.frame === frameId &&
        blocksFirstPaint(request) &&
        request.args.data.syntheticData.finishTime <= firstPaint &&
        getNavigationForTraceEvent(request, frameId, Meta.navigationsByFrameId) === navigation,
    )
    .sort((a, b) => b.dur - a.dur);
  // Without a simulation the last spread adds nothing, so the model has neither metricSavings nor
  // requestIdToWastedMs from here.
  return finish(requests.length ? 'fail' : 'pass', {
    renderBlockingRequests: requests,
    relatedEvents: requests,
    ...(simulation && savingsOf(requests, simulation, LargestImagePaint.lcpRequestByNavigationId.has(navigationId))),
  });
}
