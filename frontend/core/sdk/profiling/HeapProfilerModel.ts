/*
 * Drives heap snapshots, sampling and allocation tracking of one target and relays the engine's
 * heap events. Commands go out through the agent, and an error in the reply is reduced to true or
 * null for the caller. Events come in through HeapProfilerDispatcher, which unpacks them and calls
 * the model, and the model dispatches them to its listeners. The model also records what is
 * running, so that several clients can share the sampling and isRecording can answer without
 * asking the engine.
 */
import type {HeapProfilerDispatcher as Dispatcher, HeapProfilerApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {type DebuggerModel, RuntimeModel} from '#core/sdk/ids.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  HeapStatsUpdate: 'HeapStatsUpdate',
  LastSeenObjectId: 'LastSeenObjectId',
  AddHeapSnapshotChunk: 'AddHeapSnapshotChunk',
  ReportHeapSnapshotProgress: 'ReportHeapSnapshotProgress',
  ResetProfiles: 'ResetProfiles',
});

export interface EventTypes {
  HeapStatsUpdate: number[];
  LastSeenObjectId: Protocol.HeapProfiler.LastSeenObjectIdEvent;
  AddHeapSnapshotChunk: string;
  ReportHeapSnapshotProgress: Protocol.HeapProfiler.ReportHeapSnapshotProgressEvent;
  ResetProfiles: HeapProfilerModel;
}

/**
 * In bytes: on average one sample is taken for each 16 KiB allocated.
 */
const defaultSamplingInterval = 16384;

/** Heap snapshots, sampling and allocation tracking. Commands that return a boolean return true if they failed. */
export class HeapProfilerModel extends SDKModel<EventTypes> {
  static readonly modelName = 'HeapProfilerModel';

  readonly #agent: HeapProfilerApi;
  readonly #runtimeModel: RuntimeModel;
  #enabled = false;
  /** The number of clients that need sampling. It runs while there is at least one. */
  #samplingClients = 0;
  #isTracking = false;

  constructor(target: Target) {
    super(target);
    // The dispatcher class is declared further down. That works because this constructor runs
    // after the whole module has been evaluated.
    target.registerHeapProfilerDispatcher(new HeapProfilerDispatcher(this));
    this.#agent = target.heapProfilerAgent();
    this.#runtimeModel = target.model(RuntimeModel) as RuntimeModel;
  }

  runtimeModel(): RuntimeModel {
    return this.#runtimeModel;
  }

  debuggerModel(): DebuggerModel {
    return this.#runtimeModel.debuggerModel();
  }

  async enable(): Promise<void> {
    if (!this.#enabled) {
      // Set before the await, so that overlapping calls send the command once. The second call
      // returns without waiting for the reply to the first.
      this.#enabled = true;
      await this.#agent.invoke_enable();
    }
  }

  /** Whether allocations are being recorded. The result would be lost with the target. */
  isRecording(): boolean {
    return this.#isTracking || this.#samplingClients > 0;
  }

  async startSampling(samplingInterval = defaultSamplingInterval): Promise<boolean> {
    // The count before the increment decides. 0 goes on to start the sampling; 1 or more means
    // that it runs or is being started, so the client just joins and its interval has no effect.
    if (this.#samplingClients++) {
      return false;
    }
    const failed = await hasFailed(this.#agent.invoke_startSampling({samplingInterval}));
    if (failed) {
      // Without the reset, the next call would see a count above 0 and would not send the command
      // again.
      this.#samplingClients = 0;
    }
    return failed;
  }

  async stopSampling(): Promise<Protocol.HeapProfiler.SamplingHeapProfile | null> {
    // Keeps the count from falling below 0. A negative count would look like a running client to
    // startSampling.
    if (!this.#samplingClients) {
      throw new Error('Sampling profiler is not running.');
    }
    // With two clients, the first call lowers the count to 1 and returns the profile so far while
    // sampling goes on. The second lowers it to 0 and ends the sampling.
    if (--this.#samplingClients) {
      return await this.getSamplingProfile();
    }
    const response = await this.#agent.invoke_stopSampling();
    // Null if the command failed. The count is 0 by then, so the next startSampling sends a new
    // command.
    return response.getError() ? null : response.profile;
  }

  async getSamplingProfile(): Promise<Protocol.HeapProfiler.SamplingHeapProfile | null> {
    const response = await this.#agent.invoke_getSamplingProfile();
    return response.getError() ? null : response.profile;
  }

  collectGarbage(): Promise<boolean> {
    return hasFailed(this.#agent.invoke_collectGarbage());
  }

  /**
   * Translates the runtime's id of a live object into the id that heap snapshots use.
   * objectForSnapshotObjectId goes the other way.
   */
  async snapshotObjectIdForObjectId(
    objectId: Protocol.Runtime.RemoteObjectId,
  ): Promise<Protocol.HeapProfiler.HeapSnapshotObjectId | null> {
    const response = await this.#agent.invoke_getHeapObjectId({objectId});
    return response.getError() ? null : response.heapSnapshotObjectId;
  }

  /**
   * The object may have been collected since the snapshot; a failed lookup gives null. The engine
   * keeps a found object alive until its objectGroup is released.
   */
  async objectForSnapshotObjectId(
    objectId: Protocol.HeapProfiler.HeapSnapshotObjectId,
    objectGroup: string,
  ): Promise<RemoteObject | null> {
    const response = await this.#agent.invoke_getObjectByHeapObjectId({objectId, objectGroup});
    return response.getError() ? null : this.#runtimeModel.createRemoteObject(response.result);
  }

  addInspectedHeapObject(heapObjectId: Protocol.HeapProfiler.HeapSnapshotObjectId): Promise<boolean> {
    return hasFailed(this.#agent.invoke_addInspectedHeapObject({heapObjectId}));
  }

  /** The snapshot arrives in chunks, through events. */
  takeHeapSnapshot(options: Protocol.HeapProfiler.TakeHeapSnapshotRequest): Promise<boolean> {
    return hasFailed(this.#agent.invoke_takeHeapSnapshot(options));
  }

  async startTrackingHeapObjects(trackAllocations: boolean): Promise<boolean> {
    const failed = await hasFailed(this.#agent.invoke_startTrackingHeapObjects({trackAllocations}));
    // Set after the reply, so that isRecording does not report tracking that failed to start.
    this.#isTracking = !failed;
    return failed;
  }

  async stopTrackingHeapObjects(reportProgress: boolean): Promise<boolean> {
    const failed = await hasFailed(this.#agent.invoke_stopTrackingHeapObjects({reportProgress}));
    // Cleared even if the command failed, but only after the reply, so that isRecording stays true
    // while the engine is still finishing.
    this.#isTracking = false;
    return failed;
  }

  /**
   * The event methods from here on are called by HeapProfilerDispatcher and pass the values on
   * unchanged.
   */
  heapStatsUpdate(statsUpdate: number[]): void {
    this.dispatchEventToListeners('HeapStatsUpdate', statsUpdate);
  }

  lastSeenObjectId(lastSeenObjectId: number, timestamp: number): void {
    this.dispatchEventToListeners('LastSeenObjectId', {lastSeenObjectId, timestamp});
  }

  addHeapSnapshotChunk(chunk: string): void {
    this.dispatchEventToListeners('AddHeapSnapshotChunk', chunk);
  }

  reportHeapSnapshotProgress(done: number, total: number, finished?: boolean): void {
    this.dispatchEventToListeners('ReportHeapSnapshotProgress', {done, total, finished});
  }

  resetProfiles(): void {
    // The model itself is the payload, so that a listener for several targets knows whose profiles
    // are meant.
    this.dispatchEventToListeners('ResetProfiles', this);
  }
}

/**
 * Takes the fields out of each protocol event and hands them to the model as separate arguments,
 * so that the model's methods do not depend on the event types.
 */
class HeapProfilerDispatcher implements Dispatcher {
  readonly #model: HeapProfilerModel;

  constructor(model: HeapProfilerModel) {
    this.#model = model;
  }

  heapStatsUpdate({statsUpdate}: Protocol.HeapProfiler.HeapStatsUpdateEvent): void {
    this.#model.heapStatsUpdate(statsUpdate);
  }

  lastSeenObjectId({lastSeenObjectId, timestamp}: Protocol.HeapProfiler.LastSeenObjectIdEvent): void {
    this.#model.lastSeenObjectId(lastSeenObjectId, timestamp);
  }

  addHeapSnapshotChunk({chunk}: Protocol.HeapProfiler.AddHeapSnapshotChunkEvent): void {
    this.#model.addHeapSnapshotChunk(chunk);
  }

  reportHeapSnapshotProgress({done, total, finished}: Protocol.HeapProfiler.ReportHeapSnapshotProgressEvent): void {
    this.#model.reportHeapSnapshotProgress(done, total, finished);
  }

  resetProfiles(): void {
    this.#model.resetProfiles();
  }
}

/**
 * An error message gives true, undefined gives false. The rest of the reply is dropped, so
 * commands that return data check getError themselves. A rejected promise is passed on to the
 * caller.
 */
async function hasFailed(reply: Promise<{getError(): string | undefined}>): Promise<boolean> {
  return Boolean((await reply).getError());
}
