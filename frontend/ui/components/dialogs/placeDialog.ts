/** The depth of the zone between anchor and dialog in which the pointer may travel. */
export const CONNECTOR_HEIGHT = 10;
/** The distance that a dialog of maximum size keeps from the window's edges. */
export const DIALOG_PADDING_FROM_WINDOW = 30;

export type DialogVerticalPosition = 'top' | 'bottom' | 'auto';
export type DialogHorizontalAlignment = 'left' | 'right' | 'center' | 'auto';

export interface Box {
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  readonly left: number;
}

/** Everything in CSS pixels of the viewport. */
export interface DialogPlacement {
  /** The part of the page that the inspector takes. */
  area: Box;
  anchor: Box;
  page: {width: number; height: number};
  /** The dialog's natural size. */
  size: {width: number; height: number};
  position: DialogVerticalPosition;
  alignment: DialogHorizontalAlignment;
}

export interface PlacedDialog {
  position: 'top' | 'bottom';
  alignment: 'left' | 'right' | 'center';
  /** Distances from the viewport's edges; the other two are open. */
  inset: Partial<Box>;
  maxWidth: number;
  maxHeight: number;
  /** The anchor, grown toward the dialog. */
  hitArea: {x: number; y: number; width: number; height: number};
}

/** Places a dialog above or below its anchor, and no larger than the room there. */
export function placeDialog(placement: DialogPlacement): PlacedDialog {
  const {area, anchor, page, size} = placement;
  const areaWidth = area.right - area.left;
  const areaHeight = area.bottom - area.top;
  const center = (anchor.left + anchor.right) / 2;
  const hitWidth = anchor.right - anchor.left + CONNECTOR_HEIGHT;

  let {position, alignment} = placement;
  if (alignment === 'auto') {
    alignment = area.right - anchor.left > anchor.right - area.left ? 'left' : 'right';
  }
  if (position === 'auto') {
    const fitsBelow = anchor.bottom + size.height <= areaHeight;
    position = !fitsBelow && anchor.top - size.height > area.top ? 'top' : 'bottom';
  }

  const inset: Partial<{-readonly [K in keyof Box]: number}> = {};
  let maxWidth: number;
  let hitX: number;
  switch (alignment) {
    case 'left':
      inset.left = Math.max(anchor.left, area.left);
      maxWidth = area.right - inset.left - DIALOG_PADDING_FROM_WINDOW;
      hitX = anchor.left;
      break;
    case 'right':
      inset.right = Math.max(page.width - anchor.right, page.width - area.right);
      maxWidth = page.width - inset.right - area.left - DIALOG_PADDING_FROM_WINDOW;
      hitX = page.width - inset.right - hitWidth;
      break;
    case 'center': {
      maxWidth = areaWidth - DIALOG_PADDING_FROM_WINDOW;
      const width = Math.min(maxWidth, size.width);
      inset.left = Math.min(Math.max(center - width / 2, area.left), area.right - width);
      hitX = center - hitWidth / 2;
      break;
    }
    default:
      throw new Error(`Unknown alignment type: ${alignment}`);
  }

  let maxHeight: number;
  let hitY: number;
  switch (position) {
    case 'top':
      inset.bottom = page.height - anchor.top;
      maxHeight = areaHeight - inset.bottom - DIALOG_PADDING_FROM_WINDOW;
      hitY = anchor.top - CONNECTOR_HEIGHT;
      break;
    case 'bottom':
      inset.top = anchor.bottom;
      maxHeight = areaHeight - (anchor.bottom - area.top) - DIALOG_PADDING_FROM_WINDOW;
      hitY = anchor.top;
      break;
    default:
      throw new Error(`Unknown position type: ${position}`);
  }
  return {
    position,
    alignment,
    inset,
    maxWidth,
    maxHeight,
    hitArea: {x: hitX, y: hitY, width: hitWidth, height: anchor.bottom - anchor.top + CONNECTOR_HEIGHT},
  };
}
