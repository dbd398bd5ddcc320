/*
 * Checks the load simulation from its parts up to the whole. The connection and the name cache are
 * driven directly with round numbers, so the expected times can be worked out by hand. The last
 * test turns a small trace into a graph and a simulator, then simulates again with one request
 * gone.
 */
import {expect, test} from 'vitest';
import {createSimulationContext, type SimulationContext} from '#models/trace/SimulationData.ts';
import {instant, MAIN_FRAME, navigationStart, PAGE_URL, pageStart, parseTrace, request} from '#testing/traces.ts';
import {SimulatedConnection} from './SimulatedConnection.ts';
import {SimulatedDnsCache} from './SimulatedDnsCache.ts';

test('a cold connection pays for its handshakes, and an open stream for nothing it already has', () => {
  const connection = new SimulatedConnection(100, Infinity, 0, true, true);
  expect(connection.simulateDownloadUntil(1000)).toMatchObject({
    roundTrips: 3,
    timeElapsed: 300,
    connectionTiming: {connectionTime: 250},
  });
  // The connection is still cold, as setWarmed comes later: the larger download costs one more
  // round trip of 100.
  expect(connection.simulateDownloadUntil(40_000).timeElapsed).toBe(400);
  expect(connection.simulateDownloadUntil(40_000, {maximumTimeToElapse: 10}).bytesDownloaded).toBe(14_600);
  connection.setWarmed(true);
  // These 5000 bytes cover the 4000 asked for next, so no round trip is left to pay.
  connection.setH2OverflowBytesDownloaded(5000);
  expect(connection.simulateDownloadUntil(4000).timeElapsed).toBe(0);
});

test('a name is resolved once', () => {
  const dns = new SimulatedDnsCache({rtt: 100});
  const waitAt = (requestedAt: number) =>
    dns.getTimeUntilResolution({parsedURL: {host: 'a'}}, {requestedAt, shouldUpdateCache: true});
  // The first lookup ends at 200, so a request at 150 waits the remaining 50 and one at 900
  // nothing. The order matters, as each call may update the cache.
  expect([0, 150, 900].map(waitAt)).toEqual([200, 50, 0]);
});

/** A document, a sheet, and a slow sheet that the first imports. */
async function simulatedLoad(): Promise<SimulationContext> {
  const id = `${PAGE_URL}@1000`;
  const sheet = (url: string) => ({send: {renderBlocking: 'blocking', initiator: {type: 'parser', url}}});
  const paint = (name: string) =>
    instant(name, 2_000_000, {frame: MAIN_FRAME, data: {navigationId: id, candidateIndex: 1}});
  const trace = await parseTrace([
    pageStart(),
    navigationStart(id, 900),
    request(PAGE_URL, 1000, 20_000),
    request(`${PAGE_URL}a.css`, 30_000, 20_000, sheet(PAGE_URL)),
    request(`${PAGE_URL}b.css`, 60_000, 1_000_000, sheet(`${PAGE_URL}a.css`)),
    ['firstContentfulPaint', 'largestContentfulPaint::Candidate'].map(paint),
  ]);
  return createSimulationContext(trace, MAIN_FRAME, id)!;
}

test('taking a blocking request out of the graph lowers the first paint', async () => {
  const {simulator, metrics} = await simulatedLoad();
  const {optimisticGraph, optimisticEstimate} = metrics.firstContentfulPaint;
  const [, first, second] = optimisticEstimate.nodeTimings.values();
  expect(second.startTime).toBe(first.endTime);
  expect(second.duration).toBeGreaterThanOrEqual(500);
  // With b.css gone nothing follows the first sheet, so the simulated load must end exactly when
  // that sheet does.
  const without = optimisticGraph.cloneWithRelationships(({id}) => !id.includes('b.css'));
  expect(simulator.simulate(without).timeInMs).toBe(first.endTime);
});
