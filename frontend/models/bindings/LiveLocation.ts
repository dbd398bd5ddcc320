import type {UILocation} from '#models/workspace/UILocation.ts';

/** A position that stays correct while source maps are added and removed, files are renamed and code is formatted. */
export interface LiveLocation {
  update(): Promise<void>;
  /** Null if the position isn't in a workspace file. Call this again after each update. */
  uiLocation(): Promise<UILocation | null>;
  isIgnoreListed(): Promise<boolean>;
  dispose(): void;
  isDisposed(): boolean;
  /** Whether the position was in a script of a page that has given way to another. There are no more updates. */
  hasOutlivedPage(): boolean;
  /** Whether the position was in a file of a frame that has been removed. */
  hasOutlivedFrame(): boolean;
}

/** Updates the view of the location. */
export type UpdateDelegate = (liveLocation: LiveLocation) => Promise<void>;

/** A live location that belongs to a pool. */
export abstract class LiveLocationWithPool implements LiveLocation {
  #delegate: UpdateDelegate | null;
  readonly #pool: LiveLocationPool;
  #running: Promise<void> | null = null;

  constructor(delegate: UpdateDelegate, pool: LiveLocationPool) {
    this.#delegate = delegate;
    this.#pool = pool;
    pool.add(this);
  }

  /** Calls the delegate. Calls never overlap, and there is one call for every request. */
  async update(): Promise<void> {
    if (!this.#delegate) {
      return;
    }
    if (this.#running) {
      await Promise.allSettled([this.#running]);
      return this.update();
    }
    this.#running = this.#delegate(this);
    try {
      await this.#running;
    } finally {
      this.#running = null;
    }
  }

  abstract uiLocation(): Promise<UILocation | null>;
  abstract isIgnoreListed(): Promise<boolean>;

  dispose(): void {
    this.#pool.delete(this);
    this.#delegate = null;
  }

  isDisposed(): boolean {
    return !this.#pool.has(this);
  }

  hasOutlivedPage(): boolean {
    return false;
  }

  hasOutlivedFrame(): boolean {
    return false;
  }
}

/** Live locations that are disposed of together, such as those of a target's links. */
export class LiveLocationPool {
  readonly #locations = new Set<LiveLocation>();

  add(location: LiveLocation): void {
    this.#locations.add(location);
  }

  delete(location: LiveLocation): void {
    this.#locations.delete(location);
  }

  has(location: LiveLocation): boolean {
    return this.#locations.has(location);
  }

  disposeAll(): void {
    for (const location of [...this.#locations]) {
      location.dispose();
    }
  }
}

/** Tracks live locations that are being created or updated. */
export class PendingChanges {
  readonly #changes = new Set<Promise<unknown>>();

  track<T>(change: Promise<T>): Promise<T> {
    this.#changes.add(change);
    const forget = () => this.#changes.delete(change);
    change.then(forget, forget);
    return change;
  }

  /** Completes when all changes that are in progress have settled. */
  async settled(): Promise<void> {
    await Promise.allSettled(this.#changes);
  }
}
