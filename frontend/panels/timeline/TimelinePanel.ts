/*
 * Runs the panel around one state. Recordings and loads both end in #parseAndShow(), which parses
 * the events, gives the trace to the view and the history and goes back to 'Idle', or shows a
 * failure. #setState() updates the controls and, on 'Idle', starts the next waiting work, while
 * #showEntry() swaps the landing page and the trace view. The app can replace a recording that is
 * under way, so the steps after starting, stopping and failing first check that #recording is
 * still their own.
 */
import {Action as UsageAction, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {isUnknownCommand} from '#core/protocol_client/ProtocolMessage.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CPUProfilerModel} from '#core/sdk/profiling/CPUProfilerModel.ts';
import {ReactNativeApplicationModel} from '#core/sdk/runtime/ReactNativeApplicationModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {TraceFilter} from '#models/trace/extras/TraceFilter.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {MetaData, TraceFile} from '#models/trace/types/File.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {createFileSelectorElement} from '#ui/legacy/controls/UIUtils.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {DropTarget, Type as DropType} from '#ui/legacy/overlays/DropTarget.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import type {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import {LiveMetricsView} from './components/live_metrics/LiveMetricsView.ts';
import {TraceOrigin} from './FreshRecording.ts';
import {traceJsonGenerator} from './files/SaveFileFormatter.ts';
import {isSavedTraceWindow, openTraceInRehydratedWindow} from './files/savedTraceWindow.ts';
import {fileForTrace, saveFile} from './files/saveTrace.ts';
import {TimelineLoader, type TimelineLoaderClient} from './files/TimelineLoader.ts';
import {type HistoryEntry, TimelineHistoryManager} from './history/TimelineHistoryManager.ts';
import {LegacyLandingPage} from './LegacyLandingPage.ts';
import {type ParseOptions, parseTrace} from './LoadedTrace.ts';
import {type PanelState, PanelToolbars} from './PanelToolbars.ts';
import {createPanelSettings, type PanelFlavor, type PanelSettings, panelFlavor} from './panelSettings.ts';
import {
  BackgroundRecording,
  CPUProfileRecording,
  type Recording,
  TraceRecording,
  untilTargetsAreThere,
} from './recording/Recordings.ts';
import type {TimelineControllerClient} from './recording/TimelineController.ts';
import {StatusPane} from './StatusPane.ts';
import {TraceView} from './TraceView.ts';
import styles from './timelinePanel.css?inline';

const UIStrings = {
  dropTimelineFileOrUrlHere: 'Drop timeline file or URL here',
  initializingProfiler: 'Initializing profiler…',
  profiling: 'Profiling…',
  bufferUsage: 'Buffer usage',
  stoppingTimeline: 'Stopping timeline…',
  received: 'Received',
  loadingProfile: 'Loading profile…',
  processingProfile: 'Processing profile…',
  processed: 'Processed',
  recordingFailed: 'Recording failed',
  noRecordings: 'The app offers no performance recordings.',
  close: 'Close',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/TimelinePanel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * This filters the file chooser only; dropped files don't pass through it.
 */
const FILE_TYPES = '.json,.gz,.gzip,.cpuprofile';

/**
 * Turns whatever was thrown into a text for the user. An unknown protocol command is explained as
 * an app without recordings, since the raw message would say little.
 */
function messageOf(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  return isUnknownCommand(message) ? i18nString(UIStrings.noRecordings) : message;
}

/** Dispatched on the panel's element after the first drawing of a trace. */
export class TraceLoadEvent extends globalThis.Event {
  static readonly eventName = 'traceload';
  /** In milliseconds, since its loading began. */
  readonly duration: number;

  /**
   * The event bubbles and is composed, so listeners outside a shadow root around the panel receive
   * it too.
   */
  constructor(duration: number) {
    super(TraceLoadEvent.eventName, {bubbles: true, composed: true});
    this.duration = duration;
  }
}

let instance: TimelinePanel | undefined;

/**
 * The Performance panel: gets traces by recording and loading, and shows one of them or its landing page. It does one
 * thing at a time; a load that is asked for meanwhile waits for its turn.
 */
export class TimelinePanel extends Panel implements TimelineLoaderClient, TimelineControllerClient {
  readonly flavor: PanelFlavor;
  readonly settings: PanelSettings;
  readonly traceView: TraceView;
  readonly #history: TimelineHistoryManager;
  readonly #toolbars: PanelToolbars;
  readonly #dropTarget: DropTarget;
  readonly #content: HTMLElement;
  readonly #statusContainer: HTMLElement;
  readonly #fileSelector = createFileSelectorElement(file => this.loadFromFile(file), FILE_TYPES);
  /**
   * Made on first use and then kept for later returns.
   */
  #landingPage?: Widget;
  /**
   * Null while the charts or the landing page can be used. Replaced only through #setStatusPane(),
   * which removes the old pane.
   */
  #statusPane: StatusPane | null = null;

  /**
   * Changed only by #setState(), because waiting work is started there.
   */
  #state: PanelState = 'Idle';
  /**
   * The recording that is being started, run or stopped. Its identity tells a method that resumes
   * after a wait whether its own recording still counts.
   */
  #recording: Recording | null = null;
  /**
   * Work that was asked for while the panel was busy, oldest first.
   */
  readonly #waiting: Array<() => void> = [];
  /**
   * A value of performance.now(). For a recording it is taken once the events have arrived, so the
   * recording itself doesn't count as loading.
   */
  #traceLoadStart = 0;

  /**
   * The order matters: the toolbars read the flavor and the settings from the panel and take
   * controls from the history and the trace view, so these four must exist before them.
   */
  constructor(isNode = false) {
    super('timeline');
    this.registerRequiredCSS(styles);
    this.flavor = panelFlavor(isNode);
    this.settings = createPanelSettings(this.flavor);
    this.#history = new TimelineHistoryManager(this.flavor);
    this.traceView = new TraceView(this);
    this.#toolbars = new PanelToolbars(this, this.#history.button, this.traceView.sidebarToggle);
    this.element.append(this.#toolbars.element, this.#fileSelector);
    this.#content = this.element.createChild('div', 'timeline-content vbox');
    this.#statusContainer = this.#content.createChild('div', 'status-pane-container');

    this.#dropTarget = new DropTarget(
      this.element,
      [DropType.File, DropType.URI],
      i18nString(UIStrings.dropTimelineFileOrUrlHere),
      dataTransfer => this.handleDrop(dataTransfer),
    );
    this.element.addEventListener('contextmenu', event => {
      const menu = new ContextMenu(event);
      menu.appendItemsAtLocation('timelineMenu');
      void menu.show();
    });
    // Comes before listening to the targets, because profiles that are already there start loading
    // at once and put their status pane over this page.
    this.#showEntry('LANDING_PAGE');
    this.#listenToTargets();
  }

  /**
   * `isNode` counts only when a panel is made; an existing one is returned as it is.
   */
  static instance({forceNew = false, isNode = false} = {}): TimelinePanel {
    if (!instance || forceNew) {
      instance = new TimelinePanel(isNode);
    }
    return instance;
  }

  #listenToTargets(): void {
    const targets = TargetManager.instance();
    // Suspended targets rule out a new recording, so the buttons follow each change.
    targets.addEventListener('SuspendStateChanged', () => this.#updateControls());
    if (this.flavor.hasApps) {
      targets.addModelListener(ReactNativeApplicationModel, 'TraceRequested', () =>
        this.rnPrepareForTraceCapturedInBackground(),
      );
    }
    // Profiles that the app makes with `console.profile`.
    for (const {cpuProfile, cpuProfilerModel} of targets
      .models(CPUProfilerModel)
      .flatMap(model => model.registeredConsoleProfileMessages)) {
      // With three profiles, the first starts to load and the other two wait. Each goes back to
      // 'Idle' when it is done, which starts the next.
      this.loadFromCpuProfile(cpuProfile, cpuProfilerModel.target());
    }
    targets.addModelListener(CPUProfilerModel, 'ConsoleProfileFinished', ({data}) =>
      this.loadFromCpuProfile(data.cpuProfile, data.cpuProfilerModel.target()),
    );
  }

  override wasShown(): void {
    super.wasShown();
    Context.instance().setFlavor(TimelinePanel, this);
  }

  override willHide(): void {
    Context.instance().setFlavor(TimelinePanel, null);
    this.#history.cancelIfShowing();
    super.willHide();
  }

  /**
   * There is nothing to search on the landing page.
   */
  override searchableView(): SearchableView | null {
    return this.traceView.isShowing() ? this.traceView.searchableView : null;
  }

  set3PCheckboxDisabled(disabled: boolean): void {
    this.#toolbars.set3PCheckboxDisabled(disabled);
  }

  // State and views

  state(): PanelState {
    return this.#state;
  }

  /**
   * The state is set first, because the controls are updated from it. 'Idle' starts one piece of
   * waiting work at most, and that runs within this call, so the state can already be 'Loading'
   * again when the call returns. The rest waits for the next 'Idle'.
   */
  #setState(state: PanelState): void {
    this.#state = state;
    this.#updateControls();
    if (state === 'Idle') {
      this.#waiting.shift()?.();
    }
  }

  /**
   * Works everything out anew from the state, the trace and the targets, so it can be called after
   * a change of any of them.
   */
  #updateControls(): void {
    const isIdle = this.#state === 'Idle';
    this.#toolbars.update(this.#state, this.traceView.trace() !== null, TargetManager.instance().allTargetsSuspended());
    const isEnhanced = Boolean(this.traceView.trace()?.metadata.enhancedTraceVersion);
    this.#toolbars.openWithSourcesButton.setVisible(isEnhanced && !isSavedTraceWindow());
    this.#history.setEnabled(isIdle);
    this.#dropTarget.setEnabled(isIdle);
  }

  /** A failure message that is still on screen doesn't count as work. */
  #whenFree(work: () => void): void {
    // Free work runs at once, within this call, and puts its own pane in place of a failure
    // message.
    if (this.#state === 'Idle' || this.#state === 'RecordingFailed') {
      work();
    } else {
      this.#waiting.push(work);
    }
  }

  /**
   * The old pane goes before the new one is shown. Both use the same container, so in the other
   * order removing the old pane would take the tint off again.
   */
  #setStatusPane(pane: StatusPane | null, status?: string): void {
    this.#statusPane?.remove();
    this.#statusPane = pane;
    pane?.showPane(this.#statusContainer);
    pane?.updateStatus(status ? i18nString(status) : '');
    // Keeps the mouse and the keyboard away from the charts under the pane.
    this.traceView.element.inert = pane !== null;
    if (pane) {
      // Only #showEntry() brings the landing page back, so each way out of a status pane leads
      // through it.
      this.#landingPage?.detach();
    }
  }

  #createLandingPage(): Widget {
    if (this.flavor.isMobileRuntime) {
      return new LegacyLandingPage(ActionRegistry.instance().getAction('timeline.toggle-recording'));
    }
    const widget = new VBox();
    widget.element.append(new LiveMetricsView(this.flavor.isNode));
    return widget;
  }

  #showEntry(entry: HistoryEntry): void {
    this.#history.setActive(entry);
    this.#setStatusPane(null);
    if (entry === 'LANDING_PAGE') {
      // The view lets go of its trace, so that #updateControls() finds none, and clear() leaves
      // none behind here.
      this.traceView.setTrace(null);
      this.traceView.detach();
      this.#landingPage ??= this.#createLandingPage();
      this.#landingPage.show(this.#content, this.#statusContainer);
    } else {
      this.#landingPage?.detach();
      this.traceView.show(this.#content, this.#statusContainer);
      // #parseAndShow() has already set the trace when it comes here, so it isn't set a second
      // time.
      if (entry !== this.traceView.trace()) {
        this.traceView.setTrace(entry);
      }
    }
    // Showing another entry changes the trace without changing the state, so #setState() wouldn't
    // do this.
    this.#updateControls();
  }

  showLandingPage(): void {
    this.#showEntry('LANDING_PAGE');
  }

  /** Drops all traces. */
  clear(): void {
    this.#history.clear();
    this.showLandingPage();
  }

  async showHistoryDropdown(): Promise<void> {
    const entry = await this.#history.showHistoryDropDown();
    // Without a choice the view stays as it is.
    if (entry) {
      this.#showEntry(entry);
    }
  }

  /** 1 leads to an older recording, -1 to a newer one. */
  navigateHistory(direction: number): void {
    const entry = this.#history.navigate(direction);
    if (entry) {
      this.#showEntry(entry);
    }
  }

  /**
   * The entry is shown first, because 'Idle' can start a waiting load at once, and #showEntry()
   * would then remove the status pane of that load.
   */
  #backToLastView(): void {
    this.#showEntry(this.#history.activeEntry());
    this.#setState('Idle');
  }

  /**
   * Serves failed recordings and failed loads. If there are events, the user can still download
   * them.
   */
  #showFailure(message: string, events: readonly Event[] = []): void {
    const pane = new StatusPane({description: message, buttonText: i18nString(UIStrings.close)}, () =>
      this.#backToLastView(),
    );
    if (events.length) {
      pane.enableDownloadOfEvents(events);
    }
    // Escape does the same as the button. The event is consumed so that it has no further effect,
    // such as toggling the drawer.
    pane.element.addEventListener('keydown', event => {
      if (event.key === 'Escape') {
        event.consume(true);
        this.#backToLastView();
      }
    });
    this.#setStatusPane(pane, UIStrings.recordingFailed);
    // The button can take the focus only once the pane is in the document. With the focus inside
    // the pane, the Escape key reaches the handler above.
    pane.enableAndFocusButton();
    this.#setState('RecordingFailed');
  }

  // Recording

  async toggleRecording(): Promise<void> {
    // In the pending, loading and failed states this does nothing, since #startRecording() returns
    // unless the panel is idle.
    await (this.#state === 'Recording' ? this.stopRecording() : this.#startRecording(false));
  }

  async recordReload(): Promise<void> {
    if (!this.flavor.isNode && !this.flavor.isMobileRuntime) {
      await this.#startRecording(true);
    }
  }

  #createRecording(reloads: boolean): Recording {
    if (this.flavor.isNode) {
      return new CPUProfileRecording();
    }
    // Read once for each recording, so later changes of the settings count from the next one on.
    const options = {
      enableJSSampling: !this.settings.disableJSSampling.get(),
      capturePictures: this.settings.captureLayersAndPictures.get(),
      captureFilmStrip: this.settings.showScreenshots.get(),
      captureSelectorStats: this.settings.captureSelectorStats.get(),
    };
    // Only with a reload does the recording get a callback through which it can ask for its own
    // end.
    return new TraceRecording(this, options, reloads ? () => void this.stopRecording() : undefined);
  }

  async #startRecording(reloads: boolean): Promise<void> {
    if (this.#state !== 'Idle') {
      return;
    }
    // Set before the first wait, so that a second call finds the panel busy and returns above.
    this.#setState('StartPending');
    const pane = new StatusPane(
      {showTimer: true, showProgress: true, hideStopButton: true},
      () => void this.stopRecording(),
    );
    this.#setStatusPane(pane, UIStrings.initializingProfiler);
    // Needs the state from above: in other states recordingProgress() ignores the value.
    this.recordingProgress(0);
    // Stays null if creating the recording throws. #recordingFailed() then compares it with a
    // #recording that is null as well, and shows the message.
    let recording: Recording | null = null;
    await untilTargetsAreThere(this.flavor.isNode);
    try {
      recording = this.#createRecording(reloads);
      // Stored before the start, so that a trace from the app can find this recording and dispose
      // of it even while it is starting.
      this.#recording = recording;
      await recording.start();
    } catch (error) {
      await this.#recordingFailed(recording, error);
      return;
    }
    // If a trace from the app took over during the start, the state and the pane belong to that
    // one now.
    if (this.#recording === recording) {
      this.#setState('Recording');
      pane.updateStatus(i18nString(UIStrings.profiling));
      pane.enableAndFocusButton();
      pane.startTimer();
      // A recording that ends by itself is received as if the user had stopped it. If the user was
      // faster, stopRecording() finds another state and does nothing.
      void recording.untilOver().then(() => {
        if (this.#recording === recording) {
          void this.stopRecording();
        }
      });
    }
  }

  /**
   * The button, a reload and the recording's own end can all call this. The first call leaves the
   * 'Recording' state before any wait, so the others have no effect.
   */
  async stopRecording(): Promise<void> {
    if (this.#state === 'Recording' && this.#recording) {
      await this.#receive(this.#recording);
    }
  }

  /** The mobile runtime sends a trace that it has recorded by itself. It takes the place of a recording of ours. */
  rnPrepareForTraceCapturedInBackground(): void {
    // While a trace is loading there is no recording to interrupt, and the new one waits below.
    const interrupted = this.#state === 'Loading' ? null : this.#recording;
    let recording: Recording;
    try {
      // Its events follow at once, whatever the panel is busy with.
      recording = new BackgroundRecording(this);
    } catch (error) {
      this.#whenFree(() => this.#showFailure(messageOf(error)));
      return;
    }
    const receive = (): void => void this.#receive(recording);
    if (interrupted) {
      // Not waited for. The interrupted recording's own methods see another one in #recording when
      // they resume, and drop their results.
      void interrupted.dispose(true);
      receive();
    } else {
      this.#whenFree(receive);
    }
  }

  async #receive(recording: Recording): Promise<void> {
    // For a recording that was interrupted or one that had to wait, this is the moment when the
    // new one takes over.
    this.#recording = recording;
    this.#setState('StopPending');
    this.#setStatusPane(
      new StatusPane({showProgress: true, hideStopButton: true}, () => {}),
      UIStrings.stoppingTimeline,
    );
    this.loadingProgress(0);
    let file: TraceFile;
    let origin: TraceOrigin;
    try {
      file = await recording.stop();
      // Follows the end of the recording without another wait, because the origin notes which
      // document the page shows at this moment.
      origin = new TraceOrigin(recording.profiledTarget);
    } catch (error) {
      await this.#recordingFailed(recording, error);
      return;
    }
    // Otherwise another recording has taken over and has disposed of this one, so its events are
    // dropped.
    if (this.#recording === recording) {
      this.#recording = null;
      // The state becomes 'Loading' before the next wait. A trace that the app sends from now on
      // waits for its turn instead of interrupting.
      this.loadingStarted();
      await recording.dispose(true);
      await this.#parseAndShow(file, {isFresh: recording.isFresh, origin});
    }
  }

  async #recordingFailed(recording: Recording | null, error: unknown): Promise<void> {
    // If another recording has taken over, this one is disposed of already.
    if (recording === this.#recording) {
      // Cleared before the wait, so that a second failure of the same recording isn't shown too.
      // The state stays pending until the message appears.
      this.#recording = null;
      await recording?.dispose();
      // Without a recording there are no events, and the message comes without a download button.
      this.#showFailure(messageOf(error), recording?.eventsSoFar());
    }
  }

  /**
   * Usage runs from 0 to 1, so 0.4 shows as 40%. Reports that arrive after the stop are ignored,
   * because the pane then shows other progress.
   */
  recordingProgress(usage: number): void {
    if (this.#state === 'Recording' || this.#state === 'StartPending') {
      this.#statusPane?.updateProgressBar(i18nString(UIStrings.bufferUsage), usage * 100);
    }
  }

  // Loading

  /** The origin is that of a trace which was recorded in this session, only not by this panel. */
  #load(start: (client: TimelineLoaderClient) => TimelineLoader, origin?: TraceOrigin): void {
    // Each load gets a client of its own that remembers the origin, which the loader doesn't know
    // about. The other calls go straight to the panel.
    const client: TimelineLoaderClient = {
      loadingStarted: () => this.loadingStarted(),
      loadingProgress: fraction => this.loadingProgress(fraction),
      processingStarted: () => this.processingStarted(),
      loadingComplete: (events, exclusiveFilter, metadata) =>
        this.loadingComplete(events, exclusiveFilter, metadata, origin),
    };
    this.#whenFree(() => {
      // Set before the loader starts, so that a load asked for right after this one waits, even if
      // the loader reports its start later.
      this.#setState('Loading');
      start(client);
    });
  }

  loadFromFile(file: Blob): void {
    // A file comes without an origin, so its ids aren't looked up in the live targets.
    this.#load(client => TimelineLoader.loadFromFile(file, client));
  }

  loadFromURL(url: string): void {
    this.#load(client => TimelineLoader.loadFromURL(url, client));
  }

  loadFromEvents(events: readonly Event[], metadata?: MetaData): void {
    // The origin is made now and not when the load gets its turn, since the page may show another
    // document by then.
    this.#load(client => TimelineLoader.loadFromEvents(events, client, metadata), new TraceOrigin());
  }

  loadFromCpuProfile(profile: Protocol.Profiler.Profile, profiled: Target): void {
    this.#load(client => TimelineLoader.loadFromCpuProfile(profile, client), new TraceOrigin(profiled));
  }

  openWithSources(): void {
    const trace = this.traceView.trace();
    if (trace) {
      openTraceInRehydratedWindow(new Blob([...traceJsonGenerator(trace.rawEvents, trace.metadata)]));
    }
  }

  selectFileToLoad(): void {
    this.#fileSelector.click();
  }

  /**
   * A file goes before a URL. Of a list of URLs the first line that parses is taken, which skips
   * comment lines beginning with #. A drop with neither is ignored and not counted as an import.
   */
  handleDrop(dataTransfer: DataTransfer): void {
    const [file] = dataTransfer.files;
    const url = dataTransfer
      .getData('text/uri-list')
      .split(/\r?\n/)
      .find(line => URL.canParse(line));
    if (file) {
      this.loadFromFile(file);
    } else if (url) {
      this.loadFromURL(url);
    } else {
      return;
    }
    userMetrics.actionTaken(UsageAction.PerfPanelTraceImported);
  }

  /**
   * Called by the loaders, and by #receive() once a recording has delivered its events.
   */
  loadingStarted(): void {
    this.#traceLoadStart = performance.now();
    this.#setState('Loading');
    this.#setStatusPane(new StatusPane({showProgress: true, hideStopButton: true}, () => {}), UIStrings.loadingProfile);
    this.loadingProgress(0);
  }

  loadingProgress(fraction: number): void {
    this.#statusPane?.updateProgressBar(i18nString(UIStrings.received), fraction * 100);
  }

  /**
   * Keeps the pane and its bar. The bar starts over when the parser reports its first progress.
   */
  processingStarted(): void {
    this.#statusPane?.updateStatus(i18nString(UIStrings.processingProfile));
  }

  async loadingComplete(
    traceEvents: readonly Event[],
    exclusiveFilter: TraceFilter | null,
    metadata: MetaData | null,
    origin?: TraceOrigin,
  ): Promise<void> {
    // Not fresh even with an origin: scripts can then be found in the live targets, but
    // targetForEvent() gives no target for other uses.
    await this.#parseAndShow({traceEvents, metadata: metadata ?? {}}, {isFresh: false, exclusiveFilter, origin});
  }

  /**
   * Leaves the panel either back at 'Idle' or with a failure message, so waiting work gets its
   * turn sooner or later.
   */
  async #parseAndShow(file: TraceFile, options: ParseOptions): Promise<void> {
    // Without events there is nothing to parse, and the last view returns without a message.
    if (!file.traceEvents.length) {
      this.#backToLastView();
      return;
    }
    this.processingStarted();
    const onProgress = (fraction: number): void =>
      this.#statusPane?.updateProgressBar(i18nString(UIStrings.processed), fraction * 100);
    try {
      const trace = await parseTrace(file, {...options, onProgress});
      // Shown before it enters the history, so a trace that can't be shown isn't kept.
      this.traceView.show(this.#content, this.#statusContainer);
      this.traceView.setTrace(trace);
      this.#history.addRecording(trace);
    } catch (error) {
      console.error(error);
      // The failure may have come after the trace was set, so the view drops it. Closing the
      // message then shows the entry that is active in the history.
      this.traceView.setTrace(null);
      this.traceView.detach();
      this.#showFailure(messageOf(error), file.traceEvents);
      return;
    }
    // The start is passed as a value, because the next line can begin a waiting load that
    // overwrites the field before the time is measured.
    this.#reportLoadTime(this.#traceLoadStart);
    this.#backToLastView();
  }

  #reportLoadTime(start: number): void {
    // A timeout set within a frame callback normally runs after that frame is drawn, so the time
    // includes the first drawing.
    requestAnimationFrame(() =>
      setTimeout(() => {
        const measure = performance.measure('TraceLoad', {start, end: performance.now()});
        userMetrics.performanceTraceLoad(measure);
        this.element.dispatchEvent(new TraceLoadEvent(measure.duration));
      }),
    );
  }

  // Saving

  async saveToFile(isEnhanced = false, withAnnotations = false): Promise<void> {
    // Kept in a variable, so that the same trace is saved even if the user changes the view during
    // the wait below.
    const trace = this.traceView.trace();
    if (this.#state !== 'Idle' || !trace) {
      return;
    }
    if (isEnhanced) {
      // An enhanced trace contains the source maps, which for a fresh recording may still be on
      // their way. For a loaded trace the promise is already settled.
      await trace.sourceMapsCollected;
    }
    // The method is bound because it is handed over without its object. Undefined leaves the
    // annotations out.
    const serializeModifications = withAnnotations
      ? trace.modifications.serialize.bind(trace.modifications)
      : undefined;
    await saveFile(fileForTrace(trace.rawEvents, trace.metadata, {isEnhanced, serializeModifications}));
  }
}
