/*
 * Collects the origins of the page's requests, with the worst security state seen for each, and
 * shows them beside a main area. Network events of the outermost target feed #processRequest,
 * which updates #origins and tells the sidebar; the sidebar in turn calls showOrigin and the
 * cookie methods to swap the main widget. A primary page change empties the collected state and
 * starts again from the new document's request. SecurityRevealer opens the same panel at its
 * cookie report item.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import type {Revealer} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {isViewRegistered} from '#ui/legacy/views/ViewRegistration.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {CookieControlsView} from './CookieControlsView.ts';
import {CookieReportView} from './CookieReportView.ts';
import type {CookieReport} from './forward/CookieReport.ts';
import {type MixedContentFilter, SecurityMainView} from './SecurityMainView.ts';
import {compareSecurityStates, SecurityModel} from './SecurityModel.ts';
import {type OriginState, SecurityOriginView} from './SecurityOriginView.ts';
import {SecurityPanelSidebar} from './SecurityPanelSidebar.ts';

let instance: SecurityPanel | undefined;

/** How secure the page is, and each origin from which it has loaded since the panel was opened. */
export class SecurityPanel extends Panel implements SDKModelObserver<SecurityModel> {
  /**
   * Fields are set up in order, so the sidebar and the main view receive a panel without #split or
   * the maps. Their constructors may keep the reference but must not call showOrigin or
   * filterRequestCount, which would throw.
   */
  readonly sidebar = new SecurityPanelSidebar(this);
  readonly mainView = new SecurityMainView(this);
  readonly #split = new SplitWidget(true, false, 'security', 240);
  /**
   * Lets a page change, which brings just a frame, find the request that loaded the document.
   */
  readonly #documentsByLoaderId = new Map<string, NetworkRequest>();
  readonly #origins = new Map<string, OriginState>();
  readonly #filterRequestCounts = new Map<MixedContentFilter, number>();
  #controlsView?: CookieControlsView;
  #reportView?: CookieReportView;
  #model: SecurityModel | null = null;
  #listeners: EventDescriptor[] = [];

  constructor() {
    super('security');
    this.#split.setSidebarWidget(this.sidebar);
    this.#split.show(this.contentElement);
    SecurityModel.ensureRegistered();
    const targetManager = TargetManager.instance();
    targetManager.observeModels(SecurityModel, this, {scoped: true});
    targetManager.addModelListener(ResourceTreeModel, 'PrimaryPageChanged', ({data}) =>
      this.#onPrimaryPageChanged(data.frame),
    );
    this.sidebar.showLastSelectedElement();
  }

  static instance({forceNew = false} = {}): SecurityPanel {
    if (!instance || forceNew) {
      instance = new SecurityPanel();
    }
    return instance;
  }

  override focus(): void {
    this.sidebar.focus();
  }

  showOrigin(origin: string | null): void {
    // An origin that is not in the map leaves the current view as it is; null leads to the main
    // view. An origin's view lives in its state, so it is dropped together with the entry.
    const state = origin && this.#origins.get(origin);
    if (state) {
      state.originView ??= new SecurityOriginView(origin, state);
      this.setVisibleView(state.originView);
    } else if (origin === null) {
      this.setVisibleView(this.mainView);
    }
  }

  showCookieControls(): void {
    this.#controlsView ??= new CookieControlsView();
    this.setVisibleView(this.#controlsView);
  }

  showCookieReport(): void {
    this.#reportView ??= new CookieReportView();
    this.setVisibleView(this.#reportView);
  }

  setVisibleView(view: Widget): void {
    this.#split.setMainWidget(view);
  }

  filterRequestCount(filter: MixedContentFilter): number {
    return this.#filterRequestCounts.get(filter) ?? 0;
  }

  modelAdded(model: SecurityModel): void {
    // A nested target's model would otherwise replace #model and its listeners.
    if (model.target() !== model.target().outermostTarget()) {
      return;
    }
    this.#model = model;
    removeEventListeners(this.#listeners);
    const frames = model.resourceTreeModel();
    const network = model.networkManager();
    // frames and network may be null. Their entries are then undefined, and the filter drops them.
    this.#listeners = [
      model.addEventListener('VisibleSecurityStateChanged', ({data}) => {
        this.sidebar.setOverviewState(data.securityState);
        this.mainView.updateVisibleSecurityState(data);
      }),
      frames?.addEventListener('InterstitialShown', () => this.#onInterstitialShown()),
      frames?.addEventListener('InterstitialHidden', () => this.sidebar.toggleOriginsList(false)),
      network?.addEventListener('ResponseReceived', ({data: {request}}) => {
        // Stored on response and not on finish, since the page can change before its document has
        // fully loaded.
        if (request.resourceType().isDocument() && request.loaderId) {
          this.#documentsByLoaderId.set(request.loaderId, request);
        }
      }),
      network?.addEventListener('RequestFinished', ({data}) => {
        this.#countMixedContent(data);
        this.#processRequest(data);
      }),
    ].filter(listener => listener !== undefined);
    this.sidebar.mainOrigin = ParsedURL.extractOrigin(frames?.mainFrame?.url ?? '') || null;
    // Covers an interstitial that was already showing when the model was added, so its event will
    // not come.
    if (frames?.isInterstitialShowing) {
      this.#onInterstitialShown();
    }
  }

  modelRemoved(model: SecurityModel): void {
    if (model === this.#model) {
      this.#model = null;
      removeEventListeners(this.#listeners);
    }
  }

  #onInterstitialShown(): void {
    this.sidebar.showLastSelectedElement();
    this.sidebar.toggleOriginsList(true);
  }

  #countMixedContent(request: NetworkRequest): void {
    if (request.mixedContentType !== 'none') {
      // Blocking is checked first: a blocked request counts as "blocked" whatever its type. One
      // that got through counts as "block-overridden" if it was blockable, and otherwise as
      // "displayed".
      const allowed = request.mixedContentType === 'blockable' ? 'block-overridden' : 'displayed';
      const filter = request.wasBlocked() ? 'blocked' : allowed;
      this.#filterRequestCounts.set(filter, this.filterRequestCount(filter) + 1);
      this.mainView.refreshExplanations();
    }
  }

  #processRequest(request: NetworkRequest): void {
    const origin = ParsedURL.extractOrigin(request.url());
    if (!origin) {
      return;
    }
    const securityState = request.mixedContentType === 'none' ? request.securityState() : 'insecure';
    const securityDetails = request.securityDetails();
    // A known state can only get worse. After "secure" (rank 3), an "insecure" request (rank 1)
    // gives 1 - 3 = -2 and replaces it, while an "unknown" one (rank 5) gives 2 and changes
    // nothing.
    const known = this.#origins.get(origin);
    if (!known) {
      this.#origins.set(origin, {securityState, securityDetails, loadedFromCache: request.cached()});
      this.sidebar.addOrigin(origin, securityState);
    } else if (compareSecurityStates(securityState, known.securityState) < 0) {
      known.securityState = securityState;
      // A worse request without details must not erase those already known.
      known.securityDetails = securityDetails ?? known.securityDetails;
      known.originView?.setSecurityState(securityState);
      this.sidebar.updateOrigin(origin, securityState);
    }
  }

  #onPrimaryPageChanged(frame: ResourceTreeFrame): void {
    // The order matters. The request is read before its map is cleared, the selection moves off
    // the origin items before they are removed, and mainOrigin is set before #processRequest so
    // that the document's origin lands in the main group. If RequestFinished reports the document
    // again later, an equal state changes nothing.
    const request = this.#documentsByLoaderId.get(frame.loaderId);
    this.sidebar.showLastSelectedElement();
    this.sidebar.clearOrigins();
    this.#origins.clear();
    this.#documentsByLoaderId.clear();
    this.#filterRequestCounts.clear();
    this.mainView.refreshExplanations();
    this.sidebar.mainOrigin = ParsedURL.extractOrigin(request?.url() ?? frame.url);
    if (request) {
      this.#processRequest(request);
    }
  }
}

export class SecurityRevealer implements Revealer<CookieReport> {
  async reveal(): Promise<void> {
    const item = isViewRegistered('security') && SecurityPanel.instance().sidebar.cookieReportTreeElement;
    if (!item) {
      throw new Error(
        'Expected securityPanel to be an instance of SecurityPanel with a cookieReportTreeElement in the sidebar',
      );
    }
    await ViewManager.instance().showView('security');
    // The second argument marks the selection as the user's, which makes the item's onselect store
    // its id and open the report.
    item.select(false, true);
  }
}
