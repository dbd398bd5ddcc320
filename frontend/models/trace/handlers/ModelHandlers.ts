/*
 * Gathers the trace handler modules into one frozen table and derives from it the types of the
 * data they yield. Each module is imported as a namespace, so its exported functions, such as
 * `reset`, `handleEvent` and `data`, are reached through the table entry. The keys are the same
 * names that handlers give in their `deps()` lists, for example 'Meta' and 'Samples'.
 */
import * as AnimationFrames from './AnimationFramesHandler.ts';
import * as Animations from './AnimationsHandler.ts';
import * as AsyncJSCalls from './AsyncJSCallsHandler.ts';
import * as AuctionWorklets from './AuctionWorkletsHandler.ts';
import * as DOMStats from './DOMStatsHandler.ts';
import * as ExtensionTraceData from './ExtensionTraceDataHandler.ts';
import * as Flows from './FlowsHandler.ts';
import * as Frames from './FramesHandler.ts';
import * as GPU from './GPUHandler.ts';
import type {HandlerSet} from './Handler.ts';
import * as ImagePainting from './ImagePaintingHandler.ts';
import * as Initiators from './InitiatorsHandler.ts';
import * as Invalidations from './InvalidationsHandler.ts';
import * as LargestImagePaint from './LargestImagePaintHandler.ts';
import * as LargestTextPaint from './LargestTextPaintHandler.ts';
import * as LayerTree from './LayerTreeHandler.ts';
import * as LayoutShifts from './LayoutShiftsHandler.ts';
import * as Memory from './MemoryHandler.ts';
import * as Meta from './MetaHandler.ts';
import * as NetworkRequests from './NetworkRequestsHandler.ts';
import * as PageFrames from './PageFramesHandler.ts';
import * as PageLoadMetrics from './PageLoadMetricsHandler.ts';
import * as Renderer from './RendererHandler.ts';
import * as Samples from './SamplesHandler.ts';
import * as Screenshots from './ScreenshotsHandler.ts';
import * as Scripts from './ScriptsHandler.ts';
import * as SelectorStats from './SelectorStatsHandler.ts';
import * as UserInteractions from './UserInteractionsHandler.ts';
import * as UserTimings from './UserTimingsHandler.ts';
import * as Warnings from './WarningsHandler.ts';
import * as Workers from './WorkersHandler.ts';

/**
 * `satisfies` checks the table against HandlerSet without widening its type. With a plain
 * annotation the exact keys and the return type of each `data()` would be lost, and ParsedTrace
 * with them.
 */
export const ModelHandlers = Object.freeze({
  AnimationFrames,
  Animations,
  AsyncJSCalls,
  AuctionWorklets,
  DOMStats,
  ExtensionTraceData,
  Flows,
  Frames,
  GPU,
  ImagePainting,
  Initiators,
  Invalidations,
  LargestImagePaint,
  LargestTextPaint,
  LayerTree,
  LayoutShifts,
  Memory,
  Meta,
  NetworkRequests,
  PageFrames,
  PageLoadMetrics,
  Renderer,
  Samples,
  Screenshots,
  Scripts,
  SelectorStats,
  UserInteractions,
  UserTimings,
  Warnings,
  Workers,
} satisfies HandlerSet);

/** The data of some handlers, each under its name. Those of Meta are always there. */
export type HandlerData<Handlers extends HandlerSet> = {readonly Meta: Meta.MetaData} & {
  /**
   * For a set of Meta and Samples this gives `{Meta: MetaData; Samples: SamplesData}`, read from
   * the return types of their `data()` functions.
   */
  readonly [Name in keyof Handlers]: ReturnType<Handlers[Name]['data']>;
};

/**
 * The data of the whole table, so a handler added above appears here by itself.
 */
export type ParsedTrace = HandlerData<typeof ModelHandlers>;
