/*
 * Draws the emulated screen from the state of `DeviceModeModel` and turns drags, ruler callbacks
 * and preset clicks into calls on that model. Control runs in a loop: the model fires 'Updated',
 * `updateUI` places the elements, and `#contentAreaResized` reports the room that is left back to
 * the model. `#drawn` and `#places` remember what the last pass applied, so that later passes can
 * skip unchanged parts. The model counts in device-independent pixels and the styles in CSS
 * pixels, so sizes are converted by the zoom factor whenever they cross between the two.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DeviceModeModel} from '#models/emulation/DeviceModeModel.ts';
import {type Dimensions, MaxDeviceSize, MinDeviceSize, type Rect} from '#models/emulation/geometry.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {type ResizerEvents, ResizerWidget} from '#ui/legacy/layout/ResizerWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {DeviceModeToolbar} from './DeviceModeToolbar.ts';
import styles from './deviceModeView.css?inline';
import {MediaQueryInspector} from './MediaQueryInspector.ts';
import {Ruler} from './Ruler.ts';

const UIStrings = {
  doubleclickForFullHeight: 'Double-click for full height',
  mobileS: 'Mobile S',
  mobileM: 'Mobile M',
  mobileL: 'Mobile L',
  tablet: 'Tablet',
  laptop: 'Laptop',
  laptopL: 'Laptop L',
} as const;
const str_ = i18n.registerUIStrings('panels/emulation/DeviceModeView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** How much a drag adds to width and height. The screen stays centred, so both of its sides move. */
const HANDLES = [
  ['bottom-right', 2, 1, 'nwse-resize'],
  ['bottom-left', -2, 1, 'nesw-resize'],
  ['right', 2, 0, 'ew-resize'],
  ['left', -2, 0, 'ew-resize'],
  ['bottom', 0, 1, 'ns-resize'],
] as const;

/**
 * Device-independent pixels per CSS pixel. It is read anew on each use because the zoom can change
 * while the view is open: at 1.5, 100 CSS pixels are 150 for the model.
 */
const zoomFactor = () => ZoomManager.instance().zoomFactor();

/** The emulated screen with its toolbar, handles, rulers and bars. The view's children are drawn in the page's place. */
export class DeviceModeView extends VBox {
  readonly #model = DeviceModeModel.instance();
  readonly #showMediaInspectorSetting = moduleSetting<boolean>('show-media-query-inspector');
  readonly #showRulersSetting = moduleSetting<boolean>('emulation.show-rulers');
  readonly #toolbar = new DeviceModeToolbar(this.#model, this.#showMediaInspectorSetting, this.#showRulersSetting);
  readonly #mediaInspector = new MediaQueryInspector(
    () => this.#model.appliedDeviceSize().width,
    width => this.#model.setWidth(width),
    new Throttler(0),
  );
  readonly #rulers = [
    new Ruler(true, width => this.#model.setWidthAndScaleToFit(width)),
    new Ruler(false, height => this.#model.setHeightAndScaleToFit(height)),
  ];
  /**
   * Unscaled width of each preset bar, from which `updateUI` derives the styled width whenever the
   * scale changes.
   */
  readonly #presetWidths = new Map<HTMLElement, number>();
  readonly #handles = new Map<string, HTMLElement>();
  readonly #contentClip: HTMLElement;
  readonly #mediaContainer: HTMLElement;
  readonly #contentArea: HTMLElement;
  readonly #outlineImage: HTMLImageElement;
  readonly #screenArea: HTMLElement;
  readonly #screenImage: HTMLImageElement;
  readonly #pageArea: HTMLElement;
  /** Where each element was put last, in CSS pixels. */
  readonly #places = new Map<HTMLElement, Rect>();
  /**
   * What the last `updateUI` pass applied. The fields start out undefined, which equals no boolean
   * or number, so the first pass applies each of them.
   */
  readonly #drawn: {resizable?: boolean; mediaBars?: boolean; rulers?: boolean; scale?: number} = {};
  /**
   * In CSS pixels, and zero until `wasShown` measures the handles, since elements have no size
   * before they are laid out.
   */
  #handleSize: Dimensions = {width: 0, height: 0};
  /**
   * Null outside a drag. `start` is the screen size as drawn, with the scale included; `slowFrom`
   * is where the pointer was when Shift was first seen held.
   */
  #drag: {start: Dimensions; slowFrom?: {x: number; y: number}} | null = null;

  constructor() {
    super(true);
    this.setMinimumSize(150, 150);
    this.registerRequiredCSS(styles);
    this.element.classList.add('device-mode-view');
    this.contentElement.append(this.#toolbar.element());
    this.#contentClip = this.contentElement.createChild('div', 'device-mode-content-clip vbox');
    this.#populatePresetsContainer(this.#contentClip.createChild('div', 'device-mode-presets-container'));
    this.#mediaContainer = this.#contentClip.createChild('div', 'device-mode-media-container');
    this.#contentArea = this.#contentClip.createChild('div', 'device-mode-content-area');
    this.#outlineImage = createImage(this.#contentArea, 'device-mode-outline-image');
    this.#screenArea = this.#contentArea.createChild('div', 'device-mode-screen-area');
    this.#screenImage = createImage(this.#screenArea, 'device-mode-screen-image');
    for (const handle of HANDLES) {
      this.#createResizer(handle);
    }
    this.#pageArea = this.#screenArea.createChild('div', 'device-mode-page-area');
    // Children of `this.element` appear here through the shadow root. `DeviceModeWrapper` relies
    // on this when it shows the page placeholder in the view's element.
    this.#pageArea.createChild('slot');

    this.#model.addEventListener('Updated', () => this.updateUI());
    this.#showMediaInspectorSetting.addChangeListener(() => this.updateUI());
    this.#showRulersSetting.addChangeListener(() => this.updateUI());
    // A new zoom changes both the conversion to the model's units and possibly the size of the
    // handles, so the handles are measured before the room is reported. A hidden view can skip
    // this because `wasShown` measures again.
    ZoomManager.instance().addEventListener('ZoomChanged', () => {
      if (this.isShowing()) {
        this.#measureHandles();
        this.#contentAreaResized();
      }
    });
  }

  #populatePresetsContainer(container: HTMLElement): void {
    container.setAttribute('jslog', `${VisualLogging.responsivePresets()}`);
    const inner = container.createChild('div', 'device-mode-presets-container-inner');
    // Widest first, so that narrower bars lie on top.
    const presets = [
      [2560, '4K'],
      [1440, i18nString(UIStrings.laptopL)],
      [1024, i18nString(UIStrings.laptop)],
      [768, i18nString(UIStrings.tablet)],
      [425, i18nString(UIStrings.mobileL)],
      [375, i18nString(UIStrings.mobileM)],
      [320, i18nString(UIStrings.mobileS)],
    ] as const;
    for (const [width, label] of presets) {
      const bar = inner.createChild('div', 'device-mode-preset-bar-outer').createChild('div', 'device-mode-preset-bar');
      bar.createChild('span').textContent = `${label} – ${width}px`;
      bar.setAttribute('jslog', `${VisualLogging.action(`device-mode-preset-${width}px`).track({click: true})}`);
      bar.addEventListener('click', event => {
        // The type is switched first, so that the width is applied to the responsive screen and
        // not to a device that was selected before.
        this.#model.emulate('Responsive', null, null);
        this.#model.setWidthAndScaleToFit(width);
        event.consume();
      });
      this.#presetWidths.set(bar, width);
    }
  }

  #createResizer([name, widthFactor, heightFactor, cursor]: (typeof HANDLES)[number]): void {
    const element = this.#screenArea.createChild('div', `device-mode-resizer device-mode-${name}-resizer`);
    element.createChild('div');
    element.setAttribute('jslog', `${VisualLogging.slider('device-mode-resizer').track({drag: true})}`);
    this.#handles.set(name, element);
    if (name === 'bottom') {
      // Zero asks the model for full height. It goes straight to the model and so bypasses the
      // `MinDeviceSize` check, which covers drags only.
      element.addEventListener('dblclick', () => this.#model.setHeight(0));
      Tooltip.install(element, i18nString(UIStrings.doubleclickForFullHeight));
    }
    const resizer = new ResizerWidget();
    resizer.addElement(element);
    resizer.setCursor(cursor);
    resizer.addEventListener('ResizeStart', () => {
      // Each update is computed from this starting size and not from the previous update, so
      // rounding errors don't add up during a drag.
      this.#drag = {start: this.#model.screenRect()};
    });
    resizer.addEventListener('ResizeUpdateXY', ({data}) => this.#onResizeUpdate(data, widthFactor, heightFactor));
    resizer.addEventListener('ResizeEnd', () => {
      this.#drag = null;
      userMetrics.actionTaken(Action.ResizedViewInResponsiveMode);
    });
  }

  #onResizeUpdate(
    {startX, currentX, startY, currentY, shiftKey}: ResizerEvents['ResizeUpdateXY'],
    widthFactor: number,
    heightFactor: number,
  ): void {
    const drag = this.#drag;
    if (!drag) {
      return;
    }
    // While Shift is held, movement beyond `slowFrom` counts a tenth. With a start at 100, Shift
    // pressed at 150 and the pointer now at 200, the offset is 50 + 50 / 10 = 55. Releasing Shift
    // clears the point, and the offset is the full 100 again.
    drag.slowFrom = shiftKey ? (drag.slowFrom ?? {x: currentX, y: currentY}) : undefined;
    const {x, y} = drag.slowFrom ?? {x: currentX, y: currentY};
    const resize = (start: number, offset: number, factor: number, apply: (size: number) => void) => {
      // The pointer offset is converted to the model's units and added to the drawn size, then the
      // scale is divided out to get the device size. At zoom 1 and scale 0.5, dragging the right
      // handle 30 pixels from a width of 400 gives (400 + 30 * 2) / 0.5 = 920.
      const size = Math.round((start + offset * zoomFactor() * factor) / this.#model.scale());
      // A factor of 0 leaves that dimension alone. Sizes out of range are dropped, not clamped, so
      // the last accepted size stays.
      if (factor && size >= MinDeviceSize && size <= MaxDeviceSize) {
        apply(size);
      }
    };
    resize(drag.start.width, x - startX + (currentX - x) / 10, widthFactor, width => this.#model.setWidth(width));
    resize(drag.start.height, y - startY + (currentY - y) / 10, heightFactor, height => this.#model.setHeight(height));
  }

  /** Tells whether the element has moved. */
  #place(element: HTMLElement, rect: Rect | null): boolean {
    const place = rect?.scale(1 / zoomFactor());
    // A missing rectangle leaves the element where it was and counts as not moved.
    if (!place || place.isEqual(this.#places.get(element))) {
      return false;
    }
    this.#places.set(element, place);
    for (const side of ['left', 'top', 'width', 'height'] as const) {
      element.style[side] = `${place[side]}px`;
    }
    return true;
  }

  /**
   * Brings the elements in line with the model and the two settings. Nothing is drawn or
   * remembered while the view is hidden.
   */
  updateUI(): void {
    if (!this.isShowing()) {
      return;
    }
    const model = this.#model;
    const isEmulating = model.type() !== 'None';
    // The copy must be taken first, because `Object.assign` overwrites `#drawn` in place. As
    // `#drawn` is then already current, an update triggered from within this pass doesn't repeat
    // the same toggles.
    const before = {...this.#drawn};
    const {resizable, mediaBars, rulers, scale} = Object.assign(this.#drawn, {
      resizable: model.type() === 'Responsive',
      mediaBars: isEmulating && this.#showMediaInspectorSetting.get(),
      rulers: isEmulating && this.#showRulersSetting.get(),
      scale: model.scale(),
    });
    // Each result is stored before the conditions below combine them; calling `#place` inside an
    // `||` chain would skip the later elements once one has moved.
    const screenMoved = this.#place(this.#screenArea, model.screenRect());
    const pageMoved = this.#place(this.#pageArea, model.visiblePageRect());
    const outlineMoved = this.#place(this.#outlineImage, model.outlineRect());
    this.#contentClip.classList.toggle('device-mode-outline-visible', Boolean(model.outlineImage()));

    if (resizable !== before.resizable) {
      for (const handle of this.#handles.values()) {
        handle.classList.toggle('hidden', !resizable);
      }
    }
    if (mediaBars !== before.mediaBars) {
      if (mediaBars) {
        this.#mediaInspector.show(this.#mediaContainer);
      } else {
        this.#mediaInspector.detach();
      }
    }
    if (rulers !== before.rulers) {
      this.#contentClip.classList.toggle('device-mode-rulers-visible', rulers);
      for (const ruler of this.#rulers) {
        if (rulers) {
          ruler.show(this.#contentArea);
        } else {
          ruler.detach();
        }
      }
    }
    const wasScaled = scale !== before.scale;
    if (wasScaled) {
      // The bars follow the scale of the screen: at 0.5 the 768 bar is 384px wide.
      for (const [bar, width] of this.#presetWidths) {
        bar.style.width = `${width * scale}px`;
      }
    }
    this.#toolbar.update();
    loadImage(this.#screenImage, model.screenImage());
    loadImage(this.#outlineImage, model.outlineImage());
    this.#mediaInspector.setAxisTransform(scale);

    // Media bars and rulers take their space from the content area, so toggling either changes
    // what is available to the screen.
    const roomChanged = mediaBars !== before.mediaBars || rulers !== before.rulers;
    if (screenMoved || pageMoved || outlineMoved || wasScaled || roomChanged) {
      this.doResize();
    }
    if (screenMoved || wasScaled) {
      for (const ruler of this.#rulers) {
        // Copies the styles that `#place` wrote above, which keeps the rulers aligned with the
        // screen's corner without another conversion.
        ruler.element.style.left = this.#screenArea.style.left;
        ruler.element.style.top = this.#screenArea.style.top;
        ruler.render(scale);
      }
    }
    if (roomChanged) {
      this.#contentAreaResized();
    }
  }

  /** Without emulation the screen is as large as the element. */
  setNonEmulatedAvailableSize(element: Element): void {
    if (this.#model.type() === 'None') {
      const {width, height} = element.getBoundingClientRect();
      this.#model.setAvailableSize(dipSize(width, height), dipSize(width, height));
    }
  }

  /**
   * Reports the whole area and the part that leaves space for the handles: one on each side, but
   * only one at the bottom. An area of 1000 by 700 with handles 20 thick gives 960 by 680 at zoom
   * 1.
   */
  #contentAreaResized(): void {
    const {width, height} = this.#contentArea.getBoundingClientRect();
    this.#model.setAvailableSize(
      dipSize(width, height),
      dipSize(width - 2 * this.#handleSize.width, height - this.#handleSize.height),
    );
  }

  #measureHandles(): void {
    const measure = (name: string, length: 'offsetWidth' | 'offsetHeight') => {
      const handle = this.#handles.get(name)!;
      const wasHidden = handle.classList.contains('hidden');
      // A hidden handle would measure as zero, so the class is lifted for the reading and then put
      // back as it was.
      handle.classList.remove('hidden');
      const result = handle[length];
      handle.classList.toggle('hidden', wasHidden);
      return result;
    };
    this.#handleSize = {width: measure('right', 'offsetWidth'), height: measure('bottom', 'offsetHeight')};
  }

  exitHingeMode(): void {
    this.#model.exitHingeMode();
  }

  override onResize(): void {
    // A hidden element measures zero, which would reach the model as a size of 1 by 1.
    if (this.isShowing()) {
      this.#contentAreaResized();
    }
  }

  override wasShown(): void {
    super.wasShown();
    this.#measureHandles();
    this.#toolbar.restore();
  }

  override willHide(): void {
    // Emulation ends with the view, so detaching it is enough to give the page its normal size
    // back.
    this.#model.emulate('None', null, null);
    super.willHide();
  }
}

/**
 * Converts CSS pixels to the model's units. The lower bound of 1 matters when the handles are
 * wider than the area: 30 - 2 * 20 would otherwise be negative.
 */
function dipSize(width: number, height: number): Dimensions {
  return {width: Math.max(width * zoomFactor(), 1), height: Math.max(height * zoomFactor(), 1)};
}

/** The image is hidden while it has no picture. */
function createImage(parent: HTMLElement, className: string): HTMLImageElement {
  const image = parent.createChild('img', `${className} hidden`) as HTMLImageElement;
  image.alt = '';
  image.addEventListener('load', () => image.classList.remove('hidden'));
  image.addEventListener('error', () => image.classList.add('hidden'));
  return image;
}

function loadImage(image: HTMLImageElement, srcset: string): void {
  // Runs on each update, so an unchanged source is left alone to avoid loading it again. An empty
  // source is hidden at once, without waiting for an image event.
  if (image.srcset !== srcset) {
    image.srcset = srcset;
    if (!srcset) {
      image.classList.add('hidden');
    }
  }
}
