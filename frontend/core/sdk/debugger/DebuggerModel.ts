import {
  type EventDescriptor,
  type EventListener,
  fireEvent,
  removeEventListeners,
} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {isWin} from '#core/host/Platform.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {escapeForRegExp} from '#core/platform/StringUtilities.ts';
import type {DebuggerApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {experiments, Runtime} from '#core/root/Runtime.ts';
import {ResourceTreeModel, RuntimeModel} from '#core/sdk/ids.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {EvaluationOptions, EvaluationResult} from '#core/sdk/runtime/RuntimeModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {SourceMapManager} from '#core/sdk/source_maps/SourceMapManager.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import type {CallFrame} from './CallFrame.ts';
import {ComingStop} from './ComingStop.ts';
import {DebuggerDispatcher} from './DebuggerDispatcher.ts';
import {DebuggerPausedDetails} from './DebuggerPausedDetails.ts';
import {BreakLocation, Location, type LocationRange, mergeLocationRanges} from './Location.ts';
import {PromiseHooks} from './PromiseHooks.ts';
import {Script} from './Script.ts';
import {selectSymbolSource} from './selectSymbolSource.ts';

/** The URLs of the scripts that evaluate breakpoint conditions and logpoints. */
export const COND_BREAKPOINT_SOURCE_URL = 'debugger://breakpoint';
export const LOGPOINT_SOURCE_URL = 'debugger://logpoint';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  DebuggerWasEnabled: 'DebuggerWasEnabled',
  DebuggerWasDisabled: 'DebuggerWasDisabled',
  DebuggerPaused: 'DebuggerPaused',
  DebuggerResumed: 'DebuggerResumed',
  DebugInfoAttached: 'DebugInfoAttached',
  ParsedScriptSource: 'ParsedScriptSource',
  DiscardedAnonymousScriptSource: 'DiscardedAnonymousScriptSource',
  GlobalObjectCleared: 'GlobalObjectCleared',
  CallFrameSelected: 'CallFrameSelected',
  DebuggerIsReadyToPause: 'DebuggerIsReadyToPause',
  ScriptSourceWasEdited: 'ScriptSourceWasEdited',
  VariableValueChanged: 'VariableValueChanged',
  ScopesInvalidated: 'ScopesInvalidated',
});

export interface EventTypes {
  DebuggerWasEnabled: DebuggerModel;
  DebuggerWasDisabled: DebuggerModel;
  DebuggerPaused: DebuggerModel;
  DebuggerResumed: DebuggerModel;
  DebugInfoAttached: Script;
  /** A variable of a paused frame was changed. */
  VariableValueChanged: DebuggerModel;
  /** Code ran during the pause, so any variable may have changed. */
  ScopesInvalidated: DebuggerModel;
  ParsedScriptSource: Script;
  DiscardedAnonymousScriptSource: Script;
  GlobalObjectCleared: DebuggerModel;
  CallFrameSelected: DebuggerModel;
  DebuggerIsReadyToPause: DebuggerModel;
  ScriptSourceWasEdited: {script: Script; status: Protocol.Debugger.SetScriptSourceResponseStatus};
  /** It has forgotten its breakpoints. What is sent now reaches it when it starts again, before its first event. */
  ServiceWorkerStopped: DebuggerModel;
}

export interface FunctionDetails {
  location: Location | null;
  functionName: string;
}

export interface SetBreakpointResult {
  locations: Location[];
  breakpointId: Protocol.Debugger.BreakpointId | null;
}

export const StepMode = Object.freeze({
  STEP_INTO: 'StepInto',
  STEP_OUT: 'StepOut',
  STEP_OVER: 'StepOver',
});
export type StepMode = (typeof StepMode)[keyof typeof StepMode];

/** Resolve to false to skip this pause: the model then steps on. */
export type BeforePausedCallback = (
  details: DebuggerPausedDetails,
  autoSteppingContext: Location | null,
) => Promise<boolean>;
/** The ranges that a step should run through without stopping. */
export type ComputeAutoStepRangesCallback = (mode: StepMode, callFrame: CallFrame) => Promise<LocationRange[]>;
export type ExpandCallFramesCallback = (callFrames: CallFrame[]) => Promise<CallFrame[]>;
/** Resolve to null to let the backend evaluate. */
export type EvaluateOnCallFrameCallback = (
  callFrame: CallFrame,
  options: EvaluationOptions,
) => Promise<EvaluationResult | null>;
export type SynchronizeBreakpointsCallback = (script: Script) => Promise<void>;
/** Resolve to true if the program has stopped at breakpoints that no longer belong there: it then goes on. */
export type OutdatedBreakpointsCallback = (breakpointIds: string[], location: Location) => Promise<boolean>;

/**
 * How many scripts without a name that couldn't be parsed are kept. They are never shown. When there are more, the
 * oldest are removed in a batch.
 */
const MAX_DISCARDED_SCRIPTS = 1000;
const DISCARD_BATCH = 100;

const ASYNC_STACK_DEPTH = 32;

const modelsByDebuggerId = new Map<string, DebuggerModel>();

/** The debugger of one target: its scripts, its breakpoints, and its state while paused. */
export class DebuggerModel extends SDKModel<EventTypes> {
  static readonly modelName = 'DebuggerModel';
  /** Set when frames may have moved to other processes, whose debuggers have other ids. */
  static shouldResyncDebuggerId = false;
  static readonly selectSymbolSource = selectSymbolSource;

  readonly agent: DebuggerApi;
  /** Called at the next pause. Returns true if it has handled the pause itself. */
  continueToLocationCallback: ((details: DebuggerPausedDetails) => boolean) | null = null;
  evaluateOnCallFrameCallback: EvaluateOnCallFrameCallback | null = null;
  readonly #runtimeModel: RuntimeModel;
  readonly #sourceMapManager: SourceMapManager<Script>;
  readonly #settingListeners: EventDescriptor[];
  readonly #scripts = new Map<string, Script>();
  #hasAnnouncedScripts = false;
  /** Newest first. */
  readonly #scriptsBySourceURL = new Map<string, Script[]>();
  #discardedScripts: Script[] = [];
  readonly #breakpointResolved = new ObjectWrapper<Record<string, Location>>();
  /** Where the current document has breakpoints that nobody listens to, by their ids. */
  readonly #unclaimedBreakpoints = new Map<string, Location[]>();
  #enabled = false;
  #debuggerId: string | null = null;
  #skipAllPausesTimer?: ReturnType<typeof setTimeout>;
  #pausedDetails: DebuggerPausedDetails | null = null;
  /** Counts resumptions and new pauses, so that slow work for a pause can tell whether the pause is over. */
  #pauseEnds = 0;
  #selectedCallFrame: CallFrame | null = null;
  readonly #comingStop: ComingStop;
  readonly #promiseHooks = new PromiseHooks(this);
  #autoSteppingContext: Location | null = null;
  #beforePausedCallback: BeforePausedCallback | null = null;
  #computeAutoStepRangesCallback: ComputeAutoStepRangesCallback | null = null;
  #expandCallFramesCallback: ExpandCallFramesCallback | null = null;
  #synchronizeBreakpointsCallback: SynchronizeBreakpointsCallback | null = null;
  #outdatedBreakpointsCallback: OutdatedBreakpointsCallback | null = null;

  constructor(target: Target) {
    super(target);
    target.registerDebuggerDispatcher(new DebuggerDispatcher(this));
    if (target.type() === Type.ServiceWorker) {
      const targetCrashed = () => this.dispatchEventToListeners('ServiceWorkerStopped', this);
      target.registerInspectorDispatcher({targetCrashed});
    }
    this.agent = target.debuggerAgent();
    this.#runtimeModel = target.model(RuntimeModel) as RuntimeModel;
    this.#sourceMapManager = new SourceMapManager(target);

    const listen = (name: string, listener: () => void) => moduleSetting(name).addChangeListener(listener, this);
    this.#settingListeners = [
      listen('pause-on-exception-enabled', this.#sendPauseOnExceptions),
      listen('pause-on-caught-exception', this.#sendPauseOnExceptions),
      listen('pause-on-uncaught-exception', this.#sendPauseOnExceptions),
      listen('disable-async-stack-traces', this.#sendAsyncStackDepth),
      listen('breakpoints-active', this.#sendBreakpointsActive),
    ];
    this.#comingStop = new ComingStop(this);
    if (!target.suspended()) {
      void this.enableDebugger();
    }
    const useSourceMaps = moduleSetting<boolean>('js-source-maps-enabled');
    this.#sourceMapManager.setEnabled(useSourceMaps.get());
    this.#settingListeners.push(
      useSourceMaps.addChangeListener(({data: enabled}) => this.#sourceMapManager.setEnabled(enabled)),
    );
    target.model(ResourceTreeModel)?.addEventListener('FrameNavigated', () => {
      DebuggerModel.shouldResyncDebuggerId = true;
    });
  }

  override dispose(): void {
    this.#unregisterDebuggerId();
    removeEventListeners(this.#settingListeners);
    this.#comingStop.dispose();
  }

  sourceMapManager(): SourceMapManager<Script> {
    return this.#sourceMapManager;
  }

  runtimeModel(): RuntimeModel {
    return this.#runtimeModel;
  }

  // ---- Enabling

  debuggerEnabled(): boolean {
    return this.#enabled;
  }

  debuggerId(): string | null {
    return this.#debuggerId;
  }

  isReadyToPause(): boolean {
    return this.#debuggerId !== null;
  }

  async enableDebugger(): Promise<void> {
    if (this.#enabled) {
      return;
    }
    this.#enabled = true;
    const enabled = this.#sendEnable();
    const instrumented = experiments.isEnabled('instrumentation-breakpoints')
      ? this.agent.invoke_setInstrumentationBreakpoint({instrumentation: 'beforeScriptExecution'})
      : undefined;
    void this.#sendPauseOnExceptions();
    void this.#sendAsyncStackDepth();
    if (!moduleSetting<boolean>('breakpoints-active').get()) {
      this.#sendBreakpointsActive();
    }
    this.dispatchEventToListeners('DebuggerWasEnabled', this);
    const [response] = await Promise.all([enabled, instrumented]);
    this.#registerDebugger(response);
    this.#comingStop.renew();
  }

  #sendEnable(): Promise<Protocol.Debugger.EnableResponse> {
    const isRemote = Runtime.queryParam('remoteFrontend') || Runtime.queryParam('ws');
    return this.agent.invoke_enable({maxScriptsCacheSize: isRemote ? 10_000_000 : 100_000_000});
  }

  #registerDebugger(response: Protocol.Debugger.EnableResponse): void {
    if (response.getError()) {
      this.#enabled = false;
      return;
    }
    this.#debuggerId = response.debuggerId;
    modelsByDebuggerId.set(response.debuggerId, this);
    this.dispatchEventToListeners('DebuggerIsReadyToPause', this);
  }

  #unregisterDebuggerId(): void {
    for (const [debuggerId, model] of modelsByDebuggerId) {
      if (model === this) {
        modelsByDebuggerId.delete(debuggerId);
      }
    }
    this.#debuggerId = null;
  }

  async syncDebuggerId(): Promise<Protocol.Debugger.EnableResponse> {
    const response = await this.#sendEnable();
    this.#registerDebugger(response);
    return response;
  }

  static async modelForDebuggerId(debuggerId: string): Promise<DebuggerModel | null> {
    if (DebuggerModel.shouldResyncDebuggerId) {
      await DebuggerModel.resyncDebuggerIdForModels();
      DebuggerModel.shouldResyncDebuggerId = false;
    }
    return modelsByDebuggerId.get(debuggerId) ?? null;
  }

  static async resyncDebuggerIdForModels(): Promise<void> {
    for (const model of new Set(modelsByDebuggerId.values())) {
      if (model.debuggerEnabled()) {
        await model.syncDebuggerId();
      }
    }
  }

  async disableDebugger(): Promise<void> {
    if (!this.#enabled) {
      return;
    }
    this.#enabled = false;
    void this.#sendAsyncStackDepth();
    const disabled = this.agent.invoke_disable();
    if (this.isPaused()) {
      // Test runners have a debugger session of their own, which would keep the program paused. Only now can it no longer
      // stop at the next breakpoint of ours.
      this.resume();
    }
    await disabled;
    this.#comingStop.endWaiting();
    this.globalObjectCleared();
    this.dispatchEventToListeners('DebuggerWasDisabled', this);
    this.#unregisterDebuggerId();
  }

  override suspendModel(): Promise<void> {
    return this.disableDebugger();
  }

  override resumeModel(): Promise<void> {
    return this.enableDebugger();
  }

  async #sendPauseOnExceptions(): Promise<void> {
    const state = exceptionsToPauseOn();
    const answer = await this.agent.invoke_setPauseOnExceptions({state});
    // Node before version 20 can't pause on caught exceptions only.
    if (state === 'caught' && answer.getError() && exceptionsToPauseOn() === state) {
      await this.agent.invoke_setPauseOnExceptions({state: 'all'});
    }
  }

  #sendAsyncStackDepth(): Promise<unknown> {
    const wanted = this.#enabled && !moduleSetting<boolean>('disable-async-stack-traces').get();
    return this.agent.invoke_setAsyncCallStackDepth({maxDepth: wanted ? ASYNC_STACK_DEPTH : 0});
  }

  #sendBreakpointsActive(): void {
    void this.agent.invoke_setBreakpointsActive({active: moduleSetting<boolean>('breakpoints-active').get()});
  }

  // ---- Pausing and stepping

  skipAllPauses(skip: boolean): void {
    clearTimeout(this.#skipAllPausesTimer);
    this.#skipAllPausesTimer = undefined;
    void this.agent.invoke_setSkipAllPauses({skip});
  }

  skipAllPausesUntilReloadOrTimeout(milliseconds: number): void {
    this.skipAllPauses(true);
    this.#skipAllPausesTimer = setTimeout(() => this.skipAllPauses(false), milliseconds);
  }

  /** Completes when the runtime has accepted or refused the request. The pause itself happens at the next statement. */
  async pause(): Promise<void> {
    this.#comingStop.set('pause');
    this.skipAllPauses(false);
    if ((await this.agent.invoke_pause()).getError()) {
      this.#comingStop.set(null);
    }
  }

  resume(): void {
    void this.agent.invoke_resume({terminateOnResume: false});
  }

  stepInto(): Promise<void> {
    return this.#startStepInto(false);
  }

  /** Steps into the function that the next asynchronous call runs. */
  scheduleStepIntoAsync(): Promise<void> {
    return this.#startStepInto(true);
  }

  async #startStepInto(breakOnAsyncCall: boolean): Promise<void> {
    this.#comingStop.set('step');
    const start = this.callFrames?.[0];
    const request = {breakOnAsyncCall, skipList: await this.#computeSkipList('StepInto')};
    this.#promiseHooks.follow(request, start);
    void this.agent.invoke_stepInto(request);
  }

  async stepOver(): Promise<void> {
    this.#comingStop.set('step');
    this.#autoSteppingContext = this.#pausedDetails?.callFrames[0]?.functionLocation() ?? null;
    const skipList = await this.#computeSkipList('StepOver');
    void this.agent.invoke_stepOver({skipList});
  }

  async stepOut(): Promise<void> {
    this.#comingStop.set('step');
    const skipList = await this.#computeSkipList('StepOut');
    // Only "step over" can skip ranges.
    void (skipList.length ? this.agent.invoke_stepOver({skipList}) : this.agent.invoke_stepOut());
  }

  async #computeSkipList(mode: StepMode): Promise<Protocol.Debugger.LocationRange[]> {
    const callFrame = this.#pausedDetails?.callFrames[0];
    const ranges = callFrame ? await this.#computeAutoStepRangesCallback?.(mode, callFrame) : undefined;
    const position = ({lineNumber, columnNumber}: Location) => ({lineNumber, columnNumber});
    return mergeLocationRanges(
      (ranges ?? []).map(({start, end}) => ({
        scriptId: start.scriptId,
        start: position(start),
        end: position(end),
      })),
    );
  }

  isPaused(): boolean {
    return this.#pausedDetails !== null;
  }

  /** Whether a pause was requested but hasn't happened yet. */
  isPausing(): boolean {
    return this.#comingStop.isPause();
  }

  debuggerPausedDetails(): DebuggerPausedDetails | null {
    return this.#pausedDetails;
  }

  get callFrames(): CallFrame[] | null {
    return this.#pausedDetails?.callFrames ?? null;
  }

  /** Called by the dispatcher. */
  async pausedScript(event: Protocol.Debugger.PausedEvent): Promise<void> {
    const {callFrames, reason, data, hitBreakpoints = [], asyncStackTrace, asyncStackTraceId} = event;
    if (reason === 'instrumentation') {
      const script = this.scriptForId(data?.scriptId as string);
      if (script) {
        await this.#synchronizeBreakpointsCallback?.(script);
      }
      this.resume();
      return;
    }
    if (this.#promiseHooks.leave(event)) {
      return;
    }
    const pauseEnds = ++this.#pauseEnds;
    const areOutdated = async (breakpointIds: string[]) => {
      const location = Location.fromPayload(this, callFrames[0].location);
      return (await this.#outdatedBreakpointsCallback?.(breakpointIds, location)) ?? false;
    };
    if (await this.#comingStop.isUnwanted(event, areOutdated)) {
      if (pauseEnds === this.#pauseEnds) {
        this.resume();
      }
      return;
    }
    const details = new DebuggerPausedDetails(
      this,
      callFrames,
      reason,
      data,
      hitBreakpoints,
      asyncStackTrace,
      asyncStackTraceId,
    );
    await this.#expandCallFrames(details);
    if (pauseEnds !== this.#pauseEnds) {
      // The app has resumed or paused again meanwhile.
      return;
    }
    const continueToLocationCallback = this.continueToLocationCallback;
    this.continueToLocationCallback = null;
    if (continueToLocationCallback?.(details)) {
      return;
    }

    this.#comingStop.endWaiting();
    this.#pausedDetails = details;
    const isShown = (await this.#beforePausedCallback?.(details, this.#autoSteppingContext)) ?? true;
    if (pauseEnds !== this.#pauseEnds) {
      return;
    }
    if (!isShown) {
      void (this.#autoSteppingContext ? this.stepOver() : this.stepInto());
      return;
    }
    this.#autoSteppingContext = null;
    this.dispatchEventToListeners('DebuggerPaused', this);
    this.setSelectedCallFrame(details.callFrames[0] ?? null);
    fireEvent('RorEzuvu.DebuggerPaused');
  }

  async #expandCallFrames(details: DebuggerPausedDetails): Promise<void> {
    if (this.#expandCallFramesCallback) {
      details.callFrames = await this.#expandCallFramesCallback(details.callFrames);
    }
    if (experiments.isEnabled('use-source-map-scopes')) {
      const expanded = details.callFrames.map(async callFrame => {
        const sourceMap = await this.#sourceMapManager.sourceMapForClientPromise(callFrame.script);
        return sourceMap?.hasScopeInfo() ? sourceMap.expandCallFrame(callFrame) : callFrame;
      });
      details.callFrames = (await Promise.all(expanded)).flat();
    }
  }

  /** Called by the dispatcher. */
  resumedScript(): void {
    this.#comingStop.endWaiting();
    this.#resetPausedDetails();
    this.dispatchEventToListeners('DebuggerResumed', this);
  }

  #resetPausedDetails(): void {
    this.#pauseEnds++;
    this.#pausedDetails = null;
    this.setSelectedCallFrame(null);
  }

  selectedCallFrame(): CallFrame | null {
    return this.#selectedCallFrame;
  }

  setSelectedCallFrame(callFrame: CallFrame | null): void {
    if (this.#selectedCallFrame !== callFrame) {
      this.#selectedCallFrame = callFrame;
      this.dispatchEventToListeners('CallFrameSelected', this);
    }
  }

  async evaluateOnSelectedCallFrame(options: EvaluationOptions): Promise<EvaluationResult> {
    if (!this.#selectedCallFrame) {
      throw new Error('No call frame selected');
    }
    return this.#selectedCallFrame.evaluate(options);
  }

  /** Call this when user code has run. Does nothing unless the program is paused. */
  invalidateScopes(): void {
    if (!this.callFrames) {
      return;
    }
    for (const scope of this.callFrames.flatMap(frame => frame.scopeChain())) {
      scope.invalidate();
    }
    this.dispatchEventToListeners('ScopesInvalidated', this);
    this.dispatchEventToListeners('VariableValueChanged', this);
  }

  /** Returns the error, if there is one. */
  async setVariableValue(
    scopeNumber: number,
    variableName: string,
    newValue: Protocol.Runtime.CallArgument,
    callFrameId: string,
  ): Promise<string | undefined> {
    const response = await this.agent.invoke_setVariableValue({scopeNumber, variableName, newValue, callFrameId});
    return response.getError();
  }

  async fetchAsyncStackTrace(stackTraceId: Protocol.Runtime.StackTraceId): Promise<Protocol.Runtime.StackTrace | null> {
    const response = await this.agent.invoke_getStackTrace({stackTraceId});
    return response.getError() ? null : response.stackTrace;
  }

  // ---- Hooks: each holds one callback; null removes it

  setBeforePausedCallback(callback: BeforePausedCallback | null): void {
    this.#beforePausedCallback = callback;
  }

  setComputeAutoStepRangesCallback(callback: ComputeAutoStepRangesCallback | null): void {
    this.#computeAutoStepRangesCallback = callback;
  }

  setExpandCallFramesCallback(callback: ExpandCallFramesCallback | null): void {
    this.#expandCallFramesCallback = callback;
  }

  setEvaluateOnCallFrameCallback(callback: EvaluateOnCallFrameCallback | null): void {
    this.evaluateOnCallFrameCallback = callback;
  }

  getEvaluateOnCallFrameCallback(): EvaluateOnCallFrameCallback | null {
    return this.evaluateOnCallFrameCallback;
  }

  setSynchronizeBreakpointsCallback(callback: SynchronizeBreakpointsCallback | null): void {
    this.#synchronizeBreakpointsCallback = callback;
  }

  setOutdatedBreakpointsCallback(callback: OutdatedBreakpointsCallback | null): void {
    this.#outdatedBreakpointsCallback = callback;
  }

  // ---- Breakpoints

  /**
   * In the next script with this URL, the runtime looks nearby for the code that has the breakpoint now. An exact one
   * stays at its position instead. `source` is the file that has the breakpoint, if the code was generated from it.
   */
  async setBreakpointByURL(
    url: string,
    lineNumber: number,
    columnNumber?: number,
    condition?: string,
    {isExact = false, source = url} = {},
  ): Promise<SetBreakpointResult> {
    // Node identifies a file by its path or by its URL, depending on how the module was loaded.
    const isNodeFile = this.target().type() === Type.NODE && ParsedURL.schemeIs(url, 'file:');
    const exactURL = isExact ? {urlRegex: `^${escapeForRegExp(url)}$`} : {url};
    const firstColumn = Math.max(columnNumber || 0, this.minimumColumn(url, lineNumber));
    const result = await this.#setBreakpoint({
      lineNumber,
      ...(isNodeFile ? {urlRegex: fileRegex(url, source)} : exactURL),
      columnNumber: firstColumn,
      condition,
    });
    return result.breakpointId ? result : (this.#unclaimedBreakpoint(url, lineNumber, firstColumn) ?? result);
  }

  /**
   * If a page is reloaded before it has answered, the browser sends the request to the new document again. That already
   * has the breakpoint and refuses a second one, so only the event tells the id.
   */
  #unclaimedBreakpoint(url: string, lineNumber: number, firstColumn: number): SetBreakpointResult | undefined {
    const [first] = [...this.#unclaimedBreakpoints]
      .filter(
        ([id, [at]]) =>
          at.script()?.sourceURL === url &&
          at.lineNumber === lineNumber &&
          at.columnNumber >= firstColumn &&
          !this.#breakpointResolved.hasEventListeners(id),
      )
      .sort(([, [a]], [, [b]]) => a.columnNumber - b.columnNumber);
    return first && {breakpointId: first[0], locations: first[1]};
  }

  /** A script that starts in the middle of this line can't have a breakpoint before its first column. */
  minimumColumn(url: string, lineNumber: number): number {
    let minimum = 0;
    for (const {lineOffset, columnOffset} of this.scriptsForSourceURL(url)) {
      if (lineOffset === lineNumber) {
        minimum = minimum ? Math.min(minimum, columnOffset) : columnOffset;
      }
    }
    return minimum;
  }

  async setBreakpointInAnonymousScript(
    scriptHash: string,
    lineNumber: number,
    columnNumber?: number,
    condition?: string,
  ): Promise<SetBreakpointResult> {
    return this.#setBreakpoint({lineNumber, scriptHash, columnNumber, condition});
  }

  async #setBreakpoint(request: Protocol.Debugger.SetBreakpointByUrlRequest): Promise<SetBreakpointResult> {
    const response = await this.agent.invoke_setBreakpointByUrl(request);
    if (response.getError()) {
      return {locations: [], breakpointId: null};
    }
    const locations = (response.locations ?? []).map(location => Location.fromPayload(this, location));
    return {locations, breakpointId: response.breakpointId};
  }

  async removeBreakpoint(breakpointId: string): Promise<void> {
    this.#unclaimedBreakpoints.delete(breakpointId);
    await this.agent.invoke_removeBreakpoint({breakpointId});
  }

  async getPossibleBreakpoints(
    start: Location,
    end: Location | null,
    restrictToFunction: boolean,
  ): Promise<BreakLocation[]> {
    const response = await this.agent.invoke_getPossibleBreakpoints({
      start: start.payload(),
      end: end?.payload(),
      restrictToFunction,
    });
    return response.getError() ? [] : (response.locations ?? []).map(location => new BreakLocation(this, location));
  }

  /** The listener is called for each location that the backend finds for the breakpoint. */
  addBreakpointListener(
    breakpointId: string,
    listener: EventListener<Record<string, Location>, string>,
    thisObject?: object,
  ): void {
    this.#breakpointResolved.addEventListener(breakpointId, listener, thisObject);
  }

  removeBreakpointListener(
    breakpointId: string,
    listener: EventListener<Record<string, Location>, string>,
    thisObject?: object,
  ): void {
    this.#breakpointResolved.removeEventListener(breakpointId, listener, thisObject);
  }

  /** Called by the dispatcher. */
  breakpointResolved(breakpointId: string, location: Protocol.Debugger.Location): void {
    const place = Location.fromPayload(this, location);
    if (!this.#breakpointResolved.hasEventListeners(breakpointId)) {
      // A frame may have loaded the same script.
      getWithDefault(this.#unclaimedBreakpoints, breakpointId, () => []).push(place);
    }
    this.#breakpointResolved.dispatchEventToListeners(breakpointId, place);
  }

  /** Stepping skips the code of these scripts. */
  async setBlackboxPatterns(patterns: string[], skipAnonymous: boolean): Promise<boolean> {
    const response = await this.agent.invoke_setBlackboxPatterns({patterns, skipAnonymous});
    return !response.getError();
  }

  async setBlackboxExecutionContexts(uniqueIds: string[]): Promise<boolean> {
    const response = await this.agent.invoke_setBlackboxExecutionContexts({uniqueIds});
    return !response.getError();
  }

  isBreakpointSourceURL(url: string): boolean {
    return url === COND_BREAKPOINT_SOURCE_URL || url === LOGPOINT_SOURCE_URL;
  }

  // ---- Scripts

  /** In the order in which they were parsed. */
  scripts(): Script[] {
    return [...this.#scripts.values()];
  }

  /**
   * Whether this is the debugger of an app which only reports: it is enabled, but has never announced a script. A page
   * that has just given way to another has none for a moment, either.
   */
  runsNoScripts(): boolean {
    return this.isReadyToPause() && !this.#hasAnnouncedScripts;
  }

  scriptForId(scriptId: string): Script | null {
    return this.#scripts.get(scriptId) ?? null;
  }

  /** Newest first. */
  scriptsForSourceURL(sourceURL: string): Script[] {
    return this.#scriptsBySourceURL.get(sourceURL) ?? [];
  }

  scriptsForExecutionContext({id}: ExecutionContext): Script[] {
    return this.scripts().filter(script => script.executionContextId === id);
  }

  /** Called by the dispatcher. */
  parsedScriptSource(
    event: Protocol.Debugger.ScriptParsedEvent | Protocol.Debugger.ScriptFailedToParseEvent,
    hasSyntaxError: boolean,
  ): Script {
    const known = this.#scripts.get(event.scriptId);
    if (known) {
      return known;
    }
    const script = new Script(this, event);
    this.#hasAnnouncedScripts = true;
    this.#scripts.set(script.scriptId, script);
    if (!script.isAnonymousScript()) {
      const scripts = this.#scriptsBySourceURL.get(script.sourceURL);
      if (scripts) {
        scripts.unshift(script);
      } else {
        this.#scriptsBySourceURL.set(script.sourceURL, [script]);
      }
    }
    this.dispatchEventToListeners('ParsedScriptSource', script);
    if (script.sourceMapURL && !hasSyntaxError) {
      this.#sourceMapManager.attachSourceMap(script, script.sourceURL, script.sourceMapURL);
    }
    if (hasSyntaxError && script.isAnonymousScript()) {
      this.#discardedScripts.push(script);
      this.#dropDiscardedScripts();
    }
    return script;
  }

  #dropDiscardedScripts(): void {
    if (this.#discardedScripts.length < MAX_DISCARDED_SCRIPTS) {
      return;
    }
    for (const script of this.#discardedScripts.splice(0, DISCARD_BATCH)) {
      this.#scripts.delete(script.scriptId);
      this.dispatchEventToListeners('DiscardedAnonymousScriptSource', script);
    }
  }

  setSourceMapURL(script: Script, sourceMapURL: string): void {
    this.#sourceMapManager.detachSourceMap(script);
    script.sourceMapURL = sourceMapURL as UrlString;
    this.#sourceMapManager.attachSourceMap(script, script.sourceURL, script.sourceMapURL);
  }

  /** Call this when more debug information about the script has been found. */
  async setDebugInfoURL(script: Script, _externalURL: string): Promise<void> {
    const details = this.#pausedDetails;
    if (details && this.#expandCallFramesCallback) {
      details.callFrames = await this.#expandCallFramesCallback(details.callFrames);
    }
    this.dispatchEventToListeners('DebugInfoAttached', script);
  }

  executionContextDestroyed(executionContext: ExecutionContext): void {
    for (const script of this.scriptsForExecutionContext(executionContext)) {
      script.contextHasGone = true;
      this.#sourceMapManager.detachSourceMap(script);
    }
  }

  globalObjectCleared(): void {
    this.#resetPausedDetails();
    // The runtime tells twice that a document has gone. A second request might lead to a second pause.
    if (this.#runtimeModel.executionContexts().length) {
      this.#comingStop.renew();
    }
    this.#reset();
    this.dispatchEventToListeners('GlobalObjectCleared', this);
  }

  #reset(): void {
    for (const script of this.#scripts.values()) {
      this.#sourceMapManager.detachSourceMap(script);
    }
    this.#scripts.clear();
    this.#scriptsBySourceURL.clear();
    this.#unclaimedBreakpoints.clear();
    this.#discardedScripts = [];
    this.#autoSteppingContext = null;
  }

  // ---- Locations in scripts

  createRawLocation(script: Script, lineNumber: number, columnNumber?: number, inlineFrameIndex?: number): Location {
    return this.createRawLocationByScriptId(script.scriptId, lineNumber, columnNumber, inlineFrameIndex);
  }

  /** Works for unknown scripts, too. */
  createRawLocationByScriptId(
    scriptId: string,
    lineNumber: number,
    columnNumber?: number,
    inlineFrameIndex?: number,
  ): Location {
    return new Location(this, scriptId, lineNumber, columnNumber, inlineFrameIndex);
  }

  /**
   * A location in the newest script of that URL that contains the position. With `ignoreScriptRanges`, the newest one
   * is taken even if it doesn't.
   */
  createRawLocationByURL(
    sourceURL: string,
    lineNumber: number,
    columnNumber?: number,
    inlineFrameIndex?: number,
    ignoreScriptRanges = false,
  ): Location | null {
    const holdsPosition = ({lineOffset, columnOffset, endLine, endColumn}: Script) => {
      const startsAfter =
        lineOffset > lineNumber ||
        (lineOffset === lineNumber && columnNumber !== undefined && columnOffset > columnNumber);
      const endsBefore =
        endLine < lineNumber || (endLine === lineNumber && columnNumber !== undefined && endColumn <= columnNumber);
      return !startsAfter && !endsBefore;
    };
    const script = this.scriptsForSourceURL(sourceURL).find(script => ignoreScriptRanges || holdsPosition(script));
    return script ? this.createRawLocation(script, lineNumber, columnNumber, inlineFrameIndex) : null;
  }

  /** The locations of all frames, including those of the parent traces. */
  createRawLocationsByStackTrace(stackTrace: Protocol.Runtime.StackTrace): Location[] {
    const locations = [];
    for (let trace: Protocol.Runtime.StackTrace | undefined = stackTrace; trace; trace = trace.parent) {
      for (const {scriptId, lineNumber, columnNumber} of trace.callFrames) {
        locations.push(this.createRawLocationByScriptId(scriptId, lineNumber, columnNumber));
      }
    }
    return locations;
  }

  /** The name of a function and where it is defined. */
  async functionDetailsPromise(remoteObject: RemoteObject): Promise<FunctionDetails | null> {
    const {properties, internalProperties} = await remoteObject.getAllProperties(false, false);
    if (!properties) {
      return null;
    }
    const place = internalProperties?.find(({name}) => name === '[[FunctionLocation]]')?.value;
    const name = properties.find(({name}) => name === 'name')?.value;
    return {
      location: place ? Location.fromPayload(this, place.value as Protocol.Debugger.Location) : null,
      functionName: name?.type === 'string' ? String(name.value) : '',
    };
  }
}

function exceptionsToPauseOn(): Protocol.Debugger.SetPauseOnExceptionsRequest['state'] {
  const caught = moduleSetting<boolean>('pause-on-caught-exception').get();
  const uncaught = moduleSetting<boolean>('pause-on-uncaught-exception').get();
  return caught ? (uncaught ? 'all' : 'caught') : uncaught ? 'uncaught' : 'none';
}

/**
 * Matches the file also with a query, but not within an address that only names it. Turbopack evaluates a changed module
 * under the address of its bundle, with an `id` such as "[project]/a.ts". In other modules than the breakpoint's own, the
 * bundle's positions mean nothing.
 */
function fileRegex(url: string, source: string): string {
  const path = escapeForRegExp(ParsedURL.urlToRawPathString(url, isWin()));
  // On Windows, the case of the drive letter doesn't matter.
  const anyCase = isWin()
    ? path.replace(/^[a-z](?=:\\\\)/i, drive => `[${drive.toUpperCase()}${drive.toLowerCase()}]`)
    : path;
  const notInOthers = `(?!\\?id=%5B(?!.*${escapeForRegExp(ParsedURL.extractName(source))}))`;
  return `^(${anyCase}|${escapeForRegExp(url)})${notInOthers}`;
}
