import {expect, it} from 'vitest';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {calculateRequestTimeRanges} from './requestTimeRanges.ts';

const NEVER = -1;
const OPEN = Number.MAX_VALUE;

/** The timing of a request with only these phases. Offsets are in milliseconds from second 10 on. */
function timing(offsets: Partial<Protocol.Network.ResourceTiming>): Protocol.Network.ResourceTiming {
  const phases =
    'proxyStart proxyEnd dnsStart dnsEnd connectStart connectEnd sslStart sslEnd workerStart workerReady workerFetchStart workerRespondWithSettled sendStart sendEnd receiveHeadersStart receiveHeadersEnd';
  return {
    ...(Object.fromEntries(phases.split(' ').map(name => [name, NEVER])) as unknown as Protocol.Network.ResourceTiming),
    requestTime: 10,
    pushStart: 0,
    pushEnd: 0,
    ...offsets,
  };
}

/** Each phase as "name start end", in milliseconds from second 10 on. */
function rangesOf(
  request: Partial<Omit<NetworkRequest, 'issueTime'>> & {issued: number},
  navigationStart = 0,
): string[] {
  const {issued, ...facts} = request;
  const complete = {startTime: issued, responseReceivedTime: NEVER, endTime: NEVER, ...facts, issueTime: () => issued};
  const show = (time: number): string => (time === OPEN ? 'open' : String(Math.round((time - 10) * 1000)));
  return calculateRequestTimeRanges(complete as unknown as NetworkRequest, navigationStart).map(
    ({name, start, end}) => `${name} ${show(start)} ${show(end)}`,
  );
}

it.each<[string, Parameters<typeof rangesOf>[0], string[]]>([
  [
    'answered',
    {issued: 10, wasSent: true, responseReceivedTime: 10.2, endTime: 10.3},
    ['total 0 300', 'waiting 0 200', 'receiving 200 300'],
  ],
  [
    'still received',
    {issued: 10, wasSent: true, responseReceivedTime: 10.2},
    ['total 0 open', 'waiting 0 200', 'receiving 200 open'],
  ],
  ['without a connection', {issued: 10}, ['total 0 open', 'blocking 0 open']],
  ['refused', {issued: 10, endTime: 11.5}, ['total 0 1500', 'blocking 0 1500']],
  ['sent late', {issued: 10, wasSent: true, startTime: 10.1}, ['total 0 open', 'blocking 0 100', 'waiting 100 open']],
  ['never answered', {issued: 10, wasSent: true, endTime: 11.5}, ['total 0 1500', 'waiting 0 1500']],
  ['without any time', {issued: NEVER}, ['total -10000 open', 'blocking -10000 open']],
])('cuts a request without a timing record in phases: %s', (_, request, ranges) => {
  expect(rangesOf(request)).toEqual(ranges);
});

it.each<[string, Parameters<typeof rangesOf>[0], string[]]>([
  [
    'on an open connection',
    {issued: 9.99, responseReceivedTime: 10.05, endTime: 10.09, timing: timing({sendStart: 2, sendEnd: 3})},
    ['total -10 90', 'queueing -10 0', 'blocking 0 2', 'sending 2 3', 'waiting 3 50', 'receiving 50 90'],
  ],
  [
    'sent at once',
    {issued: 10, responseReceivedTime: 10.05, endTime: 10.09, timing: timing({sendStart: 0, sendEnd: 0})},
    ['total 0 90', 'blocking 0 0', 'sending 0 0', 'waiting 0 50', 'receiving 50 90'],
  ],
  [
    'on a new connection',
    {
      issued: 10,
      responseReceivedTime: 10.05,
      timing: timing({
        dnsStart: 1,
        dnsEnd: 4,
        connectStart: 4,
        connectEnd: 9,
        sslStart: 6,
        sslEnd: 9,
        sendStart: 9,
        sendEnd: 10,
      }),
    },
    ['total 0 50', 'blocking 0 1', 'dns 1 4', 'connecting 4 9', 'ssl 6 9', 'sending 9 10', 'waiting 10 50'],
  ],
  [
    'failed before an answer',
    {issued: 10, endTime: 10.5, timing: timing({sendStart: 2, sendEnd: 3})},
    ['total 0 500', 'blocking 0 2', 'sending 2 3'],
  ],
  [
    'through a service worker with a router',
    {
      issued: 10,
      responseReceivedTime: 10.05,
      endTime: 10.06,
      fetchedViaServiceWorker: true,
      serviceWorkerRouterInfo: {matchedSourceType: 'cache', actualSourceType: 'fetch-event'},
      timing: timing({
        workerRouterEvaluationStart: 1,
        workerCacheLookupStart: 2,
        workerStart: 3,
        workerReady: 5,
        workerFetchStart: 6,
        workerRespondWithSettled: 8,
        sendStart: 9,
        sendEnd: 10,
      }),
    },
    [
      'total 0 60',
      'blocking 0 3',
      'serviceworker-preparation 3 5',
      'serviceworker-respondwith 6 8',
      'serviceworker 5 10',
      'waiting 10 50',
      'serviceworker-routerevaluation 1 2',
      'serviceworker-cachelookup 2 9',
      'receiving 50 60',
    ],
  ],
])('cuts a request with a timing record in phases: %s', (_, request, ranges) => {
  expect(rangesOf(request)).toEqual(ranges);
});

it('shows only the part of a push after the navigation', () => {
  const request = {
    issued: 10.2,
    responseReceivedTime: 10.2,
    endTime: 10.3,
    timing: timing({pushStart: 10.01, pushEnd: 10.1}),
  };
  expect(rangesOf(request, 10.05)).toEqual(['total 0 300', 'push 50 100', 'receiving-push 200 300']);
  expect(rangesOf(request, 10.1)).toEqual(['total 0 300', 'receiving-push 200 300']);
});
