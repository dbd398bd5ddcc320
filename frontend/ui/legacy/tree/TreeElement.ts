/*
 * Keeps the elements of a tree linked twice: as objects, by parent, siblings and a child array,
 * and in the document, where each row is followed by the list of its own children. Inserting and
 * removing change both and bind the whole subtree to the tree or release it. Children may come
 * late: expanding an element or walking over it runs `onpopulate` if it has no child array yet.
 * The selection is held both in the element and in the tree, and `select` and `deselect` change
 * the two together, in an order that matters.
 */
import {lowerBound} from '#core/platform/ArrayUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {type Config, InplaceEditor} from '#ui/legacy/editing/InplaceEditor.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {TreeOutline} from './TreeOutline.ts';
import {nextTreeElement, previousTreeElement, type TraverseInfo} from './treeTraversal.ts';

/** The element whose row a list item is. */
export const treeElementBylistItemNode = new WeakMap<Node, TreeElement>();
/** The element whose children an ordered list holds. */
export const treeElementByChildrenListNode = new WeakMap<Node, TreeElement>();

export type TreeElementComparator = (a: TreeElement, b: TreeElement) => number;

/**
 * Width in pixels of the strip at the start of a row that counts as the arrow.
 */
const DISCLOSURE_WIDTH = 10;
/** Lists of so many rows are not drawn while they are far from the view. */
const LONG_LIST = 32;
/** Of a still longer list, the later rows lie in blocks of so many, each drawn only near the view. */
const ROWS_PER_BLOCK = 100;
const DEFAULT_EXPAND_DEPTH = 3;

VisualLogging.registerParentProvider('parentTreeItem', (element: Element): Element | undefined => {
  const treeElement = treeElementBylistItemNode.get(element);
  const parentElement = treeElement?.parent?.listItemElement;
  // A row whose parent row isn't in the document is logged as a child of the tree's content
  // element.
  return parentElement?.isConnected ? parentElement : treeElement?.treeOutline?.contentElement;
});

/**
 * Rows with the same context share one string, so it is built once and not for each row.
 */
const jslogs = new Map<string | number | undefined, string>();

/** The usage mark of a row. */
export function jslogOf(context?: string | number): string {
  let jslog = jslogs.get(context);
  if (!jslog) {
    jslog = VisualLogging.treeItem()
      .parent('parentTreeItem')
      .context(context)
      .track({
        click: true,
        keydown: 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight|Backspace|Delete|Enter|Space|Home|End',
      })
      .toString();
    jslogs.set(context, jslog);
  }
  return jslog;
}

/** One row of a tree and the list of its children. Subclasses give it content and behaviour through the hooks. */
export class TreeElement {
  /**
   * Null while the element stands in no tree; until then nothing is populated and `onexpand` isn't
   * called.
   */
  treeOutline: TreeOutline | null = null;
  parent: TreeElement | null = null;
  previousSibling: TreeElement | null = null;
  nextSibling: TreeElement | null = null;
  /**
   * May be true before the element is in a tree; `insertChild` then calls `expand` again to catch
   * up on the population.
   */
  expanded = false;
  selected = false;
  toggleOnClick = false;
  root = false;
  titleElement: Node;
  readonly listItemNode: HTMLLIElement;
  readonly childrenListNode: HTMLOListElement;
  /** Stands for the disclosure arrow, which is no element, in visual logging. */
  readonly expandLoggable: object = {};
  leadingIconsElement: HTMLElement | null = null;

  /**
   * Null means not populated yet, an empty array means populated without children. Only null lets
   * `populateIfNeeded` run `onpopulate`.
   */
  #children: TreeElement[] | null = null;
  /**
   * Counts the rows appended to the last block, including the one just being added.
   */
  #rowsInLastBlock = 0;
  #title: string | Node = '';
  #tooltip = '';
  #expandable = false;
  #expandRecursively = true;
  #collapsible = true;
  #selectable = true;
  #hidden = false;
  /**
   * Makes `select` behave as if `omitFocus` had been passed.
   */
  #disableSelectFocus = false;
  #selectionElement: HTMLElement | null = null;

  constructor(title?: string | Node, expandable = false, jslogContext?: string | number) {
    this.listItemNode = document.createElement('li');
    this.titleElement = this.listItemNode.createChild('span', 'tree-element-title');
    treeElementBylistItemNode.set(this.listItemNode, this);
    this.listItemNode.setAttribute('jslog', jslogOf(jslogContext));
    ARIAUtils.markAsTreeitem(this.listItemNode);
    this.listItemNode.addEventListener('mousedown', this);
    this.listItemNode.addEventListener('click', this);
    this.listItemNode.addEventListener('dblclick', this);

    this.childrenListNode = document.createElement('ol');
    this.childrenListNode.className = 'children';
    treeElementByChildrenListNode.set(this.childrenListNode, this);
    ARIAUtils.markAsGroup(this.childrenListNode);

    if (title) {
      this.title = title;
    }
    this.setExpandable(expandable);
  }

  static getTreeElementBylistItemNode(node: Node): TreeElement | undefined {
    return treeElementBylistItemNode.get(node);
  }

  /** One object listens for all, since a tree may have very many rows. */
  handleEvent(event: Event): void {
    if (event.type === 'mousedown') {
      this.handleMouseDown(event as MouseEvent);
    } else if (event.type === 'click') {
      this.treeElementToggled(event as MouseEvent);
    } else if (event.type === 'dblclick') {
      this.handleDoubleClick(event as MouseEvent);
    } else {
      this.#markFocused(event.type === 'focus');
    }
  }

  // Structure

  hasAncestor(ancestor: TreeElement | null): boolean {
    // The element doesn't count as its own ancestor, and for null the loop doesn't start, so the
    // answer is false.
    for (let element = ancestor && this.parent; element; element = element.parent) {
      if (element === ancestor) {
        return true;
      }
    }
    return false;
  }

  hasAncestorOrSelf(ancestor: TreeElement | null): boolean {
    return this === ancestor || this.hasAncestor(ancestor);
  }

  /** Whether the element itself or one that it lies in is hidden. */
  isHidden(): boolean {
    for (let element: TreeElement | null = this; element; element = element.parent) {
      if (element.hidden) {
        return true;
      }
    }
    return false;
  }

  children(): TreeElement[] {
    // This is the live array once there is one, and otherwise a new empty one that isn't kept.
    // Change the children through the insert and remove methods, which also keep links, rows and
    // bindings right.
    return this.#children ?? [];
  }

  childCount(): number {
    return this.#children?.length ?? 0;
  }

  firstChild(): TreeElement | null {
    return this.#children?.[0] ?? null;
  }

  lastChild(): TreeElement | null {
    return this.#children?.at(-1) ?? null;
  }

  childAt(index: number): TreeElement | null {
    return this.#children?.[index] ?? null;
  }

  indexOfChild(child: TreeElement): number {
    return this.#children?.indexOf(child) ?? -1;
  }

  /** Adds a child in its sorted place when the caller or the tree has an order, else at the end. */
  appendChild(child: TreeElement, comparator?: TreeElementComparator | null): void {
    // The caller's order goes before the tree's. The search for the place relies on the children
    // being sorted by that same order already.
    const order = comparator ?? this.treeOutline?.comparator;
    const children = this.children();
    this.insertChild(child, order ? lowerBound(children, child, order) : children.length);
  }

  insertChild(child: TreeElement, index: number): void {
    if (!child) {
      throw new Error("child can't be undefined or null");
    }
    // Adding a child by hand marks the element as populated, so `onpopulate` won't run for it
    // later.
    this.#children ??= [];
    const oldParent = child.parent;
    console.assert(
      !oldParent,
      'Attempting to insert a child that is already in the tree, reparenting is not supported.',
    );
    if (oldParent) {
      // An element can only have one parent.
      if (oldParent === this && this.indexOfChild(child) < index) {
        // Taking the child out moves those behind it one place forward. With children A, B, C,
        // moving A to index 2 (before C) becomes index 1 after the removal and gives B, A, C.
        index--;
      }
      oldParent.removeChild(child);
    }

    const previous = index > 0 ? (this.#children[index - 1] ?? null) : null;
    const next = this.#children[index] ?? null;
    child.previousSibling = previous;
    child.nextSibling = next;
    if (previous) {
      previous.nextSibling = child;
    }
    if (next) {
      next.previousSibling = child;
    }
    this.#children.splice(index, 0, child);
    // Must follow the splice, because it counts the child array, as #endOfRows does further down.
    this.#rowsChanged();
    this.setExpandable(true);
    child.parent = this;

    if (this.treeOutline) {
      // A subtree may have been built before it was inserted, so each of its elements is bound
      // here and not only the child.
      for (const element of child.#subtree()) {
        this.treeOutline.bindTreeElement(element);
        element.ensureSelection();
      }
    }
    // Runs when the links and the tree are set but before the row is put into the list below.
    child.onattach();
    child.ensureSelection();
    this.treeOutline?.elementAttached(child);
    const nextRow = next?.listItemNode ?? null;
    // The next row may lie in a block, so the new row goes into whatever holds that one. Row and
    // child list are inserted before the same node, which keeps the list directly behind its row.
    const rows = nextRow?.parentNode ?? this.#endOfRows();
    rows.insertBefore(child.listItemNode, nextRow);
    rows.insertBefore(child.childrenListNode, nextRow);
    if (child.selected) {
      child.select();
    }
    // Does something only for an element that was expanded without having children yet, which is
    // what happens outside a tree; otherwise `expand` returns at once.
    if (child.expanded) {
      child.expand();
    }
  }

  removeChildAtIndex(index: number): void {
    const child = this.#children?.[index];
    if (!this.#children || !child) {
      throw new Error('childIndex out of range');
    }
    this.#children.splice(index, 1);
    this.#rowsChanged();

    const selected = this.treeOutline?.selectedTreeElement;
    if (selected?.hasAncestorOrSelf(child)) {
      // The selection moves while the child's links still stand, since they name the candidates:
      // the next sibling, else the previous one, else the parent.
      (child.nextSibling ?? child.previousSibling ?? child.parent)?.select(true);
    }
    if (child.previousSibling) {
      child.previousSibling.nextSibling = child.nextSibling;
    }
    if (child.nextSibling) {
      child.nextSibling.previousSibling = child.previousSibling;
    }
    child.#leaveParent(this.treeOutline);
    this.treeOutline?.elementsDetached();
  }

  removeChild(child: TreeElement): void {
    if (!child) {
      throw new Error("child can't be undefined or null");
    }
    if (child.parent !== this) {
      return;
    }
    const index = this.indexOfChild(child);
    if (index === -1) {
      throw new Error("child not found in this node's children");
    }
    this.removeChildAtIndex(index);
  }

  removeChildren(): void {
    // For the root no replacement is selected here. If this element is itself the selected one,
    // `select(true)` changes nothing.
    if (!this.root && this.treeOutline?.selectedTreeElement?.hasAncestorOrSelf(this)) {
      this.select(true);
    }
    const children = this.children();
    // An empty array and not null: the element still counts as populated and won't ask for
    // children again. `invalidateChildren` sets null for that. The new array also leaves the old
    // one unchanged for the loop below.
    this.#children = [];
    this.#rowsChanged();
    for (const child of children) {
      child.#leaveParent(this.treeOutline);
    }
    this.treeOutline?.elementsDetached();
  }

  /** Drops the children; the next expansion asks `onpopulate` for new ones. */
  invalidateChildren(): void {
    if (this.#children) {
      this.removeChildren();
      // Leaves `expanded` as it was; `expand` still works on an open element without a child array
      // and fills it again.
      this.#children = null;
    }
  }

  /** Takes the row and its children out of the document. */
  detach(): void {
    // Read before the removal, which clears it. A block that loses its last row is taken out as
    // well.
    const rows = this.listItemNode.parentElement;
    this.listItemNode.remove();
    this.childrenListNode.remove();
    if (rows?.className === 'row-block' && !rows.firstChild) {
      rows.remove();
    }
  }

  /** Where a row goes that is added behind all others. */
  #endOfRows(): Element {
    // The new child is already counted. Rows 1 to 100 go straight into the list; row 101 opens a
    // block and sets the counter to 1, rows 102 to 200 raise it to 100, and row 201 opens the next
    // block.
    const list = this.childrenListNode;
    const last = list.lastElementChild;
    if (last?.className === 'row-block') {
      if (this.#rowsInLastBlock++ < ROWS_PER_BLOCK) {
        return last;
      }
    } else if (this.childCount() <= ROWS_PER_BLOCK) {
      return list;
    }
    this.#rowsInLastBlock = 1;
    const block = list.createChild('div', 'row-block');
    block.role = 'presentation';
    block.toggleAttribute('data-drawn-lazily', true);
    return block;
  }

  #rowsChanged(): void {
    const rows = this.childCount();
    // The class is checked too, so that a list that shrinks from 32 rows to 31 loses it. Short
    // lists that never had it are left alone.
    if (rows >= LONG_LIST || this.childrenListNode.classList.contains('long')) {
      this.childrenListNode.classList.toggle('long', rows >= LONG_LIST);
      this.childrenListNode.style.setProperty('--tree-rows', String(rows));
    }
  }

  #leaveParent(treeOutline: TreeOutline | null): void {
    this.previousSibling = null;
    this.nextSibling = null;
    this.parent = null;
    if (treeOutline) {
      // Releases the descendants too. The links to the old parent and siblings are cut by now,
      // while those inside the subtree stay, so it can be inserted again as a whole.
      for (const element of this.#subtree()) {
        treeOutline.unbindTreeElement(element);
      }
    }
    this.detach();
  }

  /** This element and its descendants in document order, including those added during the iteration. */
  *#subtree(): Generator<TreeElement> {
    for (
      let element: TreeElement | null = this;
      element;
      element = element.traverseNextTreeElement(false, this, true)
    ) {
      yield element;
    }
  }

  // Presentation

  get listItemElement(): HTMLLIElement {
    return this.listItemNode;
  }

  get childrenListElement(): HTMLOListElement {
    return this.childrenListNode;
  }

  get title(): string | Node {
    return this.#title;
  }

  /** A text also becomes the tooltip. */
  set title(title: string | Node) {
    if (this.#title === title) {
      return;
    }
    if (typeof title === 'string') {
      if (typeof this.#title !== 'string') {
        // The old title element is a node given by the caller; writing text into it would destroy
        // that node's content, so a text gets a new span.
        this.titleElement = document.createElement('span');
        (this.titleElement as HTMLElement).className = 'tree-element-title';
      }
      this.titleElement.textContent = title;
      this.tooltip = title;
    } else {
      this.titleElement = title;
      this.tooltip = '';
    }
    this.#title = title;
    // Removes all else from the row, including the selection element, which `ensureSelection` puts
    // back at the front.
    this.listItemNode.replaceChildren(
      ...(this.leadingIconsElement ? [this.leadingIconsElement] : []),
      this.titleElement,
    );
    this.ensureSelection();
  }

  titleAsText(): string {
    return typeof this.#title === 'string' ? this.#title : (this.#title.textContent ?? '');
  }

  startEditingTitle<T>(editingConfig: Config<T>): void {
    InplaceEditor.startEditing(this.titleElement as HTMLElement, editingConfig);
    this.treeOutline?.onStartedEditingTitle(this);
  }

  setLeadingIcons(icons: Node[]): void {
    if (!this.leadingIconsElement) {
      // Without icons no container is made. One that exists stays in the row, empty.
      if (!icons.length) {
        return;
      }
      this.leadingIconsElement = document.createElement('div');
      this.leadingIconsElement.classList.add('leading-icons', 'icons-container');
      this.listItemNode.insertBefore(this.leadingIconsElement, this.titleElement);
      this.ensureSelection();
    }
    this.leadingIconsElement.replaceChildren(...icons);
  }

  get tooltip(): string {
    return this.#tooltip;
  }

  set tooltip(tooltip: string) {
    if (this.#tooltip !== tooltip) {
      this.#tooltip = tooltip;
      Tooltip.install(this.listItemNode, tooltip);
    }
  }

  isExpandable(): boolean {
    return this.#expandable;
  }

  setExpandable(expandable: boolean): void {
    if (this.#expandable === expandable) {
      return;
    }
    this.#expandable = expandable;
    this.listItemNode.classList.toggle('parent', expandable);
    if (expandable) {
      VisualLogging.registerLoggable(this.expandLoggable, `${VisualLogging.expand()}`, this.listItemNode);
      ARIAUtils.setExpanded(this.listItemNode, false);
    } else {
      // Comes before the attribute is removed, because `collapse` writes the expanded state and
      // would bring it back.
      this.collapse();
      ARIAUtils.unsetExpandable(this.listItemNode);
    }
  }

  isExpandRecursively(): boolean {
    return this.#expandRecursively;
  }

  /** Whether `expandRecursively` of an ancestor opens this element too. */
  setExpandRecursively(expandRecursively: boolean): void {
    this.#expandRecursively = expandRecursively;
  }

  isCollapsible(): boolean {
    return this.#collapsible;
  }

  setCollapsible(collapsible: boolean): void {
    if (this.#collapsible === collapsible) {
      return;
    }
    this.#collapsible = collapsible;
    this.listItemNode.classList.toggle('always-parent', !collapsible);
    if (!collapsible) {
      // Opened now, because `collapse` does nothing from here on. An element that isn't expandable
      // yet stays closed.
      this.expand();
    }
  }

  get hidden(): boolean {
    return this.#hidden;
  }

  set hidden(hidden: boolean) {
    if (this.#hidden === hidden) {
      return;
    }
    this.#hidden = hidden;
    this.listItemNode.classList.toggle('hidden', hidden);
    this.childrenListNode.classList.toggle('hidden', hidden);
    const selected = hidden ? this.treeOutline?.selectedTreeElement : null;
    // The flag is already set, so nothing inside this element is selectable any more when the tree
    // looks for another row. The first argument is false only if the selected row holds the focus.
    if (selected?.hasAncestorOrSelf(this)) {
      this.treeOutline?.forceSelect(!selected.listItemElement.hasFocus(), false);
    }
  }

  get selectable(): boolean {
    return this.#selectable && !this.isHidden();
  }

  set selectable(selectable: boolean) {
    this.#selectable = selectable;
  }

  setDisableSelectFocus(disableSelectFocus: boolean): void {
    this.#disableSelectFocus = disableSelectFocus;
  }

  ensureSelection(): void {
    if (!this.treeOutline?.renderSelection) {
      return;
    }
    if (!this.#selectionElement) {
      this.#selectionElement = document.createElement('div');
      this.#selectionElement.className = 'selection fill';
    }
    // Also moves an element that is already in the row, so calling this repeatedly keeps a single
    // one, at the front.
    this.listItemNode.insertBefore(this.#selectionElement, this.listItemNode.firstChild);
  }

  // Expansion

  expand(): void {
    // An open element without a child array passes, so that it can still be populated.
    if (!this.#expandable || (this.expanded && this.#children)) {
      return;
    }
    this.expanded = true;
    // Not waited for: `onexpand` and the tree may be told of the expansion before `onpopulate` has
    // finished.
    void this.populateIfNeeded();
    this.listItemNode.classList.add('expanded');
    this.childrenListNode.classList.add('expanded');
    ARIAUtils.setExpanded(this.listItemNode, true);
    if (this.treeOutline) {
      this.onexpand();
      this.treeOutline.elementExpanded(this);
    }
  }

  collapse(): void {
    if (!this.expanded || !this.#collapsible) {
      return;
    }
    this.listItemNode.classList.remove('expanded');
    this.childrenListNode.classList.remove('expanded');
    ARIAUtils.setExpanded(this.listItemNode, false);
    // The child array is kept, so the next expansion shows the same children without populating
    // again.
    this.expanded = false;
    this.oncollapse();
    if (this.treeOutline) {
      this.treeOutline.elementCollapsed(this);
      if (this.treeOutline.selectedTreeElement?.hasAncestor(this)) {
        // A selected descendant would now be out of sight, so this row takes the selection over.
        // If this row itself is selected, nothing needs to move.
        this.select(true, true);
      }
    }
  }

  collapseRecursively(): void {
    // Goes through collapsed elements too, so that no deeper one is still open when this one is
    // expanded next time; it populates nothing.
    for (const element of this.#subtree()) {
      element.collapse();
    }
  }

  collapseChildren(): void {
    for (const child of this.children()) {
      child.collapseRecursively();
    }
  }

  /** Opens this element and what lies less than `maxDepth` levels below it, waiting for each to be populated. */
  async expandRecursively(maxDepth?: number): Promise<void> {
    // With the default of 3, this element (depth 0), its children (1) and its grandchildren (2)
    // are opened; the rows at depth 3 show but stay closed. A limit of 1 opens this element alone.
    const limit = maxDepth === undefined || Number.isNaN(maxDepth) ? DEFAULT_EXPAND_DEPTH : maxDepth;
    const info: TraverseInfo = {depthChange: 0};
    let depth = 0;
    for (let element: TreeElement | null = this; element; depth += info.depthChange) {
      const enter: boolean = element.isExpandRecursively();
      if (enter && depth < limit) {
        // Waited for, because the step below can enter only children that exist by then.
        await element.populateIfNeeded();
        element.expand();
      }
      // An element that opts out isn't opened, and if it is closed, the walk passes over what lies
      // in it. `info` brings back the change of level, which the loop adds to `depth`.
      element = element.traverseNextTreeElement(!enter, this, true, info);
    }
  }

  collapseOrAscend(altKey: boolean): boolean {
    // The result tells whether anything was done. An open element closes first; only a closed one
    // passes the selection to its parent, and at the top level the answer is false.
    if (this.expanded && this.#collapsible) {
      if (altKey) {
        this.collapseRecursively();
      } else {
        this.collapse();
      }
      return true;
    }
    if (!this.parent || this.parent.root) {
      return false;
    }
    if (this.parent.selectable) {
      this.parent.select(false, true);
    } else {
      // A parent that can't be selected is closed instead.
      this.parent.collapse();
    }
    return true;
  }

  descendOrExpand(altKey: boolean): boolean {
    if (!this.#expandable) {
      return false;
    }
    if (!this.expanded) {
      if (altKey) {
        void this.expandRecursively();
      } else {
        this.expand();
      }
      return true;
    }
    // An open element hands the selection to its first selectable child; without one the answer is
    // false.
    let child = this.firstChild();
    while (child && !child.selectable) {
      child = child.nextSibling;
    }
    child?.select(false, true);
    return Boolean(child);
  }

  /** Opens all that the element lies in and scrolls to it. */
  reveal(center = false): void {
    for (let ancestor = this.parent; ancestor && !ancestor.root; ancestor = ancestor.parent) {
      if (!ancestor.expanded) {
        ancestor.expand();
      }
    }
    this.treeOutline?.deferredScrollIntoView(this, center);
  }

  revealed(): boolean {
    // Looks only at whether the ancestors are expanded, not at `hidden`.
    for (let ancestor = this.parent; ancestor && !ancestor.root; ancestor = ancestor.parent) {
      if (!ancestor.expanded) {
        return false;
      }
    }
    return true;
  }

  revealAndSelect(omitFocus?: boolean): void {
    this.reveal(true);
    this.select(omitFocus);
  }

  /** Runs `onpopulate` unless the element has its children already or stands in no tree. */
  async populateIfNeeded(): Promise<void> {
    if (this.treeOutline && this.#expandable && !this.#children) {
      // Set before `onpopulate` runs, so that a second call in the meantime doesn't start it
      // again. Such a call returns without waiting for the children.
      this.#children = [];
      await this.onpopulate();
    }
  }

  // Selection and focus

  /** With `omitFocus` the focus moves only when the tree had it already. */
  select(omitFocus = false, selectedByUser?: boolean): boolean {
    omitFocus ||= this.#disableSelectFocus;
    const outline = this.treeOutline;
    // When there is nothing to select, the focus may still go to the row, and the answer is false.
    if (!outline || !this.selectable || this.selected) {
      if (!omitFocus) {
        this.listItemNode.focus();
      }
      return false;
    }
    const previous = outline.selectedTreeElement;
    outline.selectedTreeElement = null;
    this.selected = true;
    outline.selectedTreeElement = this;
    // Stands before the focus call, since a list item without a tabindex can't take the focus.
    outline.updateFocusable();
    if (!omitFocus || outline.contentElement.hasFocus()) {
      this.listItemNode.focus();
    }
    this.listItemNode.classList.add('selected');
    ARIAUtils.setSelected(this.listItemNode, true);
    outline.elementSelected(this);
    // Comes after the tree has its new selection. `deselect` then finds another element there and
    // neither clears the selection nor moves the focus to the tree.
    previous?.deselect();
    // The subclass decides the result; with true, a mouse press that selected the row is consumed.
    return this.onselect(selectedByUser);
  }

  deselect(): void {
    // Read first, because the row may lose the focus when its tabindex is removed below.
    const hadFocus = this.listItemNode.hasFocus();
    this.selected = false;
    this.listItemNode.classList.remove('selected');
    ARIAUtils.clearSelected(this.listItemNode);
    this.setFocusable(false);
    if (this.treeOutline?.selectedTreeElement === this) {
      this.treeOutline.selectedTreeElement = null;
      this.treeOutline.updateFocusable();
      if (hadFocus) {
        this.treeOutline.focus();
      }
    }
  }

  setFocusable(focusable: boolean): void {
    if (focusable) {
      // With -1 the row can be focused by script or mouse but is left out of the Tab order.
      this.listItemNode.setAttribute('tabindex', this.treeOutline?.preventTabOrder ? '-1' : '0');
      // Adding the same listener object again has no effect, so repeated calls are harmless.
      this.listItemNode.addEventListener('focus', this);
      this.listItemNode.addEventListener('blur', this);
    } else {
      this.listItemNode.removeAttribute('tabindex');
      this.listItemNode.removeEventListener('focus', this);
      this.listItemNode.removeEventListener('blur', this);
      // With the blur listener gone, nothing else would remove the class.
      this.listItemNode.classList.remove('force-white-icons');
    }
  }

  #markFocused(focused: boolean): void {
    const outline = this.treeOutline;
    if (
      outline &&
      !outline.getUseLightSelectionColor() &&
      !outline.contentElement.classList.contains('hide-selection-when-blurred')
    ) {
      this.listItemNode.classList.toggle('force-white-icons', focused);
    }
  }

  // Traversal

  /**
   * The next element in document order, or null behind the last one (of `stayWithin`). `skipUnrevealed` stays out of
   * collapsed elements; unless `dontPopulate` is set, the walk starts the population of what it passes.
   */
  traverseNextTreeElement(
    skipUnrevealed: boolean,
    stayWithin?: TreeElement | null,
    dontPopulate?: boolean,
    info?: TraverseInfo,
  ): TreeElement | null {
    if (!dontPopulate) {
      // Not waited for: this step sees only the children that `onpopulate` adds before it first
      // waits.
      void this.populateIfNeeded();
    }
    return nextTreeElement(this, skipUnrevealed, stayWithin, info);
  }

  traversePreviousTreeElement(skipUnrevealed: boolean, dontPopulate?: boolean): TreeElement | null {
    if (!dontPopulate && (!skipUnrevealed || this.revealed())) {
      // The element before this one can be the last row inside the previous sibling, so that
      // sibling needs its children first. It is left alone when the walk skips unrevealed rows and
      // this one is unrevealed.
      void this.previousSibling?.populateIfNeeded();
    }
    return previousTreeElement(this, skipUnrevealed);
  }

  // Mouse

  isEventWithinDisclosureTriangle(event: MouseEvent): boolean {
    const paddingLeft = window.getComputedStyle(this.listItemNode).paddingLeft;
    console.assert(paddingLeft.endsWith('px'));
    // The strip begins behind the padding: with the row at 20 and a padding of 12 it reaches from
    // 32 to 42, both included.
    const left = this.listItemNode.getBoundingClientRect().left + Number.parseFloat(paddingLeft);
    return this.#expandable && event.pageX >= left && event.pageX <= left + DISCLOSURE_WIDTH;
  }

  selectOnMouseDown(event: MouseEvent): void {
    if (this.select(false, true)) {
      event.consume(true);
    }
    if (this.listItemNode.draggable && this.#selectionElement && this.treeOutline) {
      const outlineElement = this.treeOutline.element;
      // Pulls the selection element back to the left edge of the tree's content. With the tree at
      // 0, a row indented by 24 and a scroll of 10, the row lies at 14, and 0 - 14 - 10 gives -24,
      // the same as without scrolling.
      const marginLeft =
        outlineElement.getBoundingClientRect().left -
        this.listItemNode.getBoundingClientRect().left -
        outlineElement.scrollLeft;
      this.#selectionElement.style.setProperty('margin-left', `${marginLeft}px`);
    }
  }

  handleMouseDown(event: MouseEvent): void {
    // A press on the arrow doesn't select, so the arrow can open a row without moving the
    // selection.
    if (event.currentTarget === this.listItemNode && this.selectable && !this.isEventWithinDisclosureTriangle(event)) {
      this.selectOnMouseDown(event);
    }
  }

  treeElementToggled(event: MouseEvent): void {
    if (event.currentTarget !== this.listItemNode || this.listItemNode.hasSelection()) {
      return;
    }
    if (!this.treeOutline) {
      console.error('A row that stands in no tree was clicked');
      return;
    }
    // A click anywhere in the row toggles only with `toggleOnClick`, and then only if the tree
    // shows selection on keyboard focus or the row can't be selected. In other cases the arrow
    // must be hit.
    const toggledByRow = this.toggleOnClick && (this.treeOutline.showSelectionOnKeyboardFocus || !this.selectable);
    if (!toggledByRow && !this.isEventWithinDisclosureTriangle(event)) {
      return;
    }
    if (this.expanded) {
      if (event.altKey) {
        this.collapseRecursively();
      } else {
        this.collapse();
      }
    } else if (event.altKey) {
      void this.expandRecursively();
    } else {
      this.expand();
    }
    VisualLogging.logClick(this.expandLoggable, event);
    event.consume();
  }

  handleDoubleClick(event: MouseEvent): void {
    // Opens but never closes. A subclass prevents it by returning true from `ondblclick`.
    if (event.currentTarget === this.listItemNode && !this.ondblclick(event) && this.#expandable && !this.expanded) {
      this.expand();
    }
  }

  // Hooks: what a subclass overrides

  /** Adds the children; called once, when the element is first opened or passed by a traversal. */
  async onpopulate(): Promise<void> {}

  onenter(): boolean {
    // Returns true when the key was used. An open element that may not collapse gives false.
    if (this.#expandable && !this.expanded) {
      this.expand();
      return true;
    }
    if (this.#collapsible && this.expanded) {
      this.collapse();
      return true;
    }
    return false;
  }

  ondelete(): boolean {
    return false;
  }

  onspace(): boolean {
    return false;
  }

  onbind(): void {}

  onunbind(): void {}

  onattach(): void {}

  onexpand(): void {}

  oncollapse(): void {}

  ondblclick(_event: Event): boolean {
    return false;
  }

  onselect(_selectedByUser?: boolean): boolean {
    return false;
  }
}
