import type {Progress} from '#core/common/async/Progress.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import type {ResourceType} from '#core/common/resources/ResourceType.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {SearchMatch} from '#models/text_utils/ContentProvider.ts';
import type {SearchConfig} from './SearchConfig.ts';
import {UISourceCode, type UISourceCodeMetadata} from './UISourceCode.ts';
import type {ProjectType, WorkspaceImpl} from './WorkspaceImpl.ts';

/** Called at the end of a rename. If it has failed, the new values may be missing. */
export type RenameCallback = (
  success: boolean,
  newName?: string,
  newURL?: string,
  newContentType?: ResourceType,
) => void;

/** A group of files, such as a target's scripts or the contents of a folder. */
export interface Project {
  workspace(): WorkspaceImpl;
  id(): string;
  type(): ProjectType;
  displayName(): string;
  /** Whether views hide the project by default. */
  isServiceProject(): boolean;

  uiSourceCodes(): Iterable<UISourceCode>;
  uiSourceCodeForURL(url: string): UISourceCode | null;

  requestMetadata(uiSourceCode: UISourceCode): Promise<UISourceCodeMetadata | null>;
  requestFileContent(uiSourceCode: UISourceCode): Promise<ContentDataOrError>;
  canSetFileContent(): boolean;
  setFileContent(uiSourceCode: UISourceCode, content: string, isBase64: boolean): Promise<void>;
  fullDisplayName(uiSourceCode: UISourceCode): string;
  /** The name of a file or folder as the user knows it. It may be stored under an encoded one. */
  readableName(name: string): string;
  mimeType(uiSourceCode: UISourceCode): string;

  canRename(): boolean;
  rename(uiSourceCode: UISourceCode, newName: string, callback: RenameCallback): void;
  canExcludeFolder(path: string): boolean;
  excludeFolder(path: string): void;
  canCreateFile(): boolean;
  createFile(path: string, name: string | null, content: string, isBase64?: boolean): Promise<UISourceCode | null>;
  deleteFile(uiSourceCode: UISourceCode): void;
  deleteDirectoryRecursively(path: string): Promise<boolean>;
  /** Called when the user removes the project. */
  remove(): void;
  removeProject(): void;

  searchInFileContent(
    uiSourceCode: UISourceCode,
    query: string,
    caseSensitive: boolean,
    isRegex: boolean,
  ): Promise<SearchMatch[]>;
  /** The files that match all queries, with their matches if these are already known. */
  findFilesMatchingSearchRequest(
    searchConfig: SearchConfig,
    uiSourceCodes: UISourceCode[],
    progress: Progress,
  ): Promise<Map<UISourceCode, SearchMatch[] | null>>;
  indexContent(progress: Progress): void;
}

/** Stores the files of a project by URL, and notifies the workspace when files are added or removed. */
export abstract class ProjectStore implements Project {
  readonly #workspace: WorkspaceImpl;
  readonly #id: string;
  readonly #type: ProjectType;
  readonly #displayName: string;
  readonly #uiSourceCodes = new Map<string, UISourceCode>();

  constructor(workspace: WorkspaceImpl, id: string, type: ProjectType, displayName: string) {
    this.#workspace = workspace;
    this.#id = id;
    this.#type = type;
    this.#displayName = displayName;
  }

  workspace(): WorkspaceImpl {
    return this.#workspace;
  }

  id(): string {
    return this.#id;
  }

  type(): ProjectType {
    return this.#type;
  }

  displayName(): string {
    return this.#displayName;
  }

  readableName(name: string): string {
    return name;
  }

  /** The file isn't part of the project until it has been added. */
  createUISourceCode(url: string, contentType: ResourceType): UISourceCode {
    return new UISourceCode(this, url as UrlString, contentType);
  }

  /** Returns false and does nothing if there is already a file with that URL. */
  addUISourceCode(uiSourceCode: UISourceCode): boolean {
    const url = uiSourceCode.url();
    if (this.#uiSourceCodes.has(url)) {
      return false;
    }
    this.#uiSourceCodes.set(url, uiSourceCode);
    this.#workspace.dispatchEventToListeners('UISourceCodeAdded', uiSourceCode);
    return true;
  }

  removeUISourceCode(url: string): void {
    const uiSourceCode = this.#uiSourceCodes.get(url);
    if (uiSourceCode) {
      this.#uiSourceCodes.delete(url);
      this.#workspace.dispatchEventToListeners('UISourceCodeRemoved', uiSourceCode);
    }
  }

  removeProject(): void {
    this.#workspace.removeProject(this);
    this.#uiSourceCodes.clear();
  }

  uiSourceCodeForURL(url: string): UISourceCode | null {
    return this.#uiSourceCodes.get(url) ?? null;
  }

  uiSourceCodes(): Iterable<UISourceCode> {
    return this.#uiSourceCodes.values();
  }

  /** Stores the file under its new URL. Call this before the file itself is renamed. */
  renameUISourceCode(uiSourceCode: UISourceCode, newName: string, newURL?: string): void {
    const parentURL = uiSourceCode.parentURL();
    newURL ??= parentURL
      ? ParsedURL.urlFromParentUrlAndName(parentURL, newName)
      : ParsedURL.preEncodeSpecialCharactersInPath(newName);
    this.#uiSourceCodes.delete(uiSourceCode.url());
    this.#uiSourceCodes.set(newURL, uiSourceCode);
  }

  rename(_uiSourceCode: UISourceCode, _newName: string, callback: RenameCallback): void {
    callback(false);
  }

  excludeFolder(_path: string): void {}

  deleteFile(_uiSourceCode: UISourceCode): void {}

  async deleteDirectoryRecursively(_path: string): Promise<boolean> {
    return false;
  }

  remove(): void {}

  indexContent(progress: Progress): void {
    progress.done();
  }

  abstract isServiceProject(): boolean;
  abstract requestMetadata(uiSourceCode: UISourceCode): Promise<UISourceCodeMetadata | null>;
  abstract requestFileContent(uiSourceCode: UISourceCode): Promise<ContentDataOrError>;
  abstract canSetFileContent(): boolean;
  abstract setFileContent(uiSourceCode: UISourceCode, content: string, isBase64: boolean): Promise<void>;
  abstract fullDisplayName(uiSourceCode: UISourceCode): string;
  abstract mimeType(uiSourceCode: UISourceCode): string;
  abstract canRename(): boolean;
  abstract canExcludeFolder(path: string): boolean;
  abstract canCreateFile(): boolean;
  abstract createFile(
    path: string,
    name: string | null,
    content: string,
    isBase64?: boolean,
  ): Promise<UISourceCode | null>;
  abstract searchInFileContent(
    uiSourceCode: UISourceCode,
    query: string,
    caseSensitive: boolean,
    isRegex: boolean,
  ): Promise<SearchMatch[]>;
  abstract findFilesMatchingSearchRequest(
    searchConfig: SearchConfig,
    uiSourceCodes: UISourceCode[],
    progress: Progress,
  ): Promise<Map<UISourceCode, SearchMatch[] | null>>;
}
