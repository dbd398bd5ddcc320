import {
  Fast4GConditions,
  type NetworkConditions,
  OfflineConditions,
  Slow3GConditions,
  Slow4GConditions,
  titleOf,
} from '#core/sdk/network/NetworkConditions.ts';
import type {EmulateNetworkConditionsStep, SetViewportStep, UserFlow} from './Schema.ts';

/** Presets whose names are shown when a recording's conditions match them. */
export const networkPresets: readonly NetworkConditions[] = [
  OfflineConditions,
  Slow3GConditions,
  Slow4GConditions,
  Fast4GConditions,
];

/** The viewport, network and time limit for replays. */
export interface RecordingSettings {
  timeout?: number;
  viewportSettings?: SetViewportStep;
  /** With the names of the matching preset. */
  networkConditionsSettings?: EmulateNetworkConditionsStep & {title?: string; i18nTitleKey?: string};
}

/** Reads the settings from the steps before the first navigation. The last step of each kind counts. */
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
