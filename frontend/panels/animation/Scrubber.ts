/** The line that moves over the timeline while a group plays. */
export class Scrubber {
  readonly element: HTMLElement;
  #player: Animation | null = null;

  constructor(element: HTMLElement) {
    this.element = element;
  }

  /** Null when nothing plays, and for scroll-driven animations. */
  player(): Animation | null {
    return this.#player;
  }

  play(time: number, duration: number, width: number, rate: number, onFinish: () => void): void {
    this.cancel();
    this.#player = this.element.animate([{transform: 'translateX(0px)'}, {transform: `translateX(${width}px)`}], {
      duration,
      fill: 'forwards',
    });
    this.#player.playbackRate = rate;
    this.#player.onfinish = onFinish;
    this.#player.currentTime = time;
  }

  cancel(): void {
    this.#player?.cancel();
    this.#player = null;
  }

  moveTo(x: number): void {
    this.element.style.transform = `translateX(${x}px)`;
  }
}
