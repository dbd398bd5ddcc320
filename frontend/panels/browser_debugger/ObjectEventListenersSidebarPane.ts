/*
 * Evaluates self in the selected execution context and lists the event listeners of the resulting
 * object. Showing the pane, picking another context, the list's own callback and the refresh
 * action all lead to update(), which ends in doUpdate(). The objects live in one named object
 * group, released before each new evaluation and when the pane is hidden. While visible, the pane
 * is also a context flavor, through which the action delegate finds it.
 */
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {EventListenersView} from '#panels/event_listeners/EventListenersView.ts';
import type {ActionDelegate as Delegate} from '#ui/legacy/actions/ActionRegistration.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const objectGroupName = 'object-event-listeners-sidebar-pane';

/** The listeners on the global object of the selected context. */
export class ObjectEventListenersSidebarPane extends ThrottledWidget {
  readonly #listeners = new EventListenersView(() => this.update(), true);
  /** The context that holds the objects of our object group. */
  #usedContext: ExecutionContext | null = null;

  constructor() {
    super();
    this.contentElement.setAttribute('jslog', `${VisualLogging.section('sources.global-listeners')}`);
    this.#listeners.show(this.element);
    this.setDefaultFocusedChild(this.#listeners);
  }

  toolbarItems(): ToolbarItem[] {
    const button = Toolbar.createActionButton('browser-debugger.refresh-global-event-listeners');
    button.setSize('SMALL');
    return [button];
  }

  override wasShown(): void {
    super.wasShown();
    Context.instance().addFlavorChangeListener(ExecutionContext, this.update, this);
    Context.instance().setFlavor(ObjectEventListenersSidebarPane, this);
    // The objects behind the rows were released when the pane was hidden.
    this.update();
  }

  override willHide(): void {
    Context.instance().setFlavor(ObjectEventListenersSidebarPane, null);
    Context.instance().removeFlavorChangeListener(ExecutionContext, this.update, this);
    super.willHide();
    this.#release();
  }

  /**
   * Must run while #usedContext still names the old context, because the group is released through
   * that context's runtime model. Without a context it does nothing.
   */
  #release(): void {
    this.#usedContext?.runtimeModel.releaseObjectGroup(objectGroupName);
    this.#usedContext = null;
  }

  protected override async doUpdate(): Promise<void> {
    this.#release();
    this.#usedContext = Context.instance().flavor(ExecutionContext);
    const options = {expression: 'self', objectGroup: objectGroupName, silent: true};
    // With no context selected the result is undefined. That, an error and a thrown exception all
    // pass on an empty list, so the call to the view is never left out.
    const result = await this.#usedContext?.evaluate(options, false, false);
    await this.#listeners.addObjects(result && !('error' in result) && !result.exceptionDetails ? [result.object] : []);
  }
}

export class ActionDelegate implements Delegate {
  handleAction(context: Context): boolean {
    const pane = context.flavor(ObjectEventListenersSidebarPane);
    pane?.update();
    return pane !== null;
  }
}
