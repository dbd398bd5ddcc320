/*
 * Draws a row that points to a node by its deferred form, so the node itself need not be loaded to
 * show it. A badge reveals the real row, and selecting this row by hand resolves the node and
 * reports it to the outline. The badge is registered while the row is bound to the tree and taken
 * out when it is unbound.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import type {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import type {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import type {DOMNodeShortcut} from '#core/sdk/dom/DOMNodeShortcut.ts';
import type {Adorner} from '#ui/components/adorners/Adorner.ts';
import {AdornerManager, createLinkAdorner} from '../AdornerManager.ts';
import {IndentedRow} from './IndentedRow.ts';

/** Stands for a node whose real row is elsewhere in the tree. */
export class ShortcutTreeElement extends IndentedRow {
  readonly shortcut: DOMNodeShortcut;
  readonly #adorner: Adorner;

  constructor(shortcut: DOMNodeShortcut) {
    super();
    this.shortcut = shortcut;
    const name = shortcut.nodeName.toLowerCase();
    const title = document.createElement('span');
    // An element named DIV is shown as "↪ <div>", a node of another type by its lower-case name
    // without brackets.
    title.createChild('span', 'elements-tree-shortcut-title').textContent =
      `↪ ${shortcut.nodeType === Node.ELEMENT_NODE ? `<${name}>` : name}`;
    this.#adorner = createLinkAdorner('reveal', () => void reveal(shortcut.deferredNode).catch(() => {}));
    this.#adorner.classList.add('adorner-reveal');
    title.createChild('div', 'adorner-container').append(this.#adorner);
    this.title = title;
  }

  deferredNode(): DeferredDOMNode {
    return this.shortcut.deferredNode;
  }

  domModel(): DOMModel {
    return this.deferredNode().domModel();
  }

  override onbind(): void {
    super.onbind();
    AdornerManager.instance().registerAdorner(this.#adorner);
  }

  override onunbind(): void {
    AdornerManager.instance().deregisterAdorner(this.#adorner);
  }

  override onselect(selectedByUser?: boolean): boolean {
    // Selection by code has no further effect. The highlight doesn't wait for the node to be
    // resolved.
    if (selectedByUser) {
      this.deferredNode().highlight();
      this.deferredNode().resolve(node => {
        // Resolving takes time and may yield no node. If the user has selected another row
        // meanwhile, reporting this one would override that choice.
        if (node && this.selected) {
          this.outline()?.rowSelected(node, false);
        }
      });
    }
    return true;
  }
}
