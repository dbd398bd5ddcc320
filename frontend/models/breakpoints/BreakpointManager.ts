import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {getWithDefault, Multimap} from '#core/platform/MapUtilities.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {DebuggerPausedDetails} from '#core/sdk/debugger/DebuggerPausedDetails.ts';
import type {Location as RawLocation} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import type {SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {editBetween} from '#models/text_utils/editBetween.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {Breakpoint, type BreakpointOrigin} from './Breakpoint.ts';
import {BreakpointStorage, type StoredBreakpoint, storageId} from './BreakpointStorage.ts';
import {FileEdits} from './FileEdits.ts';
import {
  breakpointLocationFromUiLocation,
  breakpointURL,
  getScriptForInlineUiSourceCode,
  isValidPositionInScript,
  uiLocationFromBreakpointLocation,
} from './inlinePositions.ts';
import {SourceTexts} from './SourceTexts.ts';

/** This many of the newest breakpoints are set before their files have loaded. Older ones wait for their files. */
const INITIAL_RESTORE_COUNT = 100;
/** How long a stop may wait for the source map that tells whether it is wanted, in milliseconds. */
const MAP_PATIENCE = 1000;

export const Events = Object.freeze({
  BreakpointAdded: 'breakpoint-added',
  BreakpointRemoved: 'breakpoint-removed',
});

export interface EventTypes {
  [Events.BreakpointAdded]: BreakpointLocation;
  [Events.BreakpointRemoved]: BreakpointLocation;
}

/** One position at which a breakpoint is shown. */
export class BreakpointLocation {
  readonly breakpoint: Breakpoint;
  readonly uiLocation: UILocation;

  constructor(breakpoint: Breakpoint, uiLocation: UILocation) {
    this.breakpoint = breakpoint;
    this.uiLocation = uiLocation;
  }
}

interface Options {
  forceNew?: boolean;
  targetManager?: TargetManager;
  workspace?: WorkspaceImpl;
  debuggerWorkspaceBinding?: DebuggerWorkspaceBinding;
  restoreInitialBreakpointCount?: number;
}

let instance: BreakpointManager | undefined;

/**
 * Manages the user's breakpoints and logpoints: stores them, restores them when their files are loaded, and knows where
 * they are shown.
 */
export class BreakpointManager extends ObjectWrapper<EventTypes> implements SDKModelObserver<DebuggerModel> {
  static readonly getScriptForInlineUiSourceCode = getScriptForInlineUiSourceCode;
  static readonly breakpointLocationFromUiLocation = breakpointLocationFromUiLocation;
  static readonly uiLocationFromBreakpointLocation = uiLocationFromBreakpointLocation;
  static readonly isValidPositionInScript = isValidPositionInScript;

  readonly storage = new BreakpointStorage();
  readonly edits: FileEdits;
  readonly targetManager: TargetManager;
  readonly debuggerWorkspaceBinding: DebuggerWorkspaceBinding;
  readonly #workspace: WorkspaceImpl;
  readonly #sourceTexts: SourceTexts;
  readonly #breakpointById = new Map<string, Breakpoint>();
  readonly #breakpointsByHomeFile = new Multimap<UISourceCode, Breakpoint>();
  /** By file, then by the id of the UI location. */
  readonly #shownLocations = new Map<UISourceCode, Map<string, BreakpointLocation>>();
  readonly #updateBindingsCallbacks: Array<(uiSourceCode: UISourceCode) => Promise<void>> = [];
  #moving: Promise<unknown> = Promise.resolve();
  #adoptingSource: Promise<void> = Promise.resolve();
  #isSavedTextKept: (uiSourceCode: UISourceCode) => boolean = () => false;

  constructor(
    targetManager: TargetManager,
    workspace: WorkspaceImpl,
    debuggerWorkspaceBinding: DebuggerWorkspaceBinding,
    restoreInitialBreakpointCount = INITIAL_RESTORE_COUNT,
  ) {
    super();
    this.targetManager = targetManager;
    this.#workspace = workspace;
    this.debuggerWorkspaceBinding = debuggerWorkspaceBinding;
    this.edits = new FileEdits(workspace);
    this.#sourceTexts = new SourceTexts(debuggerWorkspaceBinding);
    const stored = [...this.storage.breakpoints];
    for (const [id, record] of stored.slice(Math.max(0, stored.length - restoreInitialBreakpointCount))) {
      this.#breakpointById.set(id, new Breakpoint(this, null, record, 'RESTORED'));
    }
    workspace.addEventListener('UISourceCodeAdded', ({data}) => this.restoreBreakpoints(data));
    workspace.addEventListener('UISourceCodeRenamed', ({data: {oldURL, uiSourceCode}}) => {
      const url = breakpointURL(uiSourceCode);
      const renamed = [...this.#breakpointById.values()].filter(breakpoint => breakpoint.url() === oldURL);
      const moves = new Map(
        renamed.map(breakpoint => [breakpoint, {...breakpoint.storageState, url, resolvedState: undefined}]),
      );
      this.#moving = Promise.allSettled([this.#moving, this.#move(moves)]);
    });
    workspace.addEventListener('UISourceCodeRemoved', ({data}) => this.removeUISourceCode(data));
    workspace.addEventListener('ProjectRemoved', ({data}) => {
      for (const uiSourceCode of data.uiSourceCodes()) {
        this.removeUISourceCode(uiSourceCode);
      }
    });
    workspace.addEventListener('WorkingCopyCommitted', ({data: {uiSourceCode}}) => {
      if (uiSourceCode.project().canSetFileContent()) {
        void this.adoptSavedText(uiSourceCode);
      } else if (this.#breakpointsByHomeFile.get(uiSourceCode).size) {
        // The text may come from an override that was saved before this page was loaded.
        this.findEdits(uiSourceCode).catch(error => console.error(error));
      }
    });
    targetManager.addModelListener(DebuggerModel, 'ScriptSourceWasEdited', ({data: {script, status}}) => {
      const uiSourceCode = status === 'Ok' && debuggerWorkspaceBinding.uiSourceCodeForScript(script);
      if (uiSourceCode) {
        void this.adoptSavedText(uiSourceCode);
      }
    });
    targetManager.observeModels(DebuggerModel, this);
  }

  static instance(options: Options = {}): BreakpointManager {
    const {forceNew, targetManager, workspace, debuggerWorkspaceBinding, restoreInitialBreakpointCount} = options;
    if (!instance || forceNew) {
      if (!targetManager || !workspace || !debuggerWorkspaceBinding) {
        throw new Error(
          `Unable to create settings: targetManager, workspace, and debuggerWorkspaceBinding must be provided: ${new Error().stack}`,
        );
      }
      instance = new BreakpointManager(
        targetManager,
        workspace,
        debuggerWorkspaceBinding,
        restoreInitialBreakpointCount,
      );
    }
    return instance;
  }

  static removeInstance(): void {
    instance = undefined;
  }

  modelAdded(debuggerModel: DebuggerModel): void {
    debuggerModel.setOutdatedBreakpointsCallback(this.#areOutdated.bind(this));
    if (experiments.isEnabled('instrumentation-breakpoints')) {
      debuggerModel.setSynchronizeBreakpointsCallback(this.restoreBreakpointsForScript.bind(this));
    }
  }

  modelRemoved(debuggerModel: DebuggerModel): void {
    debuggerModel.setOutdatedBreakpointsCallback(null);
    debuggerModel.setSynchronizeBreakpointsCallback(null);
  }

  // ---- Setting

  /**
   * Sets the breakpoint in every project that has the file. If it is moved to the position where its code is shown,
   * reveals that position.
   */
  async setBreakpoint(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    columnNumber: number | undefined,
    condition: string,
    enabled: boolean,
    isLogpoint: boolean,
    origin: BreakpointOrigin,
  ): Promise<Breakpoint | undefined> {
    const wanted = uiSourceCode.uiLocation(lineNumber, columnNumber);
    const normalized = await this.debuggerWorkspaceBinding.normalizeUILocation(wanted);
    // A page and its worker may have compiled the file differently, so the first one's place holds for all.
    const files = [normalized.uiSourceCode, ...this.#workspace.findCompatibleUISourceCodes(normalized.uiSourceCode)];
    let result: Breakpoint | undefined;
    for (const file of new Set(files)) {
      const position = breakpointLocationFromUiLocation(
        file.uiLocation(normalized.lineNumber, normalized.columnNumber),
      );
      const set = () =>
        this.innerSetBreakpoint(
          file,
          position.lineNumber,
          position.columnNumber,
          condition,
          enabled,
          isLogpoint,
          origin,
        );
      let breakpoint = set();
      // A backend accepts only one breakpoint for each position, so one that is being removed there has to be finished
      // first.
      while (breakpoint.getIsRemoved()) {
        await breakpoint.removal;
        breakpoint = set();
      }
      result ??= breakpoint;
    }
    const hasMoved =
      columnNumber === undefined ? normalized.lineId() !== wanted.lineId() : normalized.id() !== wanted.id();
    if (hasMoved) {
      // A page without an editor can't reveal it.
      reveal(normalized).catch(() => {});
    }
    return result;
  }

  /** Expects the position in its stored form. If the breakpoint there is being removed, returns it unchanged. */
  innerSetBreakpoint(
    uiSourceCode: UISourceCode,
    lineNumber: number,
    columnNumber: number | undefined,
    condition: string,
    enabled: boolean,
    isLogpoint: boolean,
    origin: BreakpointOrigin,
  ): Breakpoint {
    const url = breakpointURL(uiSourceCode);
    const resourceTypeName = uiSourceCode.contentType().name();
    const state = {url, resourceTypeName, lineNumber, columnNumber, condition, enabled, isLogpoint};
    const id = storageId(state);
    let breakpoint = this.#breakpointById.get(id);
    if (!breakpoint) {
      this.storage.updateBreakpoint(state);
      breakpoint = new Breakpoint(this, uiSourceCode, state, origin);
      this.#breakpointById.set(id, breakpoint);
    } else if (!breakpoint.getIsRemoved()) {
      breakpoint.updateState(state);
      breakpoint.addUISourceCode(uiSourceCode);
      void breakpoint.updateBreakpoint();
    }
    return breakpoint;
  }

  /** Whether the file's saved text is what a target will get when it loads the file again. */
  setKeptFilesTest(isSavedTextKept: (uiSourceCode: UISourceCode) => boolean): void {
    this.#isSavedTextKept = isSavedTextKept;
  }

  /**
   * To be called when the file's saved text runs or is about to. Breakpoints stay in the text that they were set in
   * until then, and now move to where the edits have put their code. Completes when the runtimes know it.
   */
  async adoptSavedText(uiSourceCode: UISourceCode): Promise<void> {
    const shown = [...(this.#shownLocations.get(uiSourceCode)?.values() ?? [])];
    const edit = this.edits.takeSaved(uiSourceCode);
    if (edit) {
      const moves = new Map<Breakpoint, StoredBreakpoint>();
      for (const {breakpoint, uiLocation} of shown) {
        if (!breakpoint.isRemoved && !moves.has(breakpoint)) {
          const columnNumber = breakpoint.columnNumber() === undefined ? undefined : uiLocation.columnNumber;
          const position = edit.place({lineNumber: uiLocation.lineNumber, columnNumber});
          moves.set(breakpoint, {...breakpoint.storageState, ...position, resolvedState: undefined});
        }
      }
      this.#moving = Promise.allSettled([this.#moving, this.#move(moves)]);
    }
    await this.#moving;
  }

  /**
   * To be called when a target is about to run a text that nobody has edited here. The first text is the one in which
   * the URL's breakpoints are set. Completes when the runtimes know their new positions.
   */
  async adoptText(url: string, before: string, after: string): Promise<void> {
    await this.#moving;
    const breakpoints = [...this.#breakpointById.values()].filter(
      breakpoint => breakpoint.url() === url && !breakpoint.isRemoved,
    );
    const edit = breakpoints.length ? await editBetween(before, after) : undefined;
    if (edit) {
      const moves = new Map(
        breakpoints.map(breakpoint => [breakpoint, {...edit.place(breakpoint.storageState), resolvedState: undefined}]),
      );
      this.#moving = Promise.allSettled([this.#moving, this.#move(moves)]);
    }
    await this.#moving;
  }

  /** A hot update or a reload has brought a new text of an original source. */
  async #adoptSource(file: UISourceCode): Promise<void> {
    const movesOf = await this.#sourceTexts.compare(file);
    await this.#moving;
    if (file.isPresent()) {
      const isInFile = ({storageState: {url, resourceTypeName}, isRemoved}: Breakpoint) =>
        url === file.url() && resourceTypeName === file.contentType().name() && !isRemoved;
      const {moves, returned} = movesOf([...this.#breakpointById.values()].filter(isInFile));
      if (moves.size) {
        this.#moving = Promise.allSettled([this.#moving, this.#move(moves)]);
        await this.#moving;
      }
      this.storage.replace([], returned);
    }
    if (file.isPresent()) {
      // Those that stay where they are have been waiting, too.
      this.restoreBreakpoints(file);
    }
  }

  /** The text in which the file's breakpoints are set. Its current text may be a later one. */
  async textOfBreakpoints(uiSourceCode: UISourceCode): Promise<string> {
    await uiSourceCode.requestContentData();
    return this.edits.textOfBreakpoints(uiSourceCode);
  }

  async #move(moves: Map<Breakpoint, StoredBreakpoint>): Promise<void> {
    // Stored first, so that no breakpoint is lost if the page is closed meanwhile.
    this.storage.move(
      [...moves.keys()].map(breakpoint => breakpoint.breakpointStorageId()),
      [...moves.values()],
    );
    // A breakpoint may move to the previous position of another one.
    await Promise.all(Array.from(moves.keys(), breakpoint => breakpoint.remove(true)));
    const moved = [];
    for (const record of moves.values()) {
      const id = storageId(record);
      const breakpoint = this.#breakpointById.get(id) ?? new Breakpoint(this, null, record, 'RESTORED');
      breakpoint.isForNextText = true;
      this.#breakpointById.set(id, breakpoint);
      moved.push(breakpoint);
    }
    const urls = new Set(Array.from(moves.values(), ({url}) => url));
    for (const uiSourceCode of this.#workspace.uiSourceCodes()) {
      if (urls.has(breakpointURL(uiSourceCode))) {
        this.restoreBreakpoints(uiSourceCode);
      }
    }
    await Promise.all(moved.map(breakpoint => breakpoint.updateBreakpoint()));
  }

  /** If the target file is no longer in the workspace, only the stored records are created. */
  async copyBreakpoints(from: UISourceCode, to: UISourceCode): Promise<void> {
    await this.#moving;
    const project = to.project();
    const isDetached = project.uiSourceCodeForURL(to.url()) !== to || this.#workspace.project(project.id()) !== project;
    for (const stored of this.storage.breakpointItems(from.url(), from.contentType().name())) {
      const record = this.edits.placeInSavedText(from, stored);
      if (isDetached) {
        this.storage.updateBreakpoint({...record, url: to.url(), resourceTypeName: to.contentType().name()});
      } else {
        const {lineNumber, columnNumber, condition, enabled, isLogpoint} = record;
        await this.setBreakpoint(to, lineNumber, columnNumber, condition, enabled, isLogpoint, 'RESTORED');
      }
    }
  }

  /** The positions in the range at which the backend can pause. */
  async possibleBreakpoints(uiSourceCode: UISourceCode, textRange: TextRange): Promise<UILocation[]> {
    const binding = this.debuggerWorkspaceBinding;
    const ranges = await binding.uiLocationRangeToRawLocationRanges(uiSourceCode, textRange);
    const rawLocations = await Promise.all(
      ranges.map(({start, end}) => start.debuggerModel.getPossibleBreakpoints(start, end, false)),
    );
    const result = new Map<string, UILocation>();
    for (const location of await Promise.all(rawLocations.flat().map(raw => binding.rawLocationToUILocation(raw)))) {
      if (
        location?.uiSourceCode === uiSourceCode &&
        textRange.containsLocation(location.lineNumber, location.columnNumber ?? 0)
      ) {
        result.set(location.id(), location);
      }
    }
    return [...result.values()];
  }

  supportsConditionalBreakpoints(uiSourceCode: UISourceCode): boolean {
    return this.debuggerWorkspaceBinding.supportsConditionalBreakpoints(uiSourceCode);
  }

  // ---- Restoring

  restoreBreakpoints(uiSourceCode: UISourceCode): void {
    const script = getScriptForInlineUiSourceCode(uiSourceCode);
    const records = this.storage.breakpointItems(breakpointURL(uiSourceCode), uiSourceCode.contentType().name());
    if (records.length && this.#sourceTexts.isLater(uiSourceCode)) {
      // This restores them when they have moved.
      this.#adoptingSource = this.#adoptSource(uiSourceCode);
      return;
    }
    for (const {lineNumber, columnNumber, condition, enabled, isLogpoint} of records) {
      if (isValidPositionInScript(lineNumber, columnNumber, script)) {
        this.storage.whileMuted(() =>
          this.innerSetBreakpoint(uiSourceCode, lineNumber, columnNumber, condition, enabled, isLogpoint, 'RESTORED'),
        );
      }
    }
  }

  /**
   * The callback links a new script's file with other files. It completes before the script's breakpoints are restored.
   */
  addUpdateBindingsCallback(callback: (uiSourceCode: UISourceCode) => Promise<void>): void {
    this.#updateBindingsCallbacks.push(callback);
  }

  /** Finds the edits that were made before an editor could report them. */
  async findEdits(uiSourceCode: UISourceCode): Promise<void> {
    const binding = this.debuggerWorkspaceBinding;
    const scripts = this.targetManager
      .models(DebuggerModel)
      .flatMap(model => binding.scriptFile(uiSourceCode, model) ?? []);
    await Promise.all([uiSourceCode.requestContentData(), ...scripts.map(script => script.checkMapping())]);
    const diverged = scripts.find(script => script.hasDivergedFromVM());
    if ((diverged || uiSourceCode.isDirty()) && !this.edits.isEdited(uiSourceCode)) {
      await this.edits.compare(uiSourceCode, diverged?.runningText() ?? uiSourceCode.content());
    }
  }

  async getUISourceCodeWithUpdatedBreakpointInfo(script: Script): Promise<UISourceCode | null> {
    const uiSourceCode = this.debuggerWorkspaceBinding.uiSourceCodeForScript(script);
    if (uiSourceCode) {
      await this.#updateBindings(uiSourceCode);
    }
    return uiSourceCode;
  }

  async #updateBindings(uiSourceCode: UISourceCode): Promise<void> {
    await Promise.all(this.#updateBindingsCallbacks.map(callback => callback(uiSourceCode)));
  }

  /**
   * A new build starts with the breakpoints at their positions in the last one, because it may run before its source map is
   * there. If it stops at one of these, waits for the map, sets the breakpoints where they belong, and tells whether none
   * belongs there.
   */
  async #areOutdated(breakpointIds: string[], location: RawLocation): Promise<boolean> {
    const {debuggerModel} = location;
    const script = location.script();
    const areCurrent = this.hitBreakpoints({debuggerModel, breakpointIds}).some(
      breakpoint => !breakpoint.modelBreakpoint(debuggerModel)!.isRememberedFor(script),
    );
    if (areCurrent || !script?.sourceMapURL) {
      return false;
    }
    // The map may be on a server that is paused itself.
    const isLate = new Promise<boolean>(resolve => setTimeout(resolve, MAP_PATIENCE, true));
    if (await Promise.race([isLate, this.restoreBreakpointsForScript(script)])) {
      return false;
    }
    const place = await this.debuggerWorkspaceBinding.rawLocationToUILocation(location);
    const shown = place ? [...(this.#shownLocations.get(place.uiSourceCode)?.values() ?? [])] : [];
    return !shown.some(({uiLocation}) => uiLocation.lineNumber === place?.lineNumber);
  }

  /** Completes when the script has its breakpoints. */
  async restoreBreakpointsForScript(script: Script): Promise<void> {
    if (!script.sourceURL) {
      return;
    }
    const {debuggerModel} = script;
    const binding = this.debuggerWorkspaceBinding;
    const hasRecords = (url: string) => this.storage.breakpointItems(url).length > 0;
    const ownFile = await this.getUISourceCodeWithUpdatedBreakpointInfo(script);
    if (hasRecords(script.sourceURL)) {
      await this.#restoreAndSet(ownFile);
    }
    // When a source map or plugin has loaded, its files exist. A file that is missing then will never come, and waiting
    // for it would keep the script from running.
    const sourceMap = await debuggerModel.sourceMapManager().sourceMapForClientPromise(script);
    for (const url of sourceMap?.sourceURLs().filter(hasRecords) ?? []) {
      await this.#restoreAndSet(
        binding.uiSourceCodeForSourceMapSourceURL(debuggerModel, url, script.isContentScript()),
      );
    }
    const sources = await binding.pluginManager.getSourcesForScript(script);
    for (const url of Array.isArray(sources) ? sources.filter(hasRecords) : []) {
      await this.#restoreAndSet(binding.pluginManager.uiSourceCodeForURL(debuggerModel, url));
    }
  }

  async #restoreAndSet(uiSourceCode: UISourceCode | null): Promise<void> {
    if (uiSourceCode) {
      this.restoreBreakpoints(uiSourceCode);
      await this.#adoptingSource;
      const breakpoints = [...this.#breakpointsByHomeFile.get(uiSourceCode)];
      await Promise.all(breakpoints.map(breakpoint => breakpoint.updateBreakpoint()));
    }
  }

  // ---- Where breakpoints show

  findBreakpoint(uiLocation: UILocation): BreakpointLocation | null {
    return this.#shownLocations.get(uiLocation.uiSourceCode)?.get(uiLocation.id()) ?? null;
  }

  /** The breakpoints that have caused the pause. A new script may pause before its file exists. */
  hitBreakpoints({
    debuggerModel,
    breakpointIds,
  }: Pick<DebuggerPausedDetails, 'debuggerModel' | 'breakpointIds'>): Breakpoint[] {
    return [...this.#breakpointById.values()].filter(breakpoint =>
      breakpointIds.some(id => breakpoint.modelBreakpoint(debuggerModel)?.hasBackendId(id)),
    );
  }

  /** In an edited file, these are the places in its current text. */
  breakpointLocationsForUISourceCode(uiSourceCode: UISourceCode): BreakpointLocation[] {
    const locations = [...(this.#shownLocations.get(uiSourceCode)?.values() ?? [])];
    if (!this.edits.isEdited(uiSourceCode)) {
      return locations;
    }
    return locations.map(({breakpoint, uiLocation}) => {
      const {lineNumber, columnNumber} = this.edits.place(uiSourceCode, {
        lineNumber: uiLocation.lineNumber,
        columnNumber: uiLocation.columnNumber,
      });
      return new BreakpointLocation(breakpoint, uiSourceCode.uiLocation(lineNumber, columnNumber));
    });
  }

  allBreakpointLocations(): BreakpointLocation[] {
    return [...this.#shownLocations.keys()].flatMap(file => this.breakpointLocationsForUISourceCode(file));
  }

  removeUISourceCode(uiSourceCode: UISourceCode): void {
    if (this.#isSavedTextKept(uiSourceCode)) {
      void this.adoptSavedText(uiSourceCode);
    }
    const shown = this.breakpointLocationsForUISourceCode(uiSourceCode).map(({breakpoint}) => breakpoint);
    for (const breakpoint of new Set([...shown, ...this.#breakpointsByHomeFile.get(uiSourceCode)])) {
      breakpoint.removeUISourceCode(uiSourceCode);
    }
  }

  // ---- Used by `Breakpoint`

  addHomeUISourceCode(uiSourceCode: UISourceCode, breakpoint: Breakpoint): void {
    this.#breakpointsByHomeFile.set(uiSourceCode, breakpoint);
    this.#sourceTexts.remember(uiSourceCode);
  }

  removeHomeUISourceCode(uiSourceCode: UISourceCode, breakpoint: Breakpoint): void {
    this.#breakpointsByHomeFile.delete(uiSourceCode, breakpoint);
  }

  /** Both stop at the same code, so the first is about to be removed. */
  willGiveWay(breakpoint: Breakpoint, other: Breakpoint): void {
    this.#sourceTexts.merge(breakpoint, other);
  }

  removeBreakpoint(breakpoint: Breakpoint, removeFromStorage: boolean): void {
    const id = breakpoint.breakpointStorageId();
    if (this.#breakpointById.get(id) === breakpoint) {
      this.#breakpointById.delete(id);
    }
    if (removeFromStorage) {
      this.storage.removeBreakpoint(id);
    }
  }

  uiLocationAdded(breakpoint: Breakpoint, uiLocation: UILocation): void {
    const location = new BreakpointLocation(breakpoint, uiLocation);
    getWithDefault(this.#shownLocations, uiLocation.uiSourceCode, () => new Map()).set(uiLocation.id(), location);
    this.dispatchEventToListeners(Events.BreakpointAdded, location);
  }

  /** If another breakpoint is shown at the same position, it stays. */
  uiLocationRemoved(breakpoint: Breakpoint, uiLocation: UILocation): void {
    const locations = this.#shownLocations.get(uiLocation.uiSourceCode);
    const location = locations?.get(uiLocation.id());
    if (!locations || location?.breakpoint !== breakpoint) {
      return;
    }
    locations.delete(uiLocation.id());
    if (!locations.size) {
      this.#shownLocations.delete(uiLocation.uiSourceCode);
    }
    this.dispatchEventToListeners(Events.BreakpointRemoved, location);
  }
}
