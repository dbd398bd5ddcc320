import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import type {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import {SearchedTreeView} from './SearchedTreeView.ts';
import {XMLViewNode} from './XMLViewNode.ts';
import xmlTreeStyles from './xmlTree.css?inline';
import xmlViewStyles from './xmlView.css?inline';

const XML_TYPES: ReadonlySet<string> = new Set<DOMParserSupportedType>([
  'application/xhtml+xml',
  'application/xml',
  'image/svg+xml',
  'text/html',
  'text/xml',
]);

/** The browser parses XML in one go. A longer text would block the page. */
const LONGEST_XML = 3_000_000;

/** An XML document as a tree of its elements. */
export class XMLView extends SearchedTreeView {
  constructor(parsedXML: Document) {
    super(true);
    this.registerRequiredCSS(xmlViewStyles);
    this.contentElement.classList.add('shadow-xml-view', 'source-code');
    const treeOutline = new TreeOutlineInShadow();
    treeOutline.contentElement.classList.add('source-code');
    treeOutline.setShowSelectionOnKeyboardFocus(true);
    treeOutline.registerRequiredCSS(xmlTreeStyles);
    this.treeOutline = treeOutline;
    this.contentElement.append(treeOutline.element);
    void XMLViewNode.populate(treeOutline, parsedXML, this);
    treeOutline.firstChild()?.select(true, false);
  }

  static createSearchableView(parsedXML: Document): SearchableView {
    return XMLView.wrap(new XMLView(parsedXML));
  }

  /**
   * Null for types other than XML, for HTML pages and for very long texts. A malformed text gives a document that shows
   * the error.
   */
  static parseXML(text: string, mimeType: string): Document | null {
    if (!XML_TYPES.has(mimeType) || text.length > LONGEST_XML) {
      return null;
    }
    try {
      const parsedXML = new DOMParser().parseFromString(text, mimeType as DOMParserSupportedType);
      return parsedXML.body ? null : parsedXML;
    } catch {
      return null;
    }
  }

  /** Highlights the matches again after rows have changed their text. */
  refreshSearch(): void {
    if (this.searchConfig) {
      this.performSearch(this.searchConfig, false);
    }
  }
}
