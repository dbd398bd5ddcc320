/*
 * Builds the panel that ties the request log, its overview, the optional film strip and the
 * details of one request together, and handles the panel's actions. Requests reach the overview
 * through events of `NetworkLog`, which are collected and applied in batches, while the log view
 * reports selections and activations that open, exchange or close the details. Details load
 * asynchronously, so a version counter decides whether a finished load may still be shown. The
 * overview pane and film strip count in milliseconds, the calculator and the log view in seconds,
 * and the conversions happen here. Other views enter through the reveal methods, which lift time
 * window and filters as needed so that the request can be seen.
 */
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {Resource} from '#core/sdk/page/Resource.ts';
import {RevealableNetworkRequest} from '#core/sdk/profiling/TraceObject.ts';
import {resourceForURL} from '#models/bindings/ResourceUtils.ts';
import {NetworkLog, type ResetEvent} from '#models/logs/NetworkLog.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {ActionDelegate as ActionDelegateInterface} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {type OverviewPaneWindow, TimelineOverviewPane} from '#ui/legacy/components/perf_ui/TimelineOverviewPane.ts';
import {RorEzuvuCloseButton} from '#ui/legacy/controls/RorEzuvuCloseButton.ts';
import {createSettingCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {ContextMenu, Provider} from '#ui/legacy/menus/ContextMenu.ts';
import {FilterBar} from '#ui/legacy/toolbar/FilterBar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import type {TabbedLocation} from '#ui/legacy/views/TabbedLocation.ts';
import type {ViewLocation, ViewLocationResolver} from '#ui/legacy/views/ViewLocation.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {NetworkItemView} from './details/NetworkItemView.ts';
import type {FilmStripRecorder} from './FilmStripRecorder.ts';
import type {NetworkRequestId} from './forward/NetworkRequestId.ts';
import type {Filter} from './forward/UIFilter.ts';
import type {FilterOptions, UIRequestTabs} from './forward/UIRequestLocation.ts';
import {NetworkLogView} from './log/NetworkLogView.ts';
import {NextRefresh} from './log/NextRefresh.ts';
import {NetworkOverview} from './NetworkOverview.ts';
import {createToolbars} from './NetworkPanelToolbars.ts';
import styles from './networkPanel.css?inline';
import {NetworkTransferTimeCalculator} from './time/NetworkTimeCalculator.ts';

const UIStrings = {
  close: 'Close',
  showMoreInformationInRequestRows: 'Show more information in request rows',
  useLargeRequestRows: 'Big request rows',
  groupRequestsByTopLevelRequest: 'Group requests by top level request frame',
  groupByFrame: 'Group by frame',
  showOverviewOfNetworkRequests: 'Show overview of network requests',
  showOverview: 'Overview',
  screenshots: 'Screenshots',
  captureScreenshots: 'Capture screenshots when loading a page',
  openInNetworkPanel: 'Open in Network panel',
  openInNetworkPanelMissingRequest: 'Open in Network panel (missing request)',
} as const;
const str_ = i18n.registerUIStrings('panels/network/NetworkPanel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Used both to create the sidebar's location and to answer for it in `resolveLocation`; the two
 * have to agree.
 */
const SEARCH_SIDEBAR = 'network-sidebar';

/**
 * Replaced by `instance({forceNew: true})`. A panel that was handed out before then is no longer
 * the one the static methods use.
 */
let instance: NetworkPanel | undefined;

/** The Network panel: toolbars, overview and log of an app's requests, and the details of one request. */
export class NetworkPanel extends Panel implements Provider<object>, ViewLocationResolver {
  readonly networkLogView: NetworkLogView;
  /** Null while no details are shown. */
  networkItemView: NetworkItemView | null = null;
  /** The last selected request. */
  currentRequest: NetworkRequest | null = null;

  readonly #recordSetting = moduleSetting<boolean>('network-log.record-log');
  readonly #showOverviewSetting = Settings.instance().createSetting('network-log-show-overview', true);
  readonly #largeRowsSetting = Settings.instance().createSetting('network-log-large-rows', false);
  readonly #filmStripSetting = Settings.instance().createSetting('network-record-film-strip-setting', false);
  /**
   * Looked up while the panel is constructed, so the action must be registered before that.
   */
  readonly #toggleRecordAction = ActionRegistry.instance().getAction('network.toggle-recording');

  readonly #filterBar = new FilterBar('network-panel', true);
  readonly #overviewPane = new TimelineOverviewPane('network');
  readonly #overview = new NetworkOverview();
  readonly #overviewPlaceholder: HTMLElement;
  /** The time axis of the overview, which always shows all requests. */
  readonly #calculator = new NetworkTransferTimeCalculator();
  /** Requests that the overview must still be updated with. */
  readonly #staleRequests = new Set<NetworkRequest>();
  /**
   * Scheduled on each change of a request; one run then handles everything collected in the set
   * above.
   */
  readonly #overviewRefresh = new NextRefresh(() => this.#updateOverview());

  readonly #filmStripPlaceholder: HTMLElement;
  /**
   * Stays null until the setting is on and the module has loaded, hence the optional calls on it
   * elsewhere.
   */
  #filmStrip: FilmStripRecorder | null = null;

  readonly #sidebarSplit = new SplitWidget(true, false, 'network-panel-sidebar-state', 225);
  readonly #sidebarLocation: TabbedLocation;
  readonly #detailsSplit = new SplitWidget(true, false, 'network-panel-split-view-state');
  readonly #detailsWidget = new VBox();
  /**
   * A single button serves all details; each new view takes it over into its own toolbar.
   */
  readonly #closeButton = new RorEzuvuCloseButton();
  /** Changes whenever details are opened or closed, so that details which finish loading too late are not shown. */
  #detailsVersion = 0;

  /**
   * Field initialisers have run by now, so settings, split widgets and the filter bar exist. The
   * body assembles the widgets first, then applies the saved settings, and at last connects to the
   * log, whose events need all of these parts.
   */
  constructor() {
    super('network');
    this.registerRequiredCSS(styles);

    const main = new VBox();
    main.contentElement.classList.add('network-panel-main');
    const progressContainer = document.createElement('div');
    progressContainer.className = 'toolbar-progress';
    this.networkLogView = new NetworkLogView(this.#filterBar, progressContainer, this.#largeRowsSetting);
    main.contentElement.append(
      createToolbars({
        logView: this.networkLogView,
        filterBar: this.#filterBar,
        progressContainer,
        toggleRecordAction: this.#toggleRecordAction,
        sidebarSplit: this.#sidebarSplit,
      }),
    );
    this.#filterBar.show(main.contentElement);
    main.defaultFocusedChild = this.#filterBar;
    main.contentElement.append(this.#createSettingsPane());
    this.#filmStripPlaceholder = main.contentElement.createChild('div', 'network-film-strip-placeholder');
    this.#overviewPlaceholder = main.contentElement.createChild('div');
    this.#overviewPane.element.id = 'network-overview-panel';
    this.#overviewPane.overviewCalculator.usesLargerUnits = true;
    this.#overviewPane.setOverviewControls([this.#overview]);
    this.#overviewPane.addEventListener('OverviewPaneWindowChanged', ({data}) => this.#onWindowChanged(data));

    this.#detailsWidget.element.classList.add('network-details-view');
    // Goes through the action instead of calling `hideRequestPanel`, so that a click also returns
    // the focus to the log, as the key does.
    this.#closeButton.addEventListener(
      'click',
      () => void ActionRegistry.instance().getAction('network.hide-request-details').execute(),
    );
    // The roles are the reverse of what one may expect: the log is the sidebar of this split and
    // the details are its main part. Closing the details therefore means hiding the main widget.
    this.#detailsSplit.hideMain();
    this.#detailsSplit.setSidebarWidget(this.networkLogView);
    this.#detailsSplit.setMainWidget(this.#detailsWidget);
    this.#detailsSplit.show(main.contentElement);

    this.#sidebarSplit.hideSidebar();
    this.#sidebarSplit.enableShowModeSaving();
    this.#sidebarSplit.show(this.element);
    this.#sidebarLocation = this.#createSidebarLocation();
    this.#sidebarSplit.setSidebarWidget(this.#sidebarLocation.tabbedPane());
    this.#sidebarSplit.setMainWidget(main);
    this.#sidebarSplit.setDefaultFocusedChild(main);

    // A changed filter may hide the request whose details are open, so they are closed.
    this.#filterBar.addEventListener('Changed', () => this.hideRequestPanel());
    this.#recordSetting.addChangeListener(({data}) => this.toggleRecord(data));
    this.#showOverviewSetting.addChangeListener(() => this.#toggleShowOverview());
    this.#largeRowsSetting.addChangeListener(() => this.#updateUI());
    this.#filmStripSetting.addChangeListener(() => void this.#toggleFilmStrip());
    // The listeners above only report later changes, so the stored values are applied once by
    // hand.
    this.toggleRecord(this.#recordSetting.get());
    void this.#toggleFilmStrip();
    this.#toggleShowOverview();
    this.#updateUI();

    this.networkLogView.addEventListener('RequestSelected', ({data}) => this.#onRequestSelected(data));
    this.networkLogView.addEventListener('RequestActivated', ({data: {showPanel, tab, takeFocus}}) => {
      if (showPanel) {
        void this.showRequestPanel(tab, takeFocus);
      } else {
        this.hideRequestPanel();
      }
    });
    const log = NetworkLog.instance();
    log.addEventListener('RequestAdded', ({data}) => this.#onUpdateRequest(data.request));
    log.addEventListener('RequestUpdated', ({data}) => this.#onUpdateRequest(data.request));
    log.addEventListener('Reset', ({data}) => this.#onNetworkLogReset(data));
    // Requests logged before the panel was created sent their events to nobody here and are added
    // now.
    for (const request of log.requests()) {
      this.#onUpdateRequest(request);
    }
  }

  static instance({forceNew = false} = {}): NetworkPanel {
    if (!instance || forceNew) {
      instance = new NetworkPanel();
    }
    return instance;
  }

  /** Shows the log with only these filters. */
  static async revealAndFilter(filters: readonly Filter[]): Promise<void> {
    // Each term ends with a blank, so they can simply be joined. A `domain` filter for
    // `api.example` and an untyped `log` give `domain:api.example log `. A typed filter with an
    // empty value yields no term.
    const terms = filters.flatMap(({filterType, filterValue = ''}) =>
      // A term can't contain blanks, but a cookie line does: each of its parts becomes a term.
      filterType ? (filterValue.match(/\S+/g) ?? []).map(part => `${filterType}:${part} `) : `${filterValue} `,
    );
    const panel = NetworkPanel.instance();
    // Filter and time window both hide requests. With the window gone, the given filters alone
    // decide what is listed.
    panel.#removeTimeWindow();
    panel.networkLogView.setTextFilterValue(terms.join(''));
    await panel.bringToFront();
  }

  #createSettingsPane(): HTMLElement {
    const pane = document.createElement('div');
    pane.className = 'network-settings-pane';
    pane.append(
      createSettingCheckbox(
        i18nString(UIStrings.useLargeRequestRows),
        this.#largeRowsSetting,
        i18nString(UIStrings.showMoreInformationInRequestRows),
      ),
      createSettingCheckbox(
        i18nString(UIStrings.groupByFrame),
        moduleSetting<boolean>('network.group-by-frame'),
        i18nString(UIStrings.groupRequestsByTopLevelRequest),
      ),
      createSettingCheckbox(
        i18nString(UIStrings.showOverview),
        this.#showOverviewSetting,
        i18nString(UIStrings.showOverviewOfNetworkRequests),
      ),
    );
    // Asked once, during construction; a later change of the experiment doesn't add or remove the
    // checkbox.
    if (!experiments.isEnabled('react-native-specific-ui')) {
      pane.append(
        createSettingCheckbox(
          i18nString(UIStrings.screenshots),
          this.#filmStripSetting,
          i18nString(UIStrings.captureScreenshots),
        ),
      );
    }
    const isShown = Settings.instance().createSetting('network-show-settings-toolbar', false);
    const update = () => {
      pane.hidden = !isShown.get();
      // Showing or hiding the pane changes the height left for the widgets below it, which have to
      // be laid out again.
      this.doResize();
    };
    isShown.addChangeListener(update);
    update();
    return pane;
  }

  #createSidebarLocation(): TabbedLocation {
    // Runs when something in the sidebar is to be revealed: the panel has to be visible and the
    // sidebar open for that.
    const location = ViewManager.instance().createTabbedLocation(() => {
      void ViewManager.instance().showView('network');
      this.#sidebarSplit.showBoth();
    }, SEARCH_SIDEBAR);
    const tabbedPane = location.tabbedPane();
    tabbedPane.setMinimumSize(100, 25);
    tabbedPane.element.addEventListener('keydown', event => {
      if (event.key === 'Escape') {
        this.#sidebarSplit.hideSidebar();
        // Keeps the key from being handled a second time further up, for instance by a shortcut.
        event.consume();
        VisualLogging.logKeyDown(event.currentTarget as Element, event, 'hide-sidebar');
      }
    });
    const closeButton = new ToolbarButton(i18nString(UIStrings.close), 'cross', undefined, 'close');
    closeButton.addEventListener('Click', () => this.#sidebarSplit.hideSidebar());
    tabbedPane.rightToolbar().appendToolbarItem(closeButton);
    return location;
  }

  /**
   * Knows its own sidebar only and returns null for any other name.
   */
  resolveLocation(locationName: string): ViewLocation | null {
    return locationName === SEARCH_SIDEBAR ? this.#sidebarLocation : null;
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return this.networkLogView.elementsToRestoreScrollPositionsFor();
  }

  override wasShown(): void {
    super.wasShown();
    // The action delegate finds the panel through this entry. It is set only while the panel is
    // visible, so the panel's actions don't apply elsewhere.
    Context.instance().setFlavor(NetworkPanel, this);
    userMetrics.panelLoaded('network', 'RorEzuvu.Launch.Network');
  }

  override willHide(): void {
    Context.instance().setFlavor(NetworkPanel, null);
    super.willHide();
  }

  /** Synchronises the action, the setting and the log. */
  toggleRecord(toggled: boolean): void {
    this.#toggleRecordAction.setToggled(toggled);
    // Setting the value calls the change listener, which calls this method again. The comparison
    // ends that circle: the second call finds the setting already equal and doesn't set it.
    if (this.#recordSetting.get() !== toggled) {
      this.#recordSetting.set(toggled);
    }
    this.networkLogView.setRecording(toggled);
    // Only the stop is passed on; turning recording on does not start the film strip from here.
    if (!toggled) {
      this.#filmStrip?.stopRecording();
    }
  }

  // ---- The film strip

  /** Loaded when it is first enabled, because it needs the trace model. */
  async #toggleFilmStrip(): Promise<void> {
    // With the setting off this is simply false, and the module isn't loaded.
    const module = this.#filmStripSetting.get() && (await import('./FilmStripRecorder.ts'));
    // Read again because the setting may have been switched off during the import. Likewise, the
    // check for an existing recorder below keeps two overlapping calls from creating two.
    if (!this.#filmStripSetting.get()) {
      this.#filmStrip?.dispose();
      this.#filmStrip = null;
    } else if (module && !this.#filmStrip) {
      this.#filmStrip = new module.FilmStripRecorder({
        isShowing: () => this.isShowing(),
        // Passed as a function because the minimum changes as requests arrive.
        zeroTime: () => this.networkLogView.timeCalculator().minimumBoundary(),
      });
      const {view} = this.#filmStrip;
      // The window starts at 0, which `#onWindowChanged` raises to the earliest request, and ends
      // at the time of the selected frame.
      view.addEventListener('FrameSelected', ({data}) => this.#overviewPane.setWindowTimes(0, data));
      view.addEventListener('FrameEnter', ({data}) => {
        this.#overview.selectFilmStripFrame(data);
        // The frame time comes in milliseconds. The overview takes it as it is, the log needs
        // seconds.
        this.networkLogView.selectFilmStripFrame(data / 1000);
      });
      view.addEventListener('FrameExit', () => {
        this.#overview.clearFilmStripFrame();
        this.networkLogView.clearFilmStripFrame();
      });
      view.show(this.#filmStripPlaceholder);
    }
    this.doResize();
  }

  // ---- The overview

  #toggleShowOverview(): void {
    if (this.#showOverviewSetting.get()) {
      this.#overviewPane.show(this.#overviewPlaceholder);
    } else {
      this.#overviewPane.detach();
    }
    this.doResize();
  }

  #onUpdateRequest(request: NetworkRequest): void {
    // The set keeps a request once, however many updates it gets before the next refresh.
    this.#staleRequests.add(request);
    this.#overviewRefresh.schedule();
  }

  #updateOverview(): void {
    // The set is copied and emptied first, so a request that changes during the update is put down
    // for the next run instead of being lost.
    const requests = [...this.#staleRequests];
    this.#staleRequests.clear();
    for (const request of requests) {
      this.#calculator.updateBoundaries(request);
      this.#overview.updateRequest(request);
    }
    const [minimum, maximum] = [this.#calculator.minimumBoundary(), this.#calculator.maximumBoundary()];
    // A minimum of -1 means that the calculator has no times yet, so there are no bounds to set.
    if (minimum !== -1) {
      this.#overviewPane.setBounds(minimum * 1000, maximum * 1000);
      this.#overview.catchUpWhileHidden();
    }
  }

  #onWindowChanged({startTime, endTime}: OverviewPaneWindow): void {
    const [minimum, maximum] = [this.#calculator.minimumBoundary(), this.#calculator.maximumBoundary()];
    // The pane's window may reach beyond the requests and is cut to their span. With bounds of 100
    // and 122 s, a window from 109,000 to 115,000 ms becomes 109 to 115, and one from 0 to
    // Infinity becomes 100 to 122.
    const start = Math.max(minimum, startTime / 1000);
    const end = Math.min(maximum, endTime / 1000);
    // An exact comparison is enough, since a limited value is the boundary itself. The whole span
    // is passed as 0 and 0, so that the log isn't held to today's bounds when later requests
    // extend them.
    if (start === minimum && end === maximum) {
      this.networkLogView.setWindow(0, 0);
    } else {
      this.networkLogView.setWindow(start, end);
    }
  }

  /** Overview and log show all times again, so that they agree and no revealed request is hidden. */
  #removeTimeWindow(): void {
    this.#overviewPane.setWindowTimes(0, Infinity);
  }

  #onNetworkLogReset({clearIfPreserved}: ResetEvent): void {
    this.#removeTimeWindow();
    // With a preserved log, the overview keeps its requests unless the reset explicitly includes
    // preserved ones. The time window has been removed in either case.
    if (clearIfPreserved || !moduleSetting<boolean>('network-log.preserve-log').get()) {
      // Requests still waiting have to go too, or the next refresh would bring them back into the
      // emptied overview.
      this.#staleRequests.clear();
      this.#calculator.reset();
      this.#overviewPane.reset();
    }
    this.#filmStrip?.resetView();
  }

  // ---- The details

  #onRequestSelected(request: NetworkRequest): void {
    // Must come before `#showDetails`, which takes the request from this field.
    this.currentRequest = request;
    this.#overview.setHighlightedRequest(request);
    if (this.isShowingDetails()) {
      void this.#showDetails();
    }
    Context.instance().setFlavor(NetworkRequest, request);
  }

  /** Also true while the details are loading. */
  isShowingDetails(): boolean {
    // The split opens before the details have loaded, which is why this says nothing about
    // `networkItemView`.
    return this.#detailsSplit.showMode() === 'Both';
  }

  /** Returns null without a current request, or if something else was opened meanwhile. */
  async showRequestPanel(tab?: UIRequestTabs, takeFocus = false): Promise<NetworkItemView | null> {
    // Open details already follow the selection, so a plain call has nothing to do. The returned
    // view can be null if it is still loading.
    if (this.isShowingDetails() && !tab && !takeFocus) {
      return this.networkItemView;
    }
    // Runs up to its first `await` right here, so the request is fixed at this point. The split
    // opens without waiting for the result.
    const details = this.#showDetails(tab, takeFocus);
    // Without a request there is nothing to show, and the log keeps the full width.
    if (this.currentRequest) {
      this.#detailsSplit.showBoth();
    }
    this.#updateUI();
    return details;
  }

  async #showDetails(tab?: UIRequestTabs, takeFocus = false): Promise<NetworkItemView | null> {
    // Makes every load started earlier outdated. If two selections follow each other quickly, the
    // first finds a higher number after its import and gives up, even if it finishes last.
    const version = ++this.#detailsVersion;
    const request = this.currentRequest;
    if (!request) {
      return null;
    }
    const {NetworkItemView} = await import('./details/NetworkItemView.ts');
    // Another request was opened or the details were closed during the import; the current state
    // must not be overwritten.
    if (version !== this.#detailsVersion) {
      return null;
    }
    this.networkItemView?.detach();
    this.networkItemView = new NetworkItemView(request, this.networkLogView.timeCalculator(), tab);
    // Appending moves the button out of the toolbar of the view before.
    this.networkItemView.leftToolbar().append(this.#closeButton);
    this.networkItemView.show(this.#detailsWidget.element);
    if (takeFocus) {
      // Some of the views in the tabs have nothing to focus.
      await this.networkItemView.waitForTabElementUpdate();
      // The details may have been closed during the wait, so the field can be null here, and the
      // method then returns null as well.
      this.networkItemView?.focusSelectedTabHeader();
    }
    return this.networkItemView;
  }

  hideRequestPanel(): void {
    // Raised even if no view exists yet, because this is what stops details that are still
    // loading.
    this.#detailsVersion++;
    this.networkItemView?.detach();
    this.networkItemView = null;
    if (this.isShowingDetails()) {
      this.#detailsSplit.hideMain();
    }
    this.#updateUI();
  }

  #updateUI(): void {
    this.#detailsWidget.element.classList.toggle('network-details-view-tall-header', this.#largeRowsSetting.get());
    // The log shows all its columns only while it has the space to itself; beside the details it
    // is reduced.
    this.networkLogView.switchViewMode(!this.isShowingDetails());
  }

  // ---- Requests that other views hand over

  /** Shows the panel. If it is already visible, the focus doesn't move. */
  async bringToFront(): Promise<void> {
    if (!this.isShowing()) {
      await ViewManager.instance().showView('network');
    }
  }

  async selectAndActivateRequest(
    request: NetworkRequest,
    tab?: UIRequestTabs,
    filterOptions?: FilterOptions,
  ): Promise<NetworkItemView | null> {
    await this.bringToFront();
    // Left out options count as a wish to clear; only an explicit `clearFilter: false` keeps the
    // time window.
    if (filterOptions?.clearFilter !== false) {
      this.#removeTimeWindow();
    }
    this.networkLogView.selectRequest(request, filterOptions);
    // Set here as well, so that `showRequestPanel` has the right request without depending on the
    // log reporting the selection.
    this.currentRequest = request;
    const details = await this.showRequestPanel(tab);
    // Comes last because opening the details switches the view mode of the log in which the row is
    // to be found.
    this.networkLogView.revealAndHighlightRequest(request);
    return details;
  }

  revealAndHighlightRequest(request: NetworkRequest): void {
    // Leads to the row in the full list, in contrast to `selectAndActivateRequest`, which opens
    // the details.
    this.hideRequestPanel();
    this.networkLogView.revealAndHighlightRequest(request);
  }

  revealAndHighlightRequestWithId(requestId: NetworkRequestId): void {
    this.hideRequestPanel();
    this.networkLogView.revealAndHighlightRequestWithId(requestId);
  }

  /** Adds the menu items with which other views open a request here. */
  appendApplicableItems(_event: Event, contextMenu: ContextMenu, target: object): void {
    // Inside the panel the request is already at hand, so an item leading there would be
    // pointless.
    if (contextMenu.startedIn(this.element)) {
      return;
    }
    const append = (label: string, open: () => void, jslogContext: string, disabled = false) =>
      contextMenu.revealSection().appendItem(i18nString(label), open, {jslogContext, disabled});
    const appendReveal = (request: NetworkRequest | null | undefined) => {
      if (!request) {
        // Still added, but disabled, so the menu shows that no request is known for this resource.
        append(UIStrings.openInNetworkPanelMissingRequest, () => {}, 'reveal-in-network', true);
        return;
      }
      const open = async () => {
        await this.bringToFront();
        // Time window and filter are lifted before the highlighting, because a hidden request has
        // no row to highlight.
        this.#removeTimeWindow();
        this.networkLogView.resetFilter();
        this.revealAndHighlightRequest(request);
      };
      append(UIStrings.openInNetworkPanel, () => void open(), 'reveal-in-network');
    };

    if (target instanceof Resource) {
      appendReveal(target.request);
    } else if (target instanceof UISourceCode) {
      appendReveal(resourceForURL(target.url())?.request);
    } else if (target instanceof RevealableNetworkRequest) {
      // Opens the details at the headers, whereas the other targets only get their row
      // highlighted. It also skips the check for a missing request.
      const open = () => void this.selectAndActivateRequest(target.networkRequest, 'headers-component');
      append(UIStrings.openInNetworkPanel, open, 'timeline.reveal-in-network');
    } else if (target instanceof NetworkRequest && this.networkItemView?.request() !== target) {
      appendReveal(target);
    }
  }
}

/**
 * Returning false means that the action was not handled, which leaves its key to others. This
 * happens whenever no panel is visible.
 */
export class ActionDelegate implements ActionDelegateInterface {
  handleAction(context: Context, actionId: string): boolean | Promise<boolean> {
    const panel = context.flavor(NetworkPanel);
    if (!panel) {
      return false;
    }
    switch (actionId) {
      case 'network.toggle-recording':
        // Starts from the setting, which `toggleRecord` then brings in line with the action and
        // the log.
        panel.toggleRecord(!moduleSetting<boolean>('network-log.record-log').get());
        return true;
      case 'network.hide-request-details':
        // Without open details there is nothing to close, so the key stays free.
        if (!panel.isShowingDetails()) {
          return false;
        }
        panel.hideRequestPanel();
        // The focused element may have been in the details just removed; the keyboard should go on
        // working in the log.
        panel.networkLogView.resetFocus();
        return true;
      case 'network.search': {
        const selection = window.getSelection();
        if (!selection) {
          return false;
        }
        // Only the first line of the selection becomes the query: `tea` from a selection of `tea`
        // and `cup` on two lines. With nothing selected the query is empty and the search still
        // opens.
        const [query] = selection.toString().split(/\r?\n/, 1);
        return import('./search/SearchNetworkView.ts')
          .then(({SearchNetworkView}) => SearchNetworkView.openSearch(query))
          .then(() => true);
      }
      case 'network.clear':
        NetworkLog.instance().clearForUser();
        return true;
    }
    return false;
  }
}
