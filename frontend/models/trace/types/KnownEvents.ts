/*
 * Ties event names to record types and decides at run time whether an event can be read as its
 * type. The interface serves the compiler: the predicates that `named` in Events.ts builds narrow
 * an event through it. The table after it is the run-time counterpart, turned into a map from name
 * to required member, with a second map for events whose lists need checking. isGenuine consults
 * both once phase and category have ruled nothing out. A new name needs a line in the interface,
 * and one in the table if its readers depend on its arguments.
 */
import type * as Records from './Records.ts';

/** The runtime's events that the model reads, by name. */
export interface KnownEvents {
  process_name: Records.ProcessName;
  thread_name: Records.ThreadName;
  TracingStartedInBrowser: Records.TracingStartedInBrowser;
  /**
   * It has no place in the table below, so isGenuine accepts it without a look at its arguments.
   */
  TracingStartedInPage: Records.Event;
  TracingSessionIdForWorker: Records.TracingSessionIdForWorker;
  FrameCommittedInBrowser: Records.FrameCommittedInBrowser;
  CommitLoad: Records.CommitLoad;
  'PaintTimingVisualizer::Viewport': Records.MainFrameViewport;
  'RenderFrameHostImpl::DidCommitSameDocumentNavigation': Records.DidCommitSameDocumentNavigation;
  AuctionWorkletRunningInProcess: Records.AuctionWorkletEvent;
  AuctionWorkletDoneWithProcess: Records.AuctionWorkletEvent;
  'RenderFrameImpl::createChildFrame': Records.RenderFrameImplCreateChildFrame;
  navigationStart: Records.NavigationStart;
  MarkDOMContent: Records.MarkDOMContent;
  MarkLoad: Records.MarkLoad;
  firstPaint: Records.FirstPaint;
  firstContentfulPaint: Records.FirstContentfulPaint;
  'largestContentfulPaint::Candidate': Records.LargestContentfulPaintCandidate;
  InteractiveTime: Records.InteractiveTime;
  'LargestImagePaint::Candidate': Records.LargestImagePaintCandidate;
  'LargestTextPaint::Candidate': Records.LargestTextPaintCandidate;
  domLoading: Records.DomLoading;
  ParseHTML: Records.ParseHTML;
  ParseMetaViewport: Records.ParseMetaViewport;
  BeginRemoteFontLoad: Records.BeginRemoteFontLoad;
  RemoteFontLoaded: Records.RemoteFontLoaded;
  DOMStats: Records.DOMStats;
  ResourceWillSendRequest: Records.ResourceWillSendRequest;
  ResourceSendRequest: Records.ResourceSendRequest;
  ResourceChangePriority: Records.ResourceChangePriority;
  ResourceMarkAsCached: Records.ResourceMarkAsCached;
  ResourceReceiveResponse: Records.ResourceReceiveResponse;
  ResourceReceivedData: Records.ResourceReceivedData;
  ResourceFinish: Records.ResourceFinish;
  WebSocketCreate: Records.WebSocketCreate;
  WebSocketDestroy: Records.WebSocketDestroy;
  WebSocketSendHandshakeRequest: Records.WebSocketInfo;
  WebSocketReceiveHandshakeResponse: Records.WebSocketInfo;
  WebSocketSend: Records.WebSocketTransfer;
  WebSocketReceive: Records.WebSocketTransfer;
  RunTask: Records.RunTask;
  FunctionCall: Records.FunctionCall;
  EventDispatch: Records.Dispatch;
  TimerInstall: Records.TimerInstall;
  TimerFire: Records.TimerFire;
  RequestAnimationFrame: Records.RequestAnimationFrame;
  FireAnimationFrame: Records.FireAnimationFrame;
  RequestIdleCallback: Records.RequestIdleCallback;
  FireIdleCallback: Records.FireIdleCallback;
  SchedulePostMessage: Records.SchedulePostMessage;
  HandlePostMessage: Records.HandlePostMessage;
  UpdateCounters: Records.UpdateCounters;
  'v8::Debugger::AsyncTaskScheduled': Records.DebuggerAsyncTaskScheduled;
  'v8::Debugger::AsyncTaskRun': Records.DebuggerAsyncTaskRun;
  Profile: Records.Profile;
  ProfileChunk: Records.ProfileChunk;
  CpuProfile: Records.SyntheticCpuProfile;
  ScriptCompiled: Records.TargetRundownEvent;
  ModuleEvaluated: Records.TargetRundownEvent;
  /**
   * Two records share this name. The predicates in Events.ts tell them apart by category, which
   * isGenuine does not do.
   */
  ScriptCatchup: Records.V8SourceRundownEvent | Records.V8SourceRundownSourcesScriptCatchupEvent;
  LargeScriptCatchup: Records.V8SourceRundownSourcesLargeScriptCatchupEvent;
  'UserTiming::Measure': Records.UserTimingMeasure;
  TimeStamp: Records.ConsoleTimeStamp;
  /**
   * The table leaves this one out too, which is why isEventTimingStart tests `args.data` itself.
   */
  EventTiming: Records.EventTiming;
  UpdateLayoutTree: Records.UpdateLayoutTree;
  Layout: Records.Layout;
  ScheduleStyleRecalculation: Records.ScheduleStyleRecalculation;
  InvalidateLayout: Records.InvalidateLayout;
  LayoutInvalidationTracking: Records.LayoutInvalidationTracking;
  ScheduleStyleInvalidationTracking: Records.ScheduleStyleInvalidationTracking;
  StyleRecalcInvalidationTracking: Records.StyleRecalcInvalidationTracking;
  StyleInvalidatorInvalidationTracking: Records.StyleInvalidatorInvalidationTracking;
  LayoutImageUnsized: Records.LayoutImageUnsized;
  Paint: Records.Paint;
  PaintImage: Records.PaintImage;
  ScrollLayer: Records.ScrollLayer;
  SelectorStats: Records.SelectorStats;
  LayoutShift: Records.LayoutShift;
  PrePaint: Records.PrePaint;
  'Decode Image': Records.DecodeImage;
  'Draw LazyPixelRef': Records.DrawLazyPixelRef;
  'Decode LazyPixelRef': Records.DecodeLazyPixelRef;
  RasterTask: Records.RasterTask;
  GPUTask: Records.GPUTask;
  /**
   * Only `args` has to be there. The handlers' animation pairs bear the same name and are known by
   * `args.data.beginEvent`.
   */
  Animation: Records.Animation;
  SetLayerTreeId: Records.SetLayerTreeId;
  BeginFrame: Records.BeginFrame;
  DrawFrame: Records.DrawFrame;
  DroppedFrame: Records.DroppedFrame;
  RequestMainThreadFrame: Records.RequestMainThreadFrame;
  BeginMainThreadFrame: Records.BeginMainThreadFrame;
  NeedsBeginFrameChanged: Records.NeedsBeginFrameChanged;
  Commit: Records.Commit;
  CompositeLayers: Records.CompositeLayers;
  ActivateLayerTree: Records.ActivateLayerTree;
  UpdateLayer: Records.UpdateLayer;
  BeginCommitCompositorFrame: Records.BeginCommitCompositorFrame;
  'LayerTreeHostImpl:snapshot': Records.LayerTreeHostImplSnapshot;
  'cc::LayerTreeHostImpl': Records.LayerTreeHostImplSnapshot;
  'cc::DisplayItemList:snapshot': Records.DisplayItemListSnapshot;
  'cc::DisplayItemList': Records.DisplayItemListSnapshot;
  Screenshot: Records.Screenshot;
}

/** By the member of `args` that their readers rely on; the empty text stands for `args` itself. */
const NAMES_BY_REQUIRED_MEMBER: Record<string, Array<keyof KnownEvents>> = {
  name: ['process_name', 'thread_name'],
  data: [
    'TracingStartedInBrowser',
    'TracingSessionIdForWorker',
    'FrameCommittedInBrowser',
    'CommitLoad',
    'PaintTimingVisualizer::Viewport',
    'AuctionWorkletRunningInProcess',
    'AuctionWorkletDoneWithProcess',
    'LargestImagePaint::Candidate',
    'LargestTextPaint::Candidate',
    'ParseMetaViewport',
    'DOMStats',
    'ResourceWillSendRequest',
    'ResourceSendRequest',
    'ResourceChangePriority',
    'ResourceMarkAsCached',
    'ResourceReceiveResponse',
    'ResourceReceivedData',
    'ResourceFinish',
    'WebSocketCreate',
    'WebSocketDestroy',
    'WebSocketSendHandshakeRequest',
    'WebSocketReceiveHandshakeResponse',
    'WebSocketSend',
    'WebSocketReceive',
    'EventDispatch',
    'TimerInstall',
    'TimerFire',
    'RequestAnimationFrame',
    'FireAnimationFrame',
    'RequestIdleCallback',
    'FireIdleCallback',
    'SchedulePostMessage',
    'HandlePostMessage',
    'UpdateCounters',
    'ProfileChunk',
    'CpuProfile',
    'ScriptCompiled',
    'ModuleEvaluated',
    'ScriptCatchup',
    'LargeScriptCatchup',
    'TimeStamp',
    'ScheduleStyleRecalculation',
    'InvalidateLayout',
    'LayoutInvalidationTracking',
    'ScheduleStyleInvalidationTracking',
    'StyleRecalcInvalidationTracking',
    'StyleInvalidatorInvalidationTracking',
    'LayoutImageUnsized',
    'Paint',
    'PaintImage',
    'ScrollLayer',
    'SetLayerTreeId',
  ],
  render_frame_host: ['RenderFrameHostImpl::DidCommitSameDocumentNavigation'],
  beginData: ['ParseHTML', 'Layout'],
  taskName: ['v8::Debugger::AsyncTaskScheduled'],
  traceId: ['UserTiming::Measure'],
  selector_stats: ['SelectorStats'],
  layerTreeId: [
    'BeginFrame',
    'DrawFrame',
    'DroppedFrame',
    'RequestMainThreadFrame',
    'BeginMainThreadFrame',
    'NeedsBeginFrameChanged',
    'Commit',
    'CompositeLayers',
    'ActivateLayerTree',
  ],
  layerId: ['UpdateLayer'],
  snapshot: [
    'LayerTreeHostImpl:snapshot',
    'cc::LayerTreeHostImpl',
    'cc::DisplayItemList:snapshot',
    'cc::DisplayItemList',
    'Screenshot',
  ],
  '': [
    'navigationStart',
    'MarkDOMContent',
    'MarkLoad',
    'firstPaint',
    'firstContentfulPaint',
    'largestContentfulPaint::Candidate',
    'InteractiveTime',
    'BeginRemoteFontLoad',
    'RemoteFontLoaded',
    'FunctionCall',
    'UpdateLayoutTree',
    'LayoutShift',
    'RasterTask',
    'Animation',
    'BeginCommitCompositorFrame',
  ],
};

/**
 * Turns the table round, so that one lookup gives the member for a name: 'Layout' leads to
 * 'beginData', 'Paint' to 'data'. A name listed under two members would keep only the later one.
 */
const requiredMember = new Map<string, string>(
  Object.entries(NAMES_BY_REQUIRED_MEMBER).flatMap(([member, names]) => names.map(name => [name, member] as const)),
);

/**
 * A list that is absent passes, as does an empty one; null, or another value that is not an array,
 * fails. Null items need their own test because `typeof null` is 'object': without it `[null]`
 * would pass as a list of objects and break a reader that takes a member from each item.
 */
const isList = (value: unknown, type: string) =>
  value === undefined || (Array.isArray(value) && value.every(item => item !== null && typeof item === type));

/** For the events whose `data` hold lists that handlers walk through. */
const hasSoundLists = new Map<string, (data: Record<string, unknown>) => boolean>([
  ['TracingStartedInBrowser', data => isList(data['frames'], 'object')],
  ['LayoutShift', data => isList(data['impacted_nodes'], 'object')],
  ['ProfileChunk', isSoundProfile],
  ['CpuProfile', isSoundProfile],
]);

/**
 * This has to stay a function declaration, since hasSoundLists above refers to it while the module
 * loads; a `const` at this place would not be initialised yet and would throw.
 */
function isSoundProfile({cpuProfile, timeDeltas, lines}: Record<string, unknown>): boolean {
  // Without a `cpuProfile` the empty object leaves both lists undefined, which isList accepts.
  const {nodes, samples} = (cpuProfile ?? {}) as Record<string, unknown>;
  // One bad item fails the whole event: samples of [1, 2] pass, [1, null] do not.
  return isList(nodes, 'object') && [samples, timeDeltas, lines].every(list => isList(list, 'number'));
}

/**
 * Whether an event is what its name says. It is not when the page chose the name (a measure called "Layout"), when it
 * only marks an end of a flow, or when its arguments are missing or damaged.
 */
export function isGenuine({name, cat, ph, args}: Records.Event): boolean {
  // This comes before the tests of category and arguments, so a known name with sound arguments is
  // still turned down. Case matters: the capitals S and T, which isPhaseAsync accepts, pass here.
  if (ph === 's' || ph === 't' || ph === 'f') {
    return false;
  }
  if (cat === 'blink.user_timing') {
    // The runtime records these two among the page's marks.
    if (name !== 'navigationStart' && name !== 'domLoading') {
      // A page's mark called 'firstPaint' ends here, although the table knows that name.
      return false;
    }
  } else if (cat === 'blink.console' || cat === 'rorezuvu.extension') {
    // Names in these two categories are open to the page as well, and here no name is exempt.
    return false;
  }
  const member = requiredMember.get(name);
  // The comparison is with undefined because the empty text is a valid answer. A plain truth test
  // would let 'firstPaint' through without any `args`.
  if (member === undefined) {
    // Nothing is demanded of such a name, so phase and category alone decide. Derived events such
    // as 'SyntheticNetworkRequest' take this way, and isDerived adds a test of its own.
    return true;
  }
  const checkLists = hasSoundLists.get(name);
  // For 'Layout' this reads `args.beginData`, for 'firstPaint' `args` itself. `?? null` folds
  // undefined into null, so one comparison covers both, while 0 counts as present: a `layerTreeId`
  // of 0 passes. The lists come last. Spreading turns missing `data` into an empty object, which
  // matters for 'LayoutShift': its `args` are required but its `data` are not, and reading a
  // member of undefined would throw.
  return ((member ? args?.[member] : args) ?? null) !== null && (!checkLists || checkLists({...args?.data}));
}
