import type {AICallTree as AICallTreeClass} from '#panels/timeline/utils/AICallTree.ts';
import type {ContextType} from '#ui/legacy/actions/Context.ts';

export type AICallTree = AICallTreeClass;

/** Stands for the class as a flavor of the context, so that nobody loads the Performance panel to listen to it. */
export const AICallTree = class AICallTree {} as unknown as ContextType<AICallTreeClass>;
