/*
 * Builds the tree rows that show an accessibility node's properties, where each value comes from,
 * and links to the DOM nodes involved. A property row renders itself when attached and passes its
 * value to appendValueElement, which prints it, turns its sources into child rows, or hands node
 * values to the related-node methods. Source rows reuse that path but override the node list step
 * so that ids without a node stay visible. Links are rendered as empty spans first and filled when
 * the deferred node has been resolved.
 */
import {Linkifier} from '#core/common/registration/Linkifier.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {AccessibilityNode} from '#core/sdk/accessibility/AccessibilityNode.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {AXAttributes, AXNativeSourceTypes, AXSourceTypes} from './AccessibilityStrings.ts';

const UIStrings = {
  invalidSource: 'Invalid source.',
  notSpecified: 'Not specified',
  noNodeWithThisId: 'No node with this ID.',
} as const;
const str_ = i18n.registerUIStrings('panels/accessibility/nodeRows', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type AXValue = Protocol.Accessibility.AXValue;
type AXValueSource = Protocol.Accessibility.AXValueSource;
type AXRelatedNode = Protocol.Accessibility.AXRelatedNode;

const MAX_VALUE_LENGTH = 10000;
/** Longer lists of related nodes are collapsed at first. */
const MAX_EXPANDED_NODES = 3;

/**
 * Values of these types are shown in quotes.
 */
export const StringProperties: ReadonlySet<string> = new Set(['string', 'computedString', 'idrefList', 'idref']);

export const TypeStyles: Readonly<Partial<Record<string, string>>> = {
  attribute: 'ax-value-string',
  boolean: 'object-value-boolean',
  booleanOrUndefined: 'object-value-boolean',
  computedString: 'ax-readable-string',
  idref: 'ax-value-string',
  idrefList: 'ax-value-string',
  integer: 'object-value-number',
  internalRole: 'ax-internal-role',
  number: 'ax-value-number',
  role: 'ax-role',
  string: 'ax-value-string',
  tristate: 'object-value-boolean',
  valueUndefined: 'ax-value-undefined',
};

/**
 * The classes a source row can carry, listed so that showDataOf can copy their state from one row
 * to another.
 */
const SOURCE_CLASSES = ['ax-value-source-invalid', 'ax-value-source-unused', 'ax-value-source-superseded'];

const isNodeValue = ({type}: AXValue) => ['idref', 'node', 'idrefList', 'nodeList'].includes(type);

/** A row with one value of an accessibility node. Its children show where the value comes from. */
export abstract class AXNodePropertyTreeElement extends TreeElement {
  readonly axNode: AccessibilityNode;

  constructor(axNode: AccessibilityNode) {
    super('');
    this.axNode = axNode;
  }

  static createSimpleValueElement(type: string | null, value: string): HTMLElement {
    const element = document.createElement('span');
    // Computed strings are readable text and placeholders are no code, so neither gets the
    // monospace font. A null type gets no font, quotes or colour.
    if (type && type !== 'valueUndefined' && type !== 'computedString') {
      element.classList.add('monospace');
    }
    const isText = type !== null && StringProperties.has(type);
    // A string of two lines, a and b, is shown as "a↵b" on one line. The quotes are added before
    // trimming and so count towards the limit, while the tooltip below keeps the full value.
    element.textContent = trimMiddle(isText ? `"${value.replaceAll('\n', '↵')}"` : value, MAX_VALUE_LENGTH);
    const style = type && TypeStyles[type];
    if (style) {
      element.classList.add(style);
    }
    element.title = value;
    return element;
  }

  static createExclamationMark(tooltip: string): HTMLElement {
    const icon = Icon.create('warning-filled');
    icon.title = tooltip;
    return icon;
  }

  rowKey(): string {
    // Rows render when attached, so before that the key is an empty string.
    return this.listItemElement.querySelector('.ax-name, .ax-readable-name')?.textContent ?? '';
  }

  showDataOf({listItemElement}: AXNodePropertyTreeElement): void {
    // Moves the child nodes out of the other row, which is left empty. This row stays the same
    // tree element, so its place in the tree and its expansion are kept.
    this.listItemElement.replaceChildren(...listItemElement.childNodes);
    for (const name of SOURCE_CLASSES) {
      this.listItemElement.classList.toggle(name, listItemElement.classList.contains(name));
    }
    // Comes last because replaceChildren removed everything the row contained before, selection
    // markup included.
    this.ensureSelection();
  }

  appendNameElement(name: string): void {
    // Engines write some names partly in capitals.
    const entry = AXAttributes[name.toLowerCase()];
    if (entry) {
      this.appendReadableName(entry.name(), entry.description());
    } else {
      this.appendRawName(name);
    }
  }

  protected appendReadableName(name: string, description: string): void {
    const element = this.listItemElement.createChild('span', 'ax-readable-name');
    element.textContent = name;
    element.title = description;
  }

  protected appendRawName(name: string): void {
    this.listItemElement.createChild('span', 'ax-name monospace').textContent = name;
  }

  protected appendSeparator(): void {
    this.listItemElement.createChild('span', 'separator').textContent = ':\u00A0';
  }

  appendValueElement(value: AXValue): void {
    if (isNodeValue(value)) {
      this.appendRelatedNodeListValueElement(value);
      return;
    }
    // The sources become child rows and the row opens, while the value itself still goes into this
    // row below.
    if (value.sources) {
      for (const source of value.sources) {
        this.appendChild(new AXValueSourceTreeElement(source, this.axNode));
      }
      this.expand();
    }
    this.listItemElement.append(AXNodePropertyTreeElement.createSimpleValueElement(value.type, String(value.value)));
  }

  #reference({backendDOMNodeId, idref}: AXRelatedNode): NodeReference {
    // Holds just the backend id; the DOM node is fetched when a link is rendered or revealed.
    return {deferredNode: new DeferredDOMNode(this.axNode.accessibilityModel().target(), backendDOMNodeId), idref};
  }

  appendRelatedNode(relatedNode: AXRelatedNode, idref?: string): void {
    // An idref passed in wins over the one in the related node. When it is undefined, false is
    // spread, which adds nothing and keeps the original.
    const reference = {...this.#reference(relatedNode), ...(idref !== undefined && {idref})};
    this.appendChild(new AXRelatedNodeSourceTreeElement(reference, relatedNode));
  }

  appendRelatedNodeInline(relatedNode: AXRelatedNode): void {
    this.listItemElement.append(new AXRelatedNodeElement(this.#reference(relatedNode)).render());
  }

  appendRelatedNodeListValueElement({value, relatedNodes = []}: AXValue): void {
    // A single node without a written value fits in the row itself. With a value, or with several
    // nodes, each node gets a child row.
    if (relatedNodes.length === 1 && !value) {
      this.appendRelatedNodeInline(relatedNodes[0]);
      return;
    }
    for (const relatedNode of relatedNodes) {
      this.appendRelatedNode(relatedNode);
    }
    // Three nodes leave the row open and four collapse it. An empty list counts as Infinity and so
    // collapses it too.
    this.#expandUpTo(MAX_EXPANDED_NODES, relatedNodes.length || Infinity);
  }

  #expandUpTo(limit: number, count: number): void {
    if (count <= limit) {
      this.expand();
    } else {
      this.collapse();
    }
  }

  /** Also shows ids without a node. */
  protected appendIDRefs({value, relatedNodes = []}: AXValue): void {
    // For "caption gone" this yields two ids. If the browser reports a node for caption alone,
    // that id becomes a linked child row and gone becomes a child row marked invalid.
    const ids = typeof value === 'string' ? value.trim().split(/\s+/).filter(Boolean) : [];
    if (value === '') {
      for (const relatedNode of relatedNodes) {
        this.appendRelatedNode(relatedNode, relatedNode.idref ?? '');
      }
    }
    for (const id of ids) {
      const relatedNode = relatedNodes.find(({idref}) => idref === id);
      if (relatedNode) {
        this.appendRelatedNode(relatedNode, id);
      } else if (ids.length === 1) {
        this.listItemElement.append(new AXRelatedNodeElement({idref: id}).render());
      } else {
        this.appendChild(new AXRelatedNodeSourceTreeElement({idref: id}));
      }
    }
    // Here an empty list of nodes expands the row, unlike above, because ids without a node may
    // have added child rows.
    this.#expandUpTo(MAX_EXPANDED_NODES, relatedNodes.length);
  }
}

export class AXNodePropertyTreePropertyElement extends AXNodePropertyTreeElement {
  readonly #property: {name: string; value: AXValue};
  override toggleOnClick = true;

  constructor(property: {name: string; value: AXValue}, axNode: AccessibilityNode) {
    super(axNode);
    this.#property = property;
    this.listItemElement.classList.add('property');
  }

  override onattach(): void {
    this.update();
  }

  update(): void {
    // A row can be attached more than once, so old child rows and old content go first; otherwise
    // they would appear twice.
    this.removeChildren();
    this.listItemElement.removeChildren();
    this.appendNameElement(this.#property.name);
    this.appendSeparator();
    this.appendValueElement(this.#property.value);
  }
}

/** A possible source of a value, such as an attribute, with the value it gives. */
export class AXValueSourceTreeElement extends AXNodePropertyTreeElement {
  readonly #source: AXValueSource;

  constructor(source: AXValueSource, axNode: AccessibilityNode) {
    super(axNode);
    this.#source = source;
  }

  override onattach(): void {
    this.update();
  }

  override appendRelatedNodeListValueElement(value: AXValue): void {
    // These two types carry ids written in an attribute, which may point to nothing. appendIDRefs
    // starts from the written ids, whereas the inherited method knows just the nodes that were
    // found.
    if (value.type === 'idref' || value.type === 'idrefList') {
      this.appendIDRefs(value);
    } else {
      super.appendRelatedNodeListValueElement(value);
    }
  }

  #appendSourceName({type, nativeSource, attribute}: AXValueSource): void {
    const isAttribute = ['attribute', 'placeholder', 'relatedElement'].includes(type);
    // Without a native source the attribute's own name, such as aria-label, is the best label and
    // is shown as code.
    if (isAttribute && !nativeSource) {
      this.appendRawName(attribute ?? '');
      return;
    }
    const entry = isAttribute ? AXNativeSourceTypes[nativeSource!] : AXSourceTypes[type];
    if (entry) {
      this.appendReadableName(entry.name(), entry.description());
    } else {
      // A source type missing from the tables still gets a row, labelled with its protocol name.
      console.warn(type, 'not in AXSourceTypes');
      this.appendRawName(nativeSource ?? type);
    }
  }

  update(): void {
    const source = this.#source;
    const {classList} = this.listItemElement;
    this.removeChildren();
    this.listItemElement.removeChildren();
    if (source.invalid) {
      this.listItemElement.append(AXNodePropertyTreeElement.createExclamationMark(i18nString(UIStrings.invalidSource)));
      // Invalid takes precedence here, though a superseded source with a value still gets its own
      // class at the end.
      classList.add('ax-value-source-invalid');
    } else if (source.superseded) {
      classList.add('ax-value-source-unused');
    }
    this.#appendSourceName(source);
    this.appendSeparator();

    // What the author wrote is shown first, be it an attribute or a native source such as a label
    // element.
    const written = source.attributeValue ?? source.nativeSourceValue;
    if (written) {
      this.appendValueElement(written);
      this.listItemElement.append('\u00A0');
    }
    // With an attribute value, the computed value would repeat it, so aria-label="Your mail"
    // appears once. A native source shows both, for instance the link to the label and then its
    // text.
    if (source.value && !source.attributeValue) {
      this.appendValueElement(source.value);
    }
    if (!written && !source.value) {
      const text = i18nString(UIStrings.notSpecified);
      // The type valueUndefined keeps this text free of quotes and monospace, so it cannot be
      // mistaken for a real value.
      this.listItemElement.append(AXNodePropertyTreeElement.createSimpleValueElement('valueUndefined', text));
      classList.add('ax-value-source-unused');
    }
    if (source.value && source.superseded) {
      classList.add('ax-value-source-superseded');
    }
  }
}

export interface NodeReference {
  deferredNode?: DeferredDOMNode;
  idref?: string;
}

export class AXRelatedNodeSourceTreeElement extends TreeElement {
  readonly #element: AXRelatedNodeElement;
  readonly #text?: string;

  constructor(reference: NodeReference, relatedNode?: AXRelatedNode) {
    super('');
    this.#element = new AXRelatedNodeElement(reference);
    this.#text = relatedNode?.text;
  }

  override onattach(): void {
    // Replaces the content instead of adding to it, so attaching the row again does not double the
    // link.
    this.listItemElement.replaceChildren(this.#element.render());
    if (this.#text) {
      this.listItemElement.append(AXNodePropertyTreeElement.createSimpleValueElement('computedString', this.#text));
    }
  }

  override onenter(): boolean {
    // The link itself takes no keyboard focus, so Enter on the row has to do its work. Returning
    // true reports the key as handled.
    this.#element.revealNode();
    return true;
  }
}

/** A link to a node, or an id without a node. */
export class AXRelatedNodeElement {
  readonly #reference: NodeReference;

  constructor(reference: NodeReference) {
    this.#reference = reference;
  }

  render(): HTMLElement {
    const {deferredNode, idref} = this.#reference;
    const element = document.createElement('span');
    if (deferredNode) {
      // The span is returned at once and receives its link later. If the node no longer resolves,
      // it stays empty.
      void deferredNode.resolvePromise().then(async node => {
        if (node) {
          element.append(await Linkifier.linkify(node, {preventKeyboardFocus: true}));
        }
      });
    } else if (idref) {
      element.classList.add('invalid');
      element.append(AXNodePropertyTreeElement.createExclamationMark(i18nString(UIStrings.noNodeWithThisId)), idref);
    }
    return element;
  }

  revealNode(): void {
    // Does nothing for an id without a node, or when the node can no longer be resolved.
    void this.#reference.deferredNode?.resolvePromise().then(node => node && reveal(node));
  }
}
