import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import type {NetworkManager, ResourceTreeModel} from '#core/sdk/ids.ts';
import type {RequestStartedEvent} from '#core/sdk/network/NetworkManager.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';

const DELAY = 500;
/** Finished requests alone never show more than this. The rest comes with the load event. */
const MAX_PROGRESS_BEFORE_LOAD = 0.9;

/** Shows how far the page has loaded, by the width of an element. */
export class ProgressTracker {
  readonly #element: HTMLElement;
  /** The requests of the present navigation; null while there is none. */
  #requests: Set<NetworkRequest> | null = null;
  #finishedRequests = 0;
  #maxDisplayedProgress = 0;

  constructor(
    resourceTreeModel: ResourceTreeModel | null,
    networkManager: NetworkManager | null,
    element: HTMLElement,
  ) {
    this.#element = element;
    resourceTreeModel?.addEventListener('PrimaryPageChanged', this.#navigated, this);
    resourceTreeModel?.addEventListener('Load', this.#loaded, this);
    networkManager?.addEventListener('RequestStarted', this.#requestStarted, this);
    networkManager?.addEventListener('RequestFinished', this.#requestFinished, this);
  }

  #navigated(): void {
    this.#requests = new Set();
    this.#finishedRequests = 0;
    this.#maxDisplayedProgress = 0;
    this.#showProgress(0.1);
  }

  #loaded(): void {
    this.#showProgress(1);
    this.#requests = null;
    setTimeout(() => {
      if (!this.#requests) {
        this.#element.style.width = '0';
      }
    }, DELAY);
  }

  #requestStarted({data: {request}}: EventTargetEvent<RequestStartedEvent>): void {
    // A socket stays open after the load.
    if (request.resourceType().name() !== 'websocket') {
      this.#requests?.add(request);
    }
  }

  #requestFinished({data: request}: EventTargetEvent<NetworkRequest>): void {
    const requests = this.#requests;
    if (requests?.has(request)) {
      this.#finishedRequests++;
      setTimeout(() => {
        if (requests === this.#requests) {
          this.#showProgress((this.#finishedRequests / requests.size) * MAX_PROGRESS_BEFORE_LOAD);
        }
      }, DELAY);
    }
  }

  /** Never goes back within a navigation. */
  #showProgress(progress: number): void {
    if (this.#requests && progress > this.#maxDisplayedProgress) {
      this.#maxDisplayedProgress = progress;
      this.#element.style.width = `${100 * progress}%`;
    }
  }
}
