/*
 * Builds the fills and outlines for the bars of network requests, keyed either by phase or by
 * resource type. Phase fills come from colorOfTimeRange, while those of resource types are
 * computed as hsl() values from a table of base colours. The two builders are independent, and
 * each call returns new maps.
 */
import {type ResourceType, resourceTypes} from '#core/common/ResourceType.ts';
import {colorOfTimeRange, type RequestTimeRangeNames} from './requestTimeRanges.ts';

/** Colours are values or names of style variables. */
export interface LayerStyle {
  readonly fill?: string;
  readonly lineWidth?: number;
  readonly border?: string;
}

const PHASES: readonly RequestTimeRangeNames[] = [
  'connecting',
  'ssl',
  'dns',
  'proxy',
  'blocking',
  'push',
  'queueing',
  'receiving',
  'waiting',
  'receiving-push',
  'serviceworker',
  'serviceworker-preparation',
  'serviceworker-respondwith',
];

/** These stay visible however short they are. */
const OUTLINED_PHASES: ReadonlySet<RequestTimeRangeNames> = new Set(['queueing', 'receiving']);

/** Later phases cover earlier ones. */
export function buildRequestTimeRangeStyle(): ReadonlyMap<RequestTimeRangeNames, LayerStyle> {
  // A Map iterates in insertion order, so the order of PHASES carries over to whoever walks the
  // result. Reordering that list changes which phase covers which.
  return new Map(
    PHASES.map(name => {
      const fill = colorOfTimeRange(name);
      return [name, OUTLINED_PHASES.has(name) ? {fill, lineWidth: 2, border: fill} : {fill}];
    }),
  );
}

/** Hue, saturation and lightness; what isn't here looks as "other". */
const baseColors: Readonly<Record<string, readonly [h: number, s: number, l: number]>> = {
  document: [215, 100, 80],
  font: [8, 100, 80],
  media: [90, 50, 80],
  image: [90, 50, 80],
  script: [31, 100, 80],
  stylesheet: [272, 64, 80],
  texttrack: [8, 100, 80],
  websocket: [0, 0, 95],
  xhr: [53, 100, 80],
  fetch: [53, 100, 80],
  other: [0, 0, 95],
};

/** Of the parts before and after the response. */
export function buildResourceTypeStyle(): {
  waiting: ReadonlyMap<ResourceType, LayerStyle>;
  downloading: ReadonlyMap<ResourceType, LayerStyle>;
} {
  const waiting = new Map<ResourceType, LayerStyle>();
  const downloading = new Map<ResourceType, LayerStyle>();
  for (const type of Object.values(resourceTypes)) {
    const [h, s, l] = baseColors[type.name()] ?? baseColors['other'];
    const outline = {lineWidth: 1, border: `hsl(${h}deg ${s / 2}% ${l - 20}%)`};
    // A script with lightness 80 waits at about 88, downloads at 80 and has a border at 60. The
    // cap matters for pale types: 95 * 1.1 would be 104.5.
    waiting.set(type, {fill: `hsl(${h}deg ${s}% ${Math.min(l * 1.1, 100)}%)`, ...outline});
    downloading.set(type, {fill: `hsl(${h}deg ${s}% ${l}%)`, ...outline});
  }
  return {waiting, downloading};
}
