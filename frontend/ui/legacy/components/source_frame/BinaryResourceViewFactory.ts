import {decode} from '#core/common/Base64.ts';
import type {ResourceType} from '#core/common/ResourceType.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
import type {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';
import {followChunks} from './followChunks.ts';
import {ResourceSourceFrame} from './ResourceSourceFrame.ts';
import {StreamingContentHexView} from './StreamingContentHexView.ts';

const hexOfByte = Array.from({length: 256}, (_, byte) => byte.toString(16).padStart(2, '0'));
const HEX_STRETCH = 10_000;

/** Three views and three texts of content that is no text. The views follow the content while it arrives. */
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
    let text = '';
    for (let start = 0; start < bytes.length; start += HEX_STRETCH) {
      text += Array.from(bytes.subarray(start, start + HEX_STRETCH), byte => hexOfByte[byte]).join('');
    }
    return text;
  }

  utf8(): string {
    return new ContentData(this.base64(), true, 'text/plain', 'utf-8').text;
  }

  createBase64View(): ResourceSourceFrame {
    return this.#createTextView(() => this.base64(), false);
  }

  createUtf8View(): ResourceSourceFrame {
    return this.#createTextView(() => this.utf8(), true);
  }

  createHexView(): StreamingContentHexView {
    return new StreamingContentHexView(this.streamingContent);
  }

  #createTextView(read: () => string, lineNumbers: boolean): ResourceSourceFrame {
    const mimeType = this.resourceType.canonicalMimeType();
    // Read when the view is first shown, which may be long after the first chunks.
    const load = async () => new ContentData(read(), false, mimeType);
    const provider = new StaticContentProvider(this.contentUrl, this.resourceType, load);
    const frame = new ResourceSourceFrame(provider, mimeType, {lineNumbers, lineWrapping: true});
    followChunks(this.streamingContent, () => frame.setContent(read()));
    return frame;
  }
}
