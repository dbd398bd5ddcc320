/*
 * Splits the time from the navigation's start to the LCP into consecutive phases. generateInsight
 * looks up the paint, then the document request, and hands both to phasesOf, which does the
 * arithmetic in milliseconds relative to that start. No phase is judged here: the state is
 * 'informative' once there is a document request and 'pass' otherwise.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import type {LargestContentfulPaintCandidate, SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import type {Micro, Milli} from '#models/trace/types/Timing.ts';
import {documentRequestOf, insightFinisher} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {firstByteTimeOf, largestPaintOf} from './largestPaint.ts';
import {InsightCategory, type InsightModel, InsightWarning} from './Types.ts';

export const UIStrings = {
  title: 'LCP by phase',
  description:
    'Each [phase has specific improvement strategies]({PH1}). Ideally, most of the LCP time should be spent on loading the resources, not within delays.',
  timeToFirstByte: 'Time to first byte',
  resourceLoadDelay: 'Resource load delay',
  resourceLoadDuration: 'Resource load duration',
  elementRenderDelay: 'Element render delay',
  phase: 'Phase',
  duration: 'Duration',
  fieldDuration: 'Field 75th percentile',
  noLcp: 'No LCP detected',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/LCPPhases', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** They add up to the LCP. Only an image has the two of loading. */
interface Phases {
  ttfb: Milli;
  loadDelay?: Milli;
  loadTime?: Milli;
  renderDelay: Milli;
}

interface Own {
  lcpMs?: Milli;
  lcpTs?: Milli;
  lcpEvent?: LargestContentfulPaintCandidate;
  lcpRequest?: SyntheticNetworkRequest;
  phases?: Phases;
}

const finish = insightFinisher<Own>('LCPPhases', InsightCategory.LCP, UIStrings, i18nString);

export function isLCPPhases(model: InsightModel): model is InsightModel & Own {
  return model.insightKey === 'LCPPhases';
}

/** None when the times contradict each other, as for an image that was painted before it had loaded whole. */
function phasesOf(
  start: Micro,
  document: SyntheticNetworkRequest,
  lcpMs: Milli,
  image?: SyntheticNetworkRequest,
): Phases | undefined {
  const firstByte = firstByteTimeOf(document);
  if (firstByte === undefined) {
    // This also leaves generateInsight; the run function in InsightSets.ts catches it and stores
    // the error as this insight's result.
    throw new Error('no timing for document request');
  }
  const ttfb = microToMilli(firstByte - start);
  let phases: Phases = {ttfb, renderDelay: lcpMs - ttfb};
  if (image) {
    const loadStart = microToMilli(image.ts - start);
    const loadEnd = microToMilli(image.args.data.syntheticData.finishTime - start);
    // With the first byte at 200 ms, loading from 500 to 900 and the LCP at 1000, the phases are
    // 200, 300, 400 and 100, which add up to 1000. Without an image the same paint has 200 and
    // 800.
    phases = {ttfb, loadDelay: loadStart - ttfb, loadTime: loadEnd - loadStart, renderDelay: lcpMs - loadEnd};
  }
  // An image that finished at 1200 for an LCP at 1000 has a render delay of -200. The whole
  // breakdown is then dropped, as clamping one phase would break the sum. A phase of exactly 0 is
  // kept.
  return Object.values(phases).every(time => time >= 0) ? phases : undefined;
}

export function generateInsight(parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  if (!context.navigation) {
    return finish('pass', {});
  }
  const paint = largestPaintOf(parsedTrace, context);
  if (!paint) {
    return finish('pass', {warnings: [InsightWarning.NO_LCP]});
  }
  const {lcpMs, lcpEvent, lcpRequest} = paint;
  // Shared by both outcomes below, so the paint is reported even when a missing document request
  // leaves no phases. An lcpTs of 0 becomes undefined.
  const found = {
    ...paint,
    lcpTs: microToMilli(lcpEvent.ts) || undefined,
    relatedEvents: lcpRequest ? [lcpEvent, lcpRequest] : [lcpEvent],
  };
  const document = documentRequestOf(parsedTrace, context);
  return document
    ? finish('informative', {...found, phases: phasesOf(context.navigation.ts, document, lcpMs, lcpRequest)})
    : finish('pass', {...found, warnings: [InsightWarning.NO_DOCUMENT_REQUEST]});
}
