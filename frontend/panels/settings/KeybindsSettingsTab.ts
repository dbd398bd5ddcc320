/*
 * Lists the actions under category headings and lets the shortcuts of one action be edited at a
 * time. A list item is either a string, drawn as a heading, or an action, drawn as a row or, while
 * it is edited, as an editor. The list redraws an item only when told to, so every change of the
 * editing state is followed by a refresh of its row. Confirmed changes go to the shortcut
 * registry; hiding the tab, changing the preset or editing another action drops those not
 * confirmed.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import {moduleSetting, type Setting} from '#core/common/settings/Settings.ts';
import {Action as UserAction, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {Card} from '#ui/components/cards/Card.ts';
import {type Action, getLocalizedActionCategory} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {createControlForSetting} from '#ui/legacy/controls/createControlForSetting.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {markBeingEdited} from '#ui/legacy/dom/ElementHelpers.ts';
import {DefaultShortcutSetting, KeyboardShortcut, type StoredShortcut, Type} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {ListControl, type ListDelegate, ListMode} from '#ui/legacy/lists/ListControl.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import keybindsStyles from './keybindsSettingsTab.css?inline';
import {type ShortcutChanges, ShortcutListItem, type ShortcutsEditor} from './ShortcutListItem.ts';
import settingsStyles from './settingsScreen.css?inline';

const UIStrings = {
  shortcuts: 'Shortcuts',
  matchShortcutsFromPreset: 'Shortcut preset',
  keyboardShortcutsList: 'Keyboard shortcuts list',
  fullListOfRorezuvuKeyboard: 'Full list of RorEzuvu keyboard shortcuts and gestures',
  restoreDefaultShortcuts: 'Restore default shortcuts',
} as const;
const str_ = i18n.registerUIStrings('panels/settings/KeybindsSettingsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The panel that it belongs to handles its keys by itself. */
const NOT_LISTED = 'elements.toggle-element-search';

/** The key of a category, above the actions that belong to it. */
type Item = string | Action;

/** All actions with their shortcuts, which can be changed one action at a time. */
export class KeybindsSettingsTab extends VBox implements ListDelegate<Item>, ShortcutsEditor {
  readonly #items = new ListModel<Item>();
  readonly #list: ListControl<Item>;
  /**
   * Null while nothing is edited. createElementForItem compares items with it, so it must have its
   * new value before a row is refreshed.
   */
  #editingItem: Action | null = null;
  /**
   * Filled in by createElementForItem, not by startEditing, because the row exists only once the
   * list has drawn it.
   */
  #editingRow: ShortcutListItem | null = null;

  constructor() {
    super(true);
    this.registerRequiredCSS(settingsStyles, keybindsStyles);
    this.element.setAttribute('jslog', `${VisualLogging.pane('keybinds')}`);

    this.#list = new ListControl<Item>(this.#items, this, ListMode.NonViewport);
    this.#list.element.classList.add('keybinds-list');
    ARIAUtils.markAsList(this.#list.element);
    ARIAUtils.setLabel(this.#list.element, i18nString(UIStrings.keyboardShortcutsList));
    this.#items.replaceAll(createItems());

    const keybindSet = moduleSetting('active-keybind-set');
    keybindSet.addChangeListener(this.update, this);
    // Goes to #refreshRows and not to update, which would end an edit in progress.
    moduleSetting('user-shortcuts').followOtherWindows(() => this.#refreshRows());
    const presetControl = createControlForSetting(keybindSet, i18nString(UIStrings.matchShortcutsFromPreset));
    const card = new Card();
    card.heading = i18nString(UIStrings.shortcuts);
    card.append(...(presetControl ? [presetControl] : []), this.#list.element, createFooter());
    this.contentElement
      .createChild('div', 'settings-card-container-wrapper')
      .createChild('div', 'settings-card-container')
      .append(card);
    this.update();
  }

  override willHide(): void {
    this.#endEditing();
  }

  /**
   * Also runs when the preset changes. The edit ends first, or else its row would be drawn as an
   * editor again. An existing selection is kept; on the first call there is none, so the first
   * item, a category heading, is selected.
   */
  update(): void {
    this.#endEditing();
    this.#list.refreshAllItems();
    if (!this.#list.selectedItem()) {
      this.#list.selectItem(this.#items.at(0));
    }
  }

  /** Another window has changed some shortcuts. Only their rows are replaced, so that the list doesn't move. */
  #refreshRows(): void {
    for (const [index, item] of [...this.#items].entries()) {
      if (typeof item !== 'string' && item !== this.#editingItem) {
        // Drawn on the side and compared by its text, so that rows with the same shortcuts stay
        // untouched. The row being edited is skipped above, so what was typed there isn't lost.
        const row = new ShortcutListItem(item, this).element;
        const element = this.#list.elementAtIndex(index) as HTMLElement;
        if (element.textContent !== row.textContent) {
          // Asked before the children are replaced, since removing a focused child loses the
          // focus. It then goes to the row as a whole.
          const hadFocus = element.hasFocus();
          element.replaceChildren(row);
          if (hadFocus) {
            element.focus();
          }
        }
      }
    }
  }

  /** The settings screen passes Escape on: while a shortcut is typed, it belongs to the shortcut. */
  onEscapeKeyPressed(event: KeyboardEvent): void {
    // Escape is handed to the row only while the focus is in a text field; elsewhere in the tab
    // nothing happens here.
    if (deepActiveElement(document)?.nodeName === 'INPUT') {
      this.#editingRow?.onEscapeKeyPressed(event);
    }
  }

  // The rows

  createElementForItem(item: Item): Element {
    const element = document.createElement('div');
    if (typeof item === 'string') {
      element.className = 'keybinds-category';
      element.textContent = getLocalizedActionCategory(item);
      ARIAUtils.setLevel(element, 1);
    } else {
      const isEditing = item === this.#editingItem;
      const row = new ShortcutListItem(item, this, isEditing);
      if (isEditing) {
        this.#editingRow = row;
      }
      element.className = 'keybinds-item';
      element.append(row.element);
      ARIAUtils.setLevel(element, 2);
    }
    ARIAUtils.markAsListitem(element);
    // Tab reaches just the selected row, and the others get -1. A row being edited gets -1 as
    // well, because the focus belongs to the controls inside it.
    element.tabIndex = item === this.#list.selectedItem() && item !== this.#editingItem ? 0 : -1;
    return element;
  }

  heightForItem(): number {
    return 0;
  }

  isItemSelectable(): boolean {
    return true;
  }

  /**
   * Moves the single tab stop from the old row to the new one. If the new row is being edited, its
   * editor takes the focus instead and the row stays out of the tab order.
   */
  selectedItemChanged(
    _from: Item | null,
    to: Item | null,
    fromElement: HTMLElement | null,
    toElement: HTMLElement | null,
  ): void {
    if (fromElement) {
      fromElement.tabIndex = -1;
    }
    if (!toElement) {
      return;
    }
    if (to === this.#editingItem && this.#editingRow) {
      this.#editingRow.focus();
    } else {
      toElement.tabIndex = 0;
      // The focus follows only if it is in the list already, so a selection made by code, as in
      // update, doesn't pull it away from elsewhere.
      if (this.#list.element.hasFocus()) {
        toElement.focus();
      }
    }
    this.setDefaultFocusedElement(toElement);
  }

  updateSelectedItemARIA(): boolean {
    return true;
  }

  // Editing

  startEditing(action: Action): void {
    this.#list.selectItem(action);
    // An edit still open is dropped without being saved, so there is never more than one.
    this.#endEditing();
    // Another window may have taken some keys.
    moduleSetting('user-shortcuts').followOtherWindows();
    // Keys are typed here, so none of them may run an action meanwhile.
    markBeingEdited(this.#list.element, true);
    // Set before the refresh, which then draws this row as an editor and stores it in #editingRow.
    this.#editingItem = action;
    this.#list.refreshItem(action);
  }

  /**
   * Unlike #endEditing, this brings the focus back to the tab, because the redraw removes the
   * control that had it.
   */
  stopEditing(_action: Action): void {
    this.#endEditing();
    this.focus();
  }

  /**
   * Each entry pairs a shortcut with its new keys, or with none if it is to go. An existing
   * shortcut that changes is removed and registered again as the user's own. An unset one is only
   * registered if it got keys; without them nothing happens.
   */
  commitChanges(action: Action, changes: ShortcutChanges): void {
    const registry = ShortcutRegistry.instance();
    for (const [shortcut, descriptors] of changes) {
      const {type} = shortcut;
      // Take a removed default. Given its own keys again, it is restored: the entry that disables
      // it is removed, and the change counts as modified. Given other keys, that entry stays and
      // the new shortcut counts as added.
      const isRestored = type === Type.DISABLED_DEFAULT && descriptors && shortcut.descriptorsMatch(descriptors);
      // A removed default shortcut stays removed, unless it is restored with its own keys.
      const isNew = type === Type.UNSET_SHORTCUT || (type === Type.DISABLED_DEFAULT && !isRestored);
      if (!isNew) {
        registry.removeShortcut(shortcut);
      }
      if (descriptors) {
        registry.registerUserShortcut(new KeyboardShortcut(descriptors, action.id(), Type.USER_SHORTCUT));
        userMetrics.actionTaken(isNew ? UserAction.UserShortcutAdded : UserAction.ShortcutModified);
      } else if (!isNew) {
        userMetrics.actionTaken(UserAction.ShortcutRemoved);
      }
    }
    // Comes after the loop, so that the redrawn row shows the shortcuts as they are now.
    this.stopEditing(action);
  }

  /** Drops what was not confirmed. The focus stays where it is, since this also happens while the screen closes. */
  #endEditing(): void {
    // Kept in a variable because the field must be null by the time the row is refreshed;
    // otherwise it would be drawn as an editor again. Without an edit this does nothing, so it can
    // be called at any time.
    const action = this.#editingItem;
    if (action) {
      markBeingEdited(this.#list.element, false);
      this.#editingItem = null;
      this.#editingRow = null;
      this.#list.refreshItem(action);
    }
  }
}

function createItems(): Item[] {
  // Gives 1, -1 or 0: for 'a' and 'b' it is 0 - 1 = -1. Equal categories give 0, which lets the
  // comparison of the ids decide.
  const compare = (a: string, b: string): number => Number(a > b) - Number(a < b);
  const actions = ActionRegistry.instance()
    .actions()
    .filter(action => action.id() !== NOT_LISTED)
    .sort((a, b) => compare(a.category() ?? '', b.category() ?? '') || compare(a.id(), b.id()));
  // Groups keep the order in which they first occur, so the categories stay sorted. Two levels are
  // flattened: [['A', [x, y]], ['B', [z]]] becomes ['A', x, y, 'B', z]. Actions without a category
  // come first, under the empty string.
  return [...Map.groupBy(actions, action => action.category() ?? '')].flat(2);
}

function createFooter(): HTMLElement {
  const footer = document.createElement('div');
  footer.className = 'keybinds-footer';
  footer.append(
    XLink.create(
      documentationAddress('shortcuts'),
      i18nString(UIStrings.fullListOfRorezuvuKeyboard),
      undefined,
      false,
      'learn-more',
    ),
    createTextButton(i18nString(UIStrings.restoreDefaultShortcuts), restoreDefaultShortcuts, {
      jslogContext: 'restore-default-shortcuts',
    }),
  );
  return footer;
}

function restoreDefaultShortcuts(): void {
  // Emptied before the preset is set: a change of the preset redraws the rows, and by then the
  // user's shortcuts should be gone.
  (moduleSetting('user-shortcuts') as Setting<StoredShortcut[]>).set([]);
  moduleSetting('active-keybind-set').set(DefaultShortcutSetting);
}
