/*
 * Plays images as an endless film by hiding all but one. Once shown, changeFrame books its own
 * next call, until willHide cancels it. Hiding the widget ends a pause but keeps the position, so
 * the film goes on from there.
 */
import {VBox} from '#ui/legacy/widget/Widget.ts';
import styles from './animationScreenshotPopover.css?inline';

/** In animation frames. */
const PAUSE_AT_END = 50;

/** What the page looked like while a group played, as a film that starts again and again. */
export class AnimationScreenshotPopover extends VBox {
  readonly #frames: readonly HTMLImageElement[];
  readonly #progressBar: HTMLElement;
  /**
   * Keeps growing; the remainder by the number of images gives the position.
   */
  #currentFrame = 0;
  #isEvenFrame = false;
  #pause = 0;
  #request = 0;

  constructor(images: readonly HTMLImageElement[]) {
    console.assert(images.length > 0, 'A film needs an image');
    super(true);
    this.registerRequiredCSS(styles);
    this.#frames = images;
    for (const image of images) {
      image.hidden = image !== images[0];
      this.contentElement.append(image);
    }
    this.#progressBar = this.contentElement.createChild('div', 'animation-progress');
  }

  override wasShown(): void {
    this.#request = requestAnimationFrame(() => this.changeFrame());
  }

  override willHide(): void {
    cancelAnimationFrame(this.#request);
    this.#pause = 0;
  }

  /** The film advances with every second frame. */
  changeFrame(): void {
    // Booked before the early returns below, because the loop would otherwise end at the first
    // pause or skipped frame.
    this.#request = requestAnimationFrame(() => this.changeFrame());
    if (this.#pause) {
      this.#pause--;
      return;
    }
    this.#isEvenFrame = !this.#isEvenFrame;
    if (!this.#isEvenFrame) {
      return;
    }
    const count = this.#frames.length;
    this.#frames[this.#currentFrame % count].hidden = true;
    const position = ++this.#currentFrame % count;
    this.#frames[position].hidden = false;
    // The last image stays for the pause before the film starts over. A single image is first and
    // last at once.
    if (position === count - 1) {
      this.#pause = PAUSE_AT_END;
    }
    // With four images the bar stands at 50% for the second and at 100% for the last.
    this.#progressBar.style.width = `${((position + 1) / count) * 100}%`;
  }
}
