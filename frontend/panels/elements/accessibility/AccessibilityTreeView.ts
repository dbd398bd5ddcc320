/*
 * Shows the accessibility tree in an outline and keeps its selection in step with the DOM tree.
 * Being shown starts observing the models, fetches the root, draws the tree and then opens it at
 * the remembered node; hiding removes the listeners again. Selecting a row reports its DOM node to
 * the owner, while `revealAndSelectNode` works the other way round. Both share `#inspectedNode`,
 * which stops a selection from going back and forth. Model updates either start again from a new
 * root or just redraw.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {AccessibilityModel} from '#core/sdk/accessibility/AccessibilityModel.ts';
import type {AccessibilityNode} from '#core/sdk/accessibility/AccessibilityNode.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {type ItemSelectedEvent, TreeOutline} from '#ui/components/tree_outline/TreeOutline.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {html} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '../components/AccessibilityTreeNode.ts';
import {
  type AXTreeNode,
  getNodeId,
  loadAXNodeAndAncestors,
  rootAXNodeOfFrame,
  toAXTreeNodes,
} from './AccessibilityTreeUtils.ts';

const UIStrings = {
  switchToAccessibilityTree: 'Switch to Accessibility Tree view',
  switchToDomTree: 'Switch to DOM Tree view',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/accessibility/AccessibilityTreeView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The active one lies over the accessibility tree and leads back to the DOM tree. */
export function createTreeToggle(isActive: boolean, onClick: () => void): Button {
  const button = new Button();
  // The title names the view that a click leads to, so the active button offers the DOM tree.
  const title = i18nString(isActive ? UIStrings.switchToDomTree : UIStrings.switchToAccessibilityTree);
  button.data = {
    variant: 'toolbar',
    iconName: 'person',
    active: isActive,
    title,
    jslogContext: 'toggle-accessibility-tree',
  };
  button.className = isActive ? 'axtree-button active' : 'axtree-button';
  button.addEventListener('click', onClick);
  return button;
}

/**
 * A missing name or role becomes an empty string, and missing properties an empty list, so the row
 * element needs no null checks.
 */
function renderRow({treeNodeData: node, id}: AXTreeNode): unknown {
  const data = {
    id,
    ignored: node.ignored(),
    name: String(node.name()?.value ?? ''),
    role: String(node.role()?.value ?? ''),
    properties: node.properties() ?? [],
  };
  return html`<rorezuvu-accessibility-tree-node .data=${data}></rorezuvu-accessibility-tree-node>`;
}

/** Whether the node is replaced by its children. */
function isFlattened(node: AccessibilityNode): boolean {
  // A 'generic' node without a name is flattened, while one named "Menu" keeps its row.
  return node.ignored() || (node.role()?.value === 'generic' && !node.name()?.value);
}

/** Loading may fail, for example when the page navigates. The tree then stays as it is. */
const warn = (error: unknown): void => console.warn(error);

/** The accessibility tree of the page and its frames, in place of the DOM tree. */
export class AccessibilityTreeView extends VBox {
  readonly #tree = new TreeOutline<AccessibilityNode>();
  /**
   * The root of the outermost frame. Null makes the next `refreshAccessibilityTree` fetch it.
   */
  #root: AccessibilityNode | null = null;
  /**
   * The node last selected here or handed in from outside; it is also where the tree opens when it
   * is shown.
   */
  #inspectedNode: DOMNode | null = null;

  constructor(toggleButton: HTMLElement, onNodeSelected: (node: DOMNode) => void) {
    super();
    const container = this.contentElement.createChild('div', 'accessibility-tree-view-container');
    container.setAttribute('jslog', `${VisualLogging.tree('full-accessibility')}`);
    container.append(toggleButton, this.#tree);
    const nodeOf = (event: Event) => (event as ItemSelectedEvent<AccessibilityNode>).data.node.treeNodeData;
    this.#tree.addEventListener('itemselected', event =>
      nodeOf(event)
        .deferredDOMNode()
        ?.resolve(node => {
          // The DOM node is resolved asynchronously and may be null. A node that is already the
          // inspected one is not reported, so a selection that came from outside does not return
          // to its sender.
          if (node && node !== this.#inspectedNode) {
            this.#inspectedNode = node;
            onNodeSelected(node);
          }
        }),
    );
    this.#tree.addEventListener('itemmouseover', event => nodeOf(event).highlightDOMNode());
    this.#tree.addEventListener('itemmouseout', () => OverlayModel.hideDOMNodeHighlight());
  }

  /** Creates the models on first use only, because they make the page compute its accessibility tree. */
  override wasShown(): void {
    TargetManager.instance().observeModels(AccessibilityModel, this, {scoped: true});
    // No updates are heard while the view is hidden, so a root kept from before may be out of date
    // and is fetched anew.
    this.#root = null;
    // The tree must have its data before a path in it can be expanded, hence the order.
    this.refreshAccessibilityTree()
      .then(() => this.#inspectedNode && this.loadSubTreeIntoAccessibilityModel(this.#inspectedNode))
      .catch(warn);
  }

  override willHide(): void {
    TargetManager.instance().unobserveModels(AccessibilityModel, this);
    // Takes the update listener off each model, so that a hidden view does no redrawing.
    for (const model of TargetManager.instance().models(AccessibilityModel, {scoped: true})) {
      this.modelRemoved(model);
    }
  }

  override focus(): void {
    // Focus that is already inside the view stays where it is. Otherwise it goes to the one
    // focusable row, which lies in the outline's shadow root.
    if (!this.hasFocus()) {
      this.#tree.shadowRoot?.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
    }
  }

  modelAdded(model: AccessibilityModel): void {
    model.addEventListener('TreeUpdated', this.#treeUpdated, this);
  }

  modelRemoved(model: AccessibilityModel): void {
    // Must name the same method and the same `this` as `modelAdded`, or the listener would not be
    // found.
    model.removeEventListener('TreeUpdated', this.#treeUpdated, this);
  }

  async refreshAccessibilityTree(): Promise<void> {
    // A root that is already known, such as one just delivered by an update, is used without
    // another request.
    if (!this.#root) {
      const frame = FrameManager.instance().getOutermostFrame();
      if (!frame) {
        throw new Error('No top frame');
      }
      this.#root = (await rootAXNodeOfFrame(frame.id)) ?? null;
      if (!this.#root) {
        throw new Error('No root');
      }
    }
    // Draws first, since the expansion works on the data just set, and then opens the tree one
    // level deep.
    this.renderTree();
    await this.#tree.expandRecursively(1);
  }

  renderTree(): void {
    if (this.#root) {
      // Updates replace the node objects in the model.
      const root = this.#root.accessibilityModel().axNodeForId(this.#root.id()) ?? this.#root;
      this.#tree.data = {
        tree: toAXTreeNodes(root),
        defaultRenderer: renderRow,
        // Flattened nodes lose their row, but their children still appear, one level higher.
        filter: node => (isFlattened(node) ? 'FLATTEN' : 'SHOW'),
      };
    }
  }

  async loadSubTreeIntoAccessibilityModel(node: DOMNode): Promise<void> {
    const path = await loadAXNodeAndAncestors(node);
    // The path also holds ancestors and the nodes of embedding frames, so the counterpart is
    // picked by its backend id. Without a match the tree is left unchanged.
    const found = path.find(each => each.backendDOMNodeId() === node.backendNodeId());
    if (found) {
      // Expanding a flattened node by its id would show it.
      await this.#tree.expandNodeIds(path.filter(each => !isFlattened(each)).map(getNodeId));
      // Comes after the expansion, because a row can take the focus only once its ancestors are
      // open.
      await this.#tree.focusNodeId(getNodeId(found));
    }
  }

  revealAndSelectNode(node: DOMNode): void {
    if (node !== this.#inspectedNode) {
      this.#inspectedNode = node;
      // While the view is hidden the node is only remembered, and `wasShown` opens the tree there
      // later.
      if (this.isShowing()) {
        this.loadSubTreeIntoAccessibilityModel(node).catch(warn);
      }
    }
  }

  /** Remembers where to open the tree when it is shown. */
  selectedNodeChanged(node: DOMNode): void {
    if (!this.isShowing()) {
      // For HTML and BODY the document is remembered instead, or the node itself if it has no
      // document. A DIV is remembered as it is.
      this.#inspectedNode = (/^(HTML|BODY)$/.test(node.nodeName()) && node.ownerDocument) || node;
    }
  }

  #treeUpdated({data: {root}}: {data: {root?: AccessibilityNode}}): void {
    // Only a new root of the outermost frame replaces the whole tree. An update without a root, or
    // with that of an embedded frame, just redraws and leaves `#root` alone.
    if (root && root.getFrameId() === FrameManager.instance().getOutermostFrame()?.id) {
      // Set before the refresh, which would otherwise draw the old root.
      this.#root = root;
      this.#tree
        .collapseAllNodes()
        .then(() => this.refreshAccessibilityTree())
        .catch(warn);
    } else {
      this.renderTree();
    }
  }
}
