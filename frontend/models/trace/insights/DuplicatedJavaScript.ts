/*
 * Finds modules that are contained in more than one script and estimates what the extra copies
 * cost. The set's scripts go to computeScriptDuplication, whose two groupings are passed on
 * unchanged for display. From the plain grouping, generateInsight collects the scripts involved
 * and the size of the surplus copies, which Common.ts converts to transfer bytes and simulated
 * savings.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {computeScriptDuplication, type ScriptDuplication} from '#models/trace/extras/ScriptDuplication.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Script} from '#models/trace/handlers/ScriptsHandler.ts';
import {
  documentURLOf,
  insightFinisher,
  metricSavingsForScriptBytes,
  requestsOfScripts,
  scriptsOfSet,
} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'Duplicated JavaScript',
  description:
    'Remove large, duplicate JavaScript modules from bundles to reduce unnecessary bytes consumed by network activity.',
  viewTreemap: 'View Treemap',
  columnSource: 'Source',
  columnDuplicatedBytes: 'Duplicated bytes',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/DuplicatedJavaScript', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  duplication: ScriptDuplication;
  duplicationGroupedByNodeModules: ScriptDuplication;
  scriptsWithDuplication: Script[];
  /**
   * All scripts of the set, including those without duplicates.
   */
  scripts: Script[];
  mainDocumentUrl: string;
}

const finish = insightFinisher<Own>('DuplicatedJavaScript', InsightCategory.LCP, UIStrings, i18nString);

export function generateInsight(parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  // Empty without a navigation, in which case the insight passes.
  const scripts = scriptsOfSet(parsedTrace, context);
  const maps = computeScriptDuplication({scripts});
  const copies = [...maps.duplication.values()].map(({duplicates}) => duplicates);
  // A script can hold several duplicated modules, and the Set lists it once.
  const scriptsWithDuplication = [...new Set(copies.flat().map(({script}) => script))];
  // One copy of each module is needed, so the first in its list is not counted. Copies of 50, 40
  // and 30 bytes waste 70. A script may occur in several pairs; metricSavingsForScriptBytes adds
  // them up by request.
  const wasted = copies.flatMap(list => list.slice(1)).map(copy => [copy.script, copy.attributedSize] as const);
  return finish(copies.length ? 'fail' : 'pass', {
    ...maps,
    scripts,
    scriptsWithDuplication,
    mainDocumentUrl: documentURLOf(parsedTrace, context),
    metricSavings: metricSavingsForScriptBytes(wasted, context),
    relatedEvents: requestsOfScripts(scriptsWithDuplication),
  });
}
