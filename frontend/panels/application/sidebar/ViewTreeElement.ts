/*
 * Gives a sidebar leaf a view that is created on demand. The promise itself is kept, so selecting
 * the leaf again while the view loads doesn't start a second load.
 */
import {userMetrics} from '#core/host/UserMetrics.ts';
import {createFailedView} from '#ui/legacy/views/ViewMaterializer.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {type SidebarHost, SidebarItemTreeElement} from './SidebarItemTreeElement.ts';

export interface ViewNode {
  title: string;
  icon: string;
  jslogContext: string;
  itemURL: string;
  /** Counted in the usage metrics. */
  panelName?: string;
  /** Called on the first selection. */
  loadView(): Promise<Widget>;
}

/** A leaf whose view is loaded when it is first selected, and kept. */
export class ViewTreeElement extends SidebarItemTreeElement {
  readonly #node: ViewNode;
  #view?: Promise<Widget>;

  constructor(panel: SidebarHost, node: ViewNode) {
    super(panel, node.title, false, node.jslogContext, node.icon);
    this.#node = node;
  }

  override get itemURL(): string {
    return this.#node.itemURL;
  }

  protected override showContent(): void {
    this.#view ??= this.#node.loadView().catch(error => {
      console.error(`Could not load the view '${this.#node.title}'`, error);
      // Forgetting the promise lets the next selection, or the callback given to the failure view,
      // call `loadView` again. The current selection still gets the failure view returned here.
      this.#view = undefined;
      return createFailedView(this.#node.title, () => this.showContent());
    });
    void this.resourcesPanel.scheduleShowView(this.#view);
    if (this.#node.panelName) {
      userMetrics.panelShown(this.#node.panelName);
    }
  }
}
