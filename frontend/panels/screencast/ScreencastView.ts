/*
 * Casts the page into a canvas and sends the user's input back to it. Showing, resizing, hiding
 * and suspending start and stop the cast, with the promise of the running one as the shared state.
 * Each decoded frame brings the geometry that later steps rely on: it sizes the viewport, places
 * the highlight and converts positions of the pointer to positions in the page. Drawing always
 * passes through the highlight update, which may first have to ask the page for the box of a node.
 * Input goes either to the page or, in inspect mode, to a search for the node under the pointer.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DOMModel, EmulationModel} from '#core/sdk/ids.ts';
import type {Highlighter, HighlightRequest} from '#core/sdk/overlay/Highlighter.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import type {ScreenCaptureModel} from '#core/sdk/page/ScreenCaptureModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {HighlightPainter, type ShownHighlight} from './HighlightPainter.ts';
import {InputModel} from './InputModel.ts';
import {KeyboardRelay} from './KeyboardRelay.ts';
import {NavigationBar, type NavigationBarOwner} from './NavigationBar.ts';
import styles from './screencastView.css?inline';

const UIStrings = {
  screencastViewOfDebugTarget: 'Screencast view of debug target',
  theTabIsInactive: 'The tab is inactive',
  profilingInProgress: 'Profiling in progress',
} as const;
const str_ = i18n.registerUIStrings('panels/screencast/ScreencastView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The padding and borders around the canvas, on each axis. */
export const BORDERS_SIZE = 44;
export const NAVBAR_HEIGHT = 29;
const FREE_SPACE = 30;
/**
 * In milliseconds. A resize comes as many events, and each one puts off the start again.
 */
const RESTART_DELAY = 100;
/**
 * Upper limit for each side of the requested image, in pixels of the image.
 */
const MAX_IMAGE_SIZE = 2048;
const JPEG_QUALITY = 80;
const CHECKER_SIZE = 32;

/** A live picture of the page, through which it is operated. While it casts, nodes are highlighted here, not there. */
export class ScreencastView extends VBox implements Highlighter, NavigationBarOwner {
  readonly #screenCaptureModel: ScreenCaptureModel;
  readonly #domModel: DOMModel | null;
  readonly #overlayModel: OverlayModel | null;
  readonly #inputModel: InputModel | null;
  readonly #navigationBar: NavigationBar;
  readonly #viewport: HTMLElement;
  readonly #canvasContainer: HTMLElement;
  readonly #glassPane: HTMLElement;
  readonly #canvas: HTMLCanvasElement;
  readonly #keyboard: KeyboardRelay;
  readonly #context: CanvasRenderingContext2D;
  readonly #highlightPainter: HighlightPainter;
  /**
   * Reused for all frames. A repaint draws whatever it holds at that time.
   */
  readonly #image = new Image();

  /** Gives the id of the running screencast; null while there is none. */
  #operation: Promise<number> | null = null;
  /**
   * Pending start after a resize. It must be cleared when the view is hidden, or a hidden view
   * would begin to cast.
   */
  #startTimer = 0;
  #targetInactive = false;

  // Taken from the last frame. The zooms tell how many pixels of this view show one pixel of the image or of the page.
  #pageScaleFactor = 1;
  #screenOffsetTop = 0;
  #scrollOffsetX = 0;
  #scrollOffsetY = 0;
  #imageZoom = 1;
  #screenZoom = 1;

  /** The highlight that was requested last. It is drawn once the page has reported where the node lies. */
  #requestedHighlight: {node: DOMNode | null; config: Protocol.Overlay.HighlightConfig} | null = null;
  #shownHighlight: ShownHighlight | null = null;
  /**
   * Null while nodes aren't being picked. The object itself is compared after a wait to find out
   * whether the mode has changed.
   */
  #inspectModeConfig: Protocol.Overlay.HighlightConfig | null = null;

  constructor(screenCaptureModel: ScreenCaptureModel) {
    super();
    const target = screenCaptureModel.target();
    this.#screenCaptureModel = screenCaptureModel;
    this.#domModel = target.model(DOMModel);
    this.#overlayModel = target.model(OverlayModel);
    this.#inputModel = InputModel.forTarget(target);
    this.setMinimumSize(150, 150);
    this.registerRequiredCSS(styles);
    this.element.classList.add('screencast');
    this.element.setAttribute('jslog', `${VisualLogging.panel('screencast').track({resize: true})}`);

    // The bar only stores its owner while it is built, so it can be given a view that isn't
    // complete yet.
    this.#navigationBar = new NavigationBar(target, this);
    this.element.append(this.#navigationBar.element);
    this.#viewport = this.element.createChild('div', 'screencast-viewport hidden');
    this.#canvasContainer = this.#viewport.createChild('div', 'screencast-canvas-container');
    this.#glassPane = this.#canvasContainer.createChild('div', 'screencast-glasspane fill hidden');
    this.#canvas = this.#canvasContainer.createChild('canvas') as HTMLCanvasElement;
    this.#keyboard = new KeyboardRelay(this.#inputModel, event => this.#isKeyForInspector(event));
    this.#keyboard.element.ariaLabel = i18nString(UIStrings.screencastViewOfDebugTarget);
    this.#canvasContainer.insertBefore(this.#keyboard.element, this.#canvas);
    this.#canvas.setAttribute('jslog', `${VisualLogging.canvas('screencast').track({click: true})}`);
    this.#context = this.#canvas.getContext('2d')!;
    this.#highlightPainter = new HighlightPainter(
      this.#canvasContainer.createChild('div', 'screencast-element-title monospace hidden'),
    );

    // The input model ignores a click, which is listened to for inspect mode alone.
    for (const type of ['mousedown', 'mouseup', 'mousemove', 'click'] as const) {
      this.#canvas.addEventListener(type, event => void this.#onMouseEvent(event));
    }
    this.#canvas.addEventListener('wheel', event => this.#onWheel(event));
    this.#canvas.addEventListener('contextmenu', event => event.consume(true));
    this.#keyboard.element.addEventListener('blur', () => this.#releaseMouse());

    // The target manager outlives the view, so dispose must remove this listener.
    TargetManager.instance().addEventListener('SuspendStateChanged', this.#onSuspendStateChanged, this);
    this.#updateGlassPane();
  }

  /** The view can't be used afterwards. */
  dispose(): void {
    this.detach();
    TargetManager.instance().removeEventListener('SuspendStateChanged', this.#onSuspendStateChanged, this);
  }

  focusPage(): void {
    this.#keyboard.element.focus();
  }

  // Casting

  #viewportDimensions(): {width: number; height: number} {
    const {offsetWidth, offsetHeight} = this.element;
    return {
      width: offsetWidth - BORDERS_SIZE - FREE_SPACE,
      height: offsetHeight - BORDERS_SIZE - FREE_SPACE - NAVBAR_HEIGHT,
    };
  }

  #startCasting(): void {
    const {width, height} = this.#viewportDimensions();
    // Safe to call twice, since a cast that exists or is being started keeps a second one from
    // beginning. This matters when a resume and the delayed start both arrive here.
    if (TargetManager.instance().allTargetsSuspended() || this.#operation || width < 0 || height < 0) {
      return;
    }
    // Asks for as many pixels as the screen can show: 726 at a ratio of 2 gives 1452, while 1100
    // would give 2200 and is cut to 2048.
    const maximum = (size: number) => Math.floor(Math.min(MAX_IMAGE_SIZE, size * window.devicePixelRatio));
    const operation = this.#screenCaptureModel.startScreencast(
      'jpeg',
      JPEG_QUALITY,
      maximum(width),
      maximum(height),
      undefined,
      (data, metadata) => {
        // A frame can still arrive from a cast that was given up. It isn't drawn, but used as the
        // occasion to stop that cast again.
        if (this.#operation === operation) {
          this.#onFrame(data, metadata);
        } else {
          this.#end(operation);
        }
      },
      visible => {
        this.#targetInactive = !visible;
        this.#updateGlassPane();
      },
    );
    // Set before the id is known, so that a stop in the meantime finds something to end.
    this.#operation = operation;
    this.#overlayModel?.setHighlighter(this);
    // Stopping has switched the emulation off, while the bar still remembers the user's choice.
    if (this.#navigationBar.usesTouch) {
      this.#emulateTouch(true);
    }
  }

  #stopCasting(): void {
    // Comes before the check, as a start may be pending while no cast is running.
    window.clearTimeout(this.#startTimer);
    if (!this.#operation) {
      return;
    }
    this.#end(this.#operation);
    // From here on, late frames no longer match and are not drawn.
    this.#operation = null;
    this.#emulateTouch(false);
    this.#overlayModel?.setHighlighter(null);
  }

  /** Fails while another screencast is being served. The next frame of this one then tries again. */
  #end(operation: Promise<number>): void {
    // Waits for the id, so a stop that is requested during the start takes effect after it. A
    // failed start ends here too, with nothing to stop.
    operation.then(id => this.#screenCaptureModel.stopScreencast(id)).catch(() => {});
  }

  /** Also called whenever the view is shown. */
  override onResize(): void {
    // The largest image size is fixed when a cast starts, so a new size of the view needs a new
    // cast.
    this.#stopCasting();
    this.#startTimer = window.setTimeout(() => this.#startCasting(), RESTART_DELAY);
  }

  override willHide(): void {
    this.#stopCasting();
  }

  #onSuspendStateChanged(): void {
    if (TargetManager.instance().allTargetsSuspended()) {
      // The delayed start may still be pending here; stopping clears it as well.
      this.#stopCasting();
    } else if (this.isShowing()) {
      this.#startCasting();
    }
    this.#updateGlassPane();
  }

  #updateGlassPane(): void {
    const isSuspended = TargetManager.instance().allTargetsSuspended();
    this.#glassPane.classList.toggle('hidden', !this.#targetInactive && !isSuspended);
    // An inactive tab takes precedence if both reasons apply. The text is also set while the pane
    // is hidden, where it does no harm.
    this.#glassPane.textContent = i18nString(
      this.#targetInactive ? UIStrings.theTabIsInactive : UIStrings.profilingInProgress,
    );
  }

  #isCovered(): boolean {
    return !this.#glassPane.classList.contains('hidden');
  }

  // Drawing

  #onFrame(data: string, metadata: Protocol.Page.ScreencastFrameMetadata): void {
    // A frame that is still being decoded is superseded.
    this.#image.onload = () => this.#showFrame(metadata);
    this.#image.src = `data:image/jpg;base64,${data}`;
  }

  /**
   * Takes over the geometry only when the image has been decoded, so that picture and coordinates
   * belong to the same frame.
   */
  #showFrame(metadata: Protocol.Page.ScreencastFrameMetadata): void {
    const {deviceWidth, deviceHeight} = metadata;
    this.#pageScaleFactor = metadata.pageScaleFactor;
    this.#screenOffsetTop = metadata.offsetTop;
    this.#scrollOffsetX = metadata.scrollOffsetX;
    this.#scrollOffsetY = metadata.scrollOffsetY;

    const {width, height} = this.#viewportDimensions();
    const {naturalWidth} = this.#image;
    // The height is that of the whole device screen in pixels of the image, as the image itself
    // begins below the top offset. For an image 800 wide and a device of 400 by 800 it is 1600. A
    // room of 600 by 800 then gives the smaller of 0.75 and 0.5.
    this.#imageZoom = Math.min(width / naturalWidth, height / ((naturalWidth * deviceHeight) / deviceWidth));
    // Draws one pixel of the image for each pixel of the screen if that nearly fits. Scaling would blur it.
    if (this.#imageZoom < 1.01 / window.devicePixelRatio) {
      this.#imageZoom = 1 / window.devicePixelRatio;
    }
    // Continuing the example, 800 * 0.5 / 400 = 1: one pixel of the view shows one of the page.
    this.#screenZoom = (naturalWidth * this.#imageZoom) / deviceWidth;
    this.#viewport.classList.remove('hidden');
    this.#viewport.style.width = `${deviceWidth * this.#screenZoom + BORDERS_SIZE}px`;
    this.#viewport.style.height = `${deviceHeight * this.#screenZoom + BORDERS_SIZE}px`;
    // This also draws the frame, even if no highlight is wanted.
    void this.#updateHighlight();
  }

  /** Asks the page where the node lies now. */
  async #updateHighlight(): Promise<void> {
    const request = this.#requestedHighlight;
    const node = request?.node;
    const boxModel = node ? await node.boxModel() : null;
    // A newer request came during the wait. It runs its own update and repaints, so this one must
    // leave the state alone.
    if (request !== this.#requestedHighlight) {
      return;
    }
    this.#shownHighlight = null;
    if (request && node && boxModel && this.#pageScaleFactor) {
      // A quad lists x and y in turn, so odd positions are y and get the top offset. With a page
      // scale of 2, an offset of 20 and a zoom of 0.5, the point 100, 100 becomes 100, 110.
      const scale = (quad: Protocol.DOM.Quad): Protocol.DOM.Quad =>
        quad.map(
          (value, index) =>
            (value * this.#pageScaleFactor + (index % 2 ? this.#screenOffsetTop : 0)) * this.#screenZoom,
        );
      const {content, padding, border, margin} = boxModel;
      const quads = {content: scale(content), padding: scale(padding), border: scale(border), margin: scale(margin)};
      this.#shownHighlight = {node, boxModel: {...boxModel, ...quads}, config: request.config};
    }
    this.#repaint();
  }

  #repaint(): void {
    const context = this.#context;
    const {clientWidth: width, clientHeight: height} = this.#canvas;
    const ratio = window.devicePixelRatio;
    // Setting the size clears the canvas and resets its scale and composite mode. The scaling
    // below therefore doesn't add up, and the mode set for a highlight doesn't last into the next
    // repaint.
    this.#canvas.width = width * ratio;
    this.#canvas.height = height * ratio;
    context.scale(ratio, ratio);

    // The picture starts below the top offset and may end before the canvas does. Both strips are
    // filled with the pattern.
    const top = this.#screenOffsetTop * this.#screenZoom;
    const bottom = top + this.#image.naturalHeight * this.#imageZoom;
    context.fillStyle = createCheckerboardPattern(context);
    context.fillRect(0, 0, width, top);
    // A picture that reaches beyond the canvas would give a negative height, which would be filled
    // upwards.
    context.fillRect(0, bottom, width, Math.max(0, height - bottom));

    if (this.#shownHighlight) {
      this.#highlightPainter.draw(context, this.#shownHighlight, width, height);
      // The page goes below what has been drawn.
      context.globalCompositeOperation = 'destination-over';
    } else {
      this.#highlightPainter.hideTitle();
    }
    context.drawImage(this.#image, 0, top, this.#image.naturalWidth * this.#imageZoom, bottom - top);
  }

  // Highlighting

  highlightInOverlay(request: HighlightRequest, config: Protocol.Overlay.HighlightConfig): void {
    void this.#highlight(request, config);
  }

  async #highlight(request: HighlightRequest, config: Protocol.Overlay.HighlightConfig): Promise<void> {
    const highlight = {node: request.node ?? null, config};
    // Stored before the node is found, so that a later request can replace this one during the
    // search. The same object gets its node afterwards and keeps its identity for the comparison.
    this.#requestedHighlight = highlight;
    if (!highlight.node) {
      highlight.node = await findNode(request);
    }
    if (highlight === this.#requestedHighlight) {
      await this.#updateHighlight();
    }
  }

  async setInspectMode(mode: Protocol.Overlay.InspectMode, config: Protocol.Overlay.HighlightConfig): Promise<void> {
    // Only the configuration is kept. The mouse handler takes its presence as the sign that nodes
    // are being picked.
    this.#inspectModeConfig = mode === 'none' ? null : config;
  }

  highlightFrame(): void {}

  async #inspectNodeAt(event: MouseEvent, config: Protocol.Overlay.HighlightConfig): Promise<void> {
    // Undoes the page scale and adds the scroll position. At a screen zoom of 0.5, a page scale of
    // 2 and a scroll offset of 40, x = 150 in the canvas is 300 on the screen and 300 / 2 + 40 =
    // 190 in the page.
    const toPage = (screen: number, scroll: number) => Math.floor(screen / this.#pageScaleFactor + scroll);
    const node = await this.#domModel?.nodeForLocation(
      toPage(Math.round(event.offsetX / this.#screenZoom), this.#scrollOffsetX),
      toPage(Math.round(event.offsetY / this.#screenZoom - this.#screenOffsetTop), this.#scrollOffsetY),
      moduleSetting<boolean>('show-ua-shadow-dom').get(),
    );
    // The mode may have ended meanwhile.
    if (!node || config !== this.#inspectModeConfig) {
      return;
    }
    // Moving highlights the node and clicking picks it. Press and release have no effect in this
    // mode, though they come here as well.
    if (event.type === 'mousemove') {
      this.highlightInOverlay({node}, config);
      this.#overlayModel?.nodeHighlightRequested({nodeId: node.id});
    } else if (event.type === 'click') {
      this.#overlayModel?.inspectNodeRequested({backendNodeId: node.backendNodeId()});
    }
  }

  // Input

  async #onMouseEvent(event: MouseEvent): Promise<void> {
    if (this.#isCovered()) {
      event.consume();
      return;
    }
    // Without a page scale, positions can't be converted.
    if (!this.#pageScaleFactor || !this.#domModel) {
      return;
    }
    if (this.#inspectModeConfig) {
      await this.#inspectNodeAt(event, this.#inspectModeConfig);
      return;
    }
    this.#inputModel?.emitMouseEvent(event, this.#screenOffsetTop, this.#screenZoom);
    // The default action of a press would move the focus away from the text field. That would
    // cause a blur, which releases the button in the page. It must be prevented before any wait,
    // while the event is still being dispatched.
    event.preventDefault();
    if (event.type === 'mousedown') {
      this.#keyboard.focusAt(event.offsetX, event.offsetY);
    }
  }

  #onWheel(event: WheelEvent): void {
    if (this.#isCovered()) {
      event.consume();
    } else if (this.#pageScaleFactor && this.#domModel) {
      this.#inputModel?.emitWheelEvent(event, this.#screenOffsetTop, this.#screenZoom);
      event.preventDefault();
    }
  }

  /** Handles the event if the page must not get it. */
  #isKeyForInspector(event: KeyboardEvent): boolean {
    if (this.#isCovered()) {
      event.consume();
      return true;
    }
    const {ctrlKey, shiftKey, altKey, metaKey, keyCode} = event;
    // Ctrl+L alone goes to the address field. With any further modifier the keys are left to the
    // page.
    if (keyCode === 'L'.charCodeAt(0) && ctrlKey && !shiftKey && !altKey && !metaKey) {
      this.#navigationBar.focusAddress();
      event.consume(true);
      return true;
    }
    return false;
  }

  /** A button that is held while the focus leaves must not stay pressed in the page. */
  #releaseMouse(): void {
    // A newly made event has button 0, the left one. Sending it also ends the gesture in the input
    // model, so the next event takes a fresh offset.
    if (!this.#navigationBar.usesTouch) {
      this.#inputModel?.emitMouseEvent(new MouseEvent('mouseup'), this.#screenOffsetTop, this.#screenZoom);
    }
  }

  selectTouchInput(useTouch: boolean): boolean {
    // Emulation is switched off when a cast stops. Without a cast nothing would end it, so the
    // change is refused and the bar keeps its buttons.
    if (!this.#operation) {
      return false;
    }
    this.#emulateTouch(useTouch);
    this.#canvasContainer.classList.toggle('touchable', useTouch);
    return true;
  }

  #emulateTouch(enabled: boolean): void {
    // Applies to the emulation models of all targets, not just to the one whose picture is shown.
    for (const model of TargetManager.instance().models(EmulationModel)) {
      void model.overrideEmulateTouch(enabled);
    }
  }
}

/**
 * Finds the node of a request that doesn't carry one. A deferred node is preferred to an object,
 * and the result is null if there is neither or the object's target has no DOM model.
 */
async function findNode({deferredNode, object}: HighlightRequest): Promise<DOMNode | null> {
  if (deferredNode) {
    return deferredNode.resolvePromise();
  }
  return (await object?.runtimeModel().target().model(DOMModel)?.pushObjectAsNodeToFrontend(object)) ?? null;
}

/** What lies beside the page. */
function createCheckerboardPattern(context: CanvasRenderingContext2D): CanvasPattern {
  // The colors are read at each repaint, so a change of theme shows with the next one.
  const theme = ThemeSupport.instance();
  const tile = document.createElement('canvas');
  tile.width = 2 * CHECKER_SIZE;
  tile.height = 2 * CHECKER_SIZE;
  const tileContext = tile.getContext('2d')!;
  tileContext.fillStyle = theme.getComputedValue('--sys-color-neutral-outline');
  tileContext.fillRect(0, 0, tile.width, tile.height);
  tileContext.fillStyle = theme.getComputedValue('--sys-color-surface-variant');
  // The tile is 64 pixels wide and high. Squares of 32 at the top left and bottom right get the
  // second color, which makes the pattern continue across repeated tiles.
  tileContext.fillRect(0, 0, CHECKER_SIZE, CHECKER_SIZE);
  tileContext.fillRect(CHECKER_SIZE, CHECKER_SIZE, CHECKER_SIZE, CHECKER_SIZE);
  return context.createPattern(tile, 'repeat')!;
}
