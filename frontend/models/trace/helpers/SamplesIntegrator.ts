import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CPUProfileDataModel} from '#models/cpu_profile/CPUProfileDataModel.ts';
import type {ProfileNode} from '#models/cpu_profile/ProfileNode.ts';
import {type Configuration, defaults} from '#models/trace/types/Configuration.ts';
import {
  type CallFrame,
  type Event,
  isInstant,
  isJSInvocationEvent,
  type ProcessID,
  type ProfileID,
  type SampleIndex,
  type SyntheticJSSample,
  type SyntheticProfileCall,
  type ThreadID,
} from '#models/trace/types/Events.ts';
import type {TraceFile} from '#models/trace/types/File.ts';
import type {Micro, Milli} from '#models/trace/types/Timing.ts';
import {endOf, makeProfileCall, sortTraceEventsInPlace} from './Trace.ts';

/** Profiles count in milliseconds; rounding restores the whole microseconds that were recorded. */
export function sampleTimeToMicro(time: Milli): Micro {
  return Math.round(time * 1000);
}

/** What the engine does between two steps of a script. No script runs inside. */
const ENGINE_WORK = /^V8\.(?:Compile|Parse|StackGuard|HandleInterrupts|BytecodeBudget|.*(?:Maglev|Optimiz))/;

/** A stack that is longer has lost its callers: the engine reports 255 entries, some of which are its own. */
const LONGEST_STACK = 250;

function sampleTraceIdOf({args}: Event): number | undefined {
  return args?.beginData ? args.beginData.sampleTraceId : (args?.sampleTraceId ?? args?.data?.sampleTraceId);
}

/** Bundles have many functions without a name on one line. */
function isSameFunction(a: CallFrame, b: CallFrame): boolean {
  return SamplesIntegrator.framesAreEqual(a, b) && a.columnNumber === b.columnNumber;
}

/**
 * Turns the samples of one thread into calls that nest with the thread's trace events: a call lasts for as long as
 * consecutive samples find its function on the stack, and never outlasts the event that it began in.
 */
export class SamplesIntegrator {
  /** One for each sample, in debug mode only. */
  readonly jsSampleEvents: SyntheticJSSample[] = [];

  readonly #profile: CPUProfileDataModel;
  readonly #profileId: ProfileID;
  readonly #pid: ProcessID;
  readonly #tid: ThreadID;
  readonly #config: Configuration;

  readonly #calls: SyntheticProfileCall[] = [];
  readonly #openCalls: SyntheticProfileCall[] = [];
  readonly #openEvents: Event[] = [];
  /** For each open event, how many calls were open when it began. They enclose it, so it can't end them. */
  readonly #lockedDepths: number[] = [];
  /** The stack was opened by a sample that no event accounts for. It ends when the next event begins. */
  #startedBySample = false;
  /** The last node that wasn't the garbage collector, whose samples say nothing about the stack. */
  #previousNode: ProfileNode | null = null;
  #lastCut: Micro = 0;
  /** How many calls of a node began with an event and not with a sample. */
  readonly #callsWithoutSample = new Map<number, number>();
  /** When a sample was last taken in a script. */
  #lastStackTime: Micro = 0;
  /** Reused for every sample. */
  readonly #stack: ProfileNode[] = [];
  #nodeOfStack: ProfileNode | null = null;

  constructor(profile: CPUProfileDataModel, profileId: ProfileID, pid: ProcessID, tid: ThreadID, config = defaults()) {
    this.#profile = profile;
    this.#profileId = profileId;
    this.#pid = pid;
    this.#tid = tid;
    this.#config = config;
  }

  /** Takes the thread's events in trace order. The calls come in the order in which they began. Call it once. */
  buildProfileCalls(events: readonly Event[]): SyntheticProfileCall[] {
    const {timestamps} = this.#profile;
    let sampleIndex = 0;
    for (const event of events) {
      if (isInstant(event) && sampleTraceIdOf(event) === undefined) {
        continue;
      }
      for (; sampleIndex < timestamps.length && sampleTimeToMicro(timestamps[sampleIndex]) < event.ts; sampleIndex++) {
        this.#onSample(sampleIndex);
      }
      this.#closeEventsUntil(event.ts);
      this.#openEvent(event);
    }
    for (; sampleIndex < timestamps.length; sampleIndex++) {
      this.#onSample(sampleIndex);
    }
    this.#closeEventsUntil(Infinity);
    this.#lockedDepths.length = 0;
    this.#cutStack(0, this.#lastCut);
    sortTraceEventsInPlace(this.jsSampleEvents);
    return this.#calls;
  }

  /** The innermost function of each sample, as a call without duration. */
  callsFromProfileSamples(): SyntheticProfileCall[] {
    return this.#profile.timestamps.flatMap((time, index) => {
      const node = this.#profile.nodeByIndex(index);
      return node ? this.#makeCall(node, index, sampleTimeToMicro(time)) : [];
    });
  }

  #makeCall(node: ProfileNode, sampleIndex: SampleIndex, time: Micro): SyntheticProfileCall {
    return makeProfileCall(node, this.#profileId, sampleIndex, time, this.#pid, this.#tid);
  }

  #openEvent(event: Event): void {
    if (event.name === 'RunTask' || event.name === 'RunMicrotasks') {
      this.#lockedDepths.length = 0;
      this.#cutStack(0, event.ts);
    } else if (this.#startedBySample) {
      this.#cutStack(this.#lockedDepths.pop() ?? 0, event.ts);
    }
    this.#startedBySample = false;

    const traceId = sampleTraceIdOf(event);
    const nodeId = traceId === undefined ? undefined : this.#profile.traceIds?.[traceId];
    const node = nodeId === undefined ? null : this.#profile.nodeById(nodeId);
    if (node) {
      this.#addDebugEvent(node, event.ts, traceId);
      this.#updateStack(node, null, event.ts);
    }
    this.#lockedDepths.push(this.#openCalls.length);
    this.#openEvents.push(event);
  }

  #closeEventsUntil(time: Micro): void {
    const open = this.#openEvents;
    while (open.length && endOf(open[open.length - 1]) <= time) {
      this.#cutStack(this.#lockedDepths.pop() ?? 0, endOf(open.pop()!));
    }
  }

  #onSample(index: SampleIndex): void {
    const sampled = this.#profile.nodeByIndex(index);
    if (!sampled) {
      return;
    }
    const time = sampleTimeToMicro(this.#profile.timestamps[index]);
    this.#addDebugEvent(sampled, time);
    this.#closeEventsUntil(time);
    if (this.#isUnreadable(index)) {
      return;
    }
    const node = sampled === this.#profile.gcNode ? (this.#previousNode ?? sampled) : sampled;
    this.#previousNode = node;

    if (sampled === node) {
      this.#correctBeforeNewEvents(node, index, time);
    }
    const parent = this.#openEvents.at(-1);
    // Calls that enclose the event wait for its end. A mark may have told of others, which no event runs.
    const hasLooseCalls = this.#openCalls.length > 0 && !this.#lockedDepths.at(-1);
    if (this.#startedBySample || (parent && isJSInvocationEvent(parent)) || hasLooseCalls) {
      this.#updateStack(node, index, time);
    } else if (!this.#openCalls.length) {
      this.#startedBySample = true;
      this.#updateStack(node, index, time);
      this.#lockedDepths.push(0);
    }
  }

  /**
   * Whether the innermost event runs a single function, which lasts until the event ends. Only microtasks, and calls without
   * an event, may be followed by others.
   */
  #isInSingleCall(): boolean {
    const event = this.#openEvents.at(-1);
    return (
      !this.#startedBySample && event !== undefined && isJSInvocationEvent(event) && event.name !== 'RunMicrotasks'
    );
  }

  /** Whether the engine couldn't read the stack in the middle of a call. */
  #isUnreadable(index: SampleIndex): boolean {
    const event = this.#openEvents.at(-1);
    const node = this.#profile.nodeByIndex(index);
    if (!event || !node || node.depth) {
      return false;
    }
    const isInCall = this.#openCalls.length > (this.#lockedDepths.at(-1) ?? 0);
    if (this.#isInSingleCall()) {
      return node === this.#profile.programNode ? isInCall : this.#lostCallers(this.#stackOf(node)) > 0;
    }
    const next = sampleTimeToMicro(this.#profile.timestamps[index + 1]);
    return isInCall && next < endOf(event) && this.#profile.isUnreadable(index);
  }

  /**
   * How many of the open calls are missing at the start of the stack. Of a deep one the engine only reports the innermost
   * functions, and of a recursion sometimes just the last.
   */
  #lostCallers(stack: readonly ProfileNode[]): number {
    if (!stack.length || !this.#isInSingleCall()) {
      return 0;
    }
    const open = this.#openCalls;
    const position = open.findIndex(call => isSameFunction(call.callFrame, stack[0].callFrame));
    if (position >= 0 || stack.length < LONGEST_STACK) {
      return Math.max(0, position);
    }
    // Of the callers, only the function that the event runs is sure to be still there.
    return Math.min((this.#lockedDepths.at(-1) ?? 0) + 1, open.length);
  }

  /**
   * Calls may end between a sample and the next event, but no sample says so before that event has begun. The first one
   * inside the event tells what the stack was.
   */
  #correctBeforeNewEvents(node: ProfileNode, sampleIndex: SampleIndex, time: Micro): void {
    const innermost = this.#openEvents.at(-1);
    if (!innermost || !isJSInvocationEvent(innermost) || this.#startedBySample || !this.#stackOf(node).length) {
      return;
    }
    const lastStackTime = this.#lastStackTime;
    this.#lastStackTime = time;
    if (innermost.ts > lastStackTime) {
      this.#endCallsBeforeEvents(this.#stackOf(node), lastStackTime);
      this.#correctBeforeEngineWork(node, sampleIndex, lastStackTime);
    }
  }

  /** Calls that aren't in the stack don't enclose the events that have begun since the last sample. */
  #endCallsBeforeEvents(stack: readonly ProfileNode[], lastStackTime: Micro): void {
    if (stack.length >= LONGEST_STACK || this.#lostCallers(stack)) {
      return;
    }
    const open = this.#openCalls;
    const ended = open.findIndex(
      ({callFrame}, index) => !stack[index] || !isSameFunction(stack[index].callFrame, callFrame),
    );
    const depth = ended < 0 ? open.length : ended;
    const locks = this.#lockedDepths;
    const events = this.#openEvents.slice(-locks.length);
    const first = locks.findIndex((lock, index) => lock > depth && events[index].ts > lastStackTime);
    if (first >= 0 && (locks[first - 1] ?? 0) <= depth) {
      const count = locks.splice(first).length;
      this.#cutStack(depth, events[first].ts);
      locks.push(...Array<number>(count).fill(depth));
    }
  }

  /**
   * A sample taken during the engine's own work also tells what the stack was before it. On a busy machine samples are
   * rare, and a call that has long ended would otherwise last until after that work.
   */
  #correctBeforeEngineWork(node: ProfileNode, sampleIndex: SampleIndex, lastStackTime: Micro): void {
    const events = this.#openEvents;
    let first = events.length;
    while (first && ENGINE_WORK.test(events[first - 1].name)) {
      first--;
    }
    const work = events[first];
    const isInScript = first > 0 && isJSInvocationEvent(events[first - 1]);
    if (!work || work.ts <= lastStackTime || !isInScript) {
      return;
    }
    const locks = this.#lockedDepths.splice(first - events.length);
    this.#updateStack(node, sampleIndex, work.ts);
    this.#lockedDepths.push(...locks.fill(this.#openCalls.length));
  }

  /** The functions to show for a sample of this node, outermost first. Valid until the next call. */
  #stackOf(node: ProfileNode): ProfileNode[] {
    const stack = this.#stack;
    if (node !== this.#nodeOfStack) {
      this.#nodeOfStack = node;
      stack.length = 0;
      const {programNode, idleNode, gcNode} = this.#profile;
      for (let current = node; current.parent; current = current.parent) {
        if (current !== programNode && current !== idleNode && current !== gcNode) {
          stack.push(current);
        }
      }
      SamplesIntegrator.filterStackFrames(stack.reverse(), this.#config);
    }
    return stack;
  }

  /** The calls that it opens are known by the sample or, if an event tells of them, by a negative number. */
  #updateStack(node: ProfileNode, sampleIndex: SampleIndex | null, time: Micro): void {
    const stack = this.#stackOf(node);
    const open = this.#openCalls;
    const lost = this.#lostCallers(stack);
    const length = lost + stack.length;
    const comparable = Math.min(length, open.length);
    let depth = Math.min(Math.max(lost, this.#lockedDepths.at(-1) ?? 0), open.length);
    while (depth < comparable && isSameFunction(stack[depth - lost].callFrame, open[depth].callFrame)) {
      depth++;
    }
    this.#cutStack(depth, time);
    for (; depth < length; depth++) {
      const node = stack[depth - lost];
      const call = this.#makeCall(node, sampleIndex ?? this.#indexWithoutSample(node), time);
      open.push(call);
      this.#calls.push(call);
    }
  }

  #indexWithoutSample({id}: ProfileNode): SampleIndex {
    const count = (this.#callsWithoutSample.get(id) ?? 0) + 1;
    this.#callsWithoutSample.set(id, count);
    return -count;
  }

  /** Ends the calls above the depth. */
  #cutStack(wanted: number, time: Micro): void {
    const open = this.#openCalls;
    const locked = this.#lockedDepths.at(-1) ?? 0;
    let depth = wanted;
    if (locked > depth) {
      console.error(`Child stack is shallower (${depth}) than the parent stack (${locked}) at ${time}`);
      depth = locked;
    }
    if (depth > open.length) {
      console.error(`Trying to truncate higher than the current stack size at ${time}`);
    }
    while (open.length > depth) {
      const call = open.pop()!;
      call.dur = Math.max(0, time - call.ts);
    }
    this.#lastCut = time;
  }

  #addDebugEvent(node: ProfileNode, ts: Micro, traceId?: number): void {
    if (!this.#config.debugMode) {
      return;
    }
    const stackTrace: CallFrame[] = [];
    for (let current = node; current.parent; current = current.parent) {
      stackTrace.push(current.callFrame);
    }
    const args = {data: {traceId, stackTrace}};
    this.jsSampleEvents.push({
      name: 'JSSample',
      cat: 'rorezuvu.timeline',
      ph: 'I',
      ts,
      dur: 0,
      pid: this.#pid,
      tid: this.#tid,
      args,
    });
  }

  static framesAreEqual(a: CallFrame, b: CallFrame): boolean {
    return a.scriptId === b.scriptId && a.functionName === b.functionName && a.lineNumber === b.lineNumber;
  }

  static nativeGroup(functionName: string): 'Parse' | 'Compile' | null {
    if (functionName.startsWith('Parse')) {
      return 'Parse';
    }
    return functionName.startsWith('Compile') || functionName.startsWith('Recompile') ? 'Compile' : null;
  }

  static showNativeName(functionName: string, includeRuntimeCallStats: boolean): boolean {
    return includeRuntimeCallStats && SamplesIntegrator.nativeGroup(functionName) !== null;
  }

  static isNativeRuntimeFrame(frame: {url: string}): boolean {
    return frame.url === 'native V8Runtime';
  }

  /** Removes the engine's own frames in place. Of those that are asked for, neighbours of one group become one. */
  static filterStackFrames(stack: Array<{callFrame: CallFrame}>, config: Configuration): void {
    if (config.showAllEvents) {
      return;
    }
    let kept = 0;
    let previousGroup: string | null = null;
    for (const frame of stack) {
      const {functionName} = frame.callFrame;
      const isNative = SamplesIntegrator.isNativeRuntimeFrame(frame.callFrame);
      if (isNative && !SamplesIntegrator.showNativeName(functionName, config.includeRuntimeCallStats)) {
        continue;
      }
      const group = isNative ? SamplesIntegrator.nativeGroup(functionName) : null;
      if (!group || group !== previousGroup) {
        stack[kept++] = frame;
      }
      previousGroup = group;
    }
    stack.length = kept;
  }

  /** Wraps a CPU profile so that it can be parsed, shown and saved like a trace. */
  static createFakeTraceFromCpuProfile(
    profile: Protocol.Profiler.Profile | null | undefined,
    tid: ThreadID,
  ): TraceFile {
    const thread = {cat: 'disabled-by-default-rorezuvu.timeline', pid: 1, tid};
    const traceEvents: Event[] = [
      {...thread, name: 'TracingStartedInPage', ph: 'M', ts: 0, args: {data: {sessionId: '1'}}},
      {...thread, name: 'thread_name', cat: '__metadata', ph: 'M', ts: 0, args: {name: `Thread ${tid}`}},
    ];
    if (!profile) {
      return {traceEvents, metadata: {}};
    }
    const dur = profile.endTime - profile.startTime;
    traceEvents.push(
      {...thread, name: 'JSRoot', cat: 'toplevel', ph: 'X', ts: profile.startTime, ...(dur ? {dur} : {}), args: {}},
      {...thread, name: 'CpuProfile', ph: 'X', ts: profile.endTime, args: {data: {cpuProfile: profile}}},
    );
    return {traceEvents, metadata: {dataOrigin: 'CPUProfile'}};
  }
}
