/*
 * Shows a resource as source text and keeps that text up to date while the resource streams in.
 * The container builds the frame, puts it into a searchable view and adds the toolbar above or
 * beside it as a sibling element. Loading is left to the base class, which receives a function
 * that either requests the content once or starts following the stream. Each later chunk goes back
 * into the frame through setContentDataOrError.
 */
import {ResourceType} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {FORMATTABLE_MEDIA_TYPES} from '#models/formatter/FormatterActions.ts';
import {
  type ContentProvider,
  isStreamingContentProvider,
  type StreamingContentProvider,
} from '#models/text_utils/ContentProvider.ts';
import {asContentDataOrError, isError} from '#models/text_utils/StreamingContentData.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {followChunks} from './followChunks.ts';
import styles from './resourceSourceFrame.css?inline';
import {type RevealPosition, SourceFrameImpl, type SourceFrameOptions} from './SourceFrame.ts';

const UIStrings = {find: 'Find'} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/source_frame/ResourceSourceFrame', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A resource as text, which grows while the resource is still arriving. */
export class ResourceSourceFrame extends SourceFrameImpl {
  readonly #resource: ContentProvider;
  readonly #contentType: string;

  constructor(resource: ContentProvider | StreamingContentProvider, contentType: string, options?: SourceFrameOptions) {
    // The function uses this, which doesn't exist until super() has returned, so the base class
    // may store it but must not call it during construction.
    super(
      () => (isStreamingContentProvider(resource) ? this.#follow(resource) : resource.requestContentData()),
      options,
    );
    this.#resource = resource;
    this.#contentType = contentType;
  }

  static createSearchableView(
    resource: ContentProvider | StreamingContentProvider,
    contentType: string,
  ): SearchableContainer {
    return new SearchableContainer(resource, contentType);
  }

  get resource(): ContentProvider {
    return this.#resource;
  }

  override getContentType(): string {
    return this.#contentType;
  }

  async #follow(resource: StreamingContentProvider): ReturnType<ContentProvider['requestContentData']> {
    const content = await resource.requestStreamingContent();
    // A failed request has no stream to follow; the error is merely converted below and returned
    // as the result of the load.
    if (!isError(content)) {
      // What is handed over is the content as a whole, not the new chunk, so the frame replaces
      // its text and has to keep scroll position and selection itself.
      followChunks(content, () => this.setContentDataOrError(Promise.resolve(content.content())));
    }
    return asContentDataOrError(content);
  }

  protected override populateTextAreaContextMenu(
    contextMenu: ContextMenu,
    lineNumber: number,
    columnNumber: number,
  ): void {
    super.populateTextAreaContextMenu(contextMenu, lineNumber, columnNumber);
    contextMenu.appendApplicableItems(this.#resource);
  }
}

/** A resource as text with a find bar and a toolbar. */
export class SearchableContainer extends VBox {
  readonly sourceFrame: ResourceSourceFrame;

  constructor(resource: ContentProvider | StreamingContentProvider, contentType: string) {
    super(true);
    this.registerRequiredCSS(styles);
    // The simplified type serves both the frame and the lookup of formattable types. That is how
    // application/vnd.api+json can be offered pretty printing without being listed under that
    // name.
    const simpleType = ResourceType.simplifyContentType(contentType);
    this.sourceFrame = new ResourceSourceFrame(resource, simpleType);
    this.sourceFrame.setCanPrettyPrint(FORMATTABLE_MEDIA_TYPES.includes(simpleType), true);

    const searchableView = new SearchableView(this.sourceFrame, this.sourceFrame);
    searchableView.element.classList.add('searchable-view');
    searchableView.setPlaceholder(i18nString(UIStrings.find));
    this.sourceFrame.show(searchableView.element);
    this.sourceFrame.setSearchableView(searchableView);
    searchableView.show(this.contentElement);

    const toolbar = new Toolbar();
    toolbar.className = 'toolbar';
    this.contentElement.append(toolbar);
    // The items come later than the constructor's end. The toolbar is already in the document by
    // then, so the layout order doesn't depend on when they arrive.
    void this.sourceFrame.toolbarItems().then(items => {
      for (const item of items) {
        toolbar.appendToolbarItem(item);
      }
    });
  }

  /** Also marks the line. */
  revealPosition(position: RevealPosition): void {
    this.sourceFrame.revealPosition(position, true);
  }
}
