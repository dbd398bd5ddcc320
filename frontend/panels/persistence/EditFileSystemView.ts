/*
 * Shows the excluded subfolders of one workspace folder and lets the user add, change and remove
 * them. The list widget calls back into this class to render rows, edit and delete, and those
 * callbacks write to the file system object. The view then rebuilds its rows from that object,
 * either after a commit or when the manager reports a change. The owner has to call dispose, or
 * the manager's listeners stay registered.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {IsolatedFileSystemManager} from '#models/persistence/IsolatedFileSystemManager.ts';
import type {PlatformFileSystem} from '#models/persistence/PlatformFileSystem.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {Editor, ListWidget, type ListWidgetDelegate, type ValidatorResult} from '#ui/legacy/lists/ListWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import styles from './editFileSystemView.css?inline';

const UIStrings = {
  url: 'URL',
  excludedFolders: 'Excluded subfolders',
  none: 'None',
  add: 'Add folder',
  folderPath: 'Folder path',
  enterAPath: 'Enter a path',
  enterAUniquePath: 'Enter a unique path',
  sViaRorezuvu: '{PH1} (via .rorezuvu)',
} as const;
const str_ = i18n.registerUIStrings('panels/persistence/EditFileSystemView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The list of a workspace folder's excluded subfolders. */
export class EditFileSystemView extends VBox implements ListWidgetDelegate<string> {
  /**
   * Null if the manager has no file system for the path; the list then stays empty and edits
   * change nothing.
   */
  readonly #fileSystem: PlatformFileSystem | null;
  readonly #list: ListWidget<string> = new ListWidget<string>(this);
  readonly #listeners: EventDescriptor[];
  #excludedFolders: string[] = [];
  #editor?: Editor<string>;
  /**
   * Holds back #refresh while commitEdit makes its two changes.
   */
  #isCommitting = false;

  constructor(fileSystemPath: string) {
    super(true);
    this.registerRequiredCSS(styles);
    this.#list.registerRequiredCSS(styles);
    const manager = IsolatedFileSystemManager.instance();
    this.#fileSystem = manager.fileSystem(fileSystemPath);
    this.#listeners = [
      manager.addEventListener('ExcludedFolderAdded', () => this.#refresh()),
      manager.addEventListener('ExcludedFolderRemoved', () => this.#refresh()),
    ];

    const header = this.contentElement.createChild('div', 'excluded-folder-header');
    header.createChild('span').textContent = i18nString(UIStrings.url);
    header.createChild('span', 'excluded-folder-url').textContent = fileSystemPath;
    this.contentElement.createChild('div', 'exclude-subfolders-text').textContent = i18nString(
      UIStrings.excludedFolders,
    );

    const placeholder = document.createElement('div');
    placeholder.className = 'file-system-list-empty';
    placeholder.textContent = i18nString(UIStrings.none);
    this.#list.setEmptyPlaceholder(placeholder);
    this.#list.element.classList.add('file-system-list');
    this.#list.show(this.contentElement);
    this.contentElement.append(
      createTextButton(i18nString(UIStrings.add), () => this.#list.addNewItem(0, ''), {
        className: 'add-button',
        jslogContext: 'settings.add-excluded-folder',
      }),
    );
    this.#refresh();
  }

  dispose(): void {
    removeEventListeners(this.#listeners);
  }

  #refresh(): void {
    if (this.#isCommitting) {
      return;
    }
    // A copy in the order of the rows, so a row's index in the list also fits this array, as
    // #validate needs.
    this.#excludedFolders = [...(this.#fileSystem?.excludedFolders() ?? [])];
    this.#list.clear();
    for (const folder of this.#excludedFolders) {
      this.#list.appendItem(folder, true);
    }
  }

  renderItem(path: string, editable: boolean): Element {
    const item = document.createElement('div');
    item.className = 'file-system-list-item';
    const value = item.createChild('div', 'file-system-value');
    value.textContent = value.title = editable ? path : i18nString(UIStrings.sViaRorezuvu, {PH1: path});
    return item;
  }

  /**
   * The row isn't taken out here; the ExcludedFolderRemoved event leads to #refresh, which
   * rebuilds the list.
   */
  removeItemRequested(path: string): void {
    this.#fileSystem?.removeExcludedFolder(path);
  }

  /**
   * One editor is created on first use and shared by all rows, so its field has to be filled anew
   * each time.
   */
  beginEdit(path: string): Editor<string> {
    this.#editor ??= this.#createEditor();
    this.#editor.control('path-prefix').value = path;
    return this.#editor;
  }

  /**
   * A changed path is stored by removing the old folder and adding the new one. Events fired
   * during these calls would rebuild the list halfway, with the old folder gone and the new one
   * not there yet, so a single refresh follows at the end.
   */
  commitEdit(path: string, editor: Editor<string>, isNew: boolean): void {
    this.#isCommitting = true;
    if (!isNew) {
      this.#fileSystem?.removeExcludedFolder(path);
    }
    this.#fileSystem?.addExcludedFolder(normalize(editor.control('path-prefix').value));
    this.#isCommitting = false;
    this.#refresh();
  }

  #createEditor(): Editor<string> {
    const editor = new Editor<string>();
    const addRow = () =>
      editor.contentElement().createChild('div', 'file-system-edit-row').createChild('div', 'file-system-value');
    addRow().textContent = i18nString(UIStrings.folderPath);
    addRow().append(
      editor.createInput('path-prefix', 'text', '/path/to/folder/', (_, index, {value}) =>
        this.#validate(value, index),
      ),
    );
    return editor;
  }

  /**
   * Compares normalized paths, so "src" clashes with an existing "/src/". The row's own index is
   * left out, which lets an entry be confirmed unchanged.
   */
  #validate(value: string, index: number): ValidatorResult {
    const path = normalize(value);
    if (!path) {
      return {valid: false, errorMessage: i18nString(UIStrings.enterAPath)};
    }
    return this.#excludedFolders.some((other, otherIndex) => other === path && otherIndex !== index)
      ? {valid: false, errorMessage: i18nString(UIStrings.enterAUniquePath)}
      : {valid: true};
  }
}

/** With a slash at both ends, as the file system compares it. */
function normalize(text: string): string {
  const path = text.trim();
  return path && `/${path}/`.replace(/\/+/g, '/');
}
