import type {OverlayApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {paletteColor} from './highlightConfig.ts';

/** Identifies one node in one of three ways. A request without any of them hides the highlight. */
export interface HighlightRequest {
  node?: DOMNode;
  deferredNode?: DeferredDOMNode;
  object?: RemoteObject;
  /** Also highlights all elements that match these selectors. */
  selectorList?: string;
  clear?: boolean;
}

/** Draws highlights. A view that shows a picture of the page can draw them there instead of in the page. */
export interface Highlighter {
  highlightInOverlay(request: HighlightRequest, config: Protocol.Overlay.HighlightConfig): void;
  setInspectMode(mode: Protocol.Overlay.InspectMode, config: Protocol.Overlay.HighlightConfig): Promise<void>;
  highlightFrame(frameId: Protocol.Page.FrameId): void;
}

/** Draws highlights in the page itself. */
export class AgentHighlighter implements Highlighter {
  readonly #agent: OverlayApi;

  constructor(agent: OverlayApi) {
    this.#agent = agent;
  }

  highlightInOverlay(request: HighlightRequest, highlightConfig: Protocol.Overlay.HighlightConfig): void {
    const nodeId = request.node?.id;
    const backendNodeId = request.deferredNode?.backendNodeId();
    const objectId = request.object?.objectId;
    if (nodeId || backendNodeId || objectId) {
      const selector = request.selectorList;
      void this.#agent.invoke_highlightNode({highlightConfig, nodeId, backendNodeId, objectId, selector});
    } else {
      void this.#agent.invoke_hideHighlight();
    }
  }

  async setInspectMode(
    mode: Protocol.Overlay.InspectMode,
    highlightConfig: Protocol.Overlay.HighlightConfig,
  ): Promise<void> {
    await this.#agent.invoke_setInspectMode({mode, highlightConfig});
  }

  highlightFrame(frameId: Protocol.Page.FrameId): void {
    void this.#agent.invoke_highlightFrame({
      frameId,
      contentColor: paletteColor('Content'),
      contentOutlineColor: paletteColor('ContentOutline'),
    });
  }
}
