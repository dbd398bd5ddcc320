/*
 * Lends the Sources panel's editor area to the drawer. When shown, it takes the view if the panel
 * is hidden, and otherwise minimizes the drawer, because the single view stays in the panel.
 * Showing and hiding both make the panel fill its toolbars again, which depends on the context
 * flavor set here.
 */
import {Context} from '#ui/legacy/actions/Context.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

interface Lender {
  isShowing(): boolean;
  sourcesView(): Widget;
  updateResizerAndSidebarButtons(): void;
}

/** Shows the panel's editor area in the drawer while the panel itself is hidden. It is a context flavor while shown. */
export class QuickSourceView extends VBox {
  readonly #panel: Lender;

  constructor(panel: Lender) {
    super();
    this.#panel = panel;
    this.element.classList.add('sources-view-wrapper');
    this.element.setAttribute('jslog', `${VisualLogging.panel('sources.quick').track({resize: true})}`);
  }

  override wasShown(): void {
    Context.instance().setFlavor(QuickSourceView, this);
    super.wasShown();
    if (this.#panel.isShowing()) {
      InspectorView.instance().setDrawerMinimized(true);
    } else {
      this.showViewInWrapper();
    }
    this.#panel.updateResizerAndSidebarButtons();
  }

  override willHide(): void {
    InspectorView.instance().setDrawerMinimized(false);
    // Deferred until this method has cleared the flavor below, so that the panel no longer counts
    // the view as being in the drawer.
    queueMicrotask(() => this.#panel.updateResizerAndSidebarButtons());
    super.willHide();
    Context.instance().setFlavor(QuickSourceView, null);
  }

  showViewInWrapper(): void {
    this.#panel.sourcesView().show(this.element);
  }
}
