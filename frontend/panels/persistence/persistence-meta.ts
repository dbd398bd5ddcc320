/*
 * Registers the workspace settings tab, two persistence settings and a context menu provider.
 * Nothing happens on import: the caller must run register(). The tab and the provider are imported
 * only when first asked for, which keeps their code out of the initial load.
 */
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {Resource} from '#core/sdk/page/Resource.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {registerProvider} from '#ui/legacy/menus/ContextMenu.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  workspace: 'Workspace',
  showWorkspace: 'Show Workspace settings',
  enableLocalOverrides: 'Enable Local Overrides',
  interception: 'interception',
  override: 'override',
  network: 'network',
  rewrite: 'rewrite',
  request: 'request',
  enableOverrideNetworkRequests: 'Enable override network requests',
  disableOverrideNetworkRequests: 'Disable override network requests',
  enableAutomaticWorkspaceFolders: 'Enable automatic workspace folders',
} as const;
const str_ = i18n.registerUIStrings('panels/persistence/persistence-meta', UIStrings);
/**
 * Yields functions rather than strings, so a title is looked up when it is needed and not while
 * register() runs.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

export function register(): void {
  registerViewExtension({
    id: 'workspace',
    location: 'settings-view',
    title: i18nLazyString(UIStrings.workspace),
    commandPrompt: i18nLazyString(UIStrings.showWorkspace),
    order: 1,
    iconName: 'folder',
    loadView: async () => new (await import('./WorkspaceSettingsTab.ts')).WorkspaceSettingsTab(),
  });
  registerSettingExtension({
    settingName: 'persistence-automatic-workspace-folders',
    settingType: 'boolean',
    defaultValue: false,
    category: 'PERSISTENCE',
    title: i18nLazyString(UIStrings.enableAutomaticWorkspaceFolders),
  });
  // overridesSetup.ts switches this setting on under the same name. The name is a plain string in
  // both places, so they have to change together.
  registerSettingExtension({
    settingName: 'persistence-network-overrides-enabled',
    settingType: 'boolean',
    defaultValue: false,
    category: 'PERSISTENCE',
    title: i18nLazyString(UIStrings.enableLocalOverrides),
    tags: [UIStrings.interception, UIStrings.override, UIStrings.network, UIStrings.rewrite, UIStrings.request].map(
      tag => i18nLazyString(tag),
    ),
    options: [
      {value: true, title: i18nLazyString(UIStrings.enableOverrideNetworkRequests)},
      {value: false, title: i18nLazyString(UIStrings.disableOverrideNetworkRequests)},
    ],
  });
  registerProvider({
    // The provider applies to instances of these classes. They are needed as values here, not just
    // as types, and are therefore imported statically, unlike the provider itself.
    contextTypes: () => [UISourceCode, Resource, NetworkRequest],
    loadProvider: async () => new (await import('./PersistenceActions.ts')).ContextMenuProvider(),
  });
}
