import JSON5 from 'json5';
import * as i18n from '#core/i18n/i18n.ts';
import {fulfilled, succeeded} from '#panels/application/outcomes.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {ExtensionStorage} from './ExtensionStorageModel.ts';
import {KeyValueStorageItemsView, previewOfText, type StorageItem} from './KeyValueStorageItemsView.ts';

const UIStrings = {
  extensionStorageItemsCleared: 'Extension Storage Items cleared',
} as const;
const str_ = i18n.registerUIStrings('panels/application/storage/ExtensionStorageItemsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Parses a text as JSON5. A text that is not valid JSON5 stays a string. */
export function parseValue(text: string): unknown {
  try {
    return JSON5.parse(text);
  } catch {
    return text;
  }
}

/** The entries of an extension's storage area. It has no events, so every change is followed by a refresh. */
export class ExtensionStorageItemsView extends KeyValueStorageItemsView {
  #storage!: ExtensionStorage;

  constructor(storage: ExtensionStorage) {
    super('extension-storage');
    this.element.setAttribute('jslog', `${VisualLogging.pane('extension-storage-data')}`);
    this.setStorage(storage);
  }

  setStorage(storage: ExtensionStorage): void {
    this.#storage = storage;
    this.editable = storage.storageArea !== 'managed';
    this.itemsCleared();
    void this.refreshItems();
  }

  protected override async loadItems(): Promise<StorageItem[] | null> {
    const storage = this.#storage;
    try {
      return Object.entries(await storage.getItems()).map(([key, value]) => ({
        key,
        value: typeof value === 'string' ? value : JSON.stringify(value),
      }));
    } catch (error) {
      // A page that leaves answers nothing more, which is no refusal.
      if (!storage.model.target().isDisposed()) {
        succeeded((error as Error).message);
      }
      return null;
    }
  }

  protected override setItem(key: string, text: string): Promise<boolean> {
    return this.#change(storage => storage.setItem(key, parseValue(text)));
  }

  protected override removeItem(key: string): Promise<boolean> {
    return this.#change(storage => storage.removeItem(key));
  }

  /** Moves the stored value itself. Parsing the displayed text would turn the string "123" into a number. */
  protected override renameItem(oldKey: string, newKey: string): Promise<boolean> {
    return this.#change(async storage => {
      await storage.setItem(newKey, (await storage.getItems([oldKey]))[oldKey]);
      await storage.removeItem(oldKey);
    });
  }

  override async deleteAllItems(): Promise<void> {
    if (this.#storage.storageArea !== 'managed' && (await this.#change(storage => storage.clear()))) {
      ARIAUtils.alert(i18nString(UIStrings.extensionStorageItemsCleared));
    }
  }

  protected override createPreview(key: string, value: string): Promise<Widget | null> {
    return previewOfText(
      `extension-storage://${this.#storage.extensionId}/${this.#storage.storageArea}/preview/${key}`,
      value,
    );
  }

  async #change(operation: (storage: ExtensionStorage) => Promise<void>): Promise<boolean> {
    const isDone = await fulfilled(operation(this.#storage));
    if (isDone) {
      await this.refreshItems();
    }
    return isDone;
  }
}
