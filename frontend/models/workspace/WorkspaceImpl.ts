import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {Project} from './Project.ts';
import type {CommittedContent, UISourceCode} from './UISourceCode.ts';

/** The possible values of a project's `type()`. */
export const projectTypes = Object.freeze({
  Debugger: 'debugger',
  Formatter: 'formatter',
  Inspector: 'inspector',
  Network: 'network',
  FileSystem: 'filesystem',
  ContentScripts: 'contentscripts',
  Service: 'service',
} as const);
export type ProjectType = (typeof projectTypes)[keyof typeof projectTypes];

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  UISourceCodeAdded: 'UISourceCodeAdded',
  UISourceCodeRemoved: 'UISourceCodeRemoved',
  UISourceCodeRenamed: 'UISourceCodeRenamed',
  WorkingCopyChanged: 'WorkingCopyChanged',
  WorkingCopyCommitted: 'WorkingCopyCommitted',
  WorkingCopyCommittedByUser: 'WorkingCopyCommittedByUser',
  ProjectAdded: 'ProjectAdded',
  ProjectRemoved: 'ProjectRemoved',
});

export interface EventTypes {
  UISourceCodeAdded: UISourceCode;
  UISourceCodeRemoved: UISourceCode;
  UISourceCodeRenamed: {oldURL: UrlString; uiSourceCode: UISourceCode};
  WorkingCopyChanged: {uiSourceCode: UISourceCode};
  WorkingCopyCommitted: CommittedContent;
  WorkingCopyCommittedByUser: CommittedContent;
  ProjectAdded: Project;
  /** The project still contains its files when this is dispatched. */
  ProjectRemoved: Project;
}

let instance: WorkspaceImpl | undefined;

/** Contains everything that the inspector shows as a file: the projects with their files. */
export class WorkspaceImpl extends ObjectWrapper<EventTypes> {
  readonly #projects = new Map<string, Project>();
  #hasResourceContentTrackingExtensions = false;

  static instance({forceNew = false} = {}): WorkspaceImpl {
    if (!instance || forceNew) {
      instance = new WorkspaceImpl();
    }
    return instance;
  }

  static removeInstance(): void {
    instance = undefined;
  }

  addProject(project: Project): void {
    if (this.#projects.has(project.id())) {
      console.error(`A project with id ${project.id()} already exists!`);
    }
    this.#projects.set(project.id(), project);
    this.dispatchEventToListeners('ProjectAdded', project);
  }

  removeProject(project: Project): void {
    this.#projects.delete(project.id());
    this.dispatchEventToListeners('ProjectRemoved', project);
  }

  project(projectId: string): Project | null {
    return this.#projects.get(projectId) ?? null;
  }

  projects(): Project[] {
    return [...this.#projects.values()];
  }

  projectsForType(type: string): Project[] {
    return this.projects().filter(project => project.type() === type);
  }

  uiSourceCode(projectId: string, url: string): UISourceCode | null {
    return this.project(projectId)?.uiSourceCodeForURL(url) ?? null;
  }

  /** The first file with that URL, in the order in which the projects were added. */
  uiSourceCodeForURL(url: string): UISourceCode | null {
    for (const project of this.#projects.values()) {
      const uiSourceCode = project.uiSourceCodeForURL(url);
      if (uiSourceCode) {
        return uiSourceCode;
      }
    }
    return null;
  }

  /** The same file in all projects of the same type, including the given one. */
  findCompatibleUISourceCodes(uiSourceCode: UISourceCode): UISourceCode[] {
    return this.projectsForType(uiSourceCode.project().type())
      .map(project => project.uiSourceCodeForURL(uiSourceCode.url()))
      .filter(candidate => candidate !== null)
      .filter(candidate => candidate.contentType() === uiSourceCode.contentType());
  }

  uiSourceCodesForProjectType(type: string): UISourceCode[] {
    return this.projectsForType(type).flatMap(project => [...project.uiSourceCodes()]);
  }

  uiSourceCodes(): UISourceCode[] {
    return this.projects().flatMap(project => [...project.uiSourceCodes()]);
  }

  /** Whether an extension needs to be notified of every commit. */
  setHasResourceContentTrackingExtensions(hasExtensions: boolean): void {
    this.#hasResourceContentTrackingExtensions = hasExtensions;
  }

  hasResourceContentTrackingExtensions(): boolean {
    return this.#hasResourceContentTrackingExtensions;
  }
}
