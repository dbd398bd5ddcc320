import {getWithDefault, Multimap} from '#core/platform/MapUtilities.ts';
import type {Location as RawLocation} from '#core/sdk/debugger/Location.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {type LiveLocationPool, LiveLocationWithPool, type UpdateDelegate} from './LiveLocation.ts';

/** Knows where in the workspace some scripts stand. */
export interface DebuggerSourceMapping {
  rawLocationToUILocation(rawLocation: RawLocation): UILocation | null;
}

interface ModelLocations {
  /** Those that an update of a script reaches, by its id. */
  readonly byScript: Multimap<string, Location>;
  /** Those of the frames at which the model is paused now. */
  readonly ofCallFrames: Set<Location>;
}

let instance: DebuggerWorkspaceBinding | undefined;

/**
 * Leads from positions in scripts to places in the workspace, and keeps what shows them up to date. The places come
 * from registered mappings; while there is none, no script has a place, and links stay plain.
 */
export class DebuggerWorkspaceBinding {
  readonly #sourceMappings: DebuggerSourceMapping[] = [];
  readonly #models = new WeakMap<DebuggerModel, ModelLocations>();
  readonly #pendingChanges = new Set<Promise<unknown>>();

  constructor(targetManager: TargetManager) {
    targetManager.addModelListener(DebuggerModel, 'GlobalObjectCleared', this.#pauseEnded, this);
    targetManager.addModelListener(DebuggerModel, 'DebuggerResumed', this.#pauseEnded, this);
  }

  static instance({forceNew = false} = {}): DebuggerWorkspaceBinding {
    if (!instance || forceNew) {
      instance = new DebuggerWorkspaceBinding(TargetManager.instance());
    }
    return instance;
  }

  static removeInstance(): void {
    instance = undefined;
  }

  /** The first mapping that has an answer gives it. */
  addSourceMapping(sourceMapping: DebuggerSourceMapping): void {
    this.#sourceMappings.push(sourceMapping);
  }

  removeSourceMapping(sourceMapping: DebuggerSourceMapping): void {
    const index = this.#sourceMappings.indexOf(sourceMapping);
    if (index !== -1) {
      this.#sourceMappings.splice(index, 1);
    }
  }

  /** Whether scripts have places at all. */
  hasSourceMappings(): boolean {
    return this.#sourceMappings.length > 0;
  }

  async rawLocationToUILocation(rawLocation: RawLocation): Promise<UILocation | null> {
    for (const mapping of this.#sourceMappings) {
      const uiLocation = mapping.rawLocationToUILocation(rawLocation);
      if (uiLocation) {
        return uiLocation;
      }
    }
    return null;
  }

  /** Has called the delegate once by the time it answers; null while scripts have no places. */
  createLiveLocation(
    rawLocation: RawLocation,
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ): Promise<Location | null> {
    return this.#track(this.#createLiveLocation(rawLocation, updateDelegate, locationPool));
  }

  async #createLiveLocation(
    rawLocation: RawLocation,
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ): Promise<Location | null> {
    if (!this.hasSourceMappings()) {
      return null;
    }
    const {scriptId} = rawLocation;
    console.assert(scriptId !== '', 'A location without a script gets no updates');
    const location = new Location(scriptId, rawLocation, this, updateDelegate, locationPool);
    this.#locationsOf(rawLocation.debuggerModel).byScript.set(scriptId, location);
    await location.update();
    return location;
  }

  /** For a frame of the current pause: there are no more updates once it has ended. */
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
      this.#locationsOf(rawLocation.debuggerModel).ofCallFrames.add(location);
    }
    return location;
  }

  /** Follows the first of the positions that is not ignore-listed, or the first when all are. */
  createStackTraceTopFrameLiveLocation(
    rawLocations: readonly RawLocation[],
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ): Promise<StackTraceTopFrameLocation> {
    return this.#track(StackTraceTopFrameLocation.create(rawLocations, this, updateDelegate, locationPool));
  }

  /** To be called after every change that can move the places of the script. */
  async updateLocations({debuggerModel, scriptId}: Script): Promise<void> {
    const locations = this.#models.get(debuggerModel)?.byScript.get(scriptId) ?? [];
    await this.#track(Promise.all(Array.from(locations, location => location.update())));
  }

  removeLiveLocation(location: Location): void {
    this.#models.get(location.rawLocation.debuggerModel)?.byScript.delete(location.scriptId, location);
  }

  /** Completes when all that has been started so far has settled. */
  async pendingLiveLocationChangesPromise(): Promise<void> {
    await Promise.allSettled(this.#pendingChanges);
  }

  #locationsOf(debuggerModel: DebuggerModel): ModelLocations {
    return getWithDefault(this.#models, debuggerModel, () => ({byScript: new Multimap(), ofCallFrames: new Set()}));
  }

  #pauseEnded({data: debuggerModel}: {data: DebuggerModel}): void {
    const ofCallFrames = this.#models.get(debuggerModel)?.ofCallFrames;
    for (const location of ofCallFrames ?? []) {
      this.removeLiveLocation(location);
    }
    ofCallFrames?.clear();
  }

  #track<T>(change: Promise<T>): Promise<T> {
    this.#pendingChanges.add(change);
    const forget = () => this.#pendingChanges.delete(change);
    change.then(forget, forget);
    return change;
  }
}

/** The live location of one position in a script. */
export class Location extends LiveLocationWithPool {
  readonly scriptId: string;
  readonly rawLocation: RawLocation;
  readonly #binding: DebuggerWorkspaceBinding;

  constructor(
    scriptId: string,
    rawLocation: RawLocation,
    binding: DebuggerWorkspaceBinding,
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ) {
    super(updateDelegate, locationPool);
    this.scriptId = scriptId;
    this.rawLocation = rawLocation;
    this.#binding = binding;
  }

  uiLocation(): Promise<UILocation | null> {
    return this.#binding.rawLocationToUILocation(this.rawLocation);
  }

  async isIgnoreListed(): Promise<boolean> {
    const uiLocation = await this.uiLocation();
    return uiLocation?.uiSourceCode.isUnconditionallyIgnoreListed() ?? false;
  }

  override dispose(): void {
    super.dispose();
    this.#binding.removeLiveLocation(this);
  }
}

/** The live location of a whole stack trace: of the frame that the developer most likely wants to see. */
class StackTraceTopFrameLocation extends LiveLocationWithPool {
  #updateScheduled = true;
  #current: Location | null = null;
  #frames: Location[] = [];

  static async create(
    rawLocations: readonly RawLocation[],
    binding: DebuggerWorkspaceBinding,
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ): Promise<StackTraceTopFrameLocation> {
    const location = new StackTraceTopFrameLocation(updateDelegate, locationPool);
    const schedule = async (): Promise<void> => location.#scheduleUpdate();
    const frames = await Promise.all(
      rawLocations.map(rawLocation => binding.createLiveLocation(rawLocation, schedule, locationPool)),
    );
    location.#frames = frames.filter(frame => frame !== null);
    await location.#updateLocation();
    return location;
  }

  async uiLocation(): Promise<UILocation | null> {
    return this.#current?.uiLocation() ?? null;
  }

  async isIgnoreListed(): Promise<boolean> {
    return this.#current?.isIgnoreListed() ?? false;
  }

  override dispose(): void {
    super.dispose();
    for (const frame of this.#frames) {
      frame.dispose();
    }
    this.#frames = [];
    this.#current = null;
  }

  /** All frames that report in one turn lead to one choice. */
  #scheduleUpdate(): void {
    if (!this.#updateScheduled) {
      this.#updateScheduled = true;
      queueMicrotask(() => void this.#updateLocation());
    }
  }

  async #updateLocation(): Promise<void> {
    this.#updateScheduled = false;
    if (!this.#frames.length) {
      return;
    }
    let [current] = this.#frames;
    for (const frame of this.#frames) {
      if (!(await frame.isIgnoreListed())) {
        current = frame;
        break;
      }
    }
    this.#current = current;
    await this.update();
  }
}
