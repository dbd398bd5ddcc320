/*
 * Models a grid row as a node in a tree and keeps the tree, the row's states and its table element
 * in step. An element is built on first use and holds cells made from the node's data; states set
 * earlier are kept in fields and applied then. Inserting a child takes it from its old place,
 * links it, hands it and its descendants to this grid, and puts its row into the table if it is
 * visible. Depth and visibility are cached and must be forgotten whenever a node changes its
 * place. The selected node is shared through the grid, so selecting one node deselects another.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {removeElement} from '#core/platform/ArrayUtilities.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {textOfCells} from './announcements.ts';
import {columnIdByCell} from './cellTables.ts';
import type {DataGridImpl} from './DataGrid.ts';

const UIStrings = {
  levelS: 'level {PH1}',
  checked: 'checked',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/data_grid/DataGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Values by column id: texts, numbers, booleans, or DOM nodes to show directly. */
export type DataGridData = Record<string, unknown>;

/**
 * Null and undefined give an empty text, while 0 and false are written out as "0" and "false".
 */
export function textOfValue(value: unknown): string {
  if (typeof value === 'string') {
    return value;
  }
  return value instanceof Node ? (value.textContent ?? '') : String(value ?? '');
}

interface SavedPosition {
  parent: DataGridNode;
  index: number;
}

/**
 * In pixels, measured from the indented start of the disclosure cell.
 */
const DISCLOSURE_WIDTH = 20;

/** A row of a grid and a node in its tree of rows. Its element is created on first use. */
export class DataGridNode {
  /**
   * Null outside a grid. Selecting, attaching and refreshing cells then do nothing, so callers
   * needn't check.
   */
  dataGrid: DataGridImpl | null = null;
  parent: DataGridNode | null = null;
  /**
   * Change this only through the methods for insertion and removal, or the sibling links and the
   * table no longer match it.
   */
  children: DataGridNode[] = [];
  previousSibling: DataGridNode | null = null;
  nextSibling: DataGridNode | null = null;
  selectable = true;
  isRoot = false;
  isCreationNode = false;
  /** The text that screen readers read for the row. */
  nodeAccessibleText = '';
  savedPosition: SavedPosition | null = null;

  #cellTexts: Map<string, string> | null = null;
  #data: DataGridData;
  #element: HTMLElement | null = null;
  /**
   * Can be true while `children` is still empty: the row then offers expansion, and populate()
   * supplies the children.
   */
  #hasChildren: boolean;
  #expanded = false;
  #selected = false;
  #dirty = false;
  #inactive = false;
  #highlighted = false;
  /**
   * Whether the row was put into the table. The root has no row there, so this stays false for it.
   */
  #attached = false;
  #shouldRefreshChildren = true;
  /**
   * This and the next field are caches; undefined means that the value must be worked out from the
   * ancestors.
   */
  #depth: number | undefined;
  #revealed: boolean | undefined;

  constructor(data?: DataGridData | null, hasChildren = false) {
    // The object is used as it is, without a copy.
    this.#data = data ?? {};
    this.#hasChildren = hasChildren;
  }

  // The row's element

  element(): HTMLElement {
    if (!this.#element) {
      this.createCells(this.createElement());
    }
    // createElement() has set the field, so an override must call the inherited method.
    return this.#element!;
  }

  /** Creates the empty row element. Subclasses may change it. */
  createElement(): HTMLElement {
    const element = document.createElement('tr');
    this.#element = element;
    // Lets the grid find the node for an element, for example from the target of an event.
    this.dataGrid?.elementToDataGridNode.set(element, this);
    element.setAttribute(
      'jslog',
      `${VisualLogging.tableRow().track({keydown: 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight|Enter|Space'})}`,
    );
    // States may have been set before there was an element, so all of them are applied here. Later
    // changes toggle single classes.
    const states = {
      parent: this.#hasChildren,
      expanded: this.#expanded,
      selected: this.#selected,
      revealed: this.revealed,
      dirty: this.#dirty,
      inactive: this.#inactive,
      highlighted: this.#highlighted,
      'creation-node': this.isCreationNode,
    };
    element.classList.add('data-grid-data-grid-node');
    for (const [name, holds] of Object.entries(states)) {
      if (holds) {
        element.classList.add(name);
      }
    }
    return element;
  }

  existingElement(): HTMLElement | null {
    return this.#element;
  }

  /**
   * Doesn't take the old element out of the table; adopt() does that first. The next call of
   * element() builds a new one.
   */
  resetElement(): void {
    this.#element = null;
    this.#cellTexts = null;
    this.nodeAccessibleText = '';
  }

  /** Texts for screen readers by column id, for cells that show more than text. */
  get cellAccessibleTextMap(): Map<string, string> {
    this.#cellTexts ??= new Map();
    return this.#cellTexts;
  }

  /**
   * Rebuilds the row from the visible columns and collects its text for screen readers on the way.
   */
  createCells(element: Element): void {
    element.removeChildren();
    // Names of the old cells must not carry over to new ones that show plain text.
    this.#cellTexts = null;
    const {dataGrid, parent} = this;
    if (!dataGrid || !parent) {
      return;
    }
    const texts: string[] = [];
    // Only rows that belong to a hierarchy mention a level. It counts from 1, so a child of a
    // top-level row, with depth 1, is read as "level 2". A top-level row without children has no
    // level.
    if (this.#hasChildren || !parent.isRoot) {
      texts.push(i18nString(UIStrings.levelS, {PH1: this.depth + 1}));
    }
    for (const {id, title, dataType} of dataGrid.visibleColumnsArray) {
      const cell = element.appendChild(this.createCell(id));
      if (dataType === 'Boolean' && this.data[id] === true) {
        this.setCellAccessibleName(i18nString(UIStrings.checked), cell, id);
      }
      // A name set for the cell takes precedence over its content: a true flag in a column titled
      // "Active" is read as "Active: checked".
      texts.push(`${title ?? ''}: ${this.cellAccessibleTextMap.get(id) ?? cell.textContent}`);
    }
    this.nodeAccessibleText = texts.join(', ');
    // The row ends with one cell more than there are visible columns.
    ARIAUtils.setHidden(element.appendChild(this.createTDWithClass('corner')), true);
  }

  createCell(columnId: string): HTMLElement {
    const cell = this.createTD(columnId);
    // A DOM node is moved into the cell, not copied, so the same node can't be shown in two cells
    // at once.
    const value = this.data[columnId];
    if (value instanceof Node) {
      cell.appendChild(value);
    } else if (value !== null) {
      this.dataGrid?.setElementContent(cell, value);
    }
    return cell;
  }

  createTDWithClass(className: string): HTMLElement {
    const cell = document.createElement('td');
    cell.className = className;
    if (this.dataGrid?.cellClass) {
      cell.classList.add(this.dataGrid.cellClass);
    }
    return cell;
  }

  createTD(columnId: string): HTMLElement {
    const cell = this.createTDWithClass(`${columnId}-column`);
    // Allows a cell to be traced back to its column, whatever classes it gets later.
    columnIdByCell.set(cell, columnId);
    const {dataGrid} = this;
    if (!dataGrid) {
      return cell;
    }
    const isEditable = dataGrid.isColumnEditable(columnId);
    const tracked = isEditable
      ? {click: true, keydown: 'Enter|Space|Escape', dblclick: true, change: true}
      : {click: true};
    cell.setAttribute('jslog', `${VisualLogging.tableCell().track(tracked).context(toKebabCase(columnId))}`);
    const align = dataGrid.columns[columnId]?.align;
    if (align) {
      cell.classList.add(align);
    }
    if (columnId === dataGrid.disclosureColumnId) {
      cell.classList.add('disclosure');
      // With an indentation of 10 pixels, a row of depth 2 starts 20 pixels further right.
      // Top-level rows need no padding.
      if (this.leftPadding) {
        cell.style.paddingLeft = `${this.leftPadding}px`;
      }
    }
    if (isEditable) {
      // Makes the cell reachable with the keyboard.
      cell.tabIndex = 0;
      ARIAUtils.setHasPopup(cell, 'true');
    }
    return cell;
  }

  setCellAccessibleName(name: string, cell: Element, columnId: string): void {
    this.cellAccessibleTextMap.set(columnId, name);
    // Hides the content from screen readers, so that only the label is read.
    for (const child of cell.children) {
      ARIAUtils.setHidden(child, true);
    }
    ARIAUtils.setLabel(cell, name);
  }

  /** For an edited cell, since its row is read to the user before it is drawn anew. */
  updateAccessibleText(cell: Element, columnId: string): void {
    const value = this.data[columnId];
    if (typeof value === 'boolean') {
      this.setCellAccessibleName(value ? i18nString(UIStrings.checked) : '', cell, columnId);
    } else {
      // Without an entry in the map, the cell's own text is read.
      this.cellAccessibleTextMap.delete(columnId);
    }
    this.nodeAccessibleText = textOfCells(this);
  }

  /** Updates the cells. If the row is being edited, this happens afterwards. */
  refresh(): void {
    // Outside a grid the element is dropped and built anew when needed. If there is no element
    // yet, nothing has to be done, as the first one will use the current data.
    if (!this.dataGrid) {
      this.#element = null;
    } else if (this.#element && !this.dataGrid.postponeRefresh(this)) {
      this.createCells(this.#element);
    }
  }

  /** In pixels. */
  nodeSelfHeight(): number {
    return 20;
  }

  // States

  get data(): DataGridData {
    return this.#data;
  }

  /**
   * Replaces all values and redraws the row. Changing a single value inside the object needs a
   * call of refresh().
   */
  set data(data: DataGridData | null | undefined) {
    this.#data = data ?? {};
    this.refresh();
  }

  /** Whether all its ancestors are expanded. */
  get revealed(): boolean {
    if (this.#revealed !== undefined) {
      return this.#revealed;
    }
    // The root is left out of the check, since it is always expanded.
    for (let ancestor = this.parent; ancestor && !ancestor.isRoot; ancestor = ancestor.parent) {
      if (!ancestor.expanded) {
        this.#revealed = false;
        return false;
      }
    }
    // Uses the setter, which also updates the element's class and the children.
    this.revealed = true;
    return true;
  }

  set revealed(revealed: boolean) {
    // Also ends the walk down the tree: below a node whose value stays the same, nothing is
    // updated.
    if (this.#revealed === revealed) {
      return;
    }
    this.#revealed = revealed;
    this.#element?.classList.toggle('revealed', revealed);
    for (const child of this.children) {
      // Children of a collapsed row stay hidden even if the row itself can be seen.
      child.revealed = revealed && this.expanded;
    }
  }

  isDirty(): boolean {
    return this.#dirty;
  }

  setDirty(dirty: boolean): void {
    this.#dirty = dirty;
    this.#element?.classList.toggle('dirty', dirty);
  }

  setInactive(inactive: boolean): void {
    this.#inactive = inactive;
    this.#element?.classList.toggle('inactive', inactive);
  }

  setHighlighted(highlighted: boolean): void {
    this.#highlighted = highlighted;
    this.#element?.classList.toggle('highlighted', highlighted);
  }

  hasChildren(): boolean {
    return this.#hasChildren;
  }

  setHasChildren(hasChildren: boolean): void {
    if (this.#hasChildren !== hasChildren) {
      this.#hasChildren = hasChildren;
      this.#element?.classList.toggle('parent', hasChildren);
      // A row without children doesn't look expanded, although its own flag is kept.
      this.#element?.classList.toggle('expanded', hasChildren && this.expanded);
    }
  }

  /** 0 for top-level rows. */
  get depth(): number {
    // Goes up only to the nearest ancestor with a cached depth. The root doesn't count.
    this.#depth ??= this.parent && !this.parent.isRoot ? this.parent.depth + 1 : 0;
    return this.#depth;
  }

  get leftPadding(): number {
    return this.depth * (this.dataGrid?.indentWidth ?? 1);
  }

  get shouldRefreshChildren(): boolean {
    return this.#shouldRefreshChildren;
  }

  /** The children are populated again at the next expansion. */
  set shouldRefreshChildren(shouldRefresh: boolean) {
    this.#shouldRefreshChildren = shouldRefresh;
  }

  // Changes of the tree

  appendChild(child: DataGridNode): void {
    this.insertChild(child, this.children.length);
  }

  insertChild(child: DataGridNode, index: number): void {
    // Must come first, since taking the child from this same parent shifts the indexes. The links
    // must be complete before attach(), which finds the place in the table through them.
    const position = this.takeForInsertion(child, index);
    if (position === null) {
      return;
    }
    this.children.splice(position, 0, child);
    this.setHasChildren(true);
    this.adopt(child);
    this.recalculateSiblings(position);
    // The child gets a row only if this node shows its children. The root has no row itself, so it
    // is asked for separately.
    if (this.expanded && (this.#attached || this.isRoot)) {
      child.attach();
    }
    if (!this.revealed) {
      child.revealed = false;
    }
  }

  /** Removes the child from its old place. Returns its new index, or null if it is already there. */
  protected takeForInsertion(child: DataGridNode, index: number): number | null {
    if (!child) {
      throw new Error("insertChild: Node can't be undefined or null.");
    }
    let position = index;
    if (child.parent === this) {
      const currentIndex = this.children.indexOf(child);
      console.assert(currentIndex >= 0, 'Inconsistent DataGrid state');
      if (currentIndex === index) {
        return null;
      }
      // The index refers to the list before the removal. Moving A to index 2 in [A, B, C] leaves
      // [B, C], so A goes to index 1 and the result is [B, A, C], with A before the former third
      // child.
      if (currentIndex < index) {
        --position;
      }
    }
    // Also lets the old grid adjust its selection and takes the rows out of its table.
    child.remove();
    return position;
  }

  /** Makes the child and its descendants part of this node's grid, and updates their depth. */
  protected adopt(child: DataGridNode): void {
    child.parent = this;
    // Visits the child and its descendants without populating them, so only existing nodes are
    // changed.
    for (let node: DataGridNode | null = child; node; node = node.traverseNextNode(false, child, true)) {
      node.dataGrid = this.dataGrid;
      node.#forgetPlace();
      node.#shouldRefreshChildren = true;
      // The old element has the indentation and columns of the old place.
      node.#element?.remove();
      node.resetElement();
    }
  }

  #forgetPlace(): void {
    this.#depth = undefined;
    this.#revealed = undefined;
    this.#attached = false;
  }

  remove(): void {
    this.parent?.removeChild(this);
  }

  removeChild(child: DataGridNode): void {
    if (!child) {
      throw new Error("removeChild: Node can't be undefined or null.");
    }
    if (child.parent !== this) {
      throw new Error('removeChild: Node is not a child of this node.');
    }
    // The steps depend on each other. The selection is updated while the child still has its
    // neighbours, detach() needs the mark that the row is in the table, and unlinkChild() needs
    // the sibling links that resetNode() clears.
    this.dataGrid?.updateSelectionBeforeRemoval(child, false);
    child.detach();
    this.unlinkChild(child);
    child.resetNode();
  }

  protected unlinkChild(child: DataGridNode): void {
    removeElement(this.children, child, true);
    if (child.previousSibling) {
      child.previousSibling.nextSibling = child.nextSibling;
    }
    if (child.nextSibling) {
      child.nextSibling.previousSibling = child.previousSibling;
    }
    if (!this.children.length) {
      // Without its last child the row can no longer be expanded.
      this.setHasChildren(false);
    }
  }

  removeChildren(): void {
    this.dataGrid?.updateSelectionBeforeRemoval(this, true);
    for (const child of this.children) {
      child.detach();
      // Clears the links of each child, so siblings needn't be joined again one by one.
      child.resetNode();
    }
    this.children = [];
    this.setHasChildren(false);
  }

  /** Removes the node from the tree. With `onlyCaches` it only clears values that depend on its place. */
  resetNode(onlyCaches = false): void {
    // Also forgets that the row is in the table. Call detach() before, or it will do nothing and
    // the element stays there.
    this.#forgetPlace();
    if (!onlyCaches) {
      this.previousSibling = null;
      this.nextSibling = null;
      this.dataGrid = null;
      this.parent = null;
    }
  }

  /** Updates the links between the child at this index and its neighbours. */
  recalculateSiblings(index: number): void {
    // An index outside the list is ignored. The first and last child get null on their open side.
    const node = this.children[index];
    if (!node) {
      return;
    }
    node.previousSibling = this.children[index - 1] ?? null;
    node.nextSibling = this.children[index + 1] ?? null;
    if (node.previousSibling) {
      node.previousSibling.nextSibling = node;
    }
    if (node.nextSibling) {
      node.nextSibling.previousSibling = node;
    }
  }

  savePosition(): void {
    // A second call keeps the first place, so a row that is moved several times still returns to
    // where it started.
    if (this.savedPosition) {
      return;
    }
    if (!this.parent) {
      throw new Error('savePosition: Node must have a parent.');
    }
    this.savedPosition = {parent: this.parent, index: this.parent.children.indexOf(this)};
  }

  /** Returns to the saved place if the row has another parent now. */
  restorePosition(): void {
    const {savedPosition} = this;
    // Under the same parent the row stays where it is, and only the saved place is dropped.
    if (savedPosition && savedPosition.parent !== this.parent) {
      savedPosition.parent.insertChild(this, savedPosition.index);
    }
    this.savedPosition = null;
  }

  // Expansion

  get expanded(): boolean {
    return this.#expanded;
  }

  set expanded(expanded: boolean) {
    if (expanded) {
      this.expand();
    } else {
      this.collapse();
    }
  }

  /** Override this to create the children on expansion. */
  populate(): void {}

  expand(): void {
    if (!this.#hasChildren || this.#expanded || this.isRoot) {
      return;
    }
    // The first expansion, or the first after the node was adopted or marked for a refresh. The
    // rows of old children leave the table before populate() can replace them.
    if (this.#shouldRefreshChildren) {
      for (const child of this.children) {
        child.detach();
      }
      this.populate();
      this.#shouldRefreshChildren = false;
    }
    this.#expanded = true;
    this.#element?.classList.add('expanded');
    for (const child of this.children) {
      // Must precede attach(), which looks for the preceding row only if the child counts as
      // visible.
      child.revealed = this.revealed;
      // If this row isn't in the table itself, its children follow when it is attached.
      if (this.#attached) {
        child.attach();
      }
    }
    if (this.#selected) {
      this.dataGrid?.announceSelectedGridNode();
    }
  }

  collapse(): void {
    if (this.isRoot) {
      return;
    }
    this.#expanded = false;
    this.#element?.classList.remove('expanded');
    if (this.#selected) {
      this.dataGrid?.announceSelectedGridNode();
    }
    for (const child of this.children) {
      // The children keep their own expanded flags, so expanding this row again shows the same
      // rows below it as before.
      child.revealed = false;
      child.detach();
    }
  }

  expandRecursively(): void {
    // The walk itself doesn't populate, but expand() does so before the walk goes on to the
    // children. Newly created descendants are therefore included.
    for (let node: DataGridNode | null = this; node; node = node.traverseNextNode(false, this, true)) {
      node.expand();
    }
  }

  collapseRecursively(): void {
    // Descendants are collapsed too, so a later expansion shows one level only.
    for (let node: DataGridNode | null = this; node; node = node.traverseNextNode(false, this, true)) {
      node.collapse();
    }
  }

  /** Makes this the root of a grid, which is always expanded and never shown. */
  becomeRoot(dataGrid: DataGridImpl): void {
    this.isRoot = true;
    this.selectable = false;
    this.dataGrid = dataGrid;
    // Set directly, because expand() does nothing for a root.
    this.#expanded = true;
    this.#revealed = true;
    // Children that were added before there was a grid get it now, along with their rows.
    for (const child of this.children) {
      this.adopt(child);
      child.attach();
    }
  }

  reveal(): void {
    if (this.isRoot || !this.dataGrid) {
      return;
    }
    // The row of a node below a collapsed ancestor isn't in the table, so there would be nothing
    // to scroll to.
    this.expandAncestors();
    this.dataGrid.revealNode(this.element());
  }

  protected expandAncestors(): void {
    // Works from the inside out. Inner ancestors are only marked as expanded at first; when the
    // outermost one opens, attaching its children brings in all the rows below them.
    for (let ancestor = this.parent; ancestor && !ancestor.isRoot; ancestor = ancestor.parent) {
      ancestor.expand();
    }
  }

  // Selection

  get selected(): boolean {
    return this.#selected;
  }

  set selected(selected: boolean) {
    if (selected) {
      this.select();
    } else {
      this.deselect();
    }
  }

  select(suppressSelectedEvent = false): void {
    const {dataGrid} = this;
    if (!dataGrid || !this.selectable || this.#selected) {
      return;
    }
    // The old row's event is fired before this one's, and both are sent after the grid's selection
    // has been updated.
    dataGrid.selectedNode?.deselect();
    this.#selected = true;
    dataGrid.selectedNode = this;
    dataGrid.setHasSelection(true);
    // A row without an element gets the class when it is built, but no focus.
    if (this.#element) {
      this.#element.classList.add('selected');
      this.#element.focus();
      dataGrid.announceSelectedGridNode();
    }
    if (!suppressSelectedEvent) {
      dataGrid.dispatchEventToListeners('SelectedNode', this);
    }
  }

  deselect(suppressDeselectedEvent = false): void {
    const {dataGrid} = this;
    // Only the node that the grid regards as selected may clear the selection.
    if (!dataGrid || dataGrid.selectedNode !== this || !this.#selected) {
      return;
    }
    this.#selected = false;
    dataGrid.selectedNode = null;
    dataGrid.setHasSelection(false);
    this.#element?.classList.remove('selected');
    if (!suppressDeselectedEvent) {
      dataGrid.dispatchEventToListeners('DeselectedNode');
    }
  }

  revealAndSelect(): void {
    if (!this.isRoot) {
      // Revealing first makes sure that the row is in the table when select() moves the focus to
      // it.
      this.reveal();
      this.select();
    }
  }

  // Walks over the tree

  /**
   * Returns the next row in tree order. `skipHidden` skips rows with collapsed ancestors, and `stayWithin` ends the
   * walk after that row's last descendant. `info` receives the change of depth.
   */
  traverseNextNode(
    skipHidden: boolean,
    stayWithin?: DataGridNode | null,
    dontPopulate?: boolean,
    info?: {depthChange: number},
  ): DataGridNode | null {
    // This can happen on each visit, so an override of populate() must cope with repeated calls.
    if (!dontPopulate && this.#hasChildren) {
      this.populate();
    }
    const change = info ?? {depthChange: 0};
    change.depthChange = 0;
    if (this.children.length && (!skipHidden || (this.revealed && this.expanded))) {
      change.depthChange = 1;
      return this.children[0];
    }
    if (this === stayWithin) {
      return null;
    }
    // A hidden row has only hidden siblings, so the walk must go up to an ancestor instead.
    const nextOf = (node: DataGridNode) => (!skipHidden || node.revealed ? node.nextSibling : null);
    let node: DataGridNode = this;
    // Climbs until an ancestor has a next sibling. Suppose A contains A1, A1 contains X, and B
    // follows A. From X the walk climbs twice, returns B and reports a depth change of -2.
    // Directly below `stayWithin` it stops, and the result is null.
    while (!node.isRoot && !nextOf(node) && node.parent && node.parent !== stayWithin) {
      --change.depthChange;
      node = node.parent;
    }
    return nextOf(node);
  }

  traversePreviousNode(skipHidden: boolean, dontPopulate?: boolean): DataGridNode | null {
    let node = !skipHidden || this.revealed ? this.previousSibling : null;
    // The row before is the last visible descendant of the previous sibling. If A is expanded and
    // has children A1 and A2, the row before its sibling B is A2. If A is collapsed and hidden
    // rows are skipped, it is A itself.
    while (node) {
      if (!dontPopulate && node.#hasChildren) {
        node.populate();
      }
      if (!node.children.length || (skipHidden && !(node.revealed && node.expanded))) {
        return node;
      }
      node = node.children[node.children.length - 1];
    }
    // A first child follows its parent. The root is never returned, as it has no row.
    return this.parent && !this.parent.isRoot ? this.parent : null;
  }

  isEventWithinDisclosureTriangle(event: MouseEvent): boolean {
    const cell = this.#hasChildren ? (event.target as Node).enclosingNodeOrSelfWithClass('disclosure') : null;
    if (!cell) {
      return false;
    }
    // The rectangle is relative to the window, and adding the scroll offset makes it comparable
    // with pageX. For a cell at 100 with a padding of 20, clicks from 120 to 140 count.
    const left = cell.getBoundingClientRect().left + window.scrollX + this.leftPadding;
    return event.pageX >= left && event.pageX <= left + DISCLOSURE_WIDTH;
  }

  // The rows of the table: exactly the revealed ones are in it

  attach(): void {
    if (!this.dataGrid || this.#attached) {
      return;
    }
    this.#attached = true;
    // Places the row after the visible one before it, which must already be in the table. Children
    // are therefore attached from first to last. The very first row follows the filler at the top.
    const previous = this.traversePreviousNode(true, true);
    const anchor = previous ? previous.element() : this.dataGrid.topFillerRowElement();
    anchor.after(this.element());
    if (this.expanded) {
      for (const child of this.children) {
        child.attach();
      }
    }
  }

  detach(): void {
    // Rows below one that isn't in the table aren't there either, so the walk can end here.
    if (!this.#attached) {
      return;
    }
    this.#attached = false;
    // The element is kept with its cells and used again when the row is next attached.
    this.#element?.remove();
    for (const child of this.children) {
      child.detach();
    }
  }
}

/** The empty row at the end of an editable grid for a new entry. */
export class CreationDataGridNode extends DataGridNode {
  /**
   * Takes effect after the inherited constructor has run. That is early enough, because the
   * element, which gets a class for it, is built later.
   */
  override isCreationNode = true;
}
