import type {Setting, Settings} from './Settings.ts';

/** The layout of the stored settings that this frontend writes. */
export const CURRENT_VERSION = 38;
export const GLOBAL_VERSION_SETTING_NAME = 'inspectorVersion';
export const SYNCED_VERSION_SETTING_NAME = 'syncedInspectorVersion';
export const LOCAL_VERSION_SETTING_NAME = 'localInspectorVersion';

/** The settings that hold the version, one for each storage that outlives the page. */
export function versionSettings(settings: Settings): Array<Setting<number>> {
  return [
    settings.createSetting(GLOBAL_VERSION_SETTING_NAME, CURRENT_VERSION, 'Global'),
    settings.createSetting(SYNCED_VERSION_SETTING_NAME, CURRENT_VERSION, 'Synced'),
    settings.createSetting(LOCAL_VERSION_SETTING_NAME, CURRENT_VERSION, 'Local'),
  ];
}
