/*
 * Shows entries in a grid, one page at a time, with a toolbar above and a summary below. Paging,
 * filtering, refreshing and `update` all end in `#showPage`, which starts two independent loads,
 * one for the rows and one for the summary. Both carry a request number and drop their result if
 * `#lastRequest` has moved on, so a slow reply can't overwrite a newer one. Deleting or clearing
 * goes through the model and then calls `#refreshObjectStore`, which is expected to lead back to
 * `refreshData`. The selection is carried across loads by primary key, with `#fallback` naming the
 * row to take otherwise.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {addToolbarButton, createTopToolbar} from '#panels/application/components/topToolbar.ts';
import {succeeded} from '#panels/application/outcomes.ts';
import {DataGridImpl} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import {ObjectPropertiesSection} from '#ui/legacy/components/object_ui/ObjectPropertiesSection.ts';
import {createIconLabel} from '#ui/legacy/controls/RorEzuvuIconLabel.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {IDBDatabaseId, IDBDataEntry, IDBIndexInfo, IDBObjectStoreInfo, KeyPath} from './IDBDatabaseInfo.ts';
import type {IndexedDBModel} from './IndexedDBModel.ts';
import {indexOfKey, isExactKey, keyPathStringFromIDBKeyPath} from './keys.ts';

const UIStrings = {
  filterByKey: 'Start from key',
  refresh: 'Refresh',
  clearObjectStore: 'Clear object store',
  deleteSelected: 'Delete selected',
  showPreviousPage: 'Show previous page',
  showNextPage: 'Show next page',
  dataMayBeStale: 'Data may be stale',
  someEntriesMayHaveBeenModified: 'The page has changed this store since it was loaded here',
  key: 'Key',
  primaryKey: 'Primary key',
  value: 'Value',
  expandRecursively: 'Expand recursively',
  collapse: 'Collapse',
  totalEntriesS: 'Total entries: {PH1}',
  keyGeneratorValueS: 'Key generator value: {PH1}',
  titleWithKeyPath: '{PH1} (Key path: {PH2})',
} as const;
const str_ = i18n.registerUIStrings('panels/application/indexed_db/IndexedDBDataView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Both the size of a request and the step of the page buttons. If the two differed, turning pages
 * would skip or repeat entries.
 */
const PAGE_SIZE = 50;

/**
 * One row of the grid. `number` is the entry's position in the whole result, counted from 0, so
 * the second page starts at 50.
 */
export class IndexedDBDataGridNode extends DataGridNode {
  readonly number: number;
  readonly entry: IDBDataEntry;
  /**
   * Null until the value cell has been created, so the context menu has to allow for that.
   */
  valueObjectPresentation: ObjectPropertiesSection | null = null;

  constructor(number: number, entry: IDBDataEntry) {
    super({number});
    this.number = number;
    this.entry = entry;
  }

  /**
   * The column ids here have to match those in `#createGrid`. The number comes from the data given
   * to `super`, while the other cells present remote objects; any id besides these and `key` shows
   * the primary key.
   */
  override createCell(columnId: string): HTMLElement {
    if (columnId === 'number') {
      return super.createCell(columnId);
    }
    const cell = this.createTD(columnId);
    if (columnId === 'value') {
      this.valueObjectPresentation = ObjectPropertiesSection.defaultObjectPropertiesSection(
        this.entry.value,
        undefined,
        true,
        true,
      );
      cell.append(this.valueObjectPresentation.element);
    } else {
      cell.append(
        ObjectPropertiesSection.defaultObjectPresentation(
          columnId === 'key' ? this.entry.key : this.entry.primaryKey,
          undefined,
          true,
          true,
        ),
      );
    }
    return cell;
  }
}

/** The entries of an object store, or of one of its indexes, page by page. */
export class IndexedDBDataView extends SimpleView {
  readonly #model: IndexedDBModel;
  readonly #databaseId: IDBDatabaseId;
  readonly #refreshObjectStore: () => void;
  readonly #clearButton: ToolbarButton;
  readonly #deleteButton: ToolbarButton;
  readonly #previousButton: ToolbarButton;
  readonly #nextButton: ToolbarButton;
  readonly #keyFilter = new ToolbarFilter(i18nString(UIStrings.filterByKey), 0.5);
  readonly #staleMarker: ToolbarItem;
  readonly #summary: HTMLElement;
  /**
   * Set by `update`, which the constructor calls, as is `#grid`.
   */
  #objectStore!: IDBObjectStoreInfo;
  #index: IDBIndexInfo | null = null;
  #grid!: DataGridImpl<IndexedDBDataGridNode>;
  #gridWidget?: Widget;
  /**
   * The key paths the current grid was built for, as JSON. The initial value is never valid JSON,
   * so the first `update` builds a grid.
   */
  #keyPaths = '';
  #skipCount = 0;
  /**
   * Raised by each load, deletion and `clear`. A reply counts only while its own number is still
   * the latest.
   */
  #lastRequest = 0;
  /** The row to select after the next load if the selected entry isn't on that page. */
  #fallback: 'first' | 'last' | null = null;
  /**
   * True while this view clears the store itself, which must not mark its data as stale.
   */
  #isClearing = false;

  /** `refreshObjectStore` reloads the views of the store and of all its indexes. */
  constructor(
    model: IndexedDBModel,
    databaseId: IDBDatabaseId,
    objectStore: IDBObjectStoreInfo,
    index: IDBIndexInfo | null,
    refreshObjectStore: () => void,
  ) {
    super('IndexedDB');
    this.#model = model;
    this.#databaseId = databaseId;
    this.#refreshObjectStore = refreshObjectStore;
    this.element.classList.add('indexed-db-data-view', 'storage-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('indexed-db-data-view')}`);

    const toolbar = createTopToolbar(this.element);
    addToolbarButton(toolbar, i18nString(UIStrings.refresh), 'refresh', 'refresh', () => this.refreshData());
    this.#clearButton = addToolbarButton(toolbar, i18nString(UIStrings.clearObjectStore), 'clear', 'clear-all', () =>
      this.#clearObjectStore(),
    );
    // Clearing empties the whole store, so it isn't offered in the view of an index.
    this.#clearButton.setEnabled(!index);
    this.#deleteButton = addToolbarButton(toolbar, i18nString(UIStrings.deleteSelected), 'bin', 'delete-selected', () =>
      this.#deleteEntry(this.#grid.selectedNode),
    );
    toolbar.appendSeparator();
    this.#previousButton = addToolbarButton(
      toolbar,
      i18nString(UIStrings.showPreviousPage),
      'chevron-left',
      'prev-page',
      () => this.#turnTo(this.#skipCount - PAGE_SIZE, 'last'),
    );
    this.#nextButton = addToolbarButton(toolbar, i18nString(UIStrings.showNextPage), 'chevron-right', 'next-page', () =>
      this.#turnTo(this.#skipCount + PAGE_SIZE, 'first'),
    );
    this.#previousButton.setEnabled(false);
    this.#nextButton.setEnabled(false);
    this.#keyFilter.addEventListener('TextChanged', () => {
      // Else the selected entry would stay in view, instead of the first one from the key on.
      this.#grid.selectedNode?.deselect();
      this.#turnTo(0, 'first');
    });
    toolbar.appendToolbarItem(this.#keyFilter);
    toolbar.appendSeparator();
    this.#staleMarker = new ToolbarItem(
      createIconLabel({
        title: i18nString(UIStrings.dataMayBeStale),
        iconName: 'warning',
        color: 'var(--icon-warning)',
        width: '16px',
        height: '16px',
      }),
    );
    this.#staleMarker.setTitle(i18nString(UIStrings.someEntriesMayHaveBeenModified));
    this.#staleMarker.setVisible(false);
    toolbar.appendToolbarItem(this.#staleMarker);
    this.#summary = this.element.createChild('div', 'storage-summary-bar') as HTMLElement;
    // Has to come last: it builds the grid in front of `#summary`, sets the state of
    // `#deleteButton` and reads the filter.
    this.update(objectStore, index);
  }

  /** Returns to the first page. */
  update(objectStore: IDBObjectStoreInfo, index: IDBIndexInfo | null): void {
    this.#objectStore = objectStore;
    this.#index = index;
    // Column titles and the primary key column depend on nothing but these paths. A store with key
    // path `id` gives `["id",null]` without an index and `["id","name"]` for an index on `name`.
    // While the text stays the same, the grid is kept, and its selection with it.
    const keyPaths = JSON.stringify([objectStore.keyPath, index?.keyPath]);
    if (keyPaths !== this.#keyPaths) {
      this.#keyPaths = keyPaths;
      this.#createGrid(objectStore, index);
    }
    this.#turnTo(0, 'first');
  }

  /**
   * Replaces the grid and its widget. The new grid is empty until the next load, which `update`
   * starts right afterwards.
   */
  #createGrid(objectStore: IDBObjectStoreInfo, index: IDBIndexInfo | null): void {
    const grid = new DataGridImpl<IndexedDBDataGridNode>({
      displayName: 'IndexedDB',
      columns: [
        {id: 'number', title: '#', width: '50px', fixedWidth: true},
        {id: 'key', title: keyTitle(i18nString(UIStrings.key), (index ?? objectStore).keyPath), weight: 1},
        ...(index
          ? [{id: 'primary-key', title: keyTitle(i18nString(UIStrings.primaryKey), objectStore.keyPath), weight: 1}]
          : []),
        {id: 'value', title: i18nString(UIStrings.value), weight: 3},
      ],
      deleteCallback: node => void this.#deleteEntry(node),
      refreshCallback: () => this.refreshData(),
    });
    grid.setStriped(true);
    grid.addEventListener('SelectedNode', this.#updateDeleteButton, this);
    grid.addEventListener('DeselectedNode', this.#updateDeleteButton, this);
    // The menu items appear only for a row whose value has a tree to expand; for others
    // `objectTreeElement` gives nothing to act on.
    grid.setRowContextMenuCallback((menu, {valueObjectPresentation}) => {
      const root = valueObjectPresentation?.objectTreeElement();
      if (root) {
        menu.revealSection().appendItem(i18nString(UIStrings.expandRecursively), () => void root.expandRecursively(), {
          jslogContext: 'expand-recursively',
        });
        menu
          .revealSection()
          .appendItem(i18nString(UIStrings.collapse), () => root.collapse(), {jslogContext: 'collapse'});
      }
    });
    this.#grid = grid;
    this.#gridWidget?.detach();
    this.#gridWidget = grid.asWidget();
    // Placed before the summary, so that the summary bar stays below a rebuilt grid as well.
    this.#gridWidget.show(this.element, this.#summary);
    this.#updateDeleteButton();
  }

  /**
   * Stays on the current page and sets no fallback, so a selected entry that has gone from the
   * page leaves nothing selected, unless a fallback is already pending.
   */
  refreshData(): void {
    this.#showPage(this.#skipCount);
  }

  markNeedsRefresh(): void {
    if (!this.#isClearing) {
      this.#staleMarker.setVisible(true);
    }
  }

  /**
   * Raising the number keeps a load that is under way from filling the grid again.
   */
  clear(): void {
    this.#lastRequest++;
    this.#grid.rootNode().removeChildren();
  }

  /**
   * Going back selects the last row and going forward the first, so the selection moves on as if
   * the pages were one list.
   */
  #turnTo(skipCount: number, fallback: 'first' | 'last'): void {
    this.#fallback = fallback;
    this.#showPage(skipCount);
  }

  /**
   * Reads the filter anew for each load, so paging and refreshing keep to the key that was typed.
   */
  #showPage(skipCount: number): void {
    const key = parseKey(this.#keyFilter.value());
    // The text parsed to something that can't serve as a key. Nothing is requested, and the rows
    // and `#skipCount` stay as they are.
    if (key && !isExactKey(key)) {
      return;
    }
    // The previous button is disabled only once a load has finished. Two quick clicks at 50
    // therefore ask for 0 and then for -50, which becomes 0.
    this.#skipCount = Math.max(0, skipCount);
    const request = ++this.#lastRequest;
    void this.#loadEntries(request, key);
    void this.#loadSummary(request);
  }

  async #loadEntries(request: number, key: unknown): Promise<void> {
    // Kept in a constant, because the field may change while the request is pending and the row
    // numbers must fit this page.
    const skipCount = this.#skipCount;
    const page = await this.#model.requestData(this.#databaseId, {
      objectStoreName: this.#objectStore.name,
      indexName: this.#index?.name,
      keyRange: key ? {lower: key} : null,
      skipCount,
      pageSize: PAGE_SIZE,
    });
    // A failed load leaves the old rows in place, and an overtaken one leaves everything to its
    // successor.
    if (!page || request !== this.#lastRequest) {
      return;
    }
    const {selectedNode} = this.#grid;
    const keys = page.entries.map(({primaryKey}) => primaryKey);
    // Finding the key is asynchronous too, so the request number has to be checked a second time
    // before the grid is touched.
    const selectedIndex = selectedNode ? await indexOfKey(selectedNode.entry.primaryKey, keys) : -1;
    if (request !== this.#lastRequest) {
      return;
    }
    // Compared before the rows are replaced. If another row was selected during the wait,
    // `selectedIndex` belongs to the former one, and nothing is selected below.
    const hasMoved = selectedNode !== this.#grid.selectedNode;
    const nodes = page.entries.map((entry, index) => new IndexedDBDataGridNode(skipCount + index, entry));
    this.#grid.rootNode().removeChildren();
    for (const node of nodes) {
      this.#grid.rootNode().appendChild(node);
    }
    if (!hasMoved) {
      const fallback = this.#fallback && nodes.at(this.#fallback === 'first' ? 0 : -1);
      // An index of -1 finds no node and leads to the fallback. On an empty page `at` gives
      // undefined as well, and nothing is selected.
      (nodes[selectedIndex] ?? fallback)?.revealAndSelect();
    }
    // Has to be reset before `#updateDeleteButton`, which would otherwise keep the button enabled
    // on an empty page.
    this.#fallback = null;
    this.#previousButton.setEnabled(skipCount > 0);
    this.#nextButton.setEnabled(page.hasMore);
    this.#staleMarker.setVisible(false);
    this.#updateDeleteButton();
  }

  /** The summary always covers the whole store, regardless of index and filter. */
  async #loadSummary(request: number): Promise<void> {
    const metadata = await this.#model.getMetadata(this.#databaseId, this.#objectStore.name);
    if (request !== this.#lastRequest) {
      return;
    }
    // Without metadata the list is empty, which blanks the summary instead of leaving outdated
    // numbers.
    const parts = metadata ? [i18nString(UIStrings.totalEntriesS, {PH1: String(metadata.entriesCount)})] : [];
    if (metadata && this.#objectStore.autoIncrement) {
      parts.push(i18nString(UIStrings.keyGeneratorValueS, {PH1: String(metadata.keyGeneratorValue)}));
    }
    this.#summary.textContent = parts.join('\u2002\u2758\u2002');
  }

  #updateDeleteButton(): void {
    // It stays enabled, and so keeps the focus, while the entry that is selected next is being loaded.
    this.#deleteButton.setEnabled(Boolean(this.#grid.selectedNode ?? this.#fallback));
  }

  /**
   * Deletes through the model, takes the row out at once and then has all views of the store
   * reloaded. `node` is null when the button is pressed before the next entry has been selected,
   * and the press then does nothing.
   */
  async #deleteEntry(node: IndexedDBDataGridNode | null): Promise<void> {
    if (node) {
      // A load that is under way would replace the row. All is loaded again afterwards.
      this.#lastRequest++;
      const {primaryKey} = node.entry;
      const isDeleted = succeeded(await this.#model.deleteEntry(this.#databaseId, this.#objectStore.name, primaryKey));
      // Without a parent the row was already replaced or cleared during the wait, so there is
      // nothing to take out.
      if (isDeleted && node.parent) {
        // With rows 0 to 49 shown, deleting row 49 leaves no row below it to select. After the
        // reload the former entry 50 is row 49, and `'last'` selects it. If there is no further
        // page, the row before the deleted one is selected.
        if (!node.nextSibling) {
          // The next entry moves up from the next page.
          this.#fallback = 'last';
          // The fallback has to be set first: deselecting runs `#updateDeleteButton`, which would
          // disable the button without it.
          node.deselect();
        }
        node.remove();
      }
      // Needed after a failure too, because any load that was under way has been dropped above.
      this.#refreshObjectStore();
    }
  }

  /**
   * The button is disabled meanwhile, so a second click can't start another clearing. After a
   * success the view returns to the first page, since no later one is left; after a failure it
   * stays where it was.
   */
  async #clearObjectStore(): Promise<void> {
    this.#isClearing = true;
    this.#clearButton.setEnabled(false);
    if (succeeded(await this.#model.clearObjectStore(this.#databaseId, this.#objectStore.name))) {
      this.#skipCount = 0;
    }
    this.#isClearing = false;
    this.#clearButton.setEnabled(true);
    this.#refreshObjectStore();
  }
}

/**
 * Reads the filter text as JSON and falls back to the text itself. So `5` is a number, `"5"` in
 * quotes a string, `[1,2]` an array, and `abc` a string without needing quotes.
 */
function parseKey(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/**
 * Names the key path after the title, or gives the title alone when there is no path to show.
 */
function keyTitle(title: string, keyPath: KeyPath): string {
  const path = keyPathStringFromIDBKeyPath(keyPath);
  return path === null ? title : i18nString(UIStrings.titleWithKeyPath, {PH1: title, PH2: path});
}
