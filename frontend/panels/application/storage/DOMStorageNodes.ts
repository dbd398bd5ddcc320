import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {parseStorageKey} from '#core/sdk/storage/StorageKeyManager.ts';
import type {SDKModelObserver} from '#core/sdk/target/TargetManager.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {succeeded} from '#panels/application/outcomes.ts';
import {SidebarCategoryTreeElement} from '#panels/application/sidebar/SidebarCategoryTreeElement.ts';
import {type SidebarHost, SidebarItemTreeElement} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {DOMStorage, DOMStorageModel} from './DOMStorageModel.ts';

const UIStrings = {
  localFiles: 'Local Files',
  clear: 'Clear',
  localStorage: 'Local storage',
  noLocalStorageDetected: 'No local storage detected',
  localDescription: 'On this page you can view, add, edit, and delete local storage key-value pairs.',
  sessionStorage: 'Session storage',
  noSessionStorageDetected: 'No session storage detected',
  sessionDescription: 'On this page you can view, add, edit, and delete session storage key-value pairs.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/storage/DOMStorageNodes', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class DOMStorageTreeElement extends SidebarItemTreeElement {
  readonly #storage: DOMStorage;

  constructor(panel: SidebarHost, storage: DOMStorage) {
    const title = storage.storageKey ? parseStorageKey(storage.storageKey).origin : i18nString(UIStrings.localFiles);
    super(
      panel,
      title,
      false,
      storage.isLocalStorage ? 'local-storage-for-domain' : 'session-storage-for-domain',
      'table',
    );
    this.#storage = storage;
    this.setMenuItem(i18nString(UIStrings.clear), 'clear', async () => succeeded(await storage.clear()));
  }

  override get itemURL(): string {
    return `storage://${this.#storage.storageKey}/${this.#storage.isLocalStorage ? 'local' : 'session'}`;
  }

  protected override showContent(): void {
    userMetrics.panelShown('dom-storage');
    this.resourcesPanel.showDOMStorage(this.#storage);
  }
}

/** The "Local storage" and "Session storage" categories, filled from the models in scope. */
export class DOMStorageNodes implements SDKModelObserver<DOMStorageModel> {
  readonly localStorage: SidebarCategoryTreeElement;
  readonly sessionStorage: SidebarCategoryTreeElement;
  readonly #panel: SidebarHost;
  readonly #elements = new Map<DOMStorage, DOMStorageTreeElement>();

  constructor(panel: SidebarHost) {
    this.#panel = panel;
    this.localStorage = new SidebarCategoryTreeElement(panel, {
      name: i18nString(UIStrings.localStorage),
      key: 'local-storage',
      emptyHeadline: i18nString(UIStrings.noLocalStorageDetected),
      description: i18nString(UIStrings.localDescription),
      link: webDocumentation('API/Window/localStorage'),
      icon: 'table',
    });
    this.sessionStorage = new SidebarCategoryTreeElement(panel, {
      name: i18nString(UIStrings.sessionStorage),
      key: 'session-storage',
      emptyHeadline: i18nString(UIStrings.noSessionStorageDetected),
      description: i18nString(UIStrings.sessionDescription),
      link: webDocumentation('API/Window/sessionStorage'),
      icon: 'table',
    });
  }

  modelAdded(model: DOMStorageModel): void {
    model.enable();
    for (const data of model.storages()) {
      this.#add({data});
    }
    model.addEventListener('DOMStorageAdded', this.#add, this);
    model.addEventListener('DOMStorageRemoved', this.#remove, this);
  }

  modelRemoved(model: DOMStorageModel): void {
    for (const data of model.storages()) {
      this.#remove({data});
    }
    model.removeEventListener('DOMStorageAdded', this.#add, this);
    model.removeEventListener('DOMStorageRemoved', this.#remove, this);
  }

  #add({data: storage}: {data: DOMStorage}): void {
    const element = new DOMStorageTreeElement(this.#panel, storage);
    this.#elements.set(storage, element);
    const title = (element: TreeElement) => element.titleAsText().toLocaleLowerCase();
    (storage.isLocalStorage ? this.localStorage : this.sessionStorage).appendChild(element, (a, b) =>
      title(a).localeCompare(title(b)),
    );
  }

  #remove({data: storage}: {data: DOMStorage}): void {
    this.#elements.get(storage)?.remove();
    this.#elements.delete(storage);
  }
}
