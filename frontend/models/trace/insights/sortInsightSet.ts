/*
 * Puts the insights of a set in order by replacing its model with a new object whose keys are
 * inserted in that order. For LCP, INP and CLS it compares the score of the observed value with
 * the score after the promised savings, and weights the difference. Equal gains are decided by a
 * fixed list of names.
 */
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import type {MetaData} from '#models/trace/types/File.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {
  calculateMetricWeightsForSorting,
  evaluateCLSMetricScore,
  evaluateINPMetricScore,
  evaluateLCPMetricScore,
  getCLS,
  getINP,
  getLCP,
  sumOf,
} from './Common.ts';
import type {InsightSet, TraceInsightSets} from './InsightSets.ts';
import type {InsightModel, InsightName} from './Types.ts';

/** Among insights that promise the same gain. */
const BASE_ORDER: readonly string[] = [
  'InteractionToNextPaint',
  'LCPPhases',
  'LCPDiscovery',
  'CLSCulprits',
  'RenderBlocking',
  'NetworkDependencyTree',
  'ImageDelivery',
  'DocumentLatency',
  'FontDisplay',
  'Viewport',
  'DOMSize',
  'ThirdParties',
  'DuplicatedJavaScript',
  'SlowCSSSelector',
  'ForcedReflow',
  'Cache',
  'ModernHTTP',
  'LegacyJavaScript',
] satisfies InsightName[];

/** Stands in where nobody interacted, so that savings of INP still count. */
const ASSUMED_INP: Micro = 200_000;

/** Orders the set's insights by how much mending each would raise the scores of the page's metrics. */
export function sortInsightSet(sets: TraceInsightSets, set: InsightSet, metadata: MetaData | null | undefined): void {
  const weights = calculateMetricWeightsForSorting(set, metadata);
  const metrics = [
    ['LCP', weights.lcp, microToMilli(getLCP(sets, set.id)?.value ?? 0), evaluateLCPMetricScore],
    ['INP', weights.inp, microToMilli(getINP(sets, set.id)?.value ?? ASSUMED_INP), evaluateINPMetricScore],
    ['CLS', weights.cls, getCLS(sets, set.id).value, evaluateCLSMetricScore],
  ] as const;
  // A weight of 0.5 and a score that rises from 0.6 to 0.8 add 0.1. Savings of FCP count for
  // nothing here, and an insight that ended in an error gains 0 but stays in the set.
  const gainOf = (model: InsightModel | Error) =>
    model instanceof Error
      ? 0
      : sumOf(
          metrics,
          ([name, weight, observed, score]) =>
            weight * (score(observed - (model.metricSavings?.[name] ?? 0)) - score(observed)),
        );
  // Without the check, `indexOf` would give -1 for an unlisted name and put it first rather than
  // last.
  const rankOf = (name: string) => (BASE_ORDER.includes(name) ? BASE_ORDER.indexOf(name) : BASE_ORDER.length);
  set.model = Object.fromEntries(
    Object.entries(set.model).sort(
      ([a, first], [b, second]) => gainOf(second) - gainOf(first) || rankOf(a) - rankOf(b),
    ),
  );
}
