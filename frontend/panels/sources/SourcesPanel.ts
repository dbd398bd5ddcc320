/*
 * Builds the Sources panel from two nested splits: the outer one holds the debugger sidebar and an
 * inner one, which holds the navigator and the editors. A single sources view is shared with the
 * drawer's quick view: showing the panel takes it in, and hiding the panel gives it back if the
 * quick view is open. The context flavor of the quick view tells which case applies, and toolbars
 * and focus follow from it. Selected files become a context flavor and, if the setting says so,
 * are selected in the navigator.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {conditions} from '#core/root/Runtime.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {ExtensionBridge} from '#panels/extensions/forward/ExtensionBridge.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {RevealPosition} from '#ui/legacy/components/source_frame/SourceFrame.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {DropTarget, Type} from '#ui/legacy/overlays/DropTarget.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import type {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import type {ViewLocation, ViewLocationResolver} from '#ui/legacy/views/ViewLocation.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {DebuggerSidebar} from './DebuggerSidebar.ts';
import {DebuggerControls} from './debugger/DebuggerControls.ts';
import {SourcesView} from './editor/SourcesView.ts';
import {UISourceCodeFrame} from './editor/UISourceCodeFrame.ts';
import {NavigatorSidebar} from './navigator/NavigatorSidebar.ts';
import {QuickSourceView} from './QuickSourceView.ts';

const UIStrings = {
  dropWorkspaceFolderHere: 'Drop a workspace folder here',
  showNavigator: 'Show navigator',
  hideNavigator: 'Hide navigator',
  navigatorShown: 'Navigator sidebar shown',
  navigatorHidden: 'Navigator sidebar hidden',
  showDebugger: 'Show debugger',
  hideDebugger: 'Hide debugger',
  debuggerShown: 'Debugger sidebar shown',
  debuggerHidden: 'Debugger sidebar hidden',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/SourcesPanel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const SIDEBAR_SIZE = 225;
const SIDEBAR_LOCATIONS = ['sources.sidebar-top', 'sources.sidebar-bottom', 'sources.sidebar-tabs'];

/** The flavors that actions and menus of the panel depend on. */
export const flavorTypes = {SourcesView, UISourceCodeFrame};

let instance: SourcesPanel | undefined;

/** Files on the left, their editors in the middle, the debugger on the right or below. A context flavor while shown. */
export class SourcesPanel extends Panel implements ViewLocationResolver {
  /**
   * Receives the panel before the splits and the sources view below are created, as fields are set
   * in order.
   */
  readonly debuggerControls = new DebuggerControls(this);
  readonly debuggerSidebar: DebuggerSidebar;
  /** Shows and hides the debugger sidebar. */
  readonly debuggerSidebarButton: ToolbarButton;

  readonly #outerSplit = new SplitWidget(true, true, 'sources-panel-split-view-state', SIDEBAR_SIZE);
  readonly #editorSplit = new SplitWidget(true, false, 'sources-panel-navigator-split-view-state', SIDEBAR_SIZE);
  readonly #navigator = new NavigatorSidebar(() => this.#revealNavigatorSidebar());
  readonly #navigatorButton: ToolbarButton;
  readonly #sourcesView = new SourcesView();

  private constructor() {
    super('sources');
    // Set before the parts below are built, so that code which asks for the panel meanwhile gets
    // this one and doesn't start a second.
    instance = this;
    if (conditions.notSourcesHideAddFolder()) {
      new DropTarget(this.element, [Type.Folder], i18nString(UIStrings.dropWorkspaceFolderHere), handleDrop);
    }
    this.#outerSplit.enableShowModeSaving();
    this.#outerSplit.show(this.element);
    this.#editorSplit.enableShowModeSaving();
    this.#outerSplit.setMainWidget(this.#editorSplit);
    this.#editorSplit.setSidebarWidget(this.#navigator.widget);
    this.#editorSplit.setMainWidget(this.#sourcesView);
    this.#sourcesView.addEventListener('EditorSelected', ({data}) => this.#onEditorSelected(data));

    // Both buttons must exist before `updatePosition` runs below, because it calls back
    // `updateResizerAndSidebarButtons`, which puts them in the toolbars.
    this.#navigatorButton = this.#editorSplit.createShowHideSidebarButton(
      i18nString(UIStrings.showNavigator),
      i18nString(UIStrings.hideNavigator),
      i18nString(UIStrings.navigatorShown),
      i18nString(UIStrings.navigatorHidden),
      'navigator',
    );
    this.debuggerSidebarButton = this.#outerSplit.createShowHideSidebarButton(
      i18nString(UIStrings.showDebugger),
      i18nString(UIStrings.hideDebugger),
      i18nString(UIStrings.debuggerShown),
      i18nString(UIStrings.debuggerHidden),
      'debugger',
    );

    this.debuggerSidebar = new DebuggerSidebar(this, this.#outerSplit, this.debuggerControls.sidebarContent());
    moduleSetting('sidebar-position').addChangeListener(() => this.debuggerSidebar.updatePosition());
    this.debuggerSidebar.updatePosition();
    ExtensionBridge.instance().observeSidebarPanes('sources', pane => this.debuggerSidebar.addExtensionPane(pane));
    TargetManager.instance().observeTargets({
      targetAdded: () => this.debuggerSidebar.showThreadsIfNeeded(),
      targetRemoved() {},
    });

    // A file that was current before the listener was added sent no event to it, so it is handled
    // here.
    const restoredFile = this.#sourcesView.currentUISourceCode();
    if (restoredFile) {
      this.#onEditorSelected(restoredFile);
    }
    this.debuggerControls.start();
  }

  static instance({forceNew = false} = {}): SourcesPanel {
    return instance && !forceNew ? instance : new SourcesPanel();
  }

  sourcesView(): SourcesView {
    return this.#sourcesView;
  }

  override searchableView(): SearchableView {
    return this.#sourcesView.searchableView();
  }

  resolveLocation(name: string): ViewLocation | null {
    // All three sidebar names lead to the stack, which is null until the first arrangement; any
    // other name goes to the navigator.
    return SIDEBAR_LOCATIONS.includes(name) ? this.debuggerSidebar.stack() : this.#navigator.location(name);
  }

  // ---- Showing files

  /**
   * With `omitFocus` the file is opened only if the editor area is on the screen already. Completes when the file has the
   * focus.
   */
  async showUISourceCode(uiSourceCode: UISourceCode, location?: RevealPosition, omitFocus?: boolean): Promise<void> {
    // An open quick view counts as on the screen, so the panel isn't opened for it. With no quick
    // view and a hidden panel this is true, and `omitFocus` then ends the call with nothing shown.
    const opensPanel = !quickSourceView() && !this.isShowing();
    if (opensPanel && omitFocus) {
      return;
    }
    // Not awaited here, so that the file is chosen while the panel is still opening.
    const opened = opensPanel ? this.setAsCurrentPanel() : undefined;
    this.#sourcesView.showSourceLocation(uiSourceCode, location, omitFocus);
    if (opened) {
      // The editor can take the focus only once it shows.
      await opened;
      this.#sourcesView.visibleView()?.focus();
    }
  }

  showUILocation({uiSourceCode, lineNumber, columnNumber}: UILocation, omitFocus?: boolean): Promise<void> {
    return this.showUISourceCode(uiSourceCode, {lineNumber, columnNumber}, omitFocus);
  }

  async setAsCurrentPanel(omitFocus?: boolean): Promise<void> {
    if (!this.isShowing()) {
      await ViewManager.instance().showView('sources', false, omitFocus);
    }
  }

  /** False when another panel is locked, so that Sources can't be shown. */
  ensureSourcesViewVisible(): boolean {
    if (quickSourceView()) {
      return true;
    }
    if (!InspectorView.instance().canSelectPanel('sources')) {
      return false;
    }
    // The result tells that the panel can be shown, not that it is showing already: its opening
    // isn't awaited.
    void this.setAsCurrentPanel();
    return true;
  }

  /** With `skipReveal` the file is selected, but a hidden navigator stays hidden and the focus stays where it is. */
  async revealInNavigator(uiSourceCode: UISourceCode, skipReveal?: boolean): Promise<void> {
    // If no navigator comes back for the file, neither the sidebar nor the focus changes.
    const navigator = await this.#navigator.select(uiSourceCode, !skipReveal);
    if (navigator && !skipReveal) {
      this.#editorSplit.showBoth(true);
      navigator.focus();
    }
  }

  #onEditorSelected(uiSourceCode: UISourceCode): void {
    Context.instance().setFlavor(UISourceCode, uiSourceCode);
    // Passing true for `skipReveal` keeps the focus in the editor when another file is selected.
    if (this.#editorSplit.mainWidget() && moduleSetting<boolean>('auto-reveal-in-navigator').get()) {
      void this.revealInNavigator(uiSourceCode, true);
    }
  }

  // ---- Layout

  toggleNavigatorSidebar(): void {
    this.#editorSplit.toggleSidebar();
  }

  toggleDebuggerSidebar(): void {
    this.#outerSplit.toggleSidebar();
  }

  #revealNavigatorSidebar(): void {
    void this.setAsCurrentPanel();
    this.#editorSplit.showBoth(true);
  }

  /**
   * Does nothing when the user has set that a pause doesn't open the panel. False when it stays hidden because the user is
   * typing in another one.
   */
  async revealDebuggerSidebar(omitFocus?: boolean): Promise<boolean> {
    if (!moduleSetting<boolean>('auto-focus-on-debugger-paused-enabled').get()) {
      return true;
    }
    // Started before the sidebar is opened but awaited after, so the sidebar is laid out without
    // waiting for the panel. `isShowing` is read last, because only then is it known whether the
    // panel came up.
    const completion = this.setAsCurrentPanel(omitFocus);
    this.#outerSplit.showBoth(true);
    await completion;
    return this.#sourcesView.isShowing();
  }

  updateResizerAndSidebarButtons(): void {
    const view = this.#sourcesView;
    // Emptying all three toolbars first lets a button move from one to another, and leaves none
    // while the view is in the drawer.
    for (const toolbar of [view.leftToolbar(), view.rightToolbar(), view.bottomToolbar()]) {
      toolbar.removeToolbarItems();
    }
    // With a minimized drawer the panel holds the editors, so only an open drawer counts. Callers
    // therefore have to set the drawer's state before they call this method.
    const isInDrawer = Boolean(quickSourceView()) && !InspectorView.instance().isDrawerMinimized();
    const isSidebarBelow = !this.#outerSplit.isVertical();
    // The toolbar resizes the split only if the sidebar is below and the view isn't in the drawer.
    // With a sidebar below and no quick view, for instance, the toolbar becomes a resizer and the
    // debugger button goes to the bottom toolbar.
    this.#outerSplit.toggleResizer(view.toolbarContainerElement(), isSidebarBelow && !isInDrawer);
    if (!isInDrawer) {
      view.leftToolbar().appendToolbarItem(this.#navigatorButton);
      (isSidebarBelow ? view.bottomToolbar() : view.rightToolbar()).appendToolbarItem(this.debuggerSidebarButton);
    }
  }

  override wasShown(): void {
    Context.instance().setFlavor(SourcesPanel, this);
    super.wasShown();
    if (quickSourceView()) {
      InspectorView.instance().setDrawerMinimized(true);
      this.updateResizerAndSidebarButtons();
    }
    // Takes the view back from the quick view, which may have held it while the panel was hidden.
    this.#editorSplit.setMainWidget(this.#sourcesView);
    // The window may have changed its width while the panel was hidden, so the sidebar's side is
    // checked again.
    this.onResize();
  }

  override willHide(): void {
    super.willHide();
    Context.instance().setFlavor(SourcesPanel, null);
    const quickView = quickSourceView();
    if (quickView) {
      // The view moves first and the drawer opens next; the toolbars come last because they depend
      // on the drawer's state.
      quickView.showViewInWrapper();
      InspectorView.instance().setDrawerMinimized(false);
      this.updateResizerAndSidebarButtons();
    }
  }

  override onResize(): void {
    // The width matters only for `auto`. The check waits for the next frame, so that the sidebar
    // isn't rebuilt in the middle of a resize.
    if (moduleSetting<string>('sidebar-position').get() === 'auto') {
      requestAnimationFrame(() => this.debuggerSidebar.updatePosition());
    }
  }

  createQuickSourceView(): QuickSourceView {
    return new QuickSourceView(this);
  }
}

function quickSourceView(): QuickSourceView | null {
  return Context.instance().flavor(QuickSourceView);
}

function handleDrop({items}: DataTransfer): void {
  // Only the first dropped item is used. An empty drop, or a plain file, does nothing.
  const entry = items[0]?.webkitGetAsEntry();
  if (entry?.isDirectory) {
    InspectorFrontendHostInstance.upgradeDraggedFileSystemPermissions(entry.filesystem);
    userMetrics.actionTaken(Action.WorkspaceDropFolder);
    void ViewManager.instance().showView('navigator-files');
  }
}

/** The actions on the panel's sidebars. */
export class ActionDelegate implements ActionDelegateInterface {
  handleAction(_context: Context, actionId: string): boolean {
    const panel = SourcesPanel.instance();
    switch (actionId) {
      case 'sources.reveal-in-navigator-sidebar': {
        const file = panel.sourcesView().currentUISourceCode();
        if (file) {
          void panel.revealInNavigator(file);
        }
        // False without a current file, so the action counts as not handled.
        return file !== null;
      }
      case 'sources.toggle-navigator-sidebar':
        panel.toggleNavigatorSidebar();
        return true;
      case 'sources.toggle-debugger-sidebar':
        panel.toggleDebuggerSidebar();
        return true;
    }
    return false;
  }
}
