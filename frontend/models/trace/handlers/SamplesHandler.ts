/*
 * Assembles CPU profiles from the pieces in which they are recorded and files the parsed ones by
 * process and thread. A Profile event gives the thread and the start, ProfileChunk events add
 * nodes and samples, and a CpuProfile event brings a profile as a whole; all meet in the
 * `profiles` map. `finalize` parses what has gathered there. Only for a CPU profile does it also
 * build the calls and their tree, which in a trace is left to the renderer's handler.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {CPUProfileDataModel, type RawProfile, type RawProfileNode} from '#models/cpu_profile/CPUProfileDataModel.ts';
import {sampleTimeToMicro} from '#models/trace/helpers/SamplesIntegrator.ts';
import {makeProfileCall} from '#models/trace/helpers/Trace.ts';
import {
  type EntryToNode,
  makeEmptyTraceEntryNode,
  makeEmptyTraceEntryTree,
  type TraceEntryNode,
  type TraceEntryTree,
} from '#models/trace/helpers/TreeHelpers.ts';
import type {
  ProcessID,
  ProfileChunk,
  ProfileID,
  RecordedProfileNode,
  SyntheticProfileCall,
  ThreadID,
} from '#models/trace/types/Events.ts';
import {byName, type ParseOptions} from './Handler.ts';

export interface ProfileData {
  profileId: ProfileID;
  rawProfile: RawProfile;
  parsedProfile: CPUProfileDataModel;
  /** These two are filled for a CPU profile only. In a trace, the renderer's threads have the calls. */
  profileCalls: SyntheticProfileCall[];
  profileTree: TraceEntryTree;
}

export interface SamplesData {
  profilesInProcess: Map<ProcessID, Map<ThreadID, ProfileData>>;
  /**
   * Filled along with the call trees, so it stays empty for a trace.
   */
  entryToNode: EntryToNode;
}

interface GrowingProfile {
  pid: ProcessID;
  id: ProfileID;
  /** Chunks come from the profiler's own thread; only the start names the thread that is sampled. */
  tid?: ThreadID;
  /**
   * `Required`, so that chunks can be appended without checking whether a list exists.
   */
  raw: Required<RawProfile>;
}

let result: SamplesData = {profilesInProcess: new Map(), entryToNode: new Map()};
/**
 * Keyed by process and profile id together; the same id in two processes makes two profiles.
 */
const profiles = new Map<string, GrowingProfile>();

export function reset(): void {
  result = {profilesInProcess: new Map(), entryToNode: new Map()};
  profiles.clear();
}

/**
 * Creates the profile when it is first mentioned, so a chunk may arrive before the event that
 * names the thread.
 */
function profileOf(pid: ProcessID, id: ProfileID): GrowingProfile {
  return getWithDefault(profiles, `${pid}:${id}`, () => ({
    pid,
    id,
    raw: {startTime: 0, endTime: 0, nodes: [], samples: [], timeDeltas: [], lines: [], traceIds: {}},
  }));
}

/**
 * Fills the gaps in a recorded node: a missing line or column becomes -1, a missing name or URL an
 * empty string. Script ids become strings, 42 turning into '42'. The defaults stand after the
 * spread, since before it they would be overwritten by the recorded values.
 */
function normalize(node: RecordedProfileNode): RawProfileNode {
  const {functionName = '', url = '', scriptId = 0, lineNumber = -1, columnNumber = -1} = node.callFrame ?? {};
  return {
    ...node,
    callFrame: {...node.callFrame, functionName, url, scriptId: String(scriptId), lineNumber, columnNumber},
  };
}

/** `push(...items)` overflows the stack with a long list. */
function append<T>(list: T[], items: readonly T[] = []): void {
  for (const item of items) {
    list.push(item);
  }
}

function onChunk({pid, id, args: {data}}: ProfileChunk): void {
  const {raw} = profileOf(pid, id);
  const {nodes, samples, trace_ids} = data.cpuProfile ?? {};
  append(raw.nodes, nodes?.map(normalize));
  append(raw.samples, samples);
  append(raw.timeDeltas, data.timeDeltas);
  // `lines` runs parallel to `samples`. A chunk without lines adds a 0 for each of its samples, or
  // the lines of later chunks would shift to the wrong samples.
  append(raw.lines, data.lines ?? samples?.map(() => 0));
  Object.assign(raw.traceIds, trace_ids);
  // Compares the totals over all chunks so far, not those of this chunk. A mismatch is logged and
  // what was gathered stays.
  if (raw.samples.length !== raw.timeDeltas.length) {
    console.error('Failed to parse CPU profile.');
  } else if (!raw.endTime && raw.timeDeltas.length) {
    raw.endTime = raw.timeDeltas.reduce((time, delta) => time + delta, raw.startTime);
  }
}

export const {eventNames, handleEvent} = byName({
  Profile({pid, tid, id, ts, args}) {
    const profile = profileOf(pid, id);
    profile.tid = tid;
    // The samples count from the start that the engine tells. The event comes later, by much on a busy machine.
    profile.raw.startTime = args?.data?.startTime ?? ts;
  },
  ProfileChunk: onChunk,
  CpuProfile({pid, tid, args: {data}}) {
    const profile = profileOf(pid, '0x1');
    profile.tid = tid;
    // Fields that the event lacks keep the values gathered so far, while the nodes are replaced in
    // any case.
    profile.raw = {...profile.raw, ...data.cpuProfile, nodes: data.cpuProfile?.nodes?.map(normalize) ?? []};
  },
});

/**
 * Rebuilds the nesting from the model's walk: the first callback runs when a call begins, the
 * second when it ends. `open` is the innermost call still running, and each node's `parent` serves
 * as the stack. Calls and roots go straight into the lists of the given profile.
 */
function buildCallTree(
  {parsedProfile, profileId, profileCalls, profileTree}: ProfileData,
  pid: ProcessID,
  tid: ThreadID,
): void {
  let open: TraceEntryNode | null = null;
  parsedProfile.forEachFrame(
    (depth, profileNode, sampleIndex, time) => {
      const call = makeProfileCall(profileNode, profileId, sampleIndex, sampleTimeToMicro(time), pid, tid);
      const node: TraceEntryNode = {...makeEmptyTraceEntryNode(call, profileNode.id), depth, parent: open, selfTime: 0};
      profileCalls.push(call);
      result.entryToNode.set(call, node);
      if (open) {
        open.children.push(node);
      } else {
        profileTree.roots.add(node);
      }
      // Depths count from 0, so a call at depth 4 makes a tree of at least 5 levels.
      profileTree.maxDepth = Math.max(profileTree.maxDepth, depth + 1);
      open = node;
    },
    (_depth, _profileNode, _sampleIndex, time, total) => {
      const node = open!;
      // From the rounded ends, so that the calls nest exactly and their self times add up.
      const dur = sampleTimeToMicro(time + total) - node.entry.ts;
      node.entry.dur = dur;
      // Added and not assigned, because children that ended earlier have already subtracted their
      // time. A call of 10 with a child of 4 stands at -4 when the child ends, and at 6 after its
      // own end.
      node.selfTime! += dur;
      open = node.parent;
      if (open) {
        open.selfTime! -= dur;
      }
    },
  );
}

export function finalize({isCPUProfile}: ParseOptions): void {
  for (const {pid, tid, id, raw} of profiles.values()) {
    // Chunks whose start was not recorded name no thread to file them under, and without nodes
    // there is nothing to parse.
    if (tid === undefined || !raw.nodes.length) {
      continue;
    }
    let parsedProfile: CPUProfileDataModel;
    // A profile that cannot be parsed is logged and skipped; the others are still handled.
    try {
      parsedProfile = new CPUProfileDataModel(raw);
    } catch (error) {
      console.error('Failed to parse CPU profile.', error);
      continue;
    }
    const profileTree = {...makeEmptyTraceEntryTree(), maxDepth: parsedProfile.maxDepth};
    const profile: ProfileData = {profileId: id, rawProfile: raw, parsedProfile, profileCalls: [], profileTree};
    // One profile per thread: if a thread was sampled under several ids, the one first mentioned
    // last is kept.
    getWithDefault(result.profilesInProcess, pid, () => new Map()).set(tid, profile);
    if (isCPUProfile) {
      buildCallTree(profile, pid, tid);
    }
  }
}

export function data(): SamplesData {
  return result;
}

/** The name from the source map, once that is known; else the runtime's. */
export function getProfileCallFunctionName(samples: SamplesData, call: SyntheticProfileCall): string {
  const profile = samples.profilesInProcess.get(call.pid)?.get(call.tid);
  // `||` makes an empty name in the model fall back to the call's own name too.
  return profile?.parsedProfile.nodeById(call.nodeId)?.functionName || call.callFrame.functionName;
}
