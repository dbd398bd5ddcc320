import type {ResourceType} from '#core/common/ResourceType.ts';
import type {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';
import {VBox, type Widget} from '#ui/legacy/Widget.ts';
import type {ResourceSourceFrame} from './ResourceSourceFrame.ts';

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

  hex(): string {
    return '';
  }

  utf8(): string {
    return '';
  }

  createBase64View(): ResourceSourceFrame {
    throw new Error('Not here yet');
  }

  createUtf8View(): ResourceSourceFrame {
    throw new Error('Not here yet');
  }

  createHexView(): Widget {
    return new VBox();
  }
}
