/*
 * Gives the sections of the Accessibility view their common ground: the current DOM node, a
 * message line and a tree with the right styles. Subclasses override setNode or setAXNode to fill
 * what these factories create.
 */
import type {AccessibilityNode} from '#core/sdk/accessibility/AccessibilityNode.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import objectValueStyles from '#ui/legacy/components/object_ui/objectValue.css?inline';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import nodeStyles from './accessibilityNode.css?inline';
import propertyStyles from './accessibilityProperties.css?inline';

/** One section of the Accessibility view. */
export class AccessibilitySubPane extends SimpleView {
  axNode: AccessibilityNode | null = null;
  #node: DOMNode | null = null;

  constructor(title: string) {
    super(title);
    this.registerRequiredCSS(propertyStyles);
  }

  /**
   * Does nothing by default, so a section that needs just the DOM node can leave it out.
   */
  setAXNode(_axNode: AccessibilityNode | null): void {}

  node(): DOMNode | null {
    return this.#node;
  }

  setNode(node: DOMNode | null): void {
    this.#node = node;
  }

  createInfo(text: string, className = 'gray-info-message'): HTMLElement {
    const info = this.element.createChild('div', className);
    info.textContent = text;
    return info;
  }

  createTreeOutline(): TreeOutlineInShadow {
    const tree = new TreeOutlineInShadow();
    // The tree lives in its own shadow root, which the style sheet registered on the section does
    // not reach, so the styles are registered again here.
    tree.registerRequiredCSS(nodeStyles, propertyStyles, objectValueStyles);
    // Starts hidden, and the subclass has to remove the class once there are rows to show.
    tree.element.classList.add('hidden');
    tree.hideOverflow();
    this.element.append(tree.element);
    return tree;
  }
}
