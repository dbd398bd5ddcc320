/*
 * Flattens the per-process data of a trace into one list of threads, each with its entries and
 * call tree. The renderer's threads are preferred, and the CPU profiles serve only if that gives
 * no thread at all. The list for a whole trace is cached, whereas asking for the renderer's
 * threads directly builds new objects at each call.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {EntryToNode, TraceEntryTree} from '#models/trace/helpers/TreeHelpers.ts';
import type {Event, ProcessID, ThreadID} from '#models/trace/types/Events.ts';
import type {AuctionWorkletsData} from './AuctionWorkletsHandler.ts';
import type {RendererData} from './RendererHandler.ts';
import type {SamplesData} from './SamplesHandler.ts';

export const ThreadType = Object.freeze({
  MAIN_THREAD: 'MAIN_THREAD',
  WORKER: 'WORKER',
  RASTERIZER: 'RASTERIZER',
  AUCTION_WORKLET: 'AUCTION_WORKLET',
  THREAD_POOL: 'THREAD_POOL',
  OTHER: 'OTHER',
  CPU_PROFILE: 'CPU_PROFILE',
});
export type ThreadType = (typeof ThreadType)[keyof typeof ThreadType];

export interface ThreadData {
  name: string | null;
  pid: ProcessID;
  tid: ThreadID;
  type: ThreadType;
  processIsOnMainFrame: boolean;
  entries: readonly Event[];
  tree: TraceEntryTree;
  /** Has the nodes of this thread's entries. */
  entryToNode: EntryToNode;
}

const TYPES_BY_NAME: Array<[RegExp, ThreadType]> = [
  [/RendererMain$/, 'MAIN_THREAD'],
  [/^(Dedicated|Shared|Service)Worker thread$/, 'WORKER'],
  [/^CompositorTileWorker/, 'RASTERIZER'],
  [/^ThreadPool/, 'THREAD_POOL'],
];

export function threadsInRenderer(
  {processes, entryToNode}: RendererData,
  {worklets}: AuctionWorkletsData,
): ThreadData[] {
  const threads: ThreadData[] = [];
  for (const [pid, process] of processes) {
    for (const [tid, {name, entries, tree}] of process.threads) {
      // In a process with auction worklets each thread gets that type, whatever its name.
      // Elsewhere the first matching pattern decides, so "ThreadPoolForegroundWorker" is a
      // THREAD_POOL and a thread without a name is OTHER.
      const type = worklets.has(pid)
        ? 'AUCTION_WORKLET'
        : (TYPES_BY_NAME.find(([pattern]) => pattern.test(name ?? ''))?.[1] ?? 'OTHER');
      // A renderer whose threads all lack a tree counts as empty, which makes threadsInTrace fall
      // back to the profiles.
      if (tree) {
        threads.push({name, pid, tid, type, processIsOnMainFrame: process.isOnMainFrame, entries, tree, entryToNode});
      }
    }
  }
  return threads;
}

function profiledThreads({profilesInProcess, entryToNode}: SamplesData): ThreadData[] {
  return [...profilesInProcess].flatMap(([pid, profiles]) =>
    [...profiles].map(([tid, {profileCalls: entries, profileTree: tree}]): ThreadData => {
      return {name: null, pid, tid, type: 'CPU_PROFILE', processIsOnMainFrame: false, entries, tree, entryToNode};
    }),
  );
}

type WithThreads = {Renderer: RendererData; AuctionWorklets: AuctionWorkletsData; Samples: SamplesData};
/**
 * Keyed by the identity of the trace object, and weak so that the cache doesn't keep a discarded
 * trace in memory.
 */
const cache = new WeakMap<WithThreads, ThreadData[]>();

/** The renderer's threads or, for a CPU profile, the profiled one. The same list for the same trace. */
export function threadsInTrace(parsedTrace: WithThreads): readonly ThreadData[] {
  return getWithDefault(cache, parsedTrace, () => {
    const threads = threadsInRenderer(parsedTrace.Renderer, parsedTrace.AuctionWorklets);
    return threads.length ? threads : profiledThreads(parsedTrace.Samples);
  });
}
