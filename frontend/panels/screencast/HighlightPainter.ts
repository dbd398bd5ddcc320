/*
 * Paints the box model of a DOM node on a canvas and puts a title with its tag, attributes and
 * size beside it. draw() fills the boxes from the outside in, then hands over to the title step.
 * That step fills in and measures the HTML title first, because its size decides where the bubble
 * is drawn and where the element is moved.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';

/**
 * Corners as x, y pairs, clockwise from the top left in an unrotated box: index 1 is the top y,
 * index 7 the y of the bottom left corner.
 */
type Quad = readonly number[];

const MAX_ATTRIBUTES_LENGTH = 50;
/**
 * Also half the arrow's width, so an arrow is 7 pixels high and 14 wide.
 */
const ARROW_HEIGHT = 7;
const ARROW_LEFT = 14;
const MARGIN = 2;

/** A node and where it lies on the canvas. */
export interface ShownHighlight {
  node: DOMNode;
  boxModel: Protocol.DOM.BoxModel;
  config: Protocol.Overlay.HighlightConfig;
}

/** Draws the boxes of a node over the picture of its page, and the node's title beside them. */
export class HighlightPainter {
  readonly #titleElement: HTMLElement;
  readonly #tagNameElement: HTMLElement;
  readonly #attributeElement: HTMLElement;
  readonly #dimensionElement: HTMLElement;

  constructor(titleElement: HTMLElement) {
    this.#titleElement = titleElement;
    this.#tagNameElement = titleElement.createChild('span', 'screencast-tag-name');
    this.#attributeElement = titleElement.createChild('span', 'screencast-attribute');
    titleElement.append(' ');
    this.#dimensionElement = titleElement.createChild('span');
  }

  hideTitle(): void {
    this.#titleElement.classList.add('hidden');
  }

  /** To be called before the page is drawn on the canvas. */
  draw(context: CanvasRenderingContext2D, highlight: ShownHighlight, width: number, height: number): void {
    const {boxModel, config} = highlight;
    // Ordered from the inside out, which the loop below relies on. Boxes without a visible color
    // drop out; a missing alpha counts as opaque.
    const boxes = [
      {quad: boxModel.content, color: config.contentColor},
      {quad: boxModel.padding, color: config.paddingColor},
      {quad: boxModel.border, color: config.borderColor},
      {quad: boxModel.margin, color: config.marginColor},
    ].filter(({quad, color}) => quad && color && color.a !== 0);

    context.save();
    // Fills a box, then cuts the next inner one out of it, so that translucent colors don't add
    // up. With four boxes the margin is filled and the border area cleared, and so on down to the
    // content, which has nothing to cut.
    for (let i = boxes.length - 1; i >= 0; i--) {
      const {r, g, b, a = 1} = boxes[i].color!;
      context.globalCompositeOperation = 'source-over';
      context.fillStyle = `rgba(${r}, ${g}, ${b}, ${a})`;
      context.fill(pathOf(boxes[i].quad));
      if (i) {
        // Erases everything already on the canvas inside the quad. A page picture drawn earlier
        // would get holes, so it has to be put beneath afterwards.
        context.globalCompositeOperation = 'destination-out';
        context.fillStyle = 'black';
        context.fill(pathOf(boxes[i - 1].quad));
      }
    }
    context.restore();
    this.#drawTitle(context, highlight, width, height);
  }

  #drawTitle(
    context: CanvasRenderingContext2D,
    {node, boxModel}: ShownHighlight,
    canvasWidth: number,
    canvasHeight: number,
  ): void {
    this.#tagNameElement.textContent = node.localName() || node.nodeName().toLowerCase();
    this.#attributeElement.textContent = describeAttributes(node);
    this.#dimensionElement.textContent = `${boxModel.width} × ${boxModel.height}`;
    // The texts and the visibility have to be set before the element is measured below.
    this.#titleElement.classList.remove('hidden');
    const width = this.#titleElement.offsetWidth + 6;
    const height = this.#titleElement.offsetHeight + 4;

    let x = Math.max(MARGIN, boxModel.margin[0]);
    // On a canvas 400 wide, a bubble of 120 for a node at 350 would end at 470, so x becomes 400 -
    // 120 - 2 = 278.
    if (x + width > canvasWidth) {
      x = canvasWidth - width - MARGIN;
    }
    const {y, arrow} = placeTitle(boxModel.margin[1], boxModel.margin[7], height, canvasHeight);

    const path = new Path2D();
    // The outline runs clockwise: the top edge is followed to the right (1), the bottom edge to
    // the left (-1). With x = 10 the tip is at 31, and the base goes from 24 to 38.
    const addArrow = (edge: number, tip: number, direction: 1 | -1): void => {
      const middle = x + ARROW_LEFT + ARROW_HEIGHT;
      path.lineTo(middle - direction * ARROW_HEIGHT, edge);
      path.lineTo(middle, tip);
      path.lineTo(middle + direction * ARROW_HEIGHT, edge);
    };
    path.moveTo(x, y);
    if (arrow === 'top') {
      addArrow(y, y - ARROW_HEIGHT, 1);
    }
    path.lineTo(x + width, y);
    path.lineTo(x + width, y + height);
    if (arrow === 'bottom') {
      addArrow(y + height, y + height + ARROW_HEIGHT, -1);
    }
    path.lineTo(x, y + height);
    path.closePath();

    const theme = ThemeSupport.instance();
    context.save();
    // Half a pixel of offset lets a line one pixel wide cover whole pixels instead of blurring
    // over two.
    context.translate(0.5, 0.5);
    context.fillStyle = theme.getComputedValue('--sys-color-yellow-container');
    context.fill(path);
    context.strokeStyle = theme.getComputedValue('--sys-color-outline');
    context.stroke(path);
    context.restore();
    this.#titleElement.style.left = `${x + 3}px`;
    this.#titleElement.style.top = `${y + 3}px`;
  }
}

function pathOf([x, y, ...others]: Quad): Path2D {
  const path = new Path2D();
  path.moveTo(x, y);
  for (let i = 0; i < others.length; i += 2) {
    path.lineTo(others[i], others[i + 1]);
  }
  path.closePath();
  return path;
}

/**
 * An id 'main' with the classes 'a  b' gives '#main.a.b'. Text over 50 characters is cut there and
 * gets an ellipsis.
 */
export function describeAttributes(node: DOMNode): string {
  const id = node.getAttribute('id');
  const classes = node.getAttribute('class');
  const text = `${id ? `#${id}` : ''}${classes ? `.${classes.trim().replaceAll(/\s+/g, '.')}` : ''}`;
  return text.length > MAX_ATTRIBUTES_LENGTH ? `${text.slice(0, MAX_ATTRIBUTES_LENGTH)}…` : text;
}

/** Below the node where there is room, else above it, else at the edge of the canvas that is next to it. */
function placeTitle(
  top: number,
  bottom: number,
  height: number,
  canvasHeight: number,
): {y: number; arrow?: 'top' | 'bottom'} {
  if (top > canvasHeight) {
    return {y: canvasHeight - height - ARROW_HEIGHT, arrow: 'bottom'};
  }
  if (bottom < 0) {
    return {y: ARROW_HEIGHT, arrow: 'top'};
  }
  // With a height of 20 on a canvas of 600, a bottom of 300 fits, as 327 < 600, and y is 303. The
  // arrow's tip is then at 296, 4 pixels inside the box.
  if (bottom + height + ARROW_HEIGHT < canvasHeight) {
    return {y: bottom + ARROW_HEIGHT - 4, arrow: 'top'};
  }
  if (top - height - ARROW_HEIGHT > 0) {
    return {y: top - height - ARROW_HEIGHT + 3, arrow: 'bottom'};
  }
  // Reached for instance by a node that fills the canvas: the title lies over it near the top,
  // without an arrow.
  return {y: ARROW_HEIGHT};
}
