/*
 * Fits an image into the view, applies the user's pan and zoom, and shades what lies outside the
 * mask. The layout is all done in onResize, which runs on a resize, when an image has loaded and
 * when the controller reports a change. The methods showImage and setMask only store their input,
 * and it takes effect in the next layout.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {TransformController} from '#panels/layer_viewer/TransformController.ts';
import {boundsForTransformedPoints} from '#ui/legacy/dom/Geometry.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import styles from './timelinePaintImageView.css?inline';

/**
 * A share of the view's size. It sets the free space around a fitted image and how much of the
 * view panning must respect.
 */
const MARGIN = 0.1;

/** An image that can be panned and zoomed, with all but one rectangle of it shaded. */
export class TimelinePaintImageView extends VBox {
  readonly #container: HTMLElement;
  readonly #image: HTMLImageElement;
  readonly #mask: HTMLElement;
  readonly #controller: TransformController;
  #maskRect: Protocol.DOM.Rect | null = null;

  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('paint-profiler-image-view');
    this.contentElement.tabIndex = 0;
    this.#container = this.contentElement.createChild('div', 'paint-profiler-image-container');
    this.#image = this.#container.createChild('img');
    this.#image.alt = '';
    this.#mask = this.#container.createChild('div');
    this.#controller = new TransformController(this.contentElement, true);
    this.#controller.addEventListener('TransformChanged', () => this.onResize());
    this.#image.addEventListener('load', () => this.onResize());
  }

  showImage(url?: string): void {
    this.#container.hidden = !url;
    if (url) {
      this.#image.src = url;
    }
  }

  /**
   * The border widths are not touched here. Calling this before showImage lets the load of the
   * image lay out the mask.
   */
  setMask(rect: Protocol.DOM.Rect | null): void {
    this.#maskRect = rect;
    this.#mask.hidden = !rect;
  }

  override onResize(): void {
    const {naturalWidth: width, naturalHeight: height} = this.#image;
    const {clientWidth, clientHeight} = this.contentElement;
    const fit = (1 - MARGIN) * Math.min(clientWidth / width, clientHeight / height);
    // Before an image has loaded its size is 0, which makes fit Infinity or NaN. In a view without
    // size it is 0. There is nothing to lay out in these cases.
    if (!fit || fit === Infinity) {
      return;
    }
    const rect = this.#maskRect;
    if (rect) {
      // The shade is the mask's border, in the CSS order top, right, bottom, left. In an image of
      // 200 × 100, a rectangle of 50 × 30 at (20, 10) gives 10, 130, 60 and 20.
      const sides = [rect.y, width - rect.x - rect.width, height - rect.y - rect.height, rect.x];
      this.#mask.style.borderWidth = sides.map(side => `${Math.max(side, 0)}px`).join(' ');
    }
    const controller = this.#controller;
    // The controller's scale is multiplied by fit, so this upper limit means ten CSS pixels per
    // image pixel. A 1000 × 500 image in a 500 × 500 view has a fit of 0.9 × 0.5 = 0.45 and a
    // limit of about 22.
    controller.setScaleConstraints(0.5, 10 / fit);
    // Points pass through these steps from last to first: the image is centred on the origin,
    // fitted, moved to the middle of the view and then zoomed.
    const matrix = new DOMMatrix()
      .scale(controller.scale)
      .translate(clientWidth / 2, clientHeight / 2)
      .scale(fit)
      .translate(-width / 2, -height / 2);
    const {minX, maxX, minY, maxY} = boundsForTransformedPoints(matrix, [0, 0, 0, width, height, 0]);
    // The right edge of the image can't go left of 10% of the view, nor the left edge right of
    // 90%, and likewise vertically. The offsets are read after this, so the transform uses the
    // limited values.
    controller.clampOffsets(
      MARGIN * clientWidth - maxX,
      (1 - MARGIN) * clientWidth - minX,
      MARGIN * clientHeight - maxY,
      (1 - MARGIN) * clientHeight - minY,
    );
    this.#container.style.transform = `translate(${controller.offsetX}px, ${controller.offsetY}px) ${matrix}`;
  }
}
