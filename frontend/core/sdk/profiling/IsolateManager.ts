/*
 * Keeps one Isolate per heap, fed by the runtime models that the target manager adds and removes.
 * A new model is asked for its isolate id; with the answer it joins an existing entry or opens a
 * new one, and the observers are told. The first observer also starts a loop that asks each
 * isolate for its heap size. Each answer goes into the isolate's MemoryTrend and is announced as
 * MemoryChanged.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {HeapProfilerModel, RuntimeModel} from '#core/sdk/ids.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';

/**
 * Divided by the poll interval, this gives the capacity of a trend: 120,000 / 2,000 = 60 samples.
 */
export const MemoryTrendWindowMs = 120_000;
export const PollIntervalMs = 2_000;

export interface Observer {
  isolateAdded(isolate: Isolate): void;
  isolateRemoved(isolate: Isolate): void;
  isolateChanged(isolate: Isolate): void;
}

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({MemoryChanged: 'MemoryChanged'});

export interface EventTypes {
  MemoryChanged: Isolate;
}

let instance: IsolateManager | undefined;

/**
 * Several targets can share one JavaScript isolate and thus one heap. Groups their runtimes by isolate and, once there
 * is an observer, measures how each heap grows.
 */
export class IsolateManager extends ObjectWrapper<EventTypes> implements SDKModelObserver<RuntimeModel> {
  readonly #isolates = new Map<string, Isolate>();
  /** Null while the id is being requested. */
  readonly #idsByModel = new Map<RuntimeModel, string | null>();
  readonly #observers = new Set<Observer>();

  static instance({forceNew}: {forceNew?: boolean} = {}): IsolateManager {
    if (!instance || forceNew) {
      instance = new IsolateManager();
      TargetManager.instance().observeModels(RuntimeModel, instance);
    }
    return instance;
  }

  observeIsolates(observer: Observer): void {
    if (this.#observers.has(observer)) {
      throw new Error('Observer can only be registered once');
    }
    // The loop in #poll has no end, so it must be started just once. Observers are never removed,
    // so the set is empty for the first one alone.
    if (!this.#observers.size) {
      void this.#poll();
    }
    this.#observers.add(observer);
    // Brings a late observer up to date with the isolates that are already known.
    for (const isolate of this.#isolates.values()) {
      observer.isolateAdded(isolate);
    }
  }

  modelAdded(model: RuntimeModel): void {
    void this.#addModel(model);
  }

  async #addModel(model: RuntimeModel): Promise<void> {
    // Marks the model as pending. modelRemoved deletes this entry, which is how the code after the
    // await learns that the model is gone.
    this.#idsByModel.set(model, null);
    const id = await model.isolateId();
    if (!this.#idsByModel.has(model)) {
      return;
    }
    if (!id) {
      this.#idsByModel.delete(model);
      return;
    }
    this.#idsByModel.set(model, id);
    let isolate = this.#isolates.get(id);
    if (!isolate) {
      isolate = new Isolate(id, this);
      this.#isolates.set(id, isolate);
    }
    isolate.models.add(model);
    // A size of 1 after adding means that the entry is new, because an entry is deleted when it
    // loses its last model.
    this.#announce(isolate.models.size === 1 ? 'isolateAdded' : 'isolateChanged', isolate);
  }

  modelRemoved(model: RuntimeModel): void {
    // Looked up first, because the lookup needs the id that the next line deletes. A pending model
    // has no isolate yet, and deleting its entry is enough to stop #addModel.
    const isolate = this.isolateByModel(model);
    this.#idsByModel.delete(model);
    if (!isolate) {
      return;
    }
    isolate.models.delete(model);
    if (isolate.models.size) {
      this.#announce('isolateChanged', isolate);
    } else {
      // Observers are told while isolates() still lists the entry. Its models are already gone, so
      // runtimeModel() returns null during the callback.
      this.#announce('isolateRemoved', isolate);
      this.#isolates.delete(isolate.id());
    }
  }

  #announce(operation: keyof Observer, isolate: Isolate): void {
    for (const observer of this.#observers) {
      observer[operation](isolate);
    }
  }

  isolateByModel(model: RuntimeModel): Isolate | null {
    return this.#isolates.get(this.#idsByModel.get(model) ?? '') ?? null;
  }

  isolates(): Iterable<Isolate> {
    return this.#isolates.values();
  }

  async #poll(): Promise<void> {
    for (;;) {
      // The pause starts when all isolates have answered, so rounds do not overlap, however slow
      // an answer is.
      await Promise.all([...this.#isolates.values()].map(isolate => isolate.update()));
      await new Promise(resolve => setTimeout(resolve, PollIntervalMs));
    }
  }
}

export class Isolate {
  readonly #id: string;
  readonly #manager: IsolateManager;
  readonly #trend = new MemoryTrend(MemoryTrendWindowMs / PollIntervalMs);
  #usedHeapSize = 0;
  readonly models = new Set<RuntimeModel>();

  constructor(id: string, manager: IsolateManager) {
    this.#id = id;
    this.#manager = manager;
  }

  id(): string {
    return this.#id;
  }

  runtimeModel(): RuntimeModel | null {
    return this.models.values().next().value ?? null;
  }

  heapProfilerModel(): HeapProfilerModel | null {
    return this.runtimeModel()?.target().model(HeapProfilerModel) ?? null;
  }

  async update(): Promise<void> {
    // The runtimes share one heap, so it is enough to ask the first. Without a runtime or an
    // answer, the last size stays and no event is sent.
    const usage = await this.runtimeModel()?.heapUsage();
    if (!usage) {
      return;
    }
    // For example, 100 bytes used, no embedder figure and 5 bytes of backing storage give 105.
    this.#usedHeapSize = usage.usedSize + (usage.embedderHeapUsedSize ?? 0) + (usage.backingStorageSize ?? 0);
    this.#trend.add(this.#usedHeapSize);
    this.#manager.dispatchEventToListeners('MemoryChanged', this);
  }

  samplesCount(): number {
    return this.#trend.count();
  }

  /** In bytes. */
  usedHeapSize(): number {
    return this.#usedHeapSize;
  }

  /** In bytes per millisecond. */
  usedHeapSizeGrowRate(): number {
    return this.#trend.fitSlope();
  }
}

/** Fits a straight line to the latest samples. */
export class MemoryTrend {
  readonly #capacity: number;
  #startTime = 0;
  /**
   * The slot for the next sample. Once the buffer is full, it is also the slot of the oldest one.
   */
  #next = 0;
  #xs: number[] = [];
  #ys: number[] = [];
  /**
   * The sums cover exactly the stored samples, so adding and fitting need no loop over them.
   */
  #sumX = 0;
  #sumY = 0;
  #sumXX = 0;
  #sumXY = 0;

  constructor(capacity: number) {
    this.#capacity = Math.trunc(capacity);
    this.reset();
  }

  reset(): void {
    // Times are counted from here because the squares of epoch milliseconds, about 3e24, would
    // exceed 2^53, the limit for exact integers.
    this.#startTime = Date.now();
    this.#next = 0;
    this.#xs = [];
    this.#ys = [];
    this.#sumX = this.#sumY = this.#sumXX = this.#sumXY = 0;
  }

  count(): number {
    return this.#xs.length;
  }

  /** `time` is the number of milliseconds since the start. */
  add(value: number, time = Date.now() - this.#startTime): void {
    if (this.#xs.length === this.#capacity) {
      // With a capacity of 3, the fourth sample overwrites slot 0, so the old values of that slot
      // must leave the sums first.
      this.#sum(this.#xs[this.#next], this.#ys[this.#next], -1);
    }
    this.#sum(time, value, 1);
    this.#xs[this.#next] = time;
    this.#ys[this.#next] = value;
    this.#next = (this.#next + 1) % this.#capacity;
  }

  #sum(x: number, y: number, sign: number): void {
    this.#sumX += sign * x;
    this.#sumY += sign * y;
    this.#sumXX += sign * x * x;
    this.#sumXY += sign * x * y;
  }

  /** The growth per millisecond; 0 with fewer than two samples. */
  fitSlope(): number {
    const n = this.count();
    // Least squares: the points (1, 2), (2, 4) and (3, 6) give (28 - 6 * 12 / 3) / (14 - 6 * 6 /
    // 3) = 4 / 2 = 2. The times must not all be equal, or the divisor is 0; the pause in #poll
    // keeps them apart.
    return n < 2 ? 0 : (this.#sumXY - (this.#sumX * this.#sumY) / n) / (this.#sumXX - (this.#sumX * this.#sumX) / n);
  }
}
