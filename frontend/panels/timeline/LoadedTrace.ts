import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {experiments} from '#core/root/Runtime.ts';
import {DebuggerModel, ResourceTreeModel} from '#core/sdk/ids.ts';
import {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import {tryLoadSourceMap} from '#core/sdk/source_maps/SourceMapManager.ts';
import type {SourceMapPayload} from '#core/sdk/source_maps/SourceMapPayload.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {TraceFilter} from '#models/trace/extras/TraceFilter.ts';
import type {ResolveSourceMapParams} from '#models/trace/handlers/Handler.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import type {TraceInsightSets} from '#models/trace/insights/InsightSets.ts';
import {Model, ModelUpdateEvent} from '#models/trace/ModelImpl.ts';
import {defaults} from '#models/trace/types/Configuration.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {MetaData, MetadataSourceMap, TraceFile} from '#models/trace/types/File.ts';
import {ModificationsManager} from './annotations/ModificationsManager.ts';
import {registerFreshRecording, registerOrigin, TraceOrigin} from './FreshRecording.ts';
import {EntityMapper} from './utils/EntityMapper.ts';

/**
 * Everything that the panel keeps of one trace. Nothing else refers to it, so dropping this object frees the memory.
 */
export interface LoadedTrace {
  readonly rawEvents: readonly Event[];
  readonly metadata: MetaData;
  readonly parsedTrace: ParsedTrace;
  readonly insights: TraceInsightSets | null;
  readonly syntheticEvents: SyntheticEventsManager;
  readonly entityMapper: EntityMapper;
  readonly modifications: ModificationsManager;
  readonly exclusiveFilter: TraceFilter | null;
  /** Settles when the metadata of a fresh recording has its source maps. */
  readonly sourceMapsCollected: Promise<void>;
}

export interface ParseOptions {
  /** Whether the page that was just recorded is still there, so that the trace's ids lead to its nodes and scripts. */
  isFresh: boolean;
  /** Where the ids of scripts have their meaning, if that is known. */
  origin?: TraceOrigin;
  exclusiveFilter?: TraceFilter | null;
  /** From 0 to 1. */
  onProgress?(fraction: number): void;
}

function fetchSourceMap(url: string, frameId: string, scriptUrl: string): Promise<SourceMapPayload | null> {
  return tryLoadSourceMap(url, {target: null, frameId, initiatorUrl: scriptUrl as UrlString});
}

/** The debugger's source map of the script, if the live script is still the recorded one. */
function liveSourceMap({frame, scriptId, scriptUrl}: ResolveSourceMapParams): SourceMap | undefined {
  const tree = TargetManager.instance()
    .models(ResourceTreeModel)
    .find(model => model.frameForId(frame));
  const debuggerModel = tree?.target().model(DebuggerModel);
  const script = debuggerModel?.scriptForId(scriptId);
  return script && (!scriptUrl || script.sourceURL === scriptUrl)
    ? debuggerModel?.sourceMapManager().sourceMapForClient(script)
    : undefined;
}

/** A trace from a file makes no requests: it has the maps that were saved with it or written into its scripts. */
async function resolveSourceMap(
  params: ResolveSourceMapParams,
  metadata: MetaData,
  isFresh: boolean,
): Promise<SourceMap | null> {
  const {scriptUrl, sourceMapUrl, frame, cachedRawSourceMap} = params;
  const live = isFresh && !cachedRawSourceMap && liveSourceMap(params);
  if (live) {
    return live;
  }
  const mayLoad = Boolean(scriptUrl) && (isFresh || sourceMapUrl.startsWith('data:'));
  const payload =
    cachedRawSourceMap ??
    (mayLoad
      ? await fetchSourceMap(sourceMapUrl, frame, scriptUrl)
      : metadata.sourceMaps?.find(stored => stored.sourceMapUrl === sourceMapUrl)?.sourceMap);
  return payload ? new SourceMap(scriptUrl, sourceMapUrl, payload) : null;
}

async function collectSourceMaps({Scripts}: ParsedTrace): Promise<MetadataSourceMap[]> {
  const scripts = Scripts.scripts.filter(
    ({url, sourceMapUrl}) => url && sourceMapUrl && !sourceMapUrl.startsWith('data:'),
  );
  const maps = Map.groupBy(scripts, script => URL.parse(script.sourceMapUrl!, script.url)?.href ?? script.sourceMapUrl!)
    .entries()
    .map(async ([sourceMapUrl, loads]) => {
      // After a reload the page has the script several times. Those from before the recording name no frame, and only a
      // frame may load everything that its page may.
      const {url = '', frame} = loads.findLast(script => script.frame) ?? loads[0];
      const own = loads.find(script => script.sourceMap)?.sourceMap;
      const sourceMap = own?.json() ?? (await fetchSourceMap(sourceMapUrl, frame, url));
      return sourceMap ? [{url, sourceMapUrl, sourceMap}] : [];
    });
  return (await Promise.all(maps)).flat();
}

/** Throws when the events can't be parsed. */
export async function parseTrace({traceEvents, metadata}: TraceFile, options: ParseOptions): Promise<LoadedTrace> {
  const {isFresh, exclusiveFilter = null, onProgress} = options;
  // The page can go on while the trace is parsed.
  const {origin = isFresh ? new TraceOrigin() : null} = options;
  const model = Model.createWithAllHandlers({
    ...defaults(),
    showAllEvents: experiments.isEnabled('timeline-show-all-events'),
    includeRuntimeCallStats: experiments.isEnabled('timeline-v8-runtime-call-stats'),
    debugMode: experiments.isEnabled('timeline-debug-mode'),
  });
  model.addEventListener(ModelUpdateEvent.eventName, event => {
    const {data} = event as ModelUpdateEvent;
    if (data.type === 'PROGRESS_UPDATE') {
      onProgress?.(data.data.percent);
    }
  });
  try {
    await model.parse(traceEvents, {
      metadata,
      isFreshRecording: isFresh,
      resolveSourceMap: experiments.isEnabled('timeline-experimental-insights')
        ? params => resolveSourceMap(params, metadata, isFresh)
        : undefined,
    });
  } finally {
    // The handlers hold on to a trace until they are reset.
    model.resetProcessor();
  }
  const parsedTrace = model.parsedTrace()!;
  const syntheticEvents = model.syntheticTraceEventsManager()!;
  let sourceMapsCollected = Promise.resolve();
  if (origin) {
    registerOrigin(parsedTrace, origin);
  }
  if (isFresh) {
    registerFreshRecording(parsedTrace);
    // Only saving needs them, so a slow server doesn't keep the trace from showing.
    sourceMapsCollected = collectSourceMaps(parsedTrace).then(maps => {
      metadata.sourceMaps = maps;
    });
  }
  return {
    rawEvents: traceEvents,
    metadata,
    parsedTrace,
    insights: model.traceInsights(),
    syntheticEvents,
    entityMapper: new EntityMapper(parsedTrace),
    modifications: new ModificationsManager(parsedTrace, syntheticEvents, metadata.modifications),
    exclusiveFilter,
    sourceMapsCollected,
  };
}
