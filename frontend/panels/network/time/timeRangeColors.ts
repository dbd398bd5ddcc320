import type {RequestTimeRangeNames} from '#core/sdk/network/requestTimeRanges.ts';

/** The style variable of each phase that the waterfall and the overview draw. */
export const RequestTimeRangeNameToColor: Readonly<Partial<Record<RequestTimeRangeNames, string>>> = Object.freeze({
  total: '--network-overview-total',
  push: '--network-overview-push',
  queueing: '--network-overview-queueing',
  blocking: '--network-overview-blocking',
  proxy: '--override-network-overview-proxy',
  dns: '--network-overview-dns',
  connecting: '--network-overview-connecting',
  ssl: '--network-overview-ssl',
  serviceworker: '--network-overview-service-worker',
  'serviceworker-preparation': '--network-overview-service-worker',
  'serviceworker-respondwith': '--network-overview-service-worker-respond-with',
  sending: '--override-network-overview-sending',
  waiting: '--network-overview-waiting',
  receiving: '--network-overview-receiving',
});

/** Sub-phases use the colour of their parent phase. */
const colorsOfPartialRanges: Partial<Record<RequestTimeRangeNames, string>> = {
  'serviceworker-routerevaluation': '--network-overview-service-worker',
  'serviceworker-cachelookup': '--network-overview-service-worker',
  'receiving-push': '--network-overview-receiving',
};

/** The style variable of any phase. */
export function colorOfTimeRange(name: RequestTimeRangeNames): string {
  return RequestTimeRangeNameToColor[name] ?? colorsOfPartialRanges[name]!;
}
