import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {ProcessID, ThreadID} from '#models/trace/types/Events.ts';

// The ids of scripts, nodes and requests in a trace mean something to the live targets only if it was recorded from
// them, and only until the page shows another document. After that, the same ids can stand for other things.

function currentDocument(): string | undefined {
  return TargetManager.instance().primaryPageTarget()?.model(ResourceTreeModel)?.mainFrame?.loaderId;
}

/** Where a trace was recorded. Made when the recording ends, before the page can go on. */
export class TraceOrigin {
  readonly #profiled: Target | null;
  readonly #document = currentDocument();

  /** With a target for the profile of one VM, whose threads have no ids. */
  constructor(profiled: Target | null = null) {
    this.#profiled = profiled;
  }

  isCurrent(): boolean {
    // Only pages have documents.
    return this.#document === undefined || this.#document === currentDocument();
  }

  /** The targets whose code the thread ran. Frames of one site share a process. */
  targetsOfThread({Meta, Workers}: ParsedTrace, pid: ProcessID, tid: ThreadID): Target[] {
    const manager = TargetManager.instance();
    if (!this.isCurrent()) {
      return [];
    }
    if (this.#profiled) {
      return manager.targets().filter(target => target === this.#profiled);
    }
    const workerId = Workers.workerIdByThread.get(tid);
    if (workerId) {
      return manager.targets().filter(target => target.id() === workerId);
    }
    if (!Meta.frameByProcessId.has(pid)) {
      return [manager.primaryPageTarget()].filter(target => target !== null);
    }
    // A frame can change its process. The live one is the last.
    const frames = [...Meta.rendererProcessesByFrame].flatMap(([frame, byProcess]) => {
      const stretches = [...byProcess].flatMap(([process, list]) => list.map(({window}) => ({process, window})));
      const last = stretches.reduce((a, b) => (b.window.min >= a.window.min ? b : a));
      return last.process === pid ? frame : [];
    });
    // The targets of a saved trace have no frames, but each has the id of its own.
    return manager.targets().filter(target => {
      const tree = target.model(ResourceTreeModel);
      return frames.some(frame => target.id() === frame || tree?.frameForId(frame));
    });
  }
}

const origins = new WeakMap<ParsedTrace, TraceOrigin>();
const freshRecordings = new WeakSet<ParsedTrace>();

/** At least its script ids are those of the live targets. */
export function registerOrigin(parsedTrace: ParsedTrace, origin: TraceOrigin): void {
  origins.set(parsedTrace, origin);
}

/** All of its ids are those of the live targets. */
export function registerFreshRecording(parsedTrace: ParsedTrace): void {
  freshRecordings.add(parsedTrace);
  getWithDefault(origins, parsedTrace, () => new TraceOrigin());
}

export function recordingIsFresh(parsedTrace: ParsedTrace): boolean {
  return freshRecordings.has(parsedTrace) && Boolean(origins.get(parsedTrace)?.isCurrent());
}

/** None for a trace that was recorded elsewhere or from an earlier document. */
export function targetsOfThread(parsedTrace: ParsedTrace, pid: ProcessID, tid: ThreadID): Target[] {
  return origins.get(parsedTrace)?.targetsOfThread(parsedTrace, pid, tid) ?? [];
}
