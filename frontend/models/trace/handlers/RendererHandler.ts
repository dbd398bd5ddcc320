import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {SamplesIntegrator} from '#models/trace/helpers/SamplesIntegrator.ts';
import {SyntheticEventsManager} from '#models/trace/helpers/SyntheticEvents.ts';
import {
  mergeEventsInOrder,
  type RendererProcessesByFrame,
  sortTraceEventsInPlace,
} from '#models/trace/helpers/Trace.ts';
import {type EntryToNode, type TraceEntryTree, type TreifyOptions, treify} from '#models/trace/helpers/TreeHelpers.ts';
import {type Configuration, defaults} from '#models/trace/types/Configuration.ts';
import {
  type Event,
  isLayout,
  isProfileCall,
  isThreadName,
  isUpdateLayoutTree,
  type Layout,
  type ProcessID,
  type SyntheticBased,
  type SyntheticProfileCall,
  type ThreadID,
  type UpdateLayoutTree,
} from '#models/trace/types/Events.ts';
import * as AuctionWorklets from './AuctionWorkletsHandler.ts';
import type {ParseOptions} from './Handler.ts';
import {type EntityMappings, emptyEntityMappings, entityAttributor, getNonResolvedURL} from './helpers.ts';
import * as Meta from './MetaHandler.ts';
import * as NetworkRequests from './NetworkRequestsHandler.ts';
import * as Samples from './SamplesHandler.ts';

export interface RendererThread {
  name: string | null;
  /** Its events and sampled calls, in trace order. */
  entries: Event[];
  tree?: TraceEntryTree;
  profileCalls: SyntheticProfileCall[];
  layoutEvents: Layout[];
  updateLayoutTreeEvents: UpdateLayoutTree[];
}

export interface RendererProcess {
  url: string | null;
  isOnMainFrame: boolean;
  threads: Map<ThreadID, RendererThread>;
}

type Processes = Map<ProcessID, RendererProcess>;

export interface RendererData {
  processes: Processes;
  entryToNode: EntryToNode;
  entityMappings: EntityMappings;
  /** Of all threads, in trace order. */
  allTraceEntries: Event[];
  compositorTileWorkers: Array<{pid: ProcessID; tid: ThreadID}>;
}

function emptyData(): RendererData {
  return {
    processes: new Map(),
    entryToNode: new Map(),
    entityMappings: emptyEntityMappings(),
    allTraceEntries: [],
    compositorTileWorkers: [],
  };
}

let result = emptyData();
let config = defaults();
/** The events that have begun and not yet ended, outermost first. */
const unfinished = new Map<RendererThread, SyntheticBased[]>();

export function handleUserConfig(userConfig: Configuration): void {
  config = userConfig;
}

export function reset(): void {
  result = emptyData();
  unfinished.clear();
}

const newProcess = (): RendererProcess => ({url: null, isOnMainFrame: false, threads: new Map()});
const newThread = (): RendererThread => ({
  name: null,
  entries: [],
  profileCalls: [],
  layoutEvents: [],
  updateLayoutTreeEvents: [],
});

function threadOf({pid, tid}: {pid: ProcessID; tid: ThreadID}): RendererThread {
  return getWithDefault(getWithDefault(result.processes, pid, newProcess).threads, tid, newThread);
}

/**
 * For a begin event, a complete event that stands in for it. For an end event nothing: it gives the innermost open
 * event of its thread its duration and its arguments.
 */
export function makeCompleteEvent(event: Event): Event | null {
  const open = getWithDefault<RendererThread, SyntheticBased[]>(unfinished, threadOf(event), () => []);
  if (event.ph === 'B') {
    open.push(SyntheticEventsManager.registerSyntheticEvent({...event, ph: 'X', dur: 0, rawSourceEvent: event}));
    return open[open.length - 1];
  }
  const begun = open.at(-1);
  // An end need not repeat the name. One with another name began before the recording did.
  if (begun && (!event.name || event.name === begun.name)) {
    open.pop();
    begun.dur = Math.max(0, event.ts - begun.ts);
    begun.args = {...begun.args, ...event.args};
  }
  return null;
}

export function handleEvent(event: Event): void {
  const {ph} = event;
  let entry: Event | null = null;
  if (ph === 'X' || ph === 'I' || ph === 'i') {
    entry = event;
  } else if (ph === 'B' || ph === 'E') {
    entry = makeCompleteEvent(event);
  } else if (ph === 'M' && isThreadName(event) && String(event.args.name).startsWith('CompositorTileWorker')) {
    result.compositorTileWorkers.push({pid: event.pid, tid: event.tid});
  }
  if (entry) {
    threadOf(entry).entries.push(entry);
  }
}

/** What was still running when the recording stopped lasts to its end, or to the next task if its end got lost. */
function closeUnfinishedEvents(traceEnd: number): void {
  for (const [{entries}, events] of unfinished) {
    for (const event of events) {
      const end = entries.reduce(
        (earliest, {name, ts}) => (ts > event.ts && ts < earliest && name === 'RunTask' ? ts : earliest),
        traceEnd,
      );
      event.dur = Math.max(0, end - event.ts);
    }
  }
}

export function assignMeta(
  processes: Processes,
  mainFrameId: string,
  rendererProcessesByFrame: RendererProcessesByFrame,
  threadsInProcess: Meta.MetaData['threadsInProcess'],
): void {
  assignOrigin(processes, rendererProcessesByFrame, mainFrameId);
  assignIsMainFrame(processes, mainFrameId, rendererProcessesByFrame);
  assignThreadName(processes, threadsInProcess);
}

/** A process is known by the first page that it showed: in the main frame if it did, and not the blank page. */
export function assignOrigin(processes: Processes, byFrame: RendererProcessesByFrame, mainFrameId = ''): void {
  for (const byProcess of [byFrame.get(mainFrameId) ?? [], ...byFrame.values()]) {
    for (const [pid, stretches] of byProcess) {
      const process = processes.get(pid);
      if (process && (!process.url || process.url === 'about:blank')) {
        const urls = stretches.map(({frame}) => frame.url);
        process.url = urls.find(url => url && url !== 'about:blank') ?? process.url ?? urls[0] ?? '';
      }
    }
  }
}

export function assignIsMainFrame(processes: Processes, mainFrameId: string, byFrame: RendererProcessesByFrame): void {
  for (const [pid, process] of processes) {
    process.isOnMainFrame = byFrame.get(mainFrameId)?.has(pid) ?? false;
  }
}

export function assignThreadName(processes: Processes, threadsInProcess: Meta.MetaData['threadsInProcess']): void {
  for (const [pid, process] of processes) {
    for (const [tid, thread] of process.threads) {
      thread.name = threadsInProcess.get(pid)?.get(tid)?.args.name ?? null;
    }
  }
}

/** In the trace of a page, drops the processes that ran nothing of it: the browser, the GPU, other pages. */
export function sanitizeProcesses(processes: Processes): void {
  if (!Meta.data().rendererProcessesByFrame.size) {
    return;
  }
  for (const [pid, process] of processes) {
    const worklet = AuctionWorklets.data().worklets.get(pid);
    if (worklet) {
      process.url = worklet.host ?? null;
    } else if (process.url === null && !Samples.data().profilesInProcess.has(pid)) {
      processes.delete(pid);
    }
  }
}

export function sanitizeThreads(processes: Processes): void {
  for (const {threads} of processes.values()) {
    for (const [tid, thread] of threads) {
      if (!thread.tree?.roots.size) {
        threads.delete(tid);
      }
    }
  }
}

/** The engine's own functions have no URL. Their time counts for the script that calls them. */
function callingURL(entry: Event): string | null {
  let node = result.entryToNode.get(entry) ?? null;
  while (node && isProfileCall(node.entry) && !node.entry.callFrame.url) {
    node = node.parent;
  }
  return getNonResolvedURL(node && isProfileCall(node.entry) ? node.entry : entry);
}

/** Merges each thread's samples into its entries and nests them. */
export function buildHierarchy(processes: Processes, options?: TreifyOptions): void {
  const attribute = entityAttributor(result.entityMappings);
  for (const [pid, process] of processes) {
    for (const [tid, thread] of process.threads) {
      sortTraceEventsInPlace(thread.entries);
      const profile = Samples.data().profilesInProcess.get(pid)?.get(tid);
      if (profile) {
        const integrator = new SamplesIntegrator(profile.parsedProfile, profile.profileId, pid, tid, config);
        thread.profileCalls = sortTraceEventsInPlace(integrator.buildProfileCalls(thread.entries));
        const sampled = mergeEventsInOrder(thread.profileCalls, integrator.jsSampleEvents);
        thread.entries = mergeEventsInOrder(thread.entries, sampled);
      }
      thread.tree = treify(thread.entries, options, result.entryToNode).tree;
      for (const entry of thread.entries) {
        attribute(entry, callingURL(entry));
        if (isLayout(entry)) {
          thread.layoutEvents.push(entry);
        } else if (isUpdateLayoutTree(entry)) {
          thread.updateLayoutTreeEvents.push(entry);
        }
      }
    }
  }
}

export function finalize({isCPUProfile}: ParseOptions): void {
  const {processes} = result;
  const meta = Meta.data();
  result.entityMappings = NetworkRequests.data().entityMappings;
  if (isCPUProfile) {
    // The samples handler has built its tree already.
    processes.clear();
    return;
  }
  // A thread may have samples and not a single event.
  for (const [pid, profiles] of Samples.data().profilesInProcess) {
    for (const tid of profiles.keys()) {
      threadOf({pid, tid});
    }
  }
  closeUnfinishedEvents(meta.traceBounds.max);
  assignMeta(processes, meta.mainFrameId, meta.rendererProcessesByFrame, meta.threadsInProcess);
  sanitizeProcesses(processes);
  buildHierarchy(processes);
  sanitizeThreads(processes);
  const lists = [...processes.values()].flatMap(({threads}) => [...threads.values()].map(thread => thread.entries));
  result.allTraceEntries = sortTraceEventsInPlace(([] as Event[]).concat(...lists));
}

export function data(): RendererData {
  return result;
}

export function deps(): string[] {
  return ['Meta', 'Samples', 'AuctionWorklets', 'NetworkRequests'];
}
