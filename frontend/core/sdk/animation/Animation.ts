import {Mutex} from '#core/common/async/Mutex.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {CSSModel} from '#core/sdk/ids.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {AnimationEffect} from './AnimationEffect.ts';
import type {HeldAnimations} from './AnimationHolder.ts';
import type {AnimationModel} from './AnimationModel.ts';
import {moveInAnimation, moveInStyleSheet} from './moveKeyframe.ts';

type Timeline = Protocol.Animation.ViewOrScrollTimeline;

/** How many rounds of an endless animation are shown. */
const MAX_SHOWN_ITERATIONS = 3;

const STYLE_PREFIXES = {CSSTransition: 'transition', CSSAnimation: 'animation', WebAnimation: null} as const;

/** One animation of a page. Its times are milliseconds, or pixels of scroll offset when scrolling drives it. */
export class Animation {
  readonly #model: AnimationModel;
  #payload!: Protocol.Animation.Animation;
  #timeline?: Timeline;
  #source!: AnimationEffect;
  #held: Promise<HeldAnimations | null> | null = null;
  readonly #edits = new Mutex();
  #openEdits = 0;
  /** Where keyframes are to go. Steps that come faster than the page takes them are written as one. */
  readonly #moves = new Map<number, number>();

  private constructor(model: AnimationModel) {
    this.#model = model;
  }

  static async create(model: AnimationModel, payload: Protocol.Animation.Animation): Promise<Animation> {
    const animation = new Animation(model);
    await animation.setPayload(payload);
    return animation;
  }

  async setPayload(payload: Protocol.Animation.Animation): Promise<void> {
    const {source, viewOrScrollTimeline: timeline} = payload;
    this.#timeline = timeline && (await this.#inPixels(timeline));
    this.#payload = payload;
    if (source && !this.#source) {
      this.#source = new AnimationEffect(this.#model.target(), source, (...move) => void this.#moveKeyframe(...move));
    } else if (source && !this.#openEdits) {
      this.#source.setPayload(source);
    }
  }

  /** Pages report device pixels. */
  async #inPixels(timeline: Timeline): Promise<Timeline> {
    const ratio = await this.#model.devicePixelRatio();
    const {startOffset, endOffset} = timeline;
    return {...timeline, startOffset: startOffset && startOffset / ratio, endOffset: endOffset && endOffset / ratio};
  }

  id(): string {
    return this.#payload.id;
  }

  name(): string {
    return this.#payload.name;
  }

  cssId(): string {
    return this.#payload.cssId ?? '';
  }

  type(): Protocol.Animation.AnimationType {
    return this.#payload.type;
  }

  paused(): boolean {
    return this.#payload.pausedState;
  }

  playState(): string {
    return this.#payload.playState;
  }

  playbackRate(): number {
    return this.#payload.playbackRate;
  }

  source(): AnimationEffect {
    return this.#source;
  }

  viewOrScrollTimeline(): Timeline | undefined {
    return this.#timeline;
  }

  percentageToPixels(percent: number, {startOffset, endOffset}: Timeline): number {
    if (startOffset === undefined || endOffset === undefined) {
      throw new Error('startOffset or endOffset does not exist in viewOrScrollTimeline');
    }
    return (percent / 100) * (endOffset - startOffset);
  }

  startTime(): number {
    const {startTime, playbackRate} = this.#payload;
    const timeline = this.#timeline;
    if (!timeline) {
      return startTime;
    }
    const percent = playbackRate > 0 ? startTime : 100 - startTime;
    return this.percentageToPixels(percent, timeline) + (timeline.startOffset ?? 0);
  }

  currentTime(): number {
    const {currentTime} = this.#payload;
    const timeline = this.#timeline;
    return timeline ? this.percentageToPixels(currentTime, timeline) : currentTime;
  }

  iterationDuration(): number {
    const timeline = this.viewOrScrollTimeline();
    return timeline ? this.percentageToPixels(this.#source.duration, timeline) : this.#source.duration;
  }

  endTime(): number {
    const end = this.startTime() + (this.iterationDuration() * this.#source.iterations() || 0);
    return this.viewOrScrollTimeline() ? end : end + this.#source.delay + this.#source.endDelay();
  }

  finiteDuration(): number {
    const length = this.iterationDuration() * Math.min(this.#source.iterations(), MAX_SHOWN_ITERATIONS);
    return this.viewOrScrollTimeline() ? length : this.#source.delay + length;
  }

  delayOrStartTime(): number {
    return this.viewOrScrollTimeline() ? this.startTime() : this.#source.delay;
  }

  overlaps(other: Animation): boolean {
    if (!this.#source.iterations() || !other.#source.iterations()) {
      return true;
    }
    const [first, second] = this.startTime() < other.startTime() ? [this, other] : [other, this];
    return first.endTime() >= second.startTime();
  }

  /** Edits run one after the other. Until the page has applied the last one, its reports would take back what is shown. */
  async #edit<T>(write: () => Promise<T>): Promise<T> {
    this.#openEdits++;
    try {
      return await this.#edits.run(write);
    } finally {
      this.#openEdits--;
    }
  }

  /** Takes effect at once, and is written into the node's style so that it also applies to the next run. */
  setTiming(duration: number, delay: number): void {
    void this.#writeTiming(duration, delay);
    this.#source.duration = duration;
    this.#source.delay = delay;
    // Afterwards the page reports these times, even if the style doesn't have them yet.
    void this.#edit(() => this.#sendTiming(duration, delay));
  }

  async #sendTiming(duration: number, delay: number): Promise<void> {
    if (await this.#hasTarget()) {
      await this.#model.agent.invoke_setTiming({animationId: this.id(), duration, delay});
    }
  }

  async #writeTiming(duration: number, delay: number): Promise<void> {
    const node = await this.#source.node();
    const prefix = STYLE_PREFIXES[this.type()];
    const cssModel = this.#model.target().model(CSSModel);
    if (!node || !prefix || !cssModel) {
      return;
    }
    if (!node.id) {
      throw new Error('Node has no id');
    }
    const styles = await cssModel.getComputedStyle(node.id);
    const names = listOf(styles?.get(prefix === 'animation' ? 'animation-name' : 'transition-property'));
    const index =
      prefix === 'animation'
        ? names.lastIndexOf(this.name())
        : (await import('./transitionEntry.ts')).transitionEntry(names, this.name(), styles ?? new Map());
    if (index === -1) {
      // The style has changed since, and its times belong to others.
      return;
    }
    for (const [part, value] of Object.entries({duration, delay})) {
      const property = `${prefix}-${part}`;
      const known = listOf(styles?.get(property));
      const values = names.map((_, i) => (i === index ? `${value}ms` : known[i % known.length]));
      cssModel.setEffectivePropertyValueForNode(node.id, property, values.join(', '), part === 'delay');
    }
  }

  async #moveKeyframe(index: number, from: number, to: number): Promise<void> {
    const isWaiting = this.#moves.has(index);
    this.#moves.set(index, to);
    if (!isWaiting && !(await this.#edit(() => this.#writeKeyframe(index, from)))) {
      // Somebody else has moved it meanwhile.
      await this.#model.animationUpdated(this.#payload);
    }
  }

  /** False if the keyframe isn't there. */
  async #writeKeyframe(index: number, from: number): Promise<boolean> {
    const to = this.#moves.get(index) ?? from;
    this.#moves.delete(index);
    if (this.type() === 'CSSAnimation') {
      const node = await this.#source.node();
      return !!node && moveInStyleSheet(node, this.name(), from, to);
    }
    const animation = await this.remoteObjectPromise();
    await (animation && moveInAnimation(animation, index, to));
    return true;
  }

  /** Keeps the page from releasing the animation before its node, so that it can be played again after its end. */
  hold(): void {
    this.#held ??= this.#model.holder.hold(this.#source.backendNodeId());
  }

  letGo(): void {
    void this.#held?.then(held => held?.release());
    this.#held = null;
  }

  /**
   * Scripts may take the target from an animation. The browser crashes if such a one is resolved or retimed. They hardly do
   * so with those of styles, which may have ended before they could be held.
   */
  async #hasTarget(): Promise<boolean> {
    const isOfScript = this.type() === 'WebAnimation';
    return (await (await this.#held)?.haveTargets(isOfScript ? null : this.name())) ?? !isOfScript;
  }

  /** The page's `Animation` object. */
  async remoteObjectPromise(): Promise<RemoteObject | null> {
    return (await this.#hasTarget()) ? this.#model.resolveAnimation(this.id()) : null;
  }
}

const listOf = (value = '') => value.split(',').map(item => item.trim());
