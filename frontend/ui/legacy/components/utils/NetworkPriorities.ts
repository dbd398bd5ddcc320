import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';

const UIStrings = {
  lowest: 'Lowest',
  low: 'Low',
  medium: 'Medium',
  high: 'High',
  highest: 'Highest',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/utils/NetworkPriorities', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** From the lowest to the highest. */
const LABELS: ReadonlyMap<Protocol.Network.ResourcePriority, string> = new Map([
  ['VeryLow', UIStrings.lowest],
  ['Low', UIStrings.low],
  ['Medium', UIStrings.medium],
  ['High', UIStrings.high],
  ['VeryHigh', UIStrings.highest],
]);

/** Empty for a priority that the protocol does not know. */
export function uiLabelForNetworkPriority(priority: Protocol.Network.ResourcePriority): string {
  const label = LABELS.get(priority);
  return label ? i18nString(label) : '';
}

export function uiLabelToNetworkPriority(label: string): Protocol.Network.ResourcePriority | undefined {
  return [...LABELS.keys()].find(priority => uiLabelForNetworkPriority(priority) === label);
}

/** Grows with the priority; 0 for an unknown one. */
export function networkPriorityWeight(priority: Protocol.Network.ResourcePriority): number {
  return [...LABELS.keys()].indexOf(priority) + 1;
}
