import type {Console} from '#core/common/events/Console.ts';
import type {Revealer} from '#core/common/registration/Revealer.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import type {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ConsoleView} from './ConsoleView.ts';

let panel: ConsolePanel | undefined;
let wrapper: WrapperView | undefined;

/** The Console as a tab of the main area. While it is shown, it holds the only `ConsoleView`. */
export class ConsolePanel extends Panel {
  readonly view = ConsoleView.instance();

  constructor() {
    super('console');
  }

  static instance({forceNew = false} = {}): ConsolePanel {
    if (!panel || forceNew) {
      panel = new ConsolePanel();
    }
    return panel;
  }

  /** Sets the `ConsoleView` flavor while the view is shown, and clears it otherwise. */
  static updateContextFlavor(): void {
    const view = ConsoleView.instance();
    Context.instance().setFlavor(ConsoleView, view.isShowing() ? view : null);
  }

  override wasShown(): void {
    super.wasShown();
    if (wrapper?.isShowing()) {
      InspectorView.instance().setDrawerMinimized(true);
    }
    this.view.show(this.element);
    ConsolePanel.updateContextFlavor();
  }

  override willHide(): void {
    super.willHide();
    InspectorView.instance().setDrawerMinimized(false);
    wrapper?.showViewInWrapper();
    ConsolePanel.updateContextFlavor();
  }

  override searchableView(): SearchableView {
    return this.view.searchableView();
  }
}

/** The Console as a tab of the drawer. It gives the view to the panel while that is shown. */
export class WrapperView extends VBox {
  readonly view = ConsoleView.instance();

  constructor() {
    super();
    this.element.setAttribute('jslog', `${VisualLogging.panel('console').track({resize: true})}`);
  }

  static instance(): WrapperView {
    wrapper ??= new WrapperView();
    return wrapper;
  }

  override wasShown(): void {
    super.wasShown();
    if (panel?.isShowing()) {
      InspectorView.instance().setDrawerMinimized(true);
    } else {
      this.showViewInWrapper();
    }
    ConsolePanel.updateContextFlavor();
  }

  override willHide(): void {
    super.willHide();
    InspectorView.instance().setDrawerMinimized(false);
    ConsolePanel.updateContextFlavor();
  }

  showViewInWrapper(): void {
    this.view.show(this.element);
  }
}

export class ConsoleRevealer implements Revealer<Console> {
  /** What leads here may end late, as a command in a busy page. Then the prompt must not catch what the user types. */
  async reveal(_console: Console): Promise<void> {
    const view = ConsoleView.instance();
    const isStaying = panel?.isShowing() || InspectorView.instance().drawerVisible();
    // In a drawer that is closing, the view still shows.
    if (!view.isShowing() || !isStaying) {
      await ViewManager.instance().showView('console-view', false, true);
    }
    if (!isEditing()) {
      view.focus();
    }
  }
}
