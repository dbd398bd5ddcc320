import type {Location as RawLocation} from '#core/sdk/debugger/Location.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {IgnoreListManager} from './IgnoreListManager.ts';
import {type LiveLocationPool, LiveLocationWithPool, type UpdateDelegate} from './LiveLocation.ts';

interface LocationOwner {
  rawLocationToUILocation(rawLocation: RawLocation): Promise<UILocation | null>;
  createLiveLocation(
    rawLocation: RawLocation,
    update: UpdateDelegate,
    pool: LiveLocationPool,
  ): Promise<Location | null>;
  removeLiveLocation(location: Location): void;
}

/** The live location of one position in a script. */
export class Location extends LiveLocationWithPool {
  readonly scriptId: string;
  readonly rawLocation: RawLocation;
  readonly #binding: LocationOwner;

  constructor(
    scriptId: string,
    rawLocation: RawLocation,
    binding: LocationOwner,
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
    return Boolean(
      uiLocation && IgnoreListManager.instance().isUserOrSourceMapIgnoreListedUISourceCode(uiLocation.uiSourceCode),
    );
  }

  override dispose(): void {
    super.dispose();
    this.#binding.removeLiveLocation(this);
  }
}

/** The live location of a whole stack trace: of the frame that the developer most likely wants to see. */
export class StackTraceTopFrameLocation extends LiveLocationWithPool {
  #updateScheduled = true;
  #current: Location | null = null;
  #frames: Location[] = [];

  static async create(
    rawLocations: readonly RawLocation[],
    binding: LocationOwner,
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
