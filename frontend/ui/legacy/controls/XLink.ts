/*
 * Provides a link element that opens its address through the host and adds entries to context
 * menus. Attribute changes drive it: each new "href" or "no-click" updates the private state, from
 * which one method decides whether the listeners are attached. A click or key then opens the
 * stored address and announces it with an event. The menu provider reads the same stored address,
 * so a link without a usable one offers nothing there either.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {isEnterOrSpaceKey} from '#core/platform/KeyboardUtilities.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {html} from '#ui/legacy/dom/Fragment.ts';
import {copyLinkAddressLabel, MaxLengthForDisplayedURLs, openLinkExternallyLabel} from '#ui/legacy/dom/Labels.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {XElement} from '#ui/legacy/dom/XElement.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

/** A link that opens in a new tab of the user's browser. It works while it has an absolute address and no "no-click". */
export class XLink extends XElement {
  static override readonly observedAttributes = [
    ...XElement.observedAttributes,
    'href',
    'no-click',
    'title',
    'tabindex',
  ];

  /**
   * Null while the address cannot be parsed or has the javascript scheme.
   */
  #href: string | null = null;
  #clickable = true;
  /** The tooltip that shows the address, while no other was given. */
  #addressAsTitle: string | null = null;
  /**
   * Set exactly while the listeners are attached; aborting it removes both at once.
   */
  #listening: AbortController | null = null;

  constructor() {
    super();
    this.style.setProperty('display', 'inline');
    ARIAUtils.markAsLink(this);
    this.setAttribute('tabindex', this.getAttribute('tabindex') ?? '0');
    this.setAttribute('target', '_blank');
    this.setAttribute('rel', 'noopener');
  }

  static create(
    url: string,
    linkText?: string,
    className?: string,
    preventClick?: boolean,
    jslogContext?: string,
    tabindex = '0',
  ): HTMLElement {
    const jslog = VisualLogging.link().track({click: true, keydown: 'Enter|Space'}).context(jslogContext);
    return html`<x-link href='${url}' tabindex='${tabindex}' class='${className ?? ''} rorezuvu-link' ${
      preventClick ? 'no-click' : ''
    } jslog='${jslog}'>${trimMiddle(linkText || url, MaxLengthForDisplayedURLs)}</x-link>` as HTMLElement;
  }

  get href(): string | null {
    return this.#href;
  }

  override attributeChangedCallback(name: string, oldValue: string | null, newValue: string | null): void {
    switch (name) {
      case 'href':
        // A removed attribute is handled like an empty address, which does not parse and so turns
        // the link off.
        this.#setHref(newValue ?? '');
        break;
      case 'no-click':
        this.#clickable = newValue === null;
        this.#updateClick();
        break;
      case 'tabindex':
        // Removing the attribute puts "0" back, so the link stays reachable by keyboard. Each
        // write calls this method again, and the comparison ends that once the old and new values
        // agree.
        if (oldValue !== newValue) {
          this.setAttribute('tabindex', newValue ?? '0');
        }
        break;
      case 'title':
        break;
      default:
        super.attributeChangedCallback(name, oldValue, newValue);
    }
  }

  #setHref(value: string): void {
    const url = URL.parse(value);
    this.#href = url && url.protocol !== 'javascript:' ? url.toString() : null;
    // The tooltip is replaced only if there is none or it still equals the last address put there.
    // This has to be compared before the new address is remembered.
    if (!this.hasAttribute('title') || this.title === this.#addressAsTitle) {
      Tooltip.install(this, value);
      this.#addressAsTitle = value;
    }
    this.#updateClick();
  }

  /**
   * May be called after any change: listeners are added only if none are attached, so a second
   * "href" does not make one click open two tabs.
   */
  #updateClick(): void {
    const usable = this.#href !== null && this.#clickable;
    if (usable && !this.#listening) {
      this.#listening = new AbortController();
      const {signal} = this.#listening;
      this.addEventListener('click', event => this.#invoke(event), {signal});
      this.addEventListener('keydown', event => isEnterOrSpaceKey(event) && this.#invoke(event), {signal});
      this.style.setProperty('cursor', 'pointer');
    } else if (!usable) {
      this.#listening?.abort();
      this.#listening = null;
      this.style.removeProperty('cursor');
    }
  }

  #invoke(event: Event): void {
    event.consume(true);
    if (this.#href) {
      openInNewTab(this.#href);
    }
    // This event does not bubble, so it has to be listened for on the link itself.
    this.dispatchEvent(new Event('x-link-invoke'));
  }
}

customElements.define('x-link', XLink);

/** Adds what a link offers to the menus of all that lies inside one. */
export class ContextMenuProvider {
  appendApplicableItems(_event: Event, contextMenu: ContextMenu, target: Node): void {
    let node: Node | null = target;
    // Climbs across shadow roots to the nearest link; outside of any link it ends with null and
    // adds nothing.
    while (node && !(node instanceof XLink)) {
      node = node.parentNodeOrShadowHost();
    }
    // Fixed when the menu is built, so both entries use this address even if the link changes
    // while the menu is open. "no-click" is not consulted, so such links still offer them.
    const href = node?.href;
    if (!href) {
      return;
    }
    contextMenu
      .revealSection()
      .appendItem(openLinkExternallyLabel(), () => openInNewTab(href), {jslogContext: 'open-in-new-tab'});
    contextMenu
      .revealSection()
      .appendItem(copyLinkAddressLabel(), () => void InspectorFrontendHostInstance.copyText(href), {
        jslogContext: 'copy-link-address',
      });
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'x-link': XLink;
  }
}
