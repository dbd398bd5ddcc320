/*
 * Predicts when the nodes of a dependency graph would start and end under given network and CPU
 * conditions. `simulate` moves a clock from one ending to the next: it starts the ready nodes that
 * find the thread or a connection free, takes the least time left among the running jobs, and lets
 * the others progress by that much. Ended nodes free what they held and can make their dependents
 * ready. Clock, pools and DNS cache belong to a single run, so runs don't affect one another.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {throttling} from './constants.ts';
import type {GraphNode, SimulationRequest} from './Graph.ts';
import type {NetworkAnalysis} from './NetworkAnalyzer.ts';
import {type DownloadResult, SimulatedConnection} from './SimulatedConnection.ts';
import {SimulatedDnsCache} from './SimulatedDnsCache.ts';

export interface SimulationSettings {
  networkAnalysis: NetworkAnalysis;
  /** "provided" replays the network that was recorded, "simulate" the one of `throttling`. */
  throttlingMethod: 'provided' | 'simulate';
  throttling?: {rttMs: Milli; throughputKbps: number; cpuSlowdownMultiplier: number};
}

/** From the start of the graph's root. */
export interface NodeTiming {
  startTime: Milli;
  endTime: Milli;
  duration: Milli;
}

export interface SimulationResult {
  timeInMs: Milli;
  nodeTimings: Map<GraphNode, NodeTiming>;
}

/** What a simulation assumes to be other than it was recorded, by request id. */
export interface Improvements {
  savedBytes?: ReadonlyMap<string, number>;
  /** Requests that use HTTP/2. */
  multiplexed?: ReadonlySet<string>;
}

/** What browsers allow one origin over HTTP/1. */
export const CONNECTIONS_PER_ORIGIN = 6;

/** A node while it runs. */
interface Job {
  startTime: Milli;
  /** From 1 down to 0. */
  remaining: number;
  /** How long all of it takes while that many requests share the line. */
  duration(sharers: number): Milli;
  usesLine: boolean;
  finish?(): void;
}

interface Pool {
  idle: SimulatedConnection[];
  /**
   * Counts multiplexed requests too, though the limit holds back only the others.
   */
  busy: number;
  isWarm: boolean;
}

/** Replays a graph: tasks take turns on one thread, and requests share the connections and the bandwidth. */
export class Simulator {
  readonly #analysis: NetworkAnalysis;
  readonly #rtt: Milli;
  readonly #throughput: number;
  readonly #cpuSlowdown: number;

  static createSimulator(settings: SimulationSettings): Simulator {
    return new Simulator(settings);
  }

  constructor({networkAnalysis, throttlingMethod, throttling: chosen = throttling.mobileSlow4G}: SimulationSettings) {
    const simulates = throttlingMethod === 'simulate';
    this.#analysis = networkAnalysis;
    this.#rtt = simulates ? chosen.rttMs : networkAnalysis.rtt;
    this.#throughput = simulates ? chosen.throughputKbps * 1024 : networkAnalysis.throughput;
    this.#cpuSlowdown = simulates ? chosen.cpuSlowdownMultiplier : 1;
  }

  /** The graph is left unchanged. */
  simulate(graph: GraphNode, improvements: Improvements = {}): SimulationResult {
    const nodeTimings = new Map<GraphNode, NodeTiming>();
    const ready = new Set([graph]);
    const jobs = new Map<GraphNode, Job>();
    const pools = new Map<string, Pool>();
    const dns = new SimulatedDnsCache({rtt: this.#rtt});
    let now = 0;
    let threadIsBusy = false;

    const start = (node: GraphNode): Job | null => {
      const fixed = (time: Milli): Job => ({startTime: now, remaining: 1, duration: () => time, usesLine: false});
      const recorded = microToMilli(node.event.dur ?? 0);
      if (node.type === 'cpu') {
        if (threadIsBusy) {
          return null;
        }
        threadIsBusy = true;
        return {...fixed(recorded * this.#cpuSlowdown), finish: () => (threadIsBusy = false)};
      }
      const {request} = node;
      if (request.isLocal) {
        return fixed(recorded);
      }
      const pool = getWithDefault(pools, request.parsedURL.origin, () => ({idle: [], busy: 0, isWarm: false}));
      return this.#download(request, improvements, pool, dns, now);
    };

    while (ready.size || jobs.size) {
      // Nodes recorded earlier get first pick of the thread and the connections; those that can't
      // start stay in `ready` for the next round.
      for (const node of [...ready].sort((a, b) => a.event.ts - b.event.ts)) {
        const job = start(node);
        if (job) {
          ready.delete(node);
          jobs.set(node, job);
        }
      }
      const sharers = [...jobs.values()].filter(job => job.usesLine).length;
      // Calling `duration` here also sets the result that a download's `finish` reads. A NaN
      // counts as 0, since it would spoil the minimum.
      const running = [...jobs].map(([node, job]) => ({node, job, left: job.remaining * job.duration(sharers) || 0}));
      // There is at least one job, because only a running job can keep a ready node from starting;
      // an empty list would give Infinity.
      const step = Math.min(...running.map(({left}) => left));
      now += step;
      for (const {node, job, left} of running) {
        if (left > step) {
          // Progress is kept as a fraction because the full length changes with the sharers: after
          // 100 of 400 ms, 0.75 remains, which is 450 ms if the whole now takes 600.
          job.remaining *= 1 - step / left;
          continue;
        }
        jobs.delete(node);
        job.finish?.();
        nodeTimings.set(node, {startTime: job.startTime, endTime: now, duration: now - job.startTime});
        for (const dependent of node.getDependents()) {
          // A dependency that can't be reached from the root never gets a timing, so its
          // dependents would not run.
          if (dependent.getDependencies().every(dependency => nodeTimings.has(dependency))) {
            ready.add(dependent);
          }
        }
      }
    }
    return {timeInMs: now, nodeTimings};
  }

  /** Null while the origin has no connection free. */
  #download(
    request: SimulationRequest,
    {savedBytes, multiplexed}: Improvements,
    pool: Pool,
    dns: SimulatedDnsCache,
    now: Milli,
  ): Job | null {
    const {protocol, syntheticData} = request.rawRequest.args.data;
    const bytes = Math.max(0, request.transferSize - (savedBytes?.get(request.requestId) ?? 0));
    const multiplexes = /^h[23]/.test(protocol) || (multiplexed?.has(request.requestId) ?? false);
    if (!multiplexes && pool.busy >= CONNECTIONS_PER_ORIGIN) {
      return null;
    }
    const recordedRtt = this.#analysis.rttByOrigin.get(request.parsedURL.origin) ?? this.#analysis.rtt;
    // An origin keeps its recorded distance from the nearest one: with a simulated 150 ms, an
    // origin recorded at 30 against 20 gets 160.
    const rtt = this.#rtt + recordedRtt - this.#analysis.rtt;
    const connection =
      pool.idle.pop() ?? new SimulatedConnection(rtt, this.#throughput, 0, syntheticData.isHttps, multiplexes);
    // Each stream of a multiplexed connection is an object of its own here, but the handshake is made once.
    connection.warmed ||= multiplexes && pool.isWarm;
    // The recorded wait includes a round trip: 120 ms at a round trip of 30 leaves 90 for the
    // server. It is set anew for each request, since connections are reused.
    connection.serverLatency = Math.max(0, microToMilli(syntheticData.waiting) - recordedRtt);
    const isOpenStream = connection.warmed && connection.isH2();
    // On an open multiplexed stream the connection reports no time to first byte, so the server's
    // latency is added here.
    const lead = microToMilli(syntheticData.redirectionDuration) + (isOpenStream ? connection.serverLatency : 0);
    const dnsResolutionTime = dns.getTimeUntilResolution(request, {requestedAt: now, shouldUpdateCache: true});
    pool.busy++;

    // Apart from its throughput, the connection stays as it is until `finish`, so one result per
    // number of sharers holds for the whole download.
    const results = new Map<number, DownloadResult>();
    let last: DownloadResult;
    return {
      startTime: now,
      remaining: 1,
      usesLine: true,
      duration: sharers => {
        connection.setThroughput(this.#throughput / sharers);
        last = getWithDefault(results, sharers, () => connection.simulateDownloadUntil(bytes, {dnsResolutionTime}));
        return lead + last.timeElapsed;
      },
      finish: () => {
        // The next request to take this connection skips the handshake and starts from the window
        // reached here.
        connection.setWarmed(true);
        connection.setCongestionWindow(last.congestionWindow);
        connection.setH2OverflowBytesDownloaded(last.extraBytesDownloaded);
        pool.idle.push(connection);
        pool.busy--;
        pool.isWarm = true;
      },
    };
  }
}
