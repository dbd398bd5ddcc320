/*
 * Judges by the committed frames whether a page's viewport suits mobile devices. It looks up the
 * frame's first viewport tag, gathers the frames committed from then on, and passes if they are
 * all mobile optimized. Otherwise it fails and promises the tap delay as a saving of INP.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {ParseMetaViewport} from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {eventsOfSet, insightFinisher} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel, InsightWarning} from './Types.ts';

export const UIStrings = {
  title: 'Optimize viewport for mobile',
  description:
    'Tap interactions may be [delayed by up to 300\u00a0ms]({PH1}) if the viewport is not optimized for mobile.',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/Viewport', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  /** Null when there was no frame to judge. */
  mobileOptimized: boolean | null;
  viewportEvent?: ParseMetaViewport;
}

/** How long a browser waits for the second tap of a zoom. */
const TAP_DELAY: Milli = 300;

const finish = insightFinisher<Own>('Viewport', InsightCategory.INP, UIStrings, i18nString);

export function generateInsight({UserInteractions}: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  const viewportEvent = eventsOfSet(UserInteractions.parseMetaViewportEvents, context).find(
    ({args}) => args.data.frame === context.frameId,
  );
  // Frames committed before the tag was parsed cannot show its effect: with a tag at 5000, one at
  // 4000 is dropped. Without a tag the limit is 0.
  const frames = eventsOfSet(UserInteractions.beginCommitCompositorFrameEvents, context).filter(
    ({args, ts}) => args.frame === context.frameId && ts >= (viewportEvent?.ts ?? 0),
  );
  // Has to come before `every`, which is true for an empty list and would report an unjudged page
  // as optimized.
  if (!frames.length) {
    return finish('pass', {mobileOptimized: null, warnings: [InsightWarning.NO_LAYOUT]});
  }
  return frames.every(({args}) => args.is_mobile_optimized)
    ? finish('pass', {mobileOptimized: true, viewportEvent})
    : finish('fail', {mobileOptimized: false, viewportEvent, metricSavings: {INP: TAP_DELAY}});
}
