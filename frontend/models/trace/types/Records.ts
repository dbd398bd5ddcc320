/*
 * Gives static shapes to trace events, which at run time are plain objects; nothing here checks or
 * converts a value, and the types vanish when compiled. The shapes build on `Event`, which
 * `WithArgs`, `WithData` and `Named` intersect with a literal `name` and, where needed, the
 * members of `args`, so that a predicate can narrow an event by its name. The first sections
 * describe what a runtime records, and the last describes what is derived from it, often with the
 * recorded event kept in `rawSourceEvent`. Units and the base of line numbers differ between the
 * two groups, so values can't simply be copied from one to the other.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Micro, Milli, Seconds, TraceWindowMicro} from './Timing.ts';

// The shapes of trace events. The predicates that recognise them are in Events.ts, which passes these types on.

export type ProcessID = number;
export type ThreadID = number;
/**
 * Can be negative, as in the key `p-1-2--1-4`, so check the sign before using it to index an
 * array.
 */
export type SampleIndex = number;
export type ProfileID = string;
export type BackendNodeId = Protocol.DOM.BackendNodeId;

/** A frame of a stack that the runtime recorded with an event. Lines and columns count from 1. */
export interface RecordedCallFrame {
  functionName: string;
  /**
   * May be a number, while the protocol's script IDs are strings. Convert before comparing, since
   * `12 === '12'` is false.
   */
  scriptId: string | number;
  url: string;
  /**
   * The first line of a script is 1 here and 0 in `CallFrame`, so a conversion subtracts 1 from
   * the line and from the column.
   */
  lineNumber: number;
  columnNumber: number;
}

/** Lines and columns count from 0. */
export type CallFrame = Protocol.Runtime.CallFrame;

export interface ArgsData {
  frame?: string;
  url?: string;
  navigationId?: string;
  stackTrace?: RecordedCallFrame[];
  /** Where the mobile runtime puts an event's stack. */
  rnStackTrace?: Protocol.Runtime.StackTrace;
  /** Names the sample that the profiler took when the event began. */
  sampleTraceId?: number;
  /**
   * Lets code read a member that isn't declared, but only as `unknown`, so it must be checked
   * before use. It also means that a misspelt member name compiles.
   */
  [member: string]: unknown;
}

/**
 * Extends `ArgsData` because the same member can sit at different depths: the frame of a
 * `FirstPaint` is in `args`, that of a `Paint` in `args.data` and that of a `Layout` in
 * `args.beginData`. Generic code has to look in each place.
 */
export interface Args extends ArgsData {
  data?: ArgsData;
  beginData?: ArgsData;
  endData?: ArgsData;
  traceId?: number;
}

export interface Event {
  name: string;
  /** One or more categories, joined by commas. */
  cat: string;
  /**
   * The phase, a single letter: `X` is complete with a duration, `B` and `E` open and close a
   * synchronous event, `b`, `n` and `e` belong to asynchronous ones, and `I` is an instant.
   */
  ph: string;
  /**
   * The start on the trace's clock. A complete event with `ts` 100 and `dur` 50 ends at 150.
   */
  ts: Micro;
  dur?: Micro;
  /**
   * Measured on the clock of the thread's CPU time, like `tdur`. It doesn't advance while the
   * thread is off the CPU, so never mix it with `ts`.
   */
  tts?: Micro;
  tdur?: Micro;
  pid: ProcessID;
  tid: ThreadID;
  /**
   * Joins the events of one asynchronous operation.
   */
  id?: string | number;
  /**
   * An alternative to `id` that states its scope: a `local` ID is unique only within its process,
   * so it has to be combined with `pid`, while a `global` one holds across processes.
   */
  id2?: {local?: string; global?: string};
  /** The scope of an instant event. */
  s?: string;
  args?: Args;
}

/**
 * Makes `args` required, although it is optional in `Event`, and adds the members of A. A
 * predicate for such a type therefore has to check that the arguments exist, not just the name.
 */
type WithArgs<Name extends string, A> = Event & {name: Name; args: Args & A};
/**
 * Requires `args.data` as well, so members of D can be read without optional chaining once an
 * event has been narrowed.
 */
type WithData<Name extends string, D> = Event & {name: Name; args: Args & {data: ArgsData & D}};
/**
 * Promises nothing about `args`, which stays optional.
 */
type Named<Name extends string> = Event & {name: Name};

export type Complete = Event & {ph: 'X'; dur: Micro};
export type Instant = Event & {ph: 'I'};
/**
 * Has no duration of its own. Begin and end events nest on a thread like brackets, so an `E`
 * closes the latest `B` still open on the same `pid` and `tid`.
 */
export type Begin = Event & {ph: 'B'};
export type End = Event & {ph: 'E'};

// Processes, threads and frames

export interface TraceFrame {
  frame: string;
  url: string;
  name: string;
  /**
   * Needn't equal the `pid` of the event that carries this record, which is the process that did
   * the recording.
   */
  processId: ProcessID;
  parent?: string;
  isOutermostMainFrame?: boolean;
  isInPrimaryMainFrame?: boolean;
}

export type ProcessName = WithArgs<'process_name', {name: string}>;
export type ThreadName = WithArgs<'thread_name', {name: string}>;
export type TracingStartedInBrowser = WithData<'TracingStartedInBrowser', {frames?: TraceFrame[]}>;
/**
 * Ties a worker's ID and URL to the thread it runs on, which the worker's other events name only
 * by `tid`.
 */
export type TracingSessionIdForWorker = WithData<
  'TracingSessionIdForWorker',
  {url: string; workerId: string; workerThreadId: ThreadID}
>;
/**
 * Carries a single frame where `TracingStartedInBrowser` lists several, so code that follows the
 * frames through a trace has to read both.
 */
export type FrameCommittedInBrowser = WithData<'FrameCommittedInBrowser', TraceFrame>;
export type CommitLoad = WithData<'CommitLoad', {frame: string; name: string; url: string; parent?: string}>;
export type MainFrameViewport = WithData<'PaintTimingVisualizer::Viewport', {viewport_rect: number[]; dpr: number}>;
export type DidCommitSameDocumentNavigation = WithArgs<
  'RenderFrameHostImpl::DidCommitSameDocumentNavigation',
  {url: string; render_frame_host: {frame_type: string}}
>;
/**
 * Two names share one shape, so only `name` tells a process that starts running worklets from one
 * that is done. `data.pid` is separate from the event's own `pid`.
 */
export type AuctionWorkletEvent = WithData<
  'AuctionWorkletRunningInProcess' | 'AuctionWorkletDoneWithProcess',
  {host?: string; pid: ProcessID; target: string; type: string}
>;
/**
 * Keeps its tokens directly in `args`, and all of them are optional, as is `args` itself.
 */
export type RenderFrameImplCreateChildFrame = Named<'RenderFrameImpl::createChildFrame'> & {
  args?: {child_frame_token?: string; frame_token?: string};
};

// Page load

export type NavigationStart = WithArgs<
  'navigationStart',
  {frame: string; data?: {navigationId: string; documentLoaderURL?: string; isOutermostMainFrame?: boolean}}
>;
type LoadMarkData = {isMainFrame?: boolean; isOutermostMainFrame?: boolean; page?: string};
export type MarkDOMContent = WithArgs<'MarkDOMContent', {data?: LoadMarkData}>;
export type MarkLoad = WithArgs<'MarkLoad', {data?: LoadMarkData}>;
export type FirstPaint = WithArgs<'firstPaint', {frame: string}>;
export type FirstContentfulPaint = WithArgs<'firstContentfulPaint', {frame: string}>;
/**
 * The runtime can report several candidates for one navigation, each replacing the one before as
 * larger content appears. The one with the highest `candidateIndex` is the final one.
 */
export type LargestContentfulPaintCandidate = WithArgs<
  'largestContentfulPaint::Candidate',
  {
    frame: string;
    data?: {
      candidateIndex: number;
      nodeId?: BackendNodeId;
      nodeName?: string;
      type?: string;
      size?: number;
      loadingAttr?: string;
      isMainFrame?: boolean;
      isOutermostMainFrame?: boolean;
    };
  }
>;
/**
 * Has a second `args` inside `args`, so the blocking time is at
 * `event.args.args.total_blocking_time_ms`.
 */
export type InteractiveTime = WithArgs<'InteractiveTime', {frame: string; args?: {total_blocking_time_ms: Milli}}>;
export type MarkerEvent =
  MarkDOMContent | MarkLoad | FirstPaint | FirstContentfulPaint | LargestContentfulPaintCandidate | NavigationStart;
/**
 * Wider than `MarkerEvent` by `InteractiveTime` alone. An event added to the markers becomes a
 * page load event too.
 */
export type PageLoadEvent = MarkerEvent | InteractiveTime;
/**
 * Names the node `DOMNodeId`, where `LargestContentfulPaintCandidate` says `nodeId`; both hold a
 * backend node ID.
 */
type PaintCandidateData = {candidateIndex: number; DOMNodeId: BackendNodeId; nodeName?: string; size: number};
export type LargestImagePaintCandidate = WithData<
  'LargestImagePaint::Candidate',
  PaintCandidateData & {imageUrl?: string}
>;
export type LargestTextPaintCandidate = WithData<'LargestTextPaint::Candidate', PaintCandidateData>;
export type DomLoading = Named<'domLoading'>;
/**
 * The start line is known when parsing begins, but `endData` may be missing, so the end line needs
 * a check.
 */
export type ParseHTML = WithArgs<
  'ParseHTML',
  {beginData: {frame: string; url: string; startLine: number}; endData?: {endLine: number}}
>;
export type ParseMetaViewport = WithData<'ParseMetaViewport', {node_id: BackendNodeId; content: string}>;
export type BeginRemoteFontLoad = WithArgs<'BeginRemoteFontLoad', {display: string; url: string; id?: number}>;
/**
 * Has no `id`, unlike `BeginRemoteFontLoad`, so `url` is the member the two have in common.
 */
export type RemoteFontLoaded = WithArgs<'RemoteFontLoaded', {url: string; name: string}>;
export type DOMStats = WithData<
  'DOMStats',
  {
    frame: string;
    totalElements: number;
    maxChildren?: {nodeId: BackendNodeId; nodeName: string; numChildren: number};
    maxDepth?: {nodeId: BackendNodeId; nodeName: string; depth: number};
  }
>;

// Network

export type Priority = Protocol.Network.ResourcePriority;
/**
 * Optional on the recorded request but required on `SyntheticNetworkRequest`, so whoever builds
 * that one must choose a value when the runtime gave none.
 */
export type RenderBlocking =
  | 'blocking'
  | 'non_blocking'
  | 'in_body_parser_blocking'
  | 'potentially_blocking'
  | 'dynamically_injected_non_blocking';

export interface Initiator {
  type: string;
  fetchType?: string;
  url?: string;
  lineNumber?: number;
  columnNumber?: number;
}

/** `requestTime` is in seconds; all others are milliseconds from it, -1 for a phase that didn't take place. */
export interface ResourceTiming {
  /**
   * Add the phases after converting both units: with `requestTime` 2 and `sendStart` 30, sending
   * starts at 2,000,000 + 30,000 = 2,030,000 microseconds.
   */
  requestTime: Seconds;
  /**
   * Test for -1 before calculating. Two absent phases happen to give -1 - -1 = 0, but a real value
   * of 30 less an absent one gives 31.
   */
  proxyStart: Milli;
  proxyEnd: Milli;
  dnsStart: Milli;
  dnsEnd: Milli;
  connectStart: Milli;
  connectEnd: Milli;
  sslStart: Milli;
  sslEnd: Milli;
  sendStart: Milli;
  sendEnd: Milli;
  receiveHeadersStart?: Milli;
  receiveHeadersEnd: Milli;
  pushStart?: Milli;
  pushEnd?: Milli;
  workerStart?: Milli;
  workerReady?: Milli;
}

export interface Header {
  name: string;
  value: string;
}

/**
 * The events of one request are joined by `requestId`. A redirect keeps the ID, so several
 * `ResourceSendRequest` events may share it.
 */
export type ResourceWillSendRequest = WithData<'ResourceWillSendRequest', {requestId: string}>;
export type ResourceSendRequest = WithData<
  'ResourceSendRequest',
  {
    requestId: string;
    frame: string;
    url: string;
    priority: Priority;
    requestMethod?: string;
    resourceType?: Protocol.Network.ResourceType;
    renderBlocking?: RenderBlocking;
    fetchPriorityHint?: string;
    isLinkPreload?: boolean;
    initiator?: Initiator;
  }
>;
/**
 * Replaces the priority given by `ResourceSendRequest`, which is why the derived request has both
 * `initialPriority` and `priority`.
 */
export type ResourceChangePriority = WithData<'ResourceChangePriority', {requestId: string; priority: Priority}>;
export type ResourceMarkAsCached = WithData<'ResourceMarkAsCached', {requestId: string}>;
export type ResourceReceiveResponse = WithData<
  'ResourceReceiveResponse',
  {
    requestId: string;
    statusCode: number;
    mimeType: string;
    encodedDataLength: number;
    fromCache: boolean;
    fromServiceWorker: boolean;
    connectionId: number;
    connectionReused: boolean;
    protocol?: string;
    headers?: Header[];
    timing?: ResourceTiming;
  }
>;
export type ResourceReceivedData = WithData<'ResourceReceivedData', {requestId: string; encodedDataLength: number}>;
/**
 * `finishTime` is in seconds while the event's `ts` is in microseconds: 2.5 there corresponds to
 * 2,500,000 here.
 */
export type ResourceFinish = WithData<
  'ResourceFinish',
  {requestId: string; didFail: boolean; encodedDataLength: number; decodedBodyLength: number; finishTime?: Seconds}
>;

/**
 * `identifier` does for a socket what `requestId` does for a request, but it is a number.
 */
type WebSocketData = {identifier: number; workerId?: string};
export type WebSocketCreate = WithData<'WebSocketCreate', WebSocketData & {websocketProtocol?: string}>;
export type WebSocketDestroy = WithData<'WebSocketDestroy', WebSocketData>;
/**
 * Includes the name `WebSocketDestroy`, which is how closing events get into the `WebSocketEvent`
 * union although `WebSocketDestroy` isn't listed there.
 */
export type WebSocketInfo = WithData<
  'WebSocketSendHandshakeRequest' | 'WebSocketReceiveHandshakeResponse' | 'WebSocketDestroy',
  WebSocketData
>;
export type WebSocketTransfer = WithData<'WebSocketSend' | 'WebSocketReceive', WebSocketData & {dataLength: number}>;
export type WebSocketEvent = WebSocketCreate | WebSocketInfo | WebSocketTransfer;

// Scripts

export type RunTask = Named<'RunTask'>;
/**
 * Any part of the frame may be missing, and those present count lines and columns from 1.
 */
export type FunctionCall = WithArgs<'FunctionCall', {data?: Partial<RecordedCallFrame>}>;
export type Dispatch = WithData<'EventDispatch', {type: string}>;
/**
 * `timerId` links it to the `TimerFire` events. When `singleShot` is false, one installation can
 * be followed by many of them.
 */
export type TimerInstall = WithData<'TimerInstall', {timerId: number; timeout: Milli; singleShot: boolean}>;
export type TimerFire = WithData<'TimerFire', {timerId: number}>;
export type RequestAnimationFrame = WithData<'RequestAnimationFrame', {id: number}>;
export type FireAnimationFrame = WithData<'FireAnimationFrame', {id: number}>;
export type RequestIdleCallback = WithData<'RequestIdleCallback', {id: number; timeout: Milli}>;
export type FireIdleCallback = WithData<
  'FireIdleCallback',
  {id: number; allottedMilliseconds: Milli; timedOut: boolean}
>;
/**
 * Shares `traceId` with the `HandlePostMessage` that receives the message, which allows an arrow
 * from sender to receiver even between threads.
 */
export type SchedulePostMessage = WithData<'SchedulePostMessage', {traceId: string | number}>;
export type HandlePostMessage = WithData<'HandlePostMessage', {traceId: string | number}>;
export type DebuggerAsyncTaskScheduled = WithArgs<'v8::Debugger::AsyncTaskScheduled', {taskName: string}>;
export type DebuggerAsyncTaskRun = Named<'v8::Debugger::AsyncTaskRun'>;
/**
 * Only the heap size is required, so code that plots the other counters has to cope with gaps.
 */
export type UpdateCounters = WithData<
  'UpdateCounters',
  {jsHeapSizeUsed: number; documents?: number; nodes?: number; jsEventListeners?: number; gpuMemoryLimitKB?: number}
>;

/**
 * The tree may be given through `parent` or through `children`. Both are optional, so a reader has
 * to handle either form.
 */
export interface RecordedProfileNode {
  id: number;
  callFrame: Partial<RecordedCallFrame>;
  parent?: number;
  children?: number[];
}

export type Profile = Named<'Profile'> & {id: ProfileID; args: {data?: {startTime?: Micro}}};
/**
 * A profile arrives in pieces that share its `id`. Each sample is the `id` of a node, and the
 * entry of `timeDeltas` at the same index is the time since the sample before. From a `startTime`
 * of 1000, deltas of 100, 200 and 150 put the samples at 1100, 1300 and 1450. The deltas are
 * beside `cpuProfile`, not in it.
 */
export type ProfileChunk = WithData<
  'ProfileChunk',
  {
    cpuProfile?: {nodes?: RecordedProfileNode[]; samples?: number[]; trace_ids?: Record<string, number>};
    timeDeltas?: Micro[];
    lines?: number[];
  }
> & {id: ProfileID};
/** Holds a CPU profile that was made into a trace. */
export type SyntheticCpuProfile = WithData<'CpuProfile', {cpuProfile: Protocol.Profiler.Profile}>;

/**
 * A script ID is unique only within its isolate, so a key for a script needs both members.
 */
type ScriptData = {isolate: string | number; scriptId: number};
export type TargetRundownEvent = WithData<'ScriptCompiled' | 'ModuleEvaluated', ScriptData & {frame: string}>;
export type V8SourceRundownEvent = WithData<
  'ScriptCatchup',
  ScriptData & {sourceUrl?: string; sourceMapUrl?: string; startLine?: number; startColumn?: number}
>;
/**
 * Has the same `name` as `V8SourceRundownEvent`, so the name alone can't tell the two apart.
 */
export type V8SourceRundownSourcesScriptCatchupEvent = WithData<'ScriptCatchup', ScriptData & {sourceText: string}>;
/**
 * A long source is split over several events: with a `splitCount` of 3, the text is whole only
 * once all three parts are joined by `splitIndex`.
 */
export type V8SourceRundownSourcesLargeScriptCatchupEvent = WithData<
  'LargeScriptCatchup',
  ScriptData & {sourceText: string; splitIndex?: number; splitCount?: number}
>;

// Timings and input

export type UserTiming = Event & {cat: 'blink.user_timing'};
export type PerformanceMark = UserTiming & {ph: 'I' | 'R'; args?: {data?: {detail?: string; startTime?: Milli}}};
/**
 * Keeps `detail` directly in `args`, while a mark has it in `args.data`.
 */
export type PerformanceMeasure = UserTiming & {ph: 'b' | 'e' | 'n'; args?: {detail?: string}};
export type PerformanceMeasureBegin = PerformanceMeasure & {ph: 'b'};
export type UserTimingMeasure = WithArgs<'UserTiming::Measure', {traceId: number}>;
export type ConsoleTime = Event & {cat: 'blink.console'};
export type ConsoleTimeStamp = WithData<'TimeStamp', {message: string; name?: string}>;
export type EventTiming = Named<'EventTiming'>;
/**
 * The times in `data` are milliseconds, unlike `ts` and the derived `SyntheticInteractionPair`,
 * which use microseconds.
 */
export type EventTimingBegin = WithData<
  'EventTiming',
  {
    type: string;
    duration: Milli;
    /**
     * Missing or 0 for an event that isn't part of an interaction, so test for truth rather than
     * presence.
     */
    interactionId?: number;
    timeStamp: Milli;
    processingStart: Milli;
    processingEnd: Milli;
    nodeId?: BackendNodeId;
  }
> & {ph: 'b'};
/**
 * Promises no `data`; the details are on the begin event with the same ID.
 */
export type EventTimingEnd = EventTiming & {ph: 'e'};

// Style, layout and paint

export type UpdateLayoutTree = WithArgs<'UpdateLayoutTree', {elementCount?: number}>;
export type Layout = WithArgs<
  'Layout',
  {
    beginData: {frame: string; dirtyObjects: number; totalObjects: number; partialLayout: boolean};
    endData?: {layoutRoots?: Array<{nodeId: BackendNodeId; nodeName?: string; depth: number; quads: number[][]}>};
  }
>;
export type ScheduleStyleRecalculation = WithData<'ScheduleStyleRecalculation', {frame: string}>;
export type InvalidateLayout = WithData<'InvalidateLayout', {frame: string; nodeId?: BackendNodeId}>;

/**
 * Requires `nodeId`, which is optional on `InvalidateLayout`.
 */
type InvalidationData = {frame: string; nodeId: BackendNodeId; nodeName?: string; reason?: string};
export type LayoutInvalidationTracking = WithData<'LayoutInvalidationTracking', InvalidationData>;
export type ScheduleStyleInvalidationTracking = WithData<
  'ScheduleStyleInvalidationTracking',
  InvalidationData & {
    invalidationSet?: string;
    invalidatedSelectorId?: string;
    changedClass?: string;
    changedAttribute?: string;
    changedId?: string;
    changedPseudo?: string;
  }
>;
export type StyleRecalcInvalidationTracking = WithData<
  'StyleRecalcInvalidationTracking',
  InvalidationData & {subtree?: boolean; extraData?: string}
>;
export type StyleInvalidatorInvalidationTracking = WithData<
  'StyleInvalidatorInvalidationTracking',
  InvalidationData & {
    invalidationList?: Array<{classes?: string[]; id: string}>;
    selectors?: Array<{selector: string; style_sheet_id: string}>;
  }
>;
/**
 * The members share `InvalidationData`, so `nodeId`, `frame` and `reason` can be read without
 * narrowing first.
 */
export type InvalidationTrackingEvent =
  | LayoutInvalidationTracking
  | ScheduleStyleInvalidationTracking
  | StyleRecalcInvalidationTracking
  | StyleInvalidatorInvalidationTracking;

export interface SelectorTiming {
  'elapsed (us)': Micro;
  /** Of the attempts that didn't match, the percentage that was rejected on the fast path. */
  reject_percentage: number;
  /**
   * With 100 attempts, 20 matches and 60 fast rejections, `reject_percentage` is 60 / (100 - 20) =
   * 75%. If every attempt matched, the divisor is 0 and needs a case of its own.
   */
  fast_reject_count: number;
  match_attempts: number;
  match_count: number;
  selector: string;
  style_sheet_id: string;
}
/**
 * The runtime doesn't record `reject_percentage`, hence the `Omit`; it has to be calculated from
 * the counts.
 */
export type SelectorStats = WithArgs<
  'SelectorStats',
  {selector_stats: {selector_timings?: Array<Omit<SelectorTiming, 'reject_percentage'>>}}
>;

/** x, y, width, height */
export type TraceRect = [number, number, number, number];
export interface TraceImpactedNode {
  node_id: BackendNodeId;
  old_rect: TraceRect;
  new_rect: TraceRect;
  debug_name?: string;
}
export type LayoutShiftData = {
  score: number;
  /**
   * The score as it counts for the whole page: a shift in a subframe weighs less than its own
   * `score`.
   */
  weighted_score_delta: number;
  cumulative_score: number;
  /**
   * Shifts soon after user input are expected by the user and don't count towards Cumulative
   * Layout Shift.
   */
  had_recent_input: boolean;
  is_main_frame?: boolean;
  impacted_nodes?: TraceImpactedNode[];
  region_rects?: TraceRect[];
};
export type LayoutShift = WithArgs<'LayoutShift', {frame: string; data?: LayoutShiftData}>;
export type LayoutImageUnsized = WithData<'LayoutImageUnsized', {nodeId: BackendNodeId; frameId?: string}>;
export type PrePaint = Named<'PrePaint'>;
export type Paint = WithData<'Paint', {frame: string; layerId: number; clip: number[]; nodeId?: BackendNodeId}>;
export type PaintImage = WithData<
  'PaintImage',
  {
    x: number;
    y: number;
    width: number;
    height: number;
    /**
     * The size of the source image, against the drawn `width`: 800 here and 200 there means four
     * source pixels for each drawn one across.
     */
    srcWidth: number;
    srcHeight: number;
    nodeId?: BackendNodeId;
    nodeName?: string;
    isCSS?: boolean;
    isPicture?: boolean;
    loadingAttribute?: string;
    srcsetAttribute?: string;
  }
>;
export type ScrollLayer = WithData<'ScrollLayer', {nodeId?: BackendNodeId}>;
export type DecodeImage = Named<'Decode Image'>;
/**
 * `LazyPixelRef` has the same name in `DecodeLazyPixelRef`, which lets a decode be traced to the
 * paint that drew the image.
 */
export type DrawLazyPixelRef = Named<'Draw LazyPixelRef'> & {args?: {LazyPixelRef?: number}};
export type DecodeLazyPixelRef = Named<'Decode LazyPixelRef'> & {args?: {LazyPixelRef?: number}};
export type RasterTask = WithArgs<'RasterTask', {tileData?: {layerId: number; sourceFrameNumber: number}}>;
/**
 * `renderer_pid` names the process the work was done for, while `pid` is the one that did it.
 */
export type GPUTask = Named<'GPUTask'> & {args?: {data?: {renderer_pid?: ProcessID; used_bytes?: number}}};
export type Animation = Named<'Animation'> & {
  args: Args & {
    data?: {
      displayName?: string;
      name?: string;
      state?: string;
      nodeId?: BackendNodeId;
      nodeName?: string;
      compositeFailed?: number;
      unsupportedProperties?: string[];
    };
  };
};

// The compositor

type InLayerTree<Name extends string, A = unknown> = WithArgs<Name, {layerTreeId: number} & A>;
/**
 * Links a layer tree to a page's frame. The ID is in `args.data` here but directly in `args` for
 * the `InLayerTree` events, which carry no such link themselves.
 */
export type SetLayerTreeId = WithData<'SetLayerTreeId', {frame: string; layerTreeId: number}>;
export type BeginFrame = InLayerTree<'BeginFrame', {frameSeqId: number}>;
export type DrawFrame = InLayerTree<'DrawFrame', {frameSeqId: number}>;
/**
 * `frameSeqId` ties this to the `BeginFrame` of the same layer tree.
 */
export type DroppedFrame = InLayerTree<'DroppedFrame', {frameSeqId: number; hasPartialUpdate?: boolean}>;
export type RequestMainThreadFrame = InLayerTree<'RequestMainThreadFrame'>;
/**
 * `frameId` is a sequence number, not the string that identifies a page's frame elsewhere.
 */
export type BeginMainThreadFrame = InLayerTree<'BeginMainThreadFrame', {data?: {frameId?: number}}>;
export type NeedsBeginFrameChanged = InLayerTree<'NeedsBeginFrameChanged', {data?: {needsBeginFrame: number}}>;
export type Commit = InLayerTree<'Commit', {frameSeqId?: number}>;
export type CompositeLayers = InLayerTree<'CompositeLayers'>;
export type ActivateLayerTree = InLayerTree<'ActivateLayerTree'>;
export type UpdateLayer = InLayerTree<'UpdateLayer', {layerId: number}>;
export type BeginCommitCompositorFrame = WithArgs<'BeginCommitCompositorFrame', {is_mobile_optimized: boolean}>;
/** Names its layer tree in `args.layerTreeId` or, from older runtimes, in `id`. */
export type LayerTreeHostImplSnapshot = WithArgs<
  'LayerTreeHostImpl:snapshot' | 'cc::LayerTreeHostImpl',
  {layerTreeId?: number; snapshot: Record<string, unknown>}
>;
export type DisplayItemListSnapshot = WithArgs<
  'cc::DisplayItemList:snapshot' | 'cc::DisplayItemList',
  {snapshot: {skp64: string; params?: {layer_rect: TraceRect}}}
>;
/** `snapshot` is the image in Base64. */
export type Screenshot = WithArgs<
  'Screenshot',
  {snapshot: string; source_id?: number; frame_sequence?: number; expected_display_time?: Micro}
>;
/**
 * Narrows the optional `id` to a required string, which sets the older form apart from
 * `Screenshot`.
 */
export type LegacyScreenshot = Screenshot & {id: string};

// What the handlers derive

export type SyntheticBased<Source extends Event = Event> = Event & {rawSourceEvent: Source};

/** A JavaScript function for as long as consecutive samples found it on the stack. */
export type SyntheticProfileCall = Named<'ProfileCall'> & {
  dur: Micro;
  /**
   * The ID of a node in the CPU profile, not of a DOM node. It is unique only within its profile,
   * so use it together with `profileId`.
   */
  nodeId: number;
  callFrame: CallFrame;
  /** Negative for a call that is known from an event's `sampleTraceId`. */
  sampleIndex: SampleIndex;
  profileId: ProfileID;
};

/**
 * Its `stackTrace` holds frames that count from 0, under the member name that holds frames
 * counting from 1 on recorded events.
 */
export type SyntheticJSSample = WithData<'JSSample', {traceId?: number; stackTrace: CallFrame[]}>;

/** An asynchronous begin event with its end. */
export type SyntheticEventPair<Source extends Event = Event> = SyntheticBased<Source> & {
  dur: Micro;
  /**
   * `endEvent` is optional, so a pair can exist for an operation whose end isn't in the trace.
   */
  args: Args & {data: ArgsData & {beginEvent: Source; endEvent?: Event; instantEvents?: Source[]}};
};
export type SyntheticUserTimingPair = SyntheticEventPair<PerformanceMeasure> & UserTiming;
export type SyntheticConsoleTimingPair = SyntheticEventPair<ConsoleTime> & ConsoleTime;
export type SyntheticAnimationPair = SyntheticEventPair<Animation> & Named<'Animation'>;

/** Input delay, handling and presentation delay add up to `dur`. */
export type SyntheticInteractionPair = SyntheticEventPair<EventTimingBegin> & {
  type: string;
  interactionId: number;
  processingStart: Micro;
  processingEnd: Micro;
  /**
   * With `ts` 1000, `processingStart` 1200, `processingEnd` 1700 and `dur` 1000, the input delay
   * is 200, the handling 500 and the presentation delay 300.
   */
  inputDelay: Micro;
  mainThreadHandling: Micro;
  presentationDelay: Micro;
};

export interface SyntheticNetworkRedirect {
  url: string;
  priority: Priority;
  requestMethod?: string;
  ts: Micro;
  dur: Micro;
}

/**
 * Durations and points in time are in microseconds here, whereas `ResourceTiming` mixes seconds
 * and milliseconds.
 */
export interface SyntheticNetworkTimings {
  dnsLookup: Micro;
  download: Micro;
  downloadStart: Micro;
  finishTime: Micro;
  initialConnection: Micro;
  isDiskCached: boolean;
  isHttps: boolean;
  isMemoryCached: boolean;
  isPushedResource: boolean;
  networkDuration: Micro;
  processingDuration: Micro;
  proxyNegotiation: Micro;
  queueing: Micro;
  redirectionDuration: Micro;
  requestSent: Micro;
  sendStartTime: Micro;
  ssl: Micro;
  stalled: Micro;
  totalTime: Micro;
  waiting: Micro;
}

/**
 * Sums up the events of one request. Many members that are optional on the recorded events are
 * required here, so readers need no fallbacks, but the builder has to supply them.
 */
export type SyntheticNetworkRequest = SyntheticBased<ResourceSendRequest> & {dur: Micro} & WithData<
    'SyntheticNetworkRequest',
    {
      requestId: string;
      frame: string;
      url: string;
      requestingFrameUrl: string;
      requestMethod?: string;
      initiator?: Initiator;
      isLinkPreload: boolean;
      renderBlocking: RenderBlocking;
      resourceType: Protocol.Network.ResourceType;
      fetchPriorityHint: string;
      priority: Priority;
      initialPriority: Priority;
      redirects: SyntheticNetworkRedirect[];
      fromServiceWorker: boolean;
      mimeType: string;
      statusCode: number;
      protocol: string;
      responseHeaders: Header[];
      connectionId: number;
      connectionReused: boolean;
      timing?: ResourceTiming;
      decodedBodyLength: number;
      encodedDataLength: number;
      failed: boolean;
      /**
       * Separate from `failed`, because a request with no `ResourceFinish` in the trace has
       * neither failed nor finished.
       */
      finished: boolean;
      syntheticData: SyntheticNetworkTimings;
    }
  >;

export type SyntheticWebSocketConnection = SyntheticBased<WebSocketEvent> & {
  dur: Micro;
  _tag: 'SyntheticEntryTag';
} & WithData<'SyntheticWebSocketConnection', {identifier: number; priority: Priority; url: string}>;

export type LegacySyntheticScreenshot = SyntheticBased<LegacyScreenshot> & WithArgs<'Screenshot', {dataUri: string}>;
/**
 * Both forms are named `Screenshot`, so tell them apart by `args`: one has `snapshot`, the other a
 * `dataUri`.
 */
export type AnyScreenshot = Screenshot | LegacySyntheticScreenshot;

export type SyntheticLayoutShift = SyntheticBased<LayoutShift> &
  WithData<'SyntheticLayoutShift', LayoutShiftData & {rawEvent: LayoutShift}> & {
    parsedData: {
      timeFromNavigation?: Micro;
      /**
       * Either may be missing, for instance when no screenshot precedes the shift.
       */
      screenshots: {before?: AnyScreenshot; after?: AnyScreenshot};
      /** The cluster's score up to and including this shift. */
      cumulativeWeightedScoreInWindow: number;
      /** The cluster's final score, and its number, counted from 1. */
      sessionWindowData: {cumulativeWindowScore: number; id: number};
    };
  };

export type SyntheticLayoutShiftCluster = Named<'SyntheticLayoutShiftCluster'> & {
  dur: Micro;
  events: SyntheticLayoutShift[];
  clusterWindow: TraceWindowMicro;
  clusterCumulativeScore: number;
  /** The stretches in which the running score had each rating. */
  scoreWindows: {good: TraceWindowMicro; needsImprovement?: TraceWindowMicro; bad?: TraceWindowMicro};
  navigationId: string;
  worstShiftEvent: SyntheticLayoutShift;
};

export type SyntheticAuctionWorklet = SyntheticBased<AuctionWorkletEvent> & {
  /**
   * The recorded `type` is any string; `unknown` stands for values other than the two expected.
   */
  type: 'seller' | 'bidder' | 'unknown';
  host?: string;
  target: string;
} & WithData<'SyntheticAuctionWorklet', {utilityThread: ThreadName; v8HelperThread: ThreadName}>;

export interface LegacyLayerPaintEvent {
  event(): Paint;
  layerId(): number;
  /**
   * Asynchronous, and null when there is no picture, so callers need a path without one.
   */
  picture(): Promise<{rect: TraceRect; serializedPicture: string} | null>;
}

export interface LegacyFrameLayerTreeData {
  entry: LayerTreeHostImplSnapshot;
  paints: LegacyLayerPaintEvent[];
}

/** A frame of the compositor. It is an event too, so that it can be drawn, selected and annotated like one. */
export interface LegacyTimelineFrame extends Event {
  name: 'frame';
  /** Its place in the list of frames. */
  index: number;
  /**
   * The runtime's number for the frame. Unlike `index`, it isn't a position in the list.
   */
  seqId: number;
  startTime: Micro;
  /** From the start of the trace. */
  startTimeOffset: Micro;
  /**
   * Equals `startTime` plus `duration`. It is on the trace's clock, so don't compare it with
   * `startTimeOffset`.
   */
  endTime: Micro;
  duration: Micro;
  idle: boolean;
  dropped: boolean;
  isPartial: boolean;
  /**
   * Null when no layer tree is known for the frame.
   */
  layerTree: LegacyFrameLayerTreeData | null;
  paints: LegacyLayerPaintEvent[];
  mainFrameId?: number;
}
