/*
 * Adds a life cycle to the styled element: connecting restores scroll positions and reports the
 * widget as shown, disconnecting reports it as hidden. One resize observer, made with the first
 * widget, serves them all, and scroll positions lie in a weak map beside it. Focus goes to the
 * default element, the widget itself or a shown widget inside it.
 */
import {XElement} from './XElement.ts';

const scrollPositions = new WeakMap<Element, {scrollLeft: number; scrollTop: number}>();
let sizeObserver: ResizeObserver | null = null;

/** A widget for markup written by hand: it knows when it is shown, hidden and resized, and keeps focus and scrolling. */
export class XWidget extends XElement {
  protected static override readonly initialStyle = {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'stretch',
    justifyContent: 'flex-start',
    contain: 'layout style',
  };

  #visible = false;
  #defaultFocusedElement: HTMLElement | null = null;
  #scrolledElements: Element[] = [];
  onShownCallback?: () => void;
  onHiddenCallback?: () => void;
  onResizedCallback?: () => void;

  constructor() {
    super();
    sizeObserver ??= new ResizeObserver(entries => {
      for (const {target} of entries) {
        const widget = target as XWidget;
        // Leaving the page changes the size to zero as well, and that report arrives after the
        // widget was hidden, so it is dropped.
        if (widget.#visible) {
          widget.onResizedCallback?.();
        }
      }
    });
    sizeObserver.observe(this);
    this.setElementsToRestoreScrollPositionsFor([this]);
  }

  isShowing(): boolean {
    return this.#visible;
  }

  setElementsToRestoreScrollPositionsFor(elements: Element[]): void {
    // The old listeners go first, so elements no longer listed stop recording. The static handler
    // is the same function for each widget, which lets it be removed again.
    for (const element of this.#scrolledElements) {
      element.removeEventListener('scroll', XWidget.storeScrollPosition);
    }
    this.#scrolledElements = elements;
    for (const element of elements) {
      element.addEventListener('scroll', XWidget.storeScrollPosition, {passive: true});
    }
  }

  static storeScrollPosition(event: Event): void {
    const {scrollLeft, scrollTop} = event.currentTarget as Element;
    scrollPositions.set(event.currentTarget as Element, {scrollLeft, scrollTop});
  }

  restoreScrollPositions(): void {
    for (const element of this.#scrolledElements) {
      // An element that was never scrolled has no entry, and assigning undefined changes nothing.
      Object.assign(element, scrollPositions.get(element));
    }
  }

  override connectedCallback(): void {
    super.connectedCallback();
    // Set before the callback, so that `onShownCallback` can already call `focus()`, which does
    // nothing while the widget is hidden.
    this.#visible = true;
    this.restoreScrollPositions();
    this.onShownCallback?.();
  }

  disconnectedCallback(): void {
    this.#visible = false;
    this.onHiddenCallback?.();
  }

  setDefaultFocusedElement(element: HTMLElement | null): void {
    if (element && !this.isSelfOrAncestor(element)) {
      throw new Error('Default focus must be descendant');
    }
    this.#defaultFocusedElement = element;
  }

  override focus(): void {
    if (!this.#visible) {
      return;
    }
    const target = this.#focusTarget();
    if (!target || target.hasFocus()) {
      return;
    }
    // Calling `this.focus()` here would enter this override again without end, so the native
    // method is used.
    if (target === this) {
      super.focus();
    } else {
      target.focus();
    }
  }

  #focusTarget(): HTMLElement | null {
    // Checked again because the element may have been moved out of the widget since it was set.
    if (this.#defaultFocusedElement && this.isSelfOrAncestor(this.#defaultFocusedElement)) {
      return this.#defaultFocusedElement;
    }
    if (this.tabIndex !== -1) {
      return this;
    }
    let node = this.traverseNextNode(this);
    // Hidden widgets are passed over. The one found applies the same rules in its own `focus()`,
    // so the search can go on deeper.
    while (node && !(node instanceof XWidget && node.#visible)) {
      node = node.traverseNextNode(this);
    }
    return node;
  }
}
customElements.define('x-widget', XWidget);
