/*
 * Shows a widget in a glass pane next to an anchor until Enter, Escape, a press elsewhere, a
 * window resize or a move of the focus closes it. #open holds what belongs to the current popover
 * and is null when there is none. show closes the previous popover, places the pane, moves the
 * focus in and then starts to listen; hide undoes this and reports the outcome through onHidden.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import {type Widget, WidgetFocusRestorer} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ColorSwatch} from './ColorSwatch.ts';
import styles from './swatchPopover.css?inline';

export interface SwatchPopoverEvents {
  WillShowPopover: undefined;
}

interface OpenPopover {
  view: Widget;
  anchor: Element;
  onHidden: (commit: boolean) => void;
  listeners: AbortController;
  focusRestorer?: WidgetFocusRestorer;
}

/**
 * Shows one editor at a time beside the swatch that opened it. On closing, tells the opener whether to keep the edit.
 */
export class SwatchPopoverHelper extends ObjectWrapper<SwatchPopoverEvents> {
  readonly #popover = new GlassPane();
  #open: OpenPopover | null = null;

  constructor() {
    super();
    this.#popover.registerRequiredCSS(styles);
    this.#popover.setSizeBehavior('MeasureContent');
    this.#popover.setMarginBehavior('DefaultMargin');
    // Stops presses inside the pane, which the document listener set in show would otherwise take
    // for presses outside.
    this.#popover.element.addEventListener('mousedown', event => event.consume());
  }

  isShowing(view?: Widget): boolean {
    return this.#open !== null && (!view || this.#open.view === view);
  }

  show(view: Widget, anchor: Element, onHidden: (commit: boolean) => void): void {
    // The popover of this anchor is already open, so the new view and callback are ignored.
    if (this.#open?.anchor === anchor) {
      return;
    }
    this.hide(true);
    VisualLogging.setMappedParent(view.contentElement, anchor);
    this.dispatchEventToListeners('WillShowPopover');
    const listeners = new AbortController();
    this.#open = {view, anchor, onHidden, listeners};
    view.show(this.#popover.contentElement);
    // Has to come before the focus moves in, because it creates the restorer that later gives the
    // focus back.
    this.reposition();
    view.focus();

    const {signal} = listeners;
    const commit = (): void => this.hide(true);
    anchor.ownerDocument.addEventListener('mousedown', commit, {signal});
    anchor.ownerDocument.defaultView?.addEventListener('resize', commit, {signal});
    const content = view.contentElement;
    content.addEventListener(
      'keydown',
      event => {
        if (event.key === 'Enter' || event.key === 'Escape') {
          event.consume(true);
          this.hide(event.key === 'Enter');
        }
      },
      {signal},
    );
    content.addEventListener(
      'focusout',
      ({relatedTarget}) => {
        // relatedTarget is null when no other element takes the focus, for example when the window
        // loses it. The popover then stays open.
        if (relatedTarget && !content.isSelfOrAncestor(relatedTarget as Node)) {
          commit();
        }
      },
      {signal},
    );
  }

  /**
   * Does not move the popover by itself; that takes a call of reposition.
   */
  setAnchorElement(anchor: Element): void {
    if (this.#open) {
      this.#open.anchor = anchor;
    }
  }

  reposition(): void {
    const open = this.#open;
    if (!open) {
      return;
    }
    const {anchor} = open;
    const box = ColorSwatch.isColorSwatch(anchor) ? anchor.anchorBox : anchor.boxInWindow();
    if (!box) {
      return;
    }
    // If the anchor was rendered again, it has no position, and the popover stays where it is.
    if (anchor.isConnected) {
      this.#popover.setContentAnchorBox(box);
    }
    this.#popover.show(anchor.ownerDocument);
    this.#popover.positionContent();
    // Later calls keep the first restorer, since the focus is inside the view by then.
    open.focusRestorer ??= new WidgetFocusRestorer(open.view);
  }

  hide(commit = false): void {
    const open = this.#open;
    if (!open) {
      return;
    }
    // Cleared first, so that a nested call returns early and onHidden runs once per popover.
    this.#open = null;
    open.listeners.abort();
    // Restore the focus before the pane is removed, which would drop it.
    open.focusRestorer?.restore();
    this.#popover.hide();
    // The view is still attached at this point and is detached only after the opener has been
    // told.
    open.onHidden(commit);
    open.view.detach();
  }
}
