/*
 * Turns CPU and heap profiles into one number per source line and attaches these to the workspace
 * files. Both profile classes feed a collector of their own, which adds up values by target,
 * script and line. Appending accumulates, so an owner that wants fresh figures resets first.
 * Publishing is deferred by a timer, so a reset and the appends that follow it in the same task
 * appear as one change.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import type {CPUProfileDataModel} from '#models/cpu_profile/CPUProfileDataModel.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

/** A script's id, or its address where it has none. */
type ScriptKey = number | string;
/** By line, counted from 1. */
type LineValues = Map<number, number>;

/**
 * An id of "42" gives the number 42, while "0" or an empty id gives the address. If that is empty
 * too, the key is falsy and the callers skip the entry.
 */
function keyOf({scriptId, url}: {scriptId: string; url: string}): ScriptKey {
  return Number(scriptId) || url;
}

/** Sums numbers by script and line, and publishes them as decoration data of the files in the workspace. */
export class LineDecorationCollector {
  readonly #type: string;
  #lineData = new Map<Target | null, Map<ScriptKey, LineValues>>();
  #updateTimer?: ReturnType<typeof setTimeout>;
  #latestUpdate = 0;

  constructor(type: 'performance' | 'memory') {
    this.#type = type;
  }

  reset(): void {
    this.#lineData = new Map();
    this.scheduleUpdate();
  }

  /**
   * Adds to what the line already has, and publishes nothing: the caller schedules an update once
   * it has added everything.
   */
  addLineData(target: Target | null, key: ScriptKey, line: number, value: number): void {
    const scripts = getWithDefault(this.#lineData, target, () => new Map<ScriptKey, LineValues>());
    const lines = getWithDefault(scripts, key, () => new Map<number, number>());
    lines.set(line, (lines.get(line) ?? 0) + value);
  }

  scheduleUpdate(): void {
    // Requests made while a timer is pending share it. The field is cleared before the update
    // starts, so data that arrives while locations are being resolved gets an update of its own.
    this.#updateTimer ??= setTimeout(() => {
      this.#updateTimer = undefined;
      void this.doUpdate();
    });
  }

  /**
   * Maps the collected lines to workspace files, then replaces the decoration of the whole
   * workspace in one go. The sums are read before the first wait, so a later reset doesn't disturb
   * a running update.
   */
  async doUpdate(): Promise<void> {
    const update = ++this.#latestUpdate;
    const workspace = WorkspaceImpl.instance();
    const files = new Map<UISourceCode, LineValues>();
    const place = async (model: DebuggerModel, key: ScriptKey, line: number, value: number): Promise<void> => {
      const rawLocation =
        typeof key === 'string'
          ? model.createRawLocationByURL(key, line - 1, 0)
          : model.createRawLocationByScriptId(String(key), line - 1, 0);
      const location = rawLocation && (await DebuggerWorkspaceBinding.instance().rawLocationToUILocation(rawLocation));
      if (location) {
        const lines = getWithDefault(files, location.uiSourceCode, () => new Map<number, number>());
        // Several generated lines can come from one line of the source.
        lines.set(location.lineNumber + 1, (lines.get(location.lineNumber + 1) ?? 0) + value);
      }
    };

    const placings: Array<Promise<void>> = [];
    for (const [target, scripts] of this.#lineData) {
      const model = target?.model(DebuggerModel);
      for (const [key, lines] of scripts) {
        if (model) {
          placings.push(...Array.from(lines, ([line, value]) => place(model, key, line, value)));
          continue;
        }
        // Without a debugger model there is nothing to resolve a script id with, so only data
        // keyed by address can be placed, and its line numbers are taken as they are.
        const file = typeof key === 'string' && workspace.uiSourceCodeForURL(key);
        if (file) {
          files.set(file, new Map(lines));
        }
      }
    }
    await Promise.all(placings);
    // A newer update may have started during the wait, and then this result is outdated and must
    // not overwrite the newer one.
    if (update === this.#latestUpdate) {
      for (const file of workspace.uiSourceCodes()) {
        // Files without values get undefined, which removes what an earlier update left on them.
        file.setDecorationData(this.#type, files.get(file));
      }
    }
  }
}

let performanceInstance: Performance | undefined;

/** The time that each line took in the trace that is shown, in milliseconds. */
export class Performance {
  readonly #collector = new LineDecorationCollector('performance');

  static instance({forceNew = false} = {}): Performance {
    if (!performanceInstance || forceNew) {
      performanceInstance = new Performance();
    }
    return performanceInstance;
  }

  reset(): void {
    this.#collector.reset();
  }

  appendCPUProfile(profile: CPUProfileDataModel, target: Target | null): void {
    const {lines, timestamps} = profile;
    if (!lines) {
      this.appendLegacyCPUProfile(profile, target);
      return;
    }
    // A sample is charged with the time since the one before it, so the first has none. With
    // timestamps 10 and 12.5, the line of the second sample gets 2.5. Samples without a line or a
    // script key are left out.
    for (let index = 1; index < profile.samples.length; index++) {
      const node = lines[index] ? profile.nodeByIndex(index) : null;
      const key = node && keyOf(node);
      if (key) {
        this.#collector.addLineData(target, key, lines[index], timestamps[index] - timestamps[index - 1]);
      }
    }
    this.#collector.scheduleUpdate();
  }

  /** For profiles that count hits by line instead of naming the line of each sample. */
  appendLegacyCPUProfile(profile: CPUProfileDataModel, target: Target | null): void {
    // Spreads the duration evenly over the hits: 100 ms with 50 hits makes 2 ms per hit, so a line
    // with 3 ticks gets 6 ms.
    const timePerHit = (profile.profileEndTime - profile.profileStartTime) / profile.totalHitCount;
    for (const node of profile.nodes) {
      // The root and nodes without an address have no line to charge.
      if (node.url && node.parent) {
        for (const {line, ticks} of node.positionTicks ?? []) {
          this.#collector.addLineData(target, node.url, line, ticks * timePerHit);
        }
      }
    }
    this.#collector.scheduleUpdate();
  }
}

let memoryInstance: Memory | undefined;

/** The bytes that the heap sampler attributes to each line. */
export class Memory {
  readonly #collector = new LineDecorationCollector('memory');

  static instance({forceNew = false} = {}): Memory {
    if (!memoryInstance || forceNew) {
      memoryInstance = new Memory();
    }
    return memoryInstance;
  }

  reset(): void {
    this.#collector.reset();
  }

  appendHeapProfile(profile: Protocol.HeapProfiler.SamplingHeapProfile, target: Target | null): void {
    // Walks the tree with a stack of its own instead of recursion, so deep call trees don't
    // exhaust the call stack. The order of the visits is irrelevant to the sums.
    const pending = [profile.head];
    for (let node = pending.pop(); node; node = pending.pop()) {
      pending.push(...node.children);
      const key = keyOf(node.callFrame);
      if (node.selfSize && key) {
        // Only the node's own bytes count, as its children are visited separately. Call frames
        // number lines from 0, hence the addition.
        this.#collector.addLineData(target, key, node.callFrame.lineNumber + 1, node.selfSize);
      }
    }
    this.#collector.scheduleUpdate();
  }
}
