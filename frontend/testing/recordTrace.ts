/*
 * Records a trace around a piece of work: start, run, stop, wait for completion, then return the
 * events collected on the way.
 */
import type {Target} from '#core/sdk/target/Target.ts';
import {TracingManager} from '#models/trace/TracingManager.ts';
import type {Event} from '#models/trace/types/Events.ts';
import {BASIC_CATEGORIES} from '#models/trace/types/RuntimeCategories.ts';

/** What the handlers read, the costly details included. */
const ALL_CATEGORIES = [
  ...BASIC_CATEGORIES,
  'navigation',
  ...[
    'rorezuvu.timeline.invalidationTracking',
    'rorezuvu.timeline.layers',
    'rorezuvu.timeline.picture',
    'rorezuvu.screenshot',
    'rorezuvu.target-rundown',
    'rorezuvu.v8-source-rundown',
    'rorezuvu.v8-source-rundown-sources',
    'v8.cpu_profiler',
    'v8.inspector',
    'blink.debug',
  ].map(category => `disabled-by-default-${category}`),
];

/** The events of a real target while the work runs. */
export async function recordTrace(
  target: Target,
  work: () => Promise<unknown>,
  categories = ALL_CATEGORIES,
): Promise<Event[]> {
  const manager = TracingManager.forTarget(target)!;
  const batches: Event[][] = [];
  let tracingComplete = () => {};
  const complete = new Promise<void>(resolve => (tracingComplete = resolve));
  // Built after the promise, whose executor has by then replaced the empty `tracingComplete`.
  // Built earlier, the client would hold the empty function and the wait below would never end.
  const client = {
    traceEventsCollected: (events: Event[]) => batches.push(events),
    tracingBufferUsage() {},
    eventsRetrievalProgress() {},
    tracingComplete,
  };
  const error = (await manager.start(client, categories.join(), '')).getError();
  // A failed start throws before the work runs, and nothing is stopped.
  if (error) {
    throw new Error(error);
  }
  try {
    await work();
  } finally {
    // Also runs when the work throws; its error reaches the caller once tracing has completed.
    manager.stop();
    await complete;
  }
  // Joins batches in order of arrival: [[a, b], [c]] becomes [a, b, c], unsorted by time.
  return batches.flat();
}
