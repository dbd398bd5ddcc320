import {debounce} from '#core/common/async/Debouncer.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {codeHighlighterStyles} from '#ui/components/code_highlighter/codeHighlighterStyles.ts';
import highlightingStyles from '#ui/components/highlighting/highlighting.css?inline';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {type EventTypes as TreeEvents, TreeOutline} from '#ui/legacy/tree/TreeOutline.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ImagePreviewPopover} from '../ImagePreviewPopover.ts';
import {ElementsTreeElement} from './ElementsTreeElement.ts';
import styles from './elementsTreeOutline.css?inline';
import {IndentedRow} from './IndentedRow.ts';
import type {IssueMarks} from './IssueMarks.ts';
import {flash} from './NodeMarkup.ts';
import {NodeMover} from './NodeMover.ts';
import type {EditHandle} from './RowEditor.ts';
import {isNodeRow, loadRenewed, openLike, type Renewed, renewedChildren} from './renewedRows.ts';
import {showRowMenu} from './rowMenu.ts';
import {ShortcutTreeElement} from './ShortcutTreeElement.ts';
import {ShowAllRow} from './ShowAllRow.ts';
import {hasVisibleChildren, visibleChildren} from './shownNodes.ts';
import {noteSuccessor} from './successors.ts';
import {TopLayerContainer} from './TopLayerContainer.ts';
import {TreeClipboard} from './TreeClipboard.ts';
import {UpdateRecord} from './UpdateRecord.ts';

const UIStrings = {
  pageDom: 'Page DOM',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/tree/ElementsTreeOutline', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Changes within this time are drawn together. */
const UPDATE_DELAY_MS = 50;
/** Changed rows out of view are redrawn after this time without changes. */
const QUIET_MS = 500;
/** One is enough, unless the page makes the nodes anew again meanwhile. */
const MAX_REQUESTS = 10;
/** Enough for two presses with their releases. */
const DOUBLE_CLICK_MS = 700;

export interface ElementsTreeEvents extends TreeEvents {
  SelectedNodeChanged: {node: DOMNode | null; focus: boolean};
  /** The nodes whose changes were just drawn. */
  ElementsTreeUpdated: DOMNode[];
}

const outlineByModel = new WeakMap<DOMModel, ElementsTreeOutline>();

/**
 * The new row in the place of a removed one: that of the node's successor or, if that can't be told, the one in the same
 * position, as when the page has made all children of an element anew.
 */
function replacementOf(
  row: TreeElement,
  rows: readonly TreeElement[],
  renewed: readonly Renewed[],
): ElementsTreeElement | undefined {
  const successor = renewed.find(([earlier]) => earlier === row)?.[1];
  const next = successor
    ? rows.find(each => isNodeRow(each) && each.node() === successor)
    : rows[row.parent?.indexOfChild(row) ?? -1];
  return next && isNodeRow(next) && !next.parent ? next : undefined;
}

const nodesOf = (rows: readonly TreeElement[]): DOMNode[] => rows.filter(isNodeRow).map(row => row.node());

/**
 * Selects the new row in the place of the selected one. The tree doesn't scroll to it: the user may be looking elsewhere by
 * now. Nor does it move when focusing makes the browser lay out the page, because the earlier rows are hidden by then.
 */
function selectSuccessor(row: TreeElement, holder: TreeElement): void {
  holder.listItemElement.classList.add('hidden');
  holder.childrenListElement.classList.add('hidden');
  if (row.treeOutline?.contentElement.hasFocus()) {
    row.setFocusable(true);
    row.listItemElement.focus({preventScroll: true});
  }
  row.select(true);
}

/**
 * Makes `rows` the children, in this order. Rows already in place are not touched, so they keep focus and selection.
 */
function reconcile(parent: TreeElement, rows: TreeElement[]): void {
  const wanted = new Set(rows);
  const unwanted = parent.children().filter(row => !wanted.has(row));
  // The row that holds the selection is removed last, so the selection moves only once.
  const selected = parent.treeOutline?.selectedTreeElement;
  const holder = unwanted.find(row => selected?.hasAncestorOrSelf(row));
  const renewed = holder ? renewedChildren(parent, nodesOf(rows)) : [];
  const replacement = holder && replacementOf(holder, rows, renewed);
  for (const row of unwanted.reverse()) {
    if (row !== holder) {
      parent.removeChild(row);
    }
  }
  let index = 0;
  for (const row of rows) {
    if (holder && parent.childAt(index) === holder) {
      index++;
    }
    if (parent.childAt(index) !== row) {
      row.parent?.removeChild(row);
      parent.insertChild(row, index);
    }
    index++;
  }
  if (holder) {
    const outline = parent.treeOutline as ElementsTreeOutline;
    const successor = renewed.map(each => openLike(outline, selected!, each)).find(Boolean);
    if (isNodeRow(holder)) {
      noteSuccessor(holder.node(), replacement?.node());
    }
    if (successor) {
      selectSuccessor(successor, holder);
    } else {
      // Select the row that has taken its place, but no closing tag.
      const next = replacement ?? holder.nextSibling;
      (next && isNodeRow(next) ? next : (holder.previousSibling ?? parent)).select(true);
    }
    parent.removeChild(holder);
  }
}

/** The DOM of a page as a tree. Rows are made when their parent is first opened, and are updated in place. */
export class ElementsTreeOutline extends eventMixin<ElementsTreeEvents, typeof TreeOutline>(TreeOutline) {
  /** The rows of opening tags. */
  readonly treeElementByNode = new WeakMap<DOMNode, ElementsTreeElement>();
  /** False for trees that show a single node in other views: they don't follow the page. */
  readonly isEditable: boolean;
  readonly clipboard: TreeClipboard;
  issueMarks?: IssueMarks;

  readonly #includeRoot: boolean;
  readonly #selectEnabled: boolean;
  readonly #imagePreview: ImagePreviewPopover;
  readonly #modelListeners = new Map<DOMModel, EventDescriptor[]>();
  /** Rows without layout badges. These cost a request for each row, sent when the row comes into view. */
  readonly #unseenRows = new IntersectionObserver(entries => this.#onRowsSeen(entries));
  /** Rows that changed while out of view. They are redrawn when they come into view or are needed. */
  readonly #staleRows = new Set<ElementsTreeElement>();
  readonly #redrawWhenQuiet = debounce(() => this.#redrawStaleRows(), QUIET_MS);
  /** Not redrawn for a moment: a double click takes the same element under both presses. */
  #pressedRow: ElementsTreeElement | null = null;
  #pressTimer?: ReturnType<typeof setTimeout>;
  #records = new Map<DOMNode, UpdateRecord>();
  #updateTimer?: ReturnType<typeof setTimeout>;
  #root: DOMNode | null = null;
  #selected: DOMNode | null = null;
  #topLayer: TopLayerContainer | null = null;
  #hovered: IndentedRow | null = null;
  #multilineEditing: EditHandle | null = null;
  #visible = false;
  #visibleWidth = 0;
  #isRevealing = false;

  constructor(omitRootDOMNode = false, selectEnabled = false, hideGutter = false) {
    super();
    this.#includeRoot = !omitRootDOMNode;
    this.#selectEnabled = selectEnabled;
    this.isEditable = omitRootDOMNode;

    const list = this.contentElement;
    this.element = document.createElement('div');
    createShadowRootWithCoreStyles(this.element, {cssFile: [styles, highlightingStyles, codeHighlighterStyles]})
      .createChild('div', 'elements-disclosure')
      .append(list);
    list.classList.add('elements-tree-outline', 'source-code');
    list.classList.toggle('elements-hide-gutter', hideGutter);
    list.setAttribute('jslog', `${VisualLogging.tree('elements')}`);
    ARIAUtils.setLabel(list, i18nString(UIStrings.pageDom));

    const onPress = (event: Event): void => {
      const row = this.rowOfEvent(event);
      this.#holdRow(row instanceof ElementsTreeElement ? row : null);
    };
    list.addEventListener('mousedown', onPress, {capture: true});
    list.addEventListener('mousemove', event => this.#onMouseMove(event));
    list.addEventListener('mouseleave', () => {
      this.setHoverEffect(null);
      OverlayModel.hideDOMNodeHighlight();
    });
    list.addEventListener('focusout', () => OverlayModel.hideDOMNodeHighlight());
    list.addEventListener('contextmenu', event => {
      const row = this.rowOfEvent(event);
      if (row instanceof ElementsTreeElement) {
        this.showContextMenu(row, event);
      }
    });
    this.addEventListener('ElementSelected', ({data}) => this.#redrawIfStale(data as ElementsTreeElement));
    this.clipboard = new TreeClipboard(this);
    if (this.isEditable) {
      new NodeMover(this);
    }
    this.#imagePreview = new ImagePreviewPopover(list, ImagePreviewPopover.linkOfEvent, link => {
      const row = this.#rowOf(link);
      return row instanceof ElementsTreeElement ? row.node() : null;
    });
  }

  static forDOMModel(model: DOMModel): ElementsTreeOutline | null {
    return outlineByModel.get(model) ?? null;
  }

  /** A tree for another view, with the node itself as its first row. */
  static forNode(node: DOMNode, selectEnabled: boolean): ElementsTreeOutline {
    const outline = new ElementsTreeOutline(false, selectEnabled, true);
    outline.rootDOMNode = node;
    outline.contentElement.classList.toggle('single-node', !outline.firstChild()?.isExpandable());
    outline.setVisible(true);
    outline.setShowSelectionOnKeyboardFocus(true, true);
    return outline;
  }

  wireToDOMModel(model: DOMModel): void {
    outlineByModel.set(model, this);
    const rowOf = (node: DOMNode | null | undefined) => (node ? this.treeElementByNode.get(node) : undefined);
    this.#modelListeners.set(model, [
      model.addEventListener('AttrModified', ({data}) => this.#record(data.node).attributeModified(data.name)),
      model.addEventListener('AttrRemoved', ({data}) => this.#record(data.node).attributeRemoved(data.name)),
      model.addEventListener('CharacterDataModified', ({data: node}) => {
        this.#record(node).charDataModified();
        // A single short text is shown in its parent's row.
        if (node.parentNode && node.parentNode.firstChild === node.parentNode.lastChild) {
          this.#record(node.parentNode).childrenModified();
        }
      }),
      model.addEventListener(
        'NodeInserted',
        ({data}) => data.parentNode && this.#record(data.parentNode).nodeInserted(),
      ),
      model.addEventListener('NodeRemoved', ({data}) => this.#record(data.parent).nodeRemoved()),
      model.addEventListener('ChildNodeCountUpdated', ({data}) => this.#record(data).childrenModified()),
      model.addEventListener('DistributedNodesChanged', ({data}) => this.#record(data).childrenModified()),
      model.addEventListener('MarkersChanged', ({data}) => rowOf(data)?.updateDecorations()),
      model.addEventListener('DocumentUpdated', () => (this.rootDOMNode = model.existingDocument())),
      model.addEventListener('TopLayerElementsChanged', () => void this.#topLayer?.throttledUpdateTopLayerElements()),
      model.addEventListener('ScrollableFlagUpdated', ({data: {node}}) =>
        rowOf(node === node.ownerDocument ? node.ownerDocument.documentElement : node)?.adorners?.updateScrollAdorner(),
      ),
    ]);
  }

  unwireFromDOMModel(model: DOMModel): void {
    removeEventListeners(this.#modelListeners.get(model) ?? []);
    this.#modelListeners.delete(model);
    outlineByModel.delete(model);
  }

  get rootDOMNode(): DOMNode | null {
    return this.#root;
  }

  set rootDOMNode(node: DOMNode | null) {
    if (node !== this.#root) {
      this.#root = node;
      this.selectDOMNode(null);
      this.update();
    }
  }

  /** A tree that is not visible collects the page's changes and draws them when it is shown. */
  setVisible(visible: boolean): void {
    this.#visible = visible;
    if (visible) {
      if (this.#records.size) {
        void this.drawChanges();
      }
      this.#redrawStaleRows();
    } else {
      this.#imagePreview.hide();
      this.#multilineEditing?.commit();
    }
  }

  setWordWrap(wrap: boolean): void {
    this.contentElement.classList.toggle('elements-tree-nowrap', !wrap);
  }

  visibleWidth(): number {
    return this.#visibleWidth;
  }

  setVisibleWidth(width: number): void {
    this.#visibleWidth = width;
    this.#multilineEditing?.resize?.();
  }

  setMultilineEditing(editing: EditHandle | null): void {
    this.#multilineEditing = editing;
  }

  // Selection

  selectedDOMNode(): DOMNode | null {
    return this.#selected;
  }

  /** A node that has no row of its own, such as a short text, is represented by the row that holds it. */
  selectDOMNode(node: DOMNode | null, focus = false): void {
    // The row of a node that has just gone stays until the tree selects what the page has made in its place.
    const row = node && (node.isRegistered() ? this.findTreeElement(node) : this.lookUpTreeElement(node));
    this.#isRevealing = true;
    if (row) {
      row.revealAndSelect(!focus);
    } else {
      this.selectedTreeElement?.deselect();
    }
    this.#isRevealing = false;
    this.rowSelected(row?.node() ?? node, focus);
  }

  /** Announces the node. The same node is announced again only when it takes the focus. */
  rowSelected(node: DOMNode | null, focus: boolean): void {
    if (!this.#isRevealing && (node !== this.#selected || (node && focus))) {
      this.#selected = node;
      this.dispatchEventToListeners('SelectedNodeChanged', {node, focus});
    }
  }

  /** Completes an edit that has given the node a new identity. */
  selectNodeAfterEdit(wasExpanded: boolean, error: string | null, node: DOMNode | null): ElementsTreeElement | null {
    if (error || !node) {
      return null;
    }
    this.selectDOMNode(node, true);
    const row = this.findTreeElement(node);
    if (wasExpanded) {
      row?.expand();
    }
    return row;
  }

  // Rows

  /** Creates the rows on the way to the node. If the node has no row of its own, returns that of its parent. */
  findTreeElement(node: DOMNode): ElementsTreeElement | null {
    this.runPendingUpdates();
    return this.lookUpTreeElement(node) ?? (node.parentNode && this.lookUpTreeElement(node.parentNode));
  }

  lookUpTreeElement(node: DOMNode): ElementsTreeElement | null {
    const path: DOMNode[] = [];
    let ancestor: DOMNode | null = node;
    for (; ancestor && !this.treeElementByNode.has(ancestor); ancestor = ancestor.parentNode) {
      path.unshift(ancestor);
    }
    let row = ancestor && this.treeElementByNode.get(ancestor);
    for (const next of path) {
      if (!row?.isExpandable()) {
        return null;
      }
      this.setExpandedChildrenLimit(
        row,
        Math.max(row.expandedChildrenLimit, visibleChildren(row.node()).indexOf(next) + 1),
      );
      row = this.treeElementByNode.get(next);
    }
    return row ?? null;
  }

  setExpandedChildrenLimit(row: ElementsTreeElement, limit: number): void {
    row.expandedChildrenLimit = limit;
    void row.populateIfNeeded();
    row.populated = true;
    this.innerUpdateChildren(row);
  }

  rowOfEvent(event: Event): TreeElement | null {
    return this.#rowOf(event.target as Element);
  }

  #rowOf(element: Element): TreeElement | null {
    const item = element.closest?.('li');
    return (item && TreeElement.getTreeElementBylistItemNode(item)) ?? null;
  }

  rowBound(row: ElementsTreeElement): void {
    this.treeElementByNode.set(row.node(), row);
    this.#topLayer?.rowAdded(row.node());
    if (row.node().nodeType() === Node.ELEMENT_NODE) {
      this.#unseenRows.observe(row.listItemElement);
    }
  }

  rowUnbound(row: ElementsTreeElement): void {
    if (this.treeElementByNode.get(row.node()) === row) {
      this.treeElementByNode.delete(row.node());
      this.#unseenRows.unobserve(row.listItemElement);
      this.#staleRows.delete(row);
    }
  }

  /** Updates the node's layout badges as soon as its row is in view. */
  invalidateStyleAdorners(node: DOMNode): void {
    const row = this.treeElementByNode.get(node);
    if (row) {
      this.#unseenRows.observe(row.listItemElement);
    }
  }

  #onRowsSeen(entries: IntersectionObserverEntry[]): void {
    for (const {target, isIntersecting} of entries) {
      if (isIntersecting) {
        this.#unseenRows.unobserve(target);
        const row = this.#rowOf(target) as ElementsTreeElement;
        this.#redrawIfStale(row);
        void row.adorners?.updateStyleAdorners();
      }
    }
  }

  createElementTreeElement(node: DOMNode, isClosingTag = false): ElementsTreeElement {
    const row = new ElementsTreeElement(node, isClosingTag);
    row.selectable = this.#selectEnabled;
    if (!isClosingTag) {
      row.setExpandable(hasVisibleChildren(node));
      const parent = node.parentNode;
      if (!this.#includeRoot && node.nodeType() === Node.ELEMENT_NODE && parent === this.#root) {
        row.setCollapsible(false);
      }
    }
    return row;
  }

  setHoverEffect(row: TreeElement | null): void {
    if (this.#hovered === row) {
      return;
    }
    if (this.#hovered) {
      this.#hovered.hovered = false;
    }
    this.#hovered = row instanceof IndentedRow ? row : null;
    if (this.#hovered) {
      this.#hovered.hovered = true;
    }
  }

  #onMouseMove(event: MouseEvent): void {
    const row = this.rowOfEvent(event);
    if (row === this.#hovered) {
      return;
    }
    this.setHoverEffect(row);
    if (row instanceof ElementsTreeElement) {
      row.node().highlight();
    } else if (row instanceof ShortcutTreeElement) {
      row.deferredNode().highlight();
    } else {
      OverlayModel.hideDOMNodeHighlight();
    }
  }

  showContextMenu(row: ElementsTreeElement, event: Event): void {
    if (!isEditing()) {
      showRowMenu(row, event);
    }
  }

  toggleEditAsHTML(node: DOMNode, start = true): void {
    const row = this.treeElementByNode.get(node);
    if (!row?.hasEditableNode()) {
      return;
    }
    const {parentNode: parent, index = 0} = node;
    const wasExpanded = row.expanded;
    void row.editor.toggleEditAsHTML(replaced => {
      if (replaced && parent?.isRegistered()) {
        this.selectNodeAfterEdit(wasExpanded, null, parent.children()?.[index] ?? parent);
      }
    }, start);
  }

  // Following the page

  /** Rebuilds all rows. */
  update(): void {
    const selected = this.#selected;
    this.#records.clear();
    this.removeChildren();
    const root = this.#root;
    this.#topLayer = root?.nodeType() === Node.DOCUMENT_NODE && !this.#includeRoot ? new TopLayerContainer(root) : null;
    this.#updateTopRows();
    void this.#topLayer?.throttledUpdateTopLayerElements();
    if (selected) {
      this.selectDOMNode(selected);
    }
  }

  /** Follows the settings for what is shown. Rows stay as they were opened. */
  updateShownNodes(): void {
    const update = (row: TreeElement): void => {
      if (row instanceof ElementsTreeElement && !row.isClosingTag()) {
        this.#updateModifiedParentNode(row);
        this.#staleRows.add(row);
        this.#unseenRows.observe(row.listItemElement);
      }
      row.children().forEach(update);
    };
    if (!this.#includeRoot) {
      this.#updateTopRows();
    }
    update(this.rootElement());
  }

  runPendingUpdates(): void {
    if (this.#records.size) {
      this.updateModifiedNodes();
    }
    this.#redrawStaleRows();
  }

  #redrawStaleRows(): void {
    for (const row of this.#staleRows) {
      this.#redrawIfStale(row);
    }
  }

  #holdRow(row: ElementsTreeElement | null): void {
    const previous = this.#pressedRow;
    this.#pressedRow = row;
    clearTimeout(this.#pressTimer);
    this.#pressTimer = row ? setTimeout(() => this.#holdRow(null), DOUBLE_CLICK_MS) : undefined;
    if (previous) {
      this.#redrawIfStale(previous);
    }
  }

  #redrawIfStale(row: ElementsTreeElement): void {
    if (row !== this.#pressedRow && this.#staleRows.delete(row)) {
      row.updateTitle();
    }
  }

  #record(node: DOMNode): UpdateRecord {
    let record = this.#records.get(node);
    if (!record) {
      record = new UpdateRecord();
      // Nodes without a row need no record: their row will show the current state when it is created.
      if (node === this.#root || this.treeElementByNode.has(node)) {
        this.#records.set(node, record);
      }
    }
    if (this.#visible && this.#records.size) {
      this.#updateTimer ??= setTimeout(() => void this.drawChanges(), UPDATE_DELAY_MS);
    }
    return record;
  }

  /** Completes when the tree shows, and selects, what the page has made anew. */
  async drawChanges(): Promise<void> {
    if (this.#selected?.isRegistered() === false) {
      // What takes its place is reported after the removal, but before the page answers. Until then the selection stays.
      await this.#selected.domModel().pushNodesByBackendIdsToFrontend([]);
      await this.#loadSuccessors();
    }
    this.updateModifiedNodes();
  }

  /** Loads what is needed to show a new subtree like the removed one, with the selection in the same place. */
  async #loadSuccessors(): Promise<void> {
    for (let request = 0; request < MAX_REQUESTS; request++) {
      let row: TreeElement | null = this.selectedTreeElement;
      while (row?.parent instanceof ElementsTreeElement && !row.parent.node().isRegistered()) {
        row = row.parent;
      }
      const parent = row?.parent;
      const node = parent instanceof ElementsTreeElement ? parent.node() : this.#root;
      if (!parent || !node || !(await loadRenewed(parent, node, request > 0))) {
        return;
      }
    }
  }

  updateModifiedNodes(): void {
    clearTimeout(this.#updateTimer);
    this.#updateTimer = undefined;
    const records = this.#records;
    this.#records = new Map();

    // Only visible rows are redrawn now, and flash. All are measured first, to avoid repeated layouts.
    const isInView = (element: Element): boolean => {
      const {top, bottom, height} = element.getBoundingClientRect();
      return height > 0 && bottom > 0 && top < window.innerHeight;
    };
    const changes = [...records].map(([node, record]) => {
      const row = this.treeElementByNode.get(node);
      const isRowInView = row && this.#visible && isInView(row.listItemElement);
      const flashChildren = row && this.#visible && record.hasChangedChildren() && isInView(row.childrenListElement);
      return {node, record, row, isRowInView, flashChildren};
    });

    for (const {node, record, row, isRowInView, flashChildren} of changes) {
      if (node === this.#root && !this.#includeRoot) {
        this.#updateTopRows();
      } else if (row?.treeOutline) {
        if (record.hasChangedChildren()) {
          this.#updateModifiedParentNode(row, flashChildren);
        }
        if (row === this.#pressedRow) {
          this.#staleRows.add(row);
        } else if (isRowInView || row.selected) {
          this.#staleRows.delete(row);
          row.updateTitle(record);
        } else {
          this.#staleRows.add(row);
          this.#unseenRows.observe(row.listItemElement);
        }
      }
    }
    this.#redrawWhenQuiet();
    this.dispatchEventToListeners('ElementsTreeUpdated', [...records.keys()]);
  }

  /** The child that is being edited, or has the edit somewhere below. */
  #editedChild(row: ElementsTreeElement): TreeElement | undefined {
    const selected = this.selectedTreeElement;
    const isEditing = selected instanceof ElementsTreeElement && selected.isEditing();
    return isEditing ? row.children().find(child => selected.hasAncestorOrSelf(child)) : undefined;
  }

  /** To be called when the edit of a row ends whose node has gone: until then, the row has stayed. */
  releaseRow(row: ElementsTreeElement): void {
    let parent = row.parent;
    while (parent instanceof ElementsTreeElement && !parent.node().isRegistered()) {
      parent = parent.parent;
    }
    if (parent instanceof ElementsTreeElement) {
      this.#record(parent.node()).childrenModified();
    }
  }

  #updateModifiedParentNode(row: ElementsTreeElement, flashNewRows?: boolean): void {
    const node = row.node();
    if (!hasVisibleChildren(node) && this.#editedChild(row)) {
      return;
    }
    if (node.childNodeCount() && !node.children() && (row.populated || node.childNodeCount() === 1)) {
      // A single child may be a text that is shown in the parent's row.
      void node.getChildNodesPromise().then(children => children && this.#record(node).childrenModified());
    }
    const expandable = hasVisibleChildren(node);
    if (!expandable) {
      row.invalidateChildren();
      row.populated = false;
    }
    row.setExpandable(expandable);
    if (!row.isCollapsible()) {
      row.expand();
    }
    if (row.populated) {
      this.innerUpdateChildren(row, flashNewRows);
    }
  }

  #updateTopRows(): void {
    const root = this.#root;
    const nodes = root ? (this.#includeRoot ? [root] : visibleChildren(root)) : [];
    const rows: TreeElement[] = nodes.map(node => this.#rowBelow(this.rootElement(), node));
    reconcile(this.rootElement(), this.#topLayer ? [...rows, this.#topLayer] : rows);
  }

  #rowBelow(parent: TreeElement, node: DOMNode): ElementsTreeElement {
    const row = this.treeElementByNode.get(node);
    return row?.parent === parent ? row : this.createElementTreeElement(node);
  }

  innerUpdateChildren(row: ElementsTreeElement, flashNewRows = false): void {
    const node = row.node();
    if (!hasVisibleChildren(node)) {
      // The children have just been loaded, and turn out to need no rows.
      this.#updateModifiedParentNode(row);
      row.updateTitle();
      return;
    }
    const children = visibleChildren(node);
    // An insertion must not push visible rows beyond the limit.
    const lastShown = children.findLastIndex(child => this.treeElementByNode.get(child)?.parent === row);
    row.expandedChildrenLimit = Math.max(row.expandedChildrenLimit, lastShown + 1);

    const nodeRows = children.slice(0, row.expandedChildrenLimit).map(child => this.#rowBelow(row, child));
    const newRows = flashNewRows ? nodeRows.filter(each => !each.parent) : [];
    const rows: TreeElement[] = [...nodeRows];
    const existing = row.children() as IndentedRow[];
    if (children.length > nodeRows.length) {
      const showAll =
        existing.findLast(each => each instanceof ShowAllRow) ??
        new ShowAllRow(() => this.setExpandedChildrenLimit(row, visibleChildren(node).length));
      showAll.setRemaining(children.length - nodeRows.length);
      rows.push(showAll);
    }
    for (const shortcut of node.isInsertionPoint() ? node.distributedNodes() : []) {
      const kept = existing.find(each => each instanceof ShortcutTreeElement && each.shortcut === shortcut);
      rows.push(kept ?? new ShortcutTreeElement(shortcut));
    }
    if (node.nodeType() === Node.ELEMENT_NODE && !node.pseudoType()) {
      rows.push(existing.findLast(each => each.isClosingTag()) ?? this.createElementTreeElement(node, true));
    }
    const edited = this.#editedChild(row);
    if (edited && !rows.includes(edited)) {
      // The user goes on typing. Meanwhile the row stands for that of the node which has taken the place of its own.
      const replacement = replacementOf(edited, rows, renewedChildren(row, nodesOf(rows)));
      if (isNodeRow(edited)) {
        noteSuccessor(edited.node(), replacement?.node());
      }
      rows.splice(replacement ? rows.indexOf(replacement) : row.indexOfChild(edited), replacement ? 1 : 0, edited);
    }
    reconcile(row, rows);
    for (const each of newRows) {
      flash(each.markupElement.querySelector('.webkit-html-tag-name') ?? each.markupElement);
    }
  }
}
