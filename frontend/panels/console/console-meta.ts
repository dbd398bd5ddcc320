/*
 * Registers what the Console offers the rest of the frontend: a panel and a drawer view, three
 * actions, a table of boolean settings and a revealer. Registration passes only descriptions and
 * loader functions, so the modules behind them are imported when a loader first runs. Both loaders
 * fill the shared `consoleViewClass` before they resolve, which lets the clear action name its
 * context type without a static import of the view.
 */
import {Console} from '#core/common/events/Console.ts';
import {registerRevealer} from '#core/common/registration/Revealer.ts';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type ActionDelegate, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import type {ConsoleView} from './ConsoleView.ts';

const UIStrings = {
  console: 'Console',
  showConsole: 'Show Console',
  toggleConsole: 'Toggle Console',
  clearConsole: 'Clear console',
  clearConsoleHistory: 'Clear console history',
  hideNetworkMessages: 'Hide network messages',
  showNetworkMessages: 'Show network messages',
  selectedContextOnly: 'Selected context only',
  onlyShowMessagesFromTheCurrent: 'Only show messages from the current context (`top`, `iframe`, `worker`, extension)',
  showMessagesFromAllContexts: 'Show messages from all contexts',
  logXmlhttprequests: 'Log XMLHttpRequests',
  timestamps: 'Timestamps',
  showTimestamps: 'Show timestamps',
  hideTimestamps: 'Hide timestamps',
  autocompleteFromHistory: 'Autocomplete from history',
  doNotAutocompleteFromHistory: 'Do not autocomplete from history',
  autocompleteOnEnter: 'Accept autocomplete suggestion on Enter',
  doNotAutocompleteOnEnter: 'Do not accept autocomplete suggestion on Enter',
  groupSimilarMessagesInConsole: 'Group similar messages in console',
  doNotGroupSimilarMessagesIn: 'Do not group similar messages in console',
  showCorsErrorsInConsole: 'Show `CORS` errors in console',
  doNotShowCorsErrorsIn: 'Do not show `CORS` errors in console',
  evaluateTriggersUserActivation: 'Treat code evaluation as user action',
  treatEvaluationAsUserActivation: 'Treat evaluation as user activation',
  doNotTreatEvaluationAsUser: 'Do not treat evaluation as user activation',
  expandConsoleTraceMessagesByDefault: 'Automatically expand `console.trace()` messages',
  collapseConsoleTraceMessagesByDefault: 'Do not automatically expand `console.trace()` messages',
} as const;
const str_ = i18n.registerUIStrings('panels/console/console-meta', UIStrings);
/**
 * Defers the lookup of a string until its title is needed, so that registration does not depend on
 * the language being set up first.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** Set once the Console's module has been loaded. */
let consoleViewClass: typeof ConsoleView | undefined;

/**
 * Both views and the revealer load through here. The import of `ConsoleView` at the top is for
 * types only and loads nothing, so this is one of the two places that bring the class in.
 */
async function loadPanel(): Promise<typeof import('./ConsolePanel.ts')> {
  // The parentheses are needed because a statement that begins with a brace would be read as a
  // block. The assignment comes before the second import, so the class is known by the time the
  // caller gets the panel's module.
  ({ConsoleView: consoleViewClass} = await import('./ConsoleView.ts'));
  return await import('./ConsolePanel.ts');
}

/**
 * An action can run before any view of the Console was opened, so this sets the view class as
 * well. A repeated call loads nothing again, since a module is evaluated once, but it creates a
 * new delegate.
 */
async function loadActionDelegate(): Promise<ActionDelegate> {
  ({ConsoleView: consoleViewClass} = await import('./ConsoleView.ts'));
  const {ActionDelegate} = await import('./ActionDelegate.ts');
  return new ActionDelegate();
}

/**
 * One row of the settings table. The titles are plain strings from `UIStrings`, which
 * `registerSettings` turns into deferred ones.
 */
interface ConsoleSetting {
  settingName: string;
  defaultValue: boolean;
  /**
   * Where it is left out, the registration carries no storage type and the registry's own default
   * applies.
   */
  storageType?: 'Synced';
  title: string;
  /** The titles of its commands in the command menu. */
  on?: string;
  /**
   * Goes together with `on`: if either is left out, the setting is registered without options.
   */
  off?: string;
}

/**
 * The `on` title describes the value true and the `off` title the value false, whatever the
 * wording. For 'hide-network-messages', true therefore reads "Hide network messages" and false
 * reads "Show network messages".
 */
const SETTINGS: readonly ConsoleSetting[] = [
  {
    settingName: 'hide-network-messages',
    defaultValue: false,
    storageType: 'Synced',
    title: UIStrings.hideNetworkMessages,
    on: UIStrings.hideNetworkMessages,
    off: UIStrings.showNetworkMessages,
  },
  {
    settingName: 'selected-context-filter-enabled',
    defaultValue: false,
    storageType: 'Synced',
    title: UIStrings.selectedContextOnly,
    on: UIStrings.onlyShowMessagesFromTheCurrent,
    off: UIStrings.showMessagesFromAllContexts,
  },
  {
    settingName: 'monitoring-xhr-enabled',
    defaultValue: false,
    storageType: 'Synced',
    title: UIStrings.logXmlhttprequests,
  },
  {
    settingName: 'console-timestamps-enabled',
    defaultValue: false,
    storageType: 'Synced',
    title: UIStrings.timestamps,
    on: UIStrings.showTimestamps,
    off: UIStrings.hideTimestamps,
  },
  {
    settingName: 'console-history-autocomplete',
    defaultValue: true,
    title: UIStrings.autocompleteFromHistory,
    on: UIStrings.autocompleteFromHistory,
    off: UIStrings.doNotAutocompleteFromHistory,
  },
  {
    settingName: 'console-autocomplete-on-enter',
    defaultValue: false,
    storageType: 'Synced',
    title: UIStrings.autocompleteOnEnter,
    on: UIStrings.autocompleteOnEnter,
    off: UIStrings.doNotAutocompleteOnEnter,
  },
  {
    settingName: 'console-group-similar',
    defaultValue: true,
    storageType: 'Synced',
    title: UIStrings.groupSimilarMessagesInConsole,
    on: UIStrings.groupSimilarMessagesInConsole,
    off: UIStrings.doNotGroupSimilarMessagesIn,
  },
  {
    settingName: 'console-shows-cors-errors',
    defaultValue: true,
    title: UIStrings.showCorsErrorsInConsole,
    on: UIStrings.showCorsErrorsInConsole,
    off: UIStrings.doNotShowCorsErrorsIn,
  },
  {
    settingName: 'console-user-activation-eval',
    defaultValue: true,
    storageType: 'Synced',
    title: UIStrings.evaluateTriggersUserActivation,
    on: UIStrings.treatEvaluationAsUserActivation,
    off: UIStrings.doNotTreatEvaluationAsUser,
  },
  {
    settingName: 'console-trace-expand',
    defaultValue: true,
    storageType: 'Synced',
    title: UIStrings.expandConsoleTraceMessagesByDefault,
    on: UIStrings.expandConsoleTraceMessagesByDefault,
    off: UIStrings.collapseConsoleTraceMessagesByDefault,
  },
];

/** On its own, so that tests can have the settings without views and actions. */
export function registerSettings(): void {
  // Takes the three texts out, so that the rest holds just the name, the default and the storage
  // type, which can be spread into the registration as they are.
  for (const {title, on, off, ...registration} of SETTINGS) {
    // 'console-timestamps-enabled' gets two options, "Show timestamps" for true and "Hide
    // timestamps" for false. 'monitoring-xhr-enabled' has neither text and gets undefined.
    registerSettingExtension({
      ...registration,
      category: 'CONSOLE',
      settingType: 'boolean',
      title: i18nLazyString(title),
      options:
        on && off
          ? [
              {value: true, title: i18nLazyString(on)},
              {value: false, title: i18nLazyString(off)},
            ]
          : undefined,
    });
  }
}

export function register(): void {
  registerViewExtension({
    location: 'panel',
    id: 'console',
    title: i18nLazyString(UIStrings.console),
    commandPrompt: i18nLazyString(UIStrings.showConsole),
    order: 20,
    // Goes through `loadPanel` instead of importing the panel directly, because that also sets
    // `consoleViewClass`.
    loadView: async () => (await loadPanel()).ConsolePanel.instance(),
  });
  registerViewExtension({
    location: 'drawer-view',
    id: 'console-view',
    title: i18nLazyString(UIStrings.console),
    commandPrompt: i18nLazyString(UIStrings.showConsole),
    persistence: 'permanent',
    order: 0,
    // `WrapperView` comes from the same module as the panel, so opening either view loads the code
    // of both.
    loadView: async () => (await loadPanel()).WrapperView.instance(),
  });

  // Names no context types, so unlike 'console.clear' it is not tied to a loaded Console view.
  registerActionExtension({
    actionId: 'console.toggle',
    category: 'CONSOLE',
    title: i18nLazyString(UIStrings.toggleConsole),
    loadActionDelegate,
    opensTextField: true,
    bindings: [{shortcut: 'Ctrl+`', keybindSets: ['rorEzuvuDefault', 'vsCode']}],
  });
  registerActionExtension({
    actionId: 'console.clear',
    category: 'CONSOLE',
    title: i18nLazyString(UIStrings.clearConsole),
    iconClass: 'clear',
    loadActionDelegate,
    // A function, because the class is unknown at registration. An array built here would stay
    // empty, while the function sees the class as soon as a loader has set it.
    contextTypes: () => (consoleViewClass ? [consoleViewClass] : []),
    bindings: [{shortcut: 'Ctrl+L'}, {shortcut: 'Meta+K', platform: 'mac'}],
  });
  registerActionExtension({
    actionId: 'console.clear.history',
    category: 'CONSOLE',
    title: i18nLazyString(UIStrings.clearConsoleHistory),
    loadActionDelegate,
  });

  registerSettings();

  // `Console` is imported statically from the core, so the registry can recognise the object to
  // reveal before the panel's module is there. Only then is the revealer's class fetched and a new
  // revealer created.
  registerRevealer({
    contextTypes: () => [Console],
    loadRevealer: async () => new (await loadPanel()).ConsoleRevealer(),
  });
}
