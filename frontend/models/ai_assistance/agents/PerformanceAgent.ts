import {ClientFeature} from '#core/host/VureProtocol.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import type {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import type {ContextResponse} from '#models/ai_assistance/AgentResponse.ts';
import type {AICallTree} from '#panels/timeline/forward/AICallTree.ts';
import {AiAgent, type ModelOptions} from './AiAgent.ts';
import {CALL_TREE_FORMAT} from './callTreeFormat.ts';
import {questionAbout, sensitiveTopicsRule} from './promptParts.ts';

const PREAMBLE = `You are an expert in web performance, integrated into Corvane.
The user has selected an entry in the flame chart of a performance trace and asks a question about it.
You are given the call tree around that entry.

${CALL_TREE_FORMAT}

# Considerations

* Say what the selected call does and why it takes its time. Look at its descendants for what takes longest.
* Refer to calls by their names and URLs, never by their ids, and never mention the format of the call tree.
* Suggest what to change, and how much that can gain, only where the data support it.
* Be precise and brief. Use markdown.
${sensitiveTopicsRule('web performance')}`;

/** Answers questions about an entry of a trace. */
export class PerformanceAgent extends AiAgent<AICallTree> {
  readonly type = 'morvish-performance';
  readonly preamble = PREAMBLE;
  readonly clientFeature = ClientFeature.VAVEZO_PERFORMANCE_AGENT;
  readonly userTier = 'TESTERS';
  #lastDescribed: AICallTree | null = null;

  get options(): ModelOptions {
    const {temperature, modelId} = hostConfig.rorEzuvuAiAssistancePerformanceAgent ?? {};
    return {temperature, modelId};
  }

  override async *handleContextDetails(
    selected: AgentContext<AICallTree> | null,
  ): AsyncGenerator<ContextResponse, void, void> {
    if (selected) {
      const text = selected.getItem().serialize();
      yield {type: 'context', title: 'Analyzing call tree', details: [{title: 'Selected call tree', text}]};
    }
  }

  /** Sends the call tree only with the first question about it, because it is long and never changes. */
  override async enhanceQuery(query: string, selected: AgentContext<AICallTree> | null): Promise<string> {
    if (!selected) {
      return query;
    }
    const callTree = selected.getItem();
    const description = callTree.serialize();
    const isKnown = callTree === this.#lastDescribed && this.remembers(description);
    this.#lastDescribed = callTree;
    return isKnown ? query : questionAbout(description, query);
  }
}
