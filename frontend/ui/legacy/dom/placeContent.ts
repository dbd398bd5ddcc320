import type {Size} from './Geometry.ts';

export type AnchorBehavior = 'PreferTop' | 'PreferBottom' | 'PreferLeft' | 'PreferRight';

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Everything in CSS pixels relative to the container. */
export interface Placement {
  container: Pick<Size, 'width' | 'height'>;
  /** Room kept free at the container's edges and beside the anchor. */
  margin: number;
  maxSize: Pick<Size, 'width' | 'height'> | null;
  /** The content's natural size; absent when it takes all the room it gets. */
  natural?: Pick<Size, 'width' | 'height'>;
  scrollbar: number;
  anchor: Box | null;
  anchorBehavior: AnchorBehavior;
  /** Where the content goes without an anchor; a missing coordinate centres it. */
  position: {x: number | null; y: number | null};
  ignoreLeftMargin: boolean;
}

/** How far an anchored box is shifted along its anchor, so that its edge doesn't line up with the anchor's. */
const ANCHOR_OFFSET = 10;

type Side = 'before' | 'after';

/**
 * Places a box before or after the span [start, start + length] of an axis of the given extent: on the preferred side
 * unless it only fits on the other one.
 */
function placeBeside(
  preferred: Side,
  start: number,
  length: number,
  extent: number,
  size: number,
  margin: number,
  keepsSize: boolean,
): {position: number; size: number; fits: boolean} {
  const roomBefore = start - 2 * margin;
  const roomAfter = extent - start - length - 2 * margin;
  let side = preferred;
  if (side === 'before' && roomBefore < size && roomAfter > roomBefore) {
    side = 'after';
  }
  if (side === 'after' && roomAfter < size && roomBefore > roomAfter) {
    side = 'before';
  }
  const position = side === 'before' ? Math.max(margin, start - size - margin) : start + length + margin;
  const room = side === 'before' ? start - position - margin : extent - position - margin;
  if (!keepsSize) {
    return {position, size: Math.min(size, room), fits: true};
  }
  const fits = size <= room;
  return {position: fits || side === 'before' ? position : extent - margin - size, size, fits};
}

/** Places a box along its anchor: a little before the anchor's start or, when it covers the anchor, a little after. */
function placeAlong(
  start: number,
  extent: number,
  size: number,
  margin: number,
  fits: boolean,
  ignoreMargin: boolean,
): {position: number; size: number} {
  const last = extent - size - margin;
  const natural = Math.min(start, last);
  let position = ignoreMargin && natural < margin ? 0 : Math.max(margin, natural);
  if (!fits) {
    position = Math.min(position + ANCHOR_OFFSET, last);
  } else if (position - ANCHOR_OFFSET >= margin) {
    position -= ANCHOR_OFFSET;
  }
  return {position, size: Math.min(size, extent - position - margin)};
}

/** Where an overlay's content goes and how large it may be. */
export function placeContent(placement: Placement): Box {
  const {container, margin, maxSize, natural, scrollbar, anchor, anchorBehavior, position} = placement;
  let width = Math.min(container.width - 2 * margin, maxSize?.width ?? Infinity);
  let height = Math.min(container.height - 2 * margin, maxSize?.height ?? Infinity);
  if (natural) {
    // Content that scrolls in one direction needs room for the scrollbar in the other.
    const scrollsDown = height < natural.height;
    const scrollsAcross = width < natural.width;
    width = Math.min(width, natural.width + (scrollsDown ? scrollbar : 0));
    height = Math.min(height, natural.height + (scrollsAcross ? scrollbar : 0));
  }
  if (!anchor) {
    const x = position.x ?? (container.width - width) / 2;
    const y = position.y ?? (container.height - height) / 2;
    return {
      x,
      y,
      width: Math.min(width, container.width - x - margin),
      height: Math.min(height, container.height - y - margin),
    };
  }
  const side: Side = anchorBehavior === 'PreferTop' || anchorBehavior === 'PreferLeft' ? 'before' : 'after';
  const keepsSize = Boolean(natural);
  if (anchorBehavior === 'PreferTop' || anchorBehavior === 'PreferBottom') {
    const down = placeBeside(side, anchor.y, anchor.height, container.height, height, margin, keepsSize);
    const across = placeAlong(anchor.x, container.width, width, margin, down.fits, placement.ignoreLeftMargin);
    return {x: across.position, y: down.position, width: across.size, height: down.size};
  }
  const across = placeBeside(side, anchor.x, anchor.width, container.width, width, margin, keepsSize);
  const down = placeAlong(anchor.y, container.height, height, margin, across.fits, false);
  return {x: across.position, y: down.position, width: across.size, height: down.size};
}
