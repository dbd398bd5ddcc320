/*
 * Shows a link given as a key and a title. Assigning `data` resolves the key through the links map
 * and renders an `x-link` into the element's shadow root at once, with no scheduling in between.
 */
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/legacy/controls/XLink.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import linkStyles from '../helpers/link.css?inline';
import {getMarkdownLink} from './MarkdownLinksMap.ts';

export interface MarkdownLinkData {
  key: string;
  title: string;
}

/** A link to where the links map leads. */
export class MarkdownLink extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  constructor() {
    super();
    adoptStyles(this.#shadow, linkStyles);
  }

  /** Fails for a key that is not in the map. */
  set data({key, title}: MarkdownLinkData) {
    const jslog = VisualLogging.link().track({click: true});
    // The address is looked up while the template is built, so a failing key leaves the earlier
    // link in place.
    render(
      html`<x-link class="rorezuvu-link" href=${getMarkdownLink(key)} jslog=${jslog}>${title}</x-link>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-markdown-link', MarkdownLink);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-markdown-link': MarkdownLink;
  }
}
