import {ResourceType, resourceTypes} from '#core/common/ResourceType.ts';
import {Throttler} from '#core/common/Throttler.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import type {NameValue} from '#core/sdk/network/NetworkRequest.ts';
import type {InterceptedRequest} from '#core/sdk/network/RequestInterception.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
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

export interface OverridesFolder {
  active(): boolean;
  project(): FileSystem | null;
  rawPathFromUrl(url: string): string;
  fileUrlFromNetworkUrl(url: string): string;
}

/** Has the targets pause the responses that the overrides folder has something for, and answers them. */
export class OverrideInterceptor {
  readonly #folder: OverridesFolder;
  readonly #throttler = new Throttler(50);
  readonly #originalContents = new WeakMap<UISourceCode, Promise<string | null>>();
  #rulesByFolder = new Map<string, CompiledHeaderOverride[]>();
  #hasPatterns = false;

  constructor(folder: OverridesFolder) {
    this.#folder = folder;
  }

  /** The text that the server last sent in place of the stored file. */
  originalContent(storedFile: UISourceCode): Promise<string | null> | null {
    return this.#originalContents.get(storedFile) ?? null;
  }

  forgetOriginalContent(storedFile: UISourceCode): void {
    this.#originalContents.delete(storedFile);
  }

  /** Settles when the targets know the new patterns. */
  updateInterceptionPatterns(): Promise<void> {
    return this.#throttler.schedule(() => this.#update());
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
    // To a target, the empty pattern means every request.
    patterns.delete('');
    this.#rulesByFolder = rulesByFolder;
    // Setting patterns, even none, switches the browser's cache off.
    if (patterns.size || this.#hasPatterns) {
      this.#hasPatterns = patterns.size > 0;
      await MultitargetNetworkManager.instance().setInterceptionHandlerForPatterns(
        [...patterns].map(urlPattern => ({urlPattern, requestStage: 'Response'})),
        this.interceptionHandler,
      );
    }
  }

  /** The response's headers after all rules that match; deeper folders and later rules win. */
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

  /** A response that this does not answer goes on unchanged. */
  readonly interceptionHandler = async (intercepted: InterceptedRequest): Promise<void> => {
    const project = this.#folder.project();
    if (!this.#folder.active() || !project || intercepted.request.method === 'OPTIONS') {
      return;
    }
    const storedFile = project.uiSourceCodeForURL(this.#folder.fileUrlFromNetworkUrl(intercepted.request.url));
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
        await intercepted.continueRequestWithContent(new Blob([blob], {type}), false, headers, true);
      }
    } else if (headers.length && intercepted.isRedirect()) {
      await intercepted.continueRequestWithContent(new Blob([], {type}), true, headers, false);
    } else if (headers.length) {
      const body = await intercepted.responseBody();
      if (!ContentData.isError(body)) {
        // The bytes go back as they came: decoding a text would change any charset but UTF-8.
        const encoded = body.createdFromBase64;
        const blob = new Blob([encoded ? body.base64 : body.text], {type});
        await intercepted.continueRequestWithContent(blob, encoded, headers, false);
      }
    }
  };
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
