/*
 * Looks up the largest paint of a navigation and the time of a request's first byte. The paint's
 * time comes out in milliseconds, the first byte's in microseconds. Callers must be ready for null
 * from the one and undefined from the other.
 */
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {microToMilli, milliToMicro, secondsToMicro} from '#models/trace/helpers/Timing.ts';
import {isLargestContentfulPaintCandidate, type SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import type {InsightSetContext} from './InsightSets.ts';

/**
 * The data that both LCP insights need. Null without a largest paint; throws when the navigation has no metrics at all.
 */
export function largestPaintOf(parsedTrace: ParsedTrace, {frameId, navigationId = ''}: InsightSetContext) {
  const ofFrame = parsedTrace.PageLoadMetrics.metricScoresByFrameId.get(frameId);
  const scores = ofFrame?.get(navigationId);
  if (!scores) {
    throw new Error(ofFrame ? 'no navigation metrics' : 'no frame metrics');
  }
  const score = scores.get('LCP');
  return score && isLargestContentfulPaintCandidate(score.event)
    ? {
        lcpMs: microToMilli(score.timing),
        lcpEvent: score.event,
        lcpRequest: parsedTrace.LargestImagePaint.lcpRequestByNavigationId.get(navigationId),
      }
    : null;
}

export function firstByteTimeOf({
  args: {
    data: {timing},
  },
}: SyntheticNetworkRequest): Micro | undefined {
  // `requestTime` is in seconds and the header times are milliseconds counted from it, so both
  // become microseconds before they are added: 2 s and 150 ms give 2,150,000.
  return (
    timing && secondsToMicro(timing.requestTime) + milliToMicro(timing.receiveHeadersStart ?? timing.receiveHeadersEnd)
  );
}
