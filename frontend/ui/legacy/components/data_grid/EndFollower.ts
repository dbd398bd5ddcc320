/** A smooth scroll is over after this time, in milliseconds, also in a busy page. */
const SCROLL_DURATION = 1000;

type State =
  /** The list scrolls to its end when it grows. */
  | 'following'
  /** It stays where it is until it is at its end again. */
  | 'away'
  /** The user has begun to scroll up, although the list may still be at its end. */
  | 'leaving'
  /** A chosen row keeps its place, also at the end, until the user scrolls there. */
  | 'held';

/** Knows whether a list that grows stays at its end, from where it was drawn and where the user has scrolled it. */
export class EndFollower {
  #state: State = 'following';
  #top = 0;
  #scrolledAt = -Infinity;
  /** The offsets at which the list has ended lately, the last one being the current end. */
  #ends = [{top: 0, until: Infinity}];

  get isFollowing(): boolean {
    return this.#state === 'following';
  }

  get isHeld(): boolean {
    return this.#state === 'held';
  }

  get isScrolling(): boolean {
    return performance.now() - this.#scrolledAt < SCROLL_DURATION / 4;
  }

  follow(): void {
    this.#state = 'following';
  }

  stop(): void {
    this.#state = 'away';
  }

  hold(): void {
    this.#state = 'held';
    this.#scrolledAt = -Infinity;
  }

  release(): void {
    if (this.isHeld) {
      this.#state = 'away';
    }
  }

  /** Call this before the user scrolls. Moving the list for new rows now would interrupt the scrolling. */
  willScroll(isUpwards: boolean): void {
    this.#scrolledAt = performance.now();
    if (isUpwards && this.#top > 0) {
      this.#state = 'leaving';
    } else if (this.#state === 'leaving') {
      this.#state = 'away';
    }
  }

  /** Takes the current offset. Returns whether the user has scrolled there. */
  scrolled(top: number): boolean {
    const distance = top - this.#top;
    // Browsers may round an offset that was set.
    if (Math.abs(distance) < 1) {
      return false;
    }
    // After the list has moved on to its new end, the rest of a smooth scroll may bring it back to the former one.
    const isDownwards = distance > 0 || (this.isFollowing && this.isScrolling);
    this.#top = top;
    this.#scrolledAt = performance.now();
    if (isDownwards && this.#state !== 'leaving' && this.#isAtEnd(top)) {
      this.#state = 'following';
    } else if (!this.isHeld || top <= 0) {
      // With the newest rows first, the list follows them at the top.
      this.#state = 'away';
    }
    return true;
  }

  /** The program has scrolled there. */
  moved(top: number): void {
    this.#top = top;
  }

  /** The list was drawn at this offset, and can be scrolled as far as `end`. */
  drawn(top: number, end: number): void {
    this.#top = top;
    const last = this.#ends.at(-1)!;
    if (last.top !== end) {
      last.until = performance.now() + SCROLL_DURATION;
      this.#ends = [...this.#ends.filter(({until}) => until > performance.now()), {top: end, until: Infinity}];
    }
    if (this.#state === 'away' || (this.#state === 'leaving' && (top < end - 1 || end <= 0))) {
      this.#state = top >= end - 1 ? 'following' : 'away';
    }
  }

  /** A smooth scroll may still arrive at an end that the list had before it grew. */
  #isAtEnd(top: number): boolean {
    const now = performance.now();
    return top >= this.#ends.at(-1)!.top - 1 || this.#ends.some(end => end.until > now && Math.abs(end.top - top) <= 1);
  }
}
