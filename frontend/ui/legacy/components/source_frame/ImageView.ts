/*
 * Shows an image from the data its content provider returns, and offers to copy, open or save it.
 * Showing the view, asking for its toolbar items and committing a change all lead to the same
 * update, which does nothing unless the content differs from the last one. Setting the image's
 * source then makes the browser report success or failure, and this fills the labels or puts a
 * notice in place of the image. If the provider is a workspace file, an image dropped on the view
 * replaces its content.
 */
import {decode} from '#core/common/resources/Base64.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {bytesToString} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {aspectRatio} from '#core/platform/NumberUtilities.ts';
import {base64ToSize, bytesToBase64} from '#core/platform/StringUtilities.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {type ContentProvider, contentAsDataURL} from '#models/text_utils/ContentProvider.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {downloadBlob} from '#ui/legacy/dom/downloadBlob.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {DropTarget, Type} from '#ui/legacy/overlays/DropTarget.ts';
import {type ToolbarItem, ToolbarSeparator, ToolbarText} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './imageView.css?inline';

const UIStrings = {
  image: 'Image',
  dropImageFileHere: 'Drop image file here',
  /** @example {logo.png} PH1 */
  imageFromS: 'Image from {PH1}',
  /** @example {640} PH1 @example {480} PH2 */
  dD: '{PH1} × {PH2}',
  cannotBeShown: 'This image cannot be shown',
  cannotBeDecoded: 'Its data is damaged, incomplete or in an unknown format.',
  cannotBeText: 'It was reported as text, which cannot contain its data.',
  copyImageUrl: 'Copy image URL',
  copyImageAsDataUri: 'Copy image as data URI',
  openImageInNewTab: 'Open image in new tab',
  saveImageAs: 'Save image as…',
  /** The name that a file without one is saved by. */
  download: 'download',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/source_frame/ImageView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface SaveFilePicker {
  /** Missing on pages that come from another machine over plain HTTP. */
  showSaveFilePicker?(options: {suggestedName: string}): Promise<FileSystemFileHandle>;
}

/** An image as it was received, with its size and dimensions in the toolbar. */
export class ImageView extends SimpleView {
  readonly #url: string;
  readonly #parsedURL: ParsedURL;
  readonly #contentProvider: ContentProvider;
  /**
   * Null for other providers, which then get neither the commit listener nor the drop target.
   */
  readonly #uiSourceCode: UISourceCode | null;
  readonly #sizeLabel = new ToolbarText();
  readonly #dimensionsLabel = new ToolbarText();
  readonly #aspectRatioLabel = new ToolbarText();
  readonly #mimeTypeLabel: ToolbarText;
  readonly #imagePreviewElement: HTMLImageElement;
  readonly #failureNotice = new EmptyWidget(i18nString(UIStrings.cannotBeShown), i18nString(UIStrings.cannotBeDecoded));
  /**
   * The content shown last. Updates compare against it, and saving writes it.
   */
  #cachedContent?: ContentData;

  constructor(mimeType: string, contentProvider: ContentProvider) {
    super(i18nString(UIStrings.image), false, 'image');
    this.registerRequiredCSS(styles);
    this.element.tabIndex = -1;
    this.element.classList.add('image-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('image-view')}`);
    this.#url = contentProvider.contentURL();
    this.#parsedURL = new ParsedURL(this.#url);
    this.#contentProvider = contentProvider;
    this.#mimeTypeLabel = new ToolbarText(mimeType);

    const container = this.element.createChild('div', 'image');
    this.#imagePreviewElement = container.createChild('img', 'resource-image-view');
    // One of these two events follows when the source is set, so dimensions and notice are brought
    // up to date for each new image.
    this.#imagePreviewElement.addEventListener('load', () => this.#showOutcome(true));
    this.#imagePreviewElement.addEventListener('error', () => this.#showOutcome(false));
    this.#imagePreviewElement.addEventListener('contextmenu', event => this.#onContextMenu(event));

    this.#uiSourceCode = contentProvider instanceof UISourceCode ? contentProvider : null;
    if (this.#uiSourceCode) {
      this.#uiSourceCode.addEventListener('WorkingCopyCommitted', this.#updateContentIfNeeded, this);
      new DropTarget(this.element, [Type.ImageFile, Type.URI], i18nString(UIStrings.dropImageFileHere), data =>
        this.#onDrop(data),
      );
    }
  }

  override wasShown(): void {
    super.wasShown();
    // Asks again at each showing, since the content may have changed while the view was hidden.
    void this.#updateContentIfNeeded();
  }

  override disposeView(): void {
    // Must name the same event, method and object as the registration in the constructor, or the
    // file would go on calling a disposed view.
    this.#uiSourceCode?.removeEventListener('WorkingCopyCommitted', this.#updateContentIfNeeded, this);
  }

  /** The texts about dimensions fill when the browser has read the image. */
  override async toolbarItems(): Promise<ToolbarItem[]> {
    await this.#updateContentIfNeeded();
    return [
      this.#sizeLabel,
      new ToolbarSeparator(),
      this.#dimensionsLabel,
      new ToolbarSeparator(),
      this.#aspectRatioLabel,
      new ToolbarSeparator(),
      this.#mimeTypeLabel,
    ];
  }

  async #updateContentIfNeeded(): Promise<void> {
    const content = await this.#contentProvider.requestContentData();
    // An error leaves the previous image in place. The view and its toolbar may wait for the
    // content at the same time; the first to go on fills the cache, and the second finds equal
    // content and stops here.
    if (ContentData.isError(content) || this.#cachedContent?.contentEqualTo(content)) {
      return;
    }
    this.#cachedContent = content;
    const {createdFromBase64, mimeType} = content;
    const data = createdFromBase64 ? content.base64 : content.text;
    // SVG is text by nature. Other image formats are binary, and if one arrives as text, the
    // notice names that as the reason instead of damaged data.
    const mayBeText = createdFromBase64 || mimeType.includes('svg');
    this.#failureNotice.text = i18nString(mayBeText ? UIStrings.cannotBeDecoded : UIStrings.cannotBeText);
    // Uses the received data whatever its size, because the URL may return something else today.
    const dataURL = contentAsDataURL(data, mimeType, createdFromBase64, createdFromBase64 ? null : 'utf-8', false);
    // Falls back to the address if no data URL could be made.
    this.#imagePreviewElement.src = dataURL ?? this.#url;
    this.#imagePreviewElement.alt = i18nString(UIStrings.imageFromS, {PH1: this.#url});
    // Base64 is longer than the data it stands for: four characters such as "SAr/" hold three
    // bytes.
    this.#sizeLabel.setText(bytesToString(createdFromBase64 ? base64ToSize(data) : data.length));
  }

  #showOutcome(isDecoded: boolean): void {
    const {naturalWidth, naturalHeight, parentElement} = this.#imagePreviewElement;
    // A failure empties both labels, so they can't keep the numbers of an earlier image.
    this.#dimensionsLabel.setText(isDecoded ? i18nString(UIStrings.dD, {PH1: naturalWidth, PH2: naturalHeight}) : '');
    this.#aspectRatioLabel.setText(isDecoded ? aspectRatio(naturalWidth, naturalHeight) : '');
    // Hides the element around the image, not the whole view, because the notice is shown in the
    // view itself.
    parentElement!.classList.toggle('hidden', !isDecoded);
    if (isDecoded) {
      this.#failureNotice.detach();
    } else {
      this.#failureNotice.show(this.element);
    }
  }

  #onContextMenu(event: MouseEvent): void {
    const host = InspectorFrontendHostInstance;
    // Read when the menu opens, so the item copies the image that was there then, even if an
    // update follows.
    const source = this.#imagePreviewElement.src;
    const contextMenu = new ContextMenu(event);
    const section = contextMenu.clipboardSection();
    // An image whose address is a data URL has no separate address to copy; the item below covers
    // it.
    if (!this.#parsedURL.isDataURL()) {
      section.appendItem(i18nString(UIStrings.copyImageUrl), () => void host.copyText(this.#url), {
        jslogContext: 'image-view.copy-image-url',
      });
    }
    // Missing while the image is loaded from its ordinary address, as then there is no data URI at
    // hand.
    if (source.startsWith('data:')) {
      section.appendItem(i18nString(UIStrings.copyImageAsDataUri), () => void host.copyText(source), {
        jslogContext: 'image-view.copy-image-as-data-url',
      });
    }
    section.appendItem(i18nString(UIStrings.openImageInNewTab), () => host.openInNewTab(this.#url), {
      jslogContext: 'image-view.open-in-new-tab',
    });
    section.appendItem(i18nString(UIStrings.saveImageAs), () => void this.#saveImage(), {
      jslogContext: 'image-view.save-image',
    });
    void contextMenu.show();
  }

  /**
   * Writes the data as received rather than fetching or encoding the image again. Before any
   * content has arrived it does nothing.
   */
  async #saveImage(): Promise<void> {
    const content = this.#cachedContent;
    if (!content) {
      return;
    }
    // Base64 is turned back into bytes; a Blob stores text as UTF-8.
    const data = content.createdFromBase64 ? decode(content.base64) : content.text;
    const blob = new Blob([data], {type: content.mimeType});
    const picker = window as unknown as SaveFilePicker;
    if (!picker.showSaveFilePicker) {
      downloadBlob(this.#suggestedName(), blob);
      return;
    }
    try {
      const handle = await picker.showSaveFilePicker({suggestedName: this.#suggestedName()});
      const stream = await handle.createWritable();
      await stream.write(blob);
      await stream.close();
    } catch (error) {
      // False for anything but a DOMException, so such errors match neither name and are thrown
      // again. An AbortError means that the user closed the picker, which needs no answer.
      const name = error instanceof DOMException && error.name;
      if (name === 'SecurityError') {
        // The program's window holds the page in a frame, which may not open the picker.
        downloadBlob(this.#suggestedName(), blob);
      } else if (name !== 'AbortError') {
        throw error;
      }
    }
  }

  /**
   * Uses the last part of an ordinary address. A data URL has no name, so one is put together from
   * its type: "data:image/png;base64,…" gives the translated "download" with ".png", and a type
   * other than an image gives no extension.
   */
  #suggestedName(): string {
    if (!this.#parsedURL.isDataURL()) {
      return decodeName(this.#parsedURL.displayName);
    }
    const subtype = /^data:image\/([^;,]+)/.exec(this.#url)?.[1];
    return i18nString(UIStrings.download) + (subtype ? `.${subtype}` : '');
  }

  async #onDrop({items}: DataTransfer): Promise<void> {
    // The file has to be taken before the first await, because a DataTransfer loses its items once
    // the drop event is over. Only the first item counts, and anything but a file is ignored.
    const file = items[0]?.kind === 'file' ? items[0].getAsFile() : null;
    if (!file) {
      return;
    }
    // An SVG is stored as text, any other file as Base64, and the flag tells setContent() which of
    // the two it gets.
    const isBase64 = !file.name.endsWith('.svg');
    try {
      const content = isBase64 ? bytesToBase64(new Uint8Array(await file.arrayBuffer())) : await file.text();
      this.#uiSourceCode?.setContent(content, isBase64);
    } catch (error) {
      console.error(`Can't read file: ${error}`);
    }
  }
}

/**
 * Turns "my%20logo.png" into "my logo.png". A stray percent sign, as in "100%.png", makes the
 * decoding throw, and the name is then used as it is.
 */
function decodeName(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}
