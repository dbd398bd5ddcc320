/*
 * Reports what other parties' code cost a page within the bounds of an insight set. The summaries
 * per entity come ready-made, and the page's own entity is looked up by the document's URL to tell
 * it from the rest. The full list goes into the result, while the verdict and the related events
 * rest on the others alone.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {type EntitySummary, summarizeThirdParties} from '#models/trace/extras/ThirdParties.ts';
import {type Entity, getEntityForUrl} from '#models/trace/handlers/helpers.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {documentURLOf, insightFinisher} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: '3rd parties',
  description:
    "3rd party code can significantly impact load performance. [Reduce and defer loading of 3rd party code]({PH1}) to prioritize your page's content.",
  columnThirdParty: '3rd party',
  columnTransferSize: 'Transfer size',
  columnMainThreadTime: 'Main thread time',
  noThirdParties: 'No third parties found',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/ThirdParties', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  /** The first party's is among them. */
  summaries: EntitySummary[];
  firstPartyEntity?: Entity;
}

const finish = insightFinisher<Own>('ThirdParties', InsightCategory.ALL, UIStrings, i18nString);

export function generateInsight(parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  const summaries = summarizeThirdParties(parsedTrace, context.bounds);
  const firstPartyEntity = getEntityForUrl(
    documentURLOf(parsedTrace, context),
    parsedTrace.Renderer.entityMappings.createdEntityCache,
  );
  // Entities are compared by identity, so the lookup must return the very object that the
  // summaries hold. Where no first party is found, the summaries that have an entity all count as
  // others.
  const others = summaries.filter(({entity}) => entity !== firstPartyEntity);
  return finish(others.length ? 'informative' : 'pass', {
    summaries,
    firstPartyEntity,
    relatedEvents: others.flatMap(summary => summary.relatedEvents),
  });
}
