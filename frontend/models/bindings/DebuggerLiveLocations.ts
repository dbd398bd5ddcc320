/*
 * Provides locations that report to a delegate when the place they stand for in the workspace
 * changes. One kind wraps a single raw location and asks its owner for the current file position.
 * The other kind stands for a stack and creates locations of the first kind, frame by frame from
 * the top, until one is not ignore-listed. An update of any frame it follows triggers a new
 * choice, and disposing it disposes those frames too.
 */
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

  /**
   * Asked anew on each call and not cached, so the result follows changes in the mappings.
   */
  uiLocation(): Promise<UILocation | null> {
    return this.#binding.rawLocationToUILocation(this.rawLocation);
  }

  async isIgnoreListed(): Promise<boolean> {
    const uiLocation = await this.uiLocation();
    // A position without a file does not count as ignore-listed.
    return Boolean(
      uiLocation && IgnoreListManager.instance().isUserOrSourceMapIgnoreListedUISourceCode(uiLocation.uiSourceCode),
    );
  }

  override hasOutlivedPage(): boolean {
    return this.rawLocation.hasOutlivedPage();
  }

  override hasOutlivedFrame(): boolean {
    return this.rawLocation.hasOutlivedFrame();
  }

  override dispose(): void {
    super.dispose();
    // The owner must be told as well, so that it can let go of this location.
    this.#binding.removeLiveLocation(this);
  }
}

/**
 * The live location of a whole stack trace. It follows the frame that the developer most likely wants to see. Frames
 * below that one can't change the choice and aren't followed, because every row of the Console has a stack.
 */
export class StackTraceTopFrameLocation extends LiveLocationWithPool {
  readonly #rawLocations: readonly RawLocation[];
  readonly #follow: (rawLocation: RawLocation) => Promise<Location | null>;
  /** By their index in the stack. */
  readonly #frames: Array<Promise<Location | null>> = [];
  #current: Location | null = null;
  #updateScheduled = false;
  /**
   * Numbers the runs of #updateLocation, so that a run can tell that a newer one has started.
   */
  #choices = 0;

  constructor(
    rawLocations: readonly RawLocation[],
    binding: LocationOwner,
    updateDelegate: UpdateDelegate,
    pool: LiveLocationPool,
  ) {
    super(updateDelegate, pool);
    this.#rawLocations = rawLocations;
    this.#follow = rawLocation => {
      // The first call only confirms that the location has been created.
      let calls = 0;
      // On the first call, calls++ yields 0 and nothing is scheduled. From the second call on, it
      // is nonzero.
      return binding.createLiveLocation(rawLocation, async () => void (calls++ && this.#scheduleUpdate()), pool);
    };
  }

  static async create(
    rawLocations: readonly RawLocation[],
    binding: LocationOwner,
    updateDelegate: UpdateDelegate,
    locationPool: LiveLocationPool,
  ): Promise<StackTraceTopFrameLocation> {
    const location = new StackTraceTopFrameLocation(rawLocations, binding, updateDelegate, locationPool);
    // The first choice is complete before the caller gets the location.
    await location.#updateLocation();
    return location;
  }

  async uiLocation(): Promise<UILocation | null> {
    return this.#current?.uiLocation() ?? null;
  }

  async isIgnoreListed(): Promise<boolean> {
    return this.#current?.isIgnoreListed() ?? false;
  }

  override hasOutlivedPage(): boolean {
    return this.#rawLocations.some(location => location.hasOutlivedPage());
  }

  override hasOutlivedFrame(): boolean {
    return this.#current?.hasOutlivedFrame() ?? false;
  }

  override dispose(): void {
    super.dispose();
    // A frame may still be in creation, so it is disposed as soon as its promise resolves.
    for (const frame of this.#frames.splice(0)) {
      void frame.then(location => location?.dispose());
    }
    this.#current = null;
  }

  /** Updates from several frames within one task lead to a single new choice. */
  #scheduleUpdate(): void {
    if (!this.#updateScheduled) {
      this.#updateScheduled = true;
      queueMicrotask(() => void this.#updateLocation());
    }
  }

  async #updateLocation(): Promise<void> {
    // Reset before the first await, so that a change during this run schedules another one.
    this.#updateScheduled = false;
    const choice = ++this.#choices;
    const isWanted = () => choice === this.#choices && !this.isDisposed();
    let chosen: Location | null = null;
    for (let index = 0; index < this.#rawLocations.length && isWanted(); index++) {
      // The promise is kept, so later runs reuse the frame. If frames 0 and 1 are ignore-listed
      // and frame 2 is not, frame 3 is never requested in this run.
      const frame = await (this.#frames[index] ??= this.#follow(this.#rawLocations[index]));
      // The topmost frame that has a location is the fallback if all of them are ignore-listed.
      chosen ??= frame;
      if (frame && !(await frame.isIgnoreListed())) {
        chosen = frame;
        break;
      }
    }
    // If no frame has a location, or a newer run has taken over, the previous choice stays and the
    // delegate isn't called.
    if (chosen && isWanted()) {
      this.#current = chosen;
      await this.update();
    }
  }
}
