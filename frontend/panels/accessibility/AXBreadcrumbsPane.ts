/*
 * Shows the inspected accessibility node as a small tree, with ancestors above it and descendants
 * below, and lets the user walk it by keyboard and mouse. Each setAXNode builds the rows anew.
 * Moving through them changes the preselected row, while choosing one passes its DOM node to the
 * owner, and the tree follows once setAXNode is called with the new node. The handlers share three
 * references, to the inspected, the preselected and the hovered row, which a rebuild resets
 * together.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {documentationAddress} from '#core/common/resources/website.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {AccessibilityNode} from '#core/sdk/accessibility/AccessibilityNode.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {PreviewToggle} from '#ui/components/panel_feedback/PreviewToggle.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AccessibilitySubPane} from './AccessibilitySubPane.ts';
import {AXBreadcrumb} from './AXBreadcrumb.ts';
import styles from './axBreadcrumbs.css?inline';

const UIStrings = {
  accessibilityTree: 'Accessibility Tree',
  scrollIntoView: 'Scroll into view',
  fullTreeExperimentName: 'Enable full-page accessibility tree',
  fullTreeExperimentDescription: 'The accessibility tree moved to the top right corner of the DOM tree.',
  reloadRequired: 'Reload required before the change takes effect',
} as const;
const str_ = i18n.registerUIStrings('panels/accessibility/AXBreadcrumbsPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const EXPERIMENT = 'full-accessibility-tree';

/** Shows a node that was chosen in the breadcrumbs. */
interface Owner {
  setNode(node: DOMNode, fromAXTree: boolean): void;
}

/**
 * The accessibility node of the selected node between its ancestors and its children. With the full tree in the
 * Elements panel there is only the switch between the two.
 */
export class AXBreadcrumbsPane extends AccessibilitySubPane {
  readonly #owner: Owner;
  readonly #rootElement = document.createElement('div');
  /**
   * Read once when the pane is built, so switching the toggle doesn't alter a pane that exists
   * already.
   */
  readonly #hasFullTree = experiments.isEnabled(EXPERIMENT);
  /**
   * Leads from an event's target to its row. The weak keys let the entries of removed rows be
   * collected.
   */
  readonly #byElement = new WeakMap<Element, AXBreadcrumb>();
  #inspected: AXBreadcrumb | null = null;
  #preselected: AXBreadcrumb | null = null;
  #hovered: AXBreadcrumb | null = null;
  /** The backend id of the node to preselect again after the rebuild. */
  #collapsing = -1;

  constructor(owner: Owner) {
    super(i18nString(UIStrings.accessibilityTree));
    this.#owner = owner;
    this.registerRequiredCSS(styles);
    this.element.tabIndex = -1;
    this.element.setAttribute('jslog', `${VisualLogging.section('accessibility-tree')}`);
    this.#rootElement.className = 'ax-breadcrumbs';

    const toggle = new PreviewToggle();
    toggle.setAttribute('jslog', `${VisualLogging.toggle(EXPERIMENT).track({click: true})}`);
    toggle.data = {
      name: i18nString(UIStrings.fullTreeExperimentName),
      experiment: EXPERIMENT,
      helperText: this.#hasFullTree ? i18nString(UIStrings.fullTreeExperimentDescription) : null,
      feedbackURL: this.#hasFullTree ? documentationAddress('feedback') : null,
      learnMoreURL: undefined,
      onChangeCallback: checked => {
        userMetrics.experimentChanged(EXPERIMENT, checked);
        InspectorView.instance().displayReloadRequiredWarning(i18nString(UIStrings.reloadRequired));
      },
    };
    // With the full tree, the root element stays empty and gets no listeners; setAXNode returns at
    // once for the same reason.
    if (this.#hasFullTree) {
      this.element.append(this.#rootElement, toggle);
      return;
    }
    this.element.append(toggle, this.#rootElement);
    ARIAUtils.markAsTree(this.#rootElement);
    // Listens in the capture phase, so that keys are seen here before they reach the rows.
    this.#rootElement.addEventListener('keydown', event => this.onKeyDown(event), true);
    this.#rootElement.addEventListener('mousemove', event => this.onMouseMove(event));
    this.#rootElement.addEventListener('mouseleave', () => this.setHoveredBreadcrumb(null));
    this.#rootElement.addEventListener('click', event => this.onClick(event));
    this.#rootElement.addEventListener('contextmenu', event => this.contextMenuEventFired(event));
    this.#rootElement.addEventListener('focusout', event => this.onFocusOut(event));
  }

  override focus(): void {
    // Until a node is shown there is no row, and the pane's own element takes the focus, which its
    // tabIndex of -1 allows.
    (this.#inspected?.nodeElement() ?? this.element).focus();
  }

  override willHide(): void {
    this.setPreselectedBreadcrumb(null);
  }

  override setAXNode(axNode: AccessibilityNode | null): void {
    if (this.#hasFullTree) {
      return;
    }
    // Must be read before the rows are removed: the focused row takes the focus with it, and the
    // new one wouldn't get it back.
    const hadFocus = this.element.hasFocus();
    const isSameNode = axNode !== null && axNode.id() === this.#inspected?.axNode().id();
    // Carries the preselection over a refresh of the same node. For another node this stays
    // undefined and matches no row at the end, so the preselection made on the way is kept.
    const preselectedId = isSameNode ? this.#preselected?.axNode().id() : undefined;
    super.setAXNode(axNode);
    this.#rootElement.replaceChildren();
    this.#inspected = this.#preselected = this.#hovered = null;
    if (!axNode) {
      return;
    }

    const chain: AccessibilityNode[] = [];
    for (let node: AccessibilityNode | null = axNode; node; node = node.parentNode()) {
      // Ignored ancestors are left out, except for the root, so that the tree keeps its top. With
      // an ignored root, then `main`, an ignored `div` and the inspected `button`, the chain is
      // root, `main`, `button` at depths 0, 1 and 2.
      if (node === axNode || !node.ignored() || !node.parentNode()) {
        chain.unshift(node);
      }
    }
    let inspected: AXBreadcrumb | null = null;
    for (const [depth, node] of chain.entries()) {
      inspected = this.#append(inspected, node, depth, node === axNode);
    }
    // The chain holds at least axNode itself, so the row exists. It is assigned before it takes
    // the focus, because onFocusOut compares with #preselected.
    this.#inspected = this.#preselected = inspected!;
    // Called on the row directly: setPreselectedBreadcrumb would return early for a row that is
    // already assigned, and would ask for the focus again after it was lost.
    inspected!.setPreselected(true, hadFocus);

    if (!axNode.ignored()) {
      for (const child of axNode.children()) {
        // The chain's length is the depth just below the inspected row: 3 for a chain of three.
        this.#appendSubtree(inspected!, child, chain.length);
        // After a collapse, the former inspected node is a child of the new one. lastChild is the
        // row just appended for it or, if the child is ignored, the last row there is; without a
        // row, null falls back to the inspected one.
        if (child.backendDOMNodeId() === this.#collapsing) {
          this.setPreselectedBreadcrumb(inspected!.lastChild() ?? null);
        }
      }
    }
    // -1 means that no collapse is pending. A null node returns earlier and keeps the id, so it
    // still applies to the node that follows.
    this.#collapsing = -1;
    const preselected = [...this.#rootElement.querySelectorAll('.ax-breadcrumb')]
      .map(element => this.#byElement.get(element))
      .find(breadcrumb => breadcrumb?.axNode().id() === preselectedId);
    this.#preselect(preselected);
  }

  #append(parent: AXBreadcrumb | null, axNode: AccessibilityNode, depth: number, inspected = false): AXBreadcrumb {
    const breadcrumb = new AXBreadcrumb(axNode, depth, inspected);
    this.#byElement.set(breadcrumb.element(), breadcrumb);
    if (parent) {
      parent.appendChild(breadcrumb);
    } else {
      this.#rootElement.append(breadcrumb.element());
    }
    return breadcrumb;
  }

  /** The children of an ignored node take its place. */
  #appendSubtree(parent: AXBreadcrumb, axNode: AccessibilityNode, depth: number): void {
    const isIgnored = axNode.ignored();
    // Children of an ignored node go to the same parent at the same depth. If an ignored node at
    // depth 3 has a child, that child's row is at depth 3 too.
    const breadcrumb = isIgnored ? parent : this.#append(parent, axNode, depth);
    for (const child of axNode.children()) {
      this.#appendSubtree(breadcrumb, child, isIgnored ? depth : depth + 1);
    }
  }

  preselectPrevious(): boolean {
    return this.#preselect(this.#preselected?.previousBreadcrumb());
  }

  preselectNext(): boolean {
    return this.#preselect(this.#preselected?.nextBreadcrumb());
  }

  preselectParent(): boolean {
    return this.#preselect(this.#preselected?.parentBreadcrumb());
  }

  #preselect(breadcrumb: AXBreadcrumb | null | undefined): boolean {
    // Unlike in setPreselectedBreadcrumb, a missing row changes nothing: at the end of the way the
    // preselection stays, and the false result leaves the key event unconsumed.
    if (breadcrumb) {
      this.setPreselectedBreadcrumb(breadcrumb);
    }
    return Boolean(breadcrumb);
  }

  /** Null preselects the inspected node. */
  setPreselectedBreadcrumb(breadcrumb: AXBreadcrumb | null): void {
    if (breadcrumb === this.#preselected) {
      return;
    }
    const hadFocus = this.element.hasFocus();
    this.#preselected?.setPreselected(false, hadFocus);
    // Assigned before the new row is focused. That makes the old row fire focusout, which
    // onFocusOut would take for leaving the tree if #preselected still named the old row.
    this.#preselected = breadcrumb ?? this.#inspected;
    this.#preselected?.setPreselected(true, hadFocus);
    if (!breadcrumb && hadFocus) {
      OverlayModel.hideDOMNodeHighlight();
    }
  }

  /** Shows the parent as the inspected node instead. */
  collapseBreadcrumb(breadcrumb: AXBreadcrumb): void {
    const parent = breadcrumb.parentBreadcrumb();
    if (parent) {
      // The rebuild creates new row objects, so the row is remembered by the id of its DOM node
      // and found again in setAXNode.
      this.#collapsing = breadcrumb.axNode().backendDOMNodeId() ?? -1;
      this.inspectDOMNode(parent.axNode());
    }
  }

  /** Returns whether the accessibility node has a DOM node. */
  inspectDOMNode(axNode: AccessibilityNode): boolean {
    // The DOM node is delivered to a callback and may be null, in which case nothing is shown. The
    // returned value doesn't wait for it and comes from the accessibility node.
    axNode.deferredDOMNode()?.resolve(node => {
      if (node) {
        this.#owner.setNode(node, true);
        void reveal(node, true);
      }
    });
    return axNode.isDOMNode();
  }

  setHoveredBreadcrumb(breadcrumb: AXBreadcrumb | null): void {
    if (breadcrumb === this.#hovered) {
      return;
    }
    // Releasing the old row leaves its page highlight in place, so one of the branches below
    // replaces it: with the hovered row's node or, when no row is hovered, with the node selected
    // in the pane.
    this.#hovered?.setHovered(false);
    this.#hovered = breadcrumb;
    const node = this.node();
    if (breadcrumb) {
      breadcrumb.setHovered(true);
    } else if (node?.id) {
      node.domModel().overlayModel().nodeHighlightRequested({nodeId: node.id});
    }
  }

  #breadcrumbAt({target}: Event): AXBreadcrumb | null {
    // Rows are nested in their parents' elements, and closest yields the innermost one. Targets
    // outside of the rows give null.
    const element = target instanceof Element ? target.closest('.ax-breadcrumb') : null;
    return (element && this.#byElement.get(element)) ?? null;
  }

  onKeyDown(event: KeyboardEvent): void {
    const breadcrumb = this.#preselected;
    const isInside = event.target instanceof Node && breadcrumb?.element().contains(event.target);
    // Combinations with Shift, Meta or Ctrl are left to others. Alt is checked later, so it stops
    // the arrow keys but not Enter.
    if (!breadcrumb || !isInside || event.shiftKey || event.metaKey || event.ctrlKey) {
      return;
    }
    let isHandled = false;
    if (event.key === 'Enter') {
      isHandled = this.inspectDOMNode(breadcrumb.axNode());
    } else if (event.altKey) {
      return;
    } else if (event.key === 'ArrowUp') {
      isHandled = this.preselectPrevious();
    } else if (event.key === 'ArrowDown') {
      isHandled = this.preselectNext();
    } else if (event.key === 'ArrowLeft') {
      // With children below, the left arrow makes the parent the inspected node; without them it
      // just moves the preselection up.
      if (breadcrumb.hasExpandedChildren()) {
        this.collapseBreadcrumb(breadcrumb);
      } else {
        isHandled = this.preselectParent();
      }
    } else if (event.key === 'ArrowRight' && breadcrumb.axNode().hasOnlyUnloadedChildren()) {
      // The children aren't in this tree yet, so the node is made the inspected one instead of
      // being opened in place.
      isHandled = this.inspectDOMNode(breadcrumb.axNode());
    }
    if (isHandled) {
      event.consume(true);
    }
  }

  onMouseMove(event: MouseEvent): void {
    const breadcrumb = this.#breadcrumbAt(event);
    // A row without a DOM node leaves the current hover as it is, while a position outside of the
    // rows ends it.
    if (!breadcrumb || breadcrumb.isDOMNode()) {
      this.setHoveredBreadcrumb(breadcrumb);
    }
  }

  onClick(event: MouseEvent): void {
    const breadcrumb = this.#breadcrumbAt(event);
    if (!breadcrumb) {
      this.setHoveredBreadcrumb(null);
      return;
    }
    if (breadcrumb.inspected()) {
      this.collapseBreadcrumb(breadcrumb);
      // If the rebuild comes after this, setAXNode finds the focus in the pane and hands it to the
      // new row.
      breadcrumb.nodeElement().focus();
    } else if (!this.inspectDOMNode(breadcrumb.axNode())) {
      // Nothing happens for a row without a DOM node, so no click is logged.
      return;
    }
    void VisualLogging.logClick(breadcrumb.expandLoggable, event);
  }

  contextMenuEventFired(event: MouseEvent): void {
    const node = this.#breadcrumbAt(event)?.axNode().deferredDOMNode();
    // Without a DOM node there is nothing to scroll to, and the event is left untouched.
    if (node) {
      const menu = new ContextMenu(event);
      menu
        .viewSection()
        .appendItem(i18nString(UIStrings.scrollIntoView), () => node.resolve(node => void node?.scrollIntoView()), {
          jslogContext: 'scroll-into-view',
        });
      menu.appendApplicableItems(node);
      void menu.show();
    }
  }

  onFocusOut(event: FocusEvent): void {
    // Holds when the focus leaves the preselected row for good, not when it moves on to a newly
    // preselected one. The tab stop then returns to the inspected row.
    if (event.target === this.#preselected?.nodeElement()) {
      this.setPreselectedBreadcrumb(null);
    }
  }
}
