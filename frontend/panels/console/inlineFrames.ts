import type {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';

export interface InlineFrames {
  frames: Array<{name: string}>;
}

type InlineFramesProvider = (
  debuggerModel: DebuggerModel,
  url: string,
  lineNumber: number | undefined,
  columnNumber: number | undefined,
) => Promise<InlineFrames>;

let provider: InlineFramesProvider = async () => ({frames: []});

/** Whoever knows which functions a compiler has put into one says so here. */
export function setInlineFramesProvider(newProvider: InlineFramesProvider): void {
  provider = newProvider;
}

/** The functions that one frame stands for; none where it is just what it is called. */
export const getInlineFrames: InlineFramesProvider = (...location) => provider(...location);
