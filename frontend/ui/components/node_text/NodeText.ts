/*
 * Renders a node's tag, id and classes as one selector-like label in a shadow root. Assigning the
 * data draws at once, while the styles are added on connection, so the two may come in either
 * order.
 */
import {html, nothing, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import styles from './nodeText.css?inline';

export interface NodeTextData {
  nodeTitle: string;
  nodeId?: string;
  nodeClasses?: string[];
}

/** An element of a page by its tag, id and classes, as a selector writes them. */
export class NodeText extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  set data({nodeTitle, nodeId, nodeClasses = []}: NodeTextData) {
    const hasClasses = nodeClasses.length > 0;
    // Marks both spans, but only if an id and classes are present together.
    const also = nodeId && hasClasses ? ' node-multiple-descriptors' : '';
    // Each name is escaped before joining, so "w 1/2" becomes ".w\ 1\/2" and stays one class.
    const classes = nodeClasses.map(name => `.${CSS.escape(name)}`).join('');
    render(
      html`<span class="node-label-name">${nodeTitle}</span>${
        nodeId ? html`<span class="node-label-id${also}">#${CSS.escape(nodeId)}</span>` : nothing
      }${hasClasses ? html`<span class="node-label-class${also}">${classes}</span>` : nothing}`,
      this.#shadow,
    );
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }
}

customElements.define('rorezuvu-node-text', NodeText);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-node-text': NodeText;
  }
}
