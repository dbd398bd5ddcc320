/*
 * Holds what belongs to a tree as a whole: a root element whose child list is the content, the
 * selection, the focus, the keyboard and scrolling. Calls that add or remove rows go to the root
 * element, and elements report back when they are attached, opened, closed or selected, which the
 * tree passes on to listeners as events. Keys arrive at one listener on the content and turn into
 * a new selection or a call on the selected element. A subclass moves the same content into a
 * shadow root with its own styles.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {StyleText} from '#ui/components/helpers/adoptStyles.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {
  deepElementFromPoint,
  enclosingNodeOrSelfWithNodeNameInArray,
  isEditing,
} from '#ui/legacy/dom/ElementHelpers.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {
  TreeElement,
  type TreeElementComparator,
  treeElementByChildrenListNode,
  treeElementBylistItemNode,
} from './TreeElement.ts';
import treeoutlineStyles from './treeoutline.css?inline';

/**
 * The values double as the keys of EventTypes, so an event added here needs its payload type
 * there.
 */
export const Events = {
  ElementAttached: 'ElementAttached',
  ElementsDetached: 'ElementsDetached',
  ElementExpanded: 'ElementExpanded',
  ElementCollapsed: 'ElementCollapsed',
  ElementSelected: 'ElementSelected',
} as const;

export interface EventTypes {
  ElementAttached: TreeElement;
  ElementsDetached: undefined;
  ElementExpanded: TreeElement;
  ElementCollapsed: TreeElement;
  ElementSelected: TreeElement;
}

/** A tree of rows that opens, selects and moves by mouse and keyboard. Its owner gives it a style sheet. */
export class TreeOutline extends ObjectWrapper<EventTypes> {
  /**
   * The root has no row in the view; only its child list is shown, as contentElement.
   */
  readonly rootElementInternal: TreeElement;
  readonly contentElement: HTMLOListElement;
  /** What the owner puts into its view. */
  element: HTMLElement;
  /**
   * Only read in this class after the start; it changes through select() and deselect() on the
   * elements.
   */
  selectedTreeElement: TreeElement | null = null;
  comparator: TreeElementComparator | null = null;
  /** Whether rows hold an element that draws the selection across the whole width. */
  renderSelection = false;
  /** Whether arrow keys open collapsed elements to find a selectable row. */
  expandTreeElementsWhenArrowing = false;
  /**
   * Keeps the content list out of the tab order even while nothing is selected.
   */
  preventTabOrder = false;
  showSelectionOnKeyboardFocus = false;

  #focusable = true;
  #useLightSelectionColor = false;
  /**
   * Doubles as the flag for a frame already asked for: null means that none is pending.
   */
  #scrollTarget: {element: TreeElement; center: boolean} | null = null;

  constructor() {
    super();
    // Has to come first, because the content is the root's own child list and the steps below work
    // on it.
    this.rootElementInternal = this.#createRootElement();
    this.contentElement = this.rootElementInternal.childrenListNode;
    this.element = this.contentElement;
    // The method is looked up at each event, so an override in a subclass takes effect.
    this.contentElement.addEventListener('keydown', event => this.treeKeyDown(event));
    ARIAUtils.markAsTree(this.contentElement);
    this.contentElement.setAttribute('jslog', `${VisualLogging.tree()}`);
    this.setFocusable(true);
  }

  /**
   * Sets the tree directly and not through bindTreeElement, so onbind does not run for the root.
   * Being open from the start, it lets its children count as in view, and not being selectable
   * keeps it out of the keyboard's reach.
   */
  #createRootElement(): TreeElement {
    const root = new TreeElement();
    root.treeOutline = this;
    root.root = true;
    root.selectable = false;
    root.expanded = true;
    root.childrenListNode.classList.remove('children');
    return root;
  }

  rootElement(): TreeElement {
    return this.rootElementInternal;
  }

  firstChild(): TreeElement | null {
    return this.rootElementInternal.firstChild();
  }

  /**
   * Finds the last row in view by following last children through open elements only. With a, b
   * and c closed it gives c; once c is open it gives c1. An empty tree gives null.
   */
  lastDescendent(): TreeElement | null {
    let last = this.rootElementInternal.lastChild();
    while (last?.expanded && last.childCount()) {
      last = last.lastChild();
    }
    return last;
  }

  appendChild(child: TreeElement, comparator?: TreeElementComparator | null): void {
    this.rootElementInternal.appendChild(child, comparator);
  }

  insertChild(child: TreeElement, index: number): void {
    this.rootElementInternal.insertChild(child, index);
  }

  removeChild(child: TreeElement): void {
    this.rootElementInternal.removeChild(child);
  }

  removeChildren(): void {
    this.rootElementInternal.removeChildren();
  }

  /**
   * The nearest enclosing list or row decides: a list stands for the element whose children it
   * holds, a row for its own element. A point over neither gives null.
   */
  treeElementFromPoint(x: number, y: number): TreeElement | null {
    const node = deepElementFromPoint(this.contentElement.ownerDocument, x, y);
    const listNode = node && enclosingNodeOrSelfWithNodeNameInArray(node, ['ol', 'li']);
    return (
      (listNode && (treeElementByChildrenListNode.get(listNode) ?? treeElementBylistItemNode.get(listNode))) || null
    );
  }

  treeElementFromEvent(event: MouseEvent | null): TreeElement | null {
    return event ? this.treeElementFromPoint(event.pageX, event.pageY) : null;
  }

  /**
   * Only stores the comparator. Rows already present keep their order, and later insertions are
   * placed by it.
   */
  setComparator(comparator: TreeElementComparator | null): void {
    this.comparator = comparator;
  }

  // Focus: the tree is one tab stop, the selected row or, without a selection, the tree itself.

  setFocusable(focusable: boolean): void {
    this.#focusable = focusable;
    this.updateFocusable();
  }

  /**
   * With a selection the list gets -1 and leaves the tab stop to the selected row; without one it
   * gets 0, unless preventTabOrder is set. A tree that is not focusable loses the attribute
   * altogether, so that a script or a click cannot focus the list either. The result depends on
   * the selection, so it has to run again when that changes.
   */
  updateFocusable(): void {
    if (this.#focusable) {
      this.contentElement.tabIndex = this.preventTabOrder || this.selectedTreeElement ? -1 : 0;
    } else {
      this.contentElement.removeAttribute('tabindex');
    }
    this.selectedTreeElement?.setFocusable(this.#focusable);
  }

  focus(): void {
    (this.selectedTreeElement?.listItemElement ?? this.contentElement).focus();
  }

  setShowSelectionOnKeyboardFocus(show: boolean, preventTabOrder = false): void {
    this.contentElement.classList.toggle('hide-selection-when-blurred', show);
    this.preventTabOrder = preventTabOrder;
    if (this.#focusable) {
      this.contentElement.tabIndex = preventTabOrder ? -1 : 0;
    }
    this.showSelectionOnKeyboardFocus = show;
  }

  setUseLightSelectionColor(flag: boolean): void {
    this.#useLightSelectionColor = flag;
  }

  getUseLightSelectionColor(): boolean {
    return this.#useLightSelectionColor;
  }

  // What the elements tell their tree

  bindTreeElement(element: TreeElement): void {
    if (element.treeOutline) {
      console.error(`Binding element for the second time: ${new Error().stack}`);
    }
    element.treeOutline = this;
    element.onbind();
  }

  unbindTreeElement(element: TreeElement): void {
    if (!element.treeOutline) {
      console.error(`Unbinding element that was not bound: ${new Error().stack}`);
    }
    // Deselecting and onunbind come before the tree is cleared, because both may still need it.
    // Without the deselect the tree could keep a selected element that is no longer its own.
    element.deselect();
    element.onunbind();
    element.treeOutline = null;
  }

  elementAttached(element: TreeElement): void {
    this.dispatchEventToListeners(Events.ElementAttached, element);
  }

  /**
   * Carries no element, so listeners that need to know what is gone have to look at the tree
   * again.
   */
  elementsDetached(): void {
    this.dispatchEventToListeners(Events.ElementsDetached);
  }

  elementExpanded(element: TreeElement): void {
    this.dispatchEventToListeners(Events.ElementExpanded, element);
  }

  elementCollapsed(element: TreeElement): void {
    this.dispatchEventToListeners(Events.ElementCollapsed, element);
  }

  elementSelected(element: TreeElement): void {
    this.dispatchEventToListeners(Events.ElementSelected, element);
  }

  /** Called when a row's title goes into editing in place. */
  onStartedEditingTitle(_treeElement: TreeElement): void {}

  // Selection by keyboard; each tells whether it found an element to select.

  selectPrevious(): boolean {
    let previous = this.selectedTreeElement?.traversePreviousTreeElement(true) ?? null;
    while (previous && !previous.selectable) {
      previous = previous.traversePreviousTreeElement(!this.expandTreeElementsWhenArrowing);
    }
    previous?.select(false, true);
    return Boolean(previous);
  }

  /**
   * Mirrors selectPrevious downwards. With a selected and b not selectable, the first step gives
   * b, the next gives c, and c is selected.
   */
  selectNext(): boolean {
    let next = this.selectedTreeElement?.traverseNextTreeElement(true) ?? null;
    while (next && !next.selectable) {
      next = next.traverseNextTreeElement(!this.expandTreeElementsWhenArrowing);
    }
    next?.select(false, true);
    return Boolean(next);
  }

  /**
   * Stays with rows in view whatever expandTreeElementsWhenArrowing says, and returns false when
   * none of them can be selected.
   */
  selectFirst(omitFocus = false, selectedByUser = true): boolean {
    let first = this.firstChild();
    while (first && !first.selectable) {
      first = first.traverseNextTreeElement(true);
    }
    first?.select(omitFocus, selectedByUser);
    return Boolean(first);
  }

  /**
   * Starts at the bottom row in view and walks upwards past rows that cannot be selected.
   */
  selectLast(): boolean {
    let last = this.lastDescendent();
    while (last && !last.selectable) {
      last = last.traversePreviousTreeElement(true);
    }
    last?.select(false, true);
    return Boolean(last);
  }

  /**
   * A first row that is already selected is deselected and selected again. If no row can be
   * selected, the tree is left without a selection.
   */
  forceSelect(omitFocus = false, selectedByUser = true): void {
    this.selectedTreeElement?.deselect();
    this.selectFirst(omitFocus, selectedByUser);
  }

  treeKeyDown(event: KeyboardEvent): void {
    // Alt is let through because it changes what the left and right arrows do. During editing the
    // keys belong to the text.
    if (event.shiftKey || event.metaKey || event.ctrlKey || isEditing()) {
      return;
    }
    // Only a key that did something is consumed, so the others keep their usual effect in the
    // page.
    if (this.#handleKey(event)) {
      event.consume(true);
    }
  }

  /**
   * Returns whether the key was used. The up and down arrows also work without a selection,
   * starting from the last or the first row; the keys after them need one, so Home and End then
   * return false.
   */
  #handleKey({key, altKey}: KeyboardEvent): boolean {
    const selected = this.selectedTreeElement;
    if (key === 'ArrowUp' || key === 'ArrowDown') {
      if (altKey) {
        return false;
      }
      if (!selected) {
        return key === 'ArrowUp' ? this.selectLast() : this.selectFirst();
      }
      return key === 'ArrowUp' ? this.selectPrevious() : this.selectNext();
    }
    if (!selected) {
      return false;
    }
    switch (key) {
      case 'ArrowLeft':
        return selected.collapseOrAscend(altKey);
      case 'ArrowRight':
        // A selection hidden in a closed element is first brought into view, and this counts as
        // using the key. The next press opens the element or descends into it.
        if (selected.revealed()) {
          return selected.descendOrExpand(altKey);
        }
        selected.reveal();
        return true;
      case 'Backspace':
      case 'Delete':
        // For this key and the two below, the element's own hook decides by its result whether the
        // key counts as used.
        return selected.ondelete();
      case 'Enter':
        return selected.onenter();
      case ' ':
        return selected.onspace();
      case 'Home':
        return this.selectFirst();
      case 'End':
        return this.selectLast();
    }
    return false;
  }

  // Scrolling

  /** Scrolls in the next frame, once, to the element asked for last. */
  deferredScrollIntoView(element: TreeElement, center: boolean): void {
    // Later calls before the frame only replace the target. Asking for row 2 and then row 20 books
    // one frame, which goes to row 20.
    if (!this.#scrollTarget) {
      this.element.ownerDocument.defaultView?.requestAnimationFrame(() => this.#scrollToTarget());
    }
    this.#scrollTarget = {element, center};
  }

  #scrollToTarget(): void {
    const target = this.#scrollTarget;
    // Cleared before scrolling, so that the next request books a frame of its own.
    this.#scrollTarget = null;
    if (!target) {
      return;
    }
    // Climbs from the tree's own element to the first one whose overflow is not visible, passing
    // from a shadow root to its host. The tree itself may be the scroller, so the search starts
    // there; if nothing qualifies, the topmost element is used.
    let container: Element = this.element;
    while (getComputedStyle(container).overflow === 'visible') {
      const parent = container.parentElementOrShadowHost();
      if (!parent) {
        break;
      }
      container = parent;
    }
    const view = container.getBoundingClientRect();
    const row = target.element.listItemElement.getBoundingClientRect();
    // Works out how far to move along one axis from the row's top or left edge. In a view 100 high
    // an offset of 40 is inside and gives 0; an offset of 460 gives 460, which puts the row at the
    // top, or 410 with center, which puts its edge in the middle.
    const place = (offset: number, size: number): number => {
      if (offset > 0 && offset < size) {
        return 0;
      }
      return target.center ? offset - size / 2 : offset;
    };
    // The distances are measured from what the view shows now, so they are added to the current
    // scroll position.
    container.scrollTo(
      container.scrollLeft + place(row.left - view.left, view.width),
      container.scrollTop + place(row.top - view.top, view.height),
    );
  }
}

export type TreeVariant = 'Other' | 'NavigationTree';

/** A tree in a shadow root of its own, with the look that most panels use. */
export class TreeOutlineInShadow extends TreeOutline {
  readonly shadowRoot: ShadowRoot;
  readonly disclosureElement: HTMLElement;

  /** `element` becomes the host of the tree's shadow root. */
  constructor(variant: TreeVariant = 'Other', element: HTMLElement = document.createElement('div')) {
    super();
    this.contentElement.classList.add('tree-outline');
    if (variant === 'NavigationTree') {
      this.contentElement.classList.add('tree-variant-navigation');
    }
    // The base constructor made the content list the element; from here on the host stands for the
    // tree in the owner's view, and the list goes inside it.
    this.element = element;
    this.shadowRoot = createShadowRootWithCoreStyles(this.element, {cssFile: treeoutlineStyles});
    this.disclosureElement = this.shadowRoot.createChild('div', 'tree-outline-disclosure') as HTMLElement;
    this.disclosureElement.appendChild(this.contentElement);
    // Has to follow super(), which sets the field to false.
    this.renderSelection = true;
  }

  /**
   * Styles go into the shadow root because the page's own style sheets do not reach the rows in
   * it.
   */
  registerRequiredCSS(...styles: StyleText[]): void {
    for (const style of styles) {
      ThemeSupport.instance().appendStyle(this.shadowRoot, style);
    }
  }

  /** Cuts wide rows instead of scrolling sideways. */
  hideOverflow(): void {
    this.disclosureElement.classList.add('tree-outline-disclosure-hide-overflow');
  }

  makeDense(): void {
    this.contentElement.classList.add('tree-outline-dense');
  }

  override onStartedEditingTitle(treeElement: TreeElement): void {
    // Not every browser offers getSelection on a shadow root, so the document's selection serves
    // as the fallback. Selecting the whole title lets the first typed character replace it.
    const selection = this.shadowRoot.getSelection?.() ?? this.shadowRoot.ownerDocument.getSelection();
    selection?.selectAllChildren(treeElement.titleElement);
  }
}
