/*
 * Converts each usable insight of a trace into an audit result. Insights that failed, carry
 * warnings or don't apply to the recording are left out. The findings of an insight that didn't
 * pass are its prepared details, followed by the addresses found in its related events.
 */
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {relatedEventsOf} from '#models/trace/insights/Common.ts';
import type {InsightModel, InsightName} from '#models/trace/insights/Types.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {AuditResult, Finding} from './AuditReport.ts';
import type {Evidence} from './evidence/Evidence.ts';
import type {TraceFacts} from './evidence/TraceFacts.ts';

/**
 * Limits the addresses from events. Prepared details come on top of it.
 */
const MAX_FINDINGS = 20;

/** Insights that don't apply if the trace contains no page load. */
const OF_A_LOAD: ReadonlySet<string> = new Set([
  'LCPPhases',
  'LCPDiscovery',
  'RenderBlocking',
  'NetworkDependencyTree',
  'DocumentLatency',
  'Viewport',
  'LegacyJavaScript',
  'DuplicatedJavaScript',
] satisfies InsightName[]);

/**
 * An event without an address gives no finding. Durations are in microseconds, so 1500 is
 * formatted as 1.5 milliseconds, and a duration of 0 is left out.
 */
function findingOf({args, dur = 0}: Event): Finding[] {
  const url = args?.data?.url;
  return typeof url === 'string' && url ? [{url, value: dur ? millisToString(dur / 1000) : undefined}] : [];
}

function findingsOf(insight: InsightModel): Finding[] {
  const byAddress = new Map<string, Finding>();
  for (const event of relatedEventsOf(insight).keys()) {
    for (const finding of findingOf(event)) {
      // The first event with an address wins; later ones change neither its value nor its place.
      byAddress.set(finding.url!, byAddress.get(finding.url!) ?? finding);
    }
  }
  return [...byAddress.values()].slice(0, MAX_FINDINGS);
}

/**
 * Interaction to Next Paint depends on whether the metric was measured. Other insights need a
 * navigation only if they are in the list above.
 */
function applies(name: string, {navigationId}: InsightModel, {interactionToNextPaint}: TraceFacts): boolean {
  return name === 'InteractionToNextPaint'
    ? interactionToNextPaint !== undefined
    : navigationId !== undefined || !OF_A_LOAD.has(name);
}

/** Audits from the trace's insights. They explain the metrics but have no weight in the score. */
export function insightAudits({trace}: Evidence): AuditResult[] {
  return Object.entries(trace?.insights ?? {}).flatMap(([name, insight]) => {
    if (insight instanceof Error || insight.warnings?.length || !applies(name, insight, trace!)) {
      return [];
    }
    const {title, description, state, metricSavings = {}} = insight;
    // The largest saving, not the sum: 200 for FCP and 350 for LCP give 350.
    const saving = Math.max(metricSavings.FCP ?? 0, metricSavings.LCP ?? 0, metricSavings.INP ?? 0);
    return {
      id: `${toKebabCase(name)}-insight`,
      title,
      description,
      score: state === 'informative' ? null : Number(state === 'pass'),
      weight: 0,
      displayValue: saving && state !== 'pass' ? `−${millisToString(saving)}` : undefined,
      findings: state === 'pass' ? [] : [...(trace!.insightDetails[name] ?? []), ...findingsOf(insight)],
    };
  });
}
