import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {CSSApi} from '#core/protocol_client/ProtocolProxyApi.ts';

/** Callers that ask for a node's computed style at the same time share one request. */
export class ComputedStyleFetcher {
  readonly #agent: CSSApi;
  readonly #pending = new Map<number, Promise<Map<string, string> | null>>();

  constructor(agent: CSSApi) {
    this.#agent = agent;
  }

  fetch(nodeId: number): Promise<Map<string, string> | null> {
    return getWithDefault(this.#pending, nodeId, async () => {
      const {computedStyle} = await this.#agent.invoke_getComputedStyleForNode({nodeId});
      this.#pending.delete(nodeId);
      return computedStyle?.length ? new Map(computedStyle.map(({name, value}) => [name, value])) : null;
    });
  }
}
