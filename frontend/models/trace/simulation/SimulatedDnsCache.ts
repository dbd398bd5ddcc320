/*
 * Estimates how long a request waits for its host's name, sharing one lookup among requests to the
 * same host.
 */
import type {Milli} from '#models/trace/types/Timing.ts';

interface WithHost {
  parsedURL: {host: string};
}

/** When each host's name is known. */
export class SimulatedDnsCache {
  /** How many round trips an unknown name costs. */
  static readonly rttMultiplier = 2;
  readonly #rtt: Milli;
  readonly #resolvedAt = new Map<string, Milli>();

  constructor({rtt}: {rtt: Milli}) {
    this.#rtt = rtt;
  }

  getTimeUntilResolution(request: WithHost, {requestedAt = 0, shouldUpdateCache = false} = {}): Milli {
    const known = this.#resolvedAt.get(request.parsedURL.host) ?? Infinity;
    // With a 100 ms round trip, a first request at 0 that updates the cache waits 200; one at 150
    // then waits the remaining 50, and one at 300 nothing.
    const time = Math.min(this.#rtt * SimulatedDnsCache.rttMultiplier, Math.max(known - requestedAt, 0));
    if (shouldUpdateCache) {
      this.updateCacheResolvedAtIfNeeded(request, requestedAt + time);
    }
    return time;
  }

  updateCacheResolvedAtIfNeeded({parsedURL: {host}}: WithHost, resolvedAt: Milli): void {
    // The earliest time stands, so a later request can't move it back.
    this.setResolvedAt(host, Math.min(this.#resolvedAt.get(host) ?? Infinity, resolvedAt));
  }

  setResolvedAt(host: string, resolvedAt: Milli): void {
    this.#resolvedAt.set(host, resolvedAt);
  }
}
