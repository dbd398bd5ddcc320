/*
 * Shows the computed accessibility properties of the selected node or, for an ignored node, the
 * reasons why it is ignored. setAXNode picks one of three states, which are no node, ignored and
 * exposed, fills the tree that belongs to it and makes #show hide the other parts. Reasons are
 * turned into sentences through a table of messages, with a link to a related node where the
 * reason refers to one.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {AccessibilityNode} from '#core/sdk/accessibility/AccessibilityNode.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {renewRows} from '#ui/legacy/components/object_ui/renewRows.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AccessibilitySubPane} from './AccessibilitySubPane.ts';
import {AXNodePropertyTreeElement, AXNodePropertyTreePropertyElement} from './nodeRows.ts';

const UIStrings = {
  computedProperties: 'Computed Properties',
  noAccessibilityNode: 'No accessibility node',
  accessibilityNodeNotExposed: 'Accessibility node not exposed',
  elementIsHiddenBy: 'Element is hidden by active modal dialog:\u00A0',
  elementIsHiddenByChildTree: 'Element is hidden by child tree:\u00A0',
  ancestorChildrenAreAll: "Ancestor's children are all presentational:\u00A0",
  /** @example {aria-hidden} PH1 */
  elementIsPlaceholder: 'Element is {PH1}.',
  /**
   * @example {aria-hidden} PH1
   * @example {true} PH2
   */
  placeholderIsPlaceholderOnAncestor: '{PH1} is {PH2} on ancestor:\u00A0',
  elementHasEmptyAltText: 'Element has empty alt text.',
  noTextContent: 'No text content.',
  elementIsInert: 'Element is `inert`.',
  elementIsInAnInertSubTree: 'Element is in an `inert` subtree from\u00A0',
  elementsInheritsPresentational: 'Element inherits presentational role from\u00A0',
  partOfLabelElement: 'Part of label element:\u00A0',
  labelFor: 'Label for\u00A0',
  elementIsNotRendered: 'Element is not rendered.',
  elementIsNotVisible: 'Element is not visible.',
  /** @example {role=none} PH1 */
  elementHasPlaceholder: 'Element has {PH1}.',
  elementIsPresentational: 'Element is presentational.',
  elementNotInteresting: 'Element not interesting for accessibility.',
} as const;
const str_ = i18n.registerUIStrings('panels/accessibility/AccessibilityNodeView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Keyed by the reason's name as it arrives in the property. Messages that end in a no-break space
 * lead up to the related node that onattach appends; the others are complete sentences.
 */
const REASONS: Readonly<Partial<Record<string, string>>> = {
  activeModalDialog: UIStrings.elementIsHiddenBy,
  hiddenByChildTree: UIStrings.elementIsHiddenByChildTree,
  ancestorIsLeafNode: UIStrings.ancestorChildrenAreAll,
  ariaHiddenElement: UIStrings.elementIsPlaceholder,
  ariaHiddenSubtree: UIStrings.placeholderIsPlaceholderOnAncestor,
  emptyAlt: UIStrings.elementHasEmptyAltText,
  emptyText: UIStrings.noTextContent,
  inertElement: UIStrings.elementIsInert,
  inertSubtree: UIStrings.elementIsInAnInertSubTree,
  inheritsPresentation: UIStrings.elementsInheritsPresentational,
  labelContainer: UIStrings.partOfLabelElement,
  labelFor: UIStrings.labelFor,
  notRendered: UIStrings.elementIsNotRendered,
  notVisible: UIStrings.elementIsNotVisible,
  presentationalRole: UIStrings.elementHasPlaceholder,
  probablyPresentational: UIStrings.elementIsPresentational,
  uninteresting: UIStrings.elementNotInteresting,
};

/** What assistive technology gets to know about the selected node, or why it ignores the node. */
export class AXNodeSubPane extends AccessibilitySubPane {
  readonly #noNodeInfo = this.createInfo(i18nString(UIStrings.noAccessibilityNode));
  readonly #ignoredInfo = this.createInfo(i18nString(UIStrings.accessibilityNodeNotExposed));
  readonly #properties = this.createTreeOutline();
  readonly #ignoredReasons = this.createTreeOutline();

  constructor() {
    super(i18nString(UIStrings.computedProperties));
    this.element.classList.add('accessibility-computed');
    this.element.setAttribute('jslog', `${VisualLogging.section('computed-properties')}`);
    // The private fields are initialised right after super returns, so the parts that #show
    // handles exist by now.
    this.#show(this.#noNodeInfo);
  }

  /** Shows these elements and hides the others. */
  #show(...shown: HTMLElement[]): void {
    // A part that isn't passed gets hidden, so callers have to name the full set, and a new part
    // must be added to this list to be hidden in the other states.
    const parts = [this.#noNodeInfo, this.#ignoredInfo, this.#properties.element, this.#ignoredReasons.element];
    for (const part of parts) {
      part.classList.toggle('hidden', !shown.includes(part));
    }
  }

  override setNode(node: DOMNode | null): void {
    super.setNode(node);
    // Forgets the former accessibility node, so that setAXNode doesn't skip the next one, even if
    // it is the same object as before.
    this.axNode = null;
  }

  override setAXNode(axNode: AccessibilityNode | null): void {
    // The same object again keeps the rows as they are, along with their selection.
    if (axNode === this.axNode) {
      return;
    }
    this.axNode = axNode;
    this.#ignoredReasons.removeChildren();
    // Rows are left in place when an exposed node follows an exposed one, because renewRows is
    // given the current root together with the new rows.
    if (!axNode || axNode.ignored()) {
      this.#properties.removeChildren();
    }
    if (!axNode) {
      this.#show(this.#noNodeInfo);
    } else if (axNode.ignored()) {
      // Missing reasons count as an empty list; then the message stands alone and the tree of
      // reasons stays hidden.
      const reasons = axNode.ignoredReasons() ?? [];
      for (const reason of reasons) {
        this.#ignoredReasons.appendChild(new AXNodeIgnoredReasonTreeElement(reason, axNode));
      }
      this.#show(this.#ignoredInfo, ...(reasons.length ? [this.#ignoredReasons.element] : []));
    } else {
      const role = axNode.role();
      // The order here is the order of the rows: core properties, then the role, then the rest.
      // The role is kept apart from the properties on the node, so it is wrapped in the same form,
      // and a node without one gets no such row.
      const properties = [
        ...axNode.coreProperties(),
        ...(role ? [{name: 'role', value: role}] : []),
        ...(axNode.properties() ?? []),
      ];
      this.#show(this.#properties.element);
      // Never shown itself; it just collects the new rows under one parent to hand them over.
      const rows = new TreeElement();
      for (const property of properties) {
        rows.appendChild(new AXNodePropertyTreePropertyElement(property, axNode));
      }
      void renewRows(this.#properties.rootElement(), rows);
      // Gives the keyboard a row to start from, but leaves an existing selection alone.
      if (!this.#properties.selectedTreeElement) {
        this.#properties.firstChild()?.select(true);
      }
    }
  }
}

export class AXNodeIgnoredReasonTreeElement extends AXNodePropertyTreeElement {
  readonly #property: Protocol.Accessibility.AXProperty;
  override toggleOnClick = true;

  constructor(property: Protocol.Accessibility.AXProperty, axNode: AccessibilityNode) {
    super(axNode);
    this.#property = property;
    this.selectable = false;
  }

  static createReasonElement(reason: string, axNode: AccessibilityNode): HTMLElement | null {
    const message = REASONS[reason];
    // Null tells the caller that there is no message for this reason.
    if (!message) {
      return null;
    }
    // For `presentationalRole` and a role of `none` the text becomes "Element has role=none." The
    // other messages with placeholders concern `aria-hidden`: `ariaHiddenSubtree` gives
    // "aria-hidden is true on ancestor:". Messages without placeholders ignore both values.
    const PH1 = reason === 'presentationalRole' ? `role=${axNode.role()?.value ?? ''}` : 'aria-hidden';
    const element = i18n.getFormatLocalizedString(str_, message, {PH1, PH2: 'true'});
    element.classList.add('ax-reason');
    return element;
  }

  override onattach(): void {
    const {name, value} = this.#property;
    // A reason without a message appears under its raw name, which replaceChildren inserts as
    // plain text. This has to come before the related node is appended, as it clears the row.
    this.listItemElement.replaceChildren(AXNodeIgnoredReasonTreeElement.createReasonElement(name, this.axNode) ?? name);
    // Reasons of this type refer to another node, such as the ancestor that hides this one, and it
    // completes the sentence.
    if (value.type === 'idref') {
      this.appendRelatedNodeListValueElement(value);
    }
  }
}
