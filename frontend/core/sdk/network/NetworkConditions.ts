import type {SettingSerializer} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';

const UIStrings = {
  noThrottling: 'No throttling',
  offline: 'Offline',
  slowG: '3G',
  fastG: 'Slow 4G',
  fast4G: 'Fast 4G',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/network/NetworkConditions', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** The speed of an emulated network. */
export interface NetworkConditions {
  title: string | (() => string);
  /** Identifies a preset independently of the language. */
  readonly i18nTitleKey?: string;
  /** In bytes per second. A negative value means unlimited; if both are 0, the network is offline. */
  download: number;
  upload: number;
  /** The additional time for each request, in milliseconds. */
  latency: number;
  /** In percent. */
  packetLoss?: number;
  packetQueueLength?: number;
  packetReordering?: boolean;
  /** The round-trip time of the network that a preset stands for, in milliseconds. */
  readonly targetLatency?: number;
}

function preset(
  text: string,
  download: number,
  upload: number,
  latency: number,
  targetLatency?: number,
): NetworkConditions {
  return {
    title: i18nLazyString(text),
    i18nTitleKey: text,
    download,
    upload,
    latency,
    ...(targetLatency && {targetLatency}),
  };
}

const KBIT = 1000 / 8;

export const NoThrottlingConditions = preset(UIStrings.noThrottling, -1, -1, 0);
export const OfflineConditions = preset(UIStrings.offline, 0, 0, 0);
// A request needs several round trips before its answer arrives, so the latency is larger than one round trip.
export const Slow3GConditions = preset(UIStrings.slowG, 400 * KBIT, 400 * KBIT, 2000, 400);
export const Slow4GConditions = preset(UIStrings.fastG, 1500 * KBIT, 700 * KBIT, 560, 150);
export const Fast4GConditions = preset(UIStrings.fast4G, 8000 * KBIT, 1500 * KBIT, 165, 60);

export function titleOf({title}: NetworkConditions): string {
  return typeof title === 'function' ? title() : title;
}

/** Whether both have the same name and the same effect. */
export function networkConditionsEqual(a: NetworkConditions, b: NetworkConditions): boolean {
  const sameTitle = (a.i18nTitleKey && a.i18nTitleKey === b.i18nTitleKey) || titleOf(a) === titleOf(b);
  return (
    Boolean(sameTitle) &&
    a.download === b.download &&
    a.upload === b.upload &&
    a.latency === b.latency &&
    (a.packetLoss ?? 0) === (b.packetLoss ?? 0) &&
    (a.packetQueueLength ?? 0) === (b.packetQueueLength ?? 0) &&
    Boolean(a.packetReordering) === Boolean(b.packetReordering)
  );
}

/** Converts network conditions for settings that store them. */
export class ConditionsSerializer implements SettingSerializer<NetworkConditions> {
  stringify(value: NetworkConditions): string {
    return JSON.stringify({...value, title: titleOf(value)});
  }

  parse(text: string): NetworkConditions {
    return JSON.parse(text);
  }
}

const CONNECTION_TYPES: ReadonlyArray<[string, Protocol.Network.ConnectionType]> = [
  ['2g', 'cellular2g'],
  ['3g', 'cellular3g'],
  ['4g', 'cellular4g'],
  ['bluetooth', 'bluetooth'],
  ['wifi', 'wifi'],
  ['wimax', 'wimax'],
  ['ethernet', 'ethernet'],
];

/** The connection type that the inspected page sees. It depends on the title of the conditions. */
export function connectionType(conditions: NetworkConditions): Protocol.Network.ConnectionType {
  if (!conditions.download && !conditions.upload) {
    return 'none';
  }
  try {
    const title = titleOf(conditions).toLowerCase();
    return CONNECTION_TYPES.find(([fragment]) => title.includes(fragment))?.[1] ?? 'other';
  } catch {
    return 'none';
  }
}
