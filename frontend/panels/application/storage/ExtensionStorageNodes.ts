import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {fulfilled} from '#panels/application/outcomes.ts';
import {SidebarCategoryTreeElement} from '#panels/application/sidebar/SidebarCategoryTreeElement.ts';
import {type SidebarHost, SidebarItemTreeElement} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {type ExtensionStorage, type ExtensionStorageModel, STORAGE_AREAS} from './ExtensionStorageModel.ts';

const UIStrings = {
  session: 'Session',
  local: 'Local',
  sync: 'Sync',
  managed: 'Managed',
  clear: 'Clear',
  extensionStorage: 'Extension storage',
  noExtensionStorageDetected: 'No extension storage detected',
  description: 'On this page you can view, add, edit, and delete extension storage key-value pairs.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/storage/ExtensionStorageNodes', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const AREA_TITLES = {
  session: UIStrings.session,
  local: UIStrings.local,
  sync: UIStrings.sync,
  managed: UIStrings.managed,
};

export class ExtensionStorageTreeElement extends SidebarItemTreeElement {
  readonly storage: ExtensionStorage;

  constructor(panel: SidebarHost, storage: ExtensionStorage) {
    super(panel, i18nString(AREA_TITLES[storage.storageArea]), false, 'extension-storage-for-domain', 'table');
    this.storage = storage;
    this.setMenuItem(i18nString(UIStrings.clear), 'clear', async () => {
      if ((await fulfilled(storage.clear())) && this.selected) {
        this.showContent();
      }
    });
  }

  override get itemURL(): string {
    return `extension-storage://${this.storage.extensionId}/${this.storage.storageArea}`;
  }

  protected override get isForWorkers(): boolean {
    return true;
  }

  protected override showContent(): void {
    this.resourcesPanel.showExtensionStorage(this.storage);
    userMetrics.panelShown('extension-storage');
  }
}

export class ExtensionStorageTreeParentElement extends SidebarItemTreeElement {
  readonly extensionId: string;

  constructor(panel: SidebarHost, extensionId: string, name: string) {
    super(panel, name || extensionId, true, 'extension-storage-for-domain', 'table');
    this.extensionId = extensionId;
  }

  override get itemURL(): string {
    return `extension-storage://${this.extensionId}`;
  }

  protected override get isForWorkers(): boolean {
    return true;
  }
}

/** The "Extension storage" category. An area that several targets report is listed once. */
export class ExtensionStorageNodes implements SDKModelObserver<ExtensionStorageModel> {
  readonly category: SidebarCategoryTreeElement;
  readonly #panel: SidebarHost;
  readonly #models = new Set<ExtensionStorageModel>();
  readonly #parents = new Map<string, ExtensionStorageTreeParentElement>();
  readonly #elements = new Map<string, ExtensionStorageTreeElement>();

  constructor(panel: SidebarHost) {
    this.#panel = panel;
    this.category = new SidebarCategoryTreeElement(panel, {
      name: i18nString(UIStrings.extensionStorage),
      key: 'extension-storage',
      emptyHeadline: i18nString(UIStrings.noExtensionStorageDetected),
      description: i18nString(UIStrings.description),
      link: 'https://developer.mozilla.org/docs/Mozilla/Add-ons/WebExtensions/API/storage',
      icon: 'table',
      isForWorkers: true,
    });
  }

  modelAdded(model: ExtensionStorageModel): void {
    this.#models.add(model);
    model.enable();
    model.addEventListener('ExtensionStorageAdded', this.#update, this);
    model.addEventListener('ExtensionStorageRemoved', this.#update, this);
    this.#update();
  }

  modelRemoved(model: ExtensionStorageModel): void {
    this.#models.delete(model);
    model.removeEventListener('ExtensionStorageAdded', this.#update, this);
    model.removeEventListener('ExtensionStorageRemoved', this.#update, this);
    this.#update();
  }

  /** Replaces elements whose target has gone by elements that read through another target. */
  #update(): void {
    const storages = [...this.#models].flatMap(model => model.storages());
    for (const [key, element] of this.#elements) {
      if (!storages.includes(element.storage)) {
        this.#elements.delete(key);
        element.remove();
      }
    }
    const rank = (element: TreeElement) =>
      element instanceof ExtensionStorageTreeElement
        ? STORAGE_AREAS.indexOf(element.storage.storageArea)
        : STORAGE_AREAS.length;
    for (const storage of storages) {
      if (!this.#elements.has(storage.key)) {
        const element = new ExtensionStorageTreeElement(this.#panel, storage);
        this.#elements.set(storage.key, element);
        this.#parentFor(storage).appendChild(element, (a, b) => rank(a) - rank(b));
      }
    }
    for (const [id, parent] of this.#parents) {
      if (!parent.childCount()) {
        this.#parents.delete(id);
        parent.remove();
      }
    }
  }

  /** The areas of the inspected extension stand directly in the category. */
  #parentFor(storage: ExtensionStorage): TreeElement {
    if (storage.matchesTarget(TargetManager.instance().scopeTarget())) {
      return this.category;
    }
    let parent = this.#parents.get(storage.extensionId);
    if (!parent) {
      parent = new ExtensionStorageTreeParentElement(this.#panel, storage.extensionId, storage.name);
      this.#parents.set(storage.extensionId, parent);
      this.category.appendChild(parent);
    }
    return parent;
  }
}
