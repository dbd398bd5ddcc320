/*
 * Collects the layouts that scripts forced in the set's frame and attributes their time in two
 * ways. One view groups them by the innermost code position, which is the place that forced the
 * reflow. The other walks up the call tree to the outermost function and keeps just the one with
 * the most reflow time. Both use the same grouping by position, but reflows without a known
 * position form a group of their own in the first view and are left out of the second.
 */
import * as i18n from '#core/i18n/i18n.ts';
import * as StackTraceForEvent from '#models/trace/extras/StackTraceForEvent.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {frameIDForEvent, getZeroIndexedStackTraceForEvent} from '#models/trace/helpers/Trace.ts';
import {
  type CallFrame,
  isFunctionCall,
  isProfileCall,
  objectIsCallFrame,
  type Event as TraceEvent,
} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';
import {eventsOfSet, groupBy, insightFinisher, maxBy, sumOf} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {InsightCategory, type InsightModel} from './Types.ts';

export const UIStrings = {
  title: 'Forced reflow',
  description:
    'Many APIs, typically reading layout geometry, force the rendering engine to pause script execution in order to calculate the style and layout. Learn more about [forced reflow]({PH1}) and its mitigations.',
  relatedStackTrace: 'Stack trace',
  topTimeConsumingFunctionCall: 'Top function call',
  totalReflowTime: 'Total reflow time',
  unattributed: 'Unattributed',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/ForcedReflow', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  /** By the place that forced the reflows. */
  aggregatedBottomUpData: Array<{bottomUpData: CallFrame | null; totalTime: Micro; relatedEvents: TraceEvent[]}>;
  /**
   * Undefined when no reflow could be traced to an outer function.
   */
  topLevelFunctionCallData?: {
    topLevelFunctionCall: CallFrame;
    totalReflowTime: Micro;
    topLevelFunctionCallEvents: TraceEvent[];
  };
}

const finish = insightFinisher<Own>('ForcedReflow', InsightCategory.ALL, UIStrings, i18nString);

/**
 * Script, line and column identify the position, so two functions with the same name stay apart.
 * Items without a frame share one group.
 */
function byFrame<T extends {frame: CallFrame | null}>(items: T[]): T[][] {
  return [
    ...groupBy(items, ({frame}) =>
      frame ? `${frame.scriptId}:${frame.lineNumber}:${frame.columnNumber}` : 'UNATTRIBUTED',
    ).values(),
  ];
}

const timeOf = (group: Array<{reflow: TraceEvent}>): Micro => sumOf(group, ({reflow}) => reflow.dur ?? 0);

/** The outermost function under which the reflow ran. */
function topLevelCallOf(reflow: TraceEvent, {Renderer}: ParsedTrace): TraceEvent | undefined {
  let call: TraceEvent | undefined;
  // The walk starts above the reflow and climbs while the entries are profile calls, so call ends
  // up as the outermost of an unbroken run.
  let node = Renderer.entryToNode.get(reflow)?.parent;
  for (; node && isProfileCall(node.entry); node = node.parent) {
    call = node.entry;
  }
  // A function call event directly above that run is further out and is preferred if it carries a
  // call frame. For a function call over a over b over the reflow the result is the function call;
  // under some other event it would be a. Without either, it is undefined.
  return node && isFunctionCall(node.entry) && objectIsCallFrame(node.entry.args.data ?? {}) ? node.entry : call;
}

export function generateInsight(parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  const reflows = eventsOfSet(parsedTrace.Warnings.perWarning.get('FORCED_REFLOW') ?? [], context).filter(
    event => frameIDForEvent(event) === context.frameId,
  );
  // The stack trace resolved for the event comes first, then the one recorded in the event itself.
  // Null means unattributed, and such a reflow still counts towards the total.
  const triggers = reflows.map(reflow => ({
    reflow,
    frame:
      StackTraceForEvent.get(reflow, parsedTrace)?.callFrames[0] ??
      getZeroIndexedStackTraceForEvent(reflow)?.[0] ??
      null,
  }));
  // A reflow needs both an outer call and a frame for it; the empty array drops the others. The
  // top function's total can therefore be less than the time of all reflows.
  const calls = reflows.flatMap(reflow => {
    const call = topLevelCallOf(reflow, parsedTrace);
    const frame = call && (isProfileCall(call) ? call.callFrame : getZeroIndexedStackTraceForEvent(call)?.[0]);
    return call && frame ? {reflow, call, frame} : [];
  });
  // Compares total times, not single reflows: a function with reflows of 5 and 9 ms beats one with
  // a single reflow of 12 ms. On a tie the group seen first wins.
  const top = maxBy(byFrame(calls), timeOf);
  return finish(reflows.length ? 'fail' : 'pass', {
    relatedEvents: reflows,
    aggregatedBottomUpData: byFrame(triggers).map(group => ({
      bottomUpData: group[0].frame,
      totalTime: timeOf(group),
      relatedEvents: group.map(({reflow}) => reflow),
    })),
    topLevelFunctionCallData: top && {
      topLevelFunctionCall: top[0].frame,
      totalReflowTime: timeOf(top),
      topLevelFunctionCallEvents: [...new Set(top.map(({call}) => call))],
    },
  });
}
