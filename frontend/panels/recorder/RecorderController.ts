/*
 * Connects the toolbar and the pages of the recorder panel with the storage, the recording control
 * and the replay control. Events of the page elements arrive through listeners in the templates.
 * Edits go through #edit, which shows the new flow at once and stores it afterwards, while
 * recorded steps and changes from other windows come in through callbacks. All of them end in
 * #show, the one place that replaces the current recording together with its sections, so the two
 * always match. Failures that the user should see are put into `problem` and drawn above the page.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {RecorderExtensionEndpoint} from '#models/extensions/RecorderExtensionEndpoint.ts';
import '#ui/components/buttons/Button.ts';
import {createFileSelectorElement} from '#ui/legacy/controls/UIUtils.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {ConfirmDialog} from '#ui/legacy/overlays/ConfirmDialog.ts';
import {html, nothing, type PropertyDeclarations, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {CreateRecordingView, RecordingStartedEvent} from './components/CreateRecordingView.ts';
import './components/CreateRecordingView.ts';
import {EXTENSIONS_HELP, RECORDER_HELP} from './components/helpPages.ts';
import {RecorderElement} from './components/RecorderElement.ts';
import type {DeleteRecordingEvent, OpenRecordingEvent} from './components/RecordingListView.ts';
import './components/RecordingListView.ts';
import type {
  CopyFailed,
  NetworkConditionsChanged,
  PlayRecordingEvent,
  RecordingTitleChangedEvent,
  RecordingView,
  TimeoutChanged,
} from './components/RecordingView.ts';
import './components/RecordingView.ts';
import type {
  AddBreakpointEvent,
  AddStep,
  RemoveBreakpointEvent,
  RemoveStep,
  StepChanged,
} from './components/StepView.ts';
import {RecorderShortcutHelper} from './controllers/RecorderShortcutHelper.ts';
import type {RequestSelectorAttributeEvent} from './controllers/SelectorPicker.ts';
import {createBuiltInConverters} from './converters/builtInConverters.ts';
import type {Converter} from './converters/Converter.ts';
import {ExtensionConverter} from './converters/ExtensionConverter.ts';
import {exportRecording} from './exportRecording.ts';
import {ExtensionManager} from './extensions/ExtensionManager.ts';
import {isImportAllowed, readRecording} from './importRecording.ts';
import {RecorderSettings, toReplaySpeed} from './models/RecorderSettings.ts';
import {settingsOf} from './models/RecordingSettings.ts';
import {RecordingStorage, type StoredRecording} from './models/RecordingStorage.ts';
import type {UserFlow} from './models/Schema.ts';
import {parse} from './models/SchemaUtils.ts';
import {ScreenshotStorage} from './models/ScreenshotStorage.ts';
import {buildSections, type RecordingSection} from './models/Section.ts';
import {RecordingControl, type RecordingRequest} from './RecordingControl.ts';
import {ReplayControl} from './ReplayControl.ts';
import styles from './recorderController.css?inline';
import * as Edits from './recordingEdits.ts';
import {GET_EXTENSIONS, renderToolbar} from './renderToolbar.ts';
import {loadScreenshots} from './SectionScreenshots.ts';
import {listShortcuts} from './shortcuts.ts';

const UIStrings = {
  header: 'Nothing recorded yet',
  recordingDescription: 'Use recordings to create automated end-to-end tests or performance traces.',
  learnMore: 'Learn more',
  createRecording: 'Create recording',
  /** @example {Recording is missing `title`} error */
  importError: 'Import error: {error}',
  /** @example {Missing main page target} error */
  startError: 'The recording could not start: {error}',
  /** @example {Connection lost} error */
  exportError: 'The recording could not be exported: {error}',
  /** @example {Connection lost} error */
  copyError: 'Nothing was copied: {error}',
  changedElsewhere: 'This recording was changed in another window. Would you like to reload it?',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/RecorderController', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The first two names also serve as values of the toolbar's selection, next to the storage names
 * of recordings; #open tells them apart.
 */
export type Page = 'StartPage' | 'AllRecordingsPage' | 'CreateRecordingPage' | 'RecordingPage';

/**
 * Sent when a recording starts and again when it has stopped. It is composed, so listeners outside
 * the shadow root receive it too.
 */
export class RecordingStateChangedEvent extends Event {
  static readonly eventName = 'recordingstatechanged';
  readonly recording: UserFlow;
  constructor(recording: UserFlow) {
    super(RecordingStateChangedEvent.eventName, {bubbles: true, composed: true});
    this.recording = recording;
  }
}

export class ReplayFinishedEvent extends Event {
  static readonly eventName = 'replayfinished';
  constructor() {
    super(ReplayFinishedEvent.eventName, {bubbles: true, composed: true});
  }
}

/** What stays as it is when the current recording changes. */
interface ShowOptions {
  /**
   * Breakpoints are indexes of steps. Keep them only if the steps stay in place, or if the caller
   * puts in corrected indexes afterwards.
   */
  keepBreakpoints?: boolean;
}

/** The content of the panel: one of four pages, below the toolbar. It owns the current recording. */
export class RecorderController extends RecorderElement {
  static override readonly sheets = [styles];
  static override readonly properties: PropertyDeclarations = {
    currentPage: {state: true},
    problem: {state: true},
    exportMenuExpanded: {state: true},
    extensionConverters: {state: true},
    replayExtensions: {state: true},
  };

  /**
   * `declare` keeps these properties from becoming class fields, which would hide the accessors
   * that Lit defines for them. That is why they get their first values in the constructor.
   */
  declare private currentPage: Page;
  /** Why the last import, export, copy or start failed. */
  declare private problem?: string;
  declare private exportMenuExpanded: boolean;
  declare private extensionConverters: Converter[];
  declare private replayExtensions: RecorderExtensionEndpoint[];

  readonly #storage = RecordingStorage.instance();
  readonly #settings = new RecorderSettings();
  readonly #shortcutHelper = new RecorderShortcutHelper();
  /**
   * The indentation is read once, so a later change of the setting does not reach these
   * converters.
   */
  readonly #builtInConverters = createBuiltInConverters(moduleSetting<string>('text-editor-indent').get());
  /**
   * Where cancelling the form for a new recording leads back to.
   */
  #previousPage: Page;
  /**
   * This field and #sections are not reactive, so whoever replaces them has to request an update,
   * as #show does.
   */
  #recording?: StoredRecording;
  #sections: RecordingSection[] = [];

  /**
   * The controls get functions instead of values, because #show replaces the recording and the
   * array of sections each time.
   */
  readonly #recorder = new RecordingControl({
    sections: () => this.#sections,
    requestUpdate: () => this.requestUpdate(),
    recordingUpdated: recording => {
      this.#show(recording);
      // Two renderings must finish before scrolling: this element's, which hands the new step to
      // the view, and then the view's own, which makes the list longer.
      void this.updateComplete.then(async () => {
        await this.#recordingView?.updateComplete;
        this.#recordingView?.scrollToBottom();
      });
    },
    recordingStarted: flow => {
      this.#setPage('RecordingPage');
      this.dispatchEvent(new RecordingStateChangedEvent(flow));
    },
    recordingStopped: flow => this.dispatchEvent(new RecordingStateChangedEvent(flow)),
  });

  readonly #replay = new ReplayControl({
    recording: () => this.#recording,
    sections: () => this.#sections,
    requestUpdate: () => this.requestUpdate(),
    replayFinished: () => this.dispatchEvent(new ReplayFinishedEvent()),
  });

  constructor() {
    super();
    // Field initializers run before this line, so the storage can already be asked whether it has
    // recordings.
    this.currentPage = this.#startPage();
    this.#previousPage = this.currentPage;
    this.exportMenuExpanded = false;
    const manager = ExtensionManager.instance();
    manager.addEventListener('extensionsUpdated', ({data}) => this.#setExtensions(data));
    // The event reports only later changes, so the extensions that are already there are read
    // once.
    this.#setExtensions(manager.extensions());
    this.#storage.addEventListener('ChangedElsewhere', () => this.#followStorage());
    this.addEventListener('setrecording', event => void this.#onSetRecording(event));
  }

  /** Ends a running recording. Hiding the panel doesn't. */
  async close(): Promise<void> {
    if (this.#recorder.isRecording) {
      await this.#stopRecording();
    }
  }

  getUserFlow(): UserFlow | undefined {
    return this.#recording?.flow;
  }

  /**
   * Null unless the recording page has been rendered, hence the optional calls on it.
   */
  get #recordingView(): RecordingView | null {
    return this.renderRoot.querySelector('rorezuvu-recording-view');
  }

  /**
   * Starting and stopping take time. Counting that time as busy keeps an import or a replay from
   * replacing the recording in between.
   */
  get #isBusyRecording(): boolean {
    return this.#recorder.isRecording || this.#recorder.isToggling;
  }

  /**
   * A plugin with both capabilities lands in both lists. The index given to a converter counts the
   * exporting plugins only: if the first plugin can only replay and the second exports, the second
   * gets index 0.
   */
  #setExtensions(plugins: RecorderExtensionEndpoint[]): void {
    const having = (capability: 'export' | 'replay') =>
      plugins.filter(plugin => plugin.getCapabilities().includes(capability));
    this.extensionConverters = having('export').map((plugin, index) => new ExtensionConverter(index, plugin));
    this.replayExtensions = having('replay');
  }

  #startPage(): Page {
    return this.#storage.getRecordings().length ? 'AllRecordingsPage' : 'StartPage';
  }

  #setPage(page: Page): void {
    // Choosing the page that is already shown must not overwrite #previousPage, or cancelling the
    // form would lead back to the form itself.
    if (page !== this.currentPage) {
      this.#previousPage = this.currentPage;
      this.currentPage = page;
    }
  }

  /** Makes the recording the current one and ends a running replay. */
  #show(recording?: StoredRecording, {keepBreakpoints = false}: ShowOptions = {}): void {
    this.#replay.reset();
    if (!keepBreakpoints) {
      this.#replay.breakpointIndexes = new Set();
    }
    // Screenshots are carried over by position, and only within the same recording, so that they
    // don't vanish while they are loaded again. If a fourth section joins three, the first three
    // keep theirs and the fourth starts without one.
    const previous = this.#recording?.storageName === recording?.storageName ? this.#sections : [];
    this.#recording = recording;
    this.#sections = recording ? buildSections(recording.flow.steps) : [];
    for (const [index, section] of this.#sections.entries()) {
      section.screenshot = previous[index]?.screenshot;
    }
    this.requestUpdate();
    if (recording) {
      // Loading is not awaited: the page appears at once, and a second update follows when the
      // load is done.
      void loadScreenshots(recording.storageName, this.#sections).then(() => this.requestUpdate());
    }
  }

  async #open(storageName: string): Promise<void> {
    // A stored recording is tried first, then the two page names. Any other value, such as the
    // name of a recording that has been deleted meanwhile, changes nothing.
    const recording = this.#storage.getRecording(storageName);
    if (recording) {
      this.#show(recording);
      this.#setPage('RecordingPage');
    } else if (storageName === 'StartPage' || storageName === 'AllRecordingsPage') {
      this.#show();
      this.#setPage(storageName);
    }
  }

  /**
   * Edits the current recording. While it is still being recorded, the edit is made to what the session has, which may
   * already be a step further. The indexes of steps hold for both.
   */
  #edit(change: (flow: UserFlow) => UserFlow, options?: ShowOptions): void {
    const recording = this.#recording;
    if (!recording) {
      throw new Error('Current recording expected to be defined.');
    }
    const {session} = this.#recorder;
    // `change` gets either the session's flow or the shown one, so it must compute from its
    // argument and not from #recording. It must also return a new flow: the old one is still
    // needed below for the comparison.
    const flow = change(session ? Edits.shareSteps(session.cloneUserFlow(), recording.flow) : recording.flow);
    // Without this the session would go on from its own flow, and its next step would bring back
    // the state before the edit.
    session?.overwriteUserFlow(flow);
    // Show it before storing it: the next edit may come at once and must build on this one.
    this.#show({...recording, flow}, options);
    // The flow from before the edit goes along as the state that the storage is expected to hold.
    // During a session this is left out, and the edit is stored without that comparison.
    void this.#store({...recording, flow}, session ? undefined : recording.flow);
  }

  async #store({storageName, flow}: StoredRecording, known?: UserFlow): Promise<void> {
    // A false result means that the stored flow was not the expected one. If the user agrees to
    // reload, the stored flow replaces the edit on the screen; otherwise the second call leaves
    // out `known`, and the edit overwrites what the other window wrote.
    if (await this.#storage.updateRecording(storageName, flow, known)) {
      return;
    }
    if (
      await ConfirmDialog.show(i18nString(UIStrings.changedElsewhere), undefined, undefined, {
        jslogContext: 'reload-recording-confirmation',
      })
    ) {
      await this.#open(storageName);
    } else {
      await this.#storage.updateRecording(storageName, flow);
    }
  }

  /** Shows what another window has stored, so that the next edit builds on it. Leaves a recording that it has deleted. */
  #followStorage(): void {
    // The toolbar and the list read the storage while rendering, so they need an update even if
    // the current recording is unaffected.
    this.requestUpdate();
    if (this.currentPage === 'StartPage' || this.currentPage === 'AllRecordingsPage') {
      // The other window may have saved the first recording or deleted the last one, which swaps
      // these two pages.
      this.#setPage(this.#startPage());
    }
    const shown = this.#recording;
    const stored = shown && this.#storage.getRecording(shown.storageName);
    const {session} = this.#recorder;
    // Compares the JSON text, so the order of members counts as well.
    const isSame = (flow: UserFlow): boolean => JSON.stringify(flow) === JSON.stringify(shown?.flow);
    // A step that is just being recorded would get lost, and a replay would end.
    const isBusy = this.#replay.state.isPlaying || (session && !isSame(session.cloneUserFlow()));
    if (!shown || isBusy) {
      return;
    }
    // During a session a deleted recording stays open, because it is still being recorded.
    if (!stored && !session) {
      this.#show();
      this.#setPage(this.#startPage());
    }
    // With equal contents there is nothing to take over, and #show would only reset the replay.
    if (!stored || isSame(stored.flow)) {
      return;
    }
    session?.overwriteUserFlow(stored.flow);
    const flow = Edits.shareSteps(stored.flow, shown.flow);
    // With the same number of steps the indexes of breakpoints are kept. If five steps became
    // four, nothing tells which one is gone, so the breakpoints are cleared.
    this.#show({...stored, flow}, {keepBreakpoints: flow.steps.length === shown.flow.steps.length});
  }

  #steps(): UserFlow['steps'] {
    if (!this.#recording) {
      throw new Error('Current recording expected to be defined.');
    }
    return this.#recording.flow.steps;
  }

  readonly #onStepChanged = ({currentStep, newStep}: StepChanged): void => {
    // The step is looked up among the shown steps, where the event's step comes from; the index
    // then also holds for the session's flow.
    const index = Edits.indexOf(this.#steps(), currentStep);
    this.#edit(flow => Edits.replaceStep(flow, index, newStep), {keepBreakpoints: true});
  };

  readonly #onAddStep = ({stepOrSection, position}: AddStep): void => {
    const index = Edits.insertionIndex(this.#steps(), this.#sections, stepOrSection, position);
    // An insertion moves the steps behind it, so the breakpoints need new indexes. #show is told
    // to leave the set alone, and the corrected one is put in after the edit.
    const breakpoints = Edits.breakpointsAfterInsertion(this.#replay.breakpointIndexes, index);
    this.#edit(flow => Edits.insertStep(flow, index, {type: 'waitForElement', selectors: ['body']}), {
      keepBreakpoints: true,
    });
    this.#replay.breakpointIndexes = breakpoints;
    userMetrics.recordingEdited(2);
  };

  readonly #onRemoveStep = ({step}: RemoveStep): void => {
    // The index has to be found before the edit, since the step is no longer in the list
    // afterwards.
    const index = Edits.indexOf(this.#steps(), step);
    const breakpoints = Edits.breakpointsAfterRemoval(this.#replay.breakpointIndexes, index);
    this.#edit(flow => Edits.removeStep(flow, index), {keepBreakpoints: true});
    this.#replay.breakpointIndexes = breakpoints;
    userMetrics.recordingEdited(3);
  };

  readonly #onAddAssertion = async (): Promise<void> => {
    // Assertions can be added only while recording; otherwise the event is ignored.
    if (!this.#recorder.session) {
      return;
    }
    // The length is taken from the flow that #edit passes in. If four steps are shown but the
    // session already has five, the assertion goes to index 5, behind the step that is not shown
    // yet.
    this.#edit(flow => Edits.insertStep(flow, flow.steps.length, {type: 'waitForElement', selectors: [['.cls']]}), {
      keepBreakpoints: true,
    });
    userMetrics.recordingAssertion(1);
    // The new step must have reached the view before the view can open it.
    await this.updateComplete;
    await this.#recordingView?.openLastStep();
  };

  readonly #onBreakpoint = ({type, index}: AddBreakpointEvent | RemoveBreakpointEvent): void => {
    // The set is replaced and not changed, so the one that the view got with its last rendering
    // stays as it was. Adding an index twice has no effect.
    const indexes = new Set(this.#replay.breakpointIndexes);
    if (type === 'addbreakpoint') {
      indexes.add(index);
    } else {
      indexes.delete(index);
    }
    this.#replay.breakpointIndexes = indexes;
  };

  async #startRecording(request: RecordingRequest): Promise<void> {
    this.problem = undefined;
    try {
      await this.#recorder.start(request);
    } catch (error) {
      // A failed start leaves no current recording and leads back to the form, with the reason
      // above it.
      this.#show();
      this.#setPage('CreateRecordingPage');
      this.problem = i18nString(UIStrings.startError, {error: messageOf(error)});
    }
  }

  async #stopRecording(): Promise<void> {
    this.problem = undefined;
    await this.#recorder.stop();
  }

  /**
   * The buttons pass their event, while the keyboard action calls this without one.
   */
  readonly #onCreate = (event?: Event): void => {
    event?.stopPropagation();
    this.#setPage('CreateRecordingPage');
    this.problem = undefined;
  };

  async #delete(storageName: string): Promise<void> {
    await this.#storage.deleteRecording(storageName);
    await ScreenshotStorage.instance().deleteScreenshotsForRecording(storageName);
    this.#show();
    // The page is chosen after the deletion, so removing the last recording leads to the start
    // page and not to an empty list.
    this.#setPage(this.#startPage());
    this.problem = undefined;
  }

  async #add(flow: UserFlow): Promise<void> {
    // What the storage returns is shown, not the bare flow, because later edits need its storage
    // name.
    this.#show(await this.#storage.saveRecording(flow));
    this.#setPage('RecordingPage');
    this.problem = undefined;
  }

  async #onSetRecording(event: Event): Promise<void> {
    if (!this.#isBusyRecording) {
      await this.#add(parse(JSON.parse((event as CustomEvent<string>).detail)));
    }
  }

  readonly #onImport = async (): Promise<void> => {
    this.problem = undefined;
    if (await isImportAllowed()) {
      createFileSelectorElement(file => void this.#importFile(file)).click();
    }
  };

  async #importFile(file: File): Promise<void> {
    // A recording may have been started while the user looked for the file.
    if (this.#isBusyRecording) {
      return;
    }
    // Reading the file and saving the recording are both covered, so either failure shows up as an
    // import error.
    try {
      await this.#add(await readRecording(file));
    } catch (error) {
      this.problem = i18nString(UIStrings.importError, {error: messageOf(error)});
    }
  }

  async #export(value: unknown): Promise<void> {
    if (typeof value !== 'string') {
      throw new Error('Invalid export option value');
    }
    // This menu entry opens a help page and stands for no converter, so it is handled before a
    // recording is required.
    if (value === GET_EXTENSIONS) {
      openInNewTab(EXTENSIONS_HELP);
      return;
    }
    if (!this.#recording) {
      throw new Error('No recording selected');
    }
    const converters = [...this.#builtInConverters, ...this.extensionConverters];
    // The built-in converters come first in the list and win if an extension's converter has the
    // same id.
    const converter = converters.find(item => item.getId() === value);
    if (!converter) {
      throw new Error(`There is no converter "${value}"`);
    }
    try {
      await exportRecording(this.#recording.flow, converter);
    } catch (error) {
      this.problem = i18nString(UIStrings.exportError, {error: messageOf(error)});
    }
  }

  /**
   * Replays with the speed from the settings, for the keyboard action and the list. The recording
   * page passes its own options to the replay control instead.
   */
  async #replayAsUsual(): Promise<void> {
    this.problem = undefined;
    await this.#replay.play({targetPanel: 'vavezo-recorder', speed: toReplaySpeed(this.#settings.speed)});
  }

  /**
   * Also decides in handleActions, so an action that arrives at the wrong moment does nothing.
   */
  isActionPossible(actionId: string): boolean {
    const {isPlaying} = this.#replay.state;
    switch (actionId) {
      case 'vavezo-recorder.create-recording':
        return !isPlaying && !this.#isBusyRecording;
      case 'vavezo-recorder.start-recording':
        // This stays possible during a recording, because the same action then stops it.
        return !isPlaying;
      case 'vavezo-recorder.replay-recording':
        return !isPlaying && !this.#isBusyRecording && this.currentPage === 'RecordingPage';
      case 'vavezo-recorder.toggle-code-view':
        return this.currentPage === 'RecordingPage';
      default:
        return false;
    }
  }

  handleActions(actionId: string): void {
    if (!this.isActionPossible(actionId)) {
      return;
    }
    switch (actionId) {
      case 'vavezo-recorder.create-recording':
        this.#onCreate();
        break;
      case 'vavezo-recorder.start-recording':
        this.#toggleRecording();
        break;
      case 'vavezo-recorder.replay-recording':
        void this.#replayAsUsual();
        break;
      case 'vavezo-recorder.toggle-code-view':
        this.#recordingView?.showCodeToggle();
        break;
    }
  }

  #toggleRecording(): void {
    // The form exists only on the page for a new recording. If it is there, the action submits it
    // with what the user has entered; if not, the action stops a running recording or starts one
    // with the default title and selectors.
    const form = this.renderRoot.querySelector<CreateRecordingView>('rorezuvu-create-recording-view');
    if (form) {
      this.#shortcutHelper.handleShortcut(() => form.startRecording());
    } else if (this.#recorder.isRecording) {
      void this.#stopRecording();
    } else {
      this.#shortcutHelper.handleShortcut(() => {
        const {defaultTitle, defaultSelectors, selectorAttribute} = this.#settings;
        void this.#startRecording({name: defaultTitle, selectorTypesToRecord: defaultSelectors, selectorAttribute});
      });
    }
  }

  protected override render(): TemplateResult {
    return html`<div class="wrapper">
      ${this.#renderToolbar()}
      ${this.problem ? html`<div class="error" role="alert">${this.problem}</div>` : nothing}
      ${this.#renderPage()}
    </div>`;
  }

  #renderToolbar(): TemplateResult {
    const {isPlaying, isPausedOnBreakpoint} = this.#replay.state;
    // Without a recording the page name is the selection. Importing needs no idle state, only that
    // nothing is being recorded: during a replay it is allowed, and showing the imported recording
    // ends the replay.
    return renderToolbar({
      recordings: this.#storage.getRecordings(),
      selected: this.#recording?.storageName ?? this.currentPage,
      hasRecording: this.#recording !== undefined,
      isIdle: !isPlaying && !this.#isBusyRecording,
      isPaused: isPausedOnBreakpoint,
      canImport: !this.#isBusyRecording,
      isExportMenuOpen: this.exportMenuExpanded,
      // A function, because the button is not in the document yet when the first template is
      // built.
      exportMenuOrigin: () => this.renderRoot.querySelector<HTMLElement>('#export')!,
      builtInConverters: this.#builtInConverters,
      extensionConverters: this.extensionConverters,
      shortcuts: listShortcuts(),
      onCreate: this.#onCreate,
      onSelect: value => void this.#open(value),
      onImport: () => void this.#onImport(),
      onExportClick: () => {
        this.problem = undefined;
        this.exportMenuExpanded = !this.exportMenuExpanded;
      },
      onExport: value => void this.#export(value),
      onExportMenuClose: () => {
        this.exportMenuExpanded = false;
      },
      onDelete: () => {
        if (this.#recording) {
          void this.#delete(this.#recording.storageName);
        }
      },
      onContinue: () => this.#replay.continue(),
      onStepOver: () => this.#replay.stepOver(),
    });
  }

  #renderPage(): unknown {
    switch (this.currentPage) {
      case 'StartPage':
        return this.#renderStartPage();
      case 'AllRecordingsPage':
        // Playing from the list must wait for #open: the replay takes the current recording, and
        // #show resets the replay, so the other order would end it again.
        return html`<rorezuvu-recording-list-view
          .recordings=${this.#storage.getRecordings().map(({storageName, flow}) => ({storageName, name: flow.title}))}
          @createrecording=${this.#onCreate}
          @deleterecording=${(event: DeleteRecordingEvent) => void this.#delete(event.storageName)}
          @openrecording=${(event: OpenRecordingEvent) => void this.#open(event.storageName)}
          @playrecording=${async (event: OpenRecordingEvent) => {
            await this.#open(event.storageName);
            await this.#replayAsUsual();
          }}></rorezuvu-recording-list-view>`;
      case 'CreateRecordingPage':
        return html`<rorezuvu-create-recording-view .data=${{recorderSettings: this.#settings}}
          @recordingstarted=${(event: RecordingStartedEvent) => void this.#startRecording(event)}
          @recordingcancelled=${() => this.#setPage(this.#previousPage)}></rorezuvu-create-recording-view>`;
      case 'RecordingPage':
        return this.#renderRecordingPage();
    }
  }

  #renderStartPage(): TemplateResult {
    return html`<div class="empty-state" jslog=${VisualLogging.section('start-view')}>
      <h1>${i18nString(UIStrings.header)}</h1>
      <div class="description">${i18nString(UIStrings.recordingDescription)}
        <x-link href=${RECORDER_HELP} jslog=${VisualLogging.link('learn-more').track({click: true})}>${i18nString(UIStrings.learnMore)}</x-link>
      </div>
      <rorezuvu-button .data=${{variant: 'tonal', jslogContext: 'vavezo-recorder.create-recording'}} @click=${this.#onCreate}
        >${i18nString(UIStrings.createRecording)}</rorezuvu-button>
    </div>`;
  }

  #renderRecordingPage(): unknown {
    const recording = this.#recording?.flow;
    // Without a current recording the page stays empty.
    if (!recording) {
      return nothing;
    }
    const replay = this.#replay;
    // The handlers for title and timeout spread the flow into a new object, as #edit requires.
    // Playing clears an old problem first, so the alert doesn't outlast the failure it describes.
    return html`<rorezuvu-recording-view
      .data=${{
        recording,
        sections: this.#sections,
        settings: settingsOf(recording),
        recorderSettings: this.#settings,
        isRecording: this.#recorder.isRecording,
        recordingTogglingInProgress: this.#recorder.isToggling,
        replayState: replay.state,
        currentStep: replay.currentStep,
        currentError: replay.error,
        lastReplayResult: replay.lastResult,
        replayAllowed: true,
        breakpointIndexes: replay.breakpointIndexes,
        builtInConverters: this.#builtInConverters,
        extensionConverters: this.extensionConverters,
        replayExtensions: this.replayExtensions,
        extensionDescriptor: replay.viewDescriptor,
      }}
      @networkconditionschanged=${({data}: NetworkConditionsChanged) =>
        this.#edit(flow => Edits.setNetworkConditions(flow, data))}
      @timeoutchanged=${({data}: TimeoutChanged) => this.#edit(flow => ({...flow, timeout: data}))}
      @recordingtitlechanged=${({title}: RecordingTitleChangedEvent) => this.#edit(flow => ({...flow, title}))}
      @requestselectorattribute=${({send}: RequestSelectorAttributeEvent) => send(recording.selectorAttribute)}
      @recordingfinished=${() => void this.#stopRecording()}
      @stepchanged=${this.#onStepChanged}
      @addstep=${this.#onAddStep}
      @removestep=${this.#onRemoveStep}
      @addbreakpoint=${this.#onBreakpoint}
      @removebreakpoint=${this.#onBreakpoint}
      @playrecording=${({data}: PlayRecordingEvent) => {
        this.problem = undefined;
        void replay.play(data);
      }}
      @abortreplay=${() => replay.abort()}
      @recorderextensionviewclosed=${() => replay.closeView()}
      @copyfailed=${({error}: CopyFailed) => {
        this.problem = i18nString(UIStrings.copyError, {error: messageOf(error)});
      }}
      @addassertion=${this.#onAddAssertion}></rorezuvu-recording-view>`;
  }
}

/**
 * Anything can be thrown, not just errors. For new Error('Connection lost') this gives 'Connection
 * lost', where String() would put 'Error: ' in front.
 */
function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

customElements.define('rorezuvu-recorder-controller', RecorderController);

/**
 * Gives createElement and querySelector the right type for this tag name.
 */
declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-recorder-controller': RecorderController;
  }
}
