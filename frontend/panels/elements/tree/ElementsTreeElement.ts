/*
 * Draws one row of the elements tree and passes what the user does with it to the outline, the
 * node or an editor. Binding the row to a tree registers it with the outline and draws its title;
 * a later redraw replaces the markup and then puts issue marks and search highlights back on the
 * new text. The outline decides which child rows exist, once this row has made sure that the child
 * nodes are loaded. Editing goes through a RowEditor that is made on first use.
 */
import {Action as UserAction, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {createPlainTextSearchRegex} from '#core/platform/StringUtilities.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {FloatingButton} from '#ui/components/floating_button/FloatingButton.ts';
import {HighlightManager} from '#ui/components/highlighting/HighlightManager.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {IndentedRow} from './IndentedRow.ts';
import {buildDecorations} from './MarkerDecorator.ts';
import {NodeMarkup} from './NodeMarkup.ts';
import {RowAdorners} from './RowAdorners.ts';
import {RowEditor} from './RowEditor.ts';
import {isEditableNode} from './shownNodes.ts';
import type {UpdateRecord} from './UpdateRecord.ts';

const UIStrings = {
  useSInTheConsole: 'Use {PH1} in the console to refer to this element.',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/tree/ElementsTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * With 620 visible children, a row first gets 500 child rows and one more row that stands for the
 * remaining 120.
 */
export const InitialChildrenLimit = 500;
/**
 * Bounds both the request for the subtree and the expansion after it, so the two reach equally
 * deep.
 */
const MAX_SUBTREE_DEPTH = 100;
const AI_BUTTON_ACTION = 'quenfold.elements-floating-button';

// The jslog of a row names this provider as its parent. It leads from the list item to the content
// element of the tree, however deeply the row is nested.
VisualLogging.registerParentProvider(
  'elementsTreeOutline',
  (item: Element) => TreeElement.getTreeElementBylistItemNode(item)?.treeOutline?.contentElement,
);
let rowJslog: string | undefined;

/** The row of one node, or of the closing tag of an expanded element. A row never changes its node. */
export class ElementsTreeElement extends IndentedRow {
  /** Holds the gutter, the markup and the badges. */
  readonly contentElement = document.createElement('div');
  readonly markupElement = document.createElement('span');
  /** Closing tags have none. */
  adorners: RowAdorners | null = null;
  /**
   * The outline raises this to reach a node beyond it, or to keep rows that are already shown: if
   * a node is inserted before 500 shown ones, the last of them moves to index 500 and the limit
   * becomes 501.
   */
  expandedChildrenLimit = InitialChildrenLimit;
  /** Whether the rows of the children have been made; only then are they kept current. */
  populated = false;

  readonly #node: DOMNode;
  readonly #isClosingTag: boolean;
  /**
   * Made by an initializer that uses contentElement, so it must stay declared after that field. It
   * also comes before the markup, which the constructor appends later.
   */
  readonly #gutter = this.contentElement.createChild('div', 'gutter-container');
  #editor?: RowEditor;
  #decorations: HTMLElement | null = null;
  #hint?: HTMLElement;
  #aiButton?: HTMLElement;
  #searchQuery: string | null = null;
  /**
   * The ranges now registered with the HighlightManager. They are kept because removing them takes
   * the same list.
   */
  #searchRanges: Range[] = [];

  constructor(node: DOMNode, isClosingTag = false) {
    super();
    this.#node = node;
    this.#isClosingTag = isClosingTag;
    rowJslog ??= `${VisualLogging.treeItem().parent('elementsTreeOutline').track({
      click: true,
      drag: true,
      keydown: 'ArrowUp|ArrowDown|ArrowLeft|ArrowRight|Backspace|Delete|Enter|Space|Home|End',
    })}`;
    this.listItemElement.setAttribute('jslog', rowJslog);
    this.#gutter.addEventListener('click', event => this.outline()?.showContextMenu(this, event));
    this.contentElement.className = 'row-content';
    this.markupElement.className = 'highlight';
    this.contentElement.append(this.markupElement);
    this.title = this.contentElement;
  }

  node(): DOMNode {
    return this.#node;
  }

  override isClosingTag(): boolean {
    return this.#isClosingTag;
  }

  hasEditableNode(): boolean {
    return Boolean(this.outline()?.isEditable) && isEditableNode(this.#node);
  }

  get editor(): RowEditor {
    this.#editor ??= new RowEditor(this);
    return this.#editor;
  }

  isEditing(): boolean {
    // Reads the field and not the getter, which would make an editor just to answer the question.
    return Boolean(this.#editor?.editing);
  }

  /** Does nothing during an edit: the row is redrawn when the edit ends. */
  updateTitle(record?: UpdateRecord): void {
    if (this.isEditing() || !this.treeOutline) {
      return;
    }
    this.markupElement.replaceChildren(new NodeMarkup(this, record).nodeTitleInfo());
    this.outline()?.issueMarks?.mark(this);
    this.titleRestyled();
  }

  /**
   * Builds the decorations anew each time, since they are made for either the expanded or the
   * collapsed state; #toggled therefore calls this too.
   */
  updateDecorations(): void {
    this.#decorations?.remove();
    this.#decorations = this.#isClosingTag ? null : buildDecorations(this.#node, this.expanded);
    this.listItemElement.classList.toggle('has-decorations', Boolean(this.#decorations));
    if (this.#decorations) {
      this.#gutter.append(this.#decorations);
    }
  }

  highlightSearchResults(query: string): void {
    this.#searchQuery = query;
    this.titleRestyled();
  }

  hideSearchHighlights(): void {
    this.#searchQuery = null;
    this.titleRestyled();
  }

  scrollSearchMatchIntoView(): void {
    this.#searchRanges[0]?.startContainer.parentElement?.scrollIntoView({block: 'nearest', inline: 'nearest'});
  }

  /** Applies the search highlights again, after the text nodes of the title were replaced. */
  titleRestyled(): void {
    // Comes before the check for a query, because hideSearchHighlights() relies on this step to
    // remove the old ranges.
    if (this.#searchRanges.length) {
      HighlightManager.instance().removeHighlights(this.#searchRanges);
      this.#searchRanges = [];
    }
    if (!this.#searchQuery) {
      return;
    }
    const text = this.markupElement.textContent ?? '';
    // The markup has zero-width spaces that the user neither sees nor types.
    const pattern = [...this.#searchQuery].map(each => createPlainTextSearchRegex(each).source).join('\u200B?');
    // Offsets and lengths count the zero-width spaces too, as they refer to the full text of the
    // markup. If such a space stands between a and b in "xab", the query "ab" gives offset 1 and
    // length 3.
    const matches = [...text.matchAll(new RegExp(pattern, 'gi'))].map(match => ({
      offset: match.index,
      length: match[0].length,
    }));
    // Without a match in the text the whole title is marked, so the row still stands out and
    // scrollSearchMatchIntoView() has a range to go to.
    this.#searchRanges = HighlightManager.instance().highlightOrderedTextRanges(
      this.markupElement,
      matches.length ? matches : [{offset: 0, length: text.length}],
    );
  }

  /**
   * Needed beside the setter: an accessor that overrides only the setter would hide the inherited
   * getter, and reading would give undefined.
   */
  override get hovered(): boolean {
    return super.hovered;
  }

  override set hovered(hovered: boolean) {
    super.hovered = hovered;
    this.#aiButton?.remove();
    this.#aiButton = hovered ? this.#createAiButton() : undefined;
  }

  #createAiButton(): HTMLElement | undefined {
    const isElement = this.#node.nodeType() === Node.ELEMENT_NODE;
    if (!isElement || !this.outline()?.isEditable || !ActionRegistry.instance().hasAction(AI_BUTTON_ACTION)) {
      return undefined;
    }
    const action = ActionRegistry.instance().getAction(AI_BUTTON_ACTION);
    const container = this.contentElement.createChild('span', 'ai-button-container');
    const button = container.appendChild(new FloatingButton({iconName: 'smart-assistant', title: action.title()}));
    const run = (event: Event): void => {
      event.stopPropagation();
      // The action gets no argument, so the row is selected first to make its node the current
      // one.
      this.select(true, false);
      void action.execute();
    };
    button.addEventListener('click', run, {capture: true});
    // Keeps the press from bubbling up to the row; selecting is left to the click.
    button.addEventListener('mousedown', event => event.stopPropagation(), {capture: true});
    return container;
  }

  /** Deletes the node in the page. */
  remove(): void {
    // A child of the document, such as the html element, is left alone. The row is not removed
    // here but when the model reports that the node has gone.
    if (this.hasEditableNode() && this.#node.parentNode?.nodeType() !== Node.DOCUMENT_NODE) {
      void this.#node.removeNode();
    }
  }

  override async expandRecursively(): Promise<void> {
    // Loads the subtree up front, so that onpopulate() finds the children there and need not
    // request them row by row.
    await this.#node.getSubtree(MAX_SUBTREE_DEPTH, true);
    await super.expandRecursively(MAX_SUBTREE_DEPTH);
  }

  override async onpopulate(): Promise<void> {
    if (this.#node.childNodeCount() && !this.#node.children()) {
      await this.#node.getChildNodesPromise();
    }
    // Set before the call, because the outline sets it back to false if the loaded children turn
    // out to need no rows.
    this.populated = true;
    this.outline()?.innerUpdateChildren(this);
  }

  override onbind(): void {
    super.onbind();
    const node = this.#node;
    this.listItemElement.draggable = this.hasEditableNode();
    // A closing tag shares its node with the opening row and must not take that row's place in the
    // outline's map.
    if (!this.#isClosingTag) {
      this.adorners = new RowAdorners(node);
      this.contentElement.append(this.adorners.element);
      this.outline()?.rowBound(this);
      this.updateDecorations();
    }
    if (node.isShadowRoot()) {
      // Counts this root and the fragments above it, up to four. A root with no other above it has
      // depth 1 and gets shadow-root-depth-3, the third level gets shadow-root-depth-1, and from
      // the fourth on it is shadow-root-deep.
      let depth = 0;
      for (let each: DOMNode | null = node; each && depth < 4; each = each.parentNode) {
        depth += Number(each.nodeType() === Node.DOCUMENT_FRAGMENT_NODE);
      }
      this.childrenListElement.classList.add(
        'shadow-root',
        depth < 4 ? `shadow-root-depth-${4 - depth}` : 'shadow-root-deep',
      );
    }
    this.updateTitle();
  }

  override onunbind(): void {
    this.#editor?.editing?.cancel();
    this.hideSearchHighlights();
    this.adorners?.dispose();
    // Has no effect for a closing tag, since the outline's map holds the opening row for this
    // node.
    this.outline()?.rowUnbound(this);
  }

  override onexpand(): void {
    this.#toggled();
  }

  override oncollapse(): void {
    this.#toggled();
  }

  #toggled(): void {
    this.updateTitle();
    this.updateDecorations();
  }

  override onselect(selectedByUser = false): boolean {
    const outline = this.outline();
    if (!outline) {
      return false;
    }
    outline.rowSelected(this.#node, selectedByUser);
    if (selectedByUser) {
      this.#node.highlight();
      userMetrics.actionTaken(UserAction.ChangeInspectedNodeInElementsPanel);
    }
    // Made at the first selection and then kept, so selecting the row again adds no second hint.
    if (outline.isEditable && !this.#hint) {
      this.#gutter.prepend(Icon.create('dots-horizontal'));
      this.#hint = this.contentElement.createChild('span', 'selected-hint');
      this.#hint.title = i18nString(UIStrings.useSInTheConsole, {PH1: '$0'});
      this.#hint.ariaHidden = 'true';
    }
    return true;
  }

  /** Keeps the default action of a single press, which starts a drag. */
  override selectOnMouseDown(event: MouseEvent): void {
    if (!this.isEditing()) {
      // Must be read before select(), which changes it.
      const wasSelected = this.selected;
      this.select(false, true);
      if (wasSelected) {
        // A search or a script may have selected it. Now it is the user's choice.
        this.outline()?.rowSelected(this.#node, true);
      }
      // The detail counts presses in quick succession. From the second on, the default action
      // would select text.
      if (event.detail > 1) {
        event.preventDefault();
      }
    }
  }

  override ondelete(): boolean {
    // The key counts as handled even if the node has to stay.
    this.remove();
    return true;
  }

  override onenter(): boolean {
    // If no edit starts, Enter does what it does in other trees.
    return (this.hasEditableNode() && this.editor.startEditing()) || super.onenter();
  }

  override ondblclick(event: Event): boolean {
    // During an edit a double click belongs to the text being edited, so it counts as handled and
    // starts nothing new.
    return this.isEditing() || (this.hasEditableNode() && this.editor.startEditingTarget(event.target as Element));
  }
}
