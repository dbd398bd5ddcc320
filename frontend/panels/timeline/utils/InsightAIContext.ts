/*
 * Cuts out of a parsed trace what belongs to one insight. Its network requests and its call tree
 * are limited by the same time window, so they describe the same stretch of the trace. The window
 * and the choice of thread both depend on the insight's navigation; without a known one, the
 * window starts with the trace and any main thread will do.
 */
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {threadsInTrace} from '#models/trace/handlers/Threads.ts';
import {traceWindowFromMicroSeconds} from '#models/trace/helpers/Timing.ts';
import {endOf} from '#models/trace/helpers/Trace.ts';
import {isLCPPhases} from '#models/trace/insights/LCPPhases.ts';
import type {InsightModel} from '#models/trace/insights/Types.ts';
import type {NavigationStart, SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import type {TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {AICallTree} from './AICallTree.ts';

function navigationOf({navigationId}: InsightModel, {Meta}: ParsedTrace): NavigationStart | undefined {
  return navigationId ? Meta.navigationsByNavigationId.get(navigationId) : undefined;
}

/** From the insight's navigation to the next one, or to the largest paint when the insight is about its phases. */
function windowOf(insight: InsightModel, parsedTrace: ParsedTrace): TraceWindowMicro {
  const {traceBounds, mainFrameNavigations} = parsedTrace.Meta;
  const navigation = navigationOf(insight, parsedTrace);
  const start = navigation?.ts ?? traceBounds.min;
  if (isLCPPhases(insight) && insight.lcpEvent) {
    return traceWindowFromMicroSeconds(start, insight.lcpEvent.ts);
  }
  // With main-frame navigations at 100 and 900, an insight of the first gets 100 to 900, and one
  // of the last runs to the end of the trace. An index of -1 must be ruled out, or index + 1 would
  // pick the first navigation as the next.
  const index = mainFrameNavigations.findIndex(({args}) => args.data?.navigationId === insight.navigationId);
  const next = navigation && index !== -1 ? mainFrameNavigations[index + 1] : undefined;
  return traceWindowFromMicroSeconds(start, next?.ts ?? traceBounds.max);
}

/** What the AI agent asks about the trace around an insight. */
export const AIQueries = {
  /** Those that lie completely in the insight's time. */
  networkRequests(insight: InsightModel, parsedTrace: ParsedTrace): SyntheticNetworkRequest[] {
    const {min, max} = windowOf(insight, parsedTrace);
    return parsedTrace.NetworkRequests.byTime.filter(
      request => request.ts >= min && endOf(request) <= max && !request.args.data.url.startsWith('data:'),
    );
  },

  networkRequest(parsedTrace: ParsedTrace, url: string): SyntheticNetworkRequest | null {
    return parsedTrace.NetworkRequests.byTime.find(({args}) => args.data.url === url) ?? null;
  },

  mainThreadActivity(insight: InsightModel, parsedTrace: ParsedTrace): AICallTree | null {
    const navigation = navigationOf(insight, parsedTrace);
    // Without a navigation of the outermost main frame, pid and tid stay undefined, and the search
    // below takes the first thread of type MAIN_THREAD.
    const {pid, tid} = navigation?.args.data?.isOutermostMainFrame ? navigation : {};
    const thread = threadsInTrace(parsedTrace).find(thread =>
      pid && tid ? thread.pid === pid && thread.tid === tid : thread.type === 'MAIN_THREAD',
    );
    return thread ? AICallTree.fromTimeOnThread({thread, parsedTrace, bounds: windowOf(insight, parsedTrace)}) : null;
  },
};
