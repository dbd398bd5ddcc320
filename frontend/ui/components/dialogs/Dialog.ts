/*
 * Shows a native modal dialog, placed by an anchor or centred in an area. The first render creates
 * the native element, and showing and closing wait for RenderCoordinator.write. #show places the
 * dialog, opens it and then measures it; later pointer and wheel events are compared with those
 * measured bounds and with the hit area found on placing. Two flags cover the time between a
 * request and its write. Observers and window listeners run while the element is connected, the
 * key listener only while the dialog is shown.
 */
import '#core/dom_extension/dom_extension.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {isEscKey} from '#core/platform/KeyboardUtilities.ts';
import {type WindowBoundsService, WindowBoundsServiceImpl} from '#services/window_bounds/window_bounds.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '../buttons/Button.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {isScheduledRender, scheduleRender} from '../helpers/ScheduledRender.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import styles from './dialog.css?inline';
import {openDialogs} from './openDialogs.ts';
import {
  type Box,
  DIALOG_PADDING_FROM_WINDOW,
  type DialogHorizontalAlignment,
  type DialogVerticalPosition,
  placeDialog,
} from './placeDialog.ts';
import {addRenderedProperties} from './renderedProperties.ts';

const UIStrings = {close: 'Close'} as const;
const str_ = i18n.registerUIStrings('ui/components/dialogs/Dialog', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const DIALOG_SIDE_PADDING = 5;
export const DIALOG_VERTICAL_PADDING = 3;
/** How far the dialog slides out of its anchor. */
const SLIDE_DISTANCE = 20;

/** The origin of a dialog in the middle of the window. */
export const MODAL = 'MODAL';

/**
 * An anchor without size: boxOf gives it the same left and right, and the same top and bottom.
 */
export interface Point {
  readonly x: number;
  readonly y: number;
}

export type DialogAnchor = HTMLElement | Point | Box;
/**
 * A function is asked on each placing and again when nodes around the dialog change, so its answer
 * may vary. Null leaves the dialog without inline placement.
 */
export type DialogOrigin = DialogAnchor | (() => DialogAnchor) | typeof MODAL | null;

/** The pointer moved away from both the dialog and its anchor. */
export class PointerLeftDialogEvent extends Event {
  static readonly eventName = 'pointerleftdialog';
  constructor() {
    // Composed, like the other two events, so it passes the shadow roots around the dialog and
    // reaches listeners further out, unless an owner stops it as ButtonDialog does with clicks
    // outside.
    super(PointerLeftDialogEvent.eventName, {bubbles: true, composed: true});
  }
}

/** The owner decides whether the dialog closes. */
export class ClickOutsideDialogEvent extends Event {
  static readonly eventName = 'clickoutsidedialog';
  constructor() {
    super(ClickOutsideDialogEvent.eventName, {bubbles: true, composed: true});
  }
}

/** Escape, scrolling outside, resizing the window or the loss of its anchor closed the dialog. */
export class ForcedDialogClose extends Event {
  static readonly eventName = 'forceddialogclose';
  constructor() {
    super(ForcedDialogClose.eventName, {bubbles: true, composed: true});
  }
}

/** A modal dialog that shows its children in the middle of the window, or above or below an anchor. */
export class Dialog extends HTMLElement {
  /**
   * With "declare" these lines create no instance fields. Real fields would start as undefined on
   * each instance and cover the defaults that are given to addRenderedProperties below the class.
   */
  declare origin: DialogOrigin;
  declare position: DialogVerticalPosition;
  declare horizontalAlignment: DialogHorizontalAlignment;
  /** The x coordinate up to which the content reaches at least; by default the middle of the anchor. */
  declare getConnectorCustomXPosition: (() => number) | null;
  /** Called each time the dialog has been shown. */
  declare dialogShownCallback: (() => unknown) | null;
  declare closeOnESC: boolean;
  declare closeOnScroll: boolean;
  declare closeButton: boolean;
  declare dialogTitle: string;
  declare jslogContext: string;

  readonly #shadow = this.attachShadow({mode: 'open'});
  #windowBoundsService: WindowBoundsService = WindowBoundsServiceImpl.instance();
  /**
   * The element that has the wheel listener now. It is kept so that the listener can be removed
   * from it even after the service has changed.
   */
  #boundingElement?: HTMLElement;
  #dialog: HTMLDialogElement | null = null;
  /**
   * True from a request to show until its write runs. Clearing it in between cancels the request.
   */
  #isShowPending = false;
  /**
   * True from a request to close until #hide. Further requests and forced closings are ignored in
   * that time.
   */
  #isClosing = false;
  /**
   * This object and #dialogBounds stay the same for the element's life and are changed in place,
   * so whoever got them from a getter sees later values.
   */
  readonly #hitArea = new DOMRect();
  readonly #dialogBounds = new DOMRect();
  /** Where the anchor was when the dialog was placed. */
  #anchorBox: Box | null = null;
  #bestVerticalPosition: 'top' | 'bottom' | null = null;
  #bestHorizontalAlignment: 'left' | 'right' | 'center' | null = null;
  readonly #sizeObserver = new ResizeObserver(() => this.#measure());
  readonly #contentObserver = new MutationObserver(records => {
    // Changes among the dialog's own children are ignored. One change elsewhere is enough to look
    // at the anchor again.
    if (records.some(({target}) => !this.contains(target))) {
      this.#followAnchor();
    }
  });

  get windowBoundsService(): WindowBoundsService {
    return this.#windowBoundsService;
  }

  set windowBoundsService(service: WindowBoundsService) {
    this.#windowBoundsService = service;
    // An element outside the page has nothing to move over; connectedCallback will start with the
    // new service.
    if (this.isConnected) {
      this.#followWindow();
    }
    void scheduleRender(this, this.render);
  }

  get bestVerticalPosition(): 'top' | 'bottom' | null {
    return this.#bestVerticalPosition;
  }

  get bestHorizontalAlignment(): 'left' | 'right' | 'center' | null {
    return this.#bestHorizontalAlignment;
  }

  /** Where the pointer may be without having left the dialog. */
  getHitArea(): DOMRect {
    return this.#hitArea;
  }

  getDialogBounds(): DOMRect {
    return this.#dialogBounds;
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
    this.style.setProperty('--dialog-padding', `${DIALOG_VERTICAL_PADDING}px ${DIALOG_SIDE_PADDING}px`);
    window.addEventListener('resize', this.#onWindowChanged);
    this.#followWindow();
    // Leaving the page stopped this observer, and render starts it only when it creates the native
    // dialog. After a return it has to be started here.
    if (this.#dialog) {
      this.#sizeObserver.observe(this.#dialog);
    }
    void scheduleRender(this, this.render);
  }

  disconnectedCallback(): void {
    window.removeEventListener('resize', this.#onWindowChanged);
    this.#leaveWindow();
    this.#sizeObserver.disconnect();
    // A request that still waits for its write must not open the dialog if the element is put back
    // before then.
    this.#isShowPending = false;
    if (this.#dialog?.open) {
      // Called directly, as #close would wait for a write. No event is sent, since the page, not
      // the user, removed the dialog.
      this.#hide();
    }
  }

  #followWindow(): void {
    // Ends the former watch first, so that no more than one element has the listener.
    this.#leaveWindow();
    this.#boundingElement = this.#windowBoundsService.getRorEzuvuBoundingElement();
    // Passive is possible because #onWheel never prevents the scrolling.
    this.#boundingElement.addEventListener('wheel', this.#onWheel, {passive: true});
    // Only added and removed nodes are noticed, at any depth. A changed style or attribute alone
    // doesn't start a check of the anchor.
    this.#contentObserver.observe(this.#boundingElement, {childList: true, subtree: true});
  }

  #leaveWindow(): void {
    this.#boundingElement?.removeEventListener('wheel', this.#onWheel);
    this.#contentObserver.disconnect();
  }

  // Showing and hiding

  async setDialogVisible(visible: boolean): Promise<void> {
    if (visible) {
      await this.#show();
    } else {
      await this.#close();
    }
  }

  /**
   * Resolves after the callback has finished. If the dialog is already open, or a request is
   * pending or gets cancelled, the callback isn't called by this request.
   */
  async #show(): Promise<void> {
    if (this.#isShowPending || this.#dialog?.open) {
      return;
    }
    this.#isShowPending = true;
    const isShown = await RenderCoordinator.write(() => {
      // The owner's last render may request it after both were removed from the page.
      const isWanted = this.#isShowPending && this.isConnected;
      this.#isShowPending = false;
      if (!isWanted) {
        return false;
      }
      // The order matters: the position is set before the dialog appears, while its bounds can be
      // read only afterwards, because a closed dialog has no box.
      this.#place();
      this.#getDialog().showModal();
      openDialogs.add(this);
      this.#measure();
      document.body.addEventListener('keydown', this.#onKeyDown);
      return true;
    });
    if (isShown) {
      await this.dialogShownCallback?.();
    }
  }

  /**
   * Clearing the flag first lets a close overtake a show that hasn't been written yet. An open
   * dialog is hidden in a write of its own.
   */
  async #close(): Promise<void> {
    this.#isShowPending = false;
    if (!this.#isClosing && this.#dialog?.open) {
      this.#isClosing = true;
      await RenderCoordinator.write(() => this.#hide());
    }
  }

  /**
   * Unlike #close it doesn't wait for a write, so the dialog is already closed when the event goes
   * out and when the caller continues.
   */
  closeAtOnce(): void {
    this.#hide();
    this.dispatchEvent(new ForcedDialogClose());
  }

  /**
   * The common end of all ways to close. On a dialog that is already closed it does no harm, as
   * the native close then does nothing.
   */
  #hide(): void {
    openDialogs.delete(this);
    this.#isClosing = false;
    this.#hitArea.width = 0;
    this.removeAttribute('open');
    this.#dialog?.close();
    document.body.removeEventListener('keydown', this.#onKeyDown);
  }

  #forceClose(): void {
    // Dispatched once, even if more keys and wheel events arrive before the dialog closes.
    if (!this.#isClosing) {
      // Sets #isClosing before it first waits, so a second call already stops at the check above.
      // The callers have made sure that the dialog is open.
      void this.#close();
      this.dispatchEvent(new ForcedDialogClose());
    }
  }

  #getDialog(): HTMLDialogElement {
    if (!this.#dialog) {
      throw new Error('Dialog not found');
    }
    return this.#dialog;
  }

  /**
   * Runs after showing, after following the anchor and whenever the size changes. The edges that
   * contains reads follow from these four values.
   */
  #measure(): void {
    const {x, y, width, height} = this.#getDialog().getBoundingClientRect();
    Object.assign(this.#dialogBounds, {x, y, width, height});
  }

  /**
   * Runs before the dialog opens and again while it is open, when the anchor has moved. It
   * therefore starts from a clean inline style each time.
   */
  #place(): void {
    const dialog = this.#getDialog();
    const {style} = dialog;
    const setInset = (inset: Partial<Box>): void => {
      for (const side of ['top', 'right', 'bottom', 'left'] as const) {
        // Sides left out become "auto": {top: 0, left: 0} frees right and bottom, so that they
        // don't stretch or squeeze the dialog.
        style.setProperty(side, side in inset ? `${inset[side]}px` : 'auto');
      }
    };
    // Limits from the last time must not affect the natural size.
    dialog.removeAttribute('style');
    const {origin} = this;
    if (origin === null) {
      return;
    }
    const area = this.#boundingElement!.getBoundingClientRect();
    const page = {width: document.body.clientWidth, height: window.innerHeight};
    if (origin === MODAL) {
      // Right and bottom count from the far edges of the page: if it is 1000 pixels wide and the
      // area ends at 900, right is 100. The automatic margins then centre the dialog between the
      // four insets.
      setInset({
        top: area.top,
        left: area.left,
        right: page.width - area.right,
        bottom: Math.max(0, page.height - area.bottom),
      });
      style.margin = 'auto';
      style.maxWidth = `${area.width - DIALOG_PADDING_FROM_WINDOW}px`;
      style.maxHeight = `${area.height - DIALOG_PADDING_FROM_WINDOW}px`;
      return;
    }

    const anchor = boxOf(typeof origin === 'function' ? origin() : origin);
    this.#anchorBox = anchor;
    style.margin = '0';
    // Moves the dialog to the corner, without limits, so that its natural size doesn't depend on
    // where it stood.
    setInset({top: 0, left: 0});
    // The class is needed only for this reading. Asking for the box forces the layout at once, so
    // nothing is painted in between.
    dialog.classList.add('measuring');
    const size = dialog.getBoundingClientRect();
    dialog.classList.remove('measuring');
    const placed = placeDialog({
      area,
      anchor,
      page,
      size,
      position: this.position,
      alignment: this.horizontalAlignment,
    });
    this.#bestVerticalPosition = placed.position;
    this.#bestHorizontalAlignment = placed.alignment;
    Object.assign(this.#hitArea, placed.hitArea);
    setInset(placed.inset);
    style.maxWidth = `${placed.maxWidth}px`;
    style.maxHeight = `${placed.maxHeight}px`;
    // An anchor from 200 to 260 has its middle at 230, so the minimum width is 30 plus the
    // padding. A custom position of 0 counts, as only null and undefined fall back to the middle.
    const connectorX = this.getConnectorCustomXPosition?.() ?? (anchor.left + anchor.right) / 2;
    style.setProperty('--min-content-width', `${connectorX - anchor.left + DIALOG_PADDING_FROM_WINDOW}px`);
    // Above its anchor the dialog gets 20px, below it -20px. Read as a vertical offset, both point
    // towards the anchor.
    style.setProperty('--slide-from', `${placed.position === 'top' ? SLIDE_DISTANCE : -SLIDE_DISTANCE}px`);
    // Reached only with an anchor; the cases null and MODAL have returned before.
    this.setAttribute('open', '');
  }

  // What closes it

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    if (!isEscKey(event) || !this.#dialog?.open) {
      return;
    }
    // Otherwise the browser closes the dialog itself (at the second press this can't be prevented), and shortcuts of
    // the window behind it run.
    event.preventDefault();
    event.stopPropagation();
    // Escape has been used up by now, even if the dialog stays open.
    if (this.closeOnESC) {
      this.#forceClose();
    }
  };

  /** The browser asks to close the dialog; the owner does it. */
  readonly #onCancel = (event: Event): void => {
    event.stopPropagation();
    event.preventDefault();
    if (this.#dialog?.open && this.closeOnESC) {
      this.dispatchEvent(new ForcedDialogClose());
    }
  };

  readonly #onWheel = (event: WheelEvent): void => {
    // The wheel over the dialog scrolls its own content and must not close it. The position
    // decides, because events on the backdrop have the dialog as their target too.
    if (this.#dialog?.open && this.closeOnScroll && !contains(this.#dialogBounds, event)) {
      this.#forceClose();
    }
  };

  readonly #onWindowChanged = (): void => {
    // A resize closes the dialog only if it is bound to a part of the page, not to the body.
    if (this.#dialog?.open && this.#boundingElement !== document.body) {
      this.#forceClose();
    }
  };

  /** What lies behind an open dialog may change all the time, as a log does. Only its anchor matters. */
  #followAnchor(): void {
    const {origin} = this;
    const anchor = typeof origin === 'function' ? origin() : origin;
    // Only an element can be looked up again. Points, boxes, MODAL and null end here.
    if (!this.#dialog?.open || !(anchor instanceof Element)) {
      return;
    }
    const {left, top, width, height} = anchor.getBoundingClientRect();
    // An element that was removed or isn't displayed has a box without size, which counts as the
    // loss of the anchor.
    if (!width && !height) {
      this.#forceClose();
    } else if (left !== this.#anchorBox?.left || top !== this.#anchorBox.top) {
      // Only a changed left or top leads here; an anchor that merely grows leaves the dialog in
      // place. The bounds have to be read again, since a move without a change of size doesn't
      // wake the size observer.
      this.#place();
      this.#measure();
    }
  }

  readonly #onPointer = (event: PointerEvent): void => {
    // Elements around this one must not take clicks and moves in the dialog, or on its backdrop,
    // for their own. They get the two events below instead.
    event.stopPropagation();
    // A click made with the keyboard has neither a pointer type nor a position.
    if (!event.pointerType || contains(this.#dialogBounds, event)) {
      return;
    }
    if (event.type === 'click') {
      this.dispatchEvent(new ClickOutsideDialogEvent());
    } else if (!contains(this.#hitArea, event)) {
      this.dispatchEvent(new PointerLeftDialogEvent());
    }
  };

  // Drawing

  render(): void {
    if (!isScheduledRender(this)) {
      throw new Error('Dialog render was not scheduled');
    }
    const jslog = VisualLogging.dialog(this.jslogContext).track({resize: true, keydown: 'Escape'}).parent('mapped');
    render(
      html`<dialog jslog=${jslog} @click=${this.#onPointer} @pointermove=${this.#onPointer} @cancel=${this.#onCancel}>
        <div class="content">
          <div class="dialog-header">${this.#renderHeader()}</div>
          <div class="dialog-body"><slot></slot></div>
        </div>
      </dialog>`,
      this.#shadow,
    );
    // Later renders keep the same native element, so it is looked up and observed once.
    if (!this.#dialog) {
      this.#dialog = this.#shadow.querySelector('dialog')!;
      this.#sizeObserver.observe(this.#dialog);
    }
    // Looked up on each render, as the element may have been moved since the last one.
    const parent = this.parentElementOrShadowHost();
    if (parent) {
      VisualLogging.setMappedParent(this.#dialog, parent);
    }
  }

  #renderHeader(): unknown {
    if (!this.dialogTitle && !this.closeButton) {
      return nothing;
    }
    const data = {variant: 'toolbar', iconName: 'cross', title: i18nString(UIStrings.close), size: 'SMALL'};
    return html`<span class="dialog-header-text">${this.dialogTitle}</span>
      ${
        this.closeButton
          ? html`<rorezuvu-button
              .data=${data}
              jslog=${VisualLogging.close().track({click: true})}
              @click=${() => this.#close()}
            ></rorezuvu-button>`
          : nothing
      }`;
  }
}

function boxOf(anchor: DialogAnchor): Box {
  if (anchor instanceof Element) {
    return anchor.getBoundingClientRect();
  }
  // The point {x: 400, y: 300} becomes a box with left and right at 400, top and bottom at 300.
  return 'left' in anchor ? anchor : {top: anchor.y, bottom: anchor.y, left: anchor.x, right: anchor.x};
}

function contains({left, top, right, bottom}: Box, {clientX: x, clientY: y}: MouseEvent): boolean {
  // The edges belong to the box. Both sides use viewport coordinates, as getBoundingClientRect and
  // clientX do, so scrolling needs no correction.
  return x >= left && x <= right && y >= top && y <= bottom;
}

// Has to come before the element is defined: tags already in the page are constructed and
// connected at that moment and need these defaults.
addRenderedProperties(Dialog, {
  origin: MODAL,
  position: 'bottom',
  horizontalAlignment: 'center',
  getConnectorCustomXPosition: null,
  dialogShownCallback: null,
  closeOnESC: true,
  closeOnScroll: true,
  closeButton: false,
  dialogTitle: '',
  jslogContext: '',
});

customElements.define('rorezuvu-dialog', Dialog);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-dialog': Dialog;
  }

  // Gives listeners the right event class. The keys have to equal the eventName of each class.
  interface HTMLElementEventMap {
    pointerleftdialog: PointerLeftDialogEvent;
    clickoutsidedialog: ClickOutsideDialogEvent;
    forceddialogclose: ForcedDialogClose;
  }
}
