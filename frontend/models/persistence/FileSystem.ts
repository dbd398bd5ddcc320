import type {Progress} from '#core/common/async/Progress.ts';
import {Console} from '#core/common/events/Console.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {SearchMatch} from '#models/text_utils/ContentProvider.ts';
import {performSearchInContentData} from '#models/text_utils/TextUtils.ts';
import {ProjectStore, type RenameCallback} from '#models/workspace/Project.ts';
import type {SearchConfig} from '#models/workspace/SearchConfig.ts';
import {type UISourceCode, UISourceCodeMetadata} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {IsolatedFileSystemManager} from './IsolatedFileSystemManager.ts';
import {readableNameOf, storedNameOf} from './overridePaths.ts';
import type {PlatformFileSystem} from './PlatformFileSystem.ts';

const UIStrings = {
  sCouldNotBeSaved: '{PH1} could not be saved.',
} as const;
const str_ = i18n.registerUIStrings('models/persistence/FileSystem', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const FILES_PER_TURN = 1000;
const PAUSE_BETWEEN_TURNS = 100;

/** A folder as a project. The constructor adds it to the workspace. */
export class FileSystem extends ProjectStore {
  /** A file's URL consists of this and the file's encoded path. */
  readonly fileSystemBaseURL: UrlString;
  readonly #fileSystem: PlatformFileSystem;
  readonly #manager: IsolatedFileSystemManager;
  /** The URLs of files that are being created here, so that the host's announcement of a new file can be ignored. */
  readonly #beingCreated = new Set<string>();
  readonly #metadata = new WeakMap<UISourceCode, Promise<UISourceCodeMetadata | null>>();
  #populateTimer?: ReturnType<typeof setTimeout>;

  constructor(manager: IsolatedFileSystemManager, fileSystem: PlatformFileSystem, workspace: WorkspaceImpl) {
    const path = fileSystem.path();
    super(workspace, path, 'filesystem', path.slice(path.lastIndexOf('/') + 1));
    this.#manager = manager;
    this.#fileSystem = fileSystem;
    this.fileSystemBaseURL = `${path}/` as UrlString;
    workspace.addProject(this);
    const paths = fileSystem.initialFilePaths();
    if (paths.length) {
      this.#populate(paths, 0, performance.now());
    }
  }

  #populate(paths: readonly string[], from: number, startTime: number): void {
    const to = from + FILES_PER_TURN;
    for (const path of paths.slice(from, to)) {
      this.addFile(path);
    }
    if (to < paths.length) {
      this.#populateTimer = setTimeout(() => this.#populate(paths, to, startTime), PAUSE_BETWEEN_TURNS);
    } else {
      userMetrics.workspacesPopulated(performance.now() - startTime);
    }
  }

  fileSystemPath(): UrlString {
    return this.#fileSystem.path();
  }

  fileSystem(): PlatformFileSystem {
    return this.#fileSystem;
  }

  initialGitFolders(): string[] {
    return this.#fileSystem.initialGitFolders().map(folder => this.fileSystemBaseURL + folder);
  }

  /** The encoded path, starting with a slash. */
  filePathForUISourceCode(uiSourceCode: UISourceCode): string {
    return uiSourceCode.url().slice(this.fileSystemPath().length);
  }

  isServiceProject(): boolean {
    return false;
  }

  mimeType(uiSourceCode: UISourceCode): string {
    return this.#fileSystem.mimeFromPath(uiSourceCode.url());
  }

  /** The decoded path, starting with the folder's own name. */
  fullDisplayName(uiSourceCode: UISourceCode): string {
    const path = uiSourceCode.url().slice(this.fileSystemPath().lastIndexOf('/') + 1);
    return this.readableName(ParsedURL.encodedPathToRawPathString(path));
  }

  override readableName(name: string): string {
    return this.#fileSystem.type() === 'overrides' ? readableNameOf(name) : name;
  }

  tooltipForURL(url: string): string {
    return this.#fileSystem.tooltipForURL(url);
  }

  requestMetadata(uiSourceCode: UISourceCode): Promise<UISourceCodeMetadata | null> {
    return getWithDefault(this.#metadata, uiSourceCode, async () => {
      const metadata = await this.#fileSystem.getMetadata(this.filePathForUISourceCode(uiSourceCode));
      return metadata && new UISourceCodeMetadata(metadata.modificationTime, metadata.size);
    });
  }

  requestFileBlob(uiSourceCode: UISourceCode): Promise<Blob | null> {
    return this.#fileSystem.requestFileBlob(this.filePathForUISourceCode(uiSourceCode));
  }

  requestFileContent(uiSourceCode: UISourceCode): Promise<ContentDataOrError> {
    return this.#fileSystem.requestFileContent(this.filePathForUISourceCode(uiSourceCode));
  }

  canSetFileContent(): boolean {
    return true;
  }

  /**
   * If saving fails, this is reported and the text is marked as unsaved again. A newer text that others have stored is
   * only replaced if the user agrees.
   */
  async setFileContent(uiSourceCode: UISourceCode, content: string, isBase64: boolean): Promise<void> {
    this.#metadata.delete(uiSourceCode);
    const saved = uiSourceCode.savedContent();
    const path = this.filePathForUISourceCode(uiSourceCode);
    const result = await this.#fileSystem.setFileContent(path, content, isBase64, (!isBase64 && saved) || undefined);
    if (result === 'saved') {
      this.#manager.announceToOtherWindows(this.fileSystemPath(), uiSourceCode.url());
      return;
    }
    if (result === 'failed') {
      Console.instance().error(i18nString(UIStrings.sCouldNotBeSaved, {PH1: uiSourceCode.fullDisplayName()}));
    }
    if (!isBase64) {
      uiSourceCode.commitFailed(content, saved);
    }
    if (result === 'outdated') {
      await uiSourceCode.checkContentUpdated();
    }
  }

  canRename(): boolean {
    return true;
  }

  override rename(uiSourceCode: UISourceCode, newName: string, callback: RenameCallback): void {
    if (newName === uiSourceCode.name()) {
      callback(true, newName, uiSourceCode.url(), uiSourceCode.contentType());
      return;
    }
    const path = this.filePathForUISourceCode(uiSourceCode);
    const storedName = this.#fileSystem.type() === 'overrides' ? storedNameOf(newName) : newName;
    this.#fileSystem.renameFile(path, storedName, (success, actualName) => {
      if (!success || !actualName) {
        callback(false, newName);
        return;
      }
      const newPath = ParsedURL.encodedFromParentPathAndName(path.slice(0, path.lastIndexOf('/')), actualName);
      const newURL = this.fileSystemPath() + newPath;
      this.renameUISourceCode(uiSourceCode, actualName, newURL);
      callback(true, actualName, newURL, this.#fileSystem.contentType(newPath));
    });
  }

  async searchInFileContent(
    uiSourceCode: UISourceCode,
    query: string,
    caseSensitive: boolean,
    isRegex: boolean,
  ): Promise<SearchMatch[]> {
    return performSearchInContentData(await this.requestFileContent(uiSourceCode), query, caseSensitive, isRegex);
  }

  async findFilesMatchingSearchRequest(
    searchConfig: SearchConfig,
    uiSourceCodes: UISourceCode[],
    progress: Progress,
  ): Promise<Map<UISourceCode, null>> {
    const queries = searchConfig.queries().length ? searchConfig.queries() : [''];
    progress.setTotalWork(queries.length);
    let candidates = uiSourceCodes;
    for (const query of queries) {
      const found = await this.#fileSystem.searchInPath(searchConfig.isRegex() ? '' : query, progress);
      if (found) {
        const urls = new Set(found);
        candidates = candidates.filter(file => urls.has(file.url()));
      }
      progress.incrementWorked(1);
    }
    progress.done();
    return new Map(candidates.filter(file => this.uiSourceCodeForURL(file.url())).map(file => [file, null]));
  }

  override indexContent(progress: Progress): void {
    this.#fileSystem.indexContent(progress);
  }

  canExcludeFolder(path: string): boolean {
    return this.#fileSystem.canExcludeFolder(path);
  }

  override excludeFolder(url: string): void {
    const path = `/${url.slice(this.fileSystemBaseURL.length)}/`.replace(/\/+/g, '/');
    this.#fileSystem.addExcludedFolder(path);
    this.#removeFilesBelow(path);
  }

  #removeFilesBelow(folderPath: string): void {
    for (const file of [...this.uiSourceCodes()]) {
      if (this.filePathForUISourceCode(file).startsWith(folderPath)) {
        this.removeUISourceCode(file.url());
      }
    }
  }

  canCreateFile(): boolean {
    return true;
  }

  async createFile(path: string, name: string | null, content: string, isBase64?: boolean) {
    const folder = path.split('/').filter(Boolean);
    const url = this.fileSystemBaseURL + [...folder, ParsedURL.rawPathToEncodedPathString(name ?? '')].join('/');
    this.#beingCreated.add(url);
    try {
      const createdPath = await this.#fileSystem.createFile(path, name);
      if (createdPath === null) {
        const names = [this.displayName(), ...folder.map(ParsedURL.encodedPathToRawPathString), name ?? ''];
        Console.instance().error(i18nString(UIStrings.sCouldNotBeSaved, {PH1: this.readableName(names.join('/'))}));
        return null;
      }
      return this.addFile(createdPath, content, isBase64);
    } finally {
      this.#beingCreated.delete(url);
    }
  }

  override deleteFile(uiSourceCode: UISourceCode): void {
    void this.#fileSystem.deleteFile(this.filePathForUISourceCode(uiSourceCode)).then(success => {
      if (success) {
        this.removeUISourceCode(uiSourceCode.url());
      }
    });
  }

  override async deleteDirectoryRecursively(path: string): Promise<boolean> {
    const success = await this.#fileSystem.deleteDirectoryRecursively(path);
    if (success) {
      // The built-in host doesn't announce changes.
      this.#removeFilesBelow(`/${path}/`.replace(/\/+/g, '/'));
    }
    return success;
  }

  override remove(): void {
    this.#manager.removeFileSystem(this.#fileSystem);
  }

  /** What is at this path on the disk, even if it isn't listed yet. The path is as for `addFile`. */
  occupantOf(path: string): Promise<'file' | 'nothing' | 'obstacle'> {
    return this.#fileSystem.occupantOf(`/${path}`);
  }

  /** The path is encoded and doesn't start with a slash. */
  addFile(path: string, content?: string, isBase64 = false): UISourceCode {
    const url = this.fileSystemBaseURL + path;
    const known = this.uiSourceCodeForURL(url);
    const uiSourceCode = known ?? this.createUISourceCode(url, this.#fileSystem.contentType(path));
    if (content !== undefined) {
      uiSourceCode.setContent(content, isBase64);
    }
    this.addUISourceCode(uiSourceCode);
    return uiSourceCode;
  }

  /** Called when the host reports that the file has been changed or created. */
  fileChanged(url: string): void {
    if (this.#beingCreated.has(url)) {
      return;
    }
    const uiSourceCode = this.uiSourceCodeForURL(url);
    if (uiSourceCode) {
      this.#metadata.delete(uiSourceCode);
      void uiSourceCode.checkContentUpdated();
    } else {
      this.addUISourceCode(this.createUISourceCode(url, this.#fileSystem.contentType(url)));
    }
  }

  dispose(): void {
    clearTimeout(this.#populateTimer);
    this.removeProject();
  }
}
