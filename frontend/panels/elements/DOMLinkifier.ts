/*
 * Builds labels and links for DOM nodes. A loaded or described node gets a label made from its
 * name, id and classes; a deferred one gets an empty link that the caller fills. Both kinds of
 * link are a host element with a button in its shadow root, so the page's styles around them don't
 * reach the button. `Linkifier` picks the right kind for an object and holds no state of its own.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {DescribedDOMNode} from '#core/sdk/dom/DescribedDOMNode.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './domLinkifier.css?inline';

const UIStrings = {
  node: '<node>',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/DOMLinkifier', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface NodeLinkOptions {
  tooltip?: string;
  preventKeyboardFocus?: boolean;
  /** Replaces the node's label. */
  textContent?: string;
  /** Draws the label in the colour of a link. */
  isDynamicLink?: boolean;
  hiddenClassList?: readonly string[];
}

function addText(parent: HTMLElement, className: string, text: string): void {
  parent.createChild('span', className).textContent = text;
}

/** Such as div#main.card. */
function addElementLabel(
  element: DOMNode | DescribedDOMNode,
  parent: HTMLElement,
  {hiddenClassList}: NodeLinkOptions,
): void {
  const id = element.getAttribute('id');
  // The extra class marks a name that is followed by an id.
  addText(parent, id ? 'node-label-name extra' : 'node-label-name', element.nodeNameInCorrectCase());
  if (id) {
    addText(parent, 'node-label-id', `#${id}`);
  }
  // For the class attribute "card  big card" this gives card and big, shown as ".card.big"; with
  // big in the hidden list, just ".card". The set removes duplicates, the filter removes the empty
  // names that spaces at either end produce, and a missing attribute yields no names.
  const classes = [...new Set(element.getAttribute('class')?.split(/\s+/))].filter(
    name => name && !hiddenClassList?.includes(name),
  );
  if (classes.length) {
    addText(parent, 'extra node-label-class', `.${classes.join('.')}`);
  }
}

function addNodeLabel(node: DOMNode, parent: HTMLElement, options: NodeLinkOptions): void {
  const isPseudo = node.nodeType() === Node.ELEMENT_NODE && Boolean(node.pseudoType());
  // A pseudo-element is labelled by its parent plus a suffix, as in div#main::before. Without a
  // parent it stands for itself.
  const element = (isPseudo && node.parentNode) || node;
  const identifier = node.pseudoIdentifier();
  // The identifier, if there is one, follows in brackets, as in ::view-transition-group(card).
  const addPseudo = (): void =>
    addText(parent, 'extra node-label-pseudo', `::${node.pseudoType()}${identifier ? `(${identifier})` : ''}`);

  // View transition pseudo-elements are nested. If the parent is one itself, its label would add
  // nothing useful, so the suffix stands alone; the outermost one still gets its real parent in
  // front.
  if (element.isViewTransitionPseudoNode()) {
    addPseudo();
  } else if (options.textContent) {
    // The given text is the whole label, so no pseudo suffix follows.
    addText(parent, 'node-label-name', options.textContent);
  } else {
    addElementLabel(element, parent, options);
    if (isPseudo) {
      addPseudo();
    }
  }
}

/** Fills the parent with a label such as div#main.card::before. */
export function decorateNodeLabel(
  node: DOMNode | DescribedDOMNode,
  parent: HTMLElement,
  options: NodeLinkOptions = {},
): void {
  if (node instanceof DOMNode) {
    addNodeLabel(node, parent, options);
  } else {
    addElementLabel(node, parent, options);
  }
  // Has to come last, because the fallback is the text that was just added. It shows the full
  // label even where the visible one is cut off. An empty tooltip falls back too.
  parent.title = options.tooltip || parent.textContent;
}

/**
 * Puts the button into a new shadow root of the host. An element can have only one, so call this
 * once for each host.
 */
function createLinkButton(host: HTMLElement, {preventKeyboardFocus}: NodeLinkOptions): HTMLButtonElement {
  const button = createShadowRootWithCoreStyles(host, {cssFile: styles}).createChild(
    'button',
    'node-link text-button link-style',
  );
  button.setAttribute('jslog', `${VisualLogging.link('node').track({click: true, keydown: 'Enter'})}`);
  // Takes the button out of the tab order; it can still be clicked.
  if (preventKeyboardFocus) {
    button.tabIndex = -1;
  }
  return button;
}

/** A link that reveals the node, and highlights it in the page while the pointer is over it. */
export function linkifyNodeReference(node: DOMNode | DescribedDOMNode | null, options: NodeLinkOptions = {}): Node {
  // Without a node the result is a plain text node, not a link, so callers can't rely on getting
  // an element.
  if (!node) {
    return document.createTextNode(i18nString(UIStrings.node));
  }
  const host = document.createElement('span');
  host.className = 'monospace';
  const button = createLinkButton(host, options);
  button.classList.toggle('dynamic-link', Boolean(options.isDynamicLink));
  decorateNodeLabel(node, button, options);
  button.addEventListener('click', () => void reveal(node));
  button.addEventListener('mouseover', () => node.highlight());
  // Unlike `mouseout`, `mouseleave` doesn't fire when the pointer moves between the spans of the
  // label, so the highlight lasts until the pointer leaves the button.
  button.addEventListener('mouseleave', () => OverlayModel.hideDOMNodeHighlight());
  return host;
}

/** A link to a node that may not be loaded yet. Its label is whatever the caller puts into it. */
export function linkifyDeferredNodeReference(
  deferredNode: DeferredDOMNode,
  options: NodeLinkOptions = {},
): HTMLElement {
  const host = document.createElement('div');
  const button = createLinkButton(host, options);
  button.title = options.tooltip ?? '';
  // Children that the caller adds to the host appear here, inside the button.
  button.createChild('slot');
  // The node is resolved on the click and not before, so creating many links loads nothing. If it
  // can't be found, the click does nothing.
  button.addEventListener('click', () => void deferredNode.resolvePromise().then(node => node && reveal(node)));
  button.addEventListener('mousedown', event => event.consume());
  return host;
}

let instance: Linkifier | undefined;

export class Linkifier {
  /**
   * `forceNew` replaces the shared instance for all later callers as well.
   */
  static instance({forceNew = false}: {forceNew?: boolean} = {}): Linkifier {
    if (!instance || forceNew) {
      instance = new Linkifier();
    }
    return instance;
  }

  /**
   * Throws for anything but the three node classes, so callers have to check the type of other
   * objects first.
   */
  linkify(object: object, options?: NodeLinkOptions): Node {
    if (object instanceof DOMNode || object instanceof DescribedDOMNode) {
      return linkifyNodeReference(object, options);
    }
    if (object instanceof DeferredDOMNode) {
      return linkifyDeferredNodeReference(object, options);
    }
    throw new Error("Can't linkify non-node");
  }
}
