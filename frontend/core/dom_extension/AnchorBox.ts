/** A rectangle in the coordinates of a window. */
export class AnchorBox {
  x: number;
  y: number;
  width: number;
  height: number;

  constructor(x = 0, y = 0, width = 0, height = 0) {
    this.x = x;
    this.y = y;
    this.width = width;
    this.height = height;
  }

  /** Edges count as inside. */
  contains(x: number, y: number): boolean {
    return x >= this.x && x <= this.x + this.width && y >= this.y && y <= this.y + this.height;
  }

  /**
   * Moves the origin to the corner of the given box and keeps the size: a box at 30, 40 relative
   * to one at 10, 10 lies at 20, 30.
   */
  relativeTo(box: AnchorBox): AnchorBox {
    return new AnchorBox(this.x - box.x, this.y - box.y, this.width, this.height);
  }

  relativeToElement(element: Element): AnchorBox {
    return this.relativeTo(element.boxInWindow(element.window()));
  }

  equals(other: AnchorBox | null | undefined): boolean {
    // A missing box ends the chain here with false, before its fields are read.
    return (
      Boolean(other) &&
      this.x === other!.x &&
      this.y === other!.y &&
      this.width === other!.width &&
      this.height === other!.height
    );
  }
}
