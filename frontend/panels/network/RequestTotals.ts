import {resourceTypes} from '#core/common/ResourceType.ts';
import type {NetworkRequest} from '#core/sdk/NetworkRequest.ts';
import {Type} from '#core/sdk/Target.ts';

interface Counted {
  transferSize: number;
  resourceSize: number;
  isListed: boolean;
}

export interface Sums {
  count: number;
  transferSize: number;
  resourceSize: number;
}

const nothing = (): Sums => ({count: 0, transferSize: 0, resourceSize: 0});

/** What the requests of the log come to. A change of one request costs the same however many there are. */
export class RequestTotals {
  readonly #counted = new Map<NetworkRequest, Counted>();
  #all = nothing();
  #listed = nothing();
  #pageRequest: NetworkRequest | null = null;
  /** -1 while no request has ended. */
  #maxEndTime = -1;

  get all(): Readonly<Sums> {
    return this.#all;
  }

  /** Those that the filters let through. */
  get listed(): Readonly<Sums> {
    return this.#listed;
  }

  get maxEndTime(): number {
    return this.#maxEndTime;
  }

  /** When the document that the inspected page shows was asked for, or -1. */
  get baseTime(): number {
    const request = this.#pageRequest;
    if (!request) {
      return -1;
    }
    return request.fromPrefetchCache() ? request.issueTime() : request.startTime;
  }

  /** All that are counted, in the order in which they came. */
  requests(): Iterable<NetworkRequest> {
    return this.#counted.keys();
  }

  /** Counts a new request, or a known one anew. */
  update(request: NetworkRequest, isListed: boolean): void {
    const counted = this.#counted.get(request);
    if (counted) {
      this.#add(counted, -1);
    }
    const {transferSize, resourceSize} = request;
    const now = {transferSize, resourceSize, isListed};
    this.#counted.set(request, now);
    this.#add(now, 1);

    this.#maxEndTime = Math.max(this.#maxEndTime, request.endTime);
    if (isOfInspectedPage(request) && !(this.#pageRequest && this.#pageRequest.identityCompare(request) > 0)) {
      this.#pageRequest = request;
    }
  }

  remove(request: NetworkRequest): void {
    const others = [...this.#counted].filter(([other]) => other !== request);
    this.clear();
    for (const [other, {isListed}] of others) {
      this.update(other, isListed);
    }
  }

  clear(): void {
    this.#counted.clear();
    this.#all = nothing();
    this.#listed = nothing();
    this.#pageRequest = null;
    this.#maxEndTime = -1;
  }

  #add({transferSize, resourceSize, isListed}: Counted, sign: 1 | -1): void {
    for (const sums of isListed ? [this.#all, this.#listed] : [this.#all]) {
      sums.count += sign;
      sums.transferSize += sign * transferSize;
      sums.resourceSize += sign * resourceSize;
    }
  }
}

function isOfInspectedPage(request: NetworkRequest): boolean {
  const target = request.resourceType() === resourceTypes.Document ? request.networkManager?.target() : null;
  return Boolean(target && request.url() === target.inspectedURL() && target.parentTarget()?.type() !== Type.FRAME);
}
