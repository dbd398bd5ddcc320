/*
 * Measures the area the widget occupies and sends it out in whole pixels as an `Update` event.
 * Resizes and zoom changes both go to `onResize`, which postpones the measuring to the next
 * animation frame, while a direct call of `update` measures at once. One shared instance is made
 * on the first request and replaced only on `forceNew`.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import styles from './inspectedPagePlaceholder.css?inline';

const UIStrings = {
  shownElsewhere: 'Look at the page in its own browser.',
} as const;
const str_ = i18n.registerUIStrings('panels/emulation/InspectedPagePlaceholder', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** In device-independent pixels. */
export interface PageBounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

let instance: InspectedPagePlaceholder | undefined;

/** Keeps the place free in which the embedder draws the inspected page, and announces where that is. */
export class InspectedPagePlaceholder extends eventMixin<{Update: PageBounds}, typeof Widget>(Widget) {
  #updateId?: number;

  private constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    if (InspectorFrontendHostInstance.isHostedMode()) {
      this.contentElement.textContent = i18nString(UIStrings.shownElsewhere);
    }
    ZoomManager.instance().addEventListener('ZoomChanged', () => this.onResize());
    this.restoreMinimumSize();
  }

  static instance({forceNew = false} = {}): InspectedPagePlaceholder {
    if (!instance || forceNew) {
      instance = new InspectedPagePlaceholder();
    }
    return instance;
  }

  override onResize(): void {
    const view = this.element.window();
    // Several resizes before the next frame lead to one measurement, because each call withdraws
    // the request before it.
    if (this.#updateId) {
      view.cancelAnimationFrame(this.#updateId);
    }
    this.#updateId = view.requestAnimationFrame(() => this.update());
  }

  restoreMinimumSize(): void {
    this.setMinimumSize(150, 150);
  }

  clearMinimumSize(): void {
    this.setMinimumSize(1, 1);
  }

  /**
   * The rectangles come in CSS pixels, hence the zoom factor. What lies outside the body is cut
   * off: with zoom 1.5, own edges at 200 and 1000 and a body ending at 900, x is 300 and the width
   * 1350 - 300 = 1050.
   */
  #dipPageRect(): PageBounds {
    const zoom = ZoomManager.instance().zoomFactor();
    const own = this.element.getBoundingClientRect();
    const body = this.element.ownerDocument.body.getBoundingClientRect();
    const x = Math.max(own.left, body.left) * zoom;
    const y = Math.max(own.top, body.top) * zoom;
    return {
      x,
      y,
      width: Math.min(own.right, body.right) * zoom - x,
      height: Math.min(own.bottom, body.bottom) * zoom - y,
    };
  }

  /** `force` makes an embedder apply the bounds even if it has them already. */
  update(force = false): void {
    this.#updateId = undefined;
    const {x, y, width, height} = this.#dipPageRect();
    // A hidden or fully clipped widget measures zero or less, which is raised to 1 here.
    const bounds = {
      x: Math.round(x),
      y: Math.round(y),
      width: Math.max(1, Math.round(width)),
      height: Math.max(1, Math.round(height)),
    };
    // Bounds one pixel shorter go first, so that the real ones after them count as a change.
    if (force) {
      this.dispatchEventToListeners('Update', {...bounds, height: bounds.height - 1});
    }
    this.dispatchEventToListeners('Update', bounds);
  }
}
