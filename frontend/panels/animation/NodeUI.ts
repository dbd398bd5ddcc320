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
  #overlay?: HTMLElement;

  constructor() {
    this.element.className = 'animation-node-row';
    this.#description = this.element.createChild('div', 'animation-node-description');
    this.#description.setAttribute('jslog', `${VisualLogging.tableCell('description').track({resize: true})}`);
    this.#timeline = this.element.createChild('div', 'animation-node-timeline');
    this.#timeline.setAttribute('jslog', `${VisualLogging.tableCell('timeline').track({resize: true})}`);
    ARIAUtils.markAsApplication(this.#timeline);
  }

  /** Called for each animation of the node, so each of their rows gets a link. */
  nodeResolved(node: DOMNode): void {
    this.#node = node;
    this.nodeChanged();
    void Linkifier.linkify(node).then(link => {
      link.addEventListener('click', () => userMetrics.actionTaken(Action.AnimatedNodeDescriptionClicked));
      this.#description.append(link);
    });
    if (!node.ownerDocument) {
      this.nodeRemoved();
    }
  }

  createNewRow(): HTMLElement {
    return this.#timeline.createChild('div', 'animation-timeline-row');
  }

  nodeRemoved(): void {
    this.element.classList.add('animation-node-removed');
    this.#overlay ??= this.#description.createChild('div', 'animation-node-removed-overlay');
    this.#node = null;
  }

  hasActiveNode(): boolean {
    return this.#node !== null;
  }

  nodeChanged(): void {
    const isSelected = this.#node !== null && this.#node === Context.instance().flavor(DOMNode);
    this.element.classList.toggle('animation-node-selected', isSelected);
  }
}
