/*
 * Draws one accessibility node as a tree row with a group for its child rows, and keeps the row's
 * place in the tree and its visual state. The constructor builds the elements; a row gets its
 * parent and its expanded state when it is passed to another row's appendChild. The links between
 * rows then serve to step to the next or previous one. Preselection and hover are set from
 * outside, and both also drive the highlight of the DOM node in the page.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import type {AccessibilityNode} from '#core/sdk/accessibility/AccessibilityNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {ignored: 'Ignored'} as const;
const str_ = i18n.registerUIStrings('panels/accessibility/AXBreadcrumb', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_ROLE_LENGTH = 10000;
const INDENTATION = 16;
const ROLE_STYLES: Partial<Record<string, string>> = {internalRole: 'ax-internal-role', role: 'ax-role'};

/** One accessibility node in the small tree of the Accessibility view, with those below it. */
export class AXBreadcrumb {
  readonly #axNode: AccessibilityNode;
  readonly #inspected: boolean;
  readonly #element = document.createElement('div');
  readonly #nodeElement: HTMLElement;
  readonly #childrenGroup: HTMLElement;
  /**
   * Kept in step with #parent by appendChild: #sibling looks a row up in its parent's list, so a
   * parent set without an entry there would give wrong neighbours.
   */
  readonly #children: AXBreadcrumb[] = [];
  #parent: AXBreadcrumb | null = null;
  #preselected = false;
  /** Represents the disclosure arrow in visual logging, because the arrow isn't an element. */
  readonly expandLoggable = {};

  constructor(axNode: AccessibilityNode, depth: number, inspected: boolean) {
    this.#axNode = axNode;
    this.#inspected = inspected;
    this.#element.className = 'ax-breadcrumb';
    const track = {click: true, keydown: 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight|Enter'};
    this.#element.setAttribute('jslog', `${VisualLogging.treeItem().track(track)}`);
    this.#nodeElement = this.#element.createChild('div', 'ax-node');
    // Focusable by script but not a tab stop until setPreselected raises it to 0.
    this.#nodeElement.tabIndex = -1;
    // At depth 2 this gives 16 * 2 + 4 = 36 pixels.
    this.#nodeElement.style.paddingLeft = `${INDENTATION * depth + 4}px`;
    this.#nodeElement.classList.toggle('inspected', inspected);
    this.#nodeElement.classList.toggle('no-dom-node', !axNode.isDOMNode());
    ARIAUtils.markAsTreeitem(this.#nodeElement);
    this.#childrenGroup = this.#element.createChild('div', 'children');
    ARIAUtils.markAsGroup(this.#childrenGroup);
    this.#renderContent();
    // Children that exist but aren't loaded make the row appear collapsed. A row with neither
    // these nor appended children gets no expanded state, so it reads as a leaf.
    if (!axNode.ignored() && axNode.hasOnlyUnloadedChildren()) {
      this.#nodeElement.classList.add('children-unloaded');
      this.#setExpanded(false);
    }
  }

  #renderContent(): void {
    const content = this.#nodeElement.createChild('div', 'wrapper');
    if (this.#axNode.ignored()) {
      content.createChild('span', 'monospace ax-breadcrumbs-ignored-node').textContent = i18nString(UIStrings.ignored);
      // An ignored node shows the placeholder in place of its role and name.
      return;
    }
    const role = this.#axNode.role();
    if (role) {
      // Role types that ROLE_STYLES doesn't list get the monospace font without a further class.
      const element = content.createChild('span', `monospace ${ROLE_STYLES[role.type] ?? ''}`);
      element.textContent = trimMiddle(String(role.value), MAX_ROLE_LENGTH);
    }
    const name = this.#axNode.name()?.value;
    if (name) {
      content.createChild('span').textContent = '\u00A0';
      // A role `button` with the name `Save` reads `button "Save"`, parted by a no-break space. A
      // missing or empty name leaves the role alone, without quotes.
      content.createChild('span', 'ax-readable-string').textContent = `"${name}"`;
    }
  }

  #setExpanded(expanded: boolean): void {
    ARIAUtils.setExpanded(this.#nodeElement, expanded);
    // Done here rather than in the constructor, so that the arrow is registered just for rows that
    // have children, loaded or not.
    VisualLogging.registerLoggable(this.expandLoggable, `${VisualLogging.expand()}`, this.#element);
  }

  element(): HTMLElement {
    return this.#element;
  }

  nodeElement(): HTMLElement {
    return this.#nodeElement;
  }

  axNode(): AccessibilityNode {
    return this.#axNode;
  }

  inspected(): boolean {
    return this.#inspected;
  }

  isDOMNode(): boolean {
    return this.#axNode.isDOMNode();
  }

  appendChild(breadcrumb: AXBreadcrumb): void {
    this.#children.push(breadcrumb);
    breadcrumb.setParent(this);
    this.#nodeElement.classList.add('parent');
    this.#setExpanded(true);
    this.#childrenGroup.append(breadcrumb.element());
  }

  hasExpandedChildren(): boolean {
    return this.#children.length > 0;
  }

  setParent(parent: AXBreadcrumb): void {
    this.#parent = parent;
  }

  parentBreadcrumb(): AXBreadcrumb | null {
    return this.#parent;
  }

  lastChild(): AXBreadcrumb | undefined {
    return this.#children.at(-1);
  }

  #sibling(distance: number): AXBreadcrumb | undefined {
    const siblings = this.#parent ? this.#parent.#children : [];
    // Without a parent the list is empty, and for a first child a distance of -1 gives index -1;
    // both lookups yield undefined, which the callers replace.
    return siblings[siblings.indexOf(this) + distance];
  }

  nextBreadcrumb(): AXBreadcrumb | null {
    // Goes down before it goes sideways. It doesn't climb, so a row without children and without a
    // later sibling gives null.
    return this.#children[0] ?? this.#sibling(1) ?? null;
  }

  previousBreadcrumb(): AXBreadcrumb | null {
    // Steps to the row before it on the same level, and from a first child to the parent; the root
    // gives null.
    return this.#sibling(-1) ?? this.#parent;
  }

  preselected(): boolean {
    return this.#preselected;
  }

  /** The preselected one is the tree's only tab stop, and is highlighted in the page unless it is the inspected one. */
  setPreselected(preselected: boolean, selectedByUser: boolean): void {
    // Repeated calls with the same state neither move the focus nor touch the page highlight.
    if (this.#preselected === preselected) {
      return;
    }
    this.#preselected = preselected;
    this.#nodeElement.classList.toggle('preselected', preselected);
    this.#nodeElement.tabIndex = preselected ? 0 : -1;
    if (preselected) {
      // Focus moves only where the caller says so, otherwise a rebuild would pull it away from
      // other parts of the page.
      if (selectedByUser) {
        this.#nodeElement.focus();
      }
      if (this.#inspected) {
        OverlayModel.hideDOMNodeHighlight();
      } else {
        this.#axNode.highlightDOMNode();
      }
    }
  }

  setHovered(hovered: boolean): void {
    this.#nodeElement.classList.toggle('hovered', hovered);
    // The end of hovering leaves the page highlight as it is; the caller decides what is
    // highlighted next.
    if (hovered) {
      this.#axNode.highlightDOMNode();
    }
  }
}
