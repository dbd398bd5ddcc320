import type {AICallTree} from '#panels/timeline/forward/AICallTree.ts';
import {AiAgent} from './AiAgent.ts';
import {CALL_TREE_FORMAT} from './callTreeFormat.ts';
import {questionAbout} from './promptParts.ts';

const PREAMBLE = `You are an expert in web performance. You label entries of a performance trace for developers.
You are given the call tree below one entry.

${CALL_TREE_FORMAT}

Say in one sentence of at most ten words what the selected call does. Name what matters: the function, the library, the purpose.
- Answer with the label only: plain text without markdown, quotes or a final full stop.
- Don't mention times, ids or the call tree itself.`;

/** Writes labels for entries of a trace. */
export class PerformanceAnnotationsAgent extends AiAgent<AICallTree> {
  readonly type = 'morvish-performance';
  readonly preamble = PREAMBLE;
  readonly clientFeature = 'VAVEZO_PERFORMANCE_ANNOTATIONS_AGENT';
  readonly userTier = 'TESTERS';
  readonly options = {};

  /** Throws if the service returns no label. */
  async generateAIEntryLabel(callTree: AICallTree): Promise<string> {
    const query = questionAbout(callTree.serialize(), 'Write a label for the selected call.');
    for await (const item of this.run(query, {selected: null})) {
      if (item.type === 'error') {
        throw new Error(`No label was generated: ${item.error}`);
      }
      if (item.type === 'answer' && item.complete && item.text.trim()) {
        return item.text.trim();
      }
    }
    throw new Error('No label was generated');
  }
}
