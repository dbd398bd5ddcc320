import type {ParseOptions} from '#models/trace/handlers/Handler.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {traceWindowFromMicroSeconds} from '#models/trace/helpers/Timing.ts';
import {activeURLForFrameAtTime} from '#models/trace/helpers/Trace.ts';
import {createSimulationContext, type SimulationContext} from '#models/trace/SimulationData.ts';
import {SimulationError} from '#models/trace/simulation/SimulationError.ts';
import {type NavigationStart, NO_NAVIGATION} from '#models/trace/types/Events.ts';
import type {Micro, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {sortInsightSet} from './sortInsightSet.ts';
import type {InsightModel} from './Types.ts';

/** The stretch of a trace that insights are computed for: one navigation of the main frame, or the time before them. */
export interface InsightSetContext {
  bounds: TraceWindowMicro;
  frameId: string;
  navigation?: NavigationStart;
  navigationId?: string;
  /** For a navigation that the trace holds from its request to its paints. */
  simulation?: SimulationContext;
}

export interface InsightRunner {
  generateInsight(parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel;
}

export interface InsightSet {
  /** That of the navigation, or `NO_NAVIGATION`. */
  id: string;
  url: URL;
  navigation?: NavigationStart;
  frameId: string;
  bounds: TraceWindowMicro;
  /** By the insight's name, the most promising first; an insight that failed has its error here. */
  model: Record<string, InsightModel | Error>;
}

export type TraceInsightSets = Map<string, InsightSet>;

/** The time before the first navigation gets a set of its own when it is longer than this. */
const MIN_LEAD_TIME: Micro = 50_000;

function contextsOf({mainFrameNavigations, mainFrameId, traceBounds}: ParsedTrace['Meta']): InsightSetContext[] {
  const navigations = mainFrameNavigations.filter(({args}) => args.frame && args.data?.navigationId);
  const contexts: InsightSetContext[] = navigations.map((navigation, index) => ({
    bounds: traceWindowFromMicroSeconds(navigation.ts, navigations[index + 1]?.ts ?? traceBounds.max),
    frameId: navigation.args.frame,
    navigation,
    navigationId: navigation.args.data!.navigationId,
  }));
  const lead = traceWindowFromMicroSeconds(traceBounds.min, navigations[0]?.ts ?? traceBounds.max);
  return !navigations.length || lead.range > MIN_LEAD_TIME
    ? [{bounds: lead, frameId: mainFrameId}, ...contexts]
    : contexts;
}

function run(runner: InsightRunner, parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel | Error {
  try {
    const {frameId, navigationId} = context;
    return Object.assign(runner.generateInsight(parsedTrace, context), {frameId}, navigationId && {navigationId});
  } catch (error) {
    return error instanceof Error ? error : new Error(String(error));
  }
}

/** What a trace that ends early or starts late lacks. It is no fault. */
const EXPECTED_GAPS = /^(mainDocumentRequest not found|missing metric|No network requests found)/;

function simulationOf(
  parsedTrace: ParsedTrace,
  {frameId, navigationId}: InsightSetContext,
  {logger, simulationSettings}: ParseOptions,
): SimulationContext | undefined {
  if (!navigationId) {
    return undefined;
  }
  logger?.start('insights:createSimulationContext');
  try {
    return createSimulationContext(parsedTrace, frameId, navigationId, simulationSettings);
  } catch (error) {
    if (!(error instanceof SimulationError && EXPECTED_GAPS.test(error.message))) {
      console.error(error);
    }
    return undefined;
  } finally {
    logger?.end('insights:createSimulationContext');
  }
}

/** The page that the stretch is about. What comes before the first navigation belongs to the page before it. */
function urlOf(
  {finalDisplayUrlByNavigationId, rendererProcessesByFrame, mainFrameURL}: ParsedTrace['Meta'],
  {navigationId = '', frameId, bounds}: InsightSetContext,
): string {
  return (
    finalDisplayUrlByNavigationId.get(navigationId) ||
    (!navigationId && activeURLForFrameAtTime(frameId, bounds.min, rendererProcessesByFrame)) ||
    mainFrameURL
  );
}

/** In the order of time. A stretch whose page has no valid URL gets no set, nor has a blank page anything to judge. */
export function computeInsightSets(
  parsedTrace: ParsedTrace,
  runners: Readonly<Record<string, InsightRunner>>,
  options: ParseOptions,
): TraceInsightSets {
  const {logger, metadata} = options;
  const sets: TraceInsightSets = new Map();
  for (const context of contextsOf(parsedTrace.Meta)) {
    const {navigation, navigationId, frameId, bounds} = context;
    const url = urlOf(parsedTrace.Meta, context);
    if (!URL.canParse(url) || (url === 'about:blank' && parsedTrace.Meta.mainFrameNavigations.length)) {
      continue;
    }
    context.simulation = simulationOf(parsedTrace, context, options);
    const model: InsightSet['model'] = {};
    for (const [name, runner] of Object.entries(runners)) {
      logger?.start(`insights:${name}`);
      model[name] = run(runner, parsedTrace, context);
      logger?.end(`insights:${name}`);
    }
    const id = navigationId ?? NO_NAVIGATION;
    const set = {id, url: new URL(url), navigation, frameId, bounds, model};
    sortInsightSet(sets.set(id, set), set, metadata);
  }
  return sets;
}
