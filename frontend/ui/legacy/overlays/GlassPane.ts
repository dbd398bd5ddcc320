import type {StyleText} from '#ui/components/helpers/adoptStyles.ts';
import {measuredScrollbarWidth} from '#ui/legacy/dom/CoreStyles.ts';
import {deepElementFromEvent} from '#ui/legacy/dom/ElementHelpers.ts';
import type {Size} from '#ui/legacy/dom/Geometry.ts';
import {type AnchorBehavior, placeContent} from '#ui/legacy/dom/placeContent.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import styles from './glassPane.css?inline';

export type {AnchorBehavior};

export type PointerEventsBehavior =
  /** The page below can't be clicked. */
  | 'BlockedByGlassPane'
  /** Only the content takes pointer events. */
  | 'PierceGlassPane'
  | 'PierceContents';

export type SizeBehavior =
  /** The content fills the room it may have. */
  | 'SetExactSize'
  | 'SetExactWidthMaxHeight'
  /** The content keeps its natural size as far as there is room. */
  | 'MeasureContent';

export type MarginBehavior = 'DefaultMargin' | 'NoMargin';

const MARGIN = 3;
const FIRST_Z_INDEX = 3000;
const Z_INDEX_STEP = 1000;

const containers = new WeakMap<Document, HTMLElement>();

/** The panes shown now, in the order in which they were shown. */
export const GlassPanePanes = new Set<GlassPane>();

/**
 * A layer over the whole document that holds one box of content, placed at a position or beside an anchor within the
 * document's container. Later panes lie above earlier ones.
 */
export class GlassPane {
  readonly #widget = new Widget(true);
  readonly element: HTMLElement;
  readonly contentElement: HTMLElement;
  #onOutsideClick: ((event: Event) => void) | null = null;
  #maxSize: Size | null = null;
  #positionX: number | null = null;
  #positionY: number | null = null;
  #anchorBox: AnchorBox | null = null;
  #anchorBehavior: AnchorBehavior = 'PreferTop';
  #sizeBehavior: SizeBehavior = 'SetExactSize';
  #marginBehavior: MarginBehavior = 'DefaultMargin';
  #ignoreLeftMargin = false;

  constructor(jslog?: string) {
    this.#widget.markAsRoot();
    this.element = this.#widget.element;
    this.contentElement = this.#widget.contentElement;
    if (jslog) {
      this.setJsLog(jslog);
    }
    this.registerRequiredCSS(styles);
    this.setPointerEventsBehavior('PierceGlassPane');
  }

  setJsLog(jslog: string): void {
    this.contentElement.setAttribute('jslog', jslog);
  }

  isShowing(): boolean {
    return this.#widget.isShowing();
  }

  registerRequiredCSS(...sheets: StyleText[]): void {
    this.#widget.registerRequiredCSS(...sheets);
  }

  setDefaultFocusedElement(element: HTMLElement | null): void {
    this.#widget.setDefaultFocusedElement(element);
  }

  setDimmed(dimmed: boolean): void {
    this.element.classList.toggle('dimmed-pane', dimmed);
  }

  setPointerEventsBehavior(behavior: PointerEventsBehavior): void {
    this.element.classList.toggle('no-pointer-events', behavior !== 'BlockedByGlassPane');
    this.contentElement.classList.toggle('no-pointer-events', behavior === 'PierceContents');
  }

  setOutsideClickCallback(callback: ((event: Event) => void) | null): void {
    this.#onOutsideClick = callback;
  }

  setMaxContentSize(size: Size | null): void {
    this.#maxSize = size;
    this.positionContent();
  }

  setSizeBehavior(behavior: SizeBehavior): void {
    this.#sizeBehavior = behavior;
    this.positionContent();
  }

  /** Relative to the container; a null centres the content in that direction. */
  setContentPosition(x: number | null, y: number | null): void {
    this.#positionX = x;
    this.#positionY = y;
    this.positionContent();
  }

  /** The box, in window coordinates, beside which the content goes. */
  setContentAnchorBox(anchorBox: AnchorBox | null): void {
    this.#anchorBox = anchorBox;
    this.positionContent();
  }

  /** Takes effect at the next placement, as the two below do. */
  setAnchorBehavior(behavior: AnchorBehavior): void {
    this.#anchorBehavior = behavior;
  }

  setMarginBehavior(behavior: MarginBehavior): void {
    this.#marginBehavior = behavior;
  }

  setIgnoreLeftMargin(ignore: boolean): void {
    this.#ignoreLeftMargin = ignore;
  }

  show(document: Document): void {
    if (this.isShowing()) {
      return;
    }
    this.element.style.zIndex = `${FIRST_Z_INDEX + Z_INDEX_STEP * GlassPanePanes.size}`;
    this.element.setAttribute('data-rorezuvu-glass-pane', '');
    document.body.addEventListener('mousedown', this.#onPress, true);
    document.body.addEventListener('pointerdown', this.#onPress, true);
    this.#widget.show(document.body);
    GlassPanePanes.add(this);
    this.positionContent();
  }

  hide(): void {
    if (!this.isShowing()) {
      return;
    }
    GlassPanePanes.delete(this);
    const {body} = this.element.ownerDocument;
    body.removeEventListener('mousedown', this.#onPress, true);
    body.removeEventListener('pointerdown', this.#onPress, true);
    this.#widget.detach();
  }

  readonly #onPress = (event: Event): void => {
    const target = this.#onOutsideClick && deepElementFromEvent(event);
    if (target && !this.contentElement.isSelfOrAncestor(target) && !this.#isBelowPaneOf(target)) {
      this.#onOutsideClick?.(event);
    }
  };

  /** A press in a menu that was opened from this pane's content isn't one outside. */
  #isBelowPaneOf(target: Node): boolean {
    const panes = [...GlassPanePanes];
    return panes.slice(panes.indexOf(this) + 1).some(({element}) => element.isSelfOrAncestor(target));
  }

  /** Whether the element lies in this pane or in one above it. */
  isBelowOrHolds(element: Element): boolean {
    return this.element.isSelfOrAncestor(element) || this.#isBelowPaneOf(element);
  }

  positionContent(): void {
    if (!this.isShowing()) {
      return;
    }
    const {contentElement} = this;
    const {style} = contentElement;
    const container = this.#container();
    const measures = this.#sizeBehavior === 'MeasureContent';
    if (measures) {
      contentElement.positionAt(0, 0);
      style.width = style.maxWidth = style.height = style.maxHeight = '';
    }
    const {x, y, width, height} = placeContent({
      container: {width: container.offsetWidth, height: container.offsetHeight},
      margin: this.#marginBehavior === 'NoMargin' ? 0 : MARGIN,
      maxSize: this.#maxSize,
      natural: measures ? contentElement.getBoundingClientRect() : undefined,
      scrollbar: measuredScrollbarWidth(this.element.ownerDocument),
      anchor: this.#anchorBox?.relativeToElement(container) ?? null,
      anchorBehavior: this.#anchorBehavior,
      position: {x: this.#positionX, y: this.#positionY},
      ignoreLeftMargin: this.#ignoreLeftMargin,
    });
    style.width = `${width}px`;
    if (this.#sizeBehavior === 'SetExactWidthMaxHeight') {
      style.maxHeight = `${height}px`;
    } else {
      style.height = `${height}px`;
    }
    contentElement.positionAt(x, y, container);
    this.#widget.doResize();
  }

  /** What hangs on something beside the container, such as the toolbar of device mode, may use the whole window. */
  #container(): HTMLElement {
    const document = this.element.ownerDocument;
    const container = GlassPane.container(document);
    if (!this.#anchorBox) {
      return container;
    }
    const {x, y, width, height} = this.#anchorBox.relativeToElement(container);
    const isWithin = (position: number, size: number) => position >= 0 && position <= size;
    return isWithin(x + width / 2, container.offsetWidth) && isWithin(y + height / 2, container.offsetHeight)
      ? container
      : document.body;
  }

  widget(): Widget {
    return this.#widget;
  }

  /** Panes of the element's document are placed within it from now on. */
  static setContainer(element: HTMLElement): void {
    containers.set(element.ownerDocument, element);
    GlassPane.containerMoved(element);
  }

  static container(document: Document): HTMLElement {
    return containers.get(document) ?? document.body;
  }

  /** To be called whenever the container has changed its place or size. */
  static containerMoved(element: HTMLElement): void {
    for (const pane of GlassPanePanes) {
      if (pane.element.ownerDocument === element.ownerDocument) {
        pane.positionContent();
      }
    }
  }
}
