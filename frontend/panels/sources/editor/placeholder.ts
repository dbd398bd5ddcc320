/*
 * Builds the element for the empty editor area: an invitation to add a folder, if a runtime
 * condition allows it, and a row for each quick-open command. The shortcuts are read from the
 * registry during the call, so a later change to them doesn't reach an element that is already
 * built. Buttons of both kinds come from `appendButton`, which translates their text, while the
 * actions behind them are looked up or started only on a click.
 */
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {conditions} from '#core/root/Runtime.ts';
import {IsolatedFileSystemManager} from '#models/persistence/IsolatedFileSystemManager.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import styles from './placeholder.css?inline';

const UIStrings = {
  openFile: 'Open file',
  runCommand: 'Run command',
  dropInAFolder: 'To sync edits to the workspace, drop a folder with your sources here or',
  selectFolder: 'select a folder',
  sourceViewActions: 'Source view actions',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/editor/placeholder', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The texts stay untranslated here, because `appendButton` translates them when it makes the
 * button.
 */
const ACTIONS = {'quick-open.show': UIStrings.openFile, 'quick-open.show-command-menu': UIStrings.runCommand};
/** Separates the keys in the name of a shortcut, on macOS and elsewhere. */
const KEY_SEPARATOR = /\u2004|\u200A\+\u200A/;

/** What the editor area shows while no file is open: the ways to open one. */
export function createPlaceholder(): HTMLElement {
  const element = document.createElement('div');
  element.className = 'sources-placeholder';
  const content = document.createElement('div');
  createShadowRootWithCoreStyles(element, {cssFile: styles}).append(content);
  if (conditions.notSourcesHideAddFolder()) {
    appendFolderInvitation(content.createChild('div', 'tabbed-pane-placeholder-row workspace'));
  }
  const list = content.createChild('div', 'shortcuts-list tabbed-pane-placeholder-row');
  list.role = 'list';
  list.ariaLabel = i18nString(UIStrings.sourceViewActions);
  for (const [actionId, description] of Object.entries(ACTIONS)) {
    const item = list.createChild('div', 'shortcut-line');
    item.role = 'listitem';
    // Only the first shortcut is shown, and an action that has none gets no button.
    const [shortcut] = ShortcutRegistry.instance().shortcutsForAction(actionId);
    if (!shortcut) {
      continue;
    }
    appendButton(item, description, () => ActionRegistry.instance().getAction(actionId).execute());
    const keys = item.createChild('span', 'shortcuts');
    // The keys of all descriptors end up in one row. A name made of Ctrl, a plus sign between hair
    // spaces, and P gives the two keys Ctrl and P, while a plus sign without hair spaces stays
    // part of its key.
    for (const name of shortcut.descriptors.flatMap(({name}) => name.split(KEY_SEPARATOR))) {
      keys.createChild('span', 'keybinds-key').createChild('span').textContent = name;
    }
  }
  return element;
}

function appendFolderInvitation(row: HTMLElement): void {
  const icon = new Icon();
  icon.name = 'sync';
  icon.classList.add('sync-icon');
  row.createChild('span', 'icon-container').append(icon);
  const text = row.createChild('span');
  text.textContent = `${i18nString(UIStrings.dropInAFolder)} `;
  appendButton(text, UIStrings.selectFolder, async () => {
    // If no file system comes back, nothing is counted and the view stays as it is.
    if (await IsolatedFileSystemManager.instance().addFileSystem()) {
      userMetrics.actionTaken(Action.WorkspaceSelectFolder);
      await ViewManager.instance().showView('navigator-files');
    }
  });
}

function appendButton(parent: HTMLElement, text: string, onClick: () => Promise<unknown>): void {
  const button = parent.createChild('button');
  button.textContent = i18nString(text);
  button.addEventListener('click', () => void onClick());
}
