import {clamp} from '#core/platform/NumberUtilities.ts';

const GAP_X = 10;
const GAP_Y = 6;

/** The box beside the pointer that tells about what is under it. */
export class ChartPopover {
  readonly element: HTMLElement;
  /** Added to the vertical gap. */
  yAdjustment = 0;
  /** Identifies the content, so that it is not built again while the pointer stays on the same target. */
  #subject: string | null = null;

  constructor(element: HTMLElement) {
    this.element = element;
  }

  show(subject: string, createContent: () => Node | null | undefined): void {
    if (subject !== this.#subject) {
      const content = createContent();
      this.element.replaceChildren(...(content ? [content] : []));
      this.#subject = subject;
    }
  }

  setContent(content: Node): void {
    this.element.replaceChildren(content);
    this.#subject = null;
  }

  hide(): void {
    this.element.replaceChildren();
    this.#subject = null;
  }

  /** In a corner beside the anchor where the box fits without covering it. */
  placeAt(anchorX: number, anchorY: number): void {
    const {element} = this;
    const parent = element.parentElement;
    if (!parent || !element.hasChildNodes()) {
      return;
    }
    const {offsetWidth: width, offsetHeight: height} = element;
    const gapY = GAP_Y + this.yAdjustment;
    const candidates = [anchorX + GAP_X, anchorX - GAP_X - width].flatMap(x =>
      [anchorY + gapY, anchorY - GAP_Y + this.yAdjustment - height].map(y => {
        const left = clamp(x, 0, Math.max(parent.clientWidth - width, 0));
        const top = clamp(y, 0, Math.max(parent.clientHeight - height, 0));
        const pointerY = anchorY + this.yAdjustment;
        return {
          left,
          top,
          isBeside: anchorX <= left || anchorX >= left + width,
          isAboveOrBelow: pointerY <= top || pointerY >= top + height,
        };
      }),
    );
    const {left, top} =
      candidates.find(({isBeside, isAboveOrBelow}) => isBeside && isAboveOrBelow) ??
      candidates.find(({isBeside, isAboveOrBelow}) => isBeside || isAboveOrBelow) ??
      candidates[3];
    element.style.left = `${left}px`;
    element.style.top = `${top}px`;
  }
}
