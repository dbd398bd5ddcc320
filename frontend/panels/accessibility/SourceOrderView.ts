/*
 * Lets the user switch on a page overlay that numbers the children of the selected node in source
 * order. The sidebar calls setNodeAsync at each update, which loads the children if needed,
 * decides what the section shows and picks the overlay model. The user's choice is kept apart from
 * the checkbox, so it outlasts nodes without element children. checkboxClicked then draws or hides
 * the overlay, both after a click and when a new node arrives with the choice still on.
 */
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {NodeType} from '#core/sdk/dom/NodeType.ts';
import type {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AccessibilitySubPane} from './AccessibilitySubPane.ts';

const UIStrings = {
  sourceOrderViewer: 'Source Order Viewer',
  noSourceOrderInformation: 'No source order information available',
  thereMayBeADelayInDisplaying: 'There may be a delay in displaying source order for elements with many children',
  showSourceOrder: 'Show source order',
} as const;
const str_ = i18n.registerUIStrings('panels/accessibility/SourceOrderView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The delay warning appears from this count on: 299 children leave it hidden, 300 show it.
 */
const MANY_CHILDREN = 300;

/** Draws on the page in which order the source has the children of the selected node. */
export class SourceOrderSubPane extends AccessibilitySubPane {
  readonly #noNodeInfo = this.createInfo(i18nString(UIStrings.noSourceOrderInformation));
  readonly #warning = this.createInfo(i18nString(UIStrings.thereMayBeADelayInDisplaying));
  readonly #label = CheckboxLabel.create(i18nString(UIStrings.showSourceOrder), false);
  readonly #checkbox = this.#label.checkboxElement;
  /** Stays set for the next node that has children. */
  #checked = false;
  #overlayModel: OverlayModel | null = null;

  constructor() {
    super(i18nString(UIStrings.sourceOrderViewer));
    this.element.setAttribute('jslog', `${VisualLogging.section('source-order-viewer')}`);
    this.#label.classList.add('source-order-checkbox');
    this.#checkbox.setAttribute('jslog', `${VisualLogging.toggle().track({click: true})}`);
    this.#checkbox.addEventListener('click', () => {
      // Only a click changes the remembered choice. Setting checked from script fires no click
      // event, so setNodeAsync can clear the box without losing it.
      this.#checked = this.#checkbox.checked;
      this.checkboxClicked();
    });
    this.element.append(this.#label);
    this.#show(false, 0);
  }

  #show(hasChildren: boolean, count: number): void {
    this.#noNodeInfo.classList.toggle('hidden', hasChildren);
    this.#warning.classList.toggle('hidden', count < MANY_CHILDREN);
    this.#label.classList.toggle('hidden', !hasChildren);
  }

  async setNodeAsync(node: DOMNode | null): Promise<void> {
    const isSame = node === this.node();
    if (!isSame) {
      // The overlay belongs to the old node and possibly to another target, so it is hidden
      // through the old model before that is let go. An update for the same node leaves it
      // standing.
      this.#overlayModel?.hideSourceOrderInOverlay();
      this.#overlayModel = null;
    }
    super.setNode(node);
    if (!node) {
      return;
    }
    const count = node.childNodeCount();
    // Children that are already loaded are used as they are; otherwise one level is fetched.
    const children = count ? (node.children() ?? (await node.getSubtree(1, false))) : null;
    // Another node may have been set while the children were loading, and its own call takes care
    // of the display.
    if (node !== this.node()) {
      return;
    }
    // Text and comments count as child nodes but have no place in the overlay. A paragraph with
    // one text node has a count of 1 and still gets the "no information" line.
    const hasChildren = Boolean(children?.some(child => child.nodeType() === NodeType.ELEMENT_NODE));
    this.#show(hasChildren, count);
    this.#checkbox.checked = hasChildren && this.#checked;
    if (hasChildren) {
      this.#overlayModel = node.domModel().overlayModel();
      if (this.#checked) {
        // Draws again for the new node, since the overlay of the previous one was hidden above.
        this.checkboxClicked();
      }
    } else {
      this.#overlayModel?.hideSourceOrderInOverlay();
      this.#overlayModel = null;
    }
  }

  checkboxClicked(): void {
    const node = this.node();
    // The model is null until a node with element children is set, so there is nothing to draw on
    // before that.
    if (!node || !this.#overlayModel) {
      return;
    }
    if (this.#checkbox.checked) {
      userMetrics.actionTaken(Action.SourceOrderViewActivated);
      this.#overlayModel.highlightSourceOrderInOverlay(node);
    } else {
      this.#overlayModel.hideSourceOrderInOverlay();
    }
  }
}
