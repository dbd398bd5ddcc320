/*
 * Writes an insight from a performance trace as markdown for a prompt. `formatInsight` sets the
 * frame of title, summary, details and resources. The details depend on which type guard accepts
 * the insight, and several kinds start with the same paragraph about LCP, looked up in the parsed
 * trace by frame and navigation. Where the data for a part is missing, that part is an empty
 * string and the headings are still written.
 */
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {metricIsLCP} from '#models/trace/handlers/PageLoadMetricsHandler.ts';
import {isDocumentLatency} from '#models/trace/insights/DocumentLatency.ts';
import {isINP} from '#models/trace/insights/InteractionToNextPaint.ts';
import {isLCPDiscovery} from '#models/trace/insights/LCPDiscovery.ts';
import {isLCPPhases} from '#models/trace/insights/LCPPhases.ts';
import {isRenderBlocking} from '#models/trace/insights/RenderBlocking.ts';
import type {InsightModel, InsightName} from '#models/trace/insights/Types.ts';
import {isLargestContentfulPaintCandidate} from '#models/trace/types/Events.ts';
import type {ActiveInsight} from '#panels/timeline/forward/ActiveInsight.ts';
import {INSIGHT_NOTES} from './insightNotes.ts';
import {formatMicro, formatMilli, TraceRequestFormatter} from './TraceRequestFormatter.ts';

const CHECKS_TITLE = 'The result of the checks for this insight are:';

/**
 * The pair `['Compression was applied', false]` becomes `- Compression was applied: FAILED`.
 */
function formatChecks(checks: Array<[name: string, value: boolean]>): string {
  return [CHECKS_TITLE, ...checks.map(([name, value]) => `- ${name}: ${value ? 'PASSED' : 'FAILED'}`)].join('\n');
}

/** Describes an insight to the AI service. */
export class InsightTextFormatter {
  readonly #insight: InsightModel;
  readonly #parsedTrace: ParsedTrace;

  constructor({insight, parsedTrace}: Pick<ActiveInsight, 'insight' | 'parsedTrace'>) {
    this.#insight = insight;
    this.#parsedTrace = parsedTrace;
  }

  formatInsight(): string {
    const {title, insightKey, description} = this.#insight;
    // An insight without notes falls back to its own description and an empty list of links. The
    // cast doesn't prove that the key exists, hence the `?? {}`.
    const {summary = description, resources = []} = INSIGHT_NOTES[insightKey as InsightName] ?? {};
    return [
      `## Insight Title: ${title}`,
      `## Insight Summary:\n${summary}`,
      `## Detailed analysis:\n${this.#formatDetails()}`,
      `## External resources:\n${resources.map(url => `- ${url}`).join('\n')}`,
    ].join('\n\n');
  }

  #formatDetails(): string {
    const insight = this.#insight;
    const parsedTrace = this.#parsedTrace;
    // Each guard narrows the type for its block and each block returns, so the first match
    // decides. An insight that no block takes gets an empty analysis.
    if (isLCPPhases(insight)) {
      const {ttfb, loadDelay, loadTime, renderDelay} = insight.phases ?? {};
      // Only undefined phases are dropped, and a phase of 0 is kept. With just `ttfb` and
      // `renderDelay` set there are two lines, and the sentence below says "the 2 phases".
      const phases = Object.entries({
        'Time to first byte': ttfb,
        'Load delay': loadDelay,
        'Load time': loadTime,
        'Render delay': renderDelay,
      }).flatMap(([name, time]) => (time === undefined ? [] : `- ${name}: ${formatMilli(time)}`));
      // `lcpMs` only decides whether there is anything to say; the time in the text comes from
      // `#formatLCP`.
      return insight.lcpMs
        ? [
            this.#formatLCP(),
            `We can break this time down into the ${phases.length} phases that combine to make up the LCP time:`,
            phases.join('\n'),
          ].join('\n\n')
        : '';
    }
    if (isLCPDiscovery(insight)) {
      const {checklist, lcpEvent, lcpRequest, earliestDiscoveryTimeTs} = insight;
      if (!checklist || !lcpEvent || !lcpRequest || !earliestDiscoveryTimeTs) {
        return '';
      }
      const {priorityHinted, eagerlyLoaded, requestDiscoverable} = checklist;
      const checks = [priorityHinted, eagerlyLoaded, requestDiscoverable];
      return `${this.#formatLCP()}\n\n${formatChecks(checks.map(({label, value}) => [label, value]))}`;
    }
    if (isRenderBlocking(insight)) {
      return [
        'Here is a list of the network requests that were render blocking on this page and their duration:',
        ...insight.renderBlockingRequests.map(request => TraceRequestFormatter.networkRequest(request, parsedTrace)),
      ].join('\n\n');
    }
    if (isDocumentLatency(insight)) {
      if (!insight.data?.documentRequest) {
        return '';
      }
      const {checklist, documentRequest} = insight.data;
      const options = {verbose: true, customTitle: 'Document network request'};
      return [
        this.#formatLCP(),
        TraceRequestFormatter.networkRequest(documentRequest, parsedTrace, options),
        formatChecks([
          ['The request was not redirected', checklist.noRedirects.value],
          ['Server responded quickly', checklist.serverResponseIsFast.value],
          ['Compression was applied', checklist.usesCompression.value],
        ]),
      ].join('\n\n');
    }
    // The event is part of the condition, so an INP insight without an interaction falls through
    // to the empty string.
    if (isINP(insight) && insight.longestInteractionEvent) {
      // These times go through `formatMicro`, while the LCP phases above go through `formatMilli`.
      // The units differ by a factor of 1000, so the two can't be swapped.
      const {type, dur, inputDelay, mainThreadHandling, presentationDelay} = insight.longestInteractionEvent;
      return `The longest interaction on the page was a \`${type}\` which had a total duration of \`${formatMicro(dur)}\`. The timings of each of the three phases were:

1. Input delay: ${formatMicro(inputDelay)}
2. Processing duration: ${formatMicro(mainThreadHandling)}
3. Presentation delay: ${formatMicro(presentationDelay)}.`;
    }
    return '';
  }

  #formatLCP(): string {
    const {navigationId, frameId} = this.#insight;
    const {PageLoadMetrics, LargestImagePaint} = this.#parsedTrace;
    const score =
      navigationId && frameId
        ? PageLoadMetrics.metricScoresByFrameId.get(frameId)?.get(navigationId)?.get('LCP')
        : undefined;
    // Without a navigation there is no score, so at run time `!score` would do. The test of
    // `navigationId` narrows its type for the lookup below.
    if (!navigationId || !score || !metricIsLCP(score) || !isLargestContentfulPaintCandidate(score.event)) {
      return '';
    }
    // No request for the navigation is taken to mean that the largest paint was text.
    const request = LargestImagePaint.lcpRequestByNavigationId.get(navigationId);
    return [
      `The Largest Contentful Paint (LCP) time for this navigation was ${formatMicro(score.timing)}.`,
      request
        ? `The LCP resource was fetched from \`${request.args.data.url}\`.`
        : 'The LCP is text based and was not fetched from the network.',
    ].join('\n');
  }
}
