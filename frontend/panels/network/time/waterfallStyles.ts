import {type ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import type {RequestTimeRangeNames} from '#core/sdk/network/requestTimeRanges.ts';
import {colorOfTimeRange} from './timeRangeColors.ts';

/** Colours are CSS colours or names of style variables. */
export interface LayerStyle {
  readonly fill?: string;
  readonly lineWidth?: number;
  readonly border?: string;
}

export const LABEL_COLOR = '--sys-color-on-surface-subtle';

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

/** Phases that stay visible however short they are. */
const OUTLINED_PHASES: ReadonlySet<RequestTimeRangeNames> = new Set(['queueing', 'receiving']);

/** Hue, saturation and lightness. Missing types use "other". */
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

export interface WaterfallStyles {
  /** For the time before a request is sent. */
  readonly whisker: LayerStyle;
  readonly phases: ReadonlyMap<RequestTimeRangeNames, LayerStyle>;
  /** For the time until the response arrives. */
  readonly waiting: ReadonlyMap<ResourceType, LayerStyle>;
  readonly downloading: ReadonlyMap<ResourceType, LayerStyle>;
  /** For the lines between bars and labels. */
  readonly label: LayerStyle;
  /** All styles in drawing order. */
  readonly order: readonly LayerStyle[];
}

export function buildWaterfallStyles(isDark: boolean): WaterfallStyles {
  const phases = new Map<RequestTimeRangeNames, LayerStyle>(
    PHASES.map(name => {
      const fill = colorOfTimeRange(name);
      return [name, OUTLINED_PHASES.has(name) ? {fill, lineWidth: 2, border: fill} : {fill}];
    }),
  );
  const waiting = new Map<ResourceType, LayerStyle>();
  const downloading = new Map<ResourceType, LayerStyle>();
  for (const type of Object.values(resourceTypes)) {
    const [hue, saturation, lightness] = baseColors[type.name()] ?? baseColors['other'];
    const color = (s: number, l: number): string => `hsl(${hue}deg ${s}% ${Math.min(l, 100)}%)`;
    // Pale colours would be too bright in the dark theme.
    const [s, l] = isDark ? [saturation / 2, lightness / 2] : [saturation, lightness];
    const outline = {lineWidth: 1, border: color(s / 2, isDark ? l : l - 20)};
    waiting.set(type, {fill: color(s, l * (isDark ? 0.6 : 1.1)), ...outline});
    downloading.set(type, {fill: color(s, l), ...outline});
  }
  const whisker = {lineWidth: 1, border: '--sys-color-state-disabled'};
  const label = {lineWidth: 1, border: LABEL_COLOR, fill: LABEL_COLOR};
  const order = [whisker, ...phases.values(), ...waiting.values(), ...downloading.values(), label];
  return {whisker, phases, waiting, downloading, label, order};
}
