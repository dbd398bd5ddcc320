import {clamp} from '#core/platform/NumberUtilities.ts';
import type {NetworkWaterfallColumn} from '../time/NetworkWaterfallColumn.ts';
import type {NetworkDataGrid} from './NetworkDataGrid.ts';

/** Wheel events with shorter pauses belong to one movement. Smooth scrolling would delay them. */
const WHEEL_PAUSE = 80;
/** A smooth scroll is over after this time, also in a busy page. */
const SCROLL_DURATION = 1000;

/** Scrolls the grid and the waterfall beside it as one. With the waterfall, a strip at its edge has the scroll bar. */
export class JoinedScrollers {
  readonly strip: HTMLElement;
  readonly #stripContent: HTMLElement;
  readonly #dataGrid: NetworkDataGrid;
  readonly #gridScroller: HTMLElement;
  readonly #waterfall: NetworkWaterfallColumn;
  /** The element that scrolls the rows: the grid's container or the strip. */
  #active: HTMLElement;
  #stripWidthIsStale = true;
  #lastWheelTime = 0;
  /** Where the last wheel event began and where it leads to. */
  #wheelMove = {from: 0, to: 0};
  #lastTouchY: number | null = null;

  constructor(dataGrid: NetworkDataGrid, waterfall: NetworkWaterfallColumn) {
    this.#dataGrid = dataGrid;
    this.#waterfall = waterfall;
    this.#gridScroller = dataGrid.scrollContainer;
    this.#active = this.#gridScroller;
    this.strip = waterfall.contentElement.createChild('div', 'network-waterfall-v-scroll');
    this.#stripContent = this.strip.createChild('div', 'network-waterfall-v-scroll-content');

    waterfall.element.addEventListener('wheel', event => this.#onMouseWheel(event), {passive: true});
    this.#gridScroller.addEventListener(
      'wheel',
      event => {
        event.consume(true);
        this.#onMouseWheel(event);
      },
      true,
    );
    for (const scrolled of [waterfall.element, this.#gridScroller]) {
      scrolled.addEventListener('touchstart', event => this.#onTouchStart(event), {passive: true});
      scrolled.addEventListener('touchmove', event => this.#onTouchMove(event), {passive: true});
      scrolled.addEventListener('touchend', () => this.#onTouchEnd(), {passive: true});
    }
    dataGrid.addEventListener('PaddingChanged', () => {
      this.stripChanged();
      this.sync();
    });
  }

  get scrollTop(): number {
    return this.#active.scrollTop;
  }

  /** Call this when the waterfall has been shown, so that the rows stay where they are. */
  useStrip(scrollTop: number): void {
    this.#active = this.strip;
    // The strip must first be as long as the rows, or it can't scroll that far.
    this.sync();
    this.strip.scrollTop = scrollTop;
    this.sync();
    this.#dataGrid.setScrollContainer(this.strip);
  }

  useGrid(): void {
    this.#active = this.#gridScroller;
    this.#dataGrid.setScrollContainer(this.#gridScroller);
  }

  /** Call this when the width of the strip's scroll bar may have changed. */
  stripChanged(): void {
    this.#stripWidthIsStale = true;
  }

  sync(): void {
    if (!this.#waterfall.isShowing()) {
      return;
    }
    this.#stripContent.style.height = `${this.#gridScroller.scrollHeight - this.#dataGrid.headerHeight()}px`;
    if (this.#stripWidthIsStale) {
      this.#stripWidthIsStale = false;
      // Bars must not end below the scroll bar.
      this.#waterfall.setRightPadding(this.strip.offsetWidth - this.#stripContent.offsetWidth);
    }
    this.#gridScroller.scrollTop = this.strip.scrollTop;
  }

  #onMouseWheel(event: WheelEvent): void {
    this.#dataGrid.willScroll(event.deltaY < 0);
    const pause = Date.now() - this.#lastWheelTime;
    const {scrollTop, scrollHeight, clientHeight} = this.#active;
    const {from, to} = this.#wheelMove;
    // This event ends a smooth scroll that is still on its way, so it also has to scroll the rest of that way.
    const isOnItsWay = pause < SCROLL_DURATION && Math.abs(scrollTop - to) <= Math.abs(from - to);
    const top = clamp((isOnItsWay ? to : scrollTop) + event.deltaY, 0, scrollHeight - clientHeight);
    this.#active.scrollTo({top, behavior: pause < WHEEL_PAUSE ? 'instant' : 'smooth'});
    this.sync();
    this.#wheelMove = {from: scrollTop, to: top};
    this.#lastWheelTime = Date.now();
  }

  #onTouchStart(event: TouchEvent): void {
    this.#lastTouchY = event.changedTouches[0].pageY;
  }

  #onTouchMove(event: TouchEvent): void {
    if (this.#lastTouchY !== null) {
      const {pageY} = event.changedTouches[0];
      this.#active.scrollBy({top: this.#lastTouchY - pageY, behavior: 'instant'});
      this.sync();
      this.#lastTouchY = pageY;
    }
  }

  #onTouchEnd(): void {
    this.#lastTouchY = null;
  }
}
