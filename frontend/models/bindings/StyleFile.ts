import {type Scheduling, Throttler} from '#core/common/async/Throttler.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import type {CSSModel} from '#core/sdk/ids.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {ContentProvider} from '#models/text_utils/ContentProvider.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';
import {DelegatingContentProvider} from './DelegatingContentProvider.ts';
import {NetworkProject} from './NetworkProject.ts';
import {metadataForURL} from './ResourceUtils.ts';

/**
 * The file for all style sheets with the same URL. It starts with their original text. Edits of the file replace the
 * text of every sheet, and an edit of one sheet changes the file and the other sheets.
 */
export class StyleFile extends DelegatingContentProvider {
  /** While the user types, the sheets are updated at most once in this many milliseconds. */
  static readonly updateTimeout = 200;

  /** Never empty while the file exists. */
  readonly headers: Set<CSSStyleSheetHeader>;
  readonly uiSourceCode: UISourceCode;
  readonly #cssModel: CSSModel;
  readonly #project: ContentProviderBasedProject;
  readonly #throttler = new Throttler(StyleFile.updateTimeout);
  readonly #listeners: EventDescriptor[];
  // Set while the file or the sheets are being updated, so that the change isn't copied back.
  #isWritingWorkingCopy = false;
  #isWritingHeaders = false;
  #isTerminated = false;
  /** False while the sheets still have the text that the page has loaded. */
  #isEdited = false;

  constructor(cssModel: CSSModel, project: ContentProviderBasedProject, header: CSSStyleSheetHeader) {
    super();
    this.#cssModel = cssModel;
    this.#project = project;
    this.headers = new Set([header]);
    this.uiSourceCode = project.createUISourceCode(header.resourceURL(), header.contentType());
    this.#listeners = [
      this.uiSourceCode.addEventListener('WorkingCopyChanged', () => this.#fileChanged(false, 'Default')),
      this.uiSourceCode.addEventListener('WorkingCopyCommitted', () => this.#fileChanged(true, 'AsSoonAsPossible')),
    ];
  }

  protected get source(): ContentProvider {
    const [header] = this.headers;
    return header.originalContentProvider();
  }

  /** Adds the file to its project. */
  publish(): void {
    const [{frameId}] = this.headers;
    const metadata = metadataForURL(this.#cssModel.target(), frameId, this.uiSourceCode.url());
    NetworkProject.setInitialFrameAttribution(this.uiSourceCode, frameId);
    this.#project.addUISourceCodeWithProvider(this.uiSourceCode, this, metadata, 'text/css');
  }

  addHeader(header: CSSStyleSheetHeader): void {
    this.headers.add(header);
    NetworkProject.addFrameAttribution(this.uiSourceCode, header.frameId);
  }

  removeHeader(header: CSSStyleSheetHeader): void {
    this.headers.delete(header);
    NetworkProject.removeFrameAttribution(this.uiSourceCode, header.frameId);
  }

  addSourceMap(sourceURL: string, sourceMapURL: string): void {
    const sourceMapManager = this.#cssModel.sourceMapManager();
    for (const header of this.headers) {
      sourceMapManager.detachSourceMap(header);
      sourceMapManager.attachSourceMap(header, sourceURL, sourceMapURL);
    }
  }

  styleSheetChanged(header: CSSStyleSheetHeader): void {
    if (!this.#isWritingHeaders && this.headers.has(header)) {
      void this.#throttler.schedule(() => this.#mirror(header, true));
    }
  }

  #fileChanged(isMajor: boolean, mode: Scheduling): void {
    if (!this.#isWritingWorkingCopy) {
      void this.#throttler.schedule(() => this.#mirror(null, isMajor), mode);
    }
  }

  /**
   * Copies the text from the given sheet to the file and the other sheets. Without a sheet, copies it from the file to
   * all sheets.
   */
  async #mirror(from: CSSStyleSheetHeader | null, isMajor: boolean): Promise<void> {
    const file = this.uiSourceCode;
    if (this.#isTerminated) {
      return;
    }
    // An empty text is valid. The copy is skipped only if the text can't be read.
    const text =
      !from && file.isDirty()
        ? file.workingCopy()
        : ContentData.textOr(await (from ?? file).requestContentData(), null);
    // An override is committed with the text that the page has just loaded. Writing it again would make the page load its
    // imports and announce the sheet anew, for which there would be a new file, and so on for ever.
    const isLoaded = !from && !this.#isEdited && text === ContentData.textOr(await this.requestContentData(), null);
    if (text === null || isLoaded || this.#isTerminated) {
      return;
    }
    this.#isEdited = true;
    if (from && !(file.contentLoaded() && file.workingCopy() === text)) {
      this.#isWritingWorkingCopy = true;
      file.setWorkingCopy(text);
      this.#isWritingWorkingCopy = false;
    }
    this.#isWritingHeaders = true;
    try {
      const others = [...this.headers].filter(header => header !== from);
      await Promise.all(others.map(({id}) => this.#cssModel.setStyleSheetText(id, text, isMajor)));
    } finally {
      this.#isWritingHeaders = false;
    }
  }

  dispose(): void {
    if (!this.#isTerminated) {
      this.#isTerminated = true;
      removeEventListeners(this.#listeners);
      this.#project.removeUISourceCode(this.uiSourceCode.url());
    }
  }
}
