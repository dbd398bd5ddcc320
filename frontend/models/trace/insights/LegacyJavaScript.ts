/*
 * Reports the scripts of an insight set whose legacy code wastes a notable number of bytes.
 * generateInsight runs the detector on the larger scripts, keeps the results that reach a limit,
 * and derives the related requests and the metric savings from that same sorted list.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {detectLegacyJavaScript, type LegacyCodeResult} from '#models/trace/extras/LegacyCode.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Script} from '#models/trace/handlers/ScriptsHandler.ts';
import {insightFinisher, metricSavingsForScriptBytes, requestsOfScripts, scriptsOfSet} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'Legacy JavaScript',
  description:
    "Polyfills and transforms enable legacy browsers to use new JavaScript features. However, many aren't necessary for modern browsers. Consider modifying your JavaScript build process to not transpile [Baseline]({PH1}#baseline) features, unless you know you must support legacy browsers. [Learn why most sites can deploy ES6+ code without transpiling]({PH1})",
  columnScript: 'Script',
  columnWastedBytes: 'Wasted bytes',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/LegacyJavaScript', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  /** The most wasteful first. */
  legacyJavaScriptResults: Map<Script, LegacyCodeResult>;
}

/**
 * Serves as the least length of a script's content and as the least estimated saving. Both limits
 * are inclusive: 5000 counts, 4999 does not.
 */
const MIN_BYTES = 5000;

const finish = insightFinisher<Own>('LegacyJavaScript', InsightCategory.ALL, UIStrings, i18nString);

export function generateInsight(parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  // The length is tested before the detector runs, so short scripts are not analysed. A script
  // without content counts as length 0.
  const results = scriptsOfSet(parsedTrace, context)
    .filter(({content = ''}) => content.length >= MIN_BYTES)
    .map(script => [script, detectLegacyJavaScript(script)] as const)
    .filter(([, result]) => result.estimatedByteSavings >= MIN_BYTES)
    .sort(([, a], [, b]) => b.estimatedByteSavings - a.estimatedByteSavings);
  const relatedEvents = requestsOfScripts(results.map(([script]) => script));
  // The requests decide the state, not the results: if no request turns up for the scripts, they
  // stay in the map under a 'pass'. The map keeps the sorted order, as it iterates by insertion.
  return finish(relatedEvents.length ? 'fail' : 'pass', {
    legacyJavaScriptResults: new Map(results),
    relatedEvents,
    metricSavings: metricSavingsForScriptBytes(
      results.map(([script, result]) => [script, result.estimatedByteSavings] as const),
      context,
    ),
  });
}
