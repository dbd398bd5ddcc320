/*
 * Lists the entries of one DOM storage and can be pointed at another one without being rebuilt.
 * Edits are sent to the storage as commands, and the storage's events update the rows; clearing
 * everything also reloads the list. The overrides turn the error, or undefined, that the storage
 * returns into a boolean for the base class.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {succeeded} from '#panels/application/outcomes.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {DOMStorage} from './DOMStorageModel.ts';
import {KeyValueStorageItemsView, previewOfText, type StorageItem} from './KeyValueStorageItemsView.ts';

const UIStrings = {
  domStorageItemsCleared: 'DOM Storage Items cleared',
  theStorageItemWasDeleted: 'The storage item was deleted.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/storage/DOMStorageItemsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The entries of a local or session storage. The list follows the storage's events. */
export class DOMStorageItemsView extends KeyValueStorageItemsView {
  /**
   * Assigned by `setStorage`, which the constructor calls. The type checker doesn't follow that
   * call, hence the `!`.
   */
  #storage!: DOMStorage;
  #listeners: EventDescriptor[] = [];

  constructor(storage: DOMStorage) {
    super('dom-storage');
    this.setStorage(storage);
  }

  setStorage(storage: DOMStorage): void {
    // Without this, events of the former storage would still change the rows of the new one.
    removeEventListeners(this.#listeners);
    this.#storage = storage;
    this.element.setAttribute(
      'jslog',
      `${VisualLogging.pane(storage.isLocalStorage ? 'local-storage-data' : 'session-storage-data')}`,
    );
    this.metadataView.setStorageKey(storage.storageKey);
    // Empties the list at once, since the new entries arrive only with the asynchronous reload at
    // the end.
    this.itemsCleared();
    // A hidden view catches up when it is shown.
    const onSet = ({data}: {data: StorageItem}) => this.isShowing() && this.itemSet(data.key, data.value);
    this.#listeners = [
      storage.addEventListener('DOMStorageItemAdded', onSet),
      storage.addEventListener('DOMStorageItemUpdated', onSet),
      storage.addEventListener('DOMStorageItemsCleared', () => {
        if (this.isShowing()) {
          this.itemsCleared();
          ARIAUtils.alert(i18nString(UIStrings.domStorageItemsCleared));
        }
      }),
      storage.addEventListener('DOMStorageItemRemoved', ({data}) => {
        if (this.isShowing()) {
          this.itemRemoved(data.key);
          ARIAUtils.alert(i18nString(UIStrings.theStorageItemWasDeleted));
        }
      }),
    ];
    void this.refreshItems();
  }

  protected override async loadItems(): Promise<StorageItem[] | null> {
    // A failed read stays null, whereas an empty storage gives an empty array. The pair ['a', '1']
    // becomes {key: 'a', value: '1'}.
    return (await this.#storage.getItems())?.map(([key, value]) => ({key, value})) ?? null;
  }

  protected override async setItem(key: string, value: string): Promise<boolean> {
    return succeeded(await this.#storage.setItem(key, value));
  }

  protected override async removeItem(key: string): Promise<boolean> {
    return succeeded(await this.#storage.removeItem(key));
  }

  protected override async renameItem(oldKey: string, newKey: string, value: string): Promise<boolean> {
    // The view may be pointed at another storage between the two commands.
    const storage = this.#storage;
    // Writes first, then removes. `??` runs the removal only if the write returned undefined, so
    // when renaming 'a' to 'b' fails for lack of room, 'a' is still there.
    return succeeded((await storage.setItem(newKey, value)) ?? (await storage.removeItem(oldKey)));
  }

  override async deleteAllItems(): Promise<void> {
    if (succeeded(await this.#storage.clear())) {
      await this.refreshItems();
    }
  }

  protected override createPreview(key: string, value: string): Promise<Widget | null> {
    // The prefix names the kind of storage, so equal keys in local and session storage get
    // different names.
    return previewOfText(`${this.#storage.isLocalStorage ? 'localstorage' : 'sessionstorage'}://${key}`, value);
  }
}
