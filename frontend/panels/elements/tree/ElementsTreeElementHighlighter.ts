/*
 * Shows in the tree the node that the page asks to highlight. A request stores its node and
 * schedules #show, which closes the rows opened for the previous node, notes the closed ancestors
 * of the new row and reveals it. When the tree changes in other ways, clearState drops those
 * notes; a flag keeps the changes made by #show itself from doing so.
 */
import type {Throttler} from '#core/common/async/Throttler.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {ElementsTreeOutline} from './ElementsTreeOutline.ts';

/**
 * Expands the tree to the node under the pointer in the page, and collapses the rows it expanded for the previous node.
 */
export class ElementsTreeElementHighlighter {
  readonly #outline: ElementsTreeOutline;
  readonly #throttler: Throttler;
  /** Innermost first. */
  #openedRows: TreeElement[] = [];
  #pendingNode: DOMNode | null = null;
  #isModifyingTree = false;

  constructor(outline: ElementsTreeOutline, throttler: Throttler) {
    this.#outline = outline;
    this.#throttler = throttler;
    for (const event of ['ElementExpanded', 'ElementCollapsed', 'SelectedNodeChanged'] as const) {
      outline.addEventListener(event, this.clearState, this);
    }
    const targets = TargetManager.instance();
    targets.addModelListener(OverlayModel, 'HighlightNodeRequested', this.highlightNode, this, {scoped: true});
    targets.addModelListener(OverlayModel, 'InspectModeWillBeToggled', this.clearState, this, {scoped: true});
  }

  dispose(): void {
    // The TargetManager is shared and would otherwise go on calling this object.
    const targets = TargetManager.instance();
    targets.removeModelListener(OverlayModel, 'HighlightNodeRequested', this.highlightNode, this);
    targets.removeModelListener(OverlayModel, 'InspectModeWillBeToggled', this.clearState, this);
  }

  highlightNode({data: node}: {data: DOMNode}): void {
    if (moduleSetting<boolean>('highlight-node-on-hover-in-overlay').get()) {
      // A node of another tree counts as null, so the rows opened for the previous node still
      // close.
      this.#pendingNode = ElementsTreeOutline.forDOMModel(node.domModel()) === this.#outline ? node : null;
      // Reads the field only when it runs: the latest request wins, and after clearState() there
      // is no node to show.
      void this.#throttler.schedule(async () => this.#show(this.#pendingNode));
    }
  }

  /** Forgets the expanded rows, so that nothing the user has expanded or selected since is collapsed. */
  clearState(): void {
    if (!this.#isModifyingTree) {
      this.#openedRows = [];
      this.#pendingNode = null;
    }
  }

  #show(node: DOMNode | null): void {
    this.#isModifyingTree = true;
    this.#pendingNode = null;
    for (const row of this.#openedRows.splice(0)) {
      row.collapse();
    }
    const row = node && this.#outline.findTreeElement(node);
    // Must come before reveal(), which opens these rows. If p inside div is closed as well as div,
    // the list becomes p, div.
    for (let ancestor = row?.parent; ancestor; ancestor = ancestor.parent) {
      if (!ancestor.expanded) {
        this.#openedRows.push(ancestor);
      }
    }
    this.#outline.setHoverEffect(row);
    row?.reveal(true);
    this.#isModifyingTree = false;
  }
}
