/*
 * Draws a layer tree as stacked rectangles on a WebGL canvas and turns pointer input into hovers,
 * selections and profiler requests. Changes of tree, selection, settings, theme, size, textures or
 * transform end in `update`; `performUpdate` then rebuilds `#rectangles`, computes `#projection`
 * with their help and paints. `#pick` looks up the pointer in the same two fields, so it answers
 * for the last drawn scene. Hovers and clicks go to the host first, and the view changes its marks
 * when the host calls it back. An image from the paint profiler can take the place of the paints.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {Layer, LayerTreeBase} from '#core/sdk/layers/LayerTreeBase.ts';
import type {SnapshotWithRect} from '#core/sdk/layers/PaintProfiler.ts';
import {loadImage} from '#ui/legacy/controls/UIUtils.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {boundsForTransformedPoints} from '#ui/legacy/dom/Geometry.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type Color, LayerRenderer, WHITE} from './LayerRenderer.ts';
import {LayerTextureManager} from './LayerTextureManager.ts';
import {
  isSameSelection,
  type LayerView,
  type LayerViewHost,
  type PaintProfilerEvents,
  type Selection,
} from './LayerViewHost.ts';
import styles from './layerViewer.css?inline';
import {pickRectangle, type Rectangle, verticesOnLayer} from './rectangles.ts';
import {TransformController} from './TransformController.ts';

const UIStrings = {
  view: '3D Layers View',
  paints: 'Paints',
  slowScrollRects: 'Slow scroll rects',
  noLayers: 'No layers detected yet',
  explanation: 'On this page you will be able to view and inspect document layers.',
  cantDisplay: "Can't display layers",
  webglDisabled: 'WebGL support is disabled in your browser.',
  checkS: 'Check {PH1} for possible reasons.',
  resetView: 'Reset View',
  showPaintProfiler: 'Show Paint Profiler',
} as const;
const str_ = i18n.registerUIStrings('panels/layer_viewer/Layers3DView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const BORDER: Color = [0, 0, 0, 1];
const BORDER_ON_DARK: Color = [160, 160, 160, 1];
const SELECTED_BORDER: Color = [0, 255, 0, 1];
const HOVERED_BORDER: Color = [0, 0, 255, 1];
const VIEWPORT_BORDER: Color = [160, 160, 160, 1];
const SCROLL_RECT_FILL: Color = [178, 100, 100, 0.6];
const VIEWPORT_BORDER_WIDTH = 3;
const LAYER_SPACING = 20;
const SCROLL_RECT_SPACING = 4;
const MARGIN = 0.1;
/** A pointer that moves this far between press and release has dragged. */
const DRAG_DISTANCE = 6;

/**
 * Dims red and green to 200/255 and keeps blue and alpha: `SCROLL_RECT_FILL` becomes about [140,
 * 78, 100, 0.6].
 */
const hovered = ([red, green, blue, alpha]: Color): Color => [(red * 200) / 255, (green * 200) / 255, blue, alpha];

export interface EventTypes extends PaintProfilerEvents {
  /** The scale that textures need to be sharp. */
  ScaleChanged: number;
}

/** Draws each layer at its own depth, in a scene that can be rotated, panned and zoomed. */
export class Layers3DView extends eventMixin<EventTypes, typeof VBox>(VBox) implements LayerView {
  readonly #host: LayerViewHost;
  readonly #canvas = document.createElement('canvas');
  readonly #controller = new TransformController(this.#canvas);
  readonly #textures = new LayerTextureManager(() => this.update());
  readonly #showPaints = Settings.instance().createSetting('frame-viewer-show-paints', false);
  readonly #showScrollRects = Settings.instance().createSetting('frame-viewer-show-slow-scroll-rects', true);
  readonly #hideWindow = moduleSetting<boolean>('frame-viewer-hide-vavezo-window');
  #banner = new EmptyWidget(i18nString(UIStrings.noLayers), i18nString(UIStrings.explanation));
  #renderer: LayerRenderer | null = null;
  /** The left, middle and right piece of a browser window's top. */
  #windowFrame: Array<{image: HTMLImageElement; texture: WebGLTexture}> = [];
  #tree: LayerTreeBase | null = null;
  #hovered: Selection | null = null;
  #selected: Selection | null = null;
  #profiled: {layer: Layer; image: HTMLImageElement; texture?: WebGLTexture} | null = null;
  /** The last requested image. Images may load out of order. */
  #profiledURL: string | undefined;
  #rectangles: Rectangle[] = [];
  #projection = new DOMMatrix();
  /**
   * Zero means not set yet. `#project` clamps its value to at least 0.1, so the next draw is sure
   * to pass a scale to the textures.
   */
  #textureScale = 0;

  constructor(host: LayerViewHost) {
    super(true);
    this.#host = host;
    host.registerView(this);
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('layers-3d-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('layers-3d-view')}`);
    const {toolbar} = this.#controller;
    toolbar.appendToolbarItem(new ToolbarSettingCheckbox(this.#showPaints, undefined, i18nString(UIStrings.paints)));
    toolbar.appendToolbarItem(
      new ToolbarSettingCheckbox(this.#showScrollRects, undefined, i18nString(UIStrings.slowScrollRects)),
    );
    this.contentElement.append(toolbar, this.#canvas);
    this.#controller.addEventListener('TransformChanged', () => this.update());
    this.#showPaints.addChangeListener(({data}) => this.#textures.setLayerTree(data ? this.#tree : null));
    for (const setting of [this.#showPaints, this.#showScrollRects, this.#hideWindow, host.showInternalLayersSetting]) {
      setting.addChangeListener(() => this.update());
    }
    this.#listenToCanvas();
  }

  #listenToCanvas(): void {
    const canvas = this.#canvas;
    canvas.tabIndex = 0;
    ARIAUtils.setLabel(canvas, i18nString(UIStrings.view));
    canvas.setAttribute('jslog', `${VisualLogging.canvas('layers').track({click: true, drag: true})}`);
    const requestProfiler = (selection: Selection): void =>
      this.dispatchEventToListeners('PaintProfilerRequested', selection);
    // While a button is down the pointer may be dragging the scene, so the hover stays as it was.
    canvas.addEventListener('pointermove', event => event.buttons || this.#host.hoverObject(this.#pick(event)));
    canvas.addEventListener('pointerleave', event => event.buttons || this.#host.hoverObject(null));
    canvas.addEventListener('pointerdown', press => {
      const onRelease = (event: PointerEvent): void => {
        // The larger of the two distances counts: a release 5 pixels right and 5 down is a click,
        // one 6 pixels right is a drag. A click on empty space picks null and so clears the
        // selection.
        if (Math.max(Math.abs(event.x - press.x), Math.abs(event.y - press.y)) < DRAG_DISTANCE) {
          canvas.focus();
          this.#host.selectObject(this.#pick(event));
        }
      };
      // Listens on the document, because a drag may end outside the canvas; `once` removes the
      // listener with the first release.
      canvas.ownerDocument.addEventListener('pointerup', onRelease, {once: true, capture: true});
    });
    canvas.addEventListener('dblclick', event => {
      event.stopPropagation();
      const selection = this.#pick(event);
      if (selection) {
        requestProfiler(selection);
      }
    });
    canvas.addEventListener('contextmenu', event => {
      const selection = this.#pick(event);
      const menu = new ContextMenu(event);
      const section = menu.defaultSection();
      section.appendItem(i18nString(UIStrings.resetView), () => this.#controller.resetAndNotify(), {
        jslogContext: 'layers.3d-center',
      });
      if (selection?.snapshot) {
        section.appendItem(i18nString(UIStrings.showPaintProfiler), () => requestProfiler(selection), {
          jslogContext: 'layers.paint-profiler',
        });
      }
      this.#host.showContextMenu(menu, selection);
    });
  }

  #pick({clientX, clientY}: MouseEvent): Selection | null {
    const {left, top} = this.#canvas.getBoundingClientRect();
    // The projection works in device pixels, as the canvas size does, while the event and the
    // bounding box are in CSS pixels.
    const [x, y] = [(clientX - left) * devicePixelRatio, (clientY - top) * devicePixelRatio];
    return pickRectangle(this.#rectangles, this.#projection, x, y)?.selection ?? null;
  }

  /** A live page sets the same tree again after each change. Its profiled image then stays visible. */
  setLayerTree(tree: LayerTreeBase | null): void {
    if (tree !== this.#tree) {
      this.#tree = tree;
      // Picking between now and the next draw must not return layers of the old tree.
      this.#rectangles = [];
      this.#host.setLayerSnapshotMap(new Map());
      this.#textureScale = 0;
      // An image still loading for the old tree has a URL that no longer matches, so
      // `showImageForLayer` drops it.
      this.#profiledURL = undefined;
      this.#setProfiled(null);
    }
    this.#textures.setLayerTree(this.#showPaints.get() ? tree : null);
    this.update();
  }

  hoverObject(selection: Selection | null): void {
    this.#hovered = selection;
    this.update();
  }

  selectObject(selection: Selection | null): void {
    this.#selected = selection;
    // Clears the hover mark of this view alone. The host still holds its hover and ignores repeats
    // of it, so the mark comes back when the pointer reaches another rectangle.
    this.hoverObject(null);
  }

  /** Shows the image on the layer in place of all paints; without a URL the paints come back. */
  async showImageForLayer(layer: Layer, url?: string): Promise<void> {
    this.#profiledURL = url;
    const image = url ? await loadImage(url) : null;
    if (url === this.#profiledURL) {
      this.#setProfiled(image && {layer, image});
    }
  }

  #setProfiled(profiled: {layer: Layer; image: HTMLImageElement} | null): void {
    // The texture is deleted here but created in `#createRectangles`, since there may be no
    // renderer before the first draw.
    this.#renderer?.deleteTexture(this.#profiled?.texture ?? null);
    this.#profiled = profiled;
    this.update();
  }

  updateLayerSnapshot(layer: Layer): void {
    this.#textures.layerNeedsUpdate(layer);
  }

  /** The caller releases the snapshot. */
  async snapshotForSelection({layer, snapshot}: Selection): Promise<SnapshotWithRect | null> {
    // If the layer has been painted since, its old snapshot is gone.
    if (snapshot && this.#textures.tilesForLayer(layer).some(({record}) => record === snapshot)) {
      // Gives the caller a reference of its own, so that its release doesn't take away the one the
      // tiles rely on.
      snapshot.snapshot.addReference();
      return snapshot;
    }
    // Just the first snapshot is handed out, so the others have to be released here. A layer
    // without snapshots, or whose first one is null, gives null.
    const [first = null, ...others] = await Promise.all(layer.snapshots());
    for (const other of others) {
      other?.snapshot.release();
    }
    return first;
  }

  /**
   * A field rather than an inline arrow, because removing the listener takes the same function
   * object that was added.
   */
  readonly #onThemeChange = (): void => this.update();

  override wasShown(): void {
    ThemeSupport.instance().addEventListener('themechange', this.#onThemeChange);
    this.#textures.setActive(true);
    this.update();
  }

  override willHide(): void {
    ThemeSupport.instance().removeEventListener('themechange', this.#onThemeChange);
    this.#textures.setActive(false);
  }

  override onResize(): void {
    this.update();
  }

  update(): void {
    if (this.isShowing()) {
      this.requestUpdate();
    }
  }

  // Drawing

  #createRenderer(): LayerRenderer | null {
    const renderer = LayerRenderer.create(this.#canvas);
    if (!renderer) {
      this.#banner.detach();
      this.#banner = new EmptyWidget(i18nString(UIStrings.cantDisplay), i18nString(UIStrings.webglDisabled));
      const link = XLink.create('about:gpu', undefined, undefined, false, 'about-gpu');
      this.#banner.contentElement.append(i18n.getFormatLocalizedString(str_, UIStrings.checkS, {PH1: link}));
      return null;
    }
    const style = getComputedStyle(document.documentElement);
    // Left, middle, right is the order that `#drawViewport` relies on. Each CSS value is expected
    // to hold a quoted URL, and the text between its first two quotes is taken.
    const urls = ['Left', 'Middle', 'Right'].map(
      piece => style.getPropertyValue(`--image-file-vavezo${piece}`).split('"')[1] ?? '',
    );
    void Promise.all(urls.map(loadImage)).then(images => {
      // It takes all three pieces: if one is missing, the array stays empty and the viewport gets
      // a plain outline.
      if (images.every(image => image !== null)) {
        this.#windowFrame = images.map(image => ({image, texture: renderer.createTexture(image)}));
        this.update();
      }
    });
    return renderer;
  }

  override performUpdate(): void {
    const tree = this.#tree;
    const root = tree?.root();
    // Created for the first tree that has a root, then kept. After a failure the field is still
    // null, so a later update tries again.
    this.#renderer ??= root ? this.#createRenderer() : null;
    const renderer = this.#renderer;
    const isCovered = !tree || !root || !renderer;
    for (const element of this.contentElement.querySelectorAll<HTMLElement>(':scope > :not(.widget)')) {
      element.inert = isCovered;
    }
    if (isCovered) {
      this.#banner.show(this.contentElement);
      return;
    }
    this.#banner.detach();
    // At least one pixel, because a size of 0 would make `fit` 0 and `10 / fit` infinite in
    // `#project`.
    this.#canvas.width = Math.max(this.#canvas.clientWidth * devicePixelRatio, 1);
    this.#canvas.height = Math.max(this.#canvas.clientHeight * devicePixelRatio, 1);

    // Breadth first; each layer gets its own depth.
    const showsInternal = this.#host.showInternalLayersSetting.get();
    const layers = [showsInternal ? root : (tree.contentRoot() ?? root)];
    // The array grows while it is walked: each layer adds its children to the end, and the loop
    // reaches them later.
    for (const layer of layers) {
      layers.push(...layer.children());
    }
    // Layers that aren't drawn keep their place in the count: if the second of three is left out,
    // the others still lie at 0 and 40.
    const depths = new Map(layers.map((layer, index) => [layer, index * LAYER_SPACING]));
    const visible = layers.filter(layer => showsInternal || layer.drawsContent());
    // Has to come before `#project`, which limits the panning by the bounds of these rectangles.
    this.#rectangles = this.#createRectangles(tree, visible, depths, renderer);
    const scale = this.#project(tree, visible, renderer);

    renderer.begin(this.#projection);
    const border = ThemeSupport.instance().themeName() === 'dark' ? BORDER_ON_DARK : BORDER;
    for (const {selection, vertices, fillColor, texture} of this.#rectangles) {
      const isSelected = this.#isOutlined(selection, this.#selected);
      const isHovered = !isSelected && this.#isOutlined(selection, this.#hovered);
      if (texture || fillColor || isHovered) {
        renderer.fill(vertices, isHovered ? hovered(fillColor ?? WHITE) : fillColor, texture);
      }
      renderer.stroke(vertices, isSelected ? SELECTED_BORDER : isHovered ? HOVERED_BORDER : border, isSelected ? 2 : 1);
    }
    const viewport = tree.viewportSize();
    if (viewport) {
      this.#drawViewport(renderer, viewport, layers.length * LAYER_SPACING, scale);
    }
  }

  /** Paints are outlined with their layer, because they cover it. */
  #isOutlined(selection: Selection, outlined: Selection | null): boolean {
    // These cases need an exact match. What remains are paints of the outlined layer. If that
    // layer is selected as a whole, `outlined.snapshot` is undefined, no tile has it, and all its
    // paints get the outline. With tiles A and B and A selected, B gets none.
    if (!selection.snapshot || outlined?.layer !== selection.layer || outlined.scrollRectIndex !== undefined) {
      return isSameSelection(selection, outlined);
    }
    const tiles = this.#textures.tilesForLayer(selection.layer);
    // After a new paint, a selected old snapshot stands for the whole layer.
    return outlined.snapshot === selection.snapshot || !tiles.some(({record}) => record === outlined.snapshot);
  }

  #createRectangles(
    tree: LayerTreeBase,
    visible: Layer[],
    depths: Map<Layer, number>,
    renderer: LayerRenderer,
  ): Rectangle[] {
    const zOf = (layer: Layer): number => depths.get(layer) ?? 0;
    const rectangles: Rectangle[] = visible.map(layer => ({
      selection: {layer},
      vertices: verticesOnLayer(layer, zOf(layer)),
    }));
    // While the profiled layer is visible, its image replaces the paints of all layers. If the
    // layer is left out of the scene, the paints are drawn as usual.
    const profiled = this.#profiled && visible.includes(this.#profiled.layer) ? this.#profiled : null;
    const snapshots = new Map<Layer, Selection>();
    if (profiled) {
      const {layer, image} = profiled;
      profiled.texture ??= renderer.createTexture(image);
      rectangles.push({selection: {layer}, vertices: verticesOnLayer(layer, zOf(layer)), texture: profiled.texture});
    }
    tree.forEachLayer(layer => {
      for (const {record, texture} of this.#textures.tilesForLayer(layer)) {
        if (texture) {
          const selection = {layer, snapshot: record};
          // The first textured tile of a layer wins. The map is filled even while a profiled image
          // replaces the paints, since the host offers it to its other users.
          snapshots.set(layer, snapshots.get(layer) ?? selection);
          if (!profiled) {
            rectangles.push({selection, vertices: verticesOnLayer(layer, zOf(layer) + 1, record.rect), texture});
          }
        }
      }
      for (const [scrollRectIndex, {rect}] of this.#showScrollRects.get() ? layer.scrollRects().entries() : []) {
        // Lifts the rectangles off the layer and off each other: the third, index 2, is 4 * 2 + 1
        // = 9 above its layer.
        const z = zOf(layer) + SCROLL_RECT_SPACING * scrollRectIndex + 1;
        rectangles.push({
          selection: {layer, scrollRectIndex},
          vertices: verticesOnLayer(layer, z, rect),
          fillColor: SCROLL_RECT_FILL,
        });
      }
    });
    this.#host.setLayerSnapshotMap(snapshots);
    // Layers of a trace may have no quad.
    return rectangles.filter(({vertices}) => vertices.every(Number.isFinite));
  }

  /** Returns the device pixels per layer pixel. */
  #project(tree: LayerTreeBase, visible: Layer[], renderer: LayerRenderer): number {
    const controller = this.#controller;
    const {width, height} = this.#canvas;
    // The 1 keeps the sizes usable as divisors when nothing is visible or a layer is empty.
    const largest = {
      width: Math.max(1, ...visible.map(layer => layer.width())),
      height: Math.max(1, ...visible.map(layer => layer.height())),
    };
    const viewport = tree.viewportSize();
    const scene = viewport?.width && viewport.height ? viewport : largest;
    // Device pixels per layer pixel at zoom 1, chosen so that the scene fills 80% of the tighter
    // side: a 1000 x 800 canvas and a 1000 x 500 viewport give 0.8 * min(1, 1.6) = 0.8.
    const fit = (1 - 2 * MARGIN) * Math.min(width / scene.width, height / scene.height);
    // The lower limit lets layers larger than the scene be seen whole: if the largest is four
    // times as high, it is 0.25 / 2 = 0.125, and it is never above 1. The upper limit holds the
    // product with `fit` to 10 device pixels per layer pixel.
    controller.setScaleConstraints(
      Math.min(scene.width / largest.width, scene.height / largest.height, 2) / 2,
      10 / fit,
    );
    const scale = controller.scale * fit;
    // Below 0.1 and above 1 the value stays put, so zooming there asks for no new textures and
    // sends no event.
    const textureScale = Math.min(Math.max(scale, 0.1), 1);
    if (textureScale !== this.#textureScale) {
      this.#textureScale = textureScale;
      this.#textures.setScale(textureScale, renderer);
      this.dispatchEventToListeners('ScaleChanged', textureScale);
    }

    // For a point the steps apply from the bottom up: centre the scene on the origin, fit it,
    // rotate about X, then about Y, move to the middle of the canvas, zoom. The pan offset is left
    // out, because its limits are worked out from the bounds under this matrix.
    const matrix = new DOMMatrix()
      .scale3d(controller.scale)
      .translate(width / 2, height / 2)
      .rotateAxisAngle(0, 1, 0, controller.rotateY)
      .rotateAxisAngle(1, 0, 0, controller.rotateX)
      .scale3d(fit)
      .translate(-scene.width / 2, -scene.height / 2);
    const ratio = devicePixelRatio;
    if (this.#rectangles.length) {
      // The scene can't be panned out of sight.
      const {minX, maxX, minY, maxY} = boundsForTransformedPoints(
        matrix,
        this.#rectangles.flatMap(({vertices}) => vertices),
      );
      // The offsets are in CSS pixels, hence the division. With a width of 1000, a ratio of 2 and
      // bounds from 100 to 900, x may run from (100 - 900) / 2 = -400 to (900 - 100) / 2 = 400,
      // which keeps a tenth of the canvas width in reach of the scene.
      controller.clampOffsets(
        (MARGIN * width - maxX) / ratio,
        ((1 - MARGIN) * width - minX) / ratio,
        (MARGIN * height - maxY) / ratio,
        ((1 - MARGIN) * height - minY) / ratio,
      );
    }
    // Read after the clamping, and multiplied on the left so that panning moves the finished
    // picture, whatever its rotation and zoom.
    this.#projection = new DOMMatrix()
      .translate(controller.offsetX * ratio, controller.offsetY * ratio)
      .multiply(matrix);
    return scale;
  }

  #drawViewport(
    renderer: LayerRenderer,
    {width, height}: {width: number; height: number},
    z: number,
    scale: number,
  ): void {
    const frame = this.#hideWindow.get() ? [] : this.#windowFrame;
    // The points run down the right side, along the bottom and up the left, which leaves the top
    // as the closing edge. The last argument is true only without window pieces, which otherwise
    // lie along the top.
    renderer.stroke(
      [width, 0, z, width, height, z, 0, height, z, 0, 0, z],
      VIEWPORT_BORDER,
      Math.ceil(VIEWPORT_BORDER_WIDTH * scale),
      !frame.length,
    );
    let x = -VIEWPORT_BORDER_WIDTH / 2;
    const end = width - x;
    for (const [index, {image, texture}] of frame.entries()) {
      // The outer pieces keep their width and the middle one stretches. With a viewport 800 wide,
      // a left piece of 100 and a right one of 50, the pieces end at 98.5, 751.5 and 801.5.
      const right = index === 1 ? end - frame[2].image.naturalWidth : x + image.naturalWidth;
      const top = -frame[0].image.naturalHeight;
      // In a viewport too narrow for the next piece, that piece and the ones after it are left
      // out.
      if (right < x || right > end) {
        break;
      }
      renderer.fill([x, top, z, right, top, z, right, 0, z, x, 0, z], WHITE, texture);
      x = right;
    }
  }
}
