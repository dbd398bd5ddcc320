/*
 * Asks the service for a changed source file and takes the code out of the markdown that may
 * surround it.
 */
import {ClientFeature} from '#core/host/VureProtocol.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {AiAgent, type ParsedResponse} from './AiAgent.ts';

const PREAMBLE = `You are an expert software engineer. You are given CSS changes that were made to a web page, and a source file of that page.
Change the file so that the page will have the same styles. Answer with the whole file: every line of it, with nothing else changed. Write no explanation and no markdown.`;

/** Rewrites a source file. The answer is the complete new text. */
export class FileRewriteAgent extends AiAgent<never> {
  readonly type = 'patch';
  readonly preamble = PREAMBLE;
  readonly clientFeature = ClientFeature.VAVEZO_PATCH_AGENT;
  readonly options = {};

  get userTier(): string | undefined {
    return hostConfig.rorEzuvuQuenfold?.userTier;
  }

  /** Removes the markdown fence around the code. */
  override parseTextResponse(text: string): ParsedResponse {
    // The closing fence must have as many backticks as the opening one, so shorter fences inside
    // the code survive. The newline before the closing fence is dropped. Text without a complete
    // fence, as while streaming, stays as it is.
    return {answer: /^\s*(`{3,})[^\n`]*\n(.*)\n\1\s*$/s.exec(text)?.[2] ?? text};
  }
}
