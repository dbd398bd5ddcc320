import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {type ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {EmptyUrlString, type UrlString} from '#core/platform/RorEzuvuPath.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import {ContentData, type ContentDataOrError, EMPTY_TEXT_CONTENT_DATA} from '#models/text_utils/ContentData.ts';
import type {ContentProvider, DeferredContent, SearchMatch} from '#models/text_utils/ContentProvider.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {performSearchInContentData} from '#models/text_utils/TextUtils.ts';
import {WasmDisassembly} from '#models/text_utils/WasmDisassembly.ts';
import type {Project} from './Project.ts';
import {UILocation} from './UILocation.ts';

const UIStrings = {
  index: '(index)',
  thisFileWasChangedExternally: 'This file was changed externally. Would you like to reload it?',
} as const;
const str_ = i18n.registerUIStrings('models/workspace/UISourceCode', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_DISPLAY_NAME_LENGTH = 100;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  WorkingCopyChanged: 'WorkingCopyChanged',
  WorkingCopyCommitted: 'WorkingCopyCommitted',
  TitleChanged: 'TitleChanged',
  MessageAdded: 'MessageAdded',
  MessageRemoved: 'MessageRemoved',
  DecorationChanged: 'DecorationChanged',
  EditDisabled: 'EditDisabled',
});

export interface EventTypes {
  WorkingCopyChanged: UISourceCode;
  WorkingCopyCommitted: CommittedContent;
  TitleChanged: UISourceCode;
  MessageAdded: Message;
  MessageRemoved: Message;
  /** The type of the decoration. */
  DecorationChanged: string;
  EditDisabled: UISourceCode;
}

export interface CommittedContent {
  uiSourceCode: UISourceCode;
  content: string;
  /** Whether the content is Base64. */
  encoded: boolean;
}

/**
 * A file of a project. It has a content and a working copy, which the user edits until it is committed. If the same
 * file is in two projects, there are two objects. Compare files by identity.
 */
export class UISourceCode extends ObjectWrapper<EventTypes> implements ContentProvider {
  readonly #project: Project;
  #url: UrlString;
  readonly #origin: UrlString;
  readonly #parentURL: UrlString;
  #name: string;
  #contentType: ResourceType;

  #content: ContentDataOrError | null = null;
  #request: Promise<ContentDataOrError> | null = null;
  /** The content before the first commit, if it was loaded by then. */
  #original: ContentData | null = null;
  #hasCommits = false;
  #workingCopy: string | null = null;
  #workingCopyGetter: (() => string) | null = null;

  /** Changes outside this window that were announced since the file was read last. */
  #changesToCheck = 0;
  #check: Promise<void> | null = null;
  /** The edits were made without knowing the saved content. */
  #isSavedContentNew = false;
  #forceLoadOnCheckContent = false;

  #messages: Set<Message> | null = null;
  readonly #decorations = new Map<string, unknown>();
  #editDisabled = false;
  #isKnownThirdParty = false;
  #isUnconditionallyIgnoreListed = false;
  #containsAiChanges = false;

  constructor(project: Project, url: UrlString, contentType: ResourceType) {
    super();
    this.#project = project;
    this.#url = url;
    this.#contentType = contentType;
    const parsedURL = ParsedURL.fromString(url);
    this.#origin = parsedURL?.securityOrigin() ?? EmptyUrlString;
    this.#parentURL = parsedURL ? ParsedURL.concatenate(this.#origin, parsedURL.folderPathComponents) : EmptyUrlString;
    this.#name = parsedURL ? fileName(parsedURL, contentType) : url;
  }

  // ---- Identity

  project(): Project {
    return this.#project;
  }

  /** False once it was removed, even if another file has taken its place, as when a page loads a script again. */
  isPresent(): boolean {
    return this.#project.uiSourceCodeForURL(this.#url) === this;
  }

  url(): UrlString {
    return this.#url;
  }

  contentURL(): UrlString {
    return this.#url;
  }

  origin(): UrlString {
    return this.#origin;
  }

  parentURL(): UrlString {
    return this.#parentURL;
  }

  name(): string {
    return this.#name;
  }

  extension(): string {
    return ParsedURL.extractExtension(this.#name);
  }

  displayName(skipTrim?: boolean): string {
    const name = this.#project.readableName(this.#name) || i18nString(UIStrings.index);
    return skipTrim ? name : trimEndWithMaxLength(name, MAX_DISPLAY_NAME_LENGTH);
  }

  fullDisplayName(): string {
    return this.#project.fullDisplayName(this);
  }

  contentType(): ResourceType {
    return this.#contentType;
  }

  mimeType(): string {
    return this.#project.mimeType(this);
  }

  canonicalScriptId(): string {
    return `${this.#contentType.name()},${this.#url}`;
  }

  isFetchXHR(): boolean {
    return this.#contentType === resourceTypes.XHR || this.#contentType === resourceTypes.Fetch;
  }

  requestMetadata(): Promise<UISourceCodeMetadata | null> {
    return this.#project.requestMetadata(this);
  }

  uiLocation(lineNumber: number, columnNumber?: number): UILocation {
    return new UILocation(this, lineNumber, columnNumber);
  }

  canRename(): boolean {
    return this.#project.canRename();
  }

  /** Returns whether the file was renamed. */
  rename(newName: string): Promise<boolean> {
    return new Promise(resolve => {
      this.#project.rename(this, newName, (success, name = newName, url, contentType) => {
        if (success) {
          this.#renamed(name, url, contentType);
        }
        resolve(success);
      });
    });
  }

  #renamed(name: string, url?: string, contentType?: ResourceType): void {
    const oldURL = this.#url;
    this.#name = name;
    this.#url = (url || ParsedURL.relativePathToUrlString(name, oldURL)) as UrlString;
    this.#contentType = contentType ?? this.#contentType;
    this.dispatchEventToListeners('TitleChanged', this);
    this.#project.workspace().dispatchEventToListeners('UISourceCodeRenamed', {oldURL, uiSourceCode: this});
  }

  remove(): void {
    this.#project.deleteFile(this);
  }

  // ---- Content

  /**
   * Requests the content from the project only once. With `cachedWasmOnly`, a WebAssembly module that isn't loaded
   * returns an empty text.
   */
  async requestContentData({cachedWasmOnly = false} = {}): Promise<ContentDataOrError> {
    if (this.#request) {
      return this.#request;
    }
    if (this.#content) {
      return this.#content;
    }
    if (cachedWasmOnly && this.mimeType() === 'application/wasm') {
      return new WasmDisassembly([], [], []);
    }
    const request = this.#readFile().then(content => {
      // If a commit has replaced this request, its content is newer.
      if (this.#request === request) {
        this.#content = content;
      }
      return this.#content ?? content;
    });
    this.#request = request;
    return request;
  }

  async requestContent(options?: {cachedWasmOnly?: boolean}): Promise<DeferredContent> {
    return ContentData.asDeferredContent(await this.requestContentData(options));
  }

  async #readFile(): Promise<ContentDataOrError> {
    try {
      return await this.#project.requestFileContent(this);
    } catch (error) {
      return {error: error ? String(error) : ''};
    }
  }

  /** The loaded content: text, or Base64 for binary content. */
  content(): string {
    return (this.#content && ContentData.asDeferredContent(this.#content).content) ?? '';
  }

  /** Null if nothing is loaded. */
  savedContent(): ContentData | null {
    return this.#content && !ContentData.isError(this.#content) ? this.#content : null;
  }

  loadError(): string | null {
    return this.#content && ContentData.isError(this.#content) ? this.#content.error : null;
  }

  /** True even if loading has failed. */
  contentLoaded(): boolean {
    return this.#content !== null;
  }

  async searchInContent(query: string, caseSensitive: boolean, isRegex: boolean): Promise<SearchMatch[]> {
    return this.#content
      ? performSearchInContentData(this.#content, query, caseSensitive, isRegex)
      : this.#project.searchInFileContent(this, query, caseSensitive, isRegex);
  }

  // ---- Working copy

  isDirty(): boolean {
    return this.#workingCopy !== null || this.#workingCopyGetter !== null;
  }

  workingCopy(): string {
    return this.workingCopyContent().content ?? '';
  }

  workingCopyContent(): DeferredContent {
    return this.workingCopyContentData().asDeferedContent();
  }

  workingCopyContentData(): ContentData {
    this.removeWorkingCopyGetter();
    const committed = this.#content ? ContentData.contentDataOrEmpty(this.#content) : EMPTY_TEXT_CONTENT_DATA;
    return this.#workingCopy === null ? committed : new ContentData(this.#workingCopy, false, committed.mimeType);
  }

  setWorkingCopy(workingCopy: string): void {
    this.#workingCopy = workingCopy;
    this.#workingCopyGetter = null;
    this.#workingCopyChanged();
  }

  /** For editors. The text is requested from the editor only when it is needed. */
  setWorkingCopyGetter(getter: () => string): void {
    this.#workingCopyGetter = getter;
    this.#workingCopyChanged();
  }

  removeWorkingCopyGetter(): void {
    if (this.#workingCopyGetter) {
      this.#workingCopy = this.#workingCopyGetter();
      this.#workingCopyGetter = null;
    }
  }

  resetWorkingCopy(): void {
    this.#dropWorkingCopy();
    this.#workingCopyChanged();
  }

  #dropWorkingCopy(): void {
    this.#workingCopy = null;
    this.#workingCopyGetter = null;
    this.#containsAiChanges = false;
  }

  #workingCopyChanged(): void {
    const messages = this.#messages;
    this.#messages = null;
    for (const message of messages ?? []) {
      this.dispatchEventToListeners('MessageRemoved', message);
    }
    this.dispatchEventToListeners('WorkingCopyChanged', this);
    this.#project.workspace().dispatchEventToListeners('WorkingCopyChanged', {uiSourceCode: this});
  }

  commitWorkingCopy(): void {
    if (this.isDirty()) {
      this.setContent(this.workingCopy(), false);
    }
  }

  /** Commits a text and ignores the working copy. */
  addRevision(content: string): void {
    this.setContent(content, false);
  }

  /** Commits the content on behalf of the user. If possible, the project saves it; the project also reports errors. */
  setContent(content: string, isBase64: boolean): void {
    if (this.#project.canSetFileContent()) {
      void this.#project.setFileContent(this, content, isBase64);
    }
    this.#commit(new ContentData(content, isBase64, this.mimeType()), true);
  }

  /** False again once a commit has brought back the content from before the first one. */
  hasCommits(): boolean {
    return this.#hasCommits;
  }

  /**
   * Called by the project when a committed text was not stored: it is unsaved again. `saved` is the content that was
   * known before.
   */
  commitFailed(text: string, saved: ContentData | null): void {
    if (this.content() !== text) {
      // A later commit has replaced it.
      return;
    }
    if (saved) {
      this.#content = saved;
      this.#request = null;
    }
    if (!this.isDirty()) {
      this.setWorkingCopy(text);
    }
  }

  #commit(contentData: ContentData, isByUser: boolean): void {
    this.#isSavedContentNew = false;
    if (!this.#hasCommits) {
      this.#original = this.savedContent();
    }
    this.#hasCommits = !this.#original || !haveSameBytes(this.#original, contentData);
    this.#content = contentData;
    this.#request = null;
    this.#dropWorkingCopy();

    const encoded = contentData.createdFromBase64;
    const data = {uiSourceCode: this, content: encoded ? contentData.base64 : contentData.text, encoded};
    const workspace = this.#project.workspace();
    this.dispatchEventToListeners('WorkingCopyCommitted', data);
    workspace.dispatchEventToListeners('WorkingCopyCommitted', data);
    if (isByUser) {
      workspace.dispatchEventToListeners('WorkingCopyCommittedByUser', data);
    }
  }

  // ---- Changes from outside

  /** The next check will read the file even if nobody has loaded it yet. */
  forceLoadOnCheckContent(): void {
    this.#forceLoadOnCheckContent = true;
  }

  /**
   * Takes over what the project has stored by now. If edits would be lost, the user is asked first. Completes when that is
   * decided.
   */
  async checkContentUpdated(): Promise<void> {
    const isNeeded = this.#content || this.#request || this.#forceLoadOnCheckContent;
    if (isNeeded && this.#project.canSetFileContent()) {
      this.#changesToCheck++;
      this.#check ??= this.#takeOverChanges();
      await this.#check;
    }
  }

  /** To be called if edits were made without knowing what is saved. The user is asked whether to drop them. */
  async offerSavedContent(): Promise<void> {
    this.#isSavedContentNew = true;
    await this.checkContentUpdated();
  }

  async #takeOverChanges(): Promise<void> {
    try {
      while (this.#changesToCheck) {
        const known = this.#content;
        const changes = this.#changesToCheck;
        const updated = await this.#readFile();
        if (known === this.#content && changes === this.#changesToCheck) {
          this.#changesToCheck = 0;
          await this.#takeOver(updated);
        }
      }
    } finally {
      this.#check = null;
    }
  }

  async #takeOver(updated: ContentDataOrError): Promise<void> {
    if (ContentData.isError(updated)) {
      return;
    }
    if (!updated.createdFromBase64 && updated.text === null) {
      // The file was deleted. Its last text is kept, so that it can be saved again.
      const workingCopy = this.workingCopy();
      this.#commit(new ContentData('', false, this.mimeType()), false);
      this.setWorkingCopy(workingCopy);
      return;
    }
    const committed = this.savedContent();
    if (committed && haveSameBytes(committed, updated) && !this.#isSavedContentNew) {
      return;
    }
    if (!this.isDirty() || this.workingCopy() === decodedText(updated)) {
      this.#commit(updated, false);
      return;
    }
    if (globalThis.document && !document.hasFocus()) {
      // Behind another window, the browser would show no question and answer "no" itself.
      await new Promise(resolve => window.addEventListener('focus', resolve, {once: true}));
      this.#changesToCheck++;
      return;
    }
    this.#isSavedContentNew = false;
    await reveal(this);
    // The dialog blocks the page, so the file has to be drawn first.
    await new Promise(resolve => setTimeout(resolve, 0));
    if (window.confirm(i18nString(UIStrings.thisFileWasChangedExternally))) {
      this.#commit(updated, false);
    } else {
      // From now on, the edits are those of the new text, which the next save replaces.
      this.#content = updated;
      this.#request = null;
      this.#workingCopyChanged();
    }
  }

  // ---- Messages and decorations of the editor

  messages(): Set<Message> {
    return new Set(this.#messages);
  }

  addLineMessage(
    level: MessageLevel,
    text: string,
    lineNumber: number,
    columnNumber = 0,
    clickHandler?: () => void,
  ): Message {
    const message = new Message(level, text, clickHandler, TextRange.createFromLocation(lineNumber, columnNumber));
    this.addMessage(message);
    return message;
  }

  addMessage(message: Message): void {
    this.#messages ??= new Set();
    this.#messages.add(message);
    this.dispatchEventToListeners('MessageAdded', message);
  }

  removeMessage(message: Message): void {
    if (this.#messages?.delete(message)) {
      this.dispatchEventToListeners('MessageRemoved', message);
    }
  }

  /**
   * Information that the editor shows beside the lines, such as "coverage". Announced only if the value has changed.
   */
  setDecorationData(type: string, data: unknown): void {
    if (data !== this.#decorations.get(type)) {
      this.#decorations.set(type, data);
      this.dispatchEventToListeners('DecorationChanged', type);
    }
  }

  getDecorationData(type: string): unknown {
    return this.#decorations.get(type);
  }

  // ---- Marks

  disableEdit(): void {
    if (!this.#editDisabled) {
      this.#editDisabled = true;
      this.dispatchEventToListeners('EditDisabled', this);
    }
  }

  editDisabled(): boolean {
    return this.#editDisabled;
  }

  /** Called if the source map says that the file isn't the developer's own. */
  markKnownThirdParty(): void {
    this.#isKnownThirdParty = true;
  }

  isKnownThirdParty(): boolean {
    return this.#isKnownThirdParty;
  }

  /** The file is ignored regardless of the user's patterns. */
  markAsUnconditionallyIgnoreListed(): void {
    this.#isUnconditionallyIgnoreListed = true;
  }

  isUnconditionallyIgnoreListed(): boolean {
    return this.#isUnconditionallyIgnoreListed;
  }

  setContainsAiChanges(containsAiChanges: boolean): void {
    this.#containsAiChanges = containsAiChanges;
  }

  containsAiChanges(): boolean {
    return this.#containsAiChanges;
  }
}

/** What a script's file at this address is called, also when it is gone. */
export function nameOfScriptFile(url: string): string | undefined {
  const parsedURL = ParsedURL.fromString(url);
  return parsedURL?.scheme.startsWith('http')
    ? fileName(parsedURL, resourceTypes.Script) || i18nString(UIStrings.index)
    : parsedURL?.displayName;
}

function fileName({lastPathComponent, queryParams}: ParsedURL, contentType: ResourceType): string {
  // A query that was added by a bundler isn't helpful. A query for a server may be the only difference between two
  // resources.
  return queryParams && !(lastPathComponent && contentType.isFromSourceMap())
    ? `${lastPathComponent}?${queryParams}`
    : ParsedURL.encodedPathToRawPathString(lastPathComponent);
}

/** Binary content stays in Base64, which never equals the text of a working copy. */
function decodedText(contentData: ContentData): string {
  return contentData.isTextContent ? contentData.text : contentData.base64;
}

function haveSameBytes(a: ContentData, b: ContentData): boolean {
  return a.isTextContent === b.isTextContent && decodedText(a) === decodedText(b);
}

export type MessageLevel = 'Error' | 'Warning' | 'Issue';

/** A message at a position in a file. The editor shows it there. */
export class Message {
  readonly #level: MessageLevel;
  readonly #text: string;
  readonly #clickHandler?: () => void;
  /** Change this only while the message isn't attached to a file. */
  range: TextRange;

  constructor(
    level: MessageLevel,
    text: string,
    clickHandler?: () => void,
    range: TextRange = TextRange.createFromLocation(0, 0),
  ) {
    this.#level = level;
    this.#text = text;
    this.#clickHandler = clickHandler;
    this.range = range;
  }

  level(): MessageLevel {
    return this.#level;
  }

  text(): string {
    return this.#text;
  }

  clickHandler(): (() => void) | undefined {
    return this.#clickHandler;
  }

  lineNumber(): number {
    return this.range.startLine;
  }

  columnNumber(): number {
    return this.range.startColumn;
  }

  isEqual(other: Message): boolean {
    return this.#text === other.#text && this.#level === other.#level && this.range.equal(other.range);
  }
}

export class UISourceCodeMetadata {
  readonly modificationTime: Date | null;
  /** In bytes. */
  readonly contentSize: number | null;

  constructor(modificationTime: Date | null, contentSize: number | null) {
    this.modificationTime = modificationTime;
    this.contentSize = contentSize;
  }
}
