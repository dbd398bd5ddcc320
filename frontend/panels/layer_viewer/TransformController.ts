/*
 * Collects input from a toolbar, shortcuts, the wheel and drags, and turns it into one transform
 * held in public fields. Zooms pass through #zoom, drags and direction keys through #move, which
 * changes the offsets or the angles depending on the current mode. Each of these, like a reset,
 * writes the fields first and then sends TransformChanged without data, so listeners read the new
 * values from the controller. The limits come from the owner, which calls setScaleConstraints and
 * clampOffsets itself.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {installDragHandle} from '#ui/legacy/layout/Dragging.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  pan: 'Pan mode (X)',
  rotate: 'Rotate mode (V)',
  reset: 'Reset transform (0)',
} as const;
const str_ = i18n.registerUIStrings('panels/layer_viewer/TransformController', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const ZOOM_STEP = 1.1;
/**
 * This much wheel delta makes one zoom step: a deltaY of -53 zooms by 1.1, and 106 by 1.1 to the
 * power of -2, about 0.83.
 */
const WHEEL_DELTA_PER_STEP = 53;
const PAN_STEP = 6;
const ROTATE_STEP = 5;

type Mode = 'Pan' | 'Rotate';

const within = (value: number, min: number, max: number): number => Math.min(Math.max(value, min), max);

/** Turns drags, the wheel and keys on an element into a zoom, an offset in CSS pixels and two angles in degrees. */
export class TransformController extends ObjectWrapper<{TransformChanged: undefined}> {
  readonly toolbar = new Toolbar();
  scale = 1;
  offsetX = 0;
  offsetY = 0;
  rotateX = 0;
  rotateY = 0;
  readonly #element: HTMLElement;
  readonly #toggles = new Map<Mode, ToolbarToggle>();
  #mode: Mode = 'Pan';
  #minScale = 0;
  #maxScale = Infinity;

  constructor(element: HTMLElement, disableRotate = false) {
    super();
    this.#element = element;
    this.#listen();
    this.toolbar.classList.add('transform-control-panel');
    this.toolbar.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    const modes = [
      ['Pan', UIStrings.pan, '3d-pan'],
      ['Rotate', UIStrings.rotate, '3d-rotate'],
    ] as const;
    for (const [mode, title, icon] of disableRotate ? [] : modes) {
      const toggle = new ToolbarToggle(i18nString(title), icon, undefined, `layers.${icon}`, false);
      toggle.addEventListener('Click', () => this.setMode(mode));
      this.#toggles.set(mode, toggle);
      this.toolbar.appendToolbarItem(toggle);
    }
    const reset = new ToolbarButton(i18nString(UIStrings.reset), '3d-center', undefined, 'layers.3d-center');
    reset.addEventListener('Click', () => this.resetAndNotify());
    this.toolbar.appendToolbarItem(reset);
    // Runs after the loop because it marks the matching toggle in #toggles, which would still be
    // empty earlier.
    this.setMode('Pan');
  }

  #listen(): void {
    const element = this.#element;
    const handler = (action: () => void) => async () => {
      action();
      return true;
    };
    // The centre is measured when the key is pressed, not when the shortcut is registered, so it
    // stays right after the element is resized.
    const zoomAtCenter = (factor: number) =>
      handler(() => this.#zoom(factor, element.clientWidth / 2, element.clientHeight / 2));
    ShortcutRegistry.instance().addShortcutListener(element, {
      'layers.reset-view': handler(() => this.resetAndNotify()),
      'layers.pan-mode': handler(() => this.setMode('Pan')),
      'layers.rotate-mode': handler(() => this.setMode('Rotate')),
      'layers.zoom-in': zoomAtCenter(ZOOM_STEP),
      'layers.zoom-out': zoomAtCenter(1 / ZOOM_STEP),
      'layers.up': handler(() => this.#step(0, -1)),
      'layers.down': handler(() => this.#step(0, 1)),
      'layers.left': handler(() => this.#step(-1, 0)),
      'layers.right': handler(() => this.#step(1, 0)),
    });
    element.addEventListener('wheel', ({deltaY, clientX, clientY}) => {
      const {left, top} = element.getBoundingClientRect();
      this.#zoom(ZOOM_STEP ** (-deltaY / WHEEL_DELTA_PER_STEP), clientX - left, clientY - top);
    });
    // The pointer position at the previous event: #move adds to the transform, so a drag event
    // must pass just the distance since the one before.
    let last = {x: 0, y: 0};
    const onStart = ({clientX: x, clientY: y}: MouseEvent): boolean => {
      element.focus();
      last = {x, y};
      return true;
    };
    const onDrag = ({clientX: x, clientY: y}: MouseEvent): void => {
      const [dx, dy] = [x - last.x, y - last.y];
      last = {x, y};
      // Dragging across the whole element turns by 180 degrees. In an element 400 pixels high,
      // moving down by 100 gives -45 degrees around X; in Pan mode #move uses the plain pixels
      // instead.
      this.#move(dx, dy, (-dy / element.clientHeight) * 180, (dx / element.clientWidth) * 180);
    };
    installDragHandle(element, onStart, onDrag, null, 'move', null);
  }

  setMode(mode: Mode): void {
    this.#mode = mode;
    for (const [own, toggle] of this.#toggles) {
      toggle.setToggled(own === mode);
    }
  }

  /** Like `clampOffsets` it sends no event: owners call it while they draw. */
  setScaleConstraints(min: number, max: number): void {
    this.#minScale = min;
    this.#maxScale = max;
    this.scale = within(this.scale, min, max);
  }

  /**
   * The limits aren't stored, so a later move can pass them until the owner calls this again.
   */
  clampOffsets(minX: number, maxX: number, minY: number, maxY: number): void {
    this.offsetX = within(this.offsetX, minX, maxX);
    this.offsetY = within(this.offsetY, minY, maxY);
  }

  resetAndNotify(): void {
    this.scale = 1;
    this.offsetX = this.offsetY = this.rotateX = this.rotateY = 0;
    this.dispatchEventToListeners('TransformChanged');
    // A click on the toolbar button can take the focus away, and the shortcuts are bound to this
    // element.
    this.#element.focus();
  }

  /** The point stays where it is. */
  #zoom(factor: number, x: number, y: number): void {
    // The factor that is left after clamping also drives the offsets; with the raw factor the
    // picture would slide on at a limit. With scale 1, factor 1.1, x 100 and offsetX 0, offsetX
    // becomes -10, and the content at 100 is drawn at 100 * 1.1 - 10 = 100 again.
    const applied = within(this.scale * factor, this.#minScale, this.#maxScale) / this.scale;
    this.scale *= applied;
    this.offsetX -= (x - this.offsetX) * (applied - 1);
    this.offsetY -= (y - this.offsetY) * (applied - 1);
    this.dispatchEventToListeners('TransformChanged');
  }

  #step(x: number, y: number): void {
    this.#move(x * PAN_STEP, y * PAN_STEP, y * ROTATE_STEP, x * ROTATE_STEP);
  }

  #move(x: number, y: number, aroundX: number, aroundY: number): void {
    if (this.#mode === 'Pan') {
      this.offsetX += x;
      this.offsetY += y;
    } else {
      this.rotateX += aroundX;
      this.rotateY += aroundY;
    }
    this.dispatchEventToListeners('TransformChanged');
  }
}
