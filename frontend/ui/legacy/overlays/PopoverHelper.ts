import type {AnchorBox} from '#core/dom_extension/AnchorBox.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {GlassPane} from './GlassPane.ts';
import styles from './popover.css?inline';

/** What there is to show for one place of the container. */
export interface PopoverRequest {
  /** The place in window coordinates, beside which the popover goes. */
  box: AnchorBox;
  /** Fills the popover; false when there is nothing to show after all. */
  show(popover: GlassPane): Promise<boolean>;
  /** Called when the popover is hidden, or was filled too late to be shown. */
  hide?(): void;
}

export type GetPopoverRequest = (event: MouseEvent | KeyboardEvent) => PopoverRequest | null;

/** Moving from one place to the next shows its popover this much sooner. */
const NEIGHBOUR_FACTOR = 0.6;

/** The one whose popover is on the screen. */
let visibleHelper: PopoverHelper | null = null;

/**
 * Shows popovers while the mouse rests over places in a container, and when Alt+ArrowDown asks for one. The mouse may
 * travel into a popover and hold it open. In the whole frontend only one popover shows at a time.
 */
export class PopoverHelper {
  readonly #container: HTMLElement;
  readonly #getRequest: GetPopoverRequest;
  readonly #jslogContext?: string;
  #disableOnClick = false;
  #showTimeout = 1000;
  #hideTimeout = 500;
  /** The latest request. Results of any other are ignored. */
  #scheduledRequest: PopoverRequest | null = null;
  /** The request whose popover is being filled. */
  #requestInProgress: PopoverRequest | null = null;
  #hideCallback: (() => void) | null = null;
  #showTimer?: number;
  #hideTimer?: number;
  readonly #listeners = new AbortController();

  constructor(container: HTMLElement, getRequest: GetPopoverRequest, jslogContext?: string) {
    this.#container = container;
    this.#getRequest = getRequest;
    this.#jslogContext = jslogContext;
    const {signal} = this.#listeners;
    container.addEventListener('mousedown', event => this.#onMouseDown(event), {signal});
    container.addEventListener('mousemove', event => this.#onMouseMove(event), {signal});
    container.addEventListener('mouseout', event => this.#onMouseOut(event), {signal});
    container.addEventListener('keyup', event => this.#onKeyUp(event), {signal});
  }

  static createPopover(jslogContext?: string): GlassPane {
    const popover = new GlassPane(`${VisualLogging.popover(jslogContext).parent('mapped')}`);
    popover.registerRequiredCSS(styles);
    popover.setSizeBehavior('MeasureContent');
    popover.setMarginBehavior('DefaultMargin');
    return popover;
  }

  /** Milliseconds. Without the second, hiding takes half as long as showing. */
  setTimeout(showTimeout: number, hideTimeout?: number): void {
    this.#showTimeout = showTimeout;
    this.#hideTimeout = typeof hideTimeout === 'number' ? hideTimeout : showTimeout / 2;
  }

  /** With this, a click hides the popover instead of requesting one. */
  setDisableOnClick(disableOnClick: boolean): void {
    this.#disableOnClick = disableOnClick;
  }

  isPopoverVisible(): boolean {
    return Boolean(this.#hideCallback);
  }

  /** Hides the popover at once and cancels pending ones. */
  hidePopover(): void {
    this.#stopShowing();
    this.#requestInProgress = null;
    this.#hideNow();
  }

  /** Leaves the container alone; call `hidePopover` first. */
  dispose(): void {
    this.#listeners.abort();
  }

  // Timers

  #startHiding(delay: number): void {
    // A pending hide keeps its time.
    if (this.#hideCallback && this.#hideTimer === undefined) {
      this.#hideTimer = window.setTimeout(() => {
        this.#hideNow();
        this.#hideTimer = undefined;
      }, delay);
    }
  }

  #stopHiding(): void {
    if (this.#hideTimer !== undefined) {
      window.clearTimeout(this.#hideTimer);
      this.#hideTimer = undefined;
      this.#stopShowing();
    }
  }

  #startShowing(event: MouseEvent | KeyboardEvent, delay: number): void {
    const {ownerDocument} = event.target as Node;
    this.#scheduledRequest = this.#getRequest(event);
    if (this.#scheduledRequest) {
      this.#showTimer = window.setTimeout(() => {
        this.#showTimer = undefined;
        this.#stopHiding();
        this.#hideNow();
        void this.#show(ownerDocument!);
      }, delay);
    }
  }

  #stopShowing(): void {
    window.clearTimeout(this.#showTimer);
    this.#showTimer = undefined;
  }

  #hideNow(): void {
    const hide = this.#hideCallback;
    this.#hideCallback = null;
    hide?.();
  }

  async #show(document: Document): Promise<void> {
    const request = this.#scheduledRequest;
    if (!request) {
      return;
    }
    const popover = PopoverHelper.createPopover(this.#jslogContext);
    this.#requestInProgress = request;
    if (!(await request.show(popover))) {
      return;
    }
    if (request !== this.#scheduledRequest || request !== this.#requestInProgress) {
      request.hide?.();
      return;
    }
    visibleHelper?.hidePopover();
    visibleHelper = this;
    const {contentElement} = popover;
    VisualLogging.setMappedParent(contentElement, this.#container);
    contentElement.style.scrollbarGutter = 'stable';
    contentElement.addEventListener('mousemove', () => this.#stopHiding(), true);
    contentElement.addEventListener(
      'mouseout',
      ({relatedTarget}) => {
        if (relatedTarget && popover.isShowing() && !contentElement.isSelfOrAncestor(relatedTarget as Node)) {
          this.#startHiding(this.#hideTimeout);
        }
      },
      true,
    );
    popover.setContentAnchorBox(request.box);
    popover.show(document);
    this.#hideCallback = () => {
      request.hide?.();
      popover.hide();
      visibleHelper = null;
    };
  }

  // Events of the container

  #isInScheduledRequest({clientX, clientY}: MouseEvent): boolean {
    return Boolean(this.#scheduledRequest?.box.contains(clientX, clientY));
  }

  #onMouseDown(event: MouseEvent): void {
    if (this.#disableOnClick) {
      this.hidePopover();
    } else if (!this.#isInScheduledRequest(event)) {
      this.#startHiding(0);
      this.#stopShowing();
      this.#startShowing(event, 0);
    }
  }

  #onMouseMove(event: MouseEvent): void {
    if (!this.#isInScheduledRequest(event)) {
      this.#startHiding(this.#hideTimeout);
    }
    this.#stopShowing();
    if (!event.buttons || !this.#disableOnClick) {
      this.#startShowing(event, this.isPopoverVisible() ? this.#showTimeout * NEIGHBOUR_FACTOR : this.#showTimeout);
    }
  }

  #onMouseOut(event: MouseEvent): void {
    if (!this.#isInScheduledRequest(event)) {
      this.#startHiding(this.#hideTimeout);
    }
    // A popover that comes only now would stay: nothing tells any more that the mouse is elsewhere.
    if (!this.#container.contains(event.relatedTarget as Node | null)) {
      this.#stopShowing();
      this.#requestInProgress = null;
    }
  }

  #onKeyUp(event: KeyboardEvent): void {
    if (event.altKey && event.key === 'ArrowDown') {
      if (this.isPopoverVisible()) {
        this.hidePopover();
      } else {
        this.#stopShowing();
        this.#startHiding(0);
        this.#startShowing(event, 0);
      }
      event.stopPropagation();
    } else if (event.key === 'Escape' && this.isPopoverVisible()) {
      this.hidePopover();
      event.stopPropagation();
    }
  }
}
