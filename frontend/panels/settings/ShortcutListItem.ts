import {isMac} from '#core/host/Platform.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {type Action, getLocalizedActionCategory} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {KeyTimeout, ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {createInput, createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {KeyboardShortcut, type KeyDescriptor, Type} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {descriptorForEvent, isOnlyModifiers} from './keyDescriptors.ts';

const UIStrings = {
  shortcutModified: 'Shortcut modified',
  noShortcutForAction: 'No shortcut for action',
  editShortcut: 'Edit shortcut',
  addAShortcut: 'Add a shortcut',
  removeShortcut: 'Remove shortcut',
  resetShortcutsForAction: 'Reset shortcuts for action',
  confirmChanges: 'Confirm changes',
  discardChanges: 'Discard changes',
  shortcutRemoved: '{PH1} Shortcut removed',
  shortcutChangesRestored: 'Changes to shortcut restored to default',
  shortcutChangesApplied: 'Changes to shortcut applied',
  shortcutChangesDiscared: 'Changes to shortcut discarded',
  shortcutsCannotContainOnly: 'Shortcuts cannot contain only modifier keys.',
  thisShortcutIsInUseByS: 'This shortcut is in use by {PH1}: {PH2}.',
} as const;
const str_ = i18n.registerUIStrings('panels/settings/ShortcutListItem', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Between the keys of a combination in a descriptor's name. */
const KEY_SEPARATOR = isMac() ? '\u2004' : '\u200A+\u200A';

/** The new keys of each changed shortcut, null for a removed one, in the order in which they are to be applied. */
export type ShortcutChanges = ReadonlyMap<KeyboardShortcut, KeyDescriptor[] | null>;

/** The list around the rows. It lets one action be edited at a time. */
export interface ShortcutsEditor {
  startEditing(action: Action): void;
  stopEditing(action: Action): void;
  commitChanges(action: Action, changes: ShortcutChanges): void;
}

/** One action with its shortcuts, to be read or edited. What was edited is stored only once it is confirmed. */
export class ShortcutListItem {
  readonly element = document.createElement('div');
  readonly #editor: ShortcutsEditor;
  readonly #action: Action;
  readonly #isEditing: boolean;
  #shortcuts: KeyboardShortcut[];
  readonly #changes = new Map<KeyboardShortcut, KeyDescriptor[] | null>();
  readonly #inputs = new Map<KeyboardShortcut, HTMLInputElement>();
  #elementToFocus: HTMLElement | null = null;
  #confirmButton?: Button;
  #errorMessage?: HTMLElement;
  /** While it runs, the next key is the second of a chord. */
  #secondKeyTimeout: number | null = null;

  constructor(action: Action, editor: ShortcutsEditor, isEditing = false) {
    this.#action = action;
    this.#editor = editor;
    this.#isEditing = isEditing;
    this.#shortcuts = ShortcutRegistry.instance().shortcutsForAction(action.id());
    this.element.className = 'keybinds-row';
    this.element.classList.toggle('keybinds-editing', isEditing);
    this.element.setAttribute('jslog', `${VisualLogging.item().context(action.id()).track({keydown: 'Escape'})}`);
    if (isEditing) {
      this.element.addEventListener('keydown', event => {
        if (event.key === 'Escape') {
          editor.stopEditing(action);
          event.consume(true);
        }
      });
    }
    this.update();
  }

  focus(): void {
    this.#elementToFocus?.focus();
  }

  /** Escape is a key like any other while the user types a shortcut. */
  onEscapeKeyPressed(event: KeyboardEvent): void {
    const focused = deepActiveElement(document);
    for (const [shortcut, input] of this.#inputs) {
      if (input === focused) {
        this.#onShortcutKeyDown(shortcut, input, event);
      }
    }
  }

  update(): void {
    this.#inputs.clear();
    this.#elementToFocus = null;
    const title = this.element.ownerDocument.createElement('div');
    title.className = 'keybinds-action';
    title.textContent = this.#action.title();
    this.element.replaceChildren(title);
    if (this.#isEditing) {
      this.#renderEditor();
    } else {
      this.#renderShortcuts();
    }
  }

  // Reading

  #renderShortcuts(): void {
    for (const shortcut of this.#shortcuts) {
      this.#addModifiedMark(isModified(shortcut));
      const keys = this.element.createChild('div', 'keybinds-shortcut');
      for (const {name} of shortcut.descriptors) {
        const step = keys.createChild('span', 'keybinds-step');
        for (const key of name.split(KEY_SEPARATOR)) {
          step.createChild('span', 'keybinds-key').textContent = key;
        }
      }
      if (shortcut === this.#shortcuts[0]) {
        this.#addEditButton();
      }
    }
    if (!this.#shortcuts.length) {
      this.#addMarkOfLostDefault();
      const cell = this.element.createChild('div', 'keybinds-shortcut');
      ARIAUtils.setLabel(cell, i18nString(UIStrings.noShortcutForAction));
      this.#addEditButton();
    }
  }

  #addEditButton(): void {
    this.#addIconButton(this.element, UIStrings.editShortcut, 'edit', 'edit', () =>
      this.#editor.startEditing(this.#action),
    ).classList.add('keybinds-edit-button');
  }

  #addMarkOfLostDefault(): void {
    this.#addModifiedMark(ShortcutRegistry.instance().actionHasDefaultShortcut(this.#action.id()));
  }

  /** The cell always exists, to keep the columns aligned. */
  #addModifiedMark(isModified: boolean): void {
    const cell = this.element.createChild('div', 'keybinds-modified');
    if (isModified) {
      const icon = Icon.create('keyboard-pen');
      const label = i18nString(UIStrings.shortcutModified);
      icon.role = 'img';
      ARIAUtils.setLabel(icon, label);
      Tooltip.install(icon, label);
      cell.append(icon);
    }
  }

  #addIconButton(parent: HTMLElement, title: string, iconName: string, context: string, onClick: () => void): Button {
    const button = new Button();
    const label = i18nString(title);
    button.data = {variant: 'icon', size: 'SMALL', iconName, title: label, jslogContext: context};
    ARIAUtils.setLabel(button, label);
    button.addEventListener('click', onClick);
    parent.append(button);
    return button;
  }

  // Editing

  #renderEditor(): void {
    for (const shortcut of this.#shortcuts) {
      if (this.#changes.get(shortcut) !== null) {
        this.#addShortcutInput(shortcut);
      }
    }
    if (!this.#shortcuts.length) {
      this.#addMarkOfLostDefault();
    }

    const footer = this.element.createChild('div', 'keybinds-editor-footer');
    const addButton = createTextButton(i18nString(UIStrings.addAShortcut), () => this.#addShortcut(), {
      jslogContext: 'add-shortcut',
    });
    footer.append(addButton);
    this.#elementToFocus ??= addButton;
    this.#addIconButton(footer, UIStrings.resetShortcutsForAction, 'undo', 'undo', () =>
      this.#resetShortcutsToDefaults(),
    ).classList.add('keybinds-reset-button');
    this.#confirmButton = this.#addIconButton(footer, UIStrings.confirmChanges, 'checkmark', 'confirm', () => {
      this.#editor.commitChanges(this.#action, this.#changes);
      ARIAUtils.alert(i18nString(UIStrings.shortcutChangesApplied));
    });
    this.#addIconButton(footer, UIStrings.discardChanges, 'cross', 'cancel', () => {
      this.#editor.stopEditing(this.#action);
      ARIAUtils.alert(i18nString(UIStrings.shortcutChangesDiscared));
    });
    this.#errorMessage = this.element.createChild('div', 'keybinds-error hidden');
    ARIAUtils.markAsAlert(this.#errorMessage);
    this.#validateInputs();
  }

  #addShortcutInput(shortcut: KeyboardShortcut): void {
    this.#addModifiedMark(isModified(shortcut));
    const input = createInput('keybinds-input', 'text');
    input.setAttribute('jslog', `${VisualLogging.textField().track({change: true})}`);
    input.maxLength = 0;
    input.value = titleOf(this.#changes.get(shortcut) ?? shortcut.descriptors);
    ARIAUtils.setLabel(input, this.#action.title());
    input.addEventListener('keydown', event => this.#onShortcutKeyDown(shortcut, input, event));
    input.addEventListener('blur', () => this.#stopWaitingForSecondKey());
    this.element.append(input);
    this.#inputs.set(shortcut, input);
    this.#elementToFocus ??= input;
    this.#addIconButton(this.element, UIStrings.removeShortcut, 'bin', 'delete', () => this.#removeShortcut(shortcut));
  }

  #onShortcutKeyDown(shortcut: KeyboardShortcut, input: HTMLInputElement, event: KeyboardEvent): void {
    if (event.key === 'Tab') {
      return;
    }
    event.consume(true);
    if (event.repeat) {
      // A key that is held down is no chord.
      return;
    }
    const next = descriptorForEvent(event);
    const [first, second] = this.#changes.get(shortcut) ?? [];
    let keys = [next];
    if (first && this.#secondKeyTimeout !== null) {
      keys = [first, next];
      this.#stopWaitingForSecondKey();
    } else if (second && isOnlyModifiers(second)) {
      keys = [first, next];
    } else if (!isOnlyModifiers(next)) {
      this.#secondKeyTimeout = window.setTimeout(() => {
        this.#secondKeyTimeout = null;
      }, KeyTimeout);
    }
    this.#changes.set(shortcut, keys);
    input.value = titleOf(keys);
    this.#validateInputs();
  }

  #stopWaitingForSecondKey(): void {
    if (this.#secondKeyTimeout !== null) {
      window.clearTimeout(this.#secondKeyTimeout);
      this.#secondKeyTimeout = null;
    }
  }

  #addShortcut(): void {
    const shortcut = new KeyboardShortcut([], this.#action.id(), Type.UNSET_SHORTCUT);
    this.#shortcuts.push(shortcut);
    this.update();
    this.#inputs.get(shortcut)?.focus();
  }

  #removeShortcut(shortcut: KeyboardShortcut): void {
    if (!shortcut.isDefault()) {
      this.#shortcuts = this.#shortcuts.filter(other => other !== shortcut);
    }
    this.#changes.set(shortcut, null);
    this.update();
    this.focus();
    ARIAUtils.alert(i18nString(UIStrings.shortcutRemoved, {PH1: this.#action.title()}));
  }

  #resetShortcutsToDefaults(): void {
    this.#changes.clear();
    this.#shortcuts = this.#shortcuts.filter(({type}) => type !== Type.UNSET_SHORTCUT);
    for (const shortcut of this.#shortcuts) {
      if (shortcut.type === Type.USER_SHORTCUT) {
        this.#changes.set(shortcut, null);
      }
    }
    for (const shortcut of ShortcutRegistry.instance().disabledDefaultsForAction(this.#action.id())) {
      if (!this.#shortcuts.includes(shortcut)) {
        this.#shortcuts.push(shortcut);
      }
      this.#changes.set(shortcut, shortcut.descriptors);
    }
    this.update();
    this.focus();
    ARIAUtils.alert(i18nString(UIStrings.shortcutChangesRestored));
  }

  /** Disables confirming if a shortcut is invalid, and shows the reason. */
  #validateInputs(): void {
    let error: string | null = null;
    for (const [shortcut, input] of this.#inputs) {
      const keys = this.#changes.get(shortcut);
      const problem = keys ? this.#findProblem(shortcut, keys) : null;
      error = problem ?? error;
      input.classList.toggle('error-input', problem !== null);
      ARIAUtils.setInvalid(input, problem !== null);
    }
    if (this.#confirmButton && this.#errorMessage) {
      this.#confirmButton.disabled = error !== null;
      this.#errorMessage.classList.toggle('hidden', error === null);
      this.#errorMessage.textContent = error;
    }
  }

  #findProblem(shortcut: KeyboardShortcut, keys: KeyDescriptor[]): string | null {
    if (keys.some(isOnlyModifiers)) {
      return i18nString(UIStrings.shortcutsCannotContainOnly);
    }
    const registry = ShortcutRegistry.instance();
    // Presets give one key to several panels, so a default that comes back only collides with what the user chose.
    const isRestored = shortcut.type === Type.DISABLED_DEFAULT && keys === shortcut.descriptors;
    const id = registry
      .actionsForDescriptors(keys)
      .filter(id => id !== this.#action.id())
      .find(id => !isRestored || registry.shortcutsForAction(id).some(other => isChosen(other, keys)));
    if (!id) {
      return null;
    }
    if (!ActionRegistry.instance().hasAction(id)) {
      return '';
    }
    const other = ActionRegistry.instance().getAction(id);
    return i18nString(UIStrings.thisShortcutIsInUseByS, {
      PH1: getLocalizedActionCategory(other.category() ?? ''),
      PH2: other.title(),
    });
  }
}

function isModified(shortcut: KeyboardShortcut): boolean {
  return !shortcut.isDefault() && shortcut.type !== Type.UNSET_SHORTCUT;
}

function isChosen(shortcut: KeyboardShortcut, keys: readonly KeyDescriptor[]): boolean {
  return shortcut.type === Type.USER_SHORTCUT && shortcut.descriptorsMatch(keys);
}

function titleOf(keys: readonly KeyDescriptor[]): string {
  return keys.map(({name}) => name).join(' ');
}
