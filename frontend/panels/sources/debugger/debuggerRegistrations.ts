/*
 * Announces the debugger's views, menus, revealer, context listeners and actions to the registries
 * of the UI. The modules behind them are imported inside the load functions, so registering does
 * not load them. Where a pane is both a view and a listener, its two registrations reach the same
 * singleton. The actions get their ids, titles and keys here, and most name a delegate from
 * debuggerActions together with the context in which they apply.
 */
import {RevealerDestination, registerRevealer} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {BreakpointLocation} from '#models/breakpoints/BreakpointManager.ts';
import {UILocation} from '#models/workspace/UILocation.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {
  type ActionRegistration,
  type KeyBinding,
  registerActionExtension,
} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerListener} from '#ui/legacy/actions/Context.ts';
import {ForwardedShortcut} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {ObjectPropertyTreeElement} from '#ui/legacy/components/object_ui/ObjectPropertyTreeElement.ts';
import {registerProvider} from '#ui/legacy/menus/ContextMenu.ts';
import {registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';
import {BOTH_SETS, command, DEFAULT_SET, EDITOR_SET} from '../keyBindings.ts';
import {loadPanelModule, panelFlavor} from '../loadPanel.ts';

const UIStrings = {
  threads: 'Threads',
  showThreads: 'Show Threads',
  scope: 'Scope',
  showScope: 'Show Scope',
  watch: 'Watch',
  showWatch: 'Show Watch',
  breakpoints: 'Breakpoints',
  showBreakpoints: 'Show Breakpoints',
  pauseScriptExecution: 'Pause script execution',
  resumeScriptExecution: 'Resume script execution',
  stepOver: 'Step over next function call',
  stepInto: 'Step into next function call',
  step: 'Step',
  stepOut: 'Step out of current function',
  runSnippet: 'Run snippet',
  deactivateBreakpoints: 'Deactivate breakpoints',
  activateBreakpoints: 'Activate breakpoints',
  addSelectedTextToWatches: 'Add selected text to watches',
  evaluateSelectedTextInConsole: 'Evaluate selected text in console',
  toggleBreakpoint: 'Toggle breakpoint',
  toggleBreakpointEnabled: 'Toggle breakpoint enabled',
  toggleBreakpointInputWindow: 'Toggle breakpoint input window',
  previousCallFrame: 'Previous call frame',
  nextCallFrame: 'Next call frame',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/debuggerRegistrations', UIStrings);
/**
 * Delays the translation until a title is read, so registering does not look up any text.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

const loadScopePane = async () => (await import('./panes/ScopeChainSidebarPane.ts')).ScopeChainSidebarPane.instance();
/**
 * Shared by the view and the listener for pauses, so both end up with one BreakpointsView and one
 * controller.
 */
const loadBreakpointsView = async () => (await import('./breakpoints/BreakpointsView.ts')).BreakpointsView.instance();

export function registerDebugger(): void {
  registerPanes();
  registerActions();
  registerProvider({
    // The editor frame is given by name through panelFlavor, which spares this module an import of
    // its class. The lookup happens when contextTypes is called, not at registration.
    contextTypes: () => [UISourceCode, UILocation, RemoteObject, NetworkRequest, ...panelFlavor('UISourceCodeFrame')()],
    loadProvider: async () => new (await import('./menuItems.ts')).SourcesMenuProvider(),
  });
  registerProvider({
    contextTypes: () => [ObjectPropertyTreeElement, ...panelFlavor('UISourceCodeFrame')()],
    loadProvider: async () => new (await import('./menuItems.ts')).WatchMenuProvider(),
  });
  registerRevealer({
    contextTypes: () => [BreakpointLocation],
    destination: RevealerDestination.SOURCES_PANEL,
    loadRevealer: async () => {
      await loadPanelModule();
      return new (await import('./BreakpointLocationRevealer.ts')).BreakpointLocationRevealer();
    },
  });
}

/** These views have no location, because the panel places them itself. */
function registerPanes(): void {
  const persistence = 'permanent';
  registerViewExtension({
    id: 'sources.threads',
    title: i18nLazyString(UIStrings.threads),
    commandPrompt: i18nLazyString(UIStrings.showThreads),
    persistence,
    // Creates a new pane on each load, unlike the scope, watch and breakpoints views, which return
    // a singleton.
    loadView: async () => new (await import('./panes/ThreadsSidebarPane.ts')).ThreadsSidebarPane(),
  });
  registerViewExtension({
    id: 'sources.scope-chain',
    title: i18nLazyString(UIStrings.scope),
    commandPrompt: i18nLazyString(UIStrings.showScope),
    persistence,
    loadView: loadScopePane,
  });
  registerViewExtension({
    id: 'sources.watch',
    title: i18nLazyString(UIStrings.watch),
    commandPrompt: i18nLazyString(UIStrings.showWatch),
    persistence,
    hasToolbar: true,
    loadView: async () =>
      (await import('./panes/WatchExpressionsSidebarPane.ts')).WatchExpressionsSidebarPane.instance(),
  });
  registerViewExtension({
    id: 'sources.js-breakpoints',
    title: i18nLazyString(UIStrings.breakpoints),
    commandPrompt: i18nLazyString(UIStrings.showBreakpoints),
    persistence,
    // The component is a plain element, so its legacy wrapper is what serves as the view. It is
    // present because BreakpointsView.instance() creates the component through legacyWrapper.
    loadView: async () => (await loadBreakpointsView()).wrapper!,
  });

  registerListener({
    contextTypes: () => [DebuggerPausedDetails],
    // Loading the listener also creates the view, even if the pane has not been opened.
    loadListener: async () => (await loadBreakpointsView()).controller,
  });
  registerListener({
    contextTypes: () => [DebuggerPausedDetails],
    // The call stack pane is registered here as a listener only, with no view beside it.
    loadListener: async () => (await import('./panes/CallStackSidebarPane.ts')).CallStackSidebarPane.instance(),
  });
  // Uses the same loader as the scope view, so the pane that is shown is also the one that hears
  // of a new call frame.
  registerListener({contextTypes: () => [CallFrame], loadListener: loadScopePane});
}

function add(actionId: string, title: string, bindings: KeyBinding[], more?: Partial<ActionRegistration>): void {
  // The extra fields are spread last and so win over the ones before them. The toggles rely on
  // this to drop the plain title.
  registerActionExtension({actionId, category: 'DEBUGGER', title: i18nLazyString(title), bindings, ...more});
}

/** The title of a toggle says what a click would do. */
function toggle(turnOn: string, turnOff: string, iconClass: string, toggledIconClass: string) {
  // The first title belongs to the value true. For pausing, true goes with "Pause script
  // execution" and false with "Resume script execution".
  const options = [
    {value: true, title: i18nLazyString(turnOn)},
    {value: false, title: i18nLazyString(turnOff)},
  ];
  // The undefined title is deliberate: spread over the registration in add, it replaces the title
  // given there, and the titles in the options remain.
  return {title: undefined, toggleable: true, options, iconClass, toggledIconClass};
}

function registerActions(): void {
  // A function and not a promise, so the import starts when an action first needs its delegate.
  const load = () => import('./debuggerActions.ts');
  const loadActionDelegate = async () => new (await load()).ActionDelegate();
  // These three bundles pair the shared delegate with the context an action needs: a paused
  // program, the Sources view, or a script editor.
  const whilePaused = {contextTypes: () => [DebuggerPausedDetails], loadActionDelegate};
  const inView = {contextTypes: panelFlavor('SourcesView'), loadActionDelegate};
  const inEditor = {contextTypes: panelFlavor('UISourceCodeFrame'), loadActionDelegate};
  const key = (shortcut: string, keybindSets?: string[]) => ({shortcut, keybindSets});

  // The entries from command are spread because it returns a list, while key makes a single
  // binding.
  const pauseKeys = [key('F8', DEFAULT_SET), ...command('\\'), key('F5', EDITOR_SET), key('Shift+F5', EDITOR_SET)];
  add('debugger.toggle-pause', UIStrings.pauseScriptExecution, pauseKeys, {
    ...toggle(UIStrings.pauseScriptExecution, UIStrings.resumeScriptExecution, 'pause', 'resume'),
    // Adds the forwarded shortcut and the paused state to the view's class, so the action does not
    // depend on the view alone. If the panel's list is empty, flatMap yields an empty list too,
    // without the other two.
    contextTypes: () => inView.contextTypes().flatMap(view => [view, ForwardedShortcut, DebuggerPausedDetails]),
    loadActionDelegate: async () => new (await load()).RevealingActionDelegate(),
  });
  for (const [name, title, keys] of [
    ['step-over', UIStrings.stepOver, [key('F10', BOTH_SETS), ...command("'")]],
    ['step-into', UIStrings.stepInto, [key('F11', BOTH_SETS), ...command(';')]],
    ['step', UIStrings.step, [key('F9', DEFAULT_SET)]],
    ['step-out', UIStrings.stepOut, [key('Shift+F11', BOTH_SETS), ...command('Shift+;')]],
  ] as const) {
    // The name serves as the end of the action id and as the icon class, so renaming one of these
    // actions changes its icon as well. The keys are copied because "as const" makes the arrays
    // read-only, which the parameter does not accept.
    add(`debugger.${name}`, title, [...keys], {...whilePaused, iconClass: name});
  }
  add('debugger.run-snippet', UIStrings.runSnippet, command('Enter'), {...inView, iconClass: 'play'});
  const {deactivateBreakpoints, activateBreakpoints} = UIStrings;
  add('debugger.toggle-breakpoints-active', deactivateBreakpoints, command('F8'), {
    ...inView,
    ...toggle(deactivateBreakpoints, activateBreakpoints, 'breakpoint-crossed', 'breakpoint-crossed-filled'),
  });
  // Needs an editor in the context, since the delegate reads the selected text from it.
  add('sources.add-to-watch', UIStrings.addSelectedTextToWatches, command('Shift+A'), inEditor);
  add('debugger.evaluate-selection', UIStrings.evaluateSelectedTextInConsole, command('Shift+E'), inEditor);

  // The editor of a script listens for these keys itself.
  add('debugger.toggle-breakpoint', UIStrings.toggleBreakpoint, [...command('b', DEFAULT_SET), key('F9', EDITOR_SET)]);
  // BreakpointCommands repeats the ids of these three actions in its shortcut listener, so they
  // must be changed in both places. They have no delegate here.
  add('debugger.toggle-breakpoint-enabled', UIStrings.toggleBreakpointEnabled, command('Shift+b'));
  add('debugger.breakpoint-input-window', UIStrings.toggleBreakpointInputWindow, command('Alt+b'));

  add('debugger.previous-call-frame', UIStrings.previousCallFrame, [key('Ctrl+,')], whilePaused);
  add('debugger.next-call-frame', UIStrings.nextCallFrame, [key('Ctrl+.')], whilePaused);
}
