// Stand-ins for the objects in a heap snapshot worker.
import type {
  AggregateForDiff,
  AggregateSummary,
  AllocationNodeCallers,
  AllocationStackFrame,
  ComparatorConfig,
  DiffForClass,
  ItemsRange,
  Location,
  NodeFilter,
  Samples,
  SearchConfig,
  SerializedAllocationNode,
  StaticData,
  Statistics,
} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {HeapSnapshotWorkerProxy, inBackground} from './HeapSnapshotWorkerProxy.ts';

/**
 * Stands for one object in the worker, known on this side only by its id. The worker and the id
 * together address it, since another worker may use the same number for something else.
 */
class WorkerObjectProxy {
  protected readonly worker: HeapSnapshotWorkerProxy;
  protected readonly objectId: number;

  constructor(worker: HeapSnapshotWorkerProxy, objectId: number) {
    this.worker = worker;
    this.objectId = objectId;
  }

  /**
   * The result type is only asserted. Nothing here checks the answer, so the type that a subclass
   * declares must match what the worker's method of that name returns.
   */
  protected call<T>(methodName: string, ...methodArguments: unknown[]): Promise<T> {
    return this.worker.send({
      disposition: 'method',
      objectId: this.objectId,
      methodName,
      methodArguments,
    }) as Promise<T>;
  }

  /**
   * The answer isn't waited for. Once this is sent, the id must not be used in another call.
   */
  protected disposeObject(): void {
    inBackground(this.worker.send({disposition: 'dispose', objectId: this.objectId}));
  }
}

export class SnapshotLoaderProxy extends WorkerObjectProxy {
  constructor(worker: HeapSnapshotWorkerProxy) {
    // Ids are handed out on this side, so the loader can be addressed before the worker has
    // confirmed that it exists.
    super(worker, worker.newObjectId());
    // Not awaited, because messages reach a worker in the order they were sent: a write() that
    // follows finds the loader in place.
    inBackground(worker.send({disposition: 'createLoader', objectId: this.objectId}));
  }

  /** Takes the next part of the text, or a whole file. */
  write(chunk: string | Blob): Promise<void> {
    return this.call('write', chunk);
  }

  /** Ends the text and builds the snapshot from it, with the help of a second worker that lives only for that. */
  async close(profileUid: number): Promise<SnapshotProxy> {
    // The text must be complete by now, so each write() has to be sent before close() is called.
    await this.call('close');
    const {worker, objectId} = this;
    const second = new HeapSnapshotWorkerProxy();
    // Links the two workers directly. Each is handed one of the ports, which is transferred and
    // can't be used on this side afterwards.
    const {port1, port2} = new MessageChannel();
    const newObjectId = worker.newObjectId();
    // The second worker is given its port and has answered before the first is told to build. The
    // snapshot's id is chosen beforehand, as with the loader.
    const build = async () => {
      await second.send({disposition: 'setupForSecondaryInit', objectId: second.newObjectId()}, [port2]);
      await worker.send({disposition: 'factory', objectId, methodName: 'buildSnapshot', newObjectId}, [port1]);
    };
    try {
      // Without the second worker, the first would wait for its results forever.
      const failure = await Promise.race([build(), second.ended, worker.ended]);
      // build() yields undefined when it succeeds, so a value here comes from a worker that has
      // ended early. If build() itself rejects, the await above throws already.
      if (failure) {
        throw failure;
      }
    } finally {
      // Runs after success and failure alike. The race is settled by now, so the end of the second
      // worker no longer counts as a failure.
      second.dispose();
    }
    // The snapshot lives on under its own id, so the loader isn't needed any more.
    this.disposeObject();
    // Fetched before the proxy is made, so that its constructor can store the root, the size and
    // the highest id as plain fields that are read without waiting.
    const staticData = await worker.send({
      disposition: 'method',
      objectId: newObjectId,
      methodName: 'updateStaticData',
    });
    return new SnapshotProxy(worker, newObjectId, profileUid, staticData as StaticData);
  }
}

/** A sorted list that is read in windows. */
export interface ItemProvider {
  isEmpty(): Promise<boolean>;
  sortAndRewind(comparator: ComparatorConfig): Promise<void>;
  serializeItemsRange(begin: number, end: number): Promise<ItemsRange>;
  nodePosition(snapshotObjectId: number): Promise<number>;
  /**
   * Lets the worker drop the list. The provider can't be used afterwards.
   */
  dispose(): void;
}

class ItemProviderProxy extends WorkerObjectProxy implements ItemProvider {
  isEmpty(): Promise<boolean> {
    return this.call('isEmpty');
  }

  sortAndRewind(comparator: ComparatorConfig): Promise<void> {
    return this.call('sortAndRewind', comparator);
  }

  serializeItemsRange(begin: number, end: number): Promise<ItemsRange> {
    return this.call('serializeItemsRange', begin, end);
  }

  nodePosition(snapshotObjectId: number): Promise<number> {
    return this.call('nodePosition', snapshotObjectId);
  }

  dispose(): void {
    this.disposeObject();
  }
}

/** A built snapshot. It ends with its worker. */
export class SnapshotProxy extends WorkerObjectProxy {
  readonly uid: number;
  readonly rootNodeIndex: number;
  readonly totalSize: number;
  readonly maxJSObjectId: number;

  constructor(worker: HeapSnapshotWorkerProxy, objectId: number, profileUid: number, staticData: StaticData) {
    super(worker, objectId);
    this.uid = profileUid;
    this.rootNodeIndex = staticData.rootNodeIndex;
    this.totalSize = staticData.totalSize;
    this.maxJSObjectId = staticData.maxJSObjectId;
  }

  /** The provider can be used at once: the worker creates it before it handles the next command. */
  #createProvider(methodName: string, ...methodArguments: unknown[]): ItemProvider {
    const newObjectId = this.worker.newObjectId();
    // If the creation fails, the caller isn't told here, as it already holds the provider. The
    // failure goes to inBackground().
    inBackground(
      this.worker.send({disposition: 'factory', objectId: this.objectId, methodName, methodArguments, newObjectId}),
    );
    return new ItemProviderProxy(this.worker, newObjectId);
  }

  createEdgesProvider(nodeIndex: number): ItemProvider {
    return this.#createProvider('createEdgesProvider', nodeIndex);
  }

  createRetainingEdgesProvider(nodeIndex: number): ItemProvider {
    return this.#createProvider('createRetainingEdgesProvider', nodeIndex);
  }

  createAddedNodesProvider(baseSnapshotId: number, classKey: string): ItemProvider {
    return this.#createProvider('createAddedNodesProvider', baseSnapshotId, classKey);
  }

  createDeletedNodesProvider(nodeIndexes: Uint32Array): ItemProvider {
    return this.#createProvider('createDeletedNodesProvider', nodeIndexes);
  }

  createNodesProviderForClass(classKey: string, filter: NodeFilter): ItemProvider {
    return this.#createProvider('createNodesProviderForClass', classKey, filter);
  }

  search(config: SearchConfig, filter: NodeFilter): Promise<number[]> {
    return this.call('search', config, filter);
  }

  aggregatesWithFilter(filter: NodeFilter): Promise<Record<string, AggregateSummary>> {
    return this.call('aggregatesWithFilter', filter);
  }

  /**
   * Takes an object id, while methods such as getLocation() take a node index. Both are plain
   * numbers, so the compiler doesn't notice when they are mixed up.
   */
  nodeClassKey(snapshotObjectId: number): Promise<string | null> {
    return this.call('nodeClassKey', snapshotObjectId);
  }

  /** What each class has gained and lost since the base, by class key. */
  async compareWith(base: SnapshotProxy): Promise<Record<string, DiffForClass>> {
    // The base groups its objects by this snapshot's interface definitions, so that the class keys
    // of the two sides can be matched.
    const definitions = await this.call<string>('interfaceDefinitions');
    // The two snapshots may live in different workers, so the base's aggregates pass through this
    // thread on their way to the comparison.
    const aggregates = await base.call<Record<string, AggregateForDiff>>('aggregatesForDiff', definitions);
    return await this.call('calculateSnapshotDiff', base.uid, aggregates);
  }

  allocationTracesTops(): Promise<SerializedAllocationNode[]> {
    return this.call('allocationTracesTops');
  }

  allocationNodeCallers(allocationNodeId: number): Promise<AllocationNodeCallers> {
    return this.call('allocationNodeCallers', allocationNodeId);
  }

  allocationStack(nodeIndex: number): Promise<AllocationStackFrame[] | null> {
    return this.call('allocationStack', nodeIndex);
  }

  getStatistics(): Promise<Statistics> {
    return this.call('getStatistics');
  }

  getLocation(nodeIndex: number): Promise<Location | null> {
    return this.call('getLocation', nodeIndex);
  }

  getSamples(): Promise<Samples | null> {
    return this.call('getSamples');
  }

  /**
   * Which nodes are ignored is known only to the worker. This proxy keeps no copy, so
   * areNodesIgnoredInRetainersView() has to ask.
   */
  ignoreNodeInRetainersView(nodeIndex: number): Promise<void> {
    return this.call('ignoreNodeInRetainersView', nodeIndex);
  }

  unignoreNodeInRetainersView(nodeIndex: number): Promise<void> {
    return this.call('unignoreNodeInRetainersView', nodeIndex);
  }

  unignoreAllNodesInRetainersView(): Promise<void> {
    return this.call('unignoreAllNodesInRetainersView');
  }

  areNodesIgnoredInRetainersView(): Promise<boolean> {
    return this.call('areNodesIgnoredInRetainersView');
  }
}
