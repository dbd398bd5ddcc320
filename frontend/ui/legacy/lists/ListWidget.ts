/*
 * Draws a column of items, of which one at a time can be edited in place. The list leaves the data
 * to its delegate: a button press becomes a request, and the delegate is expected to update its
 * data and then the list. During an edit the item's row is hidden and the delegate's form is put
 * into the list; the form validates its controls and reports back through the two callbacks it was
 * given. The list closes the edit before it passes a commit on, so the delegate is free to rebuild
 * the rows.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import type {Button} from '#ui/components/buttons/Button.ts';
import {createInput, createOption, createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ElementFocusRestorer} from '#ui/legacy/dom/ElementHelpers.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './listWidget.css?inline';

const UIStrings = {
  editString: 'Edit',
  removeString: 'Remove',
  saveString: 'Save',
  addString: 'Add',
  cancelString: 'Cancel',
  /** What a screen reader says. */
  changesSaved: 'Changes to item have been saved',
  removedItem: 'Item has been removed',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/ListWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Owns the items: it draws them, and changes them when the user has asked for it. */
export interface ListWidgetDelegate<T> {
  renderItem(item: T, editable: boolean): Element;
  /**
   * The index counts items only, not separators. The focus is moved as soon as this returns, so
   * the row should be gone by then.
   */
  removeItemRequested(item: T, index: number): void;
  /** An editor whose controls show the item; the same one may serve every edit. */
  beginEdit(item: T): Editor<T>;
  /**
   * Called when the editor has already left the list; its controls still hold what the user
   * entered.
   */
  commitEdit(item: T, editor: Editor<T>, isNew: boolean): void;
}

/**
 * Ties an item to its row. The buttons of a row hold on to this object and look up its position
 * when pressed, because indices shift and equal items may occur more than once.
 */
interface ListItem<T> {
  item: T;
  element: HTMLElement;
}

interface Edit<T> {
  item: T;
  /** Hidden while the editor stands in its place; a new item has none. */
  element: HTMLElement | null;
  editor: Editor<T>;
  focusRestorer: ElementFocusRestorer;
}

/** A column of items that the user may edit in place and remove. */
export class ListWidget<T> extends VBox {
  readonly #delegate: ListWidgetDelegate<T>;
  readonly #isTable: boolean;
  readonly #list: HTMLElement;
  /**
   * In the order of the rows. Separators and an open editor are children of the list element too,
   * but not in here, so an index into this array is not a child index.
   */
  #items: Array<ListItem<T>> = [];
  /**
   * A separator is drawn only once an item follows, so appending never leaves one at the end.
   */
  #separatorPending = false;
  #edit: Edit<T> | null = null;
  #emptyPlaceholder: Element | null = null;
  /**
   * Set only by `showItems` during an edit; a later call replaces what an earlier one left here.
   */
  #nextItems: readonly T[] | null = null;

  constructor(delegate: ListWidgetDelegate<T>, delegatesFocus = true, isTable = false) {
    super(true, delegatesFocus);
    this.registerRequiredCSS(styles);
    this.#delegate = delegate;
    this.#isTable = isTable;
    this.#list = this.contentElement.createChild('div', 'list');
    if (isTable) {
      this.#list.role = 'table';
    }
  }

  override wasShown(): void {
    super.wasShown();
    // An edit that was open when the list was hidden ends here, when it is shown again.
    this.#stopEditing();
  }

  clear(): void {
    // Has to come first: ending an edit may bring in the waiting items, which must be cleared as
    // well.
    this.#stopEditing();
    this.#items = [];
    this.#list.replaceChildren();
    this.#separatorPending = false;
    this.#updatePlaceholder();
  }

  /** Shows these items in place of the others. What the user is just typing stays: they wait until the edit is over. */
  showItems(items: readonly T[]): void {
    if (this.#edit) {
      this.#nextItems = items;
      return;
    }
    // Rebuilding destroys the focused row, so its position is noted beforehand. With the focus on
    // index 2 and only two new items, index 1 gets it; with no new items the result is -1, and the
    // list element takes it.
    const focused = this.#items.findIndex(({element}) => element.hasFocus());
    this.clear();
    for (const item of items) {
      this.appendItem(item, true);
    }
    if (focused >= 0) {
      this.#focusItem(Math.min(focused, items.length - 1));
    }
  }

  appendItem(item: T, editable: boolean): void {
    // Repeated calls only set the flag again, so "a--b" gets one separator. "-a" gets none, as no
    // item stands before it, and the flag is dropped.
    if (this.#separatorPending && this.#items.length) {
      const separator = this.#list.createChild('div', 'list-separator');
      if (this.#isTable) {
        separator.role = 'rowgroup';
      }
    }
    this.#separatorPending = false;

    const element = this.#list.createChild('div', 'list-item');
    if (this.#isTable) {
      element.role = 'rowgroup';
    }
    const content = this.#delegate.renderItem(item, editable);
    // Content with a `jslog` of its own is logged by itself; otherwise the row takes that part.
    if (!content.hasAttribute('jslog')) {
      element.setAttribute('jslog', `${VisualLogging.item()}`);
    }
    element.append(content);
    const listItem = {item, element};
    if (editable) {
      element.classList.add('editable');
      // Makes the row focusable by script and keyboard, which `#focusItem` relies on. Rows that
      // aren't editable don't get this.
      element.tabIndex = 0;
      element.append(this.#createControls(listItem));
    }
    this.#items.push(listItem);
    this.#updatePlaceholder();
  }

  /** Separates the next item from those before it. */
  appendSeparator(): void {
    this.#separatorPending = true;
  }

  /**
   * The index must belong to an existing item. Separators are tidied up so that none ends up
   * first, last or next to another.
   */
  removeItem(index: number): void {
    const {element} = this.#items[index]!;
    if (this.#edit?.element === element) {
      this.#stopEditing();
    }
    const isSeparator = (neighbour: Element | null) => Boolean(neighbour?.classList.contains('list-separator'));
    // Read before the element is removed, because it has no siblings afterwards.
    const {previousElementSibling: previous, nextElementSibling: next} = element;
    // In "a-b-c" without "b", or "a-b" without "b", the separator before the item goes. In "a-bc"
    // without "b" it stays, as it still divides "a" from "c".
    if (isSeparator(previous) && (!next || isSeparator(next))) {
      previous!.remove();
    }
    // The first item goes, so the separator after it would open the list. Both conditions can't
    // hold, because `previous` keeps its value even after that element was removed.
    if (isSeparator(next) && !previous) {
      next!.remove();
    }
    element.remove();
    this.#items.splice(index, 1);
    this.#updatePlaceholder();
  }

  /** Opens the editor for an item that isn't in the list yet. */
  addNewItem(index: number, item: T): void {
    // An index at or past the end finds no row, and the editor is put at the end.
    this.#startEditing(item, null, this.#items[index]?.element ?? null);
  }

  setEmptyPlaceholder(element: Element | null): void {
    this.#emptyPlaceholder?.remove();
    this.#emptyPlaceholder = element;
    this.#updatePlaceholder();
  }

  #updatePlaceholder(): void {
    if (!this.#emptyPlaceholder) {
      return;
    }
    // An open editor counts as content. Whoever changes `#items` or `#edit` has to call this
    // method afterwards.
    if (this.#items.length || this.#edit) {
      this.#emptyPlaceholder.remove();
    } else {
      this.#list.append(this.#emptyPlaceholder);
    }
  }

  #createControls(listItem: ListItem<T>): HTMLElement {
    const controls = document.createElement('div');
    controls.className = 'controls-container fill';
    controls.createChild('div', 'controls-gradient');
    const toolbar = new Toolbar();
    toolbar.className = 'controls-buttons';
    const editButton = new ToolbarButton(i18nString(UIStrings.editString), 'edit', undefined, 'edit-item');
    editButton.addEventListener('Click', () => {
      // Looked up at the press, not when the row was made, since the neighbours may have changed
      // since. The last item has none, which puts the editor at the end.
      const next = this.#items[this.#items.indexOf(listItem) + 1];
      this.#startEditing(listItem.item, listItem.element, next?.element ?? null);
    });
    toolbar.appendToolbarItem(editButton);
    const removeButton = new ToolbarButton(i18nString(UIStrings.removeString), 'bin', undefined, 'remove-item');
    removeButton.addEventListener('Click', () => {
      // Taken before the request, because the item can no longer be found once the delegate has
      // removed it.
      const index = this.#items.indexOf(listItem);
      this.#delegate.removeItemRequested(listItem.item, index);
      ARIAUtils.alert(i18nString(UIStrings.removedItem));
      // The item that moved up now has this index. If the last of three goes, index 2 becomes 1;
      // if the only one goes, the result is -1 and the list element takes the focus.
      this.#focusItem(Math.min(index, this.#items.length - 1));
    });
    toolbar.appendToolbarItem(removeButton);
    controls.append(toolbar);
    return controls;
  }

  #focusItem(index: number): void {
    // No row matches -1, and a row that isn't editable doesn't take the focus. Both cases end in
    // the fallback below.
    this.#items[index]?.element.focus();
    if (!this.element.hasFocus()) {
      // Focusable, because otherwise the focus would go to the page.
      this.#list.tabIndex = -1;
      this.#list.focus();
      this.#list.addEventListener('blur', () => this.#list.removeAttribute('tabindex'), {once: true});
    }
  }

  #startEditing(item: T, element: HTMLElement | null, insertBefore: HTMLElement | null): void {
    // Pressing Edit for the item already being edited keeps what the user has typed. A new item
    // has no element to compare, so asking for another one replaces the first editor.
    if (element && this.#edit?.element === element) {
      return;
    }
    this.#stopEditing();
    // Comes before the item is hidden, since hiding it takes the focus away from the button
    // inside.
    const focusRestorer = new ElementFocusRestorer(this.element);
    this.#toggleEditing(true);
    element?.classList.add('hidden');
    const editor = this.#delegate.beginEdit(item);
    // Has to be set before the placeholder is updated, which checks for an open edit.
    this.#edit = {item, element, editor, focusRestorer};
    this.#updatePlaceholder();
    this.#list.insertBefore(editor.element, insertBefore);
    // Comes after the insertion, because an element outside the document can neither scroll into
    // view nor take the focus. For a new item no row has `null` as its element, so the search
    // gives -1, the index that validators expect.
    editor.beginEdit(
      item,
      this.#items.findIndex(candidate => candidate.element === element),
      i18nString(element ? UIStrings.saveString : UIStrings.addString),
      () => this.#commitEditing(),
      () => this.#stopEditing(),
    );
  }

  #commitEditing(): void {
    const {item, element, editor} = this.#edit!;
    const index = element ? this.#items.findIndex(candidate => candidate.element === element) : this.#items.length - 1;
    // Ends the edit before the delegate is told: while `#edit` is set, `showItems` would only put
    // the new items aside. That is also why the fields of the edit are read first.
    this.#stopEditing();
    this.#delegate.commitEdit(item, editor, !element);
    ARIAUtils.alert(i18nString(UIStrings.changesSaved));
    // Goes by index, because the delegate may have replaced the rows.
    this.#focusItem(index);
  }

  #stopEditing(): void {
    const edit = this.#edit;
    if (!edit) {
      return;
    }
    // Cleared first, so that the placeholder and `showItems` below see no open edit, and a nested
    // call returns at once.
    this.#edit = null;
    this.#toggleEditing(false);
    // This order matters: hidden elements can't take the focus, and removed ones have already lost it.
    edit.element?.classList.remove('hidden');
    edit.focusRestorer.restore();
    edit.editor.element.remove();
    this.#updatePlaceholder();
    const items = this.#nextItems;
    // Emptied before the items are shown, so that they are shown only once.
    this.#nextItems = null;
    if (items) {
      this.showItems(items);
    }
  }

  #toggleEditing(isEditing: boolean): void {
    this.#list.classList.toggle('list-editing', isEditing);
    this.element.classList.toggle('list-editing', isEditing);
  }
}

/** A control of its owner's own making. */
export interface CustomEditorControl<V = unknown> extends HTMLElement {
  value: V;
}

export type EditorControl = HTMLInputElement | HTMLSelectElement | CustomEditorControl<string>;

/**
 * An invalid result without a message still marks the control and blocks the commit, but adds no
 * text.
 */
export interface ValidatorResult {
  valid: boolean;
  errorMessage?: string;
}

/** Judges a control; the item is the one being edited, its index -1 for a new one. */
export type Validator<T, C = EditorControl> = (item: T, index: number, control: C) => ValidatorResult;

interface EditedItem<T> {
  item: T;
  index: number;
  commit: () => void;
  cancel: () => void;
}

/** The form in which an item is edited. The owner places the controls that it creates into `contentElement()`. */
export class Editor<T> {
  readonly element = document.createElement('div');
  readonly #contentElement: HTMLElement;
  readonly #commitButton: Button;
  readonly #errorMessages: HTMLElement;
  /**
   * Kept in the order of creation, which decides the control that is focused first and the order
   * of the messages. A name used twice keeps only the later control.
   */
  readonly #controls = new Map<string, {control: EditorControl; validator: Validator<T>}>();
  /**
   * Null before the first edit and after a commit or cancel, which makes each of the two callbacks
   * usable once.
   */
  #edited: EditedItem<T> | null = null;

  constructor() {
    this.element.className = 'editor-container';
    this.element.toggleAttribute('data-takes-escape', true);
    this.element.setAttribute('jslog', `${VisualLogging.pane('editor').track({resize: true})}`);
    this.element.addEventListener('keydown', event => {
      // Listens on the whole form, so Escape also works from the buttons. While text is being
      // composed with an input method, the key belongs to that.
      if (event.key === 'Escape' && !event.isComposing) {
        event.consume(true);
        this.#cancel();
      }
    });
    this.#contentElement = this.element.createChild('div', 'editor-content');
    this.#contentElement.addEventListener('keydown', event => {
      // Listens on the controls only, so Enter on the cancel button still cancels. A select keeps
      // the key for itself.
      if (event.key === 'Enter' && !event.isComposing && !(event.target instanceof HTMLSelectElement)) {
        event.consume(true);
        this.#commit();
      }
    });
    const buttons = this.element.createChild('div', 'editor-buttons');
    this.#commitButton = createTextButton('', () => this.#commit(), {variant: 'primary', jslogContext: 'commit'});
    buttons.append(
      createTextButton(i18nString(UIStrings.cancelString), () => this.#cancel(), {jslogContext: 'cancel'}),
      this.#commitButton,
    );
    this.#errorMessages = this.element.createChild('div', 'list-widget-input-validation-error');
    ARIAUtils.markAsAlert(this.#errorMessages);
  }

  contentElement(): HTMLElement {
    return this.#contentElement;
  }

  createInput(name: string, type: string, title: string, validator: Validator<T>): HTMLInputElement {
    const input = createInput('', type, name);
    input.placeholder = title;
    ARIAUtils.setLabel(input, title);
    input.addEventListener('input', () => this.requestValidation());
    this.#controls.set(name, {control: input, validator});
    return input;
  }

  createSelect(name: string, options: readonly string[], validator: Validator<T>, title?: string): HTMLSelectElement {
    const select = document.createElement('select');
    select.setAttribute('jslog', `${VisualLogging.dropDown(name).track({change: true})}`);
    select.append(...options.map(option => createOption(option, option, toKebabCase(option))));
    if (title) {
      Tooltip.install(select, title);
      ARIAUtils.setLabel(select, title);
    }
    select.addEventListener('input', () => this.requestValidation());
    // Leaving the select shows the errors of the form even if no other option was chosen.
    select.addEventListener('blur', () => {
      // It also loses the focus when the edit ends.
      if (this.#edited) {
        this.requestValidation();
      }
    });
    this.#controls.set(name, {control: select, validator});
    return select;
  }

  /** The owner calls `requestValidation` when the control's value has changed. */
  createCustomControl<C extends CustomEditorControl>(
    name: string,
    controlClass: new () => C,
    validator: Validator<T, C>,
  ): C {
    // The map has a single type for all controls, hence the casts. They hold because a validator
    // is only ever called with the control stored beside it.
    const control = new controlClass();
    this.#controls.set(name, {
      control: control as unknown as EditorControl,
      validator: validator as unknown as Validator<T>,
    });
    return control;
  }

  control(name: string): EditorControl {
    const entry = this.#controls.get(name);
    if (!entry) {
      throw new Error(`Control with name ${name} does not exist, please verify.`);
    }
    return entry.control;
  }

  requestValidation(): void {
    this.#validate(true);
  }

  /** For the list: starts an edit, which ends with one call of `commit` or `cancel`. */
  beginEdit(item: T, index: number, commitButtonTitle: string, commit: () => void, cancel: () => void): void {
    // Set before the focus moves and validation runs, as validators are given this item and index.
    // The delegate has to fill the controls before this call, or the first validation would judge
    // old values.
    this.#edited = {item, index, commit, cancel};
    this.#commitButton.textContent = commitButtonTitle;
    this.element.scrollIntoView({block: 'nearest'});
    const [first] = this.#controls.values();
    first?.control.focus();
    this.#validate(false);
  }

  /** A new form shows no errors yet, but can't be committed if it has any. */
  #validate(showErrors: boolean): void {
    // Without an edit, validators get null as the item and -1 as the index.
    const {item = null, index = -1} = this.#edited ?? {};
    let isValid = true;
    const messages: string[] = [];
    // Goes through all the controls even after one has failed, so that each gets its mark set or
    // removed. Two failing inputs with the message "empty" give "empty", a line break and "empty".
    for (const {control, validator} of this.#controls.values()) {
      const {valid, errorMessage} = validator(item as T, index, control);
      control.classList.toggle('error-input', showErrors && !valid);
      ARIAUtils.setInvalid(control, showErrors && !valid);
      if (showErrors && errorMessage) {
        messages.push(errorMessage);
      }
      isValid &&= valid;
    }
    this.#errorMessages.replaceChildren(
      ...messages.flatMap((message, i) => (i ? [document.createElement('br'), message] : [message])),
    );
    // Also keeps Enter from committing, as `#commit` checks this same state.
    this.#commitButton.disabled = !isValid;
  }

  #commit(): void {
    if (!this.#commitButton.disabled) {
      const edited = this.#edited;
      // Cleared before the callback, which takes the form out of the list: a select that loses the
      // focus by that must not validate again.
      this.#edited = null;
      edited?.commit();
    }
  }

  #cancel(): void {
    const edited = this.#edited;
    this.#edited = null;
    edited?.cancel();
  }
}
