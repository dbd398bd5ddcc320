/*
 * Links the layout shifts of one navigation to their likely causes, mostly by order in time.
 * `generateInsight` gives each shift an empty record, then goes through iframe creations, font
 * requests, image paints and failed animations and pushes each match into the records of the
 * shifts in the pre-paint concerned. These records are shared state: the culprit labels are read
 * from them, so they have to be made after the last push. The searches rely on events being in
 * order of their start.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {nearestIndexFromBeginning} from '#core/platform/ArrayUtilities.ts';
import {scoreClassificationForLayoutShift} from '#models/trace/handlers/LayoutShiftsHandler.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {endOf} from '#models/trace/helpers/Trace.ts';
import {
  type BackendNodeId,
  NO_NAVIGATION,
  type SyntheticAnimationPair,
  type SyntheticLayoutShift,
  type SyntheticLayoutShiftCluster,
  type SyntheticNetworkRequest,
  type Event as TraceEvent,
} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {eventsOfSet, insightFinisher, maxBy} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'Layout shift culprits',
  description:
    'Layout shifts occur when elements move absent any user interaction. [Investigate the causes of layout shifts]({PH1}), such as elements being added, removed, or their fonts changing as the page loads.',
  worstLayoutShiftCluster: 'Worst layout shift cluster',
  worstCluster: 'Worst cluster:',
  layoutShiftCluster: 'Layout shift cluster @ {PH1}',
  topCulprits: 'Top layout shift culprits:',
  injectedIframe: 'Injected iframe',
  fontRequest: 'Font request',
  animation: 'Animation',
  unsizedImages: 'Unsized Images',
  noLayoutShifts: 'No layout shifts',
  noCulprits: 'Could not detect any layout shift culprits',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/CLSCulprits', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** By bit of an animation's `compositeFailed`, lowest first. */
const FAILURE_REASONS = [
  'ACCELERATED_ANIMATIONS_DISABLED',
  'EFFECT_SUPPRESSED_BY_ROREZUVU',
  'INVALID_ANIMATION_OR_EFFECT',
  'EFFECT_HAS_UNSUPPORTED_TIMING_PARAMS',
  'EFFECT_HAS_NON_REPLACE_COMPOSITE_MODE',
  'TARGET_HAS_INVALID_COMPOSITING_STATE',
  'TARGET_HAS_INCOMPATIBLE_ANIMATIONS',
  'TARGET_HAS_CSS_OFFSET',
  null,
  'ANIMATION_AFFECTS_NON_CSS_PROPERTIES',
  'TRANSFORM_RELATED_PROPERTY_CANNOT_BE_ACCELERATED_ON_TARGET',
  'TRANSFROM_BOX_SIZE_DEPENDENT',
  'FILTER_RELATED_PROPERTY_MAY_MOVE_PIXELS',
  'UNSUPPORTED_CSS_PROPERTY',
  null,
  'MIXED_KEYFRAME_VALUE_TYPES',
  'TIMELINE_SOURCE_HAS_INVALID_COMPOSITING_STATE',
  'ANIMATION_HAS_NO_VISIBLE_CHANGE',
  'AFFECTS_IMPORTANT_PROPERTY',
  'SVG_TARGET_HAS_INDEPENDENT_TRANSFORM_PROPERTY',
] as const;
/**
 * The null entries keep later reasons at the position of their bit; the type leaves them out.
 */
export type AnimationFailureReason = NonNullable<(typeof FAILURE_REASONS)[number]>;

export interface AnimationFailure {
  name?: string;
  failureReasons: AnimationFailureReason[];
  unsupportedProperties?: string[];
  animation: SyntheticAnimationPair;
}

/**
 * One cause can be listed under several shifts, because every shift in the matching pre-paint gets
 * it.
 */
export interface RootCauses {
  iframeIds: string[];
  fontRequests: SyntheticNetworkRequest[];
  nonCompositedAnimations: AnimationFailure[];
  unsizedImages: BackendNodeId[];
}

interface Own {
  clusters: SyntheticLayoutShiftCluster[];
  worstCluster?: SyntheticLayoutShiftCluster;
  /**
   * Has a key for each shift of `clusters`, even when nothing was found for it.
   */
  shifts: Map<SyntheticLayoutShift, RootCauses>;
  animationFailures: AnimationFailure[];
  topCulpritsByCluster: Map<SyntheticLayoutShiftCluster, string[]>;
}

/** How long before a shift its cause may have ended. */
const CAUSE_WINDOW: Micro = 500_000;
/**
 * Counts labels, not kinds, so two fonts take two of the three places.
 */
const TOP_CULPRITS = 3;

const finish = insightFinisher<Own>('CLSCulprits', InsightCategory.CLS, UIStrings, i18nString);

/** Why the animation ran on the main thread; empty when it didn't. */
export function getNonCompositedFailure(animation: SyntheticAnimationPair): AnimationFailure[] {
  const {beginEvent, instantEvents = []} = animation.args.data;
  return instantEvents.flatMap(({args}) => {
    // Each set bit is looked up by position: 8224 is 8192 + 32, bits 13 and 5, which gives an
    // unsupported CSS property and an invalid compositing state of the target. A missing value
    // counts as 0, no failure.
    const {compositeFailed = 0, unsupportedProperties} = args?.data ?? {};
    const failureReasons = FAILURE_REASONS.flatMap((reason, bit) =>
      reason && compositeFailed & (1 << bit) ? reason : [],
    );
    // Goes by the raw value and not by the reasons found, so 256 (bit 8, a null entry) still gives
    // a failure, with an empty list of reasons.
    return compositeFailed
      ? {name: beginEvent.args.data?.displayName, failureReasons, unsupportedProperties, animation}
      : [];
  });
}

/**
 * An event that starts exactly at the end of the other one doesn't count. `events` must be in
 * order of start, or the result isn't the nearest. Without a match the index -1 reads as
 * undefined.
 */
function firstAfter<T extends TraceEvent>(events: T[], event: TraceEvent): T | undefined {
  return events[nearestIndexFromBeginning(events, ({ts}) => ts > endOf(event)) ?? -1];
}

/**
 * The order here decides what survives the cut to `TOP_CULPRITS`: a shift with two fonts, an
 * iframe and an animation shows both fonts and the iframe.
 */
function labelsOf({fontRequests, iframeIds, nonCompositedAnimations, unsizedImages}: RootCauses): string[] {
  return [
    ...fontRequests.map(() => i18nString(UIStrings.fontRequest)),
    ...iframeIds.map(() => i18nString(UIStrings.injectedIframe)),
    ...nonCompositedAnimations.map(() => i18nString(UIStrings.animation)),
    ...unsizedImages.map(() => i18nString(UIStrings.unsizedImages)),
  ];
}

export function generateInsight(
  {LayoutShifts, Animations, NetworkRequests}: ParsedTrace,
  context: InsightSetContext,
): InsightModel & Own {
  const clusters = LayoutShifts.clustersByNavigationId.get(context.navigationId ?? NO_NAVIGATION) ?? [];
  const worstCluster = maxBy(clusters, cluster => cluster.clusterCumulativeScore);
  const all = clusters.flatMap(cluster => cluster.events);
  // Each shift needs arrays of its own, since causes are pushed into them later. The lookups with
  // `!` below depend on every shift having a key.
  const shifts: Own['shifts'] = new Map(
    all.map(shift => [shift, {iframeIds: [], fontRequests: [], nonCompositedAnimations: [], unsizedImages: []}]),
  );

  // A shift is reported during the pre-paint of the frame that shows it.
  const prePaints = eventsOfSet(LayoutShifts.prePaintEvents, context);
  // Both edges are included: for a pre-paint from 1000 to 1200 and shifts at 900, 1000, 1200 and
  // 1300, the slice runs from index 1 to 3 and takes the middle two.
  const causesIn = (prePaint: TraceEvent): RootCauses[] => {
    // With no such shift the index is the length, so the slice is empty or reaches to the end.
    const indexOf = (test: (ts: Micro) => boolean) => nearestIndexFromBeginning(all, ({ts}) => test(ts)) ?? all.length;
    return all
      .slice(
        indexOf(ts => ts >= prePaint.ts),
        indexOf(ts => ts > endOf(prePaint)),
      )
      .map(shift => shifts.get(shift)!);
  };
  // Only the first pre-paint after the event is considered, and the gap runs from the event's end
  // to the pre-paint's start. After an end at 1,000,000, a pre-paint at 1,500,000 still counts and
  // one at 1,500,001 doesn't.
  const causesAfter = (event: TraceEvent, within = CAUSE_WINDOW): RootCauses[] => {
    const prePaint = firstAfter(prePaints, event);
    return prePaint && prePaint.ts - endOf(event) <= within ? causesIn(prePaint) : [];
  };

  for (const creation of eventsOfSet(LayoutShifts.renderFrameImplCreateChildFrameEvents, context)) {
    // The frame id is taken from the first DOM loading event that starts while the child frame is
    // being created. Without one, the creation is passed over.
    const frame = LayoutShifts.domLoadingEvents.find(({ts}) => ts >= creation.ts && ts <= endOf(creation))?.args?.frame;
    // `Infinity` lifts the time limit, so the next pre-paint counts however late it comes.
    for (const causes of frame ? causesAfter(creation, Infinity) : []) {
      causes.iframeIds.push(frame!);
    }
  }
  for (const request of eventsOfSet(NetworkRequests.byTime, context)) {
    const {resourceType, mimeType} = request.args.data;
    for (const causes of resourceType === 'Font' && mimeType?.startsWith('font') ? causesAfter(request) : []) {
      causes.fontRequests.push(request);
    }
  }
  const paints = eventsOfSet(LayoutShifts.paintImageEvents, context);
  // The type admits undefined because the lookup below has no node when no image paint follows.
  const unsized = new Set<BackendNodeId | undefined>(
    eventsOfSet(LayoutShifts.layoutImageUnsizedEvents, context).map(({args}) => args.data.nodeId),
  );
  // Images are matched the other way round: from the pre-paint to the first image paint after it,
  // whose node must be among the unsized ones.
  for (const prePaint of prePaints) {
    const nodeId = firstAfter(paints, prePaint)?.args.data.nodeId;
    for (const causes of unsized.has(nodeId) ? causesIn(prePaint) : []) {
      causes.unsizedImages.push(nodeId!);
    }
  }
  const animationFailures = eventsOfSet(Animations.animations, context).flatMap(getNonCompositedFailure);
  for (const failure of animationFailures) {
    // The time is measured from the end of the animation, and an animation with several failures
    // adds each of them.
    for (const causes of causesAfter(failure.animation)) {
      causes.nonCompositedAnimations.push(failure);
    }
  }

  // Labels are taken in the order of the cluster's shifts, so the first shifts can fill all places
  // whatever their scores.
  const topCulpritsByCluster = new Map(
    clusters.map(cluster => [
      cluster,
      cluster.events.flatMap(shift => labelsOf(shifts.get(shift)!)).slice(0, TOP_CULPRITS),
    ]),
  );
  const isGood = worstCluster && scoreClassificationForLayoutShift(worstCluster.clusterCumulativeScore) === 'good';
  // The worst cluster alone decides: no cluster passes, a good score is informative and anything
  // else fails.
  return finish(!worstCluster ? 'pass' : isGood ? 'informative' : 'fail', {
    clusters,
    worstCluster,
    shifts,
    animationFailures,
    topCulpritsByCluster,
    relatedEvents: worstCluster ? [...all, worstCluster] : all,
  });
}
