import type {Progress} from '#core/common/async/Progress.ts';
import type {ResourceType} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {ContentData, ContentDataOrError} from '#models/text_utils/ContentData.ts';

const UIStrings = {
  unableToReadFilesWithThis: 'The files of this folder cannot be read.',
} as const;
const str_ = i18n.registerUIStrings('models/persistence/PlatformFileSystem', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const PlatformFileSystemType = Object.freeze({
  SNIPPETS: 'snippets',
  OVERRIDES: 'overrides',
  WORKSPACE_PROJECT: 'workspace-project',
} as const);
export type PlatformFileSystemType = (typeof PlatformFileSystemType)[keyof typeof PlatformFileSystemType];

export interface FileMetadata {
  modificationTime: Date;
  size: number;
}

/** `outdated` if another window or program has stored a newer text. */
export type SaveResult = 'saved' | 'outdated' | 'failed';

/** A folder with the developer's files. Paths inside it are percent-encoded. */
export class PlatformFileSystem {
  readonly #path: UrlString;
  readonly #type: PlatformFileSystemType;
  readonly #automatic: boolean;

  constructor(path: string, type: PlatformFileSystemType, automatic: boolean) {
    this.#path = path as UrlString;
    this.#type = type;
    this.#automatic = automatic;
  }

  /** The folder's URL. */
  path(): UrlString {
    return this.#path;
  }

  /** The folder's path in the host's notation. */
  embedderPath(): string {
    throw new Error('Not implemented');
  }

  type(): PlatformFileSystemType {
    return this.#type;
  }

  /** Whether the folder comes from the inspected page's project settings. */
  automatic(): boolean {
    return this.#automatic;
  }

  async getMetadata(_path: string): Promise<FileMetadata | null> {
    return null;
  }

  /** These paths don't start with a slash. */
  initialFilePaths(): string[] {
    return [];
  }

  initialGitFolders(): string[] {
    return [];
  }

  /** What is at the path. A folder, or a file in place of one of its folders, is in the way of a new file. */
  async occupantOf(_path: string): Promise<'file' | 'nothing' | 'obstacle'> {
    return 'nothing';
  }

  /**
   * Returns the new file's path, which doesn't start with a slash. If the name is already in use, adds a number to it.
   */
  async createFile(_path: string, _name: string | null): Promise<string | null> {
    return null;
  }

  async deleteFile(_path: string): Promise<boolean> {
    return false;
  }

  async deleteDirectoryRecursively(_path: string): Promise<boolean> {
    return false;
  }

  async requestFileBlob(_path: string): Promise<Blob | null> {
    return null;
  }

  async requestFileContent(_path: string): Promise<ContentDataOrError> {
    return {error: i18nString(UIStrings.unableToReadFilesWithThis)};
  }

  /** If `known` is given and the file has another text by now, nothing is written. */
  setFileContent(_path: string, _content: string, _isBase64: boolean, _known?: ContentData): Promise<SaveResult> {
    throw new Error('Not implemented');
  }

  renameFile(_path: string, _newName: string, callback: (success: boolean, actualName?: string) => void): void {
    callback(false);
  }

  addExcludedFolder(_path: string): void {}

  removeExcludedFolder(_path: string): void {}

  fileSystemRemoved(): void {}

  isFileExcluded(_path: string): boolean {
    return false;
  }

  excludedFolders(): ReadonlySet<string> {
    return new Set();
  }

  /** The URLs of the files that may contain the text. Null if any file may contain it. */
  async searchInPath(_query: string, _progress: Progress): Promise<string[] | null> {
    return [];
  }

  indexContent(progress: Progress): void {
    queueMicrotask(() => progress.done());
  }

  mimeFromPath(_path: string): string {
    throw new Error('Not implemented');
  }

  canExcludeFolder(_path: string): boolean {
    return false;
  }

  contentType(_path: string): ResourceType {
    throw new Error('Not implemented');
  }

  tooltipForURL(_url: string): string {
    throw new Error('Not implemented');
  }

  supportsAutomapping(): boolean {
    throw new Error('Not implemented');
  }
}
