/*
 * Shows the cascade layers of the selected node as a tree. Each update asks the CSS model for the
 * node's root layer, turns the answer into tree nodes recursively, and records the path of each
 * layer in a set on the way. Revealing a layer starts an update, waits for it and then looks in
 * that set, so the set and the tree must be filled from the same answer.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ComputedStyleModel} from '#panels/elements/ComputedStyleModel.ts';
import {ElementsSidebarPane} from '#panels/elements/ElementsSidebarPane.ts';
import {defaultRenderer, TreeOutline} from '#ui/components/tree_outline/TreeOutline.ts';
import type {TreeNode} from '#ui/components/tree_outline/TreeOutlineUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  cssLayersTitle: 'CSS layers',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/LayersWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const EXPANDED_DEPTH = 5;

/** The cascade layers of the selected element, in their order. */
export class LayersWidget extends ElementsSidebarPane {
  readonly #tree = new TreeOutline<string>();
  /** The full name of each layer, as a rule gives it. */
  #paths = new Set<string>();

  constructor(model: ComputedStyleModel) {
    super(model);
    this.contentElement.classList.add('styles-layers-pane');
    this.contentElement.style.padding = 'var(--sys-size-4)';
    this.contentElement.setAttribute('jslog', `${VisualLogging.pane('css-layers')}`);
    this.contentElement.createChild('strong').textContent = i18nString(UIStrings.cssLayersTitle);
    this.contentElement.append(this.#tree);
    this.update();
  }

  override onCSSModelChanged(): void {
    this.update();
  }

  override async doUpdate(): Promise<void> {
    const node = this.computedStyleModel().elementNode();
    const root = node && (await this.cssModel()?.getRootLayer(node.id));
    // The selection can change while the request is pending. An answer for a node that is no
    // longer the selected one is dropped, and the tree keeps what it showed.
    if (root && node === this.computedStyleModel().elementNode()) {
      this.#paths = new Set();
      this.#tree.data = {tree: [this.#createNode(root, null)], defaultRenderer};
      await this.#tree.expandRecursively(EXPANDED_DEPTH);
    }
  }

  /** `path` is the names of the layers from the outermost, joined with ".". */
  async revealLayer(path: string): Promise<void> {
    this.update();
    await this.lastUpdatePromise;
    // The root's path is the empty string, so layer "a" is recorded as ".a" and its sublayer "b"
    // as ".a.b". The tree ids are these paths behind "root", as in "root.a.b".
    if (this.#paths.has(`.${path}`)) {
      await this.#tree.expandToAndSelectTreeNodeId(`root.${path}`);
    }
  }

  #createNode({name, order, subLayers}: Protocol.CSS.CSSLayerData, parentPath: string | null): TreeNode<string> {
    const readableName = name || '<anonymous>';
    let path = parentPath === null ? '' : `${parentPath}.${readableName}`;
    // Anonymous layers share their name, but ids must differ.
    path += this.#paths.has(path) ? `#${order}` : '';
    this.#paths.add(path);
    const node: TreeNode<string> = {treeNodeData: `${order}: ${readableName}`, id: `root${path}`};
    // The children are built right away rather than on expansion, so the set of paths is complete
    // before a layer is looked up.
    const children = subLayers?.toSorted((a, b) => a.order - b.order).map(layer => this.#createNode(layer, path));
    return children?.length ? {...node, children: async () => children} : node;
  }
}
