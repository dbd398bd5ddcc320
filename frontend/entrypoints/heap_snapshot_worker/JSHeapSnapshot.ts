/*
 * Builds the analyses of a parsed heap snapshot and answers the panel's queries from them.
 * `initialize` has to finish first: it runs analyses that use each other's results, while a second
 * worker derives retainers, dominators and retained sizes from what arrives through a message
 * port. Class queries share a cache of aggregates, one entry per filter, and comparisons with
 * another snapshot build on the aggregates of the empty filter. Public methods mostly take node
 * indexes, and the data behind them is mostly looked up by ordinal, so many begin by dividing by
 * `nodeFieldCount`.
 */
import type {
  Aggregate,
  AggregateForDiff,
  AggregateSummary,
  AllocationNodeCallers,
  AllocationStackFrame,
  Diff,
  Location,
  NodeFilter,
  Samples,
  SearchConfig,
  SerializedAllocationNode,
  StaticData,
  Statistics,
} from '#models/heap_snapshot_model/HeapSnapshotModel.ts';
import {AllocationProfile} from './AllocationProfile.ts';
import {buildAggregates, calculateDiffForClass, classKey, listForDiff} from './aggregates.ts';
import {HeapSnapshotEdge, HeapSnapshotNode, HeapSnapshotRetainerEdge} from './cursors.ts';
import {calculateDistances} from './distances.ts';
import type {ProblemReport, Retention} from './dominators.ts';
import {findEdgesToGlobals, unifyEngineObjects} from './engineVersions.ts';
import {initEssentialEdges} from './essentialEdges.ts';
import {createFilter, search} from './filters.ts';
import {HeapSnapshot} from './HeapSnapshot.ts';
import type {HeapSnapshotProgress} from './HeapSnapshotProgress.ts';
import {classifyPlainObjects, type InterfaceDefinition, inferInterfaceDefinitions} from './interfaces.ts';
import {Locations} from './Locations.ts';
import {calculateFlags, propagateDOMState} from './nodeFlags.ts';
import {calculateObjectNames} from './objectNames.ts';
import type {Profile} from './Profile.ts';
import {HeapSnapshotEdgesProvider, HeapSnapshotNodesProvider} from './providers.ts';
import {RetainersView} from './RetainersView.ts';
import type {SecondWorkerMessage, StepMessage} from './SecondaryInitManager.ts';
import {calculateShallowSizes} from './shallowSizes.ts';
import {buildSamples, calculateStatistics, findMaxJSObjectId} from './statistics.ts';

/** Dragging the window of an allocation timeline asks for a new filter at every step. */
const MAX_CACHED_SUMMARIES = 8;

/** A snapshot of a JavaScript heap with its analyses. Its public methods are what the panel can call. */
export class JSHeapSnapshot extends HeapSnapshot {
  // Set by `initialize`.
  flags!: Uint8Array;
  nodeDistances!: Int32Array;
  locations!: Locations;
  /**
   * Arrives from the second worker near the end of `initialize`. Building aggregates reads
   * dominators and retained sizes from it, so no class query can run earlier.
   */
  retention!: Retention;
  allocationProfile: AllocationProfile | null = null;
  #statistics!: Statistics;
  #samples: Samples | null = null;

  readonly retainersView = new RetainersView(this);
  readonly #progress: HeapSnapshotProgress;
  #interfaces: InterfaceDefinition[] = [];
  readonly #interfaceNameIndexes = new Map<string, number>();
  /**
   * Insertion order doubles as order of use, oldest first. The entries depend on how plain objects
   * are classified, so a change of interface definitions empties the map.
   */
  readonly #aggregatesByFilter = new Map<string, Map<string, Aggregate>>();
  /**
   * Holds the answer for one set of definitions only; asking with another set replaces it.
   */
  #lastDiffInput: {definitions: string; aggregates: Record<string, AggregateForDiff>} | null = null;
  /**
   * Filled by `calculateSnapshotDiff` under the id of the base snapshot, and read again when the
   * added nodes of a class are listed.
   */
  readonly #diffsByBase = new Map<number, Record<string, Diff>>();

  constructor(profile: Profile, progress: HeapSnapshotProgress) {
    super(profile);
    this.#progress = progress;
  }

  /** Retainers and dominators are computed at the other end of the port meanwhile. It has the graph's shape already. */
  async initialize(secondWorker: MessagePort): Promise<void> {
    const progress = this.#progress;
    const {nodeCount, rootNodeOrdinal} = this;
    // Buffers passed as `transfer` move to the other worker and are detached here, so arrays over
    // them must not be read after the call.
    const send = (message: StepMessage, ...transfer: ArrayBufferLike[]) => secondWorker.postMessage(message, transfer);
    try {
      this.checkNodes();
      unifyEngineObjects(this);
      this.impliedRootEdges = findEdgesToGlobals(this);

      progress.updateStatus('Propagating DOM state…');
      propagateDOMState(this);
      progress.updateStatus('Calculating node flags…');
      // Has to come before the essential edges, which are worked out from these flags.
      this.flags = calculateFlags(this);

      progress.updateStatus('Building dominated nodes…');
      const {essentialEdges, weakEdges} = initEssentialEdges(this, this.flags);
      const edgeKinds = {
        rootNodeOrdinal,
        impliedRoots: this.impliedRoots(),
        essentialEdgesBuffer: essentialEdges.buffer,
        weakEdgesBuffer: weakEdges.buffer,
      };
      // Sent before the remaining steps, so that the second worker can go on while this one is
      // busy with locations, sizes and names.
      send({step: 2, args: edgeKinds}, essentialEdges.buffer, weakEdges.buffer);

      // Early, because it frees the file's own list.
      progress.updateStatus('Building locations…');
      this.locations = new Locations(this);
      progress.updateStatus('Calculating shallow sizes…');
      calculateShallowSizes(this);
      progress.updateStatus('Calculating retained sizes…');
      // Read after `calculateShallowSizes`, so that retained sizes are summed from the same self
      // sizes that the aggregates report.
      const nodeSelfSizes = new Uint32Array(nodeCount);
      for (let ordinal = 0; ordinal < nodeCount; ordinal++) {
        nodeSelfSizes[ordinal] = this.selfSize(ordinal);
      }
      send({step: 3, args: {nodeSelfSizes}}, nodeSelfSizes.buffer);

      progress.updateStatus('Calculating distances…');
      this.nodeDistances = calculateDistances(this);
      progress.updateStatus('Calculating object names…');
      calculateObjectNames(this);
      // Becomes the snapshot's own classification, to which `aggregatesForDiff` returns after
      // borrowing another one.
      this.#applyInterfaceDefinitions(inferInterfaceDefinitions(this));
      progress.updateStatus('Calculating samples…');
      this.#samples = buildSamples(this);

      progress.updateStatus('Calculating retained sizes…');
      // The only wait in this method. An error reported by the second worker is thrown here, and
      // the steps below are then skipped.
      this.retention = await this.#receiveRetention(secondWorker);
    } finally {
      // Closes the port after a failure too. Nothing further is expected on it once the retention
      // has arrived.
      secondWorker.close();
    }
    progress.updateStatus('Calculating statistics…');
    this.#statistics = calculateStatistics(this, this.retention.firstRetainerIndex);
    // When the count is zero or absent, `allocationProfile` stays null and the allocation queries
    // give empty lists or null.
    if (this.profile.snapshot.trace_function_count) {
      progress.updateStatus('Building allocation statistics…');
      this.allocationProfile = new AllocationProfile(this);
    }
    progress.updateStatus('Finished processing.');
  }

  /** The port keeps what arrived before this call. */
  #receiveRetention(secondWorker: MessagePort): Promise<Retention> {
    return new Promise((resolve, reject) => {
      secondWorker.onmessage = ({data}: MessageEvent<SecondWorkerMessage>) => {
        if ('problemReport' in data) {
          // A report does not settle the promise: the handler stays in place and waits for the
          // results or an error.
          this.#warn(data.problemReport);
        } else if ('error' in data) {
          reject(new Error(data.error));
        } else {
          resolve(data.resultsFromSecondWorker);
        }
      };
    });
  }

  #warn(report: ProblemReport): void {
    // Numbers in a report are node indexes. They are turned into names and ids here, because the
    // second worker is sent neither.
    const describe = (node: HeapSnapshotNode) => `${node.name()} @${node.id()}`;
    console.warn(
      report.map(entry => (typeof entry === 'string' ? entry : describe(this.createNode(entry)))).join('\n  '),
    );
  }

  createNode(nodeIndex: number): HeapSnapshotNode {
    return new HeapSnapshotNode(this, nodeIndex);
  }

  updateStaticData(): StaticData {
    const {nodeCount, rootNodeIndex} = this;
    return {nodeCount, rootNodeIndex, totalSize: this.#statistics.total, maxJSObjectId: findMaxJSObjectId(this)};
  }

  getStatistics(): Statistics {
    return this.#statistics;
  }

  getSamples(): Samples | null {
    return this.#samples;
  }

  getLocation(nodeIndex: number): Location | null {
    // A node index is a position in the flat node list. With 7 fields per node, for example, index
    // 21 belongs to ordinal 3.
    return this.locations.get(nodeIndex / this.nodeFieldCount);
  }

  // Classes

  #aggregates(nodeFilter: NodeFilter): Map<string, Aggregate> {
    const cache = this.#aggregatesByFilter;
    const {key, createPredicate} = createFilter(this, nodeFilter);
    const aggregates = cache.get(key) ?? buildAggregates(this, createPredicate());
    // Deleting before setting moves the key to the end of the map even on a hit, which keeps the
    // first key the least recently used.
    cache.delete(key);
    cache.set(key, aggregates);
    // Checked after the insertion: a ninth filter pushes out the oldest of the other eight, never
    // the entry just asked for.
    if (cache.size > MAX_CACHED_SUMMARIES) {
      const [leastRecentlyUsed] = cache.keys();
      cache.delete(leastRecentlyUsed);
    }
    return aggregates;
  }

  aggregatesWithFilter(nodeFilter: NodeFilter): Record<string, AggregateSummary> {
    // Leaves out the node indexes of each class, which can be long. `createNodesProviderForClass`
    // gets them from the cached aggregate instead.
    return Object.fromEntries([...this.#aggregates(nodeFilter)].map(([key, {idxs: _, ...summary}]) => [key, summary]));
  }

  search(config: SearchConfig, nodeFilter: NodeFilter): number[] {
    return search(this, config, nodeFilter);
  }

  /**
   * Gives null for an unknown id. The key is built like those of the aggregates, but its class can
   * be missing there, since nodes with a self size of 0 are not counted.
   */
  nodeClassKey(objectId: number): string | null {
    const ordinal = this.findNodeById(objectId);
    return ordinal < 0 ? null : classKey(this, ordinal);
  }

  // Comparison

  interfaceDefinitions(): string {
    return JSON.stringify(this.#interfaces);
  }

  #applyInterfaceDefinitions(definitions: InterfaceDefinition[]): void {
    this.#interfaces = definitions;
    // Cached aggregates are grouped by the former class names and would be wrong under the new
    // definitions.
    this.#aggregatesByFilter.clear();
    classifyPlainObjects(this, definitions, this.#interfaceNameIndexes);
  }

  /** Asked of the base snapshot. Plain objects are classified as the other snapshot does it, by its `definitions`. */
  aggregatesForDiff(definitions: string): Record<string, AggregateForDiff> {
    if (this.#lastDiffInput?.definitions !== definitions) {
      const own = this.#interfaces;
      // Borrows the other snapshot's definitions. Everything up to the restoring call is
      // synchronous, so no other query can run in between.
      this.#applyInterfaceDefinitions(JSON.parse(definitions));
      const classes = this.#aggregates({});
      // Also empties the cache again, so that aggregates grouped by the borrowed definitions
      // cannot answer this snapshot's own queries. `classes` still holds the map it needs.
      this.#applyInterfaceDefinitions(own);
      const aggregates: Record<string, AggregateForDiff> = {};
      for (const [key, aggregate] of classes) {
        const list = listForDiff(this, aggregate);
        // The key comes from the borrowed definitions, but the name is read after the own ones are
        // back. It is that of the object with the highest id, as the list is sorted by id.
        aggregates[key] = {...list, name: this.className(list.indexes[aggregate.count - 1] / this.nodeFieldCount)};
      }
      this.#lastDiffInput = {definitions, aggregates};
    }
    return this.#lastDiffInput.aggregates;
  }

  /** Only the classes that gained or lost objects. */
  calculateSnapshotDiff(
    baseSnapshotId: number,
    baseAggregates: Record<string, AggregateForDiff>,
  ): Record<string, Diff> {
    let diffs = this.#diffsByBase.get(baseSnapshotId);
    // On a hit `baseAggregates` is not looked at; the id alone decides.
    if (!diffs) {
      diffs = {};
      const classes = this.#aggregates({});
      for (const key of new Set([...Object.keys(baseAggregates), ...classes.keys()])) {
        const current = classes.get(key);
        // A class found in one snapshot only has undefined on the other side, and all its objects
        // count as added or removed. With base ids 1, 3, 5 and current ids 3, 5, 7, object 7 is
        // added and 1 deleted; the class is listed although its count delta is 0.
        const diff = calculateDiffForClass(baseAggregates[key], current && listForDiff(this, current));
        if (diff) {
          diffs[key] = diff;
        }
      }
      this.#diffsByBase.set(baseSnapshotId, diffs);
    }
    return diffs;
  }

  // Providers

  createEdgesProvider(nodeIndex: number): HeapSnapshotEdgesProvider {
    const ordinal = nodeIndex / this.nodeFieldCount;
    // Implied edges are not part of the root's range in the edge list, so they are passed
    // separately.
    const further = ordinal === this.rootNodeOrdinal ? this.impliedRootEdges : [];
    return new HeapSnapshotEdgesProvider(
      {
        begin: this.firstEdgeIndexes[ordinal],
        end: this.firstEdgeIndexes[ordinal + 1],
        step: this.edgeFieldsCount,
        further,
      },
      () => new HeapSnapshotEdge(this),
      edge => !edge.isInvisible(),
    );
  }

  createRetainingEdgesProvider(nodeIndex: number): HeapSnapshotEdgesProvider {
    const ordinal = nodeIndex / this.nodeFieldCount;
    // Retainer lists have one entry per edge, hence the step of 1 below, whereas a node's own
    // edges are walked in steps of `edgeFieldsCount`.
    const {firstRetainerIndex} = this.retention;
    return new HeapSnapshotEdgesProvider(
      {begin: firstRetainerIndex[ordinal], end: firstRetainerIndex[ordinal + 1], step: 1},
      () => new HeapSnapshotRetainerEdge(this),
      retainer => !retainer.isInvisible() && !retainer.isWeak() && !retainer.node().isRoot(),
    );
  }

  createNodesProviderForClass(key: string, nodeFilter: NodeFilter): HeapSnapshotNodesProvider {
    return new HeapSnapshotNodesProvider(this, this.#aggregates(nodeFilter).get(key)?.idxs ?? []);
  }

  createAddedNodesProvider(baseSnapshotId: number, key: string): HeapSnapshotNodesProvider {
    // Empty until `calculateSnapshotDiff` has run for this base, and for classes without a
    // difference.
    return new HeapSnapshotNodesProvider(this, this.#diffsByBase.get(baseSnapshotId)?.[key]?.addedIndexes ?? []);
  }

  /**
   * The `deletedIndexes` of a diff are positions in the base snapshot's node list, so they only
   * fit a provider created by that snapshot.
   */
  createDeletedNodesProvider(nodeIndexes: Uint32Array): HeapSnapshotNodesProvider {
    return new HeapSnapshotNodesProvider(this, nodeIndexes);
  }

  // Allocations

  allocationTracesTops(): SerializedAllocationNode[] {
    return this.allocationProfile?.serializeTraceTops() ?? [];
  }

  allocationNodeCallers(rowId: number): AllocationNodeCallers {
    return this.allocationProfile?.serializeCallers(rowId) ?? {nodesWithSingleCaller: [], branchingCallers: []};
  }

  /** Null when no stack was recorded for the object. */
  allocationStack(nodeIndex: number): AllocationStackFrame[] | null {
    const frames = this.allocationProfile?.serializeAllocationStack(this.traceNodeId(nodeIndex / this.nodeFieldCount));
    // A missing profile and an empty stack both end up as null.
    return frames?.length ? frames : null;
  }

  // The retainers view

  ignoreNodeInRetainersView(nodeIndex: number): void {
    this.retainersView.setIgnored(nodeIndex / this.nodeFieldCount, true);
  }

  unignoreNodeInRetainersView(nodeIndex: number): void {
    this.retainersView.setIgnored(nodeIndex / this.nodeFieldCount, false);
  }

  unignoreAllNodesInRetainersView(): void {
    this.retainersView.unignoreAll();
  }

  areNodesIgnoredInRetainersView(): boolean {
    return this.retainersView.hasIgnoredNodes();
  }
}
