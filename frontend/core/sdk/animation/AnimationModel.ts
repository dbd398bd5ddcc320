import {debounce} from '#core/common/async/Debouncer.ts';
import {Mutex} from '#core/common/async/Mutex.ts';
import type {AnimationApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {asInspectorScript} from '#core/sdk/debugger/inspectorScripts.ts';
import {CSSModel, DOMModel, ResourceTreeModel, RuntimeModel, ScreenCaptureModel} from '#core/sdk/ids.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {Animation} from './Animation.ts';
import {AnimationGroup, belongTogether} from './AnimationGroup.ts';
import {AnimationHolder} from './AnimationHolder.ts';
import {ScreenshotCapture} from './ScreenshotCapture.ts';

/** Animations that start within this time are grouped together. */
const COLLECTING_MS = 100;

/** How many groups are kept while no view shows them. Until then, the page keeps each animation as long as its node. */
const MAX_UNSEEN_GROUPS = 50;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  AnimationGroupStarted: 'AnimationGroupStarted',
  AnimationGroupUpdated: 'AnimationGroupUpdated',
  ModelReset: 'ModelReset',
});

export interface EventTypes {
  AnimationGroupStarted: AnimationGroup;
  AnimationGroupUpdated: AnimationGroup;
  ModelReset: undefined;
}

/** The animations that a page has started, in groups, and control over them. */
export class AnimationModel extends SDKModel<EventTypes> {
  static readonly modelName = 'AnimationModel';

  readonly agent: AnimationApi;
  readonly holder = new AnimationHolder(this.target());
  readonly animationGroups = new Map<string, AnimationGroup>();
  readonly #animations = new Map<string, Animation>();
  readonly #pending = new Set<string>();
  readonly #resolving = new Mutex();
  readonly #screenshotCapture: ScreenshotCapture | null;
  readonly #flushPendingAnimations = debounce(() => this.#groupPending(), COLLECTING_MS);
  playbackRate = 1;

  constructor(target: Target) {
    super(target);
    this.agent = target.animationAgent();
    target.registerAnimationDispatcher({
      animationStarted: ({animation}) => void this.animationStarted(animation),
      animationUpdated: ({animation}) => void this.animationUpdated(animation),
      animationCanceled: ({id}) => this.animationCanceled(id),
    });
    void this.#enable();
    target.model(ResourceTreeModel)?.addEventListener('PrimaryPageChanged', this.reset, this);
    const screen = target.model(ScreenCaptureModel);
    this.#screenshotCapture = screen && new ScreenshotCapture(screen);
  }

  override dispose(): void {
    this.#screenshotCapture?.stop();
  }

  override async suspendModel(): Promise<void> {
    await this.releaseAllAnimations();
    await this.agent.invoke_disable();
  }

  override async resumeModel(): Promise<void> {
    await this.#enable();
  }

  /**
   * Waits for the CSS domain: if an animation is announced before its style sheet has loaded, the positions of its
   * rules stay unknown.
   */
  async #enable(): Promise<void> {
    await this.target().model(CSSModel)?.whenEnabled();
    if (this.target().suspended()) {
      return;
    }
    await this.agent.invoke_enable();
    if (this.playbackRate !== 1) {
      // The page forgets the playback rate while the domain is disabled.
      await this.agent.invoke_setPlaybackRate({playbackRate: this.playbackRate});
    }
  }

  reset(): void {
    this.#animations.clear();
    this.animationGroups.clear();
    this.#pending.clear();
    this.#screenshotCapture?.stop();
    this.dispatchEventToListeners('ModelReset');
  }

  async devicePixelRatio(): Promise<number> {
    const {result} = await this.target()
      .runtimeAgent()
      .invoke_evaluate({expression: 'window.devicePixelRatio', disableBreaks: true});
    return result?.type === 'number' ? (result.value as number) : 1;
  }

  async animationStarted(payload: Protocol.Animation.Animation): Promise<void> {
    if (!payload.source?.backendNodeId) {
      return;
    }
    // Seeking starts an animation again with the same id. The same object is kept, so views needn't handle this.
    const known = this.#animations.get(payload.id);
    await known?.setPayload(payload);
    const animation = known ?? (await Animation.create(this, payload));
    const keyframes = animation.source().keyframesRule();
    if (animation.type() === 'WebAnimation' && keyframes?.keyframes().length === 0) {
      this.#pending.delete(animation.id());
    } else {
      this.#animations.set(animation.id(), animation);
      this.#pending.add(animation.id());
      // At once: a short animation may have ended before its group is complete.
      animation.hold();
    }
    this.#flushPendingAnimations();
  }

  async animationUpdated(payload: Protocol.Animation.Animation): Promise<void> {
    for (const group of this.animationGroups.values()) {
      const animation = group.animations().find(animation => animation.id() === payload.id);
      if (animation) {
        await animation.setPayload(payload);
        this.dispatchEventToListeners('AnimationGroupUpdated', group);
        return;
      }
    }
  }

  animationCanceled(id: string): void {
    if (this.#pending.delete(id)) {
      this.#animations.get(id)?.letGo();
    }
  }

  #groupPending(): void {
    while (this.#pending.size) {
      this.#addGroup(this.#takeGroup());
    }
  }

  #takeGroup(): AnimationGroup {
    const [id, ...others] = this.#pending;
    const first = this.#animations.get(id);
    if (!first) {
      throw new Error('Unable to locate first animation');
    }
    const animations = [first];
    for (const other of others.map(id => this.#animations.get(id))) {
      if (other && belongTogether(first, other)) {
        animations.push(other);
      }
    }
    for (const animation of animations) {
      this.#pending.delete(animation.id());
    }
    return new AnimationGroup(
      this,
      id,
      animations.sort((a, b) => a.startTime() - b.startTime()),
    );
  }

  #addGroup(group: AnimationGroup): void {
    for (const known of this.animationGroups.values()) {
      const isSame = known.matches(group);
      if (isSame || known.shouldInclude(group)) {
        if (isSame) {
          known.rebaseTo(group);
        } else {
          known.appendAnimations(group.animations());
        }
        this.dispatchEventToListeners('AnimationGroupUpdated', known);
        return;
      }
    }
    this.animationGroups.set(group.id(), group);
    this.#screenshotCapture?.captureScreenshots(group.finiteDuration() / this.playbackRate, group.screenshotsInternal);
    if (this.hasEventListeners('AnimationGroupStarted')) {
      this.dispatchEventToListeners('AnimationGroupStarted', group);
    } else if (this.animationGroups.size > MAX_UNSEEN_GROUPS) {
      this.animationGroups.values().next().value?.release();
    }
  }

  setPlaybackRate(playbackRate: number): void {
    this.playbackRate = playbackRate;
    void this.agent.invoke_setPlaybackRate({playbackRate});
  }

  /**
   * Completes when the page has released all known animations. They can't be played again, so they are forgotten here,
   * too.
   */
  async releaseAllAnimations(): Promise<void> {
    const released = this.releaseAnimations([...this.#animations.keys()]);
    this.reset();
    await released;
  }

  async releaseAnimations(animations: string[]): Promise<void> {
    for (const id of animations) {
      this.#animations.get(id)?.letGo();
      this.#animations.delete(id);
      this.#pending.delete(id);
    }
    await this.agent.invoke_releaseAnimations({animations});
  }

  /**
   * The page's `Animation` object, which stays alive until it is released. The browser releases what it has resolved as
   * soon as it resolves the next animation, so each one gets a further reference first.
   */
  resolveAnimation(animationId: string): Promise<RemoteObject | null> {
    return this.#resolving.run(async () => {
      const {remoteObject} = await this.agent.invoke_resolveAnimation({animationId});
      const runtimeModel = this.target().model(RuntimeModel);
      if (!remoteObject || !runtimeModel) {
        return null;
      }
      const reference = await runtimeModel.agent.invoke_callFunctionOn({
        objectId: remoteObject.objectId,
        functionDeclaration: asInspectorScript('function() { return this; }'),
        objectGroup: 'held-animations',
        silent: true,
      });
      return reference.getError() ? null : runtimeModel.createRemoteObject(reference.result);
    });
  }

  /** The group that contains the node's animation of that name. */
  async getAnimationGroupForAnimation(name: string, nodeId: Protocol.DOM.NodeId): Promise<AnimationGroup | null> {
    const id = this.target().model(DOMModel)?.nodeForId(nodeId)?.backendNodeId();
    // The nodes of the animations aren't asked for: the browser would keep those that have been removed.
    const isWanted = (animation: Animation) => animation.name() === name && animation.source().backendNodeId() === id;
    return [...this.animationGroups.values()].find(group => group.animations().some(isWanted)) ?? null;
  }
}
