/*
 * Registers the Application panel, its actions and its revealers without loading the panel's code.
 * Each registration holds a callback that imports the modules when they are needed, so `register`
 * itself stays cheap. Opening the panel and revealing an object both pass through `loadPanel`,
 * which also fills `backgroundServiceModule` for the recording action. Static imports of panel
 * code should stay limited to types and the small classes that serve as revealer keys.
 */
import type {ContextType} from '#core/common/registration/Revealer.ts';
import {RevealerDestination, registerRevealer} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Resource} from '#core/sdk/page/Resource.ts';
import {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {AttemptViewWithFilter, RuleSetView} from '#panels/application/forward/PreloadingForward.ts';
import {registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import type {ApplicationPanelSidebar} from './ApplicationPanelSidebar.ts';

const UIStrings = {
  startRecordingEvents: 'Start recording events',
  stopRecordingEvents: 'Stop recording events',
  application: 'Application',
  showApplication: 'Show Application',
  pwa: 'pwa',
  clearSiteData: 'Clear site data',
  clearSiteDataIncludingThirdparty: 'Clear site data (including third-party cookies)',
} as const;
const str_ = i18n.registerUIStrings('panels/application/application-meta', UIStrings);

const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * Stays undefined until `loadPanel` has run, and is read by the context types of the recording
 * action.
 */
let backgroundServiceModule: typeof import('./background/BackgroundServiceView.ts') | undefined;

/** The recording action needs the class of its view as soon as such a view can exist. */
async function loadPanel() {
  // Both modules are fetched in parallel, and the panel class is returned after the variable is
  // set. A panel created through this function therefore never exists without it.
  const [{ResourcesPanel}, module] = await Promise.all([
    import('./ResourcesPanel.ts'),
    import('./background/BackgroundServiceView.ts'),
  ]);
  backgroundServiceModule = module;
  return ResourcesPanel;
}

export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'resources',
    title: i18nLazyString(UIStrings.application),
    commandPrompt: i18nLazyString(UIStrings.showApplication),
    order: 70,
    tags: [i18nLazyString(UIStrings.pwa)],
    loadView: async () => (await loadPanel()).instance(),
  });
  const clearActions = {
    'resources.clear': UIStrings.clearSiteData,
    'resources.clear-incl-third-party-cookies': UIStrings.clearSiteDataIncludingThirdparty,
  };
  // Both actions get the same delegate class, so the action id is what tells them apart.
  for (const [actionId, title] of Object.entries(clearActions)) {
    registerActionExtension({
      actionId,
      category: 'RESOURCES',
      title: i18nLazyString(title),
      loadActionDelegate: async () => new (await import('./storage/clearSiteData.ts')).ActionDelegate(),
    });
  }
  registerActionExtension({
    actionId: 'background-service.toggle-recording',
    category: 'BACKGROUND_SERVICES',
    iconClass: 'record-start',
    toggledIconClass: 'record-stop',
    toggleable: true,
    toggleWithRedColor: true,
    // This callback returns its list synchronously and cannot wait for an import. Before the panel
    // is loaded the list is empty, and no view of that class can be in focus yet.
    contextTypes: () => (backgroundServiceModule ? [backgroundServiceModule.BackgroundServiceView] : []),
    loadActionDelegate: async () => new (await import('./background/BackgroundServiceView.ts')).ActionDelegate(),
    options: [
      {value: true, title: i18nLazyString(UIStrings.startRecordingEvents)},
      {value: false, title: i18nLazyString(UIStrings.stopRecordingEvents)},
    ],
    bindings: [
      {shortcut: 'Ctrl+E', platform: 'windows,linux'},
      {shortcut: 'Meta+E', platform: 'mac'},
    ],
  });
  registerSidebarRevealer(Resource, (sidebar, resource) => sidebar.showResource(resource));
  registerSidebarRevealer(ResourceTreeFrame, (sidebar, frame) => sidebar.showFrame(frame));
  registerSidebarRevealer(RuleSetView, (sidebar, target) => sidebar.showPreloadingRuleSetView(target));
  registerSidebarRevealer(AttemptViewWithFilter, (sidebar, target) =>
    sidebar.showPreloadingAttemptViewWithFilter(target),
  );
}

/**
 * Ties an object type to the sidebar method that shows it; `T` makes the compiler check that the
 * two fit.
 */
function registerSidebarRevealer<T>(
  type: ContextType<T>,
  show: (sidebar: ApplicationPanelSidebar, object: T) => Promise<void> | void,
): void {
  registerRevealer<T>({
    contextTypes: () => [type],
    destination: RevealerDestination.APPLICATION_PANEL,
    loadRevealer: async () => ({
      // Runs in three steps: load the panel, bring it to the front, then let the sidebar show the
      // object. Awaiting `show` means that the reveal ends when the sidebar is done, and that a
      // failure reaches whoever asked for it.
      reveal: async object => await show(await (await loadPanel()).showAndGetSidebar(), object),
    }),
  });
}
