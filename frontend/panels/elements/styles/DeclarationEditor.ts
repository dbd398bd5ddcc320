/*
 * Makes the name or value in a style row editable, previews what is typed, and finally writes it
 * and opens the next field. Events lead to #preview, #commit or cancel; the last two both go
 * through #end, which lets just the first of them proceed and undoes what the constructor did to
 * the row. #commit then holds back further keys while #writeAndMove writes the text and picks the
 * next name or value by direction. If the page has replaced the style in the meantime, the edit
 * carries on in the successor of its row.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {cssMetadata} from '#core/sdk/css/CSSMetadata.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {holdKeys} from '#ui/legacy/dom/holdKeys.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {CSSPropertyPrompt} from './CSSPropertyPrompt.ts';
import {endsAtSemicolon} from './cssText.ts';
import type {StylePropertyTreeElement} from './StylePropertyTreeElement.ts';

const UIStrings = {
  togglePropertyAndContinueEditing: 'Toggle property and continue editing',
  openInSourcesPanel: 'Open in Sources panel',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/DeclarationEditor', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The empty direction commits without opening another field; the callback given to the prompt uses
 * it.
 */
export type MoveDirection = 'forward' | 'backward' | '';

/** An in-place edit of the name or value of a declaration. Starts on construction. */
export class DeclarationEditor {
  /** Replaced if the page has made the style anew by the time that the edit ends. */
  #row: StylePropertyTreeElement;
  readonly #isName: boolean;
  readonly #element: HTMLElement;
  readonly #prompt: CSSPropertyPrompt;
  /**
   * The text as put into the element, including the line breaks of editableValue. #writeAndMove
   * compares with it, so an untouched grid template counts as unchanged.
   */
  readonly #previousContent: string;
  /** The declaration before the edit. Previews replace that of the row. */
  #original: {name: string; value: string};
  readonly #wasExpandable: boolean;
  readonly #wasExpanded: boolean;
  #hasEnded = false;

  constructor(row: StylePropertyTreeElement, isName: boolean) {
    this.#row = row;
    this.#isName = isName;
    this.#element = isName ? row.nameElement : row.valueElement;
    // Has to be read before textContent is set below, as textsOf takes the name, and the value of
    // a new row, from the elements.
    this.#original = textsOf(row);
    this.#previousContent = isName ? this.#original.name : editableValue(this.#original);
    this.#wasExpandable = row.isExpandable();
    this.#wasExpanded = row.expanded;

    row.setExpandable(false);
    row.listItemElement.classList.add('child-editing');
    // #end sets this back to false before anything is written. If it is true again after the
    // write, another edit has begun, and #writeAndMove leaves the focus to that one.
    row.parentPane().setEditingStyle(true);
    this.#element.textContent = this.#previousContent;
    this.#element.scrollIntoView({block: 'nearest'});
    const problem = row.property.getInvalidStringForInvalidProperty();
    if (problem) {
      ARIAUtils.alert(problem);
    }

    this.#prompt = new CSSPropertyPrompt(row, isName);
    this.#prompt.setAutocompletionTimeout(0);
    this.#prompt.addEventListener('TextChanged', this.#preview, this);
    const proxy = this.#prompt.attachAndStartEditing(this.#element, () => void this.#commit(''));
    proxy.addEventListener('keydown', event => this.#onKeyDown(event));
    proxy.addEventListener('keypress', event => this.#onKeyPress(event));
    if (isName) {
      proxy.addEventListener('paste', event => this.#onPaste(event));
    }
    proxy.addEventListener('contextmenu', event => this.#showContextMenu(event));
    // With everything selected, typing replaces the old text. #isNothingTyped counts this state as
    // empty.
    this.#element.getComponentSelection()?.selectAllChildren(this.#element);
    row.navigateToSource(this.#element, true);
  }

  /**
   * Collapses a copy of the selected range to its start and stretches it back to the start of the
   * element. With 'def' selected in 'abcdef' this gives 'abc'. Null means that there is no
   * selection, unlike the empty text for a caret at the very start.
   */
  #textBeforeCaret(): string | null {
    const selection = this.#element.getComponentSelection();
    if (!selection?.rangeCount) {
      return null;
    }
    const range = selection.getRangeAt(0).cloneRange();
    range.collapse(true);
    range.setStart(this.#element, 0);
    return range.toString();
  }

  /** Whether the text is blank, or wholly selected and so about to be replaced. */
  #isNothingTyped(): boolean {
    const text = this.#prompt.text();
    return !text.trim() || this.#element.getComponentSelection()?.toString() === text;
  }

  #onKeyDown(event: KeyboardEvent): void {
    const {key, shiftKey} = event;
    // Enter or Escape may belong to the input method while it composes a character.
    if (event.isComposing) {
      return;
    }
    if (key === 'Escape') {
      void this.cancel();
    } else if (key === ' ' && this.#isName && this.#isNothingTyped()) {
      // The blank of "top: 0; left: 0": the semicolon has already moved to this name.
    } else if (key === 'Tab') {
      void this.#commit(shiftKey ? 'backward' : 'forward');
    } else if ((key === 'Enter' && !shiftKey) || (key === ' ' && this.#isName)) {
      // For someone who types 'color : red', the blank already moves on to the value. The flag
      // lets #onKeyPress swallow the colon that follows, which would otherwise land in the value.
      this.#row.awaitsColon = key === ' ';
      void this.#commit('forward');
    } else if (
      key === 'Backspace' &&
      !this.#isName &&
      this.#row.newProperty &&
      this.#textBeforeCaret() === '' &&
      !this.#element.hasSelection()
    ) {
      // Backspace at the very start of a new value leads back to the name. With a selection it
      // keeps its usual meaning of deleting that.
      void this.#commit('backward');
    } else {
      return;
    }
    event.consume(true);
  }

  #onKeyPress(event: KeyboardEvent): void {
    const {awaitsColon} = this.#row;
    // Cleared by any key press, so that just a colon directly after the blank is swallowed.
    this.#row.awaitsColon = false;
    if (!this.#isName && event.key === ':' && awaitsColon) {
      event.consume(true);
      return;
    }
    const before = this.#textBeforeCaret();
    const endsValue = event.key === ';' && before !== null && endsAtSemicolon(before);
    if (this.#isName ? event.key === ':' : endsValue) {
      event.consume(true);
      void this.#commit('forward');
    }
  }

  /** Whole declarations pasted into a name are taken as they are. */
  #onPaste(event: ClipboardEvent): void {
    const text = event.clipboardData?.getData('text/plain') ?? '';
    if (text.includes(':')) {
      event.preventDefault();
      // The pasted text replaces whatever the name held. `isPasted` keeps #writeAndMove from
      // opening the value of the first pasted declaration; it goes on after the last one.
      void this.#commit('forward', text, true);
    }
  }

  #showContextMenu(event: Event): void {
    const row = this.#row;
    if (!this.#isName) {
      event.stopPropagation();
      return;
    }
    const menu = new ContextMenu(event);
    const section = row.section();
    // Remembered as a number because cancelling and toggling can replace the rows. The toggle
    // looks the row up again after each wait.
    const index = section.rows().indexOf(row);
    const toggle = async (): Promise<void> => {
      await this.cancel();
      await section.rows()[index]?.toggleDisabled();
      section.closestPropertyForEditing(index)?.startEditingName();
    };
    if (row.property.parsedOk && !row.newProperty) {
      menu
        .defaultSection()
        .appendCheckboxItem(i18nString(UIStrings.togglePropertyAndContinueEditing), () => void toggle(), {
          checked: !row.property.disabled,
          jslogContext: 'toggle-property-and-continue-editing',
        });
    }
    menu
      .defaultSection()
      .appendItem(i18nString(UIStrings.openInSourcesPanel), () => row.navigateToSource(row.valueElement), {
        jslogContext: 'reveal-in-sources-panel',
      });
    void menu.show();
  }

  #preview(): void {
    const row = this.#row;
    // #onKeyPress and #onPaste stop the colons that they see, so this one came in some other way.
    // The text is then committed as a whole declaration.
    if (this.#isName && this.#prompt.text().includes(':')) {
      void this.#commit('forward');
      return;
    }
    if (row.isOutdated()) {
      return;
    }
    const typed = this.#prompt.textWithCurrentSuggestion();
    const text = this.#isName ? typed : `${this.#original.name}: ${typed}`;
    // Previewing these would remove the selected pseudo-element.
    const removesNode = row.node()?.pseudoType() && /^\s*(content\s*:|display:\s*none\s*$)/i.test(text);
    // A semicolon could split the text into several declarations, so it rules out the preview,
    // even inside quotes.
    if (typed.includes(';') || removesNode) {
      return;
    }
    // An empty value is previewed as no declaration, just as it is committed.
    if (!this.#isName || /:\s*\S/.test(text)) {
      void row.applyStyleText(text, false);
    } else if (row.writer.isDirty()) {
      // A bare name has no effect to show. What an earlier suggestion with a value has previewed
      // is taken back.
      void row.writer.restore();
    }
  }

  /** Returns false if the edit has already ended. */
  #end(): boolean {
    if (this.#hasEnded) {
      return false;
    }
    // Set before the steps below, so that a commit or cancel that they set off returns at once.
    this.#hasEnded = true;
    const row = this.#row;
    const hadFocus = this.#element.hasFocus();
    this.#prompt.removeEventListener('TextChanged', this.#preview, this);
    this.#prompt.detach();
    if (hadFocus) {
      row.section().element.focus({preventScroll: true});
    }
    if (this.#element.hasSelection()) {
      this.#element.getComponentSelection()?.removeAllRanges();
    }
    row.setExpandable(this.#wasExpandable);
    if (this.#wasExpanded) {
      row.expand();
    }
    row.listItemElement.classList.remove('child-editing');
    row.parentPane().setEditingStyle(false);
    return true;
  }

  async cancel(): Promise<void> {
    if (this.#end()) {
      await this.#discard();
    }
  }

  async #discard(): Promise<void> {
    const row = this.#row;
    if (row.writer.isDirty()) {
      await row.writer.restore();
    }
    if (row.newProperty) {
      row.parent?.removeChild(row);
    } else {
      row.updateTitle();
    }
  }

  /**
   * The default text is read on the call, before #end detaches the prompt.
   */
  async #commit(direction: MoveDirection, text = this.#prompt.text(), isPasted = false): Promise<void> {
    if (!this.#end()) {
      return;
    }
    const row = this.#row;
    // Not only the section, which the page may make anew meanwhile.
    const replayKeys = direction ? holdKeys(row.parentPane().contentElement) : null;
    // The held keys are replayed even if the write fails; a null is ignored by `finally`.
    await this.#writeAndMove(text.trim(), direction, isPasted).finally(replayKeys);
  }

  async #writeAndMove(input: string, direction: MoveDirection, isPasted: boolean): Promise<void> {
    let row = this.#row;
    const pane = row.parentPane();
    const isName = this.#isName;
    const isWhole = isName && input.includes(':');
    // From name forward to value, or from value backward to name.
    const staysInRow = direction === (isName ? 'forward' : 'backward') && !isPasted;

    // A new declaration is written only when the user leaves it. Until then, name and value are just text in the row.
    if (row.newProperty && staysInRow && !isWhole && (input || !isName)) {
      this.#element.textContent = input;
      if (isName) {
        row.startEditingValue();
      } else {
        row.startEditingName();
      }
      return;
    }

    const hasChanged = row.newProperty || input !== this.#previousContent.trim();
    const isOutdated = row.isOutdated();
    // What is typed next must not replace another declaration than the one that stood there.
    const findNext = isOutdated ? row.nextRow()?.rememberPlace() : undefined;
    if (isOutdated) {
      const successor = await row.findSuccessor(hasChanged);
      if (!successor) {
        if (pane.sectionList.hasFocus() && !pane.isEditingStyle) {
          // Another rule has the focus now. What is still typed must not go there.
          pane.holdFocus();
        }
        return;
      }
      // The half that wasn't edited now comes from the successor, so a change that the page made
      // to it isn't overwritten with the old text.
      this.#row = row = successor;
      this.#original = textsOf(row);
    }
    const section = row.section();
    const index = section.rows().indexOf(row);
    const {ownerStyle: style} = row.property;
    // The declarations besides this one, counted before the write. Afterwards the difference tells
    // how many the text has become: with 3 others, a total of 5 means 2 of its own, and 3 means
    // that it is gone.
    const othersCount = style.leadingProperties().length - Number(row.writer.isInStyle());
    const {name, value} = isName ? {...this.#original, name: input} : {...this.#original, value: input};
    const isIncomplete = !isWhole && (!input || (row.newProperty && !value.trim()));
    // An incomplete new declaration is dropped unwritten, and an unchanged one just loses its
    // previews. An existing one whose name or value was emptied goes on to be written as the empty
    // text, which removes it.
    if (row.newProperty ? isIncomplete : !hasChanged) {
      await this.#discard();
    } else {
      await row.applyStyleText(isIncomplete ? '' : isWhole ? input : `${name}: ${value}`, true);
      if (row.writer.wasRefused() && row.isOutdated()) {
        // The page has replaced the style while the edit was on its way.
        await this.#writeAndMove(input, direction, isPasted);
        // The repeated call has found the successor and moved the focus itself.
        return;
      }
    }
    if (!direction || row.writer.wasRefused() || pane.isEditingStyle || !section.element.isConnected) {
      pane.resetFocus();
      return;
    }

    const ownCount = style.leadingProperties().length - othersCount;
    const rows = section.rows();
    if (staysInRow && ownCount > 0) {
      rows[index]?.[isName ? 'startEditingValue' : 'startEditingName']();
    } else if (direction === 'backward') {
      const previous = rows.slice(0, index).findLast(each => !each.inherited());
      previous ? previous.startEditingValue() : section.header.moveInto('backward');
    } else {
      // Skips the declarations just written: from index 2 with 2 of its own, the search starts at
      // 4. The count can be negative if the text swallowed neighbours, hence the lower bound of 0.
      const next = isOutdated
        ? findNext?.(section)
        : rows.slice(index + Math.max(ownCount, 0)).find(each => !each.inherited());
      if (next) {
        next.startEditingName();
      } else if (row.newProperty && ownCount <= 0) {
        // A new row left empty at the end leads out of the section; another blank row would trap
        // the user there.
        section.editableSibling(true)?.header.moveInto('forward');
      } else {
        section.addNewBlankProperty().startEditingName();
      }
    }
  }
}

/** The declaration as it is edited. That of a new row isn't in its style yet. */
function textsOf({nameElement, valueElement, newProperty, property}: StylePropertyTreeElement): {
  name: string;
  value: string;
} {
  return {name: nameElement.textContent.trim(), value: newProperty ? valueElement.textContent : property.value};
}

/** Puts each row of a grid template on its own line for editing. */
function editableValue({name, value}: {name: string; value: string}): string {
  if (!cssMetadata().isGridAreaDefiningProperty(name)) {
    return value;
  }
  // Breaks the line before each quoted row, together with line names in front of it. From `[top]
  // "a b" 1fr "c d"` comes `[top] "a b" 1fr` and, on the next line, `"c d"`; trim removes the
  // break before the first.
  return value.replace(/\s*((?:\[[^\]]*\]\s*)?(?:"[^"]*"|'[^']*'))/g, '\n$1').trim();
}
