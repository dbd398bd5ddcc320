/*
 * Edits the attributes, tag name, text or outer HTML of one row's node. Starting an edit turns a
 * part of the row's markup into an editor and stores its handle in a single field, so one edit at
 * most is open per row. When the edit ends, that field is cleared first, and then the change is
 * written to the node, or to its successor if the page has replaced it meanwhile. A commit with a
 * direction goes on to the neighbouring field, but only after the write has finished, because the
 * attribute list must be up to date by then.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {holdKeys} from '#ui/legacy/dom/holdKeys.ts';
import {Config, type Controller, InplaceEditor} from '#ui/legacy/editing/InplaceEditor.ts';
import {handleElementValueModifications} from '#ui/legacy/editing/ValueStepping.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {ElementsTreeElement} from './ElementsTreeElement.ts';
import type {ElementsTreeOutline} from './ElementsTreeOutline.ts';
import {escapeAttributeValue, repairTypedQuotes} from './entities.ts';
import {MAX_ATTRIBUTE_LENGTH, NodeMarkup} from './NodeMarkup.ts';
import {canShowInlineText} from './shownNodes.ts';
import {currentPath, startTag} from './successors.ts';

const UIStrings = {
  valueIsTooLargeToEdit: '<value is too large to edit>',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/tree/RowEditor', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const EditTagBlocklist: ReadonlySet<string> = new Set(['html', 'head', 'body']);
/** The name of an attribute that is being added. */
const NEW_ATTRIBUTE = ' ';

export interface EditHandle extends Controller {
  /** Only the HTML editor has a size of its own. */
  resize?(): void;
}

/** Gets the editor of the node to write to: the page may have made the node anew during the edit. */
type Commit = (editor: RowEditor, newText: string, oldText: string, direction: string) => void;

/** Edits the node of one row in place. The `start` methods tell whether an edit is open afterwards. */
export class RowEditor {
  editing: EditHandle | null = null;
  readonly #row: ElementsTreeElement;
  readonly #node: DOMNode;

  constructor(row: ElementsTreeElement) {
    this.#row = row;
    this.#node = row.node();
  }

  /** The edit that Enter opens. */
  startEditing(): boolean {
    if (this.#row.isClosingTag()) {
      return false;
    }
    if (this.#node.nodeType() === Node.ELEMENT_NODE) {
      // Index 0 is the first attribute. An element without attributes gets a new one instead.
      return this.#editAttributeAt(0);
    }
    return this.#node.nodeType() === Node.TEXT_NODE && this.startEditingTextNode();
  }

  /** The edit of the part that was double-clicked. */
  startEditingTarget(target: Element): boolean {
    const type = this.#node.nodeType();
    if (!this.#row.selected || (type !== Node.ELEMENT_NODE && type !== Node.TEXT_NODE)) {
      return false;
    }
    if (target.closest('.webkit-html-text-node')) {
      return this.startEditingTextNode();
    }
    const name = this.attributeNameAt(target);
    if (name !== undefined) {
      // A double-click on the value selects just the value, one on the name selects the whole
      // attribute.
      return this.triggerEditAttribute(name, Boolean(target.closest('.webkit-html-attribute-value')));
    }
    return Boolean(target.closest('.webkit-html-tag-name')) && this.startEditingTagName();
  }

  attributeNameAt(target: Element): string | undefined {
    const attribute = target.closest('.webkit-html-attribute');
    return attribute ? NodeMarkup.attributeNameOf(attribute) : undefined;
  }

  triggerEditAttribute(name: string, selectValue = true): boolean {
    const attributes = this.#row.markupElement.querySelectorAll<HTMLElement>('.webkit-html-attribute');
    const span = [...attributes].find(each => NodeMarkup.attributeNameOf(each) === name);
    return Boolean(span) && this.#startEditingAttribute(span!, name, selectValue);
  }

  addNewAttribute(): boolean {
    const tag = this.#part('.webkit-html-tag');
    // Checked before the span is inserted, as an open edit would otherwise leave an empty span
    // behind in the tag.
    if (!tag || this.editing) {
      return false;
    }
    const span = document.createElement('span');
    span.className = 'webkit-html-attribute add-attribute';
    span.setAttribute('jslog', `${VisualLogging.value('new-attribute').track({change: true, resize: true})}`);
    tag.insertBefore(span, tag.lastChild);
    span.scrollIntoView({block: 'nearest', inline: 'nearest'});
    return this.#startEditingAttribute(span, NEW_ATTRIBUTE, false);
  }

  startEditingTagName(): boolean {
    const span = this.#part('.webkit-html-tag-name');
    const oldName = this.#node.nodeNameInCorrectCase();
    if (!span || EditTagBlocklist.has(oldName.toLowerCase())) {
      return false;
    }
    if (this.editing) {
      return true;
    }
    // The closing tag follows the typing. It is in the last child row if the element is expanded,
    // otherwise in this same row.
    span.addEventListener('input', () => {
      const closingName = this.#closingRow().markupElement.querySelector('.webkit-html-close-tag-name');
      closingName?.replaceChildren(`/${span.textContent}`);
    });
    const commit: Commit = (editor, text, _oldText, direction) =>
      editor.#tagNameEditingCommitted(text.trim(), oldName, direction);
    // A space can't be part of a tag name, so typing one commits the edit.
    return this.#open(span, span, commit, event => (event.key === ' ' ? 'commit' : ''));
  }

  startEditingTextNode(): boolean {
    const span = this.#part('.webkit-html-text-node');
    if (!span || this.editing) {
      return Boolean(this.editing);
    }
    // The edit starts from the node's own value, not from the text as the row displays it, since
    // the typed result is written back as the whole value.
    span.textContent = this.#textNode()?.nodeValue() ?? '';
    return this.#open(span, span, async (editor, text, oldText) => {
      const textNode = editor.#textNode();
      // Another text in a new node may be that of another item of a list.
      if (text !== oldText && textNode && (editor === this || textNode.nodeValue() === oldText)) {
        await textNode.setNodeValue(text);
      }
      editor.#redraw();
    });
  }

  #textNode(): DOMNode | null {
    // An element with inline text has no separate row for it, so the text node is its first child.
    const node = canShowInlineText(this.#node) ? this.#node.firstChild! : this.#node;
    return node.nodeType() === Node.TEXT_NODE ? node : null;
  }

  /** Commits the open HTML editor, or opens one. `done` gets whether the node was replaced. */
  async toggleEditAsHTML(done: (replaced: boolean) => void, start = true): Promise<void> {
    // A different kind of open edit isn't committed here. It falls through, and opening the HTML
    // editor then stops at the check for an open edit.
    if (this.editing?.resize) {
      this.editing.commit();
      return;
    }
    const outline = this.#row.outline();
    if (start && outline) {
      await this.#openHTMLEditor(outline, done).finally(holdKeys(outline.contentElement));
    }
  }

  async #openHTMLEditor(outline: ElementsTreeOutline, done: (replaced: boolean) => void): Promise<void> {
    const [markup, {openHTMLEditor}] = await Promise.all([this.#node.getOuterHTML(), import('./htmlEditor.ts')]);
    // Both awaits take time, in which another edit may have started or the row may have left the
    // tree.
    if (!markup || this.editing || !this.#row.outline()) {
      return;
    }
    const handle = openHTMLEditor(this.#row, markup, changed => {
      this.#setEditing(null);
      outline.setMultilineEditing(null);
      this.#row.updateTitle();
      // null means that the edit was cancelled, so nothing is written.
      if (changed === null) {
        done(false);
        return;
      }
      void this.#withCurrentNode(outline, async editor => {
        // A successor node is written to only if its HTML still equals the markup that the edit
        // began with. Otherwise the typed HTML would overwrite changes made by the page.
        const isSame = editor === this || (await editor.#node.getOuterHTML()) === markup;
        await (isSame && editor.#node.setOuterHTML(changed, error => done(!error)));
      });
    });
    this.#setEditing(handle);
    outline.setMultilineEditing(handle);
  }

  #part(selector: string): HTMLElement | null {
    return this.#row.markupElement.querySelector(selector);
  }

  #closingRow(): ElementsTreeElement {
    const last = this.#row.lastChild() as ElementsTreeElement | null;
    return this.#row.expanded && last?.isClosingTag() ? last : this.#row;
  }

  #setEditing(handle: EditHandle | null): void {
    this.editing = handle;
    // A row whose node has left the document is handed back to the outline once its edit is over.
    if (!handle && !this.#node.isRegistered()) {
      this.#row.outline()?.releaseRow(this.#row);
    }
    // Text inside a draggable element can't be selected with the mouse.
    this.#row.listItemElement.draggable = !handle;
  }

  #redraw(): void {
    // Pending updates run first, so that the expanded state and closing row used below are
    // current.
    this.#row.outline()?.runPendingUpdates();
    this.#row.updateTitle();
    this.#closingRow().updateTitle();
  }

  /** Goes on with what is at the node's place by now, if that looks the same. Nothing is written to anything else. */
  async #withCurrentNode(outline: ElementsTreeOutline, write: (editor: RowEditor) => unknown): Promise<void> {
    if (this.#node.isRegistered()) {
      await write(this);
      return;
    }
    // The tree must show the page's changes before a row can be looked up. The old node's path is
    // then resolved again, and an edit of an li with class "a" goes on only if the node found
    // there has the same start tag.
    await outline.drawChanges();
    const model = this.#node.domModel();
    const path = currentPath(this.#node);
    const node = path && model.nodeForId(await model.pushNodeByPathToFrontend(path));
    if (node && startTag(node) === startTag(this.#node)) {
      // The children are loaded because a text commit looks for its text node in the first child.
      await node.getChildNodesPromise();
      const row = outline.findTreeElement(node);
      // The row must stand for exactly this node, or the write would reach the editor of another
      // one.
      await (row?.node() === node && write(row.editor));
    }
  }

  #open(span: HTMLElement, selected: Element, commit: Commit, onKey?: (event: KeyboardEvent) => string): boolean {
    const config = new Config(
      (_span, text, oldText, _context, direction) => {
        // Read before the edit is cleared, because clearing it may release the row from its
        // outline.
        const outline = this.#row.outline();
        this.#setEditing(null);
        // A node that is still registered is written to at once. Otherwise the successor has to be
        // found first, and keys are held until that is done.
        if (this.#node.isRegistered() || !outline) {
          commit(this, text, oldText ?? '', direction);
        } else {
          const write = (editor: RowEditor) => commit(editor, text, oldText ?? '', direction);
          void this.#withCurrentNode(outline, write).finally(holdKeys(outline.contentElement));
        }
      },
      () => {
        this.#setEditing(null);
        this.#row.updateTitle();
        this.#closingRow().updateTitle();
      },
    );
    config.setPostKeydownFinishHandler(event => onKey?.(event as KeyboardEvent) ?? '');
    this.#setEditing(InplaceEditor.startEditing(span, config));
    span.ownerDocument.getSelection()?.selectAllChildren(selected);
    return true;
  }

  /** Edits the tag name for index -1, and a new attribute for an index past the last. */
  #editAttributeAt(index: number): boolean {
    if (index < 0) {
      return this.startEditingTagName();
    }
    const attribute = this.#node.attributes()[index];
    return attribute ? this.triggerEditAttribute(attribute.name) : this.addNewAttribute();
  }

  #startEditingAttribute(span: HTMLElement, name: string, selectValue: boolean): boolean {
    // An edit that is already open counts as success, and its markup must not be rebuilt.
    if (this.editing) {
      return true;
    }
    const value = this.#node.getAttribute(name) ?? '';
    const escaped = escapeAttributeValue(value, Boolean(this.#node.ownerDocument?.isXMLNode()));
    // An overlong value is shown as a short placeholder. On commit the placeholder, if it is still
    // in the text, is swapped for the real escaped value, so the name can be edited without losing
    // the value.
    const standIn = value.length > MAX_ATTRIBUTE_LENGTH ? i18nString(UIStrings.valueIsTooLargeToEdit) : null;

    // Rebuild the text without links, entities and the zero-width spaces for wrapping.
    span.replaceChildren();
    span.createChild('span', 'webkit-html-attribute-name').textContent = name;
    let selected: Element = span;
    if (value) {
      span.append('="');
      const valueSpan = span.createChild('span', 'webkit-html-attribute-value');
      valueSpan.textContent = standIn ?? escaped;
      span.append('"');
      selected = selectValue ? valueSpan : span;
    }
    const step = (event: KeyboardEvent): string => {
      handleElementValueModifications(event, span);
      return '';
    };
    const commit: Commit = (editor, text, oldText, direction) => {
      const write = async (): Promise<void> => {
        // Clearing an existing attribute is still written, as empty markup. A new attribute that
        // was left blank is not.
        if (text !== oldText && (name.trim() || text.trim())) {
          const markup = repairTypedQuotes(text);
          // The replacement is a function because a string would have sequences such as $& in the
          // value interpreted as patterns.
          await editor.#node.setAttribute(name.trim(), standIn ? markup.replace(standIn, () => escaped) : markup);
        }
        editor.#redraw();
      };
      if (!direction) {
        void write();
        return;
      }
      editor.#moveOnAfter(async () => {
        await write();
        // The write may have taken the row out of the tree, and then there is no next field to
        // open.
        if (editor.#row.treeOutline) {
          editor.#moveFromAttribute(name, text, direction === 'forward');
        }
      });
    };
    // URLs have no numbers to step. A scheme alone doesn't tell: "width: 10px" would parse as a URL, too.
    return this.#open(span, selected, commit, /^([a-z][\w+.-]*:\/|data:|blob:)/i.test(value) ? undefined : step);
  }

  /**
   * The index is looked up after the write. With id and class, going forward from class gives
   * index 2, which is past the end and opens a new attribute. Going back from id gives -1, the tag
   * name.
   */
  #moveFromAttribute(name: string, text: string, forward: boolean): void {
    const attributes = this.#node.attributes();
    const index = attributes.findIndex(attribute => attribute.name === name);
    if (index !== -1) {
      this.#editAttributeAt(forward ? index + 1 : index - 1);
    } else if (forward) {
      // The name isn't found after adding, renaming or clearing. Typed text leads on to another
      // new attribute, while blank text wraps round to the tag name.
      this.#editAttributeAt(text.trim() ? attributes.length : -1);
    } else {
      // The typed attribute is now the last one.
      this.#editAttributeAt(attributes.length - (text.trim() ? 2 : 1));
    }
  }

  #tagNameEditingCommitted(name: string, oldName: string, direction: string): void {
    const outline = this.#row.outline();
    const wasExpanded = this.#row.expanded;
    const moveOn = (row: ElementsTreeElement): void => {
      // Don't move on if the edit ended because the user clicked another row.
      if (outline?.selectedTreeElement === row) {
        // Forward opens the first attribute. Otherwise the index equals the number of attributes,
        // which opens a new one.
        row.editor.#editAttributeAt(direction === 'forward' ? 0 : row.node().attributes().length);
      }
    };
    const stay = (): void => {
      this.#redraw();
      moveOn(this.#row);
    };
    if (name === oldName) {
      stay();
      return;
    }
    this.#moveOnAfter(() =>
      this.#node.setNodeName(name, (error, node) => {
        // A renamed element is a new node with a row of its own, so editing goes on there. Without
        // such a row the old one is redrawn with its old name.
        const row = outline?.selectNodeAfterEdit(wasExpanded, error, node);
        if (row) {
          moveOn(row);
        } else {
          stay();
        }
      }),
    );
  }

  /** What is typed before the next field opens goes into it. Letters would otherwise run shortcuts of the tree. */
  #moveOnAfter(write: () => Promise<unknown>): void {
    const outline = this.#row.outline();
    // The write starts before the keys are held, and they are released whether it succeeds or
    // fails. Without an outline, finally() gets null and just passes the result on.
    void write().finally(outline && holdKeys(outline.contentElement));
  }
}
