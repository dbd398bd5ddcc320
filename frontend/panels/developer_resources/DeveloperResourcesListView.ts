/*
 * Shows resource records as rows of a sortable grid, filtered and highlighted by one regular
 * expression. A new set of items or a new filter goes through the same rebuild: the old rows are
 * dropped, matching records get new ones, the grid's current sort is applied again and the
 * selected record is looked up among the new rows. Records are compared by identity, so a
 * selection outlasts an update if the same object is handed in again. Each row keeps the
 * expression it was built with, which is why a changed filter needs new rows.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import type {PageResource} from '#core/sdk/page/PageResourceLoader.ts';
import type {ColumnDescriptor} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import {SortableDataGridNode} from '#ui/legacy/components/data_grid/SortableDataGridNode.ts';
import {createSplitURL, highlightFilterMatch} from '#ui/legacy/components/utils/splitURL.ts';
import type {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';

const UIStrings = {
  status: 'Status',
  url: 'URL',
  initiator: 'Initiator',
  totalBytes: 'Total Bytes',
  duration: 'Duration',
  error: 'Error',
  developerResources: 'Developer resources',
  copyUrl: 'Copy URL',
  copyInitiatorUrl: 'Copy initiator URL',
  pending: 'pending',
  success: 'success',
  failure: 'failure',
  sBytes: '{n, plural, =1 {# byte} other {# bytes}}',
} as const;
const str_ = i18n.registerUIStrings('panels/developer_resources/DeveloperResourcesListView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A resource that was loaded the second way has the error of the first one, which is only a note then. */
function errorOf({success, errorMessage = ''}: PageResource): string {
  // A pending resource has `success` null and takes the same branch as a failed one, so a message
  // it already has is shown.
  return success ? '' : errorMessage;
}

/**
 * One row. The data given to the grid keeps size and duration as raw numbers for sorting, while
 * `createCell` writes the formatted text that the user sees.
 */
class ResourceNode extends SortableDataGridNode {
  readonly resource: PageResource;
  readonly #highlight: RegExp | null;

  constructor(resource: PageResource, highlight: RegExp | null) {
    const {success, url, initiator, size, duration} = resource;
    // `success` has three states, so null is tested first; as a falsy value it would otherwise be
    // shown as a failure. A null size or duration becomes undefined here and ends up as an empty
    // cell.
    super({
      status: i18nString(success === null ? UIStrings.pending : success ? UIStrings.success : UIStrings.failure),
      url,
      initiator: initiator.initiatorUrl ?? '',
      size: size ?? undefined,
      duration: duration ?? undefined,
      'error-message': errorOf(resource),
    });
    this.resource = resource;
    this.#highlight = highlight;
  }

  /**
   * `label` serves as both tooltip and accessible name, and can say more than the visible text.
   * Columns without a format of their own show the label itself.
   */
  override createCell(columnId: string): HTMLElement {
    const cell = this.createTD(columnId);
    const {url, size, duration, initiator, success, errorMessage} = this.resource;
    let label = String(this.data[columnId] ?? '');
    if (columnId === 'url') {
      cell.append(createSplitURL(url, this.#highlight));
    } else if (columnId === 'size' && size !== null) {
      // The cell holds the bare number because the column title names the unit, but the label
      // spells it out: in English a size of 1 gives "1 byte" and 512 gives "512 bytes".
      cell.textContent = size.toLocaleString(RorEzuvuLocale.instance().locale);
      label = i18nString(UIStrings.sBytes, {n: size});
    } else if (columnId === 'duration' && duration !== null) {
      cell.textContent = label = millisToString(duration);
    } else {
      cell.textContent = label;
    }
    // Highlighting works on the text already in the cell, so it has to follow the branches above.
    // The URL column got its highlight from `createSplitURL`.
    if (columnId === 'error-message') {
      highlightFilterMatch(cell, this.#highlight);
    } else if (columnId === 'initiator' && initiator.frameId) {
      const {frameId} = initiator;
      // The frame is looked up at each hover and not when the cell is made, so a frame that has
      // gone by then is skipped.
      cell.addEventListener('mouseenter', () => void FrameManager.instance().getFrame(frameId)?.highlight());
      cell.addEventListener('mouseleave', () => OverlayModel.hideDOMNodeHighlight());
    }
    // `errorOf` hides the message of a successful resource from the error column, so the tooltip
    // of its status cell is where that note can be read.
    cell.title = columnId === 'status' && success && errorMessage ? errorMessage : label;
    this.setCellAccessibleName(label, cell, columnId);
    return cell;
  }
}

/** The resources whose URL or error matches the filter, in the loader's order until the user sorts them. */
export class DeveloperResourcesListView extends VBox {
  readonly #grid: SortableDataGrid<ResourceNode>;
  /**
   * The unfiltered records, kept so that a wider filter can bring rows back without asking the
   * loader.
   */
  #items: readonly PageResource[] = [];
  /**
   * The rows that pass the filter, in the order of `#items`. Sorting is left to the grid and
   * doesn't reorder this array.
   */
  #nodes: ResourceNode[] = [];
  #filter: RegExp | null = null;

  constructor() {
    super(true);
    const figure = {width: '90px', fixedWidth: true, align: 'right'} as const;
    const columns: ColumnDescriptor[] = [
      {id: 'status', title: i18nString(UIStrings.status), width: '70px', fixedWidth: true},
      {id: 'url', title: i18nString(UIStrings.url), weight: 250},
      {id: 'initiator', title: i18nString(UIStrings.initiator), weight: 80},
      {id: 'size', title: i18nString(UIStrings.totalBytes), ...figure},
      {id: 'duration', title: i18nString(UIStrings.duration), ...figure},
      {id: 'error-message', title: i18nString(UIStrings.error), weight: 200},
    ];
    this.#grid = new SortableDataGrid<ResourceNode>({
      displayName: i18nString(UIStrings.developerResources),
      columns: columns.map(column => ({sortable: true, ...column})),
    });
    this.#grid.setStriped(true);
    this.#grid.element.style.cssText += 'flex: auto; border: 0';
    this.#grid.addEventListener('SortingChanged', () => this.#sort());
    this.#grid.setRowContextMenuCallback((menu, {resource}) => appendCopyItems(menu, resource));
    const widget = this.#grid.asWidget();
    widget.show(this.contentElement);
    this.setDefaultFocusedChild(widget);
  }

  /** The selected record stays selected. */
  set items(items: Iterable<PageResource>) {
    // Copied because the caller may pass a map's iterator, which can be read once, while each
    // filter change goes through the records again.
    this.#items = [...items];
    this.#rebuild();
  }

  /**
   * Null shows all records. The expression must not have the `g` or `y` flag: `test` would then
   * start from where the previous record's match ended and skip rows.
   */
  updateFilterAndHighlight(filter: RegExp | null): void {
    this.#filter = filter;
    this.#rebuild();
  }

  getNumberOfVisibleItems(): number {
    return this.#nodes.length;
  }

  select(resource: PageResource): void {
    // A resource that the filter hides has no row, so the selection stays as it is.
    this.#nodes.find(node => node.resource === resource)?.revealAndSelect();
  }

  selectedItem(): PageResource | null {
    return this.#nodes.find(node => node.selected)?.resource ?? null;
  }

  #rebuild(): void {
    // Must be read before `#nodes` is replaced, since the selection is known from the old rows.
    const selected = this.selectedItem();
    const filter = this.#filter;
    // Either match is enough to keep a record. The error is searched as `errorOf` gives it, so the
    // hidden note of a successful resource doesn't count as a match.
    this.#nodes = this.#items
      .filter(resource => !filter || filter.test(resource.url) || filter.test(errorOf(resource)))
      .map(resource => new ResourceNode(resource, filter));
    const root = this.#grid.rootNode();
    root.removeChildren();
    for (const node of this.#nodes) {
      root.appendChild(node);
    }
    // The new rows were appended in the loader's order, so a sort chosen earlier has to be applied
    // again.
    this.#sort();
    this.#nodes.find(node => node.resource === selected)?.select();
  }

  #sort(): void {
    // Until the user picks a column there is no id, and the rows stay in the order in which they
    // were appended.
    const columnId = this.#grid.sortColumnId();
    if (columnId) {
      // These two columns hold numbers. Compared as text, 1000 would come before 90.
      const isFigure = columnId === 'size' || columnId === 'duration';
      const compare = isFigure ? SortableDataGrid.NumericComparator : SortableDataGrid.StringComparator;
      this.#grid.sortNodes((a, b) => compare(columnId, a, b), !this.#grid.isSortOrderAscending());
    }
  }
}

function appendCopyItems(menu: ContextMenu, {url, initiator}: PageResource): void {
  for (const [text, label, jslogContext] of [
    [url, UIStrings.copyUrl, 'copy-url'],
    [initiator.initiatorUrl, UIStrings.copyInitiatorUrl, 'copy-initiator-url'],
  ] as const) {
    // A resource without an initiator URL gets just the first menu item.
    if (text) {
      const copy = () => void InspectorFrontendHostInstance.copyText(text);
      menu.clipboardSection().appendItem(i18nString(label), copy, {jslogContext});
    }
  }
}
