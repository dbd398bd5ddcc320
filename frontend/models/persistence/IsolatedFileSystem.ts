import {Mutex} from '#core/common/async/Mutex.ts';
import type {Progress} from '#core/common/async/Progress.ts';
import {decode, encode} from '#core/common/resources/Base64.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {ResourceType} from '#core/common/resources/ResourceType.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {isWin} from '#core/host/Platform.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {isTextType} from '#core/platform/MimeType.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import {readTextFile} from '#models/bindings/readTextFile.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import {DirectoryTree} from './DirectoryTree.ts';
import {contentTypeOfPath, mimeTypeOfPath} from './fileTypes.ts';
import type {IsolatedFileSystemManager} from './IsolatedFileSystemManager.ts';
import {
  type FileMetadata,
  PlatformFileSystem,
  type PlatformFileSystemType,
  type SaveResult,
} from './PlatformFileSystem.ts';

const UIStrings = {
  fileSystemErrorS: 'File system error: {PH1}',
  blobCouldNotBeLoaded: 'The file could not be loaded.',
  cantReadFileSS: 'Cannot read {PH1}: {PH2}',
  linkedToS: 'Linked to {PH1}',
} as const;
const str_ = i18n.registerUIStrings('models/persistence/IsolatedFileSystem', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const {encodedPathToRawPathString: toRaw, rawPathToEncodedPathString: toEncoded} = ParsedURL;

/** File managers create these in each folder that they show. */
const FILE_OF_THE_DESKTOP = /\/(?:\.DS_Store|Thumbs\.db|desktop\.ini)$/i;

/** A folder to which the host gives access. */
export class IsolatedFileSystem extends PlatformFileSystem {
  readonly #manager: IsolatedFileSystemManager;
  readonly #embedderPath: string;
  readonly #tree: DirectoryTree;
  /** By the path of the file system. Other windows write it too, so it is read again before each change. */
  readonly #excludedFoldersSetting: Setting<Record<string, string[]>>;
  readonly #excludedFolders: Set<string>;
  /** The folders that were skipped while listing the files. The host's indexer must skip them, too. */
  readonly #excludedEmbedderFolders: string[] = [];
  readonly #initialFilePaths: string[] = [];
  readonly #initialGitFolders: string[] = [];
  /** Runs the operations for each path one after another, so that a read returns what was written before. */
  readonly #queues = new Map<string, Mutex>();

  private constructor(
    manager: IsolatedFileSystemManager,
    path: string,
    embedderPath: string,
    tree: DirectoryTree,
    type: PlatformFileSystemType,
    automatic: boolean,
  ) {
    super(path, type, automatic);
    this.#manager = manager;
    this.#embedderPath = embedderPath;
    this.#tree = tree;
    this.#excludedFoldersSetting = Settings.instance().createLocalSetting('workspace-excluded-folders', {});
    this.#excludedFolders = new Set(this.#excludedFoldersSetting.get()[path]);
  }

  /** Null if the host has no such folder. */
  static async create(
    manager: IsolatedFileSystemManager,
    path: string,
    embedderPath: string,
    type: PlatformFileSystemType,
    name: string,
    rootURL: string,
    automatic: boolean,
  ): Promise<IsolatedFileSystem | null> {
    const root = InspectorFrontendHostInstance.isolatedFileSystem(name, rootURL)?.root;
    if (!root) {
      return null;
    }
    try {
      const fileSystem = new IsolatedFileSystem(manager, path, embedderPath, new DirectoryTree(root), type, automatic);
      await fileSystem.#walk(root);
      return fileSystem;
    } catch (error) {
      console.error(error);
      return null;
    }
  }

  static errorMessage(error: unknown): string {
    return i18nString(UIStrings.fileSystemErrorS, {PH1: (error as Error | null)?.message ?? String(error)});
  }

  async #walk(directory: FileSystemDirectoryEntry): Promise<void> {
    const entries = await this.#tree.entries(directory).catch(logged(`when reading directory '${directory.fullPath}'`));
    const walks: Promise<void>[] = [];
    for (const entry of entries ?? []) {
      const path = toEncoded(entry.fullPath);
      if (!entry.isDirectory) {
        if (!this.isFileExcluded(path)) {
          this.#initialFilePaths.push(path.slice(1));
        }
        continue;
      }
      if (path.endsWith('/.git')) {
        this.#initialGitFolders.push(path.slice(1, -'.git'.length));
      }
      if (this.isFileExcluded(`${path}/`)) {
        this.#excludedEmbedderFolders.push(ParsedURL.urlToRawPathString(this.path() + path, isWin()));
      } else {
        walks.push(this.#walk(entry as FileSystemDirectoryEntry));
      }
    }
    await Promise.all(walks);
  }

  #queued<T>(path: string, operation: () => Promise<T>): Promise<T> {
    return getWithDefault(this.#queues, path, () => new Mutex()).run(operation);
  }

  /** The file's URL in quotes, for messages. */
  #quoted(path: string): string {
    return `'${this.path()}/${path.replace(/^\//, '')}'`;
  }

  override embedderPath(): string {
    return this.#embedderPath;
  }

  override initialFilePaths(): string[] {
    return [...this.#initialFilePaths];
  }

  override initialGitFolders(): string[] {
    return [...this.#initialGitFolders];
  }

  override getMetadata(path: string): Promise<FileMetadata | null> {
    return this.#tree.metadata(toRaw(path)).catch(logged(`when getting file metadata '${path}'`));
  }

  override async occupantOf(path: string): Promise<'file' | 'nothing' | 'obstacle'> {
    const rawPath = toRaw(path);
    try {
      for (let slash = rawPath.indexOf('/', 1); slash > 0; slash = rawPath.indexOf('/', slash + 1)) {
        await this.#tree.directory(rawPath.slice(0, slash));
      }
      await this.#tree.file(rawPath);
      return 'file';
    } catch (error) {
      return (error as Error).name === 'NotFoundError' ? 'nothing' : 'obstacle';
    }
  }

  override async createFile(path: string, name: string | null): Promise<string | null> {
    let folder = '';
    for (const component of toRaw(path).split('/').filter(Boolean)) {
      folder += `/${component}`;
      if (
        !(await this.#tree.directory(folder, {create: true}).catch(logged(`trying to create directory '${folder}'`)))
      ) {
        return null;
      }
    }
    return this.#queued(path, async () => {
      for (let number = 0; ; number++) {
        const candidate = `${folder}/${name || 'NewFile'}${number || ''}`;
        try {
          const entry = await this.#tree.file(candidate, {create: true, exclusive: true});
          return toEncoded(entry.fullPath.slice(1));
        } catch (error) {
          if ((error as Error).name !== 'InvalidModificationError') {
            return logged(`when testing if file exists ${this.#quoted(candidate)}`)(error);
          }
        }
      }
    });
  }

  override async deleteFile(path: string): Promise<boolean> {
    const removal = this.#queued(path, () => this.#tree.removeFile(toRaw(path)));
    return (await removal.catch(logged(`when deleting file ${this.#quoted(path)}`))) !== null;
  }

  override async deleteDirectoryRecursively(path: string): Promise<boolean> {
    const removal = this.#tree.removeDirectory(toRaw(path));
    return (await removal.catch(logged(`when deleting directory ${this.#quoted(path)}`))) !== null;
  }

  /**
   * The bytes are read immediately, because a blob of the file itself becomes invalid when the file is written again.
   */
  override requestFileBlob(path: string): Promise<Blob | null> {
    return this.#queued(path, async () => {
      const file = await this.#openBlob(path);
      const bytes = await file?.arrayBuffer().catch(logged(`when getting content for file ${this.#quoted(path)}`));
      return file && bytes ? new Blob([bytes], {type: file.type}) : null;
    });
  }

  #openBlob(path: string): Promise<Blob | null> {
    return this.#tree
      .read(toRaw(path))
      .catch((error: Error) =>
        error.name === 'NotFoundError' ? null : logged(`when getting content for file ${this.#quoted(path)}`)(error),
      );
  }

  override requestFileContent(path: string): Promise<ContentDataOrError> {
    return this.#queued(path, () => this.#read(path));
  }

  async #read(path: string): Promise<ContentDataOrError> {
    const blob = await this.#openBlob(path);
    if (!blob) {
      return {error: i18nString(UIStrings.blobCouldNotBeLoaded)};
    }
    // Some systems regard ".ts" files as video streams.
    const mimeType = blob.type && !contentTypeOfPath(path).isScript() ? blob.type : mimeTypeOfPath(path);
    try {
      return isTextType(mimeType)
        ? new ContentData(await readTextFile(blob), false, mimeType)
        : new ContentData(await encode(blob), true, mimeType);
    } catch (error) {
      return {error: i18nString(UIStrings.cantReadFileSS, {PH1: path, PH2: (error as Error).message})};
    }
  }

  override async setFileContent(
    path: string,
    content: string,
    isBase64: boolean,
    known?: ContentData,
  ): Promise<SaveResult> {
    userMetrics.actionTaken(Action.FileSavedInWorkspace);
    const payload = isBase64 ? new Blob([decode(content)]) : new Blob([content], {type: 'text/plain'});
    const write = this.#queued(path, async (): Promise<SaveResult> => {
      if (known?.isTextContent) {
        const stored = ContentData.textOr(await this.#read(path), null);
        if (stored !== null && stored !== known.text && stored !== content && stored !== asRead(known.text)) {
          return 'outdated';
        }
      }
      await this.#tree.write(toRaw(path), payload);
      return 'saved';
    });
    return (await write.catch(logged(`when setting content for file ${this.#quoted(path)}`))) ?? 'failed';
  }

  override renameFile(path: string, newName: string, callback: (success: boolean, actualName?: string) => void): void {
    const name = newName.trim();
    if (!name || name.includes('/')) {
      callback(false);
      return;
    }
    void this.#queued(path, () => this.#tree.rename(toRaw(path), name))
      .catch(logged(`when renaming file ${this.#quoted(path)} to '${name}'`))
      .then(actualName => (actualName === null ? callback(false) : callback(true, actualName)));
  }

  override addExcludedFolder(path: string): void {
    this.#excludedFolders.add(path);
    this.#saveExcludedFolders();
    this.#manager.dispatchEventToListeners('ExcludedFolderAdded', path);
  }

  override removeExcludedFolder(path: string): void {
    this.#excludedFolders.delete(path);
    this.#saveExcludedFolders();
    this.#manager.dispatchEventToListeners('ExcludedFolderRemoved', path);
  }

  #saveExcludedFolders(): void {
    this.#excludedFoldersSetting.set({
      ...this.#excludedFoldersSetting.reread(),
      [this.path()]: [...this.#excludedFolders],
    });
  }

  override fileSystemRemoved(): void {
    const {[this.path()]: _, ...others} = this.#excludedFoldersSetting.reread();
    this.#excludedFoldersSetting.set(others);
  }

  /**
   * The path is relative to the folder and starts with a slash. Everything in an excluded folder is excluded, too.
   * Overrides are stored below their host by the paths of their URLs, which may contain any name.
   */
  override isFileExcluded(path: string): boolean {
    const rawPath = toRaw(path);
    const isOverrides = this.type() === 'overrides';
    if (isOverrides && FILE_OF_THE_DESKTOP.test(rawPath)) {
      return true;
    }
    const testedPath = isOverrides ? rawPath.replace(/^(\/[^/]*\/).*/s, '$1') : rawPath;
    return (
      [...this.#excludedFolders].some(folder => testedPath.startsWith(toRaw(folder))) ||
      Boolean(this.#manager.workspaceFolderExcludePatternSetting().asRegExp()?.test(testedPath))
    );
  }

  override excludedFolders(): ReadonlySet<string> {
    return this.#excludedFolders;
  }

  override async searchInPath(query: string, progress: Progress): Promise<string[] | null> {
    const host = InspectorFrontendHostInstance;
    // The built-in host can neither index nor search, and would never answer.
    if (host.isHostedMode()) {
      return null;
    }
    const files = await new Promise<string[]>(resolve =>
      host.searchInPath(this.#manager.registerCallback(resolve), this.#embedderPath, query),
    );
    progress.incrementWorked(1);
    return files.map(ParsedURL.rawPathToUrlString);
  }

  override indexContent(progress: Progress): void {
    const host = InspectorFrontendHostInstance;
    if (host.isHostedMode()) {
      super.indexContent(progress);
      return;
    }
    progress.setTotalWork(1);
    const requestId = this.#manager.registerProgress(progress);
    host.indexPath(requestId, this.#embedderPath, JSON.stringify(this.#excludedEmbedderFolders));
  }

  override mimeFromPath(path: string): string {
    return ResourceType.mimeFromURL(path) ?? 'text/plain';
  }

  override canExcludeFolder(path: string): boolean {
    return Boolean(path) && this.type() !== 'overrides';
  }

  override contentType(path: string): ResourceType {
    return contentTypeOfPath(path);
  }

  override tooltipForURL(url: string): string {
    return i18nString(UIStrings.linkedToS, {PH1: trimMiddle(ParsedURL.urlToRawPathString(url, isWin()), 150)});
  }

  override supportsAutomapping(): boolean {
    return this.type() !== 'overrides';
  }
}

/** A text that was written here, as it is read again: without its byte order mark and halves of characters. */
const asRead = (text: string): string => new TextDecoder().decode(new TextEncoder().encode(text));

/** A rejection handler that logs the error and returns null. */
function logged(context: string): (error: unknown) => null {
  return error => {
    console.error(`${IsolatedFileSystem.errorMessage(error)} ${context}`);
    return null;
  };
}
