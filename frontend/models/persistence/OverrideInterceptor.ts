import {Throttler} from '#core/common/async/Throttler.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';
import {parseContentType} from '#core/platform/MimeType.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import type {NameValue} from '#core/sdk/network/NetworkRequest.ts';
import type {InterceptedRequest} from '#core/sdk/network/RequestInterception.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {FileSystem} from './FileSystem.ts';
import {FileSystemWorkspaceBinding} from './FileSystemWorkspaceBinding.ts';
import {
  type CompiledHeaderOverride,
  compileHeaderOverrides,
  HEADERS_FILENAME,
  type HeaderPatterns,
  mergeHeaders,
  parseHeaderOverrides,
} from './headerOverrides.ts';
import {
  decodeLocalPathToUrlPath,
  directoryOfIndex,
  isForbiddenStoredFile,
  patternOfStoredFile,
} from './overridePaths.ts';
import {PersistenceImpl} from './PersistenceImpl.ts';
import {ReleasedTexts} from './ReleasedTexts.ts';

export interface OverridesFolder {
  active(): boolean;
  project(): FileSystem | null;
  rawPathFromUrl(url: string): string;
  storedFileForUrl(url: string): UISourceCode | null;
}

/** In milliseconds. */
const PATIENCE = 1000;

/** Makes the targets pause responses for which there is an override, and answers them. */
export class OverrideInterceptor {
  readonly #folder: OverridesFolder;
  readonly #throttler = new Throttler(50);
  readonly #originalContents = new WeakMap<UISourceCode, Promise<string | null>>();
  readonly #releasedTexts = new ReleasedTexts();
  #rulesByFolder = new Map<string, CompiledHeaderOverride[]>();
  #hasPatterns = false;
  #updated?: Promise<void>;

  constructor(folder: OverridesFolder, workspace: WorkspaceImpl) {
    this.#folder = folder;
    if (this.#releasedTexts.size) {
      // At once, for the patterns to be there when a target connects.
      void this.#update();
    }
    workspace.addEventListener('UISourceCodeAdded', ({data}) => void this.#loadedWithoutUs(data));
    if (typeof window !== 'undefined') {
      window.addEventListener('pagehide', () => this.#keepTextsOfBreakpoints());
    }
  }

  /** The next inspector may not know the folder any more. Then the target receives the server's texts. */
  #keepTextsOfBreakpoints(): void {
    for (const storedFile of (this.#folder.active() && this.#folder.project()?.uiSourceCodes()) || []) {
      const loadedFile = PersistenceImpl.instance().network(storedFile);
      if (loadedFile?.contentLoaded()) {
        const text = BreakpointManager.instance().edits.textOfBreakpoints(loadedFile);
        this.#releasedTexts.set(ParsedURL.urlWithoutHash(loadedFile.url()), text);
      }
    }
  }

  /** While no inspector was open, the target may have received the server's text. */
  async #loadedWithoutUs(file: UISourceCode): Promise<void> {
    const url = ParsedURL.urlWithoutHash(file.url());
    const releasedText = file.project().type() === 'network' ? this.#releasedTexts.get(url) : undefined;
    if (releasedText !== undefined) {
      const content = await file.requestContentData();
      if (!ContentData.isError(content) && content.isTextContent && content.text !== releasedText) {
        await this.#receivedServerText(url, content.text);
      }
    }
  }

  async #receivedServerText(url: string, text: string): Promise<void> {
    const releasedText = this.#releasedTexts.get(url);
    if (releasedText !== undefined) {
      this.#releasedTexts.delete(url);
      void this.updateInterceptionPatterns();
      await BreakpointManager.instance().adoptText(url, releasedText, text);
    }
  }

  /** The latest original response of the server for the stored file. */
  originalContent(storedFile: UISourceCode): Promise<string | null> | null {
    return this.#originalContents.get(storedFile) ?? null;
  }

  forgetOriginalContent(storedFile: UISourceCode): void {
    this.#originalContents.delete(storedFile);
  }

  /** To be called when the override of a loaded file no longer applies. */
  async release(loadedFile: UISourceCode): Promise<void> {
    const text = await BreakpointManager.instance().textOfBreakpoints(loadedFile);
    if (text) {
      this.#releasedTexts.set(ParsedURL.urlWithoutHash(loadedFile.url()), text);
      await this.updateInterceptionPatterns();
    }
  }

  /** Settles when the targets have received the new patterns. */
  updateInterceptionPatterns(): Promise<void> {
    this.#updated = this.#throttler.schedule(() => this.#update());
    return this.#updated;
  }

  async generateHeaderPatterns(headersFile: UISourceCode): Promise<HeaderPatterns> {
    const {content} = await headersFile.requestContent();
    const rules = parseHeaderOverrides(content, headersFile.url()) ?? [];
    return compileHeaderOverrides(FileSystemWorkspaceBinding.relativePath(headersFile), rules);
  }

  async #update(): Promise<void> {
    const patterns = new Set<string>();
    const rulesByFolder = new Map<string, CompiledHeaderOverride[]>();
    const files = (this.#folder.active() && this.#folder.project()?.uiSourceCodes()) || [];
    for (const file of [...files]) {
      const components = FileSystemWorkspaceBinding.relativePath(file);
      if (isForbiddenStoredFile(components)) {
        continue;
      }
      if (file.name() === HEADERS_FILENAME) {
        const {headerPatterns, overridesWithRegex, path} = await this.generateHeaderPatterns(file);
        for (const pattern of headerPatterns) {
          patterns.add(pattern);
        }
        rulesByFolder.set(path, overridesWithRegex);
      } else {
        const pattern = patternOfStoredFile(components);
        patterns.add(pattern).add(directoryOfIndex(pattern) ?? pattern);
      }
    }
    for (const url of this.#releasedTexts.urls()) {
      patterns.add(url.replace(/[\\*?]/g, '\\$&'));
    }
    // For a target, an empty pattern matches every request.
    patterns.delete('');
    this.#rulesByFolder = rulesByFolder;
    // Setting patterns disables the browser's cache, even if the list is empty.
    if (patterns.size || this.#hasPatterns) {
      this.#hasPatterns = patterns.size > 0;
      await MultitargetNetworkManager.instance().setInterceptionHandlerForPatterns(
        [...patterns].map(urlPattern => ({urlPattern, requestStage: 'Response'})),
        this.interceptionHandler,
      );
    }
  }

  /** Applies all matching rules to the response's headers. Rules in deeper folders and later rules have priority. */
  handleHeaderInterception({request, responseHeaders = []}: InterceptedRequest): NameValue[] {
    const localPath = this.#folder.rawPathFromUrl(request.url);
    const urlPath = decodeLocalPathToUrlPath(localPath);
    let headers = responseHeaders;
    let folder = '';
    for (const component of localPath.split('/')) {
      for (const rule of this.#rulesByFolder.get(folder) ?? []) {
        if (rule.applyToRegex.test(urlPath)) {
          headers = mergeHeaders(headers, rule.headers);
        }
      }
      folder += `${component}/`;
    }
    return headers;
  }

  /** They have to be in their new places before the first statement runs. */
  async #moveBreakpoints(intercepted: InterceptedRequest, storedFile: UISourceCode | null): Promise<void> {
    const {url} = intercepted.request;
    if (storedFile) {
      this.#releasedTexts.delete(url);
      const loadedFile = PersistenceImpl.instance().network(storedFile);
      await BreakpointManager.instance().adoptSavedText(loadedFile ?? storedFile);
    } else if (this.#releasedTexts.get(url) !== undefined) {
      const body = await intercepted.responseBody();
      if (!ContentData.isError(body) && body.isTextContent) {
        await this.#receivedServerText(url, body.text);
      }
    }
  }

  /** Responses that aren't answered here continue unchanged. */
  readonly interceptionHandler = async (intercepted: InterceptedRequest): Promise<void> => {
    const {method, url} = intercepted.request;
    if (method === 'OPTIONS') {
      return;
    }
    const project = this.#folder.active() ? this.#folder.project() : null;
    const storedFile = isRedirectOfPage(intercepted) ? null : this.#folder.storedFileForUrl(url);
    if (['Script', 'Document'].includes(intercepted.resourceType)) {
      await this.#moveBreakpoints(intercepted, storedFile);
    }
    if (!project) {
      return;
    }
    // The user may reload the page right after an edit. A target that doesn't answer must not hold the response.
    await Promise.race([this.#updated, new Promise(resolve => setTimeout(resolve, PATIENCE))]);
    const headers = this.handleHeaderInterception(intercepted);
    const type = mimeTypeOf(intercepted, storedFile);

    if (storedFile) {
      const original = intercepted.responseBody();
      this.#originalContents.set(
        storedFile,
        original.then(body => (ContentData.isError(body) || !body.isTextContent ? null : body.text)),
      );
      const blob = await project.requestFileBlob(storedFile);
      if (blob) {
        const text = await textInAnotherCharset(intercepted, blob, type);
        const {encodeForPage} = text ? await import('./encodeForPage.ts') : {};
        const encoded = text && encodeForPage?.(text, intercepted.resourceType, charsetOf(headers));
        const ownHeaders =
          text && !encoded ? mergeHeaders(headers, [{name: 'content-type', value: `${type}; charset=utf-8`}]) : headers;
        await intercepted.continueRequestWithContent(new Blob([encoded || blob], {type}), false, ownHeaders, true);
      }
    } else if (headers === intercepted.responseHeaders) {
      // Nothing is overridden. Sent back, the headers would lose what isn't ASCII.
    } else if (headers.length && intercepted.isRedirect()) {
      await intercepted.continueRequestWithContent(new Blob([], {type}), true, headers, false);
    } else if (mayStream(intercepted, headers) && (await intercepted.continueResponseWithHeaders(headers))) {
      // Fulfilling the request would wait for the whole body, which may never end. And a fulfilled document no longer
      // counts as local. Without HTTPS, no permission makes up for that.
    } else if (headers.length) {
      const body = await intercepted.responseBody();
      if (!ContentData.isError(body)) {
        // The bytes are returned unchanged, because decoding the text would damage any charset except UTF-8.
        const encoded = body.createdFromBase64;
        const blob = new Blob([encoded ? body.base64 : body.text], {type});
        await intercepted.continueRequestWithContent(blob, encoded, headers, false);
      }
    }
  };
}

/**
 * A page is stored under the address that it was redirected to, while scripts and images keep the one that was requested.
 * Some pages send their forms and load the answers by themselves, and not all of them say that they expect HTML.
 */
function isRedirectOfPage(intercepted: InterceptedRequest): boolean {
  const accepts = ([name, value]: [string, unknown]) =>
    name.toLowerCase() === 'accept' && String(value).includes('text/html');
  return (
    intercepted.isRedirect() &&
    (intercepted.request.method !== 'GET' || Object.entries(intercepted.request.headers).some(accepts))
  );
}

/** What the browser has read before a response can be changed. It reads it again only if the request is fulfilled. */
const READ_EARLY = /^(content-type|set-cookie)$/i;
const READ_EARLY_OF_DOCUMENT =
  /policy|^(content-type|allow-csp-from|set-cookie|x-frame-options|origin-agent-cluster|accept-ch|critical-ch|reporting-endpoints)$/i;

function mayStream({resourceType, responseStatusCode, responseHeaders = []}: InterceptedRequest, headers: NameValue[]) {
  const isDocument = resourceType === 'Document';
  const readEarly = isDocument ? READ_EARLY_OF_DOCUMENT : READ_EARLY;
  // Sorted, because merging changes their order.
  const earlyOnes = (all: readonly NameValue[]) =>
    all
      .filter(({name}) => readEarly.test(name))
      .map(({value}) => value)
      .sort();
  return (
    (isDocument || ['EventSource', 'Fetch', 'XHR'].includes(resourceType)) &&
    responseStatusCode !== undefined &&
    earlyOnes(headers).join('\n') === earlyOnes(responseHeaders).join('\n')
  );
}

/** Texts are saved in UTF-8, whatever charset the server uses. Null if that makes no difference. */
async function textInAnotherCharset(intercepted: InterceptedRequest, blob: Blob, type: string): Promise<string | null> {
  const {charset} = intercepted.getMimeTypeAndCharset();
  // Without a charset, scripts read what they have requested as UTF-8. Everything else depends on the page.
  const isOther = charset
    ? !/^utf-?8$/i.test(charset)
    : /^(Document|Script|Stylesheet)$/.test(intercepted.resourceType);
  if (!isOther || !ResourceType.fromMimeType(type).isTextType()) {
    return null;
  }
  try {
    const text = new TextDecoder('utf-8', {fatal: true}).decode(await blob.arrayBuffer());
    return /[^\x00-\x7f]/.test(text) ? text : null;
  } catch {
    return null; // The file comes from another editor.
  }
}

function charsetOf(headers: readonly NameValue[]): string | null {
  const contentType = headers.find(({name}) => name.toLowerCase() === 'content-type');
  return contentType ? parseContentType(contentType.value).charset : null;
}

function mimeTypeOf(intercepted: InterceptedRequest, storedFile: UISourceCode | null): string {
  const {mimeType} = intercepted.getMimeTypeAndCharset();
  if (mimeType) {
    return mimeType;
  }
  const expected = resourceTypes[intercepted.resourceType] ?? resourceTypes.Other;
  const storedType = storedFile?.mimeType() ?? '';
  return ResourceType.fromMimeType(storedType) === expected ? storedType : expected.canonicalMimeType();
}
