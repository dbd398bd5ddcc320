import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {enclosingProfileCall} from '#models/trace/handlers/AsyncJSCallsHandler.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import * as Events from '#models/trace/types/Events.ts';
import {isSyntheticExtensionEntry} from '#models/trace/types/Extensions.ts';

type StackTrace = Protocol.Runtime.StackTrace;

/** The stacks that have been found. A trace that is dropped takes its own with it. */
export const stackTraceForEventInTrace = new WeakMap<ParsedTrace, Map<Events.Event, StackTrace>>();

export function clearCacheForTrace(parsedTrace: ParsedTrace): void {
  stackTraceForEventInTrace.delete(parsedTrace);
}

function cached(event: Events.Event, parsedTrace: ParsedTrace, find: () => StackTrace | null): StackTrace | null {
  const cache = getWithDefault(stackTraceForEventInTrace, parsedTrace, () => new Map<Events.Event, StackTrace>());
  const stack = cache.get(event) ?? find();
  if (stack) {
    cache.set(event, stack);
  }
  return stack;
}

/** The sampled stack under which the event ran, innermost first, with the code that scheduled it as its `parent`. */
export function get(event: Events.Event, parsedTrace: ParsedTrace): StackTrace | null {
  return cached(event, parsedTrace, () => {
    const call = Events.isProfileCall(event) ? event : callAround(event, parsedTrace);
    return call && stackOfCall(call, parsedTrace);
  });
}

function rawEventOf(event: Events.Event): Events.Event {
  return Events.isSyntheticBased(event) ? event.rawSourceEvent : event;
}

function callAround(event: Events.Event, {Renderer, UserTimings}: ParsedTrace): Events.SyntheticProfileCall | null {
  let entry: Events.Event | undefined;
  if (isSyntheticExtensionEntry(event) || Events.isUserTiming(event)) {
    const raw = rawEventOf(event);
    // A measure begins where the page says, not where it was made.
    entry = Events.isPerformanceMeasure(raw)
      ? UserTimings.measureTraceByTraceId.get(raw.args?.traceId ?? Number.NaN)
      : raw;
  } else if (Events.isLayout(event) || Events.isUpdateLayoutTree(event)) {
    entry = event;
  }
  return entry ? enclosingProfileCall(Renderer.entryToNode.get(entry)) : null;
}

/** The engine's own entries, such as "(program)", have no place in any script. */
function isPlaceholder({lineNumber, columnNumber, url, scriptId}: Events.CallFrame): boolean {
  return lineNumber === -1 && columnNumber === -1 && url === '' && scriptId === '0';
}

function stackOfCall(innermost: Events.SyntheticProfileCall, parsedTrace: ParsedTrace): StackTrace {
  const {Renderer, Samples, AsyncJSCalls} = parsedTrace;
  const entryToNode = Renderer.entryToNode.size ? Renderer.entryToNode : Samples.entryToNode;
  const cache = stackTraceForEventInTrace.get(parsedTrace);
  const result: StackTrace = {callFrames: []};
  let stack = result;
  for (let call: Events.SyntheticProfileCall | null = innermost; call; ) {
    const known = cache?.get(call);
    if (known) {
      stack.callFrames = stack.callFrames.concat(known.callFrames);
      stack.parent = known.parent;
      break;
    }
    if (!isPlaceholder(call.callFrame)) {
      stack.callFrames.push(call.callFrame);
    }
    const link = AsyncJSCalls.asyncCallToScheduler.get(call);
    if (link && entryToNode.has(link.scheduler)) {
      stack = stack.parent = {callFrames: [], description: link.taskName};
      call = link.scheduler;
    } else {
      call = enclosingProfileCall(entryToNode.get(call));
    }
  }
  return result;
}

export function extractStackTraceForReactNative(event: Events.Event): StackTrace | null {
  return event.args?.data?.rnStackTrace ?? null;
}

/** The stack that the mobile runtime recorded with a measure, an extension entry or a console time stamp. */
export function getForReactNative(event: Events.Event, parsedTrace: ParsedTrace): StackTrace | null {
  return cached(event, parsedTrace, () =>
    Events.isPerformanceMeasureBegin(event) || isSyntheticExtensionEntry(event) || Events.isConsoleTimeStamp(event)
      ? extractStackTraceForReactNative(rawEventOf(event))
      : null,
  );
}
