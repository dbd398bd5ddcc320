import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';

export const BindingsTestRunner = {
  /** The files of the workspace as "project type: URL", sorted. */
  files(): string[] {
    return WorkspaceImpl.instance()
      .uiSourceCodes()
      .map(file => `${file.project().type()}: ${file.url()}`)
      .sort();
  },
};
