import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {FlameChartInitiatorData} from '#ui/legacy/components/perf_ui/FlameChartTypes.ts';

export interface InitiatorPair {
  event: Event;
  initiator: Event;
  isEntryHidden: boolean;
  isInitiatorHidden: boolean;
}

/**
 * The chain of what caused the entry, and what the entry caused. An end that the user has hidden is replaced by the
 * ancestor that shows the arrow for it.
 */
export function initiatorPairsToDraw(
  {Initiators, Renderer}: ParsedTrace,
  selected: Event,
  hidden: ReadonlySet<Event> = new Set(),
  expandable: ReadonlySet<Event> = new Set(),
): InitiatorPair[] {
  const pairs: Array<[event: Event, initiator: Event]> = [];
  const chain = new Set([selected]);
  for (const event of chain) {
    const initiator = Initiators.eventToInitiator.get(event);
    if (initiator) {
      pairs.push([event, initiator]);
      chain.add(initiator);
    }
  }
  for (const event of Initiators.initiatorToEvents.get(selected) ?? []) {
    pairs.push([event, selected]);
  }

  const standInFor = (entry: Event): Event => {
    let node = hidden.has(entry) ? Renderer.entryToNode.get(entry) : undefined;
    while (node && !expandable.has(node.entry)) {
      node = node.parent ?? undefined;
    }
    return node?.entry ?? entry;
  };
  return pairs.map(([event, initiator]) => ({
    event: standInFor(event),
    initiator: standInFor(initiator),
    isEntryHidden: hidden.has(event),
    isInitiatorHidden: hidden.has(initiator),
  }));
}

/** The pairs of which a chart shows both ends. */
export function arrowsForPairs(
  pairs: readonly InitiatorPair[],
  indexOf: (event: Event) => number | null,
): FlameChartInitiatorData[] {
  return pairs.flatMap(({event, initiator, isEntryHidden, isInitiatorHidden}) => {
    const [eventIndex, initiatorIndex] = [indexOf(event), indexOf(initiator)];
    return eventIndex === null || initiatorIndex === null
      ? []
      : [{eventIndex, initiatorIndex, isEntryHidden, isInitiatorHidden}];
  });
}
