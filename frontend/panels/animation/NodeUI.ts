/*
 * Keeps the links and timeline rows of one animated node in step with the state of that node. Rows
 * are made first with createNewRow(); nodeResolved() then fills the left side with one link per
 * row. Whether the node has left the page is held in the CSS class animation-node-removed, not in
 * a field, and nodeChanged() combines that class with the current DOMNode flavor to show the
 * selection.
 */
import {Linkifier} from '#core/common/registration/Linkifier.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

/** The rows of one animated node: its links on the left, a row for each of its animations on the right. */
export class NodeUI {
  readonly element = document.createElement('div');
  readonly #description: HTMLElement;
  readonly #timeline: HTMLElement;
  #node: DOMNode | null = null;

  constructor() {
    this.element.className = 'animation-node-row';
    this.#description = this.element.createChild('div', 'animation-node-description');
    this.#description.setAttribute('jslog', `${VisualLogging.tableCell('description').track({resize: true})}`);
    this.#timeline = this.element.createChild('div', 'animation-node-timeline');
    this.#timeline.setAttribute('jslog', `${VisualLogging.tableCell('timeline').track({resize: true})}`);
    ARIAUtils.markAsApplication(this.#timeline);
  }

  /** Called once all rows exist, and again when the page's document has been replaced, and the node with it. */
  nodeResolved(node: DOMNode): void {
    // A repeated call with the same node keeps its links and only updates the classes.
    if (node !== this.#node) {
      this.#node = node;
      void this.#showLinks(node);
    }
    this.element.classList.toggle('animation-node-removed', !node.ownerDocument);
    this.nodeChanged();
  }

  /** Each row gets a link. */
  async #showLinks(node: DOMNode): Promise<void> {
    // The rows are counted before the await, so a row added later gets no link until another node
    // is resolved.
    const links = await Promise.all(Array.from(this.#timeline.children, () => Linkifier.linkify(node)));
    // Another node may have been resolved during the await; its own call fills the description,
    // and these links are dropped.
    if (node === this.#node) {
      for (const link of links) {
        link.addEventListener('click', () => userMetrics.actionTaken(Action.AnimatedNodeDescriptionClicked));
      }
      this.#description.replaceChildren(...links);
    }
  }

  createNewRow(): HTMLElement {
    return this.#timeline.createChild('div', 'animation-timeline-row');
  }

  nodeRemoved(): void {
    this.element.classList.add('animation-node-removed');
    // Has to follow the class change, because nodeChanged() reads the class to take the selection
    // away.
    this.nodeChanged();
  }

  hasActiveNode(): boolean {
    // nodeRemoved() keeps #node, so the class has to be checked as well.
    return this.#node !== null && !this.element.classList.contains('animation-node-removed');
  }

  nodeChanged(): void {
    const isSelected = this.hasActiveNode() && this.#node === Context.instance().flavor(DOMNode);
    this.element.classList.toggle('animation-node-selected', isSelected);
  }
}
