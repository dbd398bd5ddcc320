/*
 * Builds a tree with up to two sections: the call stack that led to a request, and the chain of
 * requests around it. The work is done at the first showing, when the stack trace and the
 * initiator graph are read. Each section is added to one shared tree, which replaces the notice
 * about missing data if it has any content. The chain is built in two steps, first down through
 * the initiators to the request, then recursively through what it initiated.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {type InitiatorGraph, NetworkLog} from '#models/logs/NetworkLog.ts';
import {buildStackTracePreviewContents} from '#ui/legacy/components/utils/JSPresentationUtils.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import treeStyles from './requestInitiatorTree.css?inline';
import styles from './requestInitiatorView.css?inline';

const UIStrings = {
  noInitiator: 'No initiator data',
  requestCallStack: 'Request call stack',
  requestInitiatorChain: 'Request initiator chain',
} as const;
const str_ = i18n.registerUIStrings('panels/network/RequestInitiatorView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Shows what caused a request: its code and the chain of requests before and after it. */
export class RequestInitiatorView extends VBox {
  readonly #linkifier = new Linkifier();
  readonly #request: NetworkRequest;
  readonly #emptyWidget: EmptyWidget;
  /**
   * Guards the single build. Later showings keep the same tree, so requests that are initiated
   * after the first one don't appear in it.
   */
  #hasShown = false;

  constructor(request: NetworkRequest) {
    super();
    this.registerRequiredCSS(styles);
    this.element.classList.add('request-initiator-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('initiator').track({resize: true})}`);
    this.#request = request;
    this.#emptyWidget = new EmptyWidget(i18nString(UIStrings.noInitiator), '');
    this.#emptyWidget.show(this.element);
  }

  /** Returns null if the code is unknown. */
  static createStackTracePreview(
    request: NetworkRequest,
    linkifier: Linkifier,
    focusableLink?: boolean,
  ): ReturnType<typeof buildStackTracePreviewContents> | null {
    const stackTrace = request.initiator()?.stack;
    if (!stackTrace) {
      return null;
    }
    return buildStackTracePreviewContents(request.initiatorIdScope, linkifier, {stackTrace, tabStops: focusableLink});
  }

  override wasShown(): void {
    super.wasShown();
    if (this.#hasShown) {
      return;
    }
    this.#hasShown = true;
    const tree = this.createTree();
    const preview = RequestInitiatorView.createStackTracePreview(this.#request, this.#linkifier, true);
    if (preview) {
      this.buildStackTraceSection(preview.element, i18nString(UIStrings.requestCallStack), tree);
    }
    const graph = NetworkLog.instance().initiatorGraphForRequest(this.#request);
    // A graph with at most one entry on either side gets no chain section.
    if (graph.initiators.size > 1 || graph.initiated.size > 1) {
      this.buildRequestChainTree(graph, i18nString(UIStrings.requestInitiatorChain), tree);
    }
    const firstSection = tree.firstChild();
    // With neither a stack nor a chain, the tree is never attached and the notice stays visible.
    if (firstSection) {
      firstSection.select(true);
      this.element.append(tree.element);
      this.#emptyWidget.hideWidget();
    }
  }

  createTree(): TreeOutlineInShadow {
    const tree = new TreeOutlineInShadow();
    tree.registerRequiredCSS(treeStyles);
    tree.element.classList.add('request-initiator-view-tree');
    tree.contentElement.setAttribute('jslog', `${VisualLogging.tree('initiator-tree')}`);
    return tree;
  }

  #addSection(title: string, tree: TreeOutlineInShadow): TreeElement {
    const section = new TreeElement(title, true);
    section.listItemElement.classList.add('request-initiator-view-section-title');
    tree.appendChild(section);
    return section;
  }

  buildStackTraceSection(content: Element, title: string, tree: TreeOutlineInShadow): void {
    const section = this.#addSection(title, tree);
    const leaf = new TreeElement(content);
    // The leaf is just a container for the preview, so the row itself can't be selected.
    leaf.selectable = false;
    section.appendChild(leaf);
    section.expand();
  }

  /** Builds the tree from the first cause down to the requests that this one caused. */
  buildRequestChainTree({initiators, initiated}: InitiatorGraph, title: string, tree: TreeOutlineInShadow): void {
    const section = this.#addSection(title, tree);
    let element = section;
    // The first initiator ends up deepest. For the order C, B, A the tree becomes A > B > C, and C
    // is then marked as the viewed request and receives the initiated requests as children.
    for (const request of [...initiators].reverse()) {
      const child = new TreeElement(request.url());
      element.appendChild(child);
      element.expand();
      element = child;
    }
    element.select(true);
    element.listItemElement.classList.add('request-initiator-view-request');
    this.depthFirstSearchTreeBuilder(initiated, element, this.#request);
  }

  depthFirstSearchTreeBuilder(
    initiated: ReadonlyMap<NetworkRequest, NetworkRequest>,
    parentElement: TreeElement,
    parentRequest: NetworkRequest,
  ): void {
    // The whole map is scanned at each level for entries whose initiator is the parent. With A and
    // B initiated by the viewed request and C by A, the result is A with child C, then B.
    for (const [request, initiator] of initiated) {
      if (initiator === parentRequest) {
        const element = new TreeElement(request.url());
        parentElement.appendChild(element);
        parentElement.expand();
        // The viewed request is where the search began, so meeting it again would repeat the
        // search without end. It is added as a leaf instead. As the map gives each request a
        // single initiator, a loop reached from here has to pass through this request.
        if (request !== this.#request) {
          this.depthFirstSearchTreeBuilder(initiated, element, request);
        }
      }
    }
  }
}
