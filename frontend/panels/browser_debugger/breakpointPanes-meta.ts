/*
 * Registers the browser-only breakpoint panes, the action that refreshes the global listeners, a
 * context menu provider for DOM nodes and the listeners for debugger pauses. Nothing is registered
 * until registerBreakpointPanes() is called, and the pane modules are imported only when one of
 * the loaders runs. Titles are passed as lazy strings. The ids here must agree with those the
 * panes use themselves, such as sources.xhr-breakpoints, which the XHR pane passes to the view
 * manager to show itself.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {registerListener} from '#ui/legacy/actions/Context.ts';
import {registerProvider} from '#ui/legacy/menus/ContextMenu.ts';
import {isViewRegistered, registerViewExtension, type ViewRegistration} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  eventListenerBreakpoints: 'Event Listener Breakpoints',
  showEventListenerBreakpoints: 'Show Event Listener Breakpoints',
  cspViolationBreakpoints: 'CSP Violation Breakpoints',
  showCspViolationBreakpoints: 'Show CSP Violation Breakpoints',
  xhrfetchBreakpoints: 'XHR/fetch Breakpoints',
  showXhrfetchBreakpoints: 'Show XHR/fetch Breakpoints',
  domBreakpoints: 'DOM Breakpoints',
  showDomBreakpoints: 'Show DOM Breakpoints',
  globalListeners: 'Global Listeners',
  showGlobalListeners: 'Show Global Listeners',
  refreshGlobalListeners: 'Refresh global listeners',
} as const;
const str_ = i18n.registerUIStrings('panels/browser_debugger/breakpointPanes-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/**
 * The module once it has been loaded. It is kept in a variable because contextTypes below has to
 * answer synchronously and cannot await an import.
 */
let globalListeners: typeof import('./ObjectEventListenersSidebarPane.ts') | undefined;

async function loadGlobalListeners() {
  globalListeners ??= await import('./ObjectEventListenersSidebarPane.ts');
  return globalListeners;
}

const loadCategorized = () => import('./CategorizedBreakpointsSidebarPane.ts');
/**
 * Serves both as view loader and as pause listener loader. Going through instance() makes the
 * object that is told about a pause the same one that is on screen.
 */
const loadXHRPane = async () => (await import('./XHRBreakpointsSidebarPane.ts')).XHRBreakpointsSidebarPane.instance();
const loadDOMPane = async () => (await import('./DOMBreakpointsSidebarPane.ts')).DOMBreakpointsSidebarPane.instance();

/**
 * The registration is spread last, so a field in it replaces the default. The second DOM
 * breakpoints entry uses this to move from the Sources sidebar to the Elements sidebar.
 */
function registerPane(
  title: string,
  commandPrompt: string,
  registration: Omit<ViewRegistration, 'title' | 'commandPrompt'>,
): void {
  registerViewExtension({
    location: 'sources.sidebar-bottom',
    title: i18nLazyString(title),
    commandPrompt: i18nLazyString(commandPrompt),
    ...registration,
  });
}

/** Registers the panes for breakpoints that only a browser has. */
export function registerBreakpointPanes(): void {
  registerPane(UIStrings.eventListenerBreakpoints, UIStrings.showEventListenerBreakpoints, {
    id: 'sources.event-listener-breakpoints',
    order: 9,
    // This pane is constructed by the loader itself, unlike the XHR and DOM panes, which are
    // fetched through instance() because several registrations refer to them.
    loadView: async () => new (await loadCategorized()).EventListenerBreakpointsSidebarPane(),
  });
  registerPane(UIStrings.cspViolationBreakpoints, UIStrings.showCspViolationBreakpoints, {
    id: 'sources.csp-violation-breakpoints',
    order: 10,
    loadView: async () => new (await loadCategorized()).CSPViolationBreakpointsSidebarPane(),
  });
  registerPane(UIStrings.xhrfetchBreakpoints, UIStrings.showXhrfetchBreakpoints, {
    id: 'sources.xhr-breakpoints',
    order: 5,
    hasToolbar: true,
    loadView: loadXHRPane,
  });
  registerPane(UIStrings.domBreakpoints, UIStrings.showDomBreakpoints, {
    id: 'sources.dom-breakpoints',
    order: 7,
    loadView: loadDOMPane,
  });
  registerPane(UIStrings.globalListeners, UIStrings.showGlobalListeners, {
    id: 'sources.global-listeners',
    order: 8,
    hasToolbar: true,
    loadView: async () => new (await loadGlobalListeners()).ObjectEventListenersSidebarPane(),
  });
  // The same pane class and loader as above under a second id, so the two places need different
  // ids but no second loader.
  registerPane(UIStrings.domBreakpoints, UIStrings.showDomBreakpoints, {
    id: 'elements.dom-breakpoints',
    location: 'elements-sidebar',
    // Some pages have this module and no Elements panel.
    condition: () => isViewRegistered('elements'),
    order: 6,
    loadView: loadDOMPane,
  });

  registerActionExtension({
    actionId: 'browser-debugger.refresh-global-event-listeners',
    category: 'DEBUGGER',
    title: i18nLazyString(UIStrings.refreshGlobalListeners),
    iconClass: 'refresh',
    // Naming the class requires its module. Until a loader here has fetched it the list is empty,
    // and asking for the types does not start an import.
    contextTypes: () => (globalListeners ? [globalListeners.ObjectEventListenersSidebarPane] : []),
    loadActionDelegate: async () => new (await loadGlobalListeners()).ActionDelegate(),
  });
  registerProvider({
    contextTypes: () => [DOMNode],
    loadProvider: async () => new (await import('./DOMBreakpointsSidebarPane.ts')).ContextMenuProvider(),
  });
  // Both panes mark the breakpoint that was hit, so they are told when the paused details change,
  // even if their views have not been opened yet.
  for (const loadListener of [loadXHRPane, loadDOMPane]) {
    registerListener({contextTypes: () => [DebuggerPausedDetails], loadListener});
  }
}
