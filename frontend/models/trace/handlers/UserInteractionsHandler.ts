/*
 * Turns event timings into user interactions and splits the length of each into input delay,
 * handling and presentation delay. Timings are only collected while events arrive, because a begin
 * and its end have to be paired; finalize then pairs them, converts the usable pairs, merges those
 * that belong together and picks out the long ones and the longest. The merged list holds the same
 * objects as the full one, so widening an interaction shows in both.
 */
import {clamp} from '#core/platform/NumberUtilities.ts';
import {pairAsyncEvents} from '#models/trace/helpers/AsyncPairs.ts';
import {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import {milliToMicro} from '#models/trace/helpers/Timing.ts';
import {endOf, getNavigationForTraceEvent} from '#models/trace/helpers/Trace.ts';
import {
  type BeginCommitCompositorFrame,
  type Event,
  isEventTimingStart,
  type ParseMetaViewport,
  type SyntheticEventPair,
  type SyntheticInteractionPair,
} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {appendTo, byName, classify} from './Handler.ts';
import * as Meta from './MetaHandler.ts';

/** The bounds of the Interaction to Next Paint metric. */
export const LONG_INTERACTION_THRESHOLD: Micro = 200_000;
const POOR_INTERACTION_THRESHOLD: Micro = 500_000;

export const scoreClassificationForInteractionToNextPaint = (time: Micro) =>
  classify(time, LONG_INTERACTION_THRESHOLD, POOR_INTERACTION_THRESHOLD);

export type InteractionCategory = 'KEYBOARD' | 'POINTER' | 'OTHER';

/**
 * The keyboard test comes first and needs the whole name, so "beforeinput" is KEYBOARD. The
 * pointer test also takes prefixes and endings: "touchstart" and "dblclick" are POINTER, while
 * "dragstart" is OTHER.
 */
export function categoryOfInteraction({type}: SyntheticInteractionPair): InteractionCategory {
  if (/^(key(down|press|up)|(before)?input)$/.test(type)) {
    return 'KEYBOARD';
  }
  return /^(pointer|mouse|touch)|click$|^contextmenu$/.test(type) ? 'POINTER' : 'OTHER';
}

function emptyData() {
  return {
    /** One for each DOM event of an interaction, in trace order. */
    interactionEvents: [] as SyntheticInteractionPair[],
    interactionEventsWithNoNesting: [] as SyntheticInteractionPair[],
    interactionsOverThreshold: new Set<SyntheticInteractionPair>(),
    longestInteractionEvent: null as SyntheticInteractionPair | null,
    beginCommitCompositorFrameEvents: [] as BeginCommitCompositorFrame[],
    parseMetaViewportEvents: [] as ParseMetaViewport[],
  };
}

export type UserInteractionsData = ReturnType<typeof emptyData>;

let result = emptyData();
let timings: Event[] = [];

export function reset(): void {
  result = emptyData();
  timings = [];
}

export const {eventNames, handleEvent} = byName({
  EventTiming: event => timings.push(event),
  BeginCommitCompositorFrame: event => result.beginCommitCompositorFrameEvents.push(event),
  ParseMetaViewport: event => result.parseMetaViewportEvents.push(event),
});

/**
 * The three phases add up to the whole interaction, and none is negative. From 1000 to 9000, with
 * processing from 3000 to 12000, the delay is 2000, the handling is cut to 6000 and the
 * presentation delay is 0. Call it again whenever the processing times change.
 */
function updatePhases(interaction: SyntheticInteractionPair): void {
  const {ts, processingStart, processingEnd} = interaction;
  // The times come from two clocks, and a dialog can end an interaction while its handler runs.
  const start = clamp(processingStart, ts, endOf(interaction));
  const end = clamp(processingEnd, start, endOf(interaction));
  interaction.inputDelay = start - ts;
  interaction.mainThreadHandling = end - start;
  interaction.presentationDelay = endOf(interaction) - end;
}

function toInteraction(pair: SyntheticEventPair, meta: Meta.MetaData): SyntheticInteractionPair | null {
  const begin = pair.rawSourceEvent;
  if (!isEventTimingStart(begin)) {
    return null;
  }
  const {type, interactionId, duration, timeStamp, processingStart, processingEnd} = begin.args.data;
  // The comparison also rejects a missing duration, and the other tests reject 0 as well as
  // missing values. An event with an interactionId of 0 therefore yields nothing.
  if (!(duration >= 1 && type && interactionId && timeStamp && processingStart && processingEnd)) {
    return null;
  }
  const frame = begin.args.frame ?? begin.args.data.frame ?? '';
  const navigationId = getNavigationForTraceEvent(begin, frame, meta.navigationsByFrameId)?.args.data?.navigationId;
  // The processing times are milliseconds on the clock of timeStamp, so only their distance from
  // it is added to the trace time. With ts 5,000,000, a timeStamp of 1200 and a processingStart of
  // 1203.5, the result is 5,003,500. The phases of -1 are placeholders until updatePhases runs.
  const interaction: SyntheticInteractionPair = {
    ...pair,
    rawSourceEvent: begin,
    type,
    interactionId,
    processingStart: begin.ts + Math.round(milliToMicro(processingStart - timeStamp)),
    processingEnd: begin.ts + Math.round(milliToMicro(processingEnd - timeStamp)),
    inputDelay: -1,
    mainThreadHandling: -1,
    presentationDelay: -1,
    args: {data: {beginEvent: begin, endEvent: pair.args.data.endEvent, frame, navigationId}},
  };
  updatePhases(interaction);
  return SyntheticEventsManager.registerSyntheticEvent(interaction);
}

/**
 * One click is a pointerdown, a pointerup and a click that one frame answers together. Of the interactions of one
 * category that end at the same time the first is kept, and its handling is widened to cover that of the others.
 */
export function removeNestedInteractions(
  interactions: readonly SyntheticInteractionPair[],
): SyntheticInteractionPair[] {
  const groups = new Map<string, SyntheticInteractionPair[]>();
  // Sorting a copy leaves the caller's list in order. It makes the first of each group the
  // earliest, and the groups follow one another by their first start.
  for (const interaction of interactions.toSorted((a, b) => a.ts - b.ts)) {
    appendTo(groups, `${interaction.pid}:${categoryOfInteraction(interaction)}:${endOf(interaction)}`, interaction);
  }
  return [...groups.values()].map(group => {
    const [first] = group;
    // Changes the interaction that was passed in. If a pointerup from 100 is handled from 110 to
    // 120 and a click from 105 is handled from 125 to 140, both ending at 200, the pointerup is
    // kept with 110 to 140. Its phases become 10, 30 and 60.
    first.processingStart = Math.min(...group.map(({processingStart}) => processingStart));
    first.processingEnd = Math.max(...group.map(({processingEnd}) => processingEnd));
    updatePhases(first);
    return first;
  });
}

export function finalize(): void {
  const meta = Meta.data();
  result.interactionEvents = pairAsyncEvents(timings).flatMap(pair => toInteraction(pair, meta) ?? []);
  result.interactionEventsWithNoNesting = removeNestedInteractions(result.interactionEvents);
  for (const interaction of result.interactionEventsWithNoNesting) {
    // An interaction of exactly 200,000 isn't over the threshold.
    if (interaction.dur > LONG_INTERACTION_THRESHOLD) {
      result.interactionsOverThreshold.add(interaction);
    }
    // The strict comparison keeps the earliest of equally long interactions, and the -1 lets even
    // the first one win.
    if (interaction.dur > (result.longestInteractionEvent?.dur ?? -1)) {
      result.longestInteractionEvent = interaction;
    }
  }
}

export function data(): UserInteractionsData {
  return result;
}

export function deps(): string[] {
  // finalize reads the navigations from Meta's data.
  return ['Meta'];
}
