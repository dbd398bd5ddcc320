/*
 * Turns the nodes of an XML document into tree rows, filling in the children of an element when
 * the tree asks for them. A row's title is built from coloured pieces and depends on whether the
 * row is expanded, so expanding and collapsing rebuild it. A rebuilt title loses its search
 * highlights, which is why the view is then told to search again. Closing tags are rows of their
 * own, added after the children.
 */
import {WorkSlices} from '#core/common/async/WorkSlices.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import {
  type DomChange,
  highlightedSearchResultClassName,
  highlightRangesWithStyleClass,
  revertDomChanges,
} from '#ui/legacy/dom/Highlighting.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {SearchedRow} from './SearchedTreeView.ts';
import type {XMLView} from './XMLView.ts';

/** Longer texts and values are cut, since a row is laid out as a whole. */
const MAX_TEXT_LENGTH = 10_000;

type TitlePiece = [text: string, className?: string];

const tag = 'shadow-xml-view-tag';

/** A node of an XML document, or the closing tag of an element that is open. */
export class XMLViewNode extends TreeElement implements SearchedRow {
  readonly node: Node;
  readonly closeTag: boolean;
  readonly xmlView: XMLView;
  highlightChanges: DomChange[] = [];

  constructor(node: Node, closeTag: boolean, xmlView: XMLView) {
    // An element that holds only text can't be expanded, since its collapsed title already
    // contains the text.
    super('', !closeTag && node instanceof Element && node.childElementCount > 0);
    this.node = node;
    this.closeTag = closeTag;
    this.xmlView = xmlView;
    this.#updateTitle();
  }

  /** Adds many rows in steps, so that the page isn't blocked. */
  static async populate(root: {appendChild(child: TreeElement): void}, parent: Node, xmlView: XMLView): Promise<void> {
    const slices = new WorkSlices();
    for (let node = parent.firstChild; node; node = node.nextSibling) {
      if (isShown(node)) {
        root.appendChild(new XMLViewNode(node, false, xmlView));
        // Rows added so far stay in the tree during the pause, and the loop goes on from the same
        // node afterwards.
        if (slices.isOver()) {
          await slices.next();
        }
      }
    }
    // A document has no closing tag, so only elements get this last row. The search runs again
    // because the new rows haven't been searched yet.
    if (parent instanceof Element) {
      root.appendChild(new XMLViewNode(parent, true, xmlView));
      xmlView.refreshSearch();
    }
  }

  override async onpopulate(): Promise<void> {
    await XMLViewNode.populate(this, this.node, this.xmlView);
  }

  override onexpand(): void {
    this.#updateTitle();
    this.xmlView.refreshSearch();
  }

  override oncollapse(): void {
    this.#updateTitle();
    this.xmlView.refreshSearch();
  }

  override onattach(): void {
    this.listItemElement.classList.toggle('shadow-xml-view-close-tag', this.closeTag);
  }

  #updateTitle(): void {
    const pieces = titleOf(this.node, this.closeTag, this.expanded);
    // An empty CDATA section, for example, has no pieces and keeps the empty title from the
    // constructor.
    if (!pieces.length) {
      return;
    }
    const title = document.createDocumentFragment();
    for (const [text, className] of pieces) {
      title.append(
        Object.assign(document.createElement('span'), {
          className: className ?? 'shadow-xml-view-text',
          textContent: trimEndWithMaxLength(text, MAX_TEXT_LENGTH),
        }),
      );
    }
    // The recorded changes belong to the old title's nodes, so they are dropped rather than
    // reverted.
    this.highlightChanges = [];
    this.title = title;
  }

  setSearchRegex(regex: RegExp, additionalCssClassName?: string): boolean {
    this.revertHighlightChanges();
    // A collapsed parent shows the closing tag in its own title, so a match here would count
    // twice.
    if (this.closeTag && !this.parent?.expanded) {
      return false;
    }
    // Attributes are set off by no-break spaces, which a typed space wouldn't match. Replacing one
    // character by one keeps the offsets valid for highlighting.
    const text = (this.listItemElement.textContent ?? '').replaceAll('\u00a0', ' ');
    const ranges = [...text.matchAll(regex)]
      .filter(([found]) => found)
      .map(match => ({offset: match.index, length: match[0].length}));
    const className = [highlightedSearchResultClassName, additionalCssClassName].filter(Boolean).join(' ');
    highlightRangesWithStyleClass(this.listItemElement, ranges, className, this.highlightChanges);
    return this.highlightChanges.length > 0;
  }

  revertHighlightChanges(): void {
    revertDomChanges(this.highlightChanges);
    this.highlightChanges = [];
  }
}

/**
 * Text of nothing but white space, such as indentation between elements, gets no row, and neither
 * does a doctype.
 */
function isShown(node: Node): boolean {
  switch (node.nodeType) {
    case Node.TEXT_NODE:
      return /\S/.test(node.nodeValue ?? '');
    case Node.ELEMENT_NODE:
    case Node.CDATA_SECTION_NODE:
    case Node.PROCESSING_INSTRUCTION_NODE:
    case Node.COMMENT_NODE:
      return true;
    default:
      return false;
  }
}

function titleOf(node: Node, closeTag: boolean, expanded: boolean): TitlePiece[] {
  const value = node.nodeValue ?? '';
  switch (node.nodeType) {
    case Node.ELEMENT_NODE:
      return closeTag ? [[`</${(node as Element).tagName}>`, tag]] : titleOfElement(node as Element, expanded);
    case Node.TEXT_NODE:
      return value ? [[value]] : [];
    case Node.CDATA_SECTION_NODE:
      return value ? [['<![CDATA[', 'shadow-xml-view-cdata'], [value], [']]>', 'shadow-xml-view-cdata']] : [];
    case Node.PROCESSING_INSTRUCTION_NODE:
      return value ? [[`<?${node.nodeName} ${value}?>`, 'shadow-xml-view-processing-instruction']] : [];
    case Node.COMMENT_NODE:
      return [[`<!--${value}-->`, 'shadow-xml-view-comment']];
    default:
      return [];
  }
}

function titleOfElement(element: Element, expanded: boolean): TitlePiece[] {
  const title: TitlePiece[] = [[`<${element.tagName}`, tag]];
  for (const {name, value} of element.attributes) {
    title.push(
      ['\u00a0', tag],
      [name, 'shadow-xml-view-attribute-name'],
      ['="', tag],
      [value, 'shadow-xml-view-attribute-value'],
      ['"', tag],
    );
  }
  // Collapsed, a row stands for the whole element: `<a>hi</a>` with text only, `<a>…</a>` with
  // child elements, `<a />` when empty. Expanded, it ends after `<a>`, and the closing row does
  // the rest.
  if (!expanded) {
    const text = element.childElementCount ? '' : element.textContent;
    if (element.childElementCount) {
      title.push(['>', tag], ['\u2026', 'shadow-xml-view-comment'], [`</${element.tagName}`, tag]);
    } else if (text) {
      title.push(['>', tag], [text], [`</${element.tagName}`, tag]);
    } else {
      title.push([' /', tag]);
    }
  }
  title.push(['>', tag]);
  return title;
}
