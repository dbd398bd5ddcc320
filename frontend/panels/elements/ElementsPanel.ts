/*
 * Keeps one selection across the DOM trees of several models and passes it on to the breadcrumbs,
 * the accessibility tree and the shared context. An added model joins its parent's outline or gets
 * a new one, and a document update restarts the search and then restores a selection. Selections
 * come back as an outline's SelectedNodeChanged event, where the other outlines are cleared and a
 * focused choice is remembered for the next reload. Restoring is asynchronous, so a few flags let
 * a choice made meanwhile win.
 */
import {Mutex} from '#core/common/async/Mutex.ts';
import {Throttler} from '#core/common/async/Throttler.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import type {CSSPropertyTracker} from '#core/sdk/css/CSSPropertyTracker.ts';
import {DOMDocument} from '#core/sdk/dom/DOMDocument.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ExtensionBridge} from '#panels/extensions/forward/ExtensionBridge.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import type {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import type {ViewLocation} from '#ui/legacy/views/ViewLocation.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {AccessibilityTreeView, createTreeToggle} from './accessibility/AccessibilityTreeView.ts';
import {ElementsBreadcrumbs, type NodeSelectedEvent} from './components/ElementsBreadcrumbs.ts';
import {legacyNodeToElementsComponentsNode} from './components/Helper.ts';
import {LayoutPane} from './components/LayoutPane.ts';
import type {ComputedStyleWidget} from './computed/ComputedStyleWidget.ts';
import {DOMSearch} from './DOMSearch.ts';
import {ElementsSidebar} from './ElementsSidebar.ts';
import styles from './elementsPanel.css?inline';
import type {StylesSidebarPane} from './styles/StylesSidebarPane.ts';
import type {ElementsTreeElement} from './tree/ElementsTreeElement.ts';
import {ElementsTreeElementHighlighter} from './tree/ElementsTreeElementHighlighter.ts';
import {ElementsTreeOutline} from './tree/ElementsTreeOutline.ts';
import {showCommentsSetting, showUserAgentShadowSetting} from './tree/shownNodes.ts';

const UIStrings = {
  domTreeExplorer: 'DOM tree explorer',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/ElementsPanel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const SIDEBAR_SIZE = 325;
/** The computed values that badges and the Layout pane depend on. */
const TRACKED_PROPERTIES = [
  ...['grid', 'inline-grid', 'flex', 'inline-flex'].map(value => ({name: 'display', value})),
  ...['inline-size', 'block-size', 'size'].map(value => ({name: 'container-type', value})),
];

let instance: ElementsPanel | undefined;

/** The DOM trees of the inspected pages, with search, breadcrumbs and the sidebars of the selected node. */
export class ElementsPanel extends Panel {
  /** True while a node to reveal is being fetched. No default selection is made meanwhile. */
  pendingNodeReveal = false;

  readonly #split = new SplitWidget(true, true, 'elements-panel-split-view-state', SIDEBAR_SIZE, SIDEBAR_SIZE);
  /**
   * The search receives the panel before the constructor body has run. It only stores the
   * reference at that point, so its later calls may rely on fields that are set further down.
   */
  readonly #search = new DOMSearch(this);
  readonly #sidebar: ElementsSidebar;
  readonly #treeContainer: HTMLElement;
  readonly #breadcrumbs = new ElementsBreadcrumbs();
  /**
   * Undefined unless the full-accessibility-tree experiment is on, so uses of it need a check or a
   * fallback to the DOM tree.
   */
  readonly #accessibilityTree?: AccessibilityTreeView;
  readonly #outlines = new Map<ElementsTreeOutline, ElementsTreeElementHighlighter>();
  readonly #models = new Map<DOMModel, {listeners: EventDescriptor[]; tracker: CSSPropertyTracker}>();
  readonly #wordWrap = moduleSetting<boolean>('dom-word-wrap');
  /**
   * Adding a rule reads the whole stylesheet text and writes it back. If two insertions
   * overlapped, both could read the same text and the later write would drop the other's rule, so
   * they run one after another.
   */
  readonly #viewTransitionRules = new Mutex();
  /** The user's selection. After a reload, the node at its path is selected again. */
  #selectedNodeOnReset?: DOMNode;
  /**
   * Set by a selection that takes the focus and cleared on a document update. While it is true,
   * #restoreSelection leaves the selection alone.
   */
  #hasNonDefaultSelectedNode = false;
  /**
   * True while revealAndSelectNode waits for the panel to show, so that a document update in that
   * time doesn't start selecting the remembered node or the body.
   */
  #omitDefaultSelection = false;
  #hasRevealed = false;

  constructor() {
    super('elements');
    this.registerRequiredCSS(styles);
    this.#split.addEventListener('SidebarSizeChanged', () => this.#updateVisibleWidth());
    this.#split.show(this.element);

    const {view} = this.#search;
    const main = view.element.createChild('div');
    main.id = 'main-content';
    if (experiments.isEnabled('full-accessibility-tree')) {
      const showTree = createTreeToggle(false, () => this.showAccessibilityTree());
      main.append(showTree);
      const showDOM = createTreeToggle(true, () => this.showDOMTree());
      this.#accessibilityTree = new AccessibilityTreeView(showDOM, node => void this.revealAndSelectNode(node, true));
    }
    this.#treeContainer = main.createChild('div');
    this.#treeContainer.id = 'elements-content';
    // Focusable by script, so that focus() has a target before the first outline exists.
    // modelAdded then hands the focus on.
    this.#treeContainer.tabIndex = -1;
    ARIAUtils.markAsMain(this.#treeContainer);
    ARIAUtils.setLabel(this.#treeContainer, i18nString(UIStrings.domTreeExplorer));
    const crumbs = view.element.createChild('div');
    crumbs.id = 'elements-crumbs';
    crumbs.append(this.#breadcrumbs);
    this.#breadcrumbs.addEventListener('breadcrumbsnodeselected', event =>
      this.selectDOMNode((event as NodeSelectedEvent).legacyDomNode, true),
    );
    this.#split.setMainWidget(view);
    this.#sidebar = new ElementsSidebar(this.#split);
    ExtensionBridge.instance().observeSidebarPanes('elements', pane => this.#sidebar.location.appendView(pane));

    this.#wordWrap.addChangeListener(() => this.#applyWordWrap());
    this.#applyWordWrap();
    for (const setting of [showUserAgentShadowSetting(), showCommentsSetting()]) {
      setting.addChangeListener(() => {
        for (const outline of this.#outlines.keys()) {
          outline.updateShownNodes();
        }
      });
    }
    TargetManager.instance().observeModels(DOMModel, this, {scoped: true});
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): ElementsPanel {
    if (!instance || forceNew) {
      instance = new ElementsPanel();
    }
    return instance;
  }

  // The sidebar

  get stylesWidget(): StylesSidebarPane {
    return this.#sidebar.stylesWidget;
  }

  getComputedStyleWidget(): ComputedStyleWidget {
    return this.#sidebar.computedStyleWidget;
  }

  resolveLocation(): ViewLocation {
    return this.#sidebar.location;
  }

  showToolbarPane(widget: Widget | null, toggle: ToolbarToggle | null): void {
    this.stylesWidget.showToolbarPane(widget, toggle);
  }

  selectAndShowSidebarTab(tabId: string): void {
    this.#sidebar.location.tabbedPane().selectTab(tabId);
    if (!this.isShowing()) {
      void ViewManager.instance().showView('elements');
    }
  }

  revealProperty(property: CSSProperty): Promise<void> {
    return this.#sidebar.revealProperty(property);
  }

  // As a widget

  override searchableView(): SearchableView {
    return this.#search.view;
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this.#treeContainer];
  }

  override focus(): void {
    const [outline] = this.#outlines.keys();
    (this.#accessibilityTree?.isShowing() ? this.#accessibilityTree : (outline ?? this.#treeContainer)).focus();
  }

  override wasShown(): void {
    super.wasShown();
    Context.instance().setFlavor(ElementsPanel, this);
    // Documents aren't requested while the panel is hidden, so models that arrived in that time
    // get theirs now.
    this.#showTrees();
    this.onResize();
  }

  override willHide(): void {
    OverlayModel.hideDOMNodeHighlight();
    for (const outline of this.#outlines.keys()) {
      outline.setVisible(false);
    }
    Context.instance().setFlavor(ElementsPanel, null);
    super.willHide();
  }

  override onResize(): void {
    // Waits for the next frame and keeps this order: updatePosition may turn the split, and the
    // visible width depends on how it lies.
    requestAnimationFrame(() => {
      this.#sidebar.updatePosition();
      this.#updateVisibleWidth();
    });
  }

  showAccessibilityTree(): void {
    this.#split.setMainWidget(this.#accessibilityTree ?? this.#search.view);
  }

  showDOMTree(): void {
    this.#split.setMainWidget(this.#search.view);
    const node = this.selectedDOMNode();
    if (node) {
      this.selectDOMNode(node, true);
    }
  }

  #applyWordWrap(): void {
    this.#treeContainer.classList.toggle('elements-wrap', this.#wordWrap.get());
    for (const outline of this.#outlines.keys()) {
      outline.setWordWrap(this.#wordWrap.get());
    }
  }

  #updateVisibleWidth(): void {
    // A sidebar beside the tree takes from its width, one below doesn't: with a split of 1000
    // pixels and a sidebar of 325, the tree has 675 or the full 1000.
    const width = this.#split.element.offsetWidth - (this.#split.isVertical() ? this.#split.sidebarSize() : 0);
    for (const outline of this.#outlines.keys()) {
      outline.setVisibleWidth(width);
    }
  }

  // Models

  modelAdded(model: DOMModel): void {
    // A model with a parent shares the parent's outline, so that both documents belong to one
    // tree. Without a parent, or if the parent has no outline, a new one is made.
    const parent = model.parentModel();
    const outline = (parent && ElementsTreeOutline.forDOMModel(parent)) ?? this.#createOutline();
    outline.wireToDOMModel(model);
    const tracker = model.cssModel().createCSSPropertyTracker(TRACKED_PROPERTIES);
    tracker.start();
    const listeners = [
      tracker.addEventListener('TrackedCSSPropertiesUpdated', ({data: nodes}) => {
        for (const node of nodes.filter(each => each !== null)) {
          outline.invalidateStyleAdorners(node);
        }
        LayoutPane.refresh();
      }),
      model.addEventListener('DocumentUpdated', () => {
        this.#documentUpdated(model);
        tracker.stop();
        tracker.start();
      }),
      model.addEventListener('NodeInserted', ({data: node}) => {
        if (node.isViewTransitionPseudoNode()) {
          void this.#viewTransitionRules.run(() => addEmptyRuleFor(node));
        }
      }),
    ];
    this.#models.set(model, {listeners, tracker});
    if (this.isShowing()) {
      this.#showTrees();
      this.#updateVisibleWidth();
    }
    if (this.#treeContainer.ownerDocument.activeElement === this.#treeContainer) {
      outline.focus();
    }
  }

  modelRemoved(model: DOMModel): void {
    const entry = this.#models.get(model);
    this.#models.delete(model);
    removeEventListeners(entry?.listeners ?? []);
    entry?.tracker.stop();
    const outline = ElementsTreeOutline.forDOMModel(model);
    outline?.unwireFromDOMModel(model);
    // An outline is torn down with its last model. If a page and a frame share one, removing the
    // frame's model leaves it standing, and removing the page's as well takes it away.
    if (outline && ![...this.#models.keys()].some(other => ElementsTreeOutline.forDOMModel(other) === outline)) {
      outline.rootDOMNode = null;
      outline.element.remove();
      outline.issueMarks?.dispose();
      this.#outlines.get(outline)?.dispose();
      this.#outlines.delete(outline);
    }
  }

  #createOutline(): ElementsTreeOutline {
    const outline = new ElementsTreeOutline(true, true);
    outline.setWordWrap(this.#wordWrap.get());
    outline.addEventListener('SelectedNodeChanged', ({data}) => this.#selectedNodeChanged(data.node, data.focus));
    outline.addEventListener('ElementsTreeUpdated', ({data: nodes}) => {
      const selected = this.selectedDOMNode();
      // The crumbs show the selected node and its ancestors, so an update elsewhere in the tree
      // leaves them as they are.
      if (nodes.some(node => node === selected || node.isAncestor(selected))) {
        this.#updateBreadcrumbs(selected);
      }
    });
    this.#outlines.set(outline, new ElementsTreeElementHighlighter(outline, new Throttler(100)));
    this.#treeContainer.append(outline.element);
    if (experiments.isEnabled('highlight-errors-elements-panel')) {
      void import('./tree/IssueMarks.ts').then(({IssueMarks}) => {
        // The outline may have been removed while the module was loading. Marks made then would
        // not be disposed of, since modelRemoved has already dealt with it.
        outline.issueMarks = this.#outlines.has(outline) ? new IssueMarks(outline) : undefined;
      });
    }
    return outline;
  }

  #showTrees(): void {
    for (const model of this.#models.keys()) {
      const outline = model.parentModel() ? null : ElementsTreeOutline.forDOMModel(model);
      outline?.setVisible(true);
      // A tree that has its root already is left as it is; otherwise a return to the panel would
      // restart the search and could reset the selection. With no document yet, the root becomes
      // null and #documentUpdated requests one.
      if (outline && !outline.rootDOMNode) {
        outline.rootDOMNode = model.existingDocument();
        this.#documentUpdated(model);
      }
    }
  }

  #documentUpdated(model: DOMModel): void {
    if (!model.existingDocument()) {
      if (this.isShowing()) {
        void model.requestDocument();
      }
      return;
    }
    // A page announces its document again once it has loaded, while the user may already be searching.
    this.#search.restart();
    ElementsTreeOutline.forDOMModel(model)?.issueMarks?.addKnownIssues();
    // Cleared before the restoration starts, so a focused selection made while that waits sets it
    // again and wins. The remembered node itself is kept.
    this.#hasNonDefaultSelectedNode = false;
    if (!this.#omitDefaultSelection) {
      void this.#restoreSelection(model);
    }
  }

  // Selection

  async #restoreSelection(model: DOMModel): Promise<void> {
    // Held on to for the comparison below: a different value in the field after the wait means
    // that a newer choice was made.
    const previous = this.#selectedNodeOnReset;
    const id = previous && (await model.pushNodeByPathToFrontend(previous.path()));
    const document = model.existingDocument();
    // If the path leads nowhere in the new document, the body is selected, or the root element
    // where there is no body.
    const node = model.nodeForId(id) ?? document?.body ?? document?.documentElement;
    const isNewer =
      previous !== this.#selectedNodeOnReset || this.#hasNonDefaultSelectedNode || this.#search.isShowingMatch;
    if (node && !isNewer && !this.pendingNodeReveal) {
      // Without focus, so that this automatic choice doesn't replace the remembered node: if one
      // reload lacks the element, the next may still find it.
      this.selectDOMNode(node, false);
      this.treeOutlineForNode(node)?.selectedTreeElement?.expand();
    }
  }

  treeOutlineForNode(node: DOMNode | null): ElementsTreeOutline | null {
    return node && ElementsTreeOutline.forDOMModel(node.domModel());
  }

  treeElementForNode(node: DOMNode): ElementsTreeElement | null {
    return this.treeOutlineForNode(node)?.findTreeElement(node) ?? null;
  }

  selectedDOMNode(): DOMNode | null {
    return [...this.#outlines.keys()].find(outline => outline.selectedDOMNode())?.selectedDOMNode() ?? null;
  }

  selectDOMNode(node: DOMNode, focus = false): void {
    this.treeOutlineForNode(node)?.selectDOMNode(node, focus);
  }

  async revealAndSelectNode(requested: DOMNode, focus: boolean, omitHighlight = false): Promise<void> {
    // The outermost document has no row of its own.
    let node = (requested instanceof DOMDocument && !requested.parentNode && requested.documentElement) || requested;
    // While the setting hides built-in shadow trees, the host is selected in place of a node
    // inside one. The loop climbs on because such trees can nest: a node inside an input that is
    // itself part of a video's controls ends at the video.
    while (!showUserAgentShadowSetting().get() && node.ancestorUserAgentShadowRoot()?.parentNode) {
      node = node.ancestorUserAgentShadowRoot()!.parentNode!;
    }
    if (!omitHighlight) {
      node.highlightForTwoSeconds();
    }
    this.#accessibilityTree?.revealAndSelectNode(requested);
    // Must be set before showView: showing the panel can run #documentUpdated, whose default
    // selection would compete with this node. It is reset even if showing fails.
    this.#omitDefaultSelection = true;
    try {
      await ViewManager.instance().showView('elements', false, !focus);
      this.selectDOMNode(node, focus);
    } finally {
      this.#omitDefaultSelection = false;
    }
    if (!this.#hasRevealed) {
      this.#hasRevealed = true;
      InspectorFrontendHostInstance.inspectElementCompleted();
    }
  }

  #selectedNodeChanged(selected: DOMNode | null, focus: boolean): void {
    // A pseudo element without a parent is no longer part of a tree, so it counts as no selection.
    const node = selected?.pseudoType() && !selected.parentNode ? null : selected;
    if (!selected && this.selectedDOMNode()) {
      // This tree was deselected because a node of another tree is selected now.
      return;
    }
    for (const outline of this.#outlines.keys()) {
      // For a null node no outline matches, so the selection is cleared in all of them. Otherwise,
      // clearing another tree can bring a null selection back here, which the check above stops.
      if (outline !== this.treeOutlineForNode(node)) {
        outline.selectDOMNode(null);
      }
    }
    this.#updateBreadcrumbs(node);
    const context = Context.instance();
    // Compared before setFlavor, after which the two would be equal.
    const isOther = node !== context.flavor(DOMNode);
    context.setFlavor(DOMNode, node);
    if (!node) {
      return;
    }
    this.#accessibilityTree?.selectedNodeChanged(node);
    if (isOther) {
      void node.setAsInspectedNode();
    }
    const remembered = this.#selectedNodeOnReset;
    if (remembered && remembered.ownerDocument === node.ownerDocument && !remembered.isRegistered()) {
      // The page has made the element anew, and only the new one tells where it is. After a reload the old one still does.
      this.#selectedNodeOnReset = node;
    }
    // Only a selection with focus is taken as the user's. It becomes the one to restore after a
    // reload, and it overrides a running restoration and search jumps still waiting for a match.
    if (focus) {
      this.#selectedNodeOnReset = node;
      this.#hasNonDefaultSelectedNode = true;
      this.#search.stopJumping();
    }
    // A frame can have several contexts, such as those of content scripts. The default one is
    // preferred, then the first; with none, the current context stays selected.
    const ofFrame = node
      .domModel()
      .runtimeModel()
      .executionContexts()
      .filter(({frameId, isOfInspector}) => frameId === node.frameId() && !isOfInspector);
    if (ofFrame.length) {
      context.setFlavor(ExecutionContext, ofFrame.find(({isDefault}) => isDefault) ?? ofFrame[0]);
    }
  }

  #updateBreadcrumbs(node: DOMNode | null): void {
    const selectedNode = node && legacyNodeToElementsComponentsNode(node);
    const crumbs = [];
    // Runs from the selected node outward, so the innermost crumb comes first. Without a selection
    // the list is empty.
    for (let crumb = selectedNode; crumb; crumb = crumb.parentNode) {
      crumbs.push(crumb);
    }
    this.#breadcrumbs.data = {crumbs, selectedNode};
  }
}

/** Gives a view-transition pseudo element an empty rule, so that the Styles pane has one to edit. */
async function addEmptyRuleFor(node: DOMNode): Promise<void> {
  const cssModel = node.domModel().cssModel();
  const sheet = await cssModel.requestViaInspectorStylesheet(node.frameId());
  const text = sheet && (await cssModel.getStyleSheetText(sheet.id));
  // The search text has the same form as the rule written below, so a second insertion of the same
  // pseudo element adds nothing. A sheet without any text still gets its rule, which is why the
  // text is compared with null.
  if (sheet && text !== null && !text.includes(`${node.simpleSelector()} {`)) {
    await cssModel.setStyleSheetText(sheet.id, `${text}\n${node.simpleSelector()} {}`, false);
  }
}
