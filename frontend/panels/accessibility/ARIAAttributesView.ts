/*
 * Lists the ARIA attributes of the selected DOM node as rows of name and value, and lets a value
 * be edited in place. The pane builds one row per matching attribute; a click on a row's text
 * opens a prompt on the value, with completions taken from the ARIA metadata. Enter or leaving the
 * field commits and Escape cancels, and both paths drop the prompt before they report back to the
 * pane. Pane and rows share the editing state: while a row has a prompt, a refresh for the same
 * node waits for that report.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import type {Attribute, DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {isBeingEdited, markBeingEdited} from '#ui/legacy/dom/ElementHelpers.ts';
import type {Suggestions} from '#ui/legacy/editing/SuggestBox.ts';
import {TextPrompt} from '#ui/legacy/editing/TextPrompt.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AccessibilitySubPane} from './AccessibilitySubPane.ts';
import {ariaMetadata} from './ARIAMetadata.ts';

const UIStrings = {
  ariaAttributes: 'ARIA Attributes',
  noAriaAttributes: 'No ARIA attributes',
} as const;
const str_ = i18n.registerUIStrings('panels/accessibility/ARIAAttributesView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Limits the displayed text alone; the row keeps the full value, and editing puts it back.
 */
const MAX_VALUE_LENGTH = 10000;

/**
 * Written without the `aria-` prefix, which is added below. Single spaces must part the names,
 * since a double space would yield a bare `aria-` entry.
 */
const ARIA_NAMES =
  'activedescendant atomic autocomplete braillelabel brailleroledescription busy checked colcount colindex colindextext ' +
  'colspan controls current describedby description details disabled dropeffect errormessage expanded flowto grabbed ' +
  'haspopup hidden invalid keyshortcuts label labelledby level live modal multiline multiselectable orientation owns ' +
  'placeholder posinset pressed readonly relevant required roledescription rowcount rowindex rowindextext rowspan ' +
  'selected setsize sort valuemax valuemin valuenow valuetext';

/**
 * `role` carries no prefix and is listed by itself, while `busy` becomes `aria-busy`.
 */
export const ARIAAttributeNames: ReadonlySet<string> = new Set([
  'role',
  ...ARIA_NAMES.split(' ').map(name => `aria-${name}`),
]);

/** The ARIA attributes of the selected node, to be edited in place. */
export class ARIAAttributesPane extends AccessibilitySubPane {
  readonly #noPropertiesInfo = this.createInfo(i18nString(UIStrings.noAriaAttributes));
  readonly #tree = this.createTreeOutline();
  /**
   * Set when setNode comes during an edit of the same node; the next #list clears it.
   */
  #isOutdated = false;

  constructor() {
    super(i18nString(UIStrings.ariaAttributes));
    this.element.setAttribute('jslog', `${VisualLogging.section('aria-attributes')}`);
  }

  /**
   * The cast holds because #list is what fills the tree, and it appends rows of this type alone.
   */
  #editedRow(): ARIAAttributesTreeElement | undefined {
    const rows = this.#tree.rootElement().children() as ARIAAttributesTreeElement[];
    return rows.find(row => row.isEditing());
  }

  /** During an edit, the rows are updated only when it ends. */
  override setNode(node: DOMNode | null): void {
    const edited = this.#editedRow();
    if (edited && node === this.node()) {
      this.#isOutdated = true;
      return;
    }
    // Another node is coming, so the open edit is written first. The commit may rebuild the rows
    // through editingEnded, and at this point that still concerns the old node.
    edited?.commit();
    super.setNode(node);
    this.#list();
  }

  editingEnded(): void {
    if (this.#isOutdated) {
      this.#list();
    }
  }

  #list(): void {
    this.#isOutdated = false;
    this.#tree.removeChildren();
    const node = this.node();
    if (!node) {
      return;
    }
    const attributes = node.attributes().filter(attribute => this.isARIAAttribute(attribute));
    for (const attribute of attributes) {
      this.#tree.appendChild(new ARIAAttributesTreeElement(this, node, attribute));
    }
    // The message and the tree exclude each other: without a matching attribute the message shows,
    // with one or more the tree does.
    this.#noPropertiesInfo.classList.toggle('hidden', attributes.length > 0);
    this.#tree.element.classList.toggle('hidden', !attributes.length);
  }

  isARIAAttribute({name}: Attribute): boolean {
    // The match is exact, so an `aria-` name that is missing from the list gets no row.
    return ARIAAttributeNames.has(name);
  }
}

export class ARIAAttributesTreeElement extends TreeElement {
  readonly #pane: ARIAAttributesPane;
  /** The node that the typed value is for, even if the pane shows another one by then. */
  readonly #node: DOMNode;
  readonly #attribute: Attribute;
  /**
   * Assigned by populateListItem when the row is attached; startEditing and removePrompt rely on
   * it.
   */
  #valueElement!: HTMLElement;
  #prompt: ARIAAttributePrompt | null = null;

  constructor(pane: ARIAAttributesPane, node: DOMNode, attribute: Attribute) {
    super('');
    this.#pane = pane;
    this.#node = node;
    // A copy, so that the commit compares with the value this row was built from, even if the
    // node's own attribute object changes meanwhile.
    this.#attribute = {...attribute};
    this.selectable = false;
  }

  static createARIAValueElement(value: string): HTMLElement {
    const element = document.createElement('span');
    element.className = 'monospace';
    element.textContent = trimMiddle(value, MAX_VALUE_LENGTH);
    return element;
  }

  override onattach(): void {
    this.populateListItem();
    this.listItemElement.addEventListener('click', event => {
      // A click on the empty part of the row has the list item itself as its target and starts no
      // edit.
      if (event.target !== this.listItemElement) {
        event.consume();
        this.startEditing();
      }
    });
  }

  populateListItem(): void {
    this.listItemElement.removeChildren();
    this.appendNameElement(this.#attribute.name);
    this.listItemElement.createChild('span', 'separator').textContent = ':\u00A0';
    this.appendAttributeValueElement(this.#attribute.value);
  }

  appendNameElement(name: string): void {
    this.listItemElement.createChild('span', 'ax-name monospace').textContent = name;
  }

  appendAttributeValueElement(value: string): void {
    this.#valueElement = ARIAAttributesTreeElement.createARIAValueElement(value);
    this.listItemElement.append(this.#valueElement);
  }

  isEditing(): boolean {
    return this.#prompt !== null;
  }

  startEditing(): void {
    const element = this.#valueElement;
    // Clicks inside the field that is already open arrive here too, and must not attach a second
    // prompt.
    if (isBeingEdited(element)) {
      return;
    }
    markBeingEdited(element, true);
    // Shortened texts can't be edited.
    element.textContent = this.#attribute.value;
    // Attributes that take free text give an empty list, which leaves the prompt without
    // completions.
    this.#prompt = new ARIAAttributePrompt(ariaMetadata().valuesForProperty(this.#attribute.name));
    this.#prompt.setAutocompletionTimeout(0);
    const proxy = this.#prompt.attachAndStartEditing(element, () => this.commit());
    proxy.addEventListener('keydown', event => this.editingValueKeyDown(event));
    element.getComponentSelection()?.selectAllChildren(element);
  }

  editingValueKeyDown(event: KeyboardEvent): void {
    // During input method composition, Enter and Escape belong to the composition and must not end
    // the edit.
    if (event.isComposing) {
      return;
    }
    if (event.key === 'Enter') {
      this.commit();
      event.consume(true);
    } else if (event.key === 'Escape') {
      this.editingCancelled();
      event.consume(true);
    }
  }

  /** Ends the editing, and writes the text, with the completion that is previewed, if it is new. */
  commit(): void {
    if (this.#prompt) {
      // The text has to be read here, before editingCommitted detaches the prompt.
      this.editingCommitted(this.#prompt.textWithCurrentSuggestion());
    }
  }

  editingCommitted(text: string): void {
    // With the prompt gone first, isEditing is false when the write below leads to a setNode, so
    // that refresh isn't put off.
    this.removePrompt();
    if (text !== this.#attribute.value) {
      this.#node.setAttributeValue(this.#attribute.name, text);
    }
    this.#pane.editingEnded();
  }

  editingCancelled(): void {
    this.removePrompt();
    // Rebuilds the row from the stored value, which discards the typed text and shortens a long
    // value again.
    this.populateListItem();
    this.#pane.editingEnded();
  }

  removePrompt(): void {
    const prompt = this.#prompt;
    // Cleared first: detaching the prompt blurs the field, which would commit again.
    this.#prompt = null;
    prompt?.detach();
    markBeingEdited(this.#valueElement, false);
  }
}

export class ARIAAttributePrompt extends TextPrompt {
  readonly #ariaCompletions: readonly string[];

  constructor(ariaCompletions: readonly string[]) {
    super();
    this.#ariaCompletions = ariaCompletions;
    this.initialize((...query) => this.buildPropertyCompletions(...query));
  }

  /**
   * An empty word after other text gives nothing unless completion is forced, while an empty field
   * offers the whole list. For a boolean attribute, `TR` is lowered to `tr` and yields `true`. The
   * completions themselves aren't lowered, so one that begins with a capital is found by an empty
   * word alone.
   */
  async buildPropertyCompletions(textBefore: string, word: string, force?: boolean): Promise<Suggestions> {
    const prefix = word.toLowerCase();
    if (!prefix && !force && textBefore) {
      return [];
    }
    return this.#ariaCompletions.filter(text => text.startsWith(prefix)).map(text => ({text}));
  }
}
