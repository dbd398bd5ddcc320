/*
 * Builds the title of a tree row as a DOM fragment that reads like source markup, with links,
 * entities and places to wrap. nodeTitleInfo() picks the form by node type; an element is put
 * together from tags, its attributes and, where they fit in the row, its text or a placeholder for
 * its children. The row supplies the expanded and closing-tag state, and the optional update
 * record decides which spans flash. The fragment is returned at once, but code highlighting and
 * links to related elements arrive later and change spans that are already in it.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {runCSSAnimationOnce} from '#ui/legacy/dom/Animation.ts';
import {highlightRangesWithStyleClass} from '#ui/legacy/dom/Highlighting.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ElementsTreeExpandButton} from '../components/ElementsTreeExpandButton.ts';
import {linkifyNodeReference} from '../DOMLinkifier.ts';
import {ImagePreviewPopover} from '../ImagePreviewPopover.ts';
import {convertUnicodeCharsToHTMLEntities} from './entities.ts';
import {canShowInlineText} from './shownNodes.ts';
import type {UpdateRecord} from './UpdateRecord.ts';

const UIStrings = {
  showPopoverTarget: 'Show popover target',
  showInterestTarget: 'Show interest target',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/tree/NodeMarkup', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Elements written without a closing tag, unless the document is XML. The names are in lower case
 * and must match nodeNameInCorrectCase() exactly.
 */
export const ForbiddenClosingTagElements: ReadonlySet<string> = new Set(
  'area base basefont br canvas col command embed frame hr img input keygen link menuitem meta param source track wbr'.split(
    ' ',
  ),
);
/**
 * Longer attribute values are cut in the middle, so that both ends stay readable. Linked data URLs
 * have the much lower limit below.
 */
export const MAX_ATTRIBUTE_LENGTH = 10000;
const MAX_DATA_URL_LENGTH = 60;
/** A zero-width space: a place where a long row may wrap. */
const BREAK = '\u200B';

/**
 * Adds a break after each separator or closing bracket: in "a/b;c" the text may wrap after the
 * slash and after the semicolon.
 */
const withBreaks = (text: string): string => text.replace(/[/;:)\]}]/g, `$&${BREAK}`);
/** Keeps the spaces that are shown as entities. */
const collapse = (text: string): string => text.replace(/[ \t\n\r\f]+/g, ' ');

/**
 * Remembers which attribute a span shows, so that attributeNameOf() needn't read it back from the
 * text. Weak, because the spans are thrown away when a title is rebuilt.
 */
const attributeNames = new WeakMap<Element, string>();
/**
 * Logging strings by context: the few contexts recur for a great many spans, so each string is
 * built once.
 */
const jslogs = new Map<string, string>();

function addEditable(parent: Node, className: string, context: string): HTMLElement {
  const span = parent.appendChild(document.createElement('span'));
  span.className = className;
  if (!jslogs.has(context)) {
    jslogs.set(context, `${VisualLogging.value(context).track({change: true, dblclick: true})}`);
  }
  span.setAttribute('jslog', jslogs.get(context)!);
  return span;
}

function addSpan(parent: Node, className: string, text = ''): HTMLElement {
  const span = parent.appendChild(document.createElement('span'));
  span.className = className;
  // Set as text, so that markup inside a comment or a name is displayed and not parsed.
  span.textContent = text;
  return span;
}

function setTextWithEntities(element: HTMLElement, source: string): void {
  // The ranges are offsets into the converted text, not into the source, so that text has to be in
  // the element before they are highlighted.
  const {text, entityRanges} = convertUnicodeCharsToHTMLEntities(source);
  element.textContent = text;
  if (entityRanges.length) {
    highlightRangesWithStyleClass(element, entityRanges, 'webkit-html-entity-value');
  }
}

/**
 * The breaks are added last because they would shift the offsets of the entity ranges. Only direct
 * text children get them, so a highlighted entity, which ends in a semicolon, gets no break of its
 * own.
 */
function setAttributeText(element: HTMLElement, value: string): void {
  setTextWithEntities(element, trimMiddle(value, MAX_ATTRIBUTE_LENGTH));
  for (const child of element.childNodes) {
    if (child.nodeType === Node.TEXT_NODE) {
      child.nodeValue = withBreaks(child.nodeValue!);
    }
  }
}

export function flash(element: Element): void {
  runCSSAnimationOnce(element, 'dom-update-highlight');
  element.classList.add('dom-update-highlight');
}

/** What the markup asks of the row that shows it. */
export interface MarkupRow {
  readonly expanded: boolean;
  node(): DOMNode;
  isClosingTag(): boolean;
  isExpandable(): boolean;
  expand(): void;
  /** The text nodes of the title were replaced, after it had been built. */
  titleRestyled(): void;
}

/** Writes a node as markup. With a record, the parts that have changed flash. */
export class NodeMarkup {
  readonly #row: MarkupRow;
  readonly #node: DOMNode;
  readonly #record?: UpdateRecord;

  constructor(row: MarkupRow, record?: UpdateRecord) {
    this.#row = row;
    // Read once, so an instance stays tied to this node, while the row's expanded state is read
    // each time a title is built.
    this.#node = row.node();
    this.#record = record;
  }

  static attributeNameOf(attributeSpan: Element): string | undefined {
    return attributeNames.get(attributeSpan);
  }

  nodeTitleInfo(): DocumentFragment {
    const node = this.#node;
    const title = document.createDocumentFragment();
    switch (node.nodeType()) {
      case Node.ATTRIBUTE_NODE:
        // Forced, so that an attribute shown as a row of its own has its equals sign and quotes
        // even when the value is empty.
        this.buildAttributeDOM(title, node.name ?? '', node.value ?? '', true);
        break;
      case Node.ELEMENT_NODE:
        this.#buildElement(title);
        break;
      case Node.TEXT_NODE:
        this.#buildText(title);
        break;
      case Node.COMMENT_NODE:
        addSpan(title, 'webkit-html-comment', `<!--${node.nodeValue()}-->`);
        break;
      case Node.DOCUMENT_TYPE_NODE: {
        // Empty ids are dropped first. With only the system id "about:legacy-compat" the keyword
        // becomes SYSTEM and the result reads DOCTYPE html SYSTEM "about:legacy-compat"; with a
        // public id it is PUBLIC, followed by whichever ids exist.
        const ids = [node.publicId, node.systemId].filter(Boolean).map(id => ` "${id}"`);
        const keyword = ids.length ? (node.publicId ? ' PUBLIC' : ' SYSTEM') : '';
        const subset = node.internalSubset ? ` [${node.internalSubset}]` : '';
        addSpan(title, 'webkit-html-doctype', `<!DOCTYPE ${node.nodeName()}${keyword}${ids.join('')}${subset}>`);
        break;
      }
      case Node.CDATA_SECTION_NODE:
        addSpan(title, 'webkit-html-text-node', `<![CDATA[${node.nodeValue()}]]>`);
        break;
      case Node.DOCUMENT_NODE: {
        const url = node.ownerDocument?.documentURL ?? '';
        const link = Linkifier.linkifyURL(url, {text: url, preventClick: true, showColumnNumber: false});
        addSpan(title, '').append('#document (', link, ')');
        break;
      }
      case Node.DOCUMENT_FRAGMENT_NODE:
        addSpan(title, 'webkit-html-fragment', collapse(node.nodeNameInCorrectCase()));
        break;
      default:
        title.append(collapse(node.nodeNameInCorrectCase()));
    }
    return title;
  }

  /**
   * An empty value is left out unless forced, so a bare attribute such as disabled appears as its
   * name alone. In that case the name span takes the place of the value span for flashing and for
   * the relation link.
   */
  buildAttributeDOM(parent: Node, name: string, value: string, forceValue = false): HTMLElement {
    const attribute = addEditable(parent, 'webkit-html-attribute', name === 'style' ? 'style-attribute' : 'attribute');
    attributeNames.set(attribute, name);
    let shown = addSpan(attribute, 'webkit-html-attribute-name', name);
    if (forceValue || value) {
      attribute.append(`=${BREAK}"`);
      shown = addSpan(attribute, 'webkit-html-attribute-value');
      attribute.append('"');
      this.#fillValue(shown, name, value);
    }
    if (this.#record?.isAttributeModified(name)) {
      flash(shown);
    }
    if (name === 'popovertarget') {
      // Not awaited: the title is complete without the link, which replaces the span's content
      // once the related element is known.
      void this.#linkifyElementByRelation(shown, 'PopoverTarget', i18nString(UIStrings.showPopoverTarget));
    } else if (name === 'interesttarget') {
      void this.#linkifyElementByRelation(shown, 'InterestTarget', i18nString(UIStrings.showInterestTarget));
    }
    return attribute;
  }

  /**
   * Writes only one tag when the row is a closing tag or is expanded, because the children and the
   * closing tag then have rows of their own. Otherwise the whole element goes on one row: the
   * opening tag, then an expand button with an ellipsis, the inline text or nothing, then the
   * closing tag.
   */
  #buildElement(title: DocumentFragment): void {
    const node = this.#node;
    const row = this.#row;
    if (node.pseudoType()) {
      const identifier = node.pseudoIdentifier();
      addSpan(title, 'webkit-html-pseudo-element', `${node.nodeName()}${identifier ? `(${identifier})` : ''}`);
      return;
    }
    this.#buildTagDOM(title, row.isClosingTag());
    if (row.isClosingTag() || (row.isExpandable() && row.expanded)) {
      return;
    }
    if (row.isExpandable()) {
      title.appendChild(new ElementsTreeExpandButton()).data = {clickHandler: () => row.expand()};
      addSpan(title, 'elided-content', '…');
      title.append(BREAK);
    } else if (canShowInlineText(node)) {
      const text = addEditable(title, 'webkit-html-text-node', 'text-node');
      setTextWithEntities(text, collapse(node.firstChild!.nodeValue()));
      title.append(BREAK);
      // The inline text has no row of its own that could flash, so a change to the list of
      // children and a change to the text both show up here.
      if (this.#record?.hasChangedChildren() || this.#record?.isCharDataModified()) {
        flash(text);
      }
    } else if (!node.ownerDocument?.isXMLNode() && ForbiddenClosingTagElements.has(node.nodeNameInCorrectCase())) {
      // A br in an HTML document ends after its opening tag, whereas an empty div goes on to get a
      // closing tag, as does a br in an XML document.
      return;
    }
    this.#buildTagDOM(title, true);
  }

  #buildTagDOM(parent: DocumentFragment, isClosing: boolean): void {
    const tagName = this.#node.nodeNameInCorrectCase();
    // The extra class depends on the row and not on isClosing, so a closing tag that shares the
    // row with its opening tag doesn't get it.
    const tag = addSpan(parent, this.#row.isClosingTag() ? 'webkit-html-tag close' : 'webkit-html-tag', '<');
    if (isClosing) {
      addSpan(tag, 'webkit-html-close-tag-name', `/${tagName}`);
    } else {
      const nameSpan = addEditable(tag, 'webkit-html-tag-name', 'tag-name');
      nameSpan.textContent = tagName;
      for (const {name, value} of this.#node.attributes()) {
        tag.append(' ');
        this.buildAttributeDOM(tag, name, value);
      }
      const record = this.#record;
      // Changed children flash the tag name only while the row isn't expanded; in an expanded row
      // they are visible themselves. Removed attributes and children have nothing left to flash,
      // so they use the tag name in either state.
      const changedUnseen = !this.#row.expanded && record?.hasChangedChildren();
      if (record?.hasRemovedAttributes() || record?.hasRemovedChildren() || changedUnseen) {
        flash(nameSpan);
      }
    }
    tag.append('>');
    // Has to follow the last append, as the label is a copy of the tag's text at this moment.
    tag.ariaLabel = tag.textContent;
    parent.append(BREAK);
  }

  #buildText(title: DocumentFragment): void {
    const value = this.#node.nodeValue();
    const parentName = this.#node.parentNode?.nodeName().toLowerCase();
    if (parentName === 'script' || parentName === 'style') {
      const [kind, context, mimeType] =
        parentName === 'script' ? ['js', 'script-text-node', 'text/javascript'] : ['css', 'css-text-node', 'text/css'];
      const code = addEditable(title, `webkit-html-text-node webkit-html-${kind}-node`, context);
      // Only line breaks are removed at the start, so the first line keeps its indentation: a
      // newline, two spaces and "let a;" keep the two spaces.
      code.textContent = value.replace(/^[\n\r]+/, '').trimEnd();
      // The plain code is shown until the highlighter has loaded. The row is told only after
      // highlighting is done, because the text nodes it got with the title are then out of date.
      void import('#ui/components/code_highlighter/CodeHighlighter.ts')
        .then(({highlightNode}) => highlightNode(code, mimeType))
        .then(() => this.#row.titleRestyled());
      return;
    }
    title.append('"');
    const text = addEditable(title, 'webkit-html-text-node', 'text-node');
    setTextWithEntities(text, collapse(value));
    title.append('"');
    if (this.#record?.isCharDataModified()) {
      flash(text);
    }
  }

  /**
   * Single URLs become one link, candidate lists one link per URL, and the rest is plain text with
   * entities. An empty src or href is also written as plain text.
   */
  #fillValue(element: HTMLElement, name: string, value: string): void {
    const tag = this.#node.nodeName().toLowerCase();
    if (value && (name === 'src' || name === 'href')) {
      element.append(this.#linkify(value));
    } else if (
      (name === 'srcset' && (tag === 'img' || tag === 'source')) ||
      (name === 'xlink:href' && tag === 'image')
    ) {
      // A URL ends at white space. Candidates are separated by a comma after the URL or after its descriptor.
      const candidates = value.matchAll(/(\S*[^\s,])(,+(?=\s|$)|\s[^,]*,?)?/g);
      // In "a.png 1x, b.png 2x" the first match gives the URL a.png and the rest " 1x,", the
      // second b.png and " 2x". The white space between matches is skipped by the pattern, so one
      // space is put back before every candidate but the first. A comma inside a URL, as in a data
      // URL, stays part of it, since it isn't followed by white space.
      for (const [index, [, url, rest = '']] of [...candidates].entries()) {
        element.append(index ? ' ' : '', this.#linkify(url), rest);
      }
    } else {
      setAttributeText(element, value);
    }
  }

  #linkify(value: string): HTMLElement {
    const url = this.#node.resolveURL(value);
    // A value that can't be resolved is still shown, only without a link.
    if (!url) {
      const plain = document.createElement('span');
      setAttributeText(plain, value);
      return plain;
    }
    // A data URL is cut to 60 characters and gets no breaks; other values are trimmed first, so
    // that the breaks don't count towards the limit.
    const text = value.startsWith('data:')
      ? trimMiddle(value, MAX_DATA_URL_LENGTH)
      : withBreaks(trimMiddle(value, MAX_ATTRIBUTE_LENGTH));
    const link =
      this.#node.nodeName().toLowerCase() === 'a'
        ? XLink.create(url, text, '', true, 'image-url', '-1')
        : Linkifier.linkifyURL(url, {text, preventClick: true, showColumnNumber: false, bypassURLTrimming: true});
    return ImagePreviewPopover.setImageUrl(link, url);
  }

  async #linkifyElementByRelation(
    span: HTMLElement,
    relation: Protocol.DOM.GetElementByRelationRequest['relation'],
    tooltip: string,
  ): Promise<void> {
    const model = this.#node.domModel();
    // A node without an id can't be asked about, so it counts as having no related element and the
    // span stays as it is.
    const related = this.#node.id ? model.nodeForId(await model.getElementByRelation(this.#node.id, relation)) : null;
    if (related) {
      // Read after the awaits, so the link takes over the text as it stands just before the
      // replacement. Only the children are swapped; the span keeps its classes, including that of
      // a running flash.
      const textContent = span.textContent ?? '';
      span.replaceChildren(
        linkifyNodeReference(related, {textContent, tooltip, preventKeyboardFocus: true, isDynamicLink: true}),
      );
    }
  }
}
