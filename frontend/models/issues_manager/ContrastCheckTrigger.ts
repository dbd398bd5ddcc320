/*
 * Starts a contrast check for a page by two routes that both end in `#check`. A load event leads
 * there directly, while an added main frame is first asked for its ready state. The listeners for
 * both are stored per model, so that they can be removed with it.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {experiments} from '#core/root/Runtime.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import type {ResourceTreeModel as Model} from '#core/sdk/page/ResourceTreeModel.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';

let instance: ContrastCheckTrigger | null = null;

/**
 * A function, not a constant, so the experiment's state is read anew at each event.
 */
const isWanted = () => experiments.isEnabled('contrast-issues');

/** Makes the browser check the text contrast of each page after it has loaded. The results are reported as issues. */
export class ContrastCheckTrigger implements SDKModelObserver<Model> {
  readonly #listeners = new WeakMap<Model, EventDescriptor[]>();

  constructor() {
    TargetManager.instance().observeModels(ResourceTreeModel, this);
  }

  static instance({forceNew = false} = {}): ContrastCheckTrigger {
    if (!instance || forceNew) {
      instance = new ContrastCheckTrigger();
    }
    return instance;
  }

  modelAdded(model: Model): void {
    this.#listeners.set(model, [
      model.addEventListener('Load', () => this.#check(model)),
      model.addEventListener('FrameAdded', ({data}) => void this.#frameAdded(data)),
    ]);
  }

  modelRemoved(model: Model): void {
    // The empty list covers a model that has no stored listeners.
    removeEventListeners(this.#listeners.get(model) ?? []);
  }

  #check(model: Model): void {
    if (isWanted()) {
      void model.target().auditsAgent().invoke_checkContrast({});
    }
  }

  /** If the page has already loaded, there won't be a load event. */
  async #frameAdded(frame: ResourceTreeFrame): Promise<void> {
    if (!isWanted() || !frame.isMainFrame()) {
      return;
    }
    const model = frame.resourceTreeModel();
    const {result} = await model
      .target()
      .runtimeAgent()
      .invoke_evaluate({expression: 'document.readyState', returnByValue: true, disableBreaks: true});
    // While the document is 'loading' or 'interactive', nothing happens here, since the load event
    // is still to come. A reply without a result is skipped too. `#check` tests the experiment
    // again, as it may have changed during the wait.
    if (result?.value === 'complete') {
      this.#check(model);
    }
  }
}
