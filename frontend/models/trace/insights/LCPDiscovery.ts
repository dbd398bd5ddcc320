/*
 * Checks whether the LCP image could be found early and estimates what its late request cost.
 * generateInsight stops with a pass for a set without a navigation, for a missing paint or
 * document request, and for an LCP without a request, in that order. What remains goes through
 * three checks; the image must meet all of them to pass, and only a failure is given a delay.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import type {LargestContentfulPaintCandidate, SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {documentRequestOf, insightFinisher} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {firstByteTimeOf, largestPaintOf} from './largestPaint.ts';
import {type Checklist, InsightCategory, type InsightModel, InsightWarning} from './Types.ts';

export const UIStrings = {
  title: 'LCP request discovery',
  description:
    'The sooner the browser [finds the LCP image]({PH1}), the sooner it can paint it. Name the image in the HTML, give it a high priority and do not load it lazily.',
  fetchPriorityApplied: 'Has fetchpriority=high',
  fetchPriorityShouldBeApplied: 'Should have fetchpriority=high',
  requestDiscoverable: 'Can be found in the initial document',
  lazyLoadNotApplied: 'Is not loaded lazily',
  lcpLoadDelay: 'The LCP image was requested {PH1} later than it could have been.',
  noLcp: 'No LCP detected',
  noLcpResource: 'The LCP is not an image, so it has no request',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/LCPDiscovery', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  lcpEvent?: LargestContentfulPaintCandidate;
  lcpRequest?: SyntheticNetworkRequest;
  /** When the document began to arrive. */
  earliestDiscoveryTimeTs?: Micro;
  checklist?: Checklist<'priorityHinted' | 'requestDiscoverable' | 'eagerlyLoaded'>;
}

const finish = insightFinisher<Own>('LCPDiscovery', InsightCategory.LCP, UIStrings, i18nString);

export function isLCPDiscovery(model: InsightModel): model is InsightModel & Own {
  return model.insightKey === 'LCPDiscovery';
}

export function generateInsight(parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  if (!context.navigation) {
    return finish('pass', {});
  }
  const paint = largestPaintOf(parsedTrace, context);
  const document = documentRequestOf(parsedTrace, context);
  // A missing paint takes precedence: when both are missing, the warning is NO_LCP alone.
  if (!paint || !document) {
    return finish('pass', {warnings: [paint ? InsightWarning.NO_DOCUMENT_REQUEST : InsightWarning.NO_LCP]});
  }
  const {lcpEvent, lcpRequest} = paint;
  if (!lcpRequest) {
    return finish('pass', {lcpEvent});
  }
  const {initiator, isLinkPreload, fetchPriorityHint} = lcpRequest.args.data;
  const isHinted = fetchPriorityHint === 'high';
  // Discoverable means preloaded, or started by the parser with the document's own URL as the
  // initiator. An image that a script asked for fails this unless it is preloaded. Only the value
  // 'lazy' fails the last check, so a paint with no loading attribute counts as eager.
  const checklist = {
    priorityHinted: {
      label: isHinted ? i18nString(UIStrings.fetchPriorityApplied) : i18nString(UIStrings.fetchPriorityShouldBeApplied),
      value: isHinted,
    },
    requestDiscoverable: {
      label: i18nString(UIStrings.requestDiscoverable),
      value: isLinkPreload || (initiator?.type === 'parser' && initiator.url === document.args.data.url),
    },
    eagerlyLoaded: {label: i18nString(UIStrings.lazyLoadNotApplied), value: lcpEvent.args.data?.loadingAttr !== 'lazy'},
  };
  const earliestDiscoveryTimeTs = firstByteTimeOf(document);
  const passes = Object.values(checklist).every(check => check.value);
  // Runs from the document's first byte to the start of the image request, in microseconds:
  // 200,000 and 650,000 give 450,000, reported as 450 ms. A request that started before the first
  // byte is clamped to 0. An unknown first byte makes the difference minus infinity, which ends at
  // 0 as well.
  const delay = passes ? 0 : Math.max(0, lcpRequest.ts - (earliestDiscoveryTimeTs ?? Infinity));
  return finish(passes ? 'pass' : 'fail', {
    lcpEvent,
    lcpRequest,
    earliestDiscoveryTimeTs,
    checklist,
    relatedEvents: [lcpEvent, lcpRequest],
    metricSavings: {LCP: Math.round(microToMilli(delay))},
  });
}
