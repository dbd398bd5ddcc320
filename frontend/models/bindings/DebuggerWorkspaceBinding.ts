import {Settings} from '#core/common/settings/Settings.ts';
import {removeElement} from '#core/platform/ArrayUtilities.ts';
import type {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {StepMode} from '#core/sdk/debugger/DebuggerModel.ts';
import type {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import type {Location as RawLocation, LocationRange as RawLocationRange} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import type {NamedFunctionRange} from '#core/sdk/source_maps/SourceMapScopes.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {DebuggerLanguagePluginManager} from './DebuggerLanguagePluginManager.ts';
import {Location, StackTraceTopFrameLocation} from './DebuggerLiveLocations.ts';
import {DebuggerModelMappings} from './DebuggerModelMappings.ts';
import type {DebuggerSourceMapping} from './DebuggerSourceMapping.ts';
import {type LiveLocationPool, PendingChanges, type UpdateDelegate} from './LiveLocation.ts';
import {NetworkProject} from './NetworkProject.ts';
import type {ResourceMapping} from './ResourceMapping.ts';
import type {ResourceScriptFile} from './ResourceScriptFile.ts';

export interface BindingOptions {
  forceNew?: boolean;
  resourceMapping?: ResourceMapping;
  targetManager?: TargetManager;
}

let instance: DebuggerWorkspaceBinding | undefined;

/**
 * Maps positions in scripts to positions in files of the workspace and back, and keeps live locations up to date.
 * Layers are asked in a fixed order, and the first answer is used: registered mappings, language plugins, then the
 * layers of each debugger model. Nothing is cached.
 */
export class DebuggerWorkspaceBinding implements SDKModelObserver<DebuggerModel> {
  readonly resourceMapping: ResourceMapping;
  readonly pluginManager: DebuggerLanguagePluginManager;
  readonly #sourceMappings: DebuggerSourceMapping[] = [];
  readonly #models = new Map<DebuggerModel, DebuggerModelMappings>();
  readonly #pendingChanges = new PendingChanges();

  constructor(resourceMapping: ResourceMapping, targetManager: TargetManager) {
    this.resourceMapping = resourceMapping;
    targetManager.addModelListener(DebuggerModel, 'GlobalObjectCleared', this.#pauseEnded, this);
    targetManager.addModelListener(DebuggerModel, 'GlobalObjectCleared', this.#endOutlivingLocations, this);
    targetManager.addModelListener(DebuggerModel, 'DebuggerResumed', this.#pauseEnded, this);
    targetManager.observeModels(DebuggerModel, this);
    this.pluginManager = new DebuggerLanguagePluginManager(targetManager, resourceMapping.workspace, this);
  }

  static instance({forceNew, resourceMapping, targetManager}: BindingOptions = {}): DebuggerWorkspaceBinding {
    if (!instance || forceNew) {
      if (!resourceMapping || !targetManager) {
        throw new Error(
          `Unable to create DebuggerWorkspaceBinding: resourceMapping and targetManager must be provided: ${new Error().stack}`,
        );
      }
      instance = new DebuggerWorkspaceBinding(resourceMapping, targetManager);
    }
    return instance;
  }

  /** False in pages that don't bind scripts to files. */
  static hasInstance(): boolean {
    return Boolean(instance);
  }

  static removeInstance(): void {
    instance = undefined;
  }

  modelAdded(debuggerModel: DebuggerModel): void {
    debuggerModel.setBeforePausedCallback(this.shouldPause.bind(this));
    this.#models.set(debuggerModel, new DebuggerModelMappings(debuggerModel, this.resourceMapping, this));
    debuggerModel.setComputeAutoStepRangesCallback(this.computeAutoStepRanges.bind(this));
  }

  modelRemoved(debuggerModel: DebuggerModel): void {
    debuggerModel.setComputeAutoStepRangesCallback(null);
    debuggerModel.setBeforePausedCallback(null);
    this.#models.get(debuggerModel)?.dispose();
    this.#models.delete(debuggerModel);
  }

  /** Registered mappings are asked before all other layers, in the order of registration. */
  addSourceMapping(sourceMapping: DebuggerSourceMapping): void {
    this.#sourceMappings.push(sourceMapping);
  }

  removeSourceMapping(sourceMapping: DebuggerSourceMapping): void {
    removeElement(this.#sourceMappings, sourceMapping, true);
  }

  // ---- Positions

  async rawLocationToUILocation(rawLocation: RawLocation): Promise<UILocation | null> {
    const ask = (mapping: DebuggerSourceMapping) => mapping.rawLocationToUILocation(rawLocation);
    // Called for every link, so only scripts that belong to a plugin or have an older text wait for an answer.
    const inNewerText = this.#locationInNewerText(rawLocation);
    return (
      firstAnswer(this.#sourceMappings, ask) ??
      (this.#hasPlugin(rawLocation) ? await this.pluginManager.rawLocationToUILocation(rawLocation) : null) ??
      (inNewerText && (await inNewerText)) ??
      firstAnswer(this.#models.get(rawLocation.debuggerModel)?.layers ?? [], ask)
    );
  }

  /** The same for a place that is about to be opened. If the text of its source isn't there, it is in the compiled code. */
  async readableUILocation(rawLocation: RawLocation): Promise<UILocation | null> {
    const location = await this.rawLocationToUILocation(rawLocation);
    if (!location?.uiSourceCode.contentType().isFromSourceMap()) {
      return location;
    }
    await location.uiSourceCode.requestContentData();
    return location.uiSourceCode.loadError() === null ? location : this.rawLocationToUILocation(rawLocation);
  }

  /** The same without waiting. Null also if the answer takes time. */
  knownUILocation(rawLocation: RawLocation): UILocation | null {
    const ask = (mapping: DebuggerSourceMapping) => mapping.rawLocationToUILocation(rawLocation);
    return (
      firstAnswer(this.#sourceMappings, ask) ??
      (this.#hasPlugin(rawLocation) || this.hasNewerText(rawLocation)
        ? null
        : firstAnswer(this.#models.get(rawLocation.debuggerModel)?.layers ?? [], ask))
    );
  }

  /** Whether the location is in a script from before a hot update that has changed its source. */
  hasNewerText(rawLocation: RawLocation): boolean {
    return this.#locationInNewerText(rawLocation) !== null;
  }

  #locationInNewerText(rawLocation: RawLocation): Promise<UILocation | null> | null {
    return this.#models.get(rawLocation.debuggerModel)?.compilerMapping.locationInNewerText(rawLocation) ?? null;
  }

  #hasPlugin(rawLocation: RawLocation): boolean {
    const script = rawLocation.script();
    return Boolean(script && this.pluginManager.hasPluginForScript(script));
  }

  /**
   * Those in scripts from before a hot update are last. An empty list from a language plugin is final: the file belongs to
   * the plugin, but there is no code at this position.
   */
  async uiLocationToRawLocations(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    columnNumber?: number,
  ): Promise<RawLocation[]> {
    const ask = (mapping: DebuggerSourceMapping) => {
      const locations = mapping.uiLocationToRawLocations(uiSourceCode, lineNumber, columnNumber);
      return locations.length ? locations : null;
    };
    const locations =
      firstAnswer(this.#sourceMappings, ask) ??
      (await this.pluginManager.uiLocationToRawLocations(uiSourceCode, lineNumber, columnNumber)) ??
      this.#askAllModels(ask) ??
      [];
    const inOlderScripts = firstAnswer(this.#models.values(), ({compilerMapping}) =>
      compilerMapping.locationsInOlderScripts(uiSourceCode, lineNumber, columnNumber),
    );
    return inOlderScripts ? [...locations, ...(await inOlderScripts)] : locations;
  }

  async uiLocationRangeToRawLocationRanges(
    uiSourceCode: UISourceCode,
    textRange: TextRange,
  ): Promise<RawLocationRange[]> {
    const ask = (mapping: DebuggerSourceMapping) => mapping.uiLocationRangeToRawLocationRanges(uiSourceCode, textRange);
    return (
      firstAnswer(this.#sourceMappings, ask) ??
      (await this.pluginManager.uiLocationRangeToRawLocationRanges(uiSourceCode, textRange)) ??
      this.#askAllModels(ask) ??
      []
    );
  }

  #askAllModels<T>(ask: (mapping: DebuggerSourceMapping) => T | null): T | null {
    return firstAnswer(this.#models.values(), ({layers}) => firstAnswer(layers, ask));
  }

  /** The position at which the location's code is shown. If there is no code, returns the location itself. */
  async normalizeUILocation(uiLocation: UILocation): Promise<UILocation> {
    const {uiSourceCode, lineNumber, columnNumber} = uiLocation;
    for (const rawLocation of await this.uiLocationToRawLocations(uiSourceCode, lineNumber, columnNumber)) {
      const normalized = await this.readableUILocation(rawLocation);
      if (normalized) {
        return normalized;
      }
    }
    return uiLocation;
  }

  /** The lines that contain code. Null if every line may contain code. */
  async getMappedLines(uiSourceCode: UISourceCode): Promise<Set<number> | null> {
    return (
      firstAnswer(this.#models.values(), ({compilerMapping}) => compilerMapping.getMappedLines(uiSourceCode)) ??
      this.pluginManager.getMappedLines(uiSourceCode)
    );
  }

  // ---- Scripts and files

  /** The file that shows the script as it runs: the script's own file, its document or its "VM" file. */
  uiSourceCodeForScript(script: Script): UISourceCode | null {
    const mappings = this.#models.get(script.debuggerModel);
    if (!mappings) {
      return null;
    }
    return (
      mappings.resourceScriptMapping.uiSourceCodeForScript(script) ??
      this.resourceMapping.uiSourceCodeForScript(script) ??
      mappings.defaultMapping.uiSourceCodeForScript(script)
    );
  }

  uiSourceCodeForSourceMapSourceURL(
    debuggerModel: DebuggerModel,
    url: string,
    isContentScript: boolean,
  ): UISourceCode | null {
    return this.#models.get(debuggerModel)?.compilerMapping.uiSourceCodeForURL(url, isContentScript) ?? null;
  }

  async uiSourceCodeForSourceMapSourceURLPromise(
    debuggerModel: DebuggerModel,
    url: string,
    isContentScript: boolean,
  ): Promise<UISourceCode> {
    return (
      this.uiSourceCodeForSourceMapSourceURL(debuggerModel, url, isContentScript) ??
      this.waitForUISourceCodeAdded(url, debuggerModel.target())
    );
  }

  async uiSourceCodeForDebuggerLanguagePluginSourceURLPromise(
    debuggerModel: DebuggerModel,
    url: string,
  ): Promise<UISourceCode> {
    return (
      this.pluginManager.uiSourceCodeForURL(debuggerModel, url) ??
      this.waitForUISourceCodeAdded(url, debuggerModel.target())
    );
  }

  /** Never completes if the target doesn't load such a file. */
  waitForUISourceCodeAdded(url: string, target: Target): Promise<UISourceCode> {
    const {workspace} = this.resourceMapping;
    return new Promise(resolve => {
      const onAdded = ({data: file}: {data: UISourceCode}): void => {
        if (file.url() === url && NetworkProject.targetForUISourceCode(file) === target) {
          workspace.removeEventListener('UISourceCodeAdded', onAdded);
          resolve(file);
        }
      };
      workspace.addEventListener('UISourceCodeAdded', onAdded);
    });
  }

  scriptFile(uiSourceCode: UISourceCode, debuggerModel: DebuggerModel): ResourceScriptFile | null {
    return this.#models.get(debuggerModel)?.resourceScriptMapping.scriptFile(uiSourceCode) ?? null;
  }

  scriptsForUISourceCode(uiSourceCode: UISourceCode): Script[] {
    const ofModels = [...this.#models.values()].flatMap(({resourceScriptMapping, compilerMapping}) => {
      const own = resourceScriptMapping.scriptFile(uiSourceCode)?.script;
      return [...(own ? [own] : []), ...compilerMapping.scriptsForUISourceCode(uiSourceCode)];
    });
    return [...new Set([...this.pluginManager.scriptsForUISourceCode(uiSourceCode), ...ofModels])];
  }

  supportsConditionalBreakpoints(uiSourceCode: UISourceCode): boolean {
    return this.pluginManager.scriptsForUISourceCode(uiSourceCode).every(script => script.isJavaScript());
  }

  /** Adds the functions' positions to the file's source maps. Throws any error from a source map. */
  setFunctionRanges(uiSourceCode: UISourceCode, ranges: NamedFunctionRange[]): void {
    for (const {compilerMapping} of this.#models.values()) {
      compilerMapping.setFunctionRanges(uiSourceCode, ranges);
    }
  }

  // ---- Stepping

  /** The code that a step should run through because it belongs to the same position in the original source. */
  async computeAutoStepRanges(mode: StepMode, callFrame: CallFrame): Promise<RawLocationRange[]> {
    const {pluginManager} = this;
    const location = callFrame.location();
    if (mode === 'StepOut') {
      return pluginManager.getInlinedFunctionRanges(location);
    }
    const containsLocation = ({start, end}: RawLocationRange) =>
      start.scriptId === location.scriptId &&
      new TextRange(start.lineNumber, start.columnNumber, end.lineNumber, end.columnNumber).containsLocation(
        location.lineNumber,
        location.columnNumber,
      );
    const uiLocation = await pluginManager.rawLocationToUILocation(location);
    if (!uiLocation) {
      const mapping = this.#models.get(location.debuggerModel)?.compilerMapping;
      return mapping?.getLocationRangesForSameSourceLocation(location).filter(containsLocation) ?? [];
    }
    const {uiSourceCode, lineNumber, columnNumber} = uiLocation;
    const ranges = (await pluginManager.uiLocationToRawLocationRanges(uiSourceCode, lineNumber, columnNumber)) ?? [];
    const callees = mode === 'StepOver' ? await pluginManager.getInlinedCalleesRanges(location) : [];
    return [...ranges.filter(containsLocation), ...callees];
  }

  /**
   * False if a step over WebAssembly code has reached code without source in the same function. The model then steps
   * again.
   */
  async shouldPause(
    {callFrames: [frame], reason}: DebuggerPausedDetails,
    context: RawLocation | null,
  ): Promise<boolean> {
    if (!frame) {
      return false;
    }
    const functionLocation = frame.functionLocation();
    const isAutoStepping =
      context &&
      functionLocation &&
      reason === 'step' &&
      frame.script.isWasm() &&
      this.pluginManager.hasPluginForScript(frame.script) &&
      Settings.instance().createLocalSetting('wasm-auto-stepping', true).get();
    if (!isAutoStepping || functionLocation.id() !== context.id()) {
      return true;
    }
    return Boolean(await this.pluginManager.rawLocationToUILocation(frame.location()));
  }

  // ---- Live locations

  /** The delegate has been called once when this resolves. Null if the debugger model has been removed. */
  async createLiveLocation(
    rawLocation: RawLocation,
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ): Promise<Location | null> {
    const {debuggerModel, scriptId} = rawLocation;
    const mappings = this.#models.get(debuggerModel);
    if (!mappings) {
      return null;
    }
    console.assert(scriptId !== '', 'A location without a script gets no updates');
    const location = new Location(scriptId, rawLocation, this, updateDelegate, locationPool);
    mappings.locationsByScript.set(scriptId, location);
    await this.#pendingChanges.track(location.update());
    return location;
  }

  /** For a frame of the current pause. When the pause ends, there are no more updates. */
  async createCallFrameLiveLocation(
    rawLocation: RawLocation,
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ): Promise<Location | null> {
    if (!rawLocation.script()) {
      return null;
    }
    const location = await this.createLiveLocation(rawLocation, updateDelegate, locationPool);
    if (location) {
      this.#models.get(rawLocation.debuggerModel)?.callFrameLocations.add(location);
    }
    return location;
  }

  /** Follows the first location that isn't ignore-listed, or the first of all if every location is. */
  createStackTraceTopFrameLiveLocation(
    rawLocations: readonly RawLocation[],
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ): Promise<StackTraceTopFrameLocation> {
    return this.#pendingChanges.track(
      StackTraceTopFrameLocation.create(rawLocations, this, updateDelegate, locationPool),
    );
  }

  /** Call this after every change that can move positions in the script. */
  async updateLocations({debuggerModel, scriptId}: Script): Promise<void> {
    const locations = this.#models.get(debuggerModel)?.locationsByScript;
    if (locations?.has(scriptId)) {
      await this.#pendingChanges.track(Promise.all([...locations.get(scriptId)].map(location => location.update())));
    }
  }

  removeLiveLocation(location: Location): void {
    this.#models.get(location.rawLocation.debuggerModel)?.locationsByScript.delete(location.scriptId, location);
  }

  /** Completes when all changes that are in progress have settled. */
  pendingLiveLocationChangesPromise(): Promise<void> {
    return this.#pendingChanges.settled();
  }

  /** The next page may use the ids of their scripts again. */
  #endOutlivingLocations({data: debuggerModel}: {data: DebuggerModel}): void {
    const locations = [...(this.#models.get(debuggerModel)?.locationsByScript.valuesArray() ?? [])];
    for (const location of locations.filter(location => location.hasOutlivedPage())) {
      this.removeLiveLocation(location);
      void this.#pendingChanges.track(location.update());
    }
  }

  #pauseEnded({data: debuggerModel}: {data: DebuggerModel}): void {
    const locations = this.#models.get(debuggerModel)?.callFrameLocations;
    for (const location of locations ?? []) {
      this.removeLiveLocation(location);
    }
    locations?.clear();
  }
}

function firstAnswer<S, T>(subjects: Iterable<S>, ask: (subject: S) => T | null): T | null {
  for (const subject of subjects) {
    const answer = ask(subject);
    if (answer) {
      return answer;
    }
  }
  return null;
}
