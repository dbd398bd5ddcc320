/*
 * Registers a custom element that shows its slotted content as a browser popover positioned at an
 * anchor element. On connection it finds the anchor by id, ties the two together with a CSS anchor
 * name and attaches listeners to both. Hover and focus then go through showTooltip and hideTooltip
 * to one shared timer, while clicks and the hotkey toggle the popover directly. The listeners hang
 * on one AbortController, which is replaced when the id changes and aborted on removal. The id of
 * the last opened tooltip is static, so a replacement element can tell that it has to open.
 */
import '#core/dom_extension/dom_extension.ts';
import {isEscKey} from '#core/platform/KeyboardUtilities.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {getRootNode} from '../helpers/GetRootNode.ts';
import styles from './tooltip.css?inline';

export type TooltipVariant = 'simple' | 'rich';

export interface TooltipOptions {
  id?: string;
  variant?: TooltipVariant;
  jslogContext?: string;
  /** Names the tooltip in "aria-details" or "aria-describedby". Without it, the tooltip looks for such an element. */
  anchor?: HTMLElement;
}

/**
 * Describes the element that names its id in "aria-describedby" or "aria-details". A "simple" one is a short label; a
 * "rich" one holds any content, and the pointer may enter it.
 */
export class Tooltip extends HTMLElement {
  static readonly observedAttributes = ['id', 'variant', 'jslogcontext'];
  /** A tooltip that is recreated while open opens again. */
  static lastOpenedTooltipId: string | null = null;

  readonly #shadow = this.attachShadow({mode: 'open'});
  #anchor: HTMLElement | null = null;
  /** The timer for showing or hiding, whichever was requested last. */
  #timer?: number;
  /**
   * True from the beforetoggle to the toggle event of a closing popover. The browser fires toggle
   * later, in a task of its own, so a click in between can tell that closing has begun.
   */
  #isClosing = false;
  #listeners = new AbortController();
  /**
   * Watches the child list of the anchor's parent, so it also runs when siblings come and go; the
   * isConnected check picks out the case where the anchor itself has left the document.
   */
  readonly #anchorObserver = new MutationObserver(() => {
    if (!this.#anchor?.isConnected) {
      window.clearTimeout(this.#timer);
      this.hidePopover();
    }
  });

  /**
   * Without options no attribute is set here, as document.createElement demands of a custom
   * element's constructor.
   */
  constructor({id, variant, jslogContext, anchor}: TooltipOptions = {}) {
    super();
    if (id) {
      this.id = id;
    }
    if (variant) {
      this.variant = variant;
    }
    if (jslogContext) {
      this.jslogContext = jslogContext;
    }
    if (anchor) {
      // An anchor needs an id along with it: a missing attribute gives null, which differs from an
      // undefined id too, so that case also throws.
      const reference = anchor.getAttribute('aria-details') ?? anchor.getAttribute('aria-describedby');
      if (reference !== id) {
        throw new Error('aria-details or aria-describedby must be set on the anchor');
      }
      this.#anchor = anchor;
    }
  }

  get open(): boolean {
    return this.matches(':popover-open');
  }

  get anchor(): HTMLElement | null {
    return this.#anchor;
  }

  get variant(): TooltipVariant {
    return this.getAttribute('variant') === 'rich' ? 'rich' : 'simple';
  }

  set variant(variant: TooltipVariant) {
    this.setAttribute('variant', variant);
  }

  get jslogContext(): string | null {
    return this.getAttribute('jslogcontext');
  }

  set jslogContext(jslogContext: string) {
    this.setAttribute('jslogcontext', jslogContext);
    // Needed while the element isn't connected, because attributeChangedCallback then returns
    // before it gets to the jslog.
    this.#updateJslog();
  }

  /** Whether only clicks on the anchor open and close the tooltip. */
  get useClick(): boolean {
    return this.hasAttribute('use-click');
  }

  /**
   * Set this before the element is connected: connectedCallback derives the popover mode from it
   * and #followAnchor the listeners, and a change of this attribute alone reruns neither.
   */
  set useClick(useClick: boolean) {
    this.toggleAttribute('use-click', useClick);
  }

  /** Whether the keyboard opens the tooltip with Alt+ArrowDown instead of by moving the focus to its anchor. */
  get useHotkey(): boolean {
    return this.hasAttribute('use-hotkey');
  }

  set useHotkey(useHotkey: boolean) {
    this.toggleAttribute('use-hotkey', useHotkey);
  }

  /** Milliseconds before showing, and before hiding. */
  get hoverDelay(): number {
    // Read anew for each timer, so a change counts from the next request. Only a missing attribute
    // gives 200; "0" gives 0.
    return Number(this.getAttribute('hover-delay') ?? 200);
  }

  set hoverDelay(delay: number) {
    this.setAttribute('hover-delay', String(delay));
  }

  connectedCallback(): void {
    // Comes first because it throws if there is no anchor, and then nothing is drawn. showPopover
    // comes last, as it throws on an element without a popover attribute.
    this.#followAnchor();
    if (!this.hasAttribute('role')) {
      this.role = 'tooltip';
    }
    // The browser closes an "auto" one by Escape and by a click elsewhere.
    this.popover = this.useClick ? 'auto' : 'manual';
    adoptStyles(this.#shadow, styles);
    render(html`<div class="container"><slot></slot></div>`, this.#shadow);
    if (Tooltip.lastOpenedTooltipId === this.id) {
      this.showPopover();
    }
  }

  /**
   * Leaves #anchor set, so an element that is inserted again uses the same one, and leaves
   * lastOpenedTooltipId, from which a replacement learns that it should open.
   */
  disconnectedCallback(): void {
    window.clearTimeout(this.#timer);
    this.#listeners.abort();
    this.#anchorObserver.disconnect();
  }

  attributeChangedCallback(name: string, before: string | null, value: string | null): void {
    if (!this.isConnected || before === value) {
      return;
    }
    if (name === 'id') {
      if (Tooltip.lastOpenedTooltipId === before) {
        Tooltip.lastOpenedTooltipId = value;
      }
      this.#followAnchor();
    } else if (name === 'jslogcontext') {
      this.#updateJslog();
    }
  }

  // Showing and hiding

  readonly showTooltip = (event?: Event): void => {
    // Something is being dragged over the anchor.
    if ((event as MouseEvent | undefined)?.buttons) {
      return;
    }
    this.#afterDelay(() => {
      this.showPopover();
      Tooltip.lastOpenedTooltipId = this.id;
    });
  };

  readonly hideTooltip = (event?: Event): void => {
    // Cleared before the check below, so that moving from the anchor into a rich tooltip also
    // cancels a pending hide.
    window.clearTimeout(this.#timer);
    const target = (event as MouseEvent | FocusEvent | undefined)?.relatedTarget as Node | null | undefined;
    if (this.variant === 'rich' && target && this.contains(target)) {
      return;
    }
    // Forgotten at the request and not after the delay, so an element recreated in between stays
    // closed.
    if (this.open && Tooltip.lastOpenedTooltipId === this.id) {
      Tooltip.lastOpenedTooltipId = null;
    }
    this.#afterDelay(() => this.hidePopover());
  };

  /**
   * "buttons" is a bit mask of the mouse buttons held down, 0 for none. A drag closes the tooltip
   * at once, without the delay.
   */
  readonly #hideWhileDragging = (event: MouseEvent): void => {
    if (event.buttons) {
      window.clearTimeout(this.#timer);
      this.hidePopover();
    }
  };

  readonly toggle = (): void => {
    // The pointer press of this click is already closing it.
    if (!this.#isClosing) {
      this.togglePopover();
    }
  };

  /**
   * Show and hide cancel each other through the one timer. With a delay of 200, leaving at 0 ms
   * and coming back at 150 ms drops the hide due at 200 ms and leaves only a show at 350 ms.
   */
  #afterDelay(callback: () => void): void {
    window.clearTimeout(this.#timer);
    this.#timer = window.setTimeout(callback, this.hoverDelay);
  }

  // The anchor

  #followAnchor(): void {
    // Drops the listeners of an earlier run, which would otherwise fire twice after a change of
    // id. The controller is replaced because addEventListener ignores a signal that is already
    // aborted.
    this.#listeners.abort();
    this.#listeners = new AbortController();
    // Searched for only once; after a change of id the known anchor stays and gets a new anchor
    // name.
    this.#anchor ??= this.#findAnchor();
    const anchor = this.#anchor;
    // Escaped because an id may hold characters that a CSS name can't: "a.b" becomes "a\.b".
    const anchorName = `--rorezuvu-tooltip-${CSS.escape(this.id)}-anchor`;
    anchor.style.setProperty('anchor-name', anchorName);
    this.style.setProperty('position-anchor', anchorName);
    this.#anchorObserver.disconnect();
    if (anchor.parentElement) {
      this.#anchorObserver.observe(anchor.parentElement, {childList: true});
    }
    this.#updateJslog();

    const {signal} = this.#listeners;
    const stopPropagation = (event: Event): void => event.stopPropagation();
    this.addEventListener('click', stopPropagation, {signal});
    this.addEventListener('mouseup', stopPropagation, {signal});
    // Closing sets the flag here, and the toggle event below clears it. Events for opening leave
    // it as it is in both places.
    this.addEventListener('beforetoggle', event => (this.#isClosing ||= event.newState === 'closed'), {signal});
    this.addEventListener('toggle', event => (this.#isClosing &&= event.newState !== 'closed'), {signal});
    if (this.useClick) {
      // A new press starts from false, so a value left from an earlier closing can't swallow its
      // click.
      anchor.addEventListener('pointerdown', () => (this.#isClosing = false), {signal});
      anchor.addEventListener('click', this.toggle, {signal});
      return;
    }
    anchor.addEventListener('mouseenter', this.showTooltip, {signal});
    if (this.useHotkey) {
      anchor.addEventListener('keydown', this.#onKeyDown, {signal});
    } else {
      anchor.addEventListener('focus', this.showTooltip, {signal});
    }
    anchor.addEventListener('blur', this.hideTooltip, {signal});
    anchor.addEventListener('mouseleave', this.hideTooltip, {signal});
    anchor.addEventListener('mousemove', this.#hideWhileDragging, {signal});
    this.addEventListener('mouseleave', this.hideTooltip, {signal});
    this.addEventListener(
      'mouseenter',
      () => {
        // The pointer crossed another element on its way from the anchor.
        if (this.variant === 'rich' && this.open) {
          // The new timer replaces the hide that leaving the anchor started, and its callback
          // restores lastOpenedTooltipId, which hideTooltip has cleared.
          this.showTooltip();
        }
      },
      {signal},
    );
    this.addEventListener(
      'focusout',
      event => {
        // Without a relatedTarget, as when the window loses the focus, the tooltip stays open, and
        // so it does when the focus returns to the anchor.
        if (event.relatedTarget && !anchor.contains(event.relatedTarget as Node)) {
          this.hideTooltip(event);
        }
      },
      {signal},
    );
  }

  #findAnchor(): HTMLElement {
    const {id} = this;
    if (!id) {
      throw new Error('<rorezuvu-tooltip> must have an id.');
    }
    const root = getRootNode(this);
    if (root.querySelectorAll(`#${CSS.escape(id)}`).length > 1) {
      throw new Error('Duplicate <rorezuvu-tooltip> ids found.');
    }
    const reference = CSS.escape(id);
    // Both selectors compare the whole attribute value: for the id "t1", "t1" matches and "hint
    // t1" doesn't.
    const describedAnchor = root.querySelector(`[aria-describedby="${reference}"]`);
    const anchor = describedAnchor ?? root.querySelector(`[aria-details="${reference}"]`);
    if (!anchor) {
      throw new Error(`No anchor for tooltip with id ${id} found.`);
    }
    if (!(anchor instanceof HTMLElement)) {
      throw new Error('Anchor must be an HTMLElement.');
    }
    if (this.variant === 'rich' && describedAnchor) {
      console.warn(
        `The anchor for tooltip ${id} was defined with "aria-describedby". For rich tooltips "aria-details" is more appropriate.`,
      );
    }
    return anchor;
  }

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    // Alt+ArrowDown closes an open tooltip too, and neither key waits for hoverDelay. Escape
    // counts only while the tooltip is open; otherwise it is left to other handlers.
    if ((event.altKey && event.key === 'ArrowDown') || (isEscKey(event) && this.open)) {
      this.togglePopover();
      event.consume(true);
    }
  };

  #updateJslog(): void {
    // Both are needed. A context set before the anchor is known gives no jslog yet; #followAnchor
    // calls this again once it has the anchor.
    if (this.jslogContext && this.#anchor) {
      VisualLogging.setMappedParent(this, this.#anchor);
      this.setAttribute('jslog', `${VisualLogging.popover(this.jslogContext).parent('mapped')}`);
    } else {
      this.removeAttribute('jslog');
    }
  }
}

customElements.define('rorezuvu-tooltip', Tooltip);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-tooltip': Tooltip;
  }
}
