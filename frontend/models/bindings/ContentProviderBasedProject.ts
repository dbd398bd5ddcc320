/*
 * Provides a workspace project that gets the content of its files from content providers and
 * doesn't let users edit, create or rename them. Adding a file records its provider, MIME type and
 * metadata in a weak map, and requests for content, metadata and searches go through that record.
 * A file must therefore be added through this class before it is asked for anything. Searches over
 * many files run side by side and report their progress file by file.
 */
import type {Progress} from '#core/common/async/Progress.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {mergeOrdered} from '#core/platform/ArrayUtilities.ts';
import type {ContentDataOrError} from '#models/text_utils/ContentData.ts';
import {type ContentProvider, SearchMatch} from '#models/text_utils/ContentProvider.ts';
import {ProjectStore, type RenameCallback} from '#models/workspace/Project.ts';
import type {SearchConfig} from '#models/workspace/SearchConfig.ts';
import type {UISourceCode, UISourceCodeMetadata} from '#models/workspace/UISourceCode.ts';
import type {ProjectType, WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

const UIStrings = {
  unknownErrorLoadingFile: 'Unknown error loading file',
} as const;
const str_ = i18n.registerUIStrings('models/bindings/ContentProviderBasedProject', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface FileInfo {
  mimeType: string;
  metadata: UISourceCodeMetadata | null;
  contentProvider: ContentProvider;
}

/** A read-only project whose files each have a content provider. It is added to the workspace immediately. */
export class ContentProviderBasedProject extends ProjectStore {
  readonly #isServiceProject: boolean;
  /**
   * Entries aren't deleted when a file leaves the project, so whoever still holds the file can go
   * on reading its content.
   */
  readonly #fileInfos = new WeakMap<UISourceCode, FileInfo>();

  constructor(workspace: WorkspaceImpl, id: string, type: ProjectType, displayName: string, isServiceProject: boolean) {
    super(workspace, id, type, displayName);
    this.#isServiceProject = isServiceProject;
    // This comes after the field is set, so that code notified by the workspace sees the right
    // value. Fields of a subclass are not yet initialized at this point.
    workspace.addProject(this);
  }

  addContentProvider(url: string, contentProvider: ContentProvider, mimeType: string): UISourceCode {
    const uiSourceCode = this.createUISourceCode(url, contentProvider.contentType());
    this.addUISourceCodeWithProvider(uiSourceCode, contentProvider, null, mimeType);
    return uiSourceCode;
  }

  /** If the project already has a file with that URL, the old file is kept. */
  addUISourceCodeWithProvider(
    uiSourceCode: UISourceCode,
    contentProvider: ContentProvider,
    metadata: UISourceCodeMetadata | null,
    mimeType: string,
  ): void {
    // Recorded before the file is added, because code that is told of the new file may ask for its
    // content at once. The record is made even if the project then keeps another file with the
    // same URL.
    this.#fileInfos.set(uiSourceCode, {mimeType, metadata, contentProvider});
    this.addUISourceCode(uiSourceCode);
  }

  /** Removes all files. The project itself stays in the workspace. */
  reset(): void {
    this.removeProject();
    // Adding the same project object again is what sets this apart from dispose.
    this.workspace().addProject(this);
  }

  dispose(): void {
    this.removeProject();
  }

  /**
   * Throws for a file that was never added here. Methods that aren't async pass this on as an
   * exception, while requestMetadata returns a rejected promise.
   */
  #infoOf(uiSourceCode: UISourceCode): FileInfo {
    const info = this.#fileInfos.get(uiSourceCode);
    if (!info) {
      throw new Error(`${uiSourceCode.url()} is not a file of the project ${this.id()}`);
    }
    return info;
  }

  isServiceProject(): boolean {
    return this.#isServiceProject;
  }

  async requestFileContent(uiSourceCode: UISourceCode): Promise<ContentDataOrError> {
    try {
      // The await is needed: without it a rejection of the provider would pass by the catch block.
      // As the lookup is inside the block too, an unknown file also ends as an error result.
      return await this.#infoOf(uiSourceCode).contentProvider.requestContentData();
    } catch (failure) {
      // An Error gives its message and other values their string form. A rejection with undefined
      // leaves no text, so the general message is used.
      const text = failure instanceof Error ? failure.message : String(failure ?? '');
      return {error: text || i18nString(UIStrings.unknownErrorLoadingFile)};
    }
  }

  async requestMetadata(uiSourceCode: UISourceCode): Promise<UISourceCodeMetadata | null> {
    return this.#infoOf(uiSourceCode).metadata;
  }

  mimeType(uiSourceCode: UISourceCode): string {
    return this.#infoOf(uiSourceCode).mimeType;
  }

  fullDisplayName(uiSourceCode: UISourceCode): string {
    if (new ParsedURL(uiSourceCode.url()).isNodeBuiltin()) {
      return uiSourceCode.url();
    }
    let folder = uiSourceCode.parentURL().replace(/^(?:https?|file):\/\//, '');
    try {
      // For display, a folder a%20b becomes "a b". An escaped slash stays escaped with decodeURI,
      // so it can't be mistaken for a folder boundary.
      folder = decodeURI(folder);
    } catch {
      // An invalid escape is shown unchanged.
    }
    return `${folder}/${uiSourceCode.displayName(true)}`;
  }

  searchInFileContent(
    uiSourceCode: UISourceCode,
    query: string,
    caseSensitive: boolean,
    isRegex: boolean,
  ): Promise<SearchMatch[]> {
    return this.#infoOf(uiSourceCode).contentProvider.searchInContent(query, caseSensitive, isRegex);
  }

  async findFilesMatchingSearchRequest(
    searchConfig: SearchConfig,
    uiSourceCodes: UISourceCode[],
    progress: Progress,
  ): Promise<Map<UISourceCode, SearchMatch[] | null>> {
    // Files without a match are left out instead of being entered with null. The order of the
    // entries follows the order in which the searches finish.
    const result = new Map<UISourceCode, SearchMatch[]>();
    progress.setTotalWork(uiSourceCodes.length);
    await Promise.all(
      uiSourceCodes.map(async uiSourceCode => {
        const matches = await this.#matchAllQueries(uiSourceCode, searchConfig);
        if (matches) {
          result.set(uiSourceCode, matches);
        }
        progress.incrementWorked(1);
      }),
    );
    progress.done();
    return result;
  }

  /** Null if any of the queries has no match. */
  async #matchAllQueries(uiSourceCode: UISourceCode, config: SearchConfig): Promise<SearchMatch[] | null> {
    let allMatches: SearchMatch[] = [];
    // The queries run one after another, so the first one without a match spares the rest. With no
    // queries the result is an empty list, not null, and the file counts as found.
    for (const query of config.queries()) {
      const matches = await this.searchInFileContent(uiSourceCode, query, !config.ignoreCase(), config.isRegex());
      if (!matches.length) {
        return null;
      }
      // Merging keeps the matches of all queries in a single ordered list, instead of one block
      // for each query.
      allMatches = mergeOrdered(allMatches, matches, SearchMatch.comparator);
    }
    return allMatches;
  }

  override indexContent(progress: Progress): void {
    // There is nothing to index. The end is reported in a microtask, after the caller's current
    // code has run.
    queueMicrotask(() => progress.done());
  }

  canSetFileContent(): boolean {
    return false;
  }

  /**
   * Does nothing and resolves normally, so callers must ask canSetFileContent to learn that
   * nothing is saved.
   */
  async setFileContent(_uiSourceCode: UISourceCode, _content: string, _isBase64: boolean): Promise<void> {}

  canRename(): boolean {
    return false;
  }

  override rename(uiSourceCode: UISourceCode, newName: string, callback: RenameCallback): void {
    this.performRename(uiSourceCode.url(), newName, (success, name) => {
      // The file gets its new name before the callback runs. If success is reported without a
      // name, the file keeps its old one, but the callback is still called.
      if (success && name) {
        this.renameUISourceCode(uiSourceCode, name);
      }
      callback(success, name);
    });
  }

  /** Overridden by subclasses that support renaming. */
  protected performRename(_url: string, _newName: string, done: (success: boolean, newName?: string) => void): void {
    // Calls back synchronously, so by default the callback of rename has run with false before
    // rename returns.
    done(false);
  }

  canExcludeFolder(_path: string): boolean {
    return false;
  }

  canCreateFile(): boolean {
    return false;
  }

  async createFile(_path: string, _name: string | null, _content: string): Promise<UISourceCode | null> {
    return null;
  }
}
