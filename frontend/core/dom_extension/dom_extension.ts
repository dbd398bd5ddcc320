/*
 * Adds methods to the prototypes of nodes, elements, fragments, events and class lists, and puts a
 * few creation helpers on the global object, all as a side effect of being imported. The `declare
 * global` block tells the compiler about them and has to match what the `extend` calls and the
 * final `Object.assign` install. Walking and climbing rest on the functions in `DOMUtilities`,
 * which cross shadow roots; text, ancestry, focus and selection methods build on these steps. Code
 * that calls any of the methods needs this module to be loaded first, and elements of other
 * windows have their own prototypes, which stay unchanged.
 */
import '#core/platform/olderBrowsers.ts';
import * as DOMUtilities from '#core/platform/DOMUtilities.ts';
import {isEnterOrSpaceKey} from '#core/platform/KeyboardUtilities.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import {AnchorBox as Box} from './AnchorBox.ts';

// Loading this module gives the page's own nodes, events and class lists what the interface calls on them throughout.

/** @public */
export const DOMExtension = Object.freeze({});

/**
 * Counted in UTF-16 units, as `length` does. A text of exactly this length is kept whole.
 */
const MAX_TEXT_LENGTH = 10_000;

interface NodeExtension {
  /** The parent node; for a shadow root, its host. */
  parentNodeOrShadowHost(): Node | null;
  /**
   * Skips over a shadow root to its host, and gives null where the parent is a document or a plain
   * fragment.
   */
  parentElementOrShadowHost(): Element | null;
  /** The next node in document order, through shadow roots and slots, up to the end of `stayWithin`. */
  traverseNextNode(stayWithin?: Node | null, skipShadowRoot?: boolean): Node | null;
  traversePreviousNode(stayWithin?: Node | null): Node | null;
  traverseNextTextNode(stayWithin?: Node | null): Node | null;
  /** The texts inside that the reader can see, styles and scripts left out. */
  childTextNodes(): Node[];
  deepTextContent(): string;
  /**
   * The search starts at this node and excludes `stayWithin` itself.
   */
  enclosingNodeOrSelfWithClass(className: string, stayWithin?: Node | null): Element | null;
  /** The nearest element from here upwards with all these classes, below `stayWithin`. */
  enclosingNodeOrSelfWithClassList(classNames: readonly string[], stayWithin?: Node | null): Element | null;
  /**
   * Whether this node lies above `node`, shadow hosts included. It is false for the node itself
   * and for null.
   */
  isAncestor(node: Node | null | undefined): boolean;
  isDescendant(node: Node | null | undefined): boolean;
  isSelfOrAncestor(node: Node | null | undefined): boolean;
  isSelfOrDescendant(node: Node | null | undefined): boolean;
  window(): Window & typeof globalThis;
  /** The shadow root, fragment or document that this node lies in. */
  getComponentRoot(): Document | DocumentFragment | null;
  /**
   * The selection of the shadow root this node lies in, or else that of the window.
   */
  getComponentSelection(): Selection | null;
  /**
   * True for a selection with some extent that touches this node or the nodes slotted into it; a
   * mere caret does not count.
   */
  hasSelection(): boolean;
  /** Keeps very long texts out of the document. Returns whether the text was shortened or replaced. */
  setTextContentTruncatedIfNeeded(text: string | null | undefined, placeholder?: string): boolean;
}

interface ChildCreator {
  createChild<K extends keyof HTMLElementTagNameMap>(tagName: K, className?: string): HTMLElementTagNameMap[K];
  createChild(tagName: string, className?: string): HTMLElement;
}

interface ElementExtension extends ChildCreator {
  removeChildren(): void;
  /** Places the element absolutely; undefined coordinates are cleared. */
  positionAt(x: number | undefined, y: number | undefined, relativeTo?: Element): void;
  /** The element's box in the target window, by default its own. */
  boxInWindow(targetWindow?: Window | null): Box;
  /**
   * Whether the focus is on this element or inside it, also within shadow roots below it.
   */
  hasFocus(): boolean;
}

declare global {
  interface Node extends NodeExtension {}
  interface Element extends ElementExtension {}
  interface DocumentFragment extends ChildCreator {}
  interface Event {
    /** Set by `consume`. */
    handled?: boolean;
    /**
     * Stops the event from reaching other elements. The default action still happens unless `preventDefault` is set.
     */
    consume(preventDefault?: boolean): void;
  }
  // Not part of the standard typings, since not every browser offers it.
  interface ShadowRoot {
    getSelection(): Selection | null;
  }

  interface AnchorBox extends Box {}
  var AnchorBox: typeof Box;
  function createElement<K extends keyof HTMLElementTagNameMap>(
    tagName: K,
    customElementType?: string,
  ): HTMLElementTagNameMap[K];
  function createElement(tagName: string, customElementType?: string): HTMLElement;
  function createTextNode(text: string): Text;
  function createDocumentFragment(): DocumentFragment;
  /** Calls back on a click and on Enter or Space. */
  function onInvokeElement(element: Element, callback: (event: Event) => void): void;
}

/**
 * Defines the operations as properties that can be replaced later. New names are not enumerable,
 * so `for...in` over a node does not list them. The operations use `this`, so they must be methods
 * or plain functions, not arrow functions.
 */
function extend<T extends object>(target: T, operations: Partial<T> & ThisType<T>): void {
  for (const [name, value] of Object.entries(operations)) {
    Object.defineProperty(target, name, {value, configurable: true, writable: true});
  }
}

extend(Node.prototype, {
  parentNodeOrShadowHost() {
    return DOMUtilities.parentNodeOrShadowHost(this);
  },

  parentElementOrShadowHost() {
    const parent = DOMUtilities.parentNodeOrShadowHost(this);
    // A missing parent and an element can be returned as they are. What remains is a shadow root,
    // which stands for its host, or a document or fragment, which is no element.
    if (!parent || parent.nodeType === Node.ELEMENT_NODE) {
      return parent as Element | null;
    }
    return DOMUtilities.isShadowRoot(parent) ? parent.host : null;
  },

  traverseNextNode(stayWithin, skipShadowRoot) {
    return DOMUtilities.traverseNextNode(this, stayWithin, skipShadowRoot);
  },

  traversePreviousNode(stayWithin) {
    return DOMUtilities.traversePreviousNode(this, stayWithin);
  },

  traverseNextTextNode(stayWithin) {
    let node = this.traverseNextNode(stayWithin);
    // Skips elements as well as texts that are not displayed, and ends with null when the walk
    // leaves `stayWithin`.
    while (node && !isVisibleText(node)) {
      node = node.traverseNextNode(stayWithin);
    }
    return node;
  },

  childTextNodes() {
    const nodes: Node[] = [];
    // This node serves as both start and bound, so the texts below it are collected and the node
    // itself is not.
    for (let node = this.traverseNextTextNode(this); node; node = node.traverseNextTextNode(this)) {
      nodes.push(node);
    }
    return nodes;
  },

  deepTextContent() {
    return this.childTextNodes()
      .map(node => node.textContent)
      .join('');
  },

  enclosingNodeOrSelfWithClass(className, stayWithin) {
    return this.enclosingNodeOrSelfWithClassList([className], stayWithin);
  },

  enclosingNodeOrSelfWithClassList(classNames, stayWithin) {
    let node: Node | null = this;
    // The bound is tested before the classes, so a match on `stayWithin` itself is not found.
    // Without a bound the climb ends at the document.
    while (node && node !== stayWithin && node !== this.ownerDocument) {
      // Texts and shadow roots have no class list and are passed over. The climb goes on from a
      // shadow root to its host.
      const {classList} = node as Partial<Element>;
      if (classList && classNames.every(className => classList.contains(className))) {
        return node as Element;
      }
      node = node.parentNodeOrShadowHost();
    }
    return null;
  },

  isAncestor(node) {
    // Climbs from `node` instead of searching downwards, so the cost depends on the depth and not
    // on the size of the tree. Starting at the parent keeps a node from being its own ancestor.
    let parent = node?.parentNodeOrShadowHost();
    while (parent && parent !== this) {
      parent = parent.parentNodeOrShadowHost();
    }
    return Boolean(parent);
  },

  isDescendant(node) {
    return Boolean(node?.isAncestor(this));
  },

  isSelfOrAncestor(node) {
    return node === this || this.isAncestor(node);
  },

  isSelfOrDescendant(node) {
    return node === this || this.isDescendant(node);
  },

  window() {
    // A document has no `ownerDocument` and stands for itself.
    return (this.ownerDocument ?? (this as Document)).defaultView!;
  },

  getComponentRoot() {
    let node: Node | null = this;
    // Follows plain parents, not hosts, so the climb ends at the nearest shadow root. An element
    // that is not attached to any document or fragment gives null.
    while (node && node.nodeType !== Node.DOCUMENT_FRAGMENT_NODE && node.nodeType !== Node.DOCUMENT_NODE) {
      node = node.parentNode;
    }
    return node as Document | DocumentFragment | null;
  },

  getComponentSelection() {
    const root = this.getComponentRoot();
    // A document's selection does not reliably show what is selected inside a shadow root, so the
    // root is asked itself.
    return root && DOMUtilities.isShadowRoot(root) ? root.getSelection() : this.window().getSelection();
  },

  hasSelection() {
    if (this.nodeType === Node.ELEMENT_NODE) {
      // Nodes assigned to a slot are children of the host and not of the slot, so checks on this
      // element's own tree would miss them. The call repeats for each assigned node and thus
      // follows slots within slots.
      for (const slot of (this as Element).querySelectorAll('slot')) {
        if (slot.assignedNodes().some(node => node.hasSelection())) {
          return true;
        }
      }
    }
    const selection = this.getComponentSelection();
    // `containsNode` also accepts partly selected nodes. The two ancestor checks climb through
    // hosts and so catch an end of the selection that lies in a shadow tree below this node.
    return (
      selection?.type === 'Range' &&
      (selection.containsNode(this, true) ||
        this.isSelfOrAncestor(selection.anchorNode) ||
        this.isSelfOrAncestor(selection.focusNode))
    );
  },

  setTextContentTruncatedIfNeeded(text, placeholder) {
    const isTooLong = typeof text === 'string' && text.length > MAX_TEXT_LENGTH;
    // Null and undefined empty the node. Without a placeholder the middle of a long text is cut
    // out, so its beginning and end stay readable.
    this.textContent = isTooLong ? (placeholder ?? trimMiddle(text, MAX_TEXT_LENGTH)) : (text ?? null);
    return isTooLong;
  },
});

function isVisibleText(node: Node): boolean {
  const parent = node.parentNode;
  // Texts directly in a fragment or shadow root are left out, usually the white space between the
  // tags of a template. Node names are upper case in HTML but not in SVG, hence the match without
  // regard to case.
  return (
    node.nodeType === Node.TEXT_NODE &&
    (!parent || (parent.nodeType !== Node.DOCUMENT_FRAGMENT_NODE && !/^(?:style|script)$/i.test(parent.nodeName)))
  );
}

function createChild(this: Element | DocumentFragment, tagName: string, className?: string): HTMLElement {
  // Created in this page's document; appending it to a node of another document moves it there.
  const element = document.createElement(tagName);
  // Without a class name the element gets no class attribute at all. A name may hold several
  // classes separated by spaces.
  if (className) {
    element.className = className;
  }
  this.appendChild(element);
  return element;
}

extend(DocumentFragment.prototype, {createChild});

extend(Element.prototype, {
  createChild,

  removeChildren() {
    this.replaceChildren();
  },

  positionAt(x, y, relativeTo) {
    const {style} = this as HTMLElement;
    // The origin is measured in this element's window, so `relativeTo` may lie in a frame inside
    // it. Without it the coordinates count from 0, 0.
    const origin = relativeTo?.boxInWindow(this.window()) ?? new Box();
    const place = (property: string, value: number | undefined, start: number) =>
      typeof value === 'number' ? style.setProperty(property, `${start + value}px`) : style.removeProperty(property);
    place('left', x, origin.x);
    place('top', y, origin.y);
    // One coordinate is enough to take the element out of the flow; with none, the position is
    // cleared too.
    if (typeof x === 'number' || typeof y === 'number') {
      style.setProperty('position', 'absolute');
    } else {
      style.removeProperty('position');
    }
  },

  boxInWindow(targetWindow) {
    const target = targetWindow ?? this.window();
    const box = new Box();
    let element: Element | null = this;
    let current: Window = this.window();
    // Each round adds the offset within one window and then moves on to the frame element that
    // holds it: an element at 5, 6 in a frame at 30, 40 ends at 35, 46. The walk stops at the
    // target window, or at a window without an accessible frame element.
    while (element) {
      const {left, top} = element.getBoundingClientRect();
      box.x += left;
      box.y += top;
      if (current === target) {
        break;
      }
      element = current.frameElement;
      current = current.parent;
    }
    // SVG elements have no layout size of their own.
    const {width, height} = this.getBoundingClientRect();
    const {offsetWidth = width, offsetHeight = height} = this as Partial<HTMLElement>;
    // Cuts the box at the right and bottom edges of the target window. A width of 900 starting at
    // 5 in a window of 200 becomes 195.
    box.width = Math.min(offsetWidth, target.innerWidth - box.x);
    box.height = Math.min(offsetHeight, target.innerHeight - box.y);
    return box;
  },

  hasFocus() {
    // The active element of the own root is needed: for a focus inside a shadow root the document
    // names the host. A detached fragment has no active element and gives false.
    const root = this.getComponentRoot() as Partial<DocumentOrShadowRoot> | null;
    return Boolean(root?.activeElement) && this.isSelfOrAncestor(root?.activeElement);
  },
});

extend(Event.prototype, {
  consume(preventDefault) {
    // Also keeps later listeners on the same element from hearing the event.
    this.stopImmediatePropagation();
    if (preventDefault) {
      this.preventDefault();
    }
    this.handled = true;
  },
});

/**
 * Must be read before `toggle` is replaced below, or the replacement would call itself without
 * end.
 */
const nativeToggle = DOMTokenList.prototype.toggle;

extend(DOMTokenList.prototype, {
  // Callers pass conditions that may be undefined. Undefined means false, and must not toggle the token.
  toggle(...args: [token: string, force?: boolean]) {
    // The native method takes an explicit undefined for a missing argument and would flip the
    // token, so the number of arguments decides. `toggle('a')` flips, `toggle('b', undefined)`
    // removes.
    return args.length === 1 ? nativeToggle.call(this, args[0]) : nativeToggle.call(this, args[0], Boolean(args[1]));
  },
});

Object.assign(globalThis, {
  AnchorBox: Box,
  // The second argument names a customized built-in element, which the browser creates through the
  // `is` option.
  createElement: (tagName: string, customElementType?: string) =>
    document.createElement(tagName, customElementType ? {is: customElementType} : undefined),
  createTextNode: (text: string) => document.createTextNode(text),
  createDocumentFragment: () => document.createDocumentFragment(),
  onInvokeElement: (element: Element, callback: (event: Event) => void) => {
    // The callback gets the key event itself and can consume it. On a native button Enter also
    // causes a click, so a callback that leaves the default action in place would run for both.
    element.addEventListener('keydown', event => {
      if (isEnterOrSpaceKey(event as KeyboardEvent)) {
        callback(event);
      }
    });
    element.addEventListener('click', callback);
  },
});
