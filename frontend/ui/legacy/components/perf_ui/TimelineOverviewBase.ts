import {VBox} from '#ui/legacy/widget/Widget.ts';
import {setCanvasSize} from './canvasSize.ts';
import type {TimelineOverviewCalculator} from './TimelineOverviewCalculator.ts';

/** One strip of an overview: a canvas on the axis of its pane. */
export class TimelineOverviewBase extends VBox {
  protected readonly canvas: HTMLCanvasElement;
  readonly #context: CanvasRenderingContext2D | null;
  #calculator: TimelineOverviewCalculator | null = null;

  constructor() {
    super();
    this.canvas = this.element.createChild('canvas', 'fill') as HTMLCanvasElement;
    this.#context = this.canvas.getContext('2d');
  }

  /** In device pixels. */
  width(): number {
    return this.canvas.width;
  }

  height(): number {
    return this.canvas.height;
  }

  context(): CanvasRenderingContext2D {
    if (!this.#context) {
      throw new Error('Unable to retrieve canvas context');
    }
    return this.#context;
  }

  calculator(): TimelineOverviewCalculator | null {
    return this.#calculator;
  }

  setCalculator(calculator: TimelineOverviewCalculator): void {
    this.#calculator = calculator;
  }

  /** Draws a time range in milliseconds, or all there is. */
  update(_start?: number, _end?: number): void {
    throw new Error('Not implemented');
  }

  dispose(): void {
    this.detach();
  }

  reset(): void {}

  /** The content of the info box for this position. */
  async overviewInfoPromise(_x: number): Promise<Element | null> {
    return null;
  }

  /** Returns whether the strip has handled the click. */
  onClick(_event: Event): boolean {
    return false;
  }

  /** Fits the canvas to the element, and empties it. */
  resetCanvas(): void {
    if (this.element.clientWidth) {
      this.setCanvasSize(this.element.clientWidth, this.element.clientHeight);
    }
  }

  setCanvasSize(width: number, height: number): void {
    setCanvasSize(this.canvas, width, height);
  }
}
