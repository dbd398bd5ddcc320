/*
 * Turns one navigation of a parsed trace into a dependency graph of network requests and
 * main-thread tasks, and computes simulated load metrics from it. `createSimulationContext` drives
 * the rest: it finds the navigation and the start of the frame's next one, and that window limits
 * both the requests and the tasks. Request nodes come first, because tasks are then linked to the
 * requests that supplied their code and to the ones that they sent. Absent handler data or network
 * analysis gives `undefined`, whereas a navigation that can't be found or lacks its paints throws.
 */
import {nearestIndexFromBeginning} from '#core/platform/ArrayUtilities.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {endOf, getZeroIndexedStackTraceForEvent} from '#models/trace/helpers/Trace.ts';
import {CPUNode, type GraphNode, NetworkNode, type SimulationRequest} from '#models/trace/simulation/Graph.ts';
import {
  FirstContentfulPaint,
  Interactive,
  LargestContentfulPaint,
  type MetricResult,
  type ProcessedNavigation,
  TotalBlockingTime,
} from '#models/trace/simulation/Metrics.ts';
import {NetworkAnalyzer} from '#models/trace/simulation/NetworkAnalyzer.ts';
import {SimulationError} from '#models/trace/simulation/SimulationError.ts';
import {type SimulationSettings, Simulator} from '#models/trace/simulation/Simulator.ts';
import {isProfileCall, type NavigationStart, type Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {Micro} from '#models/trace/types/Timing.ts';

// From a parsed trace to the inputs of the page-load simulation.

export interface SimulationContext {
  /**
   * The document's request, from which every other node can be reached through its dependents.
   */
  graph: GraphNode;
  simulator: Simulator;
  metrics: Record<
    'firstContentfulPaint' | 'interactive' | 'largestContentfulPaint' | 'totalBlockingTime',
    MetricResult
  >;
}

/** Shorter tasks enter the graph only when they run or request something, or are the first of their kind to render. */
const SIGNIFICANT_TASK: Micro = 10_000;
/**
 * The first appearance of each of these names keeps its task in the graph, however short the task
 * is.
 */
const RENDERING = new Set(['ParseHTML', 'UpdateLayoutTree', 'Layout', 'Paint']);
/**
 * These keep a task every time. Like `FunctionCall`, they also tie it to the request for the URL
 * that they name.
 */
const LOADING = new Set(['EvaluateScript', 'v8.compileModule', 'ParseAuthorStyleSheet', 'XHRLoad']);

export function createNetworkRequests(
  {NetworkRequests}: ParsedTrace,
  navigation: NavigationStart,
  end: Micro,
): SimulationRequest[] {
  return NetworkRequests.byTime.flatMap(rawRequest => {
    const {requestId, url, encodedDataLength, fromServiceWorker, syntheticData} = rawRequest.args.data;
    // The document's request is taken by its id, so it counts even if its timestamp lies outside
    // the window. For the others the end is exclusive: with navigations at 100 and 900, a request
    // at 100 belongs to the first and one at 900 doesn't.
    const belongs =
      requestId === navigation.args.data?.navigationId || (rawRequest.ts >= navigation.ts && rawRequest.ts < end);
    // `URL.parse` returns null for a malformed URL instead of throwing, so such a request is
    // dropped like one outside the window.
    const parsed = belongs && URL.parse(url);
    if (!parsed) {
      return [];
    }
    // `protocol` includes the colon, hence the `slice` below: "https:" becomes the scheme "https".
    // A "data:" or "blob:" URL fails the prefix test and counts as local.
    const {host, origin, protocol} = parsed;
    const isLocal =
      !protocol.startsWith('http') || syntheticData.isDiskCached || syntheticData.isMemoryCached || fromServiceWorker;
    return {
      requestId,
      rawRequest,
      parsedURL: {scheme: protocol.slice(0, -1), host, origin},
      transferSize: encodedDataLength,
      isLocal,
    };
  });
}

/** Each task with the events inside it. */
function tasksOf({Renderer}: ParsedTrace, {pid, tid, ts}: NavigationStart, end: Micro): Map<TraceEvent, TraceEvent[]> {
  // Without renderer data or this thread there are no entries, and the graph then holds requests
  // only.
  const entries = Renderer?.processes.get(pid)?.threads.get(tid)?.entries ?? [];
  const tasks = new Map<TraceEvent, TraceEvent[]>();
  let inside: TraceEvent[] = [];
  let taskEnd = -Infinity;
  // The search and the early stop both rely on entries sorted by start. `Infinity` stands for no
  // entry since the navigation: `entries[Infinity]` is undefined, so the comparison is false and
  // the loop doesn't run.
  for (
    let index = nearestIndexFromBeginning(entries, entry => entry.ts >= ts) ?? Infinity;
    entries[index]?.ts < end;
    index++
  ) {
    const entry = entries[index];
    // A task from 100 to 150 takes in an entry at 149, but not one at 150. Other entries between
    // tasks are dropped, and so is the remainder of a task that began before the navigation.
    if (entry.ts < taskEnd) {
      if (!isProfileCall(entry)) {
        inside.push(entry);
      }
    } else if (entry.name === 'RunTask') {
      inside = [];
      // The map gets the array while it is still empty; later rounds fill the same array.
      tasks.set(entry, inside);
      taskEnd = endOf(entry);
    }
  }
  return tasks;
}

/** The root is the document's request. Every other edge leads forward in time, so there are no cycles. */
export function createGraph(
  requests: readonly SimulationRequest[],
  parsedTrace: ParsedTrace,
  navigation: NavigationStart,
  end: Micro,
): NetworkNode {
  const nodes = new Map(requests.map(request => [request.requestId, new NetworkNode(request)]));
  const root = nodes.get(navigation.args.data?.navigationId ?? '');
  if (!root) {
    throw new SimulationError('mainDocumentRequest not found');
  }
  const byURL = new Map<unknown, NetworkNode[]>();
  // A request is filed under its final URL and under those that it was redirected from, so either
  // one leads to it.
  for (const node of nodes.values()) {
    const {data} = node.event.args;
    for (const {url} of [data, ...data.redirects]) {
      getWithDefault(byURL, url, () => []).push(node);
    }
  }
  // The last request for the URL that started strictly before `time`. If a script was fetched at
  // 10 and again at 50, a task at 40 is linked to the first fetch. The strict comparison also
  // keeps a request from becoming its own source.
  const sourceOf = (url: unknown, time: Micro) => byURL.get(url)?.findLast(({event}) => event.ts < time);

  for (const node of nodes.values()) {
    const {event} = node;
    if (node !== root) {
      // The initiator's URL goes first, then the top frame of the stack. If neither leads to an
      // earlier request, the document is the cause, so each request has a path to the root.
      const url = event.args.data.initiator?.url || getZeroIndexedStackTraceForEvent(event)?.[0]?.url;
      node.addDependency(sourceOf(url, event.ts) ?? root);
    }
  }

  // Names from the tasks kept so far. A skipped task needn't add its own: a rendering event that
  // is new here would have kept it.
  const seen = new Set<string>();
  const timers = new Map<unknown, CPUNode>();
  // A task's requests must start after it, while `sourceOf` finds only those from before it, so no
  // request is both cause and effect of one task. The root is left out because each task depends
  // on it.
  for (const [task, inside] of tasksOf(parsedTrace, navigation, end)) {
    // The browser finds the parser's requests by scanning ahead, so they don't wait for a task.
    const requested = inside
      .flatMap(({name, args}) => (name === 'ResourceSendRequest' && nodes.get(String(args?.data?.requestId))) || [])
      .filter(node => node !== root && node.event.ts > task.ts && node.event.args.data.initiator?.type === 'script');
    const renders = inside.filter(({name}) => RENDERING.has(name));
    const matters =
      requested.length || renders.some(({name}) => !seen.has(name)) || inside.some(({name}) => LOADING.has(name));
    // The durations are in microseconds: a task of 9,999 that doesn't matter otherwise is skipped,
    // one of 10,000 stays. A missing duration counts as 0.
    if (!matters && (task.dur ?? 0) < SIGNIFICANT_TASK) {
      continue;
    }
    const node = new CPUNode(task, renders.length > 0);
    node.addDependency(root);
    for (const {name, args} of inside) {
      seen.add(name);
      const {url, styleSheetUrl, timerId} = args?.data ?? {};
      const runs = LOADING.has(name) || name === 'FunctionCall';
      // Code and style sheets wait for the request that delivered them, a fired timer for the kept
      // task that last installed it. Other events add no edge.
      const cause = runs
        ? sourceOf(url ?? styleSheetUrl ?? args?.fileName, task.ts)
        : name === 'TimerFire' && timers.get(timerId);
      // A timer installed and fired within one task would otherwise make the node depend on
      // itself.
      if (cause && cause !== node) {
        node.addDependency(cause);
      }
      if (name === 'TimerInstall') {
        timers.set(timerId, node);
      }
    }
    for (const request of requested) {
      request.addDependency(node);
    }
  }
  return root;
}

export function createProcessedNavigation(
  {PageLoadMetrics, LargestImagePaint}: ParsedTrace,
  frameId: string,
  navigationId: string,
): ProcessedNavigation {
  const scores = PageLoadMetrics.metricScoresByFrameId.get(frameId)?.get(navigationId);
  if (!scores) {
    throw new SimulationError('missing metric scores for main frame');
  }
  const timeOf = (metric: 'FCP' | 'LCP'): Micro => {
    const score = scores.get(metric);
    if (!score) {
      throw new SimulationError(`missing metric: ${metric}`);
    }
    return score.event.ts;
  };
  // `lcpRequest` may be undefined, for instance if no request is on record for the largest paint.
  // Unlike a missing paint time, that is no error.
  return {
    firstContentfulPaint: timeOf('FCP'),
    largestContentfulPaint: timeOf('LCP'),
    lcpRequest: LargestImagePaint?.lcpRequestByNavigationId.get(navigationId),
  };
}

/** Throws a `SimulationError` for a navigation that the trace doesn't hold up to its paints. */
export function createSimulationContext(
  parsedTrace: ParsedTrace,
  frameId: string,
  navigationId: string,
  settings?: Partial<SimulationSettings>,
): SimulationContext | undefined {
  if (!parsedTrace.NetworkRequests || !parsedTrace.Workers || !parsedTrace.PageLoadMetrics) {
    return undefined;
  }
  if (!parsedTrace.NetworkRequests.byTime.length) {
    throw new SimulationError('No network requests found in trace');
  }
  const navigations = parsedTrace.Meta.navigationsByFrameId.get(frameId) ?? [];
  const index = navigations.findIndex(({args}) => args.data?.navigationId === navigationId);
  if (index === -1) {
    throw new SimulationError('Could not find navigation start');
  }
  // The frame's next navigation ends this one; the last one is open-ended.
  const end = navigations[index + 1]?.ts ?? Infinity;
  const requests = createNetworkRequests(parsedTrace, navigations[index], end);
  const graph = createGraph(requests, parsedTrace, navigations[index], end);
  const processedNavigation = createProcessedNavigation(parsedTrace, frameId, navigationId);
  const networkAnalysis = NetworkAnalyzer.analyze(requests);
  if (!networkAnalysis) {
    return undefined;
  }
  // The caller's settings are spread last, so they take precedence over both values before them.
  const simulator = Simulator.createSimulator({networkAnalysis, throttlingMethod: 'provided', ...settings});
  const input = {graph, simulator, processedNavigation};
  // The calls can't be reordered: LCP takes the FCP result, Interactive the LCP result, and
  // blocking time both FCP and Interactive.
  const fcpResult = FirstContentfulPaint.compute(input);
  const lcpResult = LargestContentfulPaint.compute(input, {fcpResult});
  const interactiveResult = Interactive.compute(input, {lcpResult});
  const totalBlockingTime = TotalBlockingTime.compute(input, {fcpResult, interactiveResult});
  return {
    graph,
    simulator,
    metrics: {
      firstContentfulPaint: fcpResult,
      interactive: interactiveResult,
      largestContentfulPaint: lcpResult,
      totalBlockingTime,
    },
  };
}
