/*
 * Merges the frame events of all page models into one view of the frames by id. Each model's
 * events are subscribed to when the target manager reports the model and dropped when it goes. An
 * added frame becomes the representative of its id and raises a count; a detach or the loss of a
 * target lowers it, and FrameRemoved goes out only at zero. The ids held per target tell which
 * counts to lower when a whole target disappears. Creation stacks are carried over from one
 * representative to the next.
 */
import {type EventDescriptor, type EventTargetEvent, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {Resource} from './Resource.ts';
import type {CreationStackTraceData, ResourceTreeFrame} from './ResourceTreeFrame.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  FRAME_ADDED_TO_TARGET: 'FrameAddedToTarget',
  FRAME_NAVIGATED: 'FrameNavigated',
  FRAME_REMOVED: 'FrameRemoved',
  RESOURCE_ADDED: 'ResourceAdded',
  OUTERMOST_FRAME_NAVIGATED: 'OutermostFrameNavigated',
});

export interface EventTypes {
  FrameAddedToTarget: {frame: ResourceTreeFrame};
  FrameNavigated: {frame: ResourceTreeFrame};
  FrameRemoved: {frameId: string};
  ResourceAdded: {resource: Resource};
  OutermostFrameNavigated: {frame: ResourceTreeFrame};
}

interface Waiter {
  notInTarget?: Target;
  resolve(frame: ResourceTreeFrame): void;
}

let instance: FrameManager | null = null;

/**
 * The frames of all targets. While a frame moves from one target to another, both contain a frame with its id. Here
 * they count as one, represented by the newest.
 */
export class FrameManager extends ObjectWrapper<EventTypes> implements SDKModelObserver<ResourceTreeModel> {
  readonly #subscriptions = new WeakMap<ResourceTreeModel, EventDescriptor[]>();
  /** The frames by id, each with the number of models that contain it. */
  readonly #frames = new Map<string, {frame: ResourceTreeFrame; count: number}>();
  /**
   * Has to mirror what was counted in #frames: an id left behind here would be counted down a
   * second time when its target goes.
   */
  readonly #frameIdsByTarget = new Map<string, Set<string>>();
  #outermostFrame: ResourceTreeFrame | null = null;
  /** The creation stacks of frames that were swapped out, for the frames that replace them. */
  readonly #creationStacks = new Map<string, CreationStackTraceData>();
  readonly #waiters = new Map<string, Waiter[]>();

  constructor() {
    super();
    // Models that exist already are handed to modelAdded too, so a manager created late still
    // follows them.
    TargetManager.instance().observeModels(ResourceTreeModel, this);
  }

  static instance({forceNew}: {forceNew?: boolean} = {}): FrameManager {
    if (!instance || forceNew) {
      instance = new FrameManager();
    }
    return instance;
  }

  static removeInstance(): void {
    instance = null;
  }

  modelAdded(model: ResourceTreeModel): void {
    this.#subscriptions.set(model, [
      model.addEventListener('FrameAdded', this.#frameAdded, this),
      model.addEventListener('FrameDetached', this.#frameDetached, this),
      model.addEventListener('FrameNavigated', this.#frameNavigated, this),
      model.addEventListener('ResourceAdded', this.#resourceAdded, this),
    ]);
    this.#frameIdsByTarget.set(model.target().id(), new Set());
  }

  modelRemoved(model: ResourceTreeModel): void {
    // Unsubscribes first, then gives up the target's share in each of its frames. Frames that
    // another target still contains stay and raise no event.
    removeEventListeners(this.#subscriptions.get(model) ?? []);
    const targetId = model.target().id();
    for (const frameId of this.#frameIdsByTarget.get(targetId) ?? []) {
      this.#decreaseOrRemove(frameId);
    }
    this.#frameIdsByTarget.delete(targetId);
  }

  #frameAdded({data: frame}: EventTargetEvent<ResourceTreeFrame>): void {
    const known = this.#frames.get(frame.id);
    // Read before the entry is overwritten below. If the two targets overlap, the stack comes from
    // the frame still known; after a gap it comes from the one put aside at the swap.
    const creationStack = known?.frame.getCreationStackTraceData() ?? this.#creationStacks.get(frame.id);
    if (creationStack) {
      frame.setCreationStackTrace(creationStack);
    }
    this.#creationStacks.delete(frame.id);
    // A frame with count 1 that now appears in a second target gets count 2, and the new object
    // replaces the old one. The map keeps the id at its old position.
    this.#frames.set(frame.id, {frame, count: (known?.count ?? 0) + 1});
    this.#updateOutermostFrame();
    this.#frameIdsByTarget.get(frame.resourceTreeModel().target().id())?.add(frame.id);
    // Listeners and waiters come last, when the maps and the outermost frame already reflect the
    // new frame.
    this.dispatchEventToListeners('FrameAddedToTarget', {frame});
    this.#resolveWaiters(frame);
  }

  #frameDetached({data: {frame, isSwap}}: EventTargetEvent<{frame: ResourceTreeFrame; isSwap: boolean}>): void {
    // Lowered first, since the check below asks whether another target still contains the frame.
    // If one does, its entry carries the stack and nothing needs to be put aside.
    this.#decreaseOrRemove(frame.id);
    const creationStack = frame.getCreationStackTraceData();
    if (isSwap && !this.#frames.has(frame.id) && creationStack.creationStackTrace) {
      this.#creationStacks.set(frame.id, creationStack);
    }
    this.#frameIdsByTarget.get(frame.resourceTreeModel().target().id())?.delete(frame.id);
  }

  #frameNavigated({data: frame}: EventTargetEvent<ResourceTreeFrame>): void {
    this.dispatchEventToListeners('FrameNavigated', {frame});
    if (frame.isOutermostFrame()) {
      this.dispatchEventToListeners('OutermostFrameNavigated', {frame});
    }
  }

  #resourceAdded({data: resource}: EventTargetEvent<Resource>): void {
    this.dispatchEventToListeners('ResourceAdded', {resource});
  }

  #decreaseOrRemove(frameId: string): void {
    const entry = this.#frames.get(frameId);
    if (!entry) {
      return;
    }
    entry.count--;
    if (!entry.count) {
      this.#frames.delete(frameId);
      // Done before the event, so that listeners no longer get a removed frame as the outermost
      // one.
      this.#updateOutermostFrame();
      this.dispatchEventToListeners('FrameRemoved', {frameId});
    }
  }

  #updateOutermostFrame(): void {
    this.#outermostFrame = this.getAllFrames().find(frame => frame.isOutermostFrame()) ?? null;
  }

  getFrame(frameId: string): ResourceTreeFrame | null {
    return this.#frames.get(frameId)?.frame ?? null;
  }

  getAllFrames(): ResourceTreeFrame[] {
    return Array.from(this.#frames.values(), ({frame}) => frame);
  }

  getOutermostFrame(): ResourceTreeFrame | null {
    return this.#outermostFrame;
  }

  /** Waits until there is a frame with that id in a target other than the given one. */
  async getOrWaitForFrame(frameId: string, notInTarget?: Target): Promise<ResourceTreeFrame> {
    const frame = this.getFrame(frameId);
    if (frame && (!notInTarget || frame.resourceTreeModel().target() !== notInTarget)) {
      return frame;
    }
    return new Promise(resolve => {
      // The promise stays pending until #frameAdded brings a fitting frame; there is no time
      // limit. Several callers can wait for the same id.
      this.#waiters.set(frameId, [...(this.#waiters.get(frameId) ?? []), {notInTarget, resolve}]);
    });
  }

  #resolveWaiters(frame: ResourceTreeFrame): void {
    const target = frame.resourceTreeModel().target();
    const waiters = this.#waiters.get(frame.id) ?? [];
    // Those who excluded this very target go on waiting. Example: one waiter excludes target A,
    // another excludes nothing; a frame added in A resolves the second and leaves the first.
    const left = waiters.filter(({notInTarget}) => notInTarget === target);
    if (left.length) {
      this.#waiters.set(frame.id, left);
    } else {
      this.#waiters.delete(frame.id);
    }
    for (const {notInTarget, resolve} of waiters) {
      if (notInTarget !== target) {
        resolve(frame);
      }
    }
  }
}
