/*
 * Provides the frame around a table of stored items: a toolbar to refresh, filter and delete, with
 * the metadata view below. Subclasses supply the items and their deletion, while this class keeps
 * the filter and decides when to ask for data. Showing the view or pressing Refresh asks the
 * target again; typing in the filter only has the subclass reapply it to what it already holds.
 * Subclasses pass their items through `filter` and switch the delete buttons as their content and
 * selection change.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {escapeForRegExp} from '#core/platform/StringUtilities.ts';
import {StorageMetadataView} from '#panels/application/components/StorageMetadataView.ts';
import {addToolbarButton, createTopToolbar} from '#panels/application/components/topToolbar.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';

const UIStrings = {
  refresh: 'Refresh',
  tableRefreshed: 'Table refreshed',
  clearAll: 'Clear All',
  deleteSelected: 'Delete Selected',
} as const;
const str_ = i18n.registerUIStrings('panels/application/storage/StorageItemsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The toolbar, filter and metadata that all tables of stored items share. */
export abstract class StorageItemsView extends VBox {
  protected readonly metadataView: StorageMetadataView;
  /**
   * Field initializers run right after `super()`, so `element` already exists here.
   */
  readonly #toolbar = createTopToolbar(this.element);
  readonly #deleteAllButton: ToolbarButton;
  readonly #deleteSelectedButton: ToolbarButton;
  /**
   * Null means that no filter is set and all items pass.
   */
  #filter: RegExp | null = null;

  constructor(metadataView = new StorageMetadataView()) {
    super();
    this.element.classList.add('storage-view');
    addToolbarButton(
      this.#toolbar,
      i18nString(UIStrings.refresh),
      'refresh',
      'storage-items-view.refresh',
      async () => {
        // The announcement waits for the items, so it isn't made if the refresh fails.
        await this.refreshItems();
        ARIAUtils.alert(i18nString(UIStrings.tableRefreshed));
      },
    );
    const filter = new ToolbarFilter(undefined, 0.4);
    filter.addEventListener('TextChanged', ({data}) => {
      // The text is matched literally and in any case: "a.b" finds "A.B" but not "axb". Without
      // the `g` flag, `test` keeps no position between items, so one expression can serve a whole
      // list.
      this.#filter = data ? new RegExp(escapeForRegExp(data), 'i') : null;
      this.filterChanged();
    });
    this.#toolbar.appendToolbarItem(filter);
    this.#toolbar.appendSeparator();
    this.#deleteAllButton = addToolbarButton(
      this.#toolbar,
      i18nString(UIStrings.clearAll),
      'clear',
      'storage-items-view.clear-all',
      () => this.deleteAllItems(),
    );
    this.#deleteSelectedButton = addToolbarButton(
      this.#toolbar,
      i18nString(UIStrings.deleteSelected),
      'cross',
      'storage-items-view.delete-selected',
      () => this.deleteSelectedItem(),
    );
    this.setCanDeleteSelected(false);
    this.metadataView = metadataView;
    this.element.append(metadataView);
  }

  /** Asks the target. */
  abstract refreshItems(): Promise<void>;
  /** Applies the filter to what the target has answered before. */
  protected abstract filterChanged(): void;
  abstract deleteAllItems(): Promise<void>;

  /**
   * Acts on the first data grid inside the element and does nothing if there is none.
   */
  deleteSelectedItem(): void {
    this.element.querySelector('rorezuvu-data-grid')?.deleteSelectedRow();
  }

  override wasShown(): void {
    super.wasShown();
    void this.refreshItems();
  }

  /**
   * Returns a new array in the same order. With "ab" typed, items with the texts "Abc" and "xyz"
   * give only the first.
   */
  protected filter<T>(items: readonly T[], textOf: (item: T) => string): T[] {
    return items.filter(item => this.#filter?.test(textOf(item)) ?? true);
  }

  protected hasFilter(): boolean {
    return this.#filter !== null;
  }

  protected setCanDeleteAll(enabled: boolean): void {
    this.#deleteAllButton.setEnabled(enabled);
  }

  protected setCanDeleteSelected(enabled: boolean): void {
    this.#deleteSelectedButton.setEnabled(enabled);
  }

  /**
   * Changes the look only; a click still calls `deleteAllItems`.
   */
  protected setDeleteAllLook(title: string, glyph: string): void {
    this.#deleteAllButton.setTitle(title);
    this.#deleteAllButton.setGlyph(glyph);
  }

  protected appendToolbarItem(item: ToolbarItem): void {
    this.#toolbar.appendToolbarItem(item);
  }
}
