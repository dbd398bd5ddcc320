import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';

const pageLoads = new WeakMap<NetworkRequest, PageLoad>();
let lastId = 0;

/** One load of a page, with all its requests. */
export class PageLoad {
  readonly id = ++lastId;
  readonly url: UrlString;
  readonly mainRequest: NetworkRequest;
  /** Times are in seconds on the main request's clock, and -1 while unknown. */
  startTime: number;
  contentLoadTime = -1;
  loadTime = -1;

  constructor(mainRequest: NetworkRequest) {
    this.url = mainRequest.url();
    this.mainRequest = mainRequest;
    this.startTime = mainRequest.startTime;
  }

  static forRequest(request: NetworkRequest): PageLoad | null {
    return pageLoads.get(request) ?? null;
  }

  bindRequest(request: NetworkRequest): void {
    pageLoads.set(request, this);
  }
}
