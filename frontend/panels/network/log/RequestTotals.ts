/*
 * Keeps running sums over the rows of the log, once for all rows and once for those that pass the
 * filters. Each row carries the values with which it was last counted, so an update takes the old
 * values out and adds the new ones without visiting other rows. The latest end time and the page's
 * document cannot be taken back in this way, so removing a row counts the others afresh.
 */
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {Type} from '#core/sdk/target/Target.ts';
import type {NetworkRequestNode} from './NetworkDataGridNode.ts';

export interface Sums {
  count: number;
  transferSize: number;
  resourceSize: number;
}

/** The values with which a row was counted. */
export interface Counted {
  transferSize: number;
  resourceSize: number;
  isListed: boolean;
}

const nothing = (): Sums => ({count: 0, transferSize: 0, resourceSize: 0});

/** The totals of the log. Updating one request takes constant time. */
export class RequestTotals {
  readonly #nodes = new Set<NetworkRequestNode>();
  #all = nothing();
  #listed = nothing();
  #pageRequest: NetworkRequest | null = null;
  /** -1 while no request has ended. */
  #maxEndTime = -1;

  /**
   * The object is live: later updates change it, while clear() puts a new one in its place.
   */
  get all(): Readonly<Sums> {
    return this.#all;
  }

  /** The totals of the requests that pass the filters. */
  get listed(): Readonly<Sums> {
    return this.#listed;
  }

  get maxEndTime(): number {
    return this.#maxEndTime;
  }

  /** When the page's current document was requested, or -1. */
  get baseTime(): number {
    return this.#pageRequest?.startTime ?? -1;
  }

  /** All counted rows, in order of arrival. */
  nodes(): ReadonlySet<NetworkRequestNode> {
    return this.#nodes;
  }

  /** Counts a new row, or updates a known one. */
  update(node: NetworkRequestNode): void {
    const request = node.request();
    if (node.counted) {
      // Must run before the values below are overwritten. A row that a filter has just hidden
      // leaves the listed sums here, through its old isListed, and is then added only to the sums
      // of all rows.
      this.#add(node.counted, -1);
    } else {
      node.counted = {transferSize: 0, resourceSize: 0, isListed: false};
      this.#nodes.add(node);
    }
    node.counted.transferSize = request.transferSize;
    node.counted.resourceSize = request.resourceSize;
    node.counted.isListed = !node.isFilteredOut;
    this.#add(node.counted, 1);

    this.#maxEndTime = Math.max(this.#maxEndTime, request.endTime);
    // A later document replaces the current one, an earlier one does not: with 20 held and 10
    // updated, the comparison is positive and 20 stays.
    if (isOfInspectedPage(request) && !(this.#pageRequest && this.#pageRequest.identityCompare(request) > 0)) {
      this.#pageRequest = request;
    }
  }

  remove(node: NetworkRequestNode): void {
    // The copy is taken first because clear() empties the set. It keeps the order of arrival. The
    // time needed grows with the number of rows.
    const others = [...this.#nodes].filter(other => other !== node);
    this.clear();
    for (const other of others) {
      this.update(other);
    }
  }

  clear(): void {
    // A row that kept its values would be subtracted from the fresh sums at its next update,
    // without having been added to them.
    for (const node of this.#nodes) {
      node.counted = null;
    }
    this.#nodes.clear();
    this.#all = nothing();
    this.#listed = nothing();
    this.#pageRequest = null;
    this.#maxEndTime = -1;
  }

  #add(counted: Counted, sign: 1 | -1): void {
    addTo(this.#all, counted, sign);
    if (counted.isListed) {
      addTo(this.#listed, counted, sign);
    }
  }
}

function addTo(sums: Sums, {transferSize, resourceSize}: Counted, sign: 1 | -1): void {
  sums.count += sign;
  sums.transferSize += sign * transferSize;
  sums.resourceSize += sign * resourceSize;
}

function isOfInspectedPage(request: NetworkRequest): boolean {
  // Without a network manager there is no target, and the request does not count as the page's. A
  // target whose parent is a frame target is ruled out; one without a parent passes.
  const target = request.resourceType() === resourceTypes.Document ? request.networkManager?.target() : null;
  return Boolean(target && request.url() === target.inspectedURL() && target.parentTarget()?.type() !== Type.FRAME);
}
