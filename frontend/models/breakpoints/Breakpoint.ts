import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {COND_BREAKPOINT_SOURCE_URL, LOGPOINT_SOURCE_URL} from '#core/sdk/debugger/DebuggerModel.ts';
import type {Location as RawLocation} from '#core/sdk/debugger/Location.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import type {SDKModelObserver} from '#core/sdk/target/TargetManager.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {BreakpointManager} from './BreakpointManager.ts';
import {type ResolvedPosition, type StoredBreakpoint, storageId} from './BreakpointStorage.ts';
import {uiLocationFromBreakpointLocation} from './inlinePositions.ts';
import {isSamePosition, ModelBreakpoint, subset} from './ModelBreakpoint.ts';

export const EMPTY_BREAKPOINT_CONDITION = '';
export const NEVER_PAUSE_HERE_CONDITION = 'false';

export const BreakpointOrigin = Object.freeze({USER_ACTION: 'USER_ACTION', RESTORED: 'RESTORED'});
export type BreakpointOrigin = (typeof BreakpointOrigin)[keyof typeof BreakpointOrigin];

/**
 * One breakpoint or logpoint of the user, which is set in every debugger. It is shown where the backends have resolved
 * it. Until one has, it is shown at its own position in each file with its URL.
 */
export class Breakpoint implements SDKModelObserver<DebuggerModel> {
  static readonly State = Object.freeze({subset});

  readonly breakpointManager: BreakpointManager;
  readonly origin: BreakpointOrigin;
  /** Whether its position is that in an edited text, while scripts with the old text may still be running. */
  isForNextText = false;
  /** All files with the breakpoint's URL. */
  readonly uiSourceCodes = new Set<UISourceCode>();
  readonly #boundLocations = new Set<UILocation>();
  /**
   * The locations as they were shown, because a file that is being removed may no longer know its script's position.
   */
  readonly #defaultLocations = new Map<UISourceCode, UILocation>();
  readonly #models = new Map<DebuggerModel, {modelBreakpoint: ModelBreakpoint; listeners: EventDescriptor[]}>();
  #state: StoredBreakpoint;
  #lastResolvedState: ResolvedPosition[] | null = null;
  #isRemoved = false;
  #removal: Promise<void> | null = null;

  /** The caller must store the state. */
  constructor(
    manager: BreakpointManager,
    file: UISourceCode | null,
    state: StoredBreakpoint,
    origin: BreakpointOrigin,
  ) {
    this.breakpointManager = manager;
    this.origin = origin;
    this.#state = state;
    const {url, resourceTypeName, lineNumber, columnNumber, resolvedState} = state;
    if (file) {
      console.assert(file.contentType().name() === resourceTypeName, 'A breakpoint has the type of its files');
      this.addUISourceCode(file);
    } else if (resolvedState) {
      this.#lastResolvedState = resolvedState.map(position => ({...position, scriptHash: ''}));
    } else if (resourceTypeName === resourceTypes.Script.name()) {
      this.#lastResolvedState = [{url, scriptHash: '', lineNumber, columnNumber, condition: this.backendCondition()}];
    }
    manager.targetManager.observeModels(DebuggerModel, this);
  }

  // ---- State

  get storageState(): StoredBreakpoint {
    return this.#state;
  }

  breakpointStorageId(): string {
    return storageId(this.#state);
  }

  url(): string {
    return this.#state.url;
  }

  lineNumber(): number {
    return this.#state.lineNumber;
  }

  columnNumber(): number | undefined {
    return this.#state.columnNumber;
  }

  enabled(): boolean {
    return this.#state.enabled;
  }

  condition(): string {
    return this.#state.condition;
  }

  isLogpoint(): boolean {
    return this.#state.isLogpoint;
  }

  setEnabled(enabled: boolean): void {
    this.updateState({...this.#state, enabled});
  }

  setCondition(condition: string, isLogpoint: boolean): void {
    this.updateState({...this.#state, condition, isLogpoint});
  }

  /** Only the condition and the flags can change. */
  updateState({url, lineNumber, columnNumber, enabled, condition, isLogpoint}: StoredBreakpoint): void {
    const old = this.#state;
    if (url !== old.url || lineNumber !== old.lineNumber || columnNumber !== old.columnNumber) {
      throw new Error('Invalid breakpoint state update');
    }
    const isSameCondition = condition === old.condition && isLogpoint === old.isLogpoint;
    if (this.#isRemoved || (isSameCondition && enabled === old.enabled)) {
      return;
    }
    this.#state = {...old, enabled, condition, isLogpoint};
    if (!isSameCondition && this.#lastResolvedState) {
      // The positions stay valid. The condition gets its generated names when the file is mapped again.
      this.#takeResolvedState(this.#lastResolvedState.map(at => ({...at, condition: this.backendCondition()})));
    }
    this.breakpointManager.storage.updateBreakpoint(this.#state);
    void this.updateBreakpoint();
  }

  getLastResolvedState(): ResolvedPosition[] | null {
    return this.#lastResolvedState;
  }

  updateLastResolvedState(state: ResolvedPosition[] | null): void {
    // A late update must not restore the record of a removed breakpoint.
    if (this.#isRemoved) {
      return;
    }
    const [before, after] = [this.#state.resolvedState ?? [], state ?? []];
    this.#takeResolvedState(state);
    if (before.length !== after.length || before.some((position, i) => !isSamePosition(position, after[i]))) {
      this.breakpointManager.storage.updateBreakpoint(this.#state);
    }
  }

  #takeResolvedState(state: ResolvedPosition[] | null): void {
    this.#lastResolvedState = state;
    this.#state = {...this.#state, resolvedState: state?.map(({scriptHash: _, ...position}) => position)};
  }

  /**
   * The condition that the backend evaluates. With a location, original names are replaced with the names in the
   * generated code there.
   */
  backendCondition(): string;
  backendCondition(location: RawLocation): Promise<string>;
  backendCondition(location?: RawLocation): string | Promise<string> {
    const {condition, isLogpoint} = this.#state;
    const wrap = (expression: string) => {
      if (!expression) {
        return '';
      }
      return isLogpoint
        ? `/** ROREZUVU_LOGPOINT */ console.log(${expression})\n\n//# sourceURL=${LOGPOINT_SOURCE_URL}`
        : `${expression}\n\n//# sourceURL=${COND_BREAKPOINT_SOURCE_URL}`;
    };
    return location ? withGeneratedNames(condition, location).then(wrap) : wrap(condition);
  }

  // ---- Where it shows

  getUiSourceCodes(): Set<UISourceCode> {
    return this.uiSourceCodes;
  }

  bound(): boolean {
    return this.#boundLocations.size > 0;
  }

  /** Whether a backend has resolved it to the line in which it was set. */
  isInOwnLine(): boolean {
    return [...this.#boundLocations].some(
      ({uiSourceCode, lineNumber}) => lineNumber === this.defaultUILocation(uiSourceCode).lineNumber,
    );
  }

  defaultUILocation(uiSourceCode: UISourceCode): UILocation {
    return uiLocationFromBreakpointLocation(uiSourceCode, this.lineNumber(), this.columnNumber());
  }

  addUISourceCode(uiSourceCode: UISourceCode): void {
    if (!this.uiSourceCodes.has(uiSourceCode)) {
      this.uiSourceCodes.add(uiSourceCode);
      this.breakpointManager.addHomeUISourceCode(uiSourceCode, this);
      this.addAllUnboundLocations();
    }
  }

  removeUISourceCode(uiSourceCode: UISourceCode): void {
    if (this.uiSourceCodes.delete(uiSourceCode)) {
      this.breakpointManager.removeHomeUISourceCode(uiSourceCode, this);
      this.#hideDefaultLocation(uiSourceCode);
    }
    for (const location of [...this.#boundLocations]) {
      if (location.uiSourceCode === uiSourceCode) {
        this.uiLocationRemoved(location);
      }
    }
  }

  clearUISourceCodes(): void {
    for (const uiSourceCode of [...this.uiSourceCodes]) {
      this.removeUISourceCode(uiSourceCode);
    }
  }

  /** Shows missing default locations, unless the breakpoint is resolved or removed. */
  addAllUnboundLocations(): void {
    for (const file of this.uiSourceCodes) {
      if (!this.bound() && !this.#isRemoved && !this.#defaultLocations.has(file)) {
        const location = this.defaultUILocation(file);
        this.#defaultLocations.set(file, location);
        this.breakpointManager.uiLocationAdded(this, location);
      }
    }
  }

  removeAllUnboundLocations(): void {
    for (const file of [...this.#defaultLocations.keys()]) {
      this.#hideDefaultLocation(file);
    }
  }

  #hideDefaultLocation(file: UISourceCode): void {
    const location = this.#defaultLocations.get(file);
    if (location) {
      this.#defaultLocations.delete(file);
      this.breakpointManager.uiLocationRemoved(this, location);
    }
  }

  uiLocationAdded(uiLocation: UILocation): void {
    if (!this.#isRemoved) {
      this.removeAllUnboundLocations();
      this.#boundLocations.add(uiLocation);
      this.breakpointManager.uiLocationAdded(this, uiLocation);
    }
  }

  uiLocationRemoved(uiLocation: UILocation): void {
    if (!this.#boundLocations.delete(uiLocation)) {
      return;
    }
    // Several scripts may resolve it to the same position.
    const isSamePlace = (other: UILocation) =>
      other.uiSourceCode === uiLocation.uiSourceCode && other.id() === uiLocation.id();
    if (![...this.#boundLocations].some(isSamePlace)) {
      this.breakpointManager.uiLocationRemoved(this, uiLocation);
    }
    this.addAllUnboundLocations();
  }

  // ---- In the debuggers

  modelAdded(model: DebuggerModel): void {
    const modelBreakpoint = new ModelBreakpoint(model, this, this.breakpointManager.debuggerWorkspaceBinding);
    const listeners = [
      model.addEventListener('DebuggerWasEnabled', () => this.#update(modelBreakpoint)),
      model.addEventListener('DebuggerWasDisabled', () => modelBreakpoint.cleanUpAfterDebuggerIsGone()),
      model.addEventListener('ServiceWorkerStopped', () => modelBreakpoint.setAgain()),
      model.addEventListener('ScriptSourceWasEdited', async ({data: {script, status}}) => {
        if (status === 'Ok' && modelBreakpoint.wasSetIn(script.scriptId)) {
          await this.#refresh(modelBreakpoint);
        }
      }),
    ];
    this.#models.set(model, {modelBreakpoint, listeners});
    void this.#update(modelBreakpoint);
  }

  modelRemoved(model: DebuggerModel): void {
    const entry = this.#models.get(model);
    this.#models.delete(model);
    entry?.modelBreakpoint.cleanUpAfterDebuggerIsGone();
    entry?.modelBreakpoint.didRemoveFromDebugger();
    removeEventListeners(entry?.listeners ?? []);
  }

  modelBreakpoint(model: DebuggerModel): ModelBreakpoint | undefined {
    return this.#models.get(model)?.modelBreakpoint;
  }

  /** Announces the breakpoint again if it isn't resolved. Completes when every backend has the current state. */
  async updateBreakpoint(): Promise<void> {
    this.removeAllUnboundLocations();
    this.addAllUnboundLocations();
    await Promise.all(Array.from(this.#models.values(), ({modelBreakpoint}) => this.#update(modelBreakpoint)));
  }

  /** Removes the breakpoint from every backend and sets it again. */
  async refreshInDebugger(): Promise<void> {
    if (!this.#isRemoved) {
      await Promise.all(Array.from(this.#models.values(), ({modelBreakpoint}) => this.#refresh(modelBreakpoint)));
    }
  }

  async #refresh(modelBreakpoint: ModelBreakpoint): Promise<void> {
    await modelBreakpoint.resetBreakpoint();
    await this.#update(modelBreakpoint);
  }

  async #update(modelBreakpoint: ModelBreakpoint): Promise<void> {
    const result = await modelBreakpoint.scheduleUpdateInDebugger();
    if (result !== 'OK') {
      // The breakpoint stays in the storage, because a backend that refuses it now may accept it after a restart.
      await this.remove(result === 'ERROR_BACKEND');
    }
  }

  // ---- Removal

  get isRemoved(): boolean {
    return this.#isRemoved;
  }

  getIsRemoved(): boolean {
    return this.#isRemoved;
  }

  /** Completes when the manager has removed the breakpoint. Null if it isn't being removed. */
  get removal(): Promise<void> | null {
    return this.#removal;
  }

  async remove(keepInStorage: boolean): Promise<void> {
    if (!this.#isRemoved) {
      this.#isRemoved = true;
      this.#removal = this.#remove(keepInStorage);
      await this.#removal;
    }
  }

  async #remove(keepInStorage: boolean): Promise<void> {
    const {breakpointManager} = this;
    breakpointManager.targetManager.unobserveModels(DebuggerModel, this);
    await Promise.allSettled(
      Array.from(this.#models.values(), ({modelBreakpoint}) => modelBreakpoint.scheduleUpdateInDebugger()),
    );
    breakpointManager.removeBreakpoint(this, !keepInStorage);
    for (const model of [...this.#models.keys()]) {
      this.modelRemoved(model);
    }
    this.clearUISourceCodes();
  }
}

/** Returns the expression unchanged if its names can't be replaced. */
async function withGeneratedNames(expression: string, location: RawLocation): Promise<string> {
  if (!expression || !location.script()?.sourceMapURL) {
    return expression;
  }
  try {
    const {substituteNamesAtPosition} = await import('#models/source_map_scopes/NamesResolver.ts');
    return await substituteNamesAtPosition(expression, location);
  } catch {
    return expression;
  }
}
