/*
 * Represents one debuggable target and owns its instances of the registered model classes. The
 * constructor fixes the capability bits from the type, parent and info; `model` checks them before
 * creating anything and keeps each instance in a map, so later requests get the same one. The
 * target manager drives the start: it constructs the target, calls `createModels`, then announces
 * the target and its models. Name, address and later model additions are reported back to the
 * manager, while suspending and resuming are passed on to the models.
 */
import {extensionOf} from '#core/common/resources/extensionAddress.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import type {Connection} from '#core/protocol_client/Connection.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {TargetBase} from '#core/protocol_client/TargetBase.ts';
import {type ModelKey, SDKModel} from '#core/sdk/SDKModel.ts';
import {IdScope} from './IdScope.ts';
import type {TargetManager} from './TargetManager.ts';

export const Type = Object.freeze({
  FRAME: 'frame',
  ServiceWorker: 'service-worker',
  Worker: 'worker',
  SHARED_WORKER: 'shared-worker',
  SHARED_STORAGE_WORKLET: 'shared-storage-worklet',
  NODE: 'node',
  BROWSER: 'browser',
  AUCTION_WORKLET: 'auction-worklet',
  WORKLET: 'worklet',
  TAB: 'tab',
});
export type Type = (typeof Type)[keyof typeof Type];

/** What a target can do. Models specify the bits that they need. */
export const Capability = Object.freeze({
  BROWSER: 1,
  DOM: 2,
  JS: 4,
  LOG: 8,
  NETWORK: 16,
  TARGET: 32,
  SCREEN_CAPTURE: 64,
  TRACING: 128,
  EMULATION: 256,
  SECURITY: 512,
  INPUT: 1024,
  INSPECTOR: 2048,
  DEVICE_EMULATION: 4096,
  STORAGE: 8192,
  SERVICE_WORKER: 16384,
  AUDITS: 32768,
  WEB_AUTHN: 65536,
  IO: 131072,
  MEDIA: 262144,
  EVENT_BREAKPOINTS: 524288,
});

const topLevelFrameOnly =
  Capability.SCREEN_CAPTURE | Capability.SECURITY | Capability.DEVICE_EMULATION | Capability.SERVICE_WORKER;

/** Something that can be debugged: a page, frame, worker, worklet, Node process, the browser or one of its tabs. */
export class Target extends TargetBase {
  readonly #targetManager: TargetManager;
  readonly #id: string;
  readonly #type: Type;
  readonly #parentTarget: Target | null;
  readonly #capabilities: number;
  readonly #models = new Map<string, SDKModel>();
  #name: string;
  #derivedName = '';
  #inspectedURL = '';
  #creatingModels = false;
  #suspended: boolean;
  #crashed = false;
  #targetInfo: Protocol.Target.TargetInfo | null;
  /**
   * The initializer runs as soon as `super` returns, before the constructor body assigns id, type
   * and parent, so the `IdScope` constructor receives a target on which those are still undefined.
   */
  #idScope = new IdScope(this);

  constructor(
    targetManager: TargetManager,
    id: string,
    name: string,
    type: Type,
    parentTarget: Target | null,
    sessionId: string,
    suspended: boolean,
    connection: Connection | null,
    targetInfo: Protocol.Target.TargetInfo | null,
  ) {
    super(type === Type.NODE, parentTarget, sessionId, connection);
    this.#targetManager = targetManager;
    this.#id = id;
    this.#name = name;
    this.#type = type;
    this.#parentTarget = parentTarget;
    this.#suspended = suspended;
    this.#targetInfo = targetInfo;
    // Computed once: `updateTargetInfo` replaces the info but leaves the capabilities as they
    // were.
    this.#capabilities = capabilitiesOf(type, parentTarget, targetInfo);
  }

  /**
   * Creates the models that every target of this kind has, and the observed ones. The target manager announces them
   * afterwards.
   */
  createModels(observed: ReadonlySet<string>): void {
    // While this is set, `model` skips its own announcement, because the manager reports the
    // finished map after announcing the target. Otherwise observers would hear of a model before
    // its target.
    this.#creatingModels = true;
    const registered = [...SDKModel.registeredModels.values()];
    for (const {modelClass, early} of registered) {
      if (early) {
        this.model(modelClass);
      }
    }
    for (const {modelClass, autostart} of registered) {
      if (autostart || observed.has(modelClass.modelName)) {
        this.model(modelClass);
      }
    }
    this.#creatingModels = false;
  }

  /** The target's model. Created when first requested; null if the target lacks a capability that the model needs. */
  model<T extends SDKModel>(key: ModelKey<T>): T | null {
    const {modelName} = key;
    const existing = this.#models.get(modelName);
    if (existing) {
      return existing as T;
    }
    const registration = SDKModel.registeredModels.get(modelName);
    if (!registration) {
      throw new Error('Model class is not registered');
    }
    if (!this.hasAllCapabilities(registration.capabilities)) {
      return null;
    }
    // The constructor may request other models of this target. Those nested calls enter the map
    // before the next line runs, which gives the map its order. Two models whose constructors
    // request each other would recurse without end, as neither is in the map yet.
    const model = new registration.modelClass(this);
    this.#models.set(modelName, model);
    if (!this.#creatingModels) {
      this.#targetManager.modelAdded(this, key, model, this.#targetManager.isInScope(this));
    }
    return model as T;
  }

  /** By `modelName`. A model comes after the models that it requested during its creation. */
  models(): ReadonlyMap<string, SDKModel> {
    return this.#models;
  }

  id(): string {
    return this.#id;
  }

  name(): string {
    return this.#name || this.#derivedName;
  }

  setName(name: string): void {
    if (this.#name !== name) {
      this.#name = name;
      this.#targetManager.onNameChange(this);
    }
  }

  type(): Type {
    return this.#type;
  }

  targetManager(): TargetManager {
    return this.#targetManager;
  }

  parentTarget(): Target | null {
    return this.#parentTarget;
  }

  /** The topmost ancestor that is neither a tab nor the browser. This may be the target itself. */
  outermostTarget(): Target | null {
    let outermost: Target | null = null;
    // A match doesn't stop the walk but is overwritten by a higher one. From a worker in a page
    // under a tab, it takes the worker, then the page, skips the tab and returns the page. From a
    // root tab it returns null.
    for (let target: Target | null = this; target; target = target.#parentTarget) {
      if (target.#type !== Type.TAB && target.#type !== Type.BROWSER) {
        outermost = target;
      }
    }
    return outermost;
  }

  targetInfo(): Protocol.Target.TargetInfo | null {
    return this.#targetInfo;
  }

  updateTargetInfo(targetInfo: Protocol.Target.TargetInfo): void {
    this.#targetInfo = targetInfo;
  }

  /** The scope of the ids that the target gives now. */
  idScope(): IdScope {
    return this.#idScope;
  }

  /** Called when the target forgets its old scripts and contexts. */
  beginIdScope(): void {
    this.#idScope = new IdScope(this);
  }

  hasAllCapabilities(capabilities: number): boolean {
    // Every requested bit must be present. A Node target has 4 | 16 = 20: a request for 4 passes,
    // a request for 12 gives 20 & 12 = 4 and fails, and a request for 0 passes on any target.
    return (this.#capabilities & capabilities) === capabilities;
  }

  decorateLabel(label: string): string {
    return this.#type === Type.Worker || this.#type === Type.ServiceWorker ? `\u2699 ${label}` : label;
  }

  inspectedURL(): string {
    return this.#inspectedURL;
  }

  setInspectedURL(url: string): void {
    this.#inspectedURL = url;
    // Set before the manager is told, because its listeners may read `name()`. The id is the
    // fallback when parsing yields nothing.
    this.#derivedName = ParsedURL.fromString(url)?.lastPathComponentWithFragment() ?? `#${this.#id}`;
    this.#targetManager.onInspectedURLChange(this);
    if (!this.#name) {
      this.#targetManager.onNameChange(this);
    }
  }

  suspended(): boolean {
    return this.#suspended;
  }

  async suspend(reason?: string): Promise<void> {
    if (this.#suspended) {
      return;
    }
    // Set before the first await, so a second call during the suspension returns at once, without
    // waiting for the models.
    this.#suspended = true;
    if (!this.#crashed) {
      // The first round must finish for all models before the second begins, so no model suspends
      // while another is still preparing.
      await this.#tellModels(model => model.preSuspendModel(reason));
      await this.#tellModels(model => model.suspendModel(reason));
    }
  }

  async resume(): Promise<void> {
    if (!this.#suspended) {
      return;
    }
    this.#suspended = false;
    if (!this.#crashed) {
      await this.#tellModels(model => model.resumeModel());
      await this.#tellModels(model => model.postResumeModel());
    }
  }

  async #tellModels(tell: (model: SDKModel) => Promise<void>): Promise<void> {
    await Promise.all([...this.#models.values()].map(tell));
  }

  hasCrashed(): boolean {
    return this.#crashed;
  }

  setHasCrashed(crashed: boolean): void {
    const wasCrashed = this.#crashed;
    this.#crashed = crashed;
    if (wasCrashed && !crashed) {
      void this.resume();
    }
  }

  override dispose(reason: string): void {
    super.dispose(reason);
    // Comes before the models are disposed, so that observers of the removal still receive
    // undisposed models.
    this.#targetManager.removeTarget(this);
    for (const model of this.#models.values()) {
      model.dispose();
    }
  }
}

function capabilitiesOf(type: Type, parent: Target | null, info: Protocol.Target.TargetInfo | null): number {
  const inFrame = parent?.type() === Type.FRAME;
  switch (type) {
    case Type.FRAME: {
      // All twenty bits, 1048575. A frame below another frame loses the 21056 of
      // `topLevelFrameOnly`, which leaves 1027519.
      const all = Object.values(Capability).reduce((mask, bit) => mask | bit, 0);
      if (inFrame) {
        return all & ~topLevelFrameOnly;
      }
      return info && extensionOf(info.url) ? all & ~Capability.SECURITY : all;
    }
    case Type.ServiceWorker:
      // The literals here and below are sums of `Capability` bits. These two differ by 1, the
      // BROWSER bit, which a service worker below a frame lacks. Both contain JS, LOG, NETWORK,
      // TARGET, INSPECTOR, IO and EVENT_BREAKPOINTS.
      return inFrame ? 657468 : 657469;
    case Type.SHARED_WORKER:
      return 919612;
    case Type.SHARED_STORAGE_WORKLET:
      return 526348;
    case Type.Worker:
      // 524288 + 262144 + 131072 + 256 + 32 + 16 + 8 + 4. Unlike a shared worker, it has EMULATION
      // but not INSPECTOR.
      return 917820;
    case Type.WORKLET:
      return 524316;
    case Type.NODE:
      return Capability.JS | Capability.NETWORK;
    case Type.AUCTION_WORKLET:
      return 524292;
    case Type.BROWSER:
      return Capability.TARGET | Capability.IO;
    case Type.TAB:
      return Capability.TARGET | Capability.TRACING;
  }
}
