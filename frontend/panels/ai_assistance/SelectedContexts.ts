/*
 * Tracks what is selected in the panels and keeps a ready chat context for each conversation type.
 * `start` reads the present selections and subscribes to changes; each change goes through
 * `#select`, which stores a new context and reports whether anything differs, and only then is the
 * owner called back. Attribute changes on the selected element take a second path that refreshes
 * its context without counting as a new selection. `stop` has to undo exactly what `start`
 * subscribed.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import {ConversationType} from '#models/ai_assistance/AgentResponse.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {ActiveInsight} from '#panels/timeline/forward/ActiveInsight.ts';
import {AICallTree} from '#panels/timeline/forward/AICallTree.ts';
import {Context, type ContextType} from '#ui/legacy/actions/Context.ts';
import {CallTreeContext} from './contexts/CallTreeContext.ts';
import {FileContext} from './contexts/FileContext.ts';
import {InsightContext} from './contexts/InsightContext.ts';
import {NodeContext} from './contexts/NodeContext.ts';
import {RequestContext} from './contexts/RequestContext.ts';

/**
 * `never` as the parameter type lets factories for different item classes share this interface;
 * `#select` casts the item in return, relying on the flavor to deliver the right class.
 */
interface Selection {
  flavor: ContextType;
  /** Null if there can't be a chat about the item. */
  createContext: (item: never) => AgentContext<unknown> | null;
  /** Keeps the last item when nothing is selected. */
  stays?: boolean;
}

const SELECTIONS: Record<ConversationType, Selection> = {
  [ConversationType.STYLING]: {
    flavor: DOMNode,
    // Text, comment and document nodes can be selected as well, but get no context, so picking one
    // clears the previous element.
    createContext: (node: DOMNode) => (node.nodeType() === Node.ELEMENT_NODE ? new NodeContext(node) : null),
  },
  [ConversationType.NETWORK]: {
    flavor: NetworkRequest,
    createContext: (request: NetworkRequest) => new RequestContext(request),
  },
  [ConversationType.FILE]: {
    flavor: UISourceCode,
    // Because of `stays`, closing the last file leaves the chat on that file.
    createContext: (file: UISourceCode) => new FileContext(file),
    stays: true,
  },
  [ConversationType.PERFORMANCE]: {
    flavor: AICallTree,
    createContext: (tree: AICallTree) => new CallTreeContext(tree),
  },
  [ConversationType.PERFORMANCE_INSIGHT]: {
    flavor: ActiveInsight,
    createContext: (insight: ActiveInsight) => new InsightContext(insight),
  },
};

/** The current selection for each type of chat. */
export class SelectedContexts {
  /**
   * A missing entry means not read yet, null means nothing to chat about. `get` returns null for
   * both.
   */
  readonly #contexts = new Map<ConversationType, AgentContext<unknown> | null>();
  /**
   * Keyed by flavor so that `stop` can pass the same function objects. This needs a different
   * flavor for each type: with a shared one, the second listener would overwrite the first, which
   * could then not be removed.
   */
  readonly #listeners = new Map<ContextType, (event: EventTargetEvent<unknown>) => void>();
  readonly #onSelected: () => void;
  readonly #onLookChanged: () => void;

  /** `onLookChanged` is called when the label of a selected element changes. */
  constructor(onSelected: () => void, onLookChanged: () => void) {
    this.#onSelected = onSelected;
    this.#onLookChanged = onLookChanged;
  }

  get(type?: ConversationType): AgentContext<unknown> | null {
    return (type && this.#contexts.get(type)) ?? null;
  }

  /** Reads what is selected now and follows it until `stop`. */
  start(): void {
    const context = Context.instance();
    for (const [type, {flavor}] of Object.entries(SELECTIONS) as Array<[ConversationType, Selection]>) {
      // The result is ignored: the starting selection is not a change, so `onSelected` is not
      // called for it.
      this.#select(type, context.flavor(flavor));
      const listener = ({data}: EventTargetEvent<unknown>): void => {
        if (this.#select(type, data)) {
          this.#onSelected();
        }
      };
      this.#listeners.set(flavor, listener);
      context.addFlavorChangeListener(flavor, listener);
    }
    for (const event of ['AttrModified', 'AttrRemoved'] as const) {
      // The handler is a method and not bound, so `this` is passed along. `stop` must repeat the
      // same arguments to remove it.
      TargetManager.instance().addModelListener(DOMModel, event, this.#attributeChanged, this);
    }
  }

  /**
   * Contexts are kept, so `get` still answers with the last selection afterwards.
   */
  stop(): void {
    for (const [flavor, listener] of this.#listeners) {
      Context.instance().removeFlavorChangeListener(flavor, listener);
    }
    this.#listeners.clear();
    for (const event of ['AttrModified', 'AttrRemoved'] as const) {
      TargetManager.instance().removeModelListener(DOMModel, event, this.#attributeChanged, this);
    }
  }

  /** Returns whether the selection has changed. */
  #select(type: ConversationType, item: unknown): boolean {
    const {createContext, stays} = SELECTIONS[type];
    // With request R stored, R again is no change, while null clears the entry and returns true.
    // With file F stored, null returns false and F remains.
    if ((this.#contexts.get(type)?.getItem() ?? null) === item || (!item && stays)) {
      return false;
    }
    this.#contexts.set(type, item ? createContext(item as never) : null);
    return true;
  }

  #attributeChanged({data: {node, name}}: EventTargetEvent<{node: DOMNode; name: string}>): void {
    if ((name === 'class' || name === 'id') && this.get(ConversationType.STYLING)?.getItem() === node) {
      // A new object for the same node. `#select` would report no change here, since it compares
      // items, so the context is replaced directly.
      this.#contexts.set(ConversationType.STYLING, new NodeContext(node));
      this.#onLookChanged();
    }
  }
}
