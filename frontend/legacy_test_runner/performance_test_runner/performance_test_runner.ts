/*
 * Records a trace around a piece of page code: tracing starts with a client that gathers batches
 * of events, the code runs to its end, tracing stops, and the batches come back as one array in
 * order of arrival.
 */
import type {Event} from '#models/trace/types/Events.ts';
import {TestRunner} from '../test_runner/test_runner.ts';

const CATEGORIES = '-*,rorezuvu.timeline,disabled-by-default-rorezuvu.timeline,blink.user_timing';

export const PerformanceTestRunner = {
  /** The trace events of the page while the code runs in it. */
  async recordTrace(code: string): Promise<Event[]> {
    const manager = TestRunner.tracingManager!;
    const events: Event[] = [];
    let tracingComplete = () => {};
    const isComplete = new Promise<void>(resolve => {
      tracingComplete = resolve;
    });
    const client = {
      traceEventsCollected: (batch: Event[]) => void events.push(...batch),
      tracingBufferUsage() {},
      eventsRetrievalProgress() {},
      tracingComplete,
    };
    await manager.start(client, CATEGORIES, '');
    await TestRunner.evaluateInPageAsync(code);
    await manager.stop();
    // The array is handed out only once the client's `tracingComplete` was called, not as soon as
    // `stop()` has answered.
    await isComplete;
    return events;
  },
};
