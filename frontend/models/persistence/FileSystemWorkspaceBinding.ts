import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {FileSystem} from './FileSystem.ts';
import type {EventTypes, IsolatedFileSystemManager} from './IsolatedFileSystemManager.ts';
import type {PlatformFileSystem, PlatformFileSystemType} from './PlatformFileSystem.ts';

/** Keeps a project in the workspace for each folder of the manager. */
export class FileSystemWorkspaceBinding {
  readonly #projects = new Map<string, FileSystem>();
  readonly #listeners: EventDescriptor[];

  constructor(manager: IsolatedFileSystemManager, workspace: WorkspaceImpl) {
    const bind = (fileSystem: PlatformFileSystem): void => {
      this.#projects.set(fileSystem.path(), new FileSystem(manager, fileSystem, workspace));
    };
    this.#listeners = [
      manager.addEventListener('FileSystemAdded', ({data}) => bind(data)),
      manager.addEventListener('FileSystemRemoved', ({data}) => {
        this.#projects.get(data.path())?.dispose();
        this.#projects.delete(data.path());
      }),
      manager.addEventListener('FileSystemFilesChanged', ({data}) => this.#filesChanged(data)),
    ];
    void manager.waitForFileSystems().then(fileSystems => fileSystems.forEach(bind));
  }

  static projectId(fileSystemPath: string): string {
    return fileSystemPath;
  }

  static fileSystemPath(projectId: string): UrlString {
    return projectId as UrlString;
  }

  /** The encoded parts of the file's path inside its folder. */
  static relativePath(uiSourceCode: UISourceCode): string[] {
    return uiSourceCode.url().slice(asFileSystem(uiSourceCode.project()).fileSystemBaseURL.length).split('/');
  }

  static tooltipForUISourceCode(uiSourceCode: UISourceCode): string {
    return asFileSystem(uiSourceCode.project()).tooltipForURL(uiSourceCode.url());
  }

  static fileSystemType(project: Project): PlatformFileSystemType {
    return asFileSystem(project).fileSystem().type();
  }

  static fileSystemSupportsAutomapping(project: Project): boolean {
    return asFileSystem(project).fileSystem().supportsAutomapping();
  }

  static completeURL(project: Project, relativePath: string): UrlString {
    return (asFileSystem(project).fileSystemBaseURL + relativePath) as UrlString;
  }

  #filesChanged({changed, added, removed}: EventTypes['FileSystemFilesChanged']): void {
    for (const [path, project] of this.#projects) {
      for (const url of [...changed.get(path), ...added.get(path)]) {
        project.fileChanged(url);
      }
      for (const url of removed.get(path)) {
        project.removeUISourceCode(url);
      }
    }
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
    for (const project of this.#projects.values()) {
      project.dispose();
    }
    this.#projects.clear();
  }
}

function asFileSystem(project: Project): FileSystem {
  if (!(project instanceof FileSystem)) {
    throw new TypeError('project is not a FileSystem');
  }
  return project;
}
