import {experiments} from '#core/root/Runtime.ts';
import {appendTo} from '#models/trace/handlers/Handler.ts';
import {type Entity, type EntityMappings, getEntityForUrl} from '#models/trace/handlers/helpers.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {getZeroIndexedStackTraceForEvent, isMatchingCallFrame} from '#models/trace/helpers/Trace.ts';
import type {CallFrame, Event} from '#models/trace/types/Events.ts';

/**
 * Says which party caused the events of a trace. Its corrections are made in the trace's own mappings. For the mobile
 * runtime, whose code is one bundle, no event has a party.
 */
export class EntityMapper {
  readonly #mappings: EntityMappings;
  readonly #isMobileRuntime = experiments.isEnabled('react-native-specific-ui');
  readonly #firstParty: Entity | null = null;
  readonly #thirdPartyEvents: Event[];
  readonly #movedFrames = new Set<CallFrame>();

  constructor({Renderer, Meta}: Pick<ParsedTrace, 'Renderer' | 'Meta'>) {
    this.#mappings = Renderer.entityMappings;
    const navigations = [...Meta.navigationsByNavigationId.values()].sort((a, b) => a.ts - b.ts);
    // An embedded frame can navigate in a trace in which the page itself doesn't.
    const first = navigations.find(({args}) => args.data?.isOutermostMainFrame !== false);
    if (!this.#isMobileRuntime) {
      this.#firstParty = this.#entityForURL(first?.args.data?.documentLoaderURL ?? Meta.mainFrameURL) ?? null;
    }
    this.#thirdPartyEvents = [...this.#mappings.eventsByEntity].flatMap(([entity, events]) =>
      entity === this.#firstParty ? [] : events,
    );
  }

  #entityForURL(url: string): Entity | undefined {
    return getEntityForUrl(url, this.#mappings.createdEntityCache);
  }

  entityForEvent(event: Event): Entity | null {
    return this.#isMobileRuntime ? null : (this.#mappings.entityByEvent.get(event) ?? null);
  }

  eventsForEntity(entity: Entity): Event[] {
    return this.#mappings.eventsByEntity.get(entity) ?? [];
  }

  firstPartyEntity(): Entity | null {
    return this.#firstParty;
  }

  /** As they were before any correction. */
  thirdPartyEvents(): Event[] {
    return this.#thirdPartyEvents;
  }

  mappings(): EntityMappings {
    return this.#mappings;
  }

  /** A source map says that the frame's code came from this URL: its events move to that party. */
  updateSourceMapEntities(callFrame: CallFrame, sourceURL: string): void {
    if (this.#movedFrames.has(callFrame)) {
      return;
    }
    const from = this.#entityForURL(callFrame.url);
    const to = this.#entityForURL(sourceURL);
    if (!from || !to || from === to) {
      return;
    }
    const {eventsByEntity, entityByEvent} = this.#mappings;
    const staying: Event[] = [];
    for (const event of this.eventsForEntity(from)) {
      const top = getZeroIndexedStackTraceForEvent(event)?.[0];
      if (top && isMatchingCallFrame(top, callFrame)) {
        appendTo(eventsByEntity, to, event);
        entityByEvent.set(event, to);
      } else {
        staying.push(event);
      }
    }
    eventsByEntity.set(from, staying);
    this.#movedFrames.add(callFrame);
  }

  /** Browser extensions are known by their id until their execution context tells their name. */
  updateExtensionEntitiesWithName(namesByOrigin: ReadonlyMap<string, string>): void {
    for (const entity of this.#mappings.eventsByEntity.keys()) {
      const name = namesByOrigin.get(entity.domains[0]);
      if (name) {
        entity.name = entity.company = name;
      }
    }
  }
}
