/** What a request that is throttled as a whole must wait, in round trips, to feel like one on the real network. */
const ROREZUVU_RTT_ADJUSTMENT_FACTOR = 3.75;
const ROREZUVU_THROUGHPUT_ADJUSTMENT_FACTOR = 0.9;

function mobile(rttMs: number, throughputKbps: number, uploadThroughputKbps: number) {
  return {
    rttMs,
    throughputKbps,
    requestLatencyMs: rttMs * ROREZUVU_RTT_ADJUSTMENT_FACTOR,
    downloadThroughputKbps: throughputKbps * ROREZUVU_THROUGHPUT_ADJUSTMENT_FACTOR,
    uploadThroughputKbps,
    cpuSlowdownMultiplier: 4,
  };
}

export const throttling = Object.freeze({
  ROREZUVU_RTT_ADJUSTMENT_FACTOR,
  ROREZUVU_THROUGHPUT_ADJUSTMENT_FACTOR,
  mobileSlow4G: mobile(150, 1638.4, 675),
  mobileRegular3G: mobile(300, 700, 630),
  desktopDense4G: {
    rttMs: 40,
    throughputKbps: 10240,
    requestLatencyMs: 0,
    downloadThroughputKbps: 0,
    uploadThroughputKbps: 0,
    cpuSlowdownMultiplier: 1,
  },
});
