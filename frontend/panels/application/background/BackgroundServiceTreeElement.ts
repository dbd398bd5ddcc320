/*
 * Links a sidebar entry to the view of its service's events. The entry starts out unselectable,
 * and initialize hands it a model or takes the model away. Showing the content builds a view the
 * first time and finds the same view again for the same model.
 */
import {type SidebarHost, SidebarItemTreeElement} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import type {BackgroundServiceModel, ServiceName} from './BackgroundServiceModel.ts';
import {BackgroundServiceView} from './BackgroundServiceView.ts';
import {SERVICES} from './services.ts';

/** One background service. It can be selected while the inspected page has a model for it. */
export class BackgroundServiceTreeElement extends SidebarItemTreeElement {
  readonly #serviceName: ServiceName;
  #model: BackgroundServiceModel | null = null;
  /**
   * The weak keys keep this map from holding on to a model that nothing else uses.
   */
  readonly #views = new WeakMap<BackgroundServiceModel, BackgroundServiceView>();

  constructor(panel: SidebarHost, serviceName: ServiceName) {
    const {title, jslogContext, icon} = SERVICES[serviceName];
    super(panel, title(), false, jslogContext, icon);
    this.#serviceName = serviceName;
    this.selectable = false;
  }

  override get itemURL(): string {
    return `background-service://${this.#serviceName}`;
  }

  initialize(model: BackgroundServiceModel | null): void {
    this.#model = model;
    this.selectable = model !== null;
    // A selected entry will not be selected again, so the content for the new model has to be
    // shown from here.
    if (this.selected) {
      this.showContent();
    } else {
      this.restoreSelection();
    }
  }

  protected override showContent(): void {
    if (this.#model) {
      const view = this.#views.get(this.#model) ?? new BackgroundServiceView(this.#serviceName, this.#model);
      this.#views.set(this.#model, view);
      this.showView(view, `background_service_${this.#serviceName}`);
    }
  }
}
