import {getApplicableRegisteredlinkifiers, Linkifier, type Options} from '#core/common/registration/Linkifier.ts';
import {simpleSelector} from '#core/sdk/dom/nodeTexts.ts';
import {domNodeForBackendNodeID} from '#models/trace/extras/FetchNodes.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import {recordingIsFresh} from '../FreshRecording.ts';

export interface NodeLinkData {
  /** Where it is from. In another trace than that of the live page, the id stands for another node. */
  trace?: ParsedTrace;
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
    const {trace, backendNodeId, frame, options, fallbackHtmlSnippet, fallbackText} = data;
    const isLive = !trace || recordingIsFresh(trace);
    const node = isLive && backendNodeId ? await domNodeForBackendNodeID(data, backendNodeId) : null;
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
