/*
 * Adds up the transferred bytes and the main-thread time of each entity within a time window. The
 * mapping of events to entities is taken ready-made from the renderer data, and an event counts as
 * a request, as main-thread work or not at all.
 */
import type {Entity} from '#models/trace/handlers/helpers.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {eventIsInBounds, microToMilli} from '#models/trace/helpers/Timing.ts';
import {visibleSelfTime} from '#models/trace/helpers/TreeHelpers.ts';
import {isSyntheticNetworkRequest, type Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {Milli, TraceWindowMicro} from '#models/trace/types/Timing.ts';
import {VISIBLE_EVENTS} from '#models/trace/types/VisibleEvents.ts';
import {VisibleEventsFilter} from './TraceFilter.ts';

/**
 * The mere presence of a `hidden` key leaves a type out, whatever its value.
 */
const visibleEvents = new VisibleEventsFilter(
  Object.entries(VISIBLE_EVENTS).flatMap(([name, event]) => ('hidden' in event ? [] : name)),
);

export interface EntitySummary {
  entity: Entity;
  transferSize: number;
  /** The self time of its visible events. */
  mainThreadTime: Milli;
  relatedEvents: TraceEvent[];
}

/** One summary for each entity, the page's own included, that served requests or ran on a main thread in the bounds. */
export function summarizeThirdParties({Renderer}: ParsedTrace, bounds: TraceWindowMicro): EntitySummary[] {
  const summaries: EntitySummary[] = [];
  for (const [entity, events] of Renderer.entityMappings.eventsByEntity) {
    const summary: EntitySummary = {entity, transferSize: 0, mainThreadTime: 0, relatedEvents: []};
    for (const event of events.filter(candidate => eventIsInBounds(candidate, bounds))) {
      if (isSyntheticNetworkRequest(event)) {
        summary.transferSize += event.args.data.encodedDataLength;
        summary.relatedEvents.push(event);
      } else if (Renderer.processes.get(event.pid)?.threads.get(event.tid)?.name === 'CrRendererMain') {
        // Time of hidden events nested in a visible one stays with it: 10 ms around a hidden 4 ms
        // and a visible 3 ms counts as 7. A hidden event itself adds 0, yet is still listed as
        // related.
        const node = visibleEvents.accept(event) && Renderer.entryToNode.get(event);
        summary.mainThreadTime += node ? microToMilli(visibleSelfTime(node, entry => visibleEvents.accept(entry))) : 0;
        summary.relatedEvents.push(event);
      }
    }
    // Tests the events, not the totals, so an entity with 0 bytes and 0 ms can still appear.
    if (summary.relatedEvents.length) {
      summaries.push(summary);
    }
  }
  return summaries;
}
