/*
 * Registers the devices tab with the settings view, under a title and a command whose texts are
 * looked up lazily.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  devices: 'Devices',
  showDevices: 'Show Devices',
} as const;
const str_ = i18n.registerUIStrings('panels/settings/emulation/emulation-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    location: 'settings-view',
    id: 'devices',
    title: i18nLazyString(UIStrings.devices),
    commandPrompt: i18nLazyString(UIStrings.showDevices),
    order: 30,
    iconName: 'devices',
    settings: ['standard-emulated-device-list', 'custom-emulated-device-list'],
    // The import runs only when the view is loaded, so registering does not pull in the tab and
    // its editor.
    loadView: async () => new (await import('./DevicesSettingsTab.ts')).DevicesSettingsTab(),
  });
}
