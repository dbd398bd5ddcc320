import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {removeElement} from '#core/platform/ArrayUtilities.ts';
import type {UrlString} from '#core/platform/RorEzuvuPath.ts';
import type {DOMApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {asInspectorScript} from '#core/sdk/debugger/inspectorScripts.ts';
import {DOMModel} from '#core/sdk/ids.ts';
import type {HighlightMode} from '#core/sdk/overlay/highlightConfig.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {type FunctionForObject, RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {DOMDocument} from './DOMDocument.ts';
import {DOMModelUndoStack, isAccepted} from './DOMModelUndoStack.ts';
import {DOMNodeShortcut} from './DOMNodeShortcut.ts';
import {NodeType} from './NodeType.ts';
import {nodeNameInCorrectCase, nodePath, simpleSelector} from './nodeTexts.ts';

export interface Attribute {
  name: string;
  value: string;
}

/** Called with the backend's error, or null, once it has answered an edit. */
export type EditCallback = (error: string | null) => void;
/** The same for edits that replace the node with a new one. */
export type NodeEditCallback = (error: string | null, node: DOMNode | null) => void;

const FRAME_OWNERS = ['EMBED', 'IFRAME', 'OBJECT', 'FENCEDFRAME'];
const NO_CHILD_LIST = 'DOMNode._children is expected to not be null.';

/** One node of the mirrored tree. Edits change the page; the mirror follows through the page's events. */
export class DOMNode {
  static readonly ShadowRootTypes = Object.freeze({UserAgent: 'user-agent', Open: 'open', Closed: 'closed'} as const);

  readonly #domModel: DOMModel;
  readonly #agent: DOMApi;
  /**
   * Use this only for facts that never change. Its subtrees are removed, so that it doesn't keep deleted nodes alive.
   */
  #facts!: Protocol.DOM.Node;
  #isInShadowTree = false;
  #isScrollable = false;
  #attributes: Attribute[] = [];
  #importedDocument: DOMNode | null = null;
  readonly #pseudoElements = new Map<Protocol.DOM.PseudoType, DOMNode[]>();
  #distributedNodes: DOMNodeShortcut[] = [];
  #markers?: Map<string, unknown>;
  /** The number of markers on this node and all below it. */
  #subtreeMarkerCount = 0;
  #creationStackTrace?: Promise<Protocol.Runtime.StackTrace | null>;

  id: Protocol.DOM.NodeId = 0;
  ownerDocument: DOMDocument | null = null;
  parentNode: DOMNode | null = null;
  /** The index among the parent's children. Shadow roots, pseudo-elements and documents have none. */
  index: number | undefined;
  previousSibling: DOMNode | null = null;
  nextSibling: DOMNode | null = null;
  firstChild: DOMNode | null = null;
  lastChild: DOMNode | null = null;
  assignedSlot: DOMNodeShortcut | null = null;
  nodeValueInternal = '';
  childNodeCountInternal = 0;
  childrenInternal: DOMNode[] | null = null;
  readonly shadowRootsInternal: DOMNode[] = [];
  templateContentInternal: DOMNode | null = null;
  contentDocumentInternal: DOMDocument | null = null;
  childDocumentPromiseForTesting?: Promise<DOMDocument | null>;
  // Only document types have these.
  publicId?: string;
  systemId?: string;
  internalSubset?: string;
  // Only attribute nodes have these.
  name?: string;
  value?: string;

  constructor(domModel: DOMModel) {
    this.#domModel = domModel;
    this.#agent = domModel.getAgent();
  }

  static create(model: DOMModel, document: DOMDocument | null, inShadow: boolean, payload: Protocol.DOM.Node): DOMNode {
    const node = new DOMNode(model);
    node.init(document, inShadow, payload);
    return node;
  }

  init(ownerDocument: DOMDocument | null, isInShadowTree: boolean, payload: Protocol.DOM.Node): void {
    const {attributes, children, shadowRoots, templateContent, contentDocument, pseudoElements, ...facts} = payload;
    this.#facts = facts;
    this.ownerDocument = ownerDocument;
    this.#isInShadowTree = isInShadowTree;
    this.id = facts.nodeId;
    this.#domModel.registerNode(this);
    this.nodeValueInternal = facts.nodeValue;
    this.#isScrollable = Boolean(facts.isScrollable);
    this.childNodeCountInternal = facts.childNodeCount ?? 0;
    this.setAttributesPayload(attributes ?? []);

    for (const root of shadowRoots ?? []) {
      this.shadowRootsInternal.push(this.#createBelow(root, true));
    }
    if (templateContent) {
      this.templateContentInternal = this.#createBelow(templateContent, true);
      this.childrenInternal = [];
    }
    if (contentDocument) {
      this.contentDocumentInternal = this.#domModel.createDocument(contentDocument);
      this.contentDocumentInternal.parentNode = this;
      this.childrenInternal = [];
    } else if (facts.frameId && FRAME_OWNERS.includes(facts.nodeName)) {
      this.childDocumentPromiseForTesting = this.requestChildDocument(facts.frameId, this.#domModel.target());
      this.childrenInternal = [];
    }
    if (facts.importedDocument) {
      this.#importedDocument = this.#createBelow(facts.importedDocument, true);
      this.childrenInternal = [];
    }
    this.setDistributedNodePayloads(facts.distributedNodes ?? []);
    if (facts.assignedSlot) {
      this.setAssignedSlot(facts.assignedSlot);
    }
    if (children) {
      this.setChildrenPayload(children);
    }
    this.setPseudoElements(pseudoElements);

    if (facts.nodeType === NodeType.DOCUMENT_TYPE_NODE) {
      this.publicId = facts.publicId;
      this.systemId = facts.systemId;
      this.internalSubset = facts.internalSubset;
    } else if (facts.nodeType === NodeType.ATTRIBUTE_NODE) {
      this.name = facts.name;
      this.value = facts.value;
    }
  }

  #createBelow(payload: Protocol.DOM.Node, isInShadowTree = this.#isInShadowTree): DOMNode {
    const node = DOMNode.create(this.#domModel, this.ownerDocument, isInShadowTree, payload);
    node.parentNode = this;
    return node;
  }

  /** Waits until another target runs this node's frame, then attaches that target's document below this node. */
  async requestChildDocument(frameId: string, notInTarget: Target): Promise<DOMDocument | null> {
    const frame = await FrameManager.instance().getOrWaitForFrame(frameId, notInTarget);
    const childModel = frame.resourceTreeModel().target().model(DOMModel);
    const document = (await childModel?.requestDocument()) ?? null;
    // The document may be older than this node, which is created again whenever its own document is reloaded.
    if (document && this.isRegistered()) {
      childModel?.attachToFrameOwner(this);
    }
    return document;
  }

  domModel(): DOMModel {
    return this.#domModel;
  }

  /** False once the node has been removed or its document replaced. */
  isRegistered(): boolean {
    return this.#domModel.nodeForId(this.id) === this;
  }

  backendNodeId(): Protocol.DOM.BackendNodeId {
    return this.#facts.backendNodeId;
  }

  nodeType(): number {
    return this.#facts.nodeType;
  }

  nodeName(): string {
    return this.#facts.nodeName;
  }

  localName(): string {
    return this.#facts.localName;
  }

  /** The name as in markup. */
  nodeNameInCorrectCase(): string {
    return nodeNameInCorrectCase(this.#facts);
  }

  nodeValue(): string {
    return this.nodeValueInternal;
  }

  setNodeValueInternal(nodeValue: string): void {
    this.nodeValueInternal = nodeValue;
  }

  isSVGNode(): boolean {
    return Boolean(this.#facts.isSVG);
  }

  isXMLNode(): boolean {
    const document: DOMNode = this.ownerDocument ?? this;
    return Boolean(document.#facts.xmlVersion);
  }

  isMediaNode(): boolean {
    return ['AUDIO', 'VIDEO'].includes(this.nodeName());
  }

  isScrollable(): boolean {
    return this.#isScrollable;
  }

  setIsScrollable(isScrollable: boolean): void {
    this.#isScrollable = isScrollable;
  }

  path(): string {
    return nodePath(this);
  }

  simpleSelector(): string {
    return simpleSelector(this);
  }

  /** Resolves the URL against the base URL of the node's document; null if there is none. */
  resolveURL(url: string): UrlString | null {
    const baseURL = this.ownerDocument?.baseURL;
    return url && baseURL ? ParsedURL.completeURL(baseURL, url) : null;
  }

  // Attributes.

  attributes(): Attribute[] {
    return this.#attributes;
  }

  hasAttributes(): boolean {
    return this.#attributes.length > 0;
  }

  getAttribute(name: string): string | undefined {
    return this.#attributes.find(attribute => attribute.name === name)?.value;
  }

  classNames(): string[] {
    return this.getAttribute('class')?.match(/[^\t\n\f\r ]+/g) ?? [];
  }

  /** Takes alternating names and values. Returns whether anything changed. */
  setAttributesPayload(payload: string[]): boolean {
    const attributes: Attribute[] = [];
    for (let i = 0; i < payload.length; i += 2) {
      attributes.push({name: payload[i], value: payload[i + 1]});
    }
    const changed =
      attributes.length !== this.#attributes.length ||
      attributes.some(({name, value}) => this.getAttribute(name) !== value);
    this.#attributes = attributes;
    return changed;
  }

  setAttributeInternal(name: string, value: string): void {
    const attribute = this.#attributes.find(attribute => attribute.name === name);
    if (attribute) {
      attribute.value = value;
    } else {
      this.#attributes.push({name, value});
    }
  }

  removeAttributeInternal(name: string): void {
    this.#attributes = this.#attributes.filter(attribute => attribute.name !== name);
  }

  // Children.

  /** A copy; null if the children haven't been received yet. */
  children(): DOMNode[] | null {
    return this.childrenInternal?.slice() ?? null;
  }

  childNodeCount(): number {
    return this.childNodeCountInternal;
  }

  setChildNodeCount(count: number): void {
    this.childNodeCountInternal = count;
  }

  setChildren(children: DOMNode[]): void {
    this.childrenInternal = children;
  }

  setChildrenPayload(payloads: Protocol.DOM.Node[]): void {
    this.childrenInternal = payloads.map(payload => this.#createBelow(payload));
    this.renumber();
  }

  /** Inserts the child after the previous node, or first if there is none. */
  insertChild(previous: DOMNode | null, payload: Protocol.DOM.Node): DOMNode {
    const node = this.#createBelow(payload);
    this.childrenInternal ??= [];
    const index = previous?.parentNode === this && previous.index !== undefined ? previous.index + 1 : 0;
    this.childrenInternal.splice(index, 0, node);
    this.renumber(index);
    return node;
  }

  /** Removes a child, a shadow root or a pseudo-element. */
  removeChild(node: DOMNode): void {
    const pseudoType = node.pseudoType();
    if (pseudoType) {
      const siblings = this.#pseudoElements.get(pseudoType) ?? [];
      removeElement(siblings, node);
      if (!siblings.length) {
        this.#pseudoElements.delete(pseudoType);
      }
    } else if (!removeElement(this.shadowRootsInternal, node)) {
      if (!this.childrenInternal) {
        throw new Error(NO_CHILD_LIST);
      }
      const {index = -1} = node;
      if (this.childrenInternal[index] !== node) {
        throw new Error('DOMNode._children is expected to contain the node to be removed.');
      }
      this.childrenInternal.splice(index, 1);
      this.renumber(index);
    }
    node.parentNode = null;
    if (node.#subtreeMarkerCount) {
      this.#markersChanged(-node.#subtreeMarkerCount);
    }
  }

  /** Updates the index and sibling links of the children from `from` on. */
  renumber(from = 0): void {
    const children = this.childrenInternal;
    if (!children) {
      throw new Error(NO_CHILD_LIST);
    }
    this.childNodeCountInternal = children.length;
    this.firstChild = children[0] ?? null;
    this.lastChild = children.at(-1) ?? null;
    for (let index = Math.max(from - 1, 0); index < children.length; index++) {
      const child = children[index];
      child.index = index;
      child.previousSibling = index ? children[index - 1] : null;
      child.nextSibling = children[index + 1] ?? null;
      child.parentNode = this;
    }
  }

  /** Asks the page only if the children haven't been received yet. */
  async getChildNodesPromise(): Promise<DOMNode[] | null> {
    return this.children() ?? this.getSubtree(1, false);
  }

  /** Loads descendants down to a depth (-1 for all). With `pierce`, includes those in shadow trees and frames. */
  async getSubtree(depth: number, pierce: boolean): Promise<DOMNode[] | null> {
    const response = await this.#agent.invoke_requestChildNodes({nodeId: this.id, depth, pierce});
    return response.getError() ? null : this.children();
  }

  /**
   * All nodes whose parent is this one: shadow roots, pseudo-elements, children, and the content of a template or
   * frame.
   */
  nodesBelow(): DOMNode[] {
    const contents = [this.templateContentInternal, this.contentDocumentInternal, this.#importedDocument];
    return [
      ...this.shadowRootsInternal,
      ...[...this.#pseudoElements.values()].flat(),
      ...(this.childrenInternal ?? []),
      ...contents.filter(node => node !== null),
    ];
  }

  /** Whether the node is below this one, even across shadow roots and frames. */
  isAncestor(node: DOMNode | null): boolean {
    for (let parent = node?.parentNode; parent; parent = parent.parentNode) {
      if (parent === this) {
        return true;
      }
    }
    return false;
  }

  /** The node itself if it is an element, or the element that contains this text; null for other nodes. */
  enclosingElementOrSelf(): DOMNode | null {
    const node = this.nodeType() === NodeType.TEXT_NODE ? this.parentNode : this;
    return node?.nodeType() === NodeType.ELEMENT_NODE ? node : null;
  }

  // Frames and templates.

  templateContent(): DOMNode | null {
    return this.templateContentInternal;
  }

  importedDocument(): DOMNode | null {
    return this.#importedDocument;
  }

  contentDocument(): DOMDocument | null {
    return this.contentDocumentInternal;
  }

  setContentDocument(document: DOMDocument | null): void {
    this.contentDocumentInternal = document;
  }

  /** The frame in this element. For a root element, the frame that contains it. */
  frameOwnerFrameId(): Protocol.Page.FrameId | null {
    return this.#facts.frameId ?? null;
  }

  /** The frame whose document contains this node. */
  frameId(): Protocol.Page.FrameId | null {
    const root = this.ownerDocument?.childrenInternal?.find(child => child.frameOwnerFrameId());
    return (root ?? this.ownerDocument?.parentNode)?.frameOwnerFrameId() ?? null;
  }

  isAdFrameNode(): boolean {
    const frameId = this.nodeName() === 'IFRAME' && this.frameOwnerFrameId();
    const frame = frameId ? FrameManager.instance().getFrame(frameId) : null;
    return frame !== null && frame.adFrameType() !== 'none';
  }

  // Shadow trees.

  shadowRoots(): DOMNode[] {
    return this.shadowRootsInternal.slice();
  }

  shadowRootType(): Protocol.DOM.ShadowRootType | null {
    return this.#facts.shadowRootType ?? null;
  }

  isShadowRoot(): boolean {
    return Boolean(this.#facts.shadowRootType);
  }

  isInShadowTree(): boolean {
    return this.#isInShadowTree;
  }

  /** The nearest shadow root, starting with the node itself. */
  ancestorShadowRoot(): DOMNode | null {
    let node: DOMNode | null = this.#isInShadowTree ? this : null;
    while (node && !node.isShadowRoot()) {
      node = node.parentNode;
    }
    return node;
  }

  ancestorShadowHost(): DOMNode | null {
    return this.ancestorShadowRoot()?.parentNode ?? null;
  }

  ancestorUserAgentShadowRoot(): DOMNode | null {
    const root = this.ancestorShadowRoot();
    return root?.shadowRootType() === 'user-agent' ? root : null;
  }

  isInsertionPoint(): boolean {
    return !this.isXMLNode() && ['SLOT', 'CONTENT', 'SHADOW'].includes(this.nodeName());
  }

  distributedNodes(): DOMNodeShortcut[] {
    return this.#distributedNodes;
  }

  setDistributedNodePayloads(payloads: Protocol.DOM.BackendNode[]): void {
    this.#distributedNodes = payloads.map(payload => this.#shortcut(payload));
  }

  hasAssignedSlot(): boolean {
    return this.assignedSlot !== null;
  }

  setAssignedSlot(payload: Protocol.DOM.BackendNode): void {
    this.assignedSlot = this.#shortcut(payload);
  }

  #shortcut({backendNodeId, nodeType, nodeName}: Protocol.DOM.BackendNode): DOMNodeShortcut {
    return new DOMNodeShortcut(this.#domModel.target(), backendNodeId, nodeType, nodeName);
  }

  // Pseudo elements.

  pseudoType(): Protocol.DOM.PseudoType | undefined {
    return this.#facts.pseudoType;
  }

  pseudoIdentifier(): string | undefined {
    return this.#facts.pseudoIdentifier;
  }

  isViewTransitionPseudoNode(): boolean {
    return Boolean(this.pseudoType()?.startsWith('view-transition'));
  }

  pseudoElements(): Map<Protocol.DOM.PseudoType, DOMNode[]> {
    return this.#pseudoElements;
  }

  hasPseudoElements(): boolean {
    return this.#pseudoElements.size > 0;
  }

  setPseudoElements(payloads: Protocol.DOM.Node[] | undefined): void {
    for (const payload of payloads ?? []) {
      if (payload.pseudoType) {
        this.addPseudoElement(payload.pseudoType, payload);
      }
    }
  }

  addPseudoElement(type: Protocol.DOM.PseudoType, payload: Protocol.DOM.Node): DOMNode {
    const node = this.#createBelow(payload);
    this.#pseudoElements.set(type, [...this.#pseudoElementsOf(type), node]);
    return node;
  }

  #pseudoElementsOf(...types: Protocol.DOM.PseudoType[]): DOMNode[] {
    return types.flatMap(type => this.#pseudoElements.get(type) ?? []);
  }

  beforePseudoElement(): DOMNode | undefined {
    return this.#pseudoElementsOf('before').at(-1);
  }

  afterPseudoElement(): DOMNode | undefined {
    return this.#pseudoElementsOf('after').at(-1);
  }

  markerPseudoElement(): DOMNode | undefined {
    return this.#pseudoElementsOf('marker').at(-1);
  }

  backdropPseudoElement(): DOMNode | undefined {
    return this.#pseudoElementsOf('backdrop').at(-1);
  }

  checkmarkPseudoElement(): DOMNode | undefined {
    return this.#pseudoElementsOf('checkmark').at(-1);
  }

  pickerIconPseudoElement(): DOMNode | undefined {
    return this.#pseudoElementsOf('picker-icon').at(-1);
  }

  viewTransitionPseudoElements(): DOMNode[] {
    return [...this.#pseudoElements.values()].flat().filter(node => node.isViewTransitionPseudoNode());
  }

  carouselPseudoElements(): DOMNode[] {
    return this.#pseudoElementsOf('scroll-button', 'column', 'scroll-marker', 'scroll-marker-group');
  }

  // Markers: named values that views attach to a node, such as a breakpoint or a forced state.

  marker<T = unknown>(name: string): T | null {
    return (this.#markers?.get(name) as T | undefined) ?? null;
  }

  /** Null removes the marker. */
  setMarker(name: string, value: unknown): void {
    if (value === null || value === undefined) {
      if (this.#markers?.delete(name)) {
        this.#markersChanged(-1);
      }
      return;
    }
    this.#markers ??= new Map();
    const isNew = !this.#markers.has(name);
    this.#markers.set(name, value);
    this.#markersChanged(isNew ? 1 : 0);
  }

  #markersChanged(countChange: number): void {
    const chain: DOMNode[] = [];
    for (let node: DOMNode | null = this; node; node = node.parentNode) {
      node.#subtreeMarkerCount += countChange;
      chain.push(node);
    }
    for (const node of chain) {
      this.#domModel.dispatchEventToListeners('MarkersChanged', node);
    }
  }

  /** Visits the markers of this node and of all nodes below it. */
  traverseMarkers(visitor: (node: DOMNode, name: string) => void): void {
    if (!this.#subtreeMarkerCount) {
      return;
    }
    for (const name of this.#markers?.keys() ?? []) {
      visitor(this, name);
    }
    for (const node of this.nodesBelow()) {
      node.traverseMarkers(visitor);
    }
  }

  // Edits. Each completes with the backend's error or null. Edits that the backend accepts can be undone.

  async #edit(
    send: () => Promise<Protocol.ProtocolResponseWithError & {nodeId?: Protocol.DOM.NodeId}>,
    callback?: NodeEditCallback,
    majorChange = true,
  ): Promise<string | null> {
    const response = await DOMModelUndoStack.instance().edit(this.#domModel, !majorChange, send, isAccepted);
    const error = response.getError() ?? null;
    callback?.(error, this.#domModel.nodeForId(response.nodeId));
    return error;
  }

  setNodeName(name: string, callback?: NodeEditCallback): Promise<string | null> {
    return this.#edit(() => this.#agent.invoke_setNodeName({nodeId: this.id, name}), callback);
  }

  setNodeValue(value: string, callback?: EditCallback): Promise<string | null> {
    return this.#edit(() => this.#agent.invoke_setNodeValue({nodeId: this.id, value}), callback);
  }

  /** Replaces the named attribute with the attributes in the text, which may be any number. */
  setAttribute(name: string, text: string, callback?: EditCallback): Promise<string | null> {
    return this.#edit(() => this.#agent.invoke_setAttributesAsText({nodeId: this.id, text, name}), callback);
  }

  setAttributeValue(name: string, value: string, callback?: EditCallback): void {
    void this.setAttributeValuePromise(name, value).then(callback);
  }

  /** A minor change is a preview, which the next major one includes. */
  setAttributeValuePromise(name: string, value: string, majorChange = true): Promise<string | null> {
    const send = () => this.#agent.invoke_setAttributeValue({nodeId: this.id, name, value});
    return this.#edit(send, undefined, majorChange);
  }

  removeAttribute(name: string): Promise<string | null> {
    return this.#edit(() => this.#agent.invoke_removeAttribute({nodeId: this.id, name}));
  }

  setOuterHTML(outerHTML: string, callback?: EditCallback): Promise<string | null> {
    return this.#edit(() => this.#agent.invoke_setOuterHTML({nodeId: this.id, outerHTML}), callback);
  }

  removeNode(callback?: EditCallback): Promise<string | null> {
    return this.#edit(() => this.#agent.invoke_removeNode({nodeId: this.id}), callback);
  }

  /** Inserts the copy before the anchor, or last if there is none. */
  copyTo(parent: DOMNode, anchor: DOMNode | null, callback?: NodeEditCallback): Promise<string | null> {
    const request = {nodeId: this.id, targetNodeId: parent.id, insertBeforeNodeId: anchor?.id};
    return this.#edit(() => this.#agent.invoke_copyTo(request), callback);
  }

  /** Inserts the node before the anchor, or last if there is none. */
  moveTo(parent: DOMNode, anchor: DOMNode | null, callback?: NodeEditCallback): Promise<string | null> {
    const request = {nodeId: this.id, targetNodeId: parent.id, insertBeforeNodeId: anchor?.id};
    return this.#edit(() => this.#agent.invoke_moveTo(request), callback);
  }

  // Operations on the node in the page.

  async getOuterHTML(): Promise<string | null> {
    return (await this.#agent.invoke_getOuterHTML({nodeId: this.id})).outerHTML ?? null;
  }

  async boxModel(): Promise<Protocol.DOM.BoxModel | null> {
    return (await this.#agent.invoke_getBoxModel({nodeId: this.id})).model ?? null;
  }

  /** Available only for nodes that a script created while creation stacks were captured. */
  creationStackTrace(): Promise<Protocol.Runtime.StackTrace | null> {
    this.#creationStackTrace ??= this.#agent
      .invoke_getNodeStackTraces({nodeId: this.id})
      .then(({creation}) => creation ?? null);
    return this.#creationStackTrace;
  }

  /** Without a specifier, finds the implicit anchor. */
  async getAnchorBySpecifier(anchorSpecifier?: string): Promise<DOMNode | null> {
    const {nodeId} = await this.#agent.invoke_getAnchorElement({nodeId: this.id, anchorSpecifier});
    return this.#domModel.nodeForId(nodeId);
  }

  /** Scripts can't access pseudo-elements and built-in shadow trees, so they get the host instead. */
  nodeForScripts(): DOMNode {
    let node: DOMNode = this;
    while (node.parentNode && (node.pseudoType() || node.ancestorUserAgentShadowRoot())) {
      node = node.parentNode;
    }
    return node;
  }

  /** Makes the node available as `$0` in the Console. */
  async setAsInspectedNode(): Promise<void> {
    await this.#agent.invoke_setInspectedNode({nodeId: this.nodeForScripts().id});
  }

  async resolveToObject(objectGroup?: string, executionContextId?: number): Promise<RemoteObject | null> {
    const {object} = await this.#agent.invoke_resolveNode({nodeId: this.id, objectGroup, executionContextId});
    return object ? this.#domModel.runtimeModel().createRemoteObject(object) : null;
  }

  /** Runs the function in the page with the node as `this`. Returns null if it couldn't run or threw. */
  async callFunction<Result>(run: FunctionForObject<Result>, args: unknown[] = []): Promise<{value: Result} | null> {
    const object = await this.resolveToObject();
    if (!object) {
      return null;
    }
    const runtime = this.#domModel.target().runtimeAgent();
    const response = await runtime.invoke_callFunctionOn({
      objectId: object.objectId,
      functionDeclaration: asInspectorScript(run.toString()),
      arguments: args.map(RemoteObject.toCallArgument),
      returnByValue: true,
      silent: true,
    });
    object.release();
    return response.getError() || response.exceptionDetails ? null : {value: response.result.value as Result};
  }

  highlight(mode?: HighlightMode): void {
    this.#domModel.overlayModel().highlightInOverlay({node: this}, mode);
  }

  highlightForTwoSeconds(): void {
    this.#domModel.overlayModel().highlightInOverlayForTwoSeconds({node: this});
  }

  async scrollIntoView(): Promise<void> {
    const element = this.enclosingElementOrSelf();
    await element?.callFunction(function (this: Element) {
      this.scrollIntoView({block: 'center', inline: 'nearest'});
    });
    element?.highlightForTwoSeconds();
  }

  async focus(): Promise<void> {
    const element = this.enclosingElementOrSelf();
    const result = await element?.callFunction(function (this: HTMLElement) {
      this.focus();
    });
    if (result) {
      element?.highlightForTwoSeconds();
      await this.#domModel.target().pageAgent().invoke_bringToFront();
    }
  }
}
