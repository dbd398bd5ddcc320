/*
 * Gathers the basic facts of a trace: its bounds, processes, threads, frames, navigations and
 * viewport. handleEvent widens the bounds and then hands the event to `intake`, whose entries fill
 * the shared `meta` object at once, so some rely on what came before: a navigation joins the main
 * frame's list only after the tracing start has named that frame. finalize settles the bounds
 * first, because the frames' windows and the test for an early navigation are worked out from
 * them.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {byStartTime} from '#models/trace/helpers/AsyncPairs.ts';
import {traceWindowFromMicroSeconds} from '#models/trace/helpers/Timing.ts';
import {endOf, type RendererProcessesByFrame} from '#models/trace/helpers/Trace.ts';
import {
  type Event,
  isNavigationStart,
  type NavigationStart,
  type ProcessID,
  type ProcessName,
  type ThreadID,
  type ThreadName,
  type TraceFrame,
  type TracingStartedInBrowser,
} from '#models/trace/types/Events.ts';
import type {Micro, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {appendTo, byName, forNames} from './Handler.ts';
import {framesAtStart} from './helpers.ts';

export interface MetaData {
  traceBounds: TraceWindowMicro;
  /** -1 when the trace names none, as for the next two. */
  browserProcessId: ProcessID;
  browserThreadId: ThreadID;
  gpuProcessId: ProcessID;
  gpuThreadId?: ThreadID;
  processNames: Map<ProcessID, ProcessName>;
  threadsInProcess: Map<ProcessID, Map<ThreadID, ThreadName>>;
  viewportRect?: {x: number; y: number; width: number; height: number};
  devicePixelRatio?: number;
  mainFrameId: string;
  mainFrameURL: string;
  mainFrameNavigations: NavigationStart[];
  /** In the order of time. */
  navigationsByFrameId: Map<string, NavigationStart[]>;
  navigationsByNavigationId: Map<string, NavigationStart>;
  /** After redirects and changes of the history. The empty id stands for the page before the first navigation. */
  finalDisplayUrlByNavigationId: Map<string, string>;
  rendererProcessesByFrame: RendererProcessesByFrame;
  topLevelRendererIds: Set<ProcessID>;
  /**
   * Holds the latest record of a frame in each process, while `rendererProcessesByFrame` keeps one
   * entry for every commit.
   */
  frameByProcessId: Map<ProcessID, Map<string, TraceFrame>>;
  /** The trace wasn't recorded for this tool, and may come from any program. */
  traceIsGeneric: boolean;
}

/** A navigation this soon after the start is what the trace was recorded for. */
const RELOAD_MARGIN: Micro = 500_000;

function emptyData(): MetaData {
  return {
    traceBounds: {min: Infinity, max: -Infinity, range: Infinity},
    browserProcessId: -1,
    browserThreadId: -1,
    gpuProcessId: -1,
    processNames: new Map(),
    threadsInProcess: new Map(),
    mainFrameId: '',
    mainFrameURL: '',
    mainFrameNavigations: [],
    navigationsByFrameId: new Map(),
    navigationsByNavigationId: new Map(),
    finalDisplayUrlByNavigationId: new Map(),
    rendererProcessesByFrame: new Map(),
    topLevelRendererIds: new Set(),
    frameByProcessId: new Map(),
    traceIsGeneric: true,
  };
}

let meta = emptyData();
/**
 * When known, this becomes the start of the trace, even if other events are earlier.
 */
let tracingStartTime: Micro | null = null;
/** A page can date a measure back, so asynchronous events set the start only of a trace that has no others. */
let firstAsyncTime: Micro = Infinity;

export function reset(): void {
  meta = emptyData();
  tracingStartTime = null;
  firstAsyncTime = Infinity;
}

function widenBounds(event: Event): void {
  const {ph, ts} = event;
  const bounds = meta.traceBounds;
  const isAsync = ph === 'b' || ph === 'e' || ph === 'n';
  const counts = isAsync || ph === 'X' || ph === 'I' || ph === 'i' || ph === 'B' || ph === 'E';
  // Events inside the bounds change nothing. Until a synchronous event has set the minimum it is
  // Infinity, so no event is skipped here and `firstAsyncTime` gets to see the asynchronous ones.
  if (!counts || (ts >= bounds.min && endOf(event) <= bounds.max)) {
    return;
  }
  // The time 0 means "unknown", except for the root of a CPU profile.
  if ((ts === 0 && event.name !== 'JSRoot') || event.name?.endsWith('::UMA')) {
    return;
  }
  if (isAsync) {
    firstAsyncTime = Math.min(firstAsyncTime, ts);
  } else {
    bounds.min = Math.min(bounds.min, ts);
  }
  // Asynchronous events do extend the end. One at 50 and a complete event from 100 to 200 give a
  // minimum of 100, a first asynchronous time of 50 and a maximum of 200.
  bounds.max = Math.max(bounds.max, endOf(event));
}

function recordFrame(frame: TraceFrame, since: Micro): void {
  const byProcess = getWithDefault(meta.rendererProcessesByFrame, frame.frame, () => new Map());
  // The window is empty for now. Its end depends on the next commit of the frame, which finalize
  // looks up.
  appendTo(byProcess, frame.processId, {frame, window: traceWindowFromMicroSeconds(since, since)});
  getWithDefault(meta.frameByProcessId, frame.processId, () => new Map()).set(frame.frame, frame);
}

function recordFrameOfBrowser(frame: TraceFrame, since: Micro): void {
  recordFrame(frame, since);
  if (!frame.parent) {
    meta.topLevelRendererIds.add(frame.processId);
  }
}

/**
 * When the outermost flag is missing, a frame without a parent but with a URL is taken for the
 * main one. When it is set, a missing primary flag is accepted and only an explicit false rules
 * the frame out.
 */
function isMainFrame(frame: TraceFrame): boolean {
  if (frame.isOutermostMainFrame === undefined) {
    return !frame.parent && Boolean(frame.url);
  }
  return frame.isOutermostMainFrame && frame.isInPrimaryMainFrame !== false;
}

function onTracingStarted(event: TracingStartedInBrowser): void {
  const {ts} = event;
  meta.traceIsGeneric = false;
  tracingStartTime = ts;
  for (const frame of framesAtStart(event)) {
    recordFrameOfBrowser(frame, ts);
    if (isMainFrame(frame)) {
      meta.mainFrameId = frame.frame;
      meta.mainFrameURL = frame.url ?? '';
    }
  }
}

function onNavigationStart(event: NavigationStart): void {
  const {frame, data} = event.args;
  // The first event with a given navigation id wins; repeated ones and those without an id are
  // ignored. Every navigation stored below therefore has data with an id, which finalize relies
  // on.
  if (!isNavigationStart(event) || !data?.navigationId || meta.navigationsByNavigationId.has(data.navigationId)) {
    return;
  }
  meta.navigationsByNavigationId.set(data.navigationId, event);
  if (data.documentLoaderURL) {
    meta.finalDisplayUrlByNavigationId.set(data.navigationId, data.documentLoaderURL);
  }
  appendTo(meta.navigationsByFrameId, frame, event);
  // This compares with the main frame known at this moment, so the tracing start has to be handled
  // before the navigation.
  if (frame === meta.mainFrameId) {
    meta.mainFrameNavigations.push(event);
  }
}

const intake = byName({
  ...forNames(['TracingStartedInPage', 'TracingSessionIdForWorker', 'CpuProfile'], () => {
    meta.traceIsGeneric = false;
  }),
  TracingStartedInBrowser: onTracingStarted,
  navigationStart: onNavigationStart,
  process_name(event) {
    meta.processNames.set(event.pid, event);
    const {name} = event.args;
    if (name === 'Browser' || name === 'HeadlessBrowser') {
      meta.browserProcessId = event.pid;
    } else if (name === 'Gpu' || name === 'GPU Process') {
      meta.gpuProcessId = event.pid;
    }
  },
  thread_name(event) {
    if (event.args.name === 'CrGpuMain') {
      meta.gpuThreadId = event.tid;
      // The GPU's main thread is kept in its own field and doesn't appear in `threadsInProcess`.
      return;
    }
    if (event.args.name === 'CrBrowserMain') {
      meta.browserThreadId = event.tid;
    }
    getWithDefault(meta.threadsInProcess, event.pid, () => new Map()).set(event.tid, event);
  },
  'PaintTimingVisualizer::Viewport'({args: {data}}) {
    if (!meta.viewportRect && data.viewport_rect) {
      // The four corners, clockwise from the top left.
      const [x, y, width, , , height] = data.viewport_rect;
      meta.viewportRect = {x, y, width, height};
      meta.devicePixelRatio = data.dpr;
    }
  },
  FrameCommittedInBrowser: ({args, ts}) => recordFrameOfBrowser(args.data, ts),
  CommitLoad({args, pid, ts}) {
    const {frame, name, url, parent} = args.data;
    // The renderer itself sends this event, so its own process id is the frame's. It goes around
    // recordFrameOfBrowser and marks no top-level renderer.
    recordFrame({frame, name, url, parent, processId: pid}, ts);
  },
  ResourceSendRequest({args: {data}}) {
    // A document's request has the id of its navigation, and is sent again for each redirect.
    if (data.resourceType === 'Document' && data.url && meta.navigationsByNavigationId.has(data.requestId)) {
      // Each request sent again under the same id overwrites the URL, which leaves the target of
      // the last redirect.
      meta.finalDisplayUrlByNavigationId.set(data.requestId, data.url);
    }
  },
  'RenderFrameHostImpl::DidCommitSameDocumentNavigation'({args}) {
    if (args.render_frame_host.frame_type === 'PRIMARY_MAIN_FRAME' && args.url) {
      // The newest main frame navigation seen so far takes the new URL, so this relies on events
      // arriving in order.
      const navigationId = meta.mainFrameNavigations.at(-1)?.args.data?.navigationId ?? '';
      meta.finalDisplayUrlByNavigationId.set(navigationId, args.url);
    }
  },
});

export function handleEvent(event: Event): void {
  // The bounds depend on events of any name, so this can't be one of the entries of `intake`.
  widenBounds(event);
  intake.handleEvent(event);
}

export function finalize(): void {
  const {min, max} = meta.traceBounds;
  // The tracing start comes first, then the earliest synchronous event, then the earliest
  // asynchronous one. A trace with none of them starts at 0.
  const start = tracingStartTime ?? [min, firstAsyncTime].find(Number.isFinite) ?? 0;
  // If no event counted, the maximum is still -Infinity; taking the larger value makes an empty
  // window at the start.
  const bounds = traceWindowFromMicroSeconds(start, Math.max(start, max));
  meta.traceBounds = bounds;

  for (const byProcess of meta.rendererProcessesByFrame.values()) {
    // The commits of all processes are put in one row, because a frame's stretch in one process
    // ends when another process takes the frame over.
    const stretches = [...byProcess.values()].flat().sort((a, b) => a.window.min - b.window.min);
    for (const [index, stretch] of stretches.entries()) {
      const next = stretches[index + 1];
      // Commits at 100 and 300 in a trace that ends at 1000 give windows from 100 to 299 and from
      // 300 to 1000.
      stretch.window = traceWindowFromMicroSeconds(stretch.window.min, next ? next.window.min - 1 : bounds.max);
    }
  }

  for (const [frameId, navigations] of meta.navigationsByFrameId) {
    navigations.sort(byStartTime);
    // A frame that no process of the trace rendered belongs to another page.
    if (!meta.rendererProcessesByFrame.has(frameId)) {
      // Removing the entry being visited is allowed while looping over a Map, and the remaining
      // entries are still reached.
      meta.navigationsByFrameId.delete(frameId);
      for (const navigation of navigations) {
        meta.navigationsByNavigationId.delete(navigation.args.data!.navigationId);
      }
    }
  }

  const [first] = meta.mainFrameNavigations.sort(byStartTime);
  // With a start at 1,000,000, a navigation at 1,400,000 is early enough to supply the URL, while
  // one at 1,500,000 is not.
  if (first?.args.data?.isOutermostMainFrame && first.ts - bounds.min < RELOAD_MARGIN) {
    meta.mainFrameURL = first.args.data.documentLoaderURL ?? meta.mainFrameURL;
  }
}

export function data(): MetaData {
  // The bounds are copied, so a caller can adjust them without changing the state here. The maps
  // and lists are shared with it.
  return {...meta, traceBounds: {...meta.traceBounds}};
}
