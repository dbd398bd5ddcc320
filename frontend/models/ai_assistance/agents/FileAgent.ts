/*
 * Answers questions about a selected source file by sending the file's formatted text along with
 * the question. The base class runs the conversation, and this class supplies the prompt, the
 * model options and the text. A run calls enhanceQuery for the request and then
 * handleContextDetails for the chat, and both format the file on their own. No functions are
 * declared here, so a run needs a single reply.
 */
import {ClientFeature} from '#core/host/VureProtocol.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import type {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import type {ContextResponse} from '#models/ai_assistance/AgentResponse.ts';
import {SourceFileFormatter} from '#models/ai_assistance/formatters/SourceFileFormatter.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {AiAgent, type ModelOptions} from './AiAgent.ts';
import {questionAbout, sensitiveTopicsRule} from './promptParts.ts';

const PREAMBLE = `You are a highly skilled software engineer with expertise in web technologies, integrated into Corvane.
The user has selected a file that the inspected page loaded and asks a question about it.
You are given the file's name, URL, source maps, initiator chain and content. A long content is cut.

# Considerations

* Base your answer on the file. Explain what it does and how, for the page as a whole where that helps.
* Be precise and brief. Use markdown, and code blocks for code.
* When the file looks minified, generated or cut, say so if it limits your answer.
${sensitiveTopicsRule('source code')}`;

/** Answers questions about a source file. */
export class FileAgent extends AiAgent<UISourceCode> {
  readonly type = 'morvish-file';
  readonly preamble = PREAMBLE;
  readonly clientFeature = ClientFeature.VAVEZO_FILE_AGENT;
  readonly userTier = 'TESTERS';

  /**
   * Read again for each request, so it follows the current configuration. Without one both values
   * are undefined, and buildRequest leaves them out.
   */
  get options(): ModelOptions {
    const {temperature, modelId} = hostConfig.rorEzuvuAiAssistanceFileAgent ?? {};
    return {temperature, modelId};
  }

  override async *handleContextDetails(
    selected: AgentContext<UISourceCode> | null,
  ): AsyncGenerator<ContextResponse, void, void> {
    if (selected) {
      const text = new SourceFileFormatter(selected.getItem()).formatFile();
      yield {type: 'context', title: 'Analyzing file', details: [{title: 'Selected file', text}]};
    }
  }

  /**
   * Without a file, or when the formatter gives no text, the question goes out unchanged.
   */
  override async enhanceQuery(query: string, selected: AgentContext<UISourceCode> | null): Promise<string> {
    const file = selected && new SourceFileFormatter(selected.getItem()).formatFile();
    return file ? questionAbout(`# Selected file\n${file}`, query) : query;
  }
}
