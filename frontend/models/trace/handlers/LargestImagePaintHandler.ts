/*
 * Finds the network request that loaded the image behind each navigation's largest contentful
 * paint. Candidates are collected as events arrive, and finalize joins them with the metric scores
 * and requests of the two handlers named in deps, whose data must be complete by then.
 */
import type {LargestImagePaintCandidate, SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import {byName} from './Handler.ts';
import * as NetworkRequests from './NetworkRequestsHandler.ts';
import * as PageLoadMetrics from './PageLoadMetricsHandler.ts';

export interface LargestImagePaintData {
  /** For the navigations whose largest contentful paint was an image. */
  lcpRequestByNavigationId: Map<string, SyntheticNetworkRequest>;
}

const emptyData = (): LargestImagePaintData => ({lcpRequestByNavigationId: new Map()});

let result = emptyData();
let candidates: LargestImagePaintCandidate[] = [];

/** The runtime cuts the URL of a candidate to this length. */
const MAX_URL_LENGTH = 100;

export function reset(): void {
  result = emptyData();
  candidates = [];
}

export const {eventNames, handleEvent} = byName({'LargestImagePaint::Candidate': event => candidates.push(event)});

function requestOfImage({event, navigation}: PageLoadMetrics.MetricScore): SyntheticNetworkRequest | undefined {
  const {nodeId, type} = event.args.data ?? {};
  // A node can have several candidates, so the last collected one that isn't later than the metric
  // event is taken.
  const candidate = candidates.findLast(
    ({pid, ts, args}) => pid === event.pid && ts <= event.ts && args.data.DOMNodeId === nodeId,
  );
  const imageUrl = candidate?.args.data.imageUrl;
  if (!imageUrl || type === 'text') {
    return undefined;
  }
  // A URL shorter than the limit has to match whole. From 100 characters on it may have been cut,
  // so a request whose URL begins with it matches too.
  const isImage = ({url}: {url: string}) =>
    url === imageUrl || (imageUrl.length >= MAX_URL_LENGTH && url?.startsWith(imageUrl));
  // The time range keeps out a request for the same image from before this navigation. Redirects
  // are compared as well, because the image may be known by an address the request has since left.
  return NetworkRequests.data().byTime.find(
    ({ts, args: {data}}) => ts >= navigation.ts && ts <= event.ts && (isImage(data) || data.redirects.some(isImage)),
  );
}

export function finalize(): void {
  for (const byNavigation of PageLoadMetrics.data().metricScoresByFrameId.values()) {
    for (const [navigationId, scores] of byNavigation) {
      const largestPaint = scores.get('LCP');
      const request = largestPaint && requestOfImage(largestPaint);
      if (request) {
        result.lcpRequestByNavigationId.set(navigationId, request);
      }
    }
  }
}

export function data(): LargestImagePaintData {
  return result;
}

export function deps(): string[] {
  return ['NetworkRequests', 'PageLoadMetrics'];
}
