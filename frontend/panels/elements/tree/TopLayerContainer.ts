/*
 * Keeps a list of shortcuts to the nodes that the DOM model reports as top layer elements, and
 * puts a numbered badge on the row of each listed node that has one. An update fetches the ids,
 * takes down the old badges and shortcuts, builds new ones and then shows or hides the container.
 * The map from node to shortcut links both sides: badges lead to shortcuts through it, and
 * rowAdded() looks there to see whether a new row concerns it.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DOMNodeShortcut} from '#core/sdk/dom/DOMNodeShortcut.ts';
import {createLinkAdorner} from '../AdornerManager.ts';
import {IndentedRow} from './IndentedRow.ts';
import {ShortcutTreeElement} from './ShortcutTreeElement.ts';

const isBackdrop = (node?: DOMNode | null): boolean => node?.nodeName() === '::backdrop';

function shortcutTo(node: DOMNode): ShortcutTreeElement {
  return new ShortcutTreeElement(
    new DOMNodeShortcut(node.domModel().target(), node.backendNodeId(), 0, node.nodeName()),
  );
}

/** The row "#top-layer", which lists a document's open dialogs and popovers. Hidden while there are none. */
export class TopLayerContainer extends IndentedRow {
  readonly #document: DOMNode;
  readonly #throttler = new Throttler(1);
  /** In the order of the top layer. */
  readonly #shortcuts = new Map<DOMNode, ShortcutTreeElement>();

  constructor(document: DOMNode) {
    super('#top-layer');
    this.#document = document;
    this.hidden = true;
  }

  throttledUpdateTopLayerElements(): Promise<void> {
    return this.#throttler.schedule(() => this.updateTopLayerElements());
  }

  async updateTopLayerElements(): Promise<void> {
    const model = this.#document.domModel();
    const nodes = ((await model.getTopLayerElements()) ?? []).map(id => model.nodeForId(id));
    // The map is the only record of which nodes carry a badge, so the badges must go before it is
    // cleared.
    for (const node of this.#shortcuts.keys()) {
      this.outline()?.treeElementByNode.get(node)?.adorners?.removeAdornersByType('top-layer');
    }
    this.#shortcuts.clear();
    this.removeChildren();
    for (const [index, node] of nodes.entries()) {
      // Ids without a known node and nodes of other documents, such as those in frames, are passed
      // over here.
      if (node?.ownerDocument === this.#document && !isBackdrop(node)) {
        const shortcut = shortcutTo(node);
        this.#shortcuts.set(node, shortcut);
        this.appendChild(shortcut);
        // A backdrop comes right before its element: for [::backdrop, dialog], index 0 is skipped
        // and index 1 gets a row with the backdrop below it. At index 0 the lookup gives
        // undefined, which counts as no backdrop.
        if (isBackdrop(nodes[index - 1])) {
          shortcut.appendChild(shortcutTo(nodes[index - 1]!));
        }
      }
    }
    this.hidden = !this.#shortcuts.size;
    this.#updateAdorners();
  }

  /** A row that is made after the list was fetched still gets its badge. */
  rowAdded(node: DOMNode): void {
    if (this.#shortcuts.has(node)) {
      this.#updateAdorners();
    }
  }

  #updateAdorners(): void {
    let number = 0;
    for (const [node, shortcut] of this.#shortcuts) {
      const adorners = this.outline()?.treeElementByNode.get(node)?.adorners;
      adorners?.adorn(
        createLinkAdorner('top-layer', () => shortcut.revealAndSelect(), {text: `top-layer (${++number})`}),
      );
    }
  }
}
