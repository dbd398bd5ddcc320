import type {UILocation} from '#models/workspace/UILocation.ts';

/** A position that stays right while source maps come and go, files are renamed and code is formatted. */
export interface LiveLocation {
  update(): Promise<void>;
  /** Null where the position lies in no file of the workspace. Ask anew at each update. */
  uiLocation(): Promise<UILocation | null>;
  isIgnoreListed(): Promise<boolean>;
  dispose(): void;
  isDisposed(): boolean;
}

/** Redraws what shows the location. */
export type UpdateDelegate = (liveLocation: LiveLocation) => Promise<void>;

/** A live location of one pool, which it joins at once. */
export abstract class LiveLocationWithPool implements LiveLocation {
  #delegate: UpdateDelegate | null;
  readonly #pool: LiveLocationPool;
  #running: Promise<void> | null = null;

  constructor(delegate: UpdateDelegate, pool: LiveLocationPool) {
    this.#delegate = delegate;
    this.#pool = pool;
    pool.add(this);
  }

  /** Calls the delegate; calls never overlap, and each request has a call of its own. */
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
}

/** Live locations that end together: those of one target's links, say. */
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

/** The creations and updates of live locations that are still running. */
export class PendingChanges {
  readonly #changes = new Set<Promise<unknown>>();

  track<T>(change: Promise<T>): Promise<T> {
    this.#changes.add(change);
    const forget = () => this.#changes.delete(change);
    change.then(forget, forget);
    return change;
  }

  /** Completes when all that has been started so far has settled. */
  async settled(): Promise<void> {
    await Promise.allSettled(this.#changes);
  }
}
