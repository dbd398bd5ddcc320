/*
 * Lists the entries of a cache in a sortable table and shows the selected one below it. Showing
 * the view, typing a filter, refreshing, deleting and change events from the model all lead to the
 * same load method, which fetches the entries anew and replaces the rows. The load method merges
 * overlapping calls with two flags, so answers cannot overtake each other. After each successful
 * load the sort order and the selection are applied again, since the new rows know nothing of the
 * old ones.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ServiceWorkerCache} from '#core/sdk/storage/ServiceWorkerCache.ts';
import type {EntriesCallback, ServiceWorkerCacheModel} from '#core/sdk/storage/ServiceWorkerCacheModel.ts';
import {StorageMetadataView} from '#panels/application/components/StorageMetadataView.ts';
import {addToolbarButton, createTopToolbar} from '#panels/application/components/topToolbar.ts';
import {SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {CacheEntryGridNode} from './CacheEntryGridNode.ts';

const UIStrings = {
  noCacheEntrySelected: 'No cache entry selected',
  selectACacheEntryAbove: 'Select a cache entry above to preview it',
  cache: 'Cache',
  refresh: 'Refresh',
  deleteSelected: 'Delete Selected',
  filterByPath: 'Filter by path',
  serviceWorkerCache: 'Service worker cache',
  name: 'Name',
  timeCached: 'Time cached',
  loadFailed: 'The entries could not be loaded: {PH1}',
  matchingEntriesS: 'Matching entries: {PH1}',
  totalEntriesS: 'Total entries: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/application/cache/ServiceWorkerCacheView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The entries of one cache, above a preview of the selected one. */
export class ServiceWorkerCacheView extends SimpleView {
  readonly #model: ServiceWorkerCacheModel;
  readonly #cache: ServiceWorkerCache;
  readonly #grid: SortableDataGrid<CacheEntryGridNode>;
  readonly #refreshButton: ToolbarButton;
  readonly #previewPane = new VBox();
  readonly #noPreview = new EmptyWidget(
    i18nString(UIStrings.noCacheEntrySelected),
    i18nString(UIStrings.selectACacheEntryAbove),
  );
  readonly #summary: HTMLElement;
  #preview?: Widget;
  /**
   * The latest text of the filter. Each request reads it when it starts, so a change needs a new
   * load to take effect.
   */
  #pathFilter = '';
  #isLoading = false;
  /**
   * Set when the rows may be out of date, also while a request is running. The loop in the load
   * method goes on until it stays false.
   */
  #isStale = false;

  constructor(model: ServiceWorkerCacheModel, cache: ServiceWorkerCache) {
    super(i18nString(UIStrings.cache));
    this.#model = model;
    this.#cache = cache;
    this.element.classList.add('storage-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('cache-storage-data')}`);

    const toolbar = createTopToolbar(this.element);
    this.#refreshButton = addToolbarButton(
      toolbar,
      i18nString(UIStrings.refresh),
      'refresh',
      'cache-storage.refresh',
      () => this.#load(),
    );
    addToolbarButton(toolbar, i18nString(UIStrings.deleteSelected), 'cross', 'cache-storage.delete-selected', () =>
      this.#deleteEntry(this.#grid.selectedNode),
    );
    const filter = new ToolbarFilter(i18nString(UIStrings.filterByPath), 1);
    const filterThrottler = new Throttler(300);
    filter.addEventListener('TextChanged', ({data}) => {
      // The text is stored at once and only the load is throttled, so a delayed load uses the
      // newest text and not the one that scheduled it.
      this.#pathFilter = data;
      void filterThrottler.schedule(() => this.#load());
    });
    toolbar.appendToolbarItem(filter);
    this.element.appendChild(new StorageMetadataView()).setBucketOf(model.target(), cache.storageBucket);

    this.#grid = new SortableDataGrid<CacheEntryGridNode>({
      displayName: i18nString(UIStrings.serviceWorkerCache),
      columns: [
        {id: 'number', title: '#', width: '44px', fixedWidth: true},
        {id: 'name', title: i18nString(UIStrings.name), weight: 4, sortable: true},
        {id: 'response-type', title: 'Response-Type', weight: 1.5, align: 'right', sortable: true},
        {id: 'content-type', title: 'Content-Type', weight: 1.5, sortable: true},
        {id: 'content-length', title: 'Content-Length', weight: 1.5, align: 'right', sortable: true},
        {
          id: 'response-time',
          title: i18nString(UIStrings.timeCached),
          width: '13em',
          fixedWidth: true,
          align: 'right',
          sortable: true,
        },
        {id: 'vary-header', title: 'Vary Header', weight: 1.5, sortable: true},
      ],
      deleteCallback: node => void this.#deleteEntry(node),
      refreshCallback: () => void this.#load(),
    });
    this.#grid.setStriped(true);
    this.#grid.addEventListener('SortingChanged', () => this.#sort());
    this.#grid.addEventListener('SelectedNode', () => this.#updatePreview());
    const gridWidget = this.#grid.asWidget();
    // The minimum heights keep both halves visible when the user drags the divider between them.
    gridWidget.setMinimumSize(0, 60);
    this.#previewPane.setMinimumSize(0, 60);
    const split = new SplitWidget(false, false, undefined, 250);
    split.setSidebarWidget(gridWidget);
    split.setMainWidget(this.#previewPane);
    split.installResizer(this.#previewPane.element.createChild('div', 'preview-panel-resizer') as HTMLElement);
    split.show(this.element);
    this.#summary = this.element.createChild('div', 'storage-summary-bar') as HTMLElement;
    // No row exists yet, so this puts the placeholder into the pane. It needs the grid and the
    // pane to be set up.
    this.#updatePreview();
  }

  override wasShown(): void {
    super.wasShown();
    // The view listens only while it is shown. The load that follows makes up for changes that it
    // missed while hidden.
    this.#model.addEventListener('CacheStorageContentUpdated', this.#contentUpdated, this);
    void this.#load();
  }

  override willHide(): void {
    this.#model.removeEventListener('CacheStorageContentUpdated', this.#contentUpdated, this);
    super.willHide();
  }

  #contentUpdated({data}: {data: {storageBucket: Protocol.Storage.StorageBucket; cacheName: string}}): void {
    // Caches in different buckets can have the same name, so both parts have to match.
    if (this.#cache.inBucket(data.storageBucket) && data.cacheName === this.#cache.cacheName) {
      void this.#load();
    }
  }

  /** Runs one request at a time. Calls made meanwhile are answered by one more request after it. */
  async #load(): Promise<void> {
    // Set before the check, so that a call that returns early still leaves its mark for the
    // running loop. Three calls during one request lead to a single further request. The promise
    // of such an early call resolves before the new rows are there.
    this.#isStale = true;
    if (this.#isLoading) {
      return;
    }
    this.#isLoading = true;
    this.#refreshButton.setEnabled(false);
    while (this.#isStale) {
      // Cleared before the request and not after it. Otherwise a change reported during the wait
      // would be wiped out and never fetched.
      this.#isStale = false;
      // A copy, because the user may type on during the request. The summary must speak of the
      // filter that the answer belongs to.
      const filter = this.#pathFilter;
      // Wraps the model's callback in a promise and collects its arguments as a tuple.
      const [entries, count, error] = await new Promise<Parameters<EntriesCallback>>(resolve =>
        this.#model.loadAllCacheData(this.#cache, filter, (...answer) => resolve(answer)),
      );
      // After a failure the previous rows stay in the table, and only the summary tells of the
      // error.
      if (error) {
        this.#summary.textContent = i18nString(UIStrings.loadFailed, {PH1: error});
      } else {
        this.#showEntries(entries);
        this.#summary.textContent = filter
          ? i18nString(UIStrings.matchingEntriesS, {PH1: count})
          : i18nString(UIStrings.totalEntriesS, {PH1: count});
      }
    }
    // Nothing is awaited between the last check of the loop and this line, so no call can be lost
    // in between.
    this.#isLoading = false;
    this.#refreshButton.setEnabled(true);
  }

  #showEntries(entries: Protocol.CacheStorage.DataEntry[]): void {
    // Remembered by URL, as the row objects are about to be replaced. It has to be read before the
    // rows are removed.
    const selectedURL = this.#grid.selectedNode?.url;
    const nodes = entries.map((entry, index) => new CacheEntryGridNode(index, this.#cache, entry));
    this.#grid.rootNode().removeChildren();
    for (const node of nodes) {
      this.#grid.rootNode().appendChild(node);
    }
    this.#sort();
    // If several entries share the URL, the first in the order of the answer is selected. If the
    // entry is gone or was filtered out, none is.
    nodes.find(({url}) => url === selectedURL)?.revealAndSelect();
    // The preview on display belongs to a row that has been replaced, so the pane is brought in
    // line with the present selection.
    this.#updatePreview();
  }

  #sort(): void {
    const id = this.#grid.sortColumnId();
    // Until a sort column is chosen, the rows keep the order in which the model delivered them.
    if (id) {
      // Responses that scripts have made don't tell their length.
      const compare = (a: unknown, b: unknown) =>
        typeof a === 'string' ? a.localeCompare(String(b)) : Number(a ?? -1) - Number(b ?? -1);
      // Strings are compared by locale and other values as numbers, with -1 for a missing one.
      // Ascending lengths of 512, unknown and 0 thus come out as unknown, 0, 512.
      this.#grid.sortNodes((a, b) => compare(a.data[id], b.data[id]), !this.#grid.isSortOrderAscending());
    }
  }

  #updatePreview(): void {
    const preview = this.#grid.selectedNode?.preview() ?? this.#noPreview;
    // A row returns the same preview each time, so an unchanged selection leaves the widget
    // attached and does not show it again.
    if (preview !== this.#preview) {
      this.#preview?.detach();
      this.#preview = preview;
      preview.show(this.#previewPane.element);
    }
  }

  async #deleteEntry(node: CacheEntryGridNode | null): Promise<void> {
    // The button can be pressed with no row selected, in which case node is null and nothing is
    // sent. The row goes only once the model has confirmed the deletion; the load after it renews
    // the numbering and the total.
    if (node && (await this.#model.deleteCacheEntry(this.#cache, node.url))) {
      node.remove();
      await this.#load();
    }
  }
}
