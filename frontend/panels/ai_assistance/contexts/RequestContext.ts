/*
 * Makes a network request the subject of an AI chat, with the origin taken from the request's own
 * address.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import {PanelUtils} from '#panels/utils/PanelUtils.ts';

export class RequestContext extends AgentContext<NetworkRequest> {
  readonly #request: NetworkRequest;

  constructor(request: NetworkRequest) {
    super();
    this.#request = request;
  }

  getOrigin(): string {
    const url = this.#request.url();
    // An address from which no origin can be extracted is returned whole, so that it still
    // identifies the request.
    return ParsedURL.extractOrigin(url) || url;
  }

  getItem(): NetworkRequest {
    return this.#request;
  }

  getIcon(): HTMLElement {
    return PanelUtils.getIconForNetworkRequest(this.#request);
  }

  getTitle(): string {
    return this.#request.name();
  }
}
