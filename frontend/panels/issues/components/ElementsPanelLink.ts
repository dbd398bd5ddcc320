/*
 * Draws a button with an element icon into a shadow root and hands its click and hover events to
 * callbacks from the owner. Each assignment to `data` renders the button again and reads the
 * host's title for the label, so a title set afterwards shows up only with the next assignment.
 */
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import '#ui/components/icon_button/Icon.ts';
import {html, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './elementsPanelLink.css?inline';

export interface ElementsPanelLinkData {
  /**
   * Its presence also decides whether the button is enabled.
   */
  onElementRevealIconClick?: () => void;
  onElementRevealIconMouseEnter?: () => void;
  onElementRevealIconMouseLeave?: () => void;
}

/** An icon that stands for an element of the page. */
export class ElementsPanelLink extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  constructor() {
    super();
    adoptStyles(this.#shadow, styles);
    // Renders once without callbacks, so that a disabled button exists before an owner assigns
    // `data`.
    this.data = {};
  }

  set data(data: ElementsPanelLinkData) {
    render(
      html`<button
        class="element-reveal-icon"
        ?disabled=${!data.onElementRevealIconClick}
        aria-label=${this.title}
        jslog=${VisualLogging.link('elements-panel').track({click: true})}
        @click=${data.onElementRevealIconClick}
        @mouseenter=${data.onElementRevealIconMouseEnter}
        @mouseleave=${data.onElementRevealIconMouseLeave}
      ><rorezuvu-icon name="select-element"></rorezuvu-icon></button>`,
      this.#shadow,
    );
  }
}

customElements.define('rorezuvu-elements-panel-link', ElementsPanelLink);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-elements-panel-link': ElementsPanelLink;
  }
}
