/*
 * Models how long a download takes over one TCP connection, counting in round trips.
 * `simulateDownloadUntil` reads the connection's state and returns the new window and the surplus
 * bytes without storing them; the caller has to put them back with the setters, and mark the
 * connection warm, before the next download can build on them.
 */
import type {Milli} from '#models/trace/types/Timing.ts';

/** What a TCP segment carries over Ethernet, in bytes. */
const SEGMENT_SIZE = 1460;
/** In segments (RFC 6928). */
const INITIAL_WINDOW = 10;

export interface DownloadResult {
  roundTrips: number;
  timeElapsed: Milli;
  bytesDownloaded: number;
  extraBytesDownloaded: number;
  congestionWindow: number;
  connectionTiming: {dnsResolutionTime?: Milli; connectionTime?: Milli; sslTime?: Milli; timeToFirstByte: Milli};
}

/** A TCP connection: its handshakes, and a window that doubles with each round trip until the line is full. */
export class SimulatedConnection {
  readonly rtt: Milli;
  /** In bits per second. */
  throughput: number;
  serverLatency: Milli;
  readonly ssl: boolean;
  readonly h2: boolean;
  warmed = false;
  congestionWindow = INITIAL_WINDOW;
  h2OverflowBytesDownloaded = 0;

  constructor(rtt: Milli, throughput: number, serverLatency: Milli = 0, ssl = true, h2 = false) {
    this.rtt = rtt;
    this.throughput = throughput;
    this.serverLatency = serverLatency;
    this.ssl = ssl;
    this.h2 = h2;
  }

  /** How many connections can each move one segment in a round trip. */
  static maximumSaturatedConnections(rtt: Milli, availableThroughput: number): number {
    return Math.floor(availableThroughput / ((8 * SEGMENT_SIZE * 1000) / rtt));
  }

  computeMaximumCongestionWindowInSegments(): number {
    // The whole segments that fill the line for one round trip: 1,600,000 bits per second at 150
    // ms are 30,000 bytes, so 20. A slow line can give 0.
    return Math.floor(((this.throughput / 8) * this.rtt) / 1000 / SEGMENT_SIZE);
  }

  setThroughput(throughput: number): void {
    this.throughput = throughput;
  }

  setCongestionWindow(segments: number): void {
    this.congestionWindow = segments;
  }

  setWarmed(warmed: boolean): void {
    this.warmed = warmed;
  }

  isH2(): boolean {
    return this.h2;
  }

  setH2OverflowBytesDownloaded(bytes: number): void {
    if (this.h2) {
      this.h2OverflowBytesDownloaded = bytes;
    }
  }

  clone(): SimulatedConnection {
    return Object.assign(new SimulatedConnection(this.rtt, this.throughput), this);
  }

  /** Leaves the connection as it is. */
  simulateDownloadUntil(
    bytes: number,
    {timeAlreadyElapsed = 0, maximumTimeToElapse = Infinity, dnsResolutionTime = 0} = {},
  ): DownloadResult {
    const {rtt, warmed, ssl, h2} = this;
    // Surplus bytes of the previous download count towards this one, so the result can fall below
    // zero.
    const asked = warmed && h2 ? bytes - this.h2OverflowBytesDownloaded : bytes;
    const oneWay = rtt / 2;
    // A cold connection needs a trip out, one back and one out with the request, plus a round trip
    // for TLS: at 100 ms that is 150 + 100 = 250, and the first byte comes at 300 without DNS or
    // server latency.
    const handshake = warmed ? oneWay : dnsResolutionTime + 3 * oneWay + (ssl ? rtt : 0);
    const timeToFirstByte = warmed && h2 ? 0 : handshake + this.serverLatency + oneWay;
    const wait = Math.max(timeToFirstByte - timeAlreadyElapsed, 0);
    const maximumWindow = this.computeMaximumCongestionWindowInSegments();

    let congestionWindow = Math.min(this.congestionWindow, maximumWindow);
    let roundTrips = wait > 0 ? Math.ceil(handshake / rtt) : 0;
    let received = wait > 0 ? congestionWindow * SEGMENT_SIZE : 0;
    let downloadTime = 0;
    // With a cold connection, a window of 10 and a fast enough line, 40,000 bytes take one pass:
    // 14,600 came with the first byte and 29,200 follow, leaving 3,800 over.
    while (received < asked && downloadTime <= maximumTimeToElapse - wait) {
      roundTrips++;
      downloadTime += rtt;
      // At least one segment moves, or a maximum of 0 could keep the loop from ending.
      congestionWindow = Math.max(Math.min(maximumWindow, 2 * congestionWindow), 1);
      received += congestionWindow * SEGMENT_SIZE;
    }

    const cold = {dnsResolutionTime, connectionTime: handshake - dnsResolutionTime, ...(ssl && {sslTime: rtt})};
    return {
      roundTrips,
      timeElapsed: wait + downloadTime,
      bytesDownloaded: Math.max(Math.min(received, asked), 0),
      extraBytesDownloaded: h2 ? Math.max(received - asked, 0) : 0,
      congestionWindow,
      connectionTiming: {...(warmed ? !h2 && {connectionTime: handshake} : cold), timeToFirstByte},
    };
  }
}
