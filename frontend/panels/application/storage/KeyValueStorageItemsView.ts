import {Console} from '#core/common/events/Console.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
import type {StorageMetadataView} from '#panels/application/components/StorageMetadataView.ts';
import type {EditEventDetail} from '#ui/legacy/components/data_grid/DataGridElement.ts';
import {PreviewFactory} from '#ui/legacy/components/source_frame/PreviewFactory.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import {Directives, html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {StorageItemsView} from './StorageItemsView.ts';
import '#ui/legacy/components/data_grid/DataGridElement.ts';

const UIStrings = {
  key: 'Key',
  value: 'Value',
  numberOfEntries: 'Number of entries shown in table: {PH1}',
  noValueSelected: 'No value selected',
  selectAValueToPreview: 'Select a value to preview',
  keyIsTaken: 'Nothing was changed, because there already is an entry “{PH1}”.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/storage/KeyValueStorageItemsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_CELL_LENGTH = 4096;

export interface StorageItem {
  key: string;
  value: string;
}

type Row = Element & {item?: StorageItem};

/** An editable table of keys and values, above a preview of the selected value. */
export abstract class KeyValueStorageItemsView extends StorageItemsView {
  readonly #name: string;
  readonly #gridPane = new VBox();
  readonly #previewPane = new VBox();
  /** In display order. An item keeps its identity, and so its row, while it is edited, renamed or reloaded. */
  #items = new Map<string, StorageItem>();
  /** Those that match the filter. */
  #shownItems = new Map<string, StorageItem>();
  /** For rows, as `#shownItems`. */
  #rowTest: ((row: Row) => boolean) | null = null;
  #selectedKey: string | null = null;
  #previewed: StorageItem | null = null;
  #editable = true;
  #ascending = true;
  /** Counts finished edits. It is part of the markup, so that the grid redraws a row whose edit was refused. */
  #revision = 0;
  #lastRequest = 0;

  constructor(name: string, metadataView?: StorageMetadataView) {
    super(metadataView);
    this.#name = name;
    this.#gridPane.setMinimumSize(0, 50);
    this.#previewPane.setMinimumSize(0, 50);
    this.#previewPane.element.setAttribute('jslog', `${VisualLogging.pane('preview').track({resize: true})}`);
    const split = new SplitWidget(false, true, `${name}-split-view-state`);
    split.setMainWidget(this.#gridPane);
    split.setSidebarWidget(this.#previewPane);
    split.show(this.element);
    this.#showPreview(null);
  }

  /** Null after a failure. */
  protected abstract loadItems(): Promise<StorageItem[] | null>;
  /** Like `removeItem`, tells whether the target took the change, and reports it if not. */
  protected abstract setItem(key: string, value: string): Promise<boolean>;
  protected abstract removeItem(key: string): Promise<boolean>;
  protected abstract createPreview(key: string, value: string): Promise<Widget | null>;

  protected isEditAllowed(_columnId: string, _newText: string): boolean {
    return true;
  }

  /** Removes the old entry only after the new one has been stored. */
  protected async renameItem(oldKey: string, newKey: string, value: string): Promise<boolean> {
    return (await this.setItem(newKey, value)) && (await this.removeItem(oldKey));
  }

  /** Only the answer to the latest call is shown. */
  override async refreshItems(): Promise<void> {
    const request = ++this.#lastRequest;
    const items = await this.loadItems();
    if (items && request === this.#lastRequest) {
      this.#showItems(items);
    }
  }

  protected override filterChanged(): void {
    this.#itemsChanged();
    this.#announceCount();
  }

  keys(): string[] {
    return [...this.#shownItems.keys()];
  }

  protected set editable(editable: boolean) {
    this.#editable = editable;
    this.setCanDeleteAll(editable);
    this.requestUpdate();
  }

  protected itemsCleared(): void {
    this.#items.clear();
    this.#itemsChanged();
  }

  protected itemRemoved(key: string): void {
    this.#items.delete(key);
    this.#itemsChanged();
  }

  /** A new key goes to the end until the next refresh. */
  protected itemSet(key: string, value: string): void {
    this.#items.set(key, Object.assign(this.#items.get(key) ?? {key}, {value}));
    this.#itemsChanged();
  }

  override performUpdate(): void {
    const editable = this.#editable;
    const renderRow = (item: StorageItem) => html`<tr .item=${item} ?selected=${item.key === this.#selectedKey}>
      <td>${item.key}</td>
      <td data-value=${item.value.length > MAX_CELL_LENGTH ? item.value : nothing}>${item.value.slice(0, MAX_CELL_LENGTH)}</td>
    </tr>`;
    render(
      html`<rorezuvu-data-grid name=${`${this.#name}-datagrid-with-preview`} striped style="flex: auto; min-height: 0"
        .rowTest=${this.#rowTest}
        @select=${({detail}: CustomEvent<Row | null>) => this.#select(detail?.item?.key ?? null)}
        @sort=${({detail}: CustomEvent<{ascending: boolean}>) => this.#sortChanged(detail.ascending)}
        @create=${({detail}: CustomEvent<Partial<StorageItem>>) => this.#create(detail)}
        @edit=${({detail}: CustomEvent<EditEventDetail>) => this.#edit(detail)}
        @delete=${({detail}: CustomEvent<Row>) => detail.item && this.removeItem(detail.item.key)}
        @refresh=${() => this.refreshItems()}
      >
        <table data-revision=${this.#revision}>
          <tr>
            <th id="key" sortable weight="30" ?editable=${editable}>${i18nString(UIStrings.key)}</th>
            <th id="value" long weight="70" ?editable=${editable}>${i18nString(UIStrings.value)}</th>
          </tr>
          ${Directives.repeat(this.#items.values(), item => item, renderRow)}
          ${editable ? html`<tr placeholder></tr>` : nothing}
        </table>
      </rorezuvu-data-grid>`,
      this.#gridPane.element,
    );
  }

  #sortChanged(ascending: boolean): void {
    this.#ascending = ascending;
  }

  #showItems(items: StorageItem[]): void {
    items.sort((a, b) => (a.key < b.key === this.#ascending ? -1 : 1));
    this.#items = new Map(items.map(item => [item.key, Object.assign(this.#items.get(item.key) ?? item, item)]));
    this.#itemsChanged();
    this.#announceCount();
  }

  #announceCount(): void {
    ARIAUtils.alert(i18nString(UIStrings.numberOfEntries, {PH1: this.#shownItems.size}));
  }

  #itemsChanged(): void {
    const shown = this.filter([...this.#items.values()], ({key, value}) => `${key} ${value}`);
    const shownItems = new Map(shown.map(item => [item.key, item]));
    this.#shownItems = shownItems;
    this.#rowTest = this.hasFilter() ? ({item}) => !item || shownItems.has(item.key) : null;
    this.#select(this.#selectedKey);
  }

  #select(key: string | null): void {
    const item = key === null ? undefined : this.#shownItems.get(key);
    this.#selectedKey = item?.key ?? null;
    this.setCanDeleteSelected(this.#editable && Boolean(item));
    this.requestUpdate();
    const wanted = item?.value ? {...item} : null;
    if (wanted?.key === this.#previewed?.key && wanted?.value === this.#previewed?.value) {
      return;
    }
    this.#previewed = wanted;
    if (wanted) {
      void this.createPreview(wanted.key, wanted.value).then(
        preview => this.#previewed === wanted && this.#showPreview(preview),
      );
    } else {
      this.#showPreview(null);
    }
  }

  #showPreview(preview: Widget | null): void {
    this.#previewPane.detachChildWidgets();
    (
      preview ?? new EmptyWidget(i18nString(UIStrings.noValueSelected), i18nString(UIStrings.selectAValueToPreview))
    ).show(this.#previewPane.element);
  }

  async #create({key = '', value = ''}: Partial<StorageItem>): Promise<void> {
    // The empty row also reports an edit when it is left without input.
    if (key || value) {
      await this.#finishEdit(this.isEditAllowed('key', key) && this.#isFree(key) && this.setItem(key, value));
      this.#select(this.#selectedKey ?? key);
    }
  }

  async #edit({node, columnId, newText}: EditEventDetail): Promise<void> {
    const {item} = node as Row;
    const text = String(newText);
    if (!item || !this.isEditAllowed(columnId, text)) {
      await this.#finishEdit(false);
    } else if (columnId === 'value') {
      // It is stored again if the entry gets a new key before the target has reported the value.
      item.value = text;
      await this.#finishEdit(this.setItem(item.key, text));
    } else if (text !== item.key) {
      if (!this.#isFree(text)) {
        await this.#finishEdit(false);
        return;
      }
      // The row takes the new key at once, since the editing may go on in its value.
      const oldKey = item.key;
      item.key = text;
      this.#items = new Map([...this.#items.values()].map(item => [item.key, item]));
      this.#selectedKey = text;
      this.#itemsChanged();
      await this.#finishEdit(this.renameItem(oldKey, text, item.value));
    }
  }

  /** A new or renamed entry never replaces another one, whose value would be lost. */
  #isFree(key: string): boolean {
    const isTaken = this.#items.has(key);
    if (isTaken) {
      Console.instance().error(i18nString(UIStrings.keyIsTaken, {PH1: key}));
    }
    return !isTaken;
  }

  async #finishEdit(isDone: Promise<boolean> | false): Promise<void> {
    if (!(await isDone)) {
      await this.refreshItems();
    }
    this.#revision++;
    this.requestUpdate();
  }
}

/** Shows a stored text as a tree if it is JSON, otherwise as plain text. */
export function previewOfText(url: string, text: string): Promise<Widget | null> {
  return PreviewFactory.createPreview(StaticContentProvider.fromString(url, resourceTypes.XHR, text), 'text/plain');
}
