/*
 * Fetches the text of a source on demand through the shared page resource loader. `requestContent`
 * and `searchInContent` both build on `requestContentData`, which turns a failed load into an
 * error value. Nothing is kept here between calls, so each of them asks the loader again.
 */
import type {ResourceType} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import {PageResourceLoader, type PageResourceLoadInitiator} from '#core/sdk/page/PageResourceLoader.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {ContentProvider, DeferredContent, SearchMatch} from '#models/text_utils/ContentProvider.ts';
import {performSearchInContentData} from '#models/text_utils/TextUtils.ts';

const UIStrings = {
  /**
   * @example {http://example.com/app.ts} PH1
   * @example {HTTP error: status code 404} PH2
   */
  couldNotLoadContentForSS: 'Could not load content for {PH1} ({PH2})',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/source_maps/CompilerSourceMappingContentProvider', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A source that isn't included in the source map and has to be loaded. */
export class CompilerSourceMappingContentProvider implements ContentProvider {
  readonly #sourceURL: UrlString;
  readonly #contentType: ResourceType;
  readonly #initiator: PageResourceLoadInitiator;
  /**
   * Runs once for each failed request, so it can be called repeatedly for the same source.
   */
  readonly #onFailure?: () => void;

  constructor(
    sourceURL: string,
    contentType: ResourceType,
    initiator: PageResourceLoadInitiator,
    onFailure?: () => void,
  ) {
    this.#sourceURL = sourceURL as UrlString;
    this.#contentType = contentType;
    this.#initiator = initiator;
    this.#onFailure = onFailure;
  }

  contentURL(): UrlString {
    return this.#sourceURL;
  }

  contentType(): ResourceType {
    return this.#contentType;
  }

  /**
   * A failed load doesn't reject the promise. It resolves to an object with `error`, which callers
   * have to tell apart from content.
   */
  async requestContentData(): Promise<ContentDataOrError> {
    try {
      const {content} = await PageResourceLoader.instance().loadResource(this.#sourceURL, this.#initiator);
      return new ContentData(content, false, this.#contentType.canonicalMimeType());
    } catch (failure) {
      // Anything can be thrown in JavaScript, so a value that isn't an `Error` is converted to
      // text for the message.
      const reason = failure instanceof Error ? failure.message : String(failure);
      const error = i18nString(UIStrings.couldNotLoadContentForSS, {PH1: this.#sourceURL, PH2: reason});
      console.error(error);
      // Called before the promise resolves, so its effects are in place when the caller sees the
      // error.
      this.#onFailure?.();
      return {error};
    }
  }

  async requestContent(): Promise<DeferredContent> {
    return ContentData.asDeferredContent(await this.requestContentData());
  }

  /**
   * The result is passed on without a check, so the search function also receives the error object
   * of a failed load.
   */
  async searchInContent(query: string, caseSensitive: boolean, isRegex: boolean): Promise<SearchMatch[]> {
    return performSearchInContentData(await this.requestContentData(), query, caseSensitive, isRegex);
  }
}
