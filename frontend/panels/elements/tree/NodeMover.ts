/*
 * Turns two gestures, dragging one row onto another and pressing an arrow key with the Ctrl
 * equivalent, into a single request to move a DOM node in the page. A drag keeps its source row
 * and the highlighted row from dragstart until drop or dragend, while the drop target is worked
 * out anew for each event from the row under the pointer. Both gestures end in the same move step,
 * which passes the outcome to the outline so that the moved node can be selected.
 */
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {ElementsTreeElement} from './ElementsTreeElement.ts';
import type {ElementsTreeOutline} from './ElementsTreeOutline.ts';

/** Moves nodes in the page, by dragging their rows or by Ctrl+Up and Ctrl+Down. */
export class NodeMover {
  readonly #outline: ElementsTreeOutline;
  #dragged: ElementsTreeElement | null = null;
  #dragOver: ElementsTreeElement | null = null;

  constructor(outline: ElementsTreeOutline) {
    this.#outline = outline;
    const element = outline.contentElement;
    element.addEventListener('dragstart', event => this.#onDragStart(event));
    element.addEventListener('dragenter', event => this.#onDragOver(event));
    element.addEventListener('dragover', event => this.#onDragOver(event));
    // Also sent when the pointer passes to another part of the tree.
    element.addEventListener('dragleave', event => {
      // relatedTarget is the element being entered. It is null when the pointer leaves the window,
      // and contains(null) is false, so the highlight is cleared then, too.
      if (!element.contains(event.relatedTarget as Node | null)) {
        this.#setDragOver(null);
      }
    });
    element.addEventListener('drop', event => this.#onDrop(event));
    // A cancelled drag, or one that ends elsewhere, sends dragend without a drop here. After a
    // drop the second call finds nothing left to clear.
    element.addEventListener('dragend', () => this.#endDrag());
    element.addEventListener('keydown', event => this.#onKeyDown(event));
  }

  #editableRowOf(event: Event): ElementsTreeElement | null {
    const row = this.#outline.rowOfEvent(event);
    return row instanceof ElementsTreeElement && row.hasEditableNode() ? row : null;
  }

  #onDragStart(event: DragEvent): void {
    const target = event.target as Element;
    // Returning without preventDefault() leaves the browser's own drag of selected text or of a
    // link working.
    if (target.nodeType !== Node.ELEMENT_NODE || target.hasSelection() || target.nodeName === 'A') {
      return;
    }
    const row = this.#editableRowOf(event);
    const node = row?.node();
    if (!row || !node || /^(BODY|HEAD)$/.test(node.nodeName()) || node.parentNode?.nodeType() === Node.DOCUMENT_NODE) {
      event.preventDefault();
      return;
    }
    event.dataTransfer!.setData('text/plain', row.markupElement.textContent.replaceAll('\u200B', ''));
    event.dataTransfer!.effectAllowed = 'copyMove';
    this.#dragged = row;
    OverlayModel.hideDOMNodeHighlight();
  }

  #dropTarget(event: DragEvent): ElementsTreeElement | null {
    const dragged = this.#dragged?.node();
    const row = this.#editableRowOf(event);
    const node = row?.node();
    // A node can't be put into its own subtree, and a move stays within one DOM model. Without a
    // dragged row there is no target.
    if (!dragged || !node || node.domModel() !== dragged.domModel() || node === dragged || dragged.isAncestor(node)) {
      return null;
    }
    // A closing tag takes the node as a child of its own element. Another row takes it as a
    // sibling, which is refused beside the root element or the doctype.
    return row?.isClosingTag() || node.parentNode?.nodeType() !== Node.DOCUMENT_NODE ? row : null;
  }

  #onDragOver(event: DragEvent): void {
    this.#setDragOver(this.#dropTarget(event));
    if (this.#dragOver) {
      // The browser permits a drop only where dragover was cancelled, so rows that are no target
      // never get a drop.
      event.preventDefault();
      event.dataTransfer!.dropEffect = 'move';
    }
  }

  #onDrop(event: DragEvent): void {
    const row = this.#dropTarget(event);
    if (row && this.#dragged) {
      event.preventDefault();
      const node = row.node();
      // Dropping on the row of an li gives its ul as parent and the li as the node to insert
      // before. Dropping on the closing tag of the ul gives the ul and null, which appends.
      this.#move(this.#dragged.node(), row.isClosingTag() ? node : node.parentNode, row.isClosingTag() ? null : node);
    }
    this.#endDrag();
  }

  #endDrag(): void {
    this.#setDragOver(null);
    this.#dragged = null;
  }

  #setDragOver(row: ElementsTreeElement | null): void {
    this.#dragOver?.listItemElement.classList.remove('elements-drag-over');
    this.#dragOver = row;
    row?.listItemElement.classList.add('elements-drag-over');
  }

  #onKeyDown(event: KeyboardEvent): void {
    const node = this.#outline.selectedDOMNode();
    if (!node || !KeyboardShortcut.eventHasCtrlEquivalentKey(event) || isEditing()) {
      return;
    }
    if (event.key === 'ArrowUp' && node.previousSibling) {
      this.#move(node, node.parentNode, node.previousSibling);
    } else if (event.key === 'ArrowDown' && node.nextSibling) {
      // With siblings A, B, C, moving A down inserts it before C and gives B, A, C. Moving B down
      // finds null behind C, so B becomes the last child.
      this.#move(node, node.parentNode, node.nextSibling.nextSibling);
    } else {
      return;
    }
    event.consume(true);
  }

  #move(node: DOMNode, parent: DOMNode | null, before: DOMNode | null): void {
    // Read before the move is sent, because the callback runs later, when the node's row may have
    // changed.
    const wasExpanded = Boolean(this.#outline.treeElementByNode.get(node)?.expanded);
    if (parent) {
      void node.moveTo(parent, before, (error, moved) => this.#outline.selectNodeAfterEdit(wasExpanded, error, moved));
    }
  }
}
