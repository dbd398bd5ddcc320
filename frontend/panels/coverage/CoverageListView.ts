/*
 * Lists coverage records in a sortable grid, with the sources of a bundle as child rows of its own
 * row. `update` takes the current records, makes or refreshes a row for each and places it; a
 * change of filters places the known rows again. Both go through `#place`, which asks the callback
 * given to the constructor whether a record is to be seen. Rows stay in `#nodes` while they are
 * hidden, so they can come back without being rebuilt, until `reset` drops them.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import type {ColumnDescriptor} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {SortableDataGrid} from '#ui/legacy/components/data_grid/SortableDataGrid.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {SourceURLCoverageInfo, type URLCoverageInfo} from './CoverageInfo.ts';
import styles from './coverageListView.css?inline';
import {GridNode} from './GridNode.ts';

const UIStrings = {
  url: 'URL',
  type: 'Type',
  totalBytes: 'Total Bytes',
  unusedBytes: 'Unused Bytes',
  usageVisualization: 'Usage Visualization',
  codeCoverage: 'Code Coverage',
} as const;
const str_ = i18n.registerUIStrings('panels/coverage/CoverageListView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A row for each URL, with the sources of a bundle below it. */
export class CoverageListView extends VBox {
  readonly #isVisible: (info: URLCoverageInfo) => boolean;
  readonly #grid: SortableDataGrid<GridNode>;
  /** Also those that the filters hide. */
  readonly #nodes = new Map<URLCoverageInfo, GridNode>();
  /**
   * Handed to a row whenever it is placed as visible; null when there is nothing to highlight.
   */
  #highlight: RegExp | null = null;

  constructor(isVisible: (info: URLCoverageInfo) => boolean) {
    super(true);
    this.registerRequiredCSS(styles);
    this.#isVisible = isVisible;
    const figure = {fixedWidth: true, align: 'right'} as const;
    const columns: ColumnDescriptor[] = [
      {id: 'url', title: i18nString(UIStrings.url), width: '250px', weight: 3, disclosure: true},
      {id: 'type', title: i18nString(UIStrings.type), width: '130px', fixedWidth: true},
      {id: 'size', title: i18nString(UIStrings.totalBytes), width: '90px', ...figure},
      {id: 'unused-size', title: i18nString(UIStrings.unusedBytes), width: '130px', sort: 'sort-descending', ...figure},
      {id: 'bars', title: i18nString(UIStrings.usageVisualization), width: '250px'},
    ];
    // The defaults come first in the spread, so a column's own values win: the URL column keeps
    // its weight of 3, while the others get 1.
    this.#grid = new SortableDataGrid<GridNode>({
      displayName: i18nString(UIStrings.codeCoverage),
      columns: columns.map(column => ({weight: 1, sortable: true, ...column})),
    });
    this.#grid.setResizeMethod('last');
    this.#grid.setStriped(true);
    this.#grid.addEventListener('SortingChanged', () => this.#sort());
    this.#grid.addEventListener('OpenedNode', ({data}) => openFile(data));
    this.#grid.element.addEventListener('dblclick', event => {
      const node = this.#grid.dataGridNodeFromNode(event.target as Node);
      if (node instanceof GridNode) {
        openFile(node);
      }
    });
    const widget = this.#grid.asWidget();
    widget.show(this.contentElement);
    this.setDefaultFocusedChild(widget);
  }

  update(infos: readonly URLCoverageInfo[] = []): void {
    // The largest size among the top-level records, given to every row as the common scale.
    // Sources are left out of the search.
    const maxSize = infos.reduce((max, info) => Math.max(max, info.size()), 0);
    let needsSorting = false;
    // A record comes before its own sources here, because `#place` looks up the parent's row in
    // `#nodes` when it appends a source.
    for (const info of infos.flatMap(info => [info, ...info.sourcesURLCoverageInfo.values()])) {
      const node = this.#nodes.get(info) ?? new GridNode(info, maxSize);
      this.#nodes.set(info, node);
      const hasChanged = node.refreshIfNeeded(maxSize);
      const hasMoved = this.#place(node);
      // Both results are computed beforehand on purpose. Written inside the `||=`, the calls would
      // be skipped as soon as one row had asked for sorting, and later rows would be neither
      // refreshed nor placed.
      needsSorting ||= hasChanged || hasMoved;
    }
    if (needsSorting) {
      this.#sort();
    }
  }

  reset(): void {
    this.#nodes.clear();
    this.#grid.rootNode().removeChildren();
  }

  updateFilterAndHighlight(highlight: RegExp | null): void {
    this.#highlight = highlight;
    let needsSorting = false;
    for (const node of this.#nodes.values()) {
      const hasMoved = this.#place(node);
      needsSorting ||= hasMoved;
    }
    if (needsSorting) {
      this.#sort();
    }
  }

  /**
   * Rows that are not in the grid at the moment are passed over, and an unknown URL selects
   * nothing.
   */
  selectByUrl(url: string): void {
    [...this.#nodes.values()].find(node => node.coverageInfo.url() === url && node.dataGrid)?.revealAndSelect();
  }

  /** Shows or hides the row as the filters say. Returns whether that changed anything. */
  #place(node: GridNode): boolean {
    const info = node.coverageInfo;
    const isVisible = this.#isVisible(info);
    if (isVisible) {
      node.setHighlight(this.#highlight);
    }
    // A row with a parent counts as shown. If that already agrees with the filters, nothing is
    // moved and no sorting is needed.
    if (isVisible === Boolean(node.parent)) {
      return false;
    }
    if (!isVisible) {
      node.remove();
    } else if (info instanceof SourceURLCoverageInfo) {
      this.#nodes.get(info.generatedURLCoverageInfo)?.appendChild(node);
    } else {
      this.#grid.rootNode().appendChild(node);
    }
    return true;
  }

  #sort(): void {
    const columnId = this.#grid.sortColumnId();
    if (columnId) {
      // The second argument asks for the reverse order, hence the negation.
      this.#grid.sortNodes(GridNode.sortFunctionForColumn(columnId), !this.#grid.isSortOrderAscending());
    }
  }
}

function openFile({coverageInfo}: GridNode): void {
  const file = WorkspaceImpl.instance().uiSourceCodeForURL(coverageInfo.url());
  if (file) {
    void reveal(file);
  }
}
