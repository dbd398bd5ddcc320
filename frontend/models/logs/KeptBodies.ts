import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';

/** In bytes. Longer bodies would take noticeable time to arrive. */
export const MAX_BODY_SIZE = 2_000_000;
export const MAX_TOTAL_SIZE = 200_000_000;

/**
 * Keeps the bodies of requests in memory. The browser only keeps what a page has received since it was asked to, and
 * nothing once the page is closed. The oldest leave first.
 */
export class KeptBodies {
  /**
   * Whether the browser has received a body that is so long that it may soon let go of all others. It only keeps the last
   * 200 MB of a page.
   */
  areAllNeeded = false;
  readonly #bodies = new Map<NetworkRequest, ContentData>();
  #totalSize = 0;
  #lastLoading = Promise.resolve();

  /**
   * To be called once the request has finished. Requests hold their loaded bodies only weakly. Loads one after another,
   * so that the events of a busy page don't wait for many bodies.
   */
  keep(request: NetworkRequest, maxTotalSize: number): void {
    this.#lastLoading = this.#lastLoading.then(() => this.#load(request, maxTotalSize));
  }

  async #load(request: NetworkRequest, maxTotalSize: number): Promise<void> {
    const body = request.resourceSize <= MAX_BODY_SIZE ? await request.requestContentData() : null;
    if (!body || ContentData.isError(body) || this.#bodies.has(request)) {
      return;
    }
    if (body.isEmpty) {
      request.setContentDataProvider(async () => body); // Requests ask again for an empty one.
      return;
    }
    this.#bodies.set(request, body);
    this.#totalSize += request.resourceSize;
    for (const [oldest] of this.#bodies) {
      if (this.#totalSize <= maxTotalSize) {
        break;
      }
      this.#bodies.delete(oldest);
      this.#totalSize -= oldest.resourceSize;
    }
  }

  clear(): void {
    this.#bodies.clear();
    this.#totalSize = 0;
    this.areAllNeeded = false;
  }
}
