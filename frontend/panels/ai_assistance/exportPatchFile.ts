import {createTwoFilesPatch, FILE_HEADERS_ONLY} from 'diff';
import {ParsedURL} from '#core/common/ParsedURL.ts';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {FileManager} from '#models/workspace/FileManager.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceDiffImpl} from '#models/workspace_diff/WorkspaceDiff.ts';

const FILE_NAME = 'changes.patch';

/** Those of the page: the inspector's own style sheets lie in no file. */
export const changedFiles = (workspaceDiff: WorkspaceDiffImpl): UISourceCode[] =>
  workspaceDiff.modifiedUISourceCodes().filter(file => !file.url().startsWith('inspector://'));

/** Saves what was changed in the page's files as a unified diff. False when the user thinks better of it. */
export async function exportPatchFile(workspaceDiff: WorkspaceDiffImpl): Promise<boolean> {
  const patches = await Promise.all(
    changedFiles(workspaceDiff).map(async file => {
      const original = await workspaceDiff.requestOriginalContentForUISourceCode(file);
      const content = file.workingCopyContentData();
      if (original === null || !content.isTextContent) {
        return '';
      }
      const path = pathOf(file);
      return createTwoFilesPatch(`a/${path}`, `b/${path}`, original, content.text, undefined, undefined, {
        headerOptions: FILE_HEADERS_ONLY,
      });
    }),
  );
  if (!(await FileManager.instance().save(FILE_NAME, patches.join(''), true, false))) {
    return false;
  }
  FileManager.instance().close(FILE_NAME);
  return true;
}

/** Within the folder that the file comes from, where it is known, so that tools find it there. */
function pathOf(file: UISourceCode): string {
  const own = PersistenceImpl.instance().fileSystem(file);
  const path = own
    ? FileSystemWorkspaceBinding.relativePath(own).join('/')
    : (ParsedURL.fromString(file.url())?.path ?? file.displayName());
  return ParsedURL.encodedPathToRawPathString(path).replace(/^\//, '');
}
