import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';

const pageLoads = new WeakMap<NetworkRequest, PageLoad>();
let lastId = 0;

/** One load of a page, with all its requests. */
export class PageLoad {
  readonly id: number;
  readonly url: UrlString;
  readonly mainRequest: NetworkRequest;
  /** Times are in seconds on the main request's clock, and -1 while unknown. */
  startTime: number;
  contentLoadTime = -1;
  loadTime = -1;

  /** A load from a file has the id and the URL that it had there. */
  constructor(mainRequest: NetworkRequest, {id = lastId + 1, url = mainRequest.url()} = {}) {
    this.id = id;
    PageLoad.reserveIds(id);
    this.url = url;
    this.mainRequest = mainRequest;
    this.startTime = mainRequest.startTime;
  }

  /** Loads that get an id by themselves will have higher ones. */
  static reserveIds(upTo: number): void {
    lastId = Math.max(lastId, upTo);
  }

  static forRequest(request: NetworkRequest): PageLoad | null {
    return pageLoads.get(request) ?? null;
  }

  bindRequest(request: NetworkRequest): void {
    pageLoads.set(request, this);
  }
}
