/*
 * Draws a link that names the container of a query and, during hovering, its size. The size comes
 * from outside: entering the link dispatches a request, and the owner answers through
 * updateContainerQueriedSizeDetails, which renders again. Leaving the link clears the highlight
 * and hides the size. Before the data is set, nothing is drawn.
 */
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/components/node_text/NodeText.ts';
import styles from './cssQuery.css?inline';

export interface QueryContainerNode {
  nodeNameNicelyCased: string;
  getAttribute(name: string): string | undefined;
  highlightNode(mode: 'container-outline'): void;
  clearHighlight(): void;
}

export interface QueryContainerData {
  queryName?: string;
  container: QueryContainerNode;
  onContainerLinkClick(event: Event): void;
}

export interface QueriedSizeDetails {
  /** Empty without a size query, else "size" or one logical axis. */
  queryAxis: string;
  /**
   * Matters for a single axis: "Vertical" adds a class to the icon, and other values leave it
   * plain.
   */
  physicalAxis: string;
  width?: string;
  height?: string;
}

/**
 * Carries no data and does not bubble, so the owner has to listen on the element itself.
 */
export class QueriedSizeRequestedEvent extends Event {
  constructor() {
    super('queriedsizerequested');
  }
}

/** A link from a container query to its container. Hovering it shows the size of the container. */
export class QueryContainer extends HTMLElement {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});
  #data: QueryContainerData | undefined;
  #details: QueriedSizeDetails | undefined;
  #hovered = false;

  set data(data: QueryContainerData) {
    this.#data = data;
    this.#render();
  }

  updateContainerQueriedSizeDetails(details: QueriedSizeDetails): void {
    this.#details = details;
    this.#render();
  }

  #onEnter(): void {
    this.#data?.container.highlightNode('container-outline');
    // Set before the event goes out, because a listener may answer at once and the size is drawn
    // just while this flag is true.
    this.#hovered = true;
    this.dispatchEvent(new QueriedSizeRequestedEvent());
  }

  #onLeave(): void {
    this.#data?.container.clearHighlight();
    this.#hovered = false;
    // The details are kept, but this rendering leaves them out because the flag is now false.
    this.#render();
  }

  #render(): void {
    if (!this.#data) {
      return;
    }
    const {queryName, container, onContainerLinkClick} = this.#data;
    // A named query shows the name alone. Otherwise the label is built from the tag, id and
    // classes of the container.
    const label = queryName
      ? {nodeTitle: queryName}
      : {
          nodeTitle: container.nodeNameNicelyCased,
          nodeId: container.getAttribute('id'),
          nodeClasses: container.getAttribute('class')?.split(/\s+/).filter(Boolean),
        };
    const onClick = (event: Event): void => {
      // Keeps the browser from following the "#" of the link.
      event.preventDefault();
      onContainerLinkClick(event);
    };
    // The host option supplies "this" for #onEnter and #onLeave, which are passed unbound.
    render(
      html`→ <a href="#" draggable="false" class="container-link"
        jslog=${VisualLogging.cssRuleHeader('container-query').track({click: true})}
        @click=${onClick} @mouseenter=${this.#onEnter} @mouseleave=${this.#onLeave}
        ><rorezuvu-node-text .data=${label}></rorezuvu-node-text></a> ${this.#renderSize()}`,
      this.#shadow,
      {host: this},
    );
  }

  #renderSize(): unknown {
    if (!this.#hovered || !this.#details?.queryAxis) {
      return nothing;
    }
    const {queryAxis, physicalAxis, width, height} = this.#details;
    const hasBothAxes = queryAxis === 'size';
    // Missing sizes are dropped. For "size" with 300px and 200px the text is "(size) width: 300px
    // height: 200px". For "inline-size" with a width of 300px the name is left out, and "300px"
    // follows the axis and its icon.
    const sizes = Object.entries({width, height})
      .filter(([, size]) => size)
      .map(([name, size]) => (hasBothAxes ? `${name}: ${size}` : size));
    const icon = hasBothAxes
      ? nothing
      : html`<rorezuvu-icon name="width" class="axis-icon ${physicalAxis === 'Vertical' ? 'vertical' : ''}"></rorezuvu-icon>`;
    return html`<span class="queried-size-details">(${queryAxis}${icon}) ${sizes.join(' ')}</span>`;
  }
}

customElements.define('rorezuvu-query-container', QueryContainer);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-query-container': QueryContainer;
  }
}
