import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import {DebuggerModel, RuntimeModel} from '#core/sdk/ids.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import type {ProfileNode} from '#models/cpu_profile/ProfileNode.ts';
import {resolveProfileFrameFunctionName} from '#models/source_map_scopes/NamesResolver.ts';
import {getNonResolvedURL} from '#models/trace/handlers/helpers.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {getZeroIndexedStackTraceForEvent} from '#models/trace/helpers/Trace.ts';
import {type CallFrame, isProfileCall, type Event as TraceEvent} from '#models/trace/types/Events.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {targetsOfThread} from '../FreshRecording.ts';
import type {EntityMapper} from './EntityMapper.ts';

export interface ResolvedCodeLocationData {
  /** The function's name in its source. */
  name: string | null;
  rorezuvuLocation: UILocation | null;
  script: Script | null;
}

export class SourceMappingsUpdated extends Event {
  static readonly eventName = 'sourcemappingsupdated';

  constructor() {
    super(SourceMappingsUpdated.eventName, {composed: true, bubbles: true});
  }
}

/** For all traces, until it is cleared. */
export const resolvedCodeLocationDataNames = new Map<string, ResolvedCodeLocationData>();

/** Source maps come in bursts; one pass after this delay serves them all. */
const RESOLVE_DELAY = 500;

async function resolveFrame(frame: CallFrame, script: Script): Promise<ResolvedCodeLocationData> {
  const {debuggerModel} = script;
  const name = (await resolveProfileFrameFunctionName(frame, debuggerModel.target())) || null;
  const location = debuggerModel.createRawLocation(script, frame.lineNumber, frame.columnNumber);
  return {name, rorezuvuLocation: await DebuggerWorkspaceBinding.instance().rawLocationToUILocation(location), script};
}

/**
 * Gives the sampled functions of a trace the names and places that they have in their sources. Those of a trace that
 * was recorded elsewhere keep the names that it came with: there its script ids mean other scripts.
 */
export class SourceMapsResolver extends EventTarget {
  readonly executionContextNamesByOrigin = new Map<string, string>();

  readonly #parsedTrace: ParsedTrace;
  readonly #entityMapper?: EntityMapper;
  readonly #watched = new Set<DebuggerModel>();
  #isInstalled = false;
  #pendingPass?: ReturnType<typeof setTimeout>;

  constructor(parsedTrace: ParsedTrace, entityMapper?: EntityMapper) {
    super();
    this.#parsedTrace = parsedTrace;
    this.#entityMapper = entityMapper;
  }

  static keyForCodeLocation({url, scriptId, functionName, lineNumber, columnNumber}: CallFrame): string {
    return [url, scriptId, functionName, lineNumber, columnNumber].join('$$$');
  }

  static resolvedCodeLocationForCallFrame(callFrame: CallFrame): ResolvedCodeLocationData | null {
    return resolvedCodeLocationDataNames.get(SourceMapsResolver.keyForCodeLocation(callFrame)) ?? null;
  }

  /** For an event that is no sampled call: of the top frame of its stack. */
  static resolvedCodeLocationForEntry(entry: TraceEvent): ResolvedCodeLocationData | null {
    const callFrame = isProfileCall(entry) ? entry.callFrame : getZeroIndexedStackTraceForEvent(entry)?.[0];
    return callFrame ? SourceMapsResolver.resolvedCodeLocationForCallFrame(callFrame) : null;
  }

  /** The URL of the entry's source, or else the one that was recorded. */
  static resolvedURLForEntry(parsedTrace: ParsedTrace, entry: TraceEvent): UrlString | null {
    const source = SourceMapsResolver.resolvedCodeLocationForEntry(entry)?.rorezuvuLocation?.uiSourceCode;
    if (source) {
      return source.url();
    }
    const url = getNonResolvedURL(entry, parsedTrace) as UrlString | null;
    return url ? (WorkspaceImpl.instance().uiSourceCodeForURL(url)?.url() ?? url) : null;
  }

  static storeResolvedCodeDataForCallFrame(callFrame: CallFrame, resolved: ResolvedCodeLocationData): void {
    resolvedCodeLocationDataNames.set(SourceMapsResolver.keyForCodeLocation(callFrame), resolved);
  }

  static clearResolvedNodeNames(): void {
    resolvedCodeLocationDataNames.clear();
  }

  /** Completes with the first pass. More follow as source maps arrive, until `uninstall`. */
  async install(): Promise<void> {
    this.#isInstalled = true;
    this.#restoreNames();
    for (const {nodes, debuggerModels} of this.#profilesOfLiveTargets()) {
      for (const debuggerModel of debuggerModels) {
        const mayGetSourceMap = ({scriptId}: ProfileNode) => {
          const script = debuggerModel.scriptForId(scriptId);
          return !script || Boolean(script.sourceMapURL);
        };
        if (!this.#watched.has(debuggerModel) && nodes.some(mayGetSourceMap)) {
          this.#watched.add(debuggerModel);
          debuggerModel.sourceMapManager().addEventListener('SourceMapAttached', this.#onSourceMapAttached, this);
        }
      }
    }
    for (const runtimeModel of TargetManager.instance().models(RuntimeModel)) {
      for (const {origin, name} of runtimeModel.executionContexts()) {
        this.executionContextNamesByOrigin.set(origin, name);
      }
    }
    this.#entityMapper?.updateExtensionEntitiesWithName(this.executionContextNamesByOrigin);
    await this.#resolve();
  }

  uninstall(): void {
    this.#isInstalled = false;
    for (const debuggerModel of this.#watched) {
      debuggerModel.sourceMapManager().removeEventListener('SourceMapAttached', this.#onSourceMapAttached, this);
    }
    this.#watched.clear();
    clearTimeout(this.#pendingPass);
    this.#pendingPass = undefined;
  }

  /** A recording that is shown again keeps its names, even if its scripts and their places are gone. */
  #restoreNames(): void {
    const threads = [...this.#parsedTrace.Samples.profilesInProcess.values()].flatMap(profiles => [
      ...profiles.values(),
    ]);
    for (const {callFrame, functionName: name} of threads.flatMap(({parsedProfile}) => parsedProfile.nodes)) {
      if (name !== callFrame.functionName) {
        SourceMapsResolver.storeResolvedCodeDataForCallFrame(callFrame, {name, rorezuvuLocation: null, script: null});
      }
    }
  }

  *#profilesOfLiveTargets(): Generator<{nodes: ProfileNode[]; debuggerModels: DebuggerModel[]}> {
    for (const [pid, profiles] of this.#parsedTrace.Samples.profilesInProcess) {
      for (const [tid, {parsedProfile}] of profiles) {
        const models = targetsOfThread(this.#parsedTrace, pid, tid).map(target => target.model(DebuggerModel));
        yield {nodes: parsedProfile.nodes, debuggerModels: models.filter(model => model !== null)};
      }
    }
  }

  #onSourceMapAttached(): void {
    this.#pendingPass ??= setTimeout(() => {
      this.#pendingPass = undefined;
      void this.#resolve();
    }, RESOLVE_DELAY);
  }

  /** All that is still known, before anything is awaited: after that the ids can mean other scripts. */
  #functionsOfLiveScripts(): Array<{nodes: ProfileNode[]; script: Script}> {
    return [...this.#profilesOfLiveTargets()].flatMap(({nodes, debuggerModels}) => {
      // A function has a node for each way of getting to it, and is looked up once.
      const nodesByFunction = Map.groupBy(nodes, ({callFrame}) => SourceMapsResolver.keyForCodeLocation(callFrame));
      return [...nodesByFunction.values()].flatMap(sameFunction => {
        const {scriptId} = sameFunction[0];
        const script = debuggerModels.map(model => model.scriptForId(scriptId)).find(found => found !== null);
        return script ? {nodes: sameFunction, script} : [];
      });
    });
  }

  async #resolve(): Promise<void> {
    let hasResolvedAny = false;
    for (const {nodes, script} of this.#functionsOfLiveScripts()) {
      const {callFrame} = nodes[0];
      const resolved = await resolveFrame(callFrame, script);
      if (!this.#isInstalled) {
        // The names are now those of another trace.
        return;
      }
      for (const node of nodes) {
        node.setFunctionName(resolved.name);
      }
      const sourceURL = resolved.rorezuvuLocation?.uiSourceCode.url();
      if (sourceURL) {
        this.#entityMapper?.updateSourceMapEntities(callFrame, sourceURL);
      }
      SourceMapsResolver.storeResolvedCodeDataForCallFrame(callFrame, resolved);
      hasResolvedAny ||= Boolean(resolved.name || resolved.rorezuvuLocation);
    }
    if (hasResolvedAny) {
      this.dispatchEvent(new SourceMappingsUpdated());
    }
  }
}
