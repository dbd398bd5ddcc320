import type {EventDescriptor, EventListener} from '#core/common/events/EventTarget.ts';
import {type EventTypes, Window, type WindowValues} from './OverviewWindow.ts';
import {type Calculator, TimelineGrid} from './TimelineGrid.ts';

/** A strip with a time axis, and over it the window that picks a part of the axis. */
export class OverviewGrid {
  readonly element = document.createElement('div');
  readonly #grid = new TimelineGrid();
  readonly #window: Window;

  /** The prefix begins the ids of the elements. */
  constructor(prefix: string, calculator?: Calculator) {
    this.element.id = `${prefix}-overview-container`;
    this.#grid.element.id = `${prefix}-overview-grid`;
    this.#grid.setScrollTop(0);
    this.element.append(this.#grid.element);
    this.#window = new Window(this.element, this.#grid.dividersLabelBarElement, calculator);
  }

  clientWidth(): number {
    return this.element.clientWidth;
  }

  // The axis

  updateDividers(calculator: Calculator): void {
    this.#grid.updateDividers(calculator);
  }

  addEventDividers(dividers: Iterable<Element>): void {
    this.#grid.addEventDividers(dividers);
  }

  removeEventDividers(): void {
    this.#grid.removeEventDividers();
  }

  // The window

  addEventListener<T extends keyof EventTypes>(
    eventType: T,
    listener: EventListener<EventTypes, T>,
    thisObject?: unknown,
  ): EventDescriptor {
    return this.#window.addEventListener(eventType, listener, thisObject);
  }

  reset(): void {
    this.#window.reset();
  }

  windowLeftRatio(): number {
    return this.#window.windowLeftRatio || 0;
  }

  windowRightRatio(): number {
    return this.#window.windowRightRatio || 0;
  }

  setWindowRatio(leftRatio: number, rightRatio: number): void {
    this.#window.setWindowRatio(leftRatio, rightRatio);
  }

  calculateWindowValue(): WindowValues {
    return this.#window.calculateWindowValue();
  }

  zoom(factor: number, referenceRatio: number): void {
    this.#window.zoom(factor, referenceRatio);
  }

  setResizeEnabled(enabled: boolean): void {
    this.#window.setResizeEnabled(enabled);
  }

  /** The handler is asked first when the strip is clicked, and returns whether that was all. */
  setClickHandler(handler: ((event: Event) => boolean) | null): void {
    this.#window.setClickHandler(handler);
  }

  enableCreateBreadcrumbsButton(): HTMLElement {
    return this.#window.enableCreateBreadcrumbsButton();
  }

  set showingScreenshots(isShowing: boolean) {
    this.#window.showingScreenshots = isShowing;
  }
}
