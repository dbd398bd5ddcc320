import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {isTextType} from '#core/platform/MimeType.ts';
import {concatBase64, toBase64} from '#core/platform/StringUtilities.ts';
import {ContentData, type ContentDataOrError} from './ContentData.ts';

export const Events = Object.freeze({ChunkAdded: 'ChunkAdded', Completed: 'Completed'} as const);

export interface EventTypes {
  /** The chunk is in Base64. */
  [Events.ChunkAdded]: {content: StreamingContentData; chunk: string};
  /** The beginning was missing, and `content()` has it now. */
  [Events.Completed]: undefined;
}

export type StreamingContentDataOrError = StreamingContentData | {error: string};

/** Content that is still arriving. Read `content()` again after each chunk, or read it once and append the chunks. */
export class StreamingContentData extends ObjectWrapper<EventTypes> {
  readonly mimeType: string;
  readonly #charset?: string;
  readonly #isTextOnly: boolean;
  #contentData?: ContentData;
  #chunks: string[] = [];

  private constructor(mimeType: string, charset?: string, initialContent?: ContentData) {
    super();
    this.mimeType = mimeType;
    this.#charset = charset;
    this.#isTextOnly = Boolean(initialContent && !initialContent.createdFromBase64);
    this.#contentData = initialContent;
  }

  static create(mimeType: string, charset?: string): StreamingContentData {
    return new StreamingContentData(mimeType, charset);
  }

  static from(content: ContentData): StreamingContentData {
    return new StreamingContentData(content.mimeType, content.charset, content);
  }

  get isTextContent(): boolean {
    return this.#contentData?.isTextContent ?? isTextType(this.mimeType);
  }

  addChunk(chunk: string): void {
    if (this.#isTextOnly) {
      throw new Error('Cannot add base64 data to a text-only ContentData.');
    }
    this.#chunks.push(chunk);
    this.dispatchEventToListeners(Events.ChunkAdded, {content: this, chunk});
  }

  /** To be called after the last chunk if the beginning was missing. */
  complete(content: ContentData): void {
    // Browsers may report bytes as a text if they are valid UTF-8, but the views of bytes go on reading Base64.
    const isForBytes = !this.isTextContent && !content.createdFromBase64;
    this.#contentData = isForBytes ? new ContentData(toBase64(content.text), true, this.mimeType) : content;
    this.#chunks = [];
    this.dispatchEventToListeners(Events.Completed);
  }

  /** The content that has arrived so far. */
  content(): ContentData {
    if (this.#contentData && !this.#chunks.length) {
      return this.#contentData;
    }
    const base64 = concatBase64([this.#contentData?.base64 ?? '', ...this.#chunks]);
    this.#contentData = new ContentData(base64, true, this.mimeType, this.#charset);
    this.#chunks = [];
    return this.#contentData;
  }
}

export function isError(value: StreamingContentDataOrError): value is {error: string} {
  return 'error' in value;
}

export function asContentDataOrError(value: StreamingContentDataOrError): ContentDataOrError {
  return isError(value) ? value : value.content();
}
