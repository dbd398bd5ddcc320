import {decode} from '#core/common/resources/Base64.ts';
import {isTextType} from '#core/platform/MimeType.ts';
import {contentAsDataURL, type DeferredContent} from './ContentProvider.ts';
import {decoderFor} from './decoderFor.ts';
import {Text} from './Text.ts';

/** The content of a resource, or an error. */
export type ContentDataOrError = ContentData | {error: string};

/**
 * Content as text or as Base64, with its MIME type. If it is a text in Base64, it is decoded when the text is first
 * needed.
 */
export class ContentData {
  readonly mimeType: string;
  readonly charset: string;
  readonly #base64?: string;
  #text?: string;
  #textObj?: Text;

  constructor(data: string, isBase64: boolean, mimeType?: string, charset?: string) {
    this.charset = charset || 'utf-8';
    if (isBase64) {
      this.#base64 = data;
    } else {
      this.#text = data;
    }
    this.mimeType = mimeType || (isBase64 ? 'application/octet-stream' : 'text/plain');
  }

  /** Throws if the content was created from a text. */
  get base64(): string {
    if (this.#base64 === undefined) {
      throw new Error('Encoding text content as base64 is not supported');
    }
    return this.#base64;
  }

  /** Throws if the content is binary. */
  get text(): string {
    if (this.#text === undefined) {
      if (!this.isTextContent) {
        throw new Error('Cannot interpret binary data as text');
      }
      this.#text = decoderFor(this.charset).decode(decode(this.base64));
    }
    return this.#text;
  }

  get textObj(): Text {
    this.#textObj ??= new Text(this.text);
    return this.#textObj;
  }

  get isTextContent(): boolean {
    return !this.createdFromBase64 || isTextType(this.mimeType);
  }

  get isEmpty(): boolean {
    return !this.#base64 && !this.#text;
  }

  get createdFromBase64(): boolean {
    return this.#base64 !== undefined;
  }

  contentEqualTo(other: ContentData): boolean {
    if (this.#base64 !== undefined && other.#base64 !== undefined) {
      return this.#base64 === other.#base64;
    }
    return this.isTextContent && other.isTextContent && this.text === other.text;
  }

  /** Null if the content is too large for a URL. */
  asDataUrl(): string | null {
    if (this.#base64 !== undefined) {
      return contentAsDataURL(this.#base64, this.mimeType, true, this.isTextContent ? this.charset : null);
    }
    return contentAsDataURL(this.text, this.mimeType, false, 'utf-8');
  }

  asDeferedContent(): DeferredContent {
    if (this.isTextContent) {
      return {content: this.text, isEncoded: false};
    }
    return {content: this.base64, isEncoded: true};
  }

  static isError(contentDataOrError: ContentDataOrError): contentDataOrError is {error: string} {
    return 'error' in contentDataOrError;
  }

  /** The text, or the fallback if there is no content. */
  static textOr<T>(contentDataOrError: ContentDataOrError, fallback: T): string | T {
    return ContentData.isError(contentDataOrError) ? fallback : contentDataOrError.text;
  }

  static contentDataOrEmpty(contentDataOrError: ContentDataOrError): ContentData {
    return ContentData.isError(contentDataOrError) ? EMPTY_TEXT_CONTENT_DATA : contentDataOrError;
  }

  static asDeferredContent(contentDataOrError: ContentDataOrError): DeferredContent {
    return ContentData.isError(contentDataOrError)
      ? {error: contentDataOrError.error, content: null, isEncoded: false}
      : contentDataOrError.asDeferedContent();
  }
}

export const EMPTY_TEXT_CONTENT_DATA = new ContentData('', false);
