import {microToMilli, microToSeconds} from '#models/trace/helpers/Timing.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import type {SimulationRequest} from './Graph.ts';

export interface NetworkAnalysis {
  /** Of the nearest origin. */
  rtt: Milli;
  rttByOrigin: Map<string, Milli>;
  /** In bits per second; infinite when no download took any time. */
  throughput: number;
}

/** Downloads are simulated one round trip at a time, so that must take some. */
const MIN_RTT: Milli = 1;

/** Opening a TCP connection takes one round trip, and no response comes sooner than one. */
function upperBoundOfRtt({rawRequest}: SimulationRequest): Milli {
  const {initialConnection, ssl, waiting} = rawRequest.args.data.syntheticData;
  const connecting = initialConnection - ssl;
  return Math.max(MIN_RTT, microToMilli(connecting > 0 ? Math.min(connecting, waiting) : waiting) || 0);
}

/** The bytes over the time in which at least one download ran. */
function throughputOf(requests: readonly SimulationRequest[]): number {
  const downloads = requests.map(({rawRequest}) => rawRequest.args.data.syntheticData);
  let busy = 0;
  let reached = -Infinity;
  for (const {downloadStart, download} of downloads.sort((a, b) => a.downloadStart - b.downloadStart)) {
    busy += Math.max(0, downloadStart + download - Math.max(downloadStart, reached));
    reached = Math.max(reached, downloadStart + download);
  }
  const bits = 8 * requests.reduce((sum, {transferSize}) => sum + transferSize, 0);
  return busy && bits ? bits / microToSeconds(busy) : Infinity;
}

export const NetworkAnalyzer = {
  /** The network that the requests met. Null when none of them used it. */
  analyze(requests: readonly SimulationRequest[]): NetworkAnalysis | null {
    const remote = requests.filter(({isLocal}) => !isLocal);
    const rttByOrigin = new Map<string, Milli>();
    for (const request of remote) {
      const {origin} = request.parsedURL;
      rttByOrigin.set(origin, Math.min(rttByOrigin.get(origin) ?? Infinity, upperBoundOfRtt(request)));
    }
    return remote.length
      ? {rtt: Math.min(...rttByOrigin.values()), rttByOrigin, throughput: throughputOf(remote)}
      : null;
  },
};
