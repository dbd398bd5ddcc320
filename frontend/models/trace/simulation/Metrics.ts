/*
 * Estimates paint and interactivity metrics by replaying parts of a page load's graph. A metric
 * gives `estimate` two node tests, which pick the subgraphs to simulate, and `read` turns each
 * simulation into one number. Results feed later metrics, so the order is first paint, largest
 * paint, interactive, blocking time.
 */
import {
  isSyntheticNetworkRequestEventRenderBlocking,
  isSyntheticNetworkRequestHighPriority,
} from '#models/trace/helpers/Network.ts';
import type {SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import type {Micro, Milli} from '#models/trace/types/Timing.ts';
import type {GraphNode} from './Graph.ts';
import type {NodeTiming, SimulationResult, Simulator} from './Simulator.ts';

// Each metric is simulated twice: with only what it must have waited for, and with all that it may have waited for.

/** The recorded times of a navigation's paints. */
export interface ProcessedNavigation {
  firstContentfulPaint: Micro;
  largestContentfulPaint: Micro;
  lcpRequest?: SyntheticNetworkRequest;
}

export interface MetricInput {
  graph: GraphNode;
  simulator: Simulator;
  processedNavigation: ProcessedNavigation;
}

export interface MetricResult {
  /** Half way between the two estimates. */
  timing: Milli;
  optimisticGraph: GraphNode;
  pessimisticGraph: GraphNode;
  optimisticEstimate: SimulationResult;
  pessimisticEstimate: SimulationResult;
}

type NodeTest = (node: GraphNode) => boolean;

const LONG_TASK: Milli = 50;

function estimate(
  {graph, simulator}: MetricInput,
  must: NodeTest,
  may: NodeTest,
  read = (result: SimulationResult) => result.timeInMs,
): MetricResult {
  // A clone also holds the root and everything the chosen nodes depend on, so nodes that fail the
  // test can still be in it.
  const [optimisticGraph, pessimisticGraph] = [must, may].map(test => graph.cloneWithRelationships(test));
  const [optimisticEstimate, pessimisticEstimate] = [optimisticGraph, pessimisticGraph].map(part => {
    const result = simulator.simulate(part);
    return {...result, timeInMs: read(result)};
  });
  const timing = (optimisticEstimate.timeInMs + pessimisticEstimate.timeInMs) / 2;
  return {timing, optimisticGraph, pessimisticGraph, optimisticEstimate, pessimisticEstimate};
}

/**
 * A request must have finished by then, but a task need only have started, so one still running at
 * that time counts.
 */
function endsBy(node: GraphNode, time: Micro): boolean {
  return (node.type === 'network' ? node.event.args.data.syntheticData.finishTime : node.event.ts) <= time;
}

/**
 * A task that does no rendering still counts when a request it directly depends on blocks
 * rendering.
 */
function blocksPaint(node: GraphNode): boolean {
  return node.type === 'network'
    ? isSyntheticNetworkRequestEventRenderBlocking(node.event)
    : node.isRendering || node.getDependencies().some(other => other.type === 'network' && blocksPaint(other));
}

const isUrgent: NodeTest = node =>
  node.type === 'cpu' || blocksPaint(node) || isSyntheticNetworkRequestHighPriority(node.event);

function longTasks({nodeTimings}: SimulationResult): NodeTiming[] {
  // Durations are simulated, so a 20 ms task slowed down four times lasts 80 ms and counts, while
  // one of exactly 50 ms does not.
  return [...nodeTimings]
    .filter(([node, {duration}]) => node.type === 'cpu' && duration > LONG_TASK)
    .map(([, timing]) => timing);
}

const isTask: NodeTest = node => node.type === 'cpu';

export const FirstContentfulPaint = {
  compute(input: MetricInput): MetricResult {
    const paint = input.processedNavigation.firstContentfulPaint;
    return estimate(
      input,
      node => endsBy(node, paint) && blocksPaint(node),
      node => endsBy(node, paint) && isUrgent(node),
    );
  },
};

export const LargestContentfulPaint = {
  compute(input: MetricInput, {fcpResult}: {fcpResult: MetricResult}): MetricResult {
    const {largestContentfulPaint: paint, lcpRequest} = input.processedNavigation;
    // The request is matched by object identity and stays in even if it finished after the paint.
    // Without one, only the other tests decide.
    const result = estimate(
      input,
      node => node.event === lcpRequest || (endsBy(node, paint) && blocksPaint(node)),
      node => node.event === lcpRequest || endsBy(node, paint),
    );
    return {...result, timing: Math.max(result.timing, fcpResult.timing)};
  },
};

/** When the content has been painted and the last long task has ended. */
export const Interactive = {
  // Without long tasks, both estimates equal the timing of the largest paint.
  compute(input: MetricInput, {lcpResult}: {lcpResult: MetricResult}): MetricResult {
    return estimate(
      input,
      isTask,
      () => true,
      result => Math.max(lcpResult.timing, ...longTasks(result).map(({endTime}) => endTime)),
    );
  },
};

/** The sum of what each long task between the first paint and interactivity takes beyond 50 ms. */
export const TotalBlockingTime = {
  compute(
    input: MetricInput,
    {fcpResult, interactiveResult}: {fcpResult: MetricResult; interactiveResult: MetricResult},
  ): MetricResult {
    // The task is clipped to the window before 50 ms come off: with a first paint at 1000 and
    // interactivity at 3000, a task from 900 to 1200 adds 200 - 50 = 150. One outside the window
    // comes out negative and adds 0.
    const blocking = ({startTime, endTime}: NodeTiming) =>
      Math.max(0, Math.min(endTime, interactiveResult.timing) - Math.max(startTime, fcpResult.timing) - LONG_TASK);
    return estimate(
      input,
      isTask,
      () => true,
      result => longTasks(result).reduce((sum, task) => sum + blocking(task), 0),
    );
  },
};
