import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {Model, type ParseConfig} from '#models/trace/ModelImpl.ts';
import type {Configuration} from '#models/trace/types/Configuration.ts';
import type {Args, Event} from '#models/trace/types/Events.ts';

// Small traces, made by hand. Events are on the main thread of the page's process unless `rest` says otherwise, and
// times are microseconds.

export const PID = 10;
export const MAIN_TID = 11;
export const MAIN_FRAME = 'MAIN';
export const PAGE_URL = 'https://shop.example/';

/** Under a word that is neither ours nor that of a real runtime. */
const TIMELINE = 'some.timeline,disabled-by-default-some.timeline';

export function instant(name: string, ts: number, args: Args = {}, rest: Partial<Event> = {}): Event {
  return {name, cat: TIMELINE, ph: 'I', ts, pid: PID, tid: MAIN_TID, args, ...rest};
}

export function complete(name: string, ts: number, dur: number, args: Args = {}, rest: Partial<Event> = {}): Event {
  return instant(name, ts, args, {ph: 'X', dur, ...rest});
}

/** The begin and the end of an asynchronous event. */
export function asyncPair(name: string, ts: number, dur: number, args: Args = {}, rest: Partial<Event> = {}): Event[] {
  const common = {id: `${name}@${ts}`, ...rest};
  return [instant(name, ts, args, {ph: 'b', ...common}), instant(name, ts + dur, {}, {ph: 'e', ...common})];
}

export function threadName(name: string, tid: number, pid = PID): Event {
  return {name: 'thread_name', cat: '__metadata', ph: 'M', ts: 0, pid, tid, args: {name}};
}

/** What the trace of a page starts with. */
export function pageStart(ts = 1, url = PAGE_URL): Event[] {
  const frames = [
    {frame: MAIN_FRAME, url, name: '', processId: PID, isOutermostMainFrame: true, isInPrimaryMainFrame: true},
  ];
  return [
    threadName('CrRendererMain', MAIN_TID),
    instant('TracingStartedInBrowser', ts, {data: {frames}}, {pid: 1, tid: 1}),
  ];
}

export function navigationStart(navigationId: string, ts: number, url = PAGE_URL, frame = MAIN_FRAME): Event {
  const data = {navigationId, documentLoaderURL: url, isOutermostMainFrame: frame === MAIN_FRAME};
  return instant('navigationStart', ts, {frame, data}, {cat: 'blink.user_timing', ph: 'R'});
}

export function mark(name: string, ts: number, detail?: unknown): Event {
  return instant(name, ts, {data: {startTime: ts / 1000, detail: JSON.stringify(detail)}}, {cat: 'blink.user_timing'});
}

export function measure(name: string, ts: number, dur: number, detail?: unknown): Event[] {
  return asyncPair(name, ts, dur, {detail: JSON.stringify(detail)}, {cat: 'blink.user_timing'});
}

export function layoutShift(ts: number, score: number, data = {}): Event {
  return instant('LayoutShift', ts, {
    frame: MAIN_FRAME,
    data: {score, weighted_score_delta: score, had_recent_input: false, ...data},
  });
}

/** One DOM event of an interaction, whose handlers run from `handling[0]` to `handling[1]`. */
export function interaction(type: string, ts: number, dur: number, handling = [ts, ts], interactionId = 1): Event[] {
  const [processingStart, processingEnd] = handling.map(time => time / 1000);
  const data = {
    type,
    interactionId,
    frame: MAIN_FRAME,
    duration: dur / 1000,
    timeStamp: ts / 1000,
    processingStart,
    processingEnd,
  };
  return asyncPair('EventTiming', ts, dur, {data}, {id: `${type}@${ts}`});
}

/** A request that is answered half way through. `more` goes into the data of its three events. */
export function request(
  url: string,
  ts: number,
  dur: number,
  more: {send?: object; response?: object; finish?: object} = {},
): Event[] {
  const ids = {requestId: `${url}@${ts}`, frame: MAIN_FRAME};
  const absent = {
    proxyStart: -1,
    proxyEnd: -1,
    dnsStart: -1,
    dnsEnd: -1,
    connectStart: -1,
    connectEnd: -1,
    sslStart: -1,
    sslEnd: -1,
  };
  const timing = {...absent, requestTime: ts / 1e6, sendStart: 0, sendEnd: 0, receiveHeadersEnd: dur / 2000};
  return [
    instant('ResourceSendRequest', ts, {data: {...ids, url, priority: 'High', requestMethod: 'GET', ...more.send}}),
    instant('ResourceReceiveResponse', ts + dur / 2, {
      data: {...ids, statusCode: 200, mimeType: 'text/plain', timing, ...more.response},
    }),
    instant('ResourceFinish', ts + dur, {
      data: {...ids, didFail: false, encodedDataLength: 100, decodedBodyLength: 80, ...more.finish},
    }),
  ];
}

/**
 * A CPU profile from samples such as `[100, 'main render']`: the time, and the stack from the outside in. Functions are
 * in `url`, except for the engine's own, such as "(idle)". A third member is the `sampleTraceId` that names the sample.
 */
export function samples(
  list: Array<[ts: number, stack: string, traceId?: number]>,
  url = `${PAGE_URL}app.js`,
  rest: Partial<Event> = {},
): Event[] {
  const nodes: Array<{id: number; parent?: number; callFrame: object}> = [
    {id: 1, callFrame: {functionName: '(root)', scriptId: 0}},
  ];
  const idsByPath = new Map<string, number>();
  const lines: string[] = [];
  const nodeOf = (stack: string) =>
    (stack.match(/\(.*?\)|\S+/g) ?? []).reduce((parent, functionName) => {
      const path = `${parent}/${functionName}`;
      if (!idsByPath.has(path)) {
        const lineNumber = lines.includes(functionName) ? lines.indexOf(functionName) : lines.push(functionName) - 1;
        const place = functionName.startsWith('(') ? {scriptId: 0} : {scriptId: 1, url, lineNumber, columnNumber: 0};
        idsByPath.set(path, nodes.push({id: nodes.length + 1, parent, callFrame: {functionName, ...place}}));
      }
      return idsByPath.get(path)!;
    }, 1);
  const ids = list.map(([, stack]) => nodeOf(stack));
  const trace_ids = Object.fromEntries(
    list.flatMap(([, , traceId], index) => (traceId ? [[traceId, ids[index]]] : [])),
  );
  const timeDeltas = list.map(([ts], index) => ts - list[Math.max(0, index - 1)][0]);
  const common = {ph: 'P', id: '0x1', ...rest};
  return [
    // As real engines do, it tells of the start a little later.
    instant('Profile', list[0][0] + 7, {data: {startTime: list[0][0]}}, common),
    instant(
      'ProfileChunk',
      list.at(-1)![0],
      {data: {cpuProfile: {nodes, samples: ids, trace_ids}, timeDeltas}},
      common,
    ),
  ];
}

/** Takes events and lists of events alike. */
export async function parseTrace(
  events: ReadonlyArray<Event | Event[]>,
  options?: ParseConfig,
  config?: Configuration,
): Promise<ParsedTrace> {
  const model = Model.createWithAllHandlers(config);
  await model.parse(events.flat(), options);
  return model.parsedTrace()!;
}
