import {
  maybeRemoveSettingExtension,
  registerSettingExtension,
  resetSettingExtensionsForTest,
} from '#core/common/settings/SettingRegistration.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {SettingsStorage} from '#core/common/settings/SettingsStorage.ts';
import {experiments} from '#core/root/Runtime.ts';
import {register as registerModelSettings} from '#core/sdk/sdk-meta.ts';
import {register as registerNetworkLogSettings} from '#models/logs/logs-meta.ts';
import {registerSettings as registerConsoleSettings} from '#panels/console/console-meta.ts';
import {registerSettings as registerSourcesSettings} from '#panels/sources/sourcesSettings.ts';
import {register as registerSourceFrameSettings} from '#ui/legacy/components/source_frame/source_frame-meta.ts';

/** The modules that register the settings of models, editors and the Console. */
const MODULES = [
  registerModelSettings,
  registerNetworkLogSettings,
  registerSourceFrameSettings,
  registerSourcesSettings,
  registerConsoleSettings,
];

/** Settings whose modules would load much else. */
const FURTHER_DEFAULTS = {'dom-word-wrap': true, 'persistence-network-overrides-enabled': false};

const experimentNames = [
  'apca',
  'capture-node-creation-stacks',
  'font-editor',
  'instrumentation-breakpoints',
  'protocol-monitor',
  'react-native-specific-ui',
  'use-source-map-scopes',
];

/**
 * Fresh settings, kept nowhere, with their own defaults except for the given values; and the experiments that models ask
 * for. `registerMore` is for the settings of a module that Node can't load.
 */
export function createSettings(values: Record<string, unknown> = {}, registerMore?: () => void): Settings {
  const known = new Set(experiments.allConfigurableExperiments().map(({name}) => name));
  for (const name of experimentNames) {
    if (!known.has(name)) {
      experiments.register(name, name);
    }
  }
  resetSettingExtensionsForTest();
  for (const registerSettings of MODULES) {
    registerSettings();
  }
  registerMore?.();
  for (const [settingName, defaultValue] of Object.entries({...FURTHER_DEFAULTS, ...values})) {
    const settingType = Array.isArray(defaultValue) ? 'array' : typeof defaultValue === 'boolean' ? 'boolean' : 'enum';
    maybeRemoveSettingExtension(settingName);
    registerSettingExtension({settingName, settingType, defaultValue, storageType: 'Session'});
  }
  return Settings.instance({
    forceNew: true,
    syncedStorage: new SettingsStorage({}),
    globalStorage: new SettingsStorage({}),
    localStorage: new SettingsStorage({}),
  });
}
