/*
 * Reports layouts and style recalculations that were both slow and wide in scope, along with the
 * largest DOM measured in the frame. generateInsight first picks the renderer main threads that
 * belong to the set, then filters their two kinds of events by bounds, duration and number of
 * objects or elements. These events alone decide between pass and fail; the DOM statistics are
 * added as context, so a big DOM that caused no slow update still passes.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {threadsInRenderer} from '#models/trace/handlers/Threads.ts';
import type {DOMStats, Layout, Event as TraceEvent, UpdateLayoutTree} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {eventsOfSet, insightFinisher, maxBy} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'Optimize DOM size',
  description:
    'A large DOM can increase the duration of style calculations and layout reflows, impacting page responsiveness. A large DOM will also increase memory usage. [Learn how to avoid an excessive DOM size]({PH1}).',
  statistic: 'Statistic',
  value: 'Value',
  element: 'Element',
  totalElements: 'Total elements',
  maxDOMDepth: 'DOM depth',
  maxChildren: 'Most children',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/DOMSize', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  largeLayoutUpdates: Layout[];
  largeStyleRecalcs: UpdateLayoutTree[];
  /**
   * Undefined when the frame has no statistics within the bounds.
   */
  maxDOMStats?: DOMStats;
}

/**
 * In microseconds, so 40 ms.
 */
const LONG_UPDATE: Micro = 40_000;
const MANY_LAYOUT_OBJECTS = 100;
const MANY_STYLED_ELEMENTS = 300;

const finish = insightFinisher<Own>('DOMSize', InsightCategory.INP, UIStrings, i18nString);

export function generateInsight(parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  const {navigation, frameId} = context;
  // With a navigation the thread it happened on is wanted, matched by both process and thread id.
  // Without one, the main threads of processes that hosted the main frame are taken. Threads that
  // the renderer data doesn't know are dropped by the empty array.
  const threads = threadsInRenderer(parsedTrace.Renderer, parsedTrace.AuctionWorklets)
    .filter(
      ({type, pid, tid, processIsOnMainFrame}) =>
        type === 'MAIN_THREAD' &&
        (navigation ? tid === navigation.tid && pid === navigation.pid : processIsOnMainFrame),
    )
    .flatMap(({pid, tid}) => parsedTrace.Renderer.processes.get(pid)?.threads.get(tid) ?? []);
  // An event without a duration counts as 0 and falls out. One of exactly 40 ms stays in.
  const long = <T extends TraceEvent>(events: T[]) =>
    eventsOfSet(events, context).filter(({dur = 0}) => dur >= LONG_UPDATE);
  // The limit is exclusive: a layout with 100 dirty objects is not large, one with 101 is.
  const largeLayoutUpdates = threads
    .flatMap(thread => long(thread.layoutEvents))
    .filter(({args}) => args.beginData.dirtyObjects > MANY_LAYOUT_OBJECTS);
  const largeStyleRecalcs = threads
    .flatMap(thread => long(thread.updateLayoutTreeEvents))
    .filter(({args}) => (args.elementCount ?? 0) > MANY_STYLED_ELEMENTS);
  // The frame's statistics can come from more than one process, so with a navigation just those
  // from its process count.
  const stats = eventsOfSet(parsedTrace.DOMStats.domStatsByFrameId.get(frameId) ?? [], context).filter(
    ({pid}) => !navigation?.pid || pid === navigation.pid,
  );
  const relatedEvents = [...largeLayoutUpdates, ...largeStyleRecalcs];
  return finish(relatedEvents.length ? 'fail' : 'pass', {
    largeLayoutUpdates,
    largeStyleRecalcs,
    maxDOMStats: maxBy(stats, ({args}) => args.data.totalElements),
    relatedEvents,
  });
}
