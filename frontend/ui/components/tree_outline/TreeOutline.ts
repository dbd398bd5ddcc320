import {keyIsArrowKey} from '#core/platform/KeyboardUtilities.ts';
import {html, nothing, render, repeat} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {codeHighlighterStyles} from '../code_highlighter/codeHighlighterStyles.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {
  findNextNodeForTreeOutlineKeyboardNavigation,
  getLoadedChildren,
  getNodeChildren,
  getPathToTreeNode,
  isExpandableNode,
  type TreeNode,
  trackDOMNodeToTreeNode,
} from './TreeOutlineUtils.ts';
import styles from './treeOutline.css?inline';
import '../../../Images/Images.ts';

export interface TreeOutlineData<T> {
  tree: ReadonlyArray<TreeNode<T>>;
  defaultRenderer: (node: TreeNode<T>, state: {isExpanded: boolean}) => unknown;
  /** Shows a node, puts its children in its place, or hides it with all that is below it. */
  filter?: (treeNodeData: T) => FilterOption | undefined;
  compact?: boolean;
}

export type FilterOption = 'SHOW' | 'FLATTEN';

/** Shows the data of the node as they are. */
export function defaultRenderer<T>(node: TreeNode<T>): unknown {
  return html`${node.treeNodeData}`;
}

class NodeEvent<T> extends Event {
  readonly data: {node: TreeNode<T>};

  constructor(name: string, node: TreeNode<T>) {
    super(name, {bubbles: true, composed: true});
    this.data = {node};
  }
}

export class ItemSelectedEvent<T> extends NodeEvent<T> {
  static readonly eventName = 'itemselected';
  constructor(node: TreeNode<T>) {
    super(ItemSelectedEvent.eventName, node);
  }
}

export class ItemMouseOverEvent<T> extends NodeEvent<T> {
  static readonly eventName = 'itemmouseover';
  constructor(node: TreeNode<T>) {
    super(ItemMouseOverEvent.eventName, node);
  }
}

export class ItemMouseOutEvent<T> extends NodeEvent<T> {
  static readonly eventName = 'itemmouseout';
  constructor(node: TreeNode<T>) {
    super(ItemMouseOutEvent.eventName, node);
  }
}

let lastTreeNumber = 0;

/**
 * A tree drawn from data: the owner says what the nodes are and how they look; the element loads children when they are
 * first seen, and keeps what is expanded and selected.
 *
 * Attributes: "nowrap", "toplevelbordercolor" (a colour), "clickabletitle" (a click on a node also expands it) and
 * "animated".
 */
export class TreeOutline<T> extends HTMLElement {
  static readonly observedAttributes = ['toplevelbordercolor'];

  readonly #shadow = this.attachShadow({mode: 'open'});
  /** Unique for each tree, because a render replaces a pending one with the same label. */
  readonly #renderLabel = `TreeOutline render ${++lastTreeNumber}`;
  #data: TreeOutlineData<T> = {tree: [], defaultRenderer};
  readonly #expanded = new Map<string, boolean>();
  readonly #itemToNode = new WeakMap<HTMLLIElement, TreeNode<T>>();
  #selectedId: string | null = null;
  /** The node to select once its item is there. */
  #pendingFocusId: string | null = null;
  #hasRendered = false;
  /** What the render needs and isn't loaded yet. */
  readonly #missing = new Set<TreeNode<T>>();
  /** By id, as of the last render and the one before it. */
  #drawnChildren = new Map<string, ReadonlyArray<TreeNode<T>>>();
  #drawnBefore = this.#drawnChildren;

  get data(): Pick<TreeOutlineData<T>, 'tree' | 'defaultRenderer'> {
    const {tree, defaultRenderer} = this.#data;
    return {tree, defaultRenderer};
  }

  set data(data: TreeOutlineData<T>) {
    this.#data = data;
    if (!this.#hasRendered) {
      this.#selectedId = data.tree[0]?.id ?? null;
    }
    void this.#render();
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles, codeHighlighterStyles);
    void this.#render();
  }

  attributeChangedCallback(_name: string, _before: string | null, color: string | null): void {
    this.style.setProperty('--top-level-border', color ? `1px solid ${color}` : 'none');
  }

  // Expanding

  /** Expands the nodes down to the given depth, roots being at depth 0. */
  async expandRecursively(maxDepth = 2): Promise<void> {
    await Promise.all(this.#data.tree.map(node => this.#expandRecursively(node, maxDepth)));
    await this.#render();
  }

  async #expandRecursively(node: TreeNode<T>, levelsBelow: number): Promise<void> {
    if (!isExpandableNode(node)) {
      return;
    }
    this.#setExpanded(node, true);
    if (levelsBelow > 0) {
      const children = await this.#loadVisibleChildren(node);
      await Promise.all(children.map(child => this.#expandRecursively(child, levelsBelow - 1)));
    }
  }

  async collapseAllNodes(): Promise<void> {
    this.#expanded.clear();
    await this.#render();
  }

  /** Collapses the node of a rendered item, and every expanded one below it. */
  async collapseChildrenOfNode(item: HTMLLIElement): Promise<void> {
    const node = this.#itemToNode.get(item);
    if (node) {
      await this.#collapseRecursively(node);
      await this.#render();
    }
  }

  async #collapseRecursively(node: TreeNode<T>): Promise<void> {
    if (isExpandableNode(node) && this.#isExpanded(node)) {
      const children = await this.#loadVisibleChildren(node);
      await Promise.all(children.map(child => this.#collapseRecursively(child)));
      this.#setExpanded(node, false);
    }
  }

  async expandToAndSelectTreeNode(node: TreeNode<T>): Promise<void> {
    await this.expandToAndSelectTreeNodeId(node.id);
  }

  async expandToAndSelectTreeNodeId(id: string): Promise<void> {
    const path = await getPathToTreeNode(this.#data.tree, id);
    if (!path) {
      throw new Error(`Could not find node with id ${id} in the tree.`);
    }
    await this.expandNodeIds(path.slice(0, -1).map(node => node.id));
    await this.focusNodeId(id);
  }

  expandNodeIds(ids: readonly string[]): Promise<void> {
    for (const id of ids) {
      this.#expanded.set(id, true);
    }
    return this.#render();
  }

  focusNodeId(id: string): Promise<void> {
    this.#pendingFocusId = id;
    return this.#render();
  }

  #isExpanded({id}: TreeNode<T>): boolean {
    return this.#expanded.get(id) ?? false;
  }

  readonly #setExpanded = ({id}: TreeNode<T>, isExpanded: boolean): void => {
    this.#expanded.set(id, isExpanded);
  };

  // Children

  /**
   * A node that isn't loaded is added to `missing`. Until it is, it keeps the children that were drawn for its id, so
   * that new data change neither the scroll offset nor the focus.
   */
  #knownChildren(node: TreeNode<T>, missing: Set<TreeNode<T>>): ReadonlyArray<TreeNode<T>> {
    const loaded = getLoadedChildren(node);
    if (!loaded) {
      missing.add(node);
    }
    const children = loaded ?? this.#drawnChildren.get(node.id) ?? this.#drawnBefore.get(node.id) ?? [];
    this.#drawnChildren.set(node.id, children);
    return children;
  }

  /** As far as they are known; what isn't loaded is added to `missing`. */
  #visibleChildren(node: TreeNode<T>, missing: Set<TreeNode<T>>): ReadonlyArray<TreeNode<T>> {
    const children = this.#knownChildren(node, missing);
    const shown = this.#data.filter ? this.#filterChildren(children, missing) : children;
    return shown.length || missing.size ? shown : children;
  }

  #filterChildren(children: ReadonlyArray<TreeNode<T>>, missing: Set<TreeNode<T>>): Array<TreeNode<T>> {
    return children.flatMap(child => {
      const option = this.#data.filter!(child.treeNodeData);
      const isNeeded = child.id === this.#selectedId || child.id === this.#pendingFocusId || this.#isExpanded(child);
      if (option === 'SHOW' || isNeeded) {
        return [child];
      }
      if (option !== 'FLATTEN' || !isExpandableNode(child)) {
        return [];
      }
      return this.#filterChildren(this.#knownChildren(child, missing), missing);
    });
  }

  async #loadVisibleChildren(node: TreeNode<T>): Promise<ReadonlyArray<TreeNode<T>>> {
    for (;;) {
      const missing = new Set<TreeNode<T>>();
      const children = this.#visibleChildren(node, missing);
      if (!missing.size) {
        return children;
      }
      await Promise.all([...missing].map(getNodeChildren));
    }
  }

  // Drawing

  async #render(): Promise<void> {
    await RenderCoordinator.write(this.#renderLabel, () => this.#draw());
    const focused = this.#pendingFocusId === null ? null : this.#findItem(this.#pendingFocusId);
    if (focused) {
      this.#pendingFocusId = null;
      await this.#selectItem(focused, true);
    }
  }

  #draw(): void {
    this.#missing.clear();
    this.#drawnBefore = this.#drawnChildren;
    this.#drawnChildren = new Map();
    const focused = this.#shadow.activeElement;
    const focusedIndex = focused ? this.#items().indexOf(focused as HTMLLIElement) : -1;
    const {tree, compact} = this.#data;
    this.#hasRendered ||= tree.length > 0;
    render(
      html`<div class=${compact ? 'wrapping-container compact' : 'wrapping-container'}>
        <ul role="tree" @keydown=${this.#onKeyDown}>
          ${this.#renderNodes(tree, 0)}
        </ul>
      </div>`,
      this.#shadow,
    );
    // Tab goes to the selected node, or to the first one if the selected node is gone.
    const items = this.#items();
    const tabStop = items.find(item => this.#itemToNode.get(item)!.id === this.#selectedId) ?? items[0];
    for (const item of items) {
      item.tabIndex = item === tabStop ? 0 : -1;
    }
    if (focusedIndex >= 0 && !this.#shadow.activeElement) {
      // The focused item is gone, so the keys go on from the one in its place.
      items[Math.min(focusedIndex, items.length - 1)]?.focus({preventScroll: true});
    }
    if (this.#missing.size) {
      void this.#loadMissing([...this.#missing]);
    }
  }

  async #loadMissing(nodes: ReadonlyArray<TreeNode<T>>): Promise<void> {
    const results = await Promise.allSettled(nodes.map(getNodeChildren));
    for (const result of results) {
      if (result.status === 'rejected') {
        console.error('The children of a tree node could not be loaded', result.reason);
      }
    }
    if (results.some(({status}) => status === 'fulfilled')) {
      await this.#render();
    }
  }

  #renderNodes(nodes: ReadonlyArray<TreeNode<T>>, depth: number): unknown {
    return repeat(
      nodes,
      ({id}) => id,
      (node, index) => this.#renderNode(node, depth, nodes.length, index),
    );
  }

  #renderNode(node: TreeNode<T>, depth: number, setSize: number, index: number): unknown {
    const isExpandable = isExpandableNode(node);
    const isExpanded = this.#isExpanded(node);
    const isSelected = node.id === this.#selectedId;
    let children: unknown = nothing;
    if (isExpandable && isExpanded) {
      const missing = new Set<TreeNode<T>>();
      const visibleChildren = this.#visibleChildren(node, missing);
      for (const child of missing) {
        this.#missing.add(child);
      }
      children = html`<ul role="group">${this.#renderNodes(visibleChildren, depth + 1)}</ul>`;
    }
    const classes = [
      isExpandable && 'parent',
      isExpandable && isExpanded && 'expanded',
      isSelected && 'selected',
      depth === 0 && 'is-top-level',
      this.#data.compact && 'compact',
    ];
    const jslog = VisualLogging.treeItem(node.jslogContext).track({
      click: true,
      keydown: 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight|Enter|Space|Home|End',
    });
    const renderer = node.renderer ?? this.#data.defaultRenderer;
    return html`<li
      role="treeitem"
      aria-setsize=${setSize}
      aria-posinset=${index + 1}
      aria-level=${depth + 1}
      aria-expanded=${isExpandable ? isExpanded : nothing}
      class=${classes.filter(Boolean).join(' ')}
      jslog=${jslog}
      track=${trackDOMNodeToTreeNode(this.#itemToNode, node)}
      @click=${this.#onItemClick}
    >
      <span
        class="arrow-and-key-wrapper"
        @mouseover=${() => this.dispatchEvent(new ItemMouseOverEvent(node))}
        @mouseout=${() => this.dispatchEvent(new ItemMouseOutEvent(node))}
      >
        <span
          class="arrow-icon"
          jslog=${VisualLogging.expand().track({click: true})}
          @click=${(event: Event) => this.#onArrowClick(event, node)}
        ></span>
        <span class="tree-node-key" data-node-key=${String(node.treeNodeData)}>${renderer(node, {isExpanded})}</span>
      </span>
      ${children}
    </li>`;
  }

  #items(): HTMLLIElement[] {
    return [...this.#shadow.querySelectorAll('li')].filter(item => this.#itemToNode.has(item));
  }

  #findItem(id: string): HTMLLIElement | null {
    return this.#items().find(item => this.#itemToNode.get(item)!.id === id) ?? null;
  }

  // Selecting

  /** A key or a click only moves the mark. */
  async #selectItem(item: HTMLLIElement, draws = false): Promise<void> {
    const node = this.#itemToNode.get(item);
    if (node) {
      this.#selectedId = node.id;
      // At once, so that the next key counts from here, and the focus isn't taken back from where the user has gone.
      item.focus();
      if (!this.#moveMark(item) || draws) {
        await this.#render();
      }
      this.dispatchEvent(new ItemSelectedEvent(node));
    }
  }

  /**
   * Marks the selected item without drawing all others again, which takes long in a long tree. Returns false if the one that
   * was selected before is only shown for that, so that the rows change.
   */
  #moveMark(item: HTMLLIElement): boolean {
    const before = this.#shadow.querySelector<HTMLLIElement>('li.selected');
    before?.classList.remove('selected');
    item.classList.add('selected');
    for (const tabStop of this.#shadow.querySelectorAll<HTMLLIElement>('li[tabindex="0"]')) {
      tabStop.tabIndex = -1;
    }
    item.tabIndex = 0;
    const left = before && this.#itemToNode.get(before);
    const {filter} = this.#data;
    return !left || !filter || filter(left.treeNodeData) === 'SHOW' || this.#isExpanded(left);
  }

  #toggle(node: TreeNode<T>): void {
    if (isExpandableNode(node)) {
      this.#setExpanded(node, !this.#isExpanded(node));
      void this.#render();
    }
  }

  readonly #onItemClick = (event: Event): void => {
    event.stopPropagation();
    const item = event.currentTarget as HTMLLIElement;
    if (this.hasAttribute('clickabletitle')) {
      this.#toggle(this.#itemToNode.get(item)!);
    }
    void this.#selectItem(item);
  };

  #onArrowClick(event: Event, node: TreeNode<T>): void {
    event.stopPropagation();
    this.#toggle(node);
  }

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    const item = event.target as HTMLLIElement;
    const node = this.#itemToNode.get(item);
    if (!node) {
      // The key belongs to something that a renderer put into a node.
      return;
    }
    const {key} = event;
    let next: HTMLLIElement | undefined;
    if (key === 'Home') {
      [next] = this.#items();
    } else if (key === 'End') {
      next = this.#items().at(-1);
    } else if (keyIsArrowKey(key)) {
      next = findNextNodeForTreeOutlineKeyboardNavigation({
        currentDOMNode: item,
        currentTreeNode: node,
        direction: key,
        setNodeExpandedState: this.#setExpanded,
      });
    } else if (key === 'Enter' || key === ' ') {
      this.#toggle(node);
    } else {
      return;
    }
    event.preventDefault();
    if (item.ariaExpanded === String(!this.#isExpanded(node))) {
      // At once, so that the next key doesn't lead into what this one has collapsed.
      this.#draw();
    }
    if (next) {
      void this.#selectItem(next);
    }
  };
}

customElements.define('rorezuvu-tree-outline', TreeOutline);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-tree-outline': TreeOutline<unknown>;
  }

  interface HTMLElementEventMap {
    itemselected: ItemSelectedEvent<unknown>;
    itemmouseover: ItemMouseOverEvent<unknown>;
    itemmouseout: ItemMouseOutEvent<unknown>;
  }
}
