/*
 * Turns one stream of bytes into Base64, hex digits and UTF-8 text. The texts start from the
 * Base64 of what has arrived at the time of the call, so a later call can give more. The two text
 * views read through the same functions, once when their content is first asked for and again as
 * chunks come in, while the hex view works on the stream itself.
 */
import {decode} from '#core/common/resources/Base64.ts';
import type {ResourceType} from '#core/common/resources/ResourceType.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
import type {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';
import {followChunks} from './followChunks.ts';
import {textOf} from './longText.ts';
import {ResourceSourceFrame} from './ResourceSourceFrame.ts';
import {StreamingContentHexView} from './StreamingContentHexView.ts';

const HEX_DIGITS = new TextEncoder().encode('0123456789abcdef');

/** Shows binary content in three forms, as views and as texts to copy. The views update while the content arrives. */
export class BinaryResourceViewFactory {
  readonly streamingContent: StreamingContentData;
  readonly contentUrl: string;
  readonly resourceType: ResourceType;

  constructor(streamingContent: StreamingContentData, contentUrl: string, resourceType: ResourceType) {
    this.streamingContent = streamingContent;
    this.contentUrl = contentUrl;
    this.resourceType = resourceType;
  }

  base64(): string {
    return this.streamingContent.content().base64;
  }

  /** Two digits for each byte. */
  hex(): string {
    const bytes = new Uint8Array(decode(this.base64()));
    const digits = new Uint8Array(2 * bytes.length);
    // The upper four bits choose the first digit and the lower four the second: 0x4a gives 4 and
    // 10, thus "4a". Filling an array of character codes avoids making a string for each byte.
    for (let i = 0; i < bytes.length; i++) {
      digits[2 * i] = HEX_DIGITS[bytes[i] >> 4];
      digits[2 * i + 1] = HEX_DIGITS[bytes[i] & 15];
    }
    return new TextDecoder('latin1').decode(digits);
  }

  utf8(): string {
    return this.#asText().text;
  }

  /**
   * Made anew for each call, since the Base64 grows with the stream.
   */
  #asText(): ContentData {
    return new ContentData(this.base64(), true, 'text/plain', 'utf-8');
  }

  createBase64View(): ResourceSourceFrame {
    return this.#createTextView(async () => this.base64(), false);
  }

  createUtf8View(): ResourceSourceFrame {
    return this.#createTextView(() => textOf(this.#asText()), true);
  }

  createHexView(): StreamingContentHexView {
    return new StreamingContentHexView(this.streamingContent);
  }

  /**
   * The content is marked as text, not Base64, because read() has already turned the bytes into
   * what the editor shows.
   */
  #createTextView(read: () => Promise<string>, lineNumbers: boolean): ResourceSourceFrame {
    const mimeType = this.resourceType.canonicalMimeType();
    // Read when the view is first shown, which may be long after the first chunks.
    const load = async () => new ContentData(await read(), false, mimeType);
    const provider = new StaticContentProvider(this.contentUrl, this.resourceType, load);
    const frame = new ResourceSourceFrame(provider, mimeType, {lineNumbers, lineWrapping: true});
    // Reads everything again instead of appending, because new bytes can change the end of the old
    // text: "SAo=" may become "SAr/".
    followChunks(this.streamingContent, () => frame.setContentDataOrError(load()));
    return frame;
  }
}
