import type * as Protocol from '#core/protocol_client/protocol.ts';
import {isSame} from './moveKeyframe.ts';

/** Writes a keyframe's new offset to the page; both are fractions. */
export type KeyframeMover = (index: number, from: number, to: number) => void;

export class KeyframeStyle {
  readonly #move: (from: number, to: number) => void;
  #payload!: Protocol.Animation.KeyframeStyle;
  #offset = NaN;

  constructor(payload: Protocol.Animation.KeyframeStyle, move: (from: number, to: number) => void) {
    this.#move = move;
    this.setPayload(payload);
  }

  setPayload(payload: Protocol.Animation.KeyframeStyle): void {
    this.#payload = payload;
    const percent = parseFloat(payload.offset);
    // The page's offset is rounded. Adopting it after each step would add up the errors.
    if (!isSame(percent, this.#offset * 100)) {
      this.#offset = percent / 100;
    }
  }

  /** From 0 to 1. */
  offsetAsNumber(): number {
    return this.#offset;
  }

  /** Takes effect at once and is written to the page. */
  setOffset(offset: number): void {
    const from = this.#offset;
    this.#offset = offset;
    if (offset !== from) {
      this.#move(from, offset);
    }
  }

  /** The easing of the segment that starts here. */
  easing(): string {
    return this.#payload.easing;
  }
}

/** The keyframes of an animation, ordered by offset. */
export class KeyframesRule {
  readonly #move: KeyframeMover;
  #name?: string;
  #keyframes: KeyframeStyle[] = [];

  constructor(payload: Protocol.Animation.KeyframesRule, move: KeyframeMover) {
    this.#move = move;
    this.setPayload(payload);
  }

  setPayload({name, keyframes}: Protocol.Animation.KeyframesRule): void {
    this.#name = name;
    if (keyframes.length !== this.#keyframes.length) {
      this.#keyframes = keyframes.map(
        (keyframe, index) => new KeyframeStyle(keyframe, (from, to) => this.#move(index, from, to)),
      );
    } else {
      for (const [index, keyframe] of keyframes.entries()) {
        this.#keyframes[index].setPayload(keyframe);
      }
    }
  }

  name(): string | undefined {
    return this.#name;
  }

  keyframes(): KeyframeStyle[] {
    return this.#keyframes;
  }
}
