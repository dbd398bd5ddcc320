/*
 * Forwards each content request to the provider that a subclass currently names as its source, and
 * keeps no content itself.
 */
import type {ResourceType} from '#core/common/resources/ResourceType.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {ContentProvider, DeferredContent, SearchMatch} from '#models/text_utils/ContentProvider.ts';

/** The content provider of a file that represents several objects. At any time, one of them provides the content. */
export abstract class DelegatingContentProvider implements ContentProvider {
  /**
   * Read anew on every call, so a subclass can switch objects between requests. It must return a
   * provider even then, as callers don't check.
   */
  protected abstract get source(): ContentProvider;

  contentURL(): UrlString {
    return this.source.contentURL();
  }

  contentType(): ResourceType {
    return this.source.contentType();
  }

  async requestContent(): Promise<DeferredContent> {
    // Goes through the method below, so a subclass that overrides that one changes both forms of
    // the content.
    return ContentData.asDeferredContent(await this.requestContentData());
  }

  requestContentData(): Promise<ContentDataOrError> {
    return this.source.requestContentData();
  }

  searchInContent(query: string, caseSensitive: boolean, isRegex: boolean): Promise<SearchMatch[]> {
    return this.source.searchInContent(query, caseSensitive, isRegex);
  }
}
