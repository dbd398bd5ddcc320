/*
 * Builds the settings page that lists workspace folders and edits the pattern of what to exclude.
 * The constructor lays out the general card, then the container of the add button, then one card
 * for each folder that the manager already has. From then on the manager's events drive the list:
 * the button only asks the manager for a folder, and a remove button only asks it to drop one, so
 * cards change when the manager reports back. The map from paths to cards links the two events.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {IsolatedFileSystem} from '#models/persistence/IsolatedFileSystem.ts';
import {IsolatedFileSystemManager} from '#models/persistence/IsolatedFileSystemManager.ts';
import type {PlatformFileSystem} from '#models/persistence/PlatformFileSystem.ts';
import {Card} from '#ui/components/cards/Card.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {createInput, createLabel, createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {bindInput} from '#ui/legacy/editing/ValueStepping.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {EditFileSystemView} from './EditFileSystemView.ts';
import styles from './workspaceSettingsTab.css?inline';

const UIStrings = {
  workspace: 'Workspace',
  folderExcludePattern: 'Exclude from workspace',
  mappingsAreInferredAutomatically: 'Files are matched to what the page loads automatically.',
  addFolder: 'Add folder',
  remove: 'Remove',
} as const;
const str_ = i18n.registerUIStrings('panels/persistence/WorkspaceSettingsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The workspace's folders, each on a card, and what is left out of all of them. */
export class WorkspaceSettingsTab extends VBox {
  readonly #manager = IsolatedFileSystemManager.instance();
  readonly #addButtonContainer: HTMLElement;
  /**
   * Keyed by the path of the file system, so that a removal event, which brings only the file
   * system, leads back to the card and view to take down.
   */
  readonly #folders = new Map<string, {card: Card; view: EditFileSystemView}>();

  constructor() {
    super();
    this.registerRequiredCSS(styles);
    this.element.setAttribute('jslog', `${VisualLogging.pane('workspace')}`);
    const container = this.contentElement
      .createChild('div', 'settings-card-container-wrapper')
      .createChild('div', 'settings-card-container');

    const card = new Card();
    card.heading = i18nString(UIStrings.workspace);
    card.append(this.#createExcludePatternRow());
    card.createChild('div', 'mappings-info').textContent = i18nString(UIStrings.mappingsAreInferredAutomatically);
    container.append(card);

    // This container is also the anchor before which #addItem inserts cards, so it must exist
    // before the first folder is added, and it stays in place, empty, in hosted mode.
    this.#addButtonContainer = container.createChild('div', 'add-button-container');
    // Only a host outside the page can ask the user for a folder.
    if (!InspectorFrontendHostInstance.isHostedMode()) {
      this.#addButtonContainer.append(
        createTextButton(i18nString(UIStrings.addFolder), () => void this.#manager.addFileSystem(), {
          className: 'add-folder',
          jslogContext: 'sources.add-folder-to-workspace',
        }),
      );
    }

    // The loop and the subscriptions run in one synchronous stretch, so no folder can arrive
    // between them and be missed or shown twice.
    for (const fileSystem of this.#manager.fileSystems()) {
      this.#addItem(fileSystem);
    }
    this.#manager.addEventListener('FileSystemAdded', ({data}) => this.#addItem(data));
    this.#manager.addEventListener('FileSystemRemoved', ({data}) => this.#removeItem(data));
  }

  #createExcludePatternRow(): HTMLElement {
    const setting = this.#manager.workspaceFolderExcludePatternSetting();
    const row = document.createElement('div');
    row.className = 'folder-exclude-pattern';
    const input = createInput('', 'text', setting.name);
    row.append(createLabel(i18nString(UIStrings.folderExcludePattern), '', input), input);
    // The link goes both ways: input that passes validatePattern is written to the setting, and a
    // change made elsewhere reaches the field through the listener. The call of show below fills
    // in the initial value, for which no change event comes.
    const show = bindInput(input, value => setting.set(value), validatePattern, false);
    setting.addChangeListener(() => show(setting.get()));
    show(setting.get());
    return row;
  }

  #addItem(fileSystem: PlatformFileSystem): void {
    // Override folders and other kinds of file systems get no card and no map entry. #removeItem
    // needs no such test, as it finds nothing for them and does nothing.
    if (!(fileSystem instanceof IsolatedFileSystem) || fileSystem.type() === 'overrides') {
      return;
    }
    const path = fileSystem.path();
    const card = new Card();
    card.heading = ParsedURL.encodedPathToRawPathString(path.slice(path.lastIndexOf('/') + 1));
    const icon = Icon.create('folder');
    icon.slot = 'heading-prefix';
    const remove = createTextButton(i18nString(UIStrings.remove), () => this.#manager.removeFileSystem(fileSystem), {
      jslogContext: 'settings.remove-file-system',
    });
    remove.slot = 'heading-suffix';
    const container = card.createChild('div', 'mapping-view-container');
    card.append(icon, remove);
    this.#addButtonContainer.before(card);

    const view = new EditFileSystemView(path);
    view.element.classList.add('file-system-mapping-view');
    view.show(container);
    this.#folders.set(path, {card, view});
  }

  #removeItem(fileSystem: PlatformFileSystem): void {
    const folder = this.#folders.get(fileSystem.path());
    this.#folders.delete(fileSystem.path());
    folder?.view.dispose();
    folder?.view.detach();
    folder?.card.remove();
  }
}

/**
 * Lets the RegExp constructor judge: "(" throws and is invalid, while "node_modules" compiles. An
 * empty pattern is valid too, since the result is a RegExp object, which is truthy whatever its
 * source.
 */
function validatePattern(value: string): {valid: boolean} {
  try {
    return {valid: Boolean(new RegExp(value))};
  } catch {
    return {valid: false};
  }
}
