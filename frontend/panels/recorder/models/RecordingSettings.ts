import {
  Fast4GConditions,
  type NetworkConditions,
  OfflineConditions,
  Slow3GConditions,
  Slow4GConditions,
  titleOf,
} from '#core/sdk/network/NetworkConditions.ts';
import type {EmulateNetworkConditionsStep, SetViewportStep, UserFlow} from './Schema.ts';

/** The presets that a recording's conditions are recognised by. */
export const networkPresets: readonly NetworkConditions[] = [
  OfflineConditions,
  Slow3GConditions,
  Slow4GConditions,
  Fast4GConditions,
];

/** In what surroundings a recording is replayed. */
export interface RecordingSettings {
  timeout?: number;
  viewportSettings?: SetViewportStep;
  /** With the names of the preset that they equal. */
  networkConditionsSettings?: EmulateNetworkConditionsStep & {title?: string; i18nTitleKey?: string};
}

/** What the steps before the first page set; with several of a kind the last one counts. */
export function settingsOf({timeout, steps}: UserFlow): RecordingSettings {
  const firstPage = steps.findIndex(({type}) => type === 'navigate');
  const preparation = firstPage < 0 ? [] : steps.slice(0, firstPage);
  const network = preparation.findLast(step => step.type === 'emulateNetworkConditions');
  return {
    timeout,
    viewportSettings: preparation.findLast(step => step.type === 'setViewport'),
    networkConditionsSettings: network && {...network, ...namesOf(network)},
  };
}

function namesOf({download, upload, latency}: EmulateNetworkConditionsStep): {title?: string; i18nTitleKey?: string} {
  const preset = networkPresets.find(
    conditions => conditions.download === download && conditions.upload === upload && conditions.latency === latency,
  );
  return preset ? {title: titleOf(preset), i18nTitleKey: preset.i18nTitleKey} : {};
}
