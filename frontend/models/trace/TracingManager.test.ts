/*
 * Runs a `TracingManager` against a scripted protocol peer, and checks which commands go out, in
 * what order, and what the client hears. `setUp` lets start and end succeed; a test adds or
 * replaces handlers on the same peer before it records.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {Type} from '#core/sdk/target/Target.ts';
import {ProtocolFailure} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {TracingManager} from './TracingManager.ts';

beforeEach(() => void createSettings());

function setUp() {
  const {target, peer} = createTarget({type: Type.TAB});
  peer.on('Tracing.start', {}).on('Tracing.end', {});
  const client = {
    traceEventsCollected: vi.fn(),
    tracingBufferUsage: vi.fn(),
    eventsRetrievalProgress: vi.fn(),
    tracingComplete: vi.fn(),
  };
  return {manager: TracingManager.forTarget(target)!, peer, client};
}

const CATEGORIES = '-*,rorezuvu.timeline,disabled-by-default-rorezuvu.screenshot,v8';

test("categories go out in the runtime's word, asked for until it answers, and a stop waits for the start", async () => {
  const {manager, peer, client} = setUp();
  // The empty first answer forces a second question. In the second, "other" is a decoy: the
  // expected word, "some", comes from the prefixed category.
  const answers = [[], ['other.timeline', 'disabled-by-default-some.timeline.frame']];
  peer.on('Tracing.getCategories', () => ({categories: answers.shift()}));
  const started = manager.start(client, CATEGORIES, '');
  // The start has already claimed the client but still waits for the word, so this neither throws
  // nor sends its command yet.
  manager.stop();
  await started;
  await peer.settled();
  expect(peer.methods().slice(-2)).toEqual(['Tracing.start', 'Tracing.end']);
  expect(peer.sent('Tracing.start')).toEqual([
    {
      bufferUsageReportingInterval: 500,
      categories: '-*,some.timeline,disabled-by-default-some.screenshot,v8',
      options: '',
      transferMode: 'ReportEvents',
    },
  ]);
});

test('a target that refuses is asked in our word, and can be asked again', async () => {
  const {manager, peer, client} = setUp();
  const refuse = () => {
    throw new ProtocolFailure('Method not found', -32601);
  };
  peer.on('Tracing.getCategories', refuse).on('Tracing.start', refuse);
  expect((await manager.start(client, CATEGORIES, '')).getError()).toContain('Method not found');
  expect(peer.sent('Tracing.start')[0].categories).toBe(CATEGORIES);
  // The refused start has let go of its client, so the manager is idle again.
  expect(() => manager.stop()).toThrow('Tracing is not started');
});

test('one client at a time hears of a recording, until it is complete', async () => {
  const {manager, peer, client} = setUp();
  await manager.start(client, 'v8', '');
  await expect(manager.start(client, 'v8', '')).rejects.toThrow('Tracing is already started');
  // A `value` of 0 falls through to `percentFull`, so 0.4 is reported.
  peer.emit('Tracing.bufferUsage', {value: 0, percentFull: 0.4});
  manager.stop();
  expect(() => manager.stop()).toThrow('Tracing is already being stopped');
  // Progress becomes 90,000 / 900,000 + 0.15 = 0.25.
  peer.emit('Tracing.dataCollected', {value: Array(90_000).fill(0)});
  peer.emit('Tracing.tracingComplete', {dataLossOccurred: false});
  // Late events find no client. The `reset` after them sends no second end command for the same
  // reason.
  peer.emit('Tracing.dataCollected', {value: [{}]});
  await manager.reset();
  await peer.settled();
  expect(client.tracingBufferUsage.mock.calls).toEqual([[0.4]]);
  expect(client.eventsRetrievalProgress.mock.calls).toEqual([[0.25]]);
  expect(client.tracingComplete).toHaveBeenCalledOnce();
  expect(peer.sent('Tracing.end')).toHaveLength(1);
});
