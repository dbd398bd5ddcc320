/*
 * Wraps a loader function as a content provider. Each request for content and each search awaits a
 * new call of the loader, and the result is passed on, converted or searched. Nothing is caught
 * here, so a loader that rejects makes the request reject, while an error object counts as a
 * result.
 */
import type {ResourceType} from '#core/common/resources/ResourceType.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {ContentData, type ContentDataOrError} from './ContentData.ts';
import type {ContentProvider, DeferredContent, SearchMatch} from './ContentProvider.ts';
import {performSearchInContentData} from './TextUtils.ts';

/** Provides the content that its loader returns. Calls the loader for each request, without a cache. */
export class StaticContentProvider implements ContentProvider {
  readonly #contentURL: UrlString;
  readonly #contentType: ResourceType;
  readonly #load: () => Promise<ContentDataOrError>;

  constructor(contentURL: string, contentType: ResourceType, load: () => Promise<ContentDataOrError>) {
    this.#contentURL = contentURL as UrlString;
    this.#contentType = contentType;
    this.#load = load;
  }

  static fromString(contentURL: string, contentType: ResourceType, content: string): StaticContentProvider {
    // Created once, outside the loader, so all requests share this object and the line index it
    // may have built.
    const contentData = new ContentData(content, false, contentType.canonicalMimeType());
    return new StaticContentProvider(contentURL, contentType, async () => contentData);
  }

  contentURL(): UrlString {
    return this.#contentURL;
  }

  contentType(): ResourceType {
    return this.#contentType;
  }

  async requestContent(): Promise<DeferredContent> {
    // An error object becomes deferred content with null as its content and the error's message.
    return ContentData.asDeferredContent(await this.#load());
  }

  requestContentData(): Promise<ContentDataOrError> {
    return this.#load();
  }

  async searchInContent(query: string, caseSensitive: boolean, isRegex: boolean): Promise<SearchMatch[]> {
    return performSearchInContentData(await this.#load(), query, caseSensitive, isRegex);
  }
}
