import {Settings} from '#core/common/settings/Settings.ts';
import {isUnderTest} from '#core/host/InspectorFrontendHost.ts';
import {HeapProfilerModel, ResourceTreeModel} from '#core/sdk/ids.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Memory} from './LineLevelProfile.ts';

const SAMPLING_INTERVAL = 10_000;
const REFRESH_INTERVAL = 5000;

let instance: LiveHeapProfile | undefined;

/** While its setting is on, samples the heap of every target and keeps the bytes by line up to date. */
export class LiveHeapProfile implements SDKModelObserver<HeapProfilerModel> {
  #running = false;
  /** A loop ends when this has changed. */
  #sessionId = 0;
  #loadEventCallback = (): void => {};

  private constructor() {
    const setting = Settings.instance().moduleSetting<boolean>('memory-live-heap-profile');
    setting.addChangeListener(() => (setting.get() ? void this.startProfiling() : this.stopProfiling()));
    if (setting.get()) {
      void this.startProfiling();
    }
  }

  /** Creating the instance is what starts the sampling. */
  static instance({forceNew = false} = {}): LiveHeapProfile {
    if (!instance || forceNew) {
      instance = new LiveHeapProfile();
    }
    return instance;
  }

  modelAdded(model: HeapProfilerModel): void {
    void model.startSampling(SAMPLING_INTERVAL);
  }

  modelRemoved(): void {}

  loadEventFired(): void {
    this.#loadEventCallback();
  }

  async startProfiling(): Promise<void> {
    if (this.#running) {
      return;
    }
    this.#running = true;
    const sessionId = this.#sessionId;
    const manager = TargetManager.instance();
    manager.observeModels(HeapProfilerModel, this);
    manager.addModelListener(ResourceTreeModel, 'Load', this.loadEventFired, this);

    while (sessionId === this.#sessionId) {
      const models = manager.models(HeapProfilerModel);
      const profiles = await Promise.all(models.map(model => model.getSamplingProfile()));
      if (sessionId !== this.#sessionId) {
        break;
      }
      Memory.instance().reset();
      for (const [index, profile] of profiles.entries()) {
        if (profile) {
          Memory.instance().appendHeapProfile(profile, models[index].target());
        }
      }
      await new Promise<void>(resolve => {
        this.#loadEventCallback = resolve;
        setTimeout(resolve, isUnderTest() ? 10 : REFRESH_INTERVAL);
      });
    }
  }

  /** Cleans up at once, so that the old loop has nothing left to undo of a run that starts right after. */
  stopProfiling(): void {
    if (!this.#running) {
      return;
    }
    this.#running = false;
    this.#sessionId++;
    const manager = TargetManager.instance();
    manager.unobserveModels(HeapProfilerModel, this);
    manager.removeModelListener(ResourceTreeModel, 'Load', this.loadEventFired, this);
    for (const model of manager.models(HeapProfilerModel)) {
      void model.stopSampling();
    }
    Memory.instance().reset();
  }
}
