export const MinDeviceSize = 50;
export const MaxDeviceSize = 9999;

export interface Dimensions {
  readonly width: number;
  readonly height: number;
}

/** The thickness of each side, in device-independent pixels. */
export class Insets {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;

  constructor(left: number, top: number, right: number, bottom: number) {
    this.left = left;
    this.top = top;
    this.right = right;
    this.bottom = bottom;
  }

  isEqual(other?: Insets | null): boolean {
    return (
      this.left === other?.left && this.top === other.top && this.right === other.right && this.bottom === other.bottom
    );
  }
}

export const NO_INSETS = new Insets(0, 0, 0, 0);

export class Rect {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;

  constructor(left: number, top: number, width: number, height: number) {
    this.left = left;
    this.top = top;
    this.width = width;
    this.height = height;
  }

  isEqual(other?: Rect | null): boolean {
    return (
      this.left === other?.left && this.top === other.top && this.width === other.width && this.height === other.height
    );
  }

  scale(factor: number): Rect {
    return new Rect(this.left * factor, this.top * factor, this.width * factor, this.height * factor);
  }

  relativeTo(origin: Rect): Rect {
    return new Rect(this.left - origin.left, this.top - origin.top, this.width, this.height);
  }

  rebaseTo(origin: Rect): Rect {
    return new Rect(this.left + origin.left, this.top + origin.top, this.width, this.height);
  }
}

/**
 * The largest zoom, up to 1, at which a screen and its outline fit into the available room. Prefers a slightly smaller
 * zoom if the page then has whole pixels, because that keeps text sharp. A width or height of 0 is ignored.
 */
export function calculateFitScale(
  room: Dimensions,
  {width, height}: Dimensions,
  outline = NO_INSETS,
  insets = NO_INSETS,
): number {
  const fitting = Math.min(
    width ? room.width / (width + outline.left + outline.right) : 1,
    height ? room.height / (height + outline.top + outline.bottom) : 1,
  );
  const largest = Math.min(Math.floor(fitting * 100), 100);
  const pageWidth = width && width - insets.left - insets.right;
  const pageHeight = height && height - insets.top - insets.bottom;
  for (let percent = largest; percent > largest * 0.7; percent--) {
    if ((pageWidth * percent) % 100 === 0 && (pageHeight * percent) % 100 === 0) {
      return percent / 100;
    }
  }
  // A zoom of 0 would make all sizes infinite.
  return Math.max(largest, 1) / 100;
}
