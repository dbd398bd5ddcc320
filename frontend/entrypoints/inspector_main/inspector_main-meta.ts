/*
 * Announces a view, actions, settings and toolbar items to the frontend without loading the code
 * behind them. The registrations are plain data, and their load functions import the modules when
 * they are called. Both toolbar loaders also wait for the shared installation before they create
 * their item, so whichever runs first sets it off.
 */
import {lazy} from '#core/common/async/Lazy.ts';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type ActionRegistration, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerToolbarItem} from '#ui/legacy/toolbar/Toolbar.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  reloadPage: 'Reload page',
  hardReloadPage: 'Hard reload page',
  forceAdBlocking: 'Force ad blocking on this site',
  blockAds: 'Block ads on this site',
  showAds: 'Show ads on this site, if allowed',
  autoOpenRorezuvu: 'Auto-open RorEzuvu for popups',
  doNotAutoOpen: 'Do not auto-open RorEzuvu for popups',
  rendering: 'Rendering',
  showRendering: 'Show Rendering',
  paint: 'paint',
  layout: 'layout',
  fps: 'fps',
  cssMediaType: 'CSS media type',
  cssMediaFeature: 'CSS media feature',
  visionDeficiency: 'vision deficiency',
  colorVisionDeficiency: 'color vision deficiency',
  toggleColorScheme: 'Toggle CSS media feature `prefers-color-scheme`',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/inspector_main/inspector_main-meta', UIStrings);
/**
 * Bound to the lazy variant, so a text is computed when it is asked for and not while register()
 * runs.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * The toolbar waits for its items, and they wait for this. So the connection's runnable is registered before runnables
 * start.
 */
const installed = lazy(async () => (await import('./inspector_main.ts')).install());

export function register(): void {
  registerViewExtension({
    location: 'drawer-view',
    id: 'rendering',
    title: i18nLazyString(UIStrings.rendering),
    commandPrompt: i18nLazyString(UIStrings.showRendering),
    order: 50,
    persistence: 'closeable',
    tags: [
      UIStrings.paint,
      UIStrings.layout,
      UIStrings.fps,
      UIStrings.cssMediaType,
      UIStrings.cssMediaFeature,
      UIStrings.visionDeficiency,
      UIStrings.colorVisionDeficiency,
    ].map(tag => i18nLazyString(tag)),
    // The color scheme action below imports the same module. Whichever is used first loads it, and
    // the other gets the module that is already there.
    loadView: async () => new (await import('./RenderingOptions.ts')).RenderingOptionsView(),
  });

  // Holds what both reload actions have in common. It is partial because the action id is missing,
  // which each registration has to add.
  const reload: Partial<ActionRegistration> = {
    category: 'NAVIGATION',
    // Both actions get the same kind of delegate, which tells them apart by the action id alone.
    // The ids below must therefore stay equal to the strings it compares with.
    loadActionDelegate: async () => {
      const {ReloadActionDelegate} = await import('./ReloadActionDelegate.ts');
      return new ReloadActionDelegate();
    },
  };
  registerActionExtension({
    ...reload,
    actionId: 'inspector-main.reload',
    title: i18nLazyString(UIStrings.reloadPage),
    iconClass: 'refresh',
    bindings: [
      {platform: 'windows,linux', shortcut: 'Ctrl+R'},
      {platform: 'windows,linux', shortcut: 'F5'},
      {platform: 'mac', shortcut: 'Meta+R'},
    ],
  });
  // The four shortcuts for Windows and Linux are expanded into one binding each, followed by the
  // one for Mac. Ctrl+F5 belongs here, whereas F5 alone is bound to the ordinary reload above.
  registerActionExtension({
    ...reload,
    actionId: 'inspector-main.hard-reload',
    title: i18nLazyString(UIStrings.hardReloadPage),
    bindings: [
      ...['Shift+Ctrl+R', 'Shift+F5', 'Ctrl+F5', 'Ctrl+Shift+F5'].map(shortcut => ({
        platform: 'windows,linux',
        shortcut,
      })),
      {platform: 'mac', shortcut: 'Shift+Meta+R'},
    ],
  });
  registerActionExtension({
    actionId: 'rendering.toggle-prefers-color-scheme',
    category: 'RENDERING',
    title: i18nLazyString(UIStrings.toggleColorScheme),
    // This delegate comes from RenderingOptions.ts. It has the same class name as the one for
    // reloading, but answers to this action id only.
    loadActionDelegate: async () => new (await import('./RenderingOptions.ts')).ReloadActionDelegate(),
  });

  // Has Session as its storage, unlike the Synced setting after it, so the two choices are not
  // kept in the same way.
  registerSettingExtension({
    category: '',
    settingName: 'network.ad-blocking-enabled',
    settingType: 'boolean',
    defaultValue: false,
    storageType: 'Session',
    title: i18nLazyString(UIStrings.forceAdBlocking),
    options: [
      {value: true, title: i18nLazyString(UIStrings.blockAds)},
      {value: false, title: i18nLazyString(UIStrings.showAds)},
    ],
  });
  registerSettingExtension({
    category: 'GLOBAL',
    settingName: 'auto-attach-to-created-pages',
    settingType: 'boolean',
    defaultValue: false,
    storageType: 'Synced',
    order: 2,
    title: i18nLazyString(UIStrings.autoOpenRorezuvu),
    options: [
      {value: true, title: i18nLazyString(UIStrings.autoOpenRorezuvu)},
      {value: false, title: i18nLazyString(UIStrings.doNotAutoOpen)},
    ],
  });

  registerToolbarItem({
    loadItem: async () => {
      // The module and the installation load side by side, but instance() must come after both,
      // because the constructor already subscribes to the target manager. If either fails, the
      // item fails to load.
      const [{NodeIndicator}] = await Promise.all([import('./NodeIndicator.ts'), installed()]);
      return NodeIndicator.instance();
    },
    location: 'main-toolbar-left',
    order: 2,
  });
  registerToolbarItem({
    loadItem: async () => {
      // Waits for the installation on its own account and doesn't count on the loader above having
      // run, as nothing here fixes the order of the two.
      const [{OutermostTargetSelector}] = await Promise.all([import('./OutermostTargetSelector.ts'), installed()]);
      return OutermostTargetSelector.instance();
    },
    location: 'main-toolbar-right',
    order: 98,
  });
}
