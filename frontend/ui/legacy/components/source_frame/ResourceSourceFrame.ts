import type {ContentProvider, StreamingContentProvider} from '#models/text_utils/ContentProvider.ts';
import {VBox} from '#ui/legacy/Widget.ts';
import {type RevealPosition, SourceFrameImpl, type SourceFrameOptions} from './SourceFrame.ts';

/** A resource as text, which grows while the resource is still arriving. */
export class ResourceSourceFrame extends SourceFrameImpl {
  readonly resource: ContentProvider;
  readonly #contentType: string;

  constructor(resource: ContentProvider, contentType: string, options?: SourceFrameOptions) {
    super(() => resource.requestContentData(), options);
    this.resource = resource;
    this.#contentType = contentType;
  }

  static createSearchableView(
    resource: ContentProvider | StreamingContentProvider,
    contentType: string,
  ): SearchableContainer {
    return new SearchableContainer(resource, contentType);
  }

  getContentType(): string {
    return this.#contentType;
  }
}

/** A resource as text with a find bar and a toolbar. */
export class SearchableContainer extends VBox {
  readonly sourceFrame: ResourceSourceFrame;

  constructor(resource: ContentProvider | StreamingContentProvider, contentType: string) {
    super(true);
    this.sourceFrame = new ResourceSourceFrame(resource, contentType);
  }

  revealPosition(position: RevealPosition): void {
    this.sourceFrame.revealPosition(position, true);
  }
}
