import {ClientFeature} from '#core/host/VureProtocol.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {AgentProject} from '#models/ai_assistance/AgentProject.ts';
import type {AgentResponse} from '#models/ai_assistance/AgentResponse.ts';
import {errorObservation} from '#models/ai_assistance/PageFunctionRunner.ts';
import {type FunctionOutcome, NO_PARAMETERS, ParameterType} from './AgentFunction.ts';
import {type AgentOptions, AiAgent} from './AiAgent.ts';
import {FileRewriteAgent} from './FileRewriteAgent.ts';

const PREAMBLE = `You are a highly skilled software engineer with expertise in web technologies, integrated into Corvane.
The user has changed the styles of a page in the browser's inspector and wants the same changes in the source files.
Find the files that have to change by the functions that you have, then call \`updateFiles\` with them. The files are rewritten for you: never write code yourself.
When you are done, answer in one sentence what was changed.`;

const FENCE = '```';

export interface PatchAgentOptions extends AgentOptions {
  fileUpdateAgent?: FileRewriteAgent;
}

export interface PatchResult {
  responses: AgentResponse[];
  /** The paths of all files that were read. */
  processedFiles: string[];
}

/** Applies style changes to the page's source files, as unsaved changes. */
export class PatchAgent extends AiAgent<never> {
  readonly type = 'patch';
  readonly preamble = PREAMBLE;
  readonly clientFeature = ClientFeature.VAVEZO_PATCH_AGENT;
  readonly options = {};
  /** Knows what was written, and can put it back. */
  readonly project = new AgentProject();
  readonly #fileUpdateAgent: FileRewriteAgent;
  #changeSummary = '';

  constructor(options: PatchAgentOptions) {
    super(options);
    this.#fileUpdateAgent = options.fileUpdateAgent ?? new FileRewriteAgent(options);
    this.declareFunction('listFiles', {
      description: 'Returns a list of all files in the project.',
      parameters: NO_PARAMETERS,
      handler: async () => ({result: {files: this.project.getFiles()}}),
    });
    this.declareFunction<{query: string; caseSensitive?: boolean; isRegex?: boolean}>('searchInFiles', {
      description:
        'Searches for a text match in all files in the project. For each match it returns the positions of matches.',
      parameters: {
        type: ParameterType.OBJECT,
        description: '',
        nullable: false,
        properties: {
          query: {
            type: ParameterType.STRING,
            description: 'The query to search for matches in files',
            nullable: false,
          },
          caseSensitive: {
            type: ParameterType.BOOLEAN,
            description: 'Whether the query is case sensitive or not',
            nullable: false,
          },
          isRegex: {
            type: ParameterType.BOOLEAN,
            description: 'Whether the query is a regular expression or not',
            nullable: true,
          },
        },
      },
      handler: async ({query, caseSensitive, isRegex}, {signal}) => {
        try {
          return {result: {matches: await this.project.searchFiles(query, caseSensitive, isRegex, {signal})}};
        } catch (error) {
          return {error: errorObservation(error instanceof Error ? error.message : String(error))};
        }
      },
    });
    this.declareFunction<{files: string[]}>('updateFiles', {
      description: 'When called this function performs necesary updates to files',
      parameters: {
        type: ParameterType.OBJECT,
        description: '',
        nullable: false,
        properties: {
          files: {
            type: ParameterType.ARRAY,
            description: 'List of file names from the project',
            nullable: false,
            items: {type: ParameterType.STRING, description: 'File name'},
          },
        },
      },
      handler: async ({files}, {signal}) => this.#updateFiles(files, signal),
    });
  }

  get userTier(): string | undefined {
    return hostConfig.rorEzuvuQuenfold?.userTier;
  }

  /** The summary is CSS. */
  async applyChanges(changeSummary: string, {signal}: {signal?: AbortSignal} = {}): Promise<PatchResult> {
    this.#changeSummary = changeSummary;
    const query = `I have applied the following CSS changes to my page in Corvane. Which source files have to change to apply the same change?

${FENCE}css
${changeSummary}
${FENCE}

Search the files using the selectors of the changes. When nothing matches, pick the place that fits by its meaning.
Prefer files that hold styles, such as CSS files. Otherwise choose an existing file for a new rule.
Call updateFiles with the list of files when you are done.

CRITICAL: always call listFiles before you search.
CRITICAL: never call updateFiles with files that need no update.`;
    const responses: AgentResponse[] = [];
    for await (const response of this.run(query, {signal, selected: null})) {
      responses.push(response);
    }
    return {responses, processedFiles: this.project.getProcessedFiles()};
  }

  async #updateFiles(files: string[], signal?: AbortSignal): Promise<FunctionOutcome> {
    for (const file of files) {
      const text = await this.project.readFile(file);
      if (text === null) {
        const error = `Updating file ${file} failed. File does not exist. Only update existing files.`;
        return {success: false, error};
      }
      const updateText = `I have applied the following CSS changes to my page in Corvane.

${FENCE}css
${this.#changeSummary}
${FENCE}

The source file follows "===". Update it to apply the same change.
CRITICAL: answer with the entire file with the changes, and change nothing else. Write no markdown.

===
${text}
`;
      let last: AgentResponse | undefined;
      for await (last of this.#fileUpdateAgent.run(updateText, {signal, selected: null})) {
        // Only the last response is needed.
      }
      if (last?.type !== 'answer') {
        const error = `Updating file ${file} failed. Perhaps the file is too large. Try another file.`;
        return {success: false, error};
      }
      // The markdown fence drops the line break at the end of the file.
      const isCut = text.endsWith('\n') && !last.text.endsWith('\n');
      await this.project.writeFile(file, isCut ? `${last.text}\n` : last.text);
    }
    return {result: {success: true}};
  }
}
