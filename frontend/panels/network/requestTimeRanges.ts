/** The phases of a request. */
export const RequestTimeRangeNames = Object.freeze({
  TOTAL: 'total',
  PUSH: 'push',
  QUEUEING: 'queueing',
  BLOCKING: 'blocking',
  PROXY: 'proxy',
  DNS: 'dns',
  CONNECTING: 'connecting',
  SSL: 'ssl',
  SERVICE_WORKER: 'serviceworker',
  SERVICE_WORKER_PREPARATION: 'serviceworker-preparation',
  SERVICE_WORKER_RESPOND_WITH: 'serviceworker-respondwith',
  SERVICE_WORKER_ROUTER_EVALUATION: 'serviceworker-routerevaluation',
  SERVICE_WORKER_CACHE_LOOKUP: 'serviceworker-cachelookup',
  SENDING: 'sending',
  WAITING: 'waiting',
  RECEIVING: 'receiving',
  RECEIVING_PUSH: 'receiving-push',
});
/**
 * The union of the values above, not of the keys: dns fits, DNS does not. It shares its name with
 * the constant, so one import brings both. A phase added to the constant widens the type by
 * itself.
 */
export type RequestTimeRangeNames = (typeof RequestTimeRangeNames)[keyof typeof RequestTimeRangeNames];

/**
 * While a phase goes on, its end is a huge placeholder, so check for it before taking end minus
 * start as a duration. A finished phase from 100 to 100.25 lasted 0.25 seconds.
 */
export interface RequestTimeRange {
  /**
   * Not each name has a colour below: receiving-push, for one, has none, so a lookup can give
   * undefined.
   */
  name: RequestTimeRangeNames;
  /** Seconds on the clock of the request. */
  start: number;
  /** `Number.MAX_VALUE` while the phase goes on. */
  end: number;
}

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
