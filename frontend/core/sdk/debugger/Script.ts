import {Mutex} from '#core/common/async/Mutex.ts';
import {decode} from '#core/common/resources/Base64.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {type ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {type DebuggerModel, ResourceTreeModel} from '#core/sdk/ids.ts';
import type {PageResourceLoadInitiator} from '#core/sdk/page/PageResourceLoader.ts';
import type {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {SourceMap} from '#core/sdk/source_maps/SourceMap.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {ContentProvider, DeferredContent, SearchMatch} from '#models/text_utils/ContentProvider.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
import {performSearchInSearchMatches} from '#models/text_utils/TextUtils.ts';
import {WasmDisassembly} from '#models/text_utils/WasmDisassembly.ts';
import {disassembleWasm} from './disassembleWasm.ts';
import {isInspectorScript} from './inspectorScripts.ts';
import {Location} from './Location.ts';
import {selectSymbolSource} from './selectSymbolSource.ts';

const UIStrings = {
  scriptRemovedOrDeleted: 'Script removed or deleted.',
  unableToFetchScriptSource: 'Unable to fetch script source.',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/debugger/Script', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Equal scripts that are longer than this share their content. */
const LARGEST_UNSHARED_LENGTH = 65535;
/** JavaScript strings can't be much longer than this. */
const MAX_DISASSEMBLY_LENGTH = 999_999_989;
/**
 * Browsers may split messages of more than 64 KB into several frames, and Node closes the connection at such a message. An
 * even number, because each range has two positions.
 */
const MAX_POSITIONS_FOR_NODE = 1000;

export interface Position {
  lineNumber: number;
  columnNumber: number;
}

export type EditResult =
  | {changed: false; status: 'Ok'; exceptionDetails?: undefined}
  | {
      changed: true;
      status: Protocol.Debugger.SetScriptSourceResponseStatus;
      exceptionDetails?: Protocol.Runtime.ExceptionDetails;
    };

/** Contents that are still in use. An app may run the same large library in many contexts. */
const sharedContents = new Map<string, WeakRef<Promise<ContentDataOrError>>>();
const droppedContents = new FinalizationRegistry<string>(key => {
  if (!sharedContents.get(key)?.deref()) {
    sharedContents.delete(key);
  }
});

/** A script, or a WebAssembly module, that the backend has parsed. */
export class Script implements ContentProvider {
  /** The last line of a script that names itself in a sourceURL comment. */
  static readonly sourceURLRegex = /^[\t ]*\/\/[@#] sourceURL=[\t ]*[^\s'"]*[\t ]*$/;

  readonly debuggerModel: DebuggerModel;
  readonly scriptId: string;
  /** Empty for an anonymous script. */
  readonly sourceURL: UrlString;
  readonly lineOffset: number;
  readonly columnOffset: number;
  readonly endLine: number;
  /** This is a column of the script even if the script is inline. */
  readonly endColumn: number;
  readonly executionContextId: number;
  /** Whether the global scope in which it ran has been destroyed. */
  contextHasGone = false;
  readonly hash: string;
  sourceMapURL?: UrlString;
  /** Whether the URL comes from a comment in the script. */
  readonly hasSourceURL: boolean;
  readonly contentLength: number;
  readonly isModule: boolean | null;
  /** Whether it was already there when the inspector connected. */
  readonly wasFound: boolean;
  readonly originStackTrace: Protocol.Runtime.StackTrace | null;
  debugSymbols: Protocol.Debugger.DebugSymbols | null;
  readonly #isContentScript: boolean;
  readonly #isLiveEdit: boolean;
  readonly #codeOffset: number | null;
  readonly #language: Protocol.Debugger.ScriptLanguage | null;
  readonly #embedderName: UrlString | null;
  readonly #edits = new Mutex();
  #content: Promise<ContentDataOrError> | null = null;
  #frameId?: string;

  constructor(
    debuggerModel: DebuggerModel,
    event: Protocol.Debugger.ScriptParsedEvent | Protocol.Debugger.ScriptFailedToParseEvent,
  ) {
    this.debuggerModel = debuggerModel;
    this.scriptId = event.scriptId;
    this.sourceURL = event.url as UrlString;
    this.lineOffset = event.startLine;
    this.columnOffset = event.startColumn;
    this.endLine = event.endLine;
    this.endColumn = event.endColumn;
    this.executionContextId = event.executionContextId;
    this.hash = event.hash;
    // Node has no extensions. Test runners such as Jest run the user's own files in further contexts.
    this.#isContentScript =
      event.executionContextAuxData?.isDefault === false && debuggerModel.target().type() !== Type.NODE;
    this.#isLiveEdit = 'isLiveEdit' in event && Boolean(event.isLiveEdit);
    this.sourceMapURL = event.sourceMapURL as UrlString | undefined;
    this.hasSourceURL = Boolean(event.hasSourceURL);
    this.contentLength = event.length || 0;
    this.isModule = event.isModule || null;
    this.wasFound = !debuggerModel.isReadyToPause();
    this.originStackTrace = event.stackTrace ?? null;
    this.#codeOffset = event.codeOffset || null;
    this.#language = event.scriptLanguage ?? null;
    this.debugSymbols = selectSymbolSource('debugSymbols' in event ? event.debugSymbols : null);
    this.#embedderName = (event.embedderName ?? null) as UrlString | null;
  }

  target(): Target {
    return this.debuggerModel.target();
  }

  isContentScript(): boolean {
    return this.#isContentScript;
  }

  isLiveEdit(): boolean {
    return this.#isLiveEdit;
  }

  /** The offset in bytes at which the code of a module begins. */
  codeOffset(): number | null {
    return this.#codeOffset;
  }

  scriptLanguage(): Protocol.Debugger.ScriptLanguage | null {
    return this.#language;
  }

  isJavaScript(): boolean {
    return this.#language === 'JavaScript';
  }

  isWasm(): boolean {
    return this.#language === 'WebAssembly';
  }

  /** The page's own name for the script's URL. */
  embedderName(): UrlString | null {
    return this.#embedderName;
  }

  executionContext(): ExecutionContext | null {
    return this.debuggerModel.runtimeModel().executionContext(this.executionContextId);
  }

  /** The frame that the script belongs to, otherwise the main frame. */
  get frameId(): string | null {
    if (this.#frameId === undefined) {
      const context = this.executionContext();
      const frameId = context ? context.frameId : this.target().model(ResourceTreeModel)?.mainFrame?.id;
      this.#frameId = frameId;
    }
    return this.#frameId ?? null;
  }

  /** Whether its frame has been removed, or shows another document. The frame may go before its context does. */
  hasOutlivedFrame(): boolean {
    const frames = this.target().model(ResourceTreeModel);
    return this.contextHasGone || Boolean(frames?.mainFrame && this.frameId && !frames.frameForId(this.frameId));
  }

  /** Whether the script isn't part of the app, but was added by the inspector. */
  get isOfInspector(): boolean {
    return this.isBreakpointCondition || isInspectorScript(this.sourceURL);
  }

  /** Whether the script only evaluates a breakpoint's condition or a logpoint. */
  get isBreakpointCondition(): boolean {
    return this.debuggerModel.isBreakpointSourceURL(this.sourceURL);
  }

  /**
   * Whether React made the script only to name a line of another program in its stack traces, such as the line of a
   * server component. It has the source map of that program, but none of its code.
   */
  get isStackFrameOfReact(): boolean {
    return /^(about|rsc):\/\/React\//.test(this.sourceURL);
  }

  sourceMap(): SourceMap | undefined {
    return this.debuggerModel.sourceMapManager().sourceMapForClient(this);
  }

  createPageResourceLoadInitiator(): PageResourceLoadInitiator {
    return {target: this.target(), frameId: this.frameId, initiatorUrl: this.#embedderName};
  }

  // ---- Content

  contentURL(): UrlString {
    return this.sourceURL;
  }

  contentType(): ResourceType {
    return resourceTypes.Script;
  }

  /** Loads the content once and returns the same result from then on. */
  requestContentData(): Promise<ContentDataOrError> {
    this.#content ??= this.#canShareContent() ? this.#sharedContent() : this.#load();
    return this.#content;
  }

  async requestContent(): Promise<DeferredContent> {
    return ContentData.asDeferredContent(await this.requestContentData());
  }

  originalContentProvider(): ContentProvider {
    return new StaticContentProvider(this.contentURL(), this.contentType(), () => this.requestContentData());
  }

  #canShareContent(): boolean {
    return Boolean(this.hash) && !this.#isLiveEdit && this.contentLength > LARGEST_UNSHARED_LENGTH;
  }

  #sharedContent(): Promise<ContentDataOrError> {
    const {contentLength, lineOffset, columnOffset, endLine, endColumn, hash} = this;
    const place = [lineOffset, columnOffset, endLine, endColumn];
    const key = [this.#language, contentLength, ...place, this.#codeOffset, hash].join(':');
    const shared = sharedContents.get(key)?.deref();
    if (shared) {
      return shared;
    }
    const content = this.#load();
    sharedContents.set(key, new WeakRef(content));
    droppedContents.register(content, key);
    void content.then(result => {
      // An error for this script doesn't mean that equal scripts can't be loaded.
      if (ContentData.isError(result) && sharedContents.get(key)?.deref() === content) {
        sharedContents.delete(key);
      }
    });
    return content;
  }

  async #load(): Promise<ContentDataOrError> {
    if (!this.scriptId) {
      return {error: i18nString(UIStrings.scriptRemovedOrDeleted)};
    }
    try {
      return await (this.isWasm() ? this.#loadWasm() : this.#loadText());
    } catch {
      return {error: i18nString(UIStrings.unableToFetchScriptSource)};
    }
  }

  async #loadText(): Promise<ContentData> {
    const response = await this.debuggerModel.agent.invoke_getScriptSource({scriptId: this.scriptId});
    throwOnError(response);
    if (response.bytecode) {
      return new ContentData(response.bytecode, true, 'application/wasm');
    }
    const text = response.scriptSource || '';
    const isSnippet = this.hasSourceURL && ParsedURL.schemeIs(this.sourceURL, 'snippet:');
    return new ContentData(isSnippet ? Script.trimSourceURLComment(text) : text, false, 'text/javascript');
  }

  async #loadWasm(): Promise<ContentData> {
    const {agent} = this.debuggerModel;
    const response = await agent.invoke_disassembleWasmModule({scriptId: this.scriptId});
    if (response.getError()) {
      return disassembleWasm((await this.#loadText()).base64);
    }
    const {streamId, functionBodyOffsets, chunk} = response;
    const chunks = [chunk];
    let length = lengthOf(chunk);
    while (streamId) {
      const next = await agent.invoke_nextWasmDisassemblyChunk({streamId});
      throwOnError(next);
      if (!next.chunk.lines.length) {
        break;
      }
      length += lengthOf(next.chunk);
      if (length >= MAX_DISASSEMBLY_LENGTH) {
        chunks.push({lines: ['<truncated>'], bytecodeOffsets: [0]});
        break;
      }
      chunks.push(next.chunk);
    }
    const functionBodies = [];
    for (let i = 0; i + 1 < functionBodyOffsets.length; i += 2) {
      functionBodies.push({start: functionBodyOffsets[i], end: functionBodyOffsets[i + 1]});
    }
    return new WasmDisassembly(
      chunks.flatMap(({lines}) => lines),
      chunks.flatMap(({bytecodeOffsets}) => bytecodeOffsets),
      functionBodies,
    );
  }

  async getWasmBytecode(): Promise<ArrayBuffer> {
    const {bytecode} = await this.debuggerModel.agent.invoke_getWasmBytecode({scriptId: this.scriptId});
    return decode(bytecode);
  }

  async searchInContent(query: string, caseSensitive: boolean, isRegex: boolean): Promise<SearchMatch[]> {
    const {scriptId} = this;
    if (!scriptId) {
      return [];
    }
    const {result = []} = await this.debuggerModel.agent.invoke_searchInContent({
      scriptId,
      query,
      caseSensitive,
      isRegex,
    });
    return performSearchInSearchMatches(result, query, caseSensitive, isRegex);
  }

  appendSourceURLCommentIfNeeded(source: string): string {
    return this.hasSourceURL ? `${source}\n //# sourceURL=${this.sourceURL}` : source;
  }

  /** Removes the last line if it is a sourceURL comment. */
  static trimSourceURLComment(source: string): string {
    let comment = source.lastIndexOf('//# sourceURL=');
    if (comment === -1) {
      comment = source.lastIndexOf('//@ sourceURL=');
    }
    const lineBreak = comment === -1 ? -1 : source.lastIndexOf('\n', comment);
    return lineBreak !== -1 && Script.sourceURLRegex.test(source.slice(lineBreak + 1))
      ? source.slice(0, lineBreak)
      : source;
  }

  /** Replaces the code while it runs. Rejects if the backend can't do this; otherwise `status` has the outcome. */
  editSource(newSource: string): Promise<EditResult> {
    // A busy backend answers late. Until then, nobody knows what the next edit would change.
    return this.#edits.run(() => this.#editSource(newSource));
  }

  async #editSource(newSource: string): Promise<EditResult> {
    const scriptSource = this.appendSourceURLCommentIfNeeded(Script.trimSourceURLComment(newSource));
    if (ContentData.textOr(await this.requestContentData(), null) === scriptSource) {
      return {changed: false, status: 'Ok'};
    }
    const response = await this.debuggerModel.agent.invoke_setScriptSource({
      scriptId: this.scriptId,
      scriptSource,
      allowTopFrameEditing: true,
    });
    const error = response.getError();
    if (error) {
      throw new Error(`Script#editSource failed for script with id ${this.scriptId}: ${error}`);
    }
    const {status, exceptionDetails} = response;
    if (status === 'Ok') {
      this.#content = Promise.resolve(new ContentData(scriptSource, false, 'text/javascript'));
    }
    this.debuggerModel.dispatchEventToListeners('ScriptSourceWasEdited', {script: this, status});
    return {changed: true, status, exceptionDetails};
  }

  // ---- Locations

  rawLocation(lineNumber: number, columnNumber: number): Location | null {
    return this.containsLocation(lineNumber, columnNumber)
      ? new Location(this.debuggerModel, this.scriptId, lineNumber, columnNumber)
      : null;
  }

  containsLocation(lineNumber: number, columnNumber: number): boolean {
    const isAfterStart =
      lineNumber > this.lineOffset || (lineNumber === this.lineOffset && columnNumber >= this.columnOffset);
    const isBeforeEnd = lineNumber < this.endLine || (lineNumber === this.endLine && columnNumber <= this.endColumn);
    return isAfterStart && isBeforeEnd;
  }

  /** Whether the script is part of a larger resource, such as an HTML page. */
  isInlineScript(): boolean {
    return !this.isWasm() && !this.isAnonymousScript() && Boolean(this.lineOffset || this.columnOffset);
  }

  isAnonymousScript(): boolean {
    return !this.sourceURL;
  }

  #hasOwnPositions(): boolean {
    return !this.hasSourceURL && this.isInlineScript();
  }

  /** Converts a position in the resource to a position in the script. */
  rawLocationToRelativeLocation<T extends {lineNumber: number; columnNumber?: number}>(rawLocation: T): T {
    const location = {...rawLocation};
    if (this.#hasOwnPositions()) {
      location.lineNumber -= this.lineOffset;
      if (location.lineNumber === 0 && location.columnNumber !== undefined) {
        location.columnNumber -= this.columnOffset;
      }
    }
    return location;
  }

  relativeLocationToRawLocation<T extends {lineNumber: number; columnNumber?: number}>(relativeLocation: T): T {
    const location = {...relativeLocation};
    if (this.#hasOwnPositions()) {
      if (location.lineNumber === 0 && location.columnNumber !== undefined) {
        location.columnNumber += this.columnOffset;
      }
      location.lineNumber += this.lineOffset;
    }
    return location;
  }

  /**
   * Each position switches between normal and skipped code, beginning with normal code. Node skips only the first of very
   * many ranges.
   */
  async setBlackboxedRanges(positions: Position[]): Promise<boolean> {
    const {agent} = this.debuggerModel;
    const accepted = this.target().type() === Type.NODE ? positions.slice(0, MAX_POSITIONS_FOR_NODE) : positions;
    const response = await agent.invoke_setBlackboxedRanges({scriptId: this.scriptId, positions: accepted});
    return !response.getError();
  }
}

function throwOnError(response: {getError(): string | undefined}): void {
  const error = response.getError();
  if (error) {
    throw new Error(error);
  }
}

function lengthOf({lines}: Protocol.Debugger.WasmDisassemblyChunk): number {
  return lines.reduce((length, line) => length + line.length + 1, 0);
}
