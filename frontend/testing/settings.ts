import {registerSettingExtension, resetSettingExtensionsForTest} from '#core/common/settings/SettingRegistration.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {SettingsStorage} from '#core/common/settings/SettingsStorage.ts';
import {experiments} from '#core/root/Runtime.ts';

/** The settings that models read, with their defaults. */
const defaults: Record<string, boolean | string> = {
  'preserve-console-log': false,
  'pause-on-exception-enabled': false,
  'pause-on-caught-exception': false,
  'pause-on-uncaught-exception': false,
  'disable-async-stack-traces': false,
  'breakpoints-active': true,
  'js-source-maps-enabled': true,
  'enable-ignore-listing': true,
  'skip-content-scripts': true,
  'skip-anonymous-scripts': false,
  'automatically-ignore-list-known-third-party-scripts': true,
  'custom-formatters': false,
  'cache-disabled': false,
  'request-blocking-enabled': false,
  'network-log.preserve-log': false,
  'network-log.record-log': true,
  'network.enable-remote-file-loading': false,
  'monitoring-xhr-enabled': false,
  'console-user-activation-eval': true,
  'java-script-disabled': false,
  'css-source-maps-enabled': true,
  'show-grid-line-labels': 'lineNumbers',
  'disable-paused-state-overlay': false,
  'show-metrics-rulers': false,
  'extend-grid-lines': false,
  'show-grid-areas': false,
  'show-grid-track-sizes': false,
  'show-paint-rects': false,
  'show-layout-shift-regions': false,
  'show-ad-highlights': false,
  'show-debug-borders': false,
  'show-fps-counter': false,
  'show-scroll-bottleneck-rects': false,
  'emulate-auto-dark-mode': false,
  'local-fonts-disabled': false,
  'avif-format-disabled': false,
  'webp-format-disabled': false,
  'emulation.touch': 'none',
  'emulation.idle-detection': 'none',
  'emulation.cpu-pressure': 'none',
  'emulated-vision-deficiency': 'none',
  'emulated-css-media': '',
  'emulated-css-media-feature-color-gamut': '',
  'emulated-css-media-feature-prefers-color-scheme': '',
  'emulated-css-media-feature-forced-colors': '',
  'emulated-css-media-feature-prefers-contrast': '',
  'emulated-css-media-feature-prefers-reduced-data': '',
  'emulated-css-media-feature-prefers-reduced-motion': '',
  'emulated-css-media-feature-prefers-reduced-transparency': '',
  'persistence-network-overrides-enabled': false,
  'search-in-anonymous-and-content-scripts': false,
};

const experimentNames = [
  'apca',
  'capture-node-creation-stacks',
  'font-editor',
  'instrumentation-breakpoints',
  'protocol-monitor',
  'react-native-specific-ui',
  'use-source-map-scopes',
];

/** Fresh settings, kept nowhere, with the values that the test wants; and the experiments that models ask for. */
export function createSettings(values: Record<string, unknown> = {}): Settings {
  const known = new Set(experiments.allConfigurableExperiments().map(({name}) => name));
  for (const name of experimentNames) {
    if (!known.has(name)) {
      experiments.register(name, name);
    }
  }
  resetSettingExtensionsForTest();
  for (const [settingName, defaultValue] of Object.entries({...defaults, ...values})) {
    const settingType = Array.isArray(defaultValue) ? 'array' : typeof defaultValue === 'boolean' ? 'boolean' : 'enum';
    registerSettingExtension({settingName, settingType, defaultValue, storageType: 'Session'});
  }
  if (!('skip-stack-frames-pattern' in values)) {
    registerSettingExtension({
      settingName: 'skip-stack-frames-pattern',
      settingType: 'regex',
      defaultValue: '',
      storageType: 'Session',
    });
  }
  return Settings.instance({
    forceNew: true,
    syncedStorage: new SettingsStorage({}),
    globalStorage: new SettingsStorage({}),
    localStorage: new SettingsStorage({}),
  });
}
