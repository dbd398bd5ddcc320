/*
 * Keeps the current DOM node from the context, together with the CSS model of its target, and
 * turns many kinds of events into two of its own. `CSSModelChanged` reports a new selection or
 * anything that may affect the styles; `ComputedStyleChanged` follows reports of the tracked
 * computed style. Both paths drop the cached request first, so a listener that calls
 * `fetchComputedStyle` in response gets a fresh one. Panes that need the reports ask for them with
 * `setTracking`.
 */
import {debounce} from '#core/common/async/Debouncer.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {CSSModel} from '#core/sdk/css/CSSModel.ts';
import type {CSSStyleSheetHeader} from '#core/sdk/css/CSSStyleSheetHeader.ts';
import type {StyleSheetEdit} from '#core/sdk/css/StyleSheetEdit.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {Context} from '#ui/legacy/actions/Context.ts';

const DEBOUNCE_MS = 100;

export interface ComputedStyle {
  node: DOMNode;
  computedStyle: Map<string, string>;
}

/** The style sheet that was added or removed, or the change to one; null for all other changes. */
export type CSSModelChange = CSSStyleSheetHeader | {styleSheetId: string; edit?: StyleSheetEdit} | null;

export interface ComputedStyleModelEvents {
  CSSModelChanged: CSSModelChange;
  ComputedStyleChanged: undefined;
}

/** Follows the selected node for the sidebars, and tells them when anything happens that may change its styles. */
export class ComputedStyleModel extends ObjectWrapper<ComputedStyleModelEvents> {
  readonly #trackers = new Set<object>();
  /**
   * Panes may switch tracking on and off in quick succession, and the delay lets only the final
   * state reach the target.
   */
  readonly #updateTrackingSoon = debounce(() => this.#updateTracking(), DEBOUNCE_MS);
  /**
   * Resizing a frame can bring a burst of events, which should lead to one update.
   */
  readonly #onFrameResized = debounce(() => this.#onCSSModelChanged(null), DEBOUNCE_MS);
  #node: DOMNode | null = null;
  #cssModel: CSSModel | null = null;
  #listeners: EventDescriptor[] = [];
  /**
   * The shared request, pending or finished. It belongs to the current node and styles, so each
   * change to either resets it to null.
   */
  #computedStyle: Promise<ComputedStyle | null> | null = null;
  /**
   * The node that the target was last told to track, which may lag behind the selected one by the
   * delay.
   */
  #trackedNode: DOMNode | null = null;

  constructor() {
    super();
    Context.instance().addFlavorChangeListener(DOMNode, this.#onNodeChanged, this);
    // The listener reports only later changes, so a node that is already selected is passed in by
    // hand.
    this.#onNodeChanged({data: Context.instance().flavor(DOMNode)});
  }

  dispose(): void {
    Context.instance().removeFlavorChangeListener(DOMNode, this.#onNodeChanged, this);
    removeEventListeners(this.#listeners);
  }

  node(): DOMNode | null {
    return this.#node;
  }

  /** Null while the target has no CSS domain. */
  cssModel(): CSSModel | null {
    return this.#cssModel?.isEnabled() ? this.#cssModel : null;
  }

  /** A selected text or comment is represented by its element. */
  elementNode(): DOMNode | null {
    return this.#node?.enclosingElementOrSelf() ?? null;
  }

  /** Callers share one request until the styles change. Null when another node was selected meanwhile. */
  async fetchComputedStyle(): Promise<ComputedStyle | null> {
    const node = this.elementNode();
    const cssModel = this.cssModel();
    if (!node?.id || !cssModel) {
      return null;
    }
    // The selection can change while the request runs, hence the second look at `elementNode`.
    // Moving from an element to its own text in the meantime doesn't void the result, because both
    // have the same element.
    this.#computedStyle ??= cssModel
      .getComputedStyle(node.id)
      .then(computedStyle => (computedStyle && node === this.elementNode() ? {node, computedStyle} : null));
    return await this.#computedStyle;
  }

  /** While any pane asks for it, the target reports each change of the node's computed style. */
  setTracking(pane: object, wanted: boolean): void {
    if (wanted) {
      this.#trackers.add(pane);
    } else {
      this.#trackers.delete(pane);
    }
    this.#updateTrackingSoon();
  }

  #updateTracking(): void {
    // Without any interested pane the wanted node is null, which ends the tracking.
    const node = this.#trackers.size ? this.elementNode() : null;
    const before = this.#trackedNode;
    if (node === before) {
      return;
    }
    this.#trackedNode = node;
    // A stop is sent only if the old node's model gets no new node, either because nothing is
    // tracked any more or because the new node belongs to another model. Within one model, the
    // call below names the new node instead.
    if (before && before.domModel() !== node?.domModel()) {
      void before.domModel().cssModel().trackComputedStyleUpdatesForNode(undefined);
    }
    void node?.domModel().cssModel().trackComputedStyleUpdatesForNode(node.id);
  }

  #onNodeChanged({data: node}: {data: DOMNode | null}): void {
    // Node and model are both replaced before the event goes out, so that its listeners don't see
    // the new node with the old model.
    this.#node = node;
    this.#attach(node?.domModel().cssModel() ?? null);
    this.#onCSSModelChanged(null);
    this.#updateTrackingSoon();
  }

  #attach(cssModel: CSSModel | null): void {
    // Selecting another node of the same target keeps the listeners as they are.
    if (this.#cssModel === cssModel) {
      return;
    }
    removeEventListeners(this.#listeners);
    this.#listeners = [];
    this.#cssModel = cssModel;
    // Without a resource tree model no listeners are added at all, although `cssModel` still
    // returns the model.
    const resourceTreeModel = cssModel?.target().model(ResourceTreeModel);
    if (!cssModel || !resourceTreeModel) {
      return;
    }
    this.#listeners = [
      ...(['StyleSheetAdded', 'StyleSheetRemoved', 'StyleSheetChanged'] as const).map(name =>
        cssModel.addEventListener(name, ({data}) => this.#onCSSModelChanged(data)),
      ),
      ...(['FontsUpdated', 'MediaQueryResultChanged', 'PseudoStateForced', 'ModelWasEnabled'] as const).map(name =>
        cssModel.addEventListener(name, () => this.#onCSSModelChanged(null)),
      ),
      cssModel.addEventListener('ComputedStyleUpdated', ({data}) => {
        this.#computedStyle = null;
        // A report without a node id is taken to concern the selected node. One about another node
        // clears the cache but isn't passed on.
        if (!data?.nodeId || data.nodeId === this.elementNode()?.id) {
          this.dispatchEventToListeners('ComputedStyleChanged');
        }
      }),
      // "DOMMutated" names only the last node of a task, which may hide a change to the selected one.
      cssModel.domModel().addEventListener('AttrModified', ({data}) => this.#onNodeMutated(data.node)),
      cssModel.domModel().addEventListener('AttrRemoved', ({data}) => this.#onNodeMutated(data.node)),
      cssModel.domModel().addEventListener('DOMMutated', ({data}) => this.#onNodeMutated(data)),
      resourceTreeModel.addEventListener('FrameResized', this.#onFrameResized),
    ];
  }

  #onNodeMutated(mutated: DOMNode): void {
    const node = this.#node;
    // Counts changes to the node itself, to nodes with the same parent, on whose position or
    // attributes its rules may depend, and to its ancestors, from which it inherits. For the
    // second item of a list, a change to the first item or to the list counts; one to a child of
    // the second doesn't.
    if (node && (mutated === node || mutated.parentNode === node.parentNode || mutated.isAncestor(node))) {
      this.#onCSSModelChanged(null);
    }
  }

  #onCSSModelChanged(change: CSSModelChange): void {
    this.#computedStyle = null;
    this.dispatchEventToListeners('CSSModelChanged', change);
  }
}
