import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {type KeyframeMover, KeyframesRule} from './KeyframesRule.ts';

/** What an animation does, to which node and how long. */
export class AnimationEffect {
  readonly #target: Target;
  readonly #moveKeyframe: KeyframeMover;
  #payload!: Protocol.Animation.AnimationEffect;
  #keyframesRule: KeyframesRule | null = null;
  #deferredNode?: DeferredDOMNode;
  /** Undefined until it has been asked for. */
  #node?: DOMNode | null;
  /** In milliseconds, or in percent of a scroll timeline. An edit shows before the page confirms it. */
  duration = 0;
  delay = 0;

  constructor(target: Target, payload: Protocol.Animation.AnimationEffect, moveKeyframe: KeyframeMover) {
    this.#target = target;
    this.#moveKeyframe = moveKeyframe;
    this.setPayload(payload);
  }

  setPayload(payload: Protocol.Animation.AnimationEffect): void {
    this.#payload = payload;
    this.duration = payload.duration;
    this.delay = payload.delay;
    const {keyframesRule} = payload;
    if (keyframesRule && this.#keyframesRule) {
      this.#keyframesRule.setPayload(keyframesRule);
    } else if (keyframesRule) {
      this.#keyframesRule = new KeyframesRule(keyframesRule, this.#moveKeyframe);
    }
  }

  endDelay(): number {
    return this.#payload.endDelay;
  }

  /** 0 for an effect without any duration. */
  iterations(): number {
    return this.delay || this.endDelay() || this.duration ? this.#payload.iterations || Infinity : 0;
  }

  direction(): string {
    return this.#payload.direction;
  }

  fill(): string {
    return this.#payload.fill;
  }

  easing(): string {
    return this.#payload.easing;
  }

  keyframesRule(): KeyframesRule | null {
    return this.#keyframesRule;
  }

  backendNodeId(): Protocol.DOM.BackendNodeId {
    return this.#payload.backendNodeId as Protocol.DOM.BackendNodeId;
  }

  deferredNode(): DeferredDOMNode {
    return new DeferredDOMNode(this.#target, this.backendNodeId());
  }

  async node(): Promise<DOMNode | null> {
    this.#deferredNode ??= this.deferredNode();
    this.#node = await this.#deferredNode.resolvePromise();
    return this.#node;
  }

  /** False as long as nobody has asked for the node. */
  isNodeRemoved(): boolean {
    return this.#node !== undefined && !this.#node?.isRegistered();
  }
}
