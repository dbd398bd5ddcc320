/*
 * Turns the insight models of a trace into short lists of findings, keyed by insight name. A table
 * holds one function for each supported insight, which picks the telling values out of that
 * insight's model. `insightDetails` runs the whole table over one insight set, and an insight that
 * is an Error gets an empty list.
 */
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import {UIStrings as SizeStrings, i18nString as sizeString} from '#models/trace/insights/DOMSize.ts';
import {UIStrings as ReflowStrings, i18nString as reflowString} from '#models/trace/insights/ForcedReflow.ts';
import type {InsightSet} from '#models/trace/insights/InsightSets.ts';
import type {Checklist, InsightName, ModelOf} from '#models/trace/insights/Types.ts';
import type {Finding} from '#services/page_audits/AuditReport.ts';

/**
 * An entry with a falsy value counts as failed. Without a checklist there are no findings.
 */
const failuresIn = (checklist: Checklist = {}): Finding[] =>
  Object.values(checklist).flatMap(({label, value}) => (value ? [] : {text: label, value: '✗'}));

/** What an insight complains about, for those whose events alone don't tell. */
const DETAILS: {[Name in InsightName]?: (insight: ModelOf<Name>) => Finding[]} = {
  // The set drops repeated culprits. It is empty if there is no worst cluster or the map has no
  // entry for it.
  CLSCulprits: ({worstCluster, topCulpritsByCluster}) =>
    [...new Set(worstCluster && topCulpritsByCluster.get(worstCluster))].map(text => ({text})),
  DocumentLatency: ({data}) => failuresIn(data?.checklist),
  LCPDiscovery: ({checklist}) => failuresIn(checklist),
  Viewport: ({viewportEvent}) =>
    viewportEvent ? [{text: `<meta name="viewport" content="${viewportEvent.args.data.content}">`}] : [],
  // Without statistics all three values are undefined and their rows are dropped. A count of 0 is
  // kept, since only undefined is filtered out.
  DOMSize({maxDOMStats}) {
    const {totalElements, maxDepth, maxChildren} = maxDOMStats?.args.data ?? {};
    return [
      {text: sizeString(SizeStrings.totalElements), value: totalElements},
      {text: sizeString(SizeStrings.maxDOMDepth), value: maxDepth?.depth},
      {text: sizeString(SizeStrings.maxChildren), value: maxChildren?.numChildren},
    ].flatMap(({text, value}) => (value === undefined ? [] : {text, value: String(value)}));
  },
  // Sorts a copy, the longest total time first, so the model keeps its own order. Times are in
  // microseconds: 2500 is formatted as 2.5 milliseconds. An entry without a frame gets the
  // "unattributed" label and no source.
  ForcedReflow: ({aggregatedBottomUpData}) =>
    aggregatedBottomUpData
      .toSorted((a, b) => b.totalTime - a.totalTime)
      .map(({bottomUpData: frame, totalTime}) => ({
        text: frame ? frame.functionName : reflowString(ReflowStrings.unattributed),
        source: frame?.url ? {url: frame.url, line: frame.lineNumber, column: frame.columnNumber} : undefined,
        value: millisToString(microToMilli(totalTime)),
      })),
};

export function insightDetails(insights: InsightSet['model']): Record<string, Finding[]> {
  const detailsOf = <Name extends InsightName>(name: Name): Finding[] => {
    const insight = insights[name];
    return insight instanceof Error ? [] : (DETAILS[name]?.(insight as ModelOf<Name>) ?? []);
  };
  return Object.fromEntries((Object.keys(DETAILS) as InsightName[]).map(name => [name, detailsOf(name)]));
}
