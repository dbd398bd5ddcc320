/*
 * Gives tests a workspace project that needs no browser target and no disk. A `UISourceCode` made
 * by `add` is tied to its content only by its URL: reads and writes through the project look that
 * URL up in `files`, so a test can change or delete an entry there behind the workspace's back.
 * Searches find nothing, and creating files yields null.
 */
import type {ResourceType} from '#core/common/resources/ResourceType.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {SearchMatch} from '#models/text_utils/ContentProvider.ts';
import {ProjectStore} from '#models/workspace/Project.ts';
import type {UISourceCode, UISourceCodeMetadata} from '#models/workspace/UISourceCode.ts';
import {type ProjectType, WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

/** A project whose files lie in memory; the test changes `files` as others would change them on a disk. */
export class MemoryProject extends ProjectStore {
  readonly files = new Map<string, ContentDataOrError>();
  mime = 'text/javascript';

  constructor(id = 'memory', type: ProjectType = 'network', workspace = WorkspaceImpl.instance()) {
    super(workspace, id, type, id);
    // Constructing the project already registers it; with the default argument that is the shared
    // workspace instance, so it outlasts the test unless removed.
    workspace.addProject(this);
  }

  add(url: string, text = '', contentType: ResourceType = resourceTypes.Script): UISourceCode {
    // The content is stored before the source code is added, so whoever requests it during the
    // adding finds it.
    this.files.set(url, new ContentData(text, false, this.mime));
    const uiSourceCode = this.createUISourceCode(url, contentType);
    this.addUISourceCode(uiSourceCode);
    return uiSourceCode;
  }

  isServiceProject(): boolean {
    return false;
  }

  async requestMetadata(): Promise<UISourceCodeMetadata | null> {
    return null;
  }

  async requestFileContent(uiSourceCode: UISourceCode): Promise<ContentDataOrError> {
    // A URL without an entry resolves to an error object; the promise is not rejected.
    return this.files.get(uiSourceCode.url()) ?? {error: 'no such file'};
  }

  canSetFileContent(): boolean {
    return true;
  }

  async setFileContent(uiSourceCode: UISourceCode, content: string, isBase64: boolean): Promise<void> {
    this.files.set(uiSourceCode.url(), new ContentData(content, isBase64, this.mime));
  }

  fullDisplayName(uiSourceCode: UISourceCode): string {
    return uiSourceCode.url();
  }

  mimeType(): string {
    return this.mime;
  }

  canRename(): boolean {
    return true;
  }

  canExcludeFolder(): boolean {
    return false;
  }

  canCreateFile(): boolean {
    return false;
  }

  async createFile(): Promise<UISourceCode | null> {
    return null;
  }

  async searchInFileContent(): Promise<SearchMatch[]> {
    return [];
  }

  async findFilesMatchingSearchRequest(): Promise<Map<UISourceCode, SearchMatch[] | null>> {
    return new Map();
  }
}
