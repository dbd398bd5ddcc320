/*
 * Keeps the live targets and tells observers about them and their models. `createTarget` builds a
 * target's models, adds it to the set, announces it and then the models, attaches the standing
 * model listeners and may finally move the scope. `removeTarget` announces in reverse, models
 * first. Observers that register late are first told of what already exists. The scope is one
 * target with its descendants: scoped observers experience a change of it as removals and
 * additions, while scoped listeners are filtered at each event.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type {Connection} from '#core/protocol_client/Connection.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {type ModelKey, SDKModel} from '#core/sdk/SDKModel.ts';
import {Target, Type} from './Target.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  AvailableTargetsChanged: 'AvailableTargetsChanged',
  InspectedURLChanged: 'InspectedURLChanged',
  NameChanged: 'NameChanged',
  SuspendStateChanged: 'SuspendStateChanged',
});

export interface EventTypes {
  AvailableTargetsChanged: Protocol.Target.TargetInfo[];
  InspectedURLChanged: Target;
  NameChanged: Target;
  SuspendStateChanged: undefined;
}

export interface Observer {
  targetAdded(target: Target): void;
  targetRemoved(target: Target): void;
}

export interface SDKModelObserver<T = SDKModel> {
  modelAdded(model: T): void;
  modelRemoved(model: T): void;
}

/** Scoped observers and listeners are notified only about the scope target and the targets below it. */
export interface ScopeOptions {
  scoped?: boolean;
}

type ModelEvents<T extends SDKModel> = T['eventTypes'];
type ModelListener<T extends SDKModel, E extends keyof ModelEvents<T>> = (
  event: EventTargetEvent<ModelEvents<T>[E], ModelEvents<T>>,
) => void;

/**
 * Kept so that `createTarget` can attach the wrapper to models of later targets, and
 * `removeModelListener` can find the wrapper from the caller's listener.
 */
interface ListenerRecord {
  key: ModelKey<SDKModel>;
  listener: unknown;
  thisObject: unknown;
  wrapper: (event: EventTargetEvent) => void;
}

let instance: TargetManager | undefined;

/** Keeps all live targets, and notifies observers when targets or models are added or removed. */
export class TargetManager extends ObjectWrapper<EventTypes> {
  /** In the order of creation. */
  readonly #targets = new Set<Target>();
  readonly #observers = new Set<Observer>();
  /** By model name, in the order in which the models were first observed. */
  readonly #modelObservers = new Map<string, Set<SDKModelObserver>>();
  /**
   * By event type, across all model classes, which is why each record carries its model key.
   */
  readonly #modelListeners = new Map<string, ListenerRecord[]>();
  /**
   * Holds target and model observers alike: the mark belongs to the object, not to one
   * registration. Being weak, the set doesn't keep an observer alive.
   */
  readonly #scopedObservers = new WeakSet<object>();
  readonly #scopeChangeListeners = new Set<() => void>();
  #allSuspended = false;
  #browserTarget: Target | null = null;
  #scopeTarget: Target | null = null;

  static instance({forceNew}: {forceNew?: boolean} = {}): TargetManager {
    if (!instance || forceNew) {
      instance = new TargetManager();
    }
    return instance;
  }

  static removeInstance(): void {
    instance = undefined;
  }

  /** The target's models send their first commands before observers are notified. */
  createTarget(
    id: string,
    name: string,
    type: Type,
    parentTarget: Target | null,
    sessionId?: string | null,
    waitForDebuggerInPage?: boolean,
    connection?: Connection | null,
    targetInfo?: Protocol.Target.TargetInfo | null,
  ): Target {
    const target = new Target(
      this,
      id,
      name,
      type,
      parentTarget,
      sessionId ?? '',
      this.#allSuspended,
      connection ?? null,
      targetInfo ?? null,
    );
    // Issued before the models exist, so it goes out ahead of the commands that their constructors
    // send. The reply isn't awaited.
    if (waitForDebuggerInPage) {
      void target.pageAgent().invoke_waitForDebugger();
    }
    target.createModels(this.#observedModels());
    // Added only once its models exist. An observer that a model's constructor registers therefore
    // doesn't find this target among the existing ones, and hears of it once, through the
    // announcement below.
    this.#targets.add(target);

    // Decided before the scope can move to this target. For the first page it is false, as there
    // is no scope yet; `setScopeTarget` at the end then tells the scoped observers.
    const inScope = this.isInScope(target);
    this.#announceTarget(target, 'targetAdded', inScope);
    for (const [modelName, model] of target.models()) {
      this.modelAdded(target, {modelName}, model, inScope);
    }
    for (const [event, records] of this.#modelListeners) {
      for (const {key, wrapper} of records) {
        // Calling `model` creates a missing model, even one that is neither autostarted nor
        // observed, so that the listener reaches it. A target without the needed capability gives
        // null and is skipped.
        target.model(key)?.addEventListener(event as never, wrapper);
      }
    }

    // Only a target without an eligible ancestor may move the scope. A page must also be the
    // primary one, so a second root page or a prerendered one leaves the scope alone, whereas a
    // Node process or a worker without a parent takes it on arrival.
    if (target === target.outermostTarget() && (type !== Type.FRAME || target === this.primaryPageTarget())) {
      this.setScopeTarget(this.scopeOf(target));
    }
    return target;
  }

  /** Call only from `Target.dispose`. */
  removeTarget(target: Target): void {
    // Covers a repeated disposal, and the browser target, which is never put in the set.
    if (!this.#targets.has(target)) {
      return;
    }
    const inScope = this.isInScope(target);
    // Taken out before anyone is told, so an observer that calls `targets()` no longer finds it.
    this.#targets.delete(target);
    for (const [modelName, model] of target.models()) {
      this.modelRemoved(target, {modelName}, model, inScope);
    }
    this.#announceTarget(target, 'targetRemoved', inScope);
    for (const [event, records] of this.#modelListeners) {
      for (const {key, wrapper} of records) {
        // Reads the map instead of calling `model`, which would create missing models on a target
        // that is going away.
        target
          .models()
          .get(key.modelName)
          ?.removeEventListener(event as never, wrapper);
      }
    }
  }

  #announceTarget(target: Target, operation: keyof Observer, inScope: boolean): void {
    // Loops over a copy. An observer that registers during a `targetAdded` round has already been
    // given this target by `observeTargets`, and looping over the live set would deliver it a
    // second time.
    for (const observer of [...this.#observers]) {
      if (inScope || !this.#scopedObservers.has(observer)) {
        observer[operation](target);
      }
    }
  }

  targets(): Target[] {
    return [...this.#targets];
  }

  targetById(id: string): Target | null {
    return this.targets().find(target => target.id() === id) ?? null;
  }

  rootTarget(): Target | null {
    return this.#targets.values().next().value ?? null;
  }

  /** The root target. If that is a tab, the page in it. */
  primaryPageTarget(): Target | null {
    const root = this.rootTarget();
    if (root?.type() !== Type.TAB) {
      return root;
    }
    // The info is read on every call, so a page whose subtype disappears through
    // `updateTargetInfo` qualifies from then on.
    const isPrimary = (target: Target) =>
      target.parentTarget() === root && target.type() === Type.FRAME && !target.targetInfo()?.subtype;
    return this.targets().find(isPrimary) ?? null;
  }

  browserTarget(): Target | null {
    return this.#browserTarget;
  }

  /**
   * If the page is connected to the browser, attaches to the target that the host specifies first, or to the browser's
   * service workers if the host specifies none. Returns whether the page is connected to the browser.
   */
  async maybeAttachInitialTarget(): Promise<boolean> {
    if (!Runtime.queryParam('browserConnection')) {
      return false;
    }
    if (!this.#browserTarget) {
      // Built directly rather than through `createTarget`, so it isn't announced, doesn't appear
      // in `targets()` and can't become the root target. It is stored before the await below, so
      // an overlapping call reuses it.
      this.#browserTarget = new Target(this, 'main', 'browser', Type.BROWSER, null, '', false, null, null);
      this.#browserTarget.createModels(this.#observedModels());
    }
    const targetAgent = this.#browserTarget.targetAgent();
    const targetId = await InspectorFrontendHostInstance.initialTargetId();
    if (targetId === null) {
      const filter = [{type: 'service_worker'}];
      void targetAgent.invoke_setAutoAttach({autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter});
    } else {
      void targetAgent.invoke_autoAttachRelated({
        targetId: targetId as Protocol.Target.TargetID,
        waitForDebuggerOnStart: true,
      });
    }
    return true;
  }

  inspectedURL(): string {
    return this.primaryPageTarget()?.inspectedURL() ?? '';
  }

  onInspectedURLChange(target: Target): void {
    // An address set outside the scope isn't reported now; `setScopeTarget` does that if the scope
    // moves to the target.
    if (target === this.#scopeTarget) {
      InspectorFrontendHostInstance.inspectedURLChanged(target.inspectedURL());
      this.dispatchEventToListeners('InspectedURLChanged', target);
    }
  }

  onNameChange(target: Target): void {
    this.dispatchEventToListeners('NameChanged', target);
  }

  /** The observer is also notified of existing targets, immediately. */
  observeTargets(observer: Observer, {scoped}: ScopeOptions = {}): void {
    if (this.#observers.has(observer)) {
      throw new Error('Observer can only be registered once');
    }
    if (scoped) {
      this.#scopedObservers.add(observer);
    }
    for (const target of this.targets()) {
      if (!scoped || this.isInScope(target)) {
        observer.targetAdded(target);
      }
    }
    this.#observers.add(observer);
  }

  unobserveTargets(observer: Observer): void {
    this.#observers.delete(observer);
    this.#scopedObservers.delete(observer);
  }

  #observedModels(): Set<string> {
    // Unobserving leaves an empty set under the model name. Without the filter, new targets would
    // still get models that nobody observes any more.
    return new Set([...this.#modelObservers].filter(([, observers]) => observers.size).map(([modelName]) => modelName));
  }

  /**
   * Creates the model on every existing and later target that supports it. The observer is notified of existing models
   * immediately.
   */
  observeModels<T extends SDKModel>(key: ModelKey<T>, observer: SDKModelObserver<T>, options: ScopeOptions = {}): void {
    // Must run before the observer is registered. `models` may create missing models, and each
    // creation is announced to registered observers; with the order reversed, the observer would
    // hear of those twice, then and in the loop below.
    const models = this.models(key, options);
    const observers = this.#modelObservers.get(key.modelName) ?? new Set();
    this.#modelObservers.set(key.modelName, observers.add(observer as SDKModelObserver));
    if (options.scoped) {
      this.#scopedObservers.add(observer);
    }
    for (const model of models) {
      observer.modelAdded(model);
    }
  }

  unobserveModels<T extends SDKModel>(key: ModelKey<T>, observer: SDKModelObserver<T>): void {
    this.#modelObservers.get(key.modelName)?.delete(observer as SDKModelObserver);
    this.#scopedObservers.delete(observer);
  }

  /** The models of all targets that support them. Missing ones are created. */
  models<T extends SDKModel>(key: ModelKey<T>, {scoped}: ScopeOptions = {}): T[] {
    const models = [];
    for (const target of this.targets()) {
      const model = scoped && !this.isInScope(target) ? null : target.model(key);
      if (model) {
        models.push(model);
      }
    }
    return models;
  }

  /** Listens to this model on all existing and later targets. */
  addModelListener<T extends SDKModel, E extends keyof ModelEvents<T> & string>(
    key: ModelKey<T>,
    eventType: E,
    listener: ModelListener<T, E>,
    thisObject?: unknown,
    {scoped}: ScopeOptions = {},
  ): void {
    const wrapper = (event: EventTargetEvent) => {
      // Tested at each event, so a scope change needs no new registration. The wrapper sits on the
      // models of all targets, in scope or not.
      if (!scoped || this.isInScope(event)) {
        listener.call(thisObject, event as Parameters<typeof listener>[0]);
      }
    };
    for (const model of this.models(key)) {
      model.addEventListener(eventType as never, wrapper);
    }
    const records = this.#modelListeners.get(eventType) ?? [];
    records.push({key, listener, thisObject, wrapper});
    this.#modelListeners.set(eventType, records);
  }

  removeModelListener<T extends SDKModel, E extends keyof ModelEvents<T> & string>(
    key: ModelKey<T>,
    eventType: E,
    listener: ModelListener<T, E>,
    thisObject?: unknown,
  ): void {
    const records = this.#modelListeners.get(eventType) ?? [];
    // `thisObject` is compared strictly, so null and undefined count as different. Every matching
    // record is dropped, so one call undoes repeated registrations.
    const isIt = (record: ListenerRecord) =>
      record.key.modelName === key.modelName && record.listener === listener && record.thisObject === thisObject;
    for (const {wrapper} of records.filter(isIt)) {
      for (const model of this.models(key)) {
        model.removeEventListener(eventType as never, wrapper);
      }
    }
    this.#modelListeners.set(
      eventType,
      records.filter(record => !isIt(record)),
    );
  }

  modelAdded(_target: Target, key: {modelName: string}, model: SDKModel, inScope: boolean): void {
    this.#announceModel(key.modelName, 'modelAdded', model, inScope);
  }

  modelRemoved(_target: Target, key: {modelName: string}, model: SDKModel, inScope: boolean): void {
    this.#announceModel(key.modelName, 'modelRemoved', model, inScope);
  }

  #announceModel(modelName: string, operation: keyof SDKModelObserver, model: SDKModel, inScope: boolean): void {
    for (const observer of this.#modelObservers.get(modelName) ?? []) {
      if (inScope || !this.#scopedObservers.has(observer)) {
        observer[operation](model);
      }
    }
  }

  async suspendAllTargets(reason?: string): Promise<void> {
    if (!this.#allSuspended) {
      // Set first, so targets created while others are still suspending start suspended, and a
      // repeated call returns at once without waiting. The event is dispatched before any target
      // is told to suspend.
      this.#allSuspended = true;
      this.dispatchEventToListeners('SuspendStateChanged');
      await Promise.all(this.targets().map(target => target.suspend(reason)));
    }
  }

  async resumeAllTargets(): Promise<void> {
    if (this.#allSuspended) {
      this.#allSuspended = false;
      this.dispatchEventToListeners('SuspendStateChanged');
      await Promise.all(this.targets().map(target => target.resume()));
    }
  }

  allTargetsSuspended(): boolean {
    return this.#allSuspended;
  }

  /** The target that the developer currently inspects; null if there is none yet. */
  scopeTarget(): Target | null {
    return this.#scopeTarget;
  }

  /** Whether a target, a model or an event of a model belongs to the scope target or to a target below it. */
  isInScope(subject: Target | SDKModel | EventTargetEvent | null): boolean {
    if (!subject || !this.#scopeTarget) {
      return false;
    }
    // An event stands for its source and a model for its target; the loop below then climbs
    // through the parents. With main as the scope, a worker below main reaches it and is in scope,
    // while a second root page runs out of parents and isn't.
    const source = subject instanceof Target || subject instanceof SDKModel ? subject : subject.source;
    let target = source instanceof SDKModel ? source.target() : source instanceof Target ? source : null;
    while (target && target !== this.#scopeTarget) {
      target = target.parentTarget();
    }
    return Boolean(target);
  }

  /**
   * What to inspect together with this target: its page, or all processes or service workers that were found through the
   * same browser.
   */
  scopeOf(target: Target | null): Target | null {
    const outermost = target?.outermostTarget() ?? null;
    // Two Node processes below the browser target both yield the browser target, so they are in
    // scope together. Without a parent, the process itself is the result. A service worker below a
    // page is unaffected, since its outermost target is the page.
    const isOneOfMany = outermost?.type() === Type.NODE || outermost?.type() === Type.ServiceWorker;
    return (isOneOfMany && outermost.parentTarget()) || outermost;
  }

  /**
   * Scoped observers are told that the old scope's targets are removed and the new ones added. Others aren't notified.
   */
  setScopeTarget(scopeTarget: Target | null): void {
    if (scopeTarget === this.#scopeTarget) {
      return;
    }
    const inScope = () => this.targets().filter(target => this.isInScope(target));
    const scoped = <T extends object>(observers: Iterable<T>) =>
      [...observers].filter(observer => this.#scopedObservers.has(observer));

    // This loop needs the old scope and the later one the new scope. `inScope` is evaluated at
    // each call, so the assignment has to stay between them. Models leave before their target here
    // and arrive after it below, the same order as in `removeTarget` and `createTarget`.
    for (const target of inScope()) {
      for (const [modelName, observers] of this.#modelObservers) {
        const model = target.models().get(modelName);
        for (const observer of model ? scoped(observers) : []) {
          observer.modelRemoved(model as SDKModel);
        }
      }
      for (const observer of scoped(this.#observers)) {
        observer.targetRemoved(target);
      }
    }
    this.#scopeTarget = scopeTarget;
    for (const target of inScope()) {
      for (const observer of scoped(this.#observers)) {
        observer.targetAdded(target);
      }
      for (const [modelName, model] of target.models()) {
        for (const observer of scoped(this.#modelObservers.get(modelName) ?? [])) {
          observer.modelAdded(model);
        }
      }
    }
    // Called after the observers have been moved, so a listener finds them already switched to the
    // new scope.
    for (const listener of this.#scopeChangeListeners) {
      listener();
    }
    // The address may have been set while this target was outside the scope, when it wasn't
    // reported.
    if (scopeTarget?.inspectedURL()) {
      this.onInspectedURLChange(scopeTarget);
    }
  }

  addScopeChangeListener(listener: () => void): void {
    this.#scopeChangeListeners.add(listener);
  }
}
