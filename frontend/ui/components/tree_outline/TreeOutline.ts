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

/** Longer lists are drawn in blocks, each once it comes near the visible area. */
const MAX_WHOLE_LIST = 500;
const BLOCK_SIZE = 100;
/** The usual height of a row, for the room of those that aren't drawn. */
const ROW_HEIGHT = 22;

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
  /** The blocks of long lists that have been near the visible area, or that a key or a selection has led to. */
  readonly #drawnBlocks = new Set<string>();
  /** The selected node or the one to be, with its ancestors. They are drawn wherever they are. */
  #path: ReadonlySet<string> = new Set();
  #loading: Promise<void> | undefined;
  // The margin is unknown to some browsers, which then draw a block when it is seen.
  readonly #gaps = new IntersectionObserver(entries => void this.#drawNearBlocks(entries), {
    scrollMargin: '1000px',
  } as IntersectionObserverInit);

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
    this.#drawnBlocks.clear();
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
    const ancestors = path.slice(0, -1).map(node => node.id);
    await this.expandNodeIds(ancestors);
    await this.focusNodeId(id, ancestors);
  }

  expandNodeIds(ids: readonly string[]): Promise<void> {
    for (const id of ids) {
      this.#expanded.set(id, true);
    }
    return this.#render();
  }

  /** A node that may be far down in a long list is only found with its ancestors. */
  focusNodeId(id: string, ancestors: readonly string[] = []): Promise<void> {
    this.#pendingFocusId = id;
    this.#path = new Set([...ancestors, id]);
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
      await this.#selectItem(focused);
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
          ${this.#renderNodes(tree, 0, '')}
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
    this.#gaps.disconnect();
    for (const gap of this.#shadow.querySelectorAll('[data-block]')) {
      this.#gaps.observe(gap);
    }
    this.#loading = this.#missing.size ? this.#loadMissing([...this.#missing]) : undefined;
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
      await this.#loading;
    }
  }

  #renderNodes(nodes: ReadonlyArray<TreeNode<T>>, depth: number, parentId: string): unknown {
    // The blocks beside it are drawn as well, so that their nodes have their children when keys arrive there.
    const selected = nodes.findIndex(node => this.#path.has(node.id));
    const rows: Array<{id: string; draw: () => unknown}> = [];
    for (let start = 0; start < nodes.length; start += BLOCK_SIZE) {
      const block = nodes.slice(start, start + BLOCK_SIZE);
      const id = `${start} ${parentId}`;
      const isBeside = start <= selected + BLOCK_SIZE && selected < start + 2 * BLOCK_SIZE;
      if (!start || nodes.length <= MAX_WHOLE_LIST || isBeside) {
        this.#drawnBlocks.add(id);
      }
      if (this.#drawnBlocks.has(id)) {
        for (const [index, node] of block.entries()) {
          rows.push({id: node.id, draw: () => this.#renderNode(node, depth, nodes.length, start + index)});
        }
      } else {
        const height = ROW_HEIGHT * (block.length + block.filter(node => this.#isExpanded(node)).length);
        rows.push({
          id,
          draw: () => html`<li role="none" data-block=${id} style="height: ${height}px; border: 0"></li>`,
        });
      }
    }
    return repeat(
      rows,
      ({id}) => id,
      ({draw}) => draw(),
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
      const isLoading = missing.size > 0 && !visibleChildren.length;
      children = html`<ul role="group" aria-busy=${isLoading ? 'true' : nothing}>${this.#renderNodes(visibleChildren, depth + 1, node.id)}</ul>`;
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

  async #selectItem(item: HTMLLIElement): Promise<void> {
    const node = this.#itemToNode.get(item);
    if (node) {
      this.#selectedId = node.id;
      this.#path = new Set(this.#idsUpFrom(item));
      // At once, so that the next key counts from here, and the focus isn't taken back from where the user has gone.
      item.focus();
      await this.#render();
      this.dispatchEvent(new ItemSelectedEvent(node));
    }
  }

  *#idsUpFrom(item: HTMLLIElement): Generator<string> {
    for (let each: Element | null | undefined = item; each; each = each.parentElement?.closest('li')) {
      yield this.#itemToNode.get(each as HTMLLIElement)!.id;
    }
  }

  /** Also if it isn't drawn yet. */
  async #selectLastItem(): Promise<void> {
    const focused = this.#shadow.activeElement;
    const findLast = () => [...this.#shadow.querySelectorAll<HTMLLIElement>('[role="treeitem"], [data-block]')].at(-1)!;
    while (this.#drawBlock(findLast())) {
      await this.#loading;
    }
    if (this.#shadow.activeElement === focused) {
      await this.#selectItem(findLast());
    }
  }

  async #drawNearBlocks(entries: readonly IntersectionObserverEntry[]): Promise<void> {
    const near = entries.filter(({isIntersecting}) => isIntersecting);
    for (const {target} of near) {
      this.#drawnBlocks.add((target as HTMLElement).dataset.block!);
    }
    if (near.length) {
      await this.#render();
      const scroller = this.parentElement;
      const top = scroller?.getBoundingClientRect().top ?? 0;
      if (scroller && near.some(({boundingClientRect: gap}) => gap.top <= top && gap.bottom > top)) {
        // The browser had no row to hold in place while those above it change. It looks for one after a scroll.
        const {scrollTop} = scroller;
        scroller.scrollTop = scrollTop - 1;
        scroller.scrollTop = scrollTop;
      }
    }
  }

  /** If the item stands for a block of a long list, draws that and returns true. */
  #drawBlock({dataset: {block}}: HTMLLIElement): boolean {
    if (block) {
      this.#drawnBlocks.add(block);
      this.#draw();
    }
    return block !== undefined;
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
      void this.#selectLastItem();
    } else if (keyIsArrowKey(key)) {
      do {
        next = findNextNodeForTreeOutlineKeyboardNavigation({
          currentDOMNode: item,
          currentTreeNode: node,
          direction: key,
          setNodeExpandedState: this.#setExpanded,
        });
      } while (this.#drawBlock(next));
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
