/*
 * Describes one style sheet and provides its text to the rest of the program. Its fields are
 * mostly copied from the payload, and positions within the sheet become positions in the resource
 * by adding the sheet's start. Requests for text, current or original, pass through one check for
 * misread characters, which compares against the original text and whose promise is kept and
 * shared. The CSSModel supplies the texts themselves, and a text that can't be had turns into a
 * localized error.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {type ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {findMisreadCharacters} from '#core/sdk/page/findMisreadCharacters.ts';
import type {CorrectedText, MisreadCharacters} from '#core/sdk/page/MisreadCharacters.ts';
import type {PageResourceLoadInitiator} from '#core/sdk/page/PageResourceLoader.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {ContentProvider, DeferredContent, SearchMatch} from '#models/text_utils/ContentProvider.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {performSearchInContentData} from '#models/text_utils/TextUtils.ts';
import type {CSSModel} from './CSSModel.ts';

const UIStrings = {
  couldNotFindTheOriginalStyle: 'Could not find the original style sheet.',
  thereWasAnErrorRetrievingThe: 'There was an error retrieving the source styles.',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/css/CSSStyleSheetHeader', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

function contentOrError(text: string | null, error: string): ContentDataOrError {
  // Only null counts as a failure. An empty sheet is valid content and must not be reported as an
  // error.
  return text === null ? {error: i18nString(error)} : new ContentData(text, false, 'text/css');
}

/**
 * One style sheet of a frame. Start and end are its position in the resource, which for an inline sheet is the
 * document.
 */
export class CSSStyleSheetHeader implements ContentProvider {
  readonly #cssModel: CSSModel;
  readonly id: Protocol.DOM.StyleSheetId;
  readonly frameId: Protocol.Page.FrameId;
  readonly sourceURL: UrlString;
  /** Whether the address comes from a sourceURL comment. */
  readonly hasSourceURL: boolean;
  readonly origin: Protocol.CSS.StyleSheetOrigin;
  readonly title: string;
  readonly disabled: boolean;
  readonly isInline: boolean;
  readonly isMutable: boolean;
  readonly isConstructed: boolean;
  readonly startLine: number;
  readonly startColumn: number;
  readonly endLine: number;
  readonly endColumn: number;
  readonly contentLength: number;
  readonly ownerNode: DeferredDOMNode | undefined;
  readonly loadingFailed: boolean;
  sourceMapURL: string | undefined;
  #originalContentProvider?: ContentProvider;
  #misread?: Promise<MisreadCharacters | null>;
  /** Whether the browser has misread characters of the sheet. False until its text has been read. */
  isMisread = false;

  constructor(cssModel: CSSModel, payload: Protocol.CSS.CSSStyleSheetHeader) {
    this.#cssModel = cssModel;
    this.id = payload.styleSheetId;
    this.sourceURL = payload.sourceURL as UrlString;
    this.hasSourceURL = Boolean(payload.hasSourceURL);
    this.frameId = payload.frameId;
    this.origin = payload.origin;
    this.title = payload.title;
    this.disabled = payload.disabled;
    this.isInline = payload.isInline;
    this.isMutable = payload.isMutable;
    this.isConstructed = payload.isConstructed;
    this.startLine = payload.startLine;
    this.startColumn = payload.startColumn;
    this.endLine = payload.endLine;
    this.endColumn = payload.endColumn;
    this.sourceMapURL = payload.sourceMapURL;
    this.contentLength = payload.length;
    this.ownerNode = payload.ownerNode ? new DeferredDOMNode(cssModel.target(), payload.ownerNode) : undefined;
    this.loadingFailed = Boolean(payload.loadingFailed);
  }

  cssModel(): CSSModel {
    return this.#cssModel;
  }

  setSourceMapURL(sourceMapURL?: string): void {
    this.sourceMapURL = sourceMapURL;
  }

  isViaInspector(): boolean {
    return this.origin === 'inspector';
  }

  isAnonymousInlineStyleSheet(): boolean {
    // A sheet with no address of its own still isn't anonymous if it has a source map. Sheets made
    // by the inspector always have an address, so they never count.
    return !this.resourceURL() && !this.#cssModel.sourceMapManager().sourceMapForClient(this);
  }

  /** Whether the sheet was created by a script rather than imported as a module. */
  isConstructedByNew(): boolean {
    return this.isConstructed && !this.sourceURL;
  }

  resourceURL(): UrlString {
    // Inspector sheets get a made-up address that ends in their id, which keeps several of them
    // apart.
    return this.isViaInspector() ? this.viaInspectorResourceURL() : this.sourceURL;
  }

  viaInspectorResourceURL(): UrlString {
    return `inspector:///inspector-stylesheet#${this.id}` as UrlString;
  }

  /** The host and folder of the sheet's frame, with a slash at the end. */
  getFrameURLPath(): string {
    const frame = this.#cssModel.target().model(ResourceTreeModel)?.frameForId(this.frameId);
    if (!frame) {
      return '';
    }
    const {host, folderPathComponents} = new ParsedURL(frame.url);
    // The pattern also matches a slash that is already there, so the result ends in exactly one:
    // both a.test/css and a.test/css/ become a.test/css/.
    return `${host}${folderPathComponents}`.replace(/\/?$/, '/');
  }

  lineNumberInSource(lineNumber: number): number {
    return this.startLine + lineNumber;
  }

  columnNumberInSource(lineNumber: number, columnNumber: number): number {
    return (lineNumber ? 0 : this.startColumn) + columnNumber;
  }

  /** Both ends are inclusive. */
  containsLocation(lineNumber: number, columnNumber: number): boolean {
    // The header itself can be read as a range because its four position fields have the names
    // that a range uses.
    return TextRange.fromObject(this).compareToPosition(lineNumber, columnNumber) === 0;
  }

  contentURL(): UrlString {
    return this.resourceURL();
  }

  contentType(): ResourceType {
    return resourceTypes.Stylesheet;
  }

  /** Provides the text from before all edits. */
  originalContentProvider(): ContentProvider {
    this.#originalContentProvider ??= new StaticContentProvider(this.contentURL(), this.contentType(), async () => {
      const text = await this.#cssModel.originalStyleSheetText(this);
      // Null and empty texts skip the correction and reach contentOrError as they are, so null
      // becomes an error and an empty text stays content.
      return contentOrError(text && (await this.correctCharacters(text)), UIStrings.couldNotFindTheOriginalStyle);
    });
    return this.#originalContentProvider;
  }

  async requestContentData(): Promise<ContentDataOrError> {
    // The plain text is requested only if there is no corrected one, which is the case when
    // nothing was misread or the text came back empty or null.
    const text = (await this.correctedText())?.text ?? (await this.#cssModel.getStyleSheetText(this.id));
    return contentOrError(text, UIStrings.thereWasAnErrorRetrievingThe);
  }

  #findMisread(): Promise<MisreadCharacters | null> {
    // The promise is stored rather than its result, so callers that arrive during the check wait
    // for the same one. It is never reset, so later edits don't repeat the check.
    this.#misread ??= (async () => {
      const frame = this.#cssModel.target().model(ResourceTreeModel)?.frameForId(this.frameId) ?? null;
      // An inline sheet is never checked, and its result is null. For other sheets the original
      // text is used, because edits would differ from what the browser first loaded.
      const original = this.isInline ? null : await this.#cssModel.originalStyleSheetText(this);
      const misread = original ? await findMisreadCharacters(original, frame, this.sourceURL) : null;
      this.isMisread = misread !== null;
      return misread;
    })();
    return this.#misread;
  }

  /**
   * The current text, if the browser has misread the sheet; else null. The model's own texts keep the misread characters,
   * because the browser's positions count them.
   */
  async correctedText(): Promise<CorrectedText | null> {
    const misread = await this.#findMisread();
    // Waits for the check first, so that a sheet without misread characters costs no request for
    // its text here.
    const text = misread && (await this.#cssModel.getStyleSheetText(this.id));
    return text ? misread.correct(text) : null;
  }

  /** Corrects a part of the model's texts. */
  async correctCharacters(text: string): Promise<string> {
    // Returns the text unchanged if nothing was misread. The first call may have to wait for the
    // check to load the original sheet.
    return (await this.#findMisread())?.correct(text).text ?? text;
  }

  async requestContent(): Promise<DeferredContent> {
    return ContentData.asDeferredContent(await this.requestContentData());
  }

  async searchInContent(query: string, caseSensitive: boolean, isRegex: boolean): Promise<SearchMatch[]> {
    return performSearchInContentData(await this.requestContentData(), query, caseSensitive, isRegex);
  }

  createPageResourceLoadInitiator(): PageResourceLoadInitiator {
    const initiatorUrl = (this.hasSourceURL ? '' : this.sourceURL) as UrlString;
    return {target: this.#cssModel.target(), frameId: this.frameId, initiatorUrl};
  }
}
