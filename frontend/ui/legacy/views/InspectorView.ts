/*
 * Builds the widget tree of the main window: a split holds the main tabs and, as its sidebar, the
 * drawer, and both tabbed panes come from locations that ViewManager creates. One instance is kept
 * in a module variable, and the action delegate reaches it through instance(). Requests to show or
 * move a view go through ViewManager, which finds the two areas by the location names that
 * resolveLocation() knows. Suspending the targets sets a lock that canSelectPanel() and the digit
 * shortcuts both read. Info bars share a row above the split, which is made when the first one is
 * attached.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance, isUnderTest} from '#core/host/InspectorFrontendHost.ts';
import {Events as HostEvents} from '#core/host/InspectorFrontendHostAPI.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {localeLanguagesMatch, RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {conditions, experiments, Runtime} from '#core/root/Runtime.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {WindowBoundsServiceImpl} from '#services/window_bounds/window_bounds.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';
import {reload} from '#ui/legacy/components/utils/Reload.ts';
import {reloadRequests} from '#ui/legacy/controls/SettingsUI.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import type {TabbedPaneTabDelegate} from '#ui/legacy/layout/TabbedPaneTab.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import {Infobar, type InfobarAction} from '#ui/legacy/overlays/Infobar.ts';
import {hasRegisteredActions} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import tabbedPaneStyles from './inspectorViewTabbedPane.css?inline';
import type {TabbedLocation} from './TabbedLocation.ts';
import type {View} from './View.ts';
import type {ViewLocation, ViewLocationResolver} from './ViewLocation.ts';
import {ViewManager} from './ViewManager.ts';

const UIStrings = {
  moreTools: 'More Tools',
  closeDrawer: 'Close drawer',
  panels: 'Panels',
  reloadDebuggedTab: 'Reload page',
  reloadRorezuvu: 'Reload RorEzuvu',
  moveToTop: 'Move to top',
  moveToBottom: 'Move to bottom',
  rorezuvuLanguageMissmatch: 'RorEzuvu is now available in {PH1}',
  setToBrowserLanguage: "Always match Vavezo's language",
  setToSpecificLanguage: 'Switch RorEzuvu to {PH1}',
  mainToolbar: 'Main toolbar',
  drawer: 'Tool drawer',
  drawerShown: 'Drawer shown',
  drawerHidden: 'Drawer hidden',
  selectOverrideFolder: 'Select a folder to store override files in',
  selectFolder: 'Select folder',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/InspectorView', UIStrings);
/**
 * Binds the string table, so that callers pass only a string and its placeholder values.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The keys that the visual log tracks on both tab headers, separated by bars.
 */
const HEADER_KEYS = 'ArrowUp|ArrowLeft|ArrowDown|ArrowRight|Enter|Space';

/**
 * Null until the first call of instance() and again after removeInstance().
 */
let inspectorView: InspectorView | null = null;

/**
 * The content of the main window: the panels as tabs, below them the drawer with its tools, above both the info bars.
 */
export class InspectorView extends VBox implements ViewLocationResolver {
  readonly tabbedPane: TabbedPane;
  readonly drawerTabbedPane: TabbedPane;
  readonly #drawerSplit: SplitWidget;
  /**
   * One delegate serves both panes. It keeps no state, and the tab id tells it which view is
   * meant.
   */
  readonly #tabDelegate = new InspectorViewTabDelegate();
  readonly #drawerLocation: TabbedLocation;
  readonly #mainLocation: TabbedLocation;
  /**
   * Created by attachInfobar() on first use, so a window without info bars has no empty row.
   */
  #infobarRow: HTMLElement | null = null;
  /**
   * Shared by the two kinds of reload warning, so at most one of them is up. The close callback of
   * the bar clears it.
   */
  #reloadRequiredInfobar?: Infobar;
  #selectOverrideFolderInfobar?: Infobar;
  /**
   * True while all targets are suspended. Set only by onSuspendStateChanged().
   */
  #currentPanelLocked = false;
  /**
   * The element that had the focus when the drawer opened. It is used once, on closing, and then
   * dropped.
   */
  #focusBeforeDrawer: HTMLElement | null = null;
  /**
   * Null until setOwnerSplit() is called, so minimize() and restore() do nothing before that.
   */
  #ownerSplit: SplitWidget | null = null;

  private constructor() {
    super();
    // A closure rather than a value, because the owner split is set only after construction. Each
    // call reads the current one and gives undefined while there is none.
    Dialog.setInspectedPageSide(() => this.#ownerSplit?.mainWidget()?.element);
    reloadRequests.addEventListener('ReloadNeeded', ({data}) => this.displayReloadRequiredWarning(data));
    this.setMinimumSize(250, 72);

    // The drawer is the sidebar of this split and the main pane its main widget. The string is the
    // key under which the state of the split is kept.
    this.#drawerSplit = new SplitWidget(false, true, 'inspector.drawer-split-view-state', 200, 200);
    // The drawer starts out hidden. Saving of the show mode is switched on only after this, so
    // keep the two calls in this order.
    this.#drawerSplit.hideSidebar();
    this.#drawerSplit.enableShowModeSaving();
    this.#drawerSplit.show(this.element);
    // Dialogs and menus, including the settings, don't cover the info bars.
    GlassPane.setContainer(this.#drawerSplit.element);
    // The split also moves or shrinks when an info bar comes or goes above it, with no change to
    // the window itself. Overlays placed relative to it have to be told.
    new ResizeObserver(() => GlassPane.containerMoved(this.#drawerSplit.element)).observe(this.#drawerSplit.element);

    // The callback reveals the drawer for a particular view, hence the target flag and no change
    // of focus. showDrawer() reads drawerTabbedPane, which is assigned just below, so nothing may
    // reveal the drawer before that.
    this.#drawerLocation = ViewManager.instance().createTabbedLocation(
      () => this.showDrawer({focus: false, hasTargetDrawer: true}),
      'drawer-view',
      true,
      true,
    );
    this.drawerTabbedPane = this.#drawerLocation.tabbedPane();
    this.#setUpDrawer();

    this.#mainLocation = ViewManager.instance().createTabbedLocation(
      () => InspectorFrontendHostInstance.bringToFront(),
      'panel',
      true,
      true,
      Runtime.queryParam('panel'),
    );
    this.tabbedPane = this.#mainLocation.tabbedPane();
    this.#setUpMainPane();

    // The host can ask for a panel by name. Nothing here waits for the result, so the promise is
    // dropped on purpose.
    InspectorFrontendHostInstance.events.addEventListener(HostEvents.ShowPanel, ({data}) => {
      void this.showPanel(data);
    });
    // Runs last, yet its info bar still lands above the split, because attachInfobar() puts the
    // row in as the first child.
    this.#offerLanguage();
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): InspectorView {
    // With forceNew a new view takes the place of the old one, and WindowBoundsServiceImpl is
    // pointed at the new element in the same step, so that the two stay in agreement.
    if (!inspectorView || forceNew) {
      inspectorView = new InspectorView();
      WindowBoundsServiceImpl.instance().mainElement = inspectorView.element;
    }
    return inspectorView;
  }

  static maybeGetInspectorViewInstance(): InspectorView | null {
    // Unlike instance(), this never creates the view, so callers must be ready for null.
    return inspectorView;
  }

  static removeInstance(): void {
    inspectorView = null;
    WindowBoundsServiceImpl.instance().mainElement = null;
  }

  #setUpDrawer(): void {
    const pane = this.drawerTabbedPane;
    this.#drawerLocation.enableMoreTabsButton().setTitle(i18nString(UIStrings.moreTools));
    pane.setMinimumSize(0, 27);
    pane.element.classList.add('drawer-tabbed-pane');
    pane.element.setAttribute('jslog', `${VisualLogging.drawer()}`);

    const closeButton = new ToolbarButton(i18nString(UIStrings.closeDrawer), 'cross');
    closeButton.element.setAttribute('jslog', `${VisualLogging.close().track({click: true})}`);
    closeButton.addEventListener('Click', () => this.closeDrawer());

    // Must come after enableShowModeSaving(). If the split shows the drawer at this point, its
    // selected tab counts as shown at launch; in the mode OnlyMain it does not.
    this.#recordShownTabs(pane, 'drawer', this.#drawerSplit.showMode() !== 'OnlyMain');
    pane.setTabDelegate(this.#tabDelegate);
    ARIAUtils.markAsComplementary(pane.element);
    ARIAUtils.setLabel(pane.element, i18nString(UIStrings.drawer));
    // The tab strip of the drawer doubles as the handle for dragging its height.
    this.#drawerSplit.installResizer(pane.headerElement());
    this.#drawerSplit.setSidebarWidget(pane);
    pane.rightToolbar().appendToolbarItem(closeButton);
    this.#annotateHeader(pane, 'drawer');
  }

  #setUpMainPane(): void {
    const pane = this.tabbedPane;
    pane.element.classList.add('main-tabbed-pane');
    pane.registerRequiredCSS(tabbedPaneStyles);
    // Room for the buttons that come first, so that the tabs don't move when these appear.
    pane.leftToolbar().style.minWidth = conditions.canDock() ? '69px' : '41px';
    // A first guess from the registered actions alone, so that an unused toolbar takes no room
    // while the items load. createToolbars() checks again once it knows which items have really
    // come.
    pane.leftToolbar().classList.toggle('hidden', !hasRegisteredActions('main-toolbar-left'));
    this.#recordShownTabs(pane, 'main', true);
    pane.setAccessibleName(i18nString(UIStrings.panels));
    pane.setTabDelegate(this.#tabDelegate);
    ARIAUtils.markAsNavigation(pane.headerElement());
    ARIAUtils.setLabel(pane.headerElement(), i18nString(UIStrings.mainToolbar));
    this.#annotateHeader(pane, 'main');
    userMetrics.setLaunchPanel(pane.selectedTabId);
    // Set before the pane is handed to the split below, so that it is in force by the time the
    // pane is first shown. Under test no tab then opens by itself.
    if (isUnderTest()) {
      pane.setAutoSelectFirstItemOnShow(false);
    }
    this.#drawerSplit.setMainWidget(pane);
  }

  #annotateHeader(pane: TabbedPane, context: string): void {
    // Both headers log the same gestures and differ only in the context, 'main' or 'drawer'.
    const jslog = VisualLogging.toolbar(context).track({drag: true, keydown: HEADER_KEYS});
    pane.headerElement().setAttribute('jslog', `${jslog}`);
  }

  #recordShownTabs(pane: TabbedPane, location: 'main' | 'drawer', isShown: boolean): void {
    // Each tab is counted twice: once by itself and once together with the area that it is in.
    const record = (tabId: string, isLaunching?: boolean) => {
      userMetrics.panelShown(tabId, isLaunching);
      userMetrics.panelShownInLocation(tabId, location);
    };
    pane.addEventListener('TabSelected', ({data}) => record(data.tabId));
    // A tab selected before the listener was added sends no event to it, so it is recorded here,
    // marked as part of the launch. With no tab selected there is nothing to record.
    if (isShown && pane.selectedTabId) {
      record(pane.selectedTabId, true);
    }
  }

  // Hooks

  override wasShown(): void {
    // Listens on the whole document, so the shortcuts work wherever the focus is inside the
    // window.
    this.element.ownerDocument.addEventListener('keydown', this.#onKeyDown);
  }

  override willHide(): void {
    // Removal works only with the very function that was added. #onKeyDown is an arrow function in
    // a field, so both calls see the same one, already bound to this view.
    this.element.ownerDocument.removeEventListener('keydown', this.#onKeyDown);
  }

  override onResize(): void {
    GlassPane.containerMoved(this.element);
  }

  /** Prefers the Console's prompt if it is in the drawer. An app runs nothing from it, so there the panel comes first. */
  override focus(): void {
    // Three things must hold: the drawer is on the screen, its selected tab is the Console's view,
    // and the main pane is not itself on the Console. In the last case the main pane has the
    // prompt and gets the focus.
    const isPromptInDrawer =
      this.drawerVisible() &&
      this.drawerTabbedPane.selectedTabId === 'console-view' &&
      this.tabbedPane.selectedTabId !== 'console';
    const isApp = experiments.isEnabled('react-native-specific-ui');
    (isPromptInDrawer && !isApp ? this.drawerTabbedPane : this.tabbedPane).focus();
  }

  // Panels

  resolveLocation(locationName: string): ViewLocation | null {
    switch (locationName) {
      case 'drawer-view':
        return this.#drawerLocation;
      case 'panel':
        return this.#mainLocation;
      // Null tells the caller that the name belongs to neither of the two areas here.
      default:
        return null;
    }
  }

  async createToolbars(): Promise<void> {
    const left = this.tabbedPane.leftToolbar();
    await left.appendItemsAtLocation('main-toolbar-left');
    // Can be judged only after the await, since registered actions need not yield an item.
    if (left.empty()) {
      // The tabs begin at the edge.
      left.classList.add('hidden');
    }
    await this.tabbedPane.rightToolbar().appendItemsAtLocation('main-toolbar-right');
    // Both toolbars share the header with the tabs, so the tabs are laid out again once the two
    // have their final items.
    this.toolbarItemResized();
  }

  addPanel(view: View): void {
    this.#mainLocation.appendView(view);
  }

  hasPanel(panelName: string): boolean {
    return this.tabbedPane.hasTab(panelName);
  }

  async panel(panelName: string): Promise<Widget> {
    // Waits for the widget of the view and selects no tab. currentPanelDeprecated() is the one
    // that settles for what is already loaded.
    return await ViewManager.instance().view(panelName).widget();
  }

  async showPanel(panelName: string): Promise<void> {
    await ViewManager.instance().showView(panelName);
  }

  canSelectPanel(panelName: string): boolean {
    // While locked, only the tab that is already selected passes. With 'sources' selected,
    // canSelectPanel('sources') is true and canSelectPanel('network') is false.
    return !this.#currentPanelLocked || this.tabbedPane.selectedTabId === panelName;
  }

  /** While all targets are suspended, the user stays on the panel that suspended them. */
  onSuspendStateChanged(allTargetsSuspended: boolean): void {
    // The flag stops the digit shortcuts and answers canSelectPanel(). The pane needs a lock of
    // its own for clicks on its tabs, and both toolbars are disabled along with it.
    this.#currentPanelLocked = allTargetsSuspended;
    this.tabbedPane.setCurrentTabLocked(allTargetsSuspended);
    this.tabbedPane.leftToolbar().setEnabled(!allTargetsSuspended);
    this.tabbedPane.rightToolbar().setEnabled(!allTargetsSuspended);
  }

  /** The widget of the selected main tab, if it is loaded. */
  currentPanelDeprecated(): Widget | null {
    const id = this.tabbedPane.selectedTabId;
    return id ? ViewManager.instance().materializedWidget(id) : null;
  }

  /**
   * Sets the whole list of warnings for a tab, in whichever area it is. An empty list leaves the
   * icon null, which takes an earlier one away, and a tab found in neither pane is ignored.
   */
  setPanelWarnings(tabId: string, warnings: readonly string[]): void {
    let icon: Icon | null = null;
    if (warnings.length) {
      icon = Icon.create('warning-filled', 'warning');
      // A single warning is shown as it is. Several become one line each with a dot in front, so
      // 'a' and 'b' give '· a' and '· b'.
      Tooltip.install(icon, warnings.length === 1 ? warnings[0] : warnings.map(text => `· ${text}`).join('\n'));
    }
    this.getTabbedPaneForTabId(tabId)?.setTrailingTabIcon(tabId, icon);
  }

  getTabbedPaneForTabId(tabId: string): TabbedPane | null {
    // The main pane is asked first, so it wins if both panes have a tab with this id.
    return [this.tabbedPane, this.drawerTabbedPane].find(pane => pane.hasTab(tabId)) ?? null;
  }

  // The drawer

  /** With a target, the drawer opens on that view; without, on the tab that was open last. */
  showDrawer({focus, hasTargetDrawer}: {focus: boolean; hasTargetDrawer: boolean}): void {
    // An open drawer is left as it is: no second announcement, no event, and the focus stays put
    // even if the caller asked for it.
    if (this.drawerVisible()) {
      return;
    }
    // Has to precede showBoth(). With a target on its way, selecting the first tab on show would
    // load a view that nobody asked for.
    this.drawerTabbedPane.setAutoSelectFirstItemOnShow(!hasTargetDrawer);
    this.#drawerSplit.showBoth();
    // Read before the drawer takes the focus below, as #focusMainPane() needs the element from
    // outside. The deep lookup goes into shadow roots, where document.activeElement would give
    // only the host.
    this.#focusBeforeDrawer = deepActiveElement(this.element.ownerDocument) as HTMLElement | null;
    if (focus) {
      this.drawerTabbedPane.focus();
    }
    this.#emitDrawerChangeEvent(true);
    ARIAUtils.alert(i18nString(UIStrings.drawerShown));
  }

  /** False while the drawer is closing, so that a caller can open it again. */
  drawerVisible(): boolean {
    return this.#drawerSplit.sidebarIsShowing() && this.drawerTabbedPane.isShowing();
  }

  /** False in profiling builds of apps, which support none of the tools. */
  hasDrawerTabs(): boolean {
    return this.drawerTabbedPane.tabIds().length > 0;
  }

  /** For a view that needs room. A drawer that the user has resized keeps its height. */
  setDefaultDrawerHeight(height: number): void {
    this.#drawerSplit.setDefaultSidebarHeight(height);
  }

  closeDrawer(): void {
    if (!this.drawerVisible()) {
      return;
    }
    // The focus moves while the drawer is still on the screen. Once it is hidden, the check for
    // focus inside it could no longer tell that there was something to move.
    this.#focusMainPane();
    this.#drawerSplit.hideSidebar(true);
    this.#emitDrawerChangeEvent(false);
    ARIAUtils.alert(i18nString(UIStrings.drawerHidden));
  }

  /** Takes the focus out of the drawer, to where it was before if that is still there. */
  #focusMainPane(): void {
    const {tabbedPane} = this;
    // Three attempts, each made only if the drawer still has the focus. If the remembered element
    // has left the page, its focus() does nothing, so the main pane is tried, and after that the
    // header of its selected tab. If the focus was outside the drawer to begin with, none of them
    // runs.
    for (const focus of [
      () => this.#focusBeforeDrawer?.focus(),
      () => tabbedPane.focus(),
      () => tabbedPane.focusSelectedTabHeader(),
    ]) {
      if (this.drawerTabbedPane.hasFocus()) {
        focus();
      }
    }
    // Otherwise the view would hold on to an element that may long have been removed. The next
    // showDrawer() sets it anew.
    this.#focusBeforeDrawer = null;
  }

  #emitDrawerChangeEvent(isDrawerOpen: boolean): void {
    // Sent on the body, so that code without a reference to this view can follow the drawer. The
    // new state is in detail.isDrawerOpen.
    document.body.dispatchEvent(
      new CustomEvent('drawerchange', {bubbles: true, cancelable: true, detail: {isDrawerOpen}}),
    );
  }

  /** Leaves the drawer only its tab strip. */
  setDrawerMinimized(minimized: boolean): void {
    this.#drawerSplit.setSidebarMinimized(minimized);
    // A minimized drawer has only its tab strip, so dragging is off until it is restored.
    this.#drawerSplit.setResizable(!minimized);
  }

  isDrawerMinimized(): boolean {
    return this.#drawerSplit.isSidebarMinimized();
  }

  // Docking

  setOwnerSplit(splitWidget: SplitWidget): void {
    this.#ownerSplit = splitWidget;
  }

  ownerSplit(): SplitWidget | null {
    return this.#ownerSplit;
  }

  minimize(): void {
    this.#ownerSplit?.setSidebarMinimized(true);
  }

  restore(): void {
    this.#ownerSplit?.setSidebarMinimized(false);
  }

  topResizerElement(): HTMLElement {
    return this.tabbedPane.headerElement();
  }

  toolbarItemResized(): void {
    this.tabbedPane.headerResized();
  }

  // Info bars

  attachInfobar(infobar: Infobar): void {
    // The row goes in before everything else, which keeps it above the split. Later bars are
    // appended, so the oldest stays on top.
    if (!this.#infobarRow) {
      this.#infobarRow = document.createElement('div');
      this.#infobarRow.classList.add('flex-none');
      this.contentElement.insertBefore(this.#infobarRow, this.contentElement.firstChild);
    }
    this.#infobarRow.append(infobar.element);
  }

  #showInfobar(
    text: string,
    actions: InfobarAction[],
    jslogContext: string,
    onClose?: () => void,
    disableSetting?: Setting<boolean>,
  ): Infobar {
    const infobar = new Infobar('info', text, actions, disableSetting, jslogContext);
    // The parent is set before the element goes into the page.
    infobar.setParentView(this);
    infobar.setCloseCallback(onClose ?? null);
    this.attachInfobar(infobar);
    return infobar;
  }

  displayReloadRequiredWarning(message: string): void {
    // The first bar stays while it is up, and a second message is dropped rather than stacked.
    // Closing the bar clears the field, after which the next request shows again.
    this.#reloadRequiredInfobar ??= this.#showInfobar(
      message,
      [
        {
          text: i18nString(UIStrings.reloadRorezuvu),
          delegate: reload,
          dismiss: false,
          buttonVariant: 'primary',
          jslogContext: 'main.debug-reload',
        },
      ],
      'reload-required',
      () => {
        this.#reloadRequiredInfobar = undefined;
      },
    );
  }

  displayDebuggedTabReloadRequiredWarning(message: string): void {
    // Any reload bar that is already up counts, including one that asks for a reload of RorEzuvu,
    // since both kinds share the field.
    if (this.#reloadRequiredInfobar) {
      return;
    }
    // Hides the imported function of the same name inside this method. That one reloads RorEzuvu,
    // this one the debugged page.
    const reload = () => {
      void ActionRegistry.instance().getAction('inspector-main.reload').execute();
      // The bar goes at once, without waiting for the page to load.
      this.removeDebuggedTabReloadRequiredWarning();
    };
    this.#reloadRequiredInfobar = this.#showInfobar(
      message,
      [
        {
          text: i18nString(UIStrings.reloadDebuggedTab),
          delegate: reload,
          dismiss: false,
          buttonVariant: 'primary',
          jslogContext: 'main.debug-reload',
        },
      ],
      'reload-required',
      () => {
        this.#reloadRequiredInfobar = undefined;
        // Takes the same class, event, function and receiver as the registration below. If one of
        // them differed, the listener would stay behind and the next bar would add another.
        TargetManager.instance().removeModelListener(
          ResourceTreeModel,
          'PrimaryPageChanged',
          this.removeDebuggedTabReloadRequiredWarning,
          this,
        );
      },
    );
    // The page can also be reloaded or left by other means than the button, and then the warning
    // no longer applies.
    TargetManager.instance().addModelListener(
      ResourceTreeModel,
      'PrimaryPageChanged',
      this.removeDebuggedTabReloadRequiredWarning,
      this,
    );
  }

  removeDebuggedTabReloadRequiredWarning(): void {
    // Also serves as the listener for PrimaryPageChanged. It is an ordinary method, so it has to
    // be registered together with its receiver. Without a bar it does nothing.
    this.#reloadRequiredInfobar?.dispose();
  }

  /** The latest request replaces one that is still waiting. */
  displaySelectOverrideFolderInfobar(callback: () => void): void {
    // Disposed of before the new bar is stored, so that the close callback of the old one can't
    // clear the field of its successor.
    this.#selectOverrideFolderInfobar?.dispose();
    this.#selectOverrideFolderInfobar = this.#showInfobar(
      i18nString(UIStrings.selectOverrideFolder),
      [
        {
          text: i18nString(UIStrings.selectFolder),
          delegate: callback,
          dismiss: true,
          buttonVariant: 'tonal',
          jslogContext: 'select-folder',
        },
      ],
      'select-override-folder',
      () => {
        this.#selectOverrideFolderInfobar = undefined;
      },
    );
  }

  /** Offers the user's language if the interface is in English only by default. */
  #offerLanguage(): void {
    const disableSetting = Settings.instance().createSetting('disable-locale-info-bar', false);
    const languageSetting = Settings.instance().moduleSetting<string>('language');
    const {language} = navigator;
    // No offer if the user has turned it down for good, if a language other than the default is
    // set, if the browser already runs in English, or if there is no translation.
    if (
      disableSetting.get() ||
      languageSetting.get() !== 'en-US' ||
      localeLanguagesMatch(language, 'en-US') ||
      !RorEzuvuLocale.instance().languageIsSupportedByRorEzuvu(language)
    ) {
      return;
    }
    const {locale, lookupClosestRorEzuvuLocale} = RorEzuvuLocale.instance();
    const closest = lookupClosestRorEzuvuLocale(language);
    // The name is written in the current interface language and leaves out the region. If the
    // closest locale is 'zh-TW' and the interface is in 'en-US', Intl.Locale gives 'zh' and the
    // user reads 'Chinese', while the setting still gets the full 'zh-TW'.
    const languageName =
      new Intl.DisplayNames([locale], {type: 'language'}).of(new Intl.Locale(closest).language) || 'English';
    const switchTo = (value: string) => {
      // Both settings are written before the reload, because the new language takes effect only
      // with it and the offer shouldn't come back afterwards.
      languageSetting.set(value);
      disableSetting.set(true);
      reload();
    };
    this.#showInfobar(
      i18nString(UIStrings.rorezuvuLanguageMissmatch, {PH1: languageName}),
      [
        {
          text: i18nString(UIStrings.setToBrowserLanguage),
          // Stores a keyword instead of a locale, so the interface follows the browser if its
          // language changes later.
          delegate: () => switchTo('browserLanguage'),
          dismiss: true,
          jslogContext: 'set-to-browser-language',
        },
        {
          text: i18nString(UIStrings.setToSpecificLanguage, {PH1: languageName}),
          // Fixes the locale found now, whatever the browser's language becomes.
          delegate: () => switchTo(closest),
          dismiss: true,
          jslogContext: 'set-to-specific-language',
        },
      ],
      'language-mismatch',
      undefined,
      disableSetting,
    );
  }

  // Keys

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    // Only the plain Ctrl equivalent counts. With Alt or Shift the keys are left to other
    // shortcuts, and on some layouts they type characters.
    if (!KeyboardShortcut.eventHasCtrlEquivalentKey(event) || event.altKey || event.shiftKey) {
      return;
    }
    // The digits 1 to 9 have the key codes 0x31 to 0x39 in the top row and 0x61 to 0x69 on the
    // keypad. The location 3 is the keypad. Zero is in neither range.
    const isDigit = event.keyCode >= 0x31 && event.keyCode <= 0x39;
    const isKeypadDigit = event.keyCode >= 0x61 && event.keyCode <= 0x69 && event.location === 3;
    if (!(isDigit || isKeypadDigit) || !Settings.instance().moduleSetting('shortcut-panel-switch').get()) {
      return;
    }
    // The digit becomes an index from zero: 3 in the top row gives 0x33 - 0x31 = 2, the third tab,
    // and 3 on the keypad gives 0x63 - 0x61 = 2 as well.
    const panelName = this.tabbedPane.tabIds()[event.keyCode - (isDigit ? 0x31 : 0x61)];
    // A digit beyond the last tab is not consumed, so others may still handle it.
    if (!panelName) {
      return;
    }
    // Under a dialog or a lock the panel stays, but the key is consumed all the same. Otherwise
    // the browser could act on it and switch its own tabs.
    if (!Dialog.hasInstance() && !this.#currentPanelLocked) {
      void this.showPanel(panelName);
      void VisualLogging.logKeyDown(null, event, `panel-by-index-${panelName}`);
    }
    event.consume(true);
  };
}

/** Carries out the actions that open and close the drawer and step through the panels. */
export class ActionDelegate implements ActionDelegateInterface {
  /**
   * The result says whether the action was carried out. It is false for an unknown id, and for
   * opening a drawer that has no tabs.
   */
  handleAction(_context: Context, actionId: string): boolean {
    const view = InspectorView.instance();
    switch (actionId) {
      case 'main.toggle-drawer':
        if (view.drawerVisible()) {
          view.closeDrawer();
          return true;
        }
        if (view.hasDrawerTabs()) {
          // Opened by the user and for no particular view, so the drawer takes the focus and may
          // select its first tab.
          view.showDrawer({focus: true, hasTargetDrawer: false});
          return true;
        }
        return false;
      case 'main.next-tab':
        view.tabbedPane.selectNextTab();
        // Moves the focus along, as it may still be in the panel that has just been left.
        view.tabbedPane.focus();
        return true;
      case 'main.previous-tab':
        view.tabbedPane.selectPrevTab();
        view.tabbedPane.focus();
        return true;
    }
    return false;
  }
}

/** Lets the user move views between the main area and the drawer. */
export class InspectorViewTabDelegate implements TabbedPaneTabDelegate {
  closeTabs(tabbedPane: TabbedPane, ids: string[]): void {
    tabbedPane.closeTabs(ids, true);
  }

  moveToDrawer(tabId: string): void {
    userMetrics.actionTaken(Action.TabMovedToDrawer);
    // The location name must be one that InspectorView.resolveLocation() knows.
    ViewManager.instance().moveView(tabId, 'drawer-view');
  }

  moveToMainPanel(tabId: string): void {
    userMetrics.actionTaken(Action.TabMovedToMainPanel);
    ViewManager.instance().moveView(tabId, 'panel');
  }

  onContextMenu(tabId: string, contextMenu: ContextMenu): void {
    // The console has a view for each of the two areas.
    if (tabId === 'console' || tabId === 'console-view') {
      return;
    }
    // Asks ViewManager rather than the panes, since a pane can also hold tabs that belong to no
    // location.
    const belongsTo = (location: string): boolean =>
      ViewManager.instance()
        .viewsForLocation(location)
        .some(view => view.viewId() === tabId);
    if (belongsTo('drawer-view')) {
      contextMenu
        .defaultSection()
        .appendItem(i18nString(UIStrings.moveToTop), () => this.moveToMainPanel(tabId), {jslogContext: 'move-to-top'});
    } else if (belongsTo('panel')) {
      // Panels of extensions belong to no location. A move would reload their pages.
      contextMenu.defaultSection().appendItem(i18nString(UIStrings.moveToBottom), () => this.moveToDrawer(tabId), {
        jslogContext: 'move-to-bottom',
      });
    }
  }
}
