/*
 * Registers the views, actions, settings and other extensions of the Elements panel without
 * loading the code behind them. Entries that need code carry a loader, which imports the module
 * when it is first wanted. Many loaders share one module of delegates, and once it has arrived it
 * is kept in a variable that the context type functions read synchronously. A static import of a
 * panel class here would bring its code into start-up, so new entries should use a dynamic import
 * too.
 */
import {registerLinkifier} from '#core/common/registration/Linkifier.ts';
import {RevealerDestination, registerRevealer} from '#core/common/registration/Revealer.ts';
import {registerSettingExtension, type SettingRegistration} from '#core/common/settings/SettingRegistration.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {conditions} from '#core/root/Runtime.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {type ActionRegistration, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import type {ContextType} from '#ui/legacy/actions/Context.ts';
import {registerProvider} from '#ui/legacy/menus/ContextMenu.ts';
import {registerToolbarItem} from '#ui/legacy/toolbar/Toolbar.ts';
import {registerRenderer} from '#ui/legacy/tree/Renderer.ts';
import {registerLocationResolver, registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import type {NodeReference} from './panelDelegates.ts';

const UIStrings = {
  showElements: 'Show Elements',
  elements: 'Elements',
  showEventListeners: 'Show Event Listeners',
  eventListeners: 'Event Listeners',
  showProperties: 'Show Properties',
  properties: 'Properties',
  showStackTrace: 'Show Stack Trace',
  stackTrace: 'Stack Trace',
  showLayout: 'Show Layout',
  layout: 'Layout',
  hideElement: 'Hide element',
  editAsHtml: 'Edit as HTML',
  duplicateElement: 'Duplicate element',
  undo: 'Undo',
  redo: 'Redo',
  captureAreaScreenshot: 'Capture area screenshot',
  selectAnElementInThePageTo: 'Select an element in the page to inspect it',
  newStyleRule: 'New Style Rule',
  refreshEventListeners: 'Refresh event listeners',
  wordWrap: 'Word wrap',
  enableDomWordWrap: 'Enable DOM word wrap',
  disableDomWordWrap: 'Disable DOM word wrap',
  showHtmlComments: 'Show HTML comments',
  hideHtmlComments: 'Hide HTML comments',
  revealDomNodeOnHover: 'Reveal DOM node on hover',
  showDetailedInspectTooltip: 'Show detailed inspect tooltip',
  showCSSDocumentationTooltip: 'Show CSS documentation tooltip',
  copyStyles: 'Copy styles',
  showUserAgentShadowDOM: 'Show user agent shadow DOM',
  showComputedStyles: 'Show Computed Styles',
  showStyles: 'Show Styles',
  toggleEyeDropper: 'Toggle eye dropper',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/elements-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * `typeof import` is only a type and loads nothing. The variable stays undefined until
 * `loadDelegates` has finished for the first time.
 */
let delegates: typeof import('./panelDelegates.ts') | undefined;

async function loadDelegates() {
  // The import runs only while the variable is unset. Two calls that overlap may both reach it,
  // but a module is evaluated once, so both get the same one.
  delegates ??= await import('./panelDelegates.ts');
  return delegates;
}

/**
 * Serves both as the loader of the main view and as the resolver of the sidebar location, so both
 * work with the same panel instance.
 */
async function loadPanel() {
  return (await loadDelegates()).contextTypes.ElementsPanel.instance();
}

/** The context type of an action. Doesn't load the panel: until something else does, the list is empty. */
function context(name: keyof NonNullable<typeof delegates>['contextTypes']): () => ContextType[] {
  // The list is worked out at each call. Computing it once at registration would fix it as empty,
  // because the delegates aren't loaded at that point.
  return () => (delegates ? [delegates.contextTypes[name]] : []);
}

/**
 * Makes the pair of bindings for a shortcut that differs on the Mac: `keys('Ctrl+Z', 'Meta+Z')`
 * gives the first to Windows and Linux and the second to the Mac.
 */
function keys(others: string, mac: string): ActionRegistration['bindings'] {
  return [
    {platform: 'windows,linux', shortcut: others},
    {platform: 'mac', shortcut: mac},
  ];
}

function registerViews(): void {
  registerViewExtension({
    id: 'elements',
    location: 'panel',
    title: i18nLazyString(UIStrings.elements),
    commandPrompt: i18nLazyString(UIStrings.showElements),
    order: 10,
    persistence: 'permanent',
    hasToolbar: false,
    loadView: loadPanel,
  });
  // Shared by the sidebar views below. `as const` keeps the literal types, since a plain `string`
  // would be too wide for a field that accepts only certain words.
  const sidebar = {location: 'elements-sidebar', persistence: 'permanent'} as const;
  registerViewExtension({
    ...sidebar,
    id: 'elements.event-listeners',
    title: i18nLazyString(UIStrings.eventListeners),
    commandPrompt: i18nLazyString(UIStrings.showEventListeners),
    order: 5,
    hasToolbar: true,
    // Comes from the shared delegates and is a single instance, whereas the next two views import
    // their own modules and build a new widget whenever the loader runs.
    loadView: async () => (await loadDelegates()).contextTypes.EventListenersWidget.instance(),
  });
  registerViewExtension({
    ...sidebar,
    id: 'elements.dom-properties',
    title: i18nLazyString(UIStrings.properties),
    commandPrompt: i18nLazyString(UIStrings.showProperties),
    order: 7,
    loadView: async () => new (await import('./sidebars/PropertiesWidget.ts')).PropertiesWidget(),
  });
  registerViewExtension({
    ...sidebar,
    id: 'elements.dom-creation',
    title: i18nLazyString(UIStrings.stackTrace),
    commandPrompt: i18nLazyString(UIStrings.showStackTrace),
    order: 10,
    experiment: 'capture-node-creation-stacks',
    loadView: async () => new (await import('./sidebars/NodeStackTraceWidget.ts')).NodeStackTraceWidget(),
  });
  registerViewExtension({
    ...sidebar,
    id: 'elements.layout',
    title: i18nLazyString(UIStrings.layout),
    commandPrompt: i18nLazyString(UIStrings.showLayout),
    order: 4,
    // The `!` isn't checked at run time: the pane must already have its wrapper when `instance()`
    // returns, or the view gets nothing to show.
    loadView: async () => (await import('./components/LayoutPane.ts')).LayoutPane.instance().wrapper!,
  });
}

function registerActions(): void {
  // A function, not a list, so the actions that share it start to see the panel type as soon as
  // the delegates are loaded.
  const inPanel = context('ElementsPanel');
  // For the two actions that pick something in the page. Their delegate has its own module, so
  // running them doesn't go through the panel's delegates.
  const loadSearchDelegate = async () =>
    new (await import('./InspectElementModeController.ts')).ToggleSearchActionDelegate();
  // Each entry gives an id, an untranslated title and whatever differs from the defaults in the
  // loop below. The first two have no context types or bindings. The ids are also used elsewhere,
  // as in the toolbar item in `register`, so a renamed one has to be changed there too.
  const actions: Array<[id: string, title: string, rest?: Partial<ActionRegistration>]> = [
    ['elements.show-styles', UIStrings.showStyles],
    ['elements.show-computed', UIStrings.showComputedStyles],
    ['elements.hide-element', UIStrings.hideElement, {contextTypes: inPanel, bindings: [{shortcut: 'H'}]}],
    [
      'elements.toggle-eye-dropper',
      UIStrings.toggleEyeDropper,
      {contextTypes: context('ColorSwatchPopoverIcon'), bindings: [{shortcut: 'c'}]},
    ],
    ['elements.edit-as-html', UIStrings.editAsHtml, {contextTypes: inPanel, bindings: [{shortcut: 'F2'}]}],
    [
      'elements.duplicate-element',
      UIStrings.duplicateElement,
      {contextTypes: inPanel, bindings: [{shortcut: 'Shift+Alt+Down'}]},
    ],
    ['elements.copy-styles', UIStrings.copyStyles, {contextTypes: inPanel, bindings: keys('Ctrl+Alt+C', 'Meta+Alt+C')}],
    ['elements.undo', UIStrings.undo, {contextTypes: inPanel, bindings: keys('Ctrl+Z', 'Meta+Z')}],
    ['elements.redo', UIStrings.redo, {contextTypes: inPanel, bindings: keys('Ctrl+Y', 'Meta+Shift+Z')}],
    [
      'elements.capture-area-screenshot',
      UIStrings.captureAreaScreenshot,
      {category: 'SCREENSHOT', condition: conditions.canDock, loadActionDelegate: loadSearchDelegate},
    ],
    [
      'elements.toggle-element-search',
      UIStrings.selectAnElementInThePageTo,
      {
        iconClass: 'select-element',
        toggleable: true,
        bindings: keys('Ctrl+Shift+C', 'Meta+Shift+C'),
        loadActionDelegate: loadSearchDelegate,
      },
    ],
    [
      'elements.new-style-rule',
      UIStrings.newStyleRule,
      {
        iconClass: 'plus',
        contextTypes: context('StylesSidebarPane'),
        loadActionDelegate: async () => new (await import('./styles/StylesSidebarPane.ts')).ActionDelegate(),
      },
    ],
    [
      'elements.refresh-event-listeners',
      UIStrings.refreshEventListeners,
      {
        iconClass: 'refresh',
        contextTypes: context('EventListenersWidget'),
        loadActionDelegate: async () => new (await import('./sidebars/EventListenersWidget.ts')).ActionDelegate(),
      },
    ],
  ];
  for (const [actionId, title, rest] of actions) {
    // `rest` is spread last so that it can replace a default. `elements.capture-area-screenshot`
    // ends up in the category 'SCREENSHOT' with its own delegate, while `elements.undo` keeps
    // 'ELEMENTS' and the common delegate.
    registerActionExtension({
      actionId,
      category: 'ELEMENTS',
      title: i18nLazyString(title),
      loadActionDelegate: async () => new (await loadDelegates()).ElementsActionDelegate(),
      ...rest,
    });
  }
}

function registerSettings(): void {
  // The two titles for a switch, first the one that turns it on, then the one that turns it off.
  const commands = (on: string, off: string) => [
    {value: true, title: i18nLazyString(on)},
    {value: false, title: i18nLazyString(off)},
  ];
  // These switches are on by default unless the entry says otherwise, as `show-ua-shadow-dom`
  // does. The name identifies the setting, so code that reads it has to use the same string.
  const switches: Array<[name: string, title: string, rest: Partial<SettingRegistration>]> = [
    ['show-ua-shadow-dom', UIStrings.showUserAgentShadowDOM, {order: 1, defaultValue: false}],
    [
      'dom-word-wrap',
      UIStrings.wordWrap,
      {order: 2, options: commands(UIStrings.enableDomWordWrap, UIStrings.disableDomWordWrap)},
    ],
    [
      'show-html-comments',
      UIStrings.showHtmlComments,
      {order: 3, options: commands(UIStrings.showHtmlComments, UIStrings.hideHtmlComments)},
    ],
    ['highlight-node-on-hover-in-overlay', UIStrings.revealDomNodeOnHover, {order: 4}],
    ['show-detailed-inspect-tooltip', UIStrings.showDetailedInspectTooltip, {order: 5}],
    ['show-css-property-documentation-on-hover', UIStrings.showCSSDocumentationTooltip, {}],
  ];
  for (const [settingName, title, rest] of switches) {
    // As with the actions, `rest` comes last and wins: its `defaultValue: false` replaces the
    // `true` given here.
    registerSettingExtension({
      settingName,
      settingType: 'boolean',
      defaultValue: true,
      category: 'ELEMENTS',
      storageType: 'Synced',
      title: i18nLazyString(title),
      ...rest,
    });
  }
  // Registered apart from the loop because it has no title, category or storage type, which the
  // loop would add.
  registerSettingExtension({
    settingName: 'show-event-listeners-for-ancestors',
    settingType: 'boolean',
    defaultValue: true,
  });
  registerSettingExtension({
    settingName: 'adorner-settings',
    settingType: 'array',
    defaultValue: [],
    category: 'ADORNER',
    storageType: 'Synced',
  });
}

/**
 * The entry point: the extensions above are registered only when this is called, and a second call
 * would run all the registrations again.
 */
export function register(): void {
  registerViews();
  registerActions();
  registerSettings();
  registerProvider({
    // These three classes are imported statically, so the provider applies to nodes and objects
    // even before the panel has been loaded.
    contextTypes: () => [RemoteObject, DOMNode, DeferredDOMNode],
    loadProvider: async () => new (await import('./ContextMenuProvider.ts')).ContextMenuProvider(),
  });
  // The name has to equal the `location` of the sidebar views in `registerViews`, as that is what
  // ties them to the panel that resolves it.
  registerLocationResolver({name: 'elements-sidebar', category: 'ELEMENTS', loadResolver: loadPanel});
  registerRevealer<NodeReference>({
    contextTypes: () => [DOMNode, DeferredDOMNode, RemoteObject],
    destination: RevealerDestination.ELEMENTS_PANEL,
    // Revealing a node can be what first loads the delegates. From then on the context types that
    // depend on them are no longer empty.
    loadRevealer: async () => new (await loadDelegates()).DOMNodeRevealer(),
  });
  registerRevealer<CSSProperty>({
    // The class brings the CSS grammar along, so it is not imported at start-up.
    contextTypes: () => (delegates ? [delegates.contextTypes.CSSProperty] : []),
    destination: RevealerDestination.STYLES_SIDEBAR,
    // The context types are empty until the delegates are loaded, so once this revealer has been
    // matched by type, `loadDelegates` returns the module it already holds.
    loadRevealer: async () => new (await loadDelegates()).CSSPropertyRevealer(),
  });
  registerToolbarItem({
    location: 'styles-sidebarpane-toolbar',
    order: 2,
    // This module and the one for the next item both export a `ButtonProvider`; they are separate
    // classes, each with its own instance.
    loadItem: async () => (await import('./sidebars/ElementStatePaneWidget.ts')).ButtonProvider.instance(),
  });
  registerToolbarItem({
    location: 'styles-sidebarpane-toolbar',
    order: 3,
    loadItem: async () => (await import('./sidebars/ClassesPaneWidget.ts')).ButtonProvider.instance(),
  });
  // Has no loader, only the id of an action, which must be one that `registerActions` registers.
  registerToolbarItem({location: 'main-toolbar-left', order: 0, actionId: 'elements.toggle-element-search'});
  // Takes nodes and deferred nodes but, unlike the node revealer, no remote objects. The loader
  // makes a new renderer, while the linkifier below is a shared instance.
  registerRenderer({
    contextTypes: () => [DOMNode, DeferredDOMNode],
    loadRenderer: async () => new (await import('./tree/Renderer.ts')).Renderer(),
  });
  registerLinkifier({
    contextTypes: () => [DOMNode, DeferredDOMNode],
    loadLinkifier: async () => (await import('./DOMLinkifier.ts')).Linkifier.instance(),
  });
}
