/*
 * Turns a screenshot of the inspected page into a PNG download, with the device's picture around
 * it where one applies. `captureScreenshot` gets the image from the model as base64, has it
 * painted on a canvas by `paintPlain` or `paintFramed`, and clicks a temporary link to the result.
 * For a single node, `clipOfNode` first computes the rectangle to pass as `clip`, in coordinates
 * of the outermost page. A capture without data is reported on the console, but a missing outline
 * or canvas context rejects the promise.
 */
import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimURL} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {DeviceModeModel} from '#models/emulation/DeviceModeModel.ts';
import type {Rect} from '#models/emulation/geometry.ts';

const UIStrings = {
  screenshotWasCut: 'The screenshot holds only the first {PH1} of the {PH2} pixels of its height.',
  captureFailed: 'The page gave no screenshot. It may be too large.',
  nothingToCapture: 'The page shows nothing of this node, so there is no screenshot.',
} as const;
const str_ = i18n.registerUIStrings('panels/emulation/screenshots', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Beyond this, graphics cards give blank or repeated pixels. */
const MAX_HEIGHT = 16384;

/** Captures the viewport, the whole page or a part of it, and offers the picture as a download. */
export async function captureScreenshot(
  model: DeviceModeModel,
  fullSize: boolean,
  clip?: Protocol.Page.Viewport,
): Promise<void> {
  const data = await model.captureScreenshot(fullSize, clip);
  if (!data) {
    // Without an inspected URL the capture ends silently.
    if (model.inspectedURL() !== null) {
      Console.instance().error(i18nString(UIStrings.captureFailed));
    }
    return;
  }
  const image = new Image();
  image.src = `data:image/png;base64,${data}`;
  await loaded(image);
  // Only the plain viewport of a device gets a frame; a full page or a clip needn't have the size
  // of the screen the frame was made for.
  const isFramed = !fullSize && !clip && model.type() === 'Device';
  const context = isFramed ? await paintFramed(model, image) : paintPlain(image);
  const blob = await new Promise<Blob | null>(resolve => context.canvas.toBlob(resolve));
  if (blob) {
    const link = document.createElement('a');
    link.download = fileName(model);
    link.href = URL.createObjectURL(blob);
    link.click();
    // The download has to have read the picture by then.
    setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
  }
}

function loaded(image: HTMLImageElement): Promise<unknown> {
  // The handlers may be set after the source because the events fire in a later task. An `await`
  // between the two could miss them.
  return new Promise((resolve, reject) => {
    image.onload = resolve;
    image.onerror = () => reject(new Error('Could not load the image.'));
  });
}

function fileName(model: DeviceModeModel): string {
  const [url] = (model.inspectedURL() ?? '').split('#');
  const device = model.device();
  return `${trimURL(url)}${device ? `(${device.title})` : ''}.png`;
}

function createCanvas(width: number, height: number): CanvasRenderingContext2D {
  // A scaled size such as 1169.9999999 means the whole number above it.
  const [wholeWidth, wholeHeight] = [width, height].map(length => Math.floor(length + 1e-6));
  if (wholeHeight > MAX_HEIGHT) {
    Console.instance().addMessage(
      i18nString(UIStrings.screenshotWasCut, {PH1: MAX_HEIGHT, PH2: wholeHeight}),
      'warning',
      true,
    );
  }
  const canvas = document.createElement('canvas');
  canvas.width = wholeWidth;
  // The picture is still drawn in full, and the canvas cuts off what lies below the limit: of
  // 20000 pixels, the last 3616 are lost.
  canvas.height = Math.min(MAX_HEIGHT, wholeHeight);
  const context = canvas.getContext('2d');
  if (!context) {
    throw new Error('Could not get 2d context from canvas.');
  }
  // Setting the size of a canvas resets its context, so this has to come afterwards.
  context.imageSmoothingEnabled = false;
  return context;
}

function paintPlain(image: HTMLImageElement): CanvasRenderingContext2D {
  const context = createCanvas(image.naturalWidth, image.naturalHeight);
  context.drawImage(image, 0, 0);
  return context;
}

async function paintFramed(model: DeviceModeModel, image: HTMLImageElement): Promise<CanvasRenderingContext2D> {
  const {left = 0, right = 0} = model.mode()?.insets ?? {};
  // Image pixels per pixel of the screen rectangle. The insets are not part of the page's width
  // and are scaled before they are taken off: a screen 200 wide at scale 0.5 with insets of 20 in
  // total leaves 190, so an image 1140 wide gives a ratio of 6.
  const ratio = image.naturalWidth / (model.screenRect().width - (left + right) * model.scale());
  const outline = model.outlineRect()?.scale(ratio);
  if (!outline) {
    throw new Error('Unable to take screenshot: no outlineRect available.');
  }
  const screen = model.screenRect().scale(ratio).relativeTo(outline);
  const page = model.visiblePageRect().scale(ratio).rebaseTo(screen);
  const context = createCanvas(outline.width, outline.height);
  // Painted from back to front, each step awaited, because later pictures cover earlier ones. The
  // page comes last, in its own size and at whole pixels.
  await paintImage(context, model.outlineImage(), outline.relativeTo(outline));
  await paintImage(context, model.screenImage(), screen);
  context.drawImage(image, Math.floor(page.left), Math.floor(page.top));
  return context;
}

/** A picture that doesn't load leaves its place transparent. */
async function paintImage(
  context: CanvasRenderingContext2D,
  source: string,
  {left, top, width, height}: Rect,
): Promise<void> {
  if (source) {
    const image = new Image();
    // Without this, a picture from another origin would taint the canvas, and `toBlob` would
    // throw.
    image.crossOrigin = 'anonymous';
    image.srcset = source;
    await loaded(image).then(
      () => context.drawImage(image, left, top, width, height),
      () => {},
    );
  }
}

/** Captures what the page shows at the node's place. */
export async function clipOfNode(node: DOMNode): Promise<Protocol.Page.Viewport | null> {
  const clip = await boxOfNode(node);
  if (!clip) {
    return null;
  }
  let outermost = node;
  // Walks outwards through the enclosing frames and adds where the content of each begins. A node
  // at x 10 in a frame whose content begins at 200 ends up at 210.
  for (let frame = frameElementOf(node); frame; frame = frameElementOf(frame)) {
    const box = await boxOfNode(frame);
    clip.x += box?.contentX ?? 0;
    clip.y += box?.contentY ?? 0;
    outermost = frame;
  }
  const {x, y, width, height} = clip;
  // The node exists but takes up no room. One that is gone has already returned null above,
  // without a message.
  if (!width || !height) {
    Console.instance().error(i18nString(UIStrings.nothingToCapture));
    return null;
  }
  // The last frame element found belongs to the outermost document, so its target is the one to
  // ask for the zoom. At 1.5 an x of 210 becomes 315; after an error, or without a zoom value, 1
  // is used.
  const metrics = await outermost.domModel().target().pageAgent().invoke_getLayoutMetrics();
  const zoom = (!metrics.getError() && metrics.visualViewport.zoom) || 1;
  return {x: x * zoom, y: y * zoom, width: width * zoom, height: height * zoom, scale: 1};
}

/** The element whose frame shows the node's document. */
const frameElementOf = (node: DOMNode): DOMNode | null => (node.ownerDocument ?? node).parentNode;

interface NodeBox {
  x: number;
  y: number;
  width: number;
  height: number;
  /** Where the document of a frame element begins. */
  contentX: number;
  contentY: number;
}

/** In the document, or in the visible part of a frame. Null if the node is gone. */
async function boxOfNode(node: DOMNode): Promise<NodeBox | null> {
  if (node.pseudoType() && node.parentNode) {
    // Scripts of the page can't measure it.
    const [parent, own, outer] = await Promise.all([
      boxOfNode(node.parentNode),
      node.boxModel(),
      node.parentNode.boxModel(),
    ]);
    // The first two numbers of a border quad are its top left corner. Subtracting the parent's
    // quad cancels the origin they share, so the difference can be added to the parent's measured
    // position: quads at 44 and 40 with the parent at 50 give 54. Without a box model the size is
    // 0, which `clipOfNode` reports.
    const [left, top] = own?.border.map((value, i) => value - (outer?.border[i] ?? 0)) ?? [0, 0];
    return (
      parent && {...parent, x: parent.x + left, y: parent.y + top, width: own?.width ?? 0, height: own?.height ?? 0}
    );
  }
  const object = await node.resolveToObject();
  if (!object) {
    return null;
  }
  // The function runs in the page and can use nothing from this module. What it needs comes in as
  // an argument, and the box returns as JSON.
  const box = await object.callFunctionJSON(
    function (this: Node, isInFrame: boolean): NodeBox {
      const document = this.ownerDocument ?? (this as Document);
      const element = this === document ? document.documentElement : this;
      // In the outermost document, subtracting the root's position cancels the scrolling: scrolled
      // by 300, a node at 100 has its root at -300, so y is 400. In a frame the position stays
      // relative to the visible part, as `clipOfNode` needs it for adding up.
      const origin = isInFrame ? {left: 0, top: 0} : document.documentElement.getBoundingClientRect();
      // Each window has its own `Element` class, so the check must use that of the node's window.
      // Other nodes, such as text, can't be measured directly and go through a range.
      if (!(element instanceof document.defaultView!.Element)) {
        const range = document.createRange();
        range.selectNode(element);
        const {left, top, width, height} = range.getBoundingClientRect();
        return {x: left - origin.left, y: top - origin.top, width, height, contentX: 0, contentY: 0};
      }
      const {left, top, width, height} = element.getBoundingClientRect();
      // Border and padding separate a frame element's edge from its content: x 100, a border of 2
      // and a padding of 5 give a `contentX` of 107.
      const {paddingLeft, paddingTop} = getComputedStyle(element);
      const [x, y] = [left - origin.left, top - origin.top];
      return {
        x,
        y,
        width,
        height,
        contentX: x + element.clientLeft + Number.parseFloat(paddingLeft),
        contentY: y + element.clientTop + Number.parseFloat(paddingTop),
      };
    },
    [{value: Boolean(frameElementOf(node))}],
  );
  // Comes before the check so that the page's object is released even if no box came back.
  object.release();
  if (!box) {
    throw new Error('Clipping error: could not get object data.');
  }
  return box;
}
