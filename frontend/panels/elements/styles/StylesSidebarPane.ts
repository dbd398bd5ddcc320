/*
 * Shows the CSS rules matching the selected DOM node as a list of editable sections and keeps it
 * in step with the page. A selection or style change leads to doUpdate, which waits for queued
 * edits, fetches the cascade and computed styles into one SectionContext and passes it to
 * #rebuild. That creates enough sections to fill the view and leaves the rest to idle time, so
 * code that needs the full list calls allSections. Edits take a shorter way through refreshUpdate,
 * which redraws existing sections, while #version, #isBusy and #rebuildsWhenIdle keep outdated
 * replies and rebuilds from disturbing them.
 */
import {debounce} from '#core/common/async/Debouncer.ts';
import {Throttler} from '#core/common/async/Throttler.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {keyIsArrowKey} from '#core/platform/KeyboardUtilities.ts';
import {createPlainTextSearchRegex} from '#core/platform/StringUtilities.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import type {CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import {CSSStyleRule} from '#core/sdk/css/CSSStyleRule.ts';
import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import type {DeclarationSource} from '#core/sdk/css/DeclarationSource.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {HighlightMode} from '#core/sdk/overlay/highlightConfig.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {lineDiff} from '#models/text_utils/TextDiff.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import type {ComputedStyleModel, CSSModelChange} from '#panels/elements/ComputedStyleModel.ts';
import {
  CSSVariableParserError,
  CSSVariableValueView,
  type RegisteredPropertyDetails,
} from '#panels/elements/components/CSSVariableValueView.ts';
import {ElementsSidebarPane} from '#panels/elements/ElementsSidebarPane.ts';
import {ImagePreviewPopover} from '#panels/elements/ImagePreviewPopover.ts';
import valueStyles from '#panels/elements/values/values.css?inline';
import {PanelUtils} from '#panels/utils/PanelUtils.ts';
import {Spinner} from '#ui/components/spinners/Spinner.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {CSSAngle} from '#ui/legacy/components/inline_editor/CSSAngle.ts';
import {SwatchPopoverHelper} from '#ui/legacy/components/inline_editor/SwatchPopoverHelper.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {holdKeys} from '#ui/legacy/dom/holdKeys.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import type {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {copyAnimatedValues} from './animatedStyles.ts';
import {escapeUrlAsCssComment} from './cssText.ts';
import {EditQueue} from './EditQueue.ts';
import {IdleCallbackManager} from './IdleCallbackManager.ts';
import {planSections, REGISTERED_PROPERTY_SECTION_NAME} from './planSections.ts';
import type {SectionBlock} from './SectionBlock.ts';
import type {SectionContext, StylePropertiesSection} from './StylePropertiesSection.ts';
import {StylePropertyHighlighter} from './StylePropertyHighlighter.ts';
import type {StylePropertyTreeElement} from './StylePropertyTreeElement.ts';
import {StylesToolbar} from './StylesToolbar.ts';
import {BlankStylePropertiesSection} from './specialSections.ts';
import sectionStyles from './stylePropertiesSection.css?inline';
import styles from './stylesSidebarPane.css?inline';
import {successorOf} from './successorOf.ts';

const UIStrings = {
  noMatchingSelectorOrStyle: 'No matching selector or style',
  visibleSelectors: '{n, plural, =1 {# visible selector listed below} other {# visible selectors listed below}}',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/StylesSidebarPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_LINK_LENGTH = 23;
/**
 * Estimated height of a text line in pixels. It only serves to guess how many sections fill the
 * view, so a wrong value costs time or leaves a gap until the page is idle.
 */
const LINE_HEIGHT = 16;

/** The overlay mode in which the page shows what a property does. */
const HIGHLIGHT_MODES = new Map(
  Object.entries({
    padding: 'padding',
    border: 'border',
    margin: 'margin',
    gap: 'gap grid-gap',
    'column-gap': 'column-gap grid-column-gap',
    'row-gap': 'row-gap grid-row-gap',
    'grid-template-columns': 'grid-template-columns',
    'grid-template-rows': 'grid-template-rows',
    'grid-areas': 'grid-template-areas',
    'justify-content': 'justify-content',
    'align-content': 'align-content',
    'align-items': 'align-items',
    flexibility: 'flex flex-basis flex-grow flex-shrink',
  }).flatMap(([mode, names]) => names.split(' ').map(name => [name, mode as HighlightMode] as const)),
);

/** The attributes that decide which rules match, as one text. */
function selectorAttributes(node: DOMNode | null | undefined): string {
  // The style attribute is left out because editing the inline style changes it all the time.
  // Names and values alternate in one array, so class="a" id="b" gives ["class","a","id","b"], and
  // the JSON quoting keeps neighbouring values apart. Without a node the result is "[]".
  return JSON.stringify(node?.attributes().flatMap(({name, value}) => (name === 'style' ? [] : [name, value])) ?? []);
}

export interface StylesSidebarPaneEvents {
  /**
   * Sent once, after the first rebuild and when the toolbar has its registered items.
   */
  InitialUpdateCompleted: undefined;
  /**
   * Sent after each rebuild. hasMatchedStyles is false if no element is selected or its styles
   * couldn't be fetched.
   */
  StylesUpdateCompleted: {hasMatchedStyles: boolean};
}

/** The rules of the selected node, edited in place. */
export class StylesSidebarPane extends eventMixin<StylesSidebarPaneEvents, typeof ElementsSidebarPane>(
  ElementsSidebarPane,
) {
  readonly linkifier = new Linkifier(MAX_LINK_LENGTH, true);
  /**
   * Field initialisers run before the constructor body, so the queue and the toolbar receive a
   * pane whose sectionList isn't set yet. They must not use it while they are being constructed.
   */
  readonly edits = new EditQueue(this);
  readonly sectionList: HTMLElement;
  /** Where the node was in the document when its styles were shown; empty if there are none. */
  nodePath = '';
  activeCSSAngle: CSSAngle | null = null;
  /** The last row or checkbox on which the primary button went down, and the event of its release. */
  rowPress: {id: string; release: Event; target: Element} | null = null;

  readonly #toolbar = new StylesToolbar(this);
  readonly #noMatches: HTMLElement;
  readonly #popoverHelper = new SwatchPopoverHelper();
  readonly #imagePreview = new ImagePreviewPopover(this.contentElement, ImagePreviewPopover.linkOfEvent, () =>
    this.node(),
  );
  readonly #highlighter = new StylePropertyHighlighter(this);
  readonly #animationThrottler = new Throttler(500);
  readonly #computedThrottler = new Throttler(100);
  /**
   * Waits for a pause in typing, so that a screen reader hears one result and not one for each
   * letter.
   */
  readonly #announceFilter = debounce(() => this.#announceVisibleSections(), 500);
  /**
   * Kept in a field because removeEventListener needs the same function object that was added.
   */
  readonly #hidePopovers = (): void => this.hideAllPopovers();
  /**
   * Grows with the edits and outlives rebuilds and selections. getFormattedChanges drops the
   * headers that the model no longer knows.
   */
  readonly #editedSheets = new Set<CSSStyleSheetHeader>();
  /** Sections that changed during an edit. Their rows are rebuilt after it. */
  readonly #staleSections = new Set<StylePropertiesSection>();

  /**
   * What the sections on screen were built from. Code that waits for a reply compares it
   * afterwards to notice a rebuild in between.
   */
  #context: SectionContext | null = null;
  /**
   * Holds the planned blocks from the start of a rebuild, though their sections may still be
   * waiting to be created.
   */
  #blocks: SectionBlock[] = [];
  /** Creates the sections below the visible part. */
  #remainingSections: IdleCallbackManager | null = null;
  #filterRegex: RegExp | null = null;
  #isEditingStyle = false;
  /** Increased by each selection and edit. A cascade that was requested before is then outdated. */
  #version = 0;
  /**
   * Lets a rebuild pass an open edit. It stays set through abandoned updates and is cleared right
   * before the sections are replaced.
   */
  #needsForceUpdate = false;
  #rebuildsWhenIdle = false;
  #initialUpdateCompleted = false;
  /**
   * Kept until the next rebuild, since the row of this declaration may not exist before.
   */
  #propertyToReveal: CSSProperty | null = null;
  #highlightedRow: StylePropertyTreeElement | null = null;
  #scroller: Element | null = null;
  /**
   * The result of selectorAttributes at the last rebuild. A difference during an edit means that
   * other rules may match now.
   */
  #attributesShown = '';

  constructor(model: ComputedStyleModel) {
    super(model);
    this.setMinimumSize(96, 26);
    this.registerRequiredCSS(valueStyles, styles, sectionStyles);
    const content = this.contentElement;
    content.classList.add('styles-pane');
    content.append(this.#toolbar.element);
    content.addEventListener('copy', () => {
      userMetrics.actionTaken(Action.StyleRuleCopied);
      // Buttons would be copied as line breaks. The browser reads the selection right after this event.
      content.classList.add('is-being-copied');
      setTimeout(() => content.classList.remove('is-being-copied'));
    });
    // Concerns keys that reach the pane itself, which has the focus after holdFocus. A key such as
    // "a" has a name of length 1 and is stopped, while "Escape" or a combination with Ctrl or Meta
    // passes.
    content.addEventListener('keydown', event => {
      // What is still typed for a rule that is gone must not run shortcuts.
      if (event.target === content && event.key.length === 1 && !event.ctrlKey && !event.metaKey) {
        event.stopPropagation();
      }
    });
    // Undoes holdFocus, which makes the pane focusable for the time being.
    content.addEventListener('blur', () => content.removeAttribute('tabindex'));
    this.#noMatches = content.createChild('div', 'gray-info-message hidden');
    this.#noMatches.textContent = i18nString(UIStrings.noMatchingSelectorOrStyle);
    this.sectionList = content.createChild('div');
    ARIAUtils.markAsList(this.sectionList);
    this.sectionList.addEventListener('keydown', event => this.#onKeyDown(event));
    this.sectionList.addEventListener('focusin', () => this.resetFocus());
    // During focusout the focus hasn't arrived at its new place, so the check in resetFocus is put
    // off until the event is over. If the focus stays in the list, the focusin listener does the
    // same work again.
    this.sectionList.addEventListener('focusout', () => queueMicrotask(() => this.resetFocus()));

    this.#toolbar.filter.addEventListener('TextChanged', ({data}) => this.#onFilterChanged(data));
    this.#popoverHelper.addEventListener('WillShowPopover', this.#hidePopovers);
    Settings.instance().moduleSetting('text-editor-indent').addChangeListener(this.update, this);
    // Another selected node must show up even if a field is open, hence forceUpdate. The changed
    // indentation above can wait for the edit to end.
    Context.instance().addFlavorChangeListener(DOMNode, this.forceUpdate, this);
    this.update();
  }

  override wasShown(): void {
    Context.instance().setFlavor(StylesSidebarPane, this);
    this.computedStyleModel().setTracking(this, Boolean(hostConfig.rorEzuvuAnimationStylesInStylesTab?.enabled));
    // Looked up on each showing, because the pane may have been put into another container while
    // it was hidden. willHide removes the listener from the same element.
    this.#scroller = this.element.enclosingNodeOrSelfWithClass('style-panes-wrapper') ?? this.element.parentElement;
    this.#scroller?.addEventListener('scroll', this.#hidePopovers);
    super.wasShown();
  }

  /**
   * Reverses wasShown. Popovers go first, as they would otherwise stay open over a pane that is no
   * longer there.
   */
  override willHide(): void {
    this.hideAllPopovers();
    this.#scroller?.removeEventListener('scroll', this.#hidePopovers);
    super.willHide();
    this.computedStyleModel().setTracking(this, false);
    Context.instance().setFlavor(StylesSidebarPane, null);
  }

  override onResize(): void {
    this.#imagePreview.hide();
    this.#popoverHelper.reposition();
  }

  /**
   * Falls back on the filter field if there are no sections or the filter hides those that exist.
   */
  override focus(): void {
    (this.#sections().find(section => section.isVisible())?.element ?? this.#toolbar.filter).focus();
  }

  // What the sections and the panel use

  get isEditingStyle(): boolean {
    return this.#isEditingStyle;
  }

  scroller(): Element | null {
    return this.#scroller;
  }

  filterRegex(): RegExp | null {
    return this.#filterRegex;
  }

  swatchPopoverHelper(): SwatchPopoverHelper {
    return this.#popoverHelper;
  }

  hideAllPopovers(): void {
    this.#popoverHelper.hide();
    this.#imagePreview.hide();
    // An angle editor belongs to its row and not to the popover helper, so it has to be closed
    // separately.
    this.activeCSSAngle?.minify();
    this.activeCSSAngle = null;
  }

  showToolbarPane(widget: Widget | null, toggle: ToolbarToggle | null): void {
    this.#toolbar.showToolbarPane(widget, toggle);
  }

  appendToolbarItem(item: ToolbarItem): void {
    this.#toolbar.toolbar.appendToolbarItem(item);
  }

  revealLayer(path: string): Promise<void> {
    return this.#toolbar.revealLayer(path);
  }

  /** Creates the missing sections first. */
  allSections(): StylePropertiesSection[] {
    this.#remainingSections?.runNow();
    return this.#sections();
  }

  /**
   * Returns the sections created so far, without those that still wait for idle time. This is
   * enough for redrawing, since later ones are built from current data.
   */
  #sections(): StylePropertiesSection[] {
    return this.#blocks.flatMap(block => block.sections);
  }

  /**
   * Compares the title as displayed. Blocks without a title can't be found this way.
   */
  getSectionBlockByName(name: string): SectionBlock | undefined {
    this.#remainingSections?.runNow();
    return this.#blocks.find(block => block.titleElement()?.textContent === name);
  }

  /** While something is edited, the sections on screen stay as they are. */
  setEditingStyle(editing: boolean): void {
    this.#isEditingStyle = editing;
    this.contentElement.classList.toggle('is-editing-style', editing);
    // Takes the highlight off the page, because isEditingStyle is already set and the overlay
    // would cover what the user is changing.
    this.setActiveProperty(null);
    // At the end of an edit this starts the rebuild that was held back meanwhile.
    this.rebuildIfIdle();
  }

  runUserOperation(operation: () => Promise<unknown>): Promise<void> {
    return this.edits.run(operation);
  }

  rebuildAfter(operation: () => Promise<unknown>): Promise<void> {
    return this.edits.rebuildAfter(operation);
  }

  /**
   * True while operations are queued, and also while a field is open unless an update is forced.
   * With an empty queue, an open field and #needsForceUpdate set, the result is false and the
   * rebuild goes ahead. Queued operations hold it up even then.
   */
  #isBusy(): boolean {
    return !this.edits.isEmpty() || (this.#isEditingStyle && !this.#needsForceUpdate);
  }

  /** Shows in the page the box or the grid lines that the declaration under the pointer sets. */
  setActiveProperty(row: StylePropertyTreeElement | null): void {
    const node = this.node();
    // Overridden and inherited declarations have no effect on this node's box, so nothing is shown
    // for them. A row for grid-gap gives the mode "gap", while color has no entry and clears the
    // highlight.
    const mode =
      row && !row.overloaded() && !row.inherited() && !this.#isEditingStyle
        ? HIGHLIGHT_MODES.get(row.property.name)
        : undefined;
    const highlighted = node && mode ? row : null;
    // Moving the pointer within a row ends here, which saves hiding and drawing the same overlay
    // again.
    if (highlighted === this.#highlightedRow) {
      return;
    }
    this.#highlightedRow = highlighted;
    OverlayModel.hideDOMNodeHighlight();
    if (highlighted && node) {
      // A style without such a rule, for example an inline style, is highlighted without a
      // selector, so the overlay covers just the node.
      const rule = highlighted.property.ownerStyle.parentRule;
      node
        .domModel()
        .overlayModel()
        .highlightInOverlay({node, selectorList: rule instanceof CSSStyleRule ? rule.selectorText() : undefined}, mode);
    }
  }

  // Following the page

  /** Fetches the cascade and rebuilds, even during an edit. */
  forceUpdate(): void {
    // Makes doUpdate throw away a reply that is still on its way for the earlier state.
    this.#version++;
    // The comparison with false matters: before the first rebuild there is no context, the
    // expression is undefined, and the node doesn't count as gone.
    const isNodeGone = this.#context?.matchedStyles.node().isRegistered() === false;
    const isPicking = isNodeGone && this.#isEditingStyle && this.#popoverHelper.isShowing();
    if (!isPicking) {
      this.hideAllPopovers();
    }
    const field = this.#isEditingStyle && this.sectionList.hasFocus() ? deepActiveElement(document) : null;
    // Without a field, contains(null) is false for each section, so section is undefined and
    // doesn't count below.
    const section = this.#sections().find(({element}) => element.contains(field));
    // True if the edit can outlast a replaced node: a picker is open, nothing is being edited, the
    // field is among the declarations, or its section belongs to a style sheet. Then the rebuild
    // waits for the edit instead of cutting it off.
    const goesOn = isPicking || !this.#isEditingStyle || field?.closest('.style-properties') || section?.hasSheet();
    if (isNodeGone && goesOn) {
      // The page has reloaded or made the element anew, and not the user selected another one. So typing and picking go on,
      // also if they begin before the new sections are there.
      this.rebuildWhenIdle();
      return;
    }
    // Set before the blur and the fetch, so that an edit that stays open can't hold up this update
    // in doUpdate.
    this.#needsForceUpdate = true;
    // Commits the edit before its field is removed.
    (field as HTMLElement | null)?.blur();
    // A write that the blur has started is awaited in doUpdate through edits.settled, so the new
    // cascade includes it.
    this.#refetch();
  }

  /** Fetches the cascade and rebuilds as soon as nothing is being edited. */
  rebuildWhenIdle(): void {
    // A flag is enough, since several requests during one edit are met by a single rebuild.
    this.#rebuildsWhenIdle = true;
    this.rebuildIfIdle();
  }

  /** Makes up for a rebuild that edits have held up. */
  rebuildIfIdle(): void {
    if (this.#rebuildsWhenIdle && !this.#isBusy()) {
      // Cleared before the fetch, so that a request arriving during it is remembered anew.
      this.#rebuildsWhenIdle = false;
      this.#refetch();
    }
  }

  /**
   * The cache must be emptied first, because #fetchContext asks for the cached cascade and would
   * otherwise show the old rules again.
   */
  #refetch(): void {
    this.cssModel()?.discardCachedMatchedCascade();
    this.update();
  }

  /**
   * Decides between a rebuild now, a rebuild after the edit and a mere refresh of computed styles.
   * The data may describe an edit, may be a style sheet header, or is null if nothing more is
   * known.
   */
  override onCSSModelChanged({data}: {data: CSSModelChange}): void {
    const edit = data && 'edit' in data ? data.edit : undefined;
    if (edit) {
      // An edit shifts text positions, so a cascade requested before it no longer fits. Sections
      // still to come are created here first, so that they are told of the edit too.
      this.#version++;
      for (const section of this.allSections()) {
        section.styleSheetEdited(edit);
      }
    }
    const header = edit && this.cssModel()?.styleSheetHeaderForId(edit.styleSheetId);
    if (header) {
      this.#editedSheets.add(header);
    }
    // With the whole text replaced, the known positions are of no use and the sections need a new
    // cascade. It is only noted here, as the edit may still be running.
    if (edit?.isWhole) {
      this.#rebuildsWhenIdle = true;
    }
    // Recognises a style sheet header of the page. The inspector's own sheet is excepted, since it
    // appears during the operation that adds a new rule and must not cause a rebuild in the middle
    // of it.
    const isSheetOfPage = data !== null && 'origin' in data && !data.isViaInspector();
    if (isSheetOfPage || (data && this.edits.isEmpty())) {
      // The page has changed its style sheets, as after a save, or another pane has made the edit.
      this.rebuildWhenIdle();
    } else if (this.#isBusy()) {
      // Our own writes are reported as changes of their sheets, too. Only a changed attribute needs a rebuild.
      this.#rebuildsWhenIdle ||= this.#attributesShown !== selectorAttributes(this.computedStyleModel().elementNode());
      // The rows stay, but hints that depend on computed values are brought up to date.
      void this.#computedThrottler.schedule(() => this.#refreshComputedStyles());
    } else {
      this.#refetch();
    }
  }

  override onComputedStyleChanged(): void {
    if (hostConfig.rorEzuvuAnimationStylesInStylesTab?.enabled) {
      void this.#animationThrottler.schedule(() => this.#refreshAnimatedValues());
    }
  }

  async #refreshAnimatedValues(): Promise<void> {
    const matchedStyles = this.#context?.matchedStyles;
    const reply = await matchedStyles?.cssModel().getAnimatedStylesForNode(matchedStyles.node().id);
    // A rebuild during the request has put another cascade in place, and these values belong to
    // the old one.
    if (!matchedStyles || !reply || matchedStyles !== this.#context?.matchedStyles) {
      return;
    }
    const changed = copyAnimatedValues(matchedStyles, reply);
    // If the new values can't be copied into the existing properties, this is treated like a
    // change of unknown extent, which fetches the cascade again unless an edit is going on.
    if (!changed) {
      this.onCSSModelChanged({data: null});
      return;
    }
    for (const row of this.#sections().flatMap(section => section.allRows())) {
      if (changed.has(row.property)) {
        row.updateTitle();
      }
    }
  }

  async #fetchComputedStyles(
    node: DOMNode,
    parentId: number | undefined,
  ): Promise<Pick<SectionContext, 'computedStyles' | 'parentsComputedStyles'>> {
    const cssModel = node.domModel().cssModel();
    const [own, parent] = await Promise.all([
      cssModel.getComputedStyle(node.id),
      parentId ? cssModel.getComputedStyle(parentId) : null,
    ]);
    // A missing reply becomes an empty map, so that lookups need no check. For the parent, null
    // says that there is none.
    return {computedStyles: own ?? new Map(), parentsComputedStyles: parent};
  }

  async #refreshComputedStyles(): Promise<void> {
    const context = this.#context;
    // The second test is needed for the case that neither a context nor a selected node exists,
    // where the first one may find no difference.
    if (context?.matchedStyles.node() !== this.computedStyleModel().elementNode() || !context) {
      return;
    }
    // The context is changed in place, so that those who hold it see the new values. It is taken
    // before the wait, so a reply that comes after a rebuild ends up in the context it was
    // requested for.
    Object.assign(
      context,
      await this.#fetchComputedStyles(context.matchedStyles.node(), context.matchedStyles.getParentLayoutNodeId()),
    );
    for (const row of this.#sections().flatMap(section => section.allRows())) {
      row.updateAuthoringHint();
    }
  }

  /** Redraws after an edit, without fetching the cascade. */
  refreshUpdate(editedSection: StylePropertiesSection, editedRow?: StylePropertyTreeElement): void {
    const sections = this.allSections().filter(section => !section.isBlank());
    // The section has been removed or replaced since the edit began, so there is nothing to
    // redraw.
    if (!sections.includes(editedSection)) {
      return;
    }
    // Gathers the sections whose declarations have changed. The set outlives this call, because an
    // edit can refresh several times before the rows may be rebuilt.
    for (const section of sections) {
      if (section === editedSection || section.findDeclarations()) {
        this.#staleSections.add(section);
      }
    }
    for (const row of sections.flatMap(section => section.rows())) {
      if (row !== editedRow) {
        row.refreshIfComputedValueChanged();
      }
    }
    // Replacing rows now would remove the field being typed in. The gathered sections wait for a
    // call after the edit, or are dropped by a rebuild.
    if (this.#isEditingStyle) {
      return;
    }
    for (const section of sections) {
      section.update(this.#staleSections.has(section));
    }
    this.#staleSections.clear();
    // Rebuilt rows don't know the filter yet.
    if (this.#filterRegex) {
      this.#updateFilter();
    }
    this.#popoverHelper.reposition();
  }

  // Building

  async #fetchContext(): Promise<SectionContext | null> {
    const node = this.computedStyleModel().elementNode();
    const cssModel = this.cssModel();
    if (!node || !cssModel) {
      return null;
    }
    // Only the cascade knows the layout parent, but it is nearly always the parent in the tree.
    const parentId = node.parentNode?.nodeType() === Node.ELEMENT_NODE ? node.parentNode.id : undefined;
    // Both requests run side by side on the assumption that the parent in the tree is the layout
    // parent, which saves waiting for the cascade first.
    const [computed, matchedStyles] = await Promise.all([
      this.#fetchComputedStyles(node, parentId),
      cssModel.cachedMatchedCascadeForNode(node),
    ]);
    if (!matchedStyles) {
      return null;
    }
    // If the tree parent is 7 and the layout parent is 7 as well, the styles at hand are used. If
    // the layout parent is 9, they are fetched again with the right one.
    const layoutParentId = matchedStyles.getParentLayoutNodeId();
    return {
      pane: this,
      matchedStyles,
      ...(layoutParentId === parentId ? computed : await this.#fetchComputedStyles(node, layoutParentId)),
    };
  }

  /**
   * Fetches first and replaces the sections only at the end, so the old ones stay usable
   * meanwhile. After each wait the state may have changed, hence the checks before #rebuild.
   */
  override async doUpdate(): Promise<void> {
    await this.edits.settled;
    // Read after the queue has settled, so that the edits just awaited don't make this request
    // look outdated.
    const version = this.#version;
    // Appears only before the first rebuild and if the fetch takes longer than 200 ms, which
    // avoids a flicker. #rebuild replaces it.
    const spinnerTimer = this.#initialUpdateCompleted
      ? undefined
      : window.setTimeout(() => this.sectionList.replaceChildren(new Spinner()), 200);
    let context: SectionContext | null = null;
    // After a failure the context stays null, and the pane is rebuilt without sections instead of
    // keeping the old ones.
    try {
      context = await this.#fetchContext();
    } catch (error) {
      console.error(error);
    }
    window.clearTimeout(spinnerTimer);
    // If the request started at version 4 and an edit has made it 5, the reply describes the style
    // sheets before the edit. It is dropped and the fetch repeated.
    if (version !== this.#version) {
      this.#refetch();
      return;
    }
    // An edit may have begun during the fetch. The result is given up and fetched again
    // afterwards.
    if (this.#isBusy()) {
      this.rebuildWhenIdle();
      return;
    }
    if (this.staysShown()) {
      return;
    }
    this.#needsForceUpdate = false;
    this.#rebuild(context);
    if (!this.#initialUpdateCompleted) {
      // Set before waiting for the toolbar, so that another update in the meantime doesn't send
      // the event a second time.
      this.#initialUpdateCompleted = true;
      await this.#toolbar.ready;
      this.dispatchEventToListeners('InitialUpdateCompleted');
    }
    this.dispatchEventToListeners('StylesUpdateCompleted', {hasMatchedStyles: context !== null});
  }

  /**
   * Replaces the sections but carries over what the user had: focus, scroll position and opened
   * parts. These are read at the top, before the old elements leave the document.
   */
  #rebuild(context: SectionContext | null): void {
    const before = this.#sections();
    const focusedIndex = before.findIndex(({element}) => element.hasFocus());
    const scroller = this.#scroller;
    const scrollTop = scroller?.scrollTop ?? 0;
    // Jobs left over from the previous plan would otherwise add their sections to the new list.
    this.#remainingSections?.discard();
    this.#staleSections.clear();
    this.linkifier.reset();
    this.#context = context;
    // The path and not the node object decides whether this is the same element, so the opened
    // state survives a reload that creates new nodes. With another path the earlier lists are
    // empty and nothing is carried over.
    const nodePath = context?.matchedStyles.node().path() ?? '';
    const earlierBlocks = nodePath === this.nodePath ? this.#blocks : [];
    const earlierSections = earlierBlocks.flatMap(block => block.sections);
    const opened = new Set(earlierSections.filter(section => section.isOpened()));
    this.nodePath = nodePath;
    this.#attributesShown = selectorAttributes(context?.matchedStyles.node());
    const plan = context ? planSections(context) : {blocks: [], sections: [], hasLayers: false};
    this.#blocks = plan.blocks;
    // Blocks are matched by title. Those without one are skipped, since they can't be told apart.
    for (const block of earlierBlocks) {
      const title = block.titleElement()?.textContent;
      plan.blocks.find(each => title && each.titleElement()?.textContent === title)?.openLike(block);
    }
    this.#toolbar.update(context !== null, plan.hasLayers);

    let lines = 0;
    // Nothing is created yet. The index becomes the section's number and follows the planned
    // order.
    const jobs = plan.sections.map(({block, create}, index) => () => {
      const section = create().build(index);
      block.insert(section);
      // Tried again after each new section, because the successor of an opened one may not exist
      // earlier. A match is removed from the set, so it is opened once.
      for (const earlier of opened) {
        const successor = successorOf(earlier, earlierSections, this.#sections());
        if (successor) {
          successor.openLike(earlier);
          opened.delete(earlier);
        }
      }
      // Two lines are added for what surrounds the rows, so a section with 8 rows counts as 10.
      lines += section.rows().length + 2;
      if (!block.element.parentNode) {
        // Blocks before this one that aren't in the pane yet have no sections of their own, only layers.
        const upToHere = plan.blocks.slice(0, plan.blocks.indexOf(block) + 1).map(({element}) => element);
        this.sectionList.append(...upToHere.filter(element => !element.parentNode));
      }
    });
    // Must come before the first job runs, as the jobs append their blocks to this list.
    this.sectionList.replaceChildren();
    this.#remainingSections = new IdleCallbackManager(jobs);
    // The visible sections are created at once, the rest when the page is idle.
    const visibleLines = (scrollTop + window.innerHeight) / LINE_HEIGHT;
    // With scrollTop 320 and a window height of 800, visibleLines is 1120 / 16 = 70. Sections are
    // created until their lines exceed that, which also makes the list long enough to restore the
    // scroll position.
    this.#remainingSections.runNow(() => lines > visibleLines);
    // While a page loads, nothing is selected yet.
    this.#noMatches.classList.toggle('hidden', context !== null || !this.node());
    if (context && this.#filterRegex) {
      this.#updateFilter();
    }
    if (focusedIndex >= 0) {
      const sections = this.allSections();
      // What is typed next is meant for the same rule, which may have moved, or for none if it is gone.
      const section = earlierSections.length
        ? successorOf(before[focusedIndex], earlierSections, sections)
        : (sections[focusedIndex] ?? sections[0]);
      // No section is left if the edited rule is gone or the new node shows none. The pane then
      // takes the focus, so that further typing doesn't reach the rest of the window.
      if (section) {
        section.element.focus({preventScroll: true});
      } else {
        this.holdFocus();
      }
    }
    // Emptying the list may have reset the position, and it can be set only now that there is
    // content to scroll.
    if (scroller && scrollTop) {
      scroller.scrollTop = scrollTop;
    }
    this.resetFocus();
    if (this.#propertyToReveal) {
      this.#highlighter.highlightProperty(this.#propertyToReveal);
      this.#propertyToReveal = null;
    }
    this.#popoverHelper.reposition();
    if (context) {
      userMetrics.panelLoaded('elements', 'RorEzuvu.Launch.Elements');
    }
  }

  /** While a page loads, and afterwards if the rule that was being edited is gone. A click on the pane doesn't focus it. */
  holdFocus(): void {
    this.contentElement.tabIndex = -1;
    this.contentElement.focus({preventScroll: true});
  }

  // Jumping

  /** Flashes the declaration, if necessary after the next rebuild. */
  revealProperty(property: CSSProperty): void {
    // Flashes the row if it is on screen already. The property is also kept for the rebuild that
    // follows, which creates new rows.
    this.#highlighter.highlightProperty(property);
    this.#propertyToReveal = property;
    this.update();
  }

  jumpToProperty(propertyName: string, sectionName?: string, blockName?: string): boolean {
    return this.#highlighter.findAndHighlightPropertyName(propertyName, sectionName, blockName);
  }

  /**
   * A source that isn't a declaration is a registered property, whose value comes from the
   * initial-value row of its registration.
   */
  jumpToDeclaration({declaration, name}: DeclarationSource): void {
    if (declaration instanceof CSSProperty) {
      this.#highlighter.highlightProperty(declaration);
    } else {
      this.jumpToProperty('initial-value', name, REGISTERED_PROPERTY_SECTION_NAME);
    }
  }

  jumpToSection(sectionName: string, blockName: string): void {
    this.#highlighter.findAndHighlightSection(sectionName, blockName);
  }

  jumpToSectionBlock(blockName: string): void {
    this.#highlighter.findAndHighlightSectionBlock(blockName);
  }

  /**
   * Returns undefined for a variable that isn't registered. The callers then show no parser error
   * or leave the details out.
   */
  #registrationDetails(matchedStyles: CSSMatchedStyles, name: string): RegisteredPropertyDetails | undefined {
    const registration = matchedStyles.getRegisteredProperty(name);
    return registration
      ? {registration, goToDefinition: () => this.jumpToSection(name, REGISTERED_PROPERTY_SECTION_NAME)}
      : undefined;
  }

  getVariableParserError(matchedStyles: CSSMatchedStyles, name: string): HTMLElement | null {
    const details = this.#registrationDetails(matchedStyles, name);
    return details ? new CSSVariableParserError(details) : null;
  }

  getVariablePopoverContents(
    matchedStyles: CSSMatchedStyles,
    variableName: string,
    value: string | undefined,
  ): HTMLElement {
    return new CSSVariableValueView({
      variableName,
      value,
      details: this.#registrationDetails(matchedStyles, variableName),
    });
  }

  // Filter and keyboard

  clearFilter(): void {
    this.#toolbar.filter.setValue('', true);
  }

  #onFilterChanged(text: string): void {
    // The text is searched literally and regardless of case. An empty field gives null, which
    // stands for no filter throughout the pane.
    this.#filterRegex = text ? createPlainTextSearchRegex(text, 'i') : null;
    this.#updateFilter();
    this.resetFocus();
    this.#announceFilter();
  }

  #updateFilter(): void {
    this.#remainingSections?.runNow();
    let visible = 0;
    let visibleInLayers = 0;
    // Goes from bottom to top, because a layer block is told how many visible sections the layer
    // blocks right below it have. With a layer of 0, a layer of 2 and a plain block of 3, the
    // calls receive 0, 0 and 2, and the total is 5.
    for (const block of this.#blocks.toReversed()) {
      const count = block.updateFilter(visibleInLayers);
      visibleInLayers = block.isLayer ? visibleInLayers + count : 0;
      visible += count;
    }
    this.#noMatches.classList.toggle('hidden', visible > 0);
  }

  #announceVisibleSections(): void {
    const n = this.#sections().filter(section => section.isVisible()).length;
    ARIAUtils.alert(n ? i18nString(UIStrings.visibleSelectors, {n}) : i18nString(UIStrings.noMatchingSelectorOrStyle));
  }

  /** The list has one tab stop: the first section, while the focus is elsewhere. */
  resetFocus(): void {
    // With the focus inside, no section is a tab stop, so Shift+Tab leaves the list instead of
    // going to its first section.
    const first = this.sectionList.hasFocus() ? undefined : this.#sections().find(section => section.isVisible());
    for (const section of this.#sections()) {
      section.element.tabIndex = section === first ? 0 : -1;
    }
  }

  #onKeyDown(event: KeyboardEvent): void {
    if (!keyIsArrowKey(event.key) && event.key !== 'Home' && event.key !== 'End') {
      return;
    }
    // The list may live in a shadow tree, where document.activeElement would give the host. While
    // a field has the focus, no section equals it, the index is -1, and the arrow keys keep moving
    // the caret.
    const focused = (this.sectionList.getRootNode() as ShadowRoot).activeElement;
    const sections = this.allSections().filter(section => section.isVisible());
    const index = sections.findIndex(({element}) => element === focused);
    if (index >= 0) {
      const target = {
        Home: 0,
        End: -1,
        ArrowUp: index - 1,
        ArrowLeft: index - 1,
        ArrowDown: index + 1,
        ArrowRight: index + 1,
      }[event.key];
      // Wraps around at both ends. With 4 sections, ArrowUp on the first gives -1 % 4 = -1, which
      // at() takes as the last, and ArrowDown on the last gives 4 % 4 = 0.
      sections.at(target % sections.length)?.element.focus();
      event.consume(true);
    }
  }

  // New rules

  async createNewRuleInViaInspectorStyleSheet(): Promise<void> {
    const node = this.node();
    userMetrics.actionTaken(Action.NewStyleRuleAdded);
    const create = async (): Promise<void> => {
      let header: CSSStyleSheetHeader | null | undefined;
      // Only the request for the sheet runs in the queue. The section is added afterwards, since
      // createNewRuleInStyleSheet may itself have to wait for the queue.
      await this.runUserOperation(async () => {
        header = node && (await this.cssModel()?.requestViaInspectorStylesheet(node.frameId()));
      });
      if (header) {
        await this.createNewRuleInStyleSheet(header);
      }
    };
    // Keys are held until the selector field is there, and finally releases them after a failure,
    // too.
    await create().finally(holdKeys(this.contentElement));
  }

  async createNewRuleInStyleSheet(header: CSSStyleSheetHeader): Promise<void> {
    const lines = ((await header.cssModel().getStyleSheetText(header.id)) ?? '').split('\n');
    const [first] = this.#sections();
    // If the call is postponed, it starts over later and reads the text again, because the end of
    // the sheet may have moved by then.
    if (first && !this.edits.postpone(first, () => void this.createNewRuleInStyleSheet(header))) {
      this.addBlankSection(first, header.id, TextRange.createFromLocation(lines.length - 1, lines.at(-1)!.length));
    }
  }

  addBlankSection(insertAfter: StylePropertiesSection, styleSheetId: string, location: TextRange): void {
    const header = this.cssModel()?.styleSheetHeaderForId(styleSheetId);
    if (!this.#context || !header) {
      return;
    }
    const selector = this.#context.matchedStyles.node().simpleSelector();
    // Section numbers are part of tooltip ids, so the new section needs an unused one.
    const section = new BlankStylePropertiesSection(
      this.#context,
      selector,
      header,
      location,
      insertAfter.style(),
    ).build(Math.max(...this.allSections().map(each => each.getSectionIdx())) + 1);
    this.#blocks.find(block => block.sections.includes(insertAfter))?.insert(section, insertAfter);

    // The section must be in the document before its selector can take the focus.
    section.header.startEditingSelector();
  }

  markUnmatchedRules(): void {
    for (const section of this.allSections()) {
      const rule = section.style().parentRule;
      if (rule instanceof CSSStyleRule) {
        section.markIfUnmatched(rule);
      }
    }
  }

  removeSection(section: StylePropertiesSection): void {
    // The block that holds the section isn't known here, so each one is asked.
    for (const block of this.#blocks) {
      block.remove(section);
    }
  }

  /** What was changed in each edited style sheet, as CSS that can be pasted. */
  async getFormattedChanges(): Promise<string> {
    let text = '';
    for (const header of this.#editedSheets) {
      const model = header.cssModel();
      // After a reload the id is unknown or belongs to another header. There is nothing left to
      // compare, and a Set allows the deletion during the loop.
      if (model.styleSheetHeaderForId(header.id) !== header) {
        this.#editedSheets.delete(header);
        continue;
      }
      // Compares the text from before the edits with the current one. Content that can't be loaded
      // counts as empty text.
      const contents = [header.originalContentProvider(), header].map(provider => provider.requestContentData());
      const [original, current] = (await Promise.all(contents)).map(content => ContentData.textOr(content, ''));
      const changes = await PanelUtils.formatCSSChangesFromDiff(lineDiff(original.split('\n'), current.split('\n')));
      if (changes) {
        // The URL is placed in a CSS comment, which an unescaped end mark in it would close too
        // early.
        text += `/* ${escapeUrlAsCssComment(header.resourceURL() || '<style>')} */\n\n${changes}\n\n`;
      }
    }
    return text;
  }
}

/** Serves the action "elements.new-style-rule". */
export class ActionDelegate {
  /**
   * The pane is registered in the context between wasShown and willHide. Without it, or for
   * another action, the result is false and the action counts as not handled.
   */
  handleAction(context: Context, actionId: string): boolean {
    const pane = actionId === 'elements.new-style-rule' ? context.flavor(StylesSidebarPane) : null;
    void pane?.createNewRuleInViaInspectorStyleSheet();
    return pane !== null;
  }
}
