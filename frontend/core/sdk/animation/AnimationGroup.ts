import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import type {Animation} from './Animation.ts';
import type {AnimationModel} from './AnimationModel.ts';
import {AnimationScrollNode} from './AnimationScrollNode.ts';

const largest = (animations: Animation[], value: (animation: Animation) => number) =>
  Math.max(0, ...animations.map(value));

/** Identifies an animation across runs, which have different ids. */
function keyOf(animation: Animation): string {
  const {sourceNodeId = '', axis = ''} = animation.viewOrScrollTimeline() ?? {};
  const identity = animation.type() === 'WebAnimation' ? `WebAnimation${animation.id()}` : animation.cssId();
  return `${identity}${sourceNodeId}${axis}`;
}

/** Whether two animations belong to one group: both started at the same time, or both follow the same scroller. */
export function belongTogether(first: Animation, other: Animation): boolean {
  const timeline = first.viewOrScrollTimeline();
  const otherTimeline = other.viewOrScrollTimeline();
  return timeline && otherTimeline
    ? timeline.sourceNodeId === otherTimeline.sourceNodeId && timeline.axis === otherTimeline.axis
    : !timeline && !otherTimeline && first.startTime() === other.startTime();
}

/** Animations that started together. */
export class AnimationGroup {
  readonly #model: AnimationModel;
  readonly #id: string;
  #animations: Animation[];
  #isPaused = false;
  #scrollNode: AnimationScrollNode | null = null;
  #images: HTMLImageElement[] = [];
  /** Frames in Base64 that haven't been made into images yet. */
  screenshotsInternal: string[] = [];

  constructor(model: AnimationModel, id: string, animations: Animation[]) {
    this.#model = model;
    this.#id = id;
    this.#animations = animations;
  }

  id(): string {
    return this.#id;
  }

  animations(): Animation[] {
    return this.#animations;
  }

  #presentFirst(): Animation[] {
    return this.#animations.toSorted((a, b) => Number(a.source().isNodeRemoved()) - Number(b.source().isNodeRemoved()));
  }

  /** Those of removed nodes come last, because a page stops at the first animation that is gone with its node. */
  animationIds(): string[] {
    return this.#presentFirst().map(animation => animation.id());
  }

  isScrollDriven(): boolean {
    return Boolean(this.#animations[0]?.viewOrScrollTimeline());
  }

  startTime(): number {
    return this.#animations[0].startTime();
  }

  groupDuration(): number {
    return largest(this.#animations, animation => animation.delayOrStartTime() + animation.iterationDuration());
  }

  /** Counts at most three rounds of each animation. */
  finiteDuration(): number {
    return largest(this.#animations, animation => animation.finiteDuration());
  }

  scrollOrientation(): Protocol.DOM.ScrollOrientation | null {
    return this.#animations[0]?.viewOrScrollTimeline()?.axis ?? null;
  }

  async scrollNode(): Promise<AnimationScrollNode | null> {
    const id = this.#animations[0]?.viewOrScrollTimeline()?.sourceNodeId;
    if (!this.#scrollNode && id) {
      const node = await new DeferredDOMNode(this.#model.target(), id).resolvePromise();
      this.#scrollNode = node && new AnimationScrollNode(node);
    }
    return this.#scrollNode;
  }

  seekTo(currentTime: number): void {
    void this.#model.agent.invoke_seekAnimations({animations: this.animationIds(), currentTime});
  }

  paused(): boolean {
    return this.#isPaused;
  }

  togglePause(paused: boolean): void {
    if (paused !== this.#isPaused) {
      this.#isPaused = paused;
      void this.#model.agent.invoke_setPaused({animations: this.animationIds(), paused});
    }
  }

  /** The current time of the animation that ends last, leaving out those of removed nodes. */
  async currentTimePromise(): Promise<number> {
    if (!this.#animations.length) {
      throw new Error('No longest animation found');
    }
    const longest = this.#presentFirst().reduce((last, animation) =>
      animation.endTime() > last.endTime() && !animation.source().isNodeRemoved() ? animation : last,
    );
    return (await this.#model.agent.invoke_getCurrentTime({id: longest.id()})).currentTime || 0;
  }

  /** Whether the other group is a later run of this one. */
  matches(other: AnimationGroup): boolean {
    const keys = (group: AnimationGroup) => group.#animations.map(keyOf).sort().join('\n');
    return this.#animations.length === other.#animations.length && keys(this) === keys(other);
  }

  shouldInclude(other: AnimationGroup): boolean {
    return belongTogether(this.#animations[0], other.#animations[0]);
  }

  appendAnimations(animations: Animation[]): void {
    this.#animations.push(...animations);
  }

  /** Adopts the animations of a later run. */
  rebaseTo(other: AnimationGroup): void {
    const kept = new Set(other.animationIds());
    void this.#model.releaseAnimations(this.animationIds().filter(id => !kept.has(id)));
    this.#animations = other.#animations;
    this.#scrollNode = null;
  }

  release(): void {
    this.#model.animationGroups.delete(this.#id);
    void this.#model.releaseAnimations(this.animationIds());
  }

  /** The frames that have been captured so far, of the group's first run. */
  screenshots(): HTMLImageElement[] {
    for (const data of this.screenshotsInternal.splice(0)) {
      const image = new Image();
      image.src = `data:image/jpeg;base64,${data}`;
      this.#images.push(image);
    }
    return this.#images;
  }
}
