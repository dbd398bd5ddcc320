/*
 * Represents one loaded file and gives access to its metadata, content and text search. Metadata
 * comes from the network request if there is one, mostly with the values given to the constructor
 * as a fallback. Content is taken from that request or else asked from the page's backend, and is
 * then kept for later calls. Callers that ask during a load share its promise, and a failed load
 * leaves nothing behind. Searching uses the backend's line matches and turns to the full content
 * only where those aren't reliable.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {type ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {ContentProvider, DeferredContent, SearchMatch} from '#models/text_utils/ContentProvider.ts';
import {
  isSearchUnreliable,
  performSearchInContentData,
  performSearchInSearchMatches,
} from '#models/text_utils/TextUtils.ts';
import {findMisreadCharacters} from './findMisreadCharacters.ts';
import type {ResourceTreeFrame} from './ResourceTreeFrame.ts';
import type {ResourceTreeModel} from './ResourceTreeModel.ts';

const UIStrings = {
  notKept: 'The browser hasn’t kept this file. Reload the page to see it.',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/page/Resource', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** With this text the browser answers for a document that it may not store: as an error, or in place of the content. */
const NOT_KEPT = 'Content unavailable. Resource was not cached';

/**
 * A file that a frame loaded: its document, a script, a style sheet or an image. The content is loaded when it is
 * needed.
 */
export class Resource implements ContentProvider {
  readonly #resourceTreeModel: ResourceTreeModel;
  /** Null if the resource was loaded before the workbench was attached. */
  readonly request: NetworkRequest | null;
  /**
   * Changes only through the `url` setter, which keeps `#parsedURL` in step with it.
   */
  #url = '' as UrlString;
  #parsedURL: ParsedURL | null = null;
  readonly documentURL: string;
  readonly frameId: string | null;
  readonly loaderId: string | null;
  readonly #resourceType: ResourceType;
  readonly #mimeType: string;
  /** Whether the page generated the document by script instead of loading it. */
  isGenerated = false;
  /**
   * Null also stands for an invalid date. A date found later in the request is stored here by
   * `lastModified()`.
   */
  #lastModified: Date | null;
  readonly #contentSize: number | null;
  #content: ContentData | null = null;
  /**
   * Set only while a load is running, so that simultaneous callers wait for the same one.
   */
  #loading: Promise<ContentDataOrError> | null = null;

  constructor(
    resourceTreeModel: ResourceTreeModel,
    request: NetworkRequest | null,
    url: string,
    documentURL: string,
    frameId: string | null,
    loaderId: string | null,
    resourceType: ResourceType | null | undefined,
    mimeType: string,
    lastModified: Date | null,
    contentSize: number | null,
  ) {
    this.#resourceTreeModel = resourceTreeModel;
    this.request = request;
    // Goes through the setter, which also fills `#parsedURL`.
    this.url = url;
    this.documentURL = documentURL;
    this.frameId = frameId;
    this.loaderId = loaderId;
    this.#resourceType = resourceType ?? resourceTypes.Other;
    this.#mimeType = mimeType;
    this.#lastModified = validDate(lastModified);
    this.#contentSize = contentSize;
  }

  get url(): UrlString {
    return this.#url;
  }

  set url(url: string) {
    this.#url = url as UrlString;
    this.#parsedURL = new ParsedURL(url);
  }

  get parsedURL(): ParsedURL | null {
    return this.#parsedURL;
  }

  get displayName(): string {
    return this.#parsedURL?.displayName ?? '';
  }

  /**
   * Read from the request on each call, so a value that changes there shows up here. Only null or
   * undefined falls back to the constructor's value; an empty string doesn't.
   */
  get mimeType(): string {
    return this.request?.mimeType ?? this.#mimeType;
  }

  resourceType(): ResourceType {
    return this.request?.resourceType() ?? this.#resourceType;
  }

  /**
   * A valid date from the constructor wins. Otherwise the request is asked again on each call
   * until it supplies a valid date, which is then kept.
   */
  lastModified(): Date | null {
    const value = this.#lastModified ? null : this.request?.responseLastModified();
    if (value) {
      this.#lastModified = validDate(new Date(value));
    }
    return this.#lastModified;
  }

  contentSize(): number | null {
    return this.#contentSize ?? this.request?.resourceSize ?? null;
  }

  /** The loaded content: text, or Base64 for binary content. */
  get content(): string | null {
    // Doesn't start a load: it is null until `requestContentData()` has succeeded.
    return this.#content && (this.#content.isTextContent ? this.#content.text : this.#content.base64);
  }

  contentURL(): UrlString {
    return this.#url;
  }

  /**
   * A script that was opened directly has the type of a document. With 'text/javascript' it counts
   * as a script here, while `resourceType()` and therefore `key()` still say document.
   */
  contentType(): ResourceType {
    const type = this.resourceType();
    return type === resourceTypes.Document && this.mimeType.includes('javascript') ? resourceTypes.Script : type;
  }

  canonicalMimeType(): string {
    // Uses || because a type without a canonical MIME type may give an empty string, which ??
    // would let through.
    return this.contentType().canonicalMimeType() || this.mimeType;
  }

  /**
   * 0 means that there is no request to take a status from.
   */
  statusCode(): number {
    return this.request?.statusCode ?? 0;
  }

  /** Of the resources of a frame, those with equal keys replace each other: the same URL, loaded for the same purpose. */
  key(): string {
    return `${this.resourceType().name()} ${this.url}`;
  }

  frame(): ResourceTreeFrame | null {
    return this.frameId ? this.#resourceTreeModel.frameForId(this.frameId) : null;
  }

  /**
   * Failures are returned as an object with `error`, so callers check with `ContentData.isError`
   * before they use the result.
   */
  async requestContentData(): Promise<ContentDataOrError> {
    if (this.#content) {
      return this.#content;
    }
    // Assigned without an await in between, so a second caller in the same tick already finds the
    // promise.
    this.#loading ??= this.#load();
    return this.#loading;
  }

  /** A failure isn't cached, so the next call tries again. */
  async #load(): Promise<ContentDataOrError> {
    try {
      const content = await (this.request ? this.request.requestContentData() : this.#fetchContent());
      if (!ContentData.isError(content)) {
        // Stored before `#loading` is cleared below. There is no moment at which both are empty
        // after a success, which would let a caller start a second load.
        this.#content = content;
      }
      return content;
    } finally {
      this.#loading = null;
    }
  }

  async #fetchContent(): Promise<ContentDataOrError> {
    const response = await this.#resourceTreeModel.agent.invoke_getResourceContent({
      frameId: this.frameId ?? '',
      url: this.url,
    });
    const error = response.getError();
    // Checks both forms of the answer at once: the error if there is one, else the content.
    // Without this the notice would be shown as if it were the text of the file.
    if ((error ?? response.content) === NOT_KEPT) {
      return {error: i18nString(UIStrings.notKept)};
    }
    if (error) {
      return {error};
    }
    const isSheet = this.contentType().isStyleSheet();
    // Only style sheets are checked for misread characters. If the check yields nothing, the
    // content stays as it was received.
    const misread = isSheet ? await findMisreadCharacters(response.content, this.frame(), this.url) : null;
    const content = misread?.correct(response.content).text ?? response.content;
    return new ContentData(content, response.base64Encoded, this.mimeType);
  }

  async requestContent(): Promise<DeferredContent> {
    return ContentData.asDeferredContent(await this.requestContentData());
  }

  async searchInContent(query: string, caseSensitive: boolean, isRegex: boolean): Promise<SearchMatch[]> {
    if (!this.frameId) {
      return [];
    }
    if (this.request) {
      return this.request.searchInContent(query, caseSensitive, isRegex);
    }
    // An answer without `result`, as after an error, counts as no matches.
    const {result = []} = await this.#resourceTreeModel.agent.invoke_searchInResource({
      frameId: this.frameId,
      url: this.url,
      query,
      caseSensitive,
      isRegex,
    });
    // The fallback loads the content if it isn't there yet, so a search can cause a second
    // request.
    return isSearchUnreliable(query, result)
      ? performSearchInContentData(await this.requestContentData(), query, caseSensitive, isRegex)
      : performSearchInSearchMatches(result, query, caseSensitive, isRegex);
  }

  async populateImageSource(image: HTMLImageElement): Promise<void> {
    const content = await this.requestContentData();
    if (!ContentData.isError(content)) {
      // The plain URL is used if the content can't be expressed as a data URL. After a failed load
      // the image is left untouched.
      image.src = content.asDataUrl() ?? this.url;
    }
  }
}

/**
 * An invalid `Date` is truthy and is recognized only by its time being NaN. Mapping it to null
 * lets callers test for null alone.
 */
function validDate(date: Date | null): Date | null {
  return date && !Number.isNaN(date.getTime()) ? date : null;
}
