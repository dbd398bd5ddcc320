import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** Identifies a model when a target is asked for it: its class, or its id from `ids.ts`. */
export interface ModelKey<T> {
  readonly modelName: string;
  readonly prototype: T;
}

export interface ModelClass<T extends SDKModel = SDKModel> extends ModelKey<T> {
  new (target: Target): T;
}

export interface Registration {
  /** The `Capability` bits that a target must have. 0 fits every target. */
  capabilities: number;
  /** Created for every new target, even if nobody asks for it. */
  autostart: boolean;
  /** Created before all others. */
  early?: boolean;
}

export interface RegisteredModel extends Registration {
  modelClass: ModelClass;
}

const registeredModels = new Map<string, RegisteredModel>();

/**
 * Wraps one protocol domain of one target. Only the target makes models; `target.model(key)` gives them. `Events`
 * maps the names of the model's events to their data.
 */
// biome-ignore lint/suspicious/noExplicitAny: only so is every model, whatever its events, an SDKModel
export abstract class SDKModel<Events = any> extends ObjectWrapper<Events> {
  /** Never has a value. It lets the compiler derive a model's events from its key. */
  declare readonly eventTypes: Events;
  readonly #target: Target;

  constructor(target: Target) {
    super();
    this.#target = target;
  }

  /** Targets create their models in the order of registration. Registering a model again replaces it in place. */
  static register(modelClass: ModelClass, registration: Registration): void {
    if (registration.early && !registration.autostart) {
      throw new Error(`Error registering model ${modelClass.modelName}: early models must be autostarted.`);
    }
    registeredModels.set(modelClass.modelName, {...registration, modelClass});
  }

  /** By `modelName`, in registration order. */
  static get registeredModels(): Map<string, RegisteredModel> {
    return registeredModels;
  }

  target(): Target {
    return this.#target;
  }

  async preSuspendModel(_reason?: string): Promise<void> {}

  async suspendModel(_reason?: string): Promise<void> {}

  async resumeModel(): Promise<void> {}

  async postResumeModel(): Promise<void> {}

  /** Called once, after the target has left the target manager. */
  dispose(): void {}
}
