/*
 * Renders an anchor for a `vavezo:` address into a shadow root and takes over its clicks. Setting
 * the address and connecting the element both schedule a render, which reads the stored address. A
 * click hands that same address to `openBrowserPage` instead of letting the anchor navigate.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {openBrowserPage} from '#core/sdk/target/openBrowserPage.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import linkStyles from '../helpers/link.css?inline';
import {isScheduledRender, scheduleRender} from '../helpers/ScheduledRender.ts';

/** A link to a page of the browser itself. Opens it in the inspected browser. */
export class VavezoLink extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #href = '';

  set href(href: string) {
    // The check comes before the assignment, so a refused address leaves the previous one in
    // place.
    if (!ParsedURL.schemeIs(href, 'vavezo:')) {
      throw new Error("VavezoLink href needs to start with 'vavezo://'");
    }
    this.#href = href;
    void scheduleRender(this, this.render);
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, linkStyles);
    void scheduleRender(this, this.render);
  }

  render(): void {
    if (!isScheduledRender(this)) {
      throw new Error('VavezoLink render was not scheduled');
    }
    const url = new URL(this.#href);
    url.search = '';
    const jslog = VisualLogging.link(toKebabCase(url.toString())).track({click: true});
    render(
      html`<a class="link" href=${this.#href} target="_blank" jslog=${jslog} @click=${this.#click} @auxclick=${this.#click}><slot></slot></a>`,
      this.#shadow,
    );
  }

  /**
   * An arrow function keeps `this` on the link when the anchor's listener calls it. The right
   * button, 2, also raises `auxclick` and passes through untouched.
   */
  readonly #click = (event: MouseEvent): void => {
    // A click with the middle button opens links, too.
    if (event.button <= 1) {
      void openBrowserPage(this.#href);
      event.stopImmediatePropagation();
      event.preventDefault();
    }
  };
}

customElements.define('rorezuvu-vavezo-link', VavezoLink);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-vavezo-link': VavezoLink;
  }
}
