/*
 * Shows detached DOM subtrees in a two-column grid: the subtree itself and the number of its
 * nodes. The grid makes one row for each info it is given; the count is taken at once, while the
 * DOM tree is built only when the row's first cell is drawn. Marking relies on backend node ids: a
 * tree row whose id is among the info's retained ids gets a dot, a class and, below the top row,
 * its own tooltip.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {ElementsTreeElement} from '#panels/elements/tree/ElementsTreeElement.ts';
import {ElementsTreeOutline} from '#panels/elements/tree/ElementsTreeOutline.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {DataGridImpl} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';

const UIStrings = {
  detachedElementsList: 'Detached elements list',
  detachedNodes: 'Detached nodes',
  nodeSize: 'Node count',
  retainedNode: 'Retained Node',
  node: 'Node',
  detachedTreeNode: 'Detached Tree Node',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/detached/DetachedElementsDataGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Adds up each node's own child count, plus one for the root. A count includes children that
 * aren't listed in `children`: a root with childNodeCount 2 and one listed child with
 * childNodeCount 3 gives 1 + 2 + 3 = 6. The loop also visits what is pushed to the queue while it
 * runs.
 */
function countNodes(root: Protocol.DOM.Node): number {
  let count = 1;
  const queue = [root];
  for (const node of queue) {
    count += node.childNodeCount ?? 0;
    for (const child of node.children ?? []) {
      queue.push(child);
    }
  }
  return count;
}

class DetachedElementsDataGridNode extends DataGridNode {
  readonly #model: DOMModel;
  readonly #info: Protocol.DOM.DetachedElementInfo;
  #tree?: HTMLElement;

  constructor(model: DOMModel, info: Protocol.DOM.DetachedElementInfo) {
    super({'detached-node-count': String(countNodes(info.treeNode))});
    this.#model = model;
    this.#info = info;
  }

  override createCell(columnId: string): HTMLElement {
    if (columnId !== 'detached-node') {
      return super.createCell(columnId);
    }
    const cell = this.createTD(columnId);
    // Kept, so that a cell created again shows the same tree instead of a new one.
    this.#tree ??= this.#buildTree();
    cell.append(this.#tree);
    return cell;
  }

  #buildTree(): HTMLElement {
    const outline = ElementsTreeOutline.forNode(DOMNode.create(this.#model, null, false, this.#info.treeNode), false);
    const retained = new Set(this.#info.retainedNodeIds);
    const mark = (element: TreeElement): void => {
      const row = element as ElementsTreeElement;
      // A closing tag stands for the same node as its opening row, so that node would otherwise be
      // marked twice.
      if (!row.node || row.isClosingTag()) {
        return;
      }
      const isRetained = retained.has(row.node().backendNodeId());
      if (isRetained) {
        const dot = new Icon();
        dot.data = {iconName: 'small-status-dot', color: 'var(--icon-error)', width: '12px', height: '12px'};
        dot.style.verticalAlign = 'middle';
        row.markupElement.before(dot);
        row.listItemElement.classList.add('detached-elements-detached-node');
      }
      const title = isRetained ? UIStrings.retainedNode : UIStrings.node;
      // A row right below the root is named as the top of the subtree, even if its node is
      // retained.
      row.tooltip = i18nString(row.parent?.root ? UIStrings.detachedTreeNode : title);
    };
    // The listener below is added after the outline is built, so the first row has to be marked by
    // hand. The others get their mark when the outline attaches them.
    mark(outline.firstChild()!);
    outline.addEventListener('ElementAttached', ({data}) => mark(data));
    return outline.element;
  }
}

/** A row for each detached subtree, drawn as a DOM tree in which the retained nodes have a dot. */
export class DetachedElementsDataGrid extends DataGridImpl {
  constructor(model: DOMModel, infos: Protocol.DOM.DetachedElementInfo[]) {
    super({
      displayName: i18nString(UIStrings.detachedElementsList),
      columns: [
        {id: 'detached-node', title: i18nString(UIStrings.detachedNodes), sortable: false, weight: 4},
        {
          id: 'detached-node-count',
          title: i18nString(UIStrings.nodeSize),
          sortable: false,
          weight: 1,
          disclosure: true,
        },
      ],
    });
    this.setStriped(true);
    for (const info of infos) {
      this.rootNode().appendChild(new DetachedElementsDataGridNode(model, info));
    }
  }
}
