import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {type LiveLocation, LiveLocationPool} from '#models/bindings/LiveLocation.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {continueTyping, isTyping, resumeTyping} from '#ui/legacy/dom/typing.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {isSnippetsUISourceCode} from '../../snippets/ScriptSnippetFileSystem.ts';
import type {DebuggerSidebarContent} from '../DebuggerSidebar.ts';
import {SourcesView} from '../editor/SourcesView.ts';
import {DebuggerPausedMessage, describePause} from './DebuggerPausedMessage.ts';
import {DebugToolbar, LONG_RESUME_DURATION} from './DebugToolbar.ts';
import {PausedInfobar} from './PausedInfobar.ts';
import {PausedOverlayLog} from './PausedOverlayLog.ts';
import {CallStackSidebarPane} from './panes/CallStackSidebarPane.ts';
import {ScopeChainSidebarPane} from './panes/ScopeChainSidebarPane.ts';

/**
 * A step pauses again within this time. Waiting keeps the view from switching to another paused target between two
 * steps.
 */
const SWITCH_TARGET_DELAY = 500;
/**
 * An edit may move the execution line, also to the tab with the running text. For this long after an edit, the cursor
 * doesn't follow it within that file or out of it.
 */
const EDIT_QUIET_INTERVAL = 200;

interface Panel {
  readonly debuggerSidebarButton: ToolbarButton;
  readonly debuggerSidebar: {expandThreads(): void};
  sourcesView(): SourcesView;
  revealDebuggerSidebar(omitFocus?: boolean): Promise<boolean>;
}

/** Pauses, resumes and steps the current target, and owns the `DebuggerPausedDetails` flavor. */
export class DebuggerControls {
  readonly #panel: Panel;
  readonly #toolbar = new DebugToolbar(this);
  readonly #message = new DebuggerPausedMessage();
  readonly #infobar = new PausedInfobar();
  readonly #overlayLog = new PausedOverlayLog();
  readonly #locationPool = new LiveLocationPool();
  #switchTimer?: number;
  #lastPausedTarget?: WeakRef<Target>;
  #isStepping = false;
  #edits: Promise<unknown> | null = null;
  /** The text that had the focus when the program paused by itself, or after a step that was asked for in a field. */
  #interruptedText: Element | null = null;
  /** Where the execution line of the current call frame has been. */
  #executedFile: UISourceCode | null = null;

  constructor(panel: Panel) {
    this.#panel = panel;
  }

  sidebarContent(): DebuggerSidebarContent {
    return {
      toolbar: this.#toolbar.element,
      toolbarDrawer: this.#toolbar.drawer,
      pausedMessage: this.#message.element,
      callStack: CallStackSidebarPane.instance(),
    };
  }

  /** To be called once the panel is laid out, since a target may be paused already. */
  start(): void {
    const context = Context.instance();
    context.addFlavorChangeListener(Target, () => this.#showCurrentTarget());
    context.addFlavorChangeListener(CallFrame, ({data}) => this.#followCallFrame(data));
    context.addFlavorChangeListener(SourcesView, ({data}) => data && this.#infobar.hide());

    const targets = TargetManager.instance();
    targets.addModelListener(DebuggerModel, 'DebuggerWasEnabled', () => this.#updateButtonsAndStatus());
    targets.addModelListener(DebuggerModel, 'DebuggerPaused', ({data}) => this.#onPaused(data));
    targets.addModelListener(DebuggerModel, 'DebugInfoAttached', ({data}) => this.#onDebugInfoAttached(data));
    targets.addModelListener(DebuggerModel, 'DebuggerResumed', ({data}) => this.#onResumed(data));
    targets.addModelListener(DebuggerModel, 'GlobalObjectCleared', ({data}) => this.#onResumed(data));
    targets.observeModels(DebuggerModel, {modelAdded() {}, modelRemoved: model => this.#onResumed(model)});

    const breakpointsActive = moduleSetting<boolean>('breakpoints-active');
    const showBreakpointsActive = () => {
      this.#toolbar.setBreakpointsActive(breakpointsActive.get());
      this.#panel.sourcesView().toggleBreakpointsActiveState(breakpointsActive.get());
    };
    breakpointsActive.addChangeListener(showBreakpointsActive);
    showBreakpointsActive();
    this.#showCurrentTarget();
  }

  /** False from the moment a step or a resume is asked for, before the runtime has confirmed it. */
  paused(): boolean {
    return Context.instance().flavor(DebuggerPausedDetails) !== null;
  }

  // ---- Commands

  togglePause(): void {
    const model = currentModel();
    if (model?.isPaused()) {
      void this.#goOn(() => model.resume());
      return;
    }
    // If the runtime refuses to pause, the button can be used again.
    void model?.pause().then(() => this.#updateButtonsAndStatus());
    this.#clearInterface();
  }

  #leavePause(command: (model: DebuggerModel) => unknown): void {
    const model = currentModel();
    if (model && this.paused()) {
      void this.#goOn(() => {
        this.#isStepping = true;
        command(model);
      });
    }
  }

  /**
   * First assigns the values that the user has typed. In the next pause, other variables would get them. A value may take
   * forever, so the program counts as paused until then, and can be terminated.
   */
  async #goOn(command: () => unknown): Promise<void> {
    const details = Context.instance().flavor(DebuggerPausedDetails);
    this.#edits ??= ScopeChainSidebarPane.finishEdits();
    if (this.#edits) {
      await this.#edits;
      this.#edits = null;
      if (details !== Context.instance().flavor(DebuggerPausedDetails)) {
        return;
      }
    }
    resumeTyping();
    this.#clearInterface();
    command();
  }

  stepOver(): void {
    this.#leavePause(model => model.stepOver());
  }

  stepInto(): void {
    this.#leavePause(model => model.stepInto());
  }

  stepIntoAsync(): void {
    this.#leavePause(model => model.scheduleStepIntoAsync());
  }

  stepOut(): void {
    this.#leavePause(model => model.stepOut());
  }

  longResume(): void {
    this.#leavePause(model => {
      model.skipAllPausesUntilReloadOrTimeout(LONG_RESUME_DURATION);
      model.resume();
    });
  }

  /** Also ends the assignment of a value that takes forever, so it waits for nothing. */
  terminateExecution(): void {
    const model = currentModel();
    if (model && this.paused()) {
      this.#clearInterface();
      void model.runtimeModel().terminateExecution();
      model.resume();
    }
  }

  // ---- The paused state

  #onPaused(model: DebuggerModel): void {
    if (model === currentModel()) {
      this.#showCurrentTarget();
    } else if (!this.paused()) {
      Context.instance().setFlavor(Target, model.target());
    }
  }

  #onResumed(model: DebuggerModel): void {
    this.#overlayLog.resumed();
    const shownModel = Context.instance().flavor(DebuggerPausedDetails)?.debuggerModel;
    if (model === shownModel || model.target() === Context.instance().flavor(Target)) {
      this.#showRunning();
      this.#switchTimer = window.setTimeout(() => this.#switchToPausedTarget(), SWITCH_TARGET_DELAY);
    }
  }

  #onDebugInfoAttached({debuggerModel}: Script): void {
    if (debuggerModel === currentModel() && debuggerModel.isPaused()) {
      this.#showCurrentTarget();
    }
  }

  #switchToPausedTarget(): void {
    // The next pause comes by itself.
    this.#isStepping = false;
    const models = TargetManager.instance().models(DebuggerModel);
    const paused = models.find(model => model.isPaused());
    if (paused && !currentModel()?.isPaused()) {
      Context.instance().setFlavor(Target, paused.target());
    }
  }

  #showCurrentTarget(): void {
    const details = currentModel()?.debuggerPausedDetails();
    if (details) {
      this.#showPaused(details);
    } else {
      this.#showRunning();
    }
  }

  #showPaused(details: DebuggerPausedDetails): void {
    window.clearTimeout(this.#switchTimer);
    Context.instance().setFlavor(DebuggerPausedDetails, details);
    this.#updateButtonsAndStatus();
    this.#panel.debuggerSidebarButton.setEnabled(false);
    const isInterrupted = isEditing() && (!this.#isStepping || isTyping(document));
    this.#interruptedText = isInterrupted ? deepActiveElement(document) : null;
    this.#isStepping = false;
    void this.#reveal(details);

    const target = details.debuggerModel.target();
    if (target !== this.#lastPausedTarget?.deref() && target !== TargetManager.instance().primaryPageTarget()) {
      this.#panel.debuggerSidebar.expandThreads();
    }
    this.#lastPausedTarget = new WeakRef(target);
    window.focus();
    InspectorFrontendHostInstance.bringToFront();
    this.#overlayLog.paused(target);
  }

  async #reveal(details: DebuggerPausedDetails): Promise<void> {
    const isRevealed = await this.#panel.revealDebuggerSidebar(this.#interruptedText !== null);
    this.#keepOtherTextsUnfocused();
    const message = isRevealed
      ? null
      : await describePause(details, DebuggerWorkspaceBinding.instance(), BreakpointManager.instance());
    const context = Context.instance();
    if (message && details === context.flavor(DebuggerPausedDetails) && !context.flavor(SourcesView)) {
      this.#infobar.show(message.title);
    }
  }

  /** What the user goes on typing isn't meant for the file that has come into view. */
  #keepOtherTextsUnfocused(): void {
    const view = this.#panel.sourcesView();
    const text = this.#interruptedText;
    if (text && text !== deepActiveElement(document) && view.hasFocus()) {
      view.focusTabs();
    }
    if (text && !text.isConnected) {
      continueTyping(text);
    }
  }

  #showRunning(): void {
    this.#clearInterface();
    this.#panel.debuggerSidebarButton.setEnabled(true);
  }

  #clearInterface(): void {
    window.clearTimeout(this.#switchTimer);
    Context.instance().setFlavor(DebuggerPausedDetails, null);
    this.#updateButtonsAndStatus();
    this.#infobar.hide();
    this.#locationPool.disposeAll();
  }

  #updateButtonsAndStatus(): void {
    const details = Context.instance().flavor(DebuggerPausedDetails);
    this.#toolbar.update(currentModel(), details !== null);
    void this.#message.render(details, DebuggerWorkspaceBinding.instance(), BreakpointManager.instance());
  }

  // ---- The execution line

  #followCallFrame(callFrame: CallFrame | null): void {
    this.#locationPool.disposeAll();
    this.#executedFile = null;
    if (callFrame) {
      void DebuggerWorkspaceBinding.instance().createCallFrameLiveLocation(
        callFrame.location(),
        location => this.#showExecutionLine(callFrame, location),
        this.#locationPool,
      );
    }
  }

  async #showExecutionLine(callFrame: CallFrame, liveLocation: LiveLocation): Promise<void> {
    const location = await DebuggerWorkspaceBinding.instance().readableUILocation(callFrame.location());
    if (location && isSnippetsUISourceCode(location.uiSourceCode)) {
      // Until then it would show as a script of the page, which can't be edited.
      await PersistenceImpl.instance().whenDecided(location.uiSourceCode);
    }
    if (!location || liveLocation.isDisposed()) {
      return;
    }
    const view = this.#panel.sourcesView();
    const file = PersistenceImpl.instance().fileSystem(location.uiSourceCode) ?? location.uiSourceCode;
    const files: Array<UISourceCode | null> = [file, this.#executedFile ?? file];
    this.#executedFile = file;
    const wasJustEdited = performance.now() - view.lastModificationTime < EDIT_QUIET_INTERVAL;
    if (wasJustEdited && files.includes(view.currentUISourceCode())) {
      return;
    }
    const {uiSourceCode, lineNumber, columnNumber} = location;
    const omitFocus = isEditing() || this.#interruptedText !== null;
    view.showSourceLocation(uiSourceCode, {lineNumber, columnNumber}, omitFocus, true);
    this.#keepOtherTextsUnfocused();
  }
}

function currentModel(): DebuggerModel | null {
  const target = Context.instance().flavor(Target);
  return target && !target.isDisposed() ? target.model(DebuggerModel) : null;
}
