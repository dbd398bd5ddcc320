import {createTwoFilesPatch, FILE_HEADERS_ONLY} from 'diff';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import {PersistenceImpl} from '#models/persistence/PersistenceImpl.ts';
import {FileManager} from '#models/workspace/FileManager.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {WorkspaceDiffImpl} from '#models/workspace_diff/WorkspaceDiff.ts';

const FILE_NAME = 'changes.patch';

/** Changed files of the page, without the inspector's own style sheets. */
export const changedFiles = (workspaceDiff: WorkspaceDiffImpl): UISourceCode[] =>
  workspaceDiff.modifiedUISourceCodes().filter(file => !file.url().startsWith('inspector://'));

/** Saves the changes of the page's files as a unified diff. Returns false if the user cancels. */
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

/** Relative to the file's folder if that is known, so that patch tools find the file. */
function pathOf(file: UISourceCode): string {
  const own = PersistenceImpl.instance().fileSystem(file);
  const path = own
    ? FileSystemWorkspaceBinding.relativePath(own).join('/')
    : (ParsedURL.fromString(file.url())?.path ?? file.displayName());
  return ParsedURL.encodedPathToRawPathString(path).replace(/^\//, '');
}
