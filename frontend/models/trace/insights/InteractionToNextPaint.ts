/*
 * Picks the one interaction that stands for INP within an insight set. generateInsight keeps the
 * interaction events that start inside the set's bounds, reduces those that share an interactionId
 * to the longest, sorts them by duration and takes one from near the top. That pair goes out both
 * as longestInteractionEvent and as the only related event.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {LONG_INTERACTION_THRESHOLD} from '#models/trace/handlers/UserInteractionsHandler.ts';
import {timestampIsInBounds} from '#models/trace/helpers/Timing.ts';
import type {SyntheticInteractionPair} from '#models/trace/types/Events.ts';
import {groupBy, insightFinisher, maxBy} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'INP by phase',
  description:
    'Start investigating with the longest phase. [Delays can be minimized]({PH1}). To reduce processing duration, [optimize the main-thread costs]({PH1}#main-thread), often JS.',
  phase: 'Phase',
  duration: 'Duration',
  inputDelay: 'Input delay',
  processingDuration: 'Processing duration',
  presentationDelay: 'Presentation delay',
  noInteractions: 'No interactions detected',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/InteractionToNextPaint', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  longestInteractionEvent?: SyntheticInteractionPair;
}

/** INP passes over the longest interaction once for every so many. */
const INTERACTIONS_PER_OUTLIER = 50;

const finish = insightFinisher<Own>('InteractionToNextPaint', InsightCategory.INP, UIStrings, i18nString);

export function isINP(model: InsightModel): model is InsightModel & Own {
  return model.insightKey === 'InteractionToNextPaint';
}

export function generateInsight({UserInteractions}: ParsedTrace, {bounds}: InsightSetContext): InsightModel & Own {
  const events = UserInteractions.interactionEventsWithNoNesting.filter(({ts}) => timestampIsInBounds(bounds, ts));
  // Grouping comes before ranking, or one interaction with several events would take several
  // places and shift the pick.
  const interactions = [...groupBy(events, event => event.interactionId).values()]
    .map(group => maxBy(group, ({dur}) => dur)!)
    .sort((a, b) => b.dur - a.dur);
  // 49 interactions give index 0, the longest; 50 give index 1; 120 give index 2. The index stays
  // below the length of a non-empty list, so only an empty one yields undefined.
  const event = interactions[Math.floor(interactions.length / INTERACTIONS_PER_OUTLIER)];
  if (!event) {
    return finish('pass', {});
  }
  // A duration equal to the threshold does not fail yet.
  return finish(event.dur > LONG_INTERACTION_THRESHOLD ? 'fail' : 'informative', {
    longestInteractionEvent: event,
    relatedEvents: [event],
  });
}
