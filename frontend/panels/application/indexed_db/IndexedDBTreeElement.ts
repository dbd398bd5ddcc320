/*
 * Builds the sidebar branch for IndexedDB: a category with databases, which hold object stores,
 * which hold indexes. Models report databases through events, and the category answers by adding
 * or removing rows and by asking the model to load each new database. What was loaded flows down
 * through `update`, from database to stores to indexes, and on the way missing rows are created
 * and vanished ones dropped. Data views of stores and indexes are made when first shown, so an
 * update reaches only views that exist already.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {parseStorageKey} from '#core/sdk/storage/StorageKeyManager.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {asWidget} from '#panels/application/components/TemplateElement.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {succeeded} from '#panels/application/outcomes.ts';
import {SidebarCategoryTreeElement} from '#panels/application/sidebar/SidebarCategoryTreeElement.ts';
import {type SidebarHost, SidebarItemTreeElement} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import type {IDBDatabaseId, IDBDatabaseInfo, IDBIndexInfo, IDBObjectStoreInfo, KeyPath} from './IDBDatabaseInfo.ts';
import {IndexedDBDatabaseView} from './IndexedDBDatabaseView.ts';
import {IndexedDBDataView} from './IndexedDBDataView.ts';
import {IndexedDBModel} from './IndexedDBModel.ts';
import {keyPathStringFromIDBKeyPath} from './keys.ts';

const UIStrings = {
  noIndexeddbDetected: 'No indexedDB detected',
  description: 'On this page you can view and delete indexedDB key-value pairs and databases.',
  refreshIndexeddb: 'Refresh IndexedDB',
  versionS: 'Version: {PH1}',
  versionSEmpty: 'Version: {PH1} (empty)',
  clear: 'Clear',
  keyPathS: 'Key path: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/application/indexed_db/IndexedDBTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The "IndexedDB" category: all databases in scope, or those of one bucket. */
export class IndexedDBTreeElement extends SidebarCategoryTreeElement implements SDKModelObserver<IndexedDBModel> {
  /**
   * When set, `#addDatabase` ignores databases outside of this bucket.
   */
  readonly #bucket?: Protocol.Storage.StorageBucket;
  /**
   * The keys are the models followed now, so refreshing and disposing walk them. An entry lives
   * from `modelAdded` to `modelRemoved`.
   */
  readonly #listeners = new Map<IndexedDBModel, EventDescriptor[]>();

  constructor(panel: SidebarHost, bucket?: Protocol.Storage.StorageBucket) {
    super(panel, {
      name: 'IndexedDB',
      key: 'indexed-db',
      emptyHeadline: i18nString(UIStrings.noIndexeddbDetected),
      description: i18nString(UIStrings.description),
      link: bucket ? undefined : webDocumentation('API/IndexedDB_API'),
      icon: 'database',
    });
    this.#bucket = bucket;
    this.setMenuItem(i18nString(UIStrings.refreshIndexeddb), 'refresh-indexeddb', () => this.refreshIndexedDB());
  }

  /** Follows the models until `dispose`. */
  initialize(): void {
    TargetManager.instance().observeModels(IndexedDBModel, this, {scoped: true});
  }

  /**
   * Takes each model down the same way as one that goes away by itself. `modelRemoved` deletes
   * from the map while its keys are walked, which a Map iterator allows: entries not yet visited
   * are still reached.
   */
  dispose(): void {
    TargetManager.instance().unobserveModels(IndexedDBModel, this);
    for (const model of this.#listeners.keys()) {
      this.modelRemoved(model);
    }
  }

  modelAdded(model: IndexedDBModel): void {
    model.enable();
    // Looks the row up anew for each event, as rows come and go. Ids are compared with `equals`,
    // not by identity. A miss gives undefined and the optional calls then drop the event, as
    // happens for a database outside of the bucket.
    const find = (id: IDBDatabaseId) => this.#elementsOf(model).find(({databaseId}) => databaseId.equals(id));
    this.#listeners.set(model, [
      model.addEventListener('DatabaseAdded', ({data}) => this.#addDatabase(model, data.databaseId)),
      model.addEventListener('DatabaseRemoved', ({data}) => {
        find(data.databaseId)?.remove();
        // If one of two namesakes goes, the other can return to its short title.
        this.#updateTitles();
      }),
      model.addEventListener('DatabaseLoaded', ({data}) =>
        find(data.database.databaseId)?.update(data.database, data.entriesUpdated),
      ),
      model.addEventListener('IndexedDBContentUpdated', ({data}) =>
        find(data.databaseId)?.indexedDBContentUpdated(data.objectStoreName),
      ),
      model.addEventListener('DatabaseNamesRefreshed', () => {
        // Second half of `refreshIndexedDB`: once the names are in, each database still in the
        // tree is asked to load again.
        for (const {databaseId} of this.#elementsOf(model)) {
          model.refreshDatabase(databaseId);
        }
      }),
    ]);
    // Databases known to the model before the listeners were registered are added by hand.
    for (const databaseId of model.databases()) {
      this.#addDatabase(model, databaseId);
    }
  }

  /**
   * Listeners go first, so that no event arrives for rows being removed. The titles are computed
   * last, because the departing model may have held the only namesake of a database that stays.
   */
  modelRemoved(model: IndexedDBModel): void {
    removeEventListeners(this.#listeners.get(model) ?? []);
    this.#listeners.delete(model);
    for (const element of this.#elementsOf(model)) {
      element.remove();
    }
    this.#updateTitles();
  }

  /**
   * Asks for the names only and doesn't wait. Reloading the databases themselves hangs on the
   * 'DatabaseNamesRefreshed' listener.
   */
  refreshIndexedDB(): void {
    for (const model of this.#listeners.keys()) {
      void model.refreshDatabaseNames();
    }
  }

  /**
   * Rows of all models share one flat list, so the owner is told by identity. `filter` returns a
   * new array, which lets `modelRemoved` remove children while looping over it.
   */
  #elementsOf(model: IndexedDBModel): IDBDatabaseTreeElement[] {
    return (this.children() as IDBDatabaseTreeElement[]).filter(element => element.model === model);
  }

  /**
   * A title depends on the whole list, so one change can alter several. With databases `a`, `a`
   * and `b`, the row of `b` shows the bare name while both rows of `a` also get bucket and origin.
   */
  #updateTitles(): void {
    const elements = this.children() as IDBDatabaseTreeElement[];
    for (const element of elements) {
      const {databaseId} = element;
      const isUnique = elements.every(other => other === element || other.databaseId.name !== databaseId.name);
      element.setTitle(titleOf(databaseId, isUnique));
    }
  }

  #addDatabase(model: IndexedDBModel, databaseId: IDBDatabaseId): void {
    if (!this.#bucket || databaseId.inBucket(this.#bucket)) {
      // The row must be in the tree before the next two steps: titles are computed from the
      // children, and the loaded database is delivered to a row found among them.
      this.appendChild(new IDBDatabaseTreeElement(this.resourcesPanel, model, databaseId));
      this.#updateTitles();
      model.refreshDatabase(databaseId);
    }
  }
}

/** Tells databases of one name apart by where they are stored. */
function titleOf({name, storageBucket}: IDBDatabaseId, isUnique: boolean): string {
  // Missing parts are filtered out before joining, so a database `shop` in a bucket without a name
  // becomes `shop - ` and the origin, without a doubled separator.
  return isUnique
    ? name
    : [name, storageBucket.name, parseStorageKey(storageBucket.storageKey).origin].filter(Boolean).join(' - ');
}

/**
 * Starts as a row that can't be selected and becomes usable with the first `update`. Store rows
 * are kept by name, so a reload updates them in place and their views live on.
 */
export class IDBDatabaseTreeElement extends SidebarItemTreeElement {
  readonly model: IndexedDBModel;
  readonly databaseId: IDBDatabaseId;
  readonly #stores = new Map<string, IDBObjectStoreTreeElement>();
  /**
   * Undefined until the database was loaded once; `showContent` does nothing before that.
   */
  #report?: IndexedDBDatabaseView;
  /**
   * Second line of the tooltip. It is stored because title and version change independently and
   * either change rebuilds the whole tooltip.
   */
  #version = '';
  #view?: Widget;

  constructor(panel: SidebarHost, model: IndexedDBModel, databaseId: IDBDatabaseId) {
    super(panel, databaseId.name, false, 'indexed-db-database', 'database');
    this.model = model;
    this.databaseId = databaseId;
    this.selectable = false;
    this.setMenuItem(i18nString(UIStrings.refreshIndexeddb), 'refresh-indexeddb', () =>
      model.refreshDatabase(databaseId),
    );
  }

  override get itemURL(): string {
    const {storageBucket, name} = this.databaseId;
    // A bucket without a name leaves an empty segment between two slashes instead of dropping it.
    // Store and index rows append their names to this URL.
    return `indexedDB://${storageBucket.storageKey}/${storageBucket.name ?? ''}/${name}`;
  }

  setTitle(title: string): void {
    this.title = title;
    ARIAUtils.setLabel(this.listItemElement, title);
    this.#updateTooltip();
  }

  /** Long titles are cut off in the tree. */
  #updateTooltip(): void {
    // Before the first load the version is empty, and `trim` removes the line break left at the
    // end.
    this.tooltip = [this.title, this.#version].join('\n').trim();
  }

  update(database: IDBDatabaseInfo, entriesUpdated: boolean): void {
    if (this.#report) {
      this.#report.update(database);
    } else {
      this.#report = new IndexedDBDatabaseView(this.model, database);
      // From here on there is a report to show, so the row is made selectable before the selection
      // is restored.
      this.selectable = true;
      this.restoreSelection();
    }
    // Sorting works on a copy and compares code units, so a store `B` comes before a store `a`.
    for (const store of [...database.objectStores.values()].sort((a, b) => (a.name < b.name ? -1 : 1))) {
      let element = this.#stores.get(store.name);
      if (!element) {
        element = new IDBObjectStoreTreeElement(this.resourcesPanel, this, store);
        this.#stores.set(store.name, element);
        this.appendChild(element);
      }
      // Runs for new rows too, since the constructor adds neither index rows nor a tooltip.
      element.update(store, entriesUpdated);
    }
    // Must come before the size check below, which would otherwise count stores that no longer
    // exist and miss that the database is empty.
    removeMissing(this.#stores, database.objectStores);
    const version = {PH1: String(database.version)};
    this.#version = this.#stores.size
      ? i18nString(UIStrings.versionS, {...version})
      : i18nString(UIStrings.versionSEmpty, {...version});
    this.#updateTooltip();
  }

  indexedDBContentUpdated(storeName: string): void {
    this.#stores.get(storeName)?.markNeedsRefresh();
  }

  protected override showContent(): void {
    if (this.#report) {
      // Wrapped once and reused. Later updates go to `#report` itself, so the wrapper needn't be
      // replaced.
      this.#view ??= asWidget(this.#report, 'indexeddb-data');
      this.showView(this.#view, 'indexed-db');
    }
  }
}

export class IDBObjectStoreTreeElement extends SidebarItemTreeElement {
  readonly #database: IDBDatabaseTreeElement;
  readonly #indexes = new Map<string, IDBIndexTreeElement>();
  /**
   * Replaced by each `update`. Index rows read it to give their views the current store.
   */
  objectStore: IDBObjectStoreInfo;
  /**
   * Undefined until the row is first shown; the optional calls below skip stores that were never
   * opened.
   */
  view?: IndexedDBDataView;

  constructor(panel: SidebarHost, database: IDBDatabaseTreeElement, objectStore: IDBObjectStoreInfo) {
    super(panel, objectStore.name, false, 'indexed-db-object-store', 'table');
    this.#database = database;
    this.objectStore = objectStore;
    this.setMenuItem(i18nString(UIStrings.clear), 'clear', async () => {
      succeeded(await database.model.clearObjectStore(database.databaseId, objectStore.name));
      // Read after the wait, since a reload may have replaced the store meanwhile. `true` makes
      // the existing views of the store and its indexes update.
      this.update(this.objectStore, true);
    });
  }

  override get itemURL(): string {
    return `${this.#database.itemURL}/${this.objectStore.name}`;
  }

  update(objectStore: IDBObjectStoreInfo, entriesUpdated: boolean): void {
    // Set before the loop, because each index row reads the store from here when it updates its
    // view.
    this.objectStore = objectStore;
    for (const index of objectStore.indexes.values()) {
      let element = this.#indexes.get(index.name);
      if (!element) {
        element = new IDBIndexTreeElement(this.resourcesPanel, this, index);
        this.#indexes.set(index.name, element);
        this.appendChild(element);
      }
      element.update(index, entriesUpdated);
    }
    removeMissing(this.#indexes, objectStore.indexes);
    this.expand();
    if (entriesUpdated) {
      // Null stands for the store's own entries, as opposed to those of an index.
      this.view?.update(objectStore, null);
    }
    this.tooltip = tooltipOf(objectStore.keyPath, objectStore.autoIncrement && 'autoIncrement');
  }

  markNeedsRefresh(): void {
    // Store and index rows both have a `view`, so one loop covers them all. A change to the
    // store's entries concerns its indexes as well.
    for (const {view} of [this, ...this.#indexes.values()]) {
      view?.markNeedsRefresh();
    }
  }

  refreshObjectStore(): void {
    for (const {view} of [this, ...this.#indexes.values()]) {
      view?.refreshData();
    }
  }

  /**
   * Index rows get their views from here too. Through the callback, a refresh requested in one
   * view reaches every open view of this store.
   */
  createView(index: IDBIndexInfo | null): IndexedDBDataView {
    return new IndexedDBDataView(this.#database.model, this.#database.databaseId, this.objectStore, index, () =>
      this.refreshObjectStore(),
    );
  }

  override onunbind(): void {
    this.view?.clear();
  }

  protected override showContent(): void {
    this.view ??= this.createView(null);
    this.showView(this.view, 'indexed-db');
  }
}

export class IDBIndexTreeElement extends SidebarItemTreeElement {
  readonly #store: IDBObjectStoreTreeElement;
  #index: IDBIndexInfo;
  view?: IndexedDBDataView;

  constructor(panel: SidebarHost, store: IDBObjectStoreTreeElement, index: IDBIndexInfo) {
    super(panel, index.name, false, 'indexed-db');
    this.#store = store;
    this.#index = index;
  }

  override get itemURL(): string {
    return `${this.#store.itemURL}/${this.#index.name}`;
  }

  update(index: IDBIndexInfo, entriesUpdated: boolean): void {
    // Kept even when no entries changed, so that a view made later starts from the current index.
    this.#index = index;
    if (entriesUpdated) {
      this.view?.update(this.#store.objectStore, index);
    }
    this.tooltip = tooltipOf(index.keyPath, index.unique && 'unique', index.multiEntry && 'multiEntry');
  }

  override onunbind(): void {
    this.view?.clear();
  }

  protected override showContent(): void {
    this.view ??= this.#store.createView(this.#index);
    this.showView(this.view, 'indexed-db');
  }
}

/**
 * Deleting from a Map during iteration skips no other entry. Both maps have to be keyed by the
 * same names.
 */
function removeMissing(elements: Map<string, SidebarItemTreeElement>, present: ReadonlyMap<string, unknown>): void {
  for (const [name, element] of elements) {
    if (!present.has(name)) {
      elements.delete(name);
      element.remove();
    }
  }
}

/**
 * Puts each part that applies on its own line. Key path `id` with 'unique' gives `Key path: "id"`
 * and below it `unique`; a null key path and false flags are filtered out, which can leave an
 * empty string.
 */
function tooltipOf(keyPath: KeyPath, ...flags: Array<string | false>): string {
  const path = keyPathStringFromIDBKeyPath(keyPath);
  return [path && i18nString(UIStrings.keyPathS, {PH1: path}), ...flags].filter(Boolean).join('\n');
}
