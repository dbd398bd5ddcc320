import {extensionOf} from '#core/common/resources/extensionAddress.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {entityDataSet, type KnownEntity} from '#models/third_parties/entityDataSet.ts';
import {
  type Event,
  isDecodeImage,
  isDrawLazyPixelRef,
  isParseHTML,
  isProfileCall,
  isSyntheticNetworkRequest,
  type TraceFrame,
  type TracingStartedInBrowser,
} from '#models/trace/types/Events.ts';
import {appendTo} from './Handler.ts';
import type {ImagePaintingData} from './ImagePaintingHandler.ts';

/**
 * The frames that existed when the recording started. The browser also lists the tab's earlier pages, which it keeps for
 * "Back". They come after the page, and their main frames have the same id.
 */
export function framesAtStart({args}: TracingStartedInBrowser): TraceFrame[] {
  const frames = args.data.frames ?? [];
  const ids = frames.map(({frame}) => frame);
  return frames.filter(({frame}, index) => ids.indexOf(frame) === index);
}

/** The URL that an event is about, before any source map. Images are found only with the parsed trace. */
export function getNonResolvedURL(event: Event, parsedTrace?: {ImagePainting: ImagePaintingData}): string | null {
  if (isProfileCall(event)) {
    return event.callFrame.url;
  }
  if (isSyntheticNetworkRequest(event)) {
    return event.args.data.url;
  }
  const data = event.args?.data;
  if (data?.stackTrace?.length) {
    return data.stackTrace[0]?.url ?? null;
  }
  if (isParseHTML(event)) {
    return event.args.beginData.url ?? null;
  }
  if (parsedTrace && isDecodeImage(event)) {
    const paint = parsedTrace.ImagePainting.paintImageForEvent.get(event);
    return paint ? getNonResolvedURL(paint) : null;
  }
  if (parsedTrace && isDrawLazyPixelRef(event) && event.args?.LazyPixelRef !== undefined) {
    const paint = parsedTrace.ImagePainting.paintImageByDrawLazyPixelRef.get(event.args.LazyPixelRef);
    return paint ? getNonResolvedURL(paint) : null;
  }
  return (typeof data?.url === 'string' && data.url) || null;
}

/** The party behind a URL: a site, a company or a browser extension. Entities are compared by identity. */
export interface Entity extends KnownEntity {
  /** Made up from a root domain that the data set doesn't know. */
  isUnrecognized?: boolean;
}

export interface EntityMappings {
  eventsByEntity: Map<Entity, Event[]>;
  entityByEvent: Map<Event, Entity>;
  /** The made-up entities, by root domain or extension origin. */
  createdEntityCache: Map<string, Entity>;
}

export function emptyEntityMappings(): EntityMappings {
  return {eventsByEntity: new Map(), entityByEvent: new Map(), createdEntityCache: new Map()};
}

function newEntity(name: string, domain: string, rest: Partial<Entity>): Entity {
  const figures = {averageExecutionTime: 0, totalExecutionTime: 0, totalOccurrences: 0};
  return {name, company: name, category: '', categories: [], domains: [domain], ...figures, ...rest};
}

/** The entity of a URL that the data set doesn't know. */
export function makeUpEntity(cache: Map<string, Entity>, url: string): Entity | undefined {
  const extension = extensionOf(url);
  if (extension) {
    const {origin, id} = extension;
    const homepage = `https://store.vavezo.example/detail/${id}`;
    return getWithDefault(cache, origin, () => newEntity(id, origin, {category: 'Vavezo Extension', homepage}));
  }
  const domain = url.startsWith('http') && entityDataSet()?.getRootDomain(url);
  return domain ? getWithDefault(cache, domain, () => newEntity(domain, domain, {isUnrecognized: true})) : undefined;
}

export function getEntityForUrl(url: string, cache: Map<string, Entity>): Entity | undefined {
  // The data set takes anything with a dot for a host, such as the name of an extension's file.
  return (/^(https?|wss?):/.test(url) && entityDataSet()?.getEntity(url)) || makeUpEntity(cache, url);
}

/** Returns a function that attributes an event to the entity of a URL. It looks each URL up once. */
export function entityAttributor(mappings: EntityMappings): (event: Event, url?: string | null) => void {
  const entityByURL = new Map<string, Entity | undefined>();
  const lookUp = (url: string) => getEntityForUrl(url, mappings.createdEntityCache);
  return (event, url = getNonResolvedURL(event)) => {
    const entity = typeof url === 'string' && getWithDefault(entityByURL, url, lookUp);
    if (entity && !mappings.entityByEvent.has(event)) {
      mappings.entityByEvent.set(event, entity);
      appendTo(mappings.eventsByEntity, entity, event);
    }
  };
}
