/*
 * Registers the actions, settings, toolbar button, menu entries and app provider of device
 * emulation without loading the code behind them. Importing the module registers only its strings;
 * the rest waits for a call of `register`. The implementations are imported when one of the loader
 * functions is called. Action ids tie the parts together: the button and the menu entries name
 * actions registered earlier in the same function.
 */
import {registerAppProvider} from '#core/common/registration/AppProvider.ts';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {conditions} from '#core/root/Runtime.ts';
import {type ActionRegistration, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerItem} from '#ui/legacy/menus/ContextMenu.ts';
import {registerToolbarItem} from '#ui/legacy/toolbar/Toolbar.ts';

const UIStrings = {
  toggleDeviceToolbar: 'Toggle device toolbar',
  captureScreenshot: 'Capture screenshot',
  captureFullSizeScreenshot: 'Capture full size screenshot',
  captureNodeScreenshot: 'Capture node screenshot',
  showMediaQueries: 'Show media queries',
  device: 'device',
  hideMediaQueries: 'Hide media queries',
  showRulers: 'Show rulers in the Device Mode toolbar',
  hideRulers: 'Hide rulers in the Device Mode toolbar',
  showDeviceFrame: 'Show device frame',
  hideDeviceFrame: 'Hide device frame',
} as const;
const str_ = i18n.registerUIStrings('panels/emulation/emulation-meta', UIStrings);
/**
 * Gives titles whose text is looked up when it is needed, not while `register` runs.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** Device mode and screenshots, where the inspector can dock beside its page. */
export function register(): void {
  // Goes to the actions, the toolbar button and the app provider; the settings and menu entries
  // are registered without it.
  const condition = conditions.canDock;
  // Fills in what the actions share. `...registration` comes last so that an action can replace a
  // default, as the first one does with the category `MOBILE`.
  const registerAction = (registration: ActionRegistration) =>
    registerActionExtension({
      category: 'SCREENSHOT',
      condition,
      // The dynamic import leaves the module unloaded until an action needs its delegate. Each
      // call makes a new one.
      loadActionDelegate: async () => new (await import('./DeviceModeWrapper.ts')).ActionDelegate(),
      ...registration,
    });
  registerAction({
    actionId: 'emulation.toggle-device-mode',
    category: 'MOBILE',
    title: i18nLazyString(UIStrings.toggleDeviceToolbar),
    iconClass: 'devices',
    toggleable: true,
    bindings: [
      {platform: 'windows,linux', shortcut: 'Shift+Ctrl+M'},
      {platform: 'mac', shortcut: 'Shift+Meta+M'},
    ],
  });
  registerAction({actionId: 'emulation.capture-screenshot', title: i18nLazyString(UIStrings.captureScreenshot)});
  registerAction({
    actionId: 'emulation.capture-full-height-screenshot',
    title: i18nLazyString(UIStrings.captureFullSizeScreenshot),
  });
  registerAction({
    actionId: 'emulation.capture-node-screenshot',
    title: i18nLazyString(UIStrings.captureNodeScreenshot),
  });

  // These settings differ only in name and titles. They are off by default, and each has one title
  // for switching on and one for switching off.
  for (const [settingName, show, hide] of [
    ['show-media-query-inspector', UIStrings.showMediaQueries, UIStrings.hideMediaQueries],
    ['emulation.show-rulers', UIStrings.showRulers, UIStrings.hideRulers],
    ['emulation.show-device-outline', UIStrings.showDeviceFrame, UIStrings.hideDeviceFrame],
  ]) {
    registerSettingExtension({
      category: 'MOBILE',
      settingName,
      settingType: 'boolean',
      defaultValue: false,
      tags: [i18nLazyString(UIStrings.device)],
      options: [
        {value: true, title: i18nLazyString(show)},
        {value: false, title: i18nLazyString(hide)},
      ],
    });
  }

  registerToolbarItem({actionId: 'emulation.toggle-device-mode', location: 'main-toolbar-left', order: 1, condition});
  registerAppProvider({
    loadAppProvider: async () => (await import('./AdvancedApp.ts')).AdvancedAppProvider.instance(),
    order: 0,
    condition,
  });
  // Both entries share a menu section, where the order numbers place them. The ids must match the
  // ones registered above.
  registerItem({location: 'deviceModeMenu/save', order: 12, actionId: 'emulation.capture-screenshot'});
  registerItem({location: 'deviceModeMenu/save', order: 13, actionId: 'emulation.capture-full-height-screenshot'});
}
