/*
 * Keeps the sidebar's shared storage branch in step with the models of the observed targets. A
 * model is listened to and then enabled; its storage events lead to one reconciling pass over the
 * child elements, while its access events go to the log view. The keys of the listener map double
 * as the list of current models, so a model must be entered there before an update and deleted
 * before the update that drops its storages.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {SDKModelObserver} from '#core/sdk/target/TargetManager.ts';
import {SidebarCategoryTreeElement} from '#panels/application/sidebar/SidebarCategoryTreeElement.ts';
import type {SidebarHost} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import {ViewTreeElement} from '#panels/application/sidebar/ViewTreeElement.ts';
import {SharedStorageEventsView} from './SharedStorageEventsView.ts';
import {SharedStorageItemsView} from './SharedStorageItemsView.ts';
import type {SharedStorageForOrigin, SharedStorageModel} from './SharedStorageModel.ts';

const UIStrings = {
  sharedStorage: 'Shared storage',
} as const;
const str_ = i18n.registerUIStrings('panels/application/shared_storage/SharedStorageListTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The log of accesses, with an element for each origin's storage below it. */
export class SharedStorageListTreeElement
  extends SidebarCategoryTreeElement
  implements SDKModelObserver<SharedStorageModel>
{
  /**
   * Created at once and not on selection, so that accesses from before the first visit are in the
   * log.
   */
  readonly #view = new SharedStorageEventsView();
  readonly #listeners = new Map<SharedStorageModel, EventDescriptor[]>();
  readonly #elements = new Map<SharedStorageForOrigin, ViewTreeElement>();

  constructor(panel: SidebarHost) {
    super(panel, {name: i18nString(UIStrings.sharedStorage), key: 'shared-storage', icon: 'database'});
  }

  override get itemURL(): string {
    return 'shared-storage://';
  }

  protected override showContent(): void {
    this.showView(this.#view);
  }

  modelAdded(model: SharedStorageModel): void {
    this.#listeners.set(model, [
      model.addEventListener('SharedStorageAdded', this.#update, this),
      model.addEventListener('SharedStorageRemoved', this.#update, this),
      model.addEventListener('SharedStorageAccess', ({data}) => this.#view.addEvent(data)),
    ]);
    // The listeners are in place by now, so storages that are announced while enabling goes on
    // reach `#update`.
    void model.enable();
    this.#update();
  }

  modelRemoved(model: SharedStorageModel): void {
    // Listeners go first: disabling announces the removal of each storage, and the single update
    // at the end does for all of them.
    removeEventListeners(this.#listeners.get(model) ?? []);
    this.#listeners.delete(model);
    model.disable();
    this.#update();
  }

  /** An origin that several targets report is listed once. */
  #update(): void {
    const storages = [...this.#listeners.keys()].flatMap(model => model.storages());
    // Compares objects, whereas the loop below compares origins. If two targets share an origin
    // and the one whose storage is listed goes away, its element is removed here and the other
    // target's storage gets a new one below. The removal must therefore come first.
    for (const [storage, element] of this.#elements) {
      if (!storages.includes(storage)) {
        this.#elements.delete(storage);
        element.remove();
      }
    }
    for (const storage of storages) {
      if (![...this.#elements.keys()].some(({securityOrigin}) => securityOrigin === storage.securityOrigin)) {
        const element = new ViewTreeElement(this.resourcesPanel, {
          title: storage.securityOrigin,
          icon: 'table',
          jslogContext: 'shared-storage-instance',
          itemURL: `shared-storage://${storage.securityOrigin}`,
          loadView: async () => new SharedStorageItemsView(storage),
        });
        this.#elements.set(storage, element);
        this.appendChild(element);
      }
    }
  }
}
