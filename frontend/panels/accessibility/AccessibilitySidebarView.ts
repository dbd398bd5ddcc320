/*
 * Keeps the sidebar's four sections in step with the DOM node selected in Context. A flavor change
 * reaches pullNode, then setNode, which stores the node and schedules doUpdate through the
 * throttler. That hands the node to the sections, requests the partial accessibility tree and
 * passes the resulting accessibility node on through accessibilityNodeCallback. DOM listeners
 * exist only while the view is shown, and they trigger the same update when the selected node
 * itself changes.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {experiments} from '#core/root/Runtime.ts';
import {AccessibilityModel} from '#core/sdk/accessibility/AccessibilityModel.ts';
import type {AccessibilityNode} from '#core/sdk/accessibility/AccessibilityNode.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import {AXNodeSubPane} from './AccessibilityNodeView.ts';
import {ARIAAttributesPane} from './ARIAAttributesView.ts';
import {AXBreadcrumbsPane} from './AXBreadcrumbsPane.ts';
import {SourceOrderSubPane} from './SourceOrderView.ts';

const NODE_EVENTS = ['AttrModified', 'AttrRemoved', 'CharacterDataModified', 'ChildNodeCountUpdated'] as const;

let instance: AccessibilitySidebarView | undefined;

/** What assistive technology knows of the selected node. */
export class AccessibilitySidebarView extends ThrottledWidget {
  readonly #sections = ViewManager.instance().createStackLocation();
  readonly #breadcrumbsSubPane = new AXBreadcrumbsPane(this);
  readonly #ariaSubPane = new ARIAAttributesPane();
  readonly #axNodeSubPane = new AXNodeSubPane();
  readonly #sourceOrderSubPane = new SourceOrderSubPane();
  #node: DOMNode | null = null;
  #axNode: AccessibilityNode | null = null;
  /** Set when the breadcrumbs select a node, which the view then shows already. */
  #skipNextPullNode = false;

  private constructor(throttlingTimeout?: number) {
    super(false, throttlingTimeout);
    for (const pane of [this.#breadcrumbsSubPane, this.#ariaSubPane, this.#axNodeSubPane, this.#sourceOrderSubPane]) {
      void this.#sections.showView(pane);
    }
    this.#sections.widget().show(this.element);
    Context.instance().addFlavorChangeListener(DOMNode, this.pullNode, this);
    this.pullNode();
  }

  static instance(options: {forceNew?: boolean; throttlingTimeout?: number} = {}): AccessibilitySidebarView {
    // With forceNew the previous view is replaced here but neither hidden nor unsubscribed from
    // Context.
    if (!instance || options.forceNew) {
      instance = new AccessibilitySidebarView(options.throttlingTimeout);
    }
    return instance;
  }

  node(): DOMNode | null {
    return this.#node;
  }

  axNode(): AccessibilityNode | null {
    return this.#axNode;
  }

  pullNode(): void {
    // The flag is good for one flavor change: the one that follows when the breadcrumbs have
    // already set the node through setNode with fromAXTree.
    if (this.#skipNextPullNode) {
      this.#skipNextPullNode = false;
    } else {
      this.setNode(Context.instance().flavor(DOMNode));
    }
  }

  setNode(node: DOMNode | null, fromAXTree = false): void {
    this.#skipNextPullNode = fromAXTree;
    this.#node = node;
    this.update();
  }

  accessibilityNodeCallback(axNode: AccessibilityNode | null): void {
    // On null, axNode and the sections keep what they showed last.
    if (!axNode) {
      return;
    }
    this.#axNode = axNode;
    // ARIA attributes belong to DOM nodes, so their section is taken out for other accessibility
    // nodes. When it returns, it goes in front of the computed properties to keep the order.
    if (axNode.isDOMNode()) {
      void this.#sections.showView(this.#ariaSubPane, this.#axNodeSubPane);
    } else {
      this.#sections.removeView(this.#ariaSubPane);
    }
    this.#axNodeSubPane.setAXNode(axNode);
    this.#breadcrumbsSubPane.setAXNode(axNode);
  }

  override async doUpdate(): Promise<void> {
    const node = this.#node;
    // The sections get the node before the check below, so that they also learn of null or of a
    // node whose target has no accessibility model.
    this.#axNodeSubPane.setNode(node);
    this.#ariaSubPane.setNode(node);
    this.#breadcrumbsSubPane.setNode(node);
    void this.#sourceOrderSubPane.setNodeAsync(node);
    const model = node?.domModel().target().model(AccessibilityModel);
    if (!node || !model) {
      return;
    }
    if (!experiments.isEnabled('full-accessibility-tree')) {
      // Drops the nodes the model holds, so that the request below fills it with current data.
      model.clear();
    }
    await model.requestPartialAXTree(node);
    // Another node may have been selected meanwhile.
    if (node === this.#node) {
      this.accessibilityNodeCallback(model.axNodeForDOMNode(node));
    }
  }

  override wasShown(): void {
    super.wasShown();
    // Changes made while the view was hidden reached no listener, so showing it fetches the data
    // again, directly and not through the throttler.
    void this.doUpdate();
    for (const event of NODE_EVENTS) {
      TargetManager.instance().addModelListener(DOMModel, event, this.onNodeChange, this, {scoped: true});
    }
  }

  override willHide(): void {
    for (const event of NODE_EVENTS) {
      TargetManager.instance().removeModelListener(DOMModel, event, this.onNodeChange, this);
    }
  }

  onNodeChange({data}: EventTargetEvent<DOMNode | {node: DOMNode}>): void {
    // Some of these events carry the node itself, others an object with a node field. Changes to
    // other nodes, ancestors included, cause no update.
    if (this.#node && (data instanceof DOMNode ? data : data.node) === this.#node) {
      this.update();
    }
  }
}
