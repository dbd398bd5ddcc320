import {Mutex} from '#core/common/async/Mutex.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {SetBreakpointResult} from '#core/sdk/debugger/DebuggerModel.ts';
import type {Location as RawLocation} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {DebuggerModel} from '#core/sdk/ids.ts';
import type {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {type LiveLocation, LiveLocationPool} from '#models/bindings/LiveLocation.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {Breakpoint} from './Breakpoint.ts';
import type {ResolvedPosition} from './BreakpointStorage.ts';
import {isValidPositionInScript} from './inlinePositions.ts';

/** "PENDING" means that another pass is needed. */
export type BackendUpdateResult = 'OK' | 'PENDING' | 'ERROR_BACKEND' | 'ERROR_BREAKPOINT_CLASH';

type Position = Omit<ResolvedPosition, 'scriptHash'>;

/** Ignores the hash of the script. A whole line is set as its first column. */
export function isSamePosition(a: Position, b: Position): boolean {
  return (
    a.url === b.url &&
    a.lineNumber === b.lineNumber &&
    (a.columnNumber ?? 0) === (b.columnNumber ?? 0) &&
    a.condition === b.condition
  );
}

/** Whether the second state already includes everything in the first. */
export function subset(a: readonly ResolvedPosition[] | null, b: readonly ResolvedPosition[] | null): boolean {
  if (a === b) {
    return true;
  }
  return Boolean(a?.length && a.every(x => b?.some(y => isSamePosition(x, y) && x.scriptHash === y.scriptHash)));
}

/** Sets one breakpoint in one debugger, and shows it where that debugger resolves it. */
export class ModelBreakpoint {
  readonly #model: DebuggerModel;
  readonly #breakpoint: Breakpoint;
  readonly #binding: DebuggerWorkspaceBinding;
  readonly #mutex = new Mutex();
  readonly #liveLocations = new LiveLocationPool();
  readonly #shownLocations = new Map<LiveLocation, UILocation>();
  readonly #resolvedScriptIds = new Set<string>();
  #currentState: ResolvedPosition[] | null = null;
  #backendIds: string[] = [];
  /** Whether the backend has it for the scripts of the current state only, and not for others with their URLs. */
  #isSetByHash = false;
  /** Increases whenever the resolved locations become invalid, so that outdated answers can be ignored. */
  #generation = 0;

  constructor(debuggerModel: DebuggerModel, breakpoint: Breakpoint, binding: DebuggerWorkspaceBinding) {
    this.#model = debuggerModel;
    this.#breakpoint = breakpoint;
    this.#binding = binding;
  }

  /** The state that was last sent to the backend. */
  get currentState(): ResolvedPosition[] | null {
    return this.#currentState;
  }

  hasBackendId(id: string): boolean {
    return this.#backendIds.includes(id);
  }

  /** Whether its positions come from an earlier build, because the source map of this script isn't known yet. */
  isRememberedFor(script: Script | null): boolean {
    return this.#isAuthored() && !this.#currentState?.some(({scriptHash}) => scriptHash === script?.hash);
  }

  wasSetIn(scriptId: string): boolean {
    return this.#resolvedScriptIds.has(scriptId);
  }

  /** Updates run one after another. Each continues until the backend has the breakpoint's current state. */
  async scheduleUpdateInDebugger(): Promise<Exclude<BackendUpdateResult, 'PENDING'>> {
    if (!this.#model.debuggerEnabled()) {
      return 'OK';
    }
    return this.#mutex.run(async () => {
      while (true) {
        const result = await this.#pass();
        if (result !== 'PENDING') {
          return result;
        }
      }
    });
  }

  #isDebuggerThere(): boolean {
    // A removed target is also removed from the breakpoint.
    return this.#model.debuggerEnabled() && this.#breakpoint.modelBreakpoint(this.#model) === this;
  }

  async #pass(): Promise<BackendUpdateResult> {
    const model = this.#model;
    const generation = this.#generation;
    const condition = this.#breakpoint.backendCondition();
    const state = await this.#wantedState();
    if (!this.#isDebuggerThere()) {
      // When the debugger is enabled, a new update starts.
      return 'OK';
    }
    if (generation !== this.#generation || condition !== this.#breakpoint.backendCondition()) {
      return 'PENDING';
    }
    const isByHash = state !== null && this.#needsHash(state);
    if (
      this.#backendIds.length &&
      state &&
      isByHash === this.#isSetByHash &&
      (subset(state, this.#currentState) || (!isByHash && this.#coversNewBuild(state)))
    ) {
      this.#currentState = state;
      return 'OK';
    }
    const lasting = state?.filter(({isOutdated}) => !isOutdated);
    this.#breakpoint.updateLastResolvedState(lasting?.length ? lasting : null);
    if (this.#backendIds.length) {
      await this.#reset();
      return 'PENDING';
    }
    if (!state) {
      return 'OK';
    }

    const results = await Promise.all(state.map(position => this.#setInBackend(position, isByHash)));
    const ids = results.flatMap(({breakpointId}) => breakpointId ?? []);
    if (generation !== this.#generation || !this.#isDebuggerThere()) {
      // The debugger was disabled meanwhile. If it is enabled again, it may still have these breakpoints, and the next
      // pass removes them.
      this.#backendIds = ids;
      return 'PENDING';
    }
    if (!ids.length) {
      return model.isReadyToPause() ? 'ERROR_BACKEND' : 'PENDING';
    }
    this.#currentState = state;
    this.#isSetByHash = isByHash;
    this.#backendIds = ids;
    for (const id of ids) {
      model.addBreakpointListener(id, this.breakpointResolved, this);
    }
    const added = await Promise.all(
      results.flatMap(({locations}) => locations).map(at => this.addResolvedLocation(at)),
    );
    // Further scripts may lead it elsewhere, such as one whose source map was replaced by that of a newer build.
    return added.length && !added.includes('OK') ? 'ERROR_BREAKPOINT_CLASH' : 'OK';
  }

  /**
   * A breakpoint that is set by URL also holds for another script with this URL. Setting it again would leave a moment
   * without it, just when that script starts to run.
   */
  #coversNewBuild(state: ResolvedPosition[]): boolean {
    const current = this.#currentState ?? [];
    const areIn = (positions: ResolvedPosition[], others: ResolvedPosition[]) =>
      positions.every(position => position.url && others.some(other => isSamePosition(position, other)));
    return areIn(state, current) && areIn(current, state);
  }

  /**
   * Hot updates may give their scripts the same URL. If only some of them have the breakpoint's code at a position, it
   * must not be set there by URL.
   */
  #needsHash(state: ResolvedPosition[]): boolean {
    const isAmbiguous = (position: ResolvedPosition) => {
      const {url, lineNumber, columnNumber} = position;
      const scripts = this.#model
        .scriptsForSourceURL(url)
        .filter(script => isValidPositionInScript(lineNumber, columnNumber, script));
      const hasCode = ({hash}: Script) =>
        state.some(other => other.scriptHash === hash && isSamePosition(other, position));
      return scripts.some(hasCode) && !scripts.every(hasCode);
    };
    return this.#isAuthored() && state.some(isAmbiguous);
  }

  #isAuthored(): boolean {
    return this.#breakpoint.storageState.resourceTypeName === resourceTypes.SourceMapScript.name();
  }

  /** Null if the backend shouldn't have the breakpoint. */
  async #wantedState(): Promise<ResolvedPosition[] | null> {
    const breakpoint = this.#breakpoint;
    if (breakpoint.getIsRemoved() || !breakpoint.enabled()) {
      return null;
    }
    const locations = await this.#rawLocations();
    // The page may be reloaded meanwhile, and then they lead to no script any more.
    const scripts = locations.flatMap(location => location.script() ?? []);
    if (locations.length && scripts.length === locations.length) {
      // Computing conditions takes time, and meanwhile another breakpoint of a new build may need the old position.
      if (this.#hasMovedTo(locations)) {
        await this.#reset();
      }
      return Promise.all(
        locations.map(async (location, index) => {
          const {sourceURL: url, hash: scriptHash} = scripts[index];
          const {lineNumber, columnNumber} = location;
          const condition = await breakpoint.backendCondition(location);
          const position = {url, scriptHash, lineNumber, columnNumber, condition};
          return this.#binding.hasNewerText(location) ? {...position, isOutdated: true} : position;
        }),
      );
    }
    if (experiments.isEnabled('instrumentation-breakpoints')) {
      // The breakpoint is set when its script is about to run.
      return null;
    }
    const {url, lineNumber, columnNumber} = breakpoint.storageState;
    if (!breakpoint.getLastResolvedState() && this.#isAuthored()) {
      // A position in an original source says nothing about the compiled script, which may have the same URL.
      return null;
    }
    const ownPosition = {url, scriptHash: '', lineNumber, columnNumber, condition: breakpoint.backendCondition()};
    // The condition in the last state already has generated names. Code that runs before its source map has loaded
    // needs these.
    return (breakpoint.getLastResolvedState() ?? [ownPosition]).map(position => this.#insideScript(position));
  }

  /**
   * Beside the tag of an inline script, the breakpoint belongs to the script's first column. The state has to include it,
   * because after a restart the breakpoint is set before the script is known.
   */
  #insideScript(position: ResolvedPosition): ResolvedPosition {
    const {url, lineNumber, columnNumber = 0} = position;
    const minimum = this.#model.minimumColumn(url, lineNumber);
    return columnNumber < minimum ? {...position, columnNumber: minimum} : position;
  }

  /** Whether it is currently set, but at none of these locations. */
  #hasMovedTo(locations: RawLocation[]): boolean {
    const isWanted = ({url, lineNumber, columnNumber = 0}: Position) =>
      locations.some(
        at => at.script()?.sourceURL === url && at.lineNumber === lineNumber && at.columnNumber === columnNumber,
      );
    return this.#currentState?.some(isWanted) === false;
  }

  /** The locations in the first of the breakpoint's files that has code in this debugger. */
  async #rawLocations(): Promise<RawLocation[]> {
    for (const file of [...this.#breakpoint.uiSourceCodes]) {
      const {lineNumber, columnNumber} = this.#breakpoint.defaultUILocation(file);
      const all = await this.#binding.uiLocationToRawLocations(file, lineNumber, columnNumber);
      const own = all.filter(location => location.debuggerModel === this.#model);
      if (own.length) {
        return own;
      }
    }
    return [];
  }

  #setInBackend(
    {url, scriptHash, lineNumber, columnNumber, condition}: ResolvedPosition,
    isByHash: boolean,
  ): Promise<SetBreakpointResult> {
    return url && !isByHash
      ? this.#model.setBreakpointByURL(url, lineNumber, columnNumber, condition, {
          // Positions of authored code come from scripts that are there, and may differ in the next one.
          isExact: this.#breakpoint.isForNextText && !this.#isAuthored(),
          source: this.#breakpoint.url(),
        })
      : this.#model.setBreakpointInAnonymousScript(scriptHash, lineNumber, columnNumber, condition);
  }

  /** For a backend that has forgotten the breakpoint. It gives the same ids again. */
  async setAgain(): Promise<void> {
    const state = this.#currentState ?? [];
    const results = await Promise.all(state.map(position => this.#setInBackend(position, this.#isSetByHash)));
    await Promise.all(results.flatMap(({locations}) => locations).map(at => this.addResolvedLocation(at)));
  }

  // ---- Resolved locations

  async breakpointResolved({data: location}: {data: RawLocation}): Promise<void> {
    if ((await this.addResolvedLocation(location)) === 'ERROR' && !this.#breakpoint.bound()) {
      await this.#breakpoint.remove(false);
    }
  }

  /** "ERROR" if another breakpoint is already shown there, and stays. */
  async addResolvedLocation(location: RawLocation): Promise<'OK' | 'ERROR'> {
    const generation = this.#generation;
    this.#resolvedScriptIds.add(location.scriptId);
    const uiLocation = await this.#binding.rawLocationToUILocation(location);
    if (!uiLocation || generation !== this.#generation) {
      return 'OK';
    }
    // There may be another breakpoint at the position only temporarily: while this one waits for its source map, or if
    // its position comes from an older build. Then it must not be deleted.
    const isInOwnFile = uiLocation.uiSourceCode.url() === this.#breakpoint.url();
    const isRemembered =
      uiLocation.uiSourceCode.contentType().isFromSourceMap() &&
      !this.#currentState?.some(({scriptHash}) => scriptHash === location.script()?.hash);
    const shown = this.#breakpoint.breakpointManager.findBreakpoint(uiLocation)?.breakpoint;
    if (isInOwnFile && !isRemembered && shown && shown !== this.#breakpoint && !shown.getIsRemoved()) {
      // The one that was set in this line stays. The line of the other one may have been deleted.
      const isOwnLine = (breakpoint: Breakpoint) =>
        breakpoint.defaultUILocation(uiLocation.uiSourceCode).lineNumber === uiLocation.lineNumber;
      if (isOwnLine(shown) || !isOwnLine(this.#breakpoint)) {
        this.#breakpoint.breakpointManager.willGiveWay(this.#breakpoint, shown);
        return 'ERROR';
      }
      if (!shown.isInOwnLine()) {
        this.#breakpoint.breakpointManager.willGiveWay(shown, this.#breakpoint);
        void shown.remove(false);
      }
    }
    const update = (liveLocation: LiveLocation) => this.locationUpdated(liveLocation, location);
    await this.#binding.createLiveLocation(location, update, this.#liveLocations);
    return 'OK';
  }

  /**
   * While a file is edited, positions in its script are shown in a file of the script's own. Breakpoints stay in the
   * edited file.
   */
  #placeInEditedFile(location: RawLocation): UILocation | null {
    const script = location.script();
    const file = script && this.#binding.uiSourceCodeForScript(script);
    const scriptFile = file && this.#binding.scriptFile(file, this.#model);
    return scriptFile?.hasDivergedFromVM() || scriptFile?.isDivergingFromVM()
      ? scriptFile.uiSourceCode.uiLocation(location.lineNumber, location.columnNumber)
      : null;
  }

  async locationUpdated(liveLocation: LiveLocation, location: RawLocation): Promise<void> {
    let uiLocation = await liveLocation.uiLocation();
    if (uiLocation?.uiSourceCode.project().type() === 'debugger') {
      uiLocation = this.#placeInEditedFile(location) ?? uiLocation;
    }
    if (liveLocation.isDisposed()) {
      return;
    }
    const old = this.#shownLocations.get(liveLocation);
    this.#shownLocations.delete(liveLocation);
    if (old) {
      this.#breakpoint.uiLocationRemoved(old);
    }
    if (uiLocation) {
      this.#shownLocations.set(liveLocation, uiLocation);
      this.#breakpoint.uiLocationAdded(uiLocation);
      if (uiLocation.uiSourceCode.contentType().isFromSourceMap()) {
        // If its text isn't there, this updates the location, and the breakpoint is shown in the compiled code.
        void uiLocation.uiSourceCode.requestContentData();
      }
    }
  }

  resetLocations(): void {
    this.#generation++;
    const shown = [...this.#shownLocations.values()];
    this.#shownLocations.clear();
    this.#liveLocations.disposeAll();
    this.#resolvedScriptIds.clear();
    for (const uiLocation of shown) {
      this.#breakpoint.uiLocationRemoved(uiLocation);
    }
  }

  // ---- Removal

  /** Removes the breakpoint from the backend after all updates in progress. */
  resetBreakpoint(): Promise<void> {
    return this.#mutex.run(() => this.#reset());
  }

  async #reset(): Promise<void> {
    const ids = this.#backendIds;
    this.didRemoveFromDebugger();
    await Promise.all(ids.map(id => this.#model.removeBreakpoint(id)));
  }

  didRemoveFromDebugger(): void {
    for (const id of this.#backendIds) {
      this.#model.removeBreakpointListener(id, this.breakpointResolved, this);
    }
    this.#backendIds = [];
    this.#currentState = null;
    this.resetLocations();
  }

  /** Keeps the ids for the next pass, which removes them in case the backend still has them. */
  cleanUpAfterDebuggerIsGone(): void {
    this.#currentState = null;
    this.resetLocations();
  }
}
