import {getApplicableRegisteredlinkifiers, Linkifier, type Options} from '#core/common/registration/Linkifier.ts';
import {simpleSelector} from '#core/sdk/dom/nodeTexts.ts';
import {domNodeForBackendNodeID} from '#models/trace/extras/FetchNodes.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';

export interface NodeLinkData {
  backendNodeId?: number;
  frame: string;
  options?: Options;
  fallbackHtmlSnippet?: string;
  fallbackText?: string;
}

/** Links to a node of a trace while the page still has it in that frame, and otherwise shows the fallback. */
export class NodeLink extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data: NodeLinkData | null = null;

  set data(data: NodeLinkData) {
    this.#data = data;
    void this.#content(data).then(content => data === this.#data && render(content, this.#shadow));
  }

  async #content(data: NodeLinkData): Promise<unknown> {
    const {backendNodeId, frame, options, fallbackHtmlSnippet, fallbackText} = data;
    const node = backendNodeId ? await domNodeForBackendNodeID(data, backendNodeId) : null;
    if (node && node.frameId() === frame) {
      const canLink = getApplicableRegisteredlinkifiers(node).length > 0;
      return html`<div class="node-link">${canLink ? await Linkifier.linkify(node, options) : simpleSelector(node)}</div>`;
    }
    if (fallbackHtmlSnippet) {
      return html`<pre style="margin: 0; white-space: pre-wrap">${fallbackHtmlSnippet}</pre>`;
    }
    return fallbackText ? html`<span>${fallbackText}</span>` : nothing;
  }
}

customElements.define('rorezuvu-performance-node-link', NodeLink);
