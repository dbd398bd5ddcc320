/*
 * Lists web fonts whose font-display value can hide text while they load, with the time for which
 * the text may have been invisible. generateInsight starts from the remote fonts recorded with the
 * layout shifts, matches each to its network request, and measures from sending the request to its
 * finish, up to a limit. The longest wait becomes the FCP saving.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {floor} from '#core/platform/NumberUtilities.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {eventIsInBounds, microToMilli} from '#models/trace/helpers/Timing.ts';
import type {SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {insightFinisher} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'Font display',
  description:
    'Consider setting [`font-display`]({PH1}) to `swap` or `optional` to ensure text is consistently visible. `swap` can be further optimized to mitigate layout shifts with [font metric overrides]({PH1}#metric-overrides).',
  fontColumn: 'Font',
  wastedTimeColumn: 'Wasted time',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/FontDisplay', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  /** Longest first. */
  fonts: Array<{name?: string; request: SyntheticNetworkRequest; display: string; wastedTime: Milli}>;
}

/**
 * The values swap and optional, which the description recommends, are not in the list.
 */
const HIDING_VALUES = ['block', 'fallback', 'auto'];
/** After this the browser shows the text in another font. */
const MAX_HIDDEN: Milli = 3000;

const finish = insightFinisher<Own>('FontDisplay', InsightCategory.INP, UIStrings, i18nString);

export function generateInsight(
  {LayoutShifts, NetworkRequests}: ParsedTrace,
  {bounds}: InsightSetContext,
): InsightModel & Own {
  const fonts: Own['fonts'] = [];
  for (const {name, display, url, beginRemoteFontLoadEvent: begin} of LayoutShifts.remoteFonts) {
    // The process id and the event's own id together form the request id. If no request has that
    // id, the first one in the bounds with the font's URL is taken.
    const request =
      NetworkRequests.byId.get(`${begin.pid}.${begin.args.id}`) ??
      NetworkRequests.byTime.find(other => other.args.data.url === url && eventIsInBounds(other, bounds));
    // The lookup by id isn't limited to the set, so the start of the font load is checked against
    // the bounds here.
    if (request && eventIsInBounds(begin, bounds) && HIDING_VALUES.includes(display)) {
      const {finishTime, sendStartTime} = request.args.data.syntheticData;
      // The time before sending isn't counted. A download of 4500 ms counts as 3000, since the
      // text is visible from then on.
      const wastedTime = Math.min(floor(microToMilli(finishTime - sendStartTime), 0.2), MAX_HIDDEN);
      if (wastedTime > 0) {
        fonts.push({name, request, display, wastedTime});
      }
    }
  }
  // Must come before the result is built, because the FCP saving is read from the first font. It
  // is the longest time and not the sum, as fonts can load at the same time.
  fonts.sort((a, b) => b.wastedTime - a.wastedTime);
  return finish(fonts.length ? 'fail' : 'pass', {
    fonts,
    relatedEvents: fonts.map(({request}) => request),
    metricSavings: {FCP: fonts[0]?.wastedTime ?? 0},
  });
}
