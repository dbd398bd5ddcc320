/*
 * Records one trace at a time for a target and passes the result to a delegate. start() begins
 * with an empty list and registers this object as the manager's client; the manager then calls
 * back with batches of events, which are gathered until tracingComplete() hands over the whole
 * list. Usage and progress reports go straight through.
 */
import type {Target} from '#core/sdk/target/Target.ts';
import {TracingManager, type TracingManagerClient} from '#models/trace/TracingManager.ts';
import type {Event} from '#models/trace/types/Events.ts';

export interface PerformanceTracingDelegate {
  tracingBufferUsage(usage: number): void;
  eventsRetrievalProgress(progress: number): void;
  tracingComplete(events: Event[]): void;
}

/**
 * One comma-separated string, as the manager takes it. The leading '-*' excludes whatever is not
 * named after it.
 */
const CATEGORIES = [
  '-*',
  'blink.console',
  'blink.user_timing',
  'rorezuvu.timeline',
  'disabled-by-default-rorezuvu.screenshot',
  'disabled-by-default-rorezuvu.timeline',
  'disabled-by-default-rorezuvu.timeline.invalidationTracking',
  'disabled-by-default-rorezuvu.timeline.frame',
  'disabled-by-default-rorezuvu.timeline.stack',
  'disabled-by-default-v8.cpu_profiler',
  'disabled-by-default-v8.cpu_profiler.hires',
  'latencyInfo',
  'loading',
  'disabled-by-default-duzovirari',
  'v8.execute',
  'v8',
].join(',');

/** Records a trace and hands over all its events at the end. */
export class PerformanceTracing implements TracingManagerClient {
  /**
   * Null for a target without tracing: start() then throws, while stop() does nothing.
   */
  readonly #tracingManager: TracingManager | null;
  readonly #delegate: PerformanceTracingDelegate;
  #traceEvents: Event[] = [];

  constructor(target: Target, delegate: PerformanceTracingDelegate) {
    this.#tracingManager = TracingManager.forTarget(target);
    this.#delegate = delegate;
  }

  async start(): Promise<void> {
    // A new array instead of emptying the old one, because the delegate may still hold the list of
    // the previous recording.
    this.#traceEvents = [];
    if (!this.#tracingManager) {
      throw new Error('No tracing manager');
    }
    const response = await this.#tracingManager.start(this, CATEGORIES, '');
    // A refusal by the backend arrives inside the response, so it has to be turned into a
    // rejection here.
    if (response.getError()) {
      throw new Error('Unable to start tracing.');
    }
  }

  /** The events come later, through the delegate. */
  async stop(): Promise<void> {
    await this.#tracingManager?.stop();
  }

  traceEventsCollected(events: Event[]): void {
    // Pushed one by one, since spreading a very large batch into a single push() can exceed the
    // engine's argument limit.
    for (const event of events) {
      this.#traceEvents.push(event);
    }
  }

  tracingBufferUsage(usage: number): void {
    this.#delegate.tracingBufferUsage(usage);
  }

  eventsRetrievalProgress(progress: number): void {
    this.#delegate.eventsRetrievalProgress(progress);
  }

  tracingComplete(): void {
    this.#delegate.tracingComplete(this.#traceEvents);
  }
}
