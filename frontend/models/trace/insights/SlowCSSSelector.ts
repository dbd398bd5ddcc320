/*
 * Adds up what CSS selectors cost in one frame within the bounds of an insight set and picks out
 * the costliest. The recorded timings are flattened, merged into a row for each pair of selector
 * and style sheet, and those rows feed both the totals and the two top lists. One row is enough
 * for the state 'informative', and without rows the insight passes. A trace without selector stats
 * makes it throw.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {eventIsInBounds, microToMilli} from '#models/trace/helpers/Timing.ts';
import type {SelectorTiming} from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {groupBy, insightFinisher, sumOf} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'CSS Selector costs',
  description:
    'If Recalculate Style costs remain high, selector optimization can reduce them. [Optimize the selectors]({PH1}) with both high elapsed time and high slow-path %. Simpler selectors, fewer selectors, a smaller DOM, and a shallower DOM will all reduce matching costs.',
  matchAttempts: 'Match attempts',
  matchCount: 'Match count',
  elapsed: 'Elapsed time',
  topSelectors: 'Top selectors',
  total: 'Total',
  enableSelectorData:
    'No CSS selector data was found. CSS selector stats need to be enabled in the performance panel settings.',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/SlowCSSSelector', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  totalElapsedMs: Milli;
  totalMatchAttempts: number;
  totalMatchCount: number;
  topElapsedMs: SelectorTiming[];
  topMatchAttempts: SelectorTiming[];
}

const SUMMED = ['elapsed (us)', 'fast_reject_count', 'match_attempts', 'match_count'] as const;
const TOP_SELECTORS = 3;

const finish = insightFinisher<Own>('SlowCSSSelector', InsightCategory.ALL, UIStrings, i18nString);

export function generateInsight(
  {SelectorStats}: ParsedTrace,
  {frameId, bounds}: InsightSetContext,
): InsightModel & Own {
  if (!SelectorStats) {
    throw new Error('no selector stats data');
  }
  const timings = [...SelectorStats.dataForUpdateLayoutEvent].flatMap(([event, stats]) =>
    event.args.beginData?.frame === frameId && eventIsInBounds(event, bounds) ? stats.timings : [],
  );
  // A selector can be timed in several layout updates, so its timings are merged: 300 and 200 µs
  // become one row of 500. The spread makes a copy, without which the sums would be written into
  // the parsed trace.
  const rows = [...groupBy(timings, row => `${row.selector}_${row.style_sheet_id}`).values()].map(same => {
    const merged = {...same[0]};
    for (const key of SUMMED) {
      merged[key] = sumOf(same, row => row[key]);
    }
    return merged;
  });
  // Sorts a copy, so both rankings start from the same order, and equal rows stay as they first
  // appeared.
  const top = (key: (typeof SUMMED)[number]) => rows.toSorted((a, b) => b[key] - a[key]).slice(0, TOP_SELECTORS);
  return finish(rows.length ? 'informative' : 'pass', {
    totalElapsedMs: microToMilli(sumOf(rows, row => row['elapsed (us)'])),
    totalMatchAttempts: sumOf(rows, row => row.match_attempts),
    totalMatchCount: sumOf(rows, row => row.match_count),
    topElapsedMs: top('elapsed (us)'),
    topMatchAttempts: top('match_attempts'),
    relatedEvents: [],
  });
}
