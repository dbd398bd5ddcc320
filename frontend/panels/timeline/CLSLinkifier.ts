import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import type {TraceRect} from '#models/trace/types/Events.ts';

/** A place on the page before or after a layout shift, in CSS pixels. */
export class CLSRect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;

  constructor([x, y, width, height]: TraceRect) {
    this.x = x;
    this.y = y;
    this.width = width;
    this.height = height;
  }
}

/** Writes a rectangle as a text that highlights it on the page under the pointer. */
export class Linkifier {
  linkify(object: object): Node {
    const {x, y, width, height} = object as CLSRect;
    const link = document.createElement('span');
    link.textContent = `Location: [${x},${y}], Size: [${width}x${height}]`;
    link.addEventListener('mouseover', () => OverlayModel.highlightRect({x, y, width, height}));
    link.addEventListener('mouseleave', () => OverlayModel.clearHighlight());
    return link;
  }
}
