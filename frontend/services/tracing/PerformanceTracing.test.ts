/*
 * Exercises the recorder in two ways: against a real page, where two recordings run one after the
 * other through a single instance, and against scripted targets, where starting has to fail.
 * Delegates are plain mocks, so the events are read from the recorded calls of tracingComplete.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {Type} from '#core/sdk/target/Target.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {ProtocolFailure} from '#testing/ProtocolPeer.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {PerformanceTracing} from './PerformanceTracing.ts';

// Settings and models have to exist before a test creates its target.
beforeEach(() => {
  createSettings();
  registerModels();
});

const delegate = () => ({tracingBufferUsage: vi.fn(), eventsRetrievalProgress: vi.fn(), tracingComplete: vi.fn()});

test('each recording of a page hands over its own events', async () => {
  const {target, page} = await attachToPage({'index.html': '<title>Shop</title>'});
  const {tracingComplete, ...others} = delegate();
  const tracing = new PerformanceTracing(target, {tracingComplete, ...others});
  for (const mark of ['first', 'second']) {
    await tracing.start();
    // The void keeps the evaluation from returning the mark object; only its trace event matters.
    await page.evaluate(`void performance.mark('${mark}')`);
    await tracing.stop();
    // The events may arrive after stop() has resolved, so the test polls for the delegate call.
    await vi.waitUntil(() => tracingComplete.mock.calls.length);
    // Taking the call out empties the list again, so the second round waits for its own call.
    const events: Event[] = tracingComplete.mock.calls.pop()?.[0];
    expect(events.map(({name}) => name).filter(name => ['first', 'second'].includes(name))).toEqual([mark]);
  }
});

test('says that a target can not be traced, or refuses', async () => {
  const {target: worker} = createTarget({type: Type.Worker});
  // Rejects for lack of a manager, before any tracing request is made.
  await expect(new PerformanceTracing(worker, delegate()).start()).rejects.toThrow('No tracing manager');
  const {target, peer} = createTarget({type: Type.TAB});
  peer.on('Tracing.start', () => {
    throw new ProtocolFailure('Busy');
  });
  peer.on('Tracing.getCategories', {categories: ['some.timeline']});
  await expect(new PerformanceTracing(target, delegate()).start()).rejects.toThrow('Unable to start tracing.');
});
