import {isGenuine, type KnownEvents} from './KnownEvents.ts';
import type * as Records from './Records.ts';
import type {Event} from './Records.ts';
import {includesCategory} from './RuntimeCategories.ts';

export type * from './Records.ts';

export type ProcessID = Records.ProcessID;
export const ProcessID = (value: number): ProcessID => value;
export type ThreadID = Records.ThreadID;
export const ThreadID = (value: number): ThreadID => value;
export type SampleIndex = Records.SampleIndex;
export const SampleIndex = (value: number): SampleIndex => value;

export const Categories = Object.freeze({
  Console: 'blink.console',
  UserTiming: 'blink.user_timing',
  Loading: 'loading',
});

/** Stands in for a navigation id where there was no navigation. */
export const NO_NAVIGATION = 'NO_NAVIGATION';

export const SelectorTimingsKey = Object.freeze({
  Elapsed: 'elapsed (us)',
  RejectPercentage: 'reject_percentage',
  FastRejectCount: 'fast_reject_count',
  MatchAttempts: 'match_attempts',
  MatchCount: 'match_count',
  Selector: 'selector',
  StyleSheetId: 'style_sheet_id',
});
export type SelectorTimingsKey = (typeof SelectorTimingsKey)[keyof typeof SelectorTimingsKey];

// Phases

/** @public */
export function isComplete(event: Event): event is Records.Complete {
  return event.ph === 'X';
}

/** The trace format has two letters for it. */
export function isInstant(event: Event): event is Records.Instant {
  return event.ph === 'I' || event.ph === 'i';
}

/** @public */
export function isBegin(event: Event): event is Records.Begin {
  return event.ph === 'B';
}

/** @public */
export function isEnd(event: Event): event is Records.End {
  return event.ph === 'E';
}

const ASYNC_PHASES = new Set(['b', 'e', 'n', 'S', 'T', 'F', 'p']);

export function isPhaseAsync(phase: string): boolean {
  return ASYNC_PHASES.has(phase);
}

// The runtime's events. An event that passes has the arguments that its type promises.

/** A predicate for the runtime's events of these names. */
export function named<Name extends keyof KnownEvents>(...names: Name[]): (event: Event) => event is KnownEvents[Name] {
  return (event): event is KnownEvents[Name] => names.includes(event.name as Name) && isGenuine(event);
}

export const isActivateLayerTree = named('ActivateLayerTree');
export const isAnimation = named('Animation');
/** @public */
export const isBeginCommitCompositorFrame = named('BeginCommitCompositorFrame');
export const isBeginFrame = named('BeginFrame');
export const isBeginMainThreadFrame = named('BeginMainThreadFrame');
/** @public */
export const isBeginRemoteFontLoad = named('BeginRemoteFontLoad');
export const isCommit = named('Commit');
/** @public */
export const isCommitLoad = named('CommitLoad');
export const isCompositeLayers = named('CompositeLayers');
export const isConsoleTimeStamp = named('TimeStamp');
export const isDebuggerAsyncTaskRun = named('v8::Debugger::AsyncTaskRun');
export const isDebuggerAsyncTaskScheduled = named('v8::Debugger::AsyncTaskScheduled');
export const isDecodeImage = named('Decode Image');
/** @public */
export const isDidCommitSameDocumentNavigation = named('RenderFrameHostImpl::DidCommitSameDocumentNavigation');
export const isDispatch = named('EventDispatch');
/** @public */
export const isDomLoading = named('domLoading');
export const isDrawFrame = named('DrawFrame');
export const isDrawLazyPixelRef = named('Draw LazyPixelRef');
export const isDroppedFrame = named('DroppedFrame');
export const isEventTiming = named('EventTiming');
export const isFireIdleCallback = named('FireIdleCallback');
export const isFirstContentfulPaint = named('firstContentfulPaint');
export const isFirstPaint = named('firstPaint');
/** @public */
export const isFrameCommittedInBrowser = named('FrameCommittedInBrowser');
export const isFunctionCall = named('FunctionCall');
/** @public */
export const isGPUTask = named('GPUTask');
export const isHandlePostMessage = named('HandlePostMessage');
export const isInteractiveTime = named('InteractiveTime');
export const isLargestContentfulPaintCandidate = named('largestContentfulPaint::Candidate');
export const isLayout = named('Layout');
/** @public */
export const isLayoutImageUnsized = named('LayoutImageUnsized');
/** @public */
export const isLayoutInvalidationTracking = named('LayoutInvalidationTracking');
export const isLayoutShift = named('LayoutShift');
/** @public */
export const isMainFrameViewport = named('PaintTimingVisualizer::Viewport');
export const isMarkDOMContent = named('MarkDOMContent');
export const isMarkLoad = named('MarkLoad');
export const isNeedsBeginFrameChanged = named('NeedsBeginFrameChanged');
export const isPaint = named('Paint');
export const isPaintImage = named('PaintImage');
export const isParseHTML = named('ParseHTML');
export const isParseMetaViewport = named('ParseMetaViewport');
/** @public */
export const isPrePaint = named('PrePaint');
/** @public */
export const isProcessName = named('process_name');
/** @public */
export const isProfile = named('Profile');
/** @public */
export const isProfileChunk = named('ProfileChunk');
export const isRasterTask = named('RasterTask');
/** @public */
export const isRemoteFontLoaded = named('RemoteFontLoaded');
/** @public */
export const isRenderFrameImplCreateChildFrame = named('RenderFrameImpl::createChildFrame');
export const isRequestMainThreadFrame = named('RequestMainThreadFrame');
/** @public */
export const isResourceChangePriority = named('ResourceChangePriority');
/** @public */
export const isResourceFinish = named('ResourceFinish');
/** @public */
export const isResourceMarkAsCached = named('ResourceMarkAsCached');
/** @public */
export const isResourceReceiveResponse = named('ResourceReceiveResponse');
/** @public */
export const isResourceReceivedData = named('ResourceReceivedData');
/** @public */
export const isResourceSendRequest = named('ResourceSendRequest');
/** @public */
export const isResourceWillSendRequest = named('ResourceWillSendRequest');
export const isSchedulePostMessage = named('SchedulePostMessage');
export const isScheduleStyleInvalidationTracking = named('ScheduleStyleInvalidationTracking');
export const isScreenshot = named('Screenshot');
export const isScrollLayer = named('ScrollLayer');
export const isSetLayerId = named('SetLayerTreeId');
/** @public */
export const isStyleInvalidatorInvalidationTracking = named('StyleInvalidatorInvalidationTracking');
export const isStyleRecalcInvalidationTracking = named('StyleRecalcInvalidationTracking');
export const isSyntheticCpuProfile = named('CpuProfile');
export const isThreadName = named('thread_name');
/** @public */
export const isTracingStartedInBrowser = named('TracingStartedInBrowser');
export const isUpdateCounters = named('UpdateCounters');
export const isUpdateLayoutTree = named('UpdateLayoutTree');
/** @public */
export const isV8SourceRundownSourcesLargeScriptCatchupEvent = named('LargeScriptCatchup');
export const isWebSocketCreate = named('WebSocketCreate');
export const isWebSocketDestroy = named('WebSocketDestroy');

export const isLayerTreeHostImplSnapshot = named('LayerTreeHostImpl:snapshot', 'cc::LayerTreeHostImpl');
export const isReceivedDataEvent = named('ResourceReceivedData', 'ResourceFinish', 'ResourceReceiveResponse');
/** @public */
export const isTargetRundownEvent = named('ScriptCompiled', 'ModuleEvaluated');
export const isWebSocketInfo = named(
  'WebSocketSendHandshakeRequest',
  'WebSocketReceiveHandshakeResponse',
  'WebSocketDestroy',
);
export const isWebSocketTransfer = named('WebSocketSend', 'WebSocketReceive');

export function isWebSocketTraceEvent(event: Event): event is Records.WebSocketEvent {
  return isWebSocketCreate(event) || isWebSocketInfo(event) || isWebSocketTransfer(event);
}

/** A navigation without a document URL is the empty page that a new frame starts with. */
export function isNavigationStart(event: Event): event is Records.NavigationStart {
  return event.name === 'navigationStart' && isGenuine(event) && event.args?.data?.documentLoaderURL !== '';
}

const isLoadMilestone = named(
  'MarkDOMContent',
  'MarkLoad',
  'firstPaint',
  'firstContentfulPaint',
  'largestContentfulPaint::Candidate',
);

export function isMarkerEvent(event: Event): event is Records.MarkerEvent {
  return isLoadMilestone(event) || isNavigationStart(event);
}

export function eventIsPageLoadEvent(event: Event): event is Records.PageLoadEvent {
  return isMarkerEvent(event) || isInteractiveTime(event);
}

export function isEventTimingStart(event: Event): event is Records.EventTimingBegin {
  return isEventTiming(event) && event.ph === 'b' && Boolean(event.args?.data);
}

/** @public */
export function isEventTimingEnd(event: Event): event is Records.EventTimingEnd {
  return isEventTiming(event) && event.ph === 'e';
}

/** Older runtimes record screenshots as snapshots of an object, which has an id. */
export function isLegacyScreenshot(event: Event): event is Records.LegacyScreenshot {
  return event.id !== undefined && isScreenshot(event);
}

const isScriptCatchup = named('ScriptCatchup');

export function isV8SourceRundownEvent(event: Event): event is Records.V8SourceRundownEvent {
  return isScriptCatchup(event) && includesCategory(event.cat, 'disabled-by-default-rorezuvu.v8-source-rundown');
}

export function isV8SourceRundownSourcesScriptCatchupEvent(
  event: Event,
): event is Records.V8SourceRundownSourcesScriptCatchupEvent {
  return (
    isScriptCatchup(event) && includesCategory(event.cat, 'disabled-by-default-rorezuvu.v8-source-rundown-sources')
  );
}

/** The events through which the runtime enters a script. */
export const JS_ENTRY_POINT_NAMES: ReadonlySet<string> = new Set([
  'EvaluateScript',
  'EventDispatch',
  'FunctionCall',
  'RunMicrotasks',
  'V8.Execute',
  'V8Console::runTask',
  'v8.evaluateModule',
]);

/** Whether JavaScript can run directly inside the event: an entry point, or any event of the engine. */
export function isJSInvocationEvent({name}: Event): boolean {
  return JS_ENTRY_POINT_NAMES.has(name) || name.startsWith('v8') || name.startsWith('V8');
}

// The page's own timings

export function isUserTiming(event: Event): event is Records.UserTiming {
  return event.cat === Categories.UserTiming;
}

export function isPerformanceMark(event: Event): event is Records.PerformanceMark {
  return isUserTiming(event) && (event.ph === 'R' || isInstant(event));
}

export function isPerformanceMeasure(event: Event): event is Records.PerformanceMeasure {
  return isUserTiming(event) && isPhaseAsync(event.ph);
}

export function isPerformanceMeasureBegin(event: Event): event is Records.PerformanceMeasureBegin {
  return isUserTiming(event) && event.ph === 'b';
}

export function isConsoleTime(event: Event): event is Records.ConsoleTime {
  return event.cat === Categories.Console && isPhaseAsync(event.ph);
}

// What the handlers derive. Each is known by a member too, since a page can give a timing any name.

export function isSyntheticBased(event: Event): event is Records.SyntheticBased {
  return 'rawSourceEvent' in event;
}

export function isProfileCall(event: Event): event is Records.SyntheticProfileCall {
  return event.name === 'ProfileCall' && 'callFrame' in event;
}

function isDerived(event: Event, name: string): boolean {
  return event.name === name && isSyntheticBased(event) && isGenuine(event);
}

export function isSyntheticNetworkRequest(event: Event): event is Records.SyntheticNetworkRequest {
  return isDerived(event, 'SyntheticNetworkRequest');
}

export function isSyntheticWebSocketConnection(event: Event): event is Records.SyntheticWebSocketConnection {
  return isDerived(event, 'SyntheticWebSocketConnection');
}

export function isNetworkTrackEntry(
  event: Event,
): event is Records.SyntheticNetworkRequest | Records.SyntheticWebSocketConnection | Records.WebSocketEvent {
  return isSyntheticNetworkRequest(event) || isSyntheticWebSocketConnection(event) || isWebSocketTraceEvent(event);
}

export function isSyntheticLayoutShift(event: Event): event is Records.SyntheticLayoutShift {
  return isDerived(event, 'SyntheticLayoutShift');
}

export function isSyntheticLayoutShiftCluster(event: Event): event is Records.SyntheticLayoutShiftCluster {
  return event.name === 'SyntheticLayoutShiftCluster' && 'clusterWindow' in event;
}

export function isSyntheticAnimation(event: Event): event is Records.SyntheticAnimationPair {
  return isDerived(event, 'Animation') && Boolean(event.args?.data?.beginEvent);
}

export function isSyntheticInteraction(event: Event): event is Records.SyntheticInteractionPair {
  return 'interactionId' in event && isSyntheticBased(event);
}

export function isSyntheticUserTiming(event: Event): event is Records.SyntheticUserTimingPair {
  return isUserTiming(event) && Boolean(event.args?.data?.beginEvent);
}

export function isLegacyTimelineFrame(event: Event): event is Records.LegacyTimelineFrame {
  return event.name === 'frame' && 'isPartial' in event;
}

export function objectIsCallFrame(object: object): object is Records.RecordedCallFrame {
  const {functionName, scriptId, url, lineNumber, columnNumber} = object as Partial<Records.RecordedCallFrame>;
  return (
    typeof functionName === 'string' &&
    (typeof scriptId === 'string' || typeof scriptId === 'number') &&
    typeof url === 'string' &&
    typeof lineNumber === 'number' &&
    typeof columnNumber === 'number'
  );
}
