/*
 * Fills the context menus for file, folder and group rows of the navigator. What is offered
 * depends on the project: entries that touch the disk are added for type 'filesystem', while
 * folders of other projects get ignore-list entries instead. Renaming and creating are handed back
 * to the view through FileOperations; deleting, excluding and removing act on the project
 * directly, after a confirmation.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as Platform from '#core/host/Platform.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import {FileSystemWorkspaceBinding} from '#models/persistence/FileSystemWorkspaceBinding.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {endBatchUpdate, startBatchUpdate} from '#ui/legacy/dom/BatchUpdate.ts';
import type {ContextMenu, ContextMenuSection} from '#ui/legacy/menus/ContextMenu.ts';
import {ConfirmDialog} from '#ui/legacy/overlays/ConfirmDialog.ts';
import {SearchSources} from '../forward/SearchSources.ts';
import type {NavigatorFileNode} from './NavigatorFileNode.ts';
import {NavigatorFolderNode, type NavigatorGroupNode} from './NavigatorFolderNode.ts';
import {folderPathOf} from './NavigatorTree.ts';

const UIStrings = {
  searchInFolder: 'Search in folder',
  searchInAllFiles: 'Search in all files',
  openFolder: 'Open folder',
  newFile: 'New file',
  excludeFolder: 'Exclude folder',
  excludeThisFolder: 'Exclude this folder?',
  folderWillNotBeShown: 'This folder and its contents will not be shown in the workspace.',
  removeFolderFromWorkspace: 'Remove folder from workspace',
  /** @example {src} PH1 */
  removeFolderS: 'Remove “{PH1}” from the workspace?',
  workspaceStopsSyncing: 'Your edits will no longer be saved to this folder. Its files stay as they are.',
  remove: 'Remove',
  rename: 'Rename…',
  makeACopy: 'Make a copy…',
  delete: 'Delete',
  deleteThisFile: 'Delete this file?',
  deleteThisFolder: 'Delete this folder and its contents?',
  cannotBeUndone: 'This cannot be undone.',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/navigator/navigatorMenus', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The part of a view that the menus call back into. `original` is passed for "Make a copy" and is
 * absent for a new, blank file.
 */
interface FileOperations {
  rename(node: NavigatorFileNode, isNew: boolean): void;
  create(project: Project, folderPath: string, original?: UISourceCode): Promise<void>;
}

/**
 * Takes an untranslated entry of UIStrings. The handler's result is dropped, so asynchronous
 * handlers can be passed as they are.
 */
function append(section: ContextMenuSection, text: string, jslogContext: string, handler: () => unknown): void {
  section.appendItem(i18nString(text), () => void handler(), {jslogContext});
}

/**
 * Resolves to whether the user agreed. The dialog expects the message before the header, the
 * reverse of the order here.
 */
function confirm(header: string, message: string, jslogContext: string): Promise<boolean> {
  return ConfirmDialog.show(i18nString(message), i18nString(header), undefined, {jslogContext});
}

export function populateFileMenu(menu: ContextMenu, node: NavigatorFileNode, view: FileOperations): void {
  const file = node.uiSourceCode;
  const project = file.project();
  menu.appendApplicableItems(file);
  // Entries that other parts contribute for a file are added for any project; those that change
  // the file itself need one on disk.
  if (project.type() !== 'filesystem') {
    return;
  }
  const section = menu.editSection();
  append(section, UIStrings.rename, 'rename', () => view.rename(node, false));
  // The copy lands beside its original: path parts such as "src" and "lib" are joined to
  // "src/lib".
  append(section, UIStrings.makeACopy, 'make-a-copy', () => view.create(project, folderPathOf(file).join('/'), file));
  append(section, UIStrings.delete, 'delete', async () => {
    if (await confirm(UIStrings.deleteThisFile, UIStrings.cannotBeUndone, 'delete-file-confirmation')) {
      project.deleteFile(file);
    }
  });
}

/** `folderPath` is URL-encoded. Without it, all files are searched. */
export function appendSearchItem(menu: ContextMenu, folderPath = ''): void {
  if (folderPath) {
    // File filters match decoded paths, and end at the first unescaped blank.
    const filter = ParsedURL.encodedPathToRawPathString(folderPath).replaceAll(' ', '\\ ');
    // The trailing blank closes the filter, so text typed after it is the search term and not more
    // of the path.
    const search = () => reveal(new SearchSources(`file:${filter} `));
    append(menu.viewSection(), UIStrings.searchInFolder, 'search-in-folder', search);
  } else {
    append(menu.viewSection(), UIStrings.searchInAllFiles, 'search-in-all-files', () => reveal(new SearchSources('')));
  }
}

export function populateFolderMenu(
  menu: ContextMenu,
  node: NavigatorFolderNode | NavigatorGroupNode,
  view: FileOperations,
): void {
  // A group row stands for a whole project and has no path of its own. A null folder marks that
  // case in the conditions below.
  const folder = node instanceof NavigatorFolderNode ? node : null;
  const path = folder?.folderPath ?? '';
  const {project} = node;
  const section = menu.defaultSection();
  appendSearchItem(menu, path);
  // A group may also lack a project, and it then ends here too, with the search entry alone.
  if (project?.type() !== 'filesystem') {
    if (folder) {
      appendIgnoreListItems(section, folder);
    }
    return;
  }

  // Opening and excluding need the full URL, whereas creating a file and canExcludeFolder take the
  // path within the project.
  const url = FileSystemWorkspaceBinding.completeURL(project, path);
  append(menu.revealSection(), UIStrings.openFolder, 'open-folder', () =>
    InspectorFrontendHostInstance.showItemInFolder(ParsedURL.urlToRawPathString(url, Platform.isWin())),
  );
  if (project.canCreateFile()) {
    append(section, UIStrings.newFile, 'new-file', () => view.create(project, path));
  }
  if (project.canExcludeFolder(path)) {
    append(section, UIStrings.excludeFolder, 'exclude-folder', () => exclude(project, url));
  }
  const holdsOverrides = FileSystemWorkspaceBinding.fileSystemType(project) === 'overrides';
  // Folders inside overrides can be deleted, and the root of an ordinary workspace folder can be
  // removed from the workspace. The other two combinations, an overrides root and a folder inside
  // an ordinary workspace, get neither entry.
  if (folder && holdsOverrides) {
    append(section, UIStrings.delete, 'delete', () => deleteFolder(folder));
  } else if (!folder && !holdsOverrides) {
    const remove = () => removeFromWorkspace(project, node.title);
    append(section, UIStrings.removeFolderFromWorkspace, 'remove-folder-from-workspace', remove);
  }
}

/**
 * The manager supplies texts that are ready to show, so they bypass append(), which would try to
 * translate them. The flags hold just if the folder is exclusively of that kind; one with mixed
 * content counts as none of them.
 */
function appendIgnoreListItems(section: ContextMenuSection, folder: NavigatorFolderNode): void {
  const items = IgnoreListManager.instance().getIgnoreListFolderContextMenuItems(folder.url, {
    isContentScript: folder.isExclusively('contentScript'),
    isKnownThirdParty: folder.isExclusively('thirdParty'),
    isCurrentlyIgnoreListed: folder.isExclusively('ignored'),
  });
  for (const {text, callback, jslogContext} of items) {
    section.appendItem(text, callback, {jslogContext});
  }
}

async function exclude(project: Project, url: string): Promise<void> {
  if (await confirm(UIStrings.excludeThisFolder, UIStrings.folderWillNotBeShown, 'exclude-folder-confirmation')) {
    // Excluding may change many rows, so the updates are bracketed into one batch. The start and
    // end calls must stay paired around it.
    startBatchUpdate();
    project.excludeFolder(url);
    endBatchUpdate();
  }
}

async function removeFromWorkspace(project: Project, title: string): Promise<void> {
  // confirm() doesn't fit here, because the header carries the folder's title and the button has
  // its own label. The files on disk are left alone.
  const isConfirmed = await ConfirmDialog.show(
    i18nString(UIStrings.workspaceStopsSyncing),
    i18nString(UIStrings.removeFolderS, {PH1: title}),
    undefined,
    {okButtonLabel: i18nString(UIStrings.remove), jslogContext: 'remove-folder-from-workspace-confirmation'},
  );
  if (isConfirmed) {
    project.remove();
  }
}

/**
 * Deletes the topmost folder of the row, which is "lib" for "lib/x/y". The project drops the files once they are
 * deleted.
 */
async function deleteFolder(folder: NavigatorFolderNode): Promise<void> {
  // The project and path are read before the question is asked, so what gets deleted is settled by
  // the time the dialog opens.
  const [{project, folderPath}] = folder.chain();
  if (await confirm(UIStrings.deleteThisFolder, UIStrings.cannotBeUndone, 'delete-folder-confirmation')) {
    userMetrics.actionTaken(Action.OverrideTabDeleteFolderContextMenu);
    await project.deleteDirectoryRecursively(folderPath);
  }
}
