/*
 * Listens to contexts and targets coming and going and writes the two flavors `ExecutionContext`
 * and `Target` of the shared `Context`. Events from the runtime models lead to
 * `#switchIfNecessary` or `#replaceCurrent`, and both end in `#choose`, the one place where this
 * class sets the context. The flavor listeners then bring the other flavor into line: a new
 * context sets its target, and a new target picks one of its contexts. A flag tells the selector's
 * own choices from everybody else's, and only the latter are remembered.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {ResourceTreeModel, RuntimeModel} from '#core/sdk/ids.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {Target, Type} from '#core/sdk/target/Target.ts';
import type {SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {Context} from '#ui/legacy/actions/Context.ts';

/**
 * New contexts of these types are considered even after somebody has chosen. Those of other types,
 * such as workers, are considered only as long as nobody has.
 */
const PAGE_LIKE: readonly Type[] = [Type.BROWSER, Type.FRAME, Type.NODE, Type.TAB];

/**
 * Keeps the current target and the current execution context sensible while both come and go. What the developer chose
 * is chosen again when it is made anew.
 */
export class ExecutionContextSelector implements SDKModelObserver<RuntimeModel> {
  readonly #targetManager: TargetManager;
  readonly #context: Context;
  /** The id of the last context that was selected by anyone but this selector. */
  #lastSelectedId?: string;
  /**
   * True only while `#choose` sets the flavor, so that `#executionContextChanged` does not take
   * the selector's own pick for the developer's.
   */
  #isChoosing = false;

  constructor(targetManager: TargetManager, context: Context) {
    this.#targetManager = targetManager;
    this.#context = context;
    context.addFlavorChangeListener(ExecutionContext, this.#executionContextChanged, this);
    context.addFlavorChangeListener(Target, this.#targetChanged, this);
    targetManager.addModelListener(RuntimeModel, 'ExecutionContextCreated', this.#executionContextCreated, this);
    targetManager.addModelListener(RuntimeModel, 'ExecutionContextDestroyed', this.#executionContextDestroyed, this);
    targetManager.addModelListener(RuntimeModel, 'ExecutionContextOrderChanged', this.#orderChanged, this);
    targetManager.observeModels(RuntimeModel, this);
  }

  modelAdded(runtimeModel: RuntimeModel): void {
    // The flavor is checked when the microtask runs, not now. If several models are added in one
    // turn, the first sets the target and the others find it set.
    queueMicrotask(() => {
      if (!this.#context.flavor(Target)) {
        this.#context.setFlavor(Target, runtimeModel.target());
      }
    });
  }

  modelRemoved(runtimeModel: RuntimeModel): void {
    // The context is replaced first, because that also moves the target along. The step below is
    // then needed only if the target flavor still points at the removed target.
    if (this.#context.flavor(ExecutionContext)?.runtimeModel === runtimeModel) {
      this.#replaceCurrent();
    }
    const [remaining] = this.#targetManager.models(RuntimeModel);
    if (remaining && this.#context.flavor(Target) === runtimeModel.target()) {
      this.#context.setFlavor(Target, remaining.target());
    }
  }

  #executionContextChanged({data: executionContext}: EventTargetEvent<ExecutionContext | null>): void {
    if (executionContext) {
      this.#context.setFlavor(Target, executionContext.target());
      if (!this.#isChoosing) {
        // A context that is not default gives an empty string. That still counts as somebody
        // having chosen, since it is not `undefined`, but it matches no later context.
        this.#lastSelectedId = persistentId(executionContext);
      }
    }
  }

  #targetChanged({data: target}: EventTargetEvent<Target | null>): void {
    // Ends the round trip between the two listeners: when a new context has just set this target,
    // the context already fits and must not be chosen afresh.
    if (!target || this.#context.flavor(ExecutionContext)?.target() === target) {
      return;
    }
    const contexts = target.model(RuntimeModel)?.executionContexts() ?? [];
    const choice =
      contexts.find(context => this.#shouldSwitchTo(context)) ?? contexts.find(isMainFrameDefault) ?? firstOf(contexts);
    if (choice) {
      this.#choose(choice);
    }
  }

  #executionContextCreated({data: executionContext}: EventTargetEvent<ExecutionContext>): void {
    if (this.#lastSelectedId === undefined || PAGE_LIKE.includes(executionContext.target().type())) {
      this.#switchIfNecessary(executionContext);
    }
  }

  #executionContextDestroyed({data: executionContext}: EventTargetEvent<ExecutionContext>): void {
    if (this.#context.flavor(ExecutionContext) === executionContext) {
      this.#replaceCurrent();
    }
  }

  #orderChanged({data: runtimeModel}: EventTargetEvent<RuntimeModel>): void {
    // `some` stops at the first context that is switched to, so the order of the contexts decides
    // between several candidates.
    runtimeModel.executionContexts().some(executionContext => this.#switchIfNecessary(executionContext));
  }

  #shouldSwitchTo(executionContext: ExecutionContext): boolean {
    // A target with a subtype never displaces a current context. Its contexts can still be taken
    // while nothing is selected, since `#switchIfNecessary` asks `isOffered` for that case.
    if (executionContext.target().targetInfo()?.subtype) {
      return false;
    }
    // If `Main:child` is remembered and a worker stands in for it, a new main frame context takes
    // over, as the current one is not the chosen one. While `Main:child` itself is current, it
    // does not.
    return this.#isChosen(executionContext) || (isMainFrameDefault(executionContext) && !this.#hasChosen());
  }

  #isChosen(executionContext: ExecutionContext): boolean {
    // The check for an empty id matters: without it, any two contexts that are not default would
    // count as the same.
    return Boolean(this.#lastSelectedId) && this.#lastSelectedId === persistentId(executionContext);
  }

  /** Not while another context stands in for the chosen one, which may never come back. */
  #hasChosen(): boolean {
    const current = this.#context.flavor(ExecutionContext);
    return current !== null && this.#isChosen(current);
  }

  #switchIfNecessary(executionContext: ExecutionContext): boolean {
    // While nothing is selected, any offered context will do. Otherwise only a better one
    // displaces the current.
    const isNecessary =
      (!this.#context.flavor(ExecutionContext) && isOffered(executionContext)) ||
      this.#shouldSwitchTo(executionContext);
    if (isNecessary) {
      this.#choose(executionContext);
    }
    return isNecessary;
  }

  #replaceCurrent(): void {
    const contexts = this.#targetManager.models(RuntimeModel).flatMap(model => model.executionContexts());
    // Searches the contexts of all targets, not just of the one that lost its context. With none
    // to offer, the flavor becomes null.
    this.#choose(contexts.find(isMainFrameDefault) ?? firstOf(contexts) ?? null);
  }

  #choose(executionContext: ExecutionContext | null): void {
    // The flag works because the flavor listener runs within `setFlavor`; it must be reset right
    // after, or later choices by the developer would go unremembered.
    this.#isChoosing = true;
    this.#context.setFlavor(ExecutionContext, executionContext);
    this.#isChoosing = false;
  }
}

function firstOf(contexts: readonly ExecutionContext[]): ExecutionContext | undefined {
  return contexts.find(isOffered);
}

/**
 * The inspector's own contexts are only for those who choose them, and so are those that a Node program makes with
 * `node:vm`: they lack `process` and all else of Node.
 */
function isOffered(executionContext: ExecutionContext): boolean {
  const isOfNode = executionContext.target().type() === Type.NODE;
  // Outside Node, contexts that are not default, such as those of browser extensions, are offered
  // as well.
  return !executionContext.isOfInspector && (executionContext.isDefault || !isOfNode);
}

/** The same for the context that takes a default context's place when its page is loaded anew. */
function persistentId(executionContext: ExecutionContext): string {
  // Frame `child` of target `Main` gives `Main:child`, both before and after a reload. The
  // context's own id would not do, since it changes.
  return executionContext.isDefault ? `${executionContext.target().name()}:${executionContext.frameId}` : '';
}

function isMainFrameDefault(executionContext: ExecutionContext): boolean {
  const target = executionContext.target();
  // A frame target below another frame target is ruled out at once: its topmost frame is not the
  // page's main frame.
  if (!executionContext.isDefault || !executionContext.frameId || target.parentTarget()?.type() === Type.FRAME) {
    return false;
  }
  const frame = target.model(ResourceTreeModel)?.frameForId(executionContext.frameId);
  // A frame that the resource tree does not know yet gives false, so the result can change once
  // the tree has been loaded.
  return Boolean(frame?.isOutermostFrame());
}
