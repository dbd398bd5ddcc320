/*
 * Keeps a sorted list of the execution contexts in scope, offers it as a drop-down in the toolbar
 * and ties the selection to the `ExecutionContext` flavor of `Context`. Runtime events feed the
 * list. A choice in the drop-down goes through `itemSelected` to the flavor, and a flavor set
 * elsewhere comes back through `executionContextChangedExternally`, where a comparison ends the
 * circle. Titles, subtitles and depths are not stored but computed from the frames and targets, so
 * entries must be redrawn when those change.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {extensionOf} from '#core/common/resources/extensionAddress.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {ListModel} from '#ui/legacy/lists/ListModel.ts';
import {SoftDropDown, type SoftDropDownDelegate} from '#ui/legacy/menus/SoftDropDown.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import styles from './consoleContextSelector.css?inline';

const UIStrings = {
  javascriptContextNotSelected: 'JavaScript context: Not selected',
  /** @example {top} PH1 */
  javascriptContextS: 'JavaScript context: {PH1}',
  extension: 'Extension',
  iframe: 'IFrame',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ConsoleContextSelector', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const ROW_HEIGHT = 36;
const MAX_TITLE_LENGTH = 100;
const INDENTATION = 8;
const INDENTATION_PER_LEVEL = 15;

/** Shows and chooses the execution context in which the prompt and the live expressions are evaluated. */
export class ConsoleContextSelector implements SDKModelObserver<RuntimeModel>, SoftDropDownDelegate<ExecutionContext> {
  /**
   * Shared with the drop-down. It has to stay in the order of the runtime model's comparator,
   * because `#add` inserts by it.
   */
  readonly items = new ListModel<ExecutionContext>();
  readonly dropDown: SoftDropDown<ExecutionContext>;
  readonly toolbarItemInternal: ToolbarItem;

  constructor() {
    this.dropDown = new SoftDropDown(this.items, this, 'javascript-context');
    this.dropDown.setRowHeight(ROW_HEIGHT);
    this.toolbarItemInternal = new ToolbarItem(this.dropDown.element);
    // The list starts empty, and the listener below reacts only to changes, so the initial state
    // is set by hand.
    this.toolbarItemInternal.setEnabled(false);
    this.toolbarItemInternal.setTitle(i18nString(UIStrings.javascriptContextNotSelected));
    this.items.addEventListener('ItemsReplaced', () => this.toolbarItemInternal.setEnabled(this.items.length > 0));

    // Limits the listeners and the observer to targets in scope, so that the list holds what is
    // inspected now.
    const scoped = {scoped: true};
    const targetManager = TargetManager.instance();
    targetManager.addModelListener(
      RuntimeModel,
      'ExecutionContextCreated',
      this.onExecutionContextCreated,
      this,
      scoped,
    );
    targetManager.addModelListener(
      RuntimeModel,
      'ExecutionContextChanged',
      this.onExecutionContextChanged,
      this,
      scoped,
    );
    targetManager.addModelListener(
      RuntimeModel,
      'ExecutionContextDestroyed',
      this.onExecutionContextDestroyed,
      this,
      scoped,
    );
    targetManager.addModelListener(ResourceTreeModel, 'FrameNavigated', this.frameNavigated, this, scoped);
    // Registered without the scope. The handler redraws listed contexts only, so an event from
    // elsewhere finds nothing to do.
    targetManager.addModelListener(DebuggerModel, 'CallFrameSelected', this.callFrameSelectedInModel, this);
    const context = Context.instance();
    context.addFlavorChangeListener(ExecutionContext, this.executionContextChangedExternally, this);
    context.addFlavorChangeListener(CallFrame, this.callFrameSelectedInUI, this);
    // Comes last because models that already exist are reported through `modelAdded`, which may
    // select an item and so needs the drop-down and the toolbar item.
    targetManager.observeModels(RuntimeModel, this, scoped);
  }

  toolbarItem(): ToolbarItem {
    return this.toolbarItemInternal;
  }

  // ---- What is listed

  modelAdded(runtimeModel: RuntimeModel): void {
    // Picks up contexts that were created before the model was observed and for which no event
    // will follow.
    for (const executionContext of runtimeModel.executionContexts()) {
      this.#add(executionContext);
    }
  }

  modelRemoved(runtimeModel: RuntimeModel): void {
    // Runs backwards, because removing an entry shifts those after it. Counting up would skip the
    // neighbour of a removed entry.
    for (let index = this.items.length - 1; index >= 0; index--) {
      if (this.items.at(index).runtimeModel === runtimeModel) {
        this.items.remove(index);
      }
    }
  }

  onExecutionContextCreated({data: executionContext}: EventTargetEvent<ExecutionContext>): void {
    this.#add(executionContext);
  }

  /** A new name may change the position in the sorted list, but never the selection. */
  onExecutionContextChanged({data: executionContext}: EventTargetEvent<ExecutionContext>): void {
    if (this.items.indexOf(executionContext) >= 0) {
      // Sorts a copy and swaps the whole content at once. The objects stay the same, so no new
      // choice is made.
      this.items.replaceAll([...this.items].sort(executionContext.runtimeModel.executionContextComparator()));
      // Needed because `itemSelected` is not involved in a renaming, and the toolbar would
      // otherwise keep the old title.
      this.#updateToolbarItem();
    }
  }

  onExecutionContextDestroyed({data: executionContext}: EventTargetEvent<ExecutionContext>): void {
    const index = this.items.indexOf(executionContext);
    if (index >= 0) {
      this.items.remove(index);
    }
  }

  #add(executionContext: ExecutionContext): void {
    // The comparator comes from the context's own runtime model.
    this.items.insertWithComparator(executionContext, executionContext.runtimeModel.executionContextComparator());
    // The flavor may have been set before the context was listed, in which case the drop-down has
    // to catch up now.
    if (executionContext === Context.instance().flavor(ExecutionContext)) {
      this.dropDown.selectItem(executionContext);
    }
  }

  /**
   * Redraws the matching entries in place, without changing their order or the selection.
   */
  #refresh(isConcerned: (executionContext: ExecutionContext) => boolean): void {
    for (const executionContext of this.items.filter(isConcerned)) {
      this.dropDown.refreshItem(executionContext);
    }
  }

  frameNavigated({data: frame}: EventTargetEvent<ResourceTreeFrame>): void {
    const runtimeModel = frame.resourceTreeModel().target().model(RuntimeModel);
    // Navigation can change the frame's name and origin, on which the title and the subtitle
    // depend. Comparing the model as well as the id confines this to contexts of the frame's own
    // target.
    this.#refresh(context => context.runtimeModel === runtimeModel && context.frameId === frame.id);
  }

  // ---- What is selected

  executionContextChangedExternally({data: executionContext}: EventTargetEvent<ExecutionContext | null>): void {
    // Null is let through, since it clears the selection. A context outside the scope is ignored,
    // and the drop-down keeps what it had.
    const isInScope = !executionContext || TargetManager.instance().isInScope(executionContext.target());
    // Without this comparison, the flavor set by `itemSelected` would lead back to a selection of
    // the same item.
    if (isInScope && executionContext !== this.dropDown.getSelectedItem()) {
      this.dropDown.selectItem(executionContext);
    }
  }

  callFrameSelectedInUI({data: callFrame}: EventTargetEvent<CallFrame | null>): void {
    // Without a call frame, or without a context for its script, the present choice is kept.
    const executionContext = callFrame?.script.executionContext();
    if (executionContext) {
      // Sets just the flavor. The drop-down follows through `executionContextChangedExternally`.
      Context.instance().setFlavor(ExecutionContext, executionContext);
    }
  }

  /** While the debugger is paused, only its own context can be chosen. */
  callFrameSelectedInModel({data: debuggerModel}: EventTargetEvent<DebuggerModel>): void {
    // Whether an entry can be selected depends on the call frame, so the debugger's entries are
    // redrawn.
    this.#refresh(context => context.debuggerModel === debuggerModel);
  }

  /**
   * Called by the drop-down with null when nothing is selected any more. The toolbar is updated
   * first, so it is already right when listeners of the flavor run.
   */
  itemSelected(executionContext: ExecutionContext | null): void {
    this.#updateToolbarItem();
    Context.instance().setFlavor(ExecutionContext, executionContext);
  }

  #updateToolbarItem(): void {
    const executionContext = this.dropDown.getSelectedItem();
    // Warns that code will run somewhere other than in the top page. If no top context is listed,
    // as for a lone worker, there is nothing to contrast with and no highlight.
    const isBesideTop = executionContext !== null && !this.isTopContext(executionContext) && this.hasTopContext();
    this.toolbarItemInternal.element.classList.toggle('highlight', isBesideTop);
    this.toolbarItemInternal.setTitle(
      executionContext
        ? i18nString(UIStrings.javascriptContextS, {PH1: this.titleFor(executionContext)})
        : i18nString(UIStrings.javascriptContextNotSelected),
    );
  }

  isItemSelectable(executionContext: ExecutionContext): boolean {
    const callFrame = executionContext.debuggerModel.selectedCallFrame();
    const pausedContext = callFrame?.script.executionContext();
    // If the debugger stands in context B, this is true for B and false for its other contexts.
    // Without a selected call frame, each of them can be chosen.
    return !pausedContext || pausedContext === executionContext;
  }

  isTopContext(executionContext: ExecutionContext | null): boolean {
    // The frame alone does not decide: an extension's context can live in the outermost frame too,
    // but it is not the default one.
    return Boolean(executionContext?.isDefault && frameOf(executionContext)?.isOutermostFrame());
  }

  hasTopContext(): boolean {
    return this.items.some(executionContext => this.isTopContext(executionContext));
  }

  // ---- How an entry looks

  titleFor(executionContext: ExecutionContext): string {
    // An empty label falls through to the frame's display name, and without a frame or a name the
    // origin is used.
    const label = executionContext.label();
    return (
      (label && executionContext.target().decorateLabel(label)) ||
      frameOf(executionContext)?.displayName() ||
      executionContext.origin
    );
  }

  subtitleFor(executionContext: ExecutionContext): string {
    const {origin} = executionContext;
    const parsedOrigin = ParsedURL.fromString(origin);
    // Checked before the frame, because an extension's context may belong to a frame of the page,
    // whose domain would be misleading.
    if (extensionOf(origin)) {
      return i18nString(UIStrings.extension);
    }
    const frame = frameOf(executionContext);
    const parentFrame = frame?.sameTargetParentFrame();
    if (parsedOrigin && parentFrame?.securityOrigin !== origin) {
      return parsedOrigin.domain();
    }
    const frameOrigin = frame?.securityOrigin;
    // Reached when the context shares its parent's origin or has an origin that cannot be parsed.
    // Without a usable domain of the frame, the generic word remains.
    return (frameOrigin && new ParsedURL(frameOrigin).domain()) || i18nString(UIStrings.iframe);
  }

  /** How deep the context lies among frames and targets. */
  depthFor(executionContext: ExecutionContext): number {
    let target: Target | null = executionContext.target();
    // A context that is not the default one is placed one level below the default context of its
    // frame.
    let depth = executionContext.isDefault ? 0 : 1;
    for (let frame = frameOf(executionContext)?.parentFrame(); frame; frame = frame.parentFrame()) {
      depth++;
      // Follows the frame into its target. The loop below then starts from the outermost frame's
      // target, and a frame with a target of its own is not counted twice.
      target = frame.resourceTreeModel().target();
    }
    // Adds one level for each parent target. A page's worker starts at 0, finds the page as its
    // parent and ends at 1 if the page has none. The climb stops at a service worker, which
    // therefore stays at the level reached so far.
    while (target && target.type() !== Type.ServiceWorker) {
      target = target.parentTarget();
      if (target) {
        depth++;
      }
    }
    return depth;
  }

  createElementForItem(executionContext: ExecutionContext): Element {
    const element = document.createElement('div');
    const content = createShadowRootWithCoreStyles(element, {cssFile: styles});
    const title = trimEndWithMaxLength(this.titleFor(executionContext), MAX_TITLE_LENGTH);
    content.createChild('div', 'title').textContent = title;
    content.createChild('div', 'subtitle').textContent = this.subtitleFor(executionContext);
    // Depth 0 gives 8 pixels and depth 2 gives 8 + 2 * 15 = 38.
    element.style.paddingInlineStart = `${INDENTATION + this.depthFor(executionContext) * INDENTATION_PER_LEVEL}px`;
    return element;
  }

  highlightedItemChanged(
    _from: ExecutionContext | null,
    to: ExecutionContext | null,
    fromElement: Element | null,
    toElement: Element | null,
  ): void {
    // Clears the previous highlight in any case, so that moving to an entry without a frame, or
    // off the list, leaves nothing marked in the page.
    OverlayModel.hideDOMNodeHighlight();
    const frame = to?.frameId ? to.target().model(ResourceTreeModel)?.frameForId(to.frameId) : null;
    // The outermost frame fills the page, so highlighting it would single out nothing.
    if (frame && !frame.isOutermostFrame()) {
      void frame.highlight();
    }
    fromElement?.classList.remove('highlighted');
    toElement?.classList.add('highlighted');
  }
}

/**
 * Null for a context without a frame id, for a target without a resource tree, and for a frame
 * that the tree does not know.
 */
function frameOf({frameId, runtimeModel}: ExecutionContext): ResourceTreeFrame | null {
  return frameId ? (runtimeModel.target().model(ResourceTreeModel)?.frameForId(frameId) ?? null) : null;
}
