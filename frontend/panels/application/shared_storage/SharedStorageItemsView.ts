/*
 * Shows the entries of one origin's shared storage as an editable list, together with a report on
 * its metadata. Both views work on the same `SharedStorageForOrigin`. Loading the list also
 * refreshes the report, so the numbers follow the entries. Edits and deletions go to the browser
 * first; then one shared step reloads the list, announces a success and turns the error into a
 * boolean. Changes reported by the storage reload the list as well, though only while it is
 * showing.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {StorageMetadataView} from '#panels/application/components/StorageMetadataView.ts';
import {icon, localTime, renderIconActionButton, row} from '#panels/application/components/templates.ts';
import {succeeded} from '#panels/application/outcomes.ts';
import {KeyValueStorageItemsView, type StorageItem} from '#panels/application/storage/KeyValueStorageItemsView.ts';
import {JSONView} from '#ui/legacy/components/source_frame/JSONView.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {html} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {SharedStorageForOrigin} from './SharedStorageModel.ts';

const UIStrings = {
  sharedStorage: 'Shared storage',
  creationTime: 'Creation Time',
  notYetCreated: 'Not yet created',
  numberOfEntries: 'Number of Entries',
  numberOfBytesUsed: 'Number of Bytes Used',
  entropyBudgetForFencedFrames: 'Entropy Budget for Fenced Frames',
  budgetExplanation: 'Remaining data leakage allowed within a 24-hour period for this origin in bits of entropy',
  resetBudget: 'Reset Budget',
  sharedStorageFilteredItemsCleared: 'Shared Storage filtered items cleared',
  sharedStorageItemsCleared: 'Shared Storage items cleared',
  theStorageItemWasEdited: 'The storage item was edited.',
  theStorageItemWasDeleted: 'The storage item was deleted.',
  theStorageItemEditWas: 'The storage item edit was canceled.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/shared_storage/SharedStorageItemsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export class SharedStorageMetadataView extends StorageMetadataView {
  readonly #storage: SharedStorageForOrigin;
  /**
   * Null until the first refresh, and again when the browser returns no metadata. The report then
   * falls back to zeros.
   */
  #metadata: Protocol.Storage.SharedStorageMetadata | null = null;

  constructor(storage: SharedStorageForOrigin) {
    super();
    this.#storage = storage;
    this.setStorageKey(storage.securityOrigin);
  }

  /**
   * The constructor doesn't load anything; the items view calls this with each load of the
   * entries. The metadata must be stored before drawing, because the report is rendered from the
   * field.
   */
  async refresh(): Promise<void> {
    this.#metadata = await this.#storage.getMetadata();
    this.draw();
  }

  override getTitle(): string {
    return i18nString(UIStrings.sharedStorage);
  }

  protected override renderReportContent(): unknown {
    // The defaults cover missing metadata as well as single missing fields. A creation time of 0
    // is falsy and becomes the "Not yet created" text, while 0 entries or bytes appear as plain
    // numbers.
    const {creationTime = 0, length = 0, bytesUsed = 0, remainingBudget = 0} = this.#metadata ?? {};
    const resetBudget = async () => {
      // The refresh follows whether or not the browser reported an error, so the report shows the
      // budget that is really left.
      succeeded(await this.#storage.resetBudget());
      await this.refresh();
    };
    return [
      super.renderReportContent(),
      row(
        i18nString(UIStrings.creationTime),
        creationTime ? localTime(creationTime) : i18nString(UIStrings.notYetCreated),
      ),
      row(i18nString(UIStrings.numberOfEntries), length),
      row(i18nString(UIStrings.numberOfBytesUsed), bytesUsed),
      row(
        html`<span class="line">${i18nString(UIStrings.entropyBudgetForFencedFrames)}${icon('info', 'subtle', i18nString(UIStrings.budgetExplanation))}</span>`,
        html`<span class="line">${remainingBudget}${renderIconActionButton('undo', i18nString(UIStrings.resetBudget), resetBudget, 'reset-entropy-budget')}</span>`,
      ),
    ];
  }
}

// The platform refuses to construct an element class that isn't registered, so this has to run
// before the items view creates its first report.
customElements.define('rorezuvu-shared-storage-metadata-view', SharedStorageMetadataView);

export class SharedStorageItemsView extends KeyValueStorageItemsView {
  readonly #storage: SharedStorageForOrigin;
  readonly #metadataView: SharedStorageMetadataView;

  constructor(storage: SharedStorageForOrigin) {
    // Created before `super()`, which takes it as an argument; `this` can't be used until that
    // call returns. The local name lets the same instance be kept in a field afterwards.
    const metadataView = new SharedStorageMetadataView(storage);
    super('shared-storage-items-view', metadataView);
    this.#storage = storage;
    this.#metadataView = metadataView;
    this.element.setAttribute('jslog', `${VisualLogging.pane('shared-storage-data')}`);
    // While the view is hidden the event does nothing, which saves requests for a list that isn't
    // on the screen.
    storage.addEventListener('SharedStorageChanged', () => this.isShowing() && this.refreshItems());
    this.requestUpdate();
  }

  protected override async loadItems(): Promise<StorageItem[] | null> {
    // Both requests run at once, and the list waits for the report too. Only the entries are taken
    // from the results.
    const [entries] = await Promise.all([this.#storage.getEntries(), this.#metadataView.refresh()]);
    return entries;
  }

  /** With a filter, deletes only the entries that it shows. */
  override async deleteAllItems(): Promise<void> {
    if (this.hasFilter()) {
      // Sends the deletions together. Each gives undefined or an error, so `[undefined, 'failed',
      // undefined]` yields 'failed': no success is announced, although two entries are gone. The
      // reload in `#finish` shows what remains.
      const errors = await Promise.all(this.keys().map(key => this.#storage.deleteEntry(key)));
      await this.#finish(errors.find(Boolean), i18nString(UIStrings.sharedStorageFilteredItemsCleared));
    } else {
      await this.#finish(await this.#storage.clear(), i18nString(UIStrings.sharedStorageItemsCleared));
    }
  }

  protected override async setItem(key: string, value: string): Promise<boolean> {
    // Passing false for `ignoreIfPresent` lets the new value replace the one stored under the key.
    return await this.#finish(
      await this.#storage.setEntry(key, value, false),
      i18nString(UIStrings.theStorageItemWasEdited),
    );
  }

  protected override async removeItem(key: string): Promise<boolean> {
    return await this.#finish(await this.#storage.deleteEntry(key), i18nString(UIStrings.theStorageItemWasDeleted));
  }

  protected override isEditAllowed(columnId: string, newText: string): boolean {
    // Only an empty key is refused: ('key', '') gives false, while ('value', '') gives true, so a
    // value may be emptied.
    const isAllowed = columnId !== 'key' || newText !== '';
    if (!isAllowed) {
      ARIAUtils.alert(i18nString(UIStrings.theStorageItemEditWas));
    }
    return isAllowed;
  }

  protected override async createPreview(key: string, value: string): Promise<Widget> {
    return JSONView.createViewSync({key, value});
  }

  /**
   * Common end of the changes made here. It reloads first, even after an error, so that the list
   * shows the browser's state and not the attempted edit. The result is false if there was an
   * error, and then no success is announced.
   */
  async #finish(error: string | undefined, announcement: string): Promise<boolean> {
    await this.refreshItems();
    if (!error) {
      ARIAUtils.alert(announcement);
    }
    return succeeded(error);
  }
}
