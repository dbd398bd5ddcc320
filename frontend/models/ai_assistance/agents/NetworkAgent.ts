/*
 * Answers questions about a selected network request by sending its formatted data along with the
 * question. The base class runs the conversation and calls the two overrides in turn: enhanceQuery
 * makes the text for the service, then handleContextDetails makes the sections that the chat
 * shows. Both work without a selection, and then the service gets the bare question and the chat
 * no context.
 */
import {ClientFeature} from '#core/host/VureProtocol.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import type {ContextResponse} from '#models/ai_assistance/AgentResponse.ts';
import {NetworkRequestFormatter} from '#models/ai_assistance/formatters/NetworkRequestFormatter.ts';
import {AiAgent, type ModelOptions} from './AiAgent.ts';
import {questionAbout, sensitiveTopicsRule} from './promptParts.ts';

const PREAMBLE = `You are the most advanced assistant for debugging network requests, integrated into Corvane.
The user has selected a network request in the browser's inspector and asks a question about it.
You are given the request's URL, headers, status, timing and initiator chain. Some values of headers are redacted.

# Considerations

* Base your answer on the data of the request. When it isn't enough, say what you would need to know.
* Explain what the request does and what is wrong with it, if anything, in a few short paragraphs of markdown.
* Say what the user can do about a problem, with code where that helps.
${sensitiveTopicsRule('network requests')}`;

/** Answers questions about a network request. */
export class NetworkAgent extends AiAgent<NetworkRequest> {
  readonly type = 'morvish-network-request';
  readonly preamble = PREAMBLE;
  readonly clientFeature = ClientFeature.VAVEZO_NETWORK_AGENT;
  readonly userTier = 'TESTERS';

  /**
   * Read again for each request, so it follows the current configuration. Without one both values
   * are undefined, and buildRequest omits them.
   */
  get options(): ModelOptions {
    const {temperature, modelId} = hostConfig.rorEzuvuAiAssistanceNetworkAgent ?? {};
    return {temperature, modelId};
  }

  override async *handleContextDetails(
    selected: AgentContext<NetworkRequest> | null,
  ): AsyncGenerator<ContextResponse, void, void> {
    if (!selected) {
      return;
    }
    const request = selected.getItem();
    const formatter = new NetworkRequestFormatter(request);
    // These four sections are for display, while the service gets the one text of
    // formatNetworkRequest. A change here therefore doesn't change what is sent. Trimming removes
    // the blank lines that are left when the headers format to nothing.
    const details = [
      {title: 'Request', text: `Request URL: ${request.url()}\n\n${formatter.formatRequestHeaders()}`.trim()},
      {title: 'Response', text: `${formatter.formatStatus()}\n\n${formatter.formatResponseHeaders()}`.trim()},
      {title: 'Timing', text: formatter.formatNetworkRequestTiming()},
      {title: 'Request initiator chain', text: formatter.formatRequestInitiatorChain()},
    ];
    yield {type: 'context', title: 'Analyzing network data', details};
  }

  /**
   * The data goes out with each question that has a selection, not just with the first of a
   * conversation.
   */
  override async enhanceQuery(query: string, selected: AgentContext<NetworkRequest> | null): Promise<string> {
    const request = selected && new NetworkRequestFormatter(selected.getItem()).formatNetworkRequest();
    return request ? questionAbout(`# Selected network request\n${request}`, query) : query;
  }
}
