import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {TabbedPane} from '#ui/legacy/layout/TabbedPane.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';

/** The closeable tabs below the report. "TabClosed" tells how many remain. */
export class DetailsView extends eventMixin<{TabClosed: number}, typeof VBox>(VBox) {
  readonly #tabbedPane = new TabbedPane();

  constructor() {
    super();
    this.#tabbedPane.show(this.element);
    this.#tabbedPane.addEventListener('TabClosed', () =>
      this.dispatchEventToListeners('TabClosed', this.#tabbedPane.tabIds().length),
    );
  }

  /** Selects the tab that has the id already, if there is one. */
  appendTab(id: string, title: string, view: Widget, jslogContext?: string): void {
    if (!this.#tabbedPane.hasTab(id)) {
      this.#tabbedPane.appendTab(id, title, view, undefined, undefined, true, undefined, undefined, jslogContext);
    }
    this.#tabbedPane.selectTab(id);
  }

  closeTabs(): void {
    this.#tabbedPane.closeTabs(this.#tabbedPane.tabIds());
  }
}
