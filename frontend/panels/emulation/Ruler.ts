/*
 * Draws tick marks and size labels for emulated pixels along a horizontal or vertical edge. Both
 * `render` and a resize lead through the throttler to `#update`, which reads the scale, zoom and
 * length of that moment and adds or removes markers to fit. A click on a label hands its size to
 * the callback.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

/** Emulated pixels from one marker to the next. */
const SLOT = 5;

/** A scale of emulated pixels along the screen. A click on a label chooses that size. */
export class Ruler extends VBox {
  readonly #horizontal: boolean;
  readonly #apply: (size: number) => void;
  readonly #markers: HTMLElement;
  readonly #throttler = new Throttler(0);
  #scale = 1;
  #rendered = {scale: 0, zoom: 0};

  constructor(horizontal: boolean, apply: (size: number) => void) {
    super();
    this.#horizontal = horizontal;
    this.#apply = apply;
    this.element.classList.add('device-mode-ruler', horizontal ? 'device-mode-ruler-top' : 'device-mode-ruler-left');
    this.element.setAttribute('jslog', `${VisualLogging.deviceModeRuler().track({click: true})}`);
    this.#markers = this.element
      .createChild('div', 'device-mode-ruler-content')
      .createChild('div', 'device-mode-ruler-inner');
  }

  render(scale: number): void {
    this.#scale = scale;
    this.onResize();
  }

  override onResize(): void {
    void this.#throttler.schedule(async () => this.#update());
  }

  #update(): void {
    const scale = this.#scale;
    const zoom = ZoomManager.instance().zoomFactor();
    // Existing markers are placed for one scale and zoom, so a change of either discards them all.
    if (scale !== this.#rendered.scale || zoom !== this.#rendered.zoom) {
      this.#markers.replaceChildren();
      this.#rendered = {scale, zoom};
    }
    const length = this.#horizontal ? this.#markers.offsetWidth : this.#markers.offsetHeight;
    const slots = Math.ceil((length * zoom) / scale / SLOT);
    // The smaller the scale, the fewer markers: 0.5 lies below two thresholds, so every 4th slot
    // gets one. A length of 1000 at zoom 1 then gives 1000 / 0.5 / 5 = 400 slots and 100 markers.
    const step = 2 ** [0.8, 0.6, 0.4, 0.2, 0.1].filter(threshold => scale < threshold).length;
    const count = Math.ceil(slots / step);
    // The step depends on the scale alone, so after a mere resize the markers already there stay
    // right and only the end is trimmed or extended.
    for (let index = this.#markers.childElementCount; index > count; index--) {
      this.#markers.lastElementChild?.remove();
    }
    for (let index = this.#markers.childElementCount; index < count; index++) {
      this.#addMarker(index * step, scale / zoom);
    }
  }

  #addMarker(slot: number, scale: number): void {
    const size = slot * SLOT;
    const marker = this.#markers.createChild('div', 'device-mode-ruler-marker');
    marker.style[this.#horizontal ? 'left' : 'top'] = `${size * scale}px`;
    if (slot % 5 === 0) {
      marker.classList.add(slot % 10 ? 'device-mode-ruler-marker-medium' : 'device-mode-ruler-marker-large');
    }
    // Labels stand 100 emulated pixels apart, without one at 0. With a step of 8 only slots 40, 80
    // and so on qualify, which makes it 200.
    if (slot && slot % 20 === 0) {
      const label = marker.createChild('div', 'device-mode-ruler-text');
      label.textContent = String(size);
      label.addEventListener('click', () => this.#apply(size));
    }
  }
}
